#pragma once

#include "coding/path.h"

/// A straight or an arc of a path, in coordinate lengths. A span of a smooth curve counts as its chord.
struct Side {
    std::size_t first = 0; // the vertices of the path at its ends
    std::size_t last = 0;
    StationCalc calc;

    bool isArc() const { return calc.kind() == StationSegment::Arc; }
    double length() const { return calc.stacalc_getTotallen(); }
    /// 1 for a clockwise arc, -1 for the other.
    int direction() const { return calc.stacalc_getDir(); }
    double radius() const { return calc.stacalc_getRadius(); }
    const PntXYZ &centre() const { return calc.centre(); }
    /// Also before its start and beyond its end.
    PntXYZ pointAt(double station, double offset = 0) const;
    /// The vertex that stands between two places of this arc, for the piece from the one to the other.
    PathVertex centreBetween(const PntXYZ &from, const PntXYZ &to) const;
};

/// The one that starts at this vertex; nothing where there is none, or it has no length.
std::optional<Side> sideAt(const Path &path, std::size_t start);
std::vector<Side> sidesOf(const Path &path);
/// The path as a line of places, its arcs in chords.
std::vector<PntXYZ> chordedLine(const Path &path);

/// A centre arc is kept as the short or the long way round, which for a half circle changes sides when its coordinates
/// are rounded in the files. So each gets a vertex without a name at its middle.
Path withoutHalfCircles(const Path &path);
