#include "gnss/g2.h"

#include "coordsys/earthcentred.h"
#include "coordsys/projectconverter.h"
#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "gnss/base/baseposition.h"
#include "gnss/data/epochclock.h"
#include "gnss/data/solutiontext.h"
#include "gnss/measure/gnssreading.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "text_gnss_corrections.h"
#include <QFile>

namespace {

constexpr qint64 doublePressMs = 750;
constexpr qint64 heldAgainMs = 1000;
constexpr int warningSound = 4;

} // namespace

G2::G2(GnssHost &host, G2DriverFactory factory, QObject *parent)
    : QObject(parent),
      m_host(host),
      m_factory(std::move(factory))
{
    m_clock.start();
}

G2::~G2() = default;

void G2::SetPlaces(CGPSSerial::PortNames portNames, const QString &startFolder, std::function<bool()> isTraceWanted)
{
    m_portNames = std::move(portNames);
    m_startFolder = startFolder;
    m_isTraceWanted = std::move(isTraceWanted);
}

G2Setup G2::makeSetup() const
{
    G2Setup setup;
    setup.Profile = Config.Profile;
    setup.Model = Config.Model;
    setup.Antenna = Config.CurrentAntenna();
    setup.InstrumentType = Config.Profile.GNSSMode;
    setup.SkipModemSetting = Settings.GPSSkipModemSetting;
    setup.SwitchesBluetoothOff = Settings.BluetoothOff;
    setup.Services = Config.Services;
    const QString ownDemo = m_startFolder + QStringLiteral("/DemoNMEA.txt");
    setup.DemoFile = QFile::exists(ownDemo) ? ownDemo : QStringLiteral(":/gnss/DemoNMEA.txt");
    setup.TraceFile = m_startFolder + QStringLiteral("/TraceGPS.txt");
    setup.IsTraceWanted = m_isTraceWanted;
    setup.PortNames = Config.Profile.Devices.lookup(m_portNames);
    setup.Clock = Clock;
    return setup;
}

bool G2::Connect()
{
    Disconnect();
    const auto refuse = [this](const QString &why) {
        emit notified(CLoadStr(text::GnssReceiver), why);
        return false;
    };
    const quint32 modelCode = Config.Profile.GNSSModel;
    if (!Config.LoadCurrentModel())
        return refuse(CLoadStr(text::ModelUnknown).arg(modelCode, 0, 16));
    if (!m_factory.canMake(modelCode))
        return refuse(CLoadStr(text::ModelNotDriven).arg(Config.Model.Maker, Config.Model.Name));
    if (!m_host.ApplyProjectSystem())
        return false; // the surveyor has been told why
    BeginProject();
    m_isLossReported = false;
    m_dopKind = Pdop;
    Config.ReportedModel = Config.Model;
    m_receiver = std::make_unique<G2Receiver>(m_factory.CreateDriver(makeSetup()));
    connect(m_receiver.get(), &G2Receiver::dataPublished, this, &G2::onNewData);
    connect(m_receiver.get(), &G2Receiver::stateChanged, this, &G2::onState);
    connect(m_receiver.get(), &G2Receiver::reported, this, &G2::onReport);
    connect(m_receiver.get(), &G2Receiver::finished, this, &G2::onFinished);
    connect(m_receiver.get(), &G2Receiver::noted, this, [this](const QString &line) { m_host.WriteLine(line); });
    connect(m_receiver.get(), &G2Receiver::progressed, this, [this](int request, const QString &text) {
        if (request == m_taskRequest)
            emit taskProgressed(text);
    });
    m_isConnecting = true;
    return StartTask(g2tasks::connectReceiver());
}

void G2::BeginProject()
{
    m_isConversionChecked = false;
    m_lastReferenceCheck = {-1, -1};
    m_lastTrackPoint.reset();
}

