#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>

// Offices round the coordinates that they hand out, and each file in its own way.

/// A corner that two files have, with three decimals or more, lies in both within this.
inline constexpr double sameCorner = 0.001;
/// What lies so near to a straight lies on it: the place and both ends are rounded.
inline constexpr double onStraight = 0.002;

inline bool hasTwoDecimals(double coordinate)
{
    constexpr double tolerance = 1e-6;
    return std::abs(coordinate - std::round(coordinate * 100) / 100) < tolerance;
}

/// From any place to the nearest with two decimals, in plan.
inline constexpr double roundingOfHundredths = 0.0072;

/// How far a place may lie in plan from the exact one that it stands for.
inline double roundingOf(const PntXYZ &place)
{
    return hasTwoDecimals(place.x) && hasTwoDecimals(place.y) ? roundingOfHundredths : sameCorner;
}

inline double roundingOf(double height)
{
    constexpr double ofHundredths = 0.0051;
    return hasTwoDecimals(height) ? ofHundredths : sameCorner;
}
