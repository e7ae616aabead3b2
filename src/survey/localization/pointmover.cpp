#include "survey/localization/pointmover.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"
#include "job/points/pointcriteria.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "text_localization.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

PointMover::PointMover(CQuillmarkDoc &project) : m_project(project)
{
    QObject::connect(&project.points(), &CSvPnts::pointsChanged, &m_listener,
        [this](const std::vector<PointNews> &news) { followCorrections(news); });
}

/// Whoever corrects the records moves these points, too, and they can be put back all the same.
void PointMover::followCorrections(const std::vector<PointNews> &news)
{
    const auto isCorrected = [](const PointNews &point) {
        return point.kind == PointNews::Changed && !point.isMoveOpen && !point.isMoveSettled && !point.isUndo;
    };
    if (m_after.empty() || std::ranges::none_of(news, isCorrected))
        return;
    std::unordered_map<QString, Pnt *> moved;
    for (Pnt &point : m_after)
        moved.emplace(point.name, &point);
    for (const PointNews &point : news) {
        const auto after = isCorrected(point) ? moved.find(point.name) : moved.end();
        if (after == moved.end() || !after->second->IsNear(*point.before, recordedPrecision))
            continue;
        if (const auto now = m_project.points().pointRecord(point.name))
            static_cast<PntXYZ &>(*after->second) = *now;
    }
}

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

std::optional<Failure> PointMover::whyNot(const PointMove &move) const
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

/// Coordinates of the map may be written without their first digits.
static bool isOnlyNumberedAnew(const PointMove &move, const PntXYZ &way)
{
    constexpr double round = 1000, exact = 1e-4;
    return !move.rotates() && std::abs(std::remainder(way.x, round)) < exact
        && std::abs(std::remainder(way.y, round)) < exact;
}

