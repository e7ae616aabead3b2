#pragma once

#include "foundation/geometry/cogorecords.h"

/// The directions of a scan: circle readings and zenith angles in degrees.
struct ScanGrid {
    double horizontalStart = 0;
    double horizontalEnd = 30; // below the start, the window crosses zero
    double verticalStart = 60;
    double verticalEnd = 120;
    double step = 1;

    bool isValid() const;
    qint64 count() const { return isValid() ? columns() * rows() : 0; }
    /// Column after column, every second one backwards, so that the telescope never swings far.
    Shot direction(qint64 index) const;

private:
    qint64 columns() const;
    qint64 rows() const;
};
