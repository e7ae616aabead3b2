#include "survey/cogo/boundary/projectlines.h"

#include "coding/figures.h"
#include "exchange/newpoints.h"
#include "project/projectcoding.h"
#include "survey/cogo/boundary/side.h"

#include <algorithm>

Path withoutNames(Path path)
{
    for (PathVertex &vertex : path.vertices)
        vertex.point = Pnt(PntXYZ(vertex.point));
    return path;
}

std::optional<Path> withPresentPoints(Path path, const CSvPnts &points)
{
    for (PathVertex &vertex : path.vertices) {
        if (const QString name = vertex.point.name; !name.isEmpty() && !points.GetPointRecord(vertex.point, name))
            return std::nullopt;
    }
    return path;
}

QStringList cornersBeside(const Path &line, const PntXYZ &place)
{
    const auto &vertices = line.vertices;
    const auto beside
        = std::ranges::min_element(vertices, {}, [&](const PathVertex &vertex) { return dist(vertex.point, place); });
    constexpr std::ptrdiff_t reach = 2; // an arc has its middle vertex before the next corner
    QStringList names;
    for (auto i = std::max(std::ptrdiff_t(0), beside - vertices.begin() - reach);
         i < std::min(std::ssize(vertices), beside - vertices.begin() + reach + 1); ++i)
        names << vertices[std::size_t(i)].point.name;
    return names;
}

std::optional<Failure> storeLines(
    CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<Path> &lines, const LineStoring &how, int &count)
{
    constexpr double samePlace = 0.0001;
    NewPoints points(project, how.role, how.surfaceUse);
    std::vector<Pnt> made;
    const auto pointAt = [&](const Pnt &place) {
        const auto again = std::ranges::find_if(made, [&](const Pnt &each) { return dist(each, place) < samePlace; });
        if (again != made.end())
            return *again;
        const CgPointQM *there = how.reusesPoints ? project.points().pointToReuse(place) : nullptr;
        return made.emplace_back(there ? there->NewPnt() : points.add(place, cornersBeside(how.besideLine, place)));
    };
    for (const Path &line : lines) {
        auto figure = CFigures::AllocFigure();
        figure->code = figure->name = coding.topo().GetCurrentFeatureCode().code;
        figure->status = how.isFinished;
        for (const PathVertex &vertex : (how.hasFigures ? withoutHalfCircles(line) : line).vertices) {
            const Pnt point = vertex.point.name.isEmpty() ? pointAt(vertex.point) : vertex.point;
            CFigures::NewVertex(*figure, point, vertex.kind);
        }
        if (how.hasFigures && !line.isEmpty())
            points.add(std::move(figure));
    }
    count = points.count();
    return points.store(&coding.figures());
}
