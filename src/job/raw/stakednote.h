#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QStringList>

#include <optional>

/// Which point marks which, for a new raw data file: the records of the stake are in the one before.
/// "--Staked,PN105,FP101,N 2040.0000,E 1030.0000,EL100.5000,ND0.0020,ED0.0000,LD-0.2000". Without a design it stands on
/// the line that a ComputedNote before it names.
struct StakedNote {
    QString stake; ///< names are as records have them
    QString design;
    PntXYZ place; ///< of the design point
    PntXYZ difference; ///< from there to the stake, design minus staked
    QStringList linePoints = {}; ///< not in this record

    QByteArray line() const;
    /// Nothing for another record.
    static std::optional<StakedNote> read(QByteArrayView record);
};
