#pragma once

#include "coding/path.h"

#include <optional>

// Both searches slide an end of the figure along its side, from the side's other corner on and past the present one,
// until the figure has the target area on the ground. Where that gives no such area they leave out the corner and go on
// along the side before it. Of several cuts on a side they take the one nearest to its present corner. Nothing when no
// cut comes within half a square unit, or only one with which the figure crosses itself.

/// An outline that was taken from a closed line ends where it began, so that there is no edge left to move. Without its
/// doubled end the last side is that edge. An arc cannot be.
Path withOpenEdge(Path outline);

/// The same outline from another corner on, at which a straight side arrives. That side becomes the closing edge.
Path beginningAt(const Path &outline, std::size_t corner);

/// The area of such a figure is the difference of its loops, which is no piece of land. Its end is no second start.
bool crossesItself(const Path &figure);

/// The new closing edge of the figure.
struct AreaCut {
    PntXYZ first; // a new point
    PntXYZ second; // the hinge, or the new point on the last side
    double area = undefined; // that it leaves
};

enum class Hinge { FirstPoint, LastPoint };
std::optional<AreaCut> PartitionByHinge(const Path &figure, Hinge hinge, double target, double scale);

/// The cut has this azimuth and runs from the first side to the last.
std::optional<AreaCut> PartitionByDirection(const Path &figure, double azimuth, double target, double scale);
