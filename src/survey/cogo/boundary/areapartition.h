#pragma once

#include "coding/path.h"

#include <optional>

// Both searches move an end of the figure along its side, and beyond the present end, until the figure has the target
// area on the ground. If several cuts give that area, the one nearest to the present corners is taken. They return
// nullopt if no cut comes within half a square unit, or if the figure would cross itself.

/// Returns whether sides of the figure cross each other. Its area would then be the difference of its loops, which
/// describes no piece of land.
bool crossesItself(const Path &figure);

/// The cut that divides a figure. It becomes the closing edge of the part that remains.
struct AreaCut {
    PntXYZ first; // a new point
    PntXYZ second; // the hinge, or the new point on the last side
    double area = undefined; // of the part that remains
};

enum class Hinge { FirstPoint, LastPoint };
std::optional<AreaCut> PartitionByHinge(const Path &figure, Hinge hinge, double target, double scale);

/// Finds the cut with this azimuth, which runs from the first side of the figure to the last.
std::optional<AreaCut> PartitionByDirection(const Path &figure, double azimuth, double target, double scale);
