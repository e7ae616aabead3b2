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

using Segment = std::tuple<QString, QString, int>;

static Segment segmentBetween(const PathVertex &from, const PathVertex &to)
{
    const auto &[one, other] = std::minmax(from.point.name, to.point.name);
    const int kind = isArcKind(from.kind) ? from.kind : to.kind;
    return {one, other, isAboutCentre(kind) ? ShortArc : kind}; // a half circle is both
}

/// Whichever way round. An arc has two: from its middle vertex to both ends.
static std::set<Segment> segmentsOf(const Path &line)
{
    std::set<Segment> segments;
    for (std::size_t i = 1; i < line.vertices.size(); ++i)
        segments.insert(segmentBetween(line.vertices[i - 1], line.vertices[i]));
    return segments;
}

/// Whichever way round, and wherever it begins.
static bool runsAlong(const Path &line, const Path &outline)
{
    return line.vertices.size() == outline.vertices.size() && segmentsOf(line) == segmentsOf(outline);
}

bool hasLostLine(const Path &outline, const CFigures &figures)
{
    std::set<Segment> missing = segmentsOf(outline);
    std::erase_if(missing, [](const Segment &drawn) { return std::get<0>(drawn).isEmpty(); });
    while (!missing.empty()) {
        const Segment next = *missing.begin();
        for (const figure_rec *line : figures.linesThrough(std::get<0>(next))) {
            for (const Segment &present : segmentsOf(*line))
                missing.erase(present);
            missing.erase(segmentBetween({line->vertices.front().point}, {line->vertices.back().point}));
        }
        if (missing.contains(next))
            return true;
    }
    return false;
}

static bool reroute(Path &outline, const Path &before, const Path &now)
{
    const auto nameOf = [](const PathVertex &vertex) { return vertex.point.name; };
    const auto found = std::ranges::search(outline.vertices, before.vertices, {}, nameOf, nameOf);
    if (found.empty())
        return false;
    // The first vertex tells how the segment before it is built.
    const auto at = outline.vertices.erase(found.begin() + 1, found.end());
    outline.vertices.insert(at, now.vertices.begin() + 1, now.vertices.end());
    return true;
}

void followRerouted(
    Path &outline, const std::vector<ReroutedCourse> &courses, const CFigures &figures, const CSvPnts &points)
{
    if (!outline.isClosed()
        || std::ranges::any_of(figures.figures(), [&](const auto &line) { return runsAlong(*line, outline); }))
        return;
    for (const auto &[before, now, isInDoubt] : courses)
        if (!isInDoubt && !before.isEmpty() && !now.isEmpty() && withPresentPoints(before, points)
            && !reroute(outline, before, now))
            reroute(outline, before.reversed(), now.reversed());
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

/// Whether a line leaves another one: between its points both may bend alike.
static bool leaves(const Path &line, const Path &other, double least)
{
    return std::ranges::any_of(line.vertices, [&](const PathVertex &vertex) {
        const bool isCentre = vertex.kind == ShortArc || vertex.kind == LongArc;
        return !isCentre
            && std::ranges::none_of(segmentsBeside(other, vertex.point),
                [least](const SegmentBeside &segment) { return segment.distance <= least; });
    });
}

/// As do the walls of a house along which another one is longer.
static bool runsOnStraight(const PathVertex &from, const PathVertex &to, const Path &line, double least)
{
    const Pnt middle(PntXYZ((from.point.x + to.point.x) / 2, (from.point.y + to.point.y) / 2));
    return !isArcKind(from.kind) && to.kind == Straight && !leaves({{from, {middle}, to}}, line, least);
}

namespace {

/// What a line has lost, and what it has got instead.
class FormerCourse {
public:
    FormerCourse(const ReroutedCourse &course, double least)
    {
        const std::set<Segment> now = segmentsOf(course.now);
        for (std::size_t i = 1; i < course.before.vertices.size(); ++i) {
            const PathVertex &from = course.before.vertices[i - 1], &to = course.before.vertices[i];
            const Segment segment = segmentBetween(from, to);
            if (!now.contains(segment) && !runsOnStraight(from, to, course.now, least))
                m_lost.push_back(segment);
        }
        const auto isFormer = [&course](const PathVertex &vertex) {
            return std::ranges::any_of(course.before.vertices,
                [&vertex](const PathVertex &former) { return former.point.name == vertex.point.name; });
        };
        for (const PathVertex &vertex : course.now.vertices)
            if (!isFormer(vertex))
                m_new.insert(vertex.point.name);
    }

    /// Such a point knows the ends of its segment, and none that the line has got since.
    bool hasGiven(const QStringList &bases) const
    {
        return std::ranges::any_of(m_lost, [&bases](const Segment &lost) {
            const auto &[one, other, kind] = lost;
            return bases.contains(one) && bases.contains(other);
        }) && std::ranges::none_of(bases, [this](const QString &base) { return m_new.contains(base); });
    }

private:
    std::vector<Segment> m_lost;
    QSet<QString> m_new;
};

} // namespace

/// A parallel may have a parallel of its own.
static QStringList withFollowing(const QStringList &computed, const FootingNotes &notes)
{
    std::vector<Footing::Value> points;
    for (const QString &name : computed)
        points.push_back(notes.named().find(name));
    return notes.names(notes.footing().fatesAfter(points), {Footing::Follows});
}

QString computedFromFormer(const std::vector<ReroutedCourse> &courses, CSvPnts &points, double least)
{
    std::vector<ReroutedCourse> elsewhere;
    std::ranges::copy_if(courses, std::back_inserter(elsewhere), [least](const ReroutedCourse &course) {
        return leaves(course.before, course.now, least) || leaves(course.now, course.before, least);
    });
    FootingNotes notes;
    if (elsewhere.empty() || readFooting(points.raw(), notes))
        return {};
    QStringList lines, computed;
    const std::vector<ComputedNote> bases = notes.bases();
    for (const ReroutedCourse &course : elsewhere) {
        const FormerCourse former(course, least);
        QStringList from;
        for (const ComputedNote &note : bases) {
            if (former.hasGiven(note.bases + note.backsights)) // a parallel has the elevation of one corner
                from << note.point;
        }
        if (!from.isEmpty())
            lines << CLoadStr(text::BoundaryLineCourse)
                         .arg(course.before.vertices.front().point.name, course.before.vertices.back().point.name);
        computed += from;
    }
    computed = withFollowing(computed, notes);
    return computed.isEmpty()
        ? QString()
        : CLoadStr(text::BoundaryFormerCourse).arg(shortList(lines, mostNames), namedPoints(computed));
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
