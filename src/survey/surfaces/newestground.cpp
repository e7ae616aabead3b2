#include "survey/surfaces/newestground.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/cutout.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"
#include "survey/surfaces/filledhollow.h"
#include "survey/surfaces/groundsheet.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <unordered_map>

namespace {

// In metres. Nobody measures an edge, or a section, again at quite the same place.
constexpr double sameHeight = 0.08, thinnestLayer = 0.02, sameEdge = 0.1, sectionsApart = 1.25;
constexpr double surelyOff = 0.15; // more than a kerb is high

/// By so much of what a former point stands off the ground, that has moved away at the new points beside it.
constexpr double changedPart = 0.4;

using Triangles = std::vector<Corners>;

constexpr double steepest = 0.35; // of what isn't a bank

bool isGentle(const Corners &triangle)
{
    const auto [east, north] = slopeOf(triangle);
    return std::hypot(east, north) < steepest;
}

bool haveSameSlope(const Corners &one, const Corners &other)
{
    constexpr double alike = 0.08;
    const auto [east, north] = slopeOf(one);
    const auto [otherEast, otherNorth] = slopeOf(other);
    return std::hypot(east - otherEast, north - otherNorth) < alike;
}

PntXYZ middleOf(std::span<const PntXYZ> places)
{
    PntXYZ sum{0, 0, 0};
    for (const PntXYZ &place : places)
        sum = {sum.x + place.x, sum.y + place.y, sum.z + place.z};
    const auto count = double(places.size());
    return {sum.x / count, sum.y / count, sum.z / count};
}

/// For each triangle the number of the part in which it hangs together with others.
std::vector<std::size_t> partsOf(const Tin &tin)
{
    constexpr std::size_t none = std::size_t(-1);
    std::vector<std::size_t> parts(tin.triangleCount(), none);
    for (TinIndex first = 0; first < parts.size(); ++first)
        for (std::vector<TinIndex> open{first}; !open.empty();) {
            const TinIndex triangle = open.back();
            open.pop_back();
            if (tin.hidden[triangle] || parts[triangle] != none)
                continue;
            parts[triangle] = first;
            for (TinIndex edge = 3 * triangle; edge < 3 * triangle + 3; ++edge)
                if (tin.twins[edge] != noTinIndex)
                    open.push_back(tin.twins[edge] / 3);
        }
    return parts;
}

/// What lies between open lines alone may be as it was, such as a road between the beds of its ditches.
std::vector<bool> onOpenLines(const Tin &tin, const BreakPieces &lines)
{
    std::vector<std::vector<TinIndex>> next(tin.vertices.size());
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        const TinIndex from = tin.corners[edge], to = tin.corners[nextEdge(edge)];
        if (lines.contains(from, to) && (tin.twins[edge] == noTinIndex || edge < tin.twins[edge])) {
            next[from].push_back(to);
            next[to].push_back(from);
        }
    }
    std::vector<bool> isOpen(next.size());
    for (TinIndex vertex = 0; vertex < next.size(); ++vertex)
        for (std::vector<TinIndex> open{vertex}; next[vertex].size() == 1 && !open.empty();) {
            const TinIndex reached = open.back();
            open.pop_back();
            if (isOpen[reached])
                continue;
            isOpen[reached] = true;
            open.insert(open.end(), next[reached].begin(), next[reached].end());
        }
    return isOpen;
}

/// What was measured from corner to corner may be open on a side that is as long.
double longestOpenSide(const Tin &tin, const BreakPieces &lines)
{
    constexpr double alike = 1.1;
    double longest = longestSide(tin);
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge)
        if (lines.contains(tin.corners[edge], tin.corners[nextEdge(edge)]))
            longest = std::max(longest, alike * dist(tin.start(edge), tin.start(nextEdge(edge))));
    return longest;
}

