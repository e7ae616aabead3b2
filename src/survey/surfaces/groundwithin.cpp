// What a surface has within a boundary, such as the foot of a heap, and on it.

#include "foundation/geometry/segmentdistance.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "surface/engine/boundary.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/surfacemodule.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/surfaces/groundchoice.h"
#include "survey/surfaces/heap.h"
#include "survey/surfaces/measuredground.h"
#include "survey/surfaces/surfaceqm.h"

#include <set>

// In metres: so near to a side of its foot lie points of that, unless they stand so far above or below it.
static constexpr double besideFoot = 0.05, aboveFoot = 0.15;

bool SurfaceQM::hasEdgeOn(const Path &boundary) const
{
    if (m_source != PointDatabase || boundary.isEmpty())
        return false;
    std::set<std::pair<QString, QString>> sides;
    QString from = boundary.vertices.back().point.name;
    for (const PathVertex &corner : boundary.vertices)
        sides.insert(std::minmax(std::exchange(from, corner.point.name), corner.point.name));
    const GroundRule rule(m_sources.project, m_sources.coding);
    return std::ranges::any_of(m_sources.coding.figures().figures(), [&](const auto &figure) {
        const Path line = runsOnGround(*figure, rule) ? onGround(*figure, rule) : Path();
        return std::ranges::adjacent_find(line.vertices, [&](const PathVertex &start, const PathVertex &end) {
            return isDefined(start.point.z) && isDefined(end.point.z) && !start.point.name.isEmpty()
                && sides.contains(std::minmax(start.point.name, end.point.name));
        }) != line.vertices.end();
    });
}

bool SurfaceQM::hasCorners(const Path &boundary) const
{
    const GroundRule rule(m_sources.project, m_sources.coding);
    return m_source == PointDatabase && !boundary.isEmpty()
        && std::ranges::all_of(boundary.vertices, [&](const PathVertex &corner) {
               const CgPoint *point = m_sources.project.points().FindPoint(corner.point.name);
               return corner.kind == Straight && point && isDefined(point->getElevation()) && rule.includes(*point);
           });
}

namespace {

class Inside {
public:
    explicit Inside(const std::vector<PntXYZ> &ring) : m_sides(ring)
    {
        m_sides.push_back(ring.front());
        for (const PntXYZ &corner : ring)
            m_boundary.push_back({corner.x, corner.y});
    }
    const std::vector<PntXYZ> &sides() const { return m_sides; }
    static constexpr double onSide = 0.001;
    bool isOnSide(const PntXYZ &place, double beside = onSide) const { return hasOnOneSide(place, place, beside); }
    bool hasOnOneSide(const PntXYZ &place, const PntXYZ &other, double beside = onSide) const
    {
        return std::ranges::adjacent_find(m_sides, [&](const PntXYZ &from, const PntXYZ &to) {
            return distanceToSegment(place, from, to) < beside && distanceToSegment(other, from, to) < beside;
        }) != m_sides.end();
    }
    bool has(const PntXYZ &place) const { return nv_point_in_polygon(m_boundary, place); }
    /// On the nearest side, at its height.
    PntXYZ placeBeside(const PntXYZ &place) const
    {
        double nearest = std::numeric_limits<double>::infinity();
        PntXYZ onSide;
        for (std::size_t i = 1; i < m_sides.size(); ++i) {
            const PntXYZ &from = m_sides[i - 1], &to = m_sides[i], beside = nearestOnSegment(place, from, to);
            if (const double away = dist(place, beside); away < nearest)
                std::tie(nearest, onSide) = std::pair(
                    away, isSamePlace(from, to) ? from : pointBetween(from, to, dist(from, beside) / dist(from, to)));
        }
        return onSide;
    }

private:
    std::vector<PntXYZ> m_sides;
    std::vector<BoundaryVertex> m_boundary;
};

} // namespace

std::vector<Pnt> pointsNear(const std::vector<PntXYZ> &ring, std::vector<Pnt> points, double beside)
{
    if (ring.empty())
        return points;
    const Inside inside(ring);
    const auto far = std::ranges::partition(
        points, [&](const Pnt &point) { return inside.has(point) || inside.isOnSide(point, beside); });
    if (far.begin() != points.begin())
        points.erase(far.begin(), far.end());
    return points;
}

