#include "survey/setup/ui/setupmanager.h"

#include "instrument/readingrecords.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "job/renamedpoint.h"
#include "mapview/ndcview.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/report.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/workbench.h"
#include "survey/setup/circlesetting.h"
#include "survey/setup/ui/checkdialogs.h"
#include "survey/setup/ui/orientateresultdlg.h"
#include "survey/setup/ui/orientatesetupdlg.h"
#include "text_setup.h"
#include "text_totalstation.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

const SketchLine sightLine{.colour = scene::Colour::Soft, .pattern = scene::linePattern(u"- -"), .weight = 2};
constexpr double minDirectionMetres = 20;

const QString settingsGroup = QStringLiteral("BACKSIGHT");
const QString circleKey = QStringLiteral("Circle");

} // namespace

bool isStation(Instrument &instrument) { return isTotalStationKind(instrument.kind()); }

bool isOrientedStation(Instrument &instrument) { return isStation(instrument) && !instrument.whyNotReady({}); }

CSetupManager::CSetupManager(Workbench &bench, TotalStationTools &station) : m_bench(bench), m_station(station)
{
    bench.settings.addGroups(
        this,
        [this](IniStore &file) {
            for (const auto choice : {CircleChoice::Azimuth, CircleChoice::Zero, CircleChoice::KeepReading})
                if (file.config_getItemValue(settingsGroup, circleKey) == QString::number(int(choice)))
                    m_circleChoice = choice;
        },
        [this](IniStore &file) { file.config_setItemIntValue(settingsGroup, circleKey, int(m_circleChoice)); });
    const auto redraw = [this] { DrawSetupGraphics(m_working ? &m_working->orientation : nullptr); };
    connect(&station, &TotalStationTools::connectionChanged, this, redraw);
    connect(&bench.project, &CQuillmarkDoc::opened, this, redraw);
    connect(&bench.points, &CSvPnts::pointsChanged, this, [this, redraw] { QTimer::singleShot(0, this, redraw); });
    connect(&bench.points, &CSvPnts::pointsChanged, this, [this](const std::vector<PointEvent> &events) {
        eachRenamed(events, [this](const QString &from, const QString &to) {
            if (m_working)
                m_working->orientation.pointRenamed(from, to);
        });
    });
    connect(&bench.points, &CSvPnts::pointsChanged, this, [&bench](const std::vector<PointEvent> &events) {
        const bool hasLostLeg = std::ranges::any_of(events, [&](const PointEvent &point) {
            return (point.isUndo || point.kind == PointEvent::Deleted)
                && point.name == bench.job.station.traverse.travForesight.name;
        });
        if (hasLostLeg)
            reloadTraverse(bench.points, bench.job);
    });
    connect(&bench.points, &CSvPnts::orientationLost, &instruments(), &Instruments::changed);
    connect(&instruments(), &Instruments::changed, this, [this, redraw] {
        if (std::exchange(m_wasMeasuringSetup, instruments().isMeasuringSetup()) != instruments().isMeasuringSetup())
            redraw();
    });
    connect(&station.instruments(), &InstrumentTools::instrumentChosen, this, [this] {
        if (m_station.isInUse())
            confirmSetup();
    });
    connect(&bench.project, &CQuillmarkDoc::closing, this, [this] { m_instrument.clear(); });
}

Instruments &CSetupManager::instruments() const { return m_station.instruments().instruments(); }

void CSetupManager::tell(const std::optional<Failure> &failure)
{
    if (failure)
        CPrompt(CLoadStr(text::SetupCaption)).ShowMessage(failure->text);
}

bool CSetupManager::IsInstrumentOriented() const { return m_bench.job.orientation.IsComplete(true); }

bool CSetupManager::CheckSetupComplete(bool informOnly)
{
    // While a backsight is awaited, the instrument has already left the station of the set-up in force.
    if (isGnssKind(m_station.instruments().kind()) || (IsInstrumentOriented() && !awaitsBacksight()))
        return true;
    CPrompt box(CLoadStr(text::SetupMissingCaption));
    if (informOnly)
        box.ShowMessage(CLoadStr(text::SetupMissing));
    else if (box.confirmAction(CLoadStr(text::SetupMissingQuestion), text::SetupMode, text::SetupLater))
        StartSetup();
    return false;
}

