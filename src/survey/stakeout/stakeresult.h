#pragma once

#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/linestakeposition.h"
#include "survey/stakeout/navigation.h"

class CSurveyUtility;
class LiveSettings;
class RawWriter;
struct JobState;
struct Reading;

/// Returns the staking tolerance of the settings in the project's length unit.
double stakingTolerance(const LiveSettings &settings, const CSurveyUtility &units);

/// Stores the side and the distance from the line; `right` is negative to the left of the line.
void setOffset(TscStat::Stake &stake, double right);

/// How a staked position compares with its design.
struct StakeResult {
    enum Kind { Point = 2011, Line = 2012, LinePoint = 2013, Slope = 2014 };

    Kind kind = Point;
    TscStat::Stake stake = {};
    Navigation way = {};
    std::optional<LineStakePosition> positionOnLine = {};
    double miss = undefined; // horizontal distance from the design; for surfaces and elevations the height difference

    /// Returns whether `miss` is less than the tolerance. Always true for a whole line, beside which a stake may stand
    /// anywhere.
    bool isInTolerance(double tolerance) const;
};

/// Compares a staked position with its design. `guide` is a copy, so that a reading that is not stored leaves the
/// original unchanged.
StakeResult RecordStakeResult(
    const Pnt &staked, Guide guide, const NavigationRules &rules, const CSurveyUtility &units);

/// Writes the records of the stake and then that of its measurement, which closes them. The staked point must have no
/// name if it is not stored as a point.
void writeStake(RawWriter &records, const JobState &job, const StakeResult &result, Reading reading);

/// Returns the number at the start of the design point's name plus the one in `addToId`, even if that name is taken.
/// Returns an empty text, for the default name, if the project has no such design point or `addToId` doesn't start with
/// a number.
QString MakeStakedPointName(const Pnt &design, const QString &addToId);

/// Returns the hub beyond a stored slope stake; nullopt if the target is no slope stake or has no hub.
std::optional<StakeTarget> hubOf(const StakeResult &result, const StakeTarget &target);
