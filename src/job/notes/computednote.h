#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QHash>
#include <QStringList>

#include <optional>

class RawWriter;

/// A comment record that tells from which points the next record of a point was computed: "--Computed,PN57,FP20,FP21".
/// Recomputing leaves such a point where it is, so whoever corrects one of the others is told of it. Of a backsight
/// only the direction counts: "BP22". A record that computes the point itself does not know the points between which
/// its direction or distance was taken: "DP5". One that moved in the same step counts as it was before: "FM20", "BM22".
/// Behind a name stands where that point lay then: "FP20,N 2010.0000,E 1006.0000,EL100.8000". Older notes don't tell.
/// Names are as records have them. A place without a name is where the next stake was to stand: on a line through these
/// points.
struct ComputedNote {
    QString point;
    QStringList bases;
    QStringList backsights = {};
    QStringList givers = {};
    QStringList movedAlong = {}; ///< of the bases and backsights
    bool countsLengths = false; ///< on the ground, so that the point rests on the scale factor, too: "GL1"
    bool borrowsElevation = false; ///< that of another point, as only the plan was computed: "BE1"
    bool isOffGround = false; ///< its elevation was computed, too, but between points that are no ground: "OG1"
    QHash<QString, PntXYZ> places = {}; ///< of bases and backsights, then

    /// Nothing for another record.
    static std::optional<ComputedNote> read(QByteArrayView record);
};

/// To be written before the record of the point.
void writeComputedNote(RawWriter &records, const ComputedNote &note);
