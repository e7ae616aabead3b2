#pragma once

#include "survey/stakeout/recordedstake.h"

struct SiteMove;
struct StakeSources;

/// Takes a stake from its records to where it stands by now, beside its design as that is now. `now` is its place, and
/// `isPoint` whether that is one of the project.
void followCorrections(RecordedStake &stake, bool isPoint, const Pnt &now, const CSvPnts &points,
    const CSurveyUtility &units, const StakeSources &project);
/// Its line is told by its ends, as in "KERB 12-15": these may have other names by now.
void renameLine(RecordedStake &stake, const QStringList &namesThen);
/// Behind the points that its line runs through beside it, the records tell the ends of that line and the points of the
/// ground.
void partLinePoints(RecordedStake &stake);
/// The scale factor has been corrected since, in its own record. Lengths on the ground follow, but not those beside a
/// road, which has none.
void followScale(RecordedStake &stake, double scale);
/// What it marks beside its point was turned with the site, and its words tell so.
void moveDesign(RecordedStake &stake, const SiteMove &move, const CSurveyUtility &units);
/// The stake was computed anew, and so would have been what it was staked from.
void carryRecorded(RecordedStake &stake, const PntXYZ &from, const PntXYZ &to);

/// A hub tells the slope and the elevation of its stake, and how far itself stands from the hinge.
bool tellsOwnSlope(const RecordedStake &stake);
bool isHubOf(const RecordedStake &hub, const RecordedStake &stake);
void takeSlope(RecordedStake &hub, const RecordedStake &stake);
