#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>

/// Returns the reflection of `other` in `end`, with the elevation of `end`. It replaces the missing neighbour at the
/// end of a curve.
PntXYZ mirrored(const PntXYZ &other, const PntXYZ &end);
/// Returns a point of the uniform Catmull-Rom curve through four points. It is between b and c: at b for `t` = 0, at c
/// for `t` = 1.
PntXYZ onSpline(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d, double t);

/// Returns the points of a smooth curve (uniform Catmull-Rom) between two points, one after the other. The neighbours
/// of the two points determine the tangents.
class SplineSpan {
public:
    /// Starts at `p1`. A missing neighbour is replaced by the reflection of the other end. A `step` above 1 gives
    /// `step` + 1 intervals; a smaller one is the length of an interval.
    void spline_init(const PntXYZ *before, const PntXYZ &p1, const PntXYZ &p2, const PntXYZ *after, double step);
    /// Returns the next point, from `p1` to the last one before `p2`; then nullopt.
    std::optional<PntXYZ> spline_getNextXY();

private:
    PntXYZ m_before, m_p1, m_p2, m_after;
    long m_steps = 0;
    long m_next = 0;
};
