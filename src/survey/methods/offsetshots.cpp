#include "survey/methods/offsetshots.h"

#include "foundation/geometry/cogocalc.h"
#include "survey/methods/linemethods.h"

#include <cmath>

namespace {

constexpr double steepestDegrees = 0.1; // from the vertical

} // namespace

std::optional<Shot> angleOffsetShot(const Shot &sight, const Shot &prism)
{
    Shot shot = onFaceOne(prism);
    const double towards = onFaceOne(sight).horizontal;
    shot.slope *= std::cos(degToRad(shot.horizontal - towards));
    shot.horizontal = towards;
    return shot.slope > 0 ? std::optional(shot) : std::nullopt;
}

std::optional<Shot> remoteHeightShot(const Shot &sight, const Shot &prism)
{
    const Shot below = onFaceOne(prism);
    return shotWithDistance({below.horizontal, onFaceOne(sight).zenith, undefined, 0}, hdist(below), false);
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

std::optional<Shot> shotWithDistance(const Shot &sight, double distance, bool isSlope)
{
    Shot shot = onFaceOne(sight);
    if (!isSlope && !(shot.zenith > steepestDegrees && shot.zenith < 180 - steepestDegrees))
        return std::nullopt;
    shot.slope = isSlope ? distance : distance / std::sin(degToRad(shot.zenith));
    return shot;
}

std::optional<Shot> shotOntoPlane(
    const Shot &sight, const PntXYZ &station, double azimuth, const PntXYZ &a, const PntXYZ &b, double scale)
{
    const std::optional<PntXYZ> hit = whereSightMeets({a, b}, station, azimuth);
    if (!hit)
        return std::nullopt;
    return shotWithDistance({sight.horizontal, sight.zenith, undefined, 0}, dist(station, *hit) / scale, false);
}
