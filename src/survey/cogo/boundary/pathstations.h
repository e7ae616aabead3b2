#pragma once

#include "coding/path.h"
#include "datamodel/roads/alignmentgeometry.h"

/// Stations and offsets along a line, as ground values; offsets are positive to the right. A straight side at an end of
/// the line runs on beyond it with its grade, unless the line is closed.
class PathStations {
public:
    PathStations(const Path &line, double startStation, double scale);

    double endStation() const { return m_startStation + m_geometry.length() / m_scale; }
    /// How far a station lies beyond the end, or before the start, where it is negative; 0 on the line.
    double beyondLine(double station) const;
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0) const;
    /// Nothing when the point lies square to no part of the line. What runs on beyond it counts where nothing else
    /// does.
    std::optional<StationOffset> StationOffsetOfPoint(const PntXYZ &point) const;

private:
    AlignmentGeometry m_geometry;
    bool m_isClosed;
    double m_startStation;
    double m_scale;
};
