#include "survey/surfaces/formerground.h"

#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/records/surfacerecord.h"
#include "survey/surfaces/nearestplaces.h"

#include <algorithm>
#include <numeric>
#include <set>

namespace {

constexpr double leastMetres = 0.15; // by which the ground has changed: more than a kerb is high

class Sheet {
public:
    Sheet(std::vector<PntXYZ> places, const KeepGoing &keepGoing)
    {
        m_surface.points = std::move(places);
        nv_tin_build(m_surface, {}, keepGoing);
    }
    double at(double x, double y) { return m_surface.tin() ? m_walker.elevationAt(*m_surface.tin(), x, y) : undefined; }
    /// Not at its edge, such as on the wall of a pit.
    bool reachesAround(const PntXYZ &place, double far)
    {
        return isDefined(at(place.x - far, place.y) + at(place.x + far, place.y) + at(place.x, place.y - far)
            + at(place.x, place.y + far));
    }
    /// Somewhere on the surface, so far from this place at its edge.
    std::optional<PntXYZ> placeBeside(const PntXYZ &place, double far)
    {
        for (const auto &[east, north] : {std::pair(far, 0.), {-far, 0.}, {0., far}, {0., -far}})
            if (const double z = at(place.x + east, place.y + north); isDefined(z))
                return PntXYZ(place.x + east, place.y + north, z);
        return std::nullopt;
    }
    TinIndex triangleAround(const PntXYZ &place)
    {
        at(place.x, place.y);
        return m_walker.triangle();
    }
    std::array<PntXYZ, 3> cornersAround(const PntXYZ &place)
    {
        return m_surface.tin()->triangle(triangleAround(place));
    }
    /// The region in which each triangle lies, if any. A region begins at one of these triangles, and goes on to the
    /// next where a corner that both have has changed, but not into long ones: they span what nobody measured.
    std::vector<std::size_t> regions(
        const std::vector<TinIndex> &begins, const std::function<bool(const PntXYZ &)> &hasChanged) const
    {
        const Tin &tin = *m_surface.tin();
        const double tooLong = 4 * usualSideSquared();
        std::vector<std::size_t> regions(tin.triangleCount(), noRegion);
        for (std::size_t region = 0; region < begins.size(); ++region) {
            std::vector<TinIndex> reached;
            const auto reach = [&](TinIndex triangle) {
                if (regions[triangle] == noRegion)
                    reached.push_back(triangle);
                regions[triangle] = std::min(regions[triangle], region);
            };
            reach(begins[region]);
            for (std::size_t i = 0; i < reached.size(); ++i)
                for (TinIndex edge = 3 * reached[i]; edge < 3 * reached[i] + 3; ++edge)
                    if (const TinIndex twin = tin.twins[edge]; twin != noTinIndex
                        && longestSideSquared(twin / 3) < tooLong
                        && (hasChanged(tin.start(edge)) || hasChanged(tin.start(twin))))
                        reach(twin / 3);
        }
        return regions;
    }
    static constexpr std::size_t noRegion = std::size_t(-1);

private:
    double longestSideSquared(TinIndex triangle) const
    {
        const auto [a, b, c] = m_surface.tin()->triangle(triangle);
        return std::max({planDistanceSquared(a, b), planDistanceSquared(b, c), planDistanceSquared(c, a)});
    }
    double usualSideSquared() const
    {
        std::vector<double> sides;
        for (TinIndex triangle = 0; triangle < m_surface.tin()->triangleCount(); ++triangle)
            sides.push_back(longestSideSquared(triangle));
        const auto middle = sides.begin() + std::ptrdiff_t(sides.size() / 2);
        std::ranges::nth_element(sides, middle);
        return *middle;
    }

