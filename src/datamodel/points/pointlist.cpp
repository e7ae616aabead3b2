#include "datamodel/points/pointlist.h"

#include "datamodel/points/pointstorebase.h"
#include "foundation/pointnames.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

/// Returns whether the names between these two are clear. Between P1 and 20 lie names such as 9Z, and not P2.
static bool isRangeClear(const QString &first, const QString &last)
{
    const QString beginning = withoutTrailingNumber(first), other = withoutTrailingNumber(last);
    return beginning == other || (!beginning.isEmpty() && !other.isEmpty() && first.size() == last.size());
}

bool PointList::parse_listStr(const QString &text)
{
    static const QRegularExpression blanks(QStringLiteral("[ \t]+"));
    static const QRegularExpression dash(QStringLiteral("[ \t]*(-|\\.\\.)[ \t]*"));
    m_ranges.clear();
    m_hasOpenRange = false;
    m_unclearRange.clear();
    // "1 - 20" is a range, too. Split at its blanks, it would lose the points in between without a message.
    const QString list = QString(text).replace(dash, QStringLiteral("-"));
    for (const QString &part : list.split(blanks, Qt::SkipEmptyParts)) {
        const QStringList names = part.split('-');
        if (names.back().isEmpty()) {
            m_hasOpenRange = true;
            continue;
        }
        const QString first = names.value(names.size() - 2);
        m_ranges.push_back({first.isEmpty() ? names.back() : first, names.back()});
        // The ends of 101-1-101-5 are probably names with a hyphen; the range from 101 to 5 has quite different points.
        const Range &range = m_ranges.back();
        if (m_unclearRange.isEmpty() && (names.size() > 2 || !isRangeClear(range.first, range.last)))
            m_unclearRange = part;
    }
    return !m_ranges.empty();
}

QStringList PointList::singleNames() const
{
    QStringList names;
    for (const Range &range : m_ranges)
        if (range.first == range.last)
            names << range.first;
    return names;
}

bool PointList::parse_nameIsInList(const QString &name) const
{
    return std::any_of(m_ranges.begin(), m_ranges.end(),
        [&](const Range &range) { return crds_nameInRange(m_store, name, range.first, range.last); });
}

bool PointList::parse_idIsInList(long id) const
{
    const auto name = crds_idToStr(m_store, id);
    return name && parse_nameIsInList(*name);
}
