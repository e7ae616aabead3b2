#pragma once
#include "kit/scene/geometry3d.h"

#include <QPointF>
#include <QRectF>
#include <QSizeF>

#include <optional>

namespace scene {

class FaceBuffer;

enum class Projection {
    Orthographic,
    Perspective,
    Stretched
}; // stretched: the field fills the window in both directions

/// Where one stands, what one looks at, and how much of it the window takes in.
struct Camera {
    Point position{0, 0, 1000};
    Point target;
    Point up{0, 1, 0};
    double width = 100; // of the field, at the target
    double height = 100;
    Projection projection = Projection::Orthographic;
    bool operator==(const Camera &) const = default;

    /// Towards the camera, length 1.
    Point direction() const { return normalised(position - target); }
    /// Turned about the target: to the right about the upright axis, then upwards. In degrees.
    Camera orbited(double right, double up) const;
    Camera rolled(double degrees) const;
    /// Above 1 brings nearer.
    Camera zoomed(double factor) const;
    Camera moved(const Point &by) const;
};

/// A camera in front of a window of so many pixels. Differences to the camera's target are formed first, so that a
/// millimetre shows also at coordinates of some ten millions.
class View {
public:
    View(const Camera &camera, const QSizeF &pixels, double unknownElevation = 0);

    const Camera &camera() const { return m_camera; }
    QSizeF size() const { return m_size; }
    bool isEmpty() const { return !(m_size.width() > 0 && m_size.height() > 0); }
    /// Looking straight down, so that elevations do not matter.
    bool isPlan() const { return m_isPlan; }
    bool isPerspective() const { return m_isPerspective; }
    double pixelsPerUnit() const { return m_scaleX; }
    double elevationOf(double z) const { return z == z ? z : m_unknownElevation; }

    /// Before the camera's eye: right and up in units, and how far beyond the target.
    struct Seen {
        double right, up, beyond;
    };
    Seen seen(const Point &p) const
    {
        const Point d{p.x - m_camera.target.x, p.y - m_camera.target.y, elevationOf(p.z) - m_camera.target.z};
        return {dot(d, m_right), dot(d, m_up), dot(d, m_forward)};
    }
    /// False behind or next to the eye of a perspective camera.
    bool isInFrontOfCamera(const Seen &s) const { return !m_isPerspective || s.beyond > m_near; }
    /// From now on `shows` knows what these faces hide, as the same view painted them. Borrowed.
    void setFaces(const FaceBuffer *faces) { m_faces = faces; }
    /// Before the eye and not behind a face: for whoever names, points at or picks what is seen.
    bool shows(const Seen &s) const { return isInFrontOfCamera(s) && (!m_faces || m_isPlan || !isBehindFaces(s)); }
    /// How much larger than at the target it looks.
    double growth(const Seen &s) const { return m_isPerspective ? m_distance / (m_distance + s.beyond) : 1; }
    QPointF toPixel(const Seen &s) const
    {
        const double k = growth(s);
        return {m_centre.x() + s.right * k * m_scaleX, m_centre.y() - s.up * k * m_scaleY};
    }
    QPointF toPixel(const Point &p) const { return toPixel(seen(p)); }
    /// The nearest point of the plane through the target that faces the camera.
    Point toWorld(const QPointF &pixel) const;
    /// Where the sight through a pixel meets an elevation; nullopt when it never does.
    std::optional<Point> toElevation(const QPointF &pixel, double z) const;
    /// How near it lies, growing towards the eye; runs evenly along a straight line on the screen. 0 at the target, so
    /// that an eye far away still tells what lies before what.
    double nearness(const Seen &s) const { return -s.beyond * m_scaleX * growth(s); }
    /// By how much nearness may differ on a surface within a few pixels.
    double nearnessOfPixels(double pixels, double nearness) const
    {
        const double grown = m_isPerspective ? 1 + nearness / (m_distance * m_scaleX) : 1;
        return pixels * grown * grown;
    }
    /// The two points between which a piece lies before the eye; false when none of it does.
    bool clipToVisibleSide(Seen &from, Seen &to) const;

    /// False when nothing in the box can touch that part of the window.
    bool mayTouch(const Box &box, const QRectF &area) const;
    /// True when all of the box lies in that part of the window.
    bool liesWithin(const Box &box, const QRectF &area) const;

private:
    QRectF outline(Box box, bool *isSure) const;
    bool isBehindFaces(const Seen &s) const;

    Camera m_camera;
    QSizeF m_size;
    QPointF m_centre;
    Point m_right, m_up, m_forward;
    double m_unknownElevation;
    double m_distance = 1;
    double m_near = 0;
    double m_scaleX = 1, m_scaleY = 1;
    const FaceBuffer *m_faces = nullptr;
    bool m_isPerspective = false;
    bool m_isPlan = true;
};

} // namespace scene
