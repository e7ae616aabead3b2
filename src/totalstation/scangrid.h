#pragma once

#include "foundation/geometry/cogorecords.h"

/// The directions of a scan: circle readings and zenith angles in degrees.
struct ScanGrid {
    double horizontalStart = 0;
    double horizontalEnd = 30; // below the start if the window crosses zero
    double verticalStart = 60;
    double verticalEnd = 120;
    double step = 1;

    bool isValid() const;
    qint64 count() const { return isValid() ? columns() * rows() : 0; }
    /// Returns a direction of the grid. The columns follow each other, every second one in reverse, so that the
    /// telescope makes only short moves.
    Shot direction(qint64 index) const;

private:
    qint64 columns() const;
    qint64 rows() const;
};
