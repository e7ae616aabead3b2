#include "coordsys/systemlistmodel.h"

#include <QRegularExpression>

#include <algorithm>

SystemListModel::SystemListModel(
    const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut, QObject *parent)
    : QAbstractTableModel(parent)
{
    for (const geodesy::Group &group : dictionary.groups()) {
        if (!withGeographic && group.name == QLatin1String("LL"))
            continue;
        for (const geodesy::SystemEntry &system : dictionary.systemsOf(group.name))
            if (!leaveOut.contains(system.key, Qt::CaseInsensitive))
                m_systems.push_back(
                    {system, (system.key + u' ' + system.description).toLower(), group.description.toLower()});
    }
    refresh();
}

void SystemListModel::setGroup(const QString &group)
{
    m_group = group;
    refresh();
}

void SystemListModel::setSearch(const QString &words)
{
    m_words = words.toLower().remove(QRegularExpression(QStringLiteral("\\bepsg:?"))).split(u' ', Qt::SkipEmptyParts);
    refresh();
}

SystemListModel::Match SystemListModel::matchOf(const Entry &entry) const
{
    if (m_words.isEmpty())
        return entry.system.group == m_group ? ByGroup : NoMatch;
    Match weakest = ByCode;
    for (const QString &word : m_words) {
        const Match match = entry.system.epsg != 0 && word.toInt() == entry.system.epsg ? ByCode
            : entry.ownWords.contains(word)                                             ? ByOwnWords
            : entry.groupWords.contains(word)                                           ? ByGroup
                                                                                        : NoMatch;
        weakest = std::max(weakest, match);
    }
    return weakest;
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
    return role == Qt::DisplayRole ? system.key : system.description;
}
