#pragma once

#include "corrections/correction.h"
#include "corrections/setuprecord.h"

struct JobState;

/// A set-up in the records that should have been another one from the start.
struct WrongSetup {
    qsizetype line = -1; ///< of its BK record
    COrientate before;
    SetupRecord right;
    double targetHeight = undefined; ///< right for the pole on the backsight, where that was wrong
};

/// The last one that fits its own points badly, and those of the set-up that is made now well. Nothing where somebody
/// has set up on these rightly since.
std::optional<WrongSetup> findWrongSetup(const QStringList &lines, const SetupRecord &now, const JobState &job);
qsizetype lineOfLastSetup(const QStringList &lines);

/// The circle's reading counts only where somebody has typed it: an instrument reads it rightly, and may have been
/// turned since. Nothing where no record tells where its points lay by then.
std::optional<Correction> correctionOf(const CTDSRaw &raw, const QStringList &lines, const WrongSetup &setup,
    const JobState &job, bool isReadingTyped, PositionConverter *positions);