/// Between what was measured, the older ground just goes on: where a part between lines and banks lies on that, and
/// where a closed line runs around nothing, at the height of the ground on its other side. So does a house inside its
/// trench, a lawn inside its path, and what lies between pads.
void hideIslands(
    Tin &tin, const BreakPieces &lines, double metre, const std::function<bool(const Corners &)> &liesOnGround)
{
    // Nobody measures a side quite straight: beside it, a sliver may be left of what was measured.
    const auto isSliver = [&](TinIndex triangle) {
        const auto [a, b, c] = tin.triangle(triangle);
        return std::min({distanceToSegment(a, b, c), distanceToSegment(b, c, a), distanceToSegment(c, a, b)})
            < sameEdge * metre;
    };
    const auto isLine = [&](TinIndex edge) { return lines.contains(tin.corners[edge], tin.corners[nextEdge(edge)]); };
    std::vector<bool> isSeen(tin.triangleCount()), isOutside = isSeen;
    for (std::vector<TinIndex> open = outlineOf(tin); !open.empty();) {
        const TinIndex edge = open.back();
        open.pop_back();
        if (isOutside[edge / 3] || isLine(edge) || !isSliver(edge / 3))
            continue;
        isOutside[edge / 3] = true;
        for (const TinIndex inner : {tin.twins[nextEdge(edge)], tin.twins[previousEdge(edge)]})
            if (inner != noTinIndex)
                open.push_back(inner);
    }
    for (TinIndex triangle = 0; triangle < tin.triangleCount(); ++triangle)
        isOutside[triangle] = isOutside[triangle] || tin.hidden[triangle];
    std::vector<int> linesFrom(tin.vertices.size());
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge)
        if (isLine(edge) && (tin.twins[edge] == noTinIndex || edge < tin.twins[edge]))
            for (const TinIndex end : {edge, nextEdge(edge)})
                ++linesFrom[tin.corners[end]];
    std::vector<TinIndex> islands;
    for (TinIndex first = 0; first < tin.triangleCount(); ++first) {
        if (isOutside[first] || isSeen[first])
            continue;
        const bool isFlat = isGentle(tin.triangle(first));
        bool isClosed = isFlat, isOnGround = true, isOpen = false, hasOwnPoints = false;
        std::size_t sides = 0;
        std::vector<TinIndex> part{first};
        isSeen[first] = true;
        for (std::size_t i = 0; i < part.size(); ++i) {
            const Corners triangle = tin.triangle(part[i]);
            isOnGround = isOnGround && liesOnGround(triangle);
            for (TinIndex edge = 3 * part[i]; edge < 3 * part[i] + 3; ++edge) {
                const TinIndex next = tin.twins[edge] == noTinIndex ? noTinIndex : tin.twins[edge] / 3;
                hasOwnPoints = hasOwnPoints || linesFrom[tin.corners[edge]] < 2;
                isOpen = isOpen || ((next == noTinIndex || isOutside[next]) && !isLine(edge));
                const bool goesOn = next != noTinIndex && !isOutside[next] && isGentle(tin.triangle(next)) == isFlat;
                if (isLine(edge) || !goesOn) {
                    ++sides;
                    isClosed = isClosed && isLine(edge) && goesOn && haveSameSlope(triangle, tin.triangle(next));
                } else if (!isSeen[next]) {
                    isSeen[next] = true;
                    part.push_back(next);
                }
            }
        }
        if (isOnGround || (isOpen && !hasOwnPoints) || (isClosed && part.size() + 2 == sides))
            islands.insert(islands.end(), part.begin(), part.end());
    }
    for (const TinIndex triangle : islands)
        tin.hidden[triangle] = true;
}

/// Ground that was measured anew.
class Patch {
public:
    /// Heights that differ by less than this tell of no change.
    Patch(Tin tin, const BreakPieces &lines, double metre, double sameHeight)
        : m_tin(std::move(tin)),
          m_isOpen(onOpenLines(m_tin, lines)),
          m_metre(metre),
          m_sameHeight(sameHeight),
          m_parts(partsOf(m_tin)),
          m_triangles(shownTriangles(m_tin)),
          m_area(indexOf(m_triangles)),
          m_edges(edgesOf(m_tin, m_outline, m_outlineTriangles, sectionsApart * metre))
    {
    }
    const Triangles &triangles() const { return m_triangles; }
    /// Undefined beside it.
    double at(const PntXYZ &place) { return m_walker.elevationAt(m_tin, place.x, place.y); }
    bool isOff(double height, const PntXYZ &place) const { return std::abs(height - place.z) > m_sameHeight; }

    TinIndex triangle() const { return m_walker.triangle(); } // of at()
    Corners corners(TinIndex triangle) const { return m_tin.triangle(triangle); }
    std::size_t partOf(TinIndex triangle) const { return m_parts[triangle]; }
    bool isBetweenOpenLines(TinIndex triangle) const
    {
        return std::ranges::all_of(m_tin.face(triangle), [this](TinIndex corner) { return m_isOpen[corner]; });
    }

