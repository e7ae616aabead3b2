#pragma once

#include "foundation/failure.h"
#include "survey/setup/setuprecord.h"

#include <functional>

/// The instrument's horizontal circle, in degrees. Both wait for the answer.
struct Circle {
    std::function<std::optional<double>()> read;
    std::function<bool(double reading)> set;
};

struct CircleFailure : Failure {
    bool isCircleUnknown = false; // it may have been turned, so the orientation before holds no longer
};

/// Makes the circle read the chosen value on the backsight on face 1, and enters the new reading in the set-up. The
/// telescope must still point at the backsight.
[[nodiscard]] std::optional<CircleFailure> setCircleFor(SetupRecord &setup, const Circle &circle);
