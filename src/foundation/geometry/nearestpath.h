#pragma once

#include "foundation/geometry/cogorecords.h"

#include <span>
#include <vector>

/// The order in which someone walks who begins at one of the places and always goes to the nearest that is left; of
/// equally near ones to the first.
std::vector<std::size_t> nearestPath(std::span<const PntXYZ> places, std::size_t start);
