#pragma once

#include "job/footing/consequences.h"

class RawRecords;

/// The text as it follows a question; empty for nothing.
inline QString remarkOn(const Consequences &found)
{
    const QString text = found.text();
    return text.isEmpty() ? text : QStringLiteral("\n\n") + text;
}

/// What stays when these records adjust points, and with them all that was measured from there. For the question
/// before.
[[nodiscard]] std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const RawRecords &adjustment, PositionConverter *positions, Consequences &found);
