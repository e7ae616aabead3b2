#pragma once

#include "job/reduction.h"

// Shots may be of either face; the results are of the first. Lengths are on the ground, in the project's unit.

/// Towards `sight` in plan, as far as the foot of the prism on that line, and as high as the prism. Nothing when the
/// prism is not in front.
std::optional<Shot> angleOffsetShot(const Shot &sight, const Shot &prism, const ReductionRules &rules);
/// Where `sight` meets the vertical through the prism; its target height is 0. Nothing for a sight straight up or down.
std::optional<Shot> remoteHeightShot(const Shot &sight, const Shot &prism, const ReductionRules &rules);

/// Of the point that such a shot has found, above the ground below the prism.
double heightAboveGround(const Shot &point, const Shot &prism, const ReductionRules &rules);
/// From the prism to that point.
double distanceInPlan(const Shot &point, const Shot &prism, const ReductionRules &rules);

/// From the prism to the point, as seen from the instrument.
struct DistanceOffsets {
    double further = 0;
    double right = 0;
    double up = 0;
};
Shot distanceOffsetShot(const Shot &prism, const DistanceOffsets &offsets);

/// The sight with a distance from a tape. Nothing for a horizontal distance on a sight straight up or down.
std::optional<Shot> shotWithDistance(const Shot &sight, double distance, bool isSlope, const ReductionRules &rules);

/// Where the sight, which leaves the station at this azimuth, meets the vertical plane through a and b; its target
/// height is 0. Nothing when it does not meet the plane in front of the instrument.
std::optional<Shot> shotOntoPlane(const Shot &sight, const PntXYZ &station, double azimuth, const PntXYZ &a,
    const PntXYZ &b, const ReductionRules &rules);
