#pragma once

#include "job/raw/recordedits.h"
#include "survey/control/traverse.h"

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
    void write(RawRecords &records, const std::vector<Pnt> &adjusted) const;
};

/// Takes out all adjustments that have moved one of these points. They follow their sights again.
RecordEdits withoutAdjustments(const QStringList &lines, const QStringList &points);
