#pragma once

#include "foundation/geometry/cogorecords.h"

#include <optional>

// Positions are grid coordinates. Typed distances are ground distances, which `scale` converts to the grid.

/// The straight line through two measured points, which continues beyond both. The methods return nullopt if it has no
/// direction.
struct MeasuredLine {
    PntXYZ first;
    PntXYZ second;
};

/// Returns whether the two points lie far enough apart in plan. They do not on a vertical edge, or if one point was
/// measured twice: a few millimetres would then turn the line in any direction.
bool hasDirection(const MeasuredLine &line);

/// Returns the rise per length in plan, or NaN if the line has no direction.
double slopeOf(const MeasuredLine &line);

/// Returns the elevation of the line abreast of `place`.
double elevationOnLine(const MeasuredLine &line, const PntXYZ &place);

/// Returns the point where a sight meets the line in plan. Returns nullopt if the sight runs parallel to the line or
/// away from it.
std::optional<PntXYZ> whereSightMeets(const MeasuredLine &line, const PntXYZ &station, double azimuth);

/// Offsets from the line's first point, as seen from the station.
struct LineOffsets {
    double right = 0; // along the line
    double behind = 0; // away from the station, at right angles to the line
    double up = 0;
};
std::optional<PntXYZ> offsetFromLine(
    const MeasuredLine &line, const PntXYZ &station, const LineOffsets &offsets, double scale);

/// Returns the point where the lines meet in plan, at the mean of their two elevations. Returns nullopt for parallel
/// lines.
std::optional<PntXYZ> cornerOf(const MeasuredLine &one, const MeasuredLine &other);
/// Returns the vertical distance between the two lines at `place`.
double heightBetween(const MeasuredLine &one, const MeasuredLine &other, const PntXYZ &place);

std::optional<PntXYZ> perpendicularFootOnLine(const MeasuredLine &line, const PntXYZ &place);

/// Returns the point at the given distances from `a` and `b`, with the elevation of `a`. `isOnTheRight` tells on which
/// side of the way from `a` to `b` it lies. Returns nullopt if the distances do not meet.
std::optional<PntXYZ> trilaterate(
    const PntXYZ &a, double fromA, const PntXYZ &b, double fromB, bool isOnTheRight, double scale);
