#include "totalstation/ui/totalstationtools.h"

#include "instrument/legacydevices.h"
#include "instrument/ui/instrumenttools.h"
#include "kit/device/devicefolders.h"
#include "link/ui/bluetoothchoice.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_totalstation.h"
#include "text_totalstation_ui.h"
#include "totalstation/ui/connectedstation.h"
#include "totalstation/ui/manualshotdlg.h"
#include "totalstation/ui/stationcells.h"
#include "totalstation/ui/stationreadout.h"
#include "totalstation/ui/targets/targetmanager.h"
#include "totalstation/ui/targets/targetwords.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/waitdlg.h"
#include "uikit/ui/kitservices.h"

#include <QDir>

namespace {

constexpr int measuredSound = 2;

QString targetsFile(const Workbench &bench) { return QDir(bench.folders.data).filePath(CTargetCollection::fileName); }

QString selectionNote(const QString &profile, const QString &model)
{
    return QStringLiteral("Instrument Selected: Type=Total Station,Profile=%1,Model=%2").arg(profile, model);
}

} // namespace

TotalStationTools::TotalStationTools(Workbench &bench, InstrumentTools &instruments)
    : m_bench(bench),
      m_instruments(instruments),
      m_legacyDevices(legacyDevices(bench.settings.file())),
      m_station({.clock = m_clock,
          .portNames = m_legacyDevices,
          .tracePath = QDir(bench.folders.data).filePath(T2::traceFileName),
          .isTraceWanted = [isTraced = m_isTraced] { return isTraced->load(); }})
{
    loadTargets();
    bench.settings.addGroups(
        this, [this](IniStore &file) { readSettings(file); }, [this](IniStore &file) { writeSettings(file); });
    bench.settings.follow(
        this, [](const ProgramSettings &all) { return std::pair(all.program.traceLog, all.program.bluetoothOff); },
        [this] {
            *m_isTraced = m_bench.settings->program.traceLog;
            m_station.SetBluetoothOff(m_bench.settings->program.bluetoothOff);
        });
    m_device = std::make_unique<ConnectedStation>(*this);
    m_typed = std::make_unique<TypedInstrument>(*this, [this](const Want &want) {
        // For a backsight or a resection, propose no values: the last shot was to another point.
        return typeShot(want, want.least == Want::CircleReading ? Shot() : m_lastTyped);
    });
    for (Instrument *instrument : std::initializer_list<Instrument *>{m_device.get(), m_typed.get()}) {
        connect(instrument, &Instrument::measured, this, &TotalStationTools::noteMeasured);
        connect(instrument, &Instrument::changed, this, &TotalStationTools::keepTargets);
        connect(instrument, &Instrument::targetHeightChanged, this, &TotalStationTools::targetHeightChanged);
    }
    connect(&m_station, &T2::changed, this, &TotalStationTools::followStation);
    connect(
        &m_station, &T2::notice, this,
        [](const QString &caption, const QString &text) { CPrompt(caption).ShowMessage(text); }, Qt::QueuedConnection);
    connect(&m_station, &T2::measureKeyPressed, this, [this] {
        if (isInUse() && !m_bench.frame.pages().top())
            m_instruments.instruments().Measure();
    });
    connect(&bench.project, &CQuillmarkDoc::closing, this, [this] {
        m_notedEdmMode.clear();
        m_lastShot = m_lastTyped = {};
        m_shownTypedShot.reset();
        m_station.RestoreSight(); // a height for one shot was meant for this project
    });
    m_secondPress.setSingleShot(true);
    connect(&m_secondPress, &QTimer::timeout, this, &TotalStationTools::releaseLock);
    addOwnTasks();
    bindKeys();
    offerDevice();
    offerTyped();
}

TotalStationTools::~TotalStationTools()
{
    m_station.disconnect(this);
    m_instruments.removeKind(InstrumentKind::TotalStation);
    m_instruments.removeKind(InstrumentKind::SimulatedTotalStation);
}

TotalStationInstrument &TotalStationTools::instrument() const
{
    return m_isTyped ? static_cast<TotalStationInstrument &>(*m_typed) : *m_device;
}

