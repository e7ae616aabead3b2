#include "foundation/geometry/slopestake.h"

#include <cmath>

namespace {

/// How far out a slope from the hinge meets the ground line; missing when it does not.
double meetingDistance(
    double hingeElevation, double slope, double groundDistance, double groundElevation, double groundSlope)
{
    const double distance = (groundElevation - groundSlope * groundDistance - hingeElevation) / (slope - groundSlope);
    return distance > 0 && isDefined(distance) ? distance : undefined;
}

} // namespace

void SlopeStake::slopestk_activate(
    int side, const PntXYZ &hinge, double azimuth, double cutSlope, double fillSlope, double scale)
{
    if (side == 0)
        return;
    if (!(dist(m_hinge, hinge, scale) <= 0.1))
        m_last = {};
    m_isActive = true;
    m_hinge = hinge;
    m_azimuth = azimuth;
    m_cutSlope = cutSlope;
    m_fillSlope = fillSlope;
    m_scale = scale;
    computeCatch(PntXYZ(m_catch));
}

/// Along the section; below 0 on the road's side of the hinge.
double SlopeStake::distanceOut(const PntXYZ &position) const
{
    const double radians = degToRad(m_azimuth);
    return (std::sin(radians) * (position.x - m_hinge.x) + std::cos(radians) * (position.y - m_hinge.y)) / m_scale;
}

bool SlopeStake::computeCatch(const PntXYZ &position)
{
    m_catch = {};
    if (!crds_xyDefined(m_hinge) || !crds_xyDefined(position))
        return false;
    if (!isDefined(m_last.x)) {
        m_last = position;
        m_groundSlope = 0;
    }

    // Only a step that leads across the road tells how the ground runs there.
    const double here = distanceOut(position), step = here - distanceOut(m_last);
    if (std::abs(step) > dist(m_last, position, m_scale) / 2)
        m_groundSlope = (position.z - m_last.z) / step;
    const double cut = meetingDistance(m_hinge.z, m_cutSlope, here, position.z, m_groundSlope);
    const double fill = meetingDistance(m_hinge.z, -m_fillSlope, here, position.z, m_groundSlope);
    if (!isDefined(cut) && !isDefined(fill))
        return false;
    // Of two slopes that meet the ground the nearer one is built: the other runs on through the air or the ground.
    m_usesCut = isDefined(cut) && !(fill < cut);
    m_catch = traversed(m_hinge, m_azimuth, m_usesCut ? cut : fill, m_scale);
    m_catch.z = m_hinge.z + (m_usesCut ? cut * m_cutSlope : -fill * m_fillSlope);
    return true;
}

bool SlopeStake::slopestk_pnt(const PntXYZ &position)
{
    if (crds_xyDefined(m_last) && dist(m_last, position, m_scale) < 0.25 * m_metre)
        return m_isActive;
    if (!m_isActive)
        return false;
    const bool isKnown = computeCatch(position);
    m_last = position;
    return isKnown;
}

std::optional<PntXYZ> SlopeStake::slopestk_getCalcdCatchPnt() const
{
    return m_isActive && isDefined(m_catch.x) ? std::optional(m_catch) : std::nullopt;
}

double SlopeStake::slopestk_getCutFillToSlope(const PntXYZ &position) const
{
    if (!m_isActive || !isDefined(m_catch.x))
        return undefined;
    const double out = dist(m_catch, m_hinge, m_scale);
    if (out < 0.0001)
        return 0;
    return (m_catch.z - m_hinge.z) / out * distanceOut(position) + m_hinge.z - position.z;
}
