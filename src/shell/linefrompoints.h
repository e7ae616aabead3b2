#pragma once

#include "coding/path.h"

#include <optional>

/// The lines that two or three points make.
enum class PointLineKind { Straight, ArcClockwise, ArcCounterClockwise, ArcThrough };

/// The third point is the arc's centre, or lies on it. Nothing when two of the points coincide.
std::optional<Path> lineFromPoints(PointLineKind kind, const Pnt &start, const Pnt &end, const Pnt &third);