void G2::Disconnect()
{
    if (!m_receiver)
        return;
    m_receiver.reset();
    Config.ReportedAntenna.reset();
    Config.ReportedModel.reset();
    StaticInitOff = true;
    m_isConnected = m_isConnecting = m_isMeasuring = m_isRecording = false;
    m_task.reset();
    if (std::exchange(m_taskRequest, 0)) // its caller waits for the signal
        emit taskFinished(false, {});
    emit driverChanged(DriverState());
    emit refreshed();
}

bool G2::StartTask(G2Task task)
{
    if (!m_receiver || m_taskRequest)
        return false;
    emit taskStarted(task.title, task.text);
    m_taskRequest = m_receiver->Request(std::move(task.operation));
    m_task = std::move(task);
    return true;
}

void G2::CancelTask()
{
    if (m_receiver && m_taskRequest)
        m_receiver->Cancel(m_taskRequest);
}

void G2::Request(G2Receiver::Operation operation)
{
    if (m_receiver)
        m_receiver->Request(std::move(operation));
}

void G2::ProfileChanged()
{
    Request([setup = makeSetup()](G2Base &driver) mutable {
        const bool isAntennaChanged = setup.Profile.Antenna != driver.Setup().Profile.Antenna;
        if (!isAntennaChanged) // keep what the receiver may have reported since this request was made
            setup.Antenna = driver.Setup().Antenna;
        driver.SetSetup(setup);
        const G2Verdict verdict = isAntennaChanged && driver.IsConnected() ? driver.SendAntenna() : G2Verdict::Accepted;
        if (verdict == G2Verdict::Refused || verdict == G2Verdict::NoAnswer)
            driver.Notify(CLoadStr(text::AntennaTitle), CLoadStr(text::AntennaNotTaken));
        return verdict;
    });
}

void G2::SendAntenna()
{
    const auto send = [setup = makeSetup()](G2Base &driver) {
        driver.SetSetup(setup);
        return driver.SendAntenna();
    };
    if (!IsReceiverResponding()
        || !StartTask(
            {CLoadStr(text::AntennaTitle), CLoadStr(text::SendingAntenna), CLoadStr(text::AntennaRefused), send}))
        ProfileChanged();
}

void G2::SetModemNtripTarget(const QString &mountpoint, int format, bool sendPosition)
{
    structNtripG2 &caster = Config.Profile.Ntrip;
    caster.NTRIPCasterMountpoint = mountpoint;
    caster.NTRIPCasterFormat = Config.Profile.CorrectionMsg = format; // most drivers start the rover with CorrectionMsg
    caster.NTRIPCasterNMEA = sendPosition;
    m_host.SaveSettings();
    ProfileChanged();
}

void G2::onReport(const G2Report &report)
{
    if (const auto *notice = std::get_if<G2Notice>(&report)) {
        emit notified(notice->title, notice->text);
    } else if (const auto *antenna = std::get_if<G2Antenna>(&report)) {
        Config.ReportedAntenna = *antenna;
    } else if (const auto *line = std::get_if<G2TerminalLine>(&report)) {
        emit terminalLine(line->bytes);
    } else if (const auto *change = std::get_if<G2ModelChange>(&report)) {
        (*change)(*Config.ReportedModel);
        Config.SetModel(Config.Model.ModelCode);
    } else if (std::holds_alternative<G2Beep>(report)) {
        m_host.PlaySoundEvent(warningSound);
    } else {
        std::get<G2ProfileChange>(report)(Config.Profile);
        m_host.SaveSettings();
    }
}

void G2::onFinished(const G2Result &result)
{
    if (result.Request != m_taskRequest) // nobody waits for its outcome
        return;
    m_taskRequest = 0;
    const G2Task task = *std::exchange(m_task, std::nullopt);
    const bool isDone = isAccepted(result.Verdict);
    const QString message = isDone || result.Verdict == G2Verdict::Cancelled ? QString()
        : result.Message.isEmpty()                                           ? task.failure
                                                                             : result.Message;
    if (std::exchange(m_isConnecting, false)) {
        if (isDone)
            onConnected();
        else
            Disconnect();
        emit taskFinished(isDone, message);
        if (!isDone)
            emit connected(false, {});
        return;
    }
    emit taskFinished(isDone, message);
}

