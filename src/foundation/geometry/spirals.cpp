#include "foundation/geometry/spirals.h"

#include <cmath>

namespace {

/// A spiral from its tangent point to the arc, and the angle in degrees between it and the arc where they meet.
struct Side {
    Clothoid spiral;
    double kink = undefined;
};

Side sideOf(const PntXYZ &tangentPoint, const PntXYZ &curveEnd, const PntXYZ &centre, int direction)
{
    const double radius = dist(centre, curveEnd);
    const double curveTangent = azm(centre, curveEnd) + 90 * direction;
    if (dist(tangentPoint, curveEnd) < 0.0005)
        return {Clothoid(tangentPoint, curveTangent, 0, radius, direction), 0};
    const auto spiral = Clothoid::throughEnd(tangentPoint, curveEnd, radius, direction);
    if (!spiral)
        return {};
    return {*spiral, std::abs(difazm(curveTangent, spiral->azimuthAt(spiral->length())))};
}

constexpr double largestKink = 1; // degrees; key points may be rounded, or belong to a similar kind of spiral

double arcLengthOf(const SpiralSolution::KeyPoints &points, int direction)
{
    const auto arc = arcTurn(points.sc, points.cc, points.cs, false, direction);
    if (!arc)
        return undefined;
    const double radius = dist(points.cc, points.sc);
    const double length = degToRad(arc->sweep) * radius;
    // Where the spirals touch, rounding may put CS just before SC.
    return degToRad(360) * radius - length < 0.01 ? 0 : length;
}

} // namespace

bool SpiralSolution::spiral_calcFromPnts(const KeyPoints &points)
{
    *this = SpiralSolution();
    for (const PntXYZ *point : {&points.ts, &points.sc, &points.cc, &points.cs, &points.st}) {
        if (!crds_xyDefined(*point))
            return false;
    }
    double smallest = 2 * largestKink;
    const int arcDirection = crvdir(points.sc, points.cc, points.cs);
    for (const int direction : {arcDirection < 0 ? -1 : 1, arcDirection < 0 ? 1 : -1}) {
        const Side entry = sideOf(points.ts, points.sc, points.cc, direction);
        const Side exit = sideOf(points.st, points.cs, points.cc, -direction);
        if (entry.kink < largestKink && exit.kink < largestKink && entry.kink + exit.kink < smallest) {
            smallest = entry.kink + exit.kink;
            m_entry = entry.spiral;
            m_exit = exit.spiral;
            m_direction = direction;
        }
    }
    if (m_direction == 0)
        return false;
    m_points = points;
    m_arcLength = arcLengthOf(points, m_direction);
    m_kind = isDefined(m_arcLength) ? SpiralCurveSpiral : Nothing;
    return m_kind != Nothing;
}

bool SpiralSolution::spiral_solve(
    const PntXYZ &pi, double backAzimuth, double aheadAzimuth, double degreeOfCurve, double ls)
{
    *this = SpiralSolution();
    if (!(degreeOfCurve >= 0.0001) || !(ls >= 0) || !crds_xyDefined(pi) || !isDefined(backAzimuth)
        || !isDefined(aheadAzimuth))
        return false;
    const double turn = difazm(rvrs_azm(backAzimuth), aheadAzimuth);
    const double delta = std::abs(turn);
    if (delta < 0.0001 || delta > 179.9999)
        return false;

    const double radius = cogo_radToDeg(100) / degreeOfCurve, spiralAngle = ls / (2 * radius);
    const double arcAngle = degToRad(delta) - 2 * spiralAngle;
    if (arcAngle < 0)
        return false;
    const int direction = turn > 0 ? 1 : -1;
    // The spirals move the arc inwards by p and its start ahead by k. From this follows the length of the tangents: T =
    // (R + p) tan(delta / 2) + k.
    const TangentOffset end = spiral_xyAtLength(ls, spiralAngle);
    const double shift = end.y - radius * (1 - std::cos(spiralAngle)), ahead = end.x - radius * std::sin(spiralAngle);
    const double tangent = (radius + shift) * std::tan(degToRad(delta) / 2) + ahead;

    m_points.ts = traversed(pi, backAzimuth, tangent);
    m_points.st = traversed(pi, aheadAzimuth, tangent);
    m_entry = Clothoid(m_points.ts, rvrs_azm(backAzimuth), ls, radius, direction);
    m_exit = Clothoid(m_points.st, rvrs_azm(aheadAzimuth), ls, radius, -direction);
    m_points.sc = m_entry.pointAt(ls);
    m_points.cs = m_exit.pointAt(ls);
    m_points.cc = m_entry.pointAt(ls, direction * radius);
    m_direction = direction;
    m_arcLength = arcAngle * radius;
    m_kind = SpiralCurveSpiral;
    return true;
}