// ---- From the choice of a station to the backsight shot

std::optional<SetupRecord> CSetupManager::AskSetup(
    const QString &title, const QString &occupied, const QString &backsight)
{
    if (!m_station.isInUse())
        m_station.instruments().ChooseInstrument();
    if (!m_station.isInUse())
        return std::nullopt;
    m_bench.map.HideDirectionArrow();
    const bool goesOn = m_working && occupied.isEmpty() && backsight.isEmpty();
    COrientateSetupDlg dialog(*this, goesOn ? *m_working : proposedSetup(m_bench.job, occupied, backsight));
    dialog.SetTitle(title);
    const bool isAccepted = dialog.DoModal() == CXGDialog::Ok;
    DrawSetupGraphics(isAccepted ? &dialog.setup().orientation : nullptr);
    return isAccepted ? std::optional(dialog.setup()) : std::nullopt;
}

void CSetupManager::StartSetup(const QString &occupied, const QString &backsight)
{
    // Staking and other tools also start a set-up, perhaps while a measuring method holds shots.
    const bool mayBegin = m_working || instruments().LeaveMode();
    if (const auto setup = mayBegin ? AskSetup(CLoadStr(text::SetupTitle), occupied, backsight) : std::nullopt)
        awaitBacksight(*setup);
    else if (m_working) // the surveyor cancelled a change to the set-up in the making
        DrawSetupGraphics(&m_working->orientation);
    else
        endWorkingSetup();
}

void CSetupManager::awaitBacksight(const SetupRecord &setup)
{
    m_working = setup;
    m_wasLocked = false;
    instruments().SetMeasureMode(MeasureMode::Backsight);
    m_bench.map.SetTitle(CLoadStr(text::SetupMeasureBacksight));
}

void CSetupManager::takeBacksight(const Shot &shot)
{
    ReleaseLockForBacksight();
    if (!m_working)
        return;
    m_working->orientation.backsightShot = shot;
    m_working->orientation.observationSet = true;
    m_working->circle = m_circleChoice;
    if (ReviewSetup(*m_working) == Cancelled)
        instruments().RestoreMeasureMode();
}

/// Stops tracking the prism. If it is carried away, the telescope must not follow before the circle is set.
void CSetupManager::ReleaseLockForBacksight()
{
    T2 &station = m_station.station();
    const bool isByRemoteControl = station.model().id == t2::model::Robotic
        && station.GetProfile().Radio.GetConnection() == CRadio::RemoteControl;
    if (isByRemoteControl || station.state().lock != t2::Lock::Locked)
        return;
    m_wasLocked = true;
    m_station.wait(CLoadStr(text::T2Unlocking), [&station](T2::Done done) { return station.SetLockMode(false, done); });
}

void CSetupManager::abandonSetup()
{
    if (m_working)
        endWorkingSetup();
}

void CSetupManager::endWorkingSetup()
{
    m_working.reset();
    m_wasLocked = false;
    m_bench.map.SetTitle({});
    DrawSetupGraphics();
    emit setupEnded();
}

// ---- The commit

bool CSetupManager::canSetCircle() const
{
    return !m_station.isTyped() && m_station.station().model().CanSetHorizontalAngle();
}

CSetupManager::Review CSetupManager::ReviewSetup(SetupRecord setup, const SetupSources &sources)
{
    ComputeOrientationResult(setup, m_bench.job);
    COrientateResultDlg dialog(setup, m_bench.job, m_station.station().GetProfile(),
        {.canSetCircle = canSetCircle() && !sources.hasLeftBacksight,
            .offersReciprocal = m_bench.settings->program.traverseReciprocate,
            .scaleHere = m_bench.coordSys.scaleAt(setup.orientation.GetOccupiedPoint().value_or(Pnt()))});
    const int result = dialog.DoModal();
    if (result != CXGDialog::Ok && result != COrientateResultDlg::MeasureAgain)
        return Cancelled;
    if (m_working && canSetCircle() && std::exchange(m_circleChoice, setup.circle) != setup.circle)
        m_bench.settings.write();
    if (result == COrientateResultDlg::MeasureAgain)
        return MeasureAgain;
    return CommitSetup(setup, sources) ? Committed : Failed;
}

