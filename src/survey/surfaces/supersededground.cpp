#include "survey/surfaces/supersededground.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/segmentdistance.h"
#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/engine/triangulation.h"
#include "surface/engine/volumes.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <set>

namespace {

using Edge = std::array<PntXYZ, 2>;

/// In metres. Nobody measures a section again at quite the same place.
constexpr double sectionsApart = 1.25;

/// Hides what only lies between the straight outline and points a little farther in, such as a crest between two feet
/// of a heap. Answers the edges that have no ground on either side then, such as the whole bed of a ditch.
std::vector<Edge> straighten(Tin &tin, double little)
{
    const double longest = longestSide(tin);
    std::vector<Edge> alone;
    std::vector<TinIndex> open = outlineOf(tin);
    while (!open.empty()) {
        const TinIndex edge = open.back();
        open.pop_back();
        const PntXYZ &from = tin.start(edge), &to = tin.start(nextEdge(edge));
        if (tin.hidden[edge / 3]) {
            if (planDistanceSquared(from, to) <= longest * longest)
                alone.push_back({from, to});
        } else if (distanceToSegment(tin.start(previousEdge(edge)), from, to) < little) {
            tin.hidden[edge / 3] = Tin::tooLong;
            for (const TinIndex inner : {nextEdge(edge), previousEdge(edge)})
                open.push_back(tin.twins[inner] == noTinIndex ? inner : tin.twins[inner]);
        }
    }
    return alone;
}

/// Where ground was measured, as far as these triangles are shown.
class MeasuredArea {
public:
    /// Also so far beside the points: the bed of a ditch is never measured on quite the same line.
    MeasuredArea(
        const std::vector<PntXYZ> &points, double beside, Tin (*measured)(const Tin &), const KeepGoing &keepGoing)
        : m_beside(beside)
    {
        if (auto built = triangulate({.points = points}, keepGoing)) {
            for (const TinIndex edge : outlineOf(built->tin))
                m_hull.push_back({built->tin.start(edge), built->tin.start(nextEdge(edge))});
            m_outline = straighten(built->tin, beside);
            m_tin = measured(built->tin);
        }
        for (const TinIndex edge : outlineOf(m_tin))
            m_outline.push_back({m_tin.start(edge), m_tin.start(nextEdge(edge))});
        for (const Edge &edge : m_outline)
            m_widest = std::max(m_widest, std::abs(edge[1].x - edge[0].x));
        std::ranges::sort(m_outline, {}, westOf);
    }
    /// Undefined beside it.
    double at(const PntXYZ &place) { return m_walker.elevationAt(m_tin, place.x, place.y); }
    /// Whether its points lie all around a place.
    bool surrounds(const PntXYZ &place) const
    {
        return std::ranges::all_of(
            m_hull, [&place](const Edge &edge) { return orientation(edge[0], edge[1], place) >= 0; });
    }
    /// The nearest place on its outline, if that is beside this one.
    std::optional<PntXYZ> edgeBeside(const PntXYZ &place) const
    {
        const auto from = std::ranges::lower_bound(m_outline, place.x - m_beside - m_widest, {}, westOf);
        const auto to = std::ranges::upper_bound(m_outline, place.x + m_beside, {}, westOf);
        std::optional<PntXYZ> nearest;
        double least = m_beside;
        for (const auto &[start, end] : std::ranges::subrange(from, to)) {
            PntXYZ on = nearestOnSegment(place, start, end);
            if (const double away = dist(place, on); away < least) {
                on.z = std::lerp(start.z, end.z, dist(start, on) / dist(start, end));
                least = away;
                nearest = on;
            }
        }
        return nearest;
    }

private:
    static double westOf(const Edge &edge) { return std::min(edge[0].x, edge[1].x); }

