#include "mapview/ndcview.h"

#include "datamodel/points/points.h"
#include "datamodel/surfaces.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "mapview/mapoperators.h"
#include "text_mapview.h"
#include "units/surveyutility.h"

#include <cmath>

using namespace scene;

static constexpr std::size_t historySize = 10;
static constexpr double pickRadius = 24; // pixels: a gloved finger

NDCView::NDCView(NDCModel &model, const CSurveyUtility &units, MapHost &host, MapPicks &picks, QObject *parent)
    : QObject(parent),
      m_model(model),
      m_units(units),
      m_host(host),
      m_picks(picks)
{
    model.redrawSwitch().redraw = [this] { UpdateSafe(); };
    RefreshViewRotation();
}

NDCView::~NDCView() { m_model.redrawSwitch().redraw = nullptr; }

void NDCView::UpdateSafe()
{
    ++m_drawingVersion;
    UpdateOverlay();
}

static std::size_t itemsBelow(const Segment &segment)
{
    std::size_t count = segment.items.size() - segment.deadItems;
    for (const auto &child : segment.children)
        count += child ? itemsBelow(*child) : 0;
    return count;
}

std::size_t NDCView::CountItems() const
{
    const Segment *drawing = m_model.scene().data(m_model.SceneKey());
    return drawing ? itemsBelow(*drawing) : 0;
}

/// Returns whether the work area has few items. A small one is painted over the drawing each time. A large one, such as
/// marks on all points of a town, is painted with the drawing.
bool NDCView::isWorkareaSmall() const
{
    constexpr std::size_t maxItems = 2000;
    const Segment *workarea = m_model.scene().data(m_model.WorkareaKey());
    if (workarea && std::exchange(m_countedWorkarea, workarea->revision) != workarea->revision)
        m_isWorkareaSmall = itemsBelow(*workarea) <= maxItems;
    return m_isWorkareaSmall;
}

quint64 NDCView::sceneRevision() const
{
    constexpr quint64 withWorkarea = quint64(1) << 62;
    const Segment *workarea = m_model.scene().data(m_model.WorkareaKey());
    const quint64 all = m_model.scene().revision();
    return isWorkareaSmall() && workarea ? all - workarea->revision : all + withWorkarea;
}

void NDCView::UpdateOverlay()
{
    if (m_isRedrawAsked.exchange(true))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            m_isRedrawAsked = false;
            if (m_model.redrawSwitch().isOn())
                emit redrawNeeded();
        },
        Qt::QueuedConnection);
}

void NDCView::SetWindowSize(const QSizeF &pixels) { m_size = pixels; }

void NDCView::SetTheme(const MapTheme &theme)
{
    m_theme = theme;
    SetColorMode(m_colorMode);
}

double NDCView::aspect() const
{
    return m_size.width() > 0 && m_size.height() > 0 ? m_size.width() / m_size.height() : 1;
}

/// Returns the elevation at which points without elevation are drawn: that of the lowest ground, because 0 could be far
/// below a mountain village.
double NDCView::unknownElevation() const
{
    const Segment *model = m_model.scene().data(m_model.ModelKey());
    return model && model->reach.hasElevation() ? model->reach.low.z : 0;
}

View NDCView::view() const
{
    View now(m_camera, m_size, unknownElevation());
    if (m_paintedBy == m_camera && m_paintedSize == m_size)
        now.setFaces(&m_painter.faces());
    return now;
}

// --- camera

void NDCView::SetCamera(const Camera &camera)
{
    if (camera == m_camera)
        return;
    m_camera = camera;
    UpdateSafe(); // a tap must never refer to a picture that was made with an earlier camera
}

void NDCView::PushCameraHistory(int push)
{
    if (push) {
        if (m_history.size() == historySize)
            m_history.erase(m_history.begin());
        m_history.push_back({m_camera, m_viewMode});
    } else if (!m_history.empty()) {
        const auto [camera, viewMode] = m_history.back();
        m_history.pop_back();
        m_viewMode = viewMode;
        SetCamera(camera);
        turnCamera(); // the map may have been turned since
    }
}

Box NDCView::extents()
{
    if (const auto layers = m_host.RefreshLayers())
        return *layers;
    Box box = m_model.scene().extents(m_model.SceneKey(), true);
    if (box.isEmpty() && m_position) // nothing is stored yet, so the present position is shown
        box.add(scenePoint(m_position->place));
    return box;
}

