#pragma once

#include "foundation/geometry/cogorecords.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

/// Index of a vertex, an edge or a triangle.
using TinIndex = std::uint32_t;
inline constexpr TinIndex noTinIndex = 0x7FFFFFFF;
using TinFace = std::array<TinIndex, 3>;

/// Called repeatedly during long work with the share that is finished, from 0 to 1. Returns false to cancel the work.
using KeepGoing = std::function<bool(double done)>;
/// Returns whether `keepGoing` cancels the work. Calls it only in every 4,096th step.
inline bool isCancelled(const KeepGoing &keepGoing, std::size_t step, std::size_t steps)
{
    constexpr std::size_t stepsBetweenQuestions = 4096;
    return step % stepsBetweenQuestions == 0 && keepGoing && !keepGoing(double(step) / double(steps));
}

/// Returns the next edge of the same triangle. Triangle t has the edges 3t, 3t + 1 and 3t + 2, counter-clockwise.
inline TinIndex nextEdge(TinIndex edge) { return edge % 3 == 2 ? edge - 2 : edge + 1; }
inline TinIndex previousEdge(TinIndex edge) { return edge % 3 == 0 ? edge + 2 : edge - 1; }

/// A triangulated irregular network: x is easting, y northing, z elevation. The triangles fill the convex hull of the
/// vertices, so that a search can walk from triangle to triangle to any place. Triangles that don't belong to the
/// surface (in bays and holes, or with overlong sides) are hidden.
struct Tin {
    std::vector<PntXYZ> vertices;
    std::vector<TinIndex> corners; // the vertex at which each edge starts
    std::vector<TinIndex> twins; // the same edge in the neighbouring triangle; noTinIndex on the hull
    std::vector<std::uint8_t> hidden; // for each triangle

    TinIndex triangleCount() const { return TinIndex(hidden.size()); }
    TinIndex shownCount() const;
    const PntXYZ &start(TinIndex edge) const { return vertices[corners[edge]]; }
    TinFace face(TinIndex t) const { return {corners[3 * t], corners[3 * t + 1], corners[3 * t + 2]}; }
    std::array<PntXYZ, 3> triangle(TinIndex t) const { return {start(3 * t), start(3 * t + 1), start(3 * t + 2)}; }
    std::vector<TinFace> shownFaces() const;
};

/// Finds elevations on a TIN. Each search walks from the triangle of the last one, so that places close to each other
/// are found fast.
class TinWalker {
public:
    /// Returns undefined outside the surface. The outline belongs to the surface.
    double elevationAt(const Tin &tin, double easting, double northing);

private:
    TinIndex m_triangle = 0;
    std::uint32_t m_randomState = 1;
};

/// The neighbours of each vertex, counter-clockwise. If the vertex is on the hull, its list begins with the end of the
/// hull edge that starts at the vertex.
struct NeighbourLists {
    std::vector<TinIndex> ends; // where each vertex's list ends in `neighbours`
    std::vector<TinIndex> neighbours;
    std::vector<TinIndex> triangles; // for each neighbour, the triangle left of the edge to it, or noTinIndex
};
NeighbourLists neighbourLists(const Tin &tin);

/// Returns a pseudo-random bit. A search that always tried the same edge first could walk in circles near break lines.
inline bool randomBit(std::uint32_t &randomState)
{
    randomState = randomState * 1664525u + 1013904223u;
    return randomState >> 31;
}
