#include "survey/localization/pointmover.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/pointcriteria.h"
#include "project/projectsession.h"
#include "text_localization.h"

std::optional<Failure> PointMover::findPoints(const QString &list, QStringList &names) const
{
    PointList parsed(m_project.points());
    if (auto failure = readPointList(list, m_project.points(), parsed))
        return failure;
    if (const CgPointsQM *points = m_project.points().collection()) {
        for (const int record : m_project.points().collection()->table().RelateRecords(1)) {
            const QString name = points->pointOfRecord(record)->getName();
            if (parsed.parse_nameIsInList(name))
                names << name;
        }
    }
    return names.isEmpty() ? std::optional(Failure{CLoadStr(text::MoveListWithoutPoints)}) : std::nullopt;
}

std::optional<Failure> PointMover::checkMove(const PointMove &move) const
{
    for (const QString &name : {move.pivot, move.from, move.to, move.base}) {
        const Pnt point = m_project.points().pointRecord(name).value_or(Pnt());
        if (!name.isEmpty() && !isDefined(point.x + point.y))
            return Failure{CLoadStr(text::MovePointMissing).arg(name)};
    }
    if (!isUsableScale(move.scale))
        return Failure{CLoadStr(text::FitScaleRefused)};
    return std::nullopt;
}

PointMover::Outcome PointMover::store(const std::vector<Pnt> &places, const RawRecords &records)
{
    CSvPnts &points = m_project.points();
    const bool endsSetup = std::ranges::any_of(places, [&](const Pnt &place) {
        return m_project.job().orientation.usesPoint(place.name) && !isAtPlace(*points.pointRecord(place.name), place);
    });
    if (auto failure = points.MovePoints(places, records, endsSetup))
        return {.failure = failure};
    return {.count = int(places.size()), .endsSetup = endsSetup};
}

PointMover::Outcome PointMover::ApplyToPoints(const PointMove &move, const QStringList &names)
{
    if (auto failure = checkMove(move))
        return {.failure = failure};
    Progress::Part work(m_project.rawFile().progress());
    work.expect(std::size_t(names.size()));
    std::vector<Pnt> before;
    for (const QString &name : names) {
        if (const auto point = m_project.points().pointRecord(name))
            before.push_back(*point);
    }
    if (before.empty() || !move.isActive())
        return {};

    const double groundToGrid = m_project.job().scale.cogoCalc_getScaleFactor();
    std::vector<Pnt> after = movedPoints(before, move, m_project.points(), groundToGrid);
    RawRecords records = m_project.rawFile().records();
    for (const QString &line : move.description(m_project.job().units))
        records.WriteLine(line);
    for (const Pnt &point : after)
        records.WriteAddPoint(point);
    const Outcome outcome = store(after, records);
    if (outcome.failure)
        return outcome;
    m_before = std::move(before);
    m_after = std::move(after);
    m_step = m_project.points().lastUndoableStep();
    m_replays = m_project.points().replays();
    return outcome;
}

bool PointMover::canUndo() const { return !m_before.empty() && m_project.points().replays() == m_replays; }

PointMover::Outcome PointMover::undo()
{
    CSvPnts &points = m_project.points();
    if (m_step && m_step == points.lastUndoableStep()) {
        const auto failure = points.undoLastStep();
        const int count = failure ? 0 : int(std::exchange(m_before, {}).size());
        return {.failure = failure, .count = count};
    }
    RawRecords records = m_project.rawFile().records();
    records.WriteLine(CLoadStr(text::MoveUndoNote));
    std::vector<Pnt> places;
    QStringList left;
    for (std::size_t i = 0; i < m_before.size(); ++i) {
        auto point = points.pointRecord(m_before[i].name);
        if (!point || !point->IsNear(m_after[i], recordedPrecision)) {
            left << m_before[i].name;
            continue;
        }
        static_cast<PntXYZ &>(*point) = m_before[i];
        places.push_back(*point);
        records.WriteAddPoint(*point);
    }
    Outcome outcome = places.empty() ? Outcome() : store(places, records);
    if (outcome.failure)
        return outcome;
    m_before.clear();
    m_after.clear();
    outcome.left = left;
    return outcome;
}
