#include "exchange/backgrounds/designlines.h"

#include "datamodel/roads/planpiece.h"
#include "document/lxdocqm.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"

#include <algorithm>

namespace {

void addTo(Path &line, const PlanPiece &piece)
{
    if (line.vertices.empty())
        line.vertices.push_back({Pnt(piece.start())});
    if (piece.shape() == PlanPiece::Arc) {
        PntXYZ middle = piece.pointAt(piece.length() / 2);
        middle.z = (piece.start().z + piece.end().z) / 2;
        line.vertices.push_back({Pnt(middle), ArcThrough});
    }
    line.vertices.push_back({Pnt(piece.end()), piece.shape() == PlanPiece::Spiral ? SplineCurve : Straight});
}

void addLines(const Element &parent, std::vector<Path> &lines)
{
    for (const Element *child : parent.childList<Element>()) {
        if (const auto geometry = dynamic_cast<const CoordGeom *>(child))
            lines.push_back(pathOf(*geometry));
        else
            addLines(*child, lines);
    }
}

} // namespace

Path pathOf(const CoordGeom &geometry)
{
    Path line;
    for (const CoordGeomType *element : geometry.GeomList())
        for (const PlanPiece &piece : element->pieces())
            addTo(line, piece);
    const QString name = geometry.parent() ? QString::fromUtf8(geometry.parent()->rawName()) : QString();
    for (PathVertex &vertex : line.vertices)
        vertex.point.code = name;
    return line;
}

std::vector<Path> linesOf(const LXDocQM &design)
{
    std::vector<Path> lines;
    addLines(design.parcels(), lines);
    addLines(design.planFeatures(), lines);
    return lines;
}

bool hasLostHeight(const std::vector<PntXYZ> &now, const std::vector<PntXYZ> &before)
{
    const auto hasHeight = [](const PntXYZ &place) { return isDefined(place.z) && place.z != 0; };
    return !std::ranges::equal(
        now, before, [&](const PntXYZ &one, const PntXYZ &other) { return hasHeight(one) || !hasHeight(other); });
}

bool takeNearer(std::vector<PntXYZ> &found, std::vector<PntXYZ> other, const std::vector<PntXYZ> &before)
{
    const auto apart = [&before](const std::vector<PntXYZ> &now) {
        double most = 0;
        for (std::size_t i = 0; i < now.size(); ++i)
            most = std::max(most, isDefined(before[i].z) ? std::abs(now[i].z - before[i].z) : 0);
        return std::pair(hasLostHeight(now, before), most);
    };
    if (other.empty() || (!found.empty() && !(apart(other) < apart(found))))
        return false;
    found = std::move(other);
    return true;
}

std::vector<PntXYZ> pieceOf(const Path &line, const std::vector<PntXYZ> &piece)
{
    constexpr std::size_t ofArc = 3;
    const auto areAlike
        = [](const PathVertex &one, const PntXYZ &other) { return dist(one.point, other) < sameCorner; };
    const std::vector<PntXYZ> back(piece.rbegin(), piece.rend());
    auto along = std::ranges::search(line.vertices, piece, areAlike);
    const bool runsBack = along.empty();
    if (runsBack)
        along = std::ranges::search(line.vertices, back, areAlike);
    const bool isArc = along.size() == ofArc && isArcKind(along[1].kind);
    std::vector<PntXYZ> found;
    if (isArc == (piece.size() == ofArc))
        std::ranges::transform(along, std::back_inserter(found), &PathVertex::point);
    if (runsBack)
        std::ranges::reverse(found);
    return found;
}

