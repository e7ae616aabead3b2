#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

/// Coordinates that differ by less are equal in records, which have four decimals, or in the point table, which has
/// six.
constexpr double recordedPrecision = 0.00006, tablePrecision = 1e-6;

/// The values that the raw data file gave last, which the records to come may rely on.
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

/// The base from which a position was measured. Its place may have been corrected since; see GnssBases.
struct PositionBase {
    static constexpr int outsideProject = -1; ///< unknown, or outside the project, such as a network's
    int baseRecord = outsideProject; ///< the number of the BP record with the base's place, counted from 0
    bool isMark = false; ///< the position is that of the base's own mark
};

/// A GNSS position from the records. Latitude and longitude are in degrees, lengths in the project's unit.
struct GnssPosition {
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined;
    double northDeviation = 0;
    double eastDeviation = 0;
    double verticalDeviation = 0;
    PositionBase base = {};
    int fit = 0; ///< the number, within one replay, of the local transformation that gave the point its coordinates
    bool isLevelled = false; ///< the elevation comes from a benchmark, so the point follows its position only in plan
    bool isMoved = false; ///< the point was moved by hand and does not follow its position
};
