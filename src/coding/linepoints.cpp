// The points of a line: into it where they belong, and out of it.
#include "coding/figures.h"
#include "job/points/laststeps.h"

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

void CFigures::rememberStep(std::uint16_t step)
{
    for (const auto &[line, change] : m_followed)
        m_former.push_front({step, change.before ? change.before->id : line->id, line->status, change.kept,
            change.before ? std::make_unique<figure_rec>(*change.before) : nullptr});
    keepLastSteps(m_former);
}

void CFigures::forgetFormer(const Step &edited)
{
    const auto isSame
        = [](const PathVertex &a, const PathVertex &b) { return a.id == b.id && a.point.name == b.point.name; };
    for (const auto &[line, change] : edited) {
        const Vertices before = change.before ? change.before->vertices : Vertices();
        const bool hasOnlyGrown = !change.removed && before.size() <= line->vertices.size()
            && std::equal(before.begin(), before.end(), line->vertices.begin(), isSame);
        if (!hasOnlyGrown)
            std::erase_if(m_former, [id = change.before->id](const Former &former) { return former.line == id; });
    }
}

/// The lines run as they did before. One that was changed since only goes past the points that are gone.
void CFigures::takeBackStep(const std::vector<PointNews> &news)
{
    std::vector<std::unique_ptr<figure_rec>> returning;
    for (; !m_former.empty() && m_former.front().step == news.front().step; m_former.pop_front()) {
        Former &former = m_former.front();
        figure_rec *line = m_byId.value(former.line);
        if (line && former.whole) {
            drop(*line);
        } else if (line) {
            changeVertices(*line, {line->vertices.begin(), line->vertices.begin() + std::ptrdiff_t(former.kept)});
            line->status = former.status;
        }
        if (former.whole)
            returning.push_back(std::move(former.whole));
    }
    for (auto &line : returning) {
        for (PathVertex &vertex : line->vertices)
            m_points.GetPointRecord(vertex.point, vertex.point.name);
        const int id = line->id, index = line->index;
        add(std::move(line), id, index);
    }
    for (const PointNews &point : news) {
        for (figure_rec *line : point.kind == PointNews::Deleted ? usersOf(point.name) : std::vector<figure_rec *>())
            if (line->hasPoint(point.name))
                changeVertices(*line, without(*line, point.name));
    }
}
