#include "coding/path.h"
#include "foundation/geometry/cogocalc.h"

#include <cmath>

namespace {

constexpr double samePlace = 0.0001;

double withHeight(double length, double from, double to)
{
    return isDefined(from) && isDefined(to) ? std::hypot(length, to - from) : length;
}

} // namespace

bool Path::isClosed() const
{
    if (vertices.size() < 3)
        return false;
    const Pnt &first = vertices.front().point, &last = vertices.back().point;
    return first.name.isEmpty() || last.name.isEmpty() ? dist(first, last) < samePlace : first.name == last.name;
}

std::optional<StationCalc> Path::geometry(std::size_t start, double scale) const
{
    const std::vector<PathVertex> piece = segment(start).vertices;
    if (piece.empty())
        return std::nullopt;
    StationSegment geometry{.start = piece.front().point, .end = piece.back().point};
    if (const PathVertex &middle = piece[1]; isArcKind(middle.kind)) {
        geometry.kind = middle.kind == ArcThrough ? StationSegment::ThreePointArc : StationSegment::Arc;
        geometry.middle = middle.point;
        geometry.longArc = middle.kind == LongArc;
    }
    StationCalc calc;
    return calc.stacalc_initWithPnts(geometry, scale) ? std::optional(calc) : std::nullopt;
}

double Path::length(double scale, bool planOnly) const
{
    double length = 0;
    for (std::size_t start = 0, end = 0; start + 1 < vertices.size(); start = end) {
        end = std::min(start + (isArcKind(vertices[start + 1].kind) ? 2 : 1), vertices.size() - 1);
        const auto piece = geometry(start, scale);
        const double plan = piece ? piece->stacalc_getTotallen() : 0;
        length += planOnly || !piece ? plan : withHeight(plan, vertices[start].point.z, vertices[end].point.z);
    }
    return length;
}

FigureArea::Result Path::area(double scale) const
{
    if (isEmpty())
        return {};
    FigureArea area(scale);
    area.cogoArea_init(vertices.front().point);
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        const PathVertex &before = vertices[i - 1], &vertex = vertices[i];
        if (isArcKind(vertex.kind))
            continue;
        const auto edge = before.kind == ArcThrough ? area.cogoArea_add3ptArc(before.point, vertex.point)
            : isArcKind(before.kind) ? area.cogoArea_addArc(before.point, vertex.point, before.kind == LongArc)
                                     : area.cogoArea_addLine(vertex.point);
        if (edge == FigureArea::Refused)
            return {.area = undefined, .perimeter = undefined};
    }
    return area.area_closeArea();
}

double Path::azimuthAt(std::size_t vertex) const
{
    if (vertex == 0 || vertex >= vertices.size())
        return undefined;
    const PntXYZ &end = vertices[vertex].point;
    const auto arc = vertex > 1 && isArcKind(vertices[vertex - 1].kind) ? geometry(vertex - 2) : std::nullopt;
    if (!arc || arc->kind() == StationSegment::Line)
        return azm(vertices[vertex - 1].point, end);
    return azm(arc->centre(), end) + (arc->stacalc_getDir() == 1 ? 90 : -90);
}
