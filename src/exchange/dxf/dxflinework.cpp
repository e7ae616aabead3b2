#include "exchange/dxf/dxflinework.h"

#include "exchange/newpoints.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

std::optional<Failure> CreatePointsFromLinework(
    CQuillmarkDoc &project, ProjectCoding &coding, const Path &linework, bool withFigure, QStringList &stored)
{
    constexpr double samePlace = 0.0001;
    if (linework.isEmpty())
        return std::nullopt;
    NewPoints points(project);
    auto figure = CFigures::AllocFigure();
    figure->code = lineCodeFor(coding, linework.vertices.front().point.code);
    for (const PathVertex &vertex : linework.vertices) {
        Pnt point = vertex.point;
        if (figure->last() && figure->last()->point.IsNear(point, samePlace))
            continue;
        point.code = figure->code;
        point.note = CLoadStr(text::DxfPointNote);
        if (figure->first() && figure->first()->point.IsNear(point, samePlace))
            point = figure->first()->point;
        else if (const CgPointQM *there = project.points().pointToReuse(point))
            point = there->NewPnt();
        else
            point = points.add(point, PointOrigin::designed());
        CFigures::NewVertex(*figure, point, vertex.kind);
    }
    if (withFigure && figure->vertices.size() > 1)
        points.add(std::move(figure));
    stored = points.names();
    return points.store(&coding.figures());
}
