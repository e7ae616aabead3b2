#include "gnss/ui/gnsstools.h"

#include "gnss/measure/gnssreading.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/gnssmenupages.h"
#include "gnss/ui/measure/gnsscells.h"
#include "gnss/ui/profile/gpsreceiverpage.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "gnss/viewmodels/inforows.h"
#include "instrument/legacydevices.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "kit/device/devicefolders.h"
#include "mapview/ndcview.h"
#include "points/ui/editpoints.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "text_gnss_corrections.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/kitservices.h"

GnssTools::GnssTools(Workbench &bench, InstrumentTools &instruments)
    : m_bench(bench),
      m_tools(instruments),
      m_baseDialogs(bench, m_context),
      m_base({m_gnss, *this, bench.project, m_baseDialogs,
          [this](const G2Task &task) { return RunReceiverTask(m_gnss, task); },
          [this](
              const QString &point, const GeodeticPosition &position) { return m_context.tieBase(point, position); }}),
      m_modes(
          instruments.instruments(), m_context, [&instruments](const Reading &reading, const StoreOptions &options) {
              return instruments.store(reading, options).has_value();
          })
{
    buildContext();
    watchReceiver();
    bench.settings.addGroups(
        this, [this](IniStore &file) { readSettings(file); }, [this](IniStore &file) { writeSettings(file); });
    if (m_gnss.Config.GetCount() == 0)
        m_gnss.Config.CreateDefaultProfiles(0);
    connect(&bench.settings, &LiveSettings::changed, this, &GnssTools::takeSettings);
    takeSettings();
    bench.settings.follow(
        this, [](const ProgramSettings &settings) { return settings.program.traceLog; }, [this] { takePlaces(); });
    offerKind(InstrumentKind::GnssRover, text::KindRover, QStringLiteral("rover"));
    offerKind(InstrumentKind::GnssReference, text::KindBase, QStringLiteral("broadcast-pin"));
    offerKind(InstrumentKind::GnssDemo, text::KindDemo, QStringLiteral("play-circle"));
}

GnssTools::~GnssTools()
{
    for (const InstrumentKind kind : m_kinds)
        m_tools.removeKind(kind);
    m_gnss.disconnect(this);
    m_gnss.Disconnect();
}

void GnssTools::buildContext()
{
    m_context.isAdministrator = [this] {
        if (!m_tools.isAdministrator())
            CPrompt(CLoadStr(text::GnssConfiguration)).ShowMessage(CLoadStr(text::AdministratorOnly));
        return m_tools.isAdministrator();
    };
    m_context.chooseSystem = [this] { m_bench.coordSys.choose({}); };
    m_context.hasEllipsoidalHeights = [this] { return hasEllipsoidalHeights(); };
    m_context.stopBaseNotice = [this] {
        m_bench.settings->program.showGpsRefSetup = false;
        SaveSettings();
    };
    m_context.offersPointCheck = [this] { return offersPointCheck(m_bench); };
    m_context.beginPointCheck = [this] { beginPointCheck(m_bench); };
    m_context.namePoint = [this](Pnt &point) { return enterName(point); };
    m_context.choosePoint = [this]() -> std::optional<GnssContext::ChosenPoint> {
        const QString name = ChoosePointName(m_bench).value_or(QString());
        const CgPointQM *point = m_bench.points.FindPoint(name);
        if (!point)
            return std::nullopt;
        return {{*m_bench.points.pointRecord(name), m_bench.points.positionOf(*point)}};
    };
}

void GnssTools::watchReceiver()
{
    connect(&m_gnss, &G2::notified, this, &GnssTools::tell);
    connect(&m_gnss, &G2::connected, this, [this](bool isConnected) {
        if (!isConnected)
            return;
        m_bench.project.rawFile().repeatToleranceNotes();
        m_tools.noteConnected();
    });
    connect(&m_gnss, &G2::panned, &m_bench.map, &NDCView::CentreOn);
    connect(&m_gnss, &G2::recordingHeld, this, [&frame = m_bench.frame](const QString &reason) {
        if (!frame.pages().top()) // the notice comes each second, and would cover the title of a page
            PassingNotice::showText(CLoadStr(text::NothingRecorded).arg(reason), PassingNotice::Caution);
    });
    connect(&m_gnss, &G2::trackCleared, &m_tools, &InstrumentTools::clearTrack);
}

