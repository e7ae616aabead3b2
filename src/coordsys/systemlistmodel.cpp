#include "coordsys/systemlistmodel.h"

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
                    {system, (system.key + u' ' + system.description + u' ' + group.description).toLower()});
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
    m_words = words.toLower().split(u' ', Qt::SkipEmptyParts);
    refresh();
}

void SystemListModel::refresh()
{
    beginResetModel();
    m_shown.clear();
    for (std::size_t i = 0; i < m_systems.size(); ++i) {
        const Entry &entry = m_systems[i];
        const bool isShown = m_words.isEmpty() ? entry.system.group == m_group
                                               : std::all_of(m_words.begin(), m_words.end(),
                                                   [&](const QString &word) { return entry.searched.contains(word); });
        if (isShown)
            m_shown.push_back(int(i));
    }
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
