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
    bool startInfinite = true; // infinite radius, where the spiral joins the tangent
    double radiusStart = undefined;
    bool endInfinite = false;
    double radiusEnd = undefined;
    bool clockwise = true;
    bool clothoid = true; // other kinds of spirals are refused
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

/// A curve with an entry spiral (TS to SC), an arc about CC (SC to CS) and an exit spiral (CS to ST), or a single
/// spiral. Lengths are coordinate lengths.
class SpiralSolution {
public:
    enum Kind { Nothing = 0, SpiralCurveSpiral = 1, EntrySpiral = 2, ExitSpiral = 3 };
    struct KeyPoints {
        PntXYZ ts, sc, cc, cs, st;
    };

    /// Computes the curve from its key points. The two spirals may differ, and each may have the length 0. Returns
    /// false if the points do not give such a curve.
    bool spiral_calcFromPnts(const KeyPoints &points);

    /// Computes the symmetric curve between two tangents that meet in the PI. `backAzimuth` points from the PI back
    /// along the first tangent, `aheadAzimuth` along the second one. `degreeOfCurve` is the angle of an arc of length
    /// 100. Returns false if there is no room for the spirals.
    bool spiral_solve(const PntXYZ &pi, double backAzimuth, double aheadAzimuth, double degreeOfCurve, double ls);

    Kind spiral_solveKeyPnts(const SpiralElement &element);

    Kind kind() const { return m_kind; }
    const KeyPoints &keyPoints() const { return m_points; }
    int direction() const { return m_direction; }
    SpiralLengths spiral_getLengths() const;

    /// Returns a point of the single spiral, with the station counted from its start; nullopt if there is no single
    /// spiral.
    std::optional<PntXYZ> spiral_getPntAtStaOff(double station, double offset) const;

    /// Returns a point of the entry or the exit spiral. Beyond TS and ST, the point is on the tangent.
    std::optional<PntXYZ> spiral_pntAtStaOff(bool entry, double s, double offset) const;
    /// Returns undefined values if the point has no foot on the spiral or its tangent.
    SpiralPosition spiral_staOffAtPnt(bool entry, const PntXYZ &p) const;

    const Clothoid &entrySpiral() const { return m_entry; }
    /// Returns the exit spiral, which runs from ST back to CS.
    const Clothoid &exitSpiral() const { return m_exit; }

private:
    Kind m_kind = Nothing;
    KeyPoints m_points;
    Clothoid m_entry;
    Clothoid m_exit;
    int m_direction = 0;
    double m_arcLength = 0;
};
