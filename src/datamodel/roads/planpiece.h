#pragma once

#include "foundation/geometry/intersections.h"
#include "foundation/geometry/stationcalc.h"

#include <optional>
#include <vector>

/// One piece of a line in plan: a straight line, a circular arc or a clothoid. The value never changes. Distances count
/// from the start of the piece; offsets are positive to the right.
class PlanPiece {
public:
    enum Shape { Straight, Arc, Spiral };

    // These return nullopt if a point is missing, the piece has no length, or the values contradict each other.
    static std::optional<PlanPiece> line(const PntXYZ &start, const PntXYZ &end);
    /// `direction` is 1 for a clockwise arc, -1 for a counter-clockwise one.
    static std::optional<PlanPiece> arc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, int direction);
    /// An arc through three points; a straight line if they lie on one.
    static std::optional<PlanPiece> through(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end);
    /// A clothoid between a tangent and a radius.
    static std::optional<PlanPiece> spiral(const SpiralElement &element);

    Shape shape() const { return m_shape; }
    double length() const { return m_length; }
    const PntXYZ &start() const { return m_start; }
    const PntXYZ &end() const { return m_end; }
    double azimuthAt(double s) const;
    /// Returns the point at distance `s`. Before the start and beyond the end, a line continues straight and a curve
    /// keeps its shape.
    PntXYZ pointAt(double s, double offset = 0) const;
    /// Returns points from start to end whose connecting lines approximate the piece.
    std::vector<PntXYZ> chordedLine() const;

    /// Returns distance and offset of the place where `p` lies at a right angle to the piece, or nullopt if there is
    /// none.
    std::optional<StationOffset> perpendicularFootOf(const PntXYZ &p) const;
    /// Like perpendicularFootOf(), but extends a straight piece in both directions. Returns nullopt for curves.
    std::optional<StationOffset> perpendicularFootOnLine(const PntXYZ &p) const;

    /// Returns where the endless line through `point` with this azimuth crosses the piece.
    Crossing crossingsWith(const PntXYZ &point, double azimuth) const;

private:
    PlanPiece() = default;
    std::optional<StationOffset> footOnPiece(const PntXYZ &p) const;
    void setDirections();
    Crossing spiralCrossings(const PntXYZ &point, double azimuth) const;

    Shape m_shape = Straight;
    double m_length = 0;
    PntXYZ m_start;
    PntXYZ m_end;
    StationCalc m_calc; // of lines and arcs
    Clothoid m_clothoid;
    bool m_isLargeArc = false;
    bool m_runsToTangent = false; // the piece ends at its tangent, where m_clothoid starts
    double m_startSin = 0, m_startCos = 1, m_endSin = 0, m_endCos = 1; // of the azimuths at both ends
};
