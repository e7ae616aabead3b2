#pragma once

#include "foundation/geometry/spirals.h"

#include <array>
#include <optional>

/// One piece of a line: a straight line, an arc about a centre, an arc through three points or a spiral-curve-spiral.
struct StationSegment {
    enum Kind { Line = 0, Arc = 1, ThreePointArc = 2, SpiralCurveSpiral = 3 };

    Kind kind = Line;
    PntXYZ start{}; // TS of a spiral-curve-spiral
    PntXYZ curveStart{}; // SC
    PntXYZ middle{}; // the centre, or the point on the curve of a three-point arc
    PntXYZ curveEnd{}; // CS
    PntXYZ end{}; // ST
    double startStation = 0;
    bool longArc = false; // of an arc about a centre: the long way round
    // Of an arc about a centre: 1 clockwise, -1 counter-clockwise, 0 if it follows from the points and `longArc`.
    int direction = 0;
};

/// Converts between coordinates and stations with offsets along one segment. After stacalc_initWithPnts(), all
/// functions are thread-safe. Stations continue before the start and after the end: along the line, around the circle,
/// or on the tangents of the spirals.
class StationCalc {
public:
    /// Sets up the segment. Returns false if a point is missing or the points do not give such a segment; then no other
    /// function returns a result. A three-point arc whose points are on a line becomes a line.
    bool stacalc_initWithPnts(const StationSegment &segment, double scale = 1.0);

    /// Returns the station and offset of the place on the segment that is nearest to `p`.
    std::optional<StationOffset> stacalc_staoff(const PntXYZ &p) const;
    /// Returns the point at a station and an offset. Its elevation is interpolated between the segment's points.
    std::optional<PntXYZ> stacalc_xy(double station, double offset) const;

    StationSegment::Kind kind() const { return m_kind; }
    const PntXYZ &centre() const { return m_centre; }
    double stacalc_endStation() const { return m_startStation + stacalc_getTotallen(); }
    double stacalc_getRadius() const { return m_radius / m_scale; }
    int stacalc_getDir() const { return m_direction; }
    /// Returns the length of the line or the circular arc.
    double stacalc_getArclen() const { return m_length / m_scale; }
    double stacalc_getTotallen() const { return (m_entryLength + m_length + m_exitLength) / m_scale; }

private:
    bool setUpLine(const StationSegment &segment);
    bool setUpArc(const StationSegment &segment);
    bool setUpThreePointArc(const StationSegment &segment);
    bool setUpSpirals(const StationSegment &segment);
    void setArc(const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, ArcTurn turn);

    // These use coordinate lengths from the start of the segment.
    StationOffset onLine(const PntXYZ &p) const;
    StationOffset onArc(const PntXYZ &p) const;
    StationOffset onSpirals(const PntXYZ &p) const;
    PntXYZ pointOnArc(double fromArcStart, double offset) const;
    PntXYZ pointOnSpirals(double s, double offset) const;
    double elevationAt(double s) const;

    bool m_isSetUp = false;
    StationSegment::Kind m_kind = StationSegment::Line;
    double m_scale = 1;
    double m_startStation = 0;
    PntXYZ m_start;
    PntXYZ m_end;
    double m_sin = 0, m_cos = 1; // of the line's azimuth

    // The circular arc.
    PntXYZ m_centre;
    double m_radius = undefined;
    double m_startAzimuth = 0; // from the centre to the arc's start
    double m_sweep = 0;
    int m_direction = 1;

    double m_length = 0; // of the line or arc
    double m_entryLength = 0;
    double m_exitLength = 0;
    SpiralSolution m_spirals;

    // A known elevation, with its length from the start.
    struct Level {
        double s = 0;
        double z = undefined;
    };
    std::array<Level, 4> m_levels;
    int m_levelCount = 0;
};
