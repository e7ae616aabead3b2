#include "survey/stakeout/ui/stakebar.h"

#include "drawing/ndcmodel.h"
#include "instrument/ui/instrumenttools.h"
#include "instrument/ui/t2dialogbar.h"
#include "job/jobstate.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/viewcontrolbar.h"
#include "survey/setup/ui/setupmanager.h"
#include "survey/stakeout/staketexts.h"
#include "survey/stakeout/ui/stakecaption.h"
#include "survey/stakeout/ui/stakeinfodlg.h"
#include "survey/stakeout/ui/stakesketch.h"
#include "survey/stakeout/ui/storestake.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_instrument.h"
#include "text_mapview.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/stationcells.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/kitservices.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

namespace {

constexpr int sketchIntervalMs = 100; // the read-out changes at once, the map less often because drawing takes longer
constexpr double minMapTurn = 5;
enum Sound { Reached = 5, Left = 6 };
const QString lineSketch = QStringLiteral("stakeline");

/// Returns a cell of the read-out. An outdated position (`isPast`) is shown without colours.
Readout::Cell cellOf(const ReadoutRow &row, bool isPast)
{
    constexpr Readout::State states[] = {Readout::Unjudged, Readout::Off, Readout::On};
    const bool wasWithin = isPast && row.verdict == ReadoutRow::Within;
    return {row.label, {}, withSpacedUnits(row.value), row.unit, isPast ? Readout::Unjudged : states[row.verdict],
        wasWithin ? QStringLiteral("check-lg") : row.icon};
}

QString facingWords(Reference::Mode mode)
{
    switch (mode) {
    case Reference::North:
        return CLoadStr(text::NorthUp);
    case Reference::TowardInstrument:
        return CLoadStr(text::StkFacingInstrument);
    case Reference::FromInstrument:
        return CLoadStr(text::StkFromInstrument);
    case Reference::TowardPoint:
        return CLoadStr(text::StkFacingPoint);
    default:
        return CLoadStr(text::StkLine);
    }
}

} // namespace

CStakeBar::CStakeBar(Workbench &bench)
    : ToolBar(bench, barMode),
      m_tools(bench.subjects.get<InstrumentTools>()),
      m_station(bench.subjects.get<CSetupManager>().station()),
      m_controller({m_tools.instruments(), bench.project, bench.coding, bench.settings, *this,
          [&bench] { return surfacesOf(bench); }}),
      m_caption(new StakeCaption),
      m_displays(new CComboEx)
{
    addButtons();
    connectController();
    m_sketchDelay.setSingleShot(true);
    m_sketchDelay.setInterval(sketchIntervalMs);
    connect(&m_sketchDelay, &QTimer::timeout, this, &CStakeBar::refresh);
    connect(m_displays, &QComboBox::currentIndexChanged, this, [this] {
        m_display = StakeDisplay(m_displays->GetSelectedData());
        showStakeout();
    });
}

void CStakeBar::addButtons()
{
    add(m_caption, 12);
    add(m_displays);
    m_displays->setAccessibleName(CLoadStr(text::StkDisplay));
    m_section = addButton(CLoadStr(text::StkSection), "graph-up", Section);
    m_section->setCheckable(true);
    breakRow();
    m_storeButton = addButton(CLoadStr(text::StkStore), "check-lg", StoreStake);
    m_info = addButton(CLoadStr(text::StkInfo), "info-circle", Info);
    m_zoom = addButton(CLoadStr(text::StkZoom), "zoom-in", Zoom);
    m_skip = addButton(CLoadStr(text::StkSkip), "skip-end", Skip);
    addButton(CLoadStr(text::StkSettings), "gear", Settings);
    addButton(CLoadStr(text::StkStop), "x-lg", Stop);
    setEscapeCommand(Stop);
}

