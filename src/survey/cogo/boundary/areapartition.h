#pragma once

#include "coding/path.h"

#include <optional>

// Both searches slide an end of the figure along its side, from the side's other corner on and past the present one,
// until the figure has the target area on the ground. Of several cuts that give it they take the one nearest to the
// present corners. Nothing when no cut comes within half a square unit, or only one with which the figure crosses
// itself.

/// The area of such a figure is the difference of its loops, which is no piece of land.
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
