#pragma once

#include "cogocalc.h"

#include <optional>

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
