// Draws the figures on the map. All figures of one code lie in one segment, which has the look of the code.
#include "coding/edfcfdoc.h"
#include "coding/figures.h"
#include "drawing/ndcmodel.h"
#include "job/points/pointstore.h"

namespace {

constexpr double activeLineWeight = 5; // makes the highlighted line the most visible one on the map

Mark markOf(const PathVertex &vertex, bool isGrowingEnd)
{
    if (isGrowingEnd)
        return Mark::GrowingEnd;
    switch (vertex.kind) {
    case ShortArc:
    case LongArc:
        return Mark::ArcCentre;
    case ArcThrough:
        return Mark::ArcPoint;
    case SplineCurve:
        return Mark::CurvePoint;
    default:
        return Mark::Corner;
    }
}

/// Draws the segment or spline that starts at the vertex `start`. Returns its map item, and the vertex where the next
/// one starts.
std::pair<scene::Key, std::size_t> insert(
    NDCModel &model, const Path &line, std::size_t start, scene::Key target, bool hasArrow)
{
    const auto &vertices = line.vertices;
    const auto at = [&](std::size_t i) -> const PntXYZ & { return vertices[i].point; };
    const std::size_t next = start + 1;
    const int kind = vertices[next].kind;
    std::size_t end = next;
    if (isArcKind(kind) && next + 1 < vertices.size())
        end = next + 1;
    while (kind == SplineCurve && end + 1 < vertices.size() && vertices[end + 1].kind == SplineCurve)
        ++end;
    if (hasArrow && end + 1 == vertices.size()) {
        target = model.scene().segment(target);
        model.scene().attributes(target).arrow = scene::Arrow::AtEnd;
    }
    if (kind == SplineCurve) {
        const SmoothRun run = smoothRun(line, start, end);
        return {model.InsertFigure(target, run.places, run.before, run.after), end};
    }
    if (end == next)
        return {model.InsertLine(target, at(start), at(next)), end};
    return {kind == ArcThrough ? model.InsertFigureArcThrough(target, at(start), at(next), at(end))
                               : model.InsertFigureArc(target, at(start), at(next), at(end), kind == LongArc),
        end};
}

} // namespace

scene::Key CFigures::codeSegment(const QString &code)
{
    const FEATURE_CONTROL &feature = m_codes.featureOf(code);
    scene::Key &key = m_codeSegments[feature.code];
    scene::Scene &drawing = m_model.scene();
    if (!drawing.exists(key))
        key = drawing.segment(m_segment);
    if (drawing.style(key) != feature.styleSegment)
        drawing.setStyle(key, feature.styleSegment);
    return key;
}

void CFigures::eraseItems(const figure_rec &figure)
{
    for (const scene::Key item : figure.items)
        m_model.scene().remove(item);
}

void CFigures::draw(figure_rec &figure, std::size_t from)
{
    const auto &vertices = figure.vertices;
    if (m_segment == 0 || vertices.size() < 2)
        return;
    figure.items.resize(vertices.size());
    // Go back to the start of the segment or curve to which the vertex belongs.
    std::size_t start = std::min(from, vertices.size() - 1);
    if (start > 0)
        --start;
    while (start > 0 && vertices[start].kind != Straight)
        --start;
    if (figure.isClosed() && HasSplineSegment(&figure))
        start = 0;
    for (std::size_t i = start; i < vertices.size(); ++i)
        m_model.scene().remove(std::exchange(figure.items[i], 0));
    const scene::Key segment = codeSegment(figure.code);
    while (start + 1 < vertices.size()) {
        const auto [key, end] = insert(m_model, figure, start, segment, false);
        const bool isCurve = vertices[start + 1].kind == SplineCurve;
        figure.items[start] = key;
        for (std::size_t i = start + 1; isCurve && i < end; ++i)
            figure.items[i] = key;
        start = end;
    }
}

void CFigures::drawStep(const Step &step)
{
    for (const auto &[figure, change] : step) {
        if (change.before)
            eraseItems(*change.before);
    }
    for (const auto &[figure, change] : step) {
        if (change.removed)
            continue;
        if (change.before || change.isNew)
            figure->items.clear();
        draw(*figure, change.before ? 0 : change.kept);
    }
}

void CFigures::DrawFigure(const Path &line, scene::Key target, bool hasArrow) const
{
    for (std::size_t start = 0; start + 1 < line.vertices.size();)
        start = insert(m_model, line, start, target, hasArrow).second;
}

void CFigures::DrawSegment(FigureVertex vertex, scene::Key target, bool hasArrow) const
{
    if (!vertex.next())
        return;
    if (hasArrow) {
        target = m_model.scene().segment(target);
        m_model.scene().attributes(target).arrow = scene::Arrow::AtEnd;
    }
    insert(m_model, *vertex.figure, vertex.index, target, false);
}

void CFigures::RedrawAll()
{
    for (const auto &figure : m_figures) {
        for (PathVertex &vertex : figure->vertices) {
            if (const CgPointQM *point = m_points.FindPoint(vertex.point.name))
                point->ToPnt(vertex.point);
        }
        draw(*figure);
    }
}

void CFigures::ShowActiveFigure(FigureVertex vertex)
{
    scene::Scene &drawing = m_model.scene();
    const scene::Key mark = drawing.segment(m_model.WorkareaKey(), QStringLiteral("activefig"));
    drawing.clear(mark);
    if (!vertex)
        return;
    scene::Attributes &look = drawing.attributes(mark);
    look.colour(scene::Geometry, scene::Colour::Accent);
    look.linePattern = scene::linePattern(u"----");
    look.lineWeight = activeLineWeight;
    look.markerSize = 2;
    look.show(scene::Lines | scene::Markers);
    const figure_rec &figure = *vertex.figure;
    for (std::size_t start = 0; start + 1 < figure.vertices.size();) {
        const scene::Key segment = drawing.segment(mark);
        if (start == vertex.index)
            drawing.attributes(segment).colour(scene::Geometry, 5);
        start = insert(m_model, figure, start, segment, false).second;
    }
    for (const PathVertex &each : figure.vertices)
        m_model.MarkPosition(mark, each.point, markOf(each, &figure == m_active && &each == &figure.vertices.back()));
}
