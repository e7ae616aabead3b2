#include "coding/typedlines.h"

#include "datamodel/samecode.h"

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

void TypedLines::clear()
{
    m_code.clear();
    m_lines.clear();
}
