#include "foundation/geometry/slopestake.h"

#include <algorithm>
#include <cmath>

namespace {

// In metres. On a walk shorter than `shortestWalk`, the roughness of the ground hides its slope.
constexpr double step = 0.25, shortestWalk = 1, longestWalk = 3;

struct Place {
    double out, elevation;
};

/// Returns the slope of the best-fitting line, as rise over run.
double slopeThrough(const std::vector<Place> &places)
{
    double out = 0, elevation = 0, square = 0, product = 0;
    for (const Place &place : places) {
        out += place.out / double(places.size());
        elevation += place.elevation / double(places.size());
    }
    for (const Place &place : places) {
        square += (place.out - out) * (place.out - out);
        product += (place.out - out) * (place.elevation - elevation);
    }
    return product / square;
}

/// Returns the distance from the hinge at which a slope meets the ground line; undefined if it does not.
double meetingDistance(
    double hingeElevation, double slope, double groundDistance, double groundElevation, double groundSlope)
{
    const double distance = (groundElevation - groundSlope * groundDistance - hingeElevation) / (slope - groundSlope);
    return distance > 0 && isDefined(distance) ? distance : undefined;
}

} // namespace

void SlopeStaking::slopestk_activate(
    int side, const PntXYZ &hinge, double azimuth, double cutSlope, double fillSlope, double scale)
{
    if (side == 0)
        return;
    if (!(dist(m_hinge, hinge, scale) <= 0.1)) {
        m_walk.clear();
        m_groundSlope = 0;
    }
    m_isActive = true;
    m_hinge = hinge;
    m_azimuth = azimuth;
    m_cutSlope = cutSlope;
    m_fillSlope = fillSlope;
    m_scale = scale;
    computeCatch(m_walk.empty() ? PntXYZ(m_catch) : m_walk.back());
}

/// Returns the distance from the hinge along the cross section; negative on the road's side of the hinge.
double SlopeStaking::distanceOut(const PntXYZ &position) const
{
    const double radians = degToRad(m_azimuth);
    return (std::sin(radians) * (position.x - m_hinge.x) + std::cos(radians) * (position.y - m_hinge.y)) / m_scale;
}

/// Updates the slope of the ground. The ground counts as level until a walk across the road is long enough. After a
/// turn, the slope is kept until the next such walk.
void SlopeStaking::followGround(const PntXYZ &position)
{
    const double here = distanceOut(position);
    const auto isAcross
        = [&](const PntXYZ &last) { return std::abs(here - distanceOut(last)) > dist(last, position, m_scale) / 2; };
    if (!m_walk.empty() && !isAcross(m_walk.back()))
        m_walk.clear();
    m_walk.push_back(position);
    const auto isApart = [&](const PntXYZ &earlier, double metres) {
        return std::abs(here - distanceOut(earlier)) >= metres * m_metre;
    };
    // Removes the positions farthest back as soon as the walk is long enough without them.
    while (m_walk.size() > 2
        && (m_walk.size() > size_t(longestWalk / step)
            || (isApart(m_walk[0], longestWalk) && isApart(m_walk[1], shortestWalk))))
        m_walk.erase(m_walk.begin());

    std::vector<Place> places;
    for (const PntXYZ &place : m_walk)
        places.push_back({distanceOut(place), place.z});
    const auto [nearest, farthest] = std::ranges::minmax(places, {}, &Place::out);
    if (farthest.out - nearest.out >= shortestWalk * m_metre)
        m_groundSlope = slopeThrough(places);
}

/// Computes the catch point for ground that passes through this position. Returns false if there is none.
bool SlopeStaking::computeCatch(const PntXYZ &position)
{
    m_catch = {};
    if (!crds_xyDefined(m_hinge) || !crds_xyDefined(position))
        return false;
    const double here = distanceOut(position);
    const double cut = meetingDistance(m_hinge.z, m_cutSlope, here, position.z, m_groundSlope);
    const double fill = meetingDistance(m_hinge.z, -m_fillSlope, here, position.z, m_groundSlope);
    if (!isDefined(cut) && !isDefined(fill))
        return false;
    // If both slopes meet the ground, the nearer catch point is right: the other slope would continue through the air
    // or below the ground.
    m_usesCut = isDefined(cut) && !(fill < cut);
    m_catch = traversed(m_hinge, m_azimuth, m_usesCut ? cut : fill, m_scale);
    m_catch.z = m_hinge.z + (m_usesCut ? cut * m_cutSlope : -fill * m_fillSlope);
    return true;
}

bool SlopeStaking::slopestk_pnt(const PntXYZ &position)
{
    if (!m_walk.empty() && dist(m_walk.back(), position, m_scale) < step * m_metre)
        return m_isActive;
    if (!m_isActive)
        return false;
    if (crds_xyDefined(position) && isDefined(position.z))
        followGround(position);
    return computeCatch(position);
}

std::optional<PntXYZ> SlopeStaking::slopestk_getCalcdCatchPnt() const
{
    return m_isActive && isDefined(m_catch.x) ? std::optional(m_catch) : std::nullopt;
}

double SlopeStaking::slopestk_getCutFillToSlope(const PntXYZ &position) const
{
    if (!m_isActive || !isDefined(m_catch.x))
        return undefined;
    const double out = dist(m_catch, m_hinge, m_scale);
    if (out < 0.0001)
        return 0;
    return (m_catch.z - m_hinge.z) / out * distanceOut(position) + m_hinge.z - position.z;
}
