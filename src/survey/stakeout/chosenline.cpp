#include "survey/stakeout/chosenline.h"

#include "coding/figures.h"
#include "job/points/pointstore.h"

#include <algorithm>
#include <cmath>

namespace {

/// From one vertex to another; the kinds of its segments are right also where it runs against the figure. The vertices
/// of a closed one are counted on behind its end.
Path partOf(const figure_rec &figure, std::size_t from, std::size_t to)
{
    const auto [low, high] = std::minmax(from, to);
    Path line = Path::of(figure);
    if (const std::vector<PathVertex> once = line.vertices; high >= once.size())
        line.vertices.insert(line.vertices.end(), once.begin() + 1, once.end());
    line.vertices = {line.vertices.begin() + std::ptrdiff_t(low), line.vertices.begin() + std::ptrdiff_t(high) + 1};
    line.vertices.front().kind = Straight;
    return from < to ? line : line.reversed();
}

std::optional<Path> alongFigure(const Path &chosen, const CFigures &figures)
{
    const auto isThere = [&](const PathVertex &vertex) { return bool(figures.vertex(vertex.id)); };
    const auto first = std::ranges::find_if(chosen.vertices, isThere);
    const auto last = std::find_if(chosen.vertices.rbegin(), chosen.vertices.rend(), isThere);
    if (first == chosen.vertices.end() || first->id == last->id)
        return std::nullopt;
    const FigureVertex from = figures.vertex(first->id), to = figures.vertex(last->id);
    if (from.figure != to.figure)
        return std::nullopt;
    const Path line = partOf(*from.figure, from.index, to.index);
    return line.hasSpline() ? std::nullopt : std::optional(line);
}

} // namespace

std::optional<Path> presentLine(const Path &chosen, const CFigures &figures, const CSvPnts &points)
{
    if (std::ranges::any_of(chosen.vertices, [](const PathVertex &vertex) { return vertex.id != 0; }))
        return alongFigure(chosen, figures);
    Path line = chosen;
    for (PathVertex &vertex : line.vertices) {
        const CgPointQM *point = vertex.point.id != 0 ? points.PointFromHandle(vertex.point.id) : nullptr;
        if (point)
            vertex.point = point->NewPnt();
        else if (vertex.point.id != 0)
            return std::nullopt;
    }
    return line;
}
