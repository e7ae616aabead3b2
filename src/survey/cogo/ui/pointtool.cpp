#include "survey/cogo/ui/pointtool.h"

#include "gnss/ui/gnsstools.h"
#include "gnss/ui/receiverwait.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "mapview/ndcview.h"
#include "points/ui/editpoints.h"
#include "points/ui/pointdatabase.h"
#include "project/projectcoding.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "survey/cogo/ui/inversetoolbar.h"
#include "text_answers.h"
#include "text_cogo.h"
#include "text_gnss.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

namespace {

constexpr int highPrecisionService = 4; // bit in OmniStarMode; the other services accept no known position

std::optional<GnssPosition> positionOf(const CSvPnts &points, const QString &name)
{
    const CgPointQM *point = points.FindPoint(name);
    return point ? points.positionOf(*point) : std::nullopt;
}

std::optional<GnssPosition> choosePosition(Workbench &bench, const QString &proposed)
{
    const auto chosen
        = PickPointFromList(bench.pointContext, proposed, true, CLoadStr(text::SeedChooseTitle), &bench.frame);
    return chosen ? positionOf(bench.points, chosen->name) : std::nullopt;
}

/// Returns whether a rover is connected whose satellite correction service converges faster from a known position.
bool canSeedReceiver(Workbench &bench)
{
    const G2 &gnss = bench.subjects.get<GnssTools>().gnss();
    return bench.subjects.get<InstrumentTools>().kind() == InstrumentKind::GnssRover && gnss.IsConnected()
        && gnss.Config.Profile.CorrectionMode == LinkLBand
        && (gnss.Config.Profile.OmniStar.OmniStarMode & highPrecisionService);
}

/// Asks at which point with a GNSS position the receiver stands, and sends the receiver that position. `name` is
/// proposed; it must have a GNSS position, too.
bool seedReceiver(Workbench &bench, const QString &name)
{
    if (!positionOf(bench.points, name)) {
        CPrompt(CLoadStr(text::SeedPointTitle)).ShowMessage(CLoadStr(text::SeedNeedsPosition).arg(name));
        return false;
    }
    const auto position = choosePosition(bench, name);
    if (!position)
        return false;
    const auto metres = [&](double length) { return bench.units.toMetres(length); };
    const G2DataPosGeod seed{position->latitude, position->longitude, metres(position->height),
        metres(position->northDeviation), metres(position->eastDeviation), metres(position->verticalDeviation)};
    return RunReceiverTask(bench.subjects.get<GnssTools>().gnss(),
        G2Task{CLoadStr(text::SeedPointTitle), CLoadStr(text::AskingReceiver), CLoadStr(text::ConfigurationProblem),
            [seed](G2Base &driver) { return driver.SeedPosition(seed, G2Seed::Position); }});
}

} // namespace

CPointTool::CPointTool(Workbench &bench) : CogoBar(bench, barMode)
{
    m_buttons[Previous] = addIconCommand(text::PointToolPrevious, "chevron-left", Previous);
    m_name = addField<PointField>(CLoadStr(text::PointToolName), CEditEx::FromKeyPad);
    m_buttons[Next] = addIconCommand(text::PointToolNext, "chevron-right", Next);
    const std::tuple<Command, int, const char *, int> commands[] = {
        {FromList, text::PointToolList, "table", text::PointToolListTip},
        {Zoom, text::PointToolZoom, "bullseye", text::PointToolZoomTip},
        {StoreForeign, text::PointToolStore, "check-lg", text::PointToolStoreTip},
        {Edit, text::PointToolEdit, "pencil", text::PointToolEditTip},
        {Delete, text::CogoDelete, "trash3", text::PointToolDeleteTitle},
        {NewPoint, text::PointToolNew, "plus-lg", text::PointToolNewTip},
        {Inverse, text::InverseTitle, "arrows-angle-expand", text::PointToolInverseTip},
        {Draw, text::CogoDraw, "vector-pen", text::PointToolDrawTip},
        {Offset, text::CogoOffset, "arrow-up-right", text::PointToolOffsetTip},
        {Stake, text::CogoStake, "stake", text::PointToolStakeTip},
        {Seed, text::PointToolSeed, "rover", text::PointToolSeedTip},
    };
    for (const auto &[command, caption, icon, tip] : commands)
        m_buttons[command] = addCommand(caption, icon, command, tip);
    addSmallDoneButton();
    connect(m_name, &QLineEdit::textEdited, this, &CPointTool::zoom);
}

void CPointTool::ShowPoint(const MapPick &pick)
{
    m_externalPick = pick.origin == MapPick::Project ? std::nullopt : std::optional(pick);
    m_name->setText(m_externalPick ? QString() : pick.point.name);
    openInstead();
}

std::optional<MapPick> CPointTool::shown() const
{
    if (m_externalPick)
        return m_externalPick;
    const auto point = m_name->point();
    return point ? std::optional(MapPick{.point = *point}) : std::nullopt;
}

