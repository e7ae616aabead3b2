#pragma once

#include "foundation/failure.h"
#include "survey/setup/setuprecord.h"

#include <functional>

/// Reads and sets the instrument's horizontal circle, in degrees. Both functions wait for the answer.
struct Circle {
    std::function<std::optional<double>()> read;
    std::function<bool(double reading)> set;
};

struct CircleFailure : Failure {
    bool isCircleUnknown = false; // the circle may have been set, so the previous orientation no longer holds
};

/// Sets the circle to the chosen reading on the backsight in face 1, and enters the new reading in the set-up. The
/// telescope must still point at the backsight.
[[nodiscard]] std::optional<CircleFailure> setCircleFor(
    SetupRecord &setup, const CSurveyUtility &units, const Circle &circle);
