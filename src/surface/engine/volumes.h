#pragma once

#include "surface/engine/tin.h"

#include <span>
#include <variant>

/// In the cube and the square of the coordinates' unit.
struct Volumes {
    double positive = 0; // where the top surface is above the base: cut
    double negative = 0; // where it is below, 0 or less: fill
    double area = 0; // in plan, of what both surfaces and the boundary cover

    double net() const { return positive + negative; }
    double meanHeight() const { return net() / area; }
};

struct VolumeInput {
    const Tin &top;
    const Tin *base = nullptr; // without one, the level plane at the elevation
    double elevation = 0;
    std::span<const PntXYZ> boundary = {}; // a ring in either direction; empty for the whole surface
};

enum class VolumeProblem { NoElevation, TooFewCorners, BoundaryCrossesItself, NoOverlap, Cancelled };
using VolumeResult = std::variant<Volumes, VolumeProblem>;

/// Exact: the triangles are cut by each other, by the boundary and along the line where the surfaces meet.
VolumeResult volumesOf(const VolumeInput &input, const KeepGoing &keepGoing = {});
