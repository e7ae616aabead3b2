#include "survey/surfaces/measuredground.h"

#include "foundation/geometry/cogocalc.h"

#include <Eigen/Dense>

#include <algorithm>
#include <numbers>

MeasuredGround::MeasuredGround(std::vector<PntXYZ> measured, std::vector<PntXYZ> known, double metre)
    : m_metre(metre),
      m_isMeasured(!measured.empty()),
      m_isMostlyMeasured(measured.size() >= known.size()),
      m_places(m_isMeasured ? std::move(measured) : std::move(known))
{
    std::ranges::sort(m_places, {}, &PntXYZ::x);
}

bool MeasuredGround::isFarFrom(const PntXYZ &place) const
{
    constexpr double steepest = 0.8, leastMetres = 2;
    const std::vector<Near> around = nearestTo(place, 5);
    const auto steep = std::ranges::count_if(around, [&](const Near &near) {
        return std::abs(place.z - near.place.z) > std::max(leastMetres * m_metre, steepest * near.away);
    });
    return m_isMeasured ? 2 * std::size_t(steep) > around.size() : steep > 0 && std::size_t(steep) == around.size();
}

/// Else the ground there would only be a guess.
static bool isAmid(std::vector<double> directions)
{
    std::ranges::sort(directions);
    directions.push_back(directions.front() + 2 * std::numbers::pi);
    return std::ranges::adjacent_find(directions, [](double one, double next) {
        return next - one >= std::numbers::pi;
    }) == directions.end();
}

MeasuredGround::Stand MeasuredGround::standOf(const PntXYZ &place) const
{
    // A plane through the nearest points is the ground, and their distances from it tell how rough that is.
    constexpr Eigen::Index enough = 8, unknowns = 3;
    constexpr double leastMetres = 0.05, rough = 3;
    const std::vector<Near> around = m_isMostlyMeasured ? nearestTo(place, enough) : std::vector<Near>();
    if (around.size() < enough)
        return Unknown;
    Eigen::Matrix<double, enough, unknowns> places;
    Eigen::Vector<double, enough> heights;
    std::vector<double> directions;
    for (Eigen::Index i = 0; i < enough; ++i) {
        const PntXYZ &near = around[std::size_t(i)].place;
        places.row(i) << 1, near.x - place.x, near.y - place.y;
        heights[i] = near.z - place.z;
        directions.push_back(std::atan2(near.x - place.x, near.y - place.y));
    }
    if (!isAmid(std::move(directions)))
        return Unknown;
    const Eigen::Vector3d plane = places.colPivHouseholderQr().solve(heights);
    const double roughness = (heights - places * plane).norm() / std::sqrt(double(enough - unknowns));
    return std::abs(plane[0]) > std::max(leastMetres * m_metre, rough * roughness) ? Off : On;
}

std::vector<MeasuredGround::Near> MeasuredGround::nearestTo(const PntXYZ &place, std::size_t enough) const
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