bool TotalStationTools::isInUse() const
{
    return &m_instruments.instruments().current() == &instrument() && instrument().isConnected();
}

// ---- Settings

void TotalStationTools::readSettings(IniStore &file)
{
    m_station.profiles().LoadSettings(file);
    if (m_station.profiles().stored().empty())
        m_station.profiles().AddProfile(QStringLiteral("Sample"));
}

void TotalStationTools::writeSettings(IniStore &file)
{
    if (!m_isTyped)
        return m_station.profiles().SaveSettings(file);
    // The working profile belongs to the typed readings and must not be stored.
    T2ProfileList devices = m_station.profiles();
    devices.SelectProfile(devices.selectedIndex());
    devices.SaveSettings(file);
}

void TotalStationTools::loadTargets()
{
    const ProgramSettings::Defaults &defaults = m_bench.settings->defaults;
    CTargetCollection targets;
    if (const auto failure
        = targets.loadOrSetDefaults(targetsFile(m_bench), {defaults.prismHeight, defaults.reflectorlessHeight}))
        m_bench.startNotices << failure->text;
    m_station.targets() = targets;
    m_savedTargets = targets.all();
}

void TotalStationTools::saveTargets(const CTargetCollection &targets)
{
    m_savedTargets = m_station.targets().all();
    if (const auto failure = targets.Save(targetsFile(m_bench)))
        CPrompt(CLoadStr(text::StationTargets)).ShowMessage(failure->text);
}

void TotalStationTools::saveChoiceOfTargets()
{
    if (m_isTyped) {
        m_bench.settings->defaults.foresightIndex = m_station.GetProfile().CurrentForesightIndex;
        m_bench.settings->defaults.backsightIndex = m_station.GetProfile().CurrentBacksightIndex;
    }
    m_bench.settings.save();
}

void TotalStationTools::setTargetHeight(T2::Sight sight, double height)
{
    CTarget *target = m_station.GetCurrentTarget(sight);
    if (!target)
        return;
    const double before = target->GetHeight();
    target->SetHeight(m_bench.units.toMetres(height));
    keepTargets();
    emit instrument().changed();
    if (target->GetHeight() != before)
        emit instrument().targetHeightChanged();
}

bool TotalStationTools::ensureTargetHeight()
{
    if (!m_station.lacksTargetHeight())
        return true;
    const T2::Sight sight = m_station.GetSight();
    TargetHeightPage page(m_bench.units, m_station.targetInUse().GetName());
    if (page.DoModal() != CXGDialog::Ok)
        return false;
    setTargetHeight(sight, page.height());
    return true;
}

/// Saves the targets if a height has changed, so that a correction made while storing a point lasts.
void TotalStationTools::keepTargets()
{
    if (!std::ranges::equal(m_savedTargets, m_station.targets().all(), {}, &CTarget::GetHeight, &CTarget::GetHeight))
        saveTargets(m_station.targets());
}

// ---- In the choice of instruments

InstrumentKindEntry TotalStationTools::commonKindEntry(InstrumentKind kind, int caption, const QString &icon)
{
    InstrumentKindEntry offer{.type = kind, .caption = CLoadStr(caption), .icon = icon};
    offer.chosen = [this, kind] { chooseProfileOf(kind == InstrumentKind::SimulatedTotalStation); };
    offer.connect = [this] { return Connect(); };
    offer.disconnect = [this] { Disconnect(); };
    offer.isConnected = [this] { return instrument().isConnected(); };
    offer.projectOpened = [this](bool) { emit connectionChanged(); };
    offer.makeCells = [this] { return new StationCells(*this); };
    offer.showTasks = [this] { ShowInstrumentMenu(); };
    offer.modesHelpPage = QStringLiteral("measurement_modes.htm");
    offer.readout = [this] {
        m_station.SetTrackReading(m_station.IsConnected() && m_bench.frame.situation().wantsObservationBar);
        return stationReadout(*this, m_shownTypedShot);
    };
    return offer;
}

