#pragma once

#include "surface/engine/tin.h"

#include <optional>
#include <span>

struct TinInput {
    std::span<const PntXYZ> points = {};
    std::span<const TinIndex> breakVertices = {}; // numbers of points, line after line
    std::span<const TinIndex> breakLineStarts = {}; // where each line starts in breakVertices
    /// When given, these are the surface, with their outline and their holes; other points and break lines are unused.
    std::span<const TinFace> faces = {};
    double minimumElevation = undefined;
    double maximumSide = undefined; // in plan; a triangle with a longer side is hidden
};

/// What did not go into the TIN as it was given.
struct TinRemarks {
    int withoutElevation = 0;
    int belowMinimum = 0;
    int duplicates = 0; // of points at one place the first stays
    int crossings = 0; // vertices made where break lines cross
    int breakPiecesLeftOut = 0; // pieces of break lines of which an end was left out
    int facesLeftOut = 0; // given faces of which a corner was left out
    bool facesOverlap = false; // so they could not be kept as they are
    double longTrianglesArea = 0; // in plan, of those that are hidden for a long side

    bool operator==(const TinRemarks &) const = default;
};

struct Triangulation {
    Tin tin;
    std::vector<TinIndex> vertexOfPoint; // noTinIndex for a point that was left out
    TinRemarks remarks;
};

/// The constrained Delaunay triangulation; nullopt when cancelled. Fewer than three points, or points in one line, give
/// no triangles. The order of the points matters only where they lie at one place.
std::optional<Triangulation> triangulate(const TinInput &input, const KeepGoing &keepGoing = {});
