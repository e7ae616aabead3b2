#pragma once

#include "job/raw/recordedits.h"
#include "survey/control/traverse.h"

class RawRecords;

/// An adjustment of a traverse. The raw data file has it as a comment that only this program reads, a comment for
/// people, and the adjusted points.
struct TraverseAdjustment {
    enum Kind { Angles, Coordinates, Elevations };
    Kind kind = Angles;
    TraverseClosing closing = {};
    QStringList traverse = {}; ///< names of its points; the last two are enough

    int text() const; ///< number of the text that describes the adjustment
    std::vector<Pnt> adjust(const Traverse &measured) const;
    void write(RawRecords &records, const std::vector<Pnt> &adjusted) const;
};

/// Returns the edits that remove all adjustments that moved any of these points. The points then follow their sights
/// again.
RecordEdits withoutAdjustments(const QStringList &lines, const QStringList &points);