std::vector<PntXYZ> lengthenedOn(const Path &line, const std::vector<PntXYZ> &straight)
{
    const auto isOnFormer = [&](const PntXYZ &vertex) {
        return distanceToSegment(vertex, straight.front(), straight.back()) < besideStraight;
    };
    const auto runsThroughFormer = [&](const PntXYZ &start, const PntXYZ &end) {
        return std::ranges::all_of(straight, [&](const PntXYZ &former) {
            return distanceToSegment(former, start, end) < std::max(onStraight, roundingOf(former));
        });
    };
    // It was joined with the next one, and has become a little shorter at its other end.
    const auto isJoined = [&](const PntXYZ &stays, const PntXYZ &end) {
        const bool isFirstNearer = dist(straight.front(), stays) < dist(straight.back(), stays);
        const PntXYZ &joint = isFirstNearer ? straight.front() : straight.back(),
                     &former = isFirstNearer ? straight.back() : straight.front();
        return isOnFormer(end) && distanceToSegment(joint, stays, end) < besideStraight
            && 10 * dist(end, former) < dist(stays, joint);
    };
    const auto findAlong = [&](const PntXYZ &from, const PntXYZ &to) {
        for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i) {
            const Pnt &start = line.vertices[i].point, &end = line.vertices[i + 1].point;
            const bool isStraight = !isArcKind(line.vertices[i].kind) && !isArcKind(line.vertices[i + 1].kind);
            if (isStraight && dist(start, from) < sameCorner
                && std::min(distanceToSegment(end, from, to), distanceToSegment(to, start, end)) < besideStraight)
                return std::vector<PntXYZ>{start, end};
            if (isStraight && dist(end, from) < sameCorner
                && std::min(distanceToSegment(start, from, to), distanceToSegment(to, start, end)) < besideStraight)
                return std::vector<PntXYZ>{end, start};
            if (isStraight && dist(start, end) >= sameCorner
                && ((isOnFormer(start) && isOnFormer(end)) || runsThroughFormer(start, end) || isJoined(start, end)
                    || isJoined(end, start)))
                return dist(start, from) + dist(end, to) < dist(end, from) + dist(start, to)
                    ? std::vector<PntXYZ>{start, end}
                    : std::vector<PntXYZ>{end, start};
        }
        return std::vector<PntXYZ>();
    };
    if (straight.size() != 2)
        return {};
    std::vector<PntXYZ> found = findAlong(straight.front(), straight.back());
    if (found.empty())
        std::ranges::reverse(found = findAlong(straight.back(), straight.front()));
    return found;
}

std::vector<PntXYZ> mostlyOn(const Path &line, const std::vector<PntXYZ> &straight, const std::vector<PntXYZ> &onward)
{
    const PntXYZ &from = straight.front(), &to = straight.back();
    const auto goesBeyond = [&](const PntXYZ &former, const PntXYZ &begin, const PntXYZ &end) {
        const PntXYZ middle{std::midpoint(begin.x, end.x), std::midpoint(begin.y, end.y)};
        const auto isOnNext
            = [&](const PntXYZ &last) { return distanceToSegment(middle, former, last) < besideStraight; };
        return distanceToSegment(begin, from, to) < besideStraight
            && distanceToSegment(former, begin, end) < besideStraight
            && (dist(former, end) < dist(former, begin) || std::ranges::any_of(onward, isOnNext));
    };
    for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i) {
        if (isArcKind(line.vertices[i].kind) || isArcKind(line.vertices[i + 1].kind))
            continue;
        const PntXYZ &start = line.vertices[i].point, &end = line.vertices[i + 1].point;
        for (const auto &[first, last] : {std::pair(start, end), {end, start}})
            if (goesBeyond(to, first, last) || goesBeyond(from, last, first))
                return {first, last};
    }
    return {};
}

std::vector<PntXYZ> sideBehind(const Path &line, const PntXYZ &from, const PntXYZ &to)
{
    std::vector<PntXYZ> found;
    for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i) {
        PntXYZ begin = line.vertices[i].point, end = line.vertices[i + 1].point;
        if (dist(from, begin) > dist(from, end))
            std::swap(begin, end);
        const auto isPassed = [&](const PntXYZ &place) { return distanceToSegment(place, from, end) < besideStraight; };
        const bool isStraight = !isArcKind(line.vertices[i].kind) && !isArcKind(line.vertices[i + 1].kind),
                   isBehind = dist(from, begin) > dist(from, to) - besideStraight && isPassed(to) && isPassed(begin);
        if (isStraight && isBehind && (found.empty() || dist(from, begin) < dist(from, found[0])))
            found = {begin, end};
    }
    return found;
}

