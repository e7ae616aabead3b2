#pragma once

#include "foundation/geometry/cogorecords.h"

#include <span>

struct BoundaryVertex {
    double x = 0;
    double y = 0;
    // of the edge that starts here: the tangent of a quarter of its arc angle, negative if clockwise, 0 if straight
    double bulge = 0;
};

/// How an edge crosses the horizontal line through a point: upwards or downwards, to the left or right of the point. An
/// edge includes its lower end, but not its upper one.
enum RayCrossing { NoCrossing = 0, UpLeft = 1, DownLeft = 2, UpRight = 4, DownRight = 8 };
/// Returns the crossings of a straight or curved edge as RayCrossing bits. Two equal crossings cancel each other out.
int nv_crossing_test(const BoundaryVertex &start, const BoundaryVertex &end, const PntXYZ &point);

/// Returns whether `point` lies within a closed boundary. `exitsEarly` saves time, but is only valid for convex
/// counter-clockwise boundaries.
bool nv_point_in_polygon(std::span<const BoundaryVertex> boundary, const PntXYZ &point, bool exitsEarly = false);

enum class Clipping { Off, Centroid, AnyVertex, AllVertices };
/// Returns whether to keep a point, segment, triangle or grid cell with the corners `points`.
bool nv_inside_boundary(std::span<const BoundaryVertex> boundary, Clipping clipping, std::span<const PntXYZ> points);

/// Returns whether any two edges of a ring touch or cross, apart from neighbours at their common corner. The first
/// corner must not be repeated at the end.
bool crossesItself(std::span<const PntXYZ> ring);
