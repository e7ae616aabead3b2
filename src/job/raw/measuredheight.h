#pragma once

#include "foundation/undefined.h"

#include <QHash>
#include <QStringList>

class CTDSRaw;

/// A height that a point has to do with, as the records have it.
struct MeasuredHeight {
    enum Of {
        Target, ///< on the pole over it
        Antenna, ///< of the receiver, as it is measured
        Instrument, ///< that stood on it last
        Base, ///< of the GNSS base that stood on it last; it may have been corrected since, which BaseRecords know
    };
    Of of = Target;
    double height = undefined; ///< in the project's unit
    qint64 line = 0; ///< of the shot, the position or the set-up, counted from 1
};

/// By name: what each point was measured with; else that of the instrument or the base that stood on it. The
/// others are left out.
QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points);
