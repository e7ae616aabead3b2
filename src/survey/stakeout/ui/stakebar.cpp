#include "survey/stakeout/ui/stakebar.h"

#include "coding/figures.h"
#include "drawing/ndcmodel.h"
#include "instrument/ui/instrumenttools.h"
#include "job/reduction.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/tools/viewbars.h"
#include "shell/ui/viewcontrolbar.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/staketexts.h"
#include "survey/stakeout/ui/stakecaption.h"
#include "survey/stakeout/ui/stakeinfodlg.h"
#include "survey/stakeout/ui/stakesketch.h"
#include "survey/stakeout/ui/storestake.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_fields.h"
#include "text_mapview.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textdlg.h"
#include "uikit/ui/kitservices.h"

#include <QRegularExpression>

namespace {

constexpr int startDelayMs = 500;
constexpr int sketchEveryMs = 100; // the figures follow at once; drawing the map takes longer
constexpr double smallestMapTurn = 5;
enum Sound { Reached = 5, Left = 6 };
const QString lineSketch = QStringLiteral("stakeline");

/// The unit stands beside the figures in a smaller size, where it can be taken from them.
Readout::Cell cellOf(const ReadoutRow &row)
{
    constexpr Readout::State states[] = {Readout::Unjudged, Readout::Off, Readout::On};
    Readout::Cell cell{row.label, {}, row.value, {}, states[row.verdict], row.icon};
    static const QRegularExpression decimalLength(QStringLiteral("^[^°]*\\.\\d+([m'])$"));
    if (const auto match = decimalLength.match(row.value); match.hasMatch()) {
        cell.value.chop(1);
        cell.unit = CLoadStr(match.captured(1) == QLatin1String("m") ? text::FieldUnitMetre : text::FieldUnitFoot);
    }
    return cell;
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
      m_tools(*bench.subjects.find<InstrumentTools>()),
      m_caption(new StakeCaption),
      m_displays(new CComboEx)
{
    add(m_caption, 12);
    add(m_displays);
    m_displays->setAccessibleName(CLoadStr(text::StkDisplay));
    m_section = addButton(CLoadStr(text::StkSection), "graph-up", Section);
    m_section->setCheckable(true);
    breakRow();
    m_storeButton = addButton(CLoadStr(text::StkStore), "check-lg", StoreStake);
    m_storeButton->setRole(CBtn::Tonal);
    m_info = addButton(CLoadStr(text::StkInfo), "info-circle", Info);
    m_zoom = addButton(CLoadStr(text::StkZoom), "zoom-in", Zoom);
    addButton(CLoadStr(text::StkSettings), "gear", Settings);
    addButton(CLoadStr(text::StkStop), "x-lg", Stop);
    setEscapeCommand(Stop);

    const auto prepare = [this](QTimer &timer, int milliseconds, auto work) {
        timer.setSingleShot(true);
        timer.setInterval(milliseconds);
        connect(&timer, &QTimer::timeout, this, work);
    };
    prepare(m_startDelay, startDelayMs, [this] {
        m_isActive = true;
        navigate();
    });
    prepare(m_sketchDelay, sketchEveryMs, [this] { refresh(); });
    prepare(m_afterMeasuring, 10, [this] {
        if (instrument().isMeasuring())
            m_afterMeasuring.start();
        else
            std::exchange(m_nextStep, nullptr)();
    });

    connect(m_displays, &QComboBox::currentIndexChanged, this, [this] {
        m_display = StakeDisplay(m_displays->GetSelectedData());
        navigate();
    });
    const Instruments *instruments = &m_tools.instruments();
    connect(instruments, &Instruments::liveChanged, this, &CStakeBar::followLive);
    connect(instruments, &Instruments::measured, this, &CStakeBar::SetMeasurement);
    connect(instruments, &Instruments::changed, this, [this] {
        if (m_isStaking && m_reading && instrument().telescope() && instrument().whyNot(want()))
            SetMeasurement(std::nullopt);
    });
    connect(instruments, &Instruments::targetHeightChanged, this, [this] { SetMeasurement(std::nullopt); });
    connect(&bench.settings, &LiveSettings::changed, this, &CStakeBar::ApplySettings);
    connect(&bench.project, &CQuillmarkDoc::designChanged, this, &CStakeBar::followProject);
    connect(&bench.points, &CSvPnts::pointsChanged, this, &CStakeBar::followProject);
    connect(&bench.coding.figures(), &CFigures::figuresChanged, this, &CStakeBar::followProject);
}

Instrument &CStakeBar::instrument() const { return m_tools.instruments().current(); }

double CStakeBar::GetTolerance() const
{
    return m_bench.units.ConvertDistance(m_bench.settings->staking.tolerance, unit::Metre, unit::Display);
}

std::optional<Shot> CStakeBar::GetTurnTarget() const
{
    const Telescope *telescope = m_isStaking ? instrument().telescope() : nullptr;
    return telescope ? sightTo(target().design, telescope->targetHeight(Want::Foresight), m_bench.job) : std::nullopt;
}

// ---- Beginning and end

void CStakeBar::start(StakeTarget wanted, WhenStakeEnds ended, StakeMethod method)
{
    if (!m_isStaking && !m_tools.instruments().LeaveMode())
        return;
    if (wanted.kind == StakeTarget::Point && method == StakeMethod::Points && !PrepareTurn(wanted.design))
        return end();
    m_guide = Guide(std::move(wanted), m_bench.units.ConvertDistance(1, unit::Metre, unit::Display));
    m_ended = std::move(ended);
    m_method = method;
    BeginStaking();
}

bool CStakeBar::followsByItself() const
{
    const Telescope *telescope = instrument().telescope();
    return !telescope || (m_bench.settings->staking.roboticMode && telescope->hasRunningMeasurement());
}

/// False when the surveyor cancels.
bool CStakeBar::PrepareTurn(const Pnt &design)
{
    if (followsByItself())
        return true;
    CStakeInfoDlg dialog(m_bench, instrument(), design);
    if (dialog.DoModal() != CXGDialog::Ok)
        return false;
    const auto sight = dialog.sight();
    if (!sight || !dialog.turns())
        return true;
    if (m_display == StakeDisplay::Angles)
        m_display = StakeDisplay::Move;
    const double zenith = m_bench.settings->staking.turn3D && isDefined(design.z) ? sight->zenith : undefined;
    instrument().telescope()->turnTo(sight->horizontal, zenith, [](const std::optional<Failure> &failure) {
        if (failure && !failure->text.isEmpty())
            CPrompt(CLoadStr(text::StkTitle)).ShowMessage(failure->text);
    });
    return true;
}

void CStakeBar::BeginStaking()
{
    m_isActive = m_isTracked = false;
    m_reading.reset();
    m_way = {};
    m_circle = m_mapFacing = undefined;
    if (!std::exchange(m_isStaking, true)) {
        m_hadReadout = m_bench.frame.situation().wantsObservationBar;
        openInstead();
        m_tools.instruments().addTool(MeasureMode::StakeOut, *this);
        m_tools.instruments().SetMeasureMode(MeasureMode::StakeOut);
        m_tools.readout().SetLive(true);
        m_bench.viewBar.SetViewMode(0);
    }
    if (m_bench.settings->staking.roboticMode)
        instrument().track(true);
    m_bench.mapHost.markedPoints = {target().design.name};
    const scene::Key sketch = m_bench.model.OpenSketch(lineSketch);
    if (target().line)
        DrawStakeLine(m_bench.model, sketch, *target().line);
    ApplySettings();
    followLive();
    m_tools.showReadout(true);
    m_startDelay.start();
    emit m_tools.instruments().changed(); // Measure is off from a slope stake until its hub
}

void CStakeBar::offerControls()
{
    constexpr int captions[]
        = {text::StkShowAngles, text::StkShowMove, text::StkShowPolar, text::StkShowStation, text::StkShowStationToGo};
    const std::vector<StakeDisplay> displays = displaysFor(target(), !followsByItself());
    const QSignalBlocker quiet(m_displays);
    m_displays->clear();
    for (const StakeDisplay display : displays)
        m_displays->AddItem(
            display == StakeDisplay::Elevations ? QString() : CLoadStr(captions[int(display)]), int(display));
    m_displays->SelectByData(int(m_display));
    m_displays->setVisible(displays.size() > 1 && m_method == StakeMethod::Points);
    m_storeButton->setVisible(instrument().telescope() != nullptr);
    m_storeButton->setText(CLoadStr(m_method == StakeMethod::Points ? text::StkStore : text::StkMark));
    m_info->setVisible(target().hasPlace() && m_method != StakeMethod::FreeCeiling);
    m_section->setVisible(!target().section.empty());
    m_section->setChecked(m_bench.frame.isOpen(SectionViewMode));
}

void CStakeBar::StopStaking(StakeEnd how)
{
    if (m_nextStep) // the stake is stored, and what follows it is under way
        return;
    const WhenStakeEnds then = m_ended;
    end();
    if (then)
        then(how);
}

void CStakeBar::leave()
{
    if (m_isStaking)
        end();
}

void CStakeBar::ended()
{
    if (!std::exchange(m_isStaking, false))
        return;
    for (QTimer *timer : {&m_startDelay, &m_sketchDelay, &m_afterMeasuring})
        timer->stop();
    m_isActive = false;
    m_nextStep = nullptr;
    m_tools.instruments().removeTool(*this);
    instrument().track(false);
    endTemporaryHeight();
    m_tools.readout().SetLive(false);
    m_tools.showReadout(m_hadReadout);
    m_bench.model.DeleteSketch(lineSketch);
    m_bench.mapHost.markedPoints.clear();
    m_bench.viewBar.SetViewMode(1);
    m_bench.map.SetViewRotation(0, facingWords(Reference::North));
}

// ---- What navigation rests on

void CStakeBar::ApplySettings()
{
    if (!m_isStaking)
        return;
    const auto &settings = m_bench.settings->staking;
    m_rules.scale = target().isRoad ? 1 : m_bench.job.scale.cogoCalc_getScaleFactor();
    m_rules.lineMode = LineMode(settings.lineMode);
    m_guide.setSlopes(settings.cutSlope, settings.fillSlope);
    takeSurface();
    offerControls();
    followProject();
}

void CStakeBar::takeSurface()
{
    ProjectSurfaces *surfaces = surfacesOf(m_bench);
    StakeTarget &staked = m_guide.target();
    if (!surfaces || staked.isRoad || staked.kind == StakeTarget::Elevation)
        return;
    const QString name = surfaces->selected();
    if (name.isEmpty() && staked.kind == StakeTarget::Surface)
        return;
    staked.surfaceName = name;
    staked.surface = name.isEmpty() ? nullptr : surfaces->elevationFunction(name);
}

void CStakeBar::followProject()
{
    if (!m_isStaking)
        return;
    Pnt &design = m_guide.target().design;
    const CgPointQM *point = design.id != 0 ? m_bench.points.PointFromHandle(design.id) : nullptr;
    if (point)
        design = point->NewPnt();
    const bool isGone = (design.id != 0 && !point) || !target().exists();
    if (std::exchange(m_isGone, isGone) != isGone)
        emit m_tools.instruments().changed();
    takeReference();
    navigate();
}

void CStakeBar::takeReference()
{
    auto &settings = m_bench.settings->staking;
    int &mode = instrument().telescope() ? settings.referenceModeTotalStation : settings.referenceModeGnss;
    const auto station = instrument().telescope() ? m_bench.job.orientation.GetOccupiedPoint() : std::nullopt;
    const auto reference = findReference(mode, settings, target(), m_bench.points, station);
    if (m_rules.reference.mode != reference.value_or(Reference()).mode)
        m_mapFacing = undefined;
    m_rules.reference = reference.value_or(Reference());
    if (reference)
        return;
    mode = Reference::North;
    m_bench.settings.save();
    PassingNotice::say(CLoadStr(text::StkBackToNorth), PassingNotice::Caution);
}

// ---- Following the pole

// A single shot stays until the next one. A live position goes with the lock or the solution.
void CStakeBar::followLive()
{
    if (!m_isStaking)
        return;
    const std::optional<Reading> live = instrument().live();
    const bool hasPlace = live && crds_xyDefined(live->place);
    if (std::exchange(m_isTracked, hasPlace) || hasPlace || !instrument().telescope())
        return SetMeasurement(live);
    m_circle = live && live->shot ? onFaceOne(*live->shot).horizontal : m_circle;
    UpdateReadout();
}

void CStakeBar::SetMeasurement(const std::optional<Reading> &reading)
{
    const bool hasPlace = reading && crds_xyDefined(reading->place);
    if (hasPlace)
        m_lastMeasured = reading->place;
    if (!m_isStaking)
        return;
    m_reading = hasPlace ? reading : std::nullopt;
    m_circle = reading && reading->shot ? onFaceOne(*reading->shot).horizontal : undefined;
    navigate();
}

void CStakeBar::navigate()
{
    if (!m_isStaking || m_isStoring)
        return;
    m_way = m_guide.moveTo(m_isActive && m_reading && !m_isGone ? m_reading->place : PntXYZ(), m_rules);
    UpdateReadout();
    if (m_isActive && !isFreeMethod(m_method)) {
        soundTolerance();
        turnMap();
    }
    if (!m_sketchDelay.isActive())
        m_sketchDelay.start();
}

void CStakeBar::UpdateReadout()
{
    const Telescope *telescope = instrument().telescope();
    const ReadoutRules rules{.units = m_bench.units,
        .display = StakeDisplay(m_displays->GetSelectedData()),
        .reference = m_rules.reference.mode,
        .tolerance = toleranceNow(),
        .countsSouthwards = m_bench.coordSys.countsSouthwards(),
        .designAngle = GetTurnTarget().value_or(Shot()).horizontal,
        .measuredAngle = m_circle,
        .angleTolerance = telescope ? telescope->angleTolerance() : 0};
    const auto rows = FormatReadout(m_way, target(), rules);
    m_tools.readout().SetExtraPage({cellOf(rows[0]), cellOf(rows[1]), cellOf(rows[2])});
    m_isPlanGood = rows[0].verdict != ReadoutRow::Outside && rows[1].verdict != ReadoutRow::Outside;

    // A coarse position leads to the stake as well; only there it doesn't do.
    const bool isTooCoarse = !isDefined(rules.tolerance) && isWithin(m_way.missDistance, GetTolerance());
    m_caption->setTexts(stakeTitle(target(), m_bench.units),
        m_isGone          ? CLoadStr(text::StkGone)
            : isTooCoarse ? CLoadStr(text::StkCoarse)
                          : stakeProgress(m_way, target(), rules.tolerance, m_bench.units),
        isWithin(m_way.missDistance, rules.tolerance));
    m_storeButton->setEnabled(canStore());
    m_zoom->setEnabled(m_way.hasPosition() && crds_xyDefined(m_way.aim));
}

void CStakeBar::soundTolerance()
{
    if (!m_way.hasPosition() && !m_wasReached)
        return;
    const bool isReached = isWithin(m_way.missDistance, toleranceNow());
    if (std::exchange(m_wasReached, isReached) != isReached)
        KitServices::current().PlaySoundEvent(isReached ? Reached : Left);
}

// What the surveyor faces is on top, as the readout has it, however the map lies at rest.
void CStakeBar::turnMap()
{
    const bool facesNorth = m_rules.reference.mode == Reference::North;
    const double top = facesNorth && m_bench.coordSys.countsSouthwards() ? 180 : m_way.facing;
    if (!m_way.hasPosition() || !isDefined(top) || std::abs(difazm(m_mapFacing, top)) <= smallestMapTurn)
        return;
    m_mapFacing = top;
    m_bench.map.SetViewRotation(normang(top + m_bench.mapHost.GetMapRotation()), facingWords(m_rules.reference.mode));
}

ToolBar::Outcome CStakeBar::recompute(scene::Key sketch)
{
    if (!m_isStaking || m_isGone || isFreeMethod(m_method))
        return {};
    const StakeScene now{m_guide, m_way, m_rules.reference, GetTolerance(),
        StakeDisplay(m_displays->GetSelectedData()) == StakeDisplay::Move, !isDefined(toleranceNow())};
    DrawStakingSketch(m_bench.map, sketch, now);
    if (m_bench.frame.isOpen(SectionViewMode))
        DrawSectionSketch(m_bench.model, CNDCSectionViewbar::of(m_bench).control(), now);
    return {};
}

// ---- The buttons

void CStakeBar::run(int command)
{
    switch (command) {
    case StoreStake:
        return measureAndStore();
    case Zoom:
        return zoom();
    case Stop:
        return StopStaking(StakeEnd::Stopped);
    case Info:
        CTextDlg().DoModal(CLoadStr(text::StkInfo), stakeInformation(m_way, target(), GetTurnTarget(), m_bench.units));
        break;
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

void CStakeBar::zoom()
{
    const double tolerance = GetTolerance();
    m_bench.view.PushCameraHistory(1);
    m_bench.viewBar.setFollowing(false); // else the next position moves the target out of the picture
    if (m_way.missDistance > tolerance)
        m_bench.map.ZoomToStakeTarget(m_way.position, m_way.aim);
    else
        m_bench.map.ZoomToStakeTarget(
            traversed(m_way.aim, m_way.facing, tolerance), traversed(m_way.aim, m_way.facing, -tolerance));
}

QString CStakeBar::caption() const { return CLoadStr(text::StkStake); }

std::vector<MeasureTool::Choice> CStakeBar::choices()
{
    return {{CLoadStr(text::StkEnd), [this] { StopStaking(StakeEnd::Stopped); }}};
}

// ---- Storing

bool CStakeBar::isReady() const { return !m_isGone && !m_nextStep; }

bool CStakeBar::canStore() const
{
    return isReady() && m_way.hasPosition() && !isFreeMethod(m_method)
        && (m_method == StakeMethod::Points || m_isPlanGood);
}

bool CStakeBar::take(const Reading &reading) { return instrument().telescope() || storeReading(reading); }

void CStakeBar::measureAndStore()
{
    if (!canStore() || instrument().isMeasuring())
        return;
    if (instrument().kind() == InstrumentKind::SimulatedTotalStation) { // a typed shot is not asked for twice
        storeReading(Reading(*m_reading));
        return;
    }
    instrument().measure(
        want(), [this](const Reading &reading) { return storeReading(reading); },
        [instruments = &m_tools.instruments()](const std::optional<Failure> &failure) {
            if (failure && !failure->text.isEmpty())
                emit instruments->failed(failure->text);
        });
}

/// It holds until the stake is stored or left: Measure only shows the way.
void CStakeBar::endTemporaryHeight()
{
    if (Telescope *telescope = instrument().telescope())
        telescope->endTemporaryHeight();
}

bool CStakeBar::storeReading(const Reading &reading)
{
    if (m_isStoring || !isReady() || isFreeMethod(m_method) || !crds_xyDefined(reading.place))
        return false;
    // The dialogs work on copies: the project may change, and the pole move on, while they are open.
    m_isStoring = true;
    const auto result
        = StoreStakedPoint(m_bench, m_tools, reading, Guide(m_guide), NavigationRules(m_rules), GetTolerance());
    m_isStoring = false;
    if (result)
        endTemporaryHeight();
    if (result && m_isStaking && target().hasPlace()) {
        m_isActive = false;
        m_nextStep = [this, result] { AfterStakeStored(*result); };
        m_afterMeasuring.start();
    }
    navigate();
    return result.has_value();
}

void CStakeBar::AfterStakeStored(const StakeResult &result)
{
    const auto hub = hubOf(result, target());
    if (hub
        && CPrompt(CLoadStr(text::StkHub))
               .AskYesNo(
                   CLoadStr(text::StkHubQuestion), 1, {}, CLoadStr(text::StkStakeHub), CLoadStr(text::StkSkipHub)))
        start(*hub, m_ended);
    else
        StopStaking(StakeEnd::Stored);
}
