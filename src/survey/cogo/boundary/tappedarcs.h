#pragma once

#include "coding/path.h"

#include <functional>

/// The id of an arc's tapped centre, which does not tell which way round the arc runs.
inline constexpr VertexId tappedCentre = ~VertexId(0);

struct SettledOutline {
    Path path = {};
    /// With its half circles the other way round; undefined unless only the outline tells where they lie.
    double otherArea = undefined;
};

/// An arc runs as that of a line between the same two points about the same centre. Without such a line it is the short
/// one, and a half circle, of which rounded coordinates would pick either, lies outside the outline. `tellLines` calls
/// its argument with each line that there is.
SettledOutline settleTappedArcs(
    Path outline, const std::function<void(const std::function<void(const Path &)> &)> &tellLines, double scale);
