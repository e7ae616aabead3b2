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
}; // Stretched: the visible area fills the window without keeping its proportions.

/// The position of a camera, its target, and the size of the visible area.
struct Camera {
    Point position{0, 0, 1000};
    Point target;
    Point up{0, 1, 0};
    double width = 100; // of the visible area at the target
    double height = 100;
    Projection projection = Projection::Orthographic;
    bool operator==(const Camera &) const = default;

    /// Returns the unit vector from the target to the camera.
    Point direction() const { return normalised(position - target); }
    /// Returns the camera turned about its target: first to the right about the upward axis, then upwards. The angles
    /// are in degrees.
    Camera orbited(double right, double up) const;
    Camera rolled(double degrees) const;
    /// A factor above 1 zooms in.
    Camera zoomed(double factor) const;
    Camera moved(const Point &by) const;
};

/// Converts between positions and the pixels of a window, as a camera sees them. It computes with differences to the
/// camera's target, so that millimetres are exact even at coordinates of tens of millions.
class View {
public:
    View(const Camera &camera, const QSizeF &pixels, double unknownElevation = 0);

    const Camera &camera() const { return m_camera; }
    QSizeF size() const { return m_size; }
    bool isEmpty() const { return !(m_size.width() > 0 && m_size.height() > 0); }
    /// Returns whether the camera looks straight down without perspective, so that elevations do not matter.
    bool isPlan() const { return m_isPlan; }
    bool isPerspective() const { return m_isPerspective; }
    double pixelsPerUnit() const { return m_scaleX; }
    double elevationOf(double z) const { return z == z ? z : m_unknownElevation; }

    /// A position relative to the target, as the camera sees it: how far to the right, up, and beyond the target, in
    /// units.
    struct Seen {
        double right, up, beyond;
    };
    Seen seen(const Point &p) const
    {
        const Point d{p.x - m_camera.target.x, p.y - m_camera.target.y, elevationOf(p.z) - m_camera.target.z};
        return {dot(d, m_right), dot(d, m_up), dot(d, m_forward)};
    }
    /// Returns false for positions behind or beside the eye of a perspective camera.
    bool isInFrontOfCamera(const Seen &s) const { return !m_isPerspective || s.beyond > m_near; }
    /// From now on, shows() considers what these faces hide. Borrows `faces`, which must have been painted with the
    /// same view.
    void setFaces(const FaceBuffer *faces) { m_faces = faces; }
    /// Returns whether a position is in front of the camera and not hidden by a face. Use this for labels, arrows and
    /// picking.
    bool shows(const Seen &s) const { return isInFrontOfCamera(s) && (!m_faces || m_isPlan || !isBehindFaces(s)); }
    /// Returns how much larger an object looks here than at the target.
    double growth(const Seen &s) const { return m_isPerspective ? m_distance / (m_distance + s.beyond) : 1; }
    QPointF toPixel(const Seen &s) const
    {
        const double k = growth(s);
        return {m_centre.x() + s.right * k * m_scaleX, m_centre.y() - s.up * k * m_scaleY};
    }
    QPointF toPixel(const Point &p) const { return toPixel(seen(p)); }
    /// Returns the point at this pixel on the plane through the target that faces the camera.
    Point toWorld(const QPointF &pixel) const;
    /// Returns the point at which the line of sight through a pixel reaches an elevation; nullopt if it never does.
    std::optional<Point> toElevation(const QPointF &pixel, double z) const;
    /// Returns a measure of how near a position is; it is larger for nearer ones. It changes evenly along a straight
    /// line on the screen. It is 0 at the target, so that it stays exact for a camera that is far away.
    double nearness(const Seen &s) const { return -s.beyond * m_scaleX * growth(s); }
    /// Returns how much nearness() can change on a surface within this number of pixels.
    double nearnessOfPixels(double pixels, double nearness) const
    {
        const double grown = m_isPerspective ? 1 + nearness / (m_distance * m_scaleX) : 1;
        return pixels * grown * grown;
    }
    /// Shortens a line to its part in front of the camera. Returns false if there is no such part.
    bool clipToVisibleSide(Seen &from, Seen &to) const;

    /// Returns false if nothing in the box can touch this part of the window.
    bool mayTouch(const Box &box, const QRectF &area) const;
    /// Returns true if the whole box is in this part of the window.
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
