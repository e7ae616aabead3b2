#pragma once

#include "datamodel/tables/figuretable.h"
#include "foundation/geometry/figurearea.h"
#include "foundation/geometry/stationcalc.h"

#include <memory>
#include <optional>
#include <vector>

struct figure_rec;

inline bool isArcKind(int kind) { return kind >= ShortArc && kind <= ArcThrough; }
inline bool isAboutCentre(int kind) { return kind == ShortArc || kind == LongArc; }

/// Identifies a vertex of a figure as long as it exists, whatever happens to its figure.
using VertexId = quint32;

struct PathVertex {
    Pnt point; // without a name if it is no point of the project
    int kind = Straight;
    VertexId id = 0; // 0 unless the vertex belongs to a figure of the project
};

/// A line of straight segments, arcs and splines as a value: a copy of a figure, a line of a drawing, or what a tool
/// has calculated.
struct Path {
    std::vector<PathVertex> vertices;

    static Path of(const figure_rec &figure);
    /// Returns the line as a figure that does not belong to the project.
    std::unique_ptr<figure_rec> toFigure() const;

    bool isEmpty() const { return vertices.size() < 2; }
    bool hasSpline() const;
    /// Returns whether the line ends where it begins: at a point of the same name, or at the same place if the ends
    /// have no names.
    bool isClosed() const;
    /// Returns whether the line is closed and smooth at its first point.
    bool isSmoothAtStart() const;
    /// Returns the number of vertices. A closed line has its first point at both ends; it counts once.
    std::size_t pointCount() const { return vertices.size() - (isClosed() ? 1 : 0); }
    /// Returns the segment that starts at this vertex as a line of its own; empty if none does.
    Path segment(std::size_t start) const;
    Path reversed() const;

    // Lengths and areas on the ground, by the project's scale factor. A span of a smooth curve counts as its chord.
    /// Returns the geometry of the segment that starts at this vertex, or nullopt if none does.
    std::optional<StationCalc> geometry(std::size_t start, double scale = 1) const;
    double length(double scale = 1, bool planOnly = true) const;
    /// Returns the area of the line, which a straight edge closes if it is open. If the line crosses itself, the areas
    /// of its loops are subtracted from each other.
    FigureArea::Result area(double scale = 1) const;
    /// Returns the azimuth in which the line arrives at this vertex, in degrees. It may lie outside 0 to 360.
    double azimuthAt(std::size_t vertex) const;
};

/// A smooth part of a line. In a closed line, the vertices beyond its ends influence its shape, too; otherwise they are
/// nullptr.
struct SmoothRun {
    std::vector<PntXYZ> places;
    const PntXYZ *before = nullptr, *after = nullptr; // borrowed from the line
};
SmoothRun smoothRun(const Path &line, std::size_t first, std::size_t last);
