#pragma once

#include "datamodel/roads/planpiece.h"

#include <vector>

class Alignment;
class CoordGeom;

/// Converts between the three ways to state a place along an alignment. A distance runs along the line from its start.
/// An internal station is the start station plus the distance; files use it for profiles, sections and templates. The
/// stations that the surveyor reads and types follow the station equations.
class StationNumbers {
public:
    StationNumbers() = default;
    /// `length` is the length of the alignment's line.
    StationNumbers(const Alignment &alignment, double length);

    /// Returns the distance of a station. If an equation repeats the station, the place farther along counts; a station
    /// that an equation leaves out is counted on from the part before it.
    double StationToDistance(double station) const;
    /// Returns all distances that have this station, in ascending order: none in the gap of an equation, several where
    /// equations repeat the station. Places beyond the ends count only if the line itself does not have the station.
    std::vector<double> distancesAtStation(double station) const;
    /// Returns the station at a distance; at an equation itself, the station back.
    double DistanceToStation(double distance) const;

    double internalToDistance(double internal) const { return internal - m_start; }
    double distanceToInternal(double distance) const { return m_start + distance; }

private:
    /// The line between two equations, where the stations count without a jump.
    struct Part {
        double begin; // internal station, as is `end`
        double end;
        double station; // station at `begin`
        int direction; // -1 where stations count down
    };
    double m_start = 0;
    std::vector<Part> m_parts; // empty without equations
};

/// A snapshot of an alignment's horizontal line. It can be used on any thread, and does not follow later changes. Only
/// the alignment's first geometry counts. An element that cannot be computed (a spiral between two radii, a missing
/// point) keeps its length, so that later stations are right, but has no points.
class AlignmentGeometry {
public:
    AlignmentGeometry() = default;
    explicit AlignmentGeometry(const Alignment &alignment);
    explicit AlignmentGeometry(const CoordGeom &geometry);

    bool isEmpty() const { return m_elements.empty(); }
    double length() const { return m_length; }
    const StationNumbers &stations() const { return m_stations; }

    /// Returns the point at a station, `offset` to the right. Unless `strict`, the first element is continued before
    /// its start, and the last one, if it is a line, beyond its end. Returns nullopt where there is no geometry.
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0, bool strict = false) const;
    std::optional<PntXYZ> PointAtDistance(double distance, double offset = 0, bool strict = false) const;

    /// Returns station and offset of the nearest place where `point` lies at a right angle to the line, or nullopt if
    /// there is none. Unless `strict`, a line at the start or end of the alignment is extended. With a reference
    /// distance, places near it along the line are preferred, such as those on one leg of a hairpin bend.
    std::optional<StationOffset> StationOffsetOfPoint(
        const PntXYZ &point, bool strict = false, std::optional<double> referenceDistance = std::nullopt) const;
    /// Like StationOffsetOfPoint(), but with the distance along the line instead of the station.
    std::optional<StationOffset> DistanceOffsetOfPoint(
        const PntXYZ &point, bool strict = false, std::optional<double> referenceDistance = std::nullopt) const;

    /// Returns how far `to` lies ahead of `from` along the line, negative if it lies behind. On a closed line, the
    /// shorter way counts.
    double signedDistance(double from, double to) const;

    /// Returns the azimuth from the line to its right side, at a right angle; undefined if the line has no point there.
    double OffsetDirectionAtStation(double station) const;
    /// Returns where the endless line through `point` with this azimuth crosses the alignment. Only the first piece
    /// that it crosses counts.
    Crossing Intersect(const PntXYZ &point, double azimuth) const;
    /// Returns the index of the element, from 0; -1 beyond the end.
    int ElementIndexAtStation(double station) const;
    /// Returns the station where an element starts. Elements are counted from 1; an unknown one gives undefined.
    double StationAtElementStart(int number) const;

    struct Element {
        double start; // distance
        double length;
        int firstPiece;
        int pieceCount;
        bool isLine; // a LandXML Line, not an arc, spiral or chain
        double end() const { return start + length; }
    };
    const std::vector<Element> &elements() const { return m_elements; }
    const PlanPiece &piece(int number) const { return m_pieces[std::size_t(number)].piece; }
    double pieceStart(int number) const { return m_pieces[std::size_t(number)].start; }

    /// An element that has a length but no geometry. Points beside it have no station.
    struct Gap {
        double start; // distance
        double end;
        PntXYZ from; // undefined if the file does not give the point
        PntXYZ to;
    };
    const std::vector<Gap> &gaps() const { return m_gaps; }

private:
    struct Placed {
        PlanPiece piece;
        double start;
    };
    /// A circle around a run of consecutive pieces, for a fast search of the nearest one. A negative radius means no
    /// pieces.
    struct Circle {
        double x = 0, y = 0, radius = -1;
    };
    struct Nearest;
    struct Expected;
    void add(const CoordGeom &geometry);
    bool isRing() const;
    void computeCircles();
    std::optional<StationOffset> nearestPlace(
        const PntXYZ &point, bool strict, std::optional<double> referenceDistance) const;
    bool isBesideGap(const PntXYZ &point, const StationOffset &found, std::optional<double> referenceDistance) const;
    double distanceTo(const PntXYZ &p, const Circle &circle) const;
    void search(std::size_t node, const PntXYZ &p, Nearest &nearest) const;
    void search(std::size_t node, const PntXYZ &p, Expected &expected) const;

    StationNumbers m_stations;
    std::vector<Element> m_elements;
    int m_first = 0, m_last = -1; // the first and last element that have a length
    std::vector<Placed> m_pieces;
    std::vector<Gap> m_gaps;
    std::vector<Circle> m_circles; // a binary tree: node i has the children 2i and 2i+1, and the leaves are the pieces
    std::size_t m_leaves = 0;
    double m_length = 0;
};
