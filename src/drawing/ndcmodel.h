#pragma once

#include "drawing/runs.h"
#include "foundation/geometry/cogorecords.h"
#include "kit/scene/scene.h"

#include <functional>
#include <span>

/// Says whether the map may redraw. Off until a project is open.
class MapRedrawSwitch {
public:
    bool isOn() const { return m_isOn; }
    void set(bool on) { m_isOn = on; }
    /// Called when a bulk change is over.
    std::function<void()> redraw;

private:
    bool m_isOn = false;
};

/// Holds redraws back while many things change; one follows at the end. Locks nest.
class NDCUpdateLock {
public:
    explicit NDCUpdateLock(MapRedrawSwitch &redraw) : m_switch(redraw), m_wasOn(redraw.isOn()) { m_switch.set(false); }
    ~NDCUpdateLock()
    {
        m_switch.set(m_wasOn);
        if (m_wasOn && !m_isCancelled && m_switch.redraw)
            m_switch.redraw();
    }
    NDCUpdateLock(const NDCUpdateLock &) = delete;
    NDCUpdateLock &operator=(const NDCUpdateLock &) = delete;
    /// No redraw at the end; the switch is restored all the same.
    void cancel() { m_isCancelled = true; }

private:
    MapRedrawSwitch &m_switch;
    bool m_wasOn;
    bool m_isCancelled = false;
};

/// How a sketch draws a line: `.colour = 5, .pattern = scene::linePattern(u"- -"), .weight = 2, .hasArrow = true`.
struct SketchLine {
    scene::Colour colour = scene::Colour::Accent;
    scene::LinePattern pattern = scene::LinePattern::Solid;
    double weight = 1;
    bool hasArrow = false; // at the end; for arcs in the direction in which they run
};

/// What a symbol on the map stands for.
enum class Mark {
    Start, // the first or only point of a task
    Further,
    End,
    Observed,
    Place, // somewhere on the map, without a point
    Station,
    // Vertices of the figure being drawn
    GrowingEnd,
    ArcCentre,
    ArcPoint,
    CurvePoint,
    Corner
};

/// The project's drawing: one scene that holds the project's objects ("model") and, in the work area, what the active
/// tool shows. Coordinates go in as they are and come back exactly: there is no model origin and nothing to convert.
/// An unknown elevation stays unknown. Insertions return the new item's key, or 0 when nothing was drawn.
class NDCModel {
public:
    using Key = scene::Key;

    NDCModel();
    /// Empties everything for another project.
    void Flush();

    scene::Scene &scene() { return m_scene; }
    const scene::Scene &scene() const { return m_scene; }
    MapRedrawSwitch &redrawSwitch() { return m_redraw; }
    Key SceneKey() const { return m_sceneKey; } // all that the map shows
    Key ModelKey() const { return m_modelKey; } // in it the project's objects
    Key WorkareaKey() const { return m_workareaKey; } // in it markers, construction lines, sketches, position
    /// A segment that others take their look from, such as {"featurecodes", code}; created when missing.
    Key StyleKey(std::initializer_list<QString> path);
    /// A segment that is shown through includes only, such as {"block", name}.
    Key LibraryKey(std::initializer_list<QString> path);

    /// Line pieces in each span of a smooth curve, 1 to 96.
    void SetViewResolution(int steps);
    int ViewResolution() const { return m_viewResolution; }

    // Geometry into any segment
    /// Lengthens the running polyline of that segment; vertices within 0.001 of the last one are dropped.
    Key InsertInk(Key segment, const PntXYZ &vertex);
    void RestartInk();
    Key InsertLine(Key segment, const PntXYZ &from, const PntXYZ &to);
    Key InsertPolyline(Key segment, std::span<const PntXYZ> points);
    Key InsertMarker(Key segment, const PntXYZ &place);
    Key InsertText(Key segment, const PntXYZ &place, const QString &text);
    /// The circle through three points.
    Key InsertCirclePnt(Key segment, const PntXYZ &first, const PntXYZ &second, const PntXYZ &third);
    /// The arc through three points; a bent line when they lie on a line.
    Key InsertCurveArc(Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);
    Key InsertShell(Key segment, scene::Net faces);
    /// A symbol with a name beside it and a title above it, where they are given.
    Key MarkPosition(Key segment, const PntXYZ &place, Mark mark, const QString &name = {}, const QString &title = {});

