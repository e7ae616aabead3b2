#include "coding/topostate.h"

#include "coding/edfcfdoc.h"
#include "foundation/text.h"
#include "job/points/nextpointid.h"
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

void TopoState::followPoints(const std::vector<PointNews> &news)
{
    std::uint16_t step = 0;
    for (const PointNews &point : news) {
        if (point.step == std::exchange(step, point.step))
            continue;
        if (point.canBeUndone()) {
            m_before.push_front({point.step, m_description, m_hasBegunArc ? int(DrawArcThrough) : m_mode});
            std::erase_if(m_before, [this](const Before &each) { return !m_points.canBeTakenBack(each.step); });
        } else if (point.isUndo) {
            const auto before = std::ranges::find(m_before, point.step, &Before::step);
            if (before == m_before.end())
                continue;
            m_description = before->description;
            SetSelectionMode(before->mode);
        }
    }
    m_hasBegunArc = false;
    // Whoever stored a point under the next name.
    if (m_points.PointExists(pointId()))
        m_nextPoint.SetNextPointIdText(pointId());
}

void TopoState::reset()
{
    m_description.clear();
    m_otherCodes = {};
    m_runsThrough.clear();
    m_before.clear();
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

QString TopoState::codeFor(const PointOrigin &origin) const
{
    if (origin.purpose() != PointOrigin::Detail)
        return m_otherCodes[origin.purpose()];
    return m_mode == NoLineCommand || origin.joinsLine() ? m_description : QString();
}

Pnt TopoState::nextPoint(const PntXYZ &place, const PointOrigin &origin) const
{
    Pnt point(place);
    point.name = pointId();
    point.code = codeFor(origin);
    return point;
}

int TopoState::enterPoint(const QString &code, const PointOrigin &origin, std::optional<int> chosen)
{
    const bool isDetail = origin.purpose() == PointOrigin::Detail;
    if (!isDetail)
        m_otherCodes[origin.purpose()] = code;
    if (chosen && isDetail && isOfOtherLine(code))
        m_runsThrough[{m_figures.activeFigure()->code, code}] = *chosen != NoLineCommand;
    const int mode = chosen.value_or(selectionModeWith(code));
    const bool isPassedBy = mode == NoLineCommand && (chosen || m_figures.activeFigure());
    const bool isAside = isPassedBy || !(chosen || origin.joinsLine());
    if (isAside && (m_mode != NoLineCommand || !isDetail))
        return NoLineCommand;
    if (code != m_description)
        SetDescription(code);
    if (mode != m_mode)
        SetSelectionMode(mode);
    return isAside ? int(NoLineCommand) : m_mode;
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

bool TopoState::isOfOtherLine(const QString &code) const
{
    const figure_rec *line = m_figures.activeFigure();
    return line && !line->code.isEmpty() && m_codes.featureOf(code).code != line->code;
}

bool TopoState::isWayOpen(const QString &code) const
{
    return isOfOtherLine(code) && !m_runsThrough.contains({m_figures.activeFigure()->code, code});
}

int TopoState::selectionModeWith(const QString &code) const
{
    if (isOfOtherLine(code) && !m_runsThrough.value({m_figures.activeFigure()->code, code}, true))
        return NoLineCommand;
    const bool isChosen = m_mode != NoLineCommand && m_mode != modeOfCode(m_description);
    return code == m_description || m_figures.activeFigure() || isChosen ? m_mode : modeOfCode(code);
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

// A figure became active elsewhere, grew, or is gone.
void TopoState::followFigures()
{
    m_hasBegunArc = m_mode == DrawArcThrough && !canDrawArc(); // the next point ends it
    if (m_figures.activeFigure() && (m_mode == NoLineCommand || m_hasBegunArc))
        SetSelectionMode(DrawLine);
    m_figures.ShowActiveFigure(currentVertex());
    emit changed();
}

bool TopoState::canDrawArc() const
{
    const FigureVertex last = currentVertex();
    return !last || !isArcKind(last->kind);
}
