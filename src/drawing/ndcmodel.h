#pragma once

#include "drawing/runs.h"
#include "foundation/geometry/cogorecords.h"
#include "kit/scene/scene.h"

#include <functional>
#include <span>

/// Controls whether the map may redraw. It is off until a project is open.
class MapRedrawSwitch {
public:
    bool isOn() const { return m_isOn; }
    void set(bool on) { m_isOn = on; }
    /// Called at the end of a bulk change.
    std::function<void()> redraw;

private:
    bool m_isOn = false;
};

/// Suppresses redraws while many things change, and redraws once at the end. Locks can be nested.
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
    /// Omits the redraw at the end. The switch is still restored.
    void cancel() { m_isCancelled = true; }

private:
    MapRedrawSwitch &m_switch;
    bool m_wasOn;
    bool m_isCancelled = false;
};

/// The look of a line in a sketch: `{.colour = 5, .pattern = scene::linePattern(u"- -"), .weight = 2, .hasArrow =
/// true}`.
struct SketchLine {
    scene::Colour colour = scene::Colour::Accent;
    scene::LinePattern pattern = scene::LinePattern::Solid;
    double weight = 1;
    bool hasArrow = false; // at the end of the line or arc
};

/// What a symbol on the map marks.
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

/// The project's drawing: one scene that holds the project's objects ("model") and the work area, where the active tool
/// draws. Coordinates are stored exactly as they are given; there is no model origin. An unknown elevation stays
/// unknown. Functions that insert something return the key of the new item, or 0 if nothing was drawn.
class NDCModel {
public:
    using Key = scene::Key;

    NDCModel();
    /// Empties the drawing for another project.
    void Flush();

    scene::Scene &scene() { return m_scene; }
    const scene::Scene &scene() const { return m_scene; }
    MapRedrawSwitch &redrawSwitch() { return m_redraw; }
    Key SceneKey() const { return m_sceneKey; } // everything that the map shows
    Key ModelKey() const { return m_modelKey; } // part of the scene: the project's objects
    // part of the scene: markers, construction lines, sketches, position
    Key WorkareaKey() const { return m_workareaKey; }
    /// Returns a segment from which others take their look, such as {"featurecodes", code}. Creates it if necessary.
    Key StyleKey(std::initializer_list<QString> path);
    /// Returns a segment that is drawn only where others include it, such as {"block", name}. Creates it if necessary.
    Key LibraryKey(std::initializer_list<QString> path);

    /// Sets how many straight pieces draw each span of a smooth curve, 1 to 96.
    void SetViewResolution(int steps);
    int ViewResolution() const { return m_viewResolution; }

    // Geometry in any segment
    /// Appends a vertex to the polyline that the last call drew in this segment, or starts a new one. Ignores a vertex
    /// within 0.001 of the last one and then returns 0.
    Key InsertInk(Key segment, const PntXYZ &vertex);
    void RestartInk();
    Key InsertLine(Key segment, const PntXYZ &from, const PntXYZ &to);
    Key InsertPolyline(Key segment, std::span<const PntXYZ> points);
    Key InsertMarker(Key segment, const PntXYZ &place);
    Key InsertText(Key segment, const PntXYZ &place, const QString &text);
    /// Draws the circle through three points.
    Key InsertCirclePnt(Key segment, const PntXYZ &first, const PntXYZ &second, const PntXYZ &third);
    /// Draws the arc through three points, or two straight lines if the points lie on a line.
    Key InsertCurveArc(Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end);
    Key InsertShell(Key segment, scene::Net faces);
    /// Draws a symbol; if they are given, with a name beside it and a title above it.
    Key MarkPosition(Key segment, const PntXYZ &place, Mark mark, const QString &name = {}, const QString &title = {});

    // Parts of a figure. `isCounterClockwise` receives the direction of an arc.
    /// Draws a smooth curve through all points. In a closed figure, `before` and `after` are the vertices next to the
    /// ends of `run`. Without them, the ends run out straight.
    Key InsertFigure(
        Key segment, std::span<const PntXYZ> run, const PntXYZ *before = nullptr, const PntXYZ *after = nullptr);
    Key InsertFigureArc(Key segment, const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay,
        bool *isCounterClockwise = nullptr);
    Key InsertFigureArcThrough(
        Key segment, const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, bool *isCounterClockwise = nullptr);

    /// While `receiver` is set, lines and parts of figures are not drawn but passed to it, vertex by vertex.
    using BreakLineReceiver = std::function<void(const PntXYZ &vertex, bool startsLine)>;
    void CaptureBreakLines(BreakLineReceiver receiver);

    // Markers and construction lines, identified by numbers that all tools share. New tools draw in a sketch of their
    // own instead, which no other tool clears.
    /// Draws a marker in one of the categories 0 to 13. The number `picture` selects the symbol.
    void InsertPointMarker(
        const Pnt &point, int picture, int category, bool showName = false, const QString &title = {});
    /// Removes the markers of one category, or all if `category` is negative.
    void ClearMarkers(int category);

    /// Draws a line in a numbered group; 0 means no group. `type` 1 is dashed, 2 dotted, 8 heavy, and others are plain.
    Key InsertConstructionLine(const PntXYZ &from, const PntXYZ &to, scene::Colour colour, int type, int group = 0);
    Key InsertConstructionArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay,
        scene::Colour colour, int type, int group = 0);
    Key InsertConstructionArcThrough(
        const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, scene::Colour colour, int type, int group = 0);
    /// Removes the lines of one group, or all if `group` is 0.
    void ClearConstructionLines(int group);
    /// Draws a line in any segment, in the pattern of a construction-line type.
    Key InsertStyledLine(Key segment, const PntXYZ &from, const PntXYZ &to, scene::Colour colour, int type);

    // Sketches, each owned by the tool that fills it
    /// Returns the sketch of this name, which is then empty.
    Key OpenSketch(const QString &name);
    /// Deletes the sketch of this name, or all for "*".
    void DeleteSketch(const QString &name);
    Key CreateLineStyleSegment(Key segment, const SketchLine &look);
    void SetTemplateSelectability(Key segment, bool markers, bool lines);
    Key InsertSketchLine(Key sketch, const PntXYZ &from, const PntXYZ &to, const SketchLine &look);
    /// Draws a straight line, or an arc through `middle` if that lies off the line.
    Key InsertLineWithArrows(
        Key sketch, const PntXYZ &from, const PntXYZ &to, const PntXYZ &middle, const SketchLine &look);
    /// Draws the arc of the angle at `vertex`, from `first` to `second`.
    Key InsertCurveArrow(Key sketch, const PntXYZ &first, const PntXYZ &second, const PntXYZ &vertex,
        bool isCounterClockwise, const SketchLine &look);
    Key InsertStakeFace(Key sketch, const PntXYZ &centre, double radius, const SketchLine &edge,
        const std::optional<scene::Colour> &fill = std::nullopt);
    /// Draws a symbol of fixed size on the screen. With a `contrastWidth`, a smaller one in the colour `contrast` lies
    /// on it.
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
