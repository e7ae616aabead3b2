#include "gnss/ui/gnsstools.h"

#include "coding/topostate.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/files/inistore.h"
#include "gnss/measure/gnssmeasure.h"
#include "gnss/measure/measuredpoint.h"
#include "gnss/ui/gnssmenupages.h"
#include "gnss/ui/measure/t2dialogbar.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "gnss/viewmodels/inforows.h"
#include "instrument/ui/observationtoolbar.h"
#include "job/ui/editpoints.h"
#include "kit/device/devicefolders.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/kitservices.h"
#include "units/unitcodes.h"

namespace {

constexpr int showEveryMs = 100; // no eye follows a faster receiver
constexpr double trackStepMetres = 0.25;
const QString portGroup = QStringLiteral("PORTS");

QString portKey(int number) { return QStringLiteral("Port%1").arg(number); }

} // namespace

GnssTools::GnssTools(const GnssSurroundings &around) : m_around(around), m_track(around.map)
{
    const ProgramSettings::Program &program = around.settings.program;
    m_gnss.Settings = {program.gpsAutoStats, program.gpsAutoStore, program.gpsRealTimeMaxAge,
        program.gpsSkipModemSetting, program.gpsPositionTagging, program.gpsPromptRawLogging, program.showGpsRefSetup};
    buildDesk();
    buildBars();
    bindKeys();
    watchReceiver();
    takePlaces();
}

GnssTools::~GnssTools()
{
    m_gnss.disconnect(this);
    m_gnss.Disconnect();
}

void GnssTools::buildDesk()
{
    m_desk.portAddress = [this](int port) { return m_ports.address(port); };
    m_desk.setPortAddress = [this](int port, const QString &address) {
        if (!m_ports.setAddress(port, address))
            return false;
        takePlaces();
        return true;
    };
    m_desk.storePoint = [this](GnssMeasure &measure, const GnssPoint &point) { return enterPoint(measure, point); };
    m_desk.namePoint = [this](Pnt &point) { return enterName(point); };
    m_desk.chooseInstrument = [this] { ChooseInstrument(); };
    m_around.points.tools.setAntennaHeight = [this](double metres) { return setAntennaHeight(metres); };
}

void GnssTools::buildBars()
{
    m_bar = new CT2DialogBar(m_desk);
    m_around.frame.setMeasuringBar(m_bar);
    m_readout = new CObservationToolbar(m_around.settings.display.observationFontSize);
    m_around.frame.setReadout(m_readout);
    connect(m_readout, &CObservationToolbar::textSizeChanged, this, [this](int size) {
        m_around.settings.display.observationFontSize = size;
        m_around.frame.RecalcBars();
        SaveSettings();
    });
    connect(&m_around.viewBar, &CViewControlDlg::commandGiven, this, [this](int command) {
        if (command == CViewControlDlg::ObservationBar)
            showReadout(!m_around.frame.situation().wantsObservationBar);
    });
}

void GnssTools::bindKeys()
{
    const auto withReceiver = [this](auto action) {
        return [this, action](int barMode, int) {
            if (!isGnssKind(m_instrumentType)
                || (barMode != TopoMode && barMode != CompactTopoMode && barMode != StakeMode))
                return false;
            action();
            return true;
        };
    };
    m_around.keys.bind(KeyId::Measure, withReceiver([this] { m_bar->Measure(); }));
    m_around.keys.bind(KeyId::MeasureMode, withReceiver([this] { m_bar->ChooseMeasureMode(); }));
}

/// Where the next connection finds its port; the driver asks on its own thread and so gets a copy.
void GnssTools::takePlaces()
{
    m_gnss.SetPlaces([ports = m_ports](int port) { return ports.address(port); }, m_around.dataFolder,
        [isTraced = m_around.settings.program.traceLog] { return isTraced; });
}

