#include "survey/surfaces/earlierground.h"

#include "project/groundrule.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"

#include <QUrl>

#include <algorithm>

namespace {

using Role = EnumSurveyRoleType;

constexpr QChar betweenGrounds(u';');

QString encoded(const QString &text) { return QString::fromLatin1(QUrl::toPercentEncoding(text, {}, "~")); }

} // namespace

QString groundKind(const CgPoint &point, StakingListQM &list)
{
    const int role = list.roleBefore(point);
    const QString code = codeKey(point.getCode());
    if (role == Role::measured)
        return measuredKind + code;
    const bool isOfDesign = role == Role::toStakeOut || settledKind(role) == SettledKnown;
    return isOfDesign && !code.isEmpty() ? u'+' + code : QString();
}

bool isInGround(const QString &kind, const GroundRule &rule)
{
    return rule.isGround(kind.startsWith(measuredKind) ? Role::measured : Role::userEnteredPoint, kind.sliced(1));
}

/// Without its number, and that; below 0 where it has none that can be counted on.
EarlierGround::Name::Name(const QString &name) : stem(name)
{
    qsizetype digits = 0;
    while (digits < std::min<qsizetype>(name.size(), 9) && name[name.size() - 1 - digits].isDigit())
        ++digits;
    if (const QString last = name.last(digits); QString::number(last.toInt()) == last) {
        stem.chop(digits);
        number = last.toInt();
    }
}

EarlierGround::EarlierGround(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const GroundRule rule(project, coding);
    StakingListQM &list = coding.stakingList();
    const CgPointsQM *all = project.points().collection();
    if (!all)
        return;
    for (const CgPoint *point : all->points())
        if (const QString kind = rule.includes(*point) ? groundKind(*point, list) : QString(); !kind.isEmpty())
            m_codes << kind;
    std::vector<std::pair<Name, bool>> named;
    for (const CgPoint *point : all->points())
        if (const bool isIn = rule.includes(*point); isIn != m_codes.contains(groundKind(*point, list)))
            named.emplace_back(point->getName(), isIn);
    std::ranges::sort(named);
    for (const auto &[name, isIn] : named) {
        const auto last = m_named.empty() ? m_named.end() : std::prev(m_named.end());
        if (last != m_named.end() && last->first.stem == name.stem && last->second == Run(name.number - 1, isIn))
            last->second.first = name.number;
        else
            m_named.emplace_hint(m_named.end(), name, Run(name.number, isIn));
    }
}

/// Such as ".heap,+slab,=M1,-P5~9": those codes, M1 and not P5 to P9.
EarlierGround::EarlierGround(const QString &text)
{
    for (const QString &entry : text.split(u',', Qt::SkipEmptyParts)) {
        const QChar mark = entry.front();
        const QStringList ends = entry.sliced(1).split(u'~');
        const Name first(QUrl::fromPercentEncoding(ends.front().toLatin1()));
        if (mark == measuredKind || mark == u'+')
            m_codes << mark + QUrl::fromPercentEncoding(ends.front().toLatin1());
        else
            m_named.emplace(first, Run(ends.size() > 1 ? ends[1].toInt() : first.number, mark == u'='));
    }
}

QString EarlierGround::text() const
{
    QStringList entries;
    for (const QString &kind : m_codes)
        entries << kind.first(1) + encoded(kind.sliced(1));
    entries.sort();
    for (const auto &[first, run] : m_named) {
        const QString name = first.number < 0 ? first.stem : first.stem + QString::number(first.number);
        entries << (run.second ? u'=' : u'-') + encoded(name);
        if (run.first > first.number)
            entries.last() += u'~' + QString::number(run.first);
    }
    return entries.join(u',');
}

EarlierGround::Runs::const_iterator EarlierGround::runOf(const Name &name) const
{
    const auto behind = m_named.upper_bound(name);
    const auto run = behind == m_named.begin() ? m_named.end() : std::prev(behind);
    return run != m_named.end() && run->first.stem == name.stem && name.number <= run->second.first ? run
                                                                                                    : m_named.end();
}

bool EarlierGround::includes(const CgPoint &point, StakingListQM &list) const
{
    const auto run = m_named.empty() ? m_named.end() : runOf(Name(point.getName()));
    return run == m_named.end() ? m_codes.contains(groundKind(point, list)) : run->second.second;
}

void EarlierGround::rename(const QHash<QString, QString> &newNames)
{
    std::vector<std::pair<Name, bool>> renamed;
    for (const auto &[oldName, newName] : newNames.asKeyValueRange()) {
        const Name name(oldName);
        const auto found = runOf(name);
        if (found == m_named.end())
            continue;
        const auto [first, run] = *found;
        m_named.erase(found);
        if (first.number < name.number)
            m_named.emplace(first, Run(name.number - 1, run.second));
        if (name.number < run.first)
            m_named.emplace(Name(name.stem + QString::number(name.number + 1)), run);
        renamed.emplace_back(newName, run.second);
    }
    for (const auto &[name, isIn] : renamed)
        m_named.emplace(name, Run(name.number, isIn));
}

std::vector<EarlierGround> earlierGrounds(const QString &text)
{
    std::vector<EarlierGround> grounds;
    for (const QString &each : text.split(betweenGrounds, Qt::SkipEmptyParts))
        grounds.emplace_back(each);
    return grounds;
}

QString withEarlierGround(const QString &text, const EarlierGround &present)
{
    constexpr qsizetype most = 8, longest = 200'000; // the project's settings are written whole each time
    QStringList grounds = text.split(betweenGrounds, Qt::SkipEmptyParts);
    const QString now = present.text();
    grounds.removeAll(now);
    if (now.size() <= longest)
        grounds.prepend(now);
    return grounds.first(std::min(grounds.size(), most)).join(betweenGrounds);
}

QString withRenamedInGrounds(const QString &text, const QHash<QString, QString> &newNames)
{
    QStringList grounds;
    std::vector<EarlierGround> all = earlierGrounds(text);
    for (EarlierGround &each : all) {
        each.rename(newNames);
        grounds << each.text();
    }
    return grounds.join(betweenGrounds);
}
