#include "survey/cogo/boundary/linepartition.h"

#include "exchange/newpoints.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "text_boundary.h"

#include <span>

std::optional<std::vector<PntXYZ>> partitionPoints(const Side &side, PartitionBy method, double value, double scale)
{
    constexpr double minDistanceToEnd = 0.001;
    double step = undefined;
    if (method == PartitionBy::Parts && value >= 2)
        step = side.length() / std::floor(value);
    else if (method == PartitionBy::Spacing)
        step = value * scale;
    else if (method == PartitionBy::Angle && side.isArc())
        step = degToRad(value) * side.radius();
    std::vector<PntXYZ> places;
    if (!(step > 0))
        return places;
    if (side.length() / step > maxPartitionPoints + 1)
        return std::nullopt;
    for (int i = 1; i * step < side.length() - minDistanceToEnd; ++i)
        places.push_back(side.pointAt(i * step));
    return places;
}

std::optional<Failure> StorePartition(CQuillmarkDoc &project, ProjectCoding &coding, FigureVertex start,
    const std::vector<PntXYZ> &places, QStringList &stored)
{
    const auto side = sideAt(*start.figure, start.index);
    if (!side)
        return Failure{CLoadStr(text::BoundaryNoLength)};
    const FigureVertex end = side->isArc() ? start.next().next() : start.next();
    NewPoints points(project);
    auto divided = std::make_unique<figure_rec>(*start.figure);
    divided->vertices.resize(side->first + 1);
    Path pieces{{{start->point}}};
    for (std::size_t i = 0; i <= places.size(); ++i) {
        const Pnt to = i < places.size() ? Pnt(places[i]) : end->point;
        if (side->isArc())
            pieces.vertices.push_back(
                {start.next()->point, side->centreBetween(pieces.vertices.back().point, to).kind});
        pieces.vertices.push_back({to});
    }
    pieces = withoutHalfCircles(pieces);
    QStringList segment;
    for (const PathVertex &vertex : start.figure->segment(start.index).vertices)
        segment << vertex.point.name;
    const auto origin = PointOrigin::generated(segment);
    for (const PathVertex &vertex : std::span(pieces.vertices).subspan(1, pieces.vertices.size() - 2)) {
        const Pnt point = vertex.point.name.isEmpty() ? points.add(vertex.point, origin) : vertex.point;
        CFigures::NewVertex(*divided, point, vertex.kind);
    }
    for (FigureVertex rest = end; rest; rest = rest.next())
        divided->vertices.push_back(*rest);
    stored = points.names();
    points.add(std::move(divided));
    return points.store(&coding.figures());
}
