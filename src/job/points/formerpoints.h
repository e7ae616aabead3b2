#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QHash>

class CSvPnts;

/// A point that has given up its name.
struct FormerPoint {
    PntXYZ place;
    bool isRenamed = false; ///< else it was deleted
};

/// By the names that they had, as the raw data file in use tells: of each name the last one. For whoever gets a point
/// of that name on a later day. It reads the whole file.
QHash<QString, FormerPoint> readFormerPoints(CSvPnts &points);
