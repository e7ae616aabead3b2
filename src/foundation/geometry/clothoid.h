#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>

/// Where a clothoid has turned by a deflection (radians) after a length: the distance along its first tangent and the
/// offset from it. Exact to the last digits up to a deflection of 10.
struct TangentOffset {
    double x = undefined;
    double y = undefined;
};
TangentOffset spiral_xyAtLength(double length, double deflectionRadians);

/// A transition spiral from its tangent point, where it is straight, to its end, where it has its radius. A value:
/// cheap to copy and to keep by the thousand. All lengths are coordinate lengths.
class Clothoid {
public:
    Clothoid() = default;
    /// The azimuth is that of the tangent, `direction` 1 turns clockwise and -1 counter-clockwise.
    Clothoid(const PntXYZ &tangentPoint, double azimuth, double length, double radius, int direction);

    /// The spiral from the tangent point to an end of this radius, whose length only the chord tells. Nothing when no
    /// clothoid of that radius has so long a chord.
    static std::optional<Clothoid> throughEnd(
        const PntXYZ &tangentPoint, const PntXYZ &end, double radius, int direction);

    double length() const { return m_length; }
    double radius() const { return m_radius; }
    int direction() const { return m_direction; }
    /// Tangent azimuth at a length, in degrees from 0 to below 360.
    double azimuthAt(double s) const;

    /// The point at a length and an offset to the right. Before the tangent point the tangent continues.
    PntXYZ pointAt(double s, double offset = 0) const;

    /// How far p lies ahead of the normal at the tangent point and at the end; the foot lies on the spiral when the
    /// first is not negative and the second not positive.
    double aheadOfStart(const PntXYZ &p) const { return (p.x - m_start.x) * m_sin + (p.y - m_start.y) * m_cos; }
    double aheadOfEnd(const PntXYZ &p) const { return (p.x - m_end.x) * m_endSin + (p.y - m_end.y) * m_endCos; }
    /// How far p lies to the right of the first tangent.
    double besideStart(const PntXYZ &p) const { return (p.x - m_start.x) * m_cos - (p.y - m_start.y) * m_sin; }

    /// Length and right offset of the foot of p between tangent point and end. Nothing when it has no foot there.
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
