#include "survey/surfaces/unsureground.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/cutout.h"
#include "surface/engine/predicates.h"
#include "survey/surfaces/groundsheet.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

constexpr double sameHeight = 0.04, sameEdge = 0.05; // metres: nobody measures an edge again at quite the same place

/// Of the ground, when a point was measured.
struct Change {
    double height = 0;
    bool isKnown = false; // else nothing was measured there before
    double lowest = 0, highest = 0; // right beside a wall, it may be any of these
    /// Upwards or downwards it is so large at least.
    double least(bool isUp) const
    {
        const double from = isUp ? lowest : -highest, to = isUp ? highest : -lowest;
        return from > 0 ? from : std::max(to, 0.);
    }
};

/// A vertex of the triangles.
struct Corner {
    std::array<std::size_t, 2> ends; // of the line on which it lies; of a point, that twice
    std::size_t session;
    Change change;
    double lost = 0; // by so much a point lies above it that was measured there, too, but is no corner
    bool isPoint() const { return ends[0] == ends[1]; }
};

double areaOf(std::span<const PntXYZ> ring)
{
    double twice = 0;
    for (std::size_t i = 2; i < ring.size(); ++i)
        twice += orientation(ring[0], ring[i - 1], ring[i]);
    return std::abs(twice) / 2;
}

/// As far as the ground has changed.
double limited(double step, const Change &change)
{
    return std::copysign(std::min(std::abs(step), std::abs(change.height)), step);
}

void takeLarger(double &off, double other)
{
    if (std::abs(other) > std::abs(off))
        off = other;
}

