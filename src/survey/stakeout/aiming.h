#pragma once

#include "instrument/instrument.h"

class CTDSRaw;
struct JobState;

/// Returns the observation in face 1 that sees `target` from the present set-up; nullopt without a complete set-up or
/// without coordinates.
std::optional<Shot> sightTo(const PntXYZ &target, double targetHeight, JobState &job);

/// Sets the circle so that the direction that now reads `reading` reads 0, and shifts the set-up's backsight reading to
/// match. Calls `endSetup` if the state of the circle is unknown afterwards, or its shift could not be recorded.
/// Instrument, job and file must outlive the request.
void setCircleToZeroAt(double reading, Instrument &instrument, JobState &job, CTDSRaw &raw,
    std::function<void()> endSetup, CompletionHandler ended);
