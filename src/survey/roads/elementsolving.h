#pragma once

#include "datamodel/roads/joints.h"

#include <span>

/// How an element stands after its values were changed. Only a solved one may become part of a road.
enum class Solution { Solved, Incomplete, Impossible };

/// The sets of values from which a curve can be solved.
struct CurveCombination {
    int caption;
    int given; // Curve::Given
};
std::span<const CurveCombination> curveCombinations();

/// From the values that its calcMask names.
Solution solveCurve(Curve &curve);
/// From start, start direction, rotation, radii and length.
Solution solveSpiral(Spiral &spiral);

/// From a tangent into a curve and out to the next tangent.
struct TransitionGroup {
    int rotation = EnumClockwise::cw;
    double entryLength = undefined;
    double exitLength = undefined;
    double radius = undefined;
    double curveLength = undefined;

    /// The entry spiral begins where it is; each of the others at the end of the one before.
    Solution solve(Spiral &entry, Curve &curve, Spiral &exit) const;
};
