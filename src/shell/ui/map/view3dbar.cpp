#include "shell/ui/map/view3dbar.h"

#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "shell/ui/map/gridsettingsdlg.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_map3d.h"
#include "uikit/ui/controls/btn.h"

C3DCtrlBar::C3DCtrlBar(Workbench &bench) : ToolBar(bench, barMode), m_grids(std::make_unique<C3DSettingsDlg>(bench))
{
    m_orbit = addTool(text::View3DOrbit, "arrow-repeat", text::View3DOrbitTip, Orbit, true);
    m_level = addTool(text::View3DLevelGrid, "grid-3x3", text::View3DLevelGridTip, LevelGrid, true);
    m_vertical = addTool(text::View3DVerticalGrid, "bricks", text::View3DVerticalGridTip, VerticalGrid, true);
    addTool(text::View3DGridSettings, "sliders", text::View3DGridSettingsTip, GridSettings, false);
    breakRow();
    m_target = addTool(text::View3DTarget, "bullseye", text::View3DTargetTip, PickTarget, true);
    m_perspective = addTool(text::View3DPerspective, "total-station", text::View3DPerspectiveTip, Perspective, false);
    addDoneButton()->setTip(CLoadStr(text::View3DCloseTip));
    connect(&bench.view, &CQuillmarkView::operatorChanged, this,
        [this] { m_orbit->setChecked(m_bench.view.operatorMode() == CQuillmarkView::Orbit); });
}

C3DCtrlBar::~C3DCtrlBar() = default;

CBtn *C3DCtrlBar::addTool(int caption, const char *icon, int tip, Command command, bool isToggle)
{
    CBtn *button = addButton(CLoadStr(caption), icon, command);
    button->setTip(CLoadStr(tip));
    button->setCheckable(isToggle);
    return button;
}

ToolBar::Outcome C3DCtrlBar::recompute(scene::Key sketch)
{
    m_bench.model.MarkPosition(sketch, m_targetPlace, Mark::Observed);
    JobState &job = m_bench.job;
    const bool hasPlane = job.station.referenceA.name != job.station.referenceB.name;
    m_vertical->setEnabled(hasPlane || m_vertical->isChecked());
    m_perspective->setEnabled(hasPlane && job.orientation.IsComplete(true));
    return {};
}

void C3DCtrlBar::run(int command)
{
    switch (command) {
    case Orbit:
        return setOrbit(m_orbit->isChecked());
    case LevelGrid:
        return m_grids->ShowXYGrid(m_level->isChecked());
    case VerticalGrid:
        return m_grids->ShowVerticalGrid(m_vertical->isChecked());
    case GridSettings:
        return editGrids();
    case PickTarget:
        if (m_picking == Picking::GridOrigin) // the button was on for picking the origin, which is now cancelled
            return editGrids();
        return setPicking(m_target->isChecked() ? Picking::Target : Picking::Nothing);
    case Perspective:
        return lookFromStation();
    }
}

void C3DCtrlBar::setOrbit(bool isOn)
{
    m_bench.viewBar.setOrbitOn(isOn);
    setPicking(Picking::Nothing);
}

void C3DCtrlBar::setPicking(Picking picking)
{
    m_picking = picking;
    m_target->setChecked(picking != Picking::Nothing);
    askMap();
}

void C3DCtrlBar::askMap()
{
    if (m_picking == Picking::Nothing) {
        ToolBar::askMap();
        m_bench.viewBar.setNavigationMode(m_bench.viewBar.isOrbitOn() ? CQuillmarkView::Orbit : 0);
        return;
    }
    const int request = m_picking == Picking::Target ? text::View3DPickTarget : text::View3DPickOrigin;
    m_bench.frame.pick(PickMode::Points, CLoadStr(request), [this](const MapPick &pick) {
        takePoint(pick.point);
        return true;
    });
}

void C3DCtrlBar::takePoint(const Pnt &point)
{
    if (m_picking == Picking::GridOrigin) {
        m_grids->setOrigin(point);
        editGrids();
    } else {
        setTarget(point);
        setPicking(Picking::Nothing);
    }
}

void C3DCtrlBar::setTarget(const Pnt &point)
{
    m_bench.map.CentreOn(point);
    m_targetPlace = point;
    refresh();
}

void C3DCtrlBar::editGrids()
{
    setPicking(Picking::Nothing);
    if (m_grids->DoModal() == C3DSettingsDlg::PickOrigin)
        setPicking(Picking::GridOrigin);
}

void C3DCtrlBar::lookFromStation()
{
    const TscStat &station = m_bench.job.station;
    const auto occupied = m_bench.job.orientation.GetOccupiedPoint();
    if (!occupied)
        return;
    m_bench.map.PushCameraHistory(1);
    m_bench.map.SetPerspectiveView(station.referenceA, station.referenceB, *occupied, m_grids->verticalHeight());
    m_grids->ShowVerticalGrid(m_vertical->isChecked());
}

void C3DCtrlBar::ended()
{
    m_picking = Picking::Nothing;
    m_target->setChecked(false);
    m_bench.viewBar.setOrbitOn(false);
    m_bench.viewBar.setNavigationMode(0);
    m_targetPlace = {};
}
