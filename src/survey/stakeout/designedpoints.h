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
    bool isLeftOut = false; ///< by the next version of its list; nobody can tell whether it is still planned
    bool isBesideNew = false; ///< one of its code, which may be its next version
};
/// Those that do not lie where their design is by now, or whose design is gone. See noteMovedPoints.
[[nodiscard]] std::optional<Failure> readLeftPoints(
    CSvPnts &points, const StakeSources &project, std::vector<LeftPoint> &left);
/// Takes those of a kind away, and answers them.
std::vector<LeftPoint> takeOut(std::vector<LeftPoint> &left, bool LeftPoint::*kind);
/// To be called whenever a design has changed. Points that were moved, and lie by the present design as they did by the
/// former one, belong to that from now on: their records say so, and its next revision is compared with it. So do those
/// that the surveyor has put elsewhere once he had been told of them, which are his. Of those `told`, the ones stay
/// that are still left, such as those that only got another height while their design went elsewhere.
/// `formerPlace` tells where a point lay until it was moved now; undefined for one that was not.
[[nodiscard]] std::optional<Failure> noteMovedPoints(CSvPnts &points, const CSurveyUtility &units,
    const StakeSources &project, QSet<QString> &told, const std::function<PntXYZ(const QString &name)> &formerPlace);
/// Those that were computed from points of the project which lie elsewhere now, and that stayed.
[[nodiscard]] std::optional<Failure> readLeftBehind(
    CSvPnts &points, const CSurveyUtility &units, std::vector<LeftPoint> &left);
