#include "survey/setup/ui/setuptools.h"
#include "survey/setup/ui/scandlg.h"

#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "points/ui/editpoints.h"
#include "project/projectcoding.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/checkmodes.h"
#include "survey/setup/ui/setupmanager.h"
#include "survey/setup/ui/stationmodes.h"
#include "text_setup.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

bool measuresPoints(Instrument &instrument)
{
    return isOrientedStation(instrument)
        || (isGnssKind(instrument.kind()) && instrument.kind() != InstrumentKind::GnssReference);
}

class SetupModes : public MeasureModeGroup {
public:
    explicit SetupModes(CSetupManager &manager) : MeasureModeGroup(manager)
    {
        using enum MeasureMode;
        add(ShowOnly, makeShowOnlyTool(manager, Want::AnglesAndDistance),
            {CLoadStr(text::SetupShowOnly), "eye", isStation});
        add(AnglesOnly, makeShowOnlyTool(manager, Want::AnglesOnly));
        add(Backsight, makeBacksightTool(manager, m_backsightQuantity),
            {CLoadStr(text::SetupMode), "total-station", isStation});
        add(StorePoint, makeStoreTool(manager, false), {CLoadStr(text::SetupSideShot), "geo-alt", isOrientedStation});
        add(StoreAtOnce, makeStoreTool(manager, true),
            {CLoadStr(text::SetupQuickShot), "lightning", isOrientedStation});
        add(ManualShot, makeManualShotTool(manager), {CLoadStr(text::SetupManualShot), "keyboard", isOrientedStation});
        add(CheckBacksight, makeCheckBacksightTool(manager, m_backsightQuantity),
            {CLoadStr(text::CheckBsTitle), "backsight", isOrientedStation});
        add(CheckShot, makeCheckShotTool(manager), {CLoadStr(text::CheckShotTitle), "check2-circle", measuresPoints});
        add(Benchmark, makeBenchmarkTool(manager), {CLoadStr(text::BenchmarkTitle), "arrow-bar-up", isOrientedStation});
        add(MoveInstrument, makeMoveInstrumentTool(manager), {CLoadStr(text::MoveCaption), "truck", isOrientedStation});
        bindKey(KeyId::QuickSideShot, StoreAtOnce);
        bindKey(KeyId::SideShot, StorePoint);
        bindKey(KeyId::TemporaryShot, ShowOnly);
        bindKey(KeyId::OccupyPoint, Backsight);
        bindKey(KeyId::CheckBacksight, CheckBacksight);
        bindKey(KeyId::CheckPoint, CheckShot, measuresPoints);
    }

private:
    Want::Quantity m_backsightQuantity = Want::AnglesAndDistance;
};

void offerOccupiedPoint(CSetupManager &manager)
{
    Workbench &bench = manager.bench();
    const auto ask = [](int question, int yes) {
        return CPrompt(CLoadStr(text::SetupNewProject)).confirmAction(CLoadStr(question), yes, text::SetupLater);
    };
    if (!ask(text::SetupEnterOccupied, text::SetupEnter))
        return;
    ProgramSettings::Defaults &defaults = bench.settings->defaults;
    QString present = QString::number(bench.units.GetDistanceUnits()) + u' ' + bench.job.coordinateSystem;
    if (!isNoGeoid(bench.job.geoid))
        present += u' ' + bench.job.geoid;
    const bool isOfOther = !defaults.occupiedIn.isEmpty() && defaults.occupiedIn != present;
    const ProgramSettings::Defaults &place = isOfOther ? ProgramSettings::Defaults() : defaults;
    Pnt point(place.occupiedEast, place.occupiedNorth, place.occupiedElevation);
    point.name = defaults.occupiedName;
    point.code = defaults.occupiedDescription;
    if (CDlgEditPnts(bench.pointContext).DoModal(point, PointOrigin::typed(), PointEntry::KeepsNameAndCode)
        != CXGDialog::Ok)
        return;
    std::tie(defaults.occupiedName, defaults.occupiedDescription) = std::tie(point.name, point.code);
    std::tie(defaults.occupiedEast, defaults.occupiedNorth, defaults.occupiedElevation)
        = std::tie(point.x, point.y, point.z);
    defaults.occupiedIn = present;
    bench.settings.save();
    bench.view.ZoomExtents();
    if (ask(text::SetupOnItNow, text::SetupMode))
        manager.StartSetup(point.name);
}

void OfferLastSetup(CSetupManager &manager)
{
    manager.confirmSetup();
    if (!manager.IsInstrumentOriented() || !isStation(manager.instruments().current()))
        return;
    manager.instruments().ResetMeasureMode();
    manager.DrawSetupGraphics();
}

} // namespace

CSetupManager &installSetupTools(Workbench &bench, TotalStationTools &station)
{
    CSetupManager &manager = bench.subjects.make<CSetupManager>(bench, station);
    bench.subjects.make<SetupModes>(manager);
    installScanTool(manager);
    QObject::connect(&bench.frame, &CMainFrame::projectOpened, &manager, [&manager](bool isNewProject) {
        OfferLastSetup(manager); // the raw data file that a new project begins with may have a set-up
        if (isNewProject && !manager.IsInstrumentOriented()
            && isTotalStationKind(manager.station().instruments().kind()))
            offerOccupiedPoint(manager);
    });
    return manager;
}
