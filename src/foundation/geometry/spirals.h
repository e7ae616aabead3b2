#pragma once

#include "foundation/geometry/arcs.h"
#include "foundation/geometry/clothoid.h"

#include <optional>

/// One transition spiral of an alignment, between a tangent and a curve.
struct SpiralElement {
    PntXYZ start;
    PntXYZ pi; // where the tangents at start and end meet
    PntXYZ end;
    double length = undefined;
    bool startInfinite = true; // infinite radius: the tangent's side
    double radiusStart = undefined;
    bool endInfinite = false;
    double radiusEnd = undefined;
    bool clockwise = true;
    bool clothoid = true; // other spirals are refused
};

struct SpiralLengths {
    double ls = undefined; // entry spiral
    double lc = undefined; // arc
    double total = undefined;
};

struct SpiralPosition {
    double s = undefined; // from TS on the entry spiral, from CS on the exit spiral
    double offset = undefined;
    bool isOnSpiral = false;
};

/// An entry spiral (TS to SC), an arc about CC (SC to CS) and an exit spiral (CS to ST); or only one of the spirals.
/// Lengths are coordinate lengths.
class SpiralSolution {
public:
    enum Kind { Nothing = 0, SpiralCurveSpiral = 1, EntrySpiral = 2, ExitSpiral = 3 };
    struct KeyPoints {
        PntXYZ ts, sc, cc, cs, st;
    };

    /// Solves the curve through its key points. The two spirals may differ, and either may have no length. False when
    /// the points do not describe such a curve.
    bool spiral_calcFromPnts(const KeyPoints &points);

    /// Solves the symmetric curve between two tangents that meet in the PI. The back azimuth leads from the PI back
    /// along the first tangent, the ahead azimuth along the second one. The degree of curve is the turn over an arc of
    /// 100. False when the spirals find no room.
    bool spiral_solve(const PntXYZ &pi, double backAzimuth, double aheadAzimuth, double degreeOfCurve, double ls);

    Kind spiral_solveKeyPnts(const SpiralElement &element);

    Kind kind() const { return m_kind; }
    const KeyPoints &keyPoints() const { return m_points; }
    int direction() const { return m_direction; }
    SpiralLengths spiral_getLengths() const;

    /// On the single spiral that was solved, from its start.
    std::optional<PntXYZ> spiral_getPntAtStaOff(double station, double offset) const;

    /// On the entry or the exit spiral; beyond TS and ST the tangents continue.
    std::optional<PntXYZ> spiral_pntAtStaOff(bool entry, double s, double offset) const;
    /// Missing where the point has no foot on the spiral or its tangent.
    SpiralPosition spiral_staOffAtPnt(bool entry, const PntXYZ &p) const;

    const Clothoid &entrySpiral() const { return m_entry; }
    /// Runs from ST back to CS.
    const Clothoid &exitSpiral() const { return m_exit; }

private:
    Kind m_kind = Nothing;
    KeyPoints m_points;
    Clothoid m_entry;
    Clothoid m_exit;
    int m_direction = 0;
    double m_arcLength = 0;
};