    struct Beside {
        PntXYZ edge;
        PntXYZ behind; // a little farther away from that than the place
        TinIndex triangle;
    };
    std::optional<Beside> beside(const PntXYZ &place, double farthest)
    {
        constexpr double behind = 0.3, sameCorner = 0.025; // metres
        m_edges.find(PlanBox::around({&place, 1}), m_found);
        const auto nearestOn
            = [&](TinIndex number) { return nearestOnSegment(place, m_outline[number][0], m_outline[number][1]); };
        const auto awayFrom = [&](TinIndex number) { return dist(place, nearestOn(number)); };
        const auto nearest = std::ranges::min_element(m_found, {}, awayFrom);
        if (nearest == m_found.end() || awayFrom(*nearest) >= farthest * m_metre)
            return std::nullopt;
        const auto &[from, to] = m_outline[*nearest];
        const PntXYZ on = nearestOn(*nearest);
        const auto squareTo = [&](TinIndex number) {
            const auto &[start, end] = m_outline[number];
            return PntXYZ{(end.y - start.y) / dist(start, end), (start.x - end.x) / dist(start, end)};
        };
        // Beyond an end of the side, too. Right at the edge, square to it, and at a corner between both sides: along
        // one of them lies what the other one ends at. Those of a single row of points are back to back.
        constexpr double little = 0.001;
        const PntXYZ square = squareTo(*nearest);
        PntXYZ farther{place.x - on.x + little * square.x, place.y - on.y + little * square.y}, corner{0, 0};
        const double away = dist(place, on);
        for (const TinIndex number : m_found)
            if (away < sameEdge * m_metre && awayFrom(number) <= away + sameCorner * m_metre)
                corner = {corner.x + squareTo(number).x, corner.y + squareTo(number).y};
        if (std::hypot(corner.x, corner.y) > 0.5)
            farther = corner;
        const double step = behind * m_metre / std::hypot(farther.x, farther.y);
        return Beside{pointBetween(from, to, dist(from, on) / dist(from, to)),
            {place.x + step * farther.x, place.y + step * farther.y, place.z}, m_outlineTriangles[*nearest]};
    }
    /// Where a straight line runs above or below it, and not only along its edge.
    std::vector<PntXYZ> placesUnder(const PntXYZ &from, const PntXYZ &to)
    {
        std::vector<TinIndex> found;
        std::vector<PntXYZ> places;
        m_area.find(PlanBox::around(std::array{from, to}), found);
        for (const TinIndex number : found) {
            const std::vector<PntXYZ> part = partWithin({from, to}, m_triangles[number]);
            const PntXYZ middle = middleOf(part);
            if (!part.empty() && isOff(planeAt(m_triangles[number], middle), middle) && !beside(middle, sameEdge))
                places.push_back(middle);
        }
        return places;
    }
    /// What becomes of an older triangle at its edge.
    enum Meeting {
        Apart,
        GoesOn,
        EndsAtWall, ///< upright, where the patch begins
        IsBankBeside, ///< on which the patch ends
        IsBank ///< that led to what isn't there any more
    };
    Meeting meeting(const Corners &triangle)
    {
        // A little beside a slope is also a little above or below it.
        const auto [east, north] = slopeOf(triangle);
        const double alike = m_sameHeight * (1 + std::min(std::hypot(east, north), 2.));
        bool isTouched = false, endsAtWall = false, isLeft = false, isCrossed = false;
        m_edges.find(PlanBox::around(triangle), m_found);
        for (const TinIndex number : m_found) {
            std::vector<PntXYZ> part
                = partWithin({m_outline[number][0], m_outline[number][1]}, triangle, sameEdge * m_metre);
            if (part.empty())
                continue;
            isTouched = true;
            part.push_back(middleOf(part));
            for (const PntXYZ &place : part)
                if (const double height = planeAt(triangle, place); isOff(height, place)) {
                    endsAtWall = true;
                    isLeft = isLeft || std::abs(height - place.z) > alike;
                    isCrossed = isCrossed || !partWithin({place}, triangle, -sameEdge * m_metre).empty();
                }
        }
        if (!isTouched)
            return Apart;
        const bool reachesBeyond = std::ranges::any_of(
            triangle, [&](const PntXYZ &corner) { return !isDefined(at(corner)) && !beside(corner, sameEdge); });
        if (!isCrossed && reachesBeyond && isGentle(triangle))
            return endsAtWall ? EndsAtWall : GoesOn;
        return reachesBeyond && !isLeft ? IsBankBeside : IsBank;
    }

private:
    using Edges = std::vector<std::array<PntXYZ, 2>>;
    static BoxIndex edgesOf(const Tin &tin, Edges &edges, std::vector<TinIndex> &triangles, double beside)
    {
        std::vector<PlanBox> boxes;
        for (const TinIndex edge : outlineOf(tin)) {
            triangles.push_back(edge / 3);
            edges.push_back({tin.start(edge), tin.start(nextEdge(edge))});
            const auto [west, south, east, north] = PlanBox::around(edges.back());
            boxes.push_back({west - beside, south - beside, east + beside, north + beside});
        }
        return BoxIndex(boxes);
    }

    Tin m_tin;
    std::vector<bool> m_isOpen;
    double m_metre, m_sameHeight;
    std::vector<std::size_t> m_parts;
    Triangles m_triangles;
    BoxIndex m_area;
    Edges m_outline;
    std::vector<TinIndex> m_outlineTriangles;
    BoxIndex m_edges;
    std::vector<TinIndex> m_found;
    TinWalker m_walker;
};

