#pragma once

#include "coding/path.h"
#include "datamodel/roads/alignmentgeometry.h"

/// Stations and offsets along a line, as ground values; offsets are positive to the right. The line does not go on
/// beyond its ends.
class PathStations {
public:
    PathStations(const Path &line, double startStation, double scale);

    double endStation() const { return m_startStation + m_geometry.length() / m_scale; }
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0) const;
    /// Nothing when the point lies square to no part of the line.
    std::optional<StationOffset> StationOffsetOfPoint(const PntXYZ &point) const;

private:
    AlignmentGeometry m_geometry;
    double m_startStation;
    double m_scale;
};
