#include "survey/methods/linemethods.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/intersections.h"

#include <cmath>

namespace {

constexpr double minLineLength = 0.05, minHitDistance = 0.001;

double azimuthOf(const MeasuredLine &line) { return azm(line.first, line.second); }

double lengthAlong(const PntXYZ &from, double azimuth, const PntXYZ &place)
{
    return (place.x - from.x) * std::sin(degToRad(azimuth)) + (place.y - from.y) * std::cos(degToRad(azimuth));
}

/// Returns the point where the line meets another one, which leads through `through` with this azimuth. The point has
/// the elevation of `line`. Returns nullopt if the lines are parallel or a value is missing.
std::optional<PntXYZ> crossing(const MeasuredLine &line, const PntXYZ &through, double azimuth)
{
    if (!hasDirection(line) || !isDefined(through.x + through.y + azimuth))
        return std::nullopt;
    const Crossing found = crossingOf(line.first, through, IntersectMode::AzimuthAzimuth, azimuthOf(line), azimuth);
    if (found.count == 0)
        return std::nullopt;
    return PntXYZ{found.first.x, found.first.y, elevationOnLine(line, found.first)};
}

} // namespace

bool hasDirection(const MeasuredLine &line) { return dist(line.first, line.second) >= minLineLength; }

double slopeOf(const MeasuredLine &line)
{
    return hasDirection(line) ? (line.second.z - line.first.z) / dist(line.first, line.second) : undefined;
}

double elevationOnLine(const MeasuredLine &line, const PntXYZ &place)
{
    if (!hasDirection(line))
        return undefined;
    const double share = lengthAlong(line.first, azimuthOf(line), place) / dist(line.first, line.second);
    return line.first.z + share * (line.second.z - line.first.z);
}

std::optional<PntXYZ> whereSightMeets(const MeasuredLine &line, const PntXYZ &station, double azimuth)
{
    const std::optional<PntXYZ> hit = crossing(line, station, azimuth);
    return hit && lengthAlong(station, azimuth, *hit) >= minHitDistance ? hit : std::nullopt;
}

std::optional<PntXYZ> offsetFromLine(
    const MeasuredLine &line, const PntXYZ &station, const LineOffsets &offsets, double scale)
{
    if (!hasDirection(line))
        return std::nullopt;
    const bool runsRight = difazm(azm(station, line.first), azm(station, line.second)) >= 0;
    const double right = azimuthOf(line) + (runsRight ? 0 : 180);
    PntXYZ place = traversed(traversed(line.first, right, offsets.right, scale), right - 90, offsets.behind, scale);
    place.z = elevationOnLine(line, place) + offsets.up;
    return place;
}

std::optional<PntXYZ> cornerOf(const MeasuredLine &one, const MeasuredLine &other)
{
    std::optional<PntXYZ> corner = hasDirection(other) ? crossing(one, other.first, azimuthOf(other)) : std::nullopt;
    if (corner)
        corner->z = (corner->z + elevationOnLine(other, *corner)) / 2;
    return corner;
}

double heightBetween(const MeasuredLine &one, const MeasuredLine &other, const PntXYZ &place)
{
    return std::abs(elevationOnLine(one, place) - elevationOnLine(other, place));
}

std::optional<PntXYZ> perpendicularFootOnLine(const MeasuredLine &line, const PntXYZ &place)
{
    return crossing(line, place, normang(azimuthOf(line) + 90));
}

std::optional<PntXYZ> trilaterate(
    const PntXYZ &a, double fromA, const PntXYZ &b, double fromB, bool isOnTheRight, double scale)
{
    if (!hasDirection({a, b}) || !isDefined(fromA + fromB))
        return std::nullopt;
    const Crossing found = crossingOf(a, b, IntersectMode::DistanceDistance, fromA, fromB, scale);
    if (found.count == 0)
        return std::nullopt;
    const PntXYZ &place = isOnTheRight || found.count == 1 ? found.first : found.second;
    return PntXYZ{place.x, place.y, a.z};
}