void NDCView::FitWorld() { SetCamera(fitted(m_camera, extents(), aspect())); }

void NDCView::FitBesideOverlay()
{
    const Box box = extents();
    SetCamera(fitted(m_camera, box, aspect()));
    if (box.isEmpty() || m_size.isEmpty())
        return;
    const View fitted = view();
    double top = m_size.height(), bottom = 0;
    for (const Point &corner : {box.low, box.high, Point{box.low.x, box.high.y, 0}, Point{box.high.x, box.low.y, 0}}) {
        const double y = fitted.toPixel(corner).y();
        top = std::min(top, y);
        bottom = std::max(bottom, y);
    }
    const auto [above, below] = overlayMargins();
    const double room = m_size.height() - above - below;
    if (top >= above && bottom <= m_size.height() - below)
        return;
    Camera camera = m_camera;
    const double farther = std::max((bottom - top) / room, 1.0);
    camera.width *= farther;
    camera.height *= farther;
    const Point up = camera.up * ((above - below) / 2 * farther / fitted.pixelsPerUnit());
    camera.target = camera.target + up;
    camera.position = camera.position + up;
    SetCamera(camera);
}

void NDCView::LookFromAbove(Camera camera)
{
    camera.position = camera.target + Point{0, 0, length(camera.position - camera.target)};
    camera.projection = Projection::Orthographic;
    m_viewMode = TopView;
    SetCamera(camera);
    turnCamera();
}

void NDCView::CentreOn(const PntXYZ &place)
{
    if (crds_xyDefined(place))
        SetCamera(m_camera.moved(Point{place.x, place.y, view().elevationOf(place.z)} - m_camera.target));
}

void NDCView::BringAllIntoView(std::vector<PntXYZ> places)
{
    std::erase_if(places, [](const PntXYZ &place) { return !crds_xyDefined(place); });
    const View seen = view();
    const auto [above, below] = overlayMargins();
    const QRectF free(0, above, m_size.width(), m_size.height() - above - below);
    const auto inSpace = [&seen](const PntXYZ &place) { return Point{place.x, place.y, seen.elevationOf(place.z)}; };
    if (std::ranges::all_of(places, [&](const PntXYZ &place) { return free.contains(seen.toPixel(inSpace(place))); }))
        return;
    Box box;
    for (const PntXYZ &place : places)
        box.add(inSpace(place));
    const Camera camera = m_camera.moved(box.middle() - m_camera.target);
    const View centred(camera, m_size, unknownElevation());
    constexpr double sideShare = 0.6; // leaves room for the names beside the places
    constexpr double heightShare = 0.8;
    const double across = sideShare * free.width() / 2,
                 up = heightShare * (m_size.height() / 2 - std::max(above, below));
    double farther = 1;
    for (const PntXYZ &place : places) {
        const QPointF off = centred.toPixel(inSpace(place)) - QPointF(m_size.width() / 2, m_size.height() / 2);
        farther = std::max({farther, std::abs(off.x()) / across, std::abs(off.y()) / up});
    }
    SetCamera(camera.zoomed(1 / farther));
}

void NDCView::ZoomToObject(Key key)
{
    const Scene &scene = m_model.scene();
    const Camera camera = zoomedTo(m_camera, scene.extents(key, true), m_viewMode == TopView);
    const bool isPerspective = camera.projection == Projection::Perspective;
    SetCamera(isPerspective ? inPerspective(camera, scene.extents(m_model.SceneKey(), true)) : camera);
    UpdateSafe();
}

void NDCView::ZoomToPoint(const Pnt &point, bool mark)
{
    if (!crds_xyDefined(point))
        return;
    LookFromAbove(centredOn(m_camera, point));
    if (mark)
        m_model.MarkPosition(m_model.OpenSketch(QStringLiteral("zoomedpoint")), point, Mark::Start);
}

void NDCView::ZoomToStakeTarget(const PntXYZ &first, const PntXYZ &second, double margin)
{
    if (crds_xyDefined(first) && crds_xyDefined(second))
        LookFromAbove(showingBoth(m_camera, first, second, margin, aspect(), topAzimuth()));
}

void NDCView::FitBox(double x1, double x2, double y1, double y2, double factor, bool isStretched)
{
    LookFromAbove(boxed(x1, x2, y1, y2, factor, isStretched));
}