    // Runs of a figure. The direction tells whether an arc turns counter-clockwise.
    /// A smooth curve through all points. A closed figure gives its last vertex as `before` and its first following one
    /// as `after`; without them the ends run out straight.
    Key InsertFigure(
        Key segment, std::span<const PntXYZ> run, const PntXYZ *before = nullptr, const PntXYZ *after = nullptr);
    Key InsertFigureArc(Key segment, const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay,
        bool *isCounterClockwise = nullptr);
    Key InsertFigureArcThrough(
        Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, bool *isCounterClockwise = nullptr);

    /// While a receiver is set, lines and figure runs go to it, vertex by vertex, instead of into the scene.
    using BreakLineReceiver = std::function<void(const PntXYZ &vertex, bool startsLine)>;
    void CaptureBreakLines(BreakLineReceiver receiver);

    // Marks and lines by numbers that all tools share. A tool marks in a sketch of its own instead, which no other
    // empties.
    /// Categories 0 to 13. The picture's number chooses the symbol.
    void InsertPointMarker(
        const Pnt &point, int picture, int category, bool showName = false, const QString &title = {});
    /// Of one category, or of all when it is negative.
    void ClearMarkers(int category);

    /// In numbered groups; 0 is no group. Types: 1 dashed, 2 dotted, 8 heavy, others plain.
    Key InsertConstructionLine(const PntXYZ &from, const PntXYZ &to, scene::Colour colour, int type, int group = 0);
    Key InsertConstructionArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay,
        scene::Colour colour, int type, int group = 0);
    Key InsertConstructionArcThrough(
        const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, scene::Colour colour, int type, int group = 0);
    /// Of one group, or all when it is 0.
    void ClearConstructionLines(int group);
    /// A line in the pattern of a construction-line type, into any segment.
    Key InsertStyledLine(Key segment, const PntXYZ &from, const PntXYZ &to, scene::Colour colour, int type);

    // Sketches, each owned by the tool that fills it
    /// The sketch of that name, emptied.
    Key OpenSketch(const QString &name);
    /// "*" empties them all.
    void DeleteSketch(const QString &name);
    Key CreateLineStyleSegment(Key segment, const SketchLine &look);
    void SetTemplateSelectability(Key segment, bool markers, bool lines);
    Key InsertSketchLine(Key sketch, const PntXYZ &from, const PntXYZ &to, const SketchLine &look);
    /// Straight, or the arc through the middle point when that lies off the line.
    Key InsertLineWithArrows(
        Key sketch, const PntXYZ &from, const PntXYZ &to, const PntXYZ &middle, const SketchLine &look);
    /// The arc of the angle at the vertex, from the first point to the second.
    Key InsertCurveArrow(Key sketch, const PntXYZ &first, const PntXYZ &second, const PntXYZ &vertex,
        bool isCounterClockwise, const SketchLine &look);
    Key InsertStakeFace(Key sketch, const PntXYZ &centre, double radius, const SketchLine &edge,
        const std::optional<scene::Colour> &fill = std::nullopt);
    /// A symbol of fixed size on the screen; with a contrast width a smaller one in a second colour lies on it.
    Key InsertSketchMarker(Key sketch, const PntXYZ &place, scene::Colour colour, const QString &symbol, double size,
        double contrastWidth = 0, scene::Colour contrast = scene::Colour::Background);
    static bool IsArcCounterClockwise(const PntXYZ &start, const PntXYZ &end, const PntXYZ &middle);

private:
    void buildStyles();
    void capture(std::span<const PntXYZ> line);
    Key constructionSegment(scene::Colour colour, int type, int group);
    Key sketchItem(Key sketch, const SketchLine &look, scene::Arrow arrow);

    scene::Scene m_scene;
    MapRedrawSwitch m_redraw;
    Key m_sceneKey = 0;
    Key m_modelKey = 0;
    Key m_workareaKey = 0;
    Key m_stylesKey = 0;
    Key m_libraryKey = 0;
    int m_viewResolution = 10;
    BreakLineReceiver m_breakLines;
    struct Ink {
        Key segment = 0, line = 0;
        PntXYZ last;
    } m_ink;
};
