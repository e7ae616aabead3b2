#pragma once

#include "corrections/correction.h"

/// The text as it follows a question; empty for nothing.
inline QString remarkOn(const Consequences &found)
{
    const QString text = found.text();
    return text.isEmpty() ? text : QStringLiteral("\n\n") + text;
}

/// These records are to stand at the end, and adjust points with all that was measured from there. What was computed
/// from such points, such as free stations, is found anew: the records above are others then, and the file has to be
/// written whole. Nothing where they stay as they are.
[[nodiscard]] std::optional<Failure> findStationsAnew(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, std::optional<Corrected> &anew);

/// What stays. For the question before.
[[nodiscard]] std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found);