    double m_beside;
    Tin m_tin;
    std::vector<Edge> m_hull;
    std::vector<Edge> m_outline; // from west to east
    double m_widest = 0;
    TinWalker m_walker;
};

/// What was measured without a longer pause, or came in a list meanwhile.
struct Session {
    std::vector<std::size_t> numbers;
    std::vector<PntXYZ> places;
    bool isMeasured;
    qint64 second = 0; // of the last one
    PlanBox box = {};
    std::optional<MeasuredArea> area = {}; // once an older session lies there, too
};

class Search {
public:
    Search(const std::vector<DatedGround> &points, double metre, const KeepGoing &keepGoing)
        : m_points(points),
          m_metre(metre),
          m_beside(sectionsApart * metre),
          m_keepGoing(keepGoing)
    {
    }
    /// From the last one back.
    void take(Session session)
    {
        const auto [west, south, east, north] = PlanBox::around(session.places);
        session.box = {west - m_beside, south - m_beside, east + m_beside, north + m_beside};
        m_before.reset();
        std::vector<PntXYZ> around;
        int sessionsAround = 0;
        for (Session &later : m_later) {
            if (!later.box.meets(session.box))
                continue;
            if (!later.area)
                later.area.emplace(
                    later.places, m_beside, [](const Tin &tin) { return withoutBridges(tin); }, m_keepGoing);
            if (!tellsOf(later, session))
                continue;
            takeWithin(*later.area, session);
            around.insert(around.end(), later.places.begin(), later.places.end());
            ++sessionsAround;
        }
        if (sessionsAround > 1 && !session.numbers.empty()) { // also between two that lie side by side
            MeasuredArea together(around, m_beside, withoutLongSides, m_keepGoing);
            takeWithin(together, session);
        }
        m_later.push_back(std::move(session));
    }
    const std::vector<std::size_t> &found() const { return m_superseded; }

private:
    void takeWithin(MeasuredArea &area, Session &session)
    {
        const auto within = std::ranges::partition(session.numbers, [&](std::size_t number) {
            const PntXYZ &place = m_points[number].place;
            const auto edge = isDefined(area.at(place)) ? place : area.edgeBeside(place);
            return !edge || (!area.surrounds(place) && isRim(place, *edge, session));
        });
        m_superseded.insert(m_superseded.end(), within.begin(), within.end());
        session.numbers.erase(within.begin(), within.end());
    }
    /// Of a pit whose floor was measured again without it: behind a rim the old ground goes on.
    bool isRim(const PntXYZ &place, const PntXYZ &edge, const Session &session)
    {
        constexpr double behind = 1, leastMetres = 0.15, part = 0.3; // of its height: the ground may slope
        const double above = std::abs(place.z - edge.z), step = behind * m_metre / dist(place, edge);
        if (above < leastMetres * m_metre)
            return false;
        if (!m_before)
            m_before = groundUntil(session.second, session.box);
        const double there = TinWalker().elevationAt(
            *m_before, place.x + (place.x - edge.x) * step, place.y + (place.y - edge.y) * step);
        return std::abs(there - place.z) <= std::max(leastMetres * m_metre, part * above);
    }
    Tin groundUntil(qint64 second, const PlanBox &box) const
    {
        const PlanBox near = withSurroundings(box, m_metre);
        std::vector<PntXYZ> places;
        for (const DatedGround &point : m_points)
            if (point.second <= second && near.meets(PlanBox::around({&point.place, 1})))
                places.push_back(point.place);
        auto built = triangulate({.points = places}, m_keepGoing);
        return built ? std::move(built->tin) : Tin();
    }
    /// A list may be older than its day. It tells of measured ground only where nearly all of that lies above it, or
    /// nearly all below.
    bool tellsOf(Session &later, const Session &session) const
    {
        constexpr double leastMetres = 0.08, nearlyAll = 0.9;
        if (later.isMeasured || !session.isMeasured)
            return true;
        double above = 0, below = 0, all = 0;
        for (const PntXYZ &place : session.places)
            if (const double rise = place.z - later.area->at(place); isDefined(rise)) {
                above += rise >= leastMetres * m_metre;
                below += rise <= -leastMetres * m_metre;
                ++all;
            }
        return std::max(above, below) > nearlyAll * all;
    }

    const std::vector<DatedGround> &m_points;
    double m_metre, m_beside;
    const KeepGoing &m_keepGoing;
    std::optional<Tin> m_before; // all that was measured until the session in hand, once somebody asks for it
    std::vector<std::size_t> m_superseded;
    std::vector<Session> m_later;
};

} // namespace

std::vector<std::size_t> supersededGround(
    const std::vector<DatedGround> &points, double metre, const KeepGoing &keepGoing)
{
    Search search(points, metre, keepGoing);
    for (const std::vector<std::size_t> &numbers : sessionsOf(points) | std::views::reverse) {
        Session measured{.isMeasured = true}, listed{.isMeasured = false};
        for (const std::size_t number : numbers) {
            Session &session = points[number].isMeasured ? measured : listed;
            session.numbers.push_back(number);
            session.places.push_back(points[number].place);
            session.second = points[number].second;
        }
        for (Session *session : {&measured, &listed}) // a list that came just before is older than what it is used for
            if (!session->numbers.empty())
                search.take(std::move(*session));
    }
    return search.found();
}
