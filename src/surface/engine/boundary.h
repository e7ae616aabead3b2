#pragma once

#include "foundation/geometry/cogorecords.h"

#include <span>

struct BoundaryVertex {
    double x = 0;
    double y = 0;
    double bulge = 0; // of the edge that starts here: the tangent of a quarter of its angle, negative when clockwise
};

/// How an edge crosses the level line through a point. Its lower end counts, its upper end does not.
enum RayCrossing { NoCrossing = 0, UpLeft = 1, DownLeft = 2, UpRight = 4, DownRight = 8 };
/// The crossings of a straight or bulged edge, as bits.
int nv_crossing_test(const BoundaryVertex &start, const BoundaryVertex &end, const PntXYZ &point);

/// `exitsEarly` is for convex counter-clockwise boundaries only.
bool nv_point_in_polygon(std::span<const BoundaryVertex> boundary, const PntXYZ &point, bool exitsEarly = false);

enum class Clipping { Off, Centroid, AnyVertex, AllVertices };
/// Whether a point, segment, triangle or grid cell is kept.
bool nv_inside_boundary(std::span<const BoundaryVertex> boundary, Clipping clipping, std::span<const PntXYZ> points);

/// Whether any two edges of a ring touch, other than neighbours at their corner. The first corner is not repeated.
bool crossesItself(std::span<const PntXYZ> ring);