void CStakeBar::connectController()
{
    connect(&m_controller, &StakeoutController::begins, this, &CStakeBar::begin);
    connect(&m_controller, &StakeoutController::changed, this, &CStakeBar::showStakeout);
    // the controller doesn't report whether the station searches for the prism
    connect(&m_station.station(), &T2::changed, this, [this] {
        if (m_controller.isUnderWay() && !m_controller.way().hasPosition())
            UpdateReadout();
    });
    connect(&m_controller, &StakeoutController::targetRenewed, this, &CStakeBar::markTarget);
    connect(&m_controller, &StakeoutController::ended, this, [this] {
        m_bench.map.SetViewRotation(0, facingWords(Reference::North)); // before the bars change the map's size
        if (m_bench.frame.isOpen(StakeMode))
            end();
    });
    connect(&m_controller, &StakeoutController::reachedChanged, this,
        [](bool isReached) { KitServices::current().PlaySoundEvent(isReached ? Reached : Left); });
    connect(&m_controller, &StakeoutController::referenceLost, this,
        [] { PassingNotice::showText(CLoadStr(text::StkBackToNorth), PassingNotice::Caution); });
    connect(&m_bench.settings, &LiveSettings::changed, this, [this] {
        if (m_controller.isUnderWay())
            offerControls();
    });
}

// ---- Beginning and end

void CStakeBar::begin(bool wasUnderWay)
{
    if (!wasUnderWay) {
        m_hadReadout = m_bench.frame.situation().wantsObservationBar;
        openInstead();
        m_tools.readout().SetLive(true);
        m_bench.viewBar.SetViewMode(0);
    }
    m_mapFacing = undefined;
    offerControls();
    m_tools.showReadout(true);
    const PntXYZ pole = m_bench.map.GetPosition();
    if (!crds_xyDefined(pole)) // with a position, the map is only widened as far as needed
        endMagnifying();
    m_bench.map.BringAllIntoView({m_controller.target().design, pole});
}

void CStakeBar::markTarget()
{
    const StakeTarget &target = m_controller.target();
    m_bench.mapHost.markedPoints = {target.design.name};
    m_bench.map.UpdateSafe();
    const scene::Key sketch = m_bench.model.OpenSketch(lineSketch);
    if (target.line && !m_controller.isGone())
        DrawStakeLine(m_bench.model, sketch, *target.line);
}

void CStakeBar::offerControls()
{
    const std::vector<StakeDisplay> displays = displaysFor(m_controller.target(), !m_controller.isFollowingPole());
    const QSignalBlocker quiet(m_displays);
    m_displays->clear();
    for (const StakeDisplay display : displays)
        m_displays->AddItem({}, int(display));
    m_displays->SelectByData(int(m_display));
    nameDisplays(readoutRules());
    const StakeMethod method = m_controller.method();
    m_displays->setVisible(displays.size() > 1 && method == StakeMethod::Points);
    m_storeButton->setVisible(m_tools.instruments().current().telescope() != nullptr);
    m_storeButton->setText(CLoadStr(method == StakeMethod::Points ? text::StkStore : text::StkMark));
    m_info->setVisible(m_controller.target().hasPlace() && method != StakeMethod::FreeCeiling);
    m_skip->setVisible(!m_controller.others().empty());
    m_section->setVisible(!m_controller.target().section.empty());
    m_section->setChecked(m_bench.frame.isOpen(SectionViewMode));
}

void CStakeBar::ended()
{
    m_controller.abort();
    m_sketchDelay.stop();
    fillNext(false);
    m_tools.readout().SetLive(false);
    m_tools.showReadout(m_hadReadout);
    m_bench.model.DeleteSketch(lineSketch);
    m_bench.mapHost.markedPoints.clear();
    endMagnifying();
    m_bench.viewBar.SetViewMode(1);
}

// ---- Questions

bool CStakeBar::turnTo(const StakeTarget &target)
{
    Instrument &instrument = m_tools.instruments().current();
    CStakeInfoDlg dialog(m_bench, instrument, target);
    if (dialog.DoModal() != CXGDialog::Ok)
        return false;
    const auto sight = dialog.sight();
    if (!sight || !dialog.turns())
        return true;
    if (m_display == StakeDisplay::Angles)
        m_display = StakeDisplay::Move;
    const double zenith = m_bench.settings->staking.turn3D && isDefined(target.design.z) ? sight->zenith : undefined;
    instrument.telescope()->turnTo(sight->horizontal, zenith, [](const std::optional<Failure> &failure) {
        if (failure && !failure->text.isEmpty())
            CPrompt(CLoadStr(text::StkTitle)).ShowMessage(failure->text);
    });
    return true;
}

