#pragma once

#include "foundation/failure.h"

#include <functional>
#include <optional>

class CSurveyUtility;
class CSvPnts;
class PositionConverter;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// What stakes follow when something is corrected after them.
struct StakeSources {
    /// As the records name the coordinate systems; without it, stakes that were only recorded do not follow a later
    /// local transformation.
    PositionConverter *positions = nullptr;
    /// Of a surface by its name, undefined where it has none; without it, a stake that has moved on a surface has no
    /// design elevation any more.
    std::function<double(const QString &surface, double easting, double northing)> elevationAt = {};
};

/// A comma-separated file with one row for each stake in the raw data file, at the place that its point has by now.
/// Differences are design minus staked. What is not known stays empty, since 0.000 would read as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type,
    const CSurveyUtility &units, const QString &path, const StakeSources &project = {});
