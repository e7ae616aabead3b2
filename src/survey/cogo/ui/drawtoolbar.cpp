#include "survey/cogo/ui/drawtoolbar.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/pointnames.h"
#include "job/jobstate.h"
#include "points/ui/editpoints.h"
#include "project/projectcoding.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "text_answers.h"
#include "text_cogo.h"
#include "text_uikit.h"
#include "totalstation/driver/driverstate.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

namespace {

// Values above this are rounding errors: they get no message, but nothing is drawn either.
constexpr double minDistance = -0.001;
constexpr double sameDirection = 1e-9;

/// Returns the stored point within a millimetre of `place` in plan, or nullopt.
std::optional<Pnt> pointNear(Workbench &bench, const PntXYZ &place)
{
    PointEntry entry(bench.points, bench.project.nextPointId());
    entry.point = Pnt(place.x, place.y);
    return entry.pointAtPlace(bench.units, bench.job.scale.cogoCalc_getScaleFactor());
}

/// Returns the next free point name, or the one after it if that is `taken` by another new point of the same step.
QString nextNameBeside(Workbench &bench, const QString &taken)
{
    QString name = bench.project.nextPointId().GetNextPointIdString();
    bench.points.MakeUniqueName(name);
    if (name == taken && CPntNames().IncrementName(name))
        bench.points.MakeUniqueName(name);
    return name;
}

} // namespace

void CDrawToolbar::JoinPoints(const figure_rec *figure)
{
    m_mode->SelectData(Join);
    Open({}, figure);
}

void CDrawToolbar::AddCorner(const figure_rec *figure)
{
    m_mode->SelectData(Line);
    Open({}, figure);
}

void CDrawToolbar::Open(const QString &start, const figure_rec *figure)
{
    m_steps.clear();
    m_steps.setFigure(figure ? figure->id : 0);
    if (const FigureVertex end = CFigures::GetLastVertex(figure)) {
        m_start->showName(end->point.name);
        if (const double direction = m_bench.coding.figures().GetIncomingAzimuth(end); isDefined(direction))
            setArrival(end->point.name, end.previous()->point.name, normang(direction));
    } else {
        m_start->showName(start);
    }
    m_second->showName({});
    m_third->showName({});
    open();
    askForNextPoint();
}

void CDrawToolbar::setArrival(const QString &at, const QString &from, double direction, const QStringList &sourcePoints)
{
    m_arrival = {at, from, direction, sourcePoints};
    m_direction->setValue(direction);
}

bool CDrawToolbar::keepsDirection() const
{
    const double now = m_direction->value().value_or(undefined);
    return std::abs(std::remainder(now - m_arrival.direction, 360)) < sameDirection;
}

QString CDrawToolbar::previousPoint() const
{
    return keepsDirection() && m_start->point().value_or(Pnt()).name == m_arrival.at ? m_arrival.from : QString();
}

void CDrawToolbar::askForNextPoint()
{
    if (!isInFront())
        return;
    const bool isJoining = mode() == Join && m_start->point();
    EnteredPointField *next = !isJoining ? m_start : needsThirdPoint() && !m_third->point() ? m_third : m_second;
    pickInto(next);
    if (isJoining || !m_start->point())
        focus(next);
    else
        focus(m_direction);
}

ToolBar::Outcome CDrawToolbar::UpdatePreview(scene::Key sketch)
{
    m_next.reset();
    Outcome outcome;
    if (const auto start = m_start->point()) {
        markKnown(sketch, *start);
        if (mode() != Join)
            outcome = isArcMode() ? previewArc(sketch, *start) : previewLine(sketch, *start);
        else if (const auto second = m_second->point())
            m_bench.model.InsertSketchLine(sketch, *start, *second, {.pattern = scene::LinePattern::Dashed});
        if (const auto third = m_third->point(); third && mode() == Join)
            markResult(sketch, *third);
    }
    if (const QString problem = entryProblem(); !m_next && !problem.isEmpty())
        outcome.text = problem;
    if (const figure_rec *line = m_steps.figure(); line && mode() == Join && outcome.text.isEmpty())
        outcome.text = m_bench.coding.figures().GetFigureLabel(line);
    m_join->setEnabled(m_start->point() && m_second->point() && (!needsThirdPoint() || m_third->point()));
    m_storeAs->setEnabled(m_next.has_value());
    m_undo->setEnabled(m_steps.last());
    return outcome;
}

ToolBar::Outcome CDrawToolbar::previewLine(scene::Key sketch, const Pnt &start)
{
    const double direction = m_direction->value().value_or(undefined);
    const double distance = m_distance->value().value_or(undefined);
    if (distance < minDistance)
        return {CLoadStr(text::DrawNegativeDistance)};
    if (!isDefined(direction) || !(distance > 0))
        return {};
    m_next = DrawStep{.start = start,
        .end = Pnt(traversed(start, direction, distance, scale())),
        .direction = direction,
        .joinsFigure = mode() == Line};
    m_nextDirection = direction;
    m_bench.model.InsertSketchLine(sketch, start, m_next->end, {.weight = 2, .hasArrow = true});
    return {coordinatesText(m_bench.units, m_next->end), true};
}

