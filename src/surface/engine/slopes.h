#pragma once

#include "surface/engine/tin.h"

/// Rise per unit of easting and of northing.
struct Gradient {
    double x = undefined;
    double y = undefined;

    double steepness() const { return std::hypot(x, y); }
    double degrees() const;
};

/// Returns for each vertex the mean gradient of the shown triangles around it, weighted by their areas in plan. It is
/// undefined for a vertex without shown triangles.
std::vector<Gradient> vertexGradients(const Tin &tin);

struct TinStatistics {
    double leastSlopeDegrees = 0;
    double greatestSlopeDegrees = 0;
    double planArea = 0;
    double slopeArea = 0;
    double volumeBelowZero = 0; // 0 or less
    double volumeAboveZero = 0;
};
TinStatistics statisticsOf(const Tin &tin);
