#include "coordsys/systemlistmodel.h"

#include "foundation/text.h"
#include "kit/geodesy/metresystem.h"

#include <QCollator>

#include <algorithm>

QString systemName(const geodesy::SystemEntry &system)
{
    return system.description.isEmpty() ? system.key : system.description;
}

QString systemCodes(const geodesy::SystemEntry &system)
{
    const QString code = system.epsg == 0 ? QString() : QStringLiteral("EPSG %1, ").arg(system.epsg);
    return code + system.key;
}

/// Splits a text into words in lower case, without accents. Numbers are separate words, because some write UTM32 for
/// UTM zone 32.
static QStringList wordsOf(const QString &text)
{
    QStringList words;
    QChar before;
    for (const QChar c : text.normalized(QString::NormalizationForm_D).toLower()) {
        if (c.category() == QChar::Mark_NonSpacing)
            continue;
        if (c.isLetterOrNumber()) {
            if (!before.isLetterOrNumber() || before.isLetter() != c.isLetter())
                words.append(QString());
            words.last() += c;
        }
        before = c;
    }
    return words;
}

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
            QStringList text{system.key, system.description, system.otherWords, QString::number(system.epsg)};
            text += system.meantFor.isEmpty() ? system.countries + group.countries + QStringList(group.description)
                                              : system.meantFor;
            if (system.countries.isEmpty() && system.meantFor.isEmpty())
                for (const QString &covered : system.covers)
                    text += groups.value(covered).countries;
            QStringList words = wordsOf(text.join(u' '));
            words.removeDuplicates();
            m_systems.push_back({system, words});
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

void SystemListModel::setGroup(const QString &name)
{
    m_group = name;
    refresh();
}

void SystemListModel::setSearch(const QString &words)
{
    m_words = wordsOf(words);
    m_words.removeAll(QStringLiteral("epsg"));
    for (QString &word : m_words) {
        // Search for the code of the same system in metres, which projects in feet use, too.
        constexpr int minEpsgCode = 1024;
        if (const int code = word.toInt(); code >= minEpsgCode)
            word = QString::number(geodesy::codeInMetres(code));
    }
    refresh();
}

bool SystemListModel::isShown(const Entry &entry, bool byWholeWords) const
{
    if (m_words.isEmpty())
        return entry.system.group == m_group || entry.system.covers.contains(m_group);
    return std::ranges::all_of(m_words, [&](const QString &word) {
        return byWholeWords || word.front().isNumber()
            ? entry.words.contains(word)
            : std::ranges::any_of(entry.words, [&word](const QString &own) { return own.startsWith(word); });
    });
}

void SystemListModel::refresh()
{
    beginResetModel();
    m_shown.clear();
    const auto show = [this](bool byWholeWords) {
        for (std::size_t i = 0; i < m_systems.size(); ++i)
            if (isShown(m_systems[i], byWholeWords))
                m_shown.push_back(int(i));
    };
    show(true); // whole words first, so that India does not find Indiana
    if (m_shown.empty())
        show(false);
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
    return role == Qt::DisplayRole ? systemName(system) : systemCodes(system);
}
