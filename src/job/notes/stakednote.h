#pragma once

#include "job/notes/sitemove.h"

#include <QByteArrayView>
#include <QStringList>

#include <optional>

class RawRecords;

/// A stake that was set before this raw data file began: "--Staked,PN105,FP101", or "--Staked,PN105,FP101,--10,1,0"
/// where it was turned with the site since. Before this note stand its own records, such as
/// "--Staked:CF,EL44.0266,GD44.0000", behind those of its day and its scale factor. So it is known like one of this
/// file, and only its row in the cut sheet belongs to the file before.
struct StakedNote {
    QString stake; ///< empty where it was only recorded
    QString design; ///< empty where it marks no point
    QStringList linePoints = {}; ///< that it stands on a line through; not in this record
    QByteArray records = {}; ///< its own, one a line; likewise
    std::optional<SiteMove> moved = {}; ///< with the site, since it was set

    void write(RawRecords &records) const;
    /// Names are as records have them. Nothing for another record.
    static std::optional<StakedNote> read(QByteArrayView record);
};

/// What it was in the file before; empty for a record that is none of an earlier stake.
QByteArrayView recordOfEarlierStake(QByteArrayView record);
