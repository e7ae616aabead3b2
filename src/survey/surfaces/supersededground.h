#pragma once

#include "survey/surfaces/formerground.h"

/// What is left out where the ground was measured again later, whether or not it has changed meanwhile.
struct SupersededGround {
    std::vector<std::size_t> points; // by their numbers
    std::vector<std::array<std::size_t, 2>> cutPieces; // of lines that run across, between older points
    std::vector<std::array<PntXYZ, 2>> edges; // at which the later ground ends: older points beside it don't reach in
};

/// `metre` is one in the unit of the places.
SupersededGround supersededGround(
    const std::vector<DatedGround> &points, const GroundLines &lines, double metre, const KeepGoing &keepGoing = {});
