#pragma once

#include "surface/engine/tin.h"

#include <variant>

struct ContourLine {
    double elevation = undefined;
    std::vector<PntXYZ> points; // higher ground lies to the left; a ring ends with its first point
};

enum class ContourProblem { TooMany, Cancelled };

/// The contour lines at all multiples of the interval, each joined from end to end. A vertex at a contour's very
/// elevation counts as above it.
std::variant<std::vector<ContourLine>, ContourProblem> contoursOf(
    const Tin &tin, double interval, const KeepGoing &keepGoing = {});
