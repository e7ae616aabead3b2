#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QSet>
#include <QStringList>

#include <map>
#include <optional>
#include <vector>

class CSurveyUtility;
class PresentSite;
struct RecordChange;

/// Where the benchmark of a sight stands, by the set-up as it was recorded, without its elevation. Older files have no
/// reading of the circle, and a set-up without a backsight has no direction that others share.
std::optional<PntXYZ> markOf(const PresentSite &site, qsizetype sight, const CSurveyUtility &units);

/// What a new sight to a benchmark tells of former ones, by their lines.
struct ContradictedMarks {
    QSet<qsizetype> fromStation = {}; ///< of the new sight
    std::vector<std::pair<qsizetype, double>> marks = {}; ///< with how much too low they were told
};
/// The same mark was given another elevation, or the station had its own from another mark, which does not fit.
ContradictedMarks contradictedBy(const PresentSite &site, qsizetype newSight, const CSurveyUtility &units);
/// The marks by which the station in this record has its elevation, where the right one does not fit them.
ContradictedMarks contradictedBy(
    const PresentSite &site, qsizetype station, const QString &right, const CSurveyUtility &units);
/// Points get their right elevations. By a wrong one, marks may have been taken for wrong that were right.
ContradictedMarks contradictedBy(
    const PresentSite &site, const std::map<qsizetype, QString> &right, const CSurveyUtility &units);

struct DoubtfulStations {
    QStringList names = {};
    double error = 0;
};
/// Those from which a station had its elevation, over pegs or by a shot, before a new sight to a benchmark: they may be
/// off by as much as it. Not where two marks agreed, or where the station has sighted one itself. The farther the way,
/// the more is to be expected.
DoubtfulStations doubtfulBehind(const RecordChange &change, const CSurveyUtility &units);
