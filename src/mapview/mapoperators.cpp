#include "mapview/mapoperators.h"

#include "datamodel/points/points.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace scene;

int NDCOperator::OnLButtonDown(const MapTouch &touch)
{
    m_start = m_current = touch.pixel;
    m_isStarted = true;
    return NotUsed;
}

int NDCOperator::OnLButtonDownAndMove(const MapTouch &) { return NotUsed; }

int NDCOperator::OnLButtonUp(const MapTouch &)
{
    if (!m_isStarted)
        return NotUsed;
    m_isStarted = false;
    m_view.UpdateSafe();
    return Done;
}

bool NDCOperator::isTap(const MapTouch &touch) const
{
    return QLineF(m_start, touch.pixel).length() <= MapTouch::tapTolerance;
}

QPointF NDCOperator::window(const QPointF &pixel) const
{
    const QSizeF size = m_view.view().size();
    return {2 * pixel.x() / std::max(size.width(), 1.0) - 1, 1 - 2 * pixel.y() / std::max(size.height(), 1.0)};
}

void NDCOperator::paintRectangle(QPainter &painter, const QPointF &corner, const QPointF &opposite) const
{
    const MapTheme &theme = m_view.GetTheme();
    QColor fill = theme.accent;
    fill.setAlphaF(0.12f);
    painter.setBrush(fill);
    painter.setPen(QPen(theme.accent, 2));
    painter.drawRect(QRectF(corner, opposite).normalized());
}

// --- pan

int NDCOpCameraPan::OnLButtonDown(const MapTouch &touch)
{
    m_view.PushCameraHistory(1);
    m_camera = m_view.GetCamera();
    m_aimed = m_view.view().isPerspective() ? m_view.CameraAimedAt(touch.pixel) : m_camera;
    return NDCOperator::OnLButtonDown(touch);
}

int NDCOpCameraPan::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    // Both places are seen with the camera of the first touch, so that rounding errors do not add up.
    const View atPress(m_aimed, m_view.view().size());
    m_view.SetCamera(m_camera.moved(atPress.toWorld(m_start) - atPress.toWorld(touch.pixel)));
    emit m_view.draggedByHand();
    m_view.UpdateSafe();
    return Done;
}

// --- zoom

int NDCOpCameraZoom::OnLButtonDown(const MapTouch &touch)
{
    m_view.PushCameraHistory(1);
    m_camera = m_view.GetCamera();
    return NDCOperator::OnLButtonDown(touch);
}

int NDCOpCameraZoom::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    Camera camera = m_view.GetCamera();
    if (!(camera.width >= 0.01 && camera.height >= 0.01))
        return NotUsed;
    const double share = window(touch.pixel).y() - window(m_start).y();
    const Point arm = m_camera.position - m_camera.target;
    // In perspective, the camera stays where it is. Otherwise, objects between it and the target would get behind it.
    if (length(arm) > 1e-7 && share < 0.99 && camera.projection != Projection::Perspective)
        camera.position = m_camera.target + arm * (1 - share);
    if (share <= 0.99) {
        camera.width = std::max(m_camera.width * (1 - share), 0.05);
        camera.height = std::max(m_camera.height * (1 - share), 0.05);
    }
    m_view.SetCamera(camera);
    m_view.UpdateSafe();
    return Done;
}

// --- orbit

int NDCOpCameraOrbit::OnLButtonDown(const MapTouch &touch)
{
    NDCOperator::OnLButtonDown(touch);
    m_view.SetPerspective(true); // the previous view may have been a plan
    m_box = m_view.model().scene().extents(m_view.model().ModelKey(), true);
    m_view.UpdateSafe();
    return NotUsed;
}

static Point trackballPoint(const QPointF &p)
{
    const double d = p.x() * p.x() + p.y() * p.y();
    return d > 1 ? Point{p.x() / std::sqrt(d), p.y() / std::sqrt(d), 0} : Point{p.x(), p.y(), std::sqrt(1 - d)};
}

