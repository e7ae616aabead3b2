// A line that is deleted and drawn anew: who has forgotten a corner may do so.
#include "coding/figures.h"
#include "datamodel/samecode.h"
#include "foundation/geometry/segmentdistance.h"

#include <set>
#include <span>

namespace {

VertexId newestOf(const Path &line) { return std::ranges::max(line.vertices, {}, &PathVertex::id).id; }

std::set<QString> namesOf(const Path &line)
{
    std::set<QString> names;
    for (const PathVertex &vertex : line.vertices)
        names.insert(vertex.point.name);
    return names;
}

std::ptrdiff_t sharedCorners(const Path &line, const Path &other)
{
    const std::set<QString> names = namesOf(other);
    return std::ranges::count_if(namesOf(line), [&names](const QString &name) { return names.contains(name); });
}

/// A neighbour's plot has one side of it.
bool hasMostCorners(const Path &gone, const Path &ring)
{
    return 2 * sharedCorners(gone, ring) > std::ptrdiff_t(gone.pointCount());
}

/// Through half of its corners, and on the same side of one that they share, such as a longer house.
bool mayTakeItsPlace(const Path &gone, const Path &ring)
{
    const auto sidesOf = [](const Path &line) {
        const Path round = line.area().clockwise ? line : line.reversed();
        std::set<std::pair<QString, QString>> sides;
        for (std::size_t i = 1; i < round.vertices.size(); ++i)
            sides.emplace(round.vertices[i - 1].point.name, round.vertices[i].point.name);
        return sides;
    };
    return 2 * sharedCorners(gone, ring) == std::ptrdiff_t(gone.pointCount())
        && std::ranges::any_of(
            sidesOf(gone), [sides = sidesOf(ring)](const auto &side) { return sides.contains(side); });
}

/// A closed line that was drawn since.
Path ringDrawnAnew(const Path &gone, const CFigures &figures, bool (*isLike)(const Path &gone, const Path &ring))
{
    constexpr std::size_t mostTried = 10; // half of them may have been wrong
    for (const PathVertex &corner : std::span(gone.vertices).first(std::min(gone.pointCount() / 2 + 1, mostTried))) {
        for (const figure_rec *figure : figures.linesThrough(corner.point.name)) {
            const Path ring = Path::of(*figure);
            const bool isNew = std::ranges::min(ring.vertices, {}, &PathVertex::id).id > newestOf(gone);
            if (isNew && ring.isClosed() && isLike(gone, ring))
                return ring;
        }
    }
    return {};
}

/// Between the ends of a line that is gone, as another one runs that was drawn since. Of the two ways round a loop it
/// is the one that passes more of its points.
Path drawnAnew(const Path &gone, const CFigures &figures)
{
    const QString first = gone.vertices.front().point.name, last = gone.vertices.back().point.name;
    const VertexId newest = newestOf(gone);
    const auto likeness
        = [&gone](const Path &way) { return std::pair(sharedCorners(gone, way), -std::ssize(way.vertices)); };
    Path nearest;
    for (const figure_rec *figure : figures.linesThrough(first)) {
        std::vector<PathVertex> vertices = figure->vertices;
        if (figure->isClosed()) // one way round may pass the corner where it begins
            vertices.insert(vertices.end(), figure->vertices.begin() + 1, figure->vertices.end());
        auto before = vertices.end(); // the end that was passed last
        for (auto vertex = vertices.begin(); vertex != vertices.end(); ++vertex) {
            const QString &name = vertex->point.name;
            if (vertex->id <= newest || (name != first && name != last))
                continue;
            const bool isOther = before != vertices.end() && before->point.name != name;
            if (Path way = isOther ? Path{{before, vertex + 1}} : Path();
                !way.isEmpty() && likeness(way) > likeness(nearest))
                nearest = std::move(way);
            before = vertex;
        }
    }
    return nearest;
}

/// Empty where an open line does not run from one to the other.
Path wayBetween(const Path &line, const QString &first, const QString &last)
{
    const auto nameOf = [](const PathVertex &vertex) { return vertex.point.name; };
    auto from = std::ranges::find(line.vertices, first, nameOf), to = std::ranges::find(line.vertices, last, nameOf);
    if (from == line.vertices.end() || to == line.vertices.end())
        return {};
    if (to < from)
        std::swap(from, to);
    return {{from, to + 1}};
}

/// Whether a way runs so near to the straight one between its ends that nobody would build both. The sides of an island
/// share their ends, too.
bool runsNearlyStraight(const Path &way)
{
    constexpr double widest = 0.1; // of its length
    const Pnt &first = way.vertices.front().point, &last = way.vertices.back().point;
    return std::ranges::all_of(way.vertices, [&](const PathVertex &vertex) {
        return distanceToSegment(vertex.point, first, last) <= widest * dist(first, last);
    });
}

/// Through more of its points, or past some. One of them has no other points than its ends at times.
bool isSameWay(const Path &line, const Path &way)
{
    const auto &[fewer, more] = std::minmax(
        line, way, [](const Path &one, const Path &other) { return one.vertices.size() < other.vertices.size(); });
    return fewer.vertices.size() > 1 && sharedCorners(fewer, more) == std::ssize(fewer.vertices)
        && (fewer.vertices.size() > 2 || runsNearlyStraight(more));
}

} // namespace

