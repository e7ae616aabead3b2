#include "foundation/geometry/intersections.h"

#include <cmath>

namespace {

/// Curves that are less than this length apart touch each other. The rounding of coordinates in the millions is ten
/// times smaller.
constexpr double touching = 1e-7;

/// Returns half the length of the chord at the distance `aside` from the centre. `overlap` is the length by which the
/// two curves overlap. Returns undefined if they do not meet.
double halfChord(double radius, double aside, double overlap)
{
    if (!(overlap > -touching))
        return undefined;
    return std::sqrt(std::max(0.0, (radius - aside) * (radius + aside)));
}

PntXYZ along(const PntXYZ &from, double azimuth, double length)
{
    const double radians = degToRad(azimuth);
    return {from.x + std::sin(radians) * length, from.y + std::cos(radians) * length};
}

Crossing twoLines(const PntXYZ &a, double azimuth1, const PntXYZ &b, double azimuth2)
{
    if (cogoCalc_samePnts(a, b) == 1)
        return {1, a, {}};
    const double between = std::abs(std::remainder(azimuth1 - azimuth2, 180.0));
    if (!(between >= 0.0000001))
        return {};
    const double r2 = degToRad(azimuth2);
    const double distance
        = ((b.x - a.x) * std::cos(r2) - (b.y - a.y) * std::sin(r2)) / std::sin(degToRad(azimuth1 - azimuth2));
    return {1, along(a, azimuth1, distance), {}};
}

/// The first result is the intersection that is farther ahead on the line.
Crossing lineAndCircle(const PntXYZ &from, double azimuth, const PntXYZ &centre, double radius)
{
    const double radians = degToRad(azimuth), sine = std::sin(radians), cosine = std::cos(radians);
    const double dx = centre.x - from.x, dy = centre.y - from.y;
    const double foot = dx * sine + dy * cosine, aside = dx * cosine - dy * sine;
    const double half = halfChord(radius, aside, radius - std::abs(aside));
    if (!isDefined(half) || !(radius >= 0))
        return {};
    return {2, {from.x + sine * (foot + half), from.y + cosine * (foot + half)},
        {from.x + sine * (foot - half), from.y + cosine * (foot - half)}};
}

/// The first result is the intersection to the right of the line from `a` to `b`.
Crossing twoCircles(const PntXYZ &a, double radius1, const PntXYZ &b, double radius2)
{
    const double distance = dist(a, b);
    if (cogoCalc_samePnts(a, b) != 0 || !(radius1 >= 0) || !(radius2 >= 0))
        return {};
    const double foot = (radius1 * radius1 + distance * distance - radius2 * radius2) / (2 * distance);
    const double overlap = std::min(radius1 + radius2 - distance, distance - std::abs(radius1 - radius2));
    const double half = halfChord(radius1, foot, overlap);
    if (!isDefined(half))
        return {};
    return {2, stacalc_lineXYZ(foot, half, a, b), stacalc_lineXYZ(foot, -half, a, b)};
}

/// The first result is the tangent point to the right of the direction from `from` to the centre.
Crossing tangents(const PntXYZ &from, const PntXYZ &centre, double radius)
{
    const double distance = dist(from, centre);
    if (cogoCalc_samePnts(from, centre) != 0 || !(radius >= 0) || radius > distance)
        return {};
    const double foot = (distance * distance - radius * radius) / distance;
    const double half = std::sqrt(distance * distance - radius * radius) * radius / distance;
    return {2, stacalc_lineXYZ(foot, half, from, centre), stacalc_lineXYZ(foot, -half, from, centre)};
}

void fill(Pnt &point, const PntXYZ &place)
{
    point.x = place.x;
    point.y = place.y;
    point.z = 0;
    point.code = QStringLiteral("Inter Pt");
}

} // namespace

Crossing crossingOf(const PntXYZ &a, const PntXYZ &b, IntersectMode mode, double value1, double value2, double scale)
{
    if (!crds_xyDefined(a) || !crds_xyDefined(b))
        return {};
    switch (mode) {
    case IntersectMode::AzimuthAzimuth:
        return twoLines(a, value1, b, value2);
    case IntersectMode::AzimuthDistance:
        return lineAndCircle(a, value1, b, value2 * scale);
    case IntersectMode::DistanceDistance:
        return twoCircles(a, value1 * scale, b, value2 * scale);
    case IntersectMode::DistanceAzimuth:
        return lineAndCircle(b, value2, a, value1 * scale);
    case IntersectMode::Tangents:
        return tangents(b, a, value1 * scale);
    }
    return {};
}

int intersect(
    const Pnt &a, const Pnt &b, IntersectMode mode, Pnt &out1, Pnt &out2, double value1, double value2, double scale)
{
    const Crossing crossing = crossingOf(a, b, mode, value1, value2, scale);
    const bool beginInOnePoint
        = mode == IntersectMode::AzimuthAzimuth && crossing.count == 1 && cogoCalc_samePnts(a, b) == 1;
    const Pnt start = a; // a may be one of the outputs
    static_cast<PntXYZ &>(out1) = {};
    static_cast<PntXYZ &>(out2) = {};
    if (beginInOnePoint)
        out1 = start;
    else if (crossing.count > 0)
        fill(out1, crossing.first);
    if (crossing.count > 1)
        fill(out2, crossing.second);
    return crossing.count;
}

