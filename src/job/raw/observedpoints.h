#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CTDSRaw;

/// The points whose place rests on a shot from this station, in the order in which they were shot. They stay where they
/// are when the station gets other coordinates; a corrected record takes them along.
[[nodiscard]] std::optional<Failure> readPointsObservedFrom(
    const CTDSRaw &raw, const QString &station, QStringList &points);
