#pragma once

#include "surface/engine/tin.h"

#include <variant>

struct ContourLine {
    double elevation = undefined;
    std::vector<PntXYZ> points; // higher ground lies to the left; a ring ends with its first point
};

enum class ContourProblem { TooMany, Cancelled };

/// Returns the contour lines at all multiples of `interval`, each joined to a line or ring as long as possible. A
/// vertex exactly at the elevation of a contour counts as above it. Returns TooMany also if `interval` is not positive.
std::variant<std::vector<ContourLine>, ContourProblem> contoursOf(
    const Tin &tin, double interval, const KeepGoing &keepGoing = {});
