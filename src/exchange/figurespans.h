#pragma once

#include "coding/figures.h"

/// A stretch of a figure that is of one kind, by the places of its vertices. An arc has three, a smooth curve two or
/// more.
struct FigureSpan {
    int kind; // ConnectionKind
    std::size_t first;
    std::size_t last;
};

/// Each begins where the one before ends. The centre of an arc that has no end yet is no part of the line.
std::vector<FigureSpan> spansOf(const figure_rec &figure);

/// The figure as straight pieces: arcs in steps of so many degrees from their start, or in shorter ones that stay
/// beside a wide arc, and smooth curves in so many pieces between two vertices.
std::vector<PntXYZ> flattened(const figure_rec &figure, double widestStep, int splinePieces);

inline bool lacksElevation(const std::vector<PntXYZ> &line)
{
    return std::any_of(line.begin(), line.end(), [](const PntXYZ &vertex) { return !isDefined(vertex.z); });
}
