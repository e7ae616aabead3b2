#pragma once

#include "foundation/failure.h"

#include <optional>

class CSurveyUtility;
class CTDSRaw;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// A comma-separated file with one row for each stake in the raw data file. Differences are design minus staked. What
/// is not known stays empty, since 0.000 would read as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(
    const CTDSRaw &raw, StakeReportType type, const CSurveyUtility &units, const QString &path);
