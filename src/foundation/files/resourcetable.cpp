#include "foundation/files/resourcetable.h"

#include <QFile>

ResourceTable::ResourceTable(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        qFatal("The program's table %s is missing", qPrintable(path));
    for (const QString &line : QString::fromUtf8(file.readAll()).split(u'\n')) {
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        const QStringList cells = line.split(u'\t');
        if (m_columns.isEmpty())
            for (const QString &name : cells)
                m_columns.insert(name, int(m_columns.size()));
        else
            m_rows += cells;
    }
}

QString ResourceTable::text(int row, const QString &column) const
{
    return m_rows[row].value(m_columns.value(column, -1));
}

QStringList ResourceTable::texts(int row, const QString &column) const
{
    const QString cell = text(row, column);
    return cell.isEmpty() ? QStringList() : cell.split(u'|');
}

quint32 ResourceTable::number(int row, const QString &column) const
{
    const QString cell = text(row, column);
    return cell.startsWith(u"0x") ? cell.mid(2).toUInt(nullptr, 16) : cell.toUInt();
}

QList<int> ResourceTable::numbers(int row, const QString &column) const
{
    QList<int> numbers;
    for (const QString &number : text(row, column).split(u','))
        numbers += number.toInt();
    return numbers;
}
