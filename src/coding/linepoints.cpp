// Inserts points into a line, removes them, and undoes steps.
#include "coding/figures.h"
#include "foundation/geometry/longway.h"
#include "job/points/pointstore.h"

#include <algorithm>
#include <functional>

namespace {

using Vertices = std::vector<PathVertex>;

/// Returns the kind of the arc that `middle` divides into two about the same centre: two short arcs may be a long one.
int kindOfWholeArc(const Vertices &line, std::size_t middle)
{
    const PathVertex &centre = line[middle - 1];
    if (middle < 2 || middle + 2 >= line.size() || !isAboutCentre(centre.kind))
        return centre.kind;
    const PntXYZ &start = line[middle - 2].point;
    const auto turn = arcTurn(start, centre.point, line[middle].point, centre.kind == LongArc);
    return turn && isLongWay(start, centre.point, line[middle + 2].point, turn->direction) ? LongArc : ShortArc;
}

/// Returns the vertices without those at the indexes for which `isGone` is true. Their neighbours are joined; an arc
/// that began or ended there becomes straight.
Vertices without(const Path &line, const std::function<bool(std::size_t)> &isGone)
{
    Vertices rest = line.vertices;
    const auto erase = [&rest](std::size_t index) { rest.erase(rest.begin() + std::ptrdiff_t(index)); };
    const auto straighten = [&](std::size_t middle) {
        if (rest[middle].kind == ArcThrough)
            rest[middle].kind = Straight;
        else
            erase(middle); // the centre is not on the line
    };
    for (std::size_t i = rest.size(); i-- > 0;) {
        if (!isGone(i))
            continue;
        const bool beginsArc = i + 1 < rest.size() && isArcKind(rest[i + 1].kind);
        const bool endsArc = i > 0 && isArcKind(rest[i - 1].kind);
        // the point divided one arc, which is whole again
        if (beginsArc && endsArc && rest[i - 1].point.name == rest[i + 1].point.name) {
            rest[i - 1].kind = kindOfWholeArc(rest, i);
            erase(i + 1);
            erase(i);
            continue;
        }
        if (beginsArc)
            straighten(i + 1);
        erase(i);
        if (endsArc)
            straighten(--i);
    }
    if (!rest.empty())
        rest.front().kind = rest.front().kind == SplineCurve ? SplineCurve : Straight;
    const bool isClosed = Path{rest}.isClosed();
    if (line.isClosed() && !isClosed && rest.size() > 2)
        rest.push_back({rest.front().point, line.vertices.back().kind});
    if (isClosed && rest.size() == 3) // a line to a point and back is not closed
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

bool CFigures::InsertPoint(const figure_rec &figure, const QString &point, std::size_t after)
{
    Vertices vertices = figure.vertices;
    const auto record = m_points.pointRecord(point);
    const auto next = vertices.begin() + std::ptrdiff_t(after) + 1;
    const bool isOnArc = isArcKind(vertices[after].kind) || (next != vertices.end() && isArcKind(next->kind));
    if (!record || isOnArc)
        return false;
    vertices.insert(next, {*record, next == vertices.end() ? vertices[after].kind : next->kind});
    changeVertices(own(figure), std::move(vertices));
    return finish();
}

bool CFigures::RemovePoint(const figure_rec &figure, std::size_t index)
{
    const bool isInBothEnds = figure.isClosed() && index == 0;
    Vertices rest = without(
        figure, [&](std::size_t i) { return i == index || (isInBothEnds && i + 1 == figure.vertices.size()); });
    if (rest.size() == 1)
        rest.clear();
    changeVertices(own(figure), std::move(rest));
    return finish();
}

void CFigures::rememberStep(std::uint16_t step)
{
    for (const auto &[line, change] : m_followed) {
        const int id = change.before ? change.before->id : line->id;
        m_formerLines.push_front({step, id, line->status, change.kept,
            change.before ? std::make_unique<figure_rec>(*change.before) : nullptr, id == m_activeBefore});
    }
    forgetPast(step);
}

/// Forgets the states that can no longer be undone. Lines are restored step by step, so the older states of the same
/// line are useless then, too.
void CFigures::forgetPast(std::uint16_t present)
{
    QSet<int> outlived;
    std::erase_if(m_formerLines, [&](const FormerLine &former) {
        if (former.step != present && !m_points.canBeUndone(former.step))
            outlived << former.line;
        return outlived.contains(former.line);
    });
}

/// Forgets the former states of lines that have changed without a step that can be undone: restored, they would lose
/// what was added since. Closing a line does not count.
void CFigures::forgetFormer(const Step &edited)
{
    const auto isSame = [](const PathVertex &a, const PathVertex &b) { return a.id == b.id; };
    for (const auto &[line, change] : edited) {
        const int id = change.before ? change.before->id : line->id;
        if (change.isNew) { // it may have the id of a deleted line, which then returns with another one
            for (FormerLine &former : m_formerLines) {
                if (former.line == id)
                    former.line = -id;
            }
            continue;
        }
        const Vertices before = change.before ? change.before->vertices : Vertices();
        const std::size_t kept = change.before ? before.size() : change.kept;
        const bool hasSamePoints = !change.removed && (kept == line->vertices.size() || kept == line->pointCount())
            && std::equal(before.begin(), before.end(), line->vertices.begin(), isSame);
        if (!hasSamePoints)
            std::erase_if(m_formerLines, [id](const FormerLine &former) { return former.line == id; });
    }
}

/// Restores the lines as they were before the step. A line that was changed since only loses the deleted points.
void CFigures::undoStep(const std::vector<PointEvent> &events)
{
    forgetPast(events.front().step);
    std::vector<std::unique_ptr<figure_rec>> returning;
    int active = 0;
    for (; !m_formerLines.empty() && m_formerLines.front().step == events.front().step; m_formerLines.pop_front()) {
        FormerLine &former = m_formerLines.front();
        figure_rec *line = m_byId.value(former.line);
        active = former.wasActive ? former.line : active;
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
        const int id = line->id, index = m_byId.contains(id) ? 0 : line->index;
        add(std::move(line), id, index);
    }
    if (!m_active)
        m_active = m_byId.value(active);
    for (const PointEvent &point : events) {
        if (point.kind != PointEvent::Deleted)
            continue;
        for (figure_rec *line : figuresWithPoint(point.name)) {
            if (!line->isClosed() && line->last()->point.name == point.name)
                changeVertices(*line, {line->vertices.begin(), line->vertices.end() - 1});
            else if (line->hasPoint(point.name))
                changeVertices(
                    *line, without(*line, [&](std::size_t i) { return line->vertices[i].point.name == point.name; }));
        }
    }
}
