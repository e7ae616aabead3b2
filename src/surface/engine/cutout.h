#pragma once

#include "surface/engine/spatialorder.h"
#include "surface/engine/tin.h"

/// The part of a convex counter-clockwise piece, or of a straight line, that lies in the triangle, or no farther beside
/// its sides; with a negative distance, so far from them. Heights are those of the piece.
std::vector<PntXYZ> partWithin(std::vector<PntXYZ> piece, const std::array<PntXYZ, 3> &triangle, double beside = 0);
std::vector<std::array<PntXYZ, 3>> shownTriangles(const Tin &tin);
/// Finds those that may meet a box.
BoxIndex indexOf(const std::vector<std::array<PntXYZ, 3>> &triangles);
/// What is left of these triangles outside the others.
std::vector<std::array<PntXYZ, 3>> outside(
    const std::vector<std::array<PntXYZ, 3>> &triangles, const std::vector<std::array<PntXYZ, 3>> &others);
/// For volumes: the triangles over whatever is there. Nobody can walk on it.
Tin laidOver(const Tin &ground, const std::vector<std::array<PntXYZ, 3>> &triangles);
