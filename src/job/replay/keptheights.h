#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"

#include <QString>

#include <vector>

class CSvPnts;
class PositionConverter;

/// A point that was measured and got another place in plan since, as from a registry's list that has no heights. It
/// has the elevation that was measured, and nothing but a correction of that observation changes it.
struct KeptHeight {
    QString point;
    double measured = undefined; ///< the elevation of its GNSS position as that is converted now
    QString station = {}; ///< that it was shot from instead
};

/// Those that still have that elevation, in the order of their records. All files are read: one that was begun later
/// does not tell how a point was measured before.
[[nodiscard]] std::optional<Failure> readKeptHeights(
    CSvPnts &points, PositionConverter &positions, std::vector<KeptHeight> &kept);