void TotalStationTools::offerDevice()
{
    InstrumentKindEntry offer
        = commonKindEntry(InstrumentKind::TotalStation, text::StationKind, QStringLiteral("total-station"));
    T2ProfileList &profiles = m_station.profiles();
    offer.instrument = m_device.get();
    offer.profiles = [&profiles] {
        ChoiceList list{.choices = {}, .selected = profiles.selectedIndex()};
        for (const QString &name : profiles.names())
            list.choices.push_back({name, int(list.choices.size())});
        return list;
    };
    offer.select = [&profiles](int profile) {
        profiles.StoreWorkingProfile();
        profiles.SelectProfile(profile);
    };
    offer.add = [&profiles](const QString &name) { profiles.AddProfile(name); };
    offer.remove = [&profiles](int profile) { profiles.DeleteProfile(profile); };
    offer.edit = [this] { ShowConfigurationMenu(); };
    offer.chooseDevice = [this] {
        m_tasks.at(StationTask::MakePage).run();
        m_bench.settings.save();
    };
    offer.selectionNote
        = [&profiles] { return selectionNote(profiles.working().Name, t2::GetModelName(profiles.working().ModelId)); };
    m_instruments.addKind(std::move(offer));
}

void TotalStationTools::offerTyped()
{
    InstrumentKindEntry offer
        = commonKindEntry(InstrumentKind::SimulatedTotalStation, text::StationKindTyped, QStringLiteral("keyboard"));
    offer.instrument = m_typed.get();
    offer.selectionNote = [] { return selectionNote(QStringLiteral("None"), QStringLiteral("Demo")); };
    m_instruments.addKind(std::move(offer));
}

/// Switches between the profiles of the device and the profile for typed readings, which is not stored.
void TotalStationTools::chooseProfileOf(bool isTyped)
{
    if (isTyped == m_isTyped)
        return;
    Disconnect();
    m_isTyped = isTyped;
    m_shownTypedShot.reset(); // it belongs to the instrument before
    T2ProfileList &profiles = m_station.profiles();
    if (isTyped) {
        profiles.StoreWorkingProfile();
        profiles.working().Reset();
        profiles.working().CurrentForesightIndex = m_bench.settings->defaults.foresightIndex;
        profiles.working().CurrentBacksightIndex = m_bench.settings->defaults.backsightIndex;
        m_station.SelectModel(t2::model::Manual, false);
    } else {
        profiles.SelectProfile(profiles.selectedIndex());
    }
    m_station.SelectForModel();
}

// ---- Requests

T2Result TotalStationTools::wait(const QString &title, const Request &request)
{
    CWaitDlg dialog(title);
    const auto result = std::make_shared<std::optional<T2Result>>();
    const int number = request([result, queue = dialog.queue()](const T2Result &ended) {
        *result = ended;
        queue->finish();
    });
    connect(&m_station, &T2::progress, &dialog, [&](int, const QString &text) { dialog.queue()->setText(text); });
    connect(dialog.cancelButton(), &CBtn::clicked, &dialog, [&] { m_station.Cancel(number); });
    dialog.DoModal();
    if (!*result)
        m_station.Cancel(number);
    return result->value_or(T2Result{t2::Error{t2::Status::Cancelled}});
}

bool TotalStationTools::run(const QString &title, const Request &request)
{
    const T2Result result = wait(title, request);
    if (!result.message.isEmpty())
        CPrompt(CLoadStr(text::T2Caption)).ShowMessage(result.message);
    return result.isGood();
}

// ---- The connection

bool TotalStationTools::Connect()
{
    if (m_isTyped) {
        m_typed->setConnected(true);
        m_instruments.noteConnected();
        return true;
    }
    Disconnect();
    m_bench.settings.save();
    const T2Result result
        = wait(CLoadStr(text::T2Connecting), [this](T2::Done done) { return m_station.Connect(done); });
    if (result.question() == t2::Question::ChooseBluetoothDevice)
        return ChooseBluetoothDevice(m_station.GetProfile().Ports[0]) && Connect();
    if (!result.isGood()) {
        showConnectionFailure(result);
        return m_station.IsConnected();
    }
    m_instruments.noteConnected();
    if (m_station.model().HasLevel())
        ShowLevel();
    else if (m_station.model().HasLevelCheck())
        run(CLoadStr(text::T2ReadingLevel),
            [this](T2::Done done) { return m_station.LevelMode(t2::LevelKind::Check, done); });
    return true;
}

