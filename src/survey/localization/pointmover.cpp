#include "survey/localization/pointmover.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"
#include "job/points/pointcriteria.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "survey/localization/movedways.h"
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

/// Whether the points by which the move is told lie in the plan with those that it takes onto the map.
bool PointMover::takesAlong(const PointMove &move, const Pnt &first) const
{
    const double far = farAway(m_project.job().units), factor = m_project.job().scale.cogoCalc_getScaleFactor();
    return std::ranges::all_of(move.alongside, [&](const Pnt &point) { return dist(point, first) <= far; })
        && dist(first, movedPoints({first}, move, m_project.points(), factor).front()) > far;
}

/// Where points of a plan have been since, each with how far it was turned until then.
using FormerPlaces = QHash<QString, std::vector<std::pair<PntXYZ, double>>>;

/// Whether a move that turns the points as far would take them to such places again.
static bool haveBeenThere(const std::vector<Pnt> &moved, double turn, const FormerPlaces &gone)
{
    const auto hasBeenThere = [&](const Pnt &point) {
        const double rounded = 0.01, scaled = 0.002 * dist(point, moved.front());
        const auto isThere = [&](const auto &place) {
            return dist(point, place.first) <= rounded + scaled
                && std::abs(std::remainder(place.second - turn, 360)) < 0.01;
        };
        return !gone.contains(point.name) || std::ranges::any_of(gone[point.name], isThere);
    };
    return std::ranges::all_of(moved, hasBeenThere);
}

/// What was measured or computed lies there, where the plan has gone by now.
static bool isFromSite(const CSvPnts &points, const QString &name)
{
    const CgPointQM *point = points.FindPoint(name);
    const int role = point ? point->getRole() : 0;
    return role == EnumSurveyRoleType::measured || role == EnumSurveyRoleType::calculated
        || role == EnumSurveyRoleType::storedDuringStakeOut;
}

static bool isNewInPlan(const CSvPnts &points, const MovedWays &ways, const QString &name)
{
    return !ways.hasMoved(name) && !isFromSite(points, name);
}

namespace {

using Places = QHash<QString, PntXYZ>;

/// The project while some marks lay elsewhere.
class ProjectThen : public PointSource {
public:
    ProjectThen(const PointSource &now, const Places &marks) : m_now(now), m_marks(marks) { }
    std::optional<Pnt> pointRecord(const QString &name) const override
    {
        std::optional<Pnt> point = m_now.pointRecord(name);
        if (const auto then = m_marks.constFind(name); point && then != m_marks.cend())
            static_cast<PntXYZ &>(*point) = *then;
        return point;
    }
    /// The same values as they were.
    PointMove valuesOf(const PointMove &move) const
    {
        PointMove then = move;
        for (Pnt &point : then.alongside)
            static_cast<PntXYZ &>(point) = m_marks.value(point.name, point);
        const auto isKnown = [this](const QString &end) { return m_marks.contains(end); };
        const auto change = [&](const QStringList &ends) {
            const auto placeNow = [&](int which) { return move.placeOf(ends[which], m_now).value_or(Pnt()); };
            const auto placeThen = [&](int which) { return then.placeOf(ends[which], *this).value_or(Pnt()); };
            return std::ranges::none_of(ends, isKnown)
                ? 0
                : azm(placeThen(0), placeThen(1)) - azm(placeNow(0), placeNow(1));
        };
        then.firstAzimuth += change(move.oldDirection);
        then.secondAzimuth += change(move.newDirection);
        return then;
    }

private:
    const PointSource &m_now;
    const Places &m_marks;
};

/// That moves places of a plan as it moves these points.
PointMove forPlaces(PointMove move, const QStringList &names, const PointSource &points)
{
    QStringList own{move.pivot, move.from, move.base};
    own += move.oldDirection;
    own.removeDuplicates();
    own.removeIf([&names](const QString &point) { return !names.contains(point); });
    for (const QString &point : own)
        move.alongside.push_back(points.pointRecord(point).value_or(Pnt()));
    return move;
}

MovedWays::Marks marksOf(const PointMove &move, const QStringList &names)
{
    MovedWays::Marks marks;
    if (move.translatesByPoints()) {
        marks.ofPlan << move.from;
        marks.onSite << move.to;
    }
    if (!move.pivot.isEmpty() && move.rotatesByAzimuths) {
        marks.ofPlan << move.oldDirection;
        marks.onSite << move.newDirection;
    }
    marks.onSite.removeDuplicates();
    marks.onSite.removeIf([&](const QString &mark) { return marks.ofPlan.contains(mark) || names.contains(mark); });
    return marks;
}

} // namespace

