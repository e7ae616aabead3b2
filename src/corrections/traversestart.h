#pragma once

#include "corrections/correction.h"

class PointSource;

/// The starting point of a traverse and its backsight, as far as the office has revised them since.
struct RevisedStart {
    QStringList points = {}; ///< by their present names
    Correction correction = {}; ///< gives them their present places where the traverse was measured from them
};
RevisedStart revisedStartOf(const CTDSRaw &raw, const QStringList &traverse, const QStringList &lines,
    const PointSource &points, PositionConverter *positions);
