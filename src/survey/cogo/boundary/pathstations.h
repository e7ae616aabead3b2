#pragma once

#include "coding/path.h"
#include "datamodel/roads/alignmentgeometry.h"

/// Converts between points and their stations and offsets along a line. Stations and offsets are ground values; offsets
/// are positive to the right. Unless the line is closed, a straight side at one of its ends continues beyond it with
/// its grade.
class PathStations {
public:
    PathStations(const Path &line, double startStation, double scale);

    double endStation() const { return m_startStation + m_geometry.length() / m_scale; }
    /// Returns how far `station` lies beyond the end of the line, or before its start as a negative value. Returns 0 on
    /// the line.
    double beyondLine(double station) const;
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0) const;
    /// Returns nullopt if no perpendicular from the point meets the line. The continuations beyond its ends are used
    /// only for a point that is not beside the line itself.
    std::optional<StationOffset> StationOffsetOfPoint(const PntXYZ &point) const;

private:
    AlignmentGeometry m_geometry;
    bool m_isClosed;
    double m_startStation;
    double m_scale;
};
