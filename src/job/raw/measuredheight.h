#pragma once

#include "foundation/undefined.h"

#include <QHash>
#include <QStringList>

class CTDSRaw;

/// The height with which a point was measured, or that of the instrument or base that stood on it.
struct MeasuredHeight {
    enum Of {
        Target, ///< the target's height above the point
        Antenna, ///< the rover's antenna height, as the surveyor measured it
        Instrument, ///< the height of the instrument that stood on the point last
        Base, ///< the antenna height of the GNSS base that stood there last, as recorded (BaseRecords corrects it)
    };
    Of of = Target;
    double height = undefined; ///< in the project's unit
    qint64 line = 0; ///< of the record that was measured with this height, counted from 1
};

/// Returns by name the height with which each point was measured; if there is none, that of the instrument or base that
/// stood on the point last. Points without either are left out.
QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points);