/// Sections are never quite straight: a ditch ends at the points that were measured there, not at the side between its
/// edges.
static std::vector<PntXYZ> through(const std::vector<PntXYZ> &points, const std::vector<PntXYZ> &sides, double beside)
{
    std::vector<PntXYZ> line;
    for (std::size_t i = 0; i + 1 < sides.size(); ++i) {
        const PntXYZ &from = sides[i], &to = sides[i + 1];
        std::vector<PntXYZ> between;
        for (const PntXYZ &point : points)
            if (distanceToSegment(point, from, to) < beside && dist(point, from) > beside && dist(point, to) > beside)
                between.push_back(point);
        std::ranges::sort(between, {}, [&from](const PntXYZ &point) { return dist(from, point); });
        line.push_back(from);
        line.insert(line.end(), between.begin(), between.end());
    }
    line.push_back(sides.back());
    return line;
}

Ground SurfaceQM::ground(const OtherGround &otherwise) const
{
    GroundSoFar all{.said = otherwise.said, .formerLines = otherwise.formerLines};
    collect(all);
    return std::move(all.found);
}

Ground SurfaceQM::groundWithin(const std::vector<PntXYZ> &ring, const OtherGround &otherwise) const
{
    const Inside inside(ring);
    const double beside = m_sources.project.job().units.ConvertDistance(besideFoot, unit::Metre, unit::Display);
    const auto isWithin = [&](const PntXYZ &place) { return inside.has(place) || inside.isOnSide(place, beside); };
    Ground all = this->ground(otherwise);
    std::vector<PntXYZ> onSides;
    for (const auto &[id, place] : all.points)
        if (isWithin(place) && !(inside.has(place) && !inside.isOnSide(place)))
            onSides.push_back(place);
    Ground ground = std::move(all).where(isWithin);
    // The first line, whose elevations count where another crosses it.
    ground.lines.emplace_back(-2, through(onSides, inside.sides(), beside));
    return ground;
}

std::vector<Pnt> SurfaceQM::typedCorners(const Path &boundary) const
{
    if (m_source != PointDatabase)
        return {};
    const auto roleOf = [this](const CgPoint &point) { return m_sources.coding.stakingList().roleBefore(point); };
    QHash<QString, const CgPointQM *> typed;
    QSet<QString> measuredCodes;
    for (const CgPointQM *point : groundPoints())
        if (roleOf(*point) == EnumSurveyRoleType::measured)
            measuredCodes << codeKey(point->getCode());
        else if (roleOf(*point) == EnumSurveyRoleType::userEnteredPoint)
            typed.insert(point->getName(), point);
    std::vector<Pnt> corners;
    for (const PathVertex &corner : boundary.vertices) {
        const CgPointQM *point = measuredCodes.isEmpty() ? nullptr : typed.take(corner.point.name);
        if (point && (point->getCode().isEmpty() || !measuredCodes.contains(codeKey(point->getCode()))))
            corners.push_back(point->NewPnt());
    }
    return corners;
}

std::pair<std::size_t, std::size_t> SurfaceQM::countOnAndOffGround(const std::vector<Pnt> &points) const
{
    std::vector<PntXYZ> measured, known;
    for (const CgPointQM *point : points.empty() ? std::vector<const CgPointQM *>() : groundPoints()) {
        const bool isMeasured = m_sources.coding.stakingList().roleBefore(*point) == EnumSurveyRoleType::measured;
        if (isDefined(point->getElevation()))
            (isMeasured ? measured : known).push_back(point->NewPnt());
    }
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const MeasuredGround ground(std::move(measured), std::move(known), metre);
    std::pair<std::size_t, std::size_t> onAndOff;
    for (const Pnt &point : points) {
        const MeasuredGround::Stand stand = ground.standOf(point);
        onAndOff.first += stand == MeasuredGround::On;
        onAndOff.second += stand == MeasuredGround::Off;
    }
    return onAndOff;
}

static constexpr double besidePole = 0.2, besideWall = 0.5, widestStrip = 3; // metres
static constexpr qint64 dayOfWork = 12 * secondsOfHour;

static PntXYZ placeOf(const CgPoint &point) { return {point.getEasting(), point.getNorthing(), point.getElevation()}; }