QString CPointTool::title() const
{
    const auto pick = shown();
    if (!pick)
        return entryProblem();
    if (pick->origin == MapPick::Drawing)
        return CLoadStr(text::PointToolOfDrawing);
    const Pnt &point = pick->point;
    const int wording = m_externalPick ? text::PointToolOfDesign : text::PointToolOfProject;
    return CLoadStr(wording)
        .arg(point.name, point.code.isEmpty() && m_externalPick ? point.note : point.code)
        .trimmed();
}

ToolBar::Outcome CPointTool::recompute(scene::Key sketch)
{
    const auto pick = shown();
    if (pick)
        markKnown(sketch, pick->point);
    showButtons(pick.has_value());
    setTitle(title());
    return {};
}

void CPointTool::showButtons(bool hasPoint)
{
    for (const auto &[command, button] : m_buttons) {
        const bool isForAnyPoint = command == Zoom || command == Inverse || command == Stake || command == StoreForeign;
        const bool needsNoPoint = command == FromList || command == NewPoint;
        button->setEnabled(m_externalPick ? isForAnyPoint : hasPoint || needsNoPoint);
    }
    setShown(m_name, !m_externalPick);
    setShown(m_buttons[Previous], !m_externalPick);
    setShown(m_buttons[Next], !m_externalPick);
    setShown(m_buttons[StoreForeign], m_externalPick.has_value());
    setShown(m_buttons[Offset], m_bench.commands.isBound(MapCommand::OffsetFromPoint));
    setShown(m_buttons[Stake], m_bench.commands.isBound(MapCommand::StakePoint));
    setShown(m_buttons[Seed], canSeedReceiver(m_bench));
}

void CPointTool::showName(const std::optional<QString> &name)
{
    if (!name)
        return;
    m_externalPick.reset();
    m_name->setText(*name);
    zoom();
}

void CPointTool::run(int command)
{
    if (command == FromList)
        showName(ChoosePointName(m_bench));
    else if (command == NewPoint)
        showName(EnterNewPoint(m_bench, {}));
    else if (const auto pick = shown())
        runWith(command, *pick);
}

void CPointTool::runWith(int command, const MapPick &pick)
{
    switch (command) {
    case Previous:
    case Next:
        return step(pick.point, command == Next);
    case Zoom:
        return zoom();
    case StoreForeign:
        return storeExternalPoint(pick);
    case Edit:
        return m_bench.commands.run(MapCommand::EditPoint, pick);
    case Delete:
        return deletePoint(pick.point);
    case Inverse:
        return of<CInverseToolbar>(m_bench).Activate(pick.point);
    case Draw:
        return m_bench.commands.run(MapCommand::DrawFromPoint, pick);
    case Offset:
        return m_bench.commands.run(MapCommand::OffsetFromPoint, pick);
    case Stake:
        return m_bench.commands.run(MapCommand::StakePoint, pick);
    case Seed:
        if (seedReceiver(m_bench, pick.point.name))
            end();
    }
}

void CPointTool::step(Pnt point, bool isForward)
{
    if (isForward ? m_bench.points.NextPointRecord(point) : m_bench.points.PrevPointRecord(point))
        showName(point.name);
}

void CPointTool::zoom()
{
    if (const auto pick = shown()) {
        m_bench.viewBar.setFollowing(false);
        m_bench.map.ZoomToPoint(pick->point, false);
        m_bench.map.UpdateSafe();
    }
}

void CPointTool::storeExternalPoint(const MapPick &pick)
{
    Pnt point(static_cast<const PntXYZ &>(pick.point));
    const auto origin = PointOrigin::designed(EnumSurveyRoleType::userEnteredPoint);
    // Points of a drawing have a layer instead of a code.
    point.code = pick.origin == MapPick::Drawing ? m_bench.coding.topo().code() : pick.point.code;
    point.name = pick.origin == MapPick::Drawing ? QStringLiteral("1") : pick.point.name;
    point.note = pick.point.note;
    if (pick.origin == MapPick::Drawing)
        m_bench.points.MakeUniqueName(point.name);
    CDlgEditPnts dialog(m_bench.pointContext, &m_bench.frame);
    if (dialog.DoModal(point, origin, PointEntry::KeepsNameAndCode) == CXGDialog::Ok)
        showName(point.name);
}

void CPointTool::deletePoint(const Pnt &point)
{
    QString question = m_bench.points.setUpQuestion(point.name);
    if (question.isEmpty())
        question = point.code.isEmpty() ? CLoadStr(text::PointToolDeleteQuestion).arg(point.name)
                                        : CLoadStr(text::PointToolDeleteCoded).arg(point.name, point.code);
    if (const QString loss = m_bench.coding.warningOfDeletion({point.name}); !loss.isEmpty())
        question += "\n\n" + loss;
    if (!CPrompt(CLoadStr(text::PointToolDeleteTitle))
             .confirmDestructive(question, text::AnswerDelete, text::AnswerKeep))
        return;
    QString neighbour;
    for (const bool isForward : {false, true}) {
        Pnt other = point;
        if (isForward ? m_bench.points.NextPointRecord(other) : m_bench.points.PrevPointRecord(other))
            neighbour = other.name;
    }
    if (m_bench.points.DeletePoint(point.name, false))
        m_name->setText(neighbour);
}