int NDCOpCameraOrbit::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    m_view.SetViewMode(FreeView);
    const QPointF from = window(m_current), to = window(touch.pixel), way = to - from;
    m_current = touch.pixel;
    const Point turn = cross(trackballPoint(from), trackballPoint(to));
    if (length(turn) == 0)
        return Done;
    // Splits the turn about an inclined axis into turns about the three axes of the screen.
    const Point axis = normalised(turn);
    const double degrees = 90 * std::hypot(way.x(), way.y());
    const auto part = [&](double others, double sign) {
        const double angle = others > 0.999 ? 0 : std::acos(others);
        return sign < 0 ? -angle * degrees : angle * degrees;
    };
    const double x2 = axis.x * axis.x, y2 = axis.y * axis.y, z2 = axis.z * axis.z;
    m_view.SetCamera(m_view.GetCamera()
                         .orbited(-part(x2 + z2, axis.y), 0)
                         .orbited(0, part(y2 + z2, axis.x))
                         .rolled(-part(x2 + y2, axis.z)));
    m_view.UpdateSafe();
    return Done;
}

int NDCOpCameraOrbit::OnLButtonUp(const MapTouch &touch)
{
    m_box = {};
    return NDCOperator::OnLButtonUp(touch);
}

void NDCOpCameraOrbit::Paint(QPainter &painter)
{
    if (m_box.isEmpty())
        return;
    const View view = m_view.view();
    Strokes lines;
    lines.start(view);
    lines.use({m_view.GetTheme().soft.rgba(), 1});
    const auto corners = m_box.corners();
    for (int corner = 0; corner < 8; ++corner)
        for (int side = 1; side < 8; side *= 2)
            if (!(corner & side)) {
                lines.moveTo(view.seen(corners[corner]));
                lines.lineTo(view.seen(corners[corner | side]));
                lines.end();
            }
    lines.paint(painter, true, nullptr);
}

// --- zoom window

int NDCOpCameraZoomBox::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    m_current = touch.pixel;
    m_view.UpdateSafe();
    return Done;
}

int NDCOpCameraZoomBox::OnLButtonUp(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    m_isStarted = false;
    m_view.UpdateSafe();
    if (isTap(touch))
        return Cancelled;
    const QRectF area = QRectF(m_start, touch.pixel).normalized();
    const View view = m_view.view();
    if (pickArea(m_view.model().scene(), m_view.model().SceneKey(), view, area, Everything, 1, false).empty())
        return Done;
    const double unit = 1 / view.pixelsPerUnit();
    if (!(std::hypot(area.width(), area.height()) * unit >= 0.01))
        return Done;
    m_view.PushCameraHistory(1);
    const View aimed(view.isPerspective() ? m_view.CameraAimedAt(area.center()) : view.camera(), view.size());
    Camera camera = m_view.GetCamera().moved(aimed.toWorld(area.center()) - aimed.camera().target);
    // Shows the whole rectangle, in the proportions of the window.
    const double aspect = view.size().width() / view.size().height();
    const double width = std::max({area.width(), area.height() * aspect}) * unit;
    camera.width = std::max(width, 0.05);
    camera.height = std::max(width / aspect, 0.05);
    emit m_view.draggedByHand();
    m_view.SetCamera(camera);
    return Done;
}

void NDCOpCameraZoomBox::Paint(QPainter &painter)
{
    if (m_isStarted && m_current != m_start)
        paintRectangle(painter, m_start, m_current);
}

// --- pick

static void setOnlySelectable(NDCView &view, Kinds kinds)
{
    Attributes &attributes = view.model().scene().attributes(view.model().ModelKey());
    attributes.setSelectable(Everything, false);
    attributes.setSelectable(kinds, true);
}

NDCOpSelectAperture::NDCOpSelectAperture(NDCView &view, PickMode mode) : NDCOperator(view), m_mode(mode), m_drag(view)
{
    Kinds kinds = Geometry;
    if (!view.AreMarkersSelectable())
        kinds &= ~Markers;
    if (!view.AreLinesSelectable())
        kinds &= ~Lines;
    switch (mode) {
    case PickMode::Nothing:
    case PickMode::Places:
        kinds = 0;
        break;
    case PickMode::Lines:
        kinds = Lines;
        break;
    case PickMode::Points: // lines are needed to find the vertices of drawings
    case PickMode::PointsAndLines:
        kinds = Markers | Lines;
        break;
    default:
        break;
    }
    setOnlySelectable(view, kinds);
}

int NDCOpSelectAperture::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (m_isStarted && !m_drag.IsStarted() && !isTap(touch))
        m_drag.OnLButtonDown({m_start});
    return m_drag.OnLButtonDownAndMove(touch);
}

