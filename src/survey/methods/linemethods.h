#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>

// Places are grid coordinates; typed distances are on the ground, and `scale` brings them to the grid.

/// The straight line through two measured points, without ends. The methods give nothing when it has no direction.
struct MeasuredLine {
    PntXYZ first;
    PntXYZ second;
};

/// False for an upright edge, or for one point twice: a prism some millimetres off would turn the line anywhere.
bool hasDirection(const MeasuredLine &line);

/// Its rise by its length in plan; undefined without a direction.
double slopeOf(const MeasuredLine &line);

/// The line's own elevation abreast of the place.
double elevationOnLine(const MeasuredLine &line, const PntXYZ &place);

/// Nothing when the sight runs along the line or away from it.
std::optional<PntXYZ> whereSightMeets(const MeasuredLine &line, const PntXYZ &station, double azimuth);

/// From the line's first point, as seen from the station.
struct LineOffsets {
    double right = 0; // along the line
    double behind = 0; // square to it
    double up = 0;
};
std::optional<PntXYZ> offsetFromLine(
    const MeasuredLine &line, const PntXYZ &station, const LineOffsets &offsets, double scale);

/// At the mean of their two elevations. Nothing for parallel lines.
std::optional<PntXYZ> cornerOf(const MeasuredLine &one, const MeasuredLine &other);
/// How far one line passes above or below the other there.
double heightBetween(const MeasuredLine &one, const MeasuredLine &other, const PntXYZ &place);

std::optional<PntXYZ> perpendicularFootOnLine(const MeasuredLine &line, const PntXYZ &place);

/// The point at these distances from a and b, on that side of the way from a to b, with the elevation of a.
std::optional<PntXYZ> trilaterate(
    const PntXYZ &a, double fromA, const PntXYZ &b, double fromB, bool isOnTheRight, double scale);
