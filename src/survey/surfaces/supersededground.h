#pragma once

#include "survey/surfaces/formerground.h"

/// The numbers of the points where the ground was measured again later, whether or not it has changed meanwhile.
/// `metre` is one in the unit of the places.
std::vector<std::size_t> supersededGround(
    const std::vector<DatedGround> &points, double metre, const KeepGoing &keepGoing = {});