SpiralSolution::Kind SpiralSolution::spiral_solveKeyPnts(const SpiralElement &element)
{
    *this = SpiralSolution();
    const double radius = element.startInfinite ? element.radiusEnd : element.radiusStart;
    if (!element.clothoid || element.startInfinite == element.endInfinite || !(element.length > 0) || !(radius > 0))
        return Nothing;
    const PntXYZ &tangentPoint = element.startInfinite ? element.start : element.end;
    if (cogoCalc_samePnts(tangentPoint, element.pi) != 0)
        return Nothing;

    m_direction = element.clockwise ? 1 : -1;
    const double azimuth = azm(tangentPoint, element.pi);
    if (element.startInfinite) {
        m_entry = Clothoid(element.start, azimuth, element.length, radius, m_direction);
        m_points.ts = element.start;
        m_points.sc = element.end;
        m_kind = EntrySpiral;
    } else {
        m_exit = Clothoid(element.end, azimuth, element.length, radius, -m_direction);
        m_points.cs = element.start;
        m_points.st = element.end;
        m_kind = ExitSpiral;
    }
    return m_kind;
}

SpiralLengths SpiralSolution::spiral_getLengths() const
{
    switch (m_kind) {
    case Nothing:
        return {};
    case EntrySpiral:
        return {m_entry.length(), 0, m_entry.length()};
    case ExitSpiral:
        return {m_exit.length(), 0, m_exit.length()};
    case SpiralCurveSpiral:
        break;
    }
    return {m_entry.length(), m_arcLength, m_entry.length() + m_arcLength + m_exit.length()};
}

std::optional<PntXYZ> SpiralSolution::spiral_getPntAtStaOff(double station, double offset) const
{
    if (m_kind != EntrySpiral && m_kind != ExitSpiral)
        return std::nullopt;
    return spiral_pntAtStaOff(m_kind == EntrySpiral, station, offset);
}

std::optional<PntXYZ> SpiralSolution::spiral_pntAtStaOff(bool entry, double s, double offset) const
{
    if (m_kind == Nothing || m_kind == (entry ? ExitSpiral : EntrySpiral))
        return std::nullopt;
    return entry ? m_entry.pointAt(s, offset) : m_exit.pointAt(m_exit.length() - s, -offset);
}

SpiralPosition SpiralSolution::spiral_staOffAtPnt(bool entry, const PntXYZ &p) const
{
    if (m_kind == Nothing || m_kind == (entry ? ExitSpiral : EntrySpiral))
        return {};
    const Clothoid &spiral = entry ? m_entry : m_exit;
    const auto fromTangentPoint = [&](double s, double offset, bool isOnSpiral) {
        return entry ? SpiralPosition{s, offset, isOnSpiral} : SpiralPosition{spiral.length() - s, -offset, isOnSpiral};
    };
    const double ahead = spiral.aheadOfStart(p);
    if (ahead < 0)
        return fromTangentPoint(ahead, spiral.besideStart(p), false);
    const auto foot = spiral.perpendicularFootOf(p);
    return foot ? fromTangentPoint(foot->station, foot->offset, true) : SpiralPosition();
}
