#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>

/// The point as far beyond `end` as `other` lies before it: the neighbour of an end that has none. Keeps the elevation.
PntXYZ mirrored(const PntXYZ &other, const PntXYZ &end);
/// A place between b and c, t from 0 to 1, on the uniform Catmull-Rom curve through the four.
PntXYZ onSpline(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d, double t);

/// Steps a smooth curve (uniform Catmull-Rom) from one point to the next; the neighbours on both sides give the
/// tangents.
class SplineSpan {
public:
    /// Starts at p1. A missing neighbour is the mirror of the other end. A step above 1 is a number of intervals, one
    /// up to 1 a length.
    void spline_init(const PntXYZ *before, const PntXYZ &p1, const PntXYZ &p2, const PntXYZ *after, double step);
    /// The next point, from p1 up to the last one before p2; nothing when the span is done.
    std::optional<PntXYZ> spline_getNextXY();

private:
    PntXYZ m_before, m_p1, m_p2, m_after;
    long m_steps = 0;
    long m_next = 0;
};