/// As whoever measures a yard goes round its buildings: along the walls, but not within them. What was built since on
/// the bottom of a pit is no such building.
static bool isGoneRound(const std::vector<const CgPointQM *> &corners, const Inside &building,
    const std::vector<const CgPointQM *> &ground, double metre, double farthest = besideWall)
{
    PlanBox reach = PlanBox::around(building.sides());
    reach = {reach.west - metre, reach.south - metre, reach.east + metre, reach.north + metre};
    std::set<const CgPointQM *> reached;
    QString last;
    for (const CgPointQM *point : ground) {
        const PntXYZ place = placeOf(*point);
        if (!reach.meets(PlanBox::around({&place, 1})))
            continue;
        if (!building.isOnSide(place, besideWall * metre)) {
            if (building.has(place) && isDefined(place.z))
                return false;
            continue;
        }
        last = std::max(last, point->getTimeStamp());
        for (const CgPointQM *corner : corners)
            if (dist(place, placeOf(*corner)) <= farthest * metre)
                reached.insert(corner);
    }
    const QString built = (*std::ranges::min_element(corners, {}, &CgPointQM::getTimeStamp))->getTimeStamp();
    return 4 * reached.size() >= 3 * corners.size() // not everywhere is room for a pole
        && secondOf(built) <= secondOf(last) + dayOfWork;
}

namespace {

/// A closed line that the ground was measured along.
struct GroundEdge {
    const figure_rec *line;
    Inside ring;
    double area;
    qint64 measured; // in seconds, see secondOf
};

} // namespace

/// That of a path all round a house has the path's own outer edge around it. So has the bottom of a pit or the top of a
/// heap, but far above or below: what such a line encloses was measured.
static bool isInnerEdge(const GroundEdge &edge, const std::vector<GroundEdge> &edges, double metre)
{
    constexpr double narrowest = 0.2, steepest = 0.25; // the first one in metres
    const std::vector<PntXYZ> &corners = edge.ring.sides();
    const auto outer = std::ranges::find_if(edges, [&](const GroundEdge &other) {
        return other.area > edge.area && isSameCode(other.line->code, edge.line->code)
            && std::abs(other.measured - edge.measured) <= dayOfWork
            && std::ranges::all_of(corners, [&](const PntXYZ &corner) {
                   return other.ring.has(corner) && !other.ring.isOnSide(corner, narrowest * metre);
               });
    });
    if (outer == edges.end())
        return false;
    double rise = 0, away = 0;
    for (const PntXYZ &corner : corners) {
        const PntXYZ beside = outer->ring.placeBeside(corner);
        rise += std::abs(corner.z - beside.z);
        away += dist(corner, beside);
    }
    return rise < steepest * away;
}

static bool isWithin(const Inside &inner, const Inside &outer, double beside)
{
    return std::ranges::all_of(
        inner.sides(), [&](const PntXYZ &corner) { return outer.has(corner) || outer.isOnSide(corner, beside); });
}

/// A bed in paving has an edge of its own there.
static bool isOpenWithin(const GroundEdge &edge, const std::vector<GroundEdge> &edges, double metre)
{
    return isInnerEdge(edge, edges, metre) && std::ranges::none_of(edges, [&](const GroundEdge &other) {
        return &other != &edge && isWithin(other.ring, edge.ring, besideWall * metre)
            && !isInnerEdge(other, edges, metre);
    });
}

/// Whether the corners of a building are among these: some lie along the edge, as far as that reaches.
static bool hasBuildingAlong(const Inside &edge, std::vector<PntXYZ> corners, double metre)
{
    constexpr std::size_t fewest = 3;
    const double beside = besideWall * metre;
    std::erase_if(corners, [&](const PntXYZ &corner) { return !edge.isOnSide(corner, beside); });
    const PlanBox all = PlanBox::around(edge.sides()), built = PlanBox::around(corners);
    return corners.size() >= fewest && built.west < all.west + beside && built.south < all.south + beside
        && built.east > all.east - beside && built.north > all.north - beside;
}

/// That of the layer below runs where the present one has its own edge, or ends.
static bool isEdgeOfLayer(const Inside &line, const std::vector<GroundEdge> &edges,
    const std::function<double(const PntXYZ &)> &heightAt, double metre)
{
    const std::vector<PntXYZ> &corners = line.sides();
    const PntXYZ middle = pointBetween(corners.front(), corners[corners.size() / 2], 0.5);
    const auto isAlong = [&](const GroundEdge &edge) {
        return std::ranges::all_of(edge.line->vertices,
            [&](const PathVertex &vertex) { return line.isOnSide(vertex.point, besideWall * metre); });
    };
    return std::ranges::any_of(edges, isAlong) || std::ranges::any_of(corners, [&](const PntXYZ &corner) {
        return !isDefined(heightAt(pointBetween(corner, middle, -metre / dist(corner, middle))));
    });
}

