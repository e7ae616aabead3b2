#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>

class CTDSRaw;
class FootingNotes;

/// What a change does to the rest of the job. Names are in the order of the records.
struct Consequences {
    QStringList behind; ///< measured or computed from what changes, at first hand or through others; they stay
    bool ofFit = false; ///< the local transformation in force was computed from it
};

/// These points are about to lie elsewhere, or to be others. Their old records stay, so nothing that was measured or
/// computed from them follows. With `since` it has happened: by the records that begin there in the file.
[[nodiscard]] std::optional<Failure> findConsequences(
    const CTDSRaw &raw, const QStringList &points, Consequences &found, std::optional<qint64> since = std::nullopt);

/// What rests on what by now, of all points that are in use.
[[nodiscard]] std::optional<Failure> readFooting(const CTDSRaw &raw, FootingNotes &notes);
