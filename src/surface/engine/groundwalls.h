#pragma once

#include "surface/engine/triangulation.h"

#include <set>

/// The foot and the crown of a vertical wall that were measured or imported as points lie at one place, and a surface
/// with one elevation there makes a ramp of a terrace. Here each triangle of such a surface takes the one that suits
/// the ground on its side.
class GroundWalls {
public:
    /// The surface was made of these points. It is borrowed.
    GroundWalls(std::span<const PntXYZ> points, const Triangulation &surface);

    /// Whether some place has ground at two elevations.
    bool isEmpty() const { return m_wallCount == 0; }
    /// Numbers of points, two by two: neighbours on a wall that the triangles run across instead of along. What the
    /// surveyor led across it, such as a ramp, stays.
    std::vector<TinIndex> linesAlong(const TinInput &input) const;
    /// These and faces() are the surface with its walls. First come the vertices that it had.
    const std::vector<PntXYZ> &points() const { return m_corners; }
    std::vector<TinFace> faces() const;
    /// The number among points() of one that was given; noTinIndex for a point without one.
    TinIndex cornerOf(TinIndex point) const { return m_cornerOf[point]; }
    /// Whether the ground on some side has that elevation.
    bool isUsed(TinIndex corner) const { return m_isUsed[corner]; }

private:
    void findLevels(std::span<const PntXYZ> points);
    void findSlivers();
    PntXYZ slopeAround(const NeighbourLists &lists, TinIndex vertex) const;
    void chooseAlone(TinIndex triangle);
    void chooseLevel(TinIndex triangle);
    bool chooseLikeNeighbour(TinIndex triangle, bool bySurest);
    double slopeOf(const TinFace &face) const;
    bool isSplit(TinIndex vertex) const { return m_crowns[vertex] != noTinIndex; }

    const Tin &m_tin;
    const std::vector<TinIndex> &m_vertexOf; // each point
    std::vector<PntXYZ> m_corners; // each vertex with its lowest elevation, and then the crowns
    std::vector<TinIndex> m_crowns; // by vertex
    std::vector<TinIndex> m_points; // one at each vertex
    std::vector<TinIndex> m_cornerOf;
    std::vector<PntXYZ> m_slopes; // by vertex
    std::vector<TinFace> m_faces;
    std::vector<bool> m_isSliver; // faces at a straight edge of the surface, between points that lie in line
    std::set<std::pair<TinIndex, TinIndex>> m_pastEdge; // from vertex to vertex, past those between them
    std::vector<bool> m_isOpen; // faces that suit both elevations alike
    std::vector<bool> m_isUsed;
    int m_wallCount = 0;
};