int NDCOpSelectAperture::OnLButtonUp(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    OnLButtonDownAndMove(touch);
    m_isStarted = false;
    if (m_drag.IsStarted())
        return m_drag.OnLButtonUp(touch);
    pickAt(m_start); // a receiver of the pick may replace this tool by another one
    return Done;
}

void NDCOpSelectAperture::pickAt(QPointF pixel)
{
    const NDCUpdateLock lock(m_view.model().redrawSwitch());
    auto hits = m_view.Select(pixel);
    m_view.picks().MapTapped(m_view.PlaceOf(pixel));
    if (const Key line
        = m_mode == PickMode::Lines || m_view.picks().IsMapToolbarOpen() ? 0 : cornerOfDrawing(hits, pixel))
        return m_view.picks().BackgroundLinePicked(*m_view.ObjectFromKey(line), line, false);
    if (m_mode == PickMode::Points)
        std::erase_if(hits, [](const Hit &hit) { return hit.kind != Markers; });
    if (m_mode == PickMode::Places) {
        m_view.picks().NotifyPointPicked(nullptr, hits.empty() ? 0 : hits.front().item);
        return;
    }
    const NDCView::Picked picked = m_view.PickObject(hits, pixel);
    if (picked.object) {
        if (m_view.picks().IsMapToolbarOpen())
            offerMapToolbar(picked, pixel);
        reportObject(picked);
    } else if (hits.empty() && !offerMapToolbar(picked, pixel)) {
        m_view.picks().NothingPicked();
    }
}

/// Returns the line of a background drawing that has a vertex under the finger, or the circle that has its centre
/// there. Returns 0 if there is none, or if it is not clearly nearer than every point.
Key NDCOpSelectAperture::cornerOfDrawing(const std::vector<Hit> &hits, const QPointF &pixel) const
{
    constexpr double fingerPixels = 16, clearlyNearer = 4;
    const Scene &scene = m_view.model().scene();
    const View view = m_view.view();
    double nearest = fingerPixels;
    Key found = 0;
    for (const Hit &hit : hits) {
        if (hit.kind == Markers)
            nearest = std::min(nearest, hit.pixels - clearlyNearer);
        const Object *object = hit.kind == Lines ? m_view.ObjectFromKey(hit.item) : nullptr;
        if (!object || object->kind() != kindDXFObject)
            continue;
        const bool isCircle = scene.type(hit.item) == Type::Circle;
        const auto points = scene.points(hit.item);
        for (std::size_t i = 0; i < (isCircle ? 1 : points.size()); ++i) {
            const bool isOnArc = i == 1 && scene.type(hit.item) == Type::Arc;
            const Point corner = isCircle ? (points[0] + points[2]) * 0.5 : points[i]; // its centre
            const double away = QLineF(view.toPixel(corner), pixel).length();
            if (!isOnArc && away <= nearest) {
                nearest = away;
                found = hit.item;
            }
        }
    }
    return found;
}

bool NDCOpSelectAperture::offerMapToolbar(const NDCView::Picked &picked, const QPointF &pixel)
{
    if (!m_view.picks().OffersMapToolbar())
        return false;
    const bool isPoint = picked.object && picked.object->kind() == kindCgPoint;
    m_view.picks().ShowMapToolbar(isPoint ? picked.place : m_view.PlaceOf(pixel));
    return true;
}

void NDCOpSelectAperture::reportPoint(Object &point, Key key)
{
    const bool isForTool
        = (m_mode == PickMode::Points || m_mode == PickMode::PointsAndLines) && !m_view.picks().ShowsTappedPoints();
    if (isForTool)
        m_view.picks().NotifyPointPicked(&point, key);
    else
        m_view.picks().SelectPoint(point, key);
}

