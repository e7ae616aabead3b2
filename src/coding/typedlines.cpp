#include "coding/typedlines.h"

#include "datamodel/samecode.h"

#include <algorithm>

int modeOfLine(const figure_rec &line)
{
    return line.last() && line.last()->kind == SplineCurve ? DrawSpline : DrawLine;
}

const figure_rec *TypedLines::figureOf(const Line &line) const
{
    const FigureVertex end = m_figures.vertex(line.end);
    return end ? end.figure : m_figures.FindFigureById(line.figure);
}

LineJoin TypedLines::joinWith(const QString &code) const
{
    const auto line = m_lines.find(codeKey(code));
    if (line == m_lines.end())
        return {};
    const figure_rec *figure = figureOf(*line);
    if (figure && (figure->status || figure->isClosed()))
        return {};
    return {line->command, figure ? figure->id : 0};
}

void TypedLines::goOnFrom(const QString &point, const QString &code, const LineJoin &join)
{
    m_code = code;
    if (join.command == NoLineCommand) {
        m_lines.remove(codeKey(code));
        return;
    }
    const auto isBegun = [&](const auto &line) { return line->vertices.size() == 1 && line->hasPoint(point); };
    const auto &figures = m_figures.figures();
    const auto begun = std::find_if(figures.rbegin(), figures.rend(), isBegun);
    const figure_rec *figure = join.figure ? m_figures.FindFigureById(join.figure)
        : begun == figures.rend()          ? nullptr
                                           : begun->get();
    if (!figure || !figure->last())
        return;
    const int command = join.command == DrawArcThrough ? int(DrawLine) : join.command; // the next point ends the arc
    m_lines.insert(codeKey(code), {command, figure->id, figure->last()->id});
}

QList<int> TypedLines::toRemember() const
{
    QList<int> figures;
    for (const Line &line : m_lines) {
        const figure_rec *figure = figureOf(line);
        if (figure && !figure->status && !figure->isClosed())
            figures << figure->id;
    }
    const int next = joinWith(m_code).figure;
    figures.removeAll(next);
    std::ranges::sort(figures);
    if (next || !figures.isEmpty())
        figures.prepend(next);
    return figures;
}

void TypedLines::takeUp(const QList<int> &figures)
{
    clear();
    for (const int id : figures) {
        const figure_rec *figure = m_figures.FindFigureById(id);
        if (!figure || !figure->last())
            continue;
        m_lines.insert(codeKey(figure->code), {modeOfLine(*figure), id, figure->last()->id});
        if (id == figures.first())
            m_code = figure->code;
    }
}

void TypedLines::clear()
{
    m_code.clear();
    m_lines.clear();
}
