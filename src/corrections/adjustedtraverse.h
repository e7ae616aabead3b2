#pragma once

#include "corrections/traverse.h"
#include "job/footing/consequences.h"

#include <map>

class CSurveyUtility;
class RawRecords;

/// One adjustment of a traverse, as the raw data file has it: a comment that only this program reads, one for
/// everybody, and the adjusted points.
struct TraverseAdjustment {
    enum Kind { Angles, Coordinates, Elevations };
    Kind kind = Angles;
    TraverseClosing closing = {};
    QStringList traverse = {}; ///< its last two points are enough

    int text() const; ///< that tells everybody what was done
    std::vector<Pnt> adjust(const Traverse &measured) const;
    double misclosure(const Traverse &measured) const;
    /// With its name.
    QString textOf(double misclosure, const CSurveyUtility &units) const;
    void write(RawRecords &records, const std::vector<Pnt> &adjusted) const;
};

/// A traverse whose adjustment was computed again, from corrected records.
struct AdjustedAgain {
    TraverseAdjustment adjustment;
    double before = undefined, now = undefined; ///< its misclosures
};

/// For the surveyor: the last of the misclosures that differ, of each traverse.
QStringList remarksOn(const std::vector<AdjustedAgain> &traverses, const CSurveyUtility &units);

/// Whether the line tells of an adjustment, which can be computed again.
bool isAdjustment(const QString &line);
/// These records give measured points other places: their base was corrected, or the site is fitted anew.
bool movesMeasuredPoints(const QStringList &records);
/// Computes the adjustment that is noted in this line again. Nothing when it stays as it is. `coming` are the records
/// at the end that give measured points other places, `raised` those of benchmarks behind it that are corrected.
std::optional<AdjustedAgain> followAdjustment(const CTDSRaw &raw, RecordChange &change, qsizetype line,
    const QStringList &coming, const std::map<qsizetype, QString> &raised, PositionConverter *positions);
/// Points that benchmarks have raised since a traverse was adjusted, with their corrected records.
std::map<qsizetype, QString> raisedOtherwise(const RecordChange &change);