PointMove PointMover::ofPlan(const PointMove &move, const QStringList &names) const
{
    CSvPnts &points = m_project.points();
    const auto placeOf = [&points](const QString &name) { return points.pointRecord(name).value_or(Pnt()); };
    const auto first = std::ranges::find_if(names, [&](const QString &name) { return crds_xyDefined(placeOf(name)); });
    QStringList others{move.pivot, move.from, move.base};
    if (move.rotatesByAzimuths)
        others += move.oldDirection;
    others.removeDuplicates();
    others.removeIf([&](const QString &name) { return !points.PointExists(name) || names.contains(name); });
    if (others.isEmpty() || first == names.end())
        return move;
    const Pnt ofPlan = placeOf(*first);
    PointMove whole = move, nearest = move; // else they are marks that stay
    std::ranges::transform(others, std::back_inserter(whole.alongside), placeOf);
    if (takesAlong(whole, ofPlan))
        return whole;
    const auto directionIn = [&points](const PointMove &each) {
        const auto end = [&](int which) { return each.placeOf(each.oldDirection[which], points).value_or(Pnt()); };
        return each.oldDirection.isEmpty() ? 0 : azm(end(0), end(1));
    };
    const double factor = m_project.job().scale.cogoCalc_getScaleFactor();
    const MovedWays ways(points, marksOf(move, names), {}, false);
    const bool isNew = std::ranges::all_of(names, [&](const QString &name) { return isNewInPlan(points, ways, name); });
    const std::vector<Places> formerMarks = isNew ? ways.formerMarks() : std::vector<Places>();
    // Where all lie far from the site, that is the plan, wherever it is to go.
    const auto isBack = [&](const Pnt &point) {
        return !ways.hasEverMoved(point.name) || 4 * dist(point, ofPlan) < dist(placeOf(point.name), ofPlan);
    };
    FormerPlaces gone;
    double least = HUGE_VAL;
    PntXYZ nearestPlace;
    for (const auto &[name, before] : ways.stepsOf(others)) {
        Pnt &place = *std::ranges::find(whole.alongside, name, &Pnt::name);
        for (auto &[later, turn] : gone[name])
            turn += before.turn;
        gone[name].emplace_back(place, before.turn);
        static_cast<PntXYZ &>(place) = before.reversed().placeAfter(place);
        whole.firstAzimuth = move.firstAzimuth + directionIn(whole) - directionIn(move); // that was taken just now
        if (takesAlong(whole, ofPlan))
            return whole;
        const auto haveBeenAt = [&](const Places &marks) {
            const ProjectThen then(points, marks);
            const PointMove values = then.valuesOf(whole);
            return haveBeenThere(movedPoints(whole.alongside, values, then, factor), values.ofSite(1).turn, gone);
        };
        if (!(isNew && std::ranges::all_of(whole.alongside, isBack)) && !haveBeenAt({})
            && std::ranges::none_of(formerMarks, haveBeenAt))
            continue;
        // Points that are new in the plan lie beside the first of such places, others beside the last.
        const bool areAlike = dist(place, nearestPlace) < least;
        if (areAlike ? isNew : dist(place, ofPlan) < least) {
            least = dist(place, ofPlan);
            nearestPlace = place;
            nearest = whole;
        }
    }
    return nearest;
}

/// Typed numbers by which a building is put right. A plan of its own zero goes farther.
static bool isSmallCorrection(const PointMove &move)
{
    constexpr double farthest = 10;
    const PntXYZ way = move.typedVector(1);
    return !move.rotates() && !move.translatesByPoints() && !move.scales()
        && std::hypot(way.x, way.y, way.z) < farthest;
}

/// The step while the points by which it is told still lay in the plan.
static PointMove beforeItsPointsWent(PointMove move, const CSvPnts &points, const MovedWays &ways)
{
    QStringList own{move.pivot, move.from, move.base};
    own.removeDuplicates();
    own.removeIf([&ways](const QString &name) { return !ways.hasMoved(name); });
    for (const QString &name : own) {
        Pnt &place = move.alongside.emplace_back(points.pointRecord(name).value_or(Pnt()));
        for (const auto &[point, step] : ways.stepsOf({name}))
            static_cast<PntXYZ &>(place) = step.reversed().placeAfter(place);
    }
    for (const auto &[point, step] : ways.stepsOf(move.oldDirection.mid(0, 1)))
        move.firstAzimuth -= step.turn;
    return move;
}

