#include "coding/topostate.h"

#include "coding/edfcfdoc.h"
#include "foundation/text.h"
#include "job/points/nextpointid.h"
#include "text_coding.h"
#include "text_datamodel.h"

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
    // Whoever stored a point under the next name.
    connect(&m_points, &CSvPnts::pointsChanged, this, [this] {
        if (m_points.PointExists(pointId()))
            m_nextPoint.SetNextPointIdText(pointId());
    });
}

void TopoState::reset()
{
    m_description.clear();
    SetSelectionMode(NoLineCommand);
}

QString TopoState::pointId() const { return m_nextPoint.GetNextPointIdString(); }

void TopoState::SetPointId(const QString &text)
{
    m_nextPoint.SetNextPointIdText(text);
    emit changed(); // also when the name stayed, and the field has to show it again
}

QString TopoState::shownDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescription) : m_description;
}

QString TopoState::GetDescription() const
{
    return m_description.isEmpty() ? CLoadStr(text::NoDescriptionCode) : m_description;
}

void TopoState::SetDescription(const QString &code)
{
    const bool isNone = code.trimmed().isEmpty() || code == CLoadStr(text::NoDescription)
        || code == CLoadStr(text::NoDescriptionCode);
    m_description = isNone ? QString() : code;
    updateSelectionMode();
    emit changed();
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

const FigureVertex *TopoState::currentVertex() const
{
    return m_mode == NoLineCommand ? nullptr : CFigures::GetLastVertex(m_figures.activeFigure());
}

void TopoState::SelectFigure(const figure_rec *figure)
{
    m_description = figure ? figure->code : QString();
    m_figures.SetActiveFigure(figure ? figure->id : 0);
    updateSelectionMode();
    emit changed();
}

const FigureVertex *TopoState::ContinueFigure(const figure_rec *figure)
{
    SelectFigure(figure);
    return currentVertex();
}

void TopoState::updateSelectionMode()
{
    if (m_figures.activeFigure()) {
        if (m_mode == NoLineCommand)
            SetSelectionMode(DrawLine);
    } else if (IsLineCode()) {
        SetSelectionMode(GetCurrentFeatureCode().lineFlag ? DrawSpline : DrawLine);
    } else {
        SetSelectionMode(NoLineCommand);
    }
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

// A figure became active elsewhere, grew, or is gone.
void TopoState::followFigures()
{
    const bool hasArcBegun = m_mode == DrawArcThrough && !canDrawArc(); // the next point ends it
    if (m_figures.activeFigure() && (m_mode == NoLineCommand || hasArcBegun))
        SetSelectionMode(DrawLine);
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

bool TopoState::canDrawArc() const
{
    const FigureVertex *last = currentVertex();
    return !last || !isArcKind(last->kind);
}

std::optional<Failure> TopoState::StorePoint(PointToStore point, const RawRecords *records)
{
    Pnt &record = point.record;
    record.name = record.name.trimmed().isEmpty() ? pointId() : record.name.trimmed();
    if (record.code.isEmpty())
        record.code = GetDescription();
    const FigureVertex *last = currentVertex();
    const bool isLast = last && last->point.name == record.name; // measured again
    if (m_mode != NoLineCommand && !isLast) {
        point.figureCommand = m_mode;
        const figure_rec *figure = m_figures.activeFigure();
        m_figures.JoinWhenStored({.point = record.name,
            .command = m_mode,
            .feature = &GetCurrentFeatureCode(),
            .figure = figure ? figure->id : 0});
    }
    auto failure = records ? m_points.AddOrReplacePoint(point, *records) : m_points.AddOrReplacePoint(point);
    m_figures.JoinWhenStored({});
    if (failure)
        return failure;
    if (m_mode == DrawArcThrough && !isLast)
        SetSelectionMode(DrawLine); // also after the first point of a line
    return std::nullopt;
}
