#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

/// Coordinates that differ by less are the same in records, which have four decimals, or in the table, which has six.
constexpr double recordedPrecision = 0.00006, tablePrecision = 1e-6;

/// What the records of a raw data file have said last; the next record may rest on it.
struct RawFileState {
    Pnt occupied;
    Pnt backsight;
    double instrumentHeight = undefined;
    double targetHeight = undefined;
    double antennaHeight = undefined;
    QString antenna;
    QStringList toleranceNotes;
    double prismOffset = undefined;
    bool prismOffsetApplied = true;
};

/// What a position was measured from. Its base's place may be known better by now (GnssBases).
struct PositionBase {
    static constexpr int outsideProject = -1; ///< such as a network's, or nobody knows
    int said = outsideProject; ///< the number of what the records say of the base
    bool isMark = false; ///< it is the base's own mark
};

/// The last GNSS position in the records: degrees, and lengths in the project's unit.
struct GnssPosition {
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined;
    double northDeviation = 0;
    double eastDeviation = 0;
    double verticalDeviation = 0;
    PositionBase base = {};
    int fit = 0; ///< the number, in its replay, of the local transformation that has placed its point
    bool isLevelled = false; ///< a benchmark has given its point the elevation, which follows it only in plan
    bool isMoved = false; ///< by hand, and its point lies elsewhere since
};
