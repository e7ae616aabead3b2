#pragma once

#include "datamodel/roads/alignmentgeometry.h"

#include <memory>

struct Path;

/// Returns how far `place` lies ahead of `from` and to its right, looking along `azimuth`, as grid lengths.
StationOffset stationOffsetFrom(const PntXYZ &from, double azimuth, const PntXYZ &place);

/// A line to stake along. It is cheap to copy and doesn't depend on the project. Offsets are positive to the right.
class StakeLine {
public:
    /// Returns nullopt if the path has no length or an arc that can't be computed. `scale` is the grid length of one
    /// unit of station or offset.
    static std::optional<StakeLine> ofPath(const Path &path, double startStation, double scale);
    /// Returns the line of a road, whose stations and offsets are grid lengths. If station equations repeat a station,
    /// the one nearest to `workedAt` counts, a distance along the road; by default the last one.
    static StakeLine ofAlignment(const AlignmentGeometry &geometry, double workedAt = undefined);

    double length() const { return m_geometry->length() / m_scale; }
    /// Returns the grid length of one unit of station or offset.
    double scale() const { return m_scale; }
    bool hasStation(double station) const;
    /// Returns how far `to` lies ahead of `from`, also across a station equation; negative if it lies behind.
    double distanceBetween(double from, double to) const
    {
        return m_geometry->signedDistance(distanceOf(from), distanceOf(to)) / m_scale;
    }

    /// Returns the point at a station and offset; nullopt if there is none. A figure continues beyond its ends along
    /// its first and last segments.
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0) const;
    /// Returns the station and offset of a place; nullopt if it has none. Outside a corner, the corner is the nearest
    /// point of the line. But a place near `expectedStation` is measured from the segment with that station; inside a
    /// bend only if it lies near `design`, the design point of that station.
    std::optional<StationOffset> StationOffsetOfPoint(
        const PntXYZ &place, double expectedStation = undefined, const PntXYZ &design = {}) const;
    /// Returns the offset of a place that lies square to the line at `station`.
    double offsetAt(double station, const PntXYZ &place) const;
    /// Returns the azimuth of the line at `station`, towards its end.
    double forwardAt(double station) const;
    /// Returns 1 / radius, as a grid length, at `station`; positive where the line bends to the right.
    double curvatureAt(double station) const;
    /// Returns where this line crosses the infinite line through `place` along `azimuth`, the nearest point first.
    std::vector<PntXYZ> crossings(const PntXYZ &place, double azimuth) const;
    /// Returns the points to draw, one run for each piece of the line.
    std::vector<std::vector<PntXYZ>> outline() const;

private:
    StakeLine() = default;
    double distanceOf(double station) const;
    double stationOf(double distance) const;
    int pieceCount() const;
    int pieceAt(double distance) const;
    bool isClosed() const;
    /// Returns the distance and offset of a peg near its design point, measured from the segment with the expected
    /// station: inside a bend a place lies square to both segments. Returns nullopt for places away from the design
    /// point.
    std::optional<StationOffset> besideDesign(const PntXYZ &place, double expectedStation, const PntXYZ &design) const;
    /// Returns the distance and offset of a place beside a road, also outside a bend, or a little beyond the end of a
    /// road that ends in a curve: a peg for the first station often stands some millimetres before it. Returns nullopt
    /// too far away from such an end, and where a part of the road is missing.
    std::optional<StationOffset> besideRoad(const PntXYZ &place, double expectedDistance) const;
    PntXYZ vertexAt(int corner) const;
    // beyond the end of the piece before the corner, and before the start of the next piece
    bool isPastCorner(const PntXYZ &place, int corner) const;
    StationOffset besideFigure(const PntXYZ &place, double expectedDistance) const;
    StationOffset besideCorner(const PntXYZ &place, int corner, double expectedDistance) const;
    StationOffset besideExtension(const PntXYZ &place, int piece, bool atEnd) const;

    std::shared_ptr<const AlignmentGeometry> m_geometry;
    bool m_isFigure = false;
    double m_startStation = 0; // of a figure: the station of its first point
    double m_workedAt = undefined; // of a road: the distance along it that chooses between repeated stations
    double m_scale = 1;
};
