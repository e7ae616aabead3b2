#pragma once

#include "foundation/geometry/cogorecords.h"

#include <span>
#include <vector>

/// Returns the order of the places for somebody who begins at `start` and always goes to the nearest remaining place.
/// If several are equally near, the one with the lowest index is next.
std::vector<std::size_t> nearestPath(std::span<const PntXYZ> places, std::size_t start);
