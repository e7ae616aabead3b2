#include "survey/surfaces/nearestplaces.h"

#include "foundation/geometry/cogocalc.h"

#include <algorithm>

NearestPlaces::NearestPlaces(std::vector<PntXYZ> places) : m_places(std::move(places))
{
    std::ranges::sort(m_places, {}, &PntXYZ::x);
}

std::vector<NearestPlaces::Near> NearestPlaces::to(const PntXYZ &place, std::size_t enough) const
{
    std::vector<Near> nearest;
    const auto take = [&](const PntXYZ &each) {
        if (each.x == place.x && each.y == place.y && each.z == place.z)
            return; // the point itself
        const Near found{dist(each, place), each};
        nearest.insert(std::ranges::upper_bound(nearest, found.away, {}, &Near::away), found);
        if (nearest.size() > enough)
            nearest.pop_back();
    };
    const auto mayBeNearer = [&](const PntXYZ &each) {
        return nearest.size() < enough || std::abs(each.x - place.x) < nearest.back().away;
    };
    const auto middle = std::ranges::lower_bound(m_places, place.x, {}, &PntXYZ::x);
    for (auto east = middle; east != m_places.end() && mayBeNearer(*east); ++east)
        take(*east);
    for (auto west = middle; west != m_places.begin() && mayBeNearer(*std::prev(west)); --west)
        take(*std::prev(west));
    return nearest;
}