static std::optional<StationCalc> geometryOf(const std::vector<PntXYZ> &side)
{
    Path line;
    for (const PntXYZ &vertex : side)
        line.vertices.push_back({Pnt(vertex)});
    if (side.size() == 3)
        line.vertices[1].kind = ArcThrough;
    return line.isEmpty() ? std::nullopt : line.geometry(0);
}

/// Nothing but corners on it has been put between its ends.
static bool runsStraightOn(const Path &line, const std::vector<PntXYZ> &side)
{
    constexpr double aside = 0.01;
    if (side.size() != 2 || !pieceOf(line, side).empty())
        return true;
    const auto vertexAt = [&line](const PntXYZ &end) {
        return std::ranges::find_if(
            line.vertices, [&end](const PathVertex &vertex) { return dist(vertex.point, end) < sameCorner; });
    };
    const auto [first, last] = std::minmax({vertexAt(side.front()), vertexAt(side.back())});
    return last == line.vertices.end() || std::all_of(first, last, [&](const PathVertex &vertex) {
        return distanceToSegment(vertex.point, side.front(), side.back()) < aside;
    });
}

bool isAsFarBeside(const Path &now, const std::vector<std::vector<PntXYZ>> &before, const PntXYZ &point)
{
    constexpr double same = 0.01;
    const auto isBent = [&](const std::vector<PntXYZ> &side) {
        const double toEnd = std::min(dist(point, side.front()), dist(point, side.back()));
        return toEnd < distanceToSegment(point, side.front(), side.back()) + same && !runsStraightOn(now, side);
    };
    if (std::ranges::any_of(before, isBent))
        return false;
    const auto awayFrom = [&point](const std::optional<StationCalc> &side) {
        const auto beside = side ? side->stacalc_staoff(point) : std::nullopt;
        return beside ? std::abs(beside->offset) : undefined;
    };
    const double away = awayFrom(now.geometry(segmentNear(now, point)));
    return std::ranges::any_of(
        before, [&](const std::vector<PntXYZ> &side) { return std::abs(awayFrom(geometryOf(side)) - away) < same; });
}

double elevationOn(const std::vector<PntXYZ> &side, const PntXYZ &place)
{
    const auto along = geometryOf(side);
    const auto beside = along ? along->stacalc_staoff(place) : std::nullopt;
    return beside
        ? along->stacalc_xy(std::clamp(beside->station, 0.0, along->stacalc_endStation()), 0).value_or(PntXYZ()).z
        : undefined;
}

double riseBeside(
    const std::vector<std::vector<PntXYZ>> &before, const std::vector<std::vector<PntXYZ>> &now, const PntXYZ &point)
{
    constexpr double sameHeight = 0.001;
    const auto riseAt = [&](std::size_t side, const PntXYZ &place) {
        const double then = elevationOn(before[side], place);
        return std::abs(then - point.z) < sameHeight ? elevationOn(now[side], place) - then : undefined;
    };
    double rise = undefined;
    for (std::size_t i = 1; i < before.size() && !isDefined(rise); ++i) // beside a corner it has that one's elevation
        rise = riseAt(i, before[i].front());
    for (std::size_t i = 0; i < before.size() && !isDefined(rise); ++i)
        rise = riseAt(i, point);
    return rise;
}

std::size_t segmentNear(const Path &line, const PntXYZ &place)
{
    std::size_t nearest = 0;
    double least = HUGE_VAL;
    for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i) {
        const double away = distanceToSegment(place, line.vertices[i].point, line.vertices[i + 1].point);
        if (away < least) {
            least = away;
            nearest = isArcKind(line.vertices[i].kind) ? i - 1 : i; // behind the middle of an arc
        }
    }
    return nearest;
}

std::vector<PntXYZ> sideNear(const Path &line, const PntXYZ &place)
{
    std::vector<PntXYZ> side;
    std::ranges::transform(
        line.segment(segmentNear(line, place)).vertices, std::back_inserter(side), &PathVertex::point);
    return side;
}

double distanceTo(const Path &line, const PntXYZ &place)
{
    double least = line.vertices.size() == 1 ? dist(line.vertices[0].point, place) : HUGE_VAL;
    for (std::size_t i = 0; i + 1 < line.vertices.size(); ++i)
        least = std::min(least, distanceToSegment(place, line.vertices[i].point, line.vertices[i + 1].point));
    return least;
}
