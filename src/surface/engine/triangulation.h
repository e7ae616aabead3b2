#pragma once

#include "surface/engine/tin.h"

#include <optional>
#include <span>

struct TinInput {
    std::span<const PntXYZ> points = {};
    std::span<const TinIndex> breakVertices = {}; // indices of points, line after line
    std::span<const TinIndex> breakLineStarts = {}; // where each line starts in breakVertices
    /// Triangles that define the surface, with its outline and holes. If there are any, all other points and the break
    /// lines are ignored.
    std::span<const TinFace> faces = {};
    double minimumElevation = undefined;
    double maximumSide = undefined; // in plan; a triangle with a longer side is hidden
};

/// Counts what the TIN left out or changed.
struct TinRemarks {
    int withoutElevation = 0;
    int belowMinimum = 0;
    int duplicates = 0; // points left out because an earlier one is at the same place
    int crossings = 0; // vertices added where break lines cross
    int breakPiecesLeftOut = 0; // segments of break lines left out, usually because an end was left out
    int facesLeftOut = 0; // given faces left out because a corner was left out
    bool facesOverlap = false; // the TIN differs from the given faces, because they overlap or don't join edge to edge
    double longTrianglesArea = 0; // area in plan of the triangles hidden by `maximumSide`

    bool operator==(const TinRemarks &) const = default;
};

struct Triangulation {
    Tin tin;
    std::vector<TinIndex> vertexOfPoint; // noTinIndex for a point that was left out
    TinRemarks remarks;
};

/// Returns the constrained Delaunay triangulation; nullopt if cancelled. It has no triangles if there are fewer than
/// three points or all lie in one line. The order of the points matters only where several are at the same place.
std::optional<Triangulation> triangulate(const TinInput &input, const KeepGoing &keepGoing = {});
