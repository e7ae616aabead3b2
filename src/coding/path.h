#pragma once

#include "foundation/geometry/cogorecords.h"

#include <memory>
#include <vector>

struct figure_rec;

/// How the segment that arrives at a vertex is built. The arc kinds stand at the arc's middle vertex: its centre, or a
/// point on it. The vertex behind that one ends the arc.
enum ConnectionKind { Straight = 0, ShortArc = 1, LongArc = 2, ArcThrough = 3, SplineCurve = 6 };
inline bool isArcKind(int kind) { return kind >= ShortArc && kind <= ArcThrough; }

struct PathVertex {
    Pnt point; // without a name when it is no point of the project
    int kind = Straight;
};

/// A line of straights, arcs and splines as a value: a copy of a figure, a line of a drawing, what a tool computed.
struct Path {
    std::vector<PathVertex> vertices;

    static Path of(const figure_rec &figure);
    /// A figure that is none of the project's, for the geometry and drawing of CFigures.
    std::unique_ptr<figure_rec> toFigure() const;

    bool isEmpty() const { return vertices.size() < 2; }
    bool hasSpline() const;
    /// The segment that starts at this vertex, alone; empty when none does.
    Path segment(std::size_t start) const;
    /// The same line the other way round.
    Path reversed() const;
};
