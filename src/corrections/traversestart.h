#pragma once

#include "corrections/correction.h"

class PointSource;

/// The starting point of a traverse and its backsight, as far as they were typed or measured anew since.
struct RevisedStart {
    QStringList points = {}; ///< by their present names
    /// Measured then or since. The records keep both places, as each session hangs on its own base.
    QStringList elsewhere = {};
    Correction correction = {}; ///< gives them their present places where the traverse was measured from them
};
/// Also of the known station that it closed on, if the instrument stood there.
RevisedStart revisedStartOf(const CTDSRaw &raw, const QStringList &traverse, const QString &closingStation,
    const QStringList &lines, const PointSource &points, PositionConverter *positions);
