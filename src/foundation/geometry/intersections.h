#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>
#include <utility>

/// Returns the centre of the circle through three points; nullopt if they are on a line.
std::optional<PntXYZ> circleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c);
/// Returns the intersection of the lines through a1 and a2 and through b1 and b2; nullopt if they are parallel.
std::optional<PntXYZ> crossingOfLines(const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2);
/// Returns the intersections of a circle with the line through `a` and `b`; nullopt if there are none.
std::optional<std::pair<PntXYZ, PntXYZ>> crossingsWithCircle(
    const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius);

/// What is given at the two points of an intersection: the azimuth of a line, or the radius of a circle on the ground.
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

/// Returns the intersections in plan, without elevations.
Crossing crossingOf(
    const PntXYZ &a, const PntXYZ &b, IntersectMode mode, double value1, double value2, double scale = 1.0);

/// Fills complete records: with elevation 0 and the code "Inter Pt", or with a copy of `a` if both lines begin at the
/// same point. Returns the number of intersections.
int intersect(const Pnt &a, const Pnt &b, IntersectMode mode, Pnt &out1, Pnt &out2, double value1, double value2,
    double scale = 1.0);

/// Intersects two lines that are each moved to the right by an offset; an undefined offset counts as 0. If `out` has a
/// code, keeps it. Returns the number of intersections.
int intersect_offx(Pnt &out, const Pnt &a, double azimuth1, double offset1, const Pnt &b, double azimuth2,
    double offset2, double scale = 1.0);

struct TriangleSolution {
    double angle1 = undefined; // opposite side 1
    double side3 = undefined;
    double angle2 = undefined; // opposite side 2
};
/// Returns the triangle with two sides and the angle between them; nullopt if one of these is below 0.001.
std::optional<TriangleSolution> triangle_solveSAS(double side1, double angle, double side2);

struct TwoPointResection {
    PntXYZ station;
    double azimuthAB = undefined;
    double distanceAB = undefined; // from coordinates
    double distanceABObserved = undefined; // from the observations
    // Half the difference of the two elevations of the instrument. Undefined if a known point has none.
    double halfElevDiff = undefined;
};
/// Returns the position of an instrument from which two known points were observed. `xyFrom` selects point 1 or 2 as
/// the one from which the position is computed, or the mean of both (0); `zFrom` does so for the elevation. Returns
/// nullopt if the points coincide or the observations give no triangle.
std::optional<TwoPointResection> resect_twoPnt(const Shot &shotA, const Shot &shotB, const PntXYZ &a, const PntXYZ &b,
    int xyFrom = 0, int zFrom = 0, double scale = 1.0);
