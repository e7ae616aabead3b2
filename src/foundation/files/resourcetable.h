#pragma once

#include <QHash>
#include <QList>
#include <QString>

/// A table that ships with the program: lines of cells divided by tabs, the first of them the column names, remarks
/// beginning with #.
class ResourceTable {
public:
    explicit ResourceTable(const QString &path);

    int rowCount() const { return int(m_rows.size()); }
    QString text(int row, const QString &column) const;
    QStringList texts(int row, const QString &column) const; // divided by |
    quint32 number(int row, const QString &column) const; // decimal, or hexadecimal after 0x
    QList<int> numbers(int row, const QString &column) const; // divided by commas

private:
    QHash<QString, int> m_columns;
    QList<QStringList> m_rows;
};