    nv_surface m_surface;
    TinWalker m_walker;
};

/// A point of the ground as it is so far.
struct Present {
    std::size_t number;
    PntXYZ place;
};

/// A former point, perhaps, and how far it lies above or below what was measured since.
struct Doubtful {
    std::size_t number;
    PntXYZ place;
    double above;
    bool mayBeFormer; // the ground has moved away from it
    bool isFormer; // and about as far as that
    bool isAmongChanges; // or it has moved as far up here and down there, as on the side of an old ditch
    TinIndex triangle; // of what was measured since
};

/// Rough ground lies above its points on hills and below them in hollows, whichever were measured first. Then few of
/// the doubtful points around seem to be former ones, and none lies much farther off than the others.
std::vector<const Doubtful *> surelyFormer(
    const std::vector<Doubtful> &doubtful, bool Doubtful::*isFormer, double least)
{
    constexpr std::size_t enough = 8;
    constexpr double most = 0.75, far = 5;
    std::vector<PntXYZ> places;
    for (const Doubtful &point : doubtful)
        places.emplace_back(point.place.x, point.place.y, double(places.size()));
    const NearestPlaces all(places);
    std::vector<const Doubtful *> sure;
    for (std::size_t i = 0; i < doubtful.size(); ++i) {
        if (!(doubtful.size() > 1 ? doubtful[i].mayBeFormer : doubtful[i].*isFormer))
            continue;
        double others = 0, squares = 0;
        const auto around = all.to(places[i], enough);
        for (const NearestPlaces::Near &near : around)
            if (const Doubtful &other = doubtful[std::size_t(near.place.z)]; !(other.*isFormer)) {
                ++others;
                squares += other.above * other.above;
            }
        if (others <= (1 - most) * double(around.size())
            || (doubtful[i].*isFormer
                && std::abs(doubtful[i].above) > far * std::max(least, std::sqrt(squares / others))))
            sure.push_back(&doubtful[i]);
    }
    return sure;
}

std::vector<PntXYZ> placesOf(const std::vector<Present> &points)
{
    std::vector<PntXYZ> places;
    std::ranges::transform(points, std::back_inserter(places), &Present::place);
    return places;
}

/// The ground as it was before a day's work, and what that makes of it.
class Day {
public:
    Day(std::vector<Present> before, const std::vector<Present> &measured, double metre, const KeepGoing &keepGoing)
        : m_before(std::move(before)),
          m_least(leastMetres * metre),
          m_edge(0.25 * metre),
          m_was(placesOf(m_before), keepGoing),
          m_is(placesOf(measured), keepGoing)
    {
    }
    std::vector<std::size_t> former()
    {
        constexpr double part = 0.4;
        const std::vector<PntXYZ> places = placesOf(m_before);
        std::vector<TinIndex> neighbours(places.size()); // one behind the other: the way to the next is short
        std::iota(neighbours.begin(), neighbours.end(), TinIndex(0));
        sortAlongHilbertCurve(places, neighbours);
        std::vector<Doubtful> doubtful;
        std::vector<Within> within;
        for (const TinIndex i : neighbours) {
            const Present &point = m_before[i];
            if (!m_is.reachesAround(point.place, m_edge)) {
                if (const auto beside = m_is.placeBeside(point.place, m_edge); beside
                    && std::abs(point.place.z - beside->z) > m_least && !m_was.reachesAround(point.place, m_edge))
                    within.push_back({point.number, m_is.triangleAround(*beside)}); // no wall: the site ends there
                continue;
            }
            const double above = point.place.z - m_is.at(point.place.x, point.place.y);
            const TinIndex triangle = m_is.triangleAround(point.place);
            if (std::abs(above) > m_least / 3)
                within.push_back({point.number, triangle});
            const auto [rise, change] = riseAround(point.place);
            if (!isDefined(rise) || !(std::max(std::abs(above), std::abs(rise)) > m_least))
                continue;
            const bool mayBeFormer = above * rise < 0 && std::abs(above) > m_least;
            // Of a heap that has gone, a few points measured on its slopes tell a part of its height.
            doubtful.push_back(
                {point.number, point.place, above, mayBeFormer, mayBeFormer && std::abs(rise) > std::abs(above) * part,
                    mayBeFormer && change > std::abs(above) * part, triangle});
        }
        std::set<std::size_t> former = amongChanges(surelyFormer(doubtful, &Doubtful::isAmongChanges, m_least), within);
        for (const Doubtful *point : surelyFormer(doubtful, &Doubtful::isFormer, m_least))
            former.insert(point->number);
        return {former.begin(), former.end()};
    }

private:
    /// A point that is off the ground measured since, and the triangle of that in which it lies.
    struct Within {
        std::size_t number;
        TinIndex triangle;
    };
    /// Where several points are surely former ones, so are all that lie off the ground as far as it has changed there:
    /// the rest would look like the whole. Rough ground has single ones among many.
    std::set<std::size_t> amongChanges(const std::vector<const Doubtful *> &sure, const std::vector<Within> &within)
    {
        constexpr std::size_t fewest = 5, mostForEach = 10;
        std::set<std::size_t> former;
        if (sure.size() < fewest)
            return former;
        std::vector<TinIndex> begins;
        std::ranges::transform(sure, std::back_inserter(begins), &Doubtful::triangle);
        const std::vector<std::size_t> regions = m_is.regions(begins,
            [this](const PntXYZ &corner) { return std::abs(corner.z - m_was.at(corner.x, corner.y)) > m_least; });
        std::vector<std::size_t> sureIn(begins.size()), allIn(begins.size());
        for (const TinIndex begin : begins)
            ++sureIn[regions[begin]];
        const auto regionOf = [&regions](const Within &point) { return regions[point.triangle]; };
        for (const Within &point : within)
            if (regionOf(point) != Sheet::noRegion)
                ++allIn[regionOf(point)];
        for (const Within &point : within)
            if (const std::size_t region = regionOf(point);
                region != Sheet::noRegion && sureIn[region] >= fewest && allIn[region] <= mostForEach * sureIn[region])
                former.insert(point.number);
        return former;
    }
    /// By which the ground has risen there, as the measured corners around the place tell, and by which it has changed,
    /// up or down.
    std::pair<double, double> riseAround(const PntXYZ &place)
    {
        const std::array<PntXYZ, 3> corners = m_is.cornersAround(place);
        double sum = 0, changes = 0, weights = 0;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const double rise = corners[i].z - m_was.at(corners[i].x, corners[i].y);
            const double weight = orientation(place, corners[(i + 1) % 3], corners[(i + 2) % 3]);
            if (isDefined(rise) && weight > 0) {
                sum += weight * rise;
                changes += weight * std::abs(rise);
                weights += weight;
            }
        }
        return weights > 0 ? std::pair(sum / weights, changes / weights) : std::pair(undefined, undefined);
    }

