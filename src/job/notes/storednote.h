#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QString>

#include <optional>

class CgPointQM;

/// What a point was that is about to be deleted, should it come back: its other records round its place, and do not
/// tell when it was stored, nor its place in the staking list.
/// "--Stored,PN5,N 214.002463,E 945.000841,EL203.003782,SL3,RO2,--2026-05-04T07:30:00".
struct StoredNote {
    static StoredNote of(const CgPointQM &point);

    QString point; ///< as records have its name
    PntXYZ place; ///< older notes have none
    QString timeStamp;
    long stakeOrder = 0;
    int role = 0; ///< of one in that list: whether it was staked

    QByteArray line() const;
    /// Nothing for another record.
    static std::optional<StoredNote> read(QByteArrayView record);
};
