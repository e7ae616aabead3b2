// The points of a line: into it where they belong, and out of it.
#include "coding/figures.h"
#include "job/points/pointstore.h"

#include <algorithm>

namespace {

using Vertices = std::vector<PathVertex>;

struct Place {
    std::size_t index = 0;
    double detour = 0; // what the line gets longer
};

/// Between straights or at the ends: an arc has no room for another point. One that lies beside it belongs nowhere
/// else.
std::optional<Place> placeIn(const Path &line, const Pnt &point)
{
    constexpr double clearly = 4; // arcs bend, so that the way along their points is a little longer for each
    const Vertices &vertices = line.vertices;
    std::optional<Place> best;
    double besideArc = HUGE_VAL;
    const auto consider = [&best](std::size_t index, double detour) {
        if (!best || detour < best->detour)
            best = Place{index, detour};
    };
    for (std::size_t i = 1; i < vertices.size(); ++i) {
        const Pnt &before = vertices[i - 1].point, &after = vertices[i].point;
        const double detour = dist(before, point) + dist(point, after) - dist(before, after);
        if (isArcKind(vertices[i - 1].kind) || isArcKind(vertices[i].kind))
            besideArc = std::min(besideArc, detour);
        else
            consider(i, detour);
    }
    if (!vertices.empty() && (vertices.size() == 1 || !line.isClosed())) {
        if (!isArcKind(vertices.back().kind))
            consider(vertices.size(), dist(vertices.back().point, point));
        consider(0, dist(vertices.front().point, point));
    }
    return best && best->detour > clearly * besideArc ? std::nullopt : best;
}

Vertices with(Vertices vertices, const Pnt &point, std::size_t index)
{
    const std::size_t last = vertices.size() - 1;
    const int there = vertices[std::clamp<std::size_t>(index, last > 0, last)].kind;
    vertices.insert(vertices.begin() + std::ptrdiff_t(index), {point, isArcKind(there) ? int(Straight) : there});
    if (index == 0)
        std::swap(vertices[0].kind, vertices[1].kind);
    return vertices;
}

/// Its neighbours are joined. An arc that begins or ends there is none any more.
Vertices without(const Path &line, const QString &point)
{
    Vertices rest = line.vertices;
    const auto erase = [&rest](std::size_t index) { rest.erase(rest.begin() + std::ptrdiff_t(index)); };
    for (std::size_t i = rest.size(); i-- > 0;) {
        if (rest[i].point.name != point)
            continue;
        const bool beginsArc = i + 1 < rest.size() && isArcKind(rest[i + 1].kind);
        const bool endsArc = i > 0 && isArcKind(rest[i - 1].kind);
        if (beginsArc && endsArc && rest[i - 1].point.name == rest[i + 1].point.name) { // it divided one arc
            erase(i + 1);
            erase(i);
            continue;
        }
        if (beginsArc)
            erase(i + 1);
        erase(i);
        if (endsArc)
            erase(--i);
    }
    if (!rest.empty())
        rest.front().kind = rest.front().kind == SplineCurve ? SplineCurve : Straight;
    const bool isClosed = Path{rest}.isClosed();
    if (line.isClosed() && !isClosed && rest.size() > 2)
        rest.push_back({rest.front().point, line.vertices.back().kind});
    if (isClosed && rest.size() == 3) // there and back
        rest.pop_back();
    return rest;
}

} // namespace

void CFigures::changeVertices(figure_rec &line, std::vector<PathVertex> vertices)
{
    touch(line);
    if (vertices.empty())
        return drop(line);
    for (PathVertex &vertex : vertices) {
        if (vertex.id == 0)
            vertex.id = ++m_lastVertexId;
    }
    line.vertices = std::move(vertices);
    remember(line, 0);
}

bool CFigures::InsertPoint(const figure_rec &figure, const QString &point)
{
    const auto record = m_points.pointRecord(point);
    const Path rest{figure.hasPoint(point) ? without(figure, point) : figure.vertices};
    const auto place = record ? placeIn(rest, *record) : std::nullopt;
    if (!place)
        return false;
    changeVertices(own(figure), with(rest.vertices, *record, place->index));
    return finish();
}

bool CFigures::TakePointOut(const figure_rec &figure, const QString &point)
{
    changeVertices(own(figure), without(figure, point));
    return finish();
}

/// The point is taken back, and the line runs as before it joined: open again where it was closed since, and half an
/// arc waits for its end.
void CFigures::withdraw(figure_rec &line, const QString &point)
{
    const auto joined = std::ranges::find(line.vertices, point, [](const PathVertex &each) { return each.point.name; });
    // One that divides the closing side has come later than the end of the loop.
    const bool isLoop = line.isClosed(), hasClosed = isLoop && line.vertices.back().id > joined->id;
    const bool isLast = line.vertices.end() - joined <= (hasClosed ? 2 : 1);
    changeVertices(line, isLast ? Vertices(line.vertices.begin(), joined) : without(line, point));
    if (isLoop && isLast)
        line.status = 0;
}

/// A stored point goes again, or is what it was before it was stored anew and joined a line.
void CFigures::takeBackLines(const std::vector<PointNews> &news)
{
    const std::uint16_t step = news.front().step;
    for (const int id : m_drawn.take(step))
        if (figure_rec *line = m_byId.value(id))
            drop(*line);
    for (const Recoded &before : m_recoded.take(step))
        if (figure_rec *line = m_byId.value(before.line))
            recode(*line, before.code, before.name, before.index);
    const VertexId joined = m_joined.take(step);
    for (const PointNews &point : news) {
        for (figure_rec *line : usersOf(point.name)) {
            const FigureVertex again = vertex(joined);
            if (line->hasPoint(point.name) && (point.kind == PointNews::Deleted || (again && again.figure == line)))
                withdraw(*line, point.name);
        }
    }
}