class Triangles {
public:
    Triangles(const std::vector<DatedGround> &points, const GroundLines &lines, const nv_surface &counted,
        std::span<const PntXYZ> boundary, double metre, const KeepGoing &keepGoing)
        : m_points(points),
          m_lines(lines),
          m_counted(counted),
          m_tin(*counted.tin()),
          m_metre(metre),
          m_keepGoing(keepGoing),
          m_sessions(sessionsOf(points)),
          m_sessionOf(points.size()),
          m_changes(points.size()),
          m_corners(m_tin.vertices.size()),
          m_raised(m_tin.vertices.size())
    {
        for (std::size_t session = 0; session < m_sessions.size(); ++session)
            for (const std::size_t number : m_sessions[session])
                m_sessionOf[number] = session;
        if (m_sessions.size() > 1)
            findWithin({boundary.begin(), boundary.end()});
    }
    UnsureGround unsure()
    {
        constexpr double notable = 0.01; // part of the area
        if (m_within.empty())
            return {};
        findChanges();
        findCorners();
        m_lists = neighbourLists(m_tin);
        for (const auto &[triangle, area] : m_within)
            compare(triangle, area);
        for (const auto &[triangle, area] : m_within)
            addIsland(triangle, area);
        m_found.volume = std::max(std::abs(m_allRaised), std::abs(m_allKept));
        restore();
        m_found.hasUnknown = m_unknownArea > notable * m_area;
        nameOlder();
        return std::move(m_found);
    }

private:
    void findWithin(const std::vector<PntXYZ> &ring)
    {
        const PlanBox box = PlanBox::around(ring);
        for (TinIndex triangle = 0; triangle < m_tin.triangleCount(); ++triangle) {
            const Corners corners = m_tin.triangle(triangle);
            if (m_tin.hidden[triangle] || (!ring.empty() && !box.meets(PlanBox::around(corners))))
                continue;
            if (const double area = ring.empty() ? areaOf(corners) : areaOf(partWithin(ring, corners)); area > 0)
                m_within.emplace_back(triangle, area);
        }
        std::vector<bool> isWithin(m_tin.vertices.size());
        for (const auto &[triangle, area] : m_within)
            for (const TinIndex vertex : m_tin.face(triangle))
                isWithin[vertex] = true;
        for (TinIndex triangle = 0; triangle < m_tin.triangleCount(); ++triangle)
            if (!m_tin.hidden[triangle]
                && std::ranges::any_of(m_tin.face(triangle), [&](TinIndex vertex) { return isWithin[vertex]; }))
                m_reach.add(PlanBox::around(m_tin.triangle(triangle)));
    }
    /// Session by session, beside the ground as it was known then.
    void findChanges()
    {
        for (const auto &[from, to] : m_lines.pieces) {
            m_pieces.emplace(from, to);
            m_pieces.emplace(to, from);
        }
        const PlanBox near = withSurroundings(m_reach, m_metre);
        std::vector<PresentGround> present;
        for (std::size_t session = 0; session < m_sessions.size(); ++session) {
            std::vector<PresentGround> measured;
            for (const std::size_t number : m_sessions[session])
                if (const PntXYZ &place = m_points[number].place; near.meets(PlanBox::around({&place, 1})))
                    measured.push_back({number, session, place});
            if (!present.empty()
                && std::ranges::any_of(measured, [this](const auto &point) { return isNear(point.place); }))
                compareWithBefore(present, measured);
            present.insert(present.end(), measured.begin(), measured.end());
            m_outlines.emplace_back(std::move(measured));
        }
    }
    void compareWithBefore(std::vector<PresentGround> &present, const std::vector<PresentGround> &measured)
    {
        GroundSheet was(present, m_pieces, m_keepGoing);
        was.leaveOutBridges();
        for (const PresentGround &point : measured)
            if (isNear(point.place))
                m_changes[point.number] = changeAt(point.place, was);
        std::vector<PresentGround> untouched;
        std::ranges::copy_if(
            present, std::back_inserter(untouched), [this](const PresentGround &point) { return !hasChanged(point); });
        if (untouched.size() == present.size()) // that is what it was compared with
            untouched.clear();
        GroundSheet ground(untouched, m_pieces, m_keepGoing);
        takeBackEdges(present, measured, ground);
        eraseFormer(present, measured, ground);
    }
    bool hasChanged(const PresentGround &point) const
    {
        return std::abs(m_changes[point.number].height) > sameHeight * m_metre;
    }
    /// The edge of a pit may be measured after its bottom. It lies on the ground that was never touched, though the
    /// triangles between that and the bottom run below it.
    void takeBackEdges(
        const std::vector<PresentGround> &present, const std::vector<PresentGround> &measured, GroundSheet &untouched)
    {
        std::set<std::size_t> changed; // sessions
        for (const PresentGround &point : present)
            if (hasChanged(point))
                changed.insert(point.session);
        for (const PresentGround &point : measured)
            if (hasChanged(point) && std::abs(point.place.z - untouched.at(point.place)) < sameHeight * m_metre
                && std::ranges::none_of(
                    changed, [&](std::size_t session) { return m_outlines[session].reachesAround(point.place, 0); }))
                m_changes[point.number] = {.isKnown = true};
    }
    bool isNear(const PntXYZ &place) const { return m_reach.meets(PlanBox::around({&place, 1})); }
    Change changeAt(const PntXYZ &place, GroundSheet &was) const
    {
        const double beside = sameEdge * m_metre;
        std::vector<double> changes;
        for (const auto &[east, north] : {std::pair(0, 0), {1, 0}, {0, 1}, {-1, 0}, {0, -1}})
            if (const double z = was.at({place.x + east * beside, place.y + north * beside}); isDefined(z))
                changes.push_back(place.z - z);
        if (changes.empty())
            return {};
        const auto [lowest, highest] = std::ranges::minmax(changes);
        const auto [least, most] = std::ranges::minmax(changes, {}, [](double change) { return std::abs(change); });
        return {std::abs(least) > sameHeight * m_metre ? most : least, true, lowest, highest};
    }
    /// What the surveyor has left out was ground until something else was measured there. That may have changed far
    /// less, such as a trench that was dug a little deeper around a lawn.
    void eraseFormer(
        std::vector<PresentGround> &present, const std::vector<PresentGround> &measured, GroundSheet &untouched)
    {
        const auto isLeftOut = [this](const PresentGround &point) { return m_points[point.number].isLeftOut; };
        if (std::ranges::none_of(present, isLeftOut))
            return;
        constexpr double most = 3;
        const double same = sameEdge * m_metre;
        std::map<std::pair<double, double>, Change> changes;
        for (const auto &[number, session, place] : measured)
            changes[{place.x, place.y}] = m_changes[number];
        GroundSheet is(measured, m_pieces, m_keepGoing);
        std::erase_if(present, [&](const PresentGround &point) {
            const GroundSheet::Stand stand = isLeftOut(point) ? is.standOf(point.place) : GroundSheet::Stand();
            if (!(std::abs(stand.above) > same))
                return false;
            double least = std::numeric_limits<double>::infinity(), change = 0;
            for (const PntXYZ &corner : is.corners(stand.triangle)) {
                const Change &each = changes[{corner.x, corner.y}];
                // Where a fill ends on the slopes of its pit, the ground may have stayed.
                least = std::min(least, stand.above < 0 ? each.lowest : -each.highest);
                change = std::max(change, each.least(stand.above < 0));
            }
            const double now = point.place.z - stand.above;
            if (least > 2 * same && std::abs(stand.above) > most * change
                && !(std::abs(now - untouched.at(point.place)) < same)) // else it is as it was at first
                m_found.leftOut.push_back(point.number);
            return true;
        });
    }
    void findCorners()
    {
        std::map<std::array<double, 3>, std::size_t> numbers;
        for (std::size_t i = 0; i < m_points.size(); ++i)
            if (const auto &[x, y, z] = m_points[i].place; !m_points[i].isLeftOut && isNear(m_points[i].place))
                numbers.emplace(std::array{x, y, z}, i);
        for (std::size_t i = 0; i < m_counted.points.size(); ++i) {
            const PntXYZ &place = m_counted.points[i];
            const TinIndex vertex = m_counted.triangulation->vertexOfPoint[i];
            const auto found = isNear(place) ? numbers.find({place.x, place.y, place.z}) : numbers.end();
            if (vertex == noTinIndex || found == numbers.end())
                continue;
            const std::size_t number = found->second;
            const double off = place.z - m_tin.vertices[vertex].z;
            std::optional<Corner> &corner = m_corners[vertex];
            double lost = corner ? corner->lost : 0;
            takeLarger(lost, limited(off, m_changes[number]));
            if (!corner || off == 0)
                corner = {{number, number}, m_sessionOf[number], m_changes[number]};
            corner->lost = lost;
        }
        findCrossings();
    }
    /// The rest are corners where lines cross, and those of arcs.
    void findCrossings()
    {
        const double beside = 0.002 * m_metre;
        std::vector<std::vector<PntXYZ>> courses;
        std::vector<PlanBox> boxes;
        for (const auto &[from, to] : m_lines.pieces) {
            std::vector<PntXYZ> &course = courses.emplace_back(m_lines.courseOf(from, to));
            if (course.empty())
                course = {m_points[from].place, m_points[to].place};
            const auto [west, south, east, north] = PlanBox::around(course);
            boxes.push_back({west - beside, south - beside, east + beside, north + beside});
        }
        const BoxIndex index(boxes);
        std::vector<TinIndex> near;
        for (std::size_t i = 0; i < m_corners.size(); ++i) {
            const PntXYZ &vertex = m_tin.vertices[i];
            if (m_corners[i] || !isNear(vertex))
                continue;
            double least = std::numeric_limits<double>::infinity();
            index.find(PlanBox::around({&vertex, 1}), near);
            for (const TinIndex number : near) {
                const auto &[from, to] = m_lines.pieces[number];
                const double off = offCourse(courses[number], vertex, beside);
                if (m_points[from].isLeftOut || m_points[to].isLeftOut || !(off < least))
                    continue;
                least = off;
                const std::size_t newer = m_sessionOf[from] > m_sessionOf[to] ? from : to;
                m_corners[i] = {{from, to}, m_sessionOf[newer], m_changes[newer]};
            }
        }
    }
    /// In height; undefined beside it.
    static double offCourse(const std::vector<PntXYZ> &course, const PntXYZ &place, double beside)
    {
        for (std::size_t i = 1; i < course.size(); ++i)
            if (distanceToSegment(place, course[i - 1], course[i]) < beside) {
                const double part = planDistanceSquared(course[i - 1], place);
                return std::abs(place.z
                    - pointBetween(
                        course[i - 1], course[i], std::sqrt(part / planDistanceSquared(course[i - 1], course[i])))
                          .z);
            }
        return undefined;
    }

