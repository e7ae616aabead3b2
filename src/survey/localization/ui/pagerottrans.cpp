#include "survey/localization/ui/pagerottrans.h"

#include "coding/topostate.h"
#include "document/lxdocqm.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/roadpoints.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "project/ui/memorycheck.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/localization/ui/factorfield.h"
#include "text_localization.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

CPageRotTrans::CPageRotTrans(Workbench &bench, Memory &memory)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_memory(memory),
      m_move(memory.move)
{
    SetTitle(CLoadStr(text::MoveTitle));
    SetHelpPage(QStringLiteral("rotate_translate_scale_points.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::MoveRun));
    SetExtraButton(CLoadStr(text::MoveUndo), "arrow-counterclockwise");
    SetDoneButton();
    m_panelButtons = form()->addButtons({{CLoadStr(text::MoveRotatePanel), {}},
        {CLoadStr(text::MoveTranslatePanel), {}}, {CLoadStr(text::MoveScalePanel), {}}});
    for (const Panel panel : {Rotate, Translate, Scale}) {
        m_panelButtons[panel]->setCheckable(true);
        connect(m_panelButtons[panel], &QPushButton::clicked, this, [this, panel] { showPanel(panel); });
    }
    addRotation();
    addTranslation();
    addPoint(Scale, text::MoveBase, m_move.base);
    m_numbers.push_back(
        {Scale, addField<FactorField>(*form(), CLoadStr(text::MoveScaleFactor), bench.units, FactorField::Scale),
            &m_move.scale});
    setFirstField(m_points.front().field);
    fillFields();
}

void CPageRotTrans::addPoint(Panel panel, int label, QString &name)
{
    m_points.push_back({panel, addField<PointField>(*form(), CLoadStr(label), m_bench.units), &name});
}

void CPageRotTrans::addRotation()
{
    const CSurveyUtility &units = m_bench.units;
    addPoint(Rotate, text::MovePivot, m_move.pivot);
    m_byAzimuths = form()->addSwitch(CLoadStr(text::MoveByAzimuths));
    connect(m_byAzimuths, &SwitchBtn::clicked, this, [this] { showPanel(Rotate); });
    m_numbers.push_back({Rotate, addField<AngleField>(*form(), CLoadStr(text::MoveAngle), units), &m_move.angle});
    m_numbers.push_back(
        {Rotate, addField<DirectionField>(*form(), CLoadStr(text::MoveFirstAzimuth), units), &m_move.firstAzimuth});
    m_numbers.push_back(
        {Rotate, addField<DirectionField>(*form(), CLoadStr(text::MoveSecondAzimuth), units), &m_move.secondAzimuth});
}

void CPageRotTrans::addTranslation()
{
    const CSurveyUtility &units = m_bench.units;
    addPoint(Translate, text::MoveFrom, m_move.from);
    addPoint(Translate, text::MoveTo, m_move.to);
    const bool isNorthFirst = units.coordinateOrder == NorthingFirst;
    PntXYZ &offset = m_move.offset;
    int which = 0;
    for (double *value : {isNorthFirst ? &offset.y : &offset.x, isNorthFirst ? &offset.x : &offset.y, &offset.z}) {
        const QString label = units.GetCoordinateLabel(which++);
        m_numbers.push_back(
            {Translate, addField<DistanceField>(*form(), label, units, CEditEx::FromCalculator), value});
    }
    m_numbers.push_back(
        {Translate, addField<DirectionField>(*form(), CLoadStr(text::MovePolarAzimuth), units), &m_move.polarAzimuth});
    m_numbers.push_back(
        {Translate, addField<DistanceField>(*form(), CLoadStr(text::MovePolarDistance), units), &m_move.polarDistance});
}

void CPageRotTrans::SetPoints(const QStringList &selection)
{
    m_selection = selection;
    if (!selection.isEmpty())
        SetSubtitle(CLoadStr(text::MoveSelected).arg(selection.size()));
    if (m_move.hasRotation() || m_move.hasTranslation() || m_move.hasScaling()) {
        if (CPrompt(title()).confirmAction(CLoadStr(text::MoveClearQuestion), text::MoveClear, text::MoveKeep))
            m_move = PointMove();
    }
    fillFields();
}

void CPageRotTrans::fillFields()
{
    for (const PointRow &row : m_points)
        row.field->setText(*row.name);
    for (const NumberRow &row : m_numbers)
        row.field->setValue(*row.value);
    m_byAzimuths->setChecked(m_move.rotatesByAzimuths);
    showPanel(m_panel);
}

bool CPageRotTrans::isUsed(const NumberRow &row) const
{
    return row.panel != Rotate || (row.value != &m_move.angle) == m_byAzimuths->isChecked();
}

void CPageRotTrans::showPanel(Panel panel)
{
    m_panel = panel;
    for (const PointRow &row : m_points)
        form()->setShown(row.field, row.panel == panel);
    for (const NumberRow &row : m_numbers)
        form()->setShown(row.field, row.panel == panel && isUsed(row));
    form()->setShown(m_byAzimuths, panel == Rotate);
    // Hidden panels take effect, too. So a mark on the buttons shows which panels have values.
    readValidFields();
    const bool isFilled[] = {m_move.hasRotation(), m_move.hasTranslation(), m_move.hasScaling()};
    for (const Panel each : {Rotate, Translate, Scale}) {
        m_panelButtons[each]->setChecked(each == panel);
        m_panelButtons[each]->SetIcon(isFilled[each] ? "check-lg" : "");
    }
}

void CPageRotTrans::readValidFields()
{
    for (const PointRow &row : m_points)
        *row.name = row.field->point().value_or(Pnt()).name;
    for (const NumberRow &row : m_numbers)
        *row.value = row.field->value().value_or(*row.value);
    m_move.rotatesByAzimuths = m_byAzimuths->isChecked();
}

bool CPageRotTrans::takeFields()
{
    readValidFields();
    for (const PointRow &row : m_points) {
        if (row.field->name().isEmpty() || row.field->point())
            continue;
        showPanel(row.panel);
        return row.field->require().has_value();
    }
    for (const NumberRow &row : m_numbers) {
        if (!isUsed(row) || row.field->value())
            continue;
        if (row.panel == Translate && row.field->isBlank()) {
            *row.value = undefined;
            continue;
        }
        showPanel(row.panel);
        return row.field->readInto(*row.value);
    }
    return true;
}

/// Returns whether each step has everything it needs, and tells the surveyor what is missing. An incomplete step would
/// be skipped silently while the others move the points.
bool CPageRotTrans::isComplete()
{
    const struct {
        bool isLacking;
        Panel panel;
        int words;
    } checks[] = {{m_move.hasRotation() && m_move.pivot.isEmpty(), Rotate, text::MoveNeedsPivot},
        {m_move.from.isEmpty() != m_move.to.isEmpty(), Translate, text::MoveNeedsBothPoints},
        {std::abs(m_move.polarDistance) > 0 && !isDefined(m_move.polarAzimuth), Translate, text::MoveNeedsDirection},
        {m_move.hasScaling() && m_move.base.isEmpty(), Scale, text::MoveNeedsBase}};
    for (const auto &check : checks) {
        if (check.isLacking) {
            showPanel(check.panel);
            CPrompt(title()).ShowMessage(CLoadStr(check.words));
            return false;
        }
    }
    return true;
}

QStringList CPageRotTrans::askForPoints()
{
    CPrompt prompt(title());
    if (!prompt.PromptInput(CLoadStr(text::MoveListPrompt), m_memory.pointList) || prompt.input().trimmed().isEmpty())
        return {};
    m_memory.pointList = prompt.input();
    QStringList names;
    if (const auto failure = m_memory.mover.findPoints(m_memory.pointList, names))
        CPrompt(title()).ShowMessage(failure->text);
    return names;
}

void CPageRotTrans::OnOK()
{
    if (!takeFields() || !isComplete())
        return;
    if (!m_move.isActive()) {
        PassingNotice::showText(CLoadStr(text::MoveNothing), PassingNotice::Caution);
        return CXGDialog::OnOK();
    }
    const QStringList names = m_selection.isEmpty() ? askForPoints() : m_selection;
    if (names.isEmpty())
        return;
    m_bench.subjects.get<MemoryCheck>().warnWhenLow(); // each point is copied for Undo
    const PointMover::Outcome outcome = m_memory.mover.ApplyToPoints(m_move, names);
    showOutcome(outcome, text::MoveDone);
    if (outcome.failure)
        return;
    warnOfPartlyMovedRoads(names);
    m_bench.coding.topo().SelectFigure(nullptr);
    m_bench.coding.topo().SetSelectionMode(NoLineCommand);
    CXGDialog::OnOK();
}

/// Tells the surveyor which roads have moved only in part, because their typed elements stay where they are.
void CPageRotTrans::warnOfPartlyMovedRoads(const QStringList &moved)
{
    QStringList torn;
    for (const AlignmentQM *road : allRoads(m_bench.project.design())) {
        if (isPartlyTiedTo(*road, moved))
            torn << road->getName();
    }
    if (!torn.isEmpty())
        CPrompt(title()).ShowMessage(CLoadStr(text::MoveLeavesRoads).arg(torn.join(QStringLiteral(", "))));
}

void CPageRotTrans::OnCancel()
{
    readValidFields();
    CXGDialog::OnCancel();
}

void CPageRotTrans::OnCommand(int command)
{
    if (command == Extra)
        OnUndo();
    else
        CXGDialog::OnCommand(command);
}

void CPageRotTrans::OnUndo()
{
    if (!m_memory.mover.canUndo())
        PassingNotice::showText(CLoadStr(text::MoveNothingToUndo), PassingNotice::Caution);
    else if (CPrompt(title()).confirmAction(CLoadStr(text::MoveUndoQuestion), text::MoveUndo, text::MoveKeep))
        showOutcome(m_memory.mover.undo(), text::MoveUndone);
}

void CPageRotTrans::showOutcome(const PointMover::Outcome &outcome, int words)
{
    if (outcome.failure)
        return CPrompt(title()).ShowMessage(outcome.failure->text);
    if (!outcome.left.isEmpty())
        CPrompt(title()).ShowMessage(CLoadStr(text::MoveUndoLeftSome).arg(outcome.left.join(QStringLiteral(", "))));
    PassingNotice::showText(CLoadStr(words).arg(outcome.count));
    if (outcome.endsSetup)
        CPrompt(title()).ShowMessage(CLoadStr(text::MoveEndsSetup));
}
