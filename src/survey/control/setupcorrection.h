#pragma once

#include "corrections/correction.h"

struct JobState;
struct SetupRecord;

/// The last set-up in these records should have been this one from the start. The circle's reading counts only where
/// somebody has typed it: an instrument reads it rightly, and may have been turned since. Nothing where no record tells
/// where its points lay by then.
std::optional<Correction> correctionOfLastSetup(const CTDSRaw &raw, const QStringList &lines, const SetupRecord &right,
    const JobState &job, bool isReadingTyped, PositionConverter *positions);