void TotalStationTools::showConnectionFailure(const T2Result &result)
{
    if (result.message.isEmpty())
        return;
    CPrompt box(CLoadStr(text::T2Caption));
    box.SetHelpPage(QStringLiteral("no_communication.htm"));
    box.ShowMessage(result.message);
    if (result.question() == t2::Question::ChooseModel && m_tasks.contains(StationTask::MakePage))
        m_tasks.at(StationTask::MakePage).run();
}

void TotalStationTools::Disconnect()
{
    instrument().cancel();
    if (m_isTyped)
        m_typed->setConnected(false);
    else if (m_station.state().isOpen)
        wait(CLoadStr(text::StationDisconnecting), [this](T2::Done done) { return m_station.Disconnect(done); });
}

void TotalStationTools::followStation()
{
    if (std::exchange(m_wasConnected, instrument().isConnected()) != instrument().isConnected()) {
        m_bench.frame.situation().measuresDistancesOnly = m_station.IsConnected() && m_station.model().IsRangefinder();
        m_bench.frame.RecalcBars();
        emit connectionChanged();
    }
    showRequiredUnit();
    if (&m_instruments.instruments().current() == &instrument())
        showReadout();
}

/// Tells the surveyor which unit to set on an instrument that does not report its unit. In the wrong one, distances
/// would be off by the factor between feet and metres.
void TotalStationTools::showRequiredUnit()
{
    const bool mustAgree = m_station.IsConnected() && !m_station.model().reportsUnit();
    const int wanted = mustAgree ? m_bench.units.GetDistanceUnits() : unit::Display;
    if (std::exchange(m_shownUnit, wanted) != wanted && mustAgree)
        PassingNotice::showText(
            CLoadStr(wanted == unit::Metre ? text::StationUnitMetres : text::StationUnitFeet), PassingNotice::Caution);
}

// ---- Shots

void TotalStationTools::showReadout()
{
    const bool isShown = m_bench.frame.situation().wantsObservationBar;
    m_station.SetTrackReading(isShown && m_station.IsConnected());
    if (!isShown)
        return;
    int number = 0;
    for (const CObservationToolbar::Page &page : stationReadout(*this, m_shownTypedShot))
        m_instruments.readout().SetPageValues(number++, page.values);
}

void TotalStationTools::noteMeasured(const Reading &reading)
{
    m_lastShot = *reading.shot;
    m_shownTypedShot = m_isTyped ? reading.shot : std::nullopt;
    KitServices::current().PlaySoundEvent(measuredSound);
    if (!m_bench.project.isOpen() || !isDefined(m_lastShot.slope))
        return;
    CTDSRaw &raw = m_bench.project.rawFile();
    const QString edmMode = m_station.edmModeNote();
    if (std::exchange(m_notedEdmMode, edmMode) != edmMode && !edmMode.isEmpty())
        raw.WriteLine(edmMode);
    raw.WriteInstrumentNote();
}

std::optional<Shot> TotalStationTools::typeShot(const Want &want, const Shot &proposed)
{
    if (want.quantity != Want::AnglesOnly && !ensureTargetHeight())
        return std::nullopt;
    CDlgManualShot dialog(m_bench.units, want);
    dialog.SetLastValues(proposed);
    if (dialog.DoModal() != CXGDialog::Ok)
        return std::nullopt;
    Shot shot = m_lastTyped = dialog.shot();
    shot.slope = m_bench.units.toMetres(shot.slope);
    shot.targetHeight = m_station.GetTargetHeight();
    return shot;
}

std::optional<Reading> TotalStationTools::EnterManualShot()
{
    const auto shot = typeShot({}, isDefined(m_lastShot.slope) ? m_lastShot : m_lastTyped);
    if (!shot)
        return std::nullopt;
    const Reading reading = instrument().toReading(*shot);
    m_shownTypedShot = m_lastShot = *reading.shot;
    emit m_instruments.instruments().measured(reading);
    return reading;
}

TotalStationTools &installTotalStationTools(Workbench &bench, InstrumentTools &instruments)
{
    return bench.subjects.make<TotalStationTools>(bench, instruments);
}
