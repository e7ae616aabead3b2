#include "survey/methods/offsetshots.h"

#include "foundation/geometry/cogocalc.h"
#include "survey/methods/linemethods.h"

#include <cmath>

namespace {

constexpr double minDegreesFromVertical = 0.1; // from the vertical

} // namespace

// The point is the foot of the perpendicular from the prism to the sight, at the height of the prism. So only the
// horizontal distance is shortened.
std::optional<Shot> angleOffsetShot(const Shot &sight, const Shot &prism, const ReductionRules &rules)
{
    Shot shot = onFaceOne(prism);
    const double towards = onFaceOne(sight).horizontal;
    ReducedSight foot = reduceSight(prism, rules);
    foot.horizontal *= std::cos(degToRad(shot.horizontal - towards));
    shot.horizontal = towards;
    return foot.horizontal > 0 ? std::optional(shotReducedTo(foot, shot, rules)) : std::nullopt;
}

std::optional<Shot> remoteHeightShot(const Shot &sight, const Shot &prism, const ReductionRules &rules)
{
    const double distance = reduceSight(prism, rules).horizontal;
    return shotWithDistance(
        {onFaceOne(prism).horizontal, onFaceOne(sight).zenith, undefined, 0}, distance, false, rules);
}

double heightAboveGround(const Shot &point, const Shot &prism, const ReductionRules &rules)
{
    return reduceSight(point, rules).vertical - reduceSight(prism, rules).vertical + prism.targetHeight;
}

double distanceInPlan(const Shot &point, const Shot &prism, const ReductionRules &rules)
{
    const auto place = [&rules](const Shot &shot) {
        return traversed({0, 0, 0}, onFaceOne(shot).horizontal, reduceSight(shot, rules).horizontal);
    };
    return dist(place(point), place(prism));
}

Shot distanceOffsetShot(const Shot &prism, const DistanceOffsets &offsets)
{
    const Shot shot = onFaceOne(prism);
    const double ahead = hdist(shot) + offsets.further, up = vdist(shot) + offsets.up;
    const double level = std::hypot(ahead, offsets.right);
    return {normang(shot.horizontal + cogo_radToDeg(std::atan2(offsets.right, ahead))),
        cogo_radToDeg(std::atan2(level, up)), std::hypot(level, up), shot.targetHeight};
}

std::optional<Shot> shotWithDistance(const Shot &sight, double distance, bool isSlope, const ReductionRules &rules)
{
    Shot shot = onFaceOne(sight);
    if (!isSlope && !(shot.zenith > minDegreesFromVertical && shot.zenith < 180 - minDegreesFromVertical))
        return std::nullopt;
    const double sine = std::sin(degToRad(shot.zenith));
    shot.slope = isSlope ? distance : distance / sine;
    // Repeated, because the reduction of a distance depends on how steep the sight is.
    for (int pass = 0; pass < 2 && !isSlope; ++pass)
        shot.slope += (distance - reduceSight(shot, rules).horizontal) / sine;
    return shot;
}

std::optional<Shot> shotOntoPlane(const Shot &sight, const PntXYZ &station, double azimuth, const PntXYZ &a,
    const PntXYZ &b, const ReductionRules &rules)
{
    const std::optional<PntXYZ> hit = whereSightMeets({a, b}, station, azimuth);
    if (!hit)
        return std::nullopt;
    const double distance = dist(station, *hit) / rules.scale;
    return shotWithDistance({sight.horizontal, sight.zenith, undefined, 0}, distance, false, rules);
}
