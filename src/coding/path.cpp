#include "coding/path.h"

#include "coding/figures.h"
#include "foundation/geometry/arcs.h"

#include <algorithm>

namespace {

int kindWhenReversed(const std::vector<PathVertex> &vertices, std::size_t i)
{
    const int kind = vertices[i].kind;
    if (i + 1 == vertices.size())
        return kind == SplineCurve ? kind : int(Straight);
    if (!isArcKind(kind))
        return isArcKind(vertices[i + 1].kind) ? int(Straight) : vertices[i + 1].kind;
    // Both arcs of a half circle are equally long, so their kinds stand for the two directions, which reversing swaps.
    const bool isHalfCircle
        = kind != ArcThrough && i > 0 && crvdir(vertices[i - 1].point, vertices[i].point, vertices[i + 1].point) == 0;
    return isHalfCircle ? ShortArc + LongArc - kind : kind;
}

} // namespace

Path Path::of(const figure_rec &figure) { return figure; }

std::unique_ptr<figure_rec> Path::toFigure() const
{
    auto figure = CFigures::AllocFigure();
    for (const PathVertex &vertex : vertices)
        CFigures::NewVertex(*figure, vertex.point, vertex.kind);
    return figure;
}

bool Path::hasSpline() const
{
    return !isEmpty() && std::any_of(vertices.begin() + 1, vertices.end(), [](const PathVertex &vertex) {
        return vertex.kind == SplineCurve;
    });
}

bool Path::isSmoothAtStart() const
{
    return vertices.size() > 3 && vertices[1].kind == SplineCurve && vertices.back().kind == SplineCurve && isClosed();
}

SmoothRun smoothRun(const Path &line, std::size_t first, std::size_t last)
{
    const auto &vertices = line.vertices;
    SmoothRun run;
    for (std::size_t i = first; i <= last; ++i)
        run.places.push_back(vertices[i].point);
    const std::size_t end = vertices.size() - 1;
    if ((first == 0 || last == end) && line.isSmoothAtStart()) {
        run.before = first == 0 ? &vertices[end - 1].point : nullptr;
        run.after = last == end ? &vertices[1].point : nullptr;
    }
    return run;
}

Path Path::segment(std::size_t start) const
{
    if (start + 1 >= vertices.size())
        return {};
    const PathVertex &next = vertices[start + 1];
    Path piece{{{vertices[start].point, Straight, vertices[start].id}, next}};
    if (!isArcKind(next.kind))
        return piece;
    if (start + 2 >= vertices.size())
        return {};
    piece.vertices.push_back({vertices[start + 2].point, Straight, vertices[start + 2].id});
    return piece;
}

Path Path::reversed() const
{
    // The centre of an arc that has no end yet is not on the line.
    if (!isEmpty() && (vertices.back().kind == ShortArc || vertices.back().kind == LongArc))
        return Path{{vertices.begin(), vertices.end() - 1}}.reversed();
    Path turned;
    for (std::size_t i = vertices.size(); i-- > 0;)
        turned.vertices.push_back({vertices[i].point, kindWhenReversed(vertices, i), vertices[i].id});
    return turned;
}
