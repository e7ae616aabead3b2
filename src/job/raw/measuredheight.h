#pragma once

#include "foundation/undefined.h"

#include <QHash>
#include <QStringList>

class CTDSRaw;

/// The height over a measured point, as its records have it: of the target on its pole, or of the receiver's antenna.
struct MeasuredHeight {
    bool isAntenna = false;
    double height = undefined; ///< in the project's unit
    qint64 line = 0; ///< of the shot or the position, counted from 1
};

/// By name. Those are left out that were typed, computed or moved by hand, and the mean of several sights.
QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points);
