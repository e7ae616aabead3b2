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
      m_startStation(startStation),
      m_scale(scale)
{
}

std::optional<PntXYZ> PathStations::PointAtStation(double station, double offset) const
{
    constexpr double rounding = 0.001; // of an end station that is typed as it was shown
    const double distance = (station - m_startStation) * m_scale;
    if (!(distance > -rounding && distance < m_geometry.length() + rounding) || !isDefined(offset))
        return std::nullopt;
    return m_geometry.PointAtDistance(std::clamp(distance, 0.0, m_geometry.length()), offset * m_scale, true);
}

std::optional<StationOffset> PathStations::StationOffsetOfPoint(const PntXYZ &point) const
{
    const auto found = m_geometry.DistanceOffsetOfPoint(point, true);
    if (!found)
        return std::nullopt;
    return StationOffset{m_startStation + found->station / m_scale, found->offset / m_scale};
}