// ---- Settings

void GnssTools::readSettings(IniStore &settings) { m_gnss.Config.LoadProfiles(settings); }

void GnssTools::writeSettings(IniStore &settings) { m_gnss.Config.SaveProfiles(settings, m_tools.kind()); }

void GnssTools::takeSettings()
{
    const ProgramSettings::Program &program = m_bench.settings->program;
    m_gnss.Settings = {.GPSAutoStats = program.gpsAutoStats,
        .GPSAutoStore = program.gpsAutoStore,
        .GPSRealTimeMaxAge = program.gpsRealTimeMaxAge,
        .GPSSkipModemSetting = program.gpsSkipModemSetting,
        .GPSPositionTagging = program.gpsPositionTagging,
        .GPSPromptRawLogging = program.gpsPromptRawLogging,
        .ShowGPSRefSetup = program.showGpsRefSetup,
        .BluetoothOff = program.bluetoothOff};
    m_gnss.Config.SetViewDebug(program.viewDebug);
}

void GnssTools::takePlaces()
{
    m_gnss.SetPlaces(legacyDevices(m_bench.settings.file()), m_bench.folders.data,
        [isTraced = m_bench.settings->program.traceLog] { return isTraced; });
}

// ---- In the choice of instruments

void GnssTools::offerKind(InstrumentKind kind, int caption, const QString &icon)
{
    InstrumentKindEntry offer{.type = kind, .caption = CLoadStr(caption), .icon = icon, .instrument = &m_instrument};
    offerProfiles(offer);
    offer.connect = [this, kind] {
        m_gnss.Config.NormaliseProfile(kind);
        SaveSettings();
        return ConnectReceiver(m_context);
    };
    offer.disconnect = [this] { m_gnss.Disconnect(); };
    offer.isConnected = [this] { return m_gnss.IsReceiverResponding(); };
    offer.selectionNote = [this] { return instrumentNote(m_gnss.Config); };
    offer.projectOpened = std::bind_front(&GnssTools::projectOpened, this);
    offer.makeCells = [this] { return new GnssCells(m_context); };
    offer.showTasks = [this] { ShowTaskMenu(m_context); };
    if (kind == InstrumentKind::GnssReference)
        offer.modesTitle = CLoadStr(text::BaseMeasureModes);
    offer.modesHelpPage = QLatin1String(
        kind == InstrumentKind::GnssReference ? "Reference_Receiver_Position.htm" : "gps_measure_modes.htm");
    offer.readout = [this] { return readoutPages(); };
    // Project coordinates are more useful than latitude and longitude.
    offer.firstPage = [this] { return m_bench.coordSys.converter() ? CoordinatesPage : GeodeticPage; };
    m_kinds.push_back(kind);
    m_tools.addKind(std::move(offer));
}

void GnssTools::offerProfiles(InstrumentKindEntry &offer)
{
    CGPSConfig &config = m_gnss.Config;
    const InstrumentKind kind = offer.type;
    offer.profiles = [&config, kind] {
        config.StoreCurrentProfile(); // the list shows the stored profiles
        return config.FillProfileCombo(kind);
    };
    offer.chosen = [&config, kind, selectWorkingProfile = offer.profiles] {
        selectWorkingProfile();
        config.NormaliseProfile(kind);
    };
    offer.select = [&config](int profile) { config.SelectProfile(profile); };
    offer.edit = [this] { EditProfiles(m_context); };
    offer.chooseDevice = [this] {
        CPageGPSCfgSen(m_context).DoModal();
        SaveSettings();
    };
    if (kind == InstrumentKind::GnssDemo)
        return;
    offer.add = [&config, kind](const QString &name) {
        config.StoreCurrentProfile();
        config.AddProfile(name, kind); // as a copy of the current profile
    };
    offer.remove = [&config](int profile) { config.DeleteProfile(profile); };
}