void NDCView::SetPerspectiveView(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height)
{
    if (crds_xyDefined(p1) && crds_xyDefined(p2) && crds_xyDefined(p3) && dist(p1, p2) > 0 && height > 0) {
        m_viewMode = FreeView;
        SetCamera(facing(p1, p2, p3, height));
    }
}

/// Returns the place of the item at this pixel, or of the one nearest to it. If there is none near the window, returns
/// the middle of the drawing, or nullopt if that is empty.
std::optional<Point> NDCView::nearestTo(const QPointF &pixel) const
{
    const View now = view();
    const double farthest = std::hypot(m_size.width(), m_size.height());
    std::optional<Point> nearest;
    for (double radius = pickRadius; !nearest && radius < 4 * farthest; radius *= 4) {
        for (const Hit &hit : pick(m_model.scene(), m_model.ModelKey(), now, pixel, radius, false)) {
            if (std::isfinite(hit.at.z))
                return hit.at;
            if (!nearest)
                nearest = Point{hit.at.x, hit.at.y, now.elevationOf(hit.at.z)};
        }
    }
    const Box all = m_model.scene().extents(m_model.ModelKey(), true);
    return nearest || all.isEmpty() ? nearest : all.middle();
}

Camera NDCView::CameraAimedAt(const QPointF &pixel) const
{
    const auto place = nearestTo(pixel);
    return place ? aimedAt(m_camera, *place) : m_camera;
}

void NDCView::SetPerspective(bool on)
{
    const bool isOn = m_camera.projection == Projection::Perspective;
    if (!on) {
        if (isOn && m_camera.direction().z > 1 - 1e-12)
            LookFromAbove(m_camera);
        return;
    }
    const Camera aimed = CameraAimedAt({m_size.width() / 2, m_size.height() / 2});
    if (!isOn) {
        m_viewMode = FreeView;
        SetCamera(inPerspective(aimed, m_model.scene().extents(m_model.SceneKey(), true)));
    } else if (length(aimed.target - m_camera.target) > 0.5 * std::min(m_camera.width, m_camera.height)) {
        SetCamera(aimed); // otherwise an object far from the target would leave the window when the map is turned
    }
}

void NDCView::PanCamera(int right, int up)
{
    // Moves along the edges of the screen, even if the map is turned.
    const View now = view();
    const Point middle = now.toWorld({m_size.width() / 2, m_size.height() / 2});
    const Point there = now.toWorld({m_size.width() / 2 + 0.1 * right * m_camera.width * now.pixelsPerUnit(),
        m_size.height() / 2 - 0.1 * up * m_camera.height * now.pixelsPerUnit()});
    SetCamera(m_camera.moved(middle - there));
    UpdateSafe();
}

void NDCView::OrbitCamera(int right, int up)
{
    m_viewMode = FreeView;
    SetCamera(m_camera.orbited(right * 5, up * 5));
    UpdateSafe();
}

void NDCView::ZoomCamera(int direction)
{
    SetCamera(m_camera.zoomed(direction > 0 ? 1.25 : 0.75));
    UpdateSafe();
}

void NDCView::ZoomAbout(const QPointF &pixel, double factor)
{
    // Limits the zoom: nothing more can be seen below a twentieth of a unit, or beyond the size of the Earth.
    const double width = m_camera.width / factor, height = m_camera.height / factor;
    if (!(factor > 0) || (factor > 1 && std::min(width, height) < 0.05)
        || (factor < 1 && std::max(width, height) > 1e9))
        return;
    const Camera nearer = m_camera.zoomed(factor);
    const auto place = m_camera.projection == Projection::Perspective ? nearestTo(pixel) : std::nullopt;
    const auto seenAt
        = [&](const Camera &camera) { return View(place ? aimedAt(camera, *place) : camera, m_size).toWorld(pixel); };
    SetCamera(nearer.moved(seenAt(m_camera) - seenAt(nearer)));
    UpdateSafe();
}

void NDCView::SetViewMode(int mode)
{
    m_viewMode = mode;
    if (mode < TopView || mode > Isometric)
        return;
    FitWorld();
    SetCamera(seenFrom(m_camera, ViewMode(mode)));
    turnCamera();
    if (mode != TopView)
        SetCamera(showingAll(m_camera, extents(), aspect()));
}

