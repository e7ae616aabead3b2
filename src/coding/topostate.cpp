#include "coding/topostate.h"

#include "coding/edfcfdoc.h"
#include "foundation/text.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "text_coding.h"
#include "text_datamodel.h"

#include <algorithm>

TopoState::TopoState(CSvPnts &points, NextPointId &nextPoint, CEdFcfDoc &codes, CFigures &figures)
    : m_points(points),
      m_nextPoint(nextPoint),
      m_codes(codes),
      m_figures(figures)
{
    connect(&m_nextPoint, &NextPointId::changed, this, &TopoState::changed);
    connect(&m_codes, &CEdFcfDoc::codesChanged, this, &TopoState::changed);
    connect(&m_figures, &CFigures::activeFigureChanged, this, &TopoState::followFigures);
    connect(&m_points, &CSvPnts::pointsReplaced, this, &TopoState::reset);
    connect(&m_points, &CSvPnts::pointsChanged, this, &TopoState::followPoints);
}

TopoState::Before TopoState::present() const
{
    const FigureVertex end = CFigures::GetLastVertex(m_figures.activeFigure());
    return {0, m_description, m_mode, end ? end->id : 0};
}

void TopoState::followPoints(const std::vector<PointEvent> &events)
{
    std::optional<Before> before = std::exchange(m_beforeEntry, std::nullopt);
    for (const PointEvent &point : events) {
        if (before && point.canBeUndone() && point.step != before->step) {
            before->step = point.step;
            m_before.push_front(*before);
        }
        const auto former = std::ranges::find(m_before, point.step, &Before::step);
        if (!point.isUndo || former == m_before.end())
            continue;
        const FigureVertex end = m_figures.vertex(former->end);
        restoreState(former->description, former->mode, end ? end.figure->id : 0);
        m_before.erase(former);
    }
    std::erase_if(m_before, [this](const Before &each) { return !m_points.canBeUndone(each.step); });
    // Another tool may have stored a point under the next name.
    if (m_points.PointExists(pointId()))
        m_nextPoint.SetNextPointIdText(pointId());
}

void TopoState::restoreState(const QString &code, int mode, int figure)
{
    m_description = code;
    m_figures.SetActiveFigure(figure);
    SetSelectionMode(mode);
}

void TopoState::reset()
{
    m_description.clear();
    m_beforeEntry.reset();
    m_before.clear();
    SetSelectionMode(NoLineCommand);
}

QString TopoState::pointId() const { return m_nextPoint.GetNextPointIdString(); }

void TopoState::SetPointId(const QString &text)
{
    m_nextPoint.SetNextPointIdText(text);
    emit changed(); // even if the name is the same, because the field must show it again
}

QString TopoState::shownDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescription) : m_description;
}

QString TopoState::GetDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescriptionCode) : m_description;
}

Pnt TopoState::nextPoint(const PntXYZ &place) const
{
    Pnt point(place);
    point.name = pointId();
    point.code = m_description;
    return point;
}

LineJoin TopoState::enterPoint(const QString &code, const PointOrigin &origin, const std::optional<LineJoin> &chosen)
{
    m_beforeEntry = present();
    const LineJoin join = chosen.value_or(origin.joinsLine() ? joinWith(code) : LineJoin());
    m_description = code;
    const bool isAside = join.command == NoLineCommand && (chosen || !origin.joinsLine());
    SetSelectionMode(isAside ? m_mode : join.command); // a point beside the line does not end the line
    return join;
}

void TopoState::SetDescription(const QString &code)
{
    const bool isNone = code.trimmed().isEmpty() || code == CLoadStr(text::NoDescription)
        || code == CLoadStr(text::NoDescriptionCode);
    const int mode = joinWith(isNone ? QString() : code).command;
    m_description = isNone ? QString() : code;
    SetSelectionMode(mode);
}

const FEATURE_CONTROL &TopoState::GetCurrentFeatureCode() const { return m_codes.featureOf(m_description); }

bool TopoState::IsLineCode() const { return GetCurrentFeatureCode().isConnected(); }

QString TopoState::figureText() const
{
    if (m_mode == NoLineCommand)
        return CLoadStr(text::NoFigure);
    const figure_rec *figure = m_figures.activeFigure();
    return figure ? m_figures.GetFigureLabel(figure) : CLoadStr(text::NewFigure);
}

FigureVertex TopoState::currentVertex() const
{
    return m_mode == NoLineCommand ? FigureVertex() : CFigures::GetLastVertex(m_figures.activeFigure());
}

void TopoState::SelectFigure(const figure_rec *figure)
{
    m_description = figure ? figure->code : QString();
    m_figures.SetActiveFigure(figure ? figure->id : 0);
    updateSelectionMode();
    emit changed();
}

FigureVertex TopoState::ContinueFigure(const figure_rec *figure)
{
    SelectFigure(figure);
    return currentVertex();
}

int TopoState::modeOfCode(const QString &code) const
{
    const FEATURE_CONTROL &feature = m_codes.featureOf(code);
    return !feature.isConnected() ? NoLineCommand : feature.lineFlag ? DrawSpline : DrawLine;
}

LineJoin TopoState::joinWith(const QString &code) const
{
    const figure_rec *active = m_figures.activeFigure();
    // A line mode that the surveyor switched on stays on. One that came with a code ends with that code.
    const bool isSwitchedOn = m_mode != NoLineCommand && m_mode != modeOfCode(m_description);
    return {active || isSwitchedOn || code == m_description ? m_mode : modeOfCode(code), active ? active->id : 0};
}

void TopoState::updateSelectionMode()
{
    if (!m_figures.activeFigure())
        SetSelectionMode(modeOfCode(m_description));
    else if (m_mode == NoLineCommand)
        SetSelectionMode(DrawLine);
}

void TopoState::SetSelectionMode(int mode)
{
    const bool draws = mode == DrawLine || mode == DrawSpline || mode == DrawArcThrough;
    m_mode = draws ? mode : int(NoLineCommand);
    if (!draws)
        m_figures.SetActiveFigure(0);
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

// Another figure has become the active one, or it has grown or was removed.
void TopoState::followFigures()
{
    const bool hasBegunArc = m_mode == DrawArcThrough && !canDrawArc(); // the next point ends the arc
    if (m_figures.activeFigure() && (m_mode == NoLineCommand || hasBegunArc))
        SetSelectionMode(DrawLine);
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

bool TopoState::canDrawArc() const
{
    const FigureVertex last = currentVertex();
    return !last || !isArcKind(last->kind);
}
