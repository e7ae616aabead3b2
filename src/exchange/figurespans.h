#pragma once

#include "coding/figures.h"

/// A straight segment, an arc or a smooth curve of a figure. `first` and `last` are the indices of its end vertices: an
/// arc has three vertices, a smooth curve two or more.
struct FigureSpan {
    int kind; // ConnectionKind
    std::size_t first;
    std::size_t last;
};

/// Returns the spans of a figure; each begins at the last vertex of the one before. If the figure ends with the centre
/// of an arc that has no end yet, that centre is left out.
std::vector<FigureSpan> spansOf(const figure_rec &figure);

/// Returns the figure as a polyline. An arc gets a vertex every `widestStep` degrees from its start, or more of them if
/// the radius is large, so that the chords stay close to the arc. A smooth curve gets `splinePieces` chords between two
/// vertices.
std::vector<PntXYZ> flattened(const figure_rec &figure, double widestStep, int splinePieces);

inline bool lacksElevation(const std::vector<PntXYZ> &line)
{
    return std::any_of(line.begin(), line.end(), [](const PntXYZ &vertex) { return !isDefined(vertex.z); });
}