int intersect_offx(Pnt &out, const Pnt &a, double azimuth1, double offset1, const Pnt &b, double azimuth2,
    double offset2, double scale)
{
    if (!crds_xyDefined(a) || !crds_xyDefined(b) || !isDefined(azimuth1) || !isDefined(azimuth2))
        return 0;
    const auto moved = [scale](const Pnt &from, double azimuth, double offset) {
        Pnt to = from;
        dcalc_trav(from, azimuth + 90, isDefined(offset) ? offset : 0, to, scale);
        return to;
    };
    const QString code = out.code;
    Pnt unused;
    const int count = intersect(moved(a, azimuth1, offset1), moved(b, azimuth2, offset2), IntersectMode::AzimuthAzimuth,
        out, unused, azimuth1, azimuth2);
    if (!code.isEmpty())
        out.code = code;
    return count;
}

std::optional<TriangleSolution> triangle_solveSAS(double side1, double angle, double side2)
{
    if (!(side1 >= 0.001) || !(angle >= 0.001) || !(side2 >= 0.001))
        return std::nullopt;
    const double along = side2 - std::cos(degToRad(angle)) * side1, across = std::sin(degToRad(angle)) * side1;
    const double angle1 = cogo_radToDeg(std::atan2(across, along));
    return TriangleSolution{angle1, std::hypot(along, across), 180 - angle1 - angle};
}

std::optional<TwoPointResection> resect_twoPnt(
    const Shot &shotA, const Shot &shotB, const PntXYZ &a, const PntXYZ &b, int xyFrom, int zFrom, double scale)
{
    const auto sightA = tscalc_hvFromZenithAndSlope(shotA.zenith, shotA.slope);
    const auto sightB = tscalc_hvFromZenithAndSlope(shotB.zenith, shotB.slope);
    const double turn = normang(shotB.horizontal - shotA.horizontal);
    const double sense = turn > 180 ? -1 : 1;
    const auto triangle = triangle_solveSAS(sightA.hdist, turn > 180 ? 360 - turn : turn, sightB.hdist);
    if (!triangle || cogoCalc_samePnts(a, b, scale) != 0)
        return std::nullopt;

    TwoPointResection result;
    result.azimuthAB = azm(a, b);
    result.distanceAB = dist(a, b, scale);
    result.distanceABObserved = triangle->side3;

    // The elevation of the instrument according to each observation.
    const double fromA = shotA.targetHeight + a.z - sightA.vdist, fromB = shotB.targetHeight + b.z - sightB.vdist;
    const bool isMean = isDefined(fromA) && isDefined(fromB);
    result.halfElevDiff = isMean ? (fromA - fromB) / 2 : undefined;

    const PntXYZ byA = traversed(a, result.azimuthAB + sense * triangle->angle2, sightA.hdist, scale);
    const PntXYZ byB = traversed(b, rvrs_azm(result.azimuthAB) - sense * triangle->angle1, sightB.hdist, scale);
    result.station = xyFrom == 1 ? byA : xyFrom == 2 ? byB : PntXYZ{(byA.x + byB.x) / 2, (byA.y + byB.y) / 2};
    result.station.z = zFrom == 2 || !isDefined(fromA) ? fromB
        : zFrom == 1 || !isDefined(fromB)              ? fromA
                                                       : (fromA + fromB) / 2;
    return result;
}

// The next three functions compute with differences of coordinates, so that large coordinates do not cost digits.

std::optional<PntXYZ> circleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    const double bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
    const double determinant = 2 * (bx * cy - by * cx);
    if (!(std::abs(determinant) > 0))
        return std::nullopt;
    const double b2 = bx * bx + by * by, c2 = cx * cx + cy * cy;
    return PntXYZ{a.x + (b2 * cy - c2 * by) / determinant, a.y + (c2 * bx - b2 * cx) / determinant};
}

std::optional<PntXYZ> crossingOfLines(const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2)
{
    const double ax = a2.x - a1.x, ay = a2.y - a1.y, bx = b2.x - b1.x, by = b2.y - b1.y;
    const double determinant = ax * by - ay * bx;
    if (!(std::abs(determinant) > 1e-08))
        return std::nullopt;
    const double along = ((b1.x - a1.x) * by - (b1.y - a1.y) * bx) / determinant;
    return PntXYZ{a1.x + along * ax, a1.y + along * ay};
}

std::optional<std::pair<PntXYZ, PntXYZ>> crossingsWithCircle(
    const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius)
{
    const double dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
    const double ax = a.x - centre.x, ay = a.y - centre.y;
    const double distance = (ax * dy - ay * dx) / length; // of the centre from the line
    const double halfChordSquared = radius * radius - distance * distance;
    if (!(halfChordSquared >= 0))
        return std::nullopt;
    // The first point is the northern one or, on an east-west line, the one ahead.
    const double half = (dy < 0 ? -1 : 1) * std::sqrt(halfChordSquared);
    const double ux = dx / length, uy = dy / length;
    const double footX = centre.x + distance * uy, footY = centre.y - distance * ux;
    return std::pair{PntXYZ{footX + half * ux, footY + half * uy}, PntXYZ{footX - half * ux, footY - half * uy}};
}
