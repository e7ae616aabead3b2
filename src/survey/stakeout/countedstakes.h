#pragma once

#include "survey/stakeout/recordedstake.h"

/// The stakes that count, in the order of the records: warnings, cut sheets and staking list tell of these alone, and
/// of each where it stands by now. One does not count any more when its point was deleted or replaced by another stake,
/// or when another was set later for the same point, station or slope.
[[nodiscard]] std::optional<Failure> readCountedStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<RecordedStake> &stakes);
/// Those of the raw data file in use, for its cut sheet: what was set again later in another file keeps its row here.
/// `elsewhere` is the number of others that count.
[[nodiscard]] std::optional<Failure> readListedStakes(CSvPnts &points, const CSurveyUtility &units,
    const StakeSources &project, std::vector<RecordedStake> &stakes, int *elsewhere = nullptr);
/// The design points that no stake marks any more, since the points of these were deleted.
[[nodiscard]] std::optional<Failure> readUnmarked(CSvPnts &points, const CSurveyUtility &units,
    const StakeSources &project, const QSet<QString> &deleted, QStringList &designs);
