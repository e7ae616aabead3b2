#include "survey/cogo/boundary/projectlines.h"

#include "coding/figures.h"
#include "exchange/newpoints.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>

Path withoutNames(Path path)
{
    for (PathVertex &vertex : path.vertices) {
        const QString layer = vertex.point.code;
        vertex.point = Pnt(PntXYZ(vertex.point));
        vertex.point.code = layer;
    }
    return path;
}

std::optional<Path> withCurrentCoordinates(Path path, const CSvPnts &points)
{
    for (PathVertex &vertex : path.vertices) {
        if (const QString name = vertex.point.name; !name.isEmpty() && !points.GetPointRecord(vertex.point, name))
            return std::nullopt;
    }
    return path;
}

std::optional<Failure> storeLines(CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<Path> &lines,
    const StoreLinesOptions &how, QStringList &stored)
{
    constexpr double samePlace = 0.0001, sameHeight = 0.0005;
    NewPoints points(project);
    const PointOrigin origin
        = how.sourcePoints.isEmpty() ? PointOrigin::designed() : PointOrigin::generated(how.sourcePoints);
    const QString code = how.hasFigures ? coding.topo().code() : QString();
    std::vector<Pnt> made;
    const auto pointAt = [&](const Pnt &place) {
        const auto again = std::ranges::find_if(made, [&](const Pnt &each) {
            // Points above each other stay separate: they are a step.
            return dist(each, place) < samePlace && !(std::abs(each.z - place.z) > sameHeight);
        });
        if (again != made.end())
            return *again;
        const CgPointQM *there = how.reusesPoints ? project.points().pointToReuse(place) : nullptr;
        Pnt coded = place;
        coded.code = code;
        return made.emplace_back(there ? there->NewPnt() : points.add(coded, origin));
    };
    for (const Path &line : lines) {
        auto figure = CFigures::AllocFigure();
        figure->code = figure->name = code;
        figure->status = how.isFinished;
        for (const PathVertex &vertex : (how.hasFigures ? withoutHalfCircles(line) : line).vertices) {
            const Pnt point = vertex.point.name.isEmpty() ? pointAt(vertex.point) : vertex.point;
            CFigures::NewVertex(*figure, point, vertex.kind);
        }
        if (how.hasFigures && !line.isEmpty())
            points.add(std::move(figure));
    }
    stored = points.names();
    return points.store(&coding.figures());
}