void GnssTools::projectOpened(bool isNew)
{
    const bool isPutOff = isNew && !m_bench.coordSys.hasSystem();
    if (isPutOff || ApplyProjectSystem())
        m_gnss.BeginProject();
    else
        m_gnss.Disconnect(); // without a coordinate system it would not have been connected either
}

// ---- Readout and messages

/// Returns whether measured heights are ellipsoidal. While there is no position, only the coordinate system decides.
bool GnssTools::hasEllipsoidalHeights() const
{
    if (!m_bench.coordSys.hasEllipsoidalHeights())
        return false;
    const auto reading = readingOf(m_instrument.epoch().ToStatistics(), m_gnss.Config, *this);
    return !reading
        || m_bench.points.ellipsoidal().contains(reading->place.z, reading->gnss->height, reading->gnss->record);
}

std::vector<CObservationToolbar::Page> GnssTools::readoutPages() const
{
    ObservationPages labels = observationLabels(Units());
    if (hasEllipsoidalHeights())
        labels[1][2] = CLoadStr(text::EllipsoidalHeightLabel); // the third of the project coordinates
    const ObservationPages values = observationValues(m_base.shown(m_instrument.epoch()), *this);
    std::vector<CObservationToolbar::Page> pages;
    for (std::size_t page = 0; page < labels.size(); ++page) {
        if (values[page][0] == CLoadStr(text::WaitingFor))
            labels[page] = {}; // the text is one sentence that fills all three lines
        pages.push_back({labels[page], {{{values[page][0]}, {values[page][1]}, {values[page][2]}}}});
    }
    return pages;
}

/// Queues a message of the receiver. It is shown later, because a window would interrupt the handling of the receiver's
/// data.
void GnssTools::tell(const QString &title, const QString &notice, bool isAboutLink)
{
    const std::tuple all(title, notice, isAboutLink);
    if (m_notices.contains(all))
        return;
    m_notices.append(all);
    if (m_notices.size() == 1)
        QMetaObject::invokeMethod(this, &GnssTools::showNotices, Qt::QueuedConnection);
}

void GnssTools::showNotices()
{
    for (; !m_notices.isEmpty(); m_notices.removeFirst()) {
        const auto [title, notice, isAboutLink] = m_notices.first();
        if (!isAboutLink)
            CPrompt(title).ShowMessage(notice);
        else if (CPrompt(title).confirmAction(notice, text::LinkPageTitle, text::AnswerNotNow))
            ShowLinkPage(m_context);
    }
}

// ---- The open project and the program

bool GnssTools::ApplyProjectSystem() { return m_bench.coordSys.apply(CGPSPosition::WithSelection); }
std::shared_ptr<const ProjectConverter> GnssTools::Converter() const { return m_bench.coordSys.converter(); }
const LocalTransformation &GnssTools::Localization() const { return m_bench.job.station.localization; }
const CSurveyUtility &GnssTools::Units() const { return m_bench.units; }
const CogoScale &GnssTools::Scale() const { return m_bench.job.scale; }
QString GnssTools::GetNextPointId() const { return m_bench.coding.topo().pointId(); }
QString GnssTools::GetTopoDescription() const { return m_bench.coding.topo().GetDescription(); }
void GnssTools::WriteLine(const QString &note) { m_bench.project.rawFile().WriteLine(note); }
void GnssTools::SaveSettings() { m_bench.settings.save(); }
void GnssTools::PlaySoundEvent(int event) { KitServices::current().PlaySoundEvent(event); }

bool GnssTools::ConfirmPlace(double latitude, double longitude)
{
    return (m_bench.coordSys.converter() || ApplyProjectSystem())
        && m_bench.coordSys.ensureDatumShift({latitude, longitude});
}

bool GnssTools::enterName(Pnt &point)
{
    constexpr int nameAndCodeOnly
        = PointEntry::KeepsNameAndCode | PointEntry::IsBrief | PointEntry::NeedsNoPlace | PointEntry::HasFixedPlace;
    return CDlgEditPnts(m_bench.pointContext).DoModal(point, PointOrigin::typed(), nameAndCodeOnly) == CXGDialog::Ok;
}

void installGnssTools(Workbench &bench, InstrumentTools &instruments)
{
    bench.subjects.make<GnssTools>(bench, instruments);
}
