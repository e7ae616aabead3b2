#pragma once

#include "foundation/failure.h"

#include <map>
#include <optional>

class CSurveyUtility;
class CSvPnts;
class CTDSRaw;
class PositionConverter;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// Writes a comma-separated file with one row for each stake of the raw data file that belongs in such a report,
/// compared with the design for which it was set. Corrected records count. Differences are design minus staked. Unknown
/// values stay empty, since 0.000 would read as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type,
    const CSurveyUtility &units, const QString &path, PositionConverter *positions = nullptr);

/// Adds to `counts` the number of rows that each type of report would have.
[[nodiscard]] std::optional<Failure> countStakes(const CTDSRaw &raw, std::map<StakeReportType, int> &counts);
