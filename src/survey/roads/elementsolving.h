#pragma once

#include "datamodel/roads/joints.h"

#include <span>

/// The result of solving an element after a change of its values. Only a solved element may become part of a road.
enum class Solution { Solved, Incomplete, Impossible };

/// A set of values from which a curve can be solved.
struct CurveCombination {
    int caption;
    int given; // Curve::Given
};
std::span<const CurveCombination> curveCombinations();

/// Solves the curve from the values that its calcMask names.
Solution solveCurve(Curve &curve);
/// Solves the spiral from its start, start direction, rotation, radii and length.
Solution solveSpiral(Spiral &spiral);

/// The values of an entry spiral, a curve and an exit spiral, which lead from one tangent to the next.
struct TransitionGroup {
    int rotation = EnumClockwise::cw;
    double entryLength = undefined;
    double exitLength = undefined;
    double radius = undefined;
    double curveLength = undefined;

    /// Solves the three elements. The entry spiral begins where it is; each of the others begins at the end of the
    /// element before it.
    Solution solve(Spiral &entry, Curve &curve, Spiral &exit) const;
};
