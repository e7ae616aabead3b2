#pragma once

#include "drawing/ndcmodel.h"
#include "foundation/failure.h"
#include "kit/scene/picking.h"
#include "kit/scene/scenepainter.h"
#include "mapview/mapcamera.h"
#include "mapview/maphost.h"

#include <QObject>

#include <atomic>
#include <memory>

class CSurveyUtility;
class NDCOperator;

enum class ExportPart { MapAsShown, Everything, Project };

/// The map's colours, from the program's theme.
struct MapTheme : scene::SceneTheme {
    bool isDark = false;
};

/// The map: a camera before the project's drawing, and what lies over it. It opens no window; whoever shows it gives it
/// its size, paints it on redrawNeeded, and hands it the finger's moves. To be used on one thread, except UpdateSafe.
class NDCView : public QObject {
    Q_OBJECT
public:
    NDCView(NDCModel &model, const CSurveyUtility &units, MapHost &host, MapPicks &picks, QObject *parent = nullptr);
    ~NDCView() override;

    /// Asks for a redraw, from any thread. However many ask, one follows; none while the map's redraw switch is off.
    void UpdateSafe();
    /// After changes in the work area, or to the position, which lie over the drawing's picture.
    void UpdateOverlay();
    /// Another one whenever the drawing may look otherwise than when it was painted last; what lies over it does not
    /// count.
    quint64 drawingVersion() const { return m_drawingVersion + sceneRevision(); }
    /// Another one whenever what is drawn has changed, whatever the camera, texts and colours.
    quint64 sceneRevision() const;
    void Paint(QPainter &painter);
    /// Paint in three steps, for a window that moves the drawing's picture along while a new one is made. The ground
    /// shows the way that was walked, too.
    void PaintGround(QPainter &painter);
    /// Without a background. With a part, only that part of the window, as a given camera sees it.
    void PaintDrawing(QPainter &painter, const QRectF &part = {}, const scene::Camera *camera = nullptr);
    void PaintOverlay(QPainter &painter);

    /// A drawing for other programs and for paper: SVG or PDF, by the path's ending.
    [[nodiscard]] std::optional<Failure> ExportDrawing(ExportPart part, const QString &path);
    /// So much has the drawing, and so long takes its export.
    std::size_t CountItems() const;

    void SetWindowSize(const QSizeF &pixels);
    void SetTheme(const MapTheme &theme);
    const MapTheme &GetTheme() const { return m_theme; }
    scene::View view() const;

    // Camera
    const scene::Camera &GetCamera() const { return m_camera; }
    void SetCamera(const scene::Camera &camera);
    /// 1 keeps the present camera, 0 goes back to the one kept last. Ten are remembered.
    void PushCameraHistory(int push);
    void ClearCameraHistory() { m_history.clear(); }
    /// Sees the points and what lies near them.
    void FitWorld();
    /// Sees the points on a map from above, none of them below the title, the north arrow or the scale bar.
    void FitBesideOverlay();
    /// Sees the map as a plan again, whatever direction it was seen from.
    void LookFromAbove(scene::Camera camera);
    /// In the middle of the window, seen as before.
    void CentreOn(const PntXYZ &place);
    /// Moves the map only when the window does not show the place, or only under its texts.
    void BringIntoView(const PntXYZ &place) { BringAllIntoView({place}); }
    /// From farther away where the present scale has no room for them.
    void BringAllIntoView(std::vector<PntXYZ> places);
    void ZoomToObject(scene::Key key);
    void ZoomToPoint(const Pnt &point, bool mark);
    void ZoomToStakeTarget(const PntXYZ &first, const PntXYZ &second, double margin = 0.2);
    void FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched);
    void SetPerspectiveView(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height);
    /// On: about what lies in the middle of the window. Off: a map that nobody turned meanwhile is a plan again.
    void SetPerspective(bool on);
    /// The present camera, aimed at what lies at a pixel or nearest to it.
    scene::Camera CameraAimedAt(const QPointF &pixel) const;
    /// Steps are tenths of the field, 5 degrees, and a quarter in or out.
    void PanCamera(int right, int up);
    void OrbitCamera(int right, int up);
    void ZoomCamera(int direction);
    /// Nearer or farther with one place of the window staying where it is, for wheel and pinch.
    void ZoomAbout(const QPointF &pixel, double factor);
    void SetViewMode(int mode);
    int GetViewMode() const { return m_viewMode; }
    /// Turns the map so that this azimuth points up. The label stays beside the north arrow until another is given.
    void SetViewRotation(double azimuth, const QString &label = {});
    void RefreshViewRotation() { SetViewRotation(m_viewRotation); }
    double GetViewRotation() const { return m_viewRotation; }

    // Look
    /// 1: objects in their own colours, 0: all in one muted colour, so that a tool's own graphics stand out.
    void SetColorMode(int on, int apply = 1);
    int GetColorMode() const { return m_colorMode; }
    /// 0 sets it, 1 shows a passing one (an empty one brings the last set title back).
    void SetTitle(const QString &title, int mode = 0);
    /// What must be done before anything can be measured. It stands in place of the title, but not of a passing one.
    void SetHint(const QString &hint);
    QString GetTitle() const { return m_hint.isEmpty() || m_isTitlePassing ? m_title : m_hint; }
    void SetScaleBarShown(bool shown) { m_showsScaleBar = shown; }
    bool IsScaleBarShown() const { return m_showsScaleBar; }
    /// Empty unless the map is seen from above.
    QString GetScaleText() const;
    /// What north arrow and scale bar take of the window's height above and below; together at most half of it.
    std::pair<double, double> overlayMargins() const;
    QString GetRotationText() const;

    // Position of receiver or prism
    void UpdatePositionMarker(double northing, double easting, double elevation, double speed, double heading);
    /// In the project's unit; undefined for none.
    void SetPositionAccuracy(double accuracy) { m_accuracy = accuracy; }
    /// Undefined while none is shown.
    PntXYZ GetPosition() const { return m_position ? m_position->place : PntXYZ(); }
    /// The position stays in the middle of the window.
    void SetFollowing(bool follows);
    bool IsFollowing() const { return m_follows; }
    /// Whether it was shown.
    bool HideDirectionArrow();
    void ShowInstrumentArrow();
    void ResetTrack();
    /// Draws the way that the receiver has come. A step shorter than `shortest` waits for the next one.
    void AddToTrack(const PntXYZ &place, double shortest);
    void ClearTrack();

    // Segments
    void SetMarkersSelectable(bool on);
    void SetLinesSelectable(bool on);
    bool AreMarkersSelectable() const { return m_markersSelectable; }
    bool AreLinesSelectable() const { return m_linesSelectable; }
    scene::Key IncludeInWorkarea(scene::Key segment);
    void DeleteByKey(scene::Key key);
    /// A wall of 10 by 10 cells; 0 when both points are the same.
    scene::Key InsertVerticalGrid(scene::Key segment, const PntXYZ &p1, const PntXYZ &p2, double height);

    // Picking
    struct Picked {
        Object *object = nullptr;
        scene::Key key = 0;
        scene::Kind kind = scene::Markers;
        PntXYZ place;
    };
    std::vector<scene::Hit> Select(const QPointF &pixel) const;
    /// The survey object among what lies under the finger. With a place of the window the surveyor chooses among
    /// points.
    Picked PickObject(const std::vector<scene::Hit> &hits, const std::optional<QPointF> &place);
    Object *ObjectFromKey(scene::Key key) const;
    /// The place on the map below a pixel.
    PntXYZ PlaceOf(const QPointF &pixel) const;

    /// Takes the place of the present tool.
    void SetOperator(std::unique_ptr<NDCOperator> tool);
    /// Whoever calls it holds on to it meanwhile: what it tells of may put another in its place.
    std::shared_ptr<NDCOperator> GetOperator() const { return m_operator; }

    NDCModel &model() { return m_model; }
    MapPicks &picks() { return m_picks; }

