#pragma once

#include "foundation/failure.h"

#include <optional>

class CSurveyUtility;
class CSvPnts;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// A comma-separated file with one row for each stake in the raw data file, at the place that its point has by now.
/// Differences are design minus staked. What is not known stays empty, since 0.000 would read as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(
    CSvPnts &points, StakeReportType type, const CSurveyUtility &units, const QString &path);
