// Taking back a step of the point store: its own vertices leave the lines. Where a line ran from one neighbour to the
// other before, it does so again; else it ends there. What the surveyor has edited since stays.
#include "coding/figures.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"

#include <algorithm>

const figure_rec *CFigures::LineStep::lineOf(VertexId vertex) const
{
    const auto line = std::ranges::find_if(before,
        [vertex](const figure_rec &each) { return std::ranges::count(each.vertices, vertex, &PathVertex::id) > 0; });
    return line == before.end() ? nullptr : &*line;
}

/// What ran from one vertex to the other before the step, such as the centre of an arc. Nothing when no line did.
std::optional<std::vector<PathVertex>> CFigures::LineStep::between(VertexId from, VertexId to) const
{
    const figure_rec *line = lineOf(from);
    if (!line || line != lineOf(to))
        return std::nullopt;
    const auto &vertices = line->vertices;
    const auto a = std::ranges::find(vertices, from, &PathVertex::id);
    const auto b = std::ranges::find(vertices, to, &PathVertex::id);
    Path way{{std::min(a, b), std::max(a, b) + 1}};
    if (b < a) // the line was reversed since
        way = way.reversed();
    return std::vector<PathVertex>(way.vertices.begin() + 1, way.vertices.end() - 1);
}

void CFigures::withdraw(figure_rec &line, const LineStep &step)
{
    touch(line);
    auto &vertices = line.vertices;
    const auto place = [&vertices](std::size_t index) { return vertices.begin() + std::ptrdiff_t(index); };
    for (std::size_t to = vertices.size(); to > 0; --to) {
        if (!step.isOwn(vertices[to - 1]))
            continue;
        std::size_t from = to - 1;
        while (from > 0 && step.isOwn(vertices[from - 1]))
            --from;
        const bool isInside = from > 0 && to < vertices.size();
        if (const auto way = isInside ? step.between(vertices[from - 1].id, vertices[to].id) : std::nullopt) {
            vertices.insert(vertices.erase(place(from), place(to)), way->begin(), way->end());
            for (std::size_t i = from; i < from + way->size(); ++i)
                m_points.GetPointRecord(vertices[i].point, vertices[i].point.name);
            remember(line, from);
            to = from + 1;
            continue;
        }
        // An arc that has lost its start is none. A single vertex is what closed the loop since.
        const std::size_t rest = to < vertices.size() && isArcKind(vertices[to].kind) ? to + 1 : to;
        const bool goesOn = rest + 1 < vertices.size();
        if (from == 0) {
            vertices.erase(vertices.begin(), goesOn ? place(rest) : vertices.end());
            return;
        }
        if (goesOn)
            split(line, rest);
        vertices.resize(from);
        const figure_rec *before = step.lineOf(vertices.back().id);
        const bool hasEndedHere = before && before->vertices.back().id == vertices.back().id;
        if (isArcKind(vertices.back().kind) && vertices.back().id != step.activeEnd && !hasEndedHere)
            vertices.pop_back();
        if ((before = goesOn ? nullptr : step.lineOf(vertices.back().id)))
            line.status = before->status;
        to = vertices.size() + 1;
    }
}

/// That of a line which is back, unless another has got it meanwhile.
int CFigures::formerIndex(const QString &code, int index) const
{
    const bool isFree = std::ranges::none_of(
        m_figures, [&](const auto &other) { return other->code == code && other->index == index; });
    return isFree ? index : NextIndexForCode(code);
}

/// Lines may have been cut or reversed since, so their vertices tell which they are.
void CFigures::takeBackCodes(const LineStep &step)
{
    QHash<VertexId, const figure_rec *> before;
    for (const figure_rec &line : step.before) {
        for (const PathVertex &vertex : line.vertices) {
            if (step.codes.contains(line.id))
                before.insert(vertex.id, &line);
        }
    }
    if (before.isEmpty())
        return;
    for (const auto &line : m_figures) {
        // Its first points may have come with that step.
        const auto known = std::ranges::find_if(
            line->vertices, [&](const PathVertex &vertex) { return before.contains(vertex.id); });
        const figure_rec *was = known == line->vertices.end() ? nullptr : before.value(known->id);
        if (!was || line->code != step.codes[was->id])
            continue;
        recode(*line, was->code, was->name, formerIndex(was->code, was->index));
    }
}

void CFigures::takeBackLines(std::uint16_t number)
{
    const auto step = std::ranges::find(m_lineSteps, number, &LineStep::step);
    if (step == m_lineSteps.end())
        return;
    takeBackCodes(*step);
    std::vector<figure_rec *> changed;
    for (const auto &line : m_figures) {
        if (std::ranges::any_of(line->vertices, [&](const PathVertex &vertex) { return step->isOwn(vertex); }))
            changed.push_back(line.get());
    }
    for (figure_rec *line : changed)
        withdraw(*line, *step);
    takeBackLeft(*step);
    const FigureVertex end = vertex(step->activeEnd);
    figure_rec *active = m_byId.value(end ? end.figure->id : step->active);
    if (active && active->vertices.empty() && step->activeEnd != 0)
        active = nullptr; // all that it had before the step is deleted by now
    for (figure_rec *line : changed) {
        const figure_rec *before = line->first() ? step->lineOf(line->first()->id) : nullptr;
        const bool wasAlone = before && before->vertices.size() == 1;
        if (line != active && line->vertices.size() < 2 && !wasAlone)
            drop(*line);
    }
    m_hasNews |= m_active != active;
    m_active = active;
}

/// The step under way is on the medium.
void CFigures::keepLineStep(const std::vector<PointNews> &news)
{
    eachRenamed(news, [this](const QString &from, const QString &to) {
        renameNoted(from, to);
        for (LineStep &step : m_lineSteps) {
            for (figure_rec &line : step.before) {
                for (PathVertex &vertex : line.vertices) {
                    if (vertex.point.name == from)
                        vertex.point.name = to;
                }
            }
        }
    });
    LineStep step = std::exchange(m_lineStep, {});
    // A large step takes a moment to free: now, not when the surveyor stores his next point.
    Step followed = std::exchange(m_followed, {});
    m_moved.clear();
    m_movedFigures.clear();
    const auto stored = std::ranges::find_if(news, &PointNews::canBeUndone);
    if (stored == news.end() || !isOpen())
        return;
    step.step = stored->step;
    QSet<VertexId> present;
    for (const auto &[line, change] : followed) {
        for (const PathVertex &vertex : change.removed ? std::vector<PathVertex>() : line->vertices)
            present.insert(vertex.id);
    }
    for (auto &[line, change] : followed) {
        for (const PathVertex &vertex : change.before ? change.before->vertices : std::vector<PathVertex>()) {
            if (!present.contains(vertex.id))
                step.left.push_back(vertex.id);
        }
        if (change.before) {
            step.before.push_back(std::move(*change.before));
        } else if (change.kept > 0) { // it only went on
            step.before.emplace_back().status = line->status;
            step.before.back().vertices = {line->vertices[change.kept - 1]};
        }
    }
    std::erase_if(m_lineSteps, [this](const LineStep &each) { return !m_points.canBeTakenBack(each.step); });
    m_lineSteps.push_front(std::move(step));
}