PointMover::Gone PointMover::goneBefore(const PointMove &move, const QStringList &names) const
{
    const auto isOfSite = [this](const QString &name) { return isFromSite(m_project.points(), name); };
    QStringList given = names;
    given.removeIf(isOfSite);
    const MovedWays ways(m_project.points(), marksOf(move, names), given, isSmallCorrection(move));
    QStringList moved = names;
    moved.removeIf([&ways](const QString &name) { return !ways.hasMoved(name); });
    Gone found{.come = given};
    found.come.removeIf([&ways](const QString &name) { return ways.hasMoved(name); });
    const auto isTyped = [&ways](const QString &name) { return ways.wasTyped(name); }; // on the site
    const bool areTyped = std::ranges::all_of(found.come, isTyped);
    if ((found.come.isEmpty() && !ways.haveGoneAlong(moved)) || moved.isEmpty()
        || (areTyped && found.come.size() + moved.size() != names.size()
            && !move.translatesByPoints())) // maybe the whole site
        return {};
    if (!areTyped) {
        found.come.removeIf(isTyped);
        if (!std::ranges::all_of(moved, isOfSite)) // they may have gone with the plan only later
            moved.removeIf(isOfSite);
    }
    const PointMove ofThese = found.come.isEmpty()
        ? beforeItsPointsWent(move, m_project.points(), ways)
        : forPlaces(ofPlan(move, found.come), found.come, m_project.points());
    std::vector<Places> marks = ways.formerMarks();
    marks.insert(marks.begin(), Places());
    for (const Places &former : marks) {
        const ProjectThen then(m_project.points(), former);
        const PointMove values = then.valuesOf(ofThese);
        found.before = ways.thatWent(moved, [&](const PntXYZ &place) {
            return movedPoints({Pnt(place)}, values, then, m_project.job().scale.cogoCalc_getScaleFactor()).front();
        });
        if (found.before.size() == moved.size())
            return found;
    }
    return {};
}

/// By which others have gone on from where they were brought as these are now.
PointMover::OthersWay PointMover::wayOn(
    const PointMove &move, const std::vector<Pnt> &before, const QStringList &names, const MovedWays &ways) const
{
    const CSvPnts &points = m_project.points();
    const double factor = m_project.job().scale.cogoCalc_getScaleFactor();
    const std::vector<Pnt> after = movedPoints(before, move, points, factor);
    std::vector<Places> marks = ways.formerMarks();
    marks.insert(marks.begin(), Places());
    for (const Places &former : marks) {
        const ProjectThen then(points, former);
        const PointMove values = then.valuesOf(move);
        const std::vector<Pnt> laid = movedPoints(before, values, then, factor);
        const MovedWays::Places places{{before.begin(), before.end()}, {laid.begin(), laid.end()}};
        if (!ways.leadTo(places))
            continue;
        const SiteMove beside{.turn = values.rotation() - move.rotation(), .from = after.front(), .to = laid.front()};
        auto [further, gone, isLikely] = ways.furtherWays(places, names);
        OthersWay found{.points = gone, .further = further, .isLikely = isLikely};
        for (SiteMove &way : found.further.ways)
            way = beside.followedBy(way);
        for (const QString &name : former.isEmpty() ? QStringList() : names)
            if (!found.further.find(name))
                found.further.ofPoint.insert(name, 0);
        if (gone.isEmpty() && !former.isEmpty()) {
            for (const auto &[name, place] : former.asKeyValueRange()) {
                if (dist(place, points.pointRecord(name).value_or(Pnt())) > recordedPrecision)
                    found.correctedMarks << name;
            }
            sortNames(found.correctedMarks);
            const auto isRevised = [&names](const QString &mark) { return names.contains(mark); };
            found.points = ways.pointsAt(places, std::ranges::any_of(found.correctedMarks, isRevised));
        }
        return found.points.isEmpty() ? OthersWay() : found;
    }
    return {};
}

