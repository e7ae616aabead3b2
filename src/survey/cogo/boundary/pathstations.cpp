#include "survey/cogo/boundary/pathstations.h"

#include "document/roads/coordgeomqm.h"

#include <algorithm>

namespace {

AlignmentGeometry BuildAlignment(const Path &line)
{
    std::vector<segment_pnt> vertices;
    for (const PathVertex &vertex : line.vertices)
        vertices.push_back({.point = vertex.point, .kind = vertex.kind});
    CoordGeomQM elements;
    elements.BuildFromFigure(vertices);
    return AlignmentGeometry(elements);
}

} // namespace

PathStations::PathStations(const Path &line, double startStation, double scale)
    : m_geometry(BuildAlignment(line)),
      m_isClosed(line.isClosed()),
      m_startStation(startStation),
      m_scale(scale)
{
}

double PathStations::beyondLine(double station) const
{
    constexpr double rounding = 0.001; // tolerance for an end station that is typed as it was displayed
    const double distance = (station - m_startStation) * m_scale;
    const double beyond = distance - std::clamp(distance, 0.0, m_geometry.length());
    return std::abs(beyond) < rounding ? 0 : beyond / m_scale;
}

std::optional<PntXYZ> PathStations::PointAtStation(double station, double offset) const
{
    const double distance = (station - m_startStation) * m_scale, beyond = beyondLine(station);
    if (!isDefined(distance) || !isDefined(offset) || m_geometry.isEmpty())
        return std::nullopt;
    if (beyond == 0)
        return m_geometry.PointAtDistance(std::clamp(distance, 0.0, m_geometry.length()), offset * m_scale, true);
    const auto &sides = m_geometry.elements();
    if (m_isClosed || !(beyond < 0 ? sides.front() : sides.back()).isLine)
        return std::nullopt;
    return m_geometry.PointAtDistance(distance, offset * m_scale);
}

std::optional<StationOffset> PathStations::StationOffsetOfPoint(const PntXYZ &point) const
{
    auto found = m_geometry.DistanceOffsetOfPoint(point, true);
    const bool isAtEnd = found && (found->station <= 0 || found->station >= m_geometry.length());
    if ((!found || isAtEnd) && !m_isClosed)
        found = m_geometry.DistanceOffsetOfPoint(point);
    if (!found)
        return std::nullopt;
    return StationOffset{m_startStation + found->station / m_scale, found->offset / m_scale};
}
