#pragma once

#include "foundation/geometry/arcs.h"

/// Returns the value of `longArc` for which arcTurn() gives the arc that turns in this direction; false if the ends
/// coincide.
inline bool isLongWay(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, int direction)
{
    const int shortWay = crvdir(start, centre, end);
    if (shortWay != 0)
        return shortWay != direction;
    const bool isHalfCircle = dist(start, end) > dist(start, centre);
    return isHalfCircle && direction < 0;
}
