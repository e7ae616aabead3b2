#pragma once

#include "foundation/geometry/cogorecords.h"

#include <algorithm>
#include <cmath>

/// Returns the place on the segment that is nearest to `p` in plan; undefined if the ends coincide or a place is
/// undefined.
inline PntXYZ nearestOnSegment(const PntXYZ &p, const PntXYZ &from, const PntXYZ &to)
{
    const double east = to.x - from.x, north = to.y - from.y;
    const double part
        = std::clamp(((p.x - from.x) * east + (p.y - from.y) * north) / (east * east + north * north), 0.0, 1.0);
    return {from.x + part * east, from.y + part * north, undefined};
}

/// Returns the distance in plan from `p` to the segment.
inline double distanceToSegment(const PntXYZ &p, const PntXYZ &from, const PntXYZ &to)
{
    const PntXYZ nearest = nearestOnSegment(p, from, to);
    return std::hypot(nearest.x - p.x, nearest.y - p.y);
}
