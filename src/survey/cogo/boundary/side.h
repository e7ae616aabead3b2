#pragma once

#include "coding/path.h"

/// A straight or an arc of a path, in coordinate lengths. A span of a smooth curve counts as its chord.
struct Side {
    std::size_t first = 0; // indices of the vertices at its ends
    std::size_t last = 0;
    StationCalc calc;

    bool isArc() const { return calc.kind() == StationSegment::Arc; }
    double length() const { return calc.stacalc_getTotallen(); }
    /// Returns 1 for a clockwise arc and -1 for a counter-clockwise one.
    int direction() const { return calc.stacalc_getDir(); }
    double radius() const { return calc.stacalc_getRadius(); }
    const PntXYZ &centre() const { return calc.centre(); }
    /// Returns the point at a station and offset. `station` may also lie before the start or beyond the end.
    PntXYZ pointAt(double station, double offset = 0) const;
    /// Returns the vertex with the arc's centre, as it is needed between `from` and `to` for this piece of the arc.
    PathVertex centreBetween(const PntXYZ &from, const PntXYZ &to) const;
};

/// Returns the side that starts at the vertex `start`, or nullopt if there is none or it has no length.
std::optional<Side> sideAt(const Path &path, std::size_t start);
std::vector<Side> sidesOf(const Path &path);
/// Returns the corners of the path, with arcs replaced by chords.
std::vector<PntXYZ> chordedLine(const Path &path);

/// Divides every half circle about a centre by a vertex without a name. Files store only whether an arc is the short or
/// the long one, so the rounding of coordinates could turn a half circle to the other side.
Path withoutHalfCircles(const Path &path);