std::vector<Path> SurfaceQM::linesGoneRound(const std::vector<PntXYZ> &boundary, double leastArea,
    const std::function<bool(const QString &)> &isOfOtherGround) const
{
    const GroundRule rule(m_sources.project, m_sources.coding);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    const std::optional<Inside> area = boundary.empty() ? std::nullopt : std::optional<Inside>(boundary);
    // One that was left out for itself was ground before that was dug, filled or carried away.
    const auto isCorner = [&](const CgPointQM *point) {
        return point && isGroundByCode(*point)
            && m_sources.coding.stakingList().roleBefore(*point) == EnumSurveyRoleType::measured
            && (!area || (area->has(placeOf(*point)) && !area->isOnSide(placeOf(*point))));
    };
    const std::vector<const CgPointQM *> ground = ownPoints();
    QSet<QString> saved;
    for (const CgPointQM *point : m_source == SurfaceFile ? ground : std::vector<const CgPointQM *>())
        saved.insert(point->getName());
    const auto isOfGround = [&](const figure_rec &figure) {
        return m_source == SurfaceFile ? std::ranges::any_of(
                   figure.vertices, [&](const auto &vertex) { return saved.contains(vertex.point.name); })
                                       : runsOnGround(figure, rule);
    };
    std::vector<const figure_rec *> figures, ofGround;
    for (const auto &figure : m_sources.coding.figures().figures())
        if (figure->isClosed() && figure->area().area > leastArea)
            (isOfGround(*figure) ? ofGround : figures).push_back(figure.get());
    std::ranges::sort(figures, std::greater(), [](const figure_rec *figure) { return figure->area().area; });
    std::vector<GroundEdge> edges;
    for (const figure_rec *figure : ofGround) {
        qint64 measured = 0;
        for (const PathVertex &vertex : figure->vertices)
            if (const CgPointQM *point = m_sources.project.points().FindPoint(vertex.point.name))
                measured = std::max(measured, secondOf(point->getTimeStamp()));
        edges.push_back(
            {figure, Inside(figureVertices(m_sources, *figure, breakLinePieces)), figure->area().area, measured});
    }
    std::ranges::sort(edges, {}, &GroundEdge::area);
    const auto heightAt = [this](const PntXYZ &place) { return m_sources.module.nvGetZ(m_name, place.x, place.y); };
    std::vector<Path> lines;
    std::vector<Inside> buildings;
    const auto cornersOf = [this](const figure_rec &figure) {
        std::vector<const CgPointQM *> corners;
        for (const PathVertex &vertex : figure.vertices)
            corners.push_back(m_sources.project.points().FindPoint(vertex.point.name));
        corners.pop_back(); // the first one again
        return corners;
    };
    QSet<QString> ofLines;
    for (const figure_rec *figure : figures) {
        const std::vector<const CgPointQM *> corners = cornersOf(*figure);
        for (const PathVertex &vertex : figure->vertices)
            ofLines << vertex.point.name;
        const Inside building(figureVertices(m_sources, *figure, breakLinePieces));
        const bool isCounted = std::ranges::any_of(
            buildings, [&](const Inside &larger) { return isWithin(building, larger, Inside::onSide); });
        if (isCounted || !std::ranges::all_of(corners, isCorner) || isOfOtherGround(corners.front()->getName()))
            continue;
        const auto around = std::ranges::find_if(
            edges, [&](const GroundEdge &edge) { return isWithin(building, edge.ring, besideWall * metre); });
        const bool isInner = around != edges.end() && isInnerEdge(*around, edges, metre)
            && isGoneRound(corners, around->ring, ground, metre, widestStrip);
        if (!isInner
            && (!isGoneRound(corners, building, ground, metre) || isEdgeOfLayer(building, edges, heightAt, metre)))
            continue;
        const bool hasStrip = isInner && !isWithin(around->ring, building, besidePole * metre);
        buildings.push_back(isInner ? around->ring : building);
        lines.push_back(Path::of(hasStrip ? *around->line : *figure));
    }
    // Of others only single corners were measured, or they are only drawn.
    std::vector<PntXYZ> single;
    if (const CgPointsQM *all = m_sources.project.points().collection())
        for (const CgPoint *point : all->points())
            if (!rule.includes(*point) && !ofLines.contains(point->getName()) && !isOfOtherGround(point->getName())
                && isCorner(static_cast<const CgPointQM *>(point)))
                single.push_back(placeOf(*point));
    for (const GroundEdge &edge : edges) {
        const bool isCounted = std::ranges::any_of(
            buildings, [&](const Inside &building) { return isWithin(edge.ring, building, besideWall * metre); });
        if (edge.area <= leastArea || isCounted || !isOpenWithin(edge, edges, metre))
            continue;
        const std::vector<const CgPointQM *> corners = cornersOf(*edge.line);
        if (std::ranges::all_of(corners, isCorner) && isGoneRound(corners, edge.ring, ground, metre)
            && hasBuildingAlong(edge.ring, single, metre)) {
            buildings.push_back(edge.ring);
            lines.push_back(Path::of(*edge.line));
        }
    }
    return lines;
}