bool CSetupManager::setCircle(SetupRecord &setup)
{
    T2 &station = m_station.station();
    const QString title = CLoadStr(text::T2SettingCircle);
    const auto read = [&]() -> std::optional<double> {
        const T2Result result
            = m_station.wait(title, [&](T2::Done done) { return station.Measure(t2::MeasureKind::AnglesOnly, done); });
        return result.isGood() ? std::optional(result.shot.horizontal) : std::nullopt;
    };
    const auto set = [&](double reading) {
        return m_station.wait(title, [&](T2::Done done) { return station.SetHorizontalAngle(reading, done); }).isGood();
    };
    const auto failure = setCircleFor(setup, m_bench.units, {read, set});
    if (failure && failure->isCircleUnknown)
        ClearOrientation();
    if (failure)
        tell(*failure);
    return !failure;
}

bool CSetupManager::CommitSetup(SetupRecord setup, const SetupSources &sources)
{
    setup.orientation.ComputeBacksightAzimuth();
    const bool setsCircle = canSetCircle() && setup.circle != CircleChoice::KeepReading;
    bool isCommitted = !setsCircle || setCircle(setup);
    if (const auto failure = isCommitted ? activateSetup(setup, sources, m_bench.points, m_bench.job) : std::nullopt) {
        isCommitted = false;
        if (setsCircle) // the previous set-up relied on the old circle reading
            ClearOrientation();
        tell(failure);
    }
    if (!isCommitted)
        return false;
    rememberSetupInstrument();
    // a method with its own records has no such offer
    const bool isBacksightNew = !sources.writeRecords && offerToStoreBacksight();
    writeBacksightReport(m_bench.project.rawFile(), setup, m_bench.job, isBacksightNew);
    T2 &station = m_station.station();
    if (m_wasLocked)
        m_station.run(CLoadStr(text::T2Locking),
            [&station](T2::Done done) { return station.SearchPrism(t2::SearchKind::LockFirst, done); });
    if (!isBacksightNew)
        PassingNotice::showText(CLoadStr(text::SetupDoneNotice).arg(setup.orientation.GetOccupiedPoint()->name));
    m_working.reset();
    instruments().ResetMeasureMode();
    endWorkingSetup();
    return true;
}

// ---- The set-up in force

void CSetupManager::rememberSetupInstrument()
{
    m_instrument = m_station.instruments().instrumentInUse();
    m_bench.map.HideDirectionArrow(); // it pointed to the last shot from another station
    m_bench.map.SetTitle({});
}

void CSetupManager::confirmSetup()
{
    const QString instrument = m_station.instruments().instrumentInUse();
    if (!IsInstrumentOriented() || !isStation(instruments().current()) || m_instrument == instrument
        || m_bench.frame.pages().isClosing()) // the next start asks instead
        return;
    CPrompt box(CLoadStr(text::SetupCaption));
    const COrientate &setup = m_bench.job.orientation;
    const auto backsight = setup.GetBacksightPoint();
    const QString question
        = CLoadStr(text::SetupUseLast)
              .arg(setup.GetOccupiedPoint()->name,
                  backsight ? backsight->name : directionText(m_bench.units, setup.backsightAzimuth));
    bool &isAsked = m_bench.settings->program.showUseLastSetup;
    if (!isAsked
        || box.AskYesNo(
               question, 0, CLoadStr(text::SetupDoNotAsk), CLoadStr(text::SetupStillThere), CLoadStr(text::SetupAnew))
            != 1)
        ClearOrientation();
    else
        m_instrument = instrument;
    if (box.isChecked()) {
        isAsked = false;
        m_bench.settings.save();
    }
}

