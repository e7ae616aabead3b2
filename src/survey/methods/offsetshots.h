#pragma once

#include "job/reduction.h"

// Shots may be on either face; the results are on face one. Lengths are on the ground, in the project's unit.

/// Returns a shot in the direction of `sight` to the point abreast of the prism, at the height of the prism. Returns
/// nullopt if the prism is not in front.
std::optional<Shot> angleOffsetShot(const Shot &sight, const Shot &prism, const ReductionRules &rules);
/// Returns a shot to the point where `sight` meets the vertical through the prism. Its target height is 0. Returns
/// nullopt for a sight straight up or down.
std::optional<Shot> remoteHeightShot(const Shot &sight, const Shot &prism, const ReductionRules &rules);

/// Returns the height of a point found by remoteHeightShot() above the ground below the prism.
double heightAboveGround(const Shot &point, const Shot &prism, const ReductionRules &rules);
/// Returns the distance in plan from the prism to a point found by angleOffsetShot().
double distanceInPlan(const Shot &point, const Shot &prism, const ReductionRules &rules);

/// Offsets from the prism to the point, as seen from the instrument.
struct DistanceOffsets {
    double further = 0;
    double right = 0;
    double up = 0;
};
Shot distanceOffsetShot(const Shot &prism, const DistanceOffsets &offsets);

/// Returns the sight with a distance that was measured otherwise, such as with a tape. Returns nullopt for a horizontal
/// distance along a sight straight up or down.
std::optional<Shot> shotWithDistance(const Shot &sight, double distance, bool isSlope, const ReductionRules &rules);

/// Returns a shot to the point where the sight meets the vertical plane through `a` and `b`. `azimuth` is the direction
/// of the sight from the station. The target height of the shot is 0. Returns nullopt if the sight does not meet the
/// plane in front of the instrument, or leads straight up or down.
std::optional<Shot> shotOntoPlane(const Shot &sight, const PntXYZ &station, double azimuth, const PntXYZ &a,
    const PntXYZ &b, const ReductionRules &rules);
