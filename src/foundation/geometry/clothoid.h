#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>

/// A place on a clothoid: the distance along its first tangent and the offset from it. spiral_xyAtLength() computes it
/// from the length and the deflection in radians. The result is exact for deflections up to 10, beyond that undefined.
struct TangentOffset {
    double x = undefined;
    double y = undefined;
};
TangentOffset spiral_xyAtLength(double length, double deflectionRadians);

/// A transition spiral from its tangent point, where it is straight, to its end, where it has its radius. All lengths
/// are coordinate lengths. An object is small and cheap to copy.
class Clothoid {
public:
    Clothoid() = default;
    /// `azimuth` is that of the tangent; `direction` is 1 for clockwise and -1 for counter-clockwise.
    Clothoid(const PntXYZ &tangentPoint, double azimuth, double length, double radius, int direction);

    /// Returns the spiral from the tangent point to `end`, where it has this radius. Its length follows from the
    /// distance of the two points. Returns nullopt if they are too far apart for a clothoid of this radius.
    static std::optional<Clothoid> throughEnd(
        const PntXYZ &tangentPoint, const PntXYZ &end, double radius, int direction);

    double length() const { return m_length; }
    double radius() const { return m_radius; }
    int direction() const { return m_direction; }
    /// Returns the azimuth of the tangent at a length from the start, from 0 to below 360.
    double azimuthAt(double s) const;

    /// Returns the point at a length and an offset to the right. Lengths below 0 are on the tangent.
    PntXYZ pointAt(double s, double offset = 0) const;

    /// Returns how far `p` is ahead of the normal at the tangent point; aheadOfEnd() does the same for the end. The
    /// foot of `p` is on the spiral if the first value is not negative and the second one not positive.
    double aheadOfStart(const PntXYZ &p) const { return (p.x - m_start.x) * m_sin + (p.y - m_start.y) * m_cos; }
    double aheadOfEnd(const PntXYZ &p) const { return (p.x - m_end.x) * m_endSin + (p.y - m_end.y) * m_endCos; }
    /// Returns how far `p` is to the right of the first tangent.
    double besideStart(const PntXYZ &p) const { return (p.x - m_start.x) * m_cos - (p.y - m_start.y) * m_sin; }

    /// Returns the length and the right offset of the foot of `p` on the spiral; nullopt if the foot is not on it.
    std::optional<StationOffset> perpendicularFootOf(const PntXYZ &p) const;

private:
    double deflectionAt(double s) const { return m_length > 0 ? s * s / (2 * m_radius * m_length) : 0; }

    PntXYZ m_start;
    PntXYZ m_end;
    double m_sin = 0, m_cos = 1; // of the tangent azimuth
    double m_endSin = 0, m_endCos = 1; // of the azimuth at the end
    double m_length = 0;
    double m_radius = undefined;
    int m_direction = 1;
};