    struct Step {
        double height;
        bool isFromEdge; // of ground that goes on behind it
    };
    /// By how much a newer corner lies above the ground that goes on from an older one.
    Step stepBetween(TinIndex older, TinIndex newer) const
    {
        constexpr double steepest = 0.35;
        const PntXYZ &place = m_tin.vertices[newer];
        const auto isOlder = [&](TinIndex vertex) {
            return m_corners[vertex] && m_corners[vertex]->session < m_corners[newer]->session;
        };
        Step step{place.z - m_tin.vertices[older].z, false};
        for (TinIndex i = older == 0 ? 0 : m_lists.ends[older - 1]; i < m_lists.ends[older]; ++i) {
            const TinIndex triangle = m_lists.triangles[i];
            if (triangle == noTinIndex || m_tin.hidden[triangle] || !std::ranges::all_of(m_tin.face(triangle), isOlder))
                continue;
            const Corners corners = m_tin.triangle(triangle);
            const auto [east, north] = slopeOf(corners);
            if (std::hypot(east, north) > steepest)
                continue;
            step.isFromEdge = true;
            if (const double above = place.z - planeAt(corners, place); std::abs(above) < std::abs(step.height))
                step.height = above;
        }
        return step;
    }
    /// Whether a pit was dug from an edge that was measured before, or a heap put on its foot: so far it reaches. In
    /// ground that was measured later all around, an edge is a former one.
    bool isOwnEdge(TinIndex vertex, const Corner &newer, const Step &step) const
    {
        constexpr double part = 0.25;
        const Corner &older = *m_corners[vertex];
        return step.isFromEdge && older.isPoint() && m_pieces.contains(older.ends[0])
            && step.height * newer.change.height > 0 && newer.change.least(step.height < 0) < sameHeight * m_metre
            && std::abs(older.change.height) < part * std::abs(newer.change.height)
            && !m_outlines[newer.session].reachesAround(m_tin.vertices[vertex], sameEdge * m_metre);
    }
    void compare(TinIndex triangle, double area)
    {
        const TinFace face = m_tin.face(triangle);
        constexpr double steepestBank = 3; // else it is a wall
        const auto [a, b, c] = m_tin.triangle(triangle);
        const double narrow = 2 * areaOf(m_tin.triangle(triangle)) / std::max({dist(a, b), dist(b, c), dist(c, a)});
        bool isUnknown = false, isMixed = false;
        std::array<double, 3> raised{}, kept{}; // each corner, were the new ground there, or still the old
        for (std::size_t i = 0; i < 3; ++i) {
            if (!m_corners[face[i]])
                continue;
            const Corner &older = *m_corners[face[i]];
            m_found.moved += std::abs(older.change.height) * area / 3;
            raised[i] = older.lost;
            m_shares[older.ends] += std::abs(older.lost) * area;
            for (std::size_t k = 0; k < 3; ++k) {
                if (!m_corners[face[k]] || m_corners[face[k]]->session <= older.session)
                    continue;
                const Corner &newer = *m_corners[face[k]];
                isMixed = true;
                isUnknown |= !newer.change.isKnown;
                const Step step = stepBetween(face[i], face[k]);
                if (isOwnEdge(face[i], newer, step))
                    continue;
                const double off = limited(step.height, newer.change);
                if (narrow < std::abs(off) / steepestBank)
                    continue;
                takeLarger(raised[i], off);
                takeLarger(kept[k], -off);
                takeLarger(m_raised[face[i]], off);
                m_shares[older.ends] += std::abs(off) * area;
            }
        }
        m_area += area;
        m_found.area += isMixed ? area : 0;
        m_unknownArea += isUnknown ? area : 0;
        m_allRaised += (raised[0] + raised[1] + raised[2]) / 3 * area;
        m_allKept += (kept[0] + kept[1] + kept[2]) / 3 * area;
    }
    /// Between points that are all in doubt, such as the former top of a heap amid the present one.
    void addIsland(TinIndex triangle, double area)
    {
        const TinFace face = m_tin.face(triangle);
        const auto &first = m_corners[face[0]];
        if (std::ranges::all_of(face,
                [&](TinIndex vertex) { return m_raised[vertex] != 0 && m_corners[vertex]->session == first->session; }))
            m_allRaised += (m_raised[face[0]] + m_raised[face[1]] + m_raised[face[2]]) / 3 * area;
    }
    /// What was left out and may still be there.
    void restore()
    {
        std::map<TinIndex, double> most; // by triangle
        TinWalker walker;
        for (const std::size_t number : m_found.leftOut) {
            const PntXYZ &place = m_points[number].place;
            if (const double above = place.z - walker.elevationAt(m_tin, place.x, place.y); isDefined(above))
                takeLarger(most[walker.triangle()], above);
        }
        for (const auto &[triangle, area] : m_within)
            if (const auto found = most.find(triangle); found != most.end())
                m_found.withLeftOut += found->second * area / 3;
        m_found.withLeftOut = std::abs(m_found.withLeftOut);
    }
    void nameOlder()
    {
        constexpr std::size_t enough = 8;
        constexpr double least = 0.05; // part of the largest share
        for (const auto &[ends, share] : m_shares)
            m_found.older.push_back(ends);
        const auto shareOf = [this](const auto &ends) { return m_shares.at(ends); };
        std::ranges::sort(m_found.older, std::greater(), shareOf);
        m_found.older.resize(std::min(m_found.older.size(), enough));
        while (!m_found.older.empty() && shareOf(m_found.older.back()) <= least * shareOf(m_found.older.front()))
            m_found.older.pop_back();
    }