double NDCView::topAzimuth() const { return m_viewRotation - m_host.GetMapRotation(); }

void NDCView::turnCamera()
{
    if (m_viewMode != TopView)
        return;
    Camera camera = m_camera;
    const double azimuth = degToRad(topAzimuth());
    camera.up = azimuth == 0 ? Point{0, 1, 0} : Point{std::sin(azimuth), std::cos(azimuth), 0};
    SetCamera(camera);
}

void NDCView::SetViewRotation(double azimuth, const QString &label)
{
    m_viewRotation = azimuth;
    if (!label.isNull())
        m_rotationLabel = label;
    turnCamera();
}

// --- look

void NDCView::SetColorMode(int on, int apply)
{
    Scene &scene = m_model.scene();
    m_colorMode = on;
    if (!on && !apply)
        return;
    Attributes &attributes = scene.attributes(m_model.ModelKey());
    attributes.locksColour = !on;
    if (on)
        attributes.faceColour = attributes.edgeColour = attributes.lineColour = attributes.markerColour = std::nullopt;
    else
        attributes.colour(Geometry, unobtrusiveColour(m_theme.isDark));
}

void NDCView::SetTitle(const QString &title, int mode)
{
    m_isTitlePassing = mode == 1 && !title.isEmpty();
    m_title = mode == 1 && title.isEmpty() ? m_rememberedTitle : title;
    if (mode == 0)
        m_rememberedTitle = title;
    UpdateSafe();
}

void NDCView::SetHint(const QString &hint)
{
    if (std::exchange(m_hint, hint) != hint)
        UpdateSafe();
}

// --- position

void NDCView::UpdatePositionMarker(double northing, double easting, double elevation, double speed, double heading)
{
    const Position position{{easting, northing, elevation}, speed, heading};
    if (!crds_xyDefined(position.place))
        return;
    // The position is stored even if it is not worth a redraw now, because the next redraw may be from a nearer camera.
    const bool wasShown = std::exchange(m_position, position).has_value();
    const double tolerance = 0.01 * std::min(m_camera.width, m_camera.height);
    if (wasShown && std::abs(position.place.x - m_painted.place.x) < tolerance
        && std::abs(position.place.y - m_painted.place.y) < tolerance && speed < 0.1 && m_painted.speed < 0.1)
        return;
    follow();
    UpdateOverlay();
}

void NDCView::SetFollowing(bool follows)
{
    m_follows = follows;
    follow();
    UpdateSafe();
}

void NDCView::follow()
{
    if (m_follows && m_position)
        CentreOn(m_position->place);
}

bool NDCView::HideDirectionArrow()
{
    const bool wasShown = m_position.has_value();
    m_position.reset();
    if (wasShown)
        UpdateOverlay();
    return wasShown;
}

void NDCView::ShowInstrumentArrow()
{
    const InstrumentKind kind = m_host.GetInstrumentKind();
    if (isGnssKind(kind))
        SetTitle({});
    const Key orientation = m_model.scene().segment(m_model.WorkareaKey(), "orientation");
    m_model.scene().attributes(orientation).isHidden
        = !isTotalStationKind(kind) && kind != InstrumentKind::DistanceMeter;
    HideDirectionArrow();
}

void NDCView::ResetTrack()
{
    HideDirectionArrow();
    m_track.clear();
    m_model.scene().clear(m_model.WorkareaKey(), Scene::Items | Scene::Children);
    m_model.scene().segment(m_model.WorkareaKey(), "orientation");
}

void NDCView::AddToTrack(const PntXYZ &place, double shortest)
{
    constexpr std::size_t maxPlaces = 4000;
    if (!m_track.empty() && !(dist(m_track.back(), place) >= shortest))
        return;
    // Limits the memory for a long day by removing every second place, but not the last one.
    if (m_track.size() > maxPlaces) {
        for (std::size_t i = 1; 2 * i < m_track.size(); ++i)
            m_track[i] = m_track[2 * i];
        m_track.resize((m_track.size() + 1) / 2);
    }
    m_track.push_back(place);
    UpdateOverlay();
}

void NDCView::ClearTrack()
{
    m_track.clear();
    UpdateOverlay();
}

// --- segments

void NDCView::setSelectable(Kinds kinds, bool on)
{
    m_model.scene().attributes(m_model.ModelKey()).setSelectable(kinds, on);
}