Ground SurfaceQM::groundWithoutLinesOn(const std::vector<PntXYZ> &ring, const OtherGround &otherwise) const
{
    Ground all = ground(otherwise);
    if (ring.empty())
        return all;
    const Inside inside(ring);
    Ground rest = std::move(all).where([](const PntXYZ &) { return true; },
        [&inside](const PntXYZ &one, const PntXYZ &next) { return inside.hasOnOneSide(one, next); });
    std::erase_if(rest.lines, [](const auto &line) { return line.second.size() < 2; });
    return rest;
}

std::vector<Pnt> SurfaceQM::pointsOnHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    const double metre = m_sources.project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    // Beside a side lie points of the foot, but also the top of a former heap, which would be taken for one.
    const auto standsOnSide = [&](const PntXYZ &place) {
        return inside.isOnSide(place, besideFoot * metre)
            && std::abs(place.z - inside.placeBeside(place).z) > aboveFoot * metre;
    };
    std::vector<Pnt> points;
    for (const CgPointQM *point : groundPoints())
        if (const Pnt place = point->NewPnt();
            isDefined(place.z) && (standsOnSide(place) || (inside.has(place) && !inside.isOnSide(place))))
            points.push_back(place);
    return points;
}

bool SurfaceQM::isOutgrown(const Path &boundary) const
{
    constexpr double alike = 0.25; // metres: the same edge is never measured twice at the same places
    const CSvPnts &points = m_sources.project.points();
    const auto secondOfPoint = [&points](const PathVertex &vertex) {
        const CgPointQM *point = points.FindPoint(vertex.point.name);
        return point ? secondOf(point->getTimeStamp()) : 0;
    };
    const auto present = withPresentPoints(boundary, points);
    QSet<QString> codes;
    qint64 last = 0;
    PntXYZ middle{0, 0, undefined};
    for (const PathVertex &corner : present.value_or(Path()).vertices) {
        codes << codeKey(corner.point.code);
        last = std::max(last, secondOfPoint(corner));
        middle.x += corner.point.x / double(present->vertices.size());
        middle.y += corner.point.y / double(present->vertices.size());
    }
    if (last == 0 || boundary.pointCount() < 3) // of a drawing, or a corner is gone
        return false;
    const Inside inside(figureVertices(m_sources, *present, breakLinePieces));
    const double beside = m_sources.project.job().units.ConvertDistance(alike, unit::Metre, unit::Display);
    const auto isLater = [&](const PathVertex &vertex) {
        return codes.contains(codeKey(vertex.point.code)) && secondOfPoint(vertex) > last + secondsOfHour;
    };
    return std::ranges::any_of(m_sources.coding.figures().figures(), [&](const auto &line) {
        if (!line->isClosed() || std::ranges::none_of(line->vertices, isLater))
            return false;
        const std::vector<PntXYZ> ring = figureVertices(m_sources, *line, breakLinePieces);
        return ring.size() > 3 && Inside(ring).has(middle) && std::ranges::any_of(ring, [&](const PntXYZ &place) {
            return !inside.has(place) && !inside.isOnSide(place, beside);
        });
    });
}

QStringList SurfaceQM::takenOutOfHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    return namesWhere([&](const GroundRule &, const CgPoint &point) {
        return point.getDTMAttribute() == EnumDTMAttributeType::donotinclude
            && m_sources.coding.stakingList().roleBefore(point) == EnumSurveyRoleType::measured
            && inside.has({point.getEasting(), point.getNorthing(), undefined});
    });
}

QStringList SurfaceQM::codedOutOfHeap(const std::vector<PntXYZ> &foot) const
{
    const Inside inside(foot);
    std::vector<Pnt> points = codedOut();
    std::erase_if(points, [&inside](const Pnt &point) { return !inside.has(point); });
    QStringList names;
    for (const Pnt &point : points)
        names << point.name;
    if (names.isEmpty())
        return names;
    std::ranges::copy(pointsOnHeap(foot), std::back_inserter(points));
    for (const Pnt &ofGround : pointsBelowHeap(foot, points)) // which may have a code of its own
        names.removeAll(ofGround.name);
    return names;
}
