#include "survey/stakeout/designpoints.h"

#include "coding/stakinglist.h"
#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"

#include <algorithm>

namespace {

std::optional<Pnt> recordOf(const CgPointQM *point) { return point ? std::optional(point->NewPnt()) : std::nullopt; }

bool hasMoved(const CSvPnts &points, const QString &name, const PntXYZ &from)
{
    const auto now = points.pointRecord(name);
    return now && !isAtPlaceInPlan(*now, from); // a new height is in the cut sheet
}

} // namespace

void StakedPoints::pointRenamed(const QString &oldName, const QString &newName)
{
    last = last == oldName ? newName : last;
    if (m_stakes.contains(oldName))
        m_stakes.insert(newName, m_stakes.take(oldName));
    for (Stake &stake : m_stakes)
        stake.name = stake.name == oldName ? newName : stake.name;
}

void StakedPoints::stakeAgain(const QString &design)
{
    if (const auto stake = m_stakes.find(design); stake != m_stakes.end())
        stake->isOff = true;
}

void StakedPoints::standsAgain(const Pnt &design)
{
    if (const auto stake = m_stakes.find(design.name); stake != m_stakes.end())
        *stake = {stake->name, design};
}

bool StakedPoints::isToStakeAgain(const CSvPnts &points, const QString &design, const Stake &stake)
{
    return stake.isOff || hasMoved(points, design, stake.design);
}

QSet<QString> StakedPoints::done(const CSvPnts &points) const
{
    QSet<QString> done;
    for (const auto &[design, stake] : m_stakes.asKeyValueRange()) {
        if ((stake.name.isEmpty() || points.PointExists(stake.name)) && !isToStakeAgain(points, design, stake))
            done.insert(design);
    }
    return done;
}

QString StakedPoints::takeMoved(const CSvPnts &points)
{
    QStringList moved;
    for (const auto &[design, stake] : m_stakes.asKeyValueRange()) {
        if (isToStakeAgain(points, design, stake))
            moved << design;
    }
    for (const QString &design : std::as_const(moved))
        m_stakes.remove(design);
    sortNames(moved);
    return moved.value(0);
}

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

/// Also true for the stakes themselves.
bool DesignPoints::isDone(const CgPoint &point) const
{
    return point.IsPointStaked(1) || m_staked.contains(point.getName());
}

bool DesignPoints::isCandidate(const Pnt &point, bool usesList) const
{
    const CgPointQM &stored = *m_points.FindPoint(point.name);
    return crds_xyDefined(point) && !IsSetupPoint(point.name)
        && !m_job.orientation.IsBacksightPoint(point.name, m_instrument) && stored.IsPointStakable(usesList)
        && !isDone(stored);
}

/// From an empty name it begins at the end.
std::optional<Pnt> DesignPoints::walk(const QString &from, bool usesList, bool forward) const
{
    std::optional<Pnt> point = m_points.pointRecord(from);
    const auto advance = [&] { return forward ? m_points.NextPointRecord(*point) : m_points.PrevPointRecord(*point); };
    bool isThere = point ? advance() : bool(point = recordOf(forward ? m_points.FirstPoint() : m_points.LastPoint()));
    while (isThere && !isCandidate(*point, usesList))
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

/// That of the station where there is none.
PntXYZ DesignPoints::placeOr(const PntXYZ &position) const
{
    return crds_xyDefined(position) ? position : m_job.orientation.GetOccupiedPoint().value_or(Pnt());
}

std::optional<Pnt> DesignPoints::PickPointToStake(
    const PntXYZ &position, const QString &last, bool nearest, bool usesList) const
{
    const PntXYZ here = placeOr(position);
    if (!crds_xyDefined(here))
        return std::nullopt;
    if (usesList)
        return nearest ? recordOf(m_list.FindNearestPoint(here.y, here.x, m_instrument))
                       : m_list.GetNextPoint(last, m_instrument);
    return pickUnlisted(here, last, nearest, [](const CgPointQM &) { return true; });
}

std::optional<Pnt> DesignPoints::pickUnlisted(
    const PntXYZ &here, const QString &last, bool nearest, const IsMeant &isMeant) const
{
    const QString from = nearest || !last.isEmpty() ? last : lastStaked();
    if (nearest || from.isEmpty())
        return nearestTo(here, last, isMeant);
    auto point = FindNextPoint(from, false);
    for (const QString first = point.value_or(Pnt()).name; point && !isMeant(*m_points.FindPoint(point->name));)
        if (point = FindNextPoint(point->name, false); point && point->name == first)
            return std::nullopt;
    return point;
}

bool DesignPoints::hasListed(int role) const
{
    return std::ranges::any_of(m_list.entries(),
        [&](const CgPointQM *point) { return point->getRole() == role && !IsSetupPoint(point->getName()); });
}

bool DesignPoints::isListWaiting() const { return hasListed(EnumSurveyRoleType::toStakeOut); }

std::optional<Pnt> DesignPoints::propose(const PntXYZ &position, const QString &last, bool nearest, bool usesList) const
{
    if (usesList || isListWaiting())
        return PickPointToStake(position, last, nearest, true);
    const bool isAtListEnd = last.isEmpty() || m_list.GetStakeOrderOf(last) > 0;
    if (isAtListEnd && hasListed(EnumSurveyRoleType::stakedOut))
        return std::nullopt;
    const PntXYZ here = placeOr(position);
    const CgPointQM *before = m_points.FindPoint(last);
    const auto isDesign = [before](const CgPointQM &point) {
        return point.IsPointStakable(1) || (before && before->getRole() == point.getRole()); // as he began
    };
    return crds_xyDefined(here) ? pickUnlisted(here, last, nearest, isDesign) : std::nullopt;
}

/// By name. On the next day the work goes on behind it.
QString DesignPoints::lastStaked() const
{
    std::optional<Pnt> point = recordOf(m_points.LastPoint());
    while (point && m_points.FindPoint(point->name)->getRole() != EnumSurveyRoleType::stakedOut)
        if (!m_points.PrevPointRecord(*point))
            return {};
    return point ? point->name : QString();
}

/// The last point is passed over even if it was left without a stake: the pole still stands on it.
std::optional<Pnt> DesignPoints::nearestTo(const PntXYZ &position, const QString &last, const IsMeant &isMeant) const
{
    const CgPoint *nearest = nullptr;
    double shortest = std::numeric_limits<double>::infinity();
    for (const CgPoint *point : m_points.collection()->points()) {
        const double away = std::hypot(point->getEasting() - position.x, point->getNorthing() - position.y);
        if (away < shortest && !isDone(*point) && point->getName() != last && !IsSetupPoint(point->getName())
            && isMeant(static_cast<const CgPointQM &>(*point)))
            std::tie(nearest, shortest) = std::pair(point, away);
    }
    return recordOf(static_cast<const CgPointQM *>(nearest));
}
