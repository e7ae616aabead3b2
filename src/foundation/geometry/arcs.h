#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogocalc.h"

#include <optional>

// A direction of turning is 1 clockwise, -1 counter-clockwise, 0 undetermined.

/// Returns the direction of the short arc from `a` about the centre to `b`; 0 for a half circle.
int crvdir(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b);

/// Returns the length of the short arc on the ground, arc_longLen() that of the long one. The length is positive
/// clockwise, and 0 if `a` or `b` is on the centre.
double arc_len(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale = 1.0);
double arc_longLen(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale = 1.0);

/// The direction of an arc and the angle through which it turns, 0 to 360 degrees.
struct ArcTurn {
    int direction = 0;
    double sweep = undefined;
};

/// Returns the short arc from `a` about the centre to `b`, or the long one if `longArc` is true. In a half circle,
/// `longArc` means counter-clockwise. If `direction` is given, the arc turns that way, and `longArc` only makes a full
/// circle if `a` and `b` coincide. Returns nullopt if `a` or `b` is on the centre.
std::optional<ArcTurn> arcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, bool longArc, int direction = 0);

/// The arc from its start (PC) through a point on the curve (POC) to its end (PT).
class ThreePointArc {
public:
    struct CurveInfo {
        double radius = undefined;
        double length = undefined;
        int direction = 0;
        bool largeArc = false; // arcTurn() needs only this and the centre to give the arc
    };

    /// Computes the arc. If the start is also the end, this is the full circle. The Failure is meant for err_box().
    [[nodiscard]] std::optional<Failure> tsc3ptc_calc3PntCurve(
        const PntXYZ &pc, const PntXYZ &poc, const PntXYZ &pt, double scale = 1.0);

    /// Returns the values of the computed arc on the ground; nullopt if there is none.
    std::optional<CurveInfo> c3ptc_getCurveInfo() const { return m_info; }
    /// Undefined if there is no computed arc.
    const PntXYZ &centre() const { return m_centre; }

private:
    PntXYZ m_centre;
    std::optional<CurveInfo> m_info;
};
