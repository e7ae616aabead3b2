#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QByteArrayView>
#include <QString>

#include <optional>

/// A comment record above that of a point which a list has brought, but which lies elsewhere, since it went along with
/// what had been done here to the last list: "--Listed,PN5,N 2010.0000,E 1006.0000,EL100.8000" is its place in the
/// list.
struct ListedNote {
    QString point; ///< as records have it
    PntXYZ place;

    QByteArray line() const;
    /// Nothing for another record.
    static std::optional<ListedNote> read(QByteArrayView record);
};