PointMover::OthersWay PointMover::othersWay(const PointMove &move, const QStringList &names) const
{
    const CSvPnts &points = m_project.points();
    std::vector<Pnt> all;
    for (const QString &name : names) {
        if (const Pnt point = points.pointRecord(name).value_or(Pnt()); crds_xyDefined(point))
            all.push_back(point);
    }
    if (all.empty() || !move.isActive())
        return {};
    const PntXYZ first = all.front(),
                 farthest = *std::ranges::max_element(all, {}, [&](const Pnt &p) { return dist(first, p); });
    const std::vector<Pnt> before{Pnt(first), Pnt(farthest)};
    const PointMove ofPlaces = forPlaces(move, names, points);
    const double factor = m_project.job().scale.cogoCalc_getScaleFactor();
    const MovedWays ways(m_project.points(), marksOf(move, names), names, isSmallCorrection(move));
    const auto isNew = [&ways](const QString &name) { return !ways.hasMoved(name); };
    OthersWay found;
    if (std::ranges::all_of(names, isNew)) {
        found = wayOn(ofPlaces, before, names, ways);
        for (const Pnt &point : movedPoints(all, move, points, factor)) {
            if (const SiteMove *way = found.further.find(point.name))
                found.length = std::max(found.length, std::hypot(dist(point, way->placeAfter(point)), way->rise));
        }
    } else {
        const std::vector<Pnt> after = movedPoints(before, ofPlaces, points, factor);
        found.points
            = ways.alreadyMoved(all.front().name, {{before.begin(), before.end()}, {after.begin(), after.end()}});
        found.isGone = !found.points.isEmpty();
    }
    const QSet<QString> own(names.begin(), names.end()); // as they were before they were revised
    if (const auto isOwn = [&own](const QString &name) { return own.contains(name); };
        !std::ranges::all_of(found.points, isOwn))
        found.points.removeIf(isOwn);
    return found;
}

std::optional<PointMover::CarriedLength> PointMover::carriedLength(
    const PointMove &move, const QStringList &names) const
{
    constexpr double tellingMetres = 10; // no map changes a shorter distance by 5 mm
    const CSurveyUtility &units = m_project.job().units;
    std::vector<Pnt> places;
    CarriedLength carried;
    QString measured;
    for (const QString &name : whyNot(move) ? QStringList() : names) {
        const CgPointQM *point = m_project.points().FindPoint(name);
        const int role = point ? point->getRole() : 0;
        if (role == EnumSurveyRoleType::measured || role == EnumSurveyRoleType::storedDuringStakeOut) {
            carried.isMeasured = true;
            measured = name;
        }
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
        if (carried.isMeasured && !carried.isTakenBack)
            carried.scaledSince = MovedWays(m_project.points()).scaleOf(measured);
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
        found.moved /= found.scaled.scale = factor / (carried.isMeasured ? factorBefore * carried.scaledSince : 1);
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

/// The point comes to rest on the marks onto which others were moved before, unless they lie elsewhere by now, or go
/// along themselves.
static void writeMarks(
    RawWriter &records, const QString &point, ComputedNote marks, const PointSource &points, const QSet<QString> &along)
{
    const auto isElsewhere = [&](const QString &mark) {
        const Pnt now = points.pointRecord(points.nameInRecords(mark)).value_or(Pnt());
        return along.contains(now.name) || !(dist(now, marks.places.value(mark)) <= recordedPrecision);
    };
    marks.point = point;
    marks.bases.removeIf(isElsewhere);
    marks.backsights.removeIf(isElsewhere);
    marks.backsights.removeDuplicates();
    writeComputedNote(records, marks);
}

/// Of those that go on with others.
void PointMover::noteMarks(RawRecords &records, const FurtherWays &further, const QStringList &moved) const
{
    const QSet<QString> along(moved.begin(), moved.end());
    for (const QString &name : moved)
        writeMarks(records, name, further.marksOf(name), m_project.points(), along);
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
    noteMarks(records, move.further, names);
    for (const QString &line : move.description(m_project.job().units))
        records.WriteLine(line);
    const SiteMove site = ofSite(move, before, after);
    std::unordered_map<const SiteMove *, QString> remembered{{nullptr, site.text()}};
    for (Pnt &point : after) {
        const SiteMove *further = move.further.find(point.name);
        QString &text = remembered[further];
        if (text.isEmpty()) {
            SiteMove whole = site.followedBy(*further);
            whole.lengths = site.lengths;
            text = whole.text();
        }
        static_cast<PntXYZ &>(point) = further ? further->placeAfter(point) : point;
        records.WriteNote({ReplayNote::Remember, point.name, text});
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