/// No site is moved as far to correct it.
static double farAway(const CSurveyUtility &units) { return units.ConvertDistance(10'000, unit::Metre, unit::Display); }

/// The steps by which these points were moved, each with its point, the latest first.
static std::vector<std::pair<QString, SiteMove>> movesOf(const QStringList &names, CSvPnts &points)
{
    std::vector<std::pair<QString, SiteMove>> moves;
    const auto failure = readAllFiles(points.raw(), [&](qint64, QByteArrayView record, bool isDamaged) {
        const auto note = isDamaged ? std::nullopt : ReplayNote::read(record);
        const QString name = note ? points.nameInRecords(note->name) : QString();
        if (!names.contains(name))
            return;
        if (const auto move = note->kind == ReplayNote::Remember ? SiteMove::fromText(note->text) : std::nullopt)
            moves.emplace_back(name, *move);
        else if (const auto last
                 = std::ranges::find(moves.rbegin(), moves.rend(), name, [](auto &each) { return each.first; });
                 note->kind == ReplayNote::Restore && last != moves.rend())
            moves.erase(std::next(last).base());
    });
    std::ranges::reverse(moves);
    return failure ? std::vector<std::pair<QString, SiteMove>>() : moves;
}

/// Whether the points by which the move is told lie in the plan with those that it takes onto the map, or come to lie
/// where they have gone before.
bool PointMover::takesAlong(const PointMove &move, const Pnt &first, const QHash<QString, PntXYZ> &gone) const
{
    const double far = farAway(m_project.job().units), factor = m_project.job().scale.cogoCalc_getScaleFactor();
    const auto placesOf
        = [&](const std::vector<Pnt> &points) { return movedPoints(points, move, m_project.points(), factor); };
    const std::vector<Pnt> moved = placesOf(move.alongside);
    const auto isWithFirst = [&](const Pnt &point) { return dist(point, first) <= far; };
    const auto goesAgain = [&](const Pnt &point) {
        const double rounded = 0.01, scaled = 0.002 * dist(point, moved.front());
        return !gone.contains(point.name) || dist(point, gone[point.name]) <= rounded + scaled;
    };
    return (std::ranges::all_of(move.alongside, isWithFirst) && dist(first, placesOf({first}).front()) > far)
        || (!gone.isEmpty() && std::ranges::all_of(moved, goesAgain));
}

PointMove PointMover::ofPlan(const PointMove &move, const QStringList &names) const
{
    CSvPnts &points = m_project.points();
    const auto placeOf = [&points](const QString &name) { return points.pointRecord(name).value_or(Pnt()); };
    const auto first = std::ranges::find_if(names, [&](const QString &name) { return crds_xyDefined(placeOf(name)); });
    QStringList others{move.pivot, move.from, move.base};
    others.removeDuplicates();
    others.removeIf([&](const QString &name) { return !points.PointExists(name) || names.contains(name); });
    if (others.isEmpty() || first == names.end())
        return move;
    PointMove whole = move;
    std::ranges::transform(others, std::back_inserter(whole.alongside), placeOf);
    QHash<QString, PntXYZ> gone; // to these places
    if (takesAlong(whole, placeOf(*first), gone))
        return whole;
    for (const auto &[name, before] : movesOf(others, points)) {
        Pnt &place = *std::ranges::find(whole.alongside, name, &Pnt::name);
        gone.insert(name, place);
        static_cast<PntXYZ &>(place) = before.reversed().placeAfter(place);
        const bool isAlike = std::abs(std::remainder(before.turn - move.ofSite(1).turn, 360)) < 0.01;
        if (takesAlong(whole, placeOf(*first), isAlike ? gone : QHash<QString, PntXYZ>()))
            return whole;
    }
    return move; // they are marks that stay
}

std::optional<PointMover::CarriedLength> PointMover::carriedLength(
    const PointMove &move, const QStringList &names) const
{
    constexpr double tellingMetres = 10; // no map changes a shorter distance by 5 mm
    const CSurveyUtility &units = m_project.job().units;
    std::vector<Pnt> places;
    CarriedLength carried;
    for (const QString &name : whyNot(move) ? QStringList() : names) {
        const CgPointQM *point = m_project.points().FindPoint(name);
        const int role = point ? point->getRole() : 0;
        carried.isMeasured |= role == EnumSurveyRoleType::measured || role == EnumSurveyRoleType::storedDuringStakeOut;
        if (const Pnt place = point ? point->NewPnt() : Pnt(); crds_xyDefined(place))
            places.push_back(place);
    }
    if (places.empty())
        return std::nullopt;
    const Pnt &first = places.front(),
              moved
        = movedPoints({first}, move, m_project.points(), m_project.job().scale.cogoCalc_getScaleFactor()).front();
    const bool wasOfSite = mayBeOfSite(first, units), isOfSite = mayBeOfSite(moved, units);
    if (dist(first, moved) > farAway(units) && !isOnlyNumberedAnew(move, {moved.x - first.x, moved.y - first.y})
        && !(carried.isMeasured && wasOfSite == isOfSite)) {
        carried.isTakenBack = isOfSite && !wasOfSite;
        carried.from = pinnedBy(move, places, carried.isTakenBack);
        const auto away = [&carried](const Pnt &point) { return dist(carried.from, point); };
        carried.to = *std::ranges::max_element(places, {}, away);
        carried.length = away(carried.to);
    } else if (move.countsDistance()
        && std::abs(move.polarDistance) > units.ConvertDistance(tellingMetres, unit::Metre, unit::Display)) {
        carried.length = std::abs(move.polarDistance);
    } else {
        return std::nullopt;
    }
    carried.onMap = carried.isTakenBack ? first : moved;
    return carried;
}

/// What the surveyor has put in its place. Typed numbers are the difference of some point, most likely of the first
/// corner: the plan's zero may lie kilometres beside it.
Pnt PointMover::pinnedBy(const PointMove &move, const std::vector<Pnt> &places, bool isTakenBack) const
{
    const QString pinned = move.translatesByPoints() ? move.from : move.rotates() ? move.pivot : QString();
    const auto point = move.placeOf(pinned, m_project.points());
    if (point && dist(*point, places.front()) <= farAway(m_project.job().units))
        return *point;
    const PntXYZ shift = move.typedVector(m_project.job().scale.cogoCalc_getScaleFactor());
    const PntXYZ zero = isTakenBack ? PntXYZ(-shift.x, -shift.y) : PntXYZ(0, 0);
    return *std::ranges::min_element(places, {}, [&zero](const Pnt &point) { return dist(zero, point); });
}

std::optional<PointMover::PlanLengths> PointMover::lengthsOfPlan(
    const PointMove &move, const CarriedLength &carried, double factorBefore) const
{
    const JobState &job = m_project.job();
    const double factor = job.scale.cogoCalc_getScaleFactor();
    PlanLengths found{.now = carried.length, .moved = carried.length, .scaled = move};
    if (carried.isTakenBack)
        found.now *= found.scaled.scale = 1 / factor;
    else
        found.moved /= found.scaled.scale = factor / (carried.isMeasured ? factorBefore : 1);
    if (carried.from.name.isEmpty() || move.hasScaling()
        || job.units.FormatDistance(found.now) == job.units.FormatDistance(found.moved))
        return std::nullopt;
    found.scaled.basePlace = movedPoints({carried.from}, move, m_project.points(), factor).front();
    return found;
}

SiteMove PointMover::ofSite(const PointMove &move, const std::vector<Pnt> &before, const std::vector<Pnt> &after) const
{
    const double groundToGrid = m_project.job().scale.cogoCalc_getScaleFactor();
    SiteMove ofSite = move.ofSite(groundToGrid);
    const auto known = std::ranges::find_if(before, crds_xyDefined);
    if (known != before.end())
        std::tie(ofSite.from, ofSite.to) = std::pair(*known, after[std::size_t(known - before.begin())]);
    QStringList names;
    for (const Pnt &point : before)
        names << point.name;
    const auto carried = carriedLength(move, names);
    if (!carried)
        return ofSite;
    const bool isOfPlan = !carried->from.name.isEmpty();
    ofSite.lengths = !isOfPlan ? SiteMove::OfShift : carried->isTakenBack ? SiteMove::OffMap : SiteMove::OntoMap;
    if (isOfPlan) {
        ofSite.from = carried->from;
        ofSite.to = movedPoints({carried->from}, move, m_project.points(), groundToGrid).front();
    }
    return ofSite;
}

PointMover::Outcome PointMover::ApplyToPoints(const PointMove &move, const QStringList &names)
{
    if (auto failure = whyNot(move))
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
    const QString remembered = ofSite(move, before, after).text();
    for (const Pnt &point : after) {
        records.WriteNote({ReplayNote::Remember, point.name, remembered});
        records.WriteAddPoint(point);
    }
    const QStringList raisedOnto = move.raisedOnto(m_project.points());
    QStringList inPlan = move.points();
    inPlan.removeIf([&raisedOnto](const QString &point) { return raisedOnto.contains(point); });
    if (const auto failure = m_project.points().MovePoints(after, records, false, raisedOnto, inPlan))
        return {.failure = failure};
    m_before = std::move(before);
    m_after = std::move(after);
    return {.count = int(m_after.size())};
}

/// The records tell where the points would be without the move.
std::optional<Failure> PointMover::correctBefore()
{
    constexpr double observedPrecision = 0.001; // directions and distances are rounded in records
    RawRecords undone = m_project.rawFile().records();
    for (const Pnt &point : m_before)
        undone.WriteNote({ReplayNote::Restore, point.name});
    ReplayResult replayed;
    if (auto failure = m_project.rawFile().Replay(ReplayMode::RecomputeAll, replayed, nullptr, &undone))
        return failure;
    std::unordered_map<QString, Pnt> told;
    for (const ReplayedPoint &point : replayed.points)
        told.emplace(point.record.name, point.record);
    for (std::size_t i = 0; i < m_before.size(); ++i) {
        const auto found = told.find(m_before[i].name);
        if (found == told.end() || found->second.IsNear(m_after[i], recordedPrecision)) // no record before the move
            continue;
        PntXYZ place = found->second;
        if (place.z == m_after[i].z) // of a point whose observations give no elevation
            place.z = m_before[i].z;
        if (!m_before[i].IsNear(place, observedPrecision))
            static_cast<PntXYZ &>(m_before[i]) = place;
    }
    return std::nullopt;
}

PointMover::Outcome PointMover::undo()
{
    if (const auto failure = correctBefore())
        return {.failure = failure};
    RawRecords records = m_project.rawFile().records();
    records.WriteLine(CLoadStr(text::MoveUndoNote));
    std::vector<Pnt> places;
    QStringList left;
    for (std::size_t i = 0; i < m_before.size(); ++i) {
        auto point = m_project.points().pointRecord(m_before[i].name);
        if (!point || !point->IsNear(m_after[i], recordedPrecision)) {
            left << m_before[i].name;
            continue;
        }
        static_cast<PntXYZ &>(*point) = m_before[i];
        places.push_back(*point);
        records.WriteAddPoint(*point);
        records.WriteNote({ReplayNote::Restore, point->name});
    }
    if (const auto failure = places.empty() ? std::nullopt : m_project.points().MovePoints(places, records, false))
        return {.failure = failure};
    m_before.clear();
    m_after.clear();
    return {.count = int(places.size()), .left = left};
}
