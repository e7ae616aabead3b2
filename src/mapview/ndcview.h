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

/// The map's colours and sizes, from the program's theme.
struct MapTheme : scene::SceneTheme {
    bool isDark = false;
};

/// The map: a camera in front of the project's drawing, and the overlay. It has no window of its own. The widget that
/// shows it sets its size, paints it after redrawNeeded(), and passes on the touches. Only UpdateSafe() and
/// UpdateOverlay() are thread-safe.
class NDCView : public QObject {
    Q_OBJECT
public:
    NDCView(NDCModel &model, const CSurveyUtility &units, MapHost &host, MapPicks &picks, QObject *parent = nullptr);
    ~NDCView() override;

    /// Requests a redraw. Several requests are combined into one redraw. There is none while the map's redraw switch is
    /// off.
    void UpdateSafe();
    /// Requests a redraw after changes in the work area or of the position, for which the drawing itself need not be
    /// painted again.
    void UpdateOverlay();
    /// Returns a number that changes whenever the drawing may look different. The overlay does not count.
    quint64 drawingVersion() const { return m_drawingVersion + sceneRevision(); }
    /// Returns a number that changes with the contents of the drawing, but not with the camera, texts or colours.
    quint64 sceneRevision() const;
    void Paint(QPainter &painter);
    /// PaintGround(), PaintDrawing() and PaintOverlay() are the steps of painting, for a window that moves the last
    /// picture of the drawing while a new one is made. The ground includes the track, which Paint() leaves out.
    void PaintGround(QPainter &painter);
    /// Paints no background. If `part` is given, paints only this part of the window. `camera` is used instead of the
    /// present camera.
    void PaintDrawing(QPainter &painter, const QRectF &part = {}, const scene::Camera *camera = nullptr);
    void PaintOverlay(QPainter &painter);

    /// Exports the drawing for paper or other programs: as SVG if the path ends in .svg, else as PDF.
    [[nodiscard]] std::optional<Failure> ExportDrawing(ExportPart part, const QString &path);
    /// Returns the number of items in the drawing, from which the duration of an export can be estimated.
    std::size_t CountItems() const;

    void SetWindowSize(const QSizeF &pixels);
    void SetTheme(const MapTheme &theme);
    const MapTheme &GetTheme() const { return m_theme; }
    scene::View view() const;

