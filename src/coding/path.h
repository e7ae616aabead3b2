#pragma once

#include "foundation/geometry/cogorecords.h"
#include "foundation/geometry/figurearea.h"
#include "foundation/geometry/stationcalc.h"

#include <memory>
#include <optional>
#include <vector>

struct figure_rec;

/// How the segment that arrives at a vertex is built. The arc kinds stand at the arc's middle vertex: its centre, or a
/// point on it. The vertex behind that one ends the arc.
enum ConnectionKind { Straight = 0, ShortArc = 1, LongArc = 2, ArcThrough = 3, SplineCurve = 6 };
inline bool isArcKind(int kind) { return kind >= ShortArc && kind <= ArcThrough; }
inline bool isAboutCentre(int kind) { return kind == ShortArc || kind == LongArc; }

/// A vertex of a figure for as long as it exists, whatever happens to its figure.
using VertexId = quint32;

struct PathVertex {
    Pnt point; // without a name when it is no point of the project
    int kind = Straight;
    VertexId id = 0; // only while it belongs to one of the project's figures
};

/// A line of straights, arcs and splines as a value: a copy of a figure, a line of a drawing, what a tool computed.
struct Path {
    std::vector<PathVertex> vertices;

    static Path of(const figure_rec &figure);
    /// A figure that is none of the project's yet.
    std::unique_ptr<figure_rec> toFigure() const;

    bool isEmpty() const { return vertices.size() < 2; }
    bool hasSpline() const;
    /// By the names of its ends; a line of a drawing, which has none, by their places.
    bool isClosed() const;
    /// A closed one that has no corner at its first point.
    bool isSmoothAtStart() const;
    /// A closed line ends at the point at which it begins.
    std::size_t pointCount() const { return vertices.size() - (isClosed() ? 1 : 0); }
    /// The segment that starts at this vertex, alone; empty when none does.
    Path segment(std::size_t start) const;
    Path reversed() const;

    // Lengths and areas on the ground, by the project's scale factor. A span of a smooth curve counts as its chord.
    /// Ready for questions about the segment that starts at this vertex; nothing when none does.
    std::optional<StationCalc> geometry(std::size_t start, double scale = 1) const;
    double length(double scale = 1, bool planOnly = true) const;
    /// Of the path closed by a straight edge. A crossed one gives the difference of its loops.
    FigureArea::Result area(double scale = 1) const;
    /// The direction in which the line arrives at this vertex; not brought into 0 to 360.
    double azimuthAt(std::size_t vertex) const;
};

/// A smooth stretch of a line, with the places beyond its ends that bend it, too. Null where it just ends.
struct SmoothRun {
    std::vector<PntXYZ> places;
    const PntXYZ *before = nullptr, *after = nullptr; // borrowed from the line
};
SmoothRun smoothRun(const Path &line, std::size_t first, std::size_t last);
