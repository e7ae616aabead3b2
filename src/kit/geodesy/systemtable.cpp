#include "kit/geodesy/systemtable.h"

#include <QFile>
#include <QSet>

#include <array>

namespace geodesy {

SystemTable::SystemTable(const QByteArray &lines, const QByteArray &countries)
{
    const auto count = lines.count('\n') + 1;
    m_systems.reserve(count);
    m_positions.reserve(count);
    QSet<QString> seen;
    for (qsizetype start = 0; start < lines.size();) {
        const qsizetype end = lines.indexOf('\n', start) < 0 ? lines.size() : lines.indexOf('\n', start);
        std::array<QByteArrayView, 10> fields;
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
        system.place = fields[7].toInt();
        system.otherWords = QString::fromUtf8(fields[8]);
        system.meantFor = QString::fromUtf8(fields[9]).split(QStringLiteral(", "), Qt::SkipEmptyParts);
        if (m_groups.empty() || m_groups.back().name != system.group) {
            if (!seen.contains(system.group))
                m_groups.push_back({system.group, QString::fromUtf8(fields[2])});
            seen.insert(system.group);
        }
        if (!m_systems.empty() && m_systems.back().group == system.group)
            system.group = m_systems.back().group; // all systems of a group share one text in memory
        m_positions.insert(system.key.toUpper(), int(m_systems.size()));
        m_systems.push_back(std::move(system));
    }
    for (const QByteArray &country : countries.split('\n'))
        if (const QByteArrayList fields = country.split('\t'); fields.size() == 4 && !country.startsWith('#'))
            addCountry(fields);
}

void SystemTable::addCountry(const QByteArrayList &fields)
{
    const QStringList names
        = QString::fromUtf8(fields[0] + ", " + fields[1]).split(QStringLiteral(", "), Qt::SkipEmptyParts);
    for (SystemEntry &system : m_systems)
        if (system.meantFor.contains(names.first()))
            system.meantFor += names.sliced(1);
    const QStringList groups = QString::fromLatin1(fields[2]).split(u' ', Qt::SkipEmptyParts);
    for (Group &group : m_groups)
        if (groups.contains(group.name))
            group.countries += names;
    for (const QByteArray &zone : fields[3].split(' ')) {
        SystemEntry &system
            = m_systems[std::size_t(m_positions.value(QStringLiteral("UTM84-") + QString::fromLatin1(zone)))];
        system.countries += names;
        for (const QString &group : groups)
            if (!system.covers.contains(group))
                system.covers += group;
    }
}

const SystemTable &SystemTable::predefined()
{
    static const SystemTable table = [] {
        const auto contentOf = [](const QString &name) {
            QFile file(name);
            return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        };
        return SystemTable(
            contentOf(QStringLiteral(":/geodesy/systems.tsv")), contentOf(QStringLiteral(":/geodesy/countries.tsv")));
    }();
    return table;
}

const SystemEntry *SystemTable::find(const QString &key) const
{
    const auto found = m_positions.constFind(key.toUpper());
    return found == m_positions.constEnd() ? nullptr : &m_systems[*found];
}

} // namespace geodesy
