#include "surface/surfacexmllogic.h"

namespace {

std::uint64_t edgeKey(TinIndex a, TinIndex b) { return std::uint64_t(std::min(a, b)) << 32 | std::max(a, b); }

} // namespace

bool CSurfaceXmlLogic::AddFace(const std::array<std::uint32_t, 3> &numbers)
{
    if (!std::ranges::all_of(numbers, [&](std::uint32_t number) { return m_places.contains(number); }))
        return false;
    m_faces.push_back({m_places[numbers[0]], m_places[numbers[1]], m_places[numbers[2]]});
    return true;
}

bool CSurfaceXmlLogic::BuildTinEdges(const Triangulation &triangulation)
{
    if (triangulation.vertexOfPoint.size() != m_pointCount)
        return false;
    m_vertices = triangulation.vertexOfPoint;
    const std::vector<TinIndex> &corners = triangulation.tin.corners;
    m_knownEdges.reserve(corners.size() / 2);
    for (TinIndex edge = 0; edge < corners.size(); ++edge)
        m_knownEdges.insert(edgeKey(corners[edge], corners[nextEdge(edge)]));
    return true;
}

std::size_t CSurfaceXmlLogic::CollectMissingEdges()
{
    if (m_vertices.empty())
        return 0;
    for (const TinFace &face : m_faces) {
        for (int i = 0; i < 3; ++i) {
            const Edge edge{face[i], face[(i + 1) % 3]};
            const TinIndex a = m_vertices[edge.first], b = m_vertices[edge.second];
            if (a != b && a != noTinIndex && b != noTinIndex && m_knownEdges.insert(edgeKey(a, b)).second)
                m_missing.push_back(edge);
        }
    }
    return m_missing.size();
}