signals:
    void redrawNeeded();
    /// The surveyor has dragged the map somewhere else.
    void draggedByHand();

private:
    struct Position {
        PntXYZ place;
        double speed = 0;
        double heading = 0;
    };
    double aspect() const;
    bool isWorkareaSmall() const;
    scene::Box extents();
    double unknownElevation() const;
    std::optional<scene::Point> nearestTo(const QPointF &pixel) const;
    double topAzimuth() const;
    void turnCamera();
    void setSelectable(scene::Kinds kinds, bool on);
    void follow();
    QList<QRectF> overlayAreas(const scene::View &view) const;
    double rotationTextWidth() const;
    QStringList titleLines() const;
    double scaleBarPixels(const scene::View &view) const;
    void paintLabels(QPainter &painter, const scene::View &view, bool all);
    void paintTrack(QPainter &painter, const scene::View &view) const;
    void paintPosition(QPainter &painter, const scene::View &view);
    void paintNorthArrow(QPainter &painter, const scene::View &view);
    void paintScaleBar(QPainter &painter, const scene::View &view);
    void paintTitle(QPainter &painter);
    scene::Labels::Look textLook(int designSize, bool isBold) const;

    NDCModel &m_model;
    const CSurveyUtility &m_units;
    MapHost &m_host;
    MapPicks &m_picks;
    std::shared_ptr<NDCOperator> m_operator;
    scene::ScenePainter m_painter;
    scene::ScenePainter m_workareaPainter;
    mutable quint64 m_countedWorkarea = 0; // its revision then
    mutable bool m_isWorkareaSmall = true;
    std::optional<scene::Camera> m_paintedBy; // the camera and the size of the picture that the painter knows
    QSizeF m_paintedSize;
    MapTheme m_theme;
    QSizeF m_size;
    scene::Camera m_camera;
    std::vector<std::pair<scene::Camera, int>> m_history; // each with its view mode
    int m_viewMode = TopView;
    int m_colorMode = 1;
    double m_viewRotation = 0;
    QString m_rotationLabel;
    QString m_title, m_rememberedTitle, m_hint;
    bool m_isTitlePassing = false;
    bool m_showsScaleBar = true;
    bool m_markersSelectable = true, m_linesSelectable = true;

    std::optional<Position> m_position; // none while hidden
    Position m_painted; // where the marker was when the map was last painted
    double m_accuracy = undefined;
    bool m_follows = false;
    std::vector<PntXYZ> m_track;

    std::atomic<quint64> m_drawingVersion = 1;
    std::atomic<bool> m_isRedrawAsked = false;
};
