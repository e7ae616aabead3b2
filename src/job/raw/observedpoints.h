#pragma once

#include "foundation/failure.h"

#include <QSet>
#include <QStringList>

#include <optional>

class CTDSRaw;

/// The points that were shot from one of these or computed from it, in that order. They stay where they are when it
/// gets other coordinates; a corrected record takes along what was shot.
[[nodiscard]] std::optional<Failure> readPointsObservedFrom(
    const CTDSRaw &raw, const QSet<QString> &stations, QStringList &points);

/// The points whose place rests on a GNSS point that was replaced, moved or deleted since: on a shot from it, or
/// through other stations. Other coordinates for GNSS points do not reach them. Names are as records have them.
[[nodiscard]] std::optional<Failure> readPointsOfFormerStations(const CTDSRaw &raw, QSet<QString> &points);
