#include "survey/surfaces/formerground.h"

#include "surface/engine/predicates.h"
#include "surface/engine/spatialorder.h"
#include "surface/records/surfacerecord.h"
#include "survey/surfaces/nearestplaces.h"

#include <algorithm>
#include <numeric>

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
    std::array<PntXYZ, 3> cornersAround(const PntXYZ &place)
    {
        at(place.x, place.y);
        return m_surface.tin()->triangle(m_walker.triangle());
    }

private:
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
};

/// Rough ground lies above its points on hills and below them in hollows, whichever were measured first. Then few of
/// the doubtful points around seem to be former ones, and none lies much farther off than the others.
std::vector<std::size_t> surelyFormer(const std::vector<Doubtful> &doubtful, double least)
{
    constexpr std::size_t enough = 8;
    constexpr double most = 0.75, far = 5;
    std::vector<PntXYZ> places;
    for (const Doubtful &point : doubtful)
        places.emplace_back(point.place.x, point.place.y, double(places.size()));
    const NearestPlaces all(places);
    std::vector<std::size_t> sure;
    for (std::size_t i = 0; i < doubtful.size(); ++i) {
        if (!(doubtful.size() > 1 ? doubtful[i].mayBeFormer : doubtful[i].isFormer))
            continue;
        double others = 0, squares = 0;
        const auto around = all.to(places[i], enough);
        for (const NearestPlaces::Near &near : around)
            if (const Doubtful &other = doubtful[std::size_t(near.place.z)]; !other.isFormer) {
                ++others;
                squares += other.above * other.above;
            }
        if (others <= (1 - most) * double(around.size())
            || (doubtful[i].isFormer
                && std::abs(doubtful[i].above) > far * std::max(least, std::sqrt(squares / others))))
            sure.push_back(doubtful[i].number);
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
        for (const TinIndex i : neighbours) {
            const Present &point = m_before[i];
            const double above = point.place.z - m_is.at(point.place.x, point.place.y);
            const double rise = isDefined(above) ? riseAround(point.place) : undefined;
            if (!isDefined(rise) || !(std::max(std::abs(above), std::abs(rise)) > m_least)
                || !m_is.reachesAround(point.place, m_edge))
                continue;
            const bool mayBeFormer = above * rise < 0 && std::abs(above) > m_least;
            // Of a heap that has gone, a few points measured on its slopes tell a part of its height.
            doubtful.push_back({point.number, point.place, above, mayBeFormer,
                mayBeFormer && std::abs(rise) > std::abs(above) * part});
        }
        return surelyFormer(doubtful, m_least);
    }

private:
    /// By which the ground has risen there, as the measured corners around the place tell.
    double riseAround(const PntXYZ &place)
    {
        const std::array<PntXYZ, 3> corners = m_is.cornersAround(place);
        double sum = 0, weights = 0;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const double rise = corners[i].z - m_was.at(corners[i].x, corners[i].y);
            const double weight = orientation(place, corners[(i + 1) % 3], corners[(i + 2) % 3]);
            if (isDefined(rise) && weight > 0) {
                sum += weight * rise;
                weights += weight;
            }
        }
        return weights > 0 ? sum / weights : undefined;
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
