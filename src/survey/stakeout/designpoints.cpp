#include "survey/stakeout/designpoints.h"

#include "coding/stakinglist.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"

#include <algorithm>

namespace {

std::optional<Pnt> recordOf(const CgPointQM *point) { return point ? std::optional(point->NewPnt()) : std::nullopt; }

} // namespace

DesignPoints::DesignPoints(const CSvPnts &points, const StakingListQM &list, const JobState &job,
    InstrumentKind instrument, QSet<QString> staked)
    : m_points(points),
      m_list(list),
      m_job(job),
      m_instrument(instrument),
      m_staked(std::move(staked))
{
}

bool DesignPoints::IsSetupPoint(const QString &name) const
{
    return m_job.orientation.IsOccupiedPoint(name, m_instrument);
}

bool DesignPoints::isStaked(const QString &name) const
{
    const CgPointQM *point = m_points.FindPoint(name);
    return point && point->IsPointStaked(1);
}

bool DesignPoints::isCandidate(const CgPoint &point, bool usesList) const
{
    const QString name = point.getName();
    return isDefined(point.getEasting() + point.getNorthing()) && !point.IsPointStaked(1) && !m_staked.contains(name)
        && point.getRole() != EnumSurveyRoleType::controlPoint && point.IsPointStakable(usesList) && !IsSetupPoint(name)
        && !m_job.orientation.IsBacksightPoint(name, m_instrument);
}

/// From an empty name it begins at the end.
std::optional<Pnt> DesignPoints::walk(const QString &from, bool usesList, bool forward) const
{
    std::optional<Pnt> point = m_points.pointRecord(from);
    const auto advance = [&] { return forward ? m_points.NextPointRecord(*point) : m_points.PrevPointRecord(*point); };
    bool isThere = point ? advance() : bool(point = recordOf(forward ? m_points.FirstPoint() : m_points.LastPoint()));
    while (isThere && !isCandidate(*m_points.FindPoint(point->name), usesList))
        isThere = advance();
    return isThere ? point : std::nullopt;
}

std::optional<Pnt> DesignPoints::step(const QString &from, bool usesList, bool forward) const
{
    const auto found = !usesList ? walk(from, false, forward)
        : forward                ? m_list.GetNextPoint(from, m_instrument)
                                 : m_list.GetPreviousPoint(from, m_instrument);
    return found ? found : walk({}, usesList, forward);
}

std::optional<Pnt> DesignPoints::PickPointToStake(
    const PntXYZ &position, const QString &last, bool nearest, bool usesList) const
{
    const PntXYZ here = crds_xyDefined(position) ? position : m_job.orientation.GetOccupiedPoint().value_or(Pnt());
    if (!crds_xyDefined(here))
        return std::nullopt;
    if (usesList)
        return nearest ? recordOf(m_list.FindNearestPoint(here.y, here.x, m_instrument))
                       : m_list.GetNextPoint(last, m_instrument);
    return nearest || last.isEmpty() ? nearestTo(here, last) : FindNextPoint(last, false);
}

/// The last point is passed over even if it was left without a stake: the pole still stands on it.
std::optional<Pnt> DesignPoints::nearestTo(const PntXYZ &position, const QString &last) const
{
    const CgPoint *nearest = nullptr;
    double shortest = std::numeric_limits<double>::infinity();
    for (const CgPoint *point : m_points.collection()->points()) {
        const double away = std::hypot(point->getEasting() - position.x, point->getNorthing() - position.y);
        if (away < shortest && point->getName() != last && isCandidate(*point, false))
            std::tie(nearest, shortest) = std::pair(point, away);
    }
    return recordOf(static_cast<const CgPointQM *>(nearest));
}
