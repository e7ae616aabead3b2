#include "survey/surfaces/measuredground.h"

#include <Eigen/Dense>

#include <algorithm>
#include <numbers>

MeasuredGround::MeasuredGround(std::vector<PntXYZ> measured, std::vector<PntXYZ> known, double metre)
    : m_metre(metre),
      m_isMeasured(!measured.empty()),
      m_isMostlyMeasured(measured.size() >= known.size()),
      m_places(m_isMeasured ? std::move(measured) : std::move(known))
{
}

bool MeasuredGround::isFarFrom(const PntXYZ &place) const
{
    constexpr double steepest = 0.8, leastMetres = 2;
    const std::vector<NearestPlaces::Near> around = m_places.to(place, 5);
    const auto steep = std::ranges::count_if(around, [&](const NearestPlaces::Near &near) {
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
    const auto around = m_isMostlyMeasured ? m_places.to(place, enough) : std::vector<NearestPlaces::Near>();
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