std::optional<StakeResult> CStakeBar::storeStake(
    const Reading &reading, Guide guide, NavigationRules rules, double tolerance)
{
    return StoreStakedPoint(m_bench, m_tools, reading, guide, rules, tolerance);
}

bool CStakeBar::wantsHub()
{
    return CPrompt(CLoadStr(text::StkHub))
        .confirmAction(CLoadStr(text::StkHubQuestion), text::StkStakeHub, text::StkSkipHub);
}

// ---- Display

void CStakeBar::showStakeout()
{
    if (!m_controller.isUnderWay())
        return;
    UpdateReadout();
    if (m_controller.isNavigating() && !isFreeMethod(m_controller.method()))
        turnMap();
    if (!m_sketchDelay.isActive())
        m_sketchDelay.start();
}

ReadoutRules CStakeBar::readoutRules() const
{
    const Telescope *telescope = m_tools.instruments().current().telescope();
    return {.units = m_bench.units,
        .display = StakeDisplay(m_displays->GetSelectedData()),
        .reference = m_controller.rules().reference.mode,
        .tolerance = m_controller.effectiveTolerance(),
        .isSouthOriented = m_bench.coordSys.isSouthOriented(),
        .designAngle = m_controller.GetTurnTarget().value_or(Shot()).horizontal,
        .measuredAngle = m_controller.circle(),
        .angleTolerance = telescope ? telescope->angleTolerance() : 0};
}

/// Updates the names in the list of displays, since they depend on the reference.
void CStakeBar::nameDisplays(const ReadoutRules &rules)
{
    for (int i = 0; i < m_displays->count(); ++i) {
        const QString name = displayCaption(StakeDisplay(m_displays->itemData(i).toInt()), rules);
        if (m_displays->itemText(i) != name)
            m_displays->setItemText(i, name);
    }
}

/// Returns the caption of the button that brings a position, as a text number; 0 if none is needed.
int CStakeBar::buttonToTap() const
{
    if (m_controller.way().hasPosition())
        return 0;
    return !m_controller.isFollowingPole() ? text::BarMeasure : waitsForSearch(m_station) ? text::StationBarSearch : 0;
}

void CStakeBar::UpdateReadout()
{
    const StakeTarget &target = m_controller.target();
    const Navigation &way = m_controller.way();
    const ReadoutRules rules = readoutRules();
    nameDisplays(rules);
    const auto rows = FormatReadout(way, target, rules);
    const bool isPast = m_controller.isPositionStale();
    m_tools.readout().SetExtraPage({cellOf(rows[0], isPast), cellOf(rows[1], isPast), cellOf(rows[2], isPast)});

    const int button = buttonToTap();
    QString progress = button ? CLoadStr(text::StkTapButton).arg(CLoadStr(button))
                              : stakeProgress(way, target, rules.tolerance, m_bench.units);
    // Elsewhere the large button stores. Here it has only measured, so the surveyor is told to tap Store next.
    const bool isStoreNext
        = !m_storeButton->isHidden() && m_controller.canStore() && m_controller.isReached() && !isPast;
    if (isStoreNext)
        progress = CLoadStr(text::StkThenTap).arg(progress, m_storeButton->text());
    m_caption->setTexts(stakeTitle(target, m_bench.units),
        m_controller.isGone()             ? CLoadStr(target.isRoad ? text::StkRoadGone : text::StkGone)
            : m_controller.isTooCoarse()  ? CLoadStr(text::StkCoarse)
            : isPast && way.hasPosition() ? CLoadStr(text::StkLastShot).arg(progress)
                                          : progress,
        m_controller.isReached());
    m_storeButton->setEnabled(m_controller.canStore());
    fillNext(isStoreNext);
    m_zoom->setEnabled(way.hasPosition() && crds_xyDefined(way.aim));
}

/// Highlights Store or Measure as the next button. Enter presses it, unless the surveyor has moved the focus elsewhere.
void CStakeBar::fillNext(bool isStoreNext)
{
    const bool wasStoreNext = m_storeButton->role() == CBtn::Primary;
    if (hasFocus() || (wasStoreNext && m_storeButton->hasFocus()))
        (isStoreNext ? m_storeButton : static_cast<QWidget *>(this))->setFocus();
    if (isStoreNext == wasStoreNext)
        return;
    m_storeButton->setRole(isStoreNext ? CBtn::Primary : CBtn::Plain);
    m_tools.bar().measureButton().setRole(isStoreNext ? CBtn::Plain : CBtn::Primary);
}

