#pragma once

#include "surface/engine/triangulation.h"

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

/// In plan, of the triangles within the ring that are hidden for a long side.
double longTrianglesArea(const Tin &tin, std::span<const PntXYZ> boundary);
/// Without the triangles that only bridge a bay of the outline, such as the inside of a bend: their outer sides are
/// several times as long as the points usually lie apart. They are hidden for that. Where a line was measured from
/// corner to corner, the ground beside it is known as far as it is between other points.
Tin withoutBridges(const Tin &tin, const BreakPieces &lines = {});
/// A longer outer side is one.
Tin withoutBridges(const Tin &tin, const BreakPieces &lines, double longest);
/// Several times as long as the points usually lie apart.
double longestSide(const Tin &tin);
/// The edges at which the shown triangles end.
std::vector<TinIndex> outlineOf(const Tin &tin);
/// Without any triangle that has so long a side.
Tin withoutLongSides(const Tin &tin);