void NDCView::SetMarkersSelectable(bool on)
{
    m_markersSelectable = on;
    setSelectable(Markers, on);
}

void NDCView::SetLinesSelectable(bool on)
{
    m_linesSelectable = on;
    setSelectable(Lines, on);
}

Key NDCView::IncludeInWorkarea(Key segment) { return m_model.scene().include(m_model.WorkareaKey(), segment); }

void NDCView::DeleteByKey(Key key) { m_model.scene().remove(key); }

Key NDCView::InsertVerticalGrid(Key segment, const PntXYZ &p1, const PntXYZ &p2, double height)
{
    if (!crds_xyDefined(p1) || !crds_xyDefined(p2) || (p1.x == p2.x && p1.y == p2.y && p1.z == p2.z))
        return 0;
    const auto at = [](const PntXYZ &p) { return Point{p.x, p.y, isDefined(p.z) ? p.z : 0}; };
    return m_model.scene().insertGrid(segment, at(p1), (at(p2) - at(p1)) * 0.1, {0, 0, height / 10}, 10, 10);
}

// --- picking

std::vector<Hit> NDCView::Select(const QPointF &pixel) const
{
    return pick(m_model.scene(), m_model.SceneKey(), view(), pixel, pickRadius);
}

static Object *ownerOf(const Scene &scene, Key key)
{
    return reinterpret_cast<Object *>(std::uintptr_t(scene.owner(key)));
}

Object *NDCView::ObjectFromKey(Key key) const
{
    Object *object = ownerOf(m_model.scene(), key);
    if (object && object->kind() == kindCgPoints && m_model.scene().type(key) == Type::Marker)
        if (Object *point = m_host.FindPointByMarker(*object, key))
            return point;
    return object;
}

/// Returns a text such as "1042 : manhole", for the menu with several points.
static QString described(const Object &object)
{
    const auto *point = dynamic_cast<const PointType *>(&object);
    if (!point)
        return QString::fromUtf8(object.rawName());
    QString what = point->hasValue_Code() ? point->getCode() : point->getDesc();
    if (what.isEmpty() && point->getRole() == EnumSurveyRoleType::storedDuringStakeOut)
        what = CLoadStr(text::MapStake); // the menu often shows it beside its design point
    return what.isEmpty() ? point->getName() : point->getName() + " : " + what;
}

NDCView::Picked NDCView::PickObject(const std::vector<Hit> &hits, const std::optional<QPointF> &place)
{
    std::vector<Picked> points;
    Picked first;
    bool hasCorner = false;
    for (const Hit &hit : hits) {
        Object *owner = ownerOf(m_model.scene(), hit.item);
        if (!owner)
            continue;
        const Picked picked{ObjectFromKey(hit.item), hit.item, hit.kind, surveyPoint(hit.at)};
        if (!first.object)
            first = picked;
        const bool isPoint = picked.object->kind() == kindCgPoint || owner->kind() == kindDXFObject;
        if (hit.kind != Markers || !isPoint)
            continue;
        // Vertices of a drawing have no names, so only the nearest one is offered. The surveyor can zoom in to get
        // another one.
        if (!described(*picked.object).isEmpty() || !std::exchange(hasCorner, true))
            points.push_back(picked);
    }
    if (points.empty() || first.kind != Markers)
        return first;
    if (points.size() == 1 || !place)
        return points.front();
    QStringList entries{"Multiple Pts"};
    for (const Picked &point : points) {
        const QString name = described(*point.object);
        entries << (name.isEmpty() ? CLoadStr(text::CornerOfDrawing) : name);
    }
    const int chosen = m_host.ChooseFrom(entries, *place);
    return chosen >= 0 && chosen < int(points.size()) ? points[chosen] : Picked();
}

PntXYZ NDCView::PlaceOf(const QPointF &pixel) const
{
    const View now = view();
    // In an inclined view, the place is where the line of sight reaches the elevation of the nearest item.
    const auto ground = now.isPlan() ? std::nullopt : nearestTo(pixel);
    const Point on = now.toElevation(pixel, ground.value_or(m_camera.target).z).value_or(now.toWorld(pixel));
    return {on.x, on.y, undefined};
}

void NDCView::SetOperator(std::unique_ptr<NDCOperator> tool) { m_operator = std::move(tool); }