const figure_rec *CFigures::drawnOver(const figure_rec &line) const
{
    if (line.isEmpty() || line.isClosed())
        return nullptr;
    const QString &first = line.vertices.front().point.name, &last = line.vertices.back().point.name;
    const figure_rec *latest = nullptr;
    for (const figure_rec *other : usersOf(first)) {
        const bool isLater = other->index > (latest ? latest->index : line.index);
        if (!isLater || other->isClosed() || !isSameCode(other->code, line.code))
            continue;
        if (isSameWay(line, wayBetween(*other, first, last)))
            latest = other;
    }
    return latest;
}

/// Its vertices from there on are new.
void CFigures::noteDrawnOver(const figure_rec &now, std::size_t from)
{
    std::set<QString> names; // only where some line ends there
    for (std::size_t i = from; i < now.vertices.size(); ++i) {
        const QString &name = now.vertices[i].point.name;
        for (const figure_rec *other : usersOf(name)) {
            if (other == &now || other->isEmpty())
                continue;
            const QString &first = other->vertices.front().point.name, &last = other->vertices.back().point.name;
            if (first != name && last != name)
                continue;
            if (names.empty())
                names = namesOf(now);
            if (!names.contains(first) || !names.contains(last) || drawnOver(*other) != &now)
                continue;
            m_hasRerouted = true;
            m_courses.push_back({*other, wayBetween(now, first, last)});
        }
    }
}

void CFigures::findDrawnAnew(std::vector<ReroutedCourse> &courses)
{
    constexpr std::size_t mostKept = 50;
    for (ReroutedCourse &course : courses) {
        if (course.now.isEmpty() && !course.before.isEmpty() && m_deletedLines.size() < mostKept)
            m_deletedLines.push_back({std::move(course.before)});
    }
    std::erase_if(courses, [](const ReroutedCourse &course) { return course.now.isEmpty(); });
    for (DeletedLine &deleted : m_deletedLines) {
        const Path &line = deleted.course;
        Path now = line.isClosed() ? ringDrawnAnew(line, *this, hasMostCorners) : drawnAnew(line, *this);
        deleted.isBack = !now.isEmpty();
        if (!deleted.isBack && !deleted.isInDoubt && line.isClosed()) {
            now = ringDrawnAnew(line, *this, mayTakeItsPlace);
            deleted.isInDoubt = !now.isEmpty();
        }
        if (!now.isEmpty())
            courses.push_back({line, now, !deleted.isBack});
    }
    std::erase_if(m_deletedLines, std::mem_fn(&DeletedLine::isBack));
}