    // Camera
    const scene::Camera &GetCamera() const { return m_camera; }
    void SetCamera(const scene::Camera &camera);
    /// 1 stores the present camera; 0 returns to the camera stored last and removes it from the history. Ten cameras
    /// are kept.
    void PushCameraHistory(int push);
    void ClearCameraHistory() { m_history.clear(); }
    /// Shows the whole drawing or, if it is empty, the present position.
    void FitWorld();
    /// Shows the whole drawing between the north arrow at the top and the scale bar at the bottom. Call only while the
    /// map is seen from above.
    void FitBesideOverlay();
    /// Shows the map as a plan, with the target and the scale of this camera.
    void LookFromAbove(scene::Camera camera);
    /// Moves the place to the middle of the window, without changing scale or direction.
    void CentreOn(const PntXYZ &place);
    /// Moves the map only if the place is outside the window or under the overlay.
    void BringIntoView(const PntXYZ &place) { BringAllIntoView({place}); }
    /// Moves the map only if one of the places is outside the window or under the overlay. Zooms out if they have no
    /// room at the present scale.
    void BringAllIntoView(std::vector<PntXYZ> places);
    void ZoomToObject(scene::Key key);
    void ZoomToPoint(const Pnt &point, bool mark);
    void ZoomToStakeTarget(const PntXYZ &first, const PntXYZ &second, double margin = 0.2);
    void FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched);
    void SetPerspectiveView(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height);
    /// On: shows the map in perspective, turning about what is in the middle of the window. Off: returns to the plan if
    /// the map is still seen straight from above.
    void SetPerspective(bool on);
    /// Returns the present camera, aimed at the item at this pixel or the one nearest to it.
    scene::Camera CameraAimedAt(const QPointF &pixel) const;
    /// PanCamera() moves by tenths of the visible area, OrbitCamera() turns by steps of 5 degrees, and ZoomCamera()
    /// zooms by a quarter in or out.
    void PanCamera(int right, int up);
    void OrbitCamera(int right, int up);
    void ZoomCamera(int direction);
    /// Zooms while the place at this pixel stays there, for mouse wheel and pinch gestures. A factor above 1 zooms in.
    void ZoomAbout(const QPointF &pixel, double factor);
    void SetViewMode(int mode);
    int GetViewMode() const { return m_viewMode; }
    /// Turns the map so that this azimuth points up, apart from the rotation by MapHost::GetMapRotation(). The label
    /// beside the north arrow stays until another one is given.
    void SetViewRotation(double azimuth, const QString &label = {});
    void RefreshViewRotation() { SetViewRotation(m_viewRotation); }
    double GetViewRotation() const { return m_viewRotation; }

    // 1 shows objects in their own colours, 0 shows all in one muted colour, so that the graphics of a tool stand out.
    void SetColorMode(int on, int apply = 1);
    int GetColorMode() const { return m_colorMode; }
    /// Mode 0 sets the title. Mode 1 shows a temporary title; an empty one brings back the title that was set.
    void SetTitle(const QString &title, int mode = 0);
    /// Sets a hint on what must be done before measuring is possible. It is shown instead of the title, but not instead
    /// of a temporary one.
    void SetHint(const QString &hint);
    QString GetTitle() const { return m_hint.isEmpty() || m_isTitlePassing ? m_title : m_hint; }
    void SetScaleBarShown(bool shown) { m_showsScaleBar = shown; }
    bool IsScaleBarShown() const { return m_showsScaleBar; }
    /// Returns the label of the scale bar; empty unless the map is seen from above.
    QString GetScaleText() const;
    /// Returns the heights in pixels that the north arrow takes at the top of the window and the scale bar at the
    /// bottom; together at most half the window's height.
    std::pair<double, double> overlayMargins() const;
    QString GetRotationText() const;

    // Position of receiver or prism
    void UpdatePositionMarker(double northing, double easting, double elevation, double speed, double heading);
    /// In the project's length unit; undefined if unknown.
    void SetPositionAccuracy(double accuracy) { m_accuracy = accuracy; }
    /// Returns undefined coordinates while no position is shown.
    PntXYZ GetPosition() const { return m_position ? m_position->place : PntXYZ(); }
    /// Keeps the position in the middle of the window while `follows` is true.
    void SetFollowing(bool follows);
    bool IsFollowing() const { return m_follows; }
    /// Returns whether the arrow was visible.
    bool HideDirectionArrow();
    void ShowInstrumentArrow();
    void ResetTrack();
    /// Adds a place to the track of the receiver, unless it is nearer than `shortest` to the last one.
    void AddToTrack(const PntXYZ &place, double shortest);
    void ClearTrack();

    // Segments
    void SetMarkersSelectable(bool on);
    void SetLinesSelectable(bool on);
    bool AreMarkersSelectable() const { return m_markersSelectable; }
    bool AreLinesSelectable() const { return m_linesSelectable; }
    scene::Key IncludeInWorkarea(scene::Key segment);
    void DeleteByKey(scene::Key key);
    /// Inserts a vertical grid of 10 by 10 cells. Returns 0 if the points are the same or undefined.
    scene::Key InsertVerticalGrid(scene::Key segment, const PntXYZ &p1, const PntXYZ &p2, double height);

    // Picking
    struct Picked {
        Object *object = nullptr;
        scene::Key key = 0;
        scene::Kind kind = scene::Markers;
        PntXYZ place;
    };
    std::vector<scene::Hit> Select(const QPointF &pixel) const;
    /// Returns the survey object among `hits`. If there are several points and `place` is given, the surveyor chooses
    /// one from a menu at this pixel.
    Picked PickObject(const std::vector<scene::Hit> &hits, const std::optional<QPointF> &place);
    Object *ObjectFromKey(scene::Key key) const;
    /// Returns the place on the ground at this pixel, without an elevation.
    PntXYZ PlaceOf(const QPointF &pixel) const;

    /// Replaces the present tool.
    void SetOperator(std::unique_ptr<NDCOperator> tool);
    /// Keep the returned pointer while calling the tool, because a receiver of its reports may replace it.
    std::shared_ptr<NDCOperator> GetOperator() const { return m_operator; }

    NDCModel &model() { return m_model; }
    MapPicks &picks() { return m_picks; }

signals:
    void redrawNeeded();
    /// The surveyor has moved the map to another place.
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
    std::vector<MapLabel> placeLabels(const scene::View &view, bool all, const QList<QRectF> &texts) const;
    void paintLabels(QPainter &painter, const std::vector<MapLabel> &labels);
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
    mutable quint64 m_countedWorkarea = 0; // its revision when its items were last counted
    mutable bool m_isWorkareaSmall = true;
    std::optional<scene::Camera> m_paintedBy; // camera and size of the last picture, whose faces `m_painter` knows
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
