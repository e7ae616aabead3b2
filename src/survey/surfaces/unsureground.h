#pragma once

#include "surface/records/surfacerecord.h"
#include "survey/surfaces/formerground.h"

#include <span>

/// How well a volume is known. Its triangles also join points of different days. Where the ground was dug or filled at
/// the newer ones, nobody has measured how far that reaches: up to the older ones, or only a part of the way.
struct UnsureGround {
    double volume = 0; // by which the triangles may easily lie off the ground there
    /// Notable parts lie beside what was measured where nothing was known of the ground before: that doesn't tell
    /// whether it has changed.
    bool hasUnknown = false;
    /// So much more or less it would be with what was left out though the ground has changed far less around it, such
    /// as the lawn amid a trench that was only dug a little deeper.
    double withLeftOut = 0;
    double moved = 0; // what was dug and filled at all, about
    double area = 0; // in plan, of triangles between points of different days
    /// The older points on which it depends most, and the pieces of lines between them that run through. A few of them.
    std::vector<std::array<std::size_t, 2>> older = {}; // a point twice
    std::vector<std::size_t> leftOut = {};
};

/// Of a surface that was made of these points, within the boundary if there is one.
UnsureGround unsureGround(const std::vector<DatedGround> &points, const GroundLines &lines, const nv_surface &counted,
    std::span<const PntXYZ> boundary, double metre, const KeepGoing &keepGoing = {});
