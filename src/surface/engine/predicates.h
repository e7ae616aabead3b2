#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>

// The two geometric tests of a triangulation. Their signs are exact: ordinary arithmetic decides if its result is
// larger than the rounding error; otherwise the result is computed without rounding, as a sum of doubles. The error
// bounds are from J. R. Shewchuk, "Adaptive Precision Floating-Point Arithmetic and Fast Robust Geometric Predicates",
// 1997.

double exactOrientation(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c);
double exactInCircle(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d);

/// Returns a positive number if `c` lies left of the line from `a` to `b`, a negative one if right of it, and 0 if on
/// it. The size is about twice the triangle's area in plan.
inline double orientation(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    constexpr double errorBound = 3.4e-16;
    const double left = (a.x - c.x) * (b.y - c.y);
    const double right = (a.y - c.y) * (b.x - c.x);
    const double result = left - right;
    return std::abs(result) > errorBound * (std::abs(left) + std::abs(right)) ? result : exactOrientation(a, b, c);
}

/// Returns a positive number if `d` lies inside the circle through `a`, `b` and `c`, which must be counter-clockwise, a
/// negative one if outside, and 0 if on the circle.
inline double inCircle(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c, const PntXYZ &d)
{
    constexpr double errorBound = 1.2e-15;
    const double ax = a.x - d.x, ay = a.y - d.y;
    const double bx = b.x - d.x, by = b.y - d.y;
    const double cx = c.x - d.x, cy = c.y - d.y;
    const double aa = ax * ax + ay * ay, bb = bx * bx + by * by, cc = cx * cx + cy * cy;
    const double result = aa * (bx * cy - cx * by) + bb * (cx * ay - ax * cy) + cc * (ax * by - bx * ay);
    // At least the sum of the sizes of all terms, because |bx * cy| + |cx * by| <= (bb + cc) / 2.
    const double size = aa * bb + bb * cc + cc * aa;
    return std::abs(result) > errorBound * size ? result : exactInCircle(a, b, c, d);
}

inline bool haveOppositeSigns(double a, double b) { return (a < 0 && b > 0) || (a > 0 && b < 0); }
inline bool isSamePlace(const PntXYZ &a, const PntXYZ &b) { return a.x == b.x && a.y == b.y; }
inline double planDistanceSquared(const PntXYZ &a, const PntXYZ &b)
{
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}
inline PntXYZ pointBetween(const PntXYZ &a, const PntXYZ &b, double share)
{
    return {a.x + share * (b.x - a.x), a.y + share * (b.y - a.y), a.z + share * (b.z - a.z)};
}
