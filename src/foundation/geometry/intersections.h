#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>
#include <utility>

/// The centre of the circle through three points; nothing when they lie in line.
std::optional<PntXYZ> circleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c);
/// Where the line through a1 and a2 meets that through b1 and b2; nothing for parallel lines.
std::optional<PntXYZ> crossingOfLines(const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2);
/// Of the line through a and b; nothing when it misses the circle.
std::optional<std::pair<PntXYZ, PntXYZ>> crossingsWithCircle(
    const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius);

/// What is known at the two points of an intersection: a line's azimuth or a circle's radius on the ground.
enum class IntersectMode {
    AzimuthAzimuth = 1,
    AzimuthDistance = 2,
    DistanceDistance = 3,
    DistanceAzimuth = 4,
    Tangents = 5, // from b to the circle about a
};

struct Crossing {
    int count = 0; // 0 none, 1 or 2; two may coincide
    PntXYZ first;
    PntXYZ second;
};

/// The plain geometry, without elevations.
Crossing crossingOf(
    const PntXYZ &a, const PntXYZ &b, IntersectMode mode, double value1, double value2, double scale = 1.0);

/// With complete records: elevation 0 and the code "Inter Pt", or all of a where the lines begin in one point.
/// Returns the number of intersections.
int intersect(const Pnt &a, const Pnt &b, IntersectMode mode, Pnt &out1, Pnt &out2, double value1, double value2,
    double scale = 1.0);

/// The intersection of two lines, each moved to its right; a missing offset is none. Keeps a code that `out` has.
int intersect_offx(Pnt &out, const Pnt &a, double azimuth1, double offset1, const Pnt &b, double azimuth2,
    double offset2, double scale = 1.0);

struct TriangleSolution {
    double angle1 = undefined; // opposite side 1
    double side3 = undefined;
    double angle2 = undefined; // opposite side 2
};
/// The triangle of two sides and the angle between them; nothing when one of them is below 0.001.
std::optional<TriangleSolution> triangle_solveSAS(double side1, double angle, double side2);

struct TwoPointResection {
    PntXYZ station;
    double azimuthAB = undefined;
    double distanceAB = undefined; // from coordinates
    double distanceABObserved = undefined; // from the observations
    double halfElevDiff = undefined; // of the instrument's two elevations, when both points have one
};
/// Where the instrument stands that observed two known points. The position comes from point 1 or 2, or the mean of
/// both (0); so does the elevation.
std::optional<TwoPointResection> resect_twoPnt(const Shot &shotA, const Shot &shotB, const PntXYZ &a, const PntXYZ &b,
    int xyFrom = 0, int zFrom = 0, double scale = 1.0);
