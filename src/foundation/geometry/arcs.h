#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogocalc.h"

#include <optional>

// A direction of turning is 1 clockwise, -1 counter-clockwise, 0 undetermined.

/// How the short arc from a about the centre to b turns; 0 for a half circle.
int crvdir(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b);

/// Length of the short arc and of the long one, positive clockwise; 0 when a or b lies on the centre.
double arc_len(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale = 1.0);
double arc_longLen(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale = 1.0);

/// An arc's direction and how far it turns, 0 to 360 degrees.
struct ArcTurn {
    int direction = 0;
    double sweep = undefined;
};

/// The arc from a about the centre to b, the long way when asked for. A half circle has no long way: there the flag
/// means counter-clockwise, unless the direction is given. Nothing when a or b lies on the centre.
std::optional<ArcTurn> arcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, bool longArc, int direction = 0);

/// The arc from its start (PC) through a point on the curve (POC) to its end (PT).
class ThreePointArc {
public:
    struct CurveInfo {
        double radius = undefined;
        double length = undefined;
        int direction = 0;
        bool largeArc = false; // with the centre this tells the arc, see arcTurn
    };

    /// Solves the arc; a start that is also the end gives the full circle. The failure is for the error box.
    [[nodiscard]] std::optional<Failure> tsc3ptc_calc3PntCurve(
        const PntXYZ &pc, const PntXYZ &poc, const PntXYZ &pt, double scale = 1.0);

    /// Of the solved arc, on the ground; nothing when there is none.
    std::optional<CurveInfo> c3ptc_getCurveInfo() const { return m_info; }
    /// Undefined without a solved arc.
    const PntXYZ &centre() const { return m_centre; }

private:
    PntXYZ m_centre;
    std::optional<CurveInfo> m_info;
};
