#pragma once

#include "datamodel/roads/alignmentgeometry.h"

#include <memory>

struct Path;

/// How far a place lies ahead of a point and to the right, looking along an azimuth.
StationOffset stationOffsetFrom(const PntXYZ &from, double azimuth, const PntXYZ &place);

/// A line to stake along, as a value that is cheap to copy and belongs to no project. Offsets are positive to the
/// right.
class StakeLine {
public:
    /// Nothing when the path has no length. `scale` gives the grid lengths of its stations and offsets.
    static std::optional<StakeLine> ofPath(const Path &path, double startStation, double scale);
    /// A road takes no scale. Of stations that its equations repeat, the one nearest to `workedAt`, a distance along
    /// it, is meant; without that the last.
    static StakeLine ofAlignment(const AlignmentGeometry &geometry, double workedAt = undefined);

    double length() const { return m_geometry->length() / m_scale; }
    /// Grid lengths of one unit of station or offset.
    double scale() const { return m_scale; }
    bool hasStation(double station) const;
    /// How far `to` lies ahead of `from`, also across a station equation.
    double distanceBetween(double from, double to) const
    {
        return m_geometry->signedDistance(distanceOf(from), distanceOf(to)) / m_scale;
    }

    /// A figure goes on beyond its ends as its first and last segments do.
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0) const;
    /// Outside a corner the corner is the nearest place. Near `expectedStation` a place counts from the segment that
    /// holds this station; inside a bend only if it lies near its design there.
    std::optional<StationOffset> StationOffsetOfPoint(
        const PntXYZ &place, double expectedStation = undefined, const PntXYZ &design = {}) const;
    /// Of a place that lies square to the line at that station.
    double offsetAt(double station, const PntXYZ &place) const;
    /// The azimuth in which the stations go on.
    double forwardAt(double station) const;
    /// 1 / radius as a grid length, above 0 where the line bends to the right.
    double curvatureAt(double station) const;
    /// Where the endless line through a place meets this one, the nearest first.
    std::vector<PntXYZ> crossings(const PntXYZ &place, double azimuth) const;
    /// For drawing: one run of points for each piece.
    std::vector<std::vector<PntXYZ>> outline() const;

private:
    StakeLine() = default;
    double distanceOf(double station) const;
    double stationOf(double distance) const;
    int pieceCount() const;
    int pieceAt(double distance) const;
    bool isClosed() const;
    /// Square to both legs of a bend lie the places inside it. Of a peg at its design that leg counts from which it was
    /// to be set; nothing elsewhere.
    std::optional<StationOffset> besideDesign(const PntXYZ &place, double expectedStation, const PntXYZ &design) const;
    /// Where no piece of a road lies square to the place: outside a bend, or a little before a road that begins in a
    /// curve. A peg for its first station stands some millimetres before it as often as not.
    std::optional<StationOffset> besideRoadCorner(const PntXYZ &place, double expectedDistance) const;
    PntXYZ vertexAt(int corner) const;
    bool isPastCorner(const PntXYZ &place, int corner) const; // past the piece before it, and not yet beside the next
    StationOffset besideFigure(const PntXYZ &place, double expectedDistance) const;
    StationOffset besideCorner(const PntXYZ &place, int corner, double expectedDistance) const;
    StationOffset besideExtension(const PntXYZ &place, int piece, bool atEnd) const;

    std::shared_ptr<const AlignmentGeometry> m_geometry;
    bool m_isFigure = false;
    double m_startStation = 0; // of a figure
    double m_workedAt = undefined; // of a road
    double m_scale = 1;
};