/// What is known after some sessions.
struct KnownGround {
    NewestGround found;
    std::vector<std::size_t> m_present, m_newer; // and of these, what was measured since anything has changed
    std::set<std::pair<std::size_t, std::size_t>> m_formerPieces;
    std::vector<PntXYZ> m_bottoms; // their corners as high as later spots told, and these
};

class Layers : public KnownGround {
public:
    Layers(const std::vector<DatedGround> &points, const GroundLines &lines, double metre,
        const SurfaceSettings &settings, const KeepGoing &keepGoing)
        : m_points(points),
          m_lines(lines),
          m_metre(metre),
          m_settings(settings),
          m_keepGoing(keepGoing)
    {
    }
    void add(std::vector<std::size_t> session)
    {
        if (completesLast(session)) {
            static_cast<KnownGround &>(*this) = m_beforeLast;
            session.insert(session.begin(), m_last.begin(), m_last.end());
        }
        m_beforeLast = *this;
        m_last = session;
        const std::set<std::size_t> joined = joinedTo(session);
        std::vector<std::size_t> together = session;
        together.insert(together.end(), joined.begin(), joined.end());
        if (const nv_surface measured = m_present.empty() ? nv_surface() : surfaceOf(together, joined);
            measured.tin()) {
            const BreakPieces lines = measured.breakPieces();
            if (!lines.isEmpty() || !fillHollow(*measured.tin())) {
                Tin own = withoutBridges(*measured.tin(), lines, longestOpenSide(*measured.tin(), lines));
                addBetween(session, own);
                addPatch(std::move(own), lines);
            }
            if (!found.points.empty())
                m_newer.insert(m_newer.end(), session.begin(), session.end());
        }
        m_present.insert(m_present.end(), session.begin(), session.end());
    }

private:
    /// Whether both tell of the same ground: a line goes on the next day, a corner is measured again, or, also later,
    /// only what lies around the last session is measured, as it was before that.
    bool completesLast(const std::vector<std::size_t> &session)
    {
        constexpr qint64 untilNextDay = 36 * 60 * 60; // seconds
        constexpr std::size_t fewestOfArea = 3;
        const auto timeOf = [&](std::size_t number) { return m_points[number].second; };
        const qint64 begin = timeOf(session.front());
        // A list comes in one second, and may tell of any day.
        const bool isList = session.size() >= fewestOfArea && begin == timeOf(session.back());
        if (m_last.empty() || isList)
            return false;
        const PlanBox box = boxOf(session), former = boxOf(m_last);
        const bool isSoon = begin - timeOf(m_last.front()) <= untilNextDay,
                   isAround = box.west <= former.west && box.south <= former.south && box.east >= former.east
            && box.north >= former.north;
        const std::set<std::size_t> now(session.begin(), session.end()), last(m_last.begin(), m_last.end());
        const auto joinsBoth = [&](const std::array<std::size_t, 2> &piece) {
            const auto [from, to] = piece;
            return (now.contains(from) && last.contains(to)) || (now.contains(to) && last.contains(from));
        };
        const bool isJoined = std::ranges::any_of(m_lines.pieces, joinsBoth);
        if (!isSoon && (!isAround || isJoined || session.size() < fewestOfArea))
            return false;
        if (isJoined && session.size() < fewestOfArea)
            return true;
        const nv_surface measured = box.meets(former) ? surfaceOf(m_last) : nv_surface();
        if (!measured.tin())
            return false;
        TinWalker walker;
        if (isJoined || session.size() < fewestOfArea) { // most of a pit that is dug longer lies beside the last one
            const auto isAmongLast = [&](std::size_t number) {
                const PntXYZ &place = m_points[number].place;
                return isDefined(walker.elevationAt(*measured.tin(), place.x, place.y));
            };
            return 2 * std::ranges::count_if(session, isAmongLast) >= std::ptrdiff_t(session.size());
        }
        const BreakPieces lines = measured.breakPieces();
        Patch area(withoutBridges(*measured.tin(), lines, longestOpenSide(*measured.tin(), lines)), lines, m_metre,
            sameHeight * m_metre);
        const auto isWithin = [&](std::size_t number) { return isDefined(area.at(m_points[number].place)); };
        const auto isEdgeAgain = [&](std::size_t number) {
            const PntXYZ &place = m_points[number].place;
            const auto beside = area.beside(place, sameEdge);
            return beside && !area.isOff(beside->edge.z, place);
        };
        if (std::ranges::any_of(session, isWithin) || std::ranges::any_of(session, isEdgeAgain))
            return false;
        const nv_surface before = surfaceOf(m_beforeLast.m_present);
        walker = {};
        return std::ranges::all_of(session, [&](std::size_t number) {
            const PntXYZ &place = m_points[number].place;
            const double height = before.tin() ? walker.elevationAt(*before.tin(), place.x, place.y) : undefined;
            // A layer ends on the banks of the pit that it fills.
            return !isDefined(height)
                || (!area.isOff(height, place) && isGentle(before.tin()->triangle(walker.triangle())));
        });
    }
    /// Earlier points to which lines lead from a session hold in it, too: a pit is dug on from its former corners.
    std::set<std::size_t> joinedTo(const std::vector<std::size_t> &session) const
    {
        constexpr double measuredAgain = 0.6; // metres
        const std::set<std::size_t> now(session.begin(), session.end()), present(m_present.begin(), m_present.end());
        std::set<std::size_t> joined, again;
        for (const auto &piece : m_lines.pieces)
            for (const auto &[from, to] : {std::pair(piece[0], piece[1]), {piece[1], piece[0]}})
                if (now.contains(from) && present.contains(to)) {
                    const double side = dist(m_points[from].place, m_points[to].place);
                    (side < measuredAgain * m_metre ? again : joined).insert(to);
                }
        std::erase_if(joined, [&again](std::size_t number) { return again.contains(number); });
        return joined;
    }
    PlanBox boxOf(const std::vector<std::size_t> &numbers) const
    {
        std::vector<PntXYZ> places;
        for (const std::size_t number : numbers)
            places.push_back(m_points[number].place);
        return PlanBox::around(places);
    }
    /// No line between two points of `apart` is an edge of it.
    nv_surface surfaceOf(const std::vector<std::size_t> &numbers, const std::set<std::size_t> &apart = {}) const
    {
        nv_surface surface;
        std::unordered_map<std::size_t, TinIndex> places;
        for (const std::size_t number : numbers) {
            places.emplace(number, TinIndex(surface.points.size()));
            surface.points.push_back(m_points[number].place);
        }
        for (const auto &[from, to] : m_lines.pieces) {
            const auto start = places.find(from), end = places.find(to);
            if (start == places.end() || end == places.end() || m_formerPieces.contains(std::minmax(from, to))
                || (apart.contains(from) && apart.contains(to)))
                continue;
            surface.break_line_starts.push_back(TinIndex(surface.break_vertices.size()));
            surface.break_vertices.push_back(start->second);
            const std::vector<PntXYZ> course = courseOf(from, to);
            for (std::size_t i = 1; i + 1 < course.size(); ++i) {
                surface.break_vertices.push_back(TinIndex(surface.points.size()));
                surface.points.push_back(course[i]);
            }
            surface.break_vertices.push_back(end->second);
        }
        nv_tin_build(surface, m_settings, m_keepGoing);
        return surface;
    }
    std::vector<PntXYZ> courseOf(std::size_t from, std::size_t to) const
    {
        std::vector<PntXYZ> course = m_lines.courseOf(from, to);
        return course.empty() ? std::vector{m_points[from].place, m_points[to].place} : course;
    }
    /// What lies between two parts that were measured one after the other.
    void addBetween(const std::vector<std::size_t> &session, const Tin &own)
    {
        const std::set<std::size_t> present(m_present.begin(), m_present.end());
        std::erase_if(m_newer, [&present](std::size_t number) { return !present.contains(number); });
        if (m_newer.empty())
            return;
        std::vector<std::size_t> both = m_newer;
        both.insert(both.end(), session.begin(), session.end());
        const nv_surface together = surfaceOf(both);
        if (!together.tin())
            return;
        std::vector<bool> isOwn(together.tin()->vertices.size());
        for (std::size_t i = m_newer.size(); i < both.size(); ++i)
            if (const TinIndex vertex = together.triangulation->vertexOfPoint[i]; vertex != noTinIndex)
                isOwn[vertex] = true;
        Tin tin = withoutLongSides(*together.tin());
        TinWalker walker;
        for (TinIndex triangle = 0; triangle < tin.triangleCount(); ++triangle) {
            const auto [a, b, c] = tin.face(triangle);
            const PntXYZ middle = middleOf(tin.triangle(triangle));
            if ((isOwn[a] == isOwn[b] && isOwn[b] == isOwn[c])
                || isDefined(walker.elevationAt(own, middle.x, middle.y)))
                tin.hidden[triangle] = true;
        }
        addPatch(std::move(tin), together.breakPieces());
    }
    /// What is known around what was measured.
    std::vector<std::size_t> presentAround(const Tin &tin) const
    {
        const PlanBox near = withSurroundings(PlanBox::around(tin.vertices), m_metre);
        std::vector<std::size_t> around;
        std::ranges::copy_if(m_present, std::back_inserter(around), [&](std::size_t number) {
            return near.meets(PlanBox::around({&m_points[number].place, 1}));
        });
        return around;
    }
    /// Whether these are spots on what fills a trench or pit in part. They tell how high that is, not how wide.
    bool fillHollow(const Tin &spots)
    {
        constexpr double farthest = 2.5; // metres
        const std::vector<std::size_t> around = presentAround(spots);
        const nv_surface before = surfaceOf(around);
        if (!before.tin() || isThinLayer(spots, around))
            return false;
        m_before = before.tin();
        m_laid.emplace(indexOf(found.triangles));
        m_sameHeight = sameHeight * m_metre;
        const auto isRaised = [&](const PntXYZ &spot) { return spot.z - at(spot) > m_sameHeight; };
        const auto isNotDug = [&](const PntXYZ &spot) { return spot.z - at(spot) >= -m_sameHeight; };
        std::optional<Triangles> filled;
        if (std::ranges::all_of(spots.vertices, isNotDug) && std::ranges::any_of(spots.vertices, isRaised)) {
            Triangles ground = outside(shownTriangles(*m_before), found.triangles);
            ground.insert(ground.end(), found.triangles.begin(), found.triangles.end());
            filled = filledHollow(ground, spots, m_sameHeight, farthest * m_metre);
        }
        if (filled) {
            const BoxIndex index = indexOf(*filled);
            Patch patch(spots, {}, m_metre, m_sameHeight);
            takeFormer(patch, [&](const PntXYZ &place) { return standOff(place, *filled, index); });
            for (PntXYZ &corner : m_bottoms)
                corner.z -= standOff(corner, *filled, index).value_or(0);
            addChanges();
            found.triangles = std::move(*filled);
        }
        m_before = nullptr;
        return filled.has_value();
    }
    void addPatch(Tin tin, const BreakPieces &lines)
    {
        const std::vector<std::size_t> around = presentAround(tin);
        const nv_surface before = surfaceOf(around);
        m_before = before.tin();
        m_laid.emplace(indexOf(found.triangles));
        m_sameHeight = (isThinLayer(tin, around) ? thinnestLayer : sameHeight) * m_metre;
        hideIslands(tin, lines, m_metre, [this](const Corners &triangle) { return liesOnGround(triangle); });
        if (tin.shownCount() > 0)
            lay(Patch(std::move(tin), lines, m_metre, m_sameHeight), lines.isEmpty());
        m_before = nullptr;
    }
    /// Sand or asphalt lies a little above nearly all that was measured before.
    bool isThinLayer(const Tin &tin, const std::vector<std::size_t> &before) const
    {
        constexpr double nearlyAll = 0.9,
                         thickest = 2 * sameHeight; // between a gully and its edge, heights are guessed
        TinWalker walker;
        double above = 0, below = 0, all = 0;
        for (const std::size_t number : before) {
            const PntXYZ &place = m_points[number].place;
            const double rise = (walker.elevationAt(tin, place.x, place.y) - place.z) / m_metre;
            all += isDefined(rise);
            above += rise > thinnestLayer && rise <= thickest;
            below += rise < -thinnestLayer && rise >= -thickest;
        }
        return std::max(above, below) > nearlyAll * all;
    }
    void lay(Patch patch, bool isOfSpots)
    {
        const std::set<std::size_t> former
            = takeFormer(patch, [&](const PntXYZ &place) { return standOfFormer(place, patch); });
        const auto hasPiece = [&](int formerEnds) {
            return std::ranges::any_of(m_lines.pieces,
                [&](const auto &piece) { return former.contains(piece[0]) + former.contains(piece[1]) == formerEnds; });
        };
        const bool hasFormerLines = findFormerLines(patch);
        addChanges();
        if (found.points.empty() && found.pieces.empty())
            return;
        // Outside the patch, a line that runs into it is still an edge of the ground.
        const bool runsLineInto = hasFormerLines || hasPiece(1);
        const auto isPresent = [&](const PntXYZ &corner) { return !standOfFormer(corner, patch); };
        const auto isAsBefore = [&](const Corners &triangle, Patch::Meeting meeting) {
            return runsLineInto && meeting != Patch::IsBank && std::ranges::all_of(triangle, [&](const PntXYZ &corner) {
                return isDefined(patch.at(corner)) || isPresent(corner);
            });
        };
        Triangles older = m_before ? shownTriangles(*m_before) : Triangles();
        if (isOfSpots && hasPiece(2))
            for (const std::size_t number : former)
                m_bottoms.push_back(m_points[number].place);
        if (isOfSpots && !std::ranges::all_of(m_bottoms, isPresent))
            moveBottom(patch, older);
        else
            std::erase_if(older, [&](const Corners &triangle) {
                const Patch::Meeting meeting = patch.meeting(triangle);
                return meeting != Patch::EndsAtWall && !isAsBefore(triangle, meeting)
                    && !(hasFormerLines && std::ranges::all_of(triangle, isPresent));
            });
        older = outside(older, found.triangles);
        Triangles laid;
        for (const Corners &triangle : found.triangles)
            if (const Patch::Meeting meeting = patch.meeting(triangle);
                meeting == Patch::IsBankBeside ? isAsBefore(triangle, meeting) : meeting != Patch::IsBank)
                laid.push_back(triangle);
        laid.insert(laid.end(), older.begin(), older.end());
        found.triangles = outside(laid, patch.triangles());
        found.triangles.insert(found.triangles.end(), patch.triangles().begin(), patch.triangles().end());
    }
    /// What stands so far above the ground as it is now, or below.
    std::set<std::size_t> takeFormer(
        Patch &patch, const std::function<std::optional<double>(const PntXYZ &place)> &standOf)
    {
        std::set<std::size_t> former;
        std::erase_if(m_present, [&](std::size_t number) {
            const std::optional<double> above = standOf(m_points[number].place);
            if (above) {
                found.points.push_back({number, *above});
                former.insert(number);
                if (ChangedArea *area = tellsOf(number) ? changeAt(patch, m_points[number].place, *above) : nullptr) {
                    area->points.push_back(number);
                    area->sure += hasSurelyMoved(patch, m_points[number].place, *above);
                }
            }
            return above.has_value();
        });
        return former;
    }
    void addChanges()
    {
        for (auto &[part, area] : std::exchange(m_changes, {})) {
            area.second = m_points[m_last.front()].second;
            found.changes.push_back(std::move(area));
        }
    }
    /// Nothing for a place on one of the triangles or beside them all.
    std::optional<double> standOff(const PntXYZ &place, const Triangles &triangles, const BoxIndex &index)
    {
        std::optional<double> least;
        index.find(PlanBox::around({&place, 1}), m_found);
        for (const TinIndex number : m_found)
            if (!partWithin({place}, triangles[number]).empty())
                if (const double above = place.z - planeAt(triangles[number], place);
                    !least || std::abs(above) < std::abs(*least))
                    least = above;
        return least && std::abs(*least) > m_sameHeight ? least : std::nullopt;
    }
    /// Spots on a trench's or pit's bottom only tell how high it is now: it is as wide as before.
    void moveBottom(Patch &spots, Triangles &older)
    {
        Triangles laid = found.triangles;
        for (Triangles *triangles : {&older, &laid})
            for (Corners &triangle : *triangles)
                for (PntXYZ &corner : triangle)
                    corner.z -= standOfFormer(corner, spots).value_or(0);
        for (PntXYZ &corner : m_bottoms)
            corner.z -= standOfFormer(corner, spots).value_or(0);
        found.triangles = std::move(laid);
        for (const Corners &triangle : spots.triangles())
            m_bottoms.insert(m_bottoms.end(), triangle.begin(), triangle.end());
    }
    bool findFormerLines(Patch &patch)
    {
        const std::size_t before = found.pieces.size();
        const std::set<std::size_t> present(m_present.begin(), m_present.end());
        for (const auto &[from, to] : m_lines.pieces) {
            const std::pair<std::size_t, std::size_t> ends = std::minmax(from, to);
            if (!present.contains(from) || !present.contains(to) || m_formerPieces.contains(ends))
                continue;
            const std::vector<PntXYZ> course = courseOf(from, to);
            std::vector<PntXYZ> places;
            for (std::size_t i = 1; i < course.size(); ++i)
                std::ranges::copy(patch.placesUnder(course[i - 1], course[i]), std::back_inserter(places));
            if (places.empty())
                continue;
            m_formerPieces.insert(ends);
            found.pieces.push_back({ends.first, ends.second});
            const auto breaksOff = [&](const PntXYZ &place) { // rough ground only bends away from a line
                const auto edge = patch.beside(place, sectionsApart);
                const double away = std::min({edge ? dist(place, edge->edge) : sectionsApart * m_metre,
                    dist(place, course.front()), dist(place, course.back())});
                return std::abs(place.z - patch.at(place)) > std::max(m_sameHeight, steepest * away);
            };
            if (const auto place = std::ranges::find_if(places, breaksOff); place != places.end() && tellsOf(from))
                if (ChangedArea *area = changeAt(patch, *place, place->z - patch.at(*place)))
                    area->pieces.push_back(found.pieces.back());
        }
        return found.pieces.size() > before;
    }
    /// Null where the ground has not moved away from what lies so far above it: rough ground lies off its points, too,
    /// but to the other side of the former ones at its own.
    ChangedArea *changeAt(Patch &patch, const PntXYZ &place, double above)
    {
        const auto beside = isDefined(patch.at(place)) ? std::nullopt : patch.beside(place, sectionsApart);
        const TinIndex triangle = beside ? beside->triangle : patch.triangle();
        const auto hasMoved = [&](const PntXYZ &corner) { return (at(corner) - corner.z) / above > changedPart; };
        const bool isUnknown = PlanBox::around(patch.corners(triangle)).longerSide() > farthestApart * m_metre;
        if (isUnknown || (beside && !isDefined(at(beside->behind))) || isOnWallAround(patch, place)
            || std::ranges::none_of(patch.corners(triangle), hasMoved))
            return nullptr;
        return &m_changes[patch.partOf(triangle)];
    }
    /// Nor does a bank, ditch or kerb explain it, which may always have been between the former points.
    bool hasSurelyMoved(Patch &patch, const PntXYZ &place, double above)
    {
        const double least = surelyOff * m_metre;
        if (!isDefined(patch.at(place)) || std::abs(above) <= least || patch.isBetweenOpenLines(patch.triangle()))
            return false;
        return std::ranges::any_of(patch.corners(patch.triangle()), [&](const PntXYZ &corner) {
            const auto was = cornersAround(corner);
            return was && std::ranges::all_of(*was, [&](const PntXYZ &other) {
                const double fall = other.z - corner.z;
                return fall / above > changedPart && std::abs(fall) > least;
            });
        });
    }
    /// A list may be older than its day.
    bool tellsOf(std::size_t number) const
    {
        return m_points[m_last.front()].isMeasured || !m_points[number].isMeasured;
    }
    /// Gravel may be measured a little beyond the rim of its box.
    bool isOnWallAround(Patch &patch, const PntXYZ &place)
    {
        const auto edge = patch.beside(place, sameEdge);
        const double there = edge ? at(edge->behind) : undefined;
        return std::abs(there - place.z) <= m_sameHeight && std::abs(there - edge->edge.z) > m_sameHeight;
    }
    /// By how much an older point stands above the patch, if that takes its place.
    std::optional<double> standOfFormer(const PntXYZ &place, Patch &patch)
    {
        double height = patch.at(place);
        if (!isDefined(height)) {
            const auto beside = patch.beside(place, sectionsApart);
            if (!beside)
                return std::nullopt;
            // Where no ground is known behind a wall's top, the wall itself tells.
            const double behind = at(beside->behind);
            const auto isHere = [&](const PntXYZ &corner) { return dist(corner, place) < 0.001 * m_metre; };
            if ((isDefined(behind) ? std::abs(behind - place.z) <= m_sameHeight
                                   : std::abs(at(beside->edge) - place.z) > dist(beside->edge, place) * steepest)
                && std::ranges::none_of(m_bottoms, isHere))
                return std::nullopt;
            height = beside->edge.z;
        }
        return patch.isOff(height, place) ? std::optional(place.z - height) : std::nullopt;
    }
    /// As the ground was before.
    double at(const PntXYZ &place)
    {
        const auto corners = cornersAround(place);
        return corners ? planeAt(*corners, place) : undefined;
    }
    std::optional<Corners> cornersAround(const PntXYZ &place)
    {
        m_laid->find(PlanBox::around({&place, 1}), m_found);
        for (const TinIndex number : m_found)
            if (const Corners &triangle = found.triangles[number]; !partWithin({place}, triangle).empty())
                return triangle;
        const bool isKnown = m_before && isDefined(m_walker.elevationAt(*m_before, place.x, place.y));
        return isKnown ? std::optional(m_before->triangle(m_walker.triangle())) : std::nullopt;
    }
    /// Just inside its corners: these may be the edge of what has changed.
    bool liesOnGround(const Corners &triangle)
    {
        constexpr double inside = 0.3; // metres
        const PntXYZ middle = middleOf(triangle);
        return std::ranges::all_of(triangle, [&](const PntXYZ &corner) {
            const PntXYZ place = pointBetween(corner, middle, std::min(1., inside * m_metre / dist(corner, middle)));
            return std::abs(at(place) - place.z) <= m_sameHeight;
        });
    }

    const std::vector<DatedGround> &m_points;
    const GroundLines &m_lines;
    double m_metre;
    const SurfaceSettings &m_settings;
    const KeepGoing &m_keepGoing;
    double m_sameHeight = 0; // of the patch in hand
    std::map<std::size_t, ChangedArea> m_changes; // by its parts
    KnownGround m_beforeLast;
    std::vector<std::size_t> m_last; // session
    const Tin *m_before = nullptr; // below what was laid over it
    std::optional<BoxIndex> m_laid;
    std::vector<TinIndex> m_found;
    TinWalker m_walker;
};

} // namespace

NewestGround newestGround(const std::vector<DatedGround> &points, const GroundLines &lines, double metre,
    const SurfaceSettings &settings, const KeepGoing &keepGoing)
{
    Layers layers(points, lines, metre, settings, keepGoing);
    for (const std::vector<std::size_t> &session : sessionsOf(points))
        layers.add(session);
    return std::move(layers.found);
}
