#pragma once

#include "foundation/failure.h"

#include <QAbstractListModel>

#include <vector>

class CTDSRaw;

/// Lists the records of the raw data file. Keeps them as bytes and converts a record to a text only when it is shown,
/// because a large project has a million records.
class RecordList : public QAbstractListModel {
public:
    /// Reads all records that the file has now.
    [[nodiscard]] std::optional<Failure> read(const CTDSRaw &raw);
    qsizetype size() const { return qsizetype(m_ends.size()); }
    /// Returns the record in `line`, counted from 0; an empty text if there is none.
    QString record(qsizetype line) const;
    /// Returns the last record of this kind at or above `line`; an empty text if there is none.
    QString recordAbove(qsizetype line, QLatin1String kind) const;
    /// Returns all records as texts, for functions that edit them.
    QStringList texts() const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(size()); }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &) const override { return Qt::ItemIsEnabled | Qt::ItemIsSelectable; }

private:
    QByteArrayView bytes(qsizetype line) const;

    QByteArray m_bytes; // one record after the other
    std::vector<qsizetype> m_ends; // where each record ends in m_bytes
};