void NDCOpSelectAperture::reportObject(const NDCView::Picked &picked)
{
    Object &object = *picked.object;
    const bool wantsLines = m_mode == PickMode::Lines || m_mode == PickMode::PointsAndLines;
    switch (object.kind()) {
    case kindCgPoint:
        if (!m_view.picks().IsMapToolbarOpen())
            reportPoint(object, picked.key);
        break;
    case kindCgPoints:
    case kindFigures:
    case kindFigure:
        m_view.picks().FigurePicked(picked.key, wantsLines);
        break;
    case kindSpiral:
    case kindCurve:
    case kindLine:
    case kindIrregularLine:
    case kindChain:
        if (object.parent() && object.parent()->kind() == kindCoordGeom)
            reportGeometry(*object.parent(), picked.key);
        break;
    case kindCoordGeom:
        reportGeometry(object, picked.key);
        break;
    case kindDXFObject:
        if (picked.kind == Markers)
            reportPoint(object, picked.key);
        else if (picked.kind == Lines)
            m_view.picks().BackgroundLinePicked(object, picked.key, m_mode == PickMode::Lines);
        break;
    default:
        break;
    }
}

/// Reports the alignment or the parcel to which the line belongs. A tool that asks for lines gets the outline of a
/// parcel as a line.
void NDCOpSelectAperture::reportGeometry(Object &geometry, Key key)
{
    Object *owner = geometry.parent();
    if (owner && owner->kind() == kindCoordgeomCollection && owner->parent())
        owner = owner->parent();
    if (!owner)
        return;
    if (owner->kind() == kindAlignment)
        m_view.picks().AlignmentPicked(*owner);
    else if (owner->kind() == kindParcel && m_mode != PickMode::Lines)
        m_view.picks().ShowParcelTool(*owner);
    else
        m_view.picks().BackgroundLinePicked(geometry, key, m_mode == PickMode::Lines);
}

// --- window pick

NDCOpSelectArea::NDCOpSelectArea(NDCView &view, PickMode mode) : NDCOperator(view), m_mode(mode)
{
    setOnlySelectable(view,
        mode == PickMode::PointsInWindow      ? Markers
            : mode == PickMode::LinesInWindow ? Lines
                                              : Markers | Lines);
}

int NDCOpSelectArea::OnLButtonDownAndMove(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    m_current = touch.pixel;
    m_view.UpdateSafe();
    return Done;
}

int NDCOpSelectArea::OnLButtonUp(const MapTouch &touch)
{
    if (!m_isStarted)
        return NotUsed;
    m_isStarted = false;
    if (!touch.isControlHeld && !touch.isShiftHeld)
        m_selection.clear();
    const NDCModel &model = m_view.model();
    const auto hits = isTap(touch)
        ? m_view.Select(m_start)
        : pickArea(model.scene(), model.SceneKey(), m_view.view(), QRectF(m_start, touch.pixel).normalized());
    for (const Hit &hit : hits) {
        if (std::find(m_selection.begin(), m_selection.end(), hit.item) != m_selection.end())
            continue;
        if (touch.isShiftHeld) {
            m_selection.push_back(hit.item);
            continue;
        }
        Object *object = m_view.ObjectFromKey(hit.item);
        if (!object)
            continue;
        if (object->kind() == kindCgPoint && m_mode != PickMode::LinesInWindow)
            m_view.picks().NotifyPointPicked(object, hit.item);
        else if (object->kind() != kindCgPoint && hit.kind == Lines && m_mode != PickMode::PointsInWindow)
            m_view.picks().FigurePicked(hit.item, true);
    }
    if (!hits.empty())
        m_view.picks().CancelPick();
    m_view.UpdateSafe();
    return Done;
}

void NDCOpSelectArea::Paint(QPainter &painter)
{
    paintSelection(painter);
    if (m_isStarted && m_current != m_start)
        paintRectangle(painter, m_start, m_current);
}

void NDCOpSelectArea::paintSelection(QPainter &painter)
{
    const View view = m_view.view();
    Strokes lines;
    lines.start(view);
    lines.use({m_view.GetTheme().accent.rgba(), 4});
    for (const Key key : m_selection) {
        const auto points = m_view.model().scene().points(key);
        if (points.size() == 1)
            Symbols::draw(painter, view.toPixel(points[0]),
                {markerSymbol(u"(*)"), 14, m_view.GetTheme().accent.rgba(), m_view.GetTheme().background.rgba()});
        for (std::size_t i = 0; i < points.size(); ++i)
            i == 0 ? lines.moveTo(view.seen(points[i])) : lines.lineTo(view.seen(points[i]));
        if (points.size() > 1)
            lines.end();
    }
    lines.paint(painter, true, nullptr);
}
