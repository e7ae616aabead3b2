#include "coordsys/systemlistmodel.h"

#include "foundation/text.h"
#include "kit/geodesy/metresystem.h"
#include "text_coordsys.h"

#include <QCollator>
#include <QRegularExpression>

#include <algorithm>

QString systemName(const geodesy::SystemEntry &system)
{
    return system.description.isEmpty() ? system.key : system.description;
}

QString systemNumbers(const geodesy::SystemEntry &system)
{
    const QString code = system.epsg == 0 ? QString() : QStringLiteral("EPSG %1, ").arg(system.epsg);
    return code + system.key;
}

/// Some write PL-2000, some PL 2000.
static QString searchable(const QString &text) { return text.toLower().replace(u'-', u' '); }

SystemListModel::SystemListModel(
    const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut, QObject *parent)
    : QAbstractTableModel(parent)
{
    QHash<QString, geodesy::Group> groups;
    for (const geodesy::Group &group : dictionary.groups())
        groups.insert(group.name, group);
    for (const geodesy::Group &group : dictionary.groups()) {
        if (!withGeographic && group.name == QLatin1String("LL"))
            continue;
        for (const geodesy::SystemEntry &system : dictionary.systemsOf(group.name)) {
            if (leaveOut.contains(system.key, Qt::CaseInsensitive))
                continue;
            QString groupWords = group.description;
            QStringList countries = group.countries + system.countries;
            if (system.countries.isEmpty()) { // else a neighbour's name would find the zone
                for (const QString &covered : system.covers) {
                    groupWords += u' ' + groups.value(covered).description;
                    countries += groups.value(covered).countries;
                }
            }
            for (QString &country : countries)
                country = searchable(country);
            m_systems.push_back({system, searchable(system.key + u' ' + system.description + u' ' + system.otherWords),
                searchable(groupWords) + u' ' + countries.join(u' '), countries});
        }
    }
    QCollator order;
    order.setNumericMode(true); // zone 9 before zone 10
    std::ranges::stable_sort(m_systems, [&order](const Entry &one, const Entry &other) {
        return one.system.place == other.system.place
            ? order.compare(systemName(one.system), systemName(other.system)) < 0
            : one.system.place < other.system.place;
    });
    refresh();
}

void SystemListModel::setGroup(const QString &group)
{
    m_group = group;
    refresh();
}

void SystemListModel::setSearch(const QString &words)
{
    m_words = searchable(words).remove(QRegularExpression(QStringLiteral("\\bepsg:?"))).split(u' ', Qt::SkipEmptyParts);
    for (QString &word : m_words) {
        // A project in feet works in the system in metres, too.
        constexpr int leastCode = 1024;
        if (const int code = word.toInt(); code >= leastCode)
            word = QString::number(geodesy::codeInMetres(code));
    }
    refresh();
}

SystemListModel::Match SystemListModel::matchOf(const Entry &entry) const
{
    if (m_words.isEmpty())
        return entry.system.group == m_group || entry.system.covers.contains(m_group) ? ByGroup : NoMatch;
    Match weakest = ByCode;
    for (const QString &word : m_words) {
        const bool isOwn = entry.ownWords.contains(word);
        const Match match = entry.system.epsg != 0 && word.toInt() == entry.system.epsg ? ByCode
            : isOwn && entry.system.isForSurveying()                                    ? ByName
            : isOwn || entry.groupWords.contains(word)                                  ? ByGroup
                                                                                        : NoMatch;
        weakest = std::max(weakest, match);
    }
    const QString country = m_words.join(u' ');
    if (weakest == ByGroup && entry.countries.contains(country))
        return ByName;
    const auto isBegun = [&country](const QString &name) { return name.startsWith(country); };
    return weakest == ByGroup && std::ranges::any_of(entry.countries, isBegun) ? ByCountry : weakest;
}

void SystemListModel::refresh()
{
    std::vector<std::pair<Match, int>> found;
    for (std::size_t i = 0; i < m_systems.size(); ++i)
        if (const Match match = matchOf(m_systems[i]); match != NoMatch)
            found.emplace_back(match, int(i));
    std::sort(found.begin(), found.end());
    beginResetModel();
    m_shown.clear();
    for (const auto &[match, position] : found)
        m_shown.push_back(position);
    endResetModel();
}

QString SystemListModel::keyAt(int row) const
{
    return row >= 0 && row < rowCount() ? m_systems[std::size_t(m_shown[std::size_t(row)])].system.key : QString();
}

bool SystemListModel::isUnmistakable() const
{
    const auto isByCode
        = [this](int row) { return matchOf(m_systems[std::size_t(m_shown[std::size_t(row)])]) == ByCode; };
    return rowCount() == 1 || (rowCount() > 1 && !m_words.isEmpty() && isByCode(0) && !isByCode(1));
}

int SystemListModel::rowOf(const QString &key) const
{
    for (int row = 0; row < rowCount(); ++row)
        if (keyAt(row).compare(key, Qt::CaseInsensitive) == 0)
            return row;
    return -1;
}

QVariant SystemListModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || (role != Qt::DisplayRole && role != DescriptionRole))
        return {};
    const geodesy::SystemEntry &system = m_systems[std::size_t(m_shown[std::size_t(index.row())])].system;
    return role == Qt::DisplayRole ? systemName(system) : systemNumbers(system);
}
