#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/linestakeposition.h"

#include <vector>

class CSurveyUtility;
class CSvPnts;
class CTDSRaw;
class PositionConverter;

/// A stake of the raw data file: what was staked, for which design, and how far off it was.
struct RecordedStake : TscStat::Stake {
    enum Kind { PointStake = 1, StationStake = 2, SlopeStake = 4, SlopeStakeWithHub = 8 };

    qint64 line = 0; ///< of the record that closes it
    bool isToLine = false; ///< it marks a line as a whole, at whichever station it stands
    bool isCut = false; ///< as it was staked
    std::optional<LineStakePosition> positionOnLine = {}; ///< older records do not have it

    /// A record that it was measured by has been corrected, and leads there. The design stays the one that was staked.
    void follow(const PntXYZ &now);
};

/// Those of the raw data file in use, in their order. One that was taken back is none.
[[nodiscard]] std::optional<Failure> readStakes(const CTDSRaw &raw, std::vector<RecordedStake> &stakes);
/// Each follows the corrections of its records. Without a converter, those of receivers stay where they were stored.
[[nodiscard]] std::optional<Failure> followCorrections(
    CSvPnts &points, const CSurveyUtility &units, PositionConverter *positions, std::vector<RecordedStake> &stakes);
