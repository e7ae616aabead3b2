#pragma once

#include "surface/engine/tin.h"

#include <optional>
#include <span>

struct GivenFaces {
    std::vector<PntXYZ> points; // same indices as in the input; upper corners of walls are moved
    std::vector<TinFace> faces;
    std::vector<TinIndex> replacements; // for each point, the one at its place and elevation that `faces` use
};

/// Prepares faces with vertical walls for a TIN, which can have only one elevation at each place. Moves the upper
/// corners of each wall away from it by 0.0005, and fills the gap with steep faces. Returns nullopt if the faces have
/// no corners at the same place with different elevations.
std::optional<GivenFaces> withSteepWalls(std::span<const PntXYZ> points, std::span<const TinFace> faces);
