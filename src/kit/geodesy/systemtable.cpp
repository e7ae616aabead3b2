#include "kit/geodesy/systemtable.h"

#include <QFile>
#include <QSet>

#include <array>

namespace geodesy {

SystemTable::SystemTable(const QByteArray &lines)
{
    const auto count = lines.count('\n') + 1;
    m_systems.reserve(count);
    m_positions.reserve(count);
    QSet<QString> seen;
    for (qsizetype start = 0; start < lines.size();) {
        const qsizetype end = lines.indexOf('\n', start) < 0 ? lines.size() : lines.indexOf('\n', start);
        std::array<QByteArrayView, 7> fields;
        qsizetype from = start;
        for (auto &field : fields) {
            qsizetype to = lines.indexOf('\t', from);
            to = to < 0 || to > end ? end : to;
            field = QByteArrayView(lines).sliced(from, to - from);
            from = std::min(to + 1, end);
        }
        start = end + 1;
        if (fields[0].isEmpty())
            continue;
        SystemEntry system{QString::fromUtf8(fields[0]), QString::fromUtf8(fields[1]), QString::fromUtf8(fields[3]),
            fields[4] == "DEGREE", fields[5].toInt(), fields[3].indexOf("[no datum shift]") < 0};
        if (!fields[6].isEmpty())
            system.covers = QString::fromUtf8(fields[6]).split(u' ');
        if (m_groups.empty() || m_groups.back().name != system.group) {
            if (!seen.contains(system.group))
                m_groups.push_back({system.group, QString::fromUtf8(fields[2])});
            seen.insert(system.group);
        }
        if (!m_systems.empty() && m_systems.back().group == system.group)
            system.group = m_systems.back().group; // one shared text a group
        m_positions.insert(system.key.toUpper(), int(m_systems.size()));
        m_systems.push_back(std::move(system));
    }
}

const SystemTable &SystemTable::predefined()
{
    static const SystemTable table = [] {
        QFile file(QStringLiteral(":/geodesy/systems.tsv"));
        return SystemTable(file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray());
    }();
    return table;
}

const SystemEntry *SystemTable::find(const QString &key) const
{
    const auto found = m_positions.constFind(key.toUpper());
    return found == m_positions.constEnd() ? nullptr : &m_systems[*found];
}

} // namespace geodesy
