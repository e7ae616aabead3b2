#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/linestakeposition.h"

#include <vector>

class CTDSRaw;
class PositionConverter;

/// A stake in the raw data file: what was staked, for which design, and how far from it.
struct RecordedStake : TscStat::Stake {
    enum Kind { PointStake = 1, StationStake = 2, SlopeStake = 4, SlopeStakeWithHub = 8 };

    Kind kind = PointStake;
    qint64 line = 0; ///< number of the line in the file that closes the stake's records
    bool isToLine = false; ///< it marks a line as a whole, at any station
    bool isCut = false; ///< cut or fill as it was when staked, before any correction
    std::optional<LineStakePosition> positionOnLine = {}; ///< missing in older files

    /// Moves the stake to `now`, where its corrected records place it, and updates its differences from the design. The
    /// design stays as it was when staked; that of a whole line stays at the same elevation but moves along the line.
    void follow(const PntXYZ &now);
};

/// Reads the stakes of the raw data file in use, in their order. Leaves out stakes that were undone.
[[nodiscard]] std::optional<Failure> readStakes(const CTDSRaw &raw, std::vector<RecordedStake> &stakes);
/// Moves each stake to where its records, with all corrections, place it now. Without a converter, stakes measured by
/// GNSS stay where they were stored.
[[nodiscard]] std::optional<Failure> followCorrections(
    const CTDSRaw &raw, PositionConverter *positions, std::vector<RecordedStake> &stakes);
