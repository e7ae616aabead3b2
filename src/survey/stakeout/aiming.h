#pragma once

#include "instrument/instrument.h"

class CTDSRaw;
struct JobState;

/// The face 1 observation that sees a target from the present set-up. Nothing without a set-up.
std::optional<Shot> sightTo(const PntXYZ &target, double targetHeight, JobState &job);

/// Sets the circle so that the direction which now reads `reading` reads 0, and shifts the set-up's backsight reading
/// along. `endSetup` is called when nobody can tell how the circle stands afterwards, or its shift is not recorded.
/// Instrument, job and file outlive the request.
void setCircleToZeroAt(double reading, Instrument &instrument, JobState &job, CTDSRaw &raw,
    std::function<void()> endSetup, CompletionHandler ended);
