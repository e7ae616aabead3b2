#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"

#include <QHash>
#include <QStringList>

#include <functional>
#include <optional>

class CTDSRaw;

/// A height that a point has to do with, as the records have it.
struct MeasuredHeight {
    enum Of {
        Target, ///< on the pole over it
        Antenna, ///< of the receiver, as it is measured
        Instrument, ///< that stood on it when it was found by resection or raised by a benchmark, else the last one
        Backsight, ///< of the prism that stood on it, when an instrument was last oriented to it
        Base, ///< of the GNSS base that stood on it last; it may have been corrected since, which BaseRecords know
    };
    Of of = Target;
    double height = undefined; ///< in the project's unit
    qint64 line = 0; ///< of the shot, the position or the set-up, counted from 1
};

/// By name: what each point was measured with. Where it was typed, computed, moved by hand or is a mean, that of the
/// instrument, the prism or the base that stood on it. The others are left out.
QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points);
/// Of records that somebody hands over, as often as he is asked: those of several raw data files, one after the other.
using RecordSource = std::function<std::optional<Failure>(
    const std::function<void(qint64 line, QByteArrayView record, bool isDamaged)> &reader)>;
QHash<QString, MeasuredHeight> findMeasuredHeights(const RecordSource &records, const QStringList &points);
