#include "kit/scene/camera.h"

#include "kit/scene/facebuffer.h"

#include <numbers>

namespace scene {

/// Turns a vector about an axis with Rodrigues' formula.
static Point turned(const Point &v, const Point &axis, double degrees)
{
    const double a = degrees * std::numbers::pi / 180, c = std::cos(a), s = std::sin(a);
    return v * c + cross(axis, v) * s + axis * (dot(axis, v) * (1 - c));
}

Camera Camera::orbited(double right, double upwards) const
{
    Camera result = *this;
    const Point top = normalised(up, {0, 1, 0});
    Point arm = turned(position - target, top, right);
    const Point side = normalised(cross(top, arm), {1, 0, 0});
    arm = turned(arm, side, -upwards);
    result.up = turned(top, side, -upwards);
    result.position = target + arm;
    return result;
}

Camera Camera::rolled(double degrees) const
{
    Camera result = *this;
    result.up = turned(normalised(up, {0, 1, 0}), direction(), degrees);
    return result;
}

Camera Camera::zoomed(double factor) const
{
    Camera result = *this;
    if (factor > 0) {
        result.width /= factor;
        result.height /= factor;
    }
    return result;
}

Camera Camera::moved(const Point &by) const
{
    Camera result = *this;
    result.position = position + by;
    result.target = target + by;
    return result;
}

View::View(const Camera &camera, const QSizeF &pixels, double unknownElevation)
    : m_camera(camera),
      m_size(pixels),
      m_centre(pixels.width() / 2, pixels.height() / 2),
      m_unknownElevation(unknownElevation)
{
    m_forward = camera.direction() * -1;
    Point side = cross(m_forward, camera.up);
    if (!(length(side) > 1e-9 * length(camera.up))) // looking along the upward direction
        side = cross(m_forward, std::abs(m_forward.z) > 0.9 ? Point{0, 1, 0} : Point{0, 0, 1});
    m_right = normalised(side);
    m_up = cross(m_right, m_forward);
    m_isPerspective = camera.projection == Projection::Perspective;
    m_isPlan = !m_isPerspective && m_forward.z < -0.999999;
    if (m_isPlan) { // exactly vertical, because otherwise unknown elevations would move points
        m_forward = {0, 0, -1};
        m_right = normalised(Point{m_right.x, m_right.y, 0}, {1, 0, 0});
        m_up = {-m_right.y, m_right.x, 0};
    }
    m_distance = std::max(length(camera.position - camera.target), 1e-9);
    m_near = -m_distance * 0.999;

    const double width = camera.width > 0 ? camera.width : 1, height = camera.height > 0 ? camera.height : 1;
    m_scaleX = std::max(pixels.width(), 0.0) / width;
    m_scaleY = std::max(pixels.height(), 0.0) / height;
    if (camera.projection != Projection::Stretched)
        m_scaleX = m_scaleY = std::min(m_scaleX, m_scaleY);
}

Point View::toWorld(const QPointF &pixel) const
{
    if (isEmpty())
        return m_camera.target;
    return m_camera.target + m_right * ((pixel.x() - m_centre.x()) / m_scaleX)
        + m_up * ((m_centre.y() - pixel.y()) / m_scaleY);
}

std::optional<Point> View::toElevation(const QPointF &pixel, double z) const
{
    const Point through = toWorld(pixel);
    const Point sight = m_isPerspective ? normalised(through - m_camera.position) : m_forward;
    if (std::abs(sight.z) < 1e-6)
        return std::nullopt;
    const double way = (z - through.z) / sight.z;
    if (m_isPerspective && way < -length(through - m_camera.position))
        return std::nullopt; // behind the eye
    Point p = through + sight * way;
    p.z = z;
    return p;
}

bool View::isBehindFaces(const Seen &s) const { return m_faces->hides(toPixel(s), nearness(s), *this); }

bool View::clipToVisibleSide(Seen &from, Seen &to) const
{
    const bool fromShows = isInFrontOfCamera(from), toShows = isInFrontOfCamera(to);
    if (fromShows && toShows)
        return true;
    if (!fromShows && !toShows)
        return false;
    const double edge = m_near + m_distance * 1e-6;
    const double share = (edge - from.beyond) / (to.beyond - from.beyond);
    const Seen cut{from.right + (to.right - from.right) * share, from.up + (to.up - from.up) * share, edge};
    (fromShows ? to : from) = cut;
    return true;
}

QRectF View::outline(Box box, bool *isSure) const
{
    *isSure = true;
    if (!m_isPlan) // objects without an elevation are drawn there
        box.add(Point{box.low.x, box.low.y, m_unknownElevation});
    if (!m_isPerspective) {
        const QPointF at = toPixel(box.middle());
        const Point half = box.size() * 0.5;
        const double halfZ = m_isPlan ? 0 : half.z;
        const double w
            = (std::abs(m_right.x) * half.x + std::abs(m_right.y) * half.y + std::abs(m_right.z) * halfZ) * m_scaleX;
        const double h = (std::abs(m_up.x) * half.x + std::abs(m_up.y) * half.y + std::abs(m_up.z) * halfZ) * m_scaleY;
        return {at.x() - w, at.y() - h, 2 * w, 2 * h};
    }
    double left = Box::far, right = -Box::far, top = Box::far, bottom = -Box::far;
    for (const Point &corner : box.corners()) {
        const Seen s = seen(corner);
        if (!isInFrontOfCamera(s)) {
            *isSure = false;
            continue;
        }
        const QPointF p = toPixel(s);
        left = std::min(left, p.x()), right = std::max(right, p.x());
        top = std::min(top, p.y()), bottom = std::max(bottom, p.y());
    }
    return {left, top, right - left, bottom - top};
}

// Compares the sides directly, because QRectF treats a rectangle of width 0 as empty, and a single point has no width.
bool View::mayTouch(const Box &box, const QRectF &area) const
{
    if (box.isEmpty())
        return false;
    bool isSure;
    const QRectF r = outline(box, &isSure);
    return !isSure
        || (r.left() <= area.right() && r.right() >= area.left() && r.top() <= area.bottom()
            && r.bottom() >= area.top());
}

bool View::liesWithin(const Box &box, const QRectF &area) const
{
    if (box.isEmpty())
        return true;
    bool isSure;
    const QRectF r = outline(box, &isSure);
    return isSure && r.left() >= area.left() && r.right() <= area.right() && r.top() >= area.top()
        && r.bottom() <= area.bottom();
}

} // namespace scene