    const std::vector<DatedGround> &m_points;
    const GroundLines &m_lines;
    const nv_surface &m_counted;
    const Tin &m_tin;
    double m_metre;
    const KeepGoing &m_keepGoing;
    LinePieces m_pieces;
    std::vector<std::vector<std::size_t>> m_sessions;
    std::vector<std::size_t> m_sessionOf; // each point
    std::vector<Change> m_changes;
    std::vector<GroundOutline> m_outlines; // of the sessions
    std::vector<std::optional<Corner>> m_corners; // by vertex
    std::vector<double> m_raised; // the vertices, were the new ground there
    std::vector<std::pair<TinIndex, double>> m_within; // triangles, and the area that counts
    PlanBox m_reach; // of these and the next ones
    NeighbourLists m_lists;
    std::map<std::array<std::size_t, 2>, double> m_shares;
    double m_area = 0, m_unknownArea = 0;
    double m_allRaised = 0, m_allKept = 0; // volumes; rough ground lies as often above the triangles as below
    UnsureGround m_found;
};

} // namespace

UnsureGround unsureGround(const std::vector<DatedGround> &points, const GroundLines &lines, const nv_surface &counted,
    std::span<const PntXYZ> boundary, double metre, const KeepGoing &keepGoing)
{
    return counted.tin() ? Triangles(points, lines, counted, boundary, metre, keepGoing).unsure() : UnsureGround();
}
