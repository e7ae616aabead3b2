#pragma once

#include "surface/engine/tin.h"

#include <optional>
#include <span>

struct GivenFaces {
    std::vector<PntXYZ> points; // with the numbers that they had
    std::vector<TinFace> faces;
    std::vector<TinIndex> replacements; // for each point the one that its faces hang on
};

/// Faces that hang on the foot and on the crown of a vertical wall have two elevations at one place, and a TIN has one.
/// The upper ones draw back from the wall by half a millimetre, and steep faces fill the gap. Nothing where no wall
/// stands.
std::optional<GivenFaces> withSteepWalls(std::span<const PntXYZ> points, std::span<const TinFace> faces);