void GnssTools::watchReceiver()
{
    connect(&m_gnss, &G2::notified, this, &GnssTools::tell);
    connect(&m_gnss, &G2::connected, this, [this](bool isConnected) {
        if (isConnected) {
            m_bar->ResetMeasureMode();
            showReadout(true);
            m_isFirstPosition = true;
        }
    });
    connect(&m_gnss, &G2::newData, this, [this](const G2Data &data) {
        m_latest = data;
        if (!m_showTimer.isActive())
            m_showTimer.start();
    });
    connect(&m_gnss, &G2::positionMoved, this, [this](const PntXYZ &place, double speed, double course) {
        m_marker = Marker{place, speed, course};
    });
    connect(&m_gnss, &G2::refreshed, this, [this] {
        if (m_gnss.GetSolutionStatus() <= SOLUTION_NONE)
            hidePosition();
    });
    connect(&m_gnss, &G2::panned, this,
        [this](const PntXYZ &place) { m_around.map.SetCamera(centredOn(m_around.map.GetCamera(), place)); });
    connect(&m_gnss, &G2::trackCleared, this, [this] { m_track.clear(); });
    m_showTimer.setSingleShot(true);
    m_showTimer.setInterval(showEveryMs);
    connect(&m_showTimer, &QTimer::timeout, this, &GnssTools::showPosition);
    // Points that record themselves belong to the project in which that began.
    connect(&m_around.project, &CQuillmarkDoc::closing, this, [this] { m_gnss.SetRecording(false); });
    connect(&m_around.project, &CQuillmarkDoc::opened, this, [this] {
        m_track.clear();
        if (m_gnss.IsConnected())
            m_around.coordSys.apply(CGPSPosition::Silently);
    });
}

// ---- Settings

void GnssTools::readSettings(IniStore &settings)
{
    const InstrumentKind type = m_gnss.Config.LoadProfiles(settings);
    settings.config_loadGroupTest(portGroup);
    for (int port = 1; port <= DevicePorts::count; ++port)
        m_ports.setAddress(port, settings.config_getItemValue(portGroup, portKey(port)));
    takePlaces();
    if (m_gnss.Config.GetCount() == 0)
        m_gnss.Config.CreateDefaultProfiles(0);
    setInstrumentType(
        type == InstrumentKind::GnssRover || type == InstrumentKind::GnssDemo ? type : InstrumentKind::None);
}

void GnssTools::writeSettings(IniStore &settings)
{
    m_instrumentType = m_gnss.Config.SaveProfiles(settings, m_instrumentType);
    const DevicePorts usual;
    for (int port = 1; port <= DevicePorts::count; ++port) {
        const QString address = m_ports.address(port);
        settings.config_setItemValue(portGroup, portKey(port), address == usual.address(port) ? QString() : address);
    }
}

// ---- Choosing the instrument

void GnssTools::setInstrumentType(InstrumentKind type)
{
    m_instrumentType = type;
    m_around.mapHost.instrumentKind = type;
    m_around.map.ShowInstrumentArrow();
    m_around.viewBar.offer(CViewControlDlg::ObservationBar, isGnssKind(type));
    m_around.frame.situation().instrumentKind = type;
    if (isGnssKind(type)) {
        m_gnss.Config.StoreCurrentProfile();
        m_gnss.Config.FillProfileCombo(type); // the kind's profile becomes the working one
        m_gnss.Config.NormaliseProfile(type);
    } else {
        showReadout(false);
    }
    m_around.frame.RecalcBars();
    m_bar->ResetMeasureMode();
}

InstrumentOffer GnssTools::gnssKind(InstrumentKind type, int caption, const QString &icon)
{
    CGPSConfig &config = m_gnss.Config;
    InstrumentOffer kind{.type = type, .caption = CLoadStr(caption), .icon = icon};
    kind.profiles = [&config, type] {
        config.StoreCurrentProfile(); // the list reads the stored ones
        return config.FillProfileCombo(type);
    };
    kind.select = [&config](int profile) { config.SelectProfile(profile); };
    if (type == InstrumentKind::GnssRover) {
        kind.add = [&config, type](const QString &name) {
            config.StoreCurrentProfile();
            config.ResetProfile();
            config.AddProfile(name, type);
        };
        kind.remove = [&config](int profile) { config.DeleteProfile(profile); };
    }
    kind.edit = [this] { EditProfiles(m_desk); };
    kind.connect = [this, type] {
        m_gnss.Config.NormaliseProfile(type);
        SaveSettings();
        return RunReceiverTask(m_gnss, [this] { m_gnss.Connect(); });
    };
    kind.disconnect = [this] { m_gnss.Disconnect(); };
    kind.isConnected = [this] { return m_gnss.IsReceiverResponding(); };
    return kind;
}