    std::vector<Present> m_before;
    double m_least, m_edge;
    Sheet m_was, m_is;
};

/// What lies near these points: a day's work mostly covers a part of the site.
std::vector<Present> around(const std::vector<Present> &measured, const std::vector<Present> &ground, double metre)
{
    constexpr double farthestApart = 100; // metres between points of the ground
    PlanBox box;
    for (const Present &point : measured)
        box.add(point.place);
    const double beside = box.longerSide() / 4 + farthestApart * metre;
    std::vector<Present> near;
    std::ranges::copy_if(ground, std::back_inserter(near), [&](const Present &point) {
        const auto &[x, y, z] = point.place;
        return x > box.west - beside && x < box.east + beside && y > box.south - beside && y < box.north + beside;
    });
    return near;
}

} // namespace

std::vector<std::size_t> formerGround(
    const std::vector<DatedGround> &points, double metre, qint64 settled, const KeepGoing &keepGoing)
{
    std::vector<std::size_t> order(points.size()), former;
    std::iota(order.begin(), order.end(), std::size_t(0));
    std::ranges::stable_sort(order, {}, [&points](std::size_t i) { return points[i].hour; });
    std::vector<bool> isFormer(points.size());
    std::vector<Present> ground;
    const auto hourOf = [&](std::size_t i) { return points[order[i]].hour; };
    const auto leave = [&](const std::vector<std::size_t> &numbers) {
        for (const std::size_t number : numbers)
            isFormer[number] = true;
        former.insert(former.end(), numbers.begin(), numbers.end());
        std::erase_if(ground, [&isFormer](const Present &point) { return isFormer[point.number]; });
    };
    for (std::size_t from = 0, to = 0; from < order.size(); from = to) {
        for (to = from + 1; to < order.size() && hourOf(to) <= hourOf(to - 1) + 1; ++to) {
        }
        std::vector<Present> measured, listed;
        for (std::size_t i = from; i < to; ++i)
            (points[order[i]].isMeasured ? measured : listed).push_back({order[i], points[order[i]].place});
        if (!ground.empty() && hourOf(from) > settled) {
            leave(Day(around(measured, ground, metre), measured, metre, keepGoing).former());
            std::vector<Present> lists; // what else was measured may be younger than this one
            std::ranges::copy_if(around(listed, ground, metre), std::back_inserter(lists),
                [&points](const Present &point) { return !points[point.number].isMeasured; });
            leave(Day(std::move(lists), listed, metre, keepGoing).former());
        }
        std::ranges::copy(measured, std::back_inserter(ground));
        std::ranges::copy(listed, std::back_inserter(ground));
    }
    return former;
}
