#pragma once

#include "foundation/geometry/cogorecords.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

/// The number of a vertex, an edge or a triangle.
using TinIndex = std::uint32_t;
inline constexpr TinIndex noTinIndex = 0x7FFFFFFF;
using TinFace = std::array<TinIndex, 3>;

/// Long work calls it now and then with the share that is done, 0 to 1, and gives up when it returns false.
using KeepGoing = std::function<bool(double done)>;
/// Asks at every few thousandth step only.
inline bool isCancelled(const KeepGoing &keepGoing, std::size_t step, std::size_t steps)
{
    constexpr std::size_t stepsBetweenQuestions = 4096;
    return step % stepsBetweenQuestions == 0 && keepGoing && !keepGoing(double(step) / double(steps));
}

/// Triangle t has the edges 3t, 3t + 1 and 3t + 2, counter-clockwise.
inline TinIndex nextEdge(TinIndex edge) { return edge % 3 == 2 ? edge - 2 : edge + 1; }
inline TinIndex previousEdge(TinIndex edge) { return edge % 3 == 0 ? edge + 2 : edge - 1; }

/// A triangulated irregular network: x is easting, y northing, z elevation. The triangles fill the convex hull of the
/// vertices, so that every place can be reached by walking; those that are no ground (bays, holes, overlong sides) are
/// hidden.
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

/// Finds elevations on a TIN by walking from where it was last asked, so places near each other cost next to nothing.
class TinWalker {
public:
    /// Undefined off the surface. The outline belongs to the surface.
    double elevationAt(const Tin &tin, double easting, double northing);

private:
    TinIndex m_triangle = 0;
    std::uint32_t m_randomState = 1;
};

/// For each vertex its neighbours counter-clockwise; on the hull they begin with the hull edge that leaves the vertex.
struct NeighbourLists {
    std::vector<TinIndex> ends; // where each vertex's list ends in `neighbours`
    std::vector<TinIndex> neighbours;
    std::vector<TinIndex> triangles; // beside each neighbour: the triangle left of the edge to it, or noTinIndex
};
NeighbourLists neighbourLists(const Tin &tin);

/// A cheap coin. A walk that always tries the same edge first can run in circles beside break lines.
inline bool randomBit(std::uint32_t &randomState)
{
    randomState = randomState * 1664525u + 1013904223u;
    return randomState >> 31;
}
