#pragma once

#include "corrections/jobsofar.h"

/// A field that the record only tells again: what the job tells there, and the one in which the right values had been
/// there from the start.
struct Told {
    enum Kind {
        Number,
        Degrees, ///< of a position
        Angle, ///< in the unit of the records
        Text
    };
    Kind kind = Number;
    int field = 0; ///< 0 for a whole comment
    double before = undefined, now = undefined;
    double rounding = 0; ///< of the record; infinite where it counts by how much the two differ
    QString textBefore = {}, textNow = {};
};

/// The only list of kinds of records. What it leaves out is given. `named` is the record with the right names.
std::vector<Told> toldIn(
    const JobSoFar &job, const JobSoFar &right, const QString &record, const QString &named, const HeightsFor &next);
/// By how much a corrected base moves a point that was measured from it.
struct MoveByBase {
    double length = 0; ///< 0 where it stays
    bool isToldThere
        = true; ///< where it was measured; else it may stay at another place, or have its own by a site's fit
};
MoveByBase moveByBase(const JobSoFar &job, const JobSoFar &right, const QString &record);
/// Where the two jobs have a point that its record only tells again.
std::vector<Told> placeAgain(const std::optional<PntXYZ> &before, const std::optional<PntXYZ> &now);
/// The names of points that a record tells, by which the others are looked up.
std::vector<Told> namesIn(const JobSoFar &job, const JobSoFar &right, const QString &record, const HeightsFor &next);