void GnssTools::ChooseInstrument()
{
    std::vector<InstrumentOffer> kinds;
    kinds.push_back(gnssKind(InstrumentKind::GnssRover, text::KindRover, QStringLiteral("rover")));
    kinds.push_back(gnssKind(InstrumentKind::GnssDemo, text::KindDemo, QStringLiteral("play-circle")));
    kinds.push_back(
        {.type = InstrumentKind::None, .caption = CLoadStr(text::KindNone), .icon = QStringLiteral("slash-circle")});
    CInstProfDlg(
        std::move(kinds), m_instrumentType, [this](InstrumentKind type) { setInstrumentType(type); },
        m_desk.isAdministrator)
        .Run();
    setInstrumentType(m_instrumentType);
    SaveSettings();
    if (isGnssKind(m_instrumentType) && m_around.project.isOpen())
        WriteLine(instrumentNote(m_gnss.Config));
}

void GnssTools::OfferInstrument()
{
    if (!m_gnss.IsReceiverResponding())
        ChooseInstrument();
}

// ---- What is seen of the receiver

void GnssTools::showReadout(bool isShown)
{
    m_around.frame.situation().wantsObservationBar = isShown;
    m_around.viewBar.button(CViewControlDlg::ObservationBar)->setChecked(isShown);
    if (isShown) {
        const ObservationPages labels = observationLabels(Units());
        m_readout->SetDisplayMode(CObservationToolbar::Gnss, {labels.begin(), labels.end()});
        hidePosition();
    }
    m_around.frame.RecalcBars();
}

void GnssTools::showPosition()
{
    if (!m_latest)
        return;
    const G2Data data = *std::exchange(m_latest, std::nullopt);
    if (m_around.frame.situation().wantsObservationBar) {
        const ObservationPages pages = observationValues(data, *this);
        for (int page = 0; page < int(pages.size()); ++page) {
            CObservationToolbar::Values values;
            for (std::size_t line = 0; line < 3; ++line)
                values[line].text = pages[std::size_t(page)][line];
            m_readout->SetPageValues(page, values);
        }
    }
    const auto marker = std::exchange(m_marker, std::nullopt);
    if (!marker)
        return;
    const scene::Point place{marker->place.x, marker->place.y, marker->place.z};
    const QRectF window(QPointF(0, 0), m_around.map.view().size());
    if (std::exchange(m_isFirstPosition, false) && !window.contains(m_around.map.view().toPixel(place)))
        m_around.map.SetCamera(centredOn(m_around.map.GetCamera(), marker->place));
    const CSurveyUtility &units = Units();
    const G2DataPosGeod &position = data.Position.Geodetic;
    m_around.map.SetPositionAccuracy(
        units.ConvertDistance(std::max(position.SigmaLatitude, position.SigmaLongitude), unit::Metre, unit::Display));
    m_around.map.UpdatePositionMarker(marker->place.y, marker->place.x, marker->place.z, marker->speed, marker->course);
    m_track.add(marker->place, units.ConvertDistance(trackStepMetres, unit::Metre, unit::Display));
}

/// An old position must not look like the present one.
void GnssTools::hidePosition()
{
    m_latest = G2Data();
    m_marker.reset();
    m_around.map.HideDirectionArrow();
    showPosition();
}

/// Not at once: the receiver's news come while it is being handled, and a window would hold that up.
void GnssTools::tell(const QString &title, const QString &text, bool isAboutSystem)
{
    const Notice notice{title, text, isAboutSystem};
    if (m_notices.contains(notice))
        return;
    m_notices.append(notice);
    if (std::exchange(m_isTelling, true))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            for (; !m_notices.isEmpty(); m_notices.removeFirst()) {
                const Notice next = m_notices.first();
                m_around.questions.tell(next.title, next.text);
                if (next.isAboutSystem)
                    m_around.coordSys.choose({});
            }
            m_isTelling = false;
        },
        Qt::QueuedConnection);
}

// ---- The open project