void G2::onConnected()
{
    m_isConnected = true;
    if (const int baud = DriverState().FoundBaud; baud && baud != Config.Profile.ReceiverPort.Baud) {
        Config.Profile.ReceiverPort.Baud = baud;
        m_host.SaveSettings();
    }
    G2ConnectionOffers offers;
    const InstrumentKind mode = Config.Profile.GNSSMode;
    offers.rawLogging = Settings.GPSPromptRawLogging && Config.Model.RawFormats;
    if (mode == InstrumentKind::GnssRover) {
        const int solution = m_receiver->GetDataSnapshot().Position.SolutionType;
        // The handheld's own internet link ended with the last connection, even if the receiver still has a solution
        // from it.
        const bool hasCorrections = (solution == SOLUTION_FLOAT || solution == SOLUTION_FIXED)
            && Settings.GPSSkipModemSetting && Config.Profile.CorrectionMode != LinkInternet;
        if (hasCorrections)
            Request([](G2Base &driver) {
                driver.SetLinkState(LinkIsFoundWorking);
                return G2Verdict::Accepted;
            });
        offers.correctionLink = !Config.Model.has(Trait::PlainNmea) && !Config.Model.has(Trait::OmniStar)
            && !hasCorrections && DriverState().SupportsLinkSettings;
    }
    offers.baseSetup = mode == InstrumentKind::GnssReference && Settings.ShowGPSRefSetup;
    emit refreshed();
    emit connected(true, offers);
}

void G2::onState(const G2DriverState &state)
{
    if (state.PortLost && m_isConnected && !std::exchange(m_isLossReported, true)) {
        SetRecording(false);
        emit notified(CLoadStr(text::GnssReceiver), CLoadStr(text::ConnectionLost));
    }
    emit driverChanged(state);
    emit refreshed();
}

bool G2::IsReceiverResponding() const { return m_isConnected && DriverState().Responding; }

std::optional<G2Data> G2::GetDataCopy() const
{
    if (!m_receiver)
        return std::nullopt;
    return m_receiver->GetDataSnapshot();
}

G2DriverState G2::DriverState() const
{
    if (m_receiver)
        return m_receiver->State();
    G2DriverState none;
    none.Responding = false;
    return none;
}

void G2::SetBaseTransmission(BaseTransmission work)
{
    if (std::exchange(m_baseTransmission, work) != work)
        emit refreshed();
}

// ---- New positions

ProjectPositions::ProjectPoint G2::placeOf(const G2Data &data) const
{
    const G2DataPosGeod &geodetic = data.Position.Geodetic;
    return positionsOf(m_host).toProject(geodetic.Latitude, geodetic.Longitude, geodetic.Height);
}

void G2::onNewData(G2Data data)
{
    if (!m_isConnected || data.UpdateKind != 1)
        return;
    followAntenna(data.Position);
    const bool hasPosition = data.Position.SolutionType > SOLUTION_NONE;
    if (DriverState().LinkState && !checkReferenceStation(data))
        emit notified(CLoadStr(text::ReferenceStation),
            CLoadStr(text::WrongReferenceStation).arg(m_lastReferenceCheck.second).arg(m_lastReferenceCheck.first),
            true);
    const auto place = placeOf(data);
    if (hasPosition && m_host.Converter() && !std::exchange(m_isConversionChecked, true)
        && place.result == PositionFailed)
        emit notified(CLoadStr(text::GnssPosition), place.error);
    m_isOutsideSystem = hasPosition && place.result == PositionOutsideRange;
    const bool isPlaced = hasPosition && place.result != PositionFailed;
    if (isPlaced)
        completeTrack(data.Position);
    emit newData(data);
    if (m_isRecording)
        recordWhenDue(data);
    if (isPlaced && m_followsPosition)
        emit panned(place.point);
    emit refreshed();
}

