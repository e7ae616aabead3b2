#pragma once

#include <QHash>
#include <QList>
#include <QString>

/// A table that comes with the program. Its cells are separated by tabs, its first line has the column names, and
/// comments begin with #.
class ResourceTable {
public:
    explicit ResourceTable(const QString &path);

    int rowCount() const { return int(m_rows.size()); }
    QString text(int row, const QString &column) const;
    QStringList texts(int row, const QString &column) const; // separated by |
    quint32 number(int row, const QString &column) const; // decimal, or hexadecimal after 0x
    QList<int> numbers(int row, const QString &column) const; // separated by commas

private:
    QHash<QString, int> m_columns;
    QList<QStringList> m_rows;
};
