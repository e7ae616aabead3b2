#pragma once

#include "datamodel/roads/planpiece.h"

#include <vector>

class Alignment;
class CoordGeom;

/// How the stations along an alignment count. A distance runs along the line from its start. Files hold internal
/// stations, the start station plus the distance, for everything along the line: profiles, sections, templates. What
/// the surveyor reads and types are stations that follow the station equations.
class StationNumbers {
public:
    StationNumbers() = default;
    /// `length` is that of the line.
    StationNumbers(const Alignment &alignment, double length);

    /// A station that an equation repeats is the one farther along; one that it leaves out counts on from the part
    /// before.
    double StationToDistance(double station) const;
    /// Every place that has this station, in their order along the line: none in an equation's gap, several where
    /// equations repeat it. Only a station that the line itself doesn't have is looked for beyond its ends.
    std::vector<double> distancesAtStation(double station) const;
    /// At an equation itself the station back.
    double DistanceToStation(double distance) const;

    double internalToDistance(double internal) const { return internal - m_start; }
    double distanceToInternal(double distance) const { return m_start + distance; }

private:
    /// Between two equations.
    struct Part {
        double begin; // internal
        double end;
        double station; // at the begin
        int direction; // -1 where stations count down
    };
    double m_start = 0;
    std::vector<Part> m_parts; // none without equations
};

/// The horizontal line of an alignment as it is now: a value that answers questions, from any thread, and doesn't
/// follow later changes. Only the alignment's first geometry counts. An element that cannot be computed (a spiral
/// between two radii, a missing point) keeps its length, so that the stations behind it are right, and has no points.
class AlignmentGeometry {
public:
    AlignmentGeometry() = default;
    explicit AlignmentGeometry(const Alignment &alignment);
    explicit AlignmentGeometry(const CoordGeom &geometry);

    bool isEmpty() const { return m_elements.empty(); }
    double length() const { return m_length; }
    const StationNumbers &stations() const { return m_stations; }

    /// The point at a station. Unless `strict`, the first element also answers for stations before it, and the last
    /// one, if it is a line, for stations beyond it.
    std::optional<PntXYZ> PointAtStation(double station, double offset = 0, bool strict = false) const;
    std::optional<PntXYZ> PointAtDistance(double distance, double offset = 0, bool strict = false) const;

    /// Station and offset of the nearest place that lies square to the point; nothing when there is none. Unless
    /// `strict`, a line at the start or the end of the alignment counts on. With a reference distance a nearer place is
    /// only taken when it isn't farther from there along the line.
    std::optional<StationOffset> StationOffsetOfPoint(
        const PntXYZ &point, bool strict = false, std::optional<double> referenceDistance = std::nullopt) const;
    /// With the distance along the line in place of the station.
    std::optional<StationOffset> DistanceOffsetOfPoint(
        const PntXYZ &point, bool strict = false, std::optional<double> referenceDistance = std::nullopt) const;

    /// From one distance to another, below 0 for back. A ring goes on at its start, and the shorter way counts.
    double signedDistance(double from, double to) const;

    /// The azimuth from the line to its right side, square to it.
    double OffsetDirectionAtStation(double station) const;
    /// Where the endless line through a point crosses the first element that it crosses.
    Crossing Intersect(const PntXYZ &point, double azimuth) const;
    /// From 0; -1 beyond the end.
    int ElementIndexAtStation(double station) const;
    /// Counted from 1; undefined without such an element.
    double StationAtElementStart(int number) const;

    struct Element {
        double start; // distance
        double length;
        int firstPiece;
        int pieceCount;
        bool isLine; // a single one
        double end() const { return start + length; }
    };
    const std::vector<Element> &elements() const { return m_elements; }
    const PlanPiece &piece(int number) const { return m_pieces[std::size_t(number)].piece; }
    double pieceStart(int number) const { return m_pieces[std::size_t(number)].start; }

    /// An element that has a length and no geometry. A place beside it has no station.
    struct Gap {
        double start; // distance
        double end;
        PntXYZ from; // undefined where the file does not say
        PntXYZ to;
    };
    const std::vector<Gap> &gaps() const { return m_gaps; }

private:
    struct Placed {
        PlanPiece piece;
        double start;
    };
    /// Holds everything of some pieces that follow each other.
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
    int m_first = 0, m_last = -1; // elements without a length at the ends don't count
    std::vector<Placed> m_pieces;
    std::vector<Gap> m_gaps;
    std::vector<Circle> m_circles; // a binary tree: below node i lie 2i and 2i+1, the lowest row is the pieces
    std::size_t m_leaves = 0;
    double m_length = 0;
};
