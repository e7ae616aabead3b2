#pragma once

#include "surface/engine/triangulation.h"

#include <unordered_map>
#include <unordered_set>

/// Finds the sides of a design's stored faces that are missing in the triangulation of its points.
class CSurfaceXmlLogic {
public:
    /// Two points, by their index in the order of AddPoint().
    using Edge = std::pair<TinIndex, TinIndex>;

    /// Adds a point by its number in the design. Points must be added in the same order as to the surface module.
    void AddPoint(std::uint32_t number) { m_places.emplace(number, m_pointCount++); }
    /// Adds a face by the numbers of its points. Returns false if a number is unknown.
    bool AddFace(const std::array<std::uint32_t, 3> &numbers);
    const std::vector<TinFace> &faces() const { return m_faces; }

    /// Reads the edges of the triangulation. Returns false if it was made from a different number of points.
    bool BuildTinEdges(const Triangulation &triangulation);
    /// Lists the sides of faces that are missing in the triangulation, each once, and returns their number.
    std::size_t CollectMissingEdges();
    Edge GetMissingEdge(std::size_t index) const { return m_missing[index]; }

private:
    std::unordered_map<std::uint32_t, TinIndex> m_places;
    TinIndex m_pointCount = 0;
    std::vector<TinFace> m_faces;
    std::vector<TinIndex> m_vertices; // the triangulation's vertex for each point
    std::unordered_set<std::uint64_t> m_knownEdges;
    std::vector<Edge> m_missing;
};
