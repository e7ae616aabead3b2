#pragma once

#include "surface/engine/tin.h"

#include <span>
#include <variant>

/// Volumes in the cube and area in the square of the coordinates' unit.
struct Volumes {
    double positive = 0; // where the top surface is above the base: cut
    double negative = 0; // where it is below, 0 or less: fill
    double area = 0; // in plan, of what both surfaces and the boundary cover

    double net() const { return positive + negative; }
    double meanHeight() const { return net() / area; }
};

struct VolumeInput {
    const Tin &top;
    const Tin *base = nullptr; // nullptr for the horizontal plane at `elevation`
    double elevation = 0;
    std::span<const PntXYZ> boundary = {}; // a ring in either direction; empty for the whole surface
};

enum class VolumeProblem { NoElevation, TooFewCorners, BoundaryCrossesItself, NoOverlap, Cancelled };
using VolumeResult = std::variant<Volumes, VolumeProblem>;

/// Computes the volumes between the top surface and the base. They are exact: triangles are cut at each other's edges,
/// at the boundary and where the surfaces intersect.
VolumeResult volumesOf(const VolumeInput &input, const KeepGoing &keepGoing = {});
