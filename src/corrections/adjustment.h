#pragma once

#include "corrections/correction.h"
#include "corrections/rawfiles.h"

/// The text as it follows a question; empty for nothing.
inline QString remarkOn(const Consequences &found)
{
    const QString text = found.text();
    return text.isEmpty() ? text : QStringLiteral("\n\n") + text;
}

/// All raw data files, with the records of an adjustment at the end of the one in use.
struct AdjustedFiles {
    RawFiles files;
    Corrected corrected;

    [[nodiscard]] std::optional<Failure> write(CTDSRaw &raw) const;
    /// The points as they lie afterwards.
    ReplayResult replay(const CTDSRaw &raw) const;
};
/// Nothing is written.
[[nodiscard]] std::optional<Failure> adjustFiles(const CTDSRaw &raw, const RawRecords &adjustment,
    PositionConverter *positions, AdjustedFiles &adjusted, bool takesAlike = false);
/// These records are to stand at the end, and adjust points with all that was measured from there, on whichever day.
/// What was computed from such points, such as free stations, is found anew, and later files tell it again: the records
/// above are others then, and files have to be written whole. Nothing where they stay as they are. `takesAlike`: see
/// Correction.
[[nodiscard]] std::optional<Failure> findStationsAnew(const CTDSRaw &raw, const RawRecords &adjustment,
    PositionConverter *positions, std::optional<AdjustedFiles> &anew, bool takesAlike = false);

/// What stays. For the question before.
[[nodiscard]] std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found);
