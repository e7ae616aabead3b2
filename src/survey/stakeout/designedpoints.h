#pragma once

#include "survey/stakeout/stakereport.h"

/// A point that was stored from a design and stayed where that had it then.
struct LeftPoint {
    QString name;
    double by = undefined; ///< in plan, or in height where that is all; undefined where nobody finds the design
    double elevation = undefined; ///< that the design has by now, where only this has changed
    bool isComputed = false; ///< from others of these; `by` is that of the one that is off most
    double towards = undefined; ///< azimuth from it to its design
    double raisedBy = 0; ///< so far its design is above it
};
/// Those that nobody has moved since, though their design lies elsewhere now, or is gone.
[[nodiscard]] std::optional<Failure> readLeftPoints(
    CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left);
/// These points had stayed where a design was before, and the surveyor has moved them. Those that lie by the present
/// one as they did by that have this in their records, so that its next revision names them again.
[[nodiscard]] std::optional<Failure> notePointsFollowing(
    CSvPnts &points, const StakeSources &project, const QHash<QString, PntXYZ> &formerPlaces);
/// Those that were computed from points of the project which lie elsewhere now, and that stayed.
[[nodiscard]] std::optional<Failure> readLeftBehind(
    CSvPnts &points, const CSurveyUtility &units, std::vector<LeftPoint> &left);
