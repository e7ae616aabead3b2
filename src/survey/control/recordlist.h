#pragma once

#include "foundation/failure.h"

#include <QAbstractListModel>

#include <vector>

class CTDSRaw;

/// The records of the raw data file for a list. They stay bytes, and only those that somebody looks at become texts: a
/// large project has a million.
class RecordList : public QAbstractListModel {
public:
    /// All records as the file has them now.
    [[nodiscard]] std::optional<Failure> read(const CTDSRaw &raw);
    qsizetype size() const { return qsizetype(m_ends.size()); }
    /// Lines are counted from 0; empty where there is none.
    QString record(qsizetype line) const;
    /// The last one of this kind at or above the line; empty when there is none.
    QString recordAbove(qsizetype line, QLatin1String kind) const;
    /// For whoever changes some of them.
    QStringList texts() const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(size()); }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &) const override { return Qt::ItemIsEnabled | Qt::ItemIsSelectable; }

private:
    QByteArrayView bytes(qsizetype line) const;

    QByteArray m_bytes; // one record after the other
    std::vector<qsizetype> m_ends; // of each record there
};
