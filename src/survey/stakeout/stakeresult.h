#pragma once

#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/linestakeposition.h"
#include "survey/stakeout/navigation.h"

class CSurveyUtility;
class LiveSettings;
class RawWriter;
struct JobState;
struct Reading;

/// In the project's unit.
double stakingTolerance(const LiveSettings &settings, const CSurveyUtility &units);

/// It stands so far to the right of its line.
void setOffset(TscStat::Stake &stake, double right);

/// How a staked position compares with its design.
struct StakeResult {
    enum Kind { Point = 2011, Line = 2012, LinePoint = 2013, Slope = 2014 };

    Kind kind = Point;
    TscStat::Stake stake = {};
    Navigation way = {};
    std::optional<LineStakePosition> positionOnLine = {};
    double miss = undefined; // in the plan; for surfaces and elevations in height

    /// A line has no place to miss.
    bool isInTolerance(double tolerance) const;
};

/// The guide is a copy: a reading that is not stored leaves no trace in it.
StakeResult RecordStakeResult(
    const Pnt &staked, Guide guide, const NavigationRules &rules, const CSurveyUtility &units);

/// The stake records, closed by the reading's own. The staked point has no name when it is not stored.
void writeStake(RawWriter &records, const JobState &job, const StakeResult &result, Reading reading);

/// The design point's number plus `addToId`, also when that name is taken. Empty: the usual next name.
QString MakeStakedPointName(const Pnt &design, const QString &addToId);

/// The hub behind a slope stake; nothing when the road has none.
std::optional<StakeTarget> hubOf(const StakeResult &result, const StakeTarget &target);
