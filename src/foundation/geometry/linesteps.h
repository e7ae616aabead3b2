#pragma once

#include "foundation/undefined.h"

#include <span>
#include <vector>

/// Of a side of a line, in coordinate lengths. One without a length has no azimuth.
struct SideCourse {
    double length = 0;
    double rise = undefined;
    double azimuthAtStart = undefined;
    double azimuthAtEnd = undefined;
    bool isStraight = true;
};

/// Which sides have no direction of their own. Where a wall steps up, its lower and its upper corner are measured on
/// one upright edge, and come out some millimetres apart in plan, wherever chance puts them: there the line has one
/// corner in two heights, and what lies beside it goes by the sides before and behind. So does a corner that was
/// measured twice. Not curves of many short sides, and no narrow end, as of a plate.
std::vector<bool> stepsAmong(std::span<const SideCourse> sides, bool isRing);
