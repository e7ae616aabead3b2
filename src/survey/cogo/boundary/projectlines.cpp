#include "survey/cogo/boundary/projectlines.h"

#include "coding/figures.h"
#include "exchange/newpoints.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/notes/designnote.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "survey/cogo/boundary/side.h"
#include "text_boundary.h"

#include <algorithm>
#include <limits>
#include <set>

Path withoutNames(Path path)
{
    for (PathVertex &vertex : path.vertices) {
        const QString layer = vertex.point.code;
        vertex.point = Pnt(PntXYZ(vertex.point));
        vertex.point.code = layer;
    }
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

void followRenamed(Path &path, const QString &oldName, const QString &newName)
{
    for (PathVertex &vertex : path.vertices)
        if (vertex.point.name == oldName)
            vertex.point.name = newName;
}

/// From the arc that starts at this vertex.
static double distanceToArc(const Path &line, std::size_t start, const PntXYZ &place)
{
    const auto arc = line.geometry(start);
    const auto beside = arc ? arc->stacalc_staoff(place) : std::nullopt;
    if (!beside)
        return std::numeric_limits<double>::infinity();
    const auto foot = arc->stacalc_xy(std::clamp(beside->station, 0.0, arc->stacalc_endStation()), 0);
    return dist(foot.value_or(PntXYZ()), place);
}

struct SegmentBeside {
    std::size_t start, end;
    double distance;
};

static std::vector<SegmentBeside> segmentsBeside(const Path &line, const PntXYZ &place)
{
    const std::vector<PathVertex> &vertices = line.vertices;
    std::vector<SegmentBeside> segments;
    for (std::size_t start = 0, end = 0; start + 1 < vertices.size(); start = end) {
        const bool isArc = isArcKind(vertices[start + 1].kind);
        end = std::min(start + (isArc ? 2 : 1), vertices.size() - 1);
        segments.push_back({start, end,
            isArc ? distanceToArc(line, start, place)
                  : distanceToSegment(place, vertices[start].point, vertices[end].point)});
    }
    return segments;
}

/// One, or both where the place lies in a corner or beside a step.
static std::vector<SegmentBeside> nearestSegments(const Path &line, const PntXYZ &place)
{
    constexpr double asNear = 0.001;
    constexpr std::size_t around = 3; // by so many segments on both sides a step is known
    std::vector<SegmentBeside> segments = segmentsBeside(line, place);
    if (segments.empty())
        return segments;
    const auto distance = [](const SegmentBeside &segment) {
        return isDefined(segment.distance) ? segment.distance : std::numeric_limits<double>::infinity();
    };
    const auto nearest = std::size_t(std::ranges::min_element(segments, {}, distance) - segments.begin());
    const std::size_t from = segments[nearest - std::min(nearest, around)].start,
                      to = segments[std::min(nearest + around, segments.size() - 1)].end;
    const Path part{{line.vertices.begin() + std::ptrdiff_t(from), line.vertices.begin() + std::ptrdiff_t(to + 1)}};
    const std::vector<bool> steps = part.steps();
    const auto lengthOfStep = [&](std::size_t start) {
        const std::size_t at = start - from;
        return at < steps.size() && steps[at] ? dist(part.vertices[at].point, part.vertices[at + 1].point) : 0;
    };
    const double least = distance(segments[nearest]);
    std::erase_if(segments, [&](const SegmentBeside &segment) {
        const double besideStep = std::max(lengthOfStep(segment.start - 1), lengthOfStep(segment.end));
        return !(segment.distance <= least + asNear + besideStep);
    });
    return segments;
}

QStringList cornersBeside(const Path &line, const PntXYZ &place)
{
    const std::vector<PathVertex> &vertices = line.vertices;
    const std::size_t reach = line.hasSpline() ? 1 : 0; // the next corners bend a smooth curve, too
    QStringList names;
    for (const auto &[start, end, distance] : nearestSegments(line, place))
        for (std::size_t i = start - std::min(start, reach); i < std::min(end + reach + 1, vertices.size()); ++i)
            names << vertices[i].point.name;
    names.removeDuplicates();
    return names;
}

/// Those beside the place, and all before them: its station counts from the first.
static QStringList cornersUpTo(const Path &line, const PntXYZ &place)
{
    QStringList beside = cornersBeside(line, place), names;
    for (auto vertex = line.vertices.begin(); !beside.isEmpty() && vertex != line.vertices.end(); ++vertex) {
        names << vertex->point.name;
        beside.removeOne(vertex->point.name);
    }
    return names;
}

QStringList cornersOfPoint(const Path &line, const PntXYZ &onLine, const PntXYZ &point, bool isByStation)
{
    constexpr double onCorner = 0.001; // as stations are typed
    for (const PathVertex &vertex : line.vertices)
        if (dist(vertex.point, point) < onCorner)
            return {vertex.point.name};
    return isByStation ? cornersUpTo(line, onLine) : cornersBeside(line, onLine);
}

std::optional<Failure> storeLines(CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<Path> &lines,
    const LineStoring &how, QStringList &stored)
{
    constexpr double samePlace = 0.0001, sameHeight = 0.0005;
    NewPoints points(project);
    // Beside the line the ground may lie elsewhere.
    const auto originAt = [&how](const PntXYZ &place) {
        return how.besideLine.isEmpty()
            ? PointOrigin::designed()
            : PointOrigin::laidOut(cornersBeside(how.besideLine, place) + how.givers, PointOrigin::OfOther);
    };
    std::vector<Pnt> made;
    const auto pointAt = [&](const Pnt &place) {
        const auto again = std::ranges::find_if(made, [&](const Pnt &each) {
            return dist(each, place) < samePlace && !(std::abs(each.z - place.z) > sameHeight); // else a step
        });
        if (again != made.end())
            return *again;
        const CgPointQM *there = how.reusesPoints ? project.points().pointToReuse(place) : nullptr;
        Pnt coded = place;
        coded.code = how.code.value_or(QString());
        return made.emplace_back(there ? there->NewPnt() : points.add(coded, originAt(place)));
    };
    for (const Path &line : lines) {
        auto figure = CFigures::AllocFigure();
        figure->code = figure->name = how.code.value_or(coding.topo().GetCurrentFeatureCode().code);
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
