#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// When a point was stored that is about to be deleted, should it come back: "--Stored,PN5,--2026-05-04T07:30:00".
struct StoredTime {
    QString point; ///< as records have its name
    QString timeStamp;

    QByteArray line() const;
    /// Nothing for another record.
    static std::optional<StoredTime> read(QByteArrayView record);
};