bool GnssTools::ApplyProjectSystem() { return m_around.coordSys.apply(CGPSPosition::WithSelection); }
std::shared_ptr<const ProjectConverter> GnssTools::Converter() const { return m_around.coordSys.converter(); }
const TscStat::Localization &GnssTools::Localization() const { return m_around.project.job().station.localization; }
const CSurveyUtility &GnssTools::Units() const { return m_around.project.job().units; }
QString GnssTools::GetNextPointId() const { return m_around.points.nextName.GetNextPointIdString(); }
const CogoScale &GnssTools::Scale() const { return m_around.project.job().scale; }
QString GnssTools::GetTopoDescription() const { return m_around.topo.GetDescription(); }

void GnssTools::WriteLine(const QString &note) { m_around.project.rawFile().WriteLine(note); }

std::optional<Failure> GnssTools::StorePoint(const GnssPoint &point)
{
    RawRecords records = m_around.project.rawFile().records();
    writeMeasuredPoint(records, point, m_gnss.Config, Units());
    return m_around.topo.StorePoint(
        measuredPoint(point, Units(), {.dtmAttribute = EnumDTMAttributeType::determinebyfeature}), &records);
}

/// A height that is typed for the point holds for the next ones too.
double GnssTools::setAntennaHeight(double metres)
{
    const double before = m_gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
    m_gnss.Config.Profile.Antenna.AntHeight = metres;
    return before - m_gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
}

bool GnssTools::enterPoint(GnssMeasure &measure, const GnssPoint &measured)
{
    CGPSConfig &config = m_gnss.Config;
    const double antennaHeight = config.Profile.Antenna.AntHeight;
    const QStringList notes = config.GetToleranceText(Units());
    CDlgEditPnts dialog(m_around.points);
    dialog.writeRecords = [&](RawWriter &records, const Pnt &stored) {
        const CSurveyUtility &units = Units();
        GnssPoint point = measured;
        point.record = stored;
        point.toleranceNotes = notes;
        // Another antenna height, typed just now, lowers or lifts the occupied place as well.
        const double lifted = units.ConvertDistance(stored.z - measured.record.z, unit::Display, unit::Metre);
        point.statistics.Geodetic.Height += isDefined(lifted) ? lifted : 0;
        point.measuredAntennaHeight = config.GetAntennaHeight(HeightAsMeasured);
        point.antennaHeight = config.GetAntennaHeight(HeightToPhaseCentre);
        writeMeasuredPoint(records, point, config, units);
    };
    // The point keeps its own place; that of the antenna beside it stands in the records.
    GnssPointRecord own = gnssPointRecord(measured, config, Units());
    own.latitude = measured.geodetic.Latitude;
    own.longitude = measured.geodetic.Longitude;
    own.height = measured.geodetic.Height;
    Pnt record = measured.record;
    const int flags = PointEntry::Measured | PointEntry::KeepsNameAndCode;
    if (dialog.DoModal(record, flags, nullptr, &own) != CXGDialog::Ok) {
        config.ForgetToleranceText(); // it was not written
        config.Profile.Antenna.AntHeight = antennaHeight;
        return false;
    }
    measure.Stored(record);
    if (config.Profile.Antenna.AntHeight != antennaHeight) {
        m_gnss.ProfileChanged();
        SaveSettings();
    }
    return true;
}

bool GnssTools::enterName(Pnt &point)
{
    CDlgEditPnts dialog(m_around.points);
    return dialog.DoModal(point,
               PointEntry::KeepsNameAndCode | PointEntry::IsBrief | PointEntry::NeedsNoPlace
                   | PointEntry::HasFixedPlace)
        == CXGDialog::Ok;
}

void installGnssTools(Workbench &bench)
{
    auto &tools = bench.subjects.make<GnssTools>(
        GnssSurroundings{bench.project, bench.coordSys, bench.pointDesk, bench.coding.topo(), bench.settings.values(),
            bench.questions, bench.frame, bench.viewBar, bench.map, bench.mapHost, bench.keys, bench.folders.data,
            [&bench] { bench.settings.save(); }, [](int event) { KitServices::current().PlaySoundEvent(event); }});
    bench.settings.addGroups(
        &tools, [&tools](IniStore &file) { tools.readSettings(file); },
        [&tools](IniStore &file) { tools.writeSettings(file); });
    bench.menu.bind(MenuId::Instrument, [&tools] { tools.ChooseInstrument(); });
    QObject::connect(&bench.frame, &CMainFrame::workBegins, &tools, &GnssTools::OfferInstrument);
}
