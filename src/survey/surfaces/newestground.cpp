#include "survey/surfaces/newestground.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/cutout.h"
#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"
#include "survey/surfaces/groundsheet.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <unordered_map>

namespace {

// In metres. Nobody measures an edge, or a section, again at quite the same place.
constexpr double sameHeight = 0.08, thinnestLayer = 0.02, sameEdge = 0.1, sectionsApart = 1.25;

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

BoxIndex indexOf(const Triangles &triangles)
{
    std::vector<PlanBox> boxes;
    for (const Corners &triangle : triangles)
        boxes.push_back(PlanBox::around(triangle));
    return BoxIndex(boxes);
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
    Patch(Tin tin, double metre, double sameHeight)
        : m_tin(std::move(tin)),
          m_metre(metre),
          m_sameHeight(sameHeight),
          m_triangles(shownTriangles(m_tin)),
          m_area(indexOf(m_triangles)),
          m_edges(edgesOf(m_tin, m_outline, sectionsApart * metre))
    {
    }
    const Triangles &triangles() const { return m_triangles; }
    /// Undefined beside it.
    double at(const PntXYZ &place) { return m_walker.elevationAt(m_tin, place.x, place.y); }
    bool isOff(double height, const PntXYZ &place) const { return std::abs(height - place.z) > m_sameHeight; }

    struct Beside {
        PntXYZ edge;
        PntXYZ behind; // a little farther away from that than the place
    };
    std::optional<Beside> beside(const PntXYZ &place, double farthest)
    {
        constexpr double farther = 0.3; // metres
        std::optional<Beside> nearest;
        double least = farthest * m_metre;
        m_edges.find(PlanBox::around({&place, 1}), m_found);
        for (const TinIndex number : m_found) {
            const auto &[from, to] = m_outline[number];
            const PntXYZ on = nearestOnSegment(place, from, to);
            const double away = dist(place, on), side = dist(from, to), step = farther * m_metre / side;
            if (away >= least)
                continue;
            least = away;
            nearest = {pointBetween(from, to, dist(from, on) / side),
                {place.x + step * (to.y - from.y), place.y - step * (to.x - from.x), place.z}};
        }
        return nearest;
    }
    /// Whether a straight line runs above or below it, and not only along its edge.
    bool liesUnder(const PntXYZ &from, const PntXYZ &to)
    {
        std::vector<TinIndex> found;
        m_area.find(PlanBox::around(std::array{from, to}), found);
        return std::ranges::any_of(found, [&](TinIndex number) {
            const std::vector<PntXYZ> part = partWithin({from, to}, m_triangles[number]);
            const PntXYZ middle = middleOf(part);
            return !part.empty() && isOff(planeAt(m_triangles[number], middle), middle) && !beside(middle, sameEdge);
        });
    }
    /// What becomes of an older triangle at its edge.
    enum Meeting {
        Apart,
        GoesOn,
        EndsAtWall, ///< upright, where the patch begins
        IsBank ///< that led to what isn't there any more
    };
    Meeting meeting(const Corners &triangle)
    {
        bool isTouched = false, endsAtWall = false, isCrossed = false;
        m_edges.find(PlanBox::around(triangle), m_found);
        for (const TinIndex number : m_found) {
            std::vector<PntXYZ> part
                = partWithin({m_outline[number][0], m_outline[number][1]}, triangle, sameEdge * m_metre);
            if (part.empty())
                continue;
            isTouched = true;
            part.push_back(middleOf(part));
            for (const PntXYZ &place : part)
                if (isOff(planeAt(triangle, place), place)) {
                    endsAtWall = true;
                    isCrossed = isCrossed || !partWithin({place}, triangle, -sameEdge * m_metre).empty();
                }
        }
        if (!isTouched)
            return Apart;
        const bool reachesBeyond = std::ranges::any_of(
            triangle, [&](const PntXYZ &corner) { return !isDefined(at(corner)) && !beside(corner, sameEdge); });
        if (isCrossed || !reachesBeyond || !isGentle(triangle))
            return IsBank;
        return endsAtWall ? EndsAtWall : GoesOn;
    }

private:
    using Edges = std::vector<std::array<PntXYZ, 2>>;
    static BoxIndex edgesOf(const Tin &tin, Edges &edges, double beside)
    {
        std::vector<PlanBox> boxes;
        for (const TinIndex edge : outlineOf(tin)) {
            edges.push_back({tin.start(edge), tin.start(nextEdge(edge))});
            const auto [west, south, east, north] = PlanBox::around(edges.back());
            boxes.push_back({west - beside, south - beside, east + beside, north + beside});
        }
        return BoxIndex(boxes);
    }

    Tin m_tin;
    double m_metre, m_sameHeight;
    Triangles m_triangles;
    BoxIndex m_area;
    Edges m_outline;
    BoxIndex m_edges;
    std::vector<TinIndex> m_found;
    TinWalker m_walker;
};

/// What is known after some sessions.
struct KnownGround {
    NewestGround found;
    std::vector<std::size_t> m_present, m_newer; // and of these, what was measured since anything has changed
    std::set<std::pair<std::size_t, std::size_t>> m_formerPieces;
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
        if (const nv_surface measured = m_present.empty() ? nv_surface() : surfaceOf(session); measured.tin()) {
            const BreakPieces lines = measured.breakPieces();
            Tin own = withoutBridges(*measured.tin(), lines, longestOpenSide(*measured.tin(), lines));
            addBetween(session, own);
            addPatch(std::move(own), lines);
            if (!found.points.empty())
                m_newer.insert(m_newer.end(), session.begin(), session.end());
        }
        m_present.insert(m_present.end(), session.begin(), session.end());
    }

private:
    /// Whether both tell of the same ground: a line goes on the next day, a corner is measured again, or only what lies
    /// around the last session is measured, as it was before that.
    bool completesLast(const std::vector<std::size_t> &session)
    {
        constexpr qint64 untilNextDay = 36 * 60 * 60; // seconds
        constexpr std::size_t fewestOfArea = 3;
        const auto timeOf = [&](std::size_t number) { return m_points[number].second; };
        const qint64 begin = timeOf(session.front());
        // A list comes in one second, and may tell of any day.
        const bool isList = session.size() >= fewestOfArea && begin == timeOf(session.back());
        if (m_last.empty() || isList || begin - timeOf(m_last.front()) > untilNextDay)
            return false;
        const std::set<std::size_t> now(session.begin(), session.end()), last(m_last.begin(), m_last.end());
        const auto joinsBoth = [&](const std::array<std::size_t, 2> &piece) {
            const auto [from, to] = piece;
            return (now.contains(from) && last.contains(to)) || (now.contains(to) && last.contains(from));
        };
        const bool isJoined = std::ranges::any_of(m_lines.pieces, joinsBoth);
        if (isJoined && session.size() < fewestOfArea)
            return true;
        const nv_surface measured = boxOf(session).meets(boxOf(m_last)) ? surfaceOf(m_last) : nv_surface();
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
        Patch area(withoutBridges(*measured.tin(), lines, longestOpenSide(*measured.tin(), lines)), m_metre,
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
    PlanBox boxOf(const std::vector<std::size_t> &numbers) const
    {
        std::vector<PntXYZ> places;
        for (const std::size_t number : numbers)
            places.push_back(m_points[number].place);
        return PlanBox::around(places);
    }
    nv_surface surfaceOf(const std::vector<std::size_t> &numbers) const
    {
        nv_surface surface;
        std::unordered_map<std::size_t, TinIndex> places;
        for (const std::size_t number : numbers) {
            places.emplace(number, TinIndex(surface.points.size()));
            surface.points.push_back(m_points[number].place);
        }
        for (const auto &[from, to] : m_lines.pieces) {
            const auto start = places.find(from), end = places.find(to);
            if (start == places.end() || end == places.end() || m_formerPieces.contains(std::minmax(from, to)))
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
    void addPatch(Tin tin, const BreakPieces &lines)
    {
        const PlanBox near = withSurroundings(PlanBox::around(tin.vertices), m_metre);
        std::vector<std::size_t> around;
        std::ranges::copy_if(m_present, std::back_inserter(around), [&](std::size_t number) {
            return near.meets(PlanBox::around({&m_points[number].place, 1}));
        });
        const nv_surface before = surfaceOf(around);
        m_before = before.tin();
        m_laid.emplace(indexOf(found.triangles));
        m_sameHeight = (isThinLayer(tin, around) ? thinnestLayer : sameHeight) * m_metre;
        hideIslands(tin, lines, m_metre, [this](const Corners &triangle) { return liesOnGround(triangle); });
        if (tin.shownCount() > 0)
            lay(Patch(std::move(tin), m_metre, m_sameHeight));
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
    void lay(Patch patch)
    {
        std::erase_if(m_present, [&](std::size_t number) {
            const std::optional<double> above = standOfFormer(m_points[number].place, patch);
            if (above)
                found.points.push_back({number, *above});
            return above.has_value();
        });
        const auto formerLines = findFormerLines(patch);
        if (found.points.empty() && found.pieces.empty())
            return;
        // Outside the patch, a line that runs into it is still an edge of the ground.
        const auto isBesideLine = [&](const Corners &triangle) {
            for (std::size_t i = 0; i < 3; ++i)
                for (const auto &[from, to] : formerLines)
                    if (distanceToSegment(triangle[i], from, to) < 0.01 * m_metre
                        && distanceToSegment(triangle[(i + 1) % 3], from, to) < 0.01 * m_metre)
                        return !standOfFormer(triangle[(i + 2) % 3], patch);
            return false;
        };
        Triangles older;
        for (const Corners &triangle : m_before ? shownTriangles(*m_before) : Triangles())
            if (const Patch::Meeting meeting = patch.meeting(triangle);
                meeting == Patch::EndsAtWall || (meeting != Patch::Apart && isBesideLine(triangle)))
                older.push_back(triangle);
        Triangles &laid = found.triangles;
        older = outside(older, laid);
        std::erase_if(laid, [&](const Corners &triangle) { return patch.meeting(triangle) == Patch::IsBank; });
        laid.insert(laid.end(), older.begin(), older.end());
        laid = outside(laid, patch.triangles());
        laid.insert(laid.end(), patch.triangles().begin(), patch.triangles().end());
    }
    std::vector<std::array<PntXYZ, 2>> findFormerLines(Patch &patch)
    {
        std::vector<std::array<PntXYZ, 2>> former;
        const std::set<std::size_t> present(m_present.begin(), m_present.end());
        for (const auto &[from, to] : m_lines.pieces) {
            const std::pair<std::size_t, std::size_t> ends = std::minmax(from, to);
            if (!present.contains(from) || !present.contains(to) || m_formerPieces.contains(ends))
                continue;
            const std::vector<PntXYZ> course = courseOf(from, to);
            const auto isUnder = [&](const PntXYZ &start, const PntXYZ &end) { return patch.liesUnder(start, end); };
            if (std::ranges::adjacent_find(course, isUnder) == course.end())
                continue;
            m_formerPieces.insert(ends);
            found.pieces.push_back({ends.first, ends.second});
            for (std::size_t i = 1; i < course.size(); ++i)
                former.push_back({course[i - 1], course[i]});
        }
        return former;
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
            if (isDefined(behind) ? std::abs(behind - place.z) <= m_sameHeight
                                  : std::abs(at(beside->edge) - place.z) > dist(beside->edge, place) * steepest)
                return std::nullopt;
            height = beside->edge.z;
        }
        return patch.isOff(height, place) ? std::optional(place.z - height) : std::nullopt;
    }
    /// As the ground was before.
    double at(const PntXYZ &place)
    {
        m_laid->find(PlanBox::around({&place, 1}), m_found);
        for (const TinIndex number : m_found)
            if (const Corners &triangle = found.triangles[number]; !partWithin({place}, triangle).empty())
                return planeAt(triangle, place);
        return m_before ? m_walker.elevationAt(*m_before, place.x, place.y) : undefined;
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