// Turns the map so that the direction that the surveyor faces is on top, as in the read-out, whatever rotation the map
// has otherwise.
void CStakeBar::turnMap()
{
    const Reference::Mode mode = m_controller.rules().reference.mode;
    if (std::exchange(m_facedMode, mode) != mode)
        m_mapFacing = undefined;
    const Navigation &way = m_controller.way();
    const double top = mode == Reference::North && m_bench.coordSys.isSouthOriented() ? 180 : way.facing;
    if (!way.hasPosition() || !isDefined(top) || std::abs(difazm(m_mapFacing, top)) <= minMapTurn)
        return;
    m_mapFacing = top;
    m_bench.map.SetViewRotation(normang(top + m_bench.mapHost.GetMapRotation()), facingWords(mode));
}

ToolBar::Outcome CStakeBar::recompute(scene::Key sketch)
{
    if (!m_controller.isUnderWay() || m_controller.isGone() || isFreeMethod(m_controller.method()))
        return {};
    const StakeScene now{m_controller.guide(), m_controller.way(), m_controller.rules().reference,
        m_controller.GetTolerance(), StakeDisplay(m_displays->GetSelectedData()) == StakeDisplay::Move,
        !isDefined(m_controller.effectiveTolerance())};
    DrawStakingSketch(m_bench.map, sketch, now);
    if (m_bench.frame.isOpen(SectionViewMode))
        DrawSectionSketch(m_bench.model, CNDCSectionViewbar::of(m_bench).control(), now);
    return {};
}

// ---- The buttons

void CStakeBar::run(int command)
{
    setFocus(); // so that Enter measures next, also if a key pressed this button
    switch (command) {
    case StoreStake:
        return m_controller.measureAndStore();
    case Zoom:
        return zoom();
    case Stop:
        return m_controller.StopStaking();
    case Skip:
        // a copy, because running it may replace the list
        return MeasureTool::Choice(m_controller.others().front()).run();
    case Info: {
        ResultPage page(CLoadStr(text::StkInfo),
            stakeInformation(m_controller.way(), m_controller.target(), m_controller.GetTurnTarget(), m_bench.units));
        page.SetSubtitle(stakeTitle(m_controller.target(), m_bench.units));
        page.SetDoneButton();
        page.DoModal();
        break;
    }
    case Settings:
        ShowSettingsDlg(m_bench, SettingsPage::Staking);
        break;
    case Section:
        if (m_section->isChecked())
            CNDCSectionViewbar::of(m_bench).Activate();
        else
            CNDCSectionViewbar::of(m_bench).Deactivate();
    }
}

/// While points are staked, a tap on another point proposes to stake that one.
void CStakeBar::askMap()
{
    m_bench.frame.pick(
        m_controller.others().empty() ? PickMode::Nothing : PickMode::Points, {}, [this](const MapPick &pick) {
            if (m_controller.isNavigating() && !m_controller.others().empty())
                m_bench.commands.run(MapCommand::StakePoint, pick);
            return true;
        });
}

void CStakeBar::zoom()
{
    if (!isDefined(m_widthBeforeZoom))
        m_widthBeforeZoom = m_bench.map.GetCamera().width;
    const Navigation &way = m_controller.way();
    const double tolerance = m_controller.GetTolerance();
    m_bench.view.PushCameraHistory(1);
    m_bench.viewBar.setFollowing(false); // otherwise the next position would move the target out of view
    if (way.missDistance > tolerance)
        m_bench.map.ZoomToStakeTarget(way.position, way.aim);
    else
        m_bench.map.ZoomToStakeTarget(
            traversed(way.aim, way.facing, tolerance), traversed(way.aim, way.facing, -tolerance));
}

/// Widens the map again after Zoom. As narrow as for one stake, it would not show the next target, nor what another
/// tool needs.
void CStakeBar::endMagnifying()
{
    const double widthBefore = std::exchange(m_widthBeforeZoom, undefined);
    const scene::Camera &camera = m_bench.map.GetCamera();
    if (camera.width < widthBefore)
        m_bench.map.SetCamera(camera.zoomed(camera.width / widthBefore));
}
