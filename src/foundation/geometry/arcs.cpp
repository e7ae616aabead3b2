#include "foundation/geometry/arcs.h"

#include "foundation/geometry/intersections.h"
#include "foundation/text.h"
#include "text_numbers.h"

#include <cmath>

int crvdir(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b)
{
    const double turn = shrtang(a, centre, b);
    if (std::abs(std::abs(turn) - 180) < 0.0000001)
        return 0;
    return turn > 0 ? 1 : turn < 0 ? -1 : 0;
}

double arc_len(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale)
{
    const double turn = shrtang(a, centre, b);
    return isDefined(turn) ? degToRad(turn) * dist(a, centre, scale) : 0;
}

double arc_longLen(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, double scale)
{
    const double turn = shrtang(a, centre, b);
    return isDefined(turn) ? degToRad(turn < 0 ? turn + 360 : turn - 360) * dist(a, centre, scale) : 0;
}

std::optional<ArcTurn> arcTurn(const PntXYZ &a, const PntXYZ &centre, const PntXYZ &b, bool longArc, int direction)
{
    const double turn = shrtang(a, centre, b);
    if (!isDefined(turn))
        return std::nullopt;
    if (direction == 0) {
        const int shortWay = crvdir(a, centre, b);
        direction = shortWay == 0 ? (longArc ? -1 : 1) : longArc ? -shortWay : shortWay;
    }
    const double sweep = normang(direction * turn);
    return ArcTurn{direction, sweep == 0 && longArc ? 360 : sweep};
}

std::optional<Failure> ThreePointArc::tsc3ptc_calc3PntCurve(
    const PntXYZ &pc, const PntXYZ &poc, const PntXYZ &pt, double scale)
{
    m_centre = {};
    m_info.reset();
    if (cogoCalc_samePnts(pc, poc, scale) != 0)
        return Failure{CLoadStr(text::ArcStartAndMiddleAreOne)};
    if (cogoCalc_samePnts(poc, pt, scale) != 0)
        return Failure{CLoadStr(text::ArcMiddleAndEndAreOne)};

    if (dist(pc, pt, scale) < 0.0005) {
        m_centre = {(pc.x + poc.x) / 2, (pc.y + poc.y) / 2, pc.z};
        const double radius = dist(pc, m_centre, scale);
        m_info = CurveInfo{radius, degToRad(360) * radius, 1, true};
        return std::nullopt;
    }
    const double offset = stacalc_lineDistOff(pc, pt, poc, scale).offset;
    if (!(std::abs(offset) >= 0.001))
        return Failure{CLoadStr(text::ArcPointsInLine)};

    m_centre = circleCentre(pc, poc, pt).value_or(PntXYZ());
    m_centre.z = 0;

    // A curve that passes left of its chord turns clockwise.
    const int direction = offset < 0 ? 1 : -1;
    const ArcTurn arc = arcTurn(pc, m_centre, pt, false, direction).value_or(ArcTurn());
    const bool isHalf = std::abs(arc.sweep - 180) < 0.0000001;
    const double radius = dist(pc, m_centre, scale);
    m_info = CurveInfo{radius, degToRad(arc.sweep) * radius, direction, isHalf ? direction < 0 : arc.sweep > 180};
    return std::nullopt;
}
