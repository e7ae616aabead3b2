#include "survey/stakeout/designpoints.h"

#include "coding/stakinglist.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "survey/stakeout/recordedstake.h"

#include <algorithm>

namespace {

std::optional<Pnt> recordOf(const CgPointQM *point) { return point ? std::optional(point->NewPnt()) : std::nullopt; }

} // namespace

QSet<QString> markedPointNames(CSvPnts &points)
{
    QSet<QString> recorded;
    std::vector<RecordedStake> stakes;
    std::ignore = readStakes(points.raw(), stakes); // records that can't be read are left out
    auto stake = stakes.cbegin();
    std::ignore = points.raw().readRecords([&](qint64 line, QByteArrayView record, bool) {
        for (; stake != stakes.cend() && stake->line <= line; ++stake)
            recorded.insert(stake->design.name.trimmed());
        if (const auto note = ReplayNote::isNote(record) ? ReplayNote::read(record) : std::nullopt) {
            if (note->kind == ReplayNote::Rename && recorded.remove(note->name))
                recorded.insert(asRecordText(note->text));
            return;
        }
        const RawFields fields(record);
        QString name;
        if (fields.is("RS") ? fields.text(1, "PN", name) : fields.is("BK") && fields.text(1, "OP", name))
            recorded.insert(name.trimmed());
        if (fields.is("BK") && fields.text(2, "BP", name) && name != u"0") // 0 stands for no backsight point
            recorded.insert(name.trimmed());
    });
    QSet<QString> names;
    for (const QString &name : std::as_const(recorded))
        names.insert(points.nameInRecords(name));
    return names;
}

DesignPoints::DesignPoints(const CSvPnts &points, const StakingListQM &list, const JobState &job,
    InstrumentKind instrument, QSet<QString> marks)
    : m_points(points),
      m_list(list),
      m_job(job),
      m_instrument(instrument),
      m_marks(std::move(marks))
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

bool DesignPoints::hasPlace(const CgPoint &point) const
{
    return isDefined(point.getEasting() + point.getNorthing()) && !IsSetupPoint(point.getName());
}

bool DesignPoints::isPlanned(const CgPoint &point) const
{
    if (!point.IsPointStakable(1)) // asked first: it quickly excludes most points of a large survey
        return false;
    const QString name = point.getName();
    // also a point that was staked before and is to be staked again
    const bool isToStake = point.getRole() == EnumSurveyRoleType::toStakeOut;
    return hasPlace(point) && (isToStake || !m_marks.contains(name))
        && !m_job.orientation.IsBacksightPoint(name, m_instrument);
}

/// Returns the next point by name that `isWanted` accepts, or nullopt after the last one. Starts at the first (or last)
/// point if `from` is no point.
std::optional<Pnt> DesignPoints::walk(const QString &from, bool forward, Test isWanted) const
{
    CgPointsQM &all = *m_points.collection();
    const CgPointQM *point = m_points.FindPoint(from);
    do
        point = !point ? (forward ? all.firstPoint() : all.lastPoint())
            : forward  ? all.nextPoint(*point)
                       : all.previousPoint(*point);
    while (point && !(this->*isWanted)(*point));
    return recordOf(point);
}

std::optional<Pnt> DesignPoints::step(const QString &from, bool usesList, bool forward) const
{
    const Test isWanted = usesList ? &DesignPoints::isPlanned : &DesignPoints::hasPlace;
    const auto found = !usesList ? walk(from, forward, isWanted)
        : forward                ? m_list.GetNextPoint(from, m_instrument)
                                 : m_list.GetPreviousPoint(from, m_instrument);
    return found ? found : walk({}, forward, isWanted);
}

std::optional<Pnt> DesignPoints::PickPointToStake(
    const PntXYZ &position, const QString &last, bool nearest, bool usesList) const
{
    const PntXYZ here = crds_xyDefined(position) ? position : m_job.orientation.GetOccupiedPoint().value_or(Pnt());
    const bool seeksNearest = nearest && crds_xyDefined(here);
    if (usesList)
        return seeksNearest ? recordOf(m_list.FindNearestPoint(here.y, here.x, m_instrument))
                            : m_list.GetNextPoint(last, m_instrument);
    if (seeksNearest || last.isEmpty())
        return nearestTo(here, last);
    const auto found = walk(last, true, &DesignPoints::isPlanned);
    return found ? found : walk({}, true, &DesignPoints::isPlanned);
}

/// Skips `last` even if it was not staked, because the pole still stands there.
std::optional<Pnt> DesignPoints::nearestTo(const PntXYZ &position, const QString &last) const
{
    const CgPoint *nearest = nullptr;
    double shortest = std::numeric_limits<double>::infinity();
    for (const CgPoint *point : m_points.collection()->points()) {
        const double away = std::hypot(point->getEasting() - position.x, point->getNorthing() - position.y);
        if (away < shortest && point->getName() != last && isPlanned(*point))
            std::tie(nearest, shortest) = std::pair(point, away);
    }
    return recordOf(static_cast<const CgPointQM *>(nearest));
}
