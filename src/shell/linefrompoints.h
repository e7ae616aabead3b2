#pragma once

#include "coding/path.h"

#include <optional>

/// The kinds of line that can be constructed from two or three points.
enum class PointLineKind { Straight, ArcClockwise, ArcCounterClockwise, ArcThrough };

/// Returns the line, or nullopt if two of its points coincide. `third` is the centre of the arc, or with ArcThrough a
/// point on it; if the three points lie in a line, ArcThrough gives a straight. A straight does not use `third`.
std::optional<Path> lineFromPoints(PointLineKind kind, const Pnt &start, const Pnt &end, const Pnt &third);
