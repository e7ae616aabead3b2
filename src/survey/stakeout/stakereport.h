#pragma once

#include "foundation/failure.h"

#include <map>
#include <optional>

class CSurveyUtility;
class CSvPnts;
class CTDSRaw;
class PositionConverter;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// A comma-separated file with one row for each stake of the raw data file, as it was set for its design then.
/// Corrected records count. Differences are design minus staked. What is not known stays empty, since 0.000 would read
/// as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type,
    const CSurveyUtility &units, const QString &path, PositionConverter *positions = nullptr);

/// The rows that each of them would have.
[[nodiscard]] std::optional<Failure> countStakes(const CTDSRaw &raw, std::map<StakeReportType, int> &counts);