ToolBar::Outcome CDrawToolbar::previewArc(scene::Key sketch, const Pnt &start)
{
    const ArcInput input = arcInput();
    if (input.radius < minDistance || input.parameter < minDistance)
        return {CLoadStr(text::DrawNegativeDistance)};
    const auto arc = arcFrom(start, input, scale());
    if (!arc)
        return {input.radius > 0 && input.parameter > 0 ? CLoadStr(text::DrawNoArc) : QString()};
    m_next = DrawStep{.kind = input.isClockwise ? PointLineKind::ArcClockwise : PointLineKind::ArcCounterClockwise,
        .start = start,
        .end = Pnt(arc->end),
        .middle = Pnt(arc->centre),
        .direction = input.direction,
        .joinsFigure = mode() == Arc};
    m_nextDirection = arc->endDirection;
    NDCModel &model = m_bench.model;
    model.InsertCurveArrow(sketch, start, arc->end, arc->centre, !input.isClockwise, {.weight = 2, .hasArrow = true});
    model.InsertSketchLine(sketch, arc->centre, start, constructionLineStyle());
    model.InsertSketchLine(sketch, arc->centre, arc->end, constructionLineStyle());
    return {coordinatesText(m_bench.units, arc->end), true};
}

void CDrawToolbar::run(int command)
{
    if (command == JoinTyped) {
        join();
    } else if (command == Undo) {
        undo();
    } else if (command == StoreThroughDialog) {
        storeStep(true);
    } else if (const auto direction = m_direction->value(); direction && isDefined(turnAngle())) {
        const double turned = normang(*direction + (command == TurnLeft ? -turnAngle() : turnAngle()));
        setArrival(m_arrival.at, previousPoint(), turned,
            m_direction->points() + (keepsDirection() ? m_arrival.sourcePoints : QStringList()));
    }
}

void CDrawToolbar::join()
{
    const auto start = m_start->point(), end = m_second->point();
    const auto third = needsThirdPoint() ? m_third->point() : Pnt();
    if (mode() == Join && start && end && third) {
        const int kind = m_joinKind->GetSelectedData();
        m_second->showName({});
        m_third->showName({});
        commit({.kind = kind == JoinSpline ? PointLineKind::Straight : PointLineKind(kind),
            .start = *start,
            .end = *end,
            .middle = *third,
            .direction = m_direction->value().value_or(undefined),
            .isSpline = kind == JoinSpline});
    }
    refresh();
    askForNextPoint();
}

void CDrawToolbar::storeStep(bool throughDialog)
{
    if (!m_next)
        return;
    DrawStep step = *m_next;
    step.previousPoint = previousPoint();
    step.sourcePoints = sourcePointsOfValues() + (keepsDirection() ? m_arrival.sourcePoints : QStringList());
    const double nextDirection = m_nextDirection;
    const bool hasCentre = step.kind != PointLineKind::Straight;
    if ((hasCentre && !resolvePoint(step, true, throughDialog)) || !resolvePoint(step, false, throughDialog))
        return;
    if (commit(step)) {
        setArrival(step.end.name, hasCentre ? step.middle.name : step.start.name, nextDirection);
        // The new point gets the current code, which may not suit it, and the bar that shows the code is hidden. So the
        // notice names the code.
        if (const Pnt &stored = step.end; stored.id == 0)
            PassingNotice::showText(stored.code.isEmpty() ? CLoadStr(text::PointStoredNotice).arg(stored.name)
                                                          : CLoadStr(text::DrawStored).arg(stored.name, stored.code));
    }
    refresh();
}

// Replaces the new point by a stored one at the same place if the surveyor agrees. Otherwise gives it a name and a
// code. Returns false if the surveyor cancelled.
bool CDrawToolbar::resolvePoint(DrawStep &step, bool isCentre, bool throughDialog)
{
    Pnt &point = isCentre ? step.middle : step.end;
    const QString title = CLoadStr(isCentre ? text::DrawCentreTitle : text::DrawEndTitle);
    if (const auto near = pointNear(m_bench, point); near && near->name != step.start.name) {
        const QString question = CLoadStr(isCentre ? text::DrawUseCentre : text::DrawUseEnd).arg(near->name);
        if (CPrompt(title).confirmAction(question, text::AnswerUseIt, text::AnswerStoreNew)) {
            point = *near;
            return true;
        }
    }
    point.name = nextNameBeside(m_bench, step.middle.name);
    point.code = m_bench.coding.topo().code();
    if (!throughDialog)
        return true;
    // The dialog only checks the name and code. The point is stored with the rest of the step.
    using enum PointEntry::Flag;
    CDlgEditPnts dialog(m_bench.pointContext, &m_bench.frame);
    if (dialog.DoModal(
            point, PointOrigin::computed({}), KeepsNameAndCode | IsBrief | NeedsNoPlace, nullptr, nullptr, title)
        != CXGDialog::Ok)
        return false;
    if (m_bench.points.PointExists(point.name))
        step.replaced << point.name;
    return true;
}

bool CDrawToolbar::commit(const DrawStep &step)
{
    if (const auto failure = m_steps.store(step)) {
        CPrompt(CLoadStr(text::CogoDraw)).ShowMessage(failure->text);
        return false;
    }
    if (step.end.id == 0)
        m_bench.project.nextPointId().SetNextPointIdText(step.end.name);
    m_start->showName(step.end.name);
    return true;
}

void CDrawToolbar::undo()
{
    if (!m_steps.last())
        return;
    const DrawUndo undone = *m_steps.last();
    if (const auto failure = m_steps.undo()) {
        if (!failure->text.isEmpty())
            CPrompt(CLoadStr(text::DrawUndoStep)).ShowMessage(failure->text);
        return;
    }
    m_start->showName(undone.startName);
    setArrival(undone.startName, undone.previousPoint, undone.direction);
    askForNextPoint();
}

void CDrawToolbar::takeMeterReading(const T2DistoReading &reading, bool isDirection)
{
    if (!isInFront() || m_bench.frame.pages().top())
        return;
    if (isDirection)
        m_direction->setValue(normang(reading.direction));
    else
        m_distance->setValue(m_bench.units.fromMetres(reading.distanceMetres));
    refresh();
    if (!isDirection && !isArcMode()) // arcs do not use the distance
        storeStep(false);
}