bool CSetupManager::offerToStoreBacksight()
{
    JobState &job = m_bench.job;
    COrientate &orientation = job.orientation;
    if (orientation.GetBacksightPoint() || !(orientation.backsightShot.slope > 0)
        || !CPrompt(CLoadStr(text::SetupCaption))
                .confirmAction(CLoadStr(text::SetupStoreBacksight), text::SetupStore, text::SetupSkip))
        return false;
    const Reading reading{.place = *reduceObservation(orientation.backsightShot, orientation, reductionRules(job)),
        .shot = orientation.backsightShot};
    const auto writeRecords = [&job](RawWriter &records, const Pnt &point, const Reading &typed, bool) {
        writeReading(records, job, point, typed);
        COrientate withPoint = job.orientation;
        withPoint.backsightShot = *typed.shot;
        records.WriteSameSetup();
        writeSetup(records, withPoint, *withPoint.GetOccupiedPoint(), point);
    };
    m_station.station().SetSight(T2::Backsight); // so that a corrected height is stored for the backsight's target
    const auto stored = m_station.instruments().store(
        reading, {.origin = PointOrigin::measuredAuxiliary(), .writeRecords = writeRecords});
    if (stored) {
        orientation.SetBacksightPoint(stored->point.name);
        orientation.backsightShot = *stored->reading.shot;
    }
    return stored.has_value();
}

void CSetupManager::ClearOrientation()
{
    m_instrument.clear();
    endSetup(m_bench.points, m_bench.job);
    m_bench.map.HideDirectionArrow();
    DrawSetupGraphics();
    emit instruments().changed();
}

// ---- On the map

void CSetupManager::DrawSetupGraphics(const COrientate *given)
{
    NDCModel &model = m_bench.model;
    const scene::Key sketch = model.OpenSketch(QStringLiteral("setup"));
    const COrientate &orientation = given ? *given : m_bench.job.orientation;
    const bool isKnown = m_station.instrument().isConnected() && (given || !instruments().isMeasuringSetup());
    const auto occupied = isKnown ? orientation.GetOccupiedPoint() : std::nullopt;
    QStringList &named = m_bench.mapHost.setupPoints;
    named.clear();
    if (occupied) {
        const auto backsight = orientation.GetBacksightPoint();
        for (const auto &point : {occupied, backsight}) {
            if (point) {
                model.MarkPosition(sketch, *point, Mark::Station);
                named << point->name;
            }
        }
        model.InsertSketchLine(
            sketch, *occupied, backsight ? PntXYZ(*backsight) : directionEnd(orientation), sightLine);
    }
    if (std::exchange(m_isDrawn, occupied.has_value()) || occupied)
        m_bench.map.UpdateSafe();
}

PntXYZ CSetupManager::directionEnd(const COrientate &orientation) const
{
    const scene::Box box = m_bench.model.scene().extents(m_bench.model.ModelKey());
    return directionLineEnd(*orientation.GetOccupiedPoint(), orientation.backsightAzimuth, surveyPoint(box.low),
        surveyPoint(box.high), m_bench.units.fromMetres(minDirectionMetres));
}

// ---- Storing shots

std::optional<StoredReading> CSetupManager::StoreMeasuredPoint(const Reading &reading, StoreOptions options)
{
    if (reading.shot)
        options.flags &= ~PointEntry::HidesTraverseButton;
    const auto stored = m_station.instruments().store(reading, options);
    if (!stored || !stored->reading.shot)
        return stored;
    m_bench.job.station.lastShot = *stored->reading.shot;
    if (stored->isTraverse) {
        updateTraverseAfterLeg(m_bench.points, m_bench.job, stored->point.name);
        PassingNotice::showText(CLoadStr(text::SetupOnNextStation));
    }
    return stored;
}

bool CSetupManager::StoreCheckObservation(const Reading &reading)
{
    return StoreMeasuredPoint(reading, {.origin = PointOrigin::measured(PointOrigin::OnGround), .isQuick = true})
        .has_value();
}

void CSetupManager::measureIfQuick()
{
    if (m_bench.settings->program.quickMeasureMode)
        QTimer::singleShot(0, &instruments(), &Instruments::Measure);
}