/// Reduces the position with the current antenna height. The driver may have used the previous one, but the point is
/// stored with the current height, and its elevation must match.
void G2::followAntenna(G2DataPosition &position) const
{
    if (position.SolutionType <= SOLUTION_NONE)
        return;
    const double height = Config.GetAntennaHeight(position.AntennaHeightType);
    position.Geodetic.Height += position.AntennaHeight - height;
    position.AntennaHeight = height;
}

/// Returns false if the corrections come from another station than the profile asks for. While the same mismatch lasts,
/// later calls return true, so that the surveyor is told once.
bool G2::checkReferenceStation(const G2Data &data)
{
    const QString &text = data.Correction.ReferenceId;
    if (Config.Profile.GNSSMode != InstrumentKind::GnssRover || Config.Profile.CorrectionMode == LinkNone
        || text.isEmpty() || Config.Model.has(Trait::StarFire))
        return true;
    const std::pair stations(Config.Profile.Reference.ReferenceID, stationNumber(text));
    const bool isRight = stations.first == -1 || stations.first == stations.second || stations == m_lastReferenceCheck;
    m_lastReferenceCheck = stations;
    return isRight;
}

/// Computes speed and course from the previous position if the receiver reports neither.
void G2::completeTrack(G2DataPosition &position)
{
    if (position.Speed != unknownSpeed || position.Course != unknownSpeed)
        return;
    const G2DataPosGeod &geodetic = position.Geodetic;
    const GeodeticPosition here = geodeticAt(geodetic.Latitude, geodetic.Longitude, geodetic.Height);
    const qint64 now = m_clock.elapsed();
    position.Speed = position.Course = 0;
    if (m_lastTrackPoint && now > m_lastTrackPoint->second) {
        const GeodeticPosition &last = m_lastTrackPoint->first;
        const double east = std::remainder(here.longitude - last.longitude, 360) * std::cos(degToRad(here.latitude));
        position.Course = normang(cogo_radToDeg(std::atan2(east, here.latitude - last.latitude)));
        position.Speed = metresBetween(last, here) / ((now - m_lastTrackPoint->second) * 0.001);
    }
    m_lastTrackPoint = {here, now};
}

// ---- Status fields

int G2::GetSolutionStatus() const
{
    if (!IsReceiverResponding())
        return SOLUTION_UNAVAILABLE;
    G2Data data = m_receiver->GetDataSnapshot();
    const bool isService = Config.Model.has(Trait::ServiceOutlastsCorrections);
    data.ApplyCorrectionAgeLimit(
        Config.Profile.activeTolerance().Solution, Settings.GPSRealTimeMaxAge, isService, isService);
    return data.Position.SolutionType;
}

QString G2::GetSolutionStatusText() const
{
    if (!m_isConnected)
        return {};
    const int solution = GetSolutionStatus();
    if (solution > SOLUTION_NONE && Config.Profile.GNSSMode == InstrumentKind::GnssReference)
        return CLoadStr(m_baseTransmission == BaseTransmission::Silent ? text::BaseIsSilent : text::BaseSolution);
    return GetSolutionText(solution, Config.Model);
}

bool G2::IsMeasureAllowed() const
{
    return !m_isConnected || m_receiver->GetDataSnapshot().Position.SolutionType >= SOLUTION_AUTONOMOUS;
}

QString G2::FormatSatelliteCount() const
{
    return QString::number(m_isConnected ? m_receiver->GetDataSnapshot().Satellites.SatellitesUsed : 0);
}

