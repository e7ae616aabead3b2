#include "job/points/pointcriteria.h"

#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_job.h"
#include "text_job_ui.h"

#include <cmath>

constexpr double smallestRadius = 0.001;

std::optional<Failure> readPointList(const QString &typed, const CSvPnts &points, PointList &list)
{
    // Names may contain what separates the entries of a list, so names with a blank are looked for between commas, and
    // names with a hyphen between blanks.
    QStringList names;
    const auto takeNames = [&](const QStringList &parts, char mark) {
        QStringList rest;
        for (const QString &part : parts) {
            const QString name = part.trimmed();
            (name.contains(QLatin1Char(mark)) && points.PointExists(name) ? names : rest) << name;
        }
        return rest.join(QLatin1Char(' '));
    };
    const QString others = takeNames(typed.split(QLatin1Char(',')), ' ');
    const QString ranges = takeNames(others.split(QLatin1Char(' ')), '-');
    const bool namesPoints = list.parse_listStr(ranges) || !names.isEmpty();
    for (const QString &name : names)
        list.addName(name);
    if (list.hasOpenRange())
        return Failure{CLoadStr(text::PointListRangeOpen)};
    if (const QString range = list.unclearRange(); !range.isEmpty())
        return Failure{CLoadStr(text::PointListRangeUnclear).arg(range)};
    // If unknown names were ignored, "MON 1-3" would stand for the points 1 to 3.
    for (const QString &name : list.singleNames())
        if (!points.PointExists(name))
            return Failure{CLoadStr(text::PointUnknown).arg(name)};
    return namesPoints ? std::nullopt : std::optional(Failure{CLoadStr(text::PointListEmpty)});
}

PointSearch::PointSearch(CSvPnts &points, const PointCriteria &criteria) : m_criteria(criteria), m_names(points)
{
    m_hasNames = !criteria.isByDistance && !criteria.names.trimmed().isEmpty();
    if (m_hasNames)
        m_failure = readPointList(criteria.names, points, m_names);
    if (!criteria.isByDistance)
        return;
    m_centre = points.pointRecord(criteria.centre);
    if (criteria.centre.isEmpty())
        m_failure = Failure{CLoadStr(text::FindCentreMissing)};
    else if (!m_centre)
        m_failure = Failure{CLoadStr(text::FindCentreUnknown).arg(criteria.centre)};
    else if (!(criteria.radius >= smallestRadius))
        m_failure = Failure{CLoadStr(text::FindRadiusTooSmall)};
}

bool PointSearch::accepts(const CgPoint &point) const
{
    return (!m_hasNames || m_names.parse_nameIsInList(point.getName())) && isNear(point) && isInWindow(point)
        && hasCode(point);
}

bool PointSearch::testsNothing() const
{
    const auto isOpen = [](double from, double to) { return !isDefined(from) && !isDefined(to); };
    const PntXYZ &from = m_criteria.from, &to = m_criteria.to;
    return !m_hasNames && !m_centre && m_criteria.code.isEmpty() && isOpen(from.x, to.x) && isOpen(from.y, to.y)
        && isOpen(from.z, to.z);
}

bool PointSearch::isNear(const CgPoint &point) const
{
    return !m_centre
        || std::hypot(point.getEasting() - m_centre->x, point.getNorthing() - m_centre->y)
        < m_criteria.radius + smallestRadius;
}

bool PointSearch::isInWindow(const CgPoint &point) const
{
    const auto isInside = [](double from, double value, double to) {
        return (!isDefined(from) || from <= value) && (!isDefined(to) || value <= to);
    };
    const PntXYZ &from = m_criteria.from, &to = m_criteria.to;
    return isInside(from.y, point.getNorthing(), to.y) && isInside(from.x, point.getEasting(), to.x)
        && isInside(from.z, point.getElevation(), to.z);
}

bool PointSearch::hasCode(const CgPoint &point) const
{
    if (m_criteria.code.isEmpty())
        return true;
    const Qt::CaseSensitivity sensitivity = m_criteria.matchesCase ? Qt::CaseSensitive : Qt::CaseInsensitive;
    const QString code = point.getCode();
    return m_criteria.isWholeCode ? code.compare(m_criteria.code, sensitivity) == 0
                                  : code.contains(m_criteria.code, sensitivity);
}
