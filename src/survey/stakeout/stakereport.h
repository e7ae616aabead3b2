#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "job/points/ellipsoidalheight.h"

#include <QDate>
#include <QHash>

#include <functional>
#include <map>
#include <optional>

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

/// The rows that each of them would have.
[[nodiscard]] std::optional<Failure> countStakes(
    CSvPnts &points, const CSurveyUtility &units, std::map<StakeReportType, int> &counts);

/// Of its rows, those whose cut or fill is between heights of both kinds.
HeightKinds mixedHeights(CSvPnts &points, const CSurveyUtility &units, StakeReportType type);

struct LastStake {
    QString name; ///< empty where it was only recorded
    double offBy = undefined; ///< in the plan
    QDate day; ///< on which the project was opened for it
};
/// The design points that have a stake and lie where it was set for them, by their names.
[[nodiscard]] std::optional<Failure> readStakedPoints(
    CSvPnts &points, const CSurveyUtility &units, QHash<QString, LastStake> &last);
