#pragma once

#include "surface/engine/tin.h"

#include <optional>

/// The ground once a trench or pit in it was filled in part, of which spots only tell how high: the fill reaches as far
/// as the ground holds it. Nothing where nothing holds it so far beside the spots. Heights that differ by less than
/// `sameHeight` tell of no change.
std::optional<std::vector<std::array<PntXYZ, 3>>> filledHollow(
    const std::vector<std::array<PntXYZ, 3>> &ground, const Tin &spots, double sameHeight, double farthest);
