#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QString>

#include <optional>

class CgPointQM;

/// A comment record with the exact state of a point that is about to be deleted, in case it comes back. Other records
/// round the coordinates, and lack the time stamp and the place in the staking list. "--Stored,PN5,N 214.002463,E
/// 945.000841,EL203.003782,SL3,RO2,--2026-05-04T07:30:00".
struct StoredNote {
    static StoredNote of(const CgPointQM &point);

    QString point; ///< the name as spelled in records, with ';' for ','
    PntXYZ place; ///< undefined in older notes
    QString timeStamp;
    long stakeOrder = 0;
    int role = 0; ///< EnumSurveyRoleType; recorded only for points in the staking list

    QByteArray line() const;
    /// Returns nullopt for any other record.
    static std::optional<StoredNote> read(QByteArrayView record);
};
