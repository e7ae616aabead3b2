#include "survey/control/storedresults.h"

#include "job/replay/rawreplay.h"
#include "survey/control/freestation.h"
#include "survey/control/recordedsight.h"
#include "survey/control/recordline.h"
#include "survey/control/toldplaces.h"

/// Of the instrument's station, by its sight to a benchmark.
static double elevationBy(const QStringList &lines, const decltype(RecordChange::inserted) &inserted, qsizetype sight)
{
    constexpr int benchmarkField = 2, zenithField = 3, distanceField = 4;
    const RecordedRules rules(lines, sight);
    const QString &record = lines[sight], heights = heightsAt(lines, inserted, sight);
    const Shot shot{0, recordedAngle(numberIn(record, zenithField), rules.units), numberIn(record, distanceField)};
    return numberIn(record, benchmarkField) + numberIn(heights, targetField)
        - reduceSight(shot, rules.reduction()).vertical - numberIn(heights, instrumentField);
}

/// The record behind the sight gives the station its elevation. True when that is another one now.
static bool followBenchmark(RecordChange &change, qsizetype sight)
{
    if (!isRecord(change.before[sight], "RE") || !isRecord(change.after[sight], "RE"))
        return false;
    qsizetype given = sight + 1;
    while (given < change.before.size() && isRemark(change.before[given]))
        ++given;
    constexpr double rounding = 0.005;
    const QString record = change.before.value(given);
    const double before = elevationBy(change.before, {}, sight),
                 now = elevationBy(change.after, change.inserted, sight);
    if (!isRecord(record, "AP") || fieldOf(record, 1) != fieldOf(change.before[sight], 1) || !isDefined(now)
        || change.after[given] != record || !(std::abs(numberIn(record, elevationField) - before) < rounding))
        return false;
    change.adjusted.insert(given);
    if (std::abs(now - before) < recordedPrecision)
        return false;
    moveStation(change.after, given, {0, 0, before}, {0, 0, now});
    return true;
}

FollowedResults followResults(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions)
{
    FollowedResults followed;
    FreeStations stations(raw, change, positions);
    for (qsizetype line = 0; line < change.after.size(); ++line) {
        if (followBenchmark(change, line))
            stations.readAgain();
        if (!isAdjustment(change.after[line]))
            continue;
        followed.heldStations << stations.followUpTo(line);
        if (auto traverse = followAdjustment(raw, change, line, positions)) {
            followed.traverses.push_back(*traverse);
            stations.readAgain();
        }
    }
    followed.heldStations << stations.followUpTo(change.after.size());
    return followed;
}
