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

/// Some write PL-2000, some PL 2000, and some leave accents out.
static QString searchable(const QString &text)
{
    QString plain = text.normalized(QString::NormalizationForm_D).toLower().replace(u'-', u' ');
    return plain.removeIf([](QChar c) { return c.category() == QChar::Mark_NonSpacing; });
}

/// Some write UTM32 for UTM zone 32, and SJTSK for S-JTSK. Numbers stay apart.
static QString closelyWritten(const QString &text)
{
    QString spaced = text.toLower();
    for (const char *between : {" / ", " zone "})
        spaced.replace(QLatin1String(between), QStringLiteral(" "));
    QString close;
    for (qsizetype i = 0; i < spaced.size(); ++i) {
        const bool isBetween = i > 0 && i + 1 < spaced.size();
        const QChar before = isBetween ? spaced[i - 1] : QChar(), after = isBetween ? spaced[i + 1] : QChar();
        const bool isGap = before.isLetterOrNumber() && after.isLetterOrNumber()
            && ((spaced[i] == u' ' && before.isLetter() != after.isLetter())
                || (spaced[i] == u'-' && (before.isLetter() || after.isLetter())));
        if (!isGap)
            close += spaced[i];
    }
    return close;
}

static QString wordsOf(const QString &name) { return searchable(name + u' ' + closelyWritten(name)); }

/// In small letters: the word stands by itself, or beside a number as in UTM32N.
static bool hasWholeWord(const QString &text, const QString &word)
{
    const auto parts = [](QChar one, QChar other) {
        return !one.isLetterOrNumber() || !other.isLetterOrNumber() || one.isLetter() != other.isLetter();
    };
    for (qsizetype at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
        const qsizetype end = at + word.size();
        if ((at == 0 || parts(text[at - 1], word.front())) && (end == text.size() || parts(word.back(), text[end])))
            return true;
    }
    return false;
}

SystemListModel::SystemListModel(
    const geodesy::Dictionary &dictionary, bool withGeographic, const QStringList &leaveOut, QObject *parent)
    : QAbstractTableModel(parent)
{
    QHash<QString, geodesy::Group> groups;
    for (const geodesy::Group &group : dictionary.groups()) {
        groups.insert(group.name, group);
        for (const QString &name : group.countries) {
            const QString country = searchable(name);
            if (!m_groupsOfCountries.contains(country))
                m_groupsOfCountries.insert(country, group.name);
            if (group.description.startsWith(name))
                m_mainCountries.insert(group.name, country);
        }
    }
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
            groupWords += u' ' + countries.join(u' ');
            if (!system.meantFor.isEmpty())
                countries = system.meantFor;
            countries += group.description;
            for (QString &country : countries)
                country = searchable(country);
            const QString name = system.key + u' ' + system.description;
            m_systems.push_back(
                {system, wordsOf(name), wordsOf(name + u' ' + system.otherWords), searchable(groupWords), countries});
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
    if (m_words.isEmpty())
        refresh();
}

void SystemListModel::setSearch(const QString &words)
{
    m_words = searchable(words)
                  .remove(QRegularExpression(QStringLiteral("\\bepsg:?")))
                  .replace(u'/', u' ')
                  .split(u' ', Qt::SkipEmptyParts);
    for (QString &word : m_words) {
        // A project in feet works in the system in metres, too.
        constexpr int leastCode = 1024;
        if (const int code = word.toInt(); code >= leastCode)
            word = QString::number(geodesy::codeInMetres(code));
    }
    m_group = m_groupsOfCountries.value(m_words.join(u' '), m_group);
    refresh();
    if (m_shown.empty())
        passOverUnknownWords();
}

/// Such as the word for a zone in the surveyor's language. What is left may be a bare number, which says something only
/// within a group.
void SystemListModel::passOverUnknownWords()
{
    const QStringList words = m_words;
    m_words.removeIf([this](const QString &word) {
        return std::ranges::none_of(m_systems,
            [&word](const Entry &entry) { return entry.ownWords.contains(word) || entry.groupWords.contains(word); });
    });
    static const QRegularExpression letters(QStringLiteral("[^\\d]"));
    m_isWithinGroup = m_words.filter(letters).isEmpty();
    if (m_words.size() < words.size() && !m_words.isEmpty())
        refresh();
    m_isWithinGroup = false;
    m_words = words;
}

bool SystemListModel::isInGroup(const Entry &entry) const
{
    return entry.system.group == m_group || entry.system.covers.contains(m_group);
}

bool SystemListModel::isForMainCountry(const Entry &entry) const
{
    const QString country = m_mainCountries.value(m_group);
    return isInGroup(entry) && (country.isEmpty() || entry.countries.contains(country));
}

SystemListModel::Match SystemListModel::matchOf(const Entry &entry, const QString &word)
{
    if (entry.system.epsg != 0 && word.toInt() == entry.system.epsg)
        return ByCode;
    if (!entry.ownWords.contains(word))
        return entry.groupWords.contains(word) ? ByGroup : NoMatch;
    if (!entry.system.isForSurveying())
        return ByGroup;
    return hasWholeWord(entry.name, word) ? ByName : hasWholeWord(entry.ownWords, word) ? ByOtherName : ByPartOfName;
}

SystemListModel::Match SystemListModel::matchOf(const Entry &entry) const
{
    if ((m_words.isEmpty() || m_isWithinGroup) && !isInGroup(entry))
        return NoMatch;
    if (m_words.isEmpty())
        return isForMainCountry(entry) ? ByCountry : ByGroup;
    Match weakest = ByCode;
    for (const QString &word : m_words) {
        weakest = std::max(weakest, matchOf(entry, word));
    }
    const QString country = m_words.join(u' ');
    // Georgia is a state as well. Armenia is also a town.
    const QString after = u"/ "_qs + country + u' ';
    const bool isNamedAfterIt = entry.ownWords.contains(after) && !entry.ownWords.contains(after + u"urban"_qs);
    if (weakest > ByCode && weakest < NoMatch && (isNamedAfterIt || entry.countries.contains(country)))
        return ByWholeCountry;
    const auto isBegun = [&country](const QString &name) { return name.startsWith(country); };
    return weakest == ByGroup && std::ranges::any_of(entry.countries, isBegun) ? ByCountry : weakest;
}

void SystemListModel::refresh()
{
    std::vector<std::tuple<Match, bool, int>> found;
    for (std::size_t i = 0; i < m_systems.size(); ++i) {
        const Match match = matchOf(m_systems[i]);
        // Many countries use the same names.
        const bool isOfOthers = match >= ByName && match <= ByPartOfName && !isForMainCountry(m_systems[i]);
        if (match != NoMatch)
            found.emplace_back(match, isOfOthers, int(i));
    }
    std::sort(found.begin(), found.end());
    beginResetModel();
    m_shown.clear();
    for (const auto &[match, isOfOthers, position] : found)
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
