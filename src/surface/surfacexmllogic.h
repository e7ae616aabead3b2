#pragma once

#include "surface/engine/triangulation.h"

#include <unordered_map>
#include <unordered_set>

/// Compares the faces that a design stores with the free triangulation of its points.
class CSurfaceXmlLogic {
public:
    /// Two points, counted from 0 as they were added.
    using Edge = std::pair<TinIndex, TinIndex>;

    /// Points are added in the order in which the surface module gets them.
    void AddPoint(std::uint32_t number) { m_places.emplace(number, m_pointCount++); }
    /// By the numbers of its points. False when one of them is unknown.
    bool AddFace(const std::array<std::uint32_t, 3> &numbers);
    const std::vector<TinFace> &faces() const { return m_faces; }

    /// Pairs the points with the triangulation's vertices and notes its edges. False when it has other points.
    bool BuildTinEdges(const Triangulation &triangulation);
    /// Lists each side of a face that the triangulation lacks, once, and returns how many.
    std::size_t CollectMissingEdges();
    Edge GetMissingEdge(std::size_t index) const { return m_missing[index]; }

private:
    std::unordered_map<std::uint32_t, TinIndex> m_places;
    TinIndex m_pointCount = 0;
    std::vector<TinFace> m_faces;
    std::vector<TinIndex> m_vertices; // of each point
    std::unordered_set<std::uint64_t> m_knownEdges;
    std::vector<Edge> m_missing;
};