QString G2::GetDopText()
{
    if (!m_isConnected)
        return CLoadStr(text::NoDop);
    const G2DataSatelliteList satellites = m_receiver->GetDataSnapshot().Satellites;
    const std::pair<const char *, double> kinds[DopKindCount]
        = {{"PDOP", satellites.PDOP}, {"HDOP", satellites.HDOP}, {"VDOP", satellites.VDOP}};
    for (int tried = 0; tried < DopKindCount; ++tried, NextDopKind()) {
        const auto &[name, value] = kinds[m_dopKind];
        if (value > 0)
            return QString::asprintf("%s\n%.*f", name, value < 10 ? 1 : 0, value);
    }
    return CLoadStr(text::NoDop);
}

bool G2::RequirePosition()
{
    const auto data = GetDataCopy();
    if (data && data->Position.SolutionType > SOLUTION_NONE)
        return true;
    emit notified(CLoadStr(text::PositionRequired), CLoadStr(text::NoPositionToSend));
    return false;
}

void G2::OnStatusButton()
{
    const qint64 now = m_clock.elapsed();
    const bool isDouble = m_lastStatusPressMs && now - *m_lastStatusPressMs < doublePressMs;
    m_lastStatusPressMs = now;
    m_followsPosition = isDouble;
    if (!isDouble) {
        panToPosition();
        emit trackCleared();
    }
    emit refreshed();
}

void G2::panToPosition()
{
    const auto data = GetDataCopy();
    if (!data || data->Position.SolutionType <= SOLUTION_NONE)
        return;
    if (const auto place = placeOf(*data); place.result != PositionFailed)
        emit panned(place.point);
}

// ---- Measuring

void G2::QueryLink()
{
    constexpr int fromBase = LinkDevice | LinkRadio | LinkModem | LinkInternet;
    if (Config.Profile.GNSSMode == InstrumentKind::GnssRover && Config.Profile.CorrectionMode & fromBase)
        Request([](G2Base &driver) { return driver.QueryLinkStatus(); });
}

void G2::StartRecording()
{
    m_gate.ForgetLastPoint();
    m_recordingSinceMs = EpochClock::nowMs();
    m_holdReportedMs.reset();
    SetRecording(true);
}

void G2::SetRecording(bool on)
{
    m_isRecording = m_isMeasuring = on;
    emit refreshed();
}

void G2::SetMeasuring(bool on) { m_isMeasuring = on; }

ToGrid G2::Conversion() const
{
    return [converter = m_host.Converter()](double latitude, double longitude, double height) {
        return converter ? converter->toGrid(latitude, longitude, height) : GridPosition();
    };
}

EpochConditions G2::Conditions() const
{
    const structProfileG2 &profile = Config.Profile;
    EpochConditions conditions;
    conditions.largestCorrectionAge = Settings.GPSRealTimeMaxAge;
    conditions.referenceId = profile.Reference.ReferenceID;
    conditions.isReference = profile.GNSSMode == InstrumentKind::GnssReference;
    if (Config.Model.LinkModes & LinkLBand)
        conditions.serviceStations.assign(profile.OmniStar.Omnistar.begin(), profile.OmniStar.Omnistar.end());
    const G2DriverState driver = DriverState();
    conditions.isLogging = driver.LoggingState == LoggingOn;
    conditions.logFile = driver.CurrentLogFile;
    conditions.nowMs = m_clock.elapsed();
    return conditions;
}

void G2::recordWhenDue(const G2Data &data)
{
    if (!data.Position.IsMeasuredSince(m_recordingSinceMs))
        return;
    m_gate.SetAutoRecordParameters(Config.Profile.activeTolerance(), Config.Profile.AutoRecord);
    const EpochConditions conditions = Conditions();
    const AutoRecordGate::Decision decision = m_gate.CheckAutoRecord(data, conditions, Conversion());
    if (decision.records) {
        emit recordDue(data);
    } else if (decision.isHeld && (!m_holdReportedMs || conditions.nowMs - *m_holdReportedMs >= heldAgainMs)) {
        m_holdReportedMs = conditions.nowMs;
        emit recordingHeld(decision.message);
    }
}
