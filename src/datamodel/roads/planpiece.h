#pragma once

#include "foundation/geometry/intersections.h"
#include "foundation/geometry/stationcalc.h"

#include <optional>
#include <vector>

/// One piece of a line in the plan: straight, circular or a clothoid. A value that answers questions, measured from its
/// start, and never changes. Offsets are positive to the right.
class PlanPiece {
public:
    enum Shape { Straight, Arc, Spiral };

    // Nothing when a point is missing, the piece has no length, or the values contradict each other.
    static std::optional<PlanPiece> line(const PntXYZ &start, const PntXYZ &end);
    /// `direction` is 1 clockwise, -1 counter-clockwise.
    static std::optional<PlanPiece> arc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, int direction);
    /// A straight line when the points lie on one.
    static std::optional<PlanPiece> through(const PntXYZ &start, const PntXYZ &onCurve, const PntXYZ &end);
    /// Between a tangent and a radius.
    static std::optional<PlanPiece> spiral(const SpiralElement &element);

    Shape shape() const { return m_shape; }
    double length() const { return m_length; }
    const PntXYZ &start() const { return m_start; }
    const PntXYZ &end() const { return m_end; }
    double azimuthAt(double s) const;
    /// Also before the start and beyond the end, where a line runs on straight and a curve keeps its shape.
    PntXYZ pointAt(double s, double offset = 0) const;
    /// From its start to its end by chords.
    std::vector<PntXYZ> chordedLine() const;

    /// The place on the piece that lies square to p; nothing when there is none.
    std::optional<StationOffset> perpendicularFootOf(const PntXYZ &p) const;
    /// The place on the endless line that a straight piece is part of.
    std::optional<StationOffset> perpendicularFootOnLine(const PntXYZ &p) const;

    /// Where the endless line through a point crosses the piece.
    Crossing crossingsWith(const PntXYZ &point, double azimuth) const;

private:
    PlanPiece() = default;
    std::optional<StationOffset> squareFoot(const PntXYZ &p) const;
    void setDirections();
    Crossing spiralCrossings(const PntXYZ &point, double azimuth) const;

    Shape m_shape = Straight;
    double m_length = 0;
    PntXYZ m_start;
    PntXYZ m_end;
    StationCalc m_calc; // of lines and arcs
    Clothoid m_clothoid;
    bool m_isLargeArc = false;
    bool m_runsToTangent = false; // the clothoid runs from its tangent point back to the start
    double m_startSin = 0, m_startCos = 1, m_endSin = 0, m_endCos = 1; // of the azimuths at both ends
};
