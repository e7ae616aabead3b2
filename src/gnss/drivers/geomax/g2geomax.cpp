// Connection, settings and logging.
#include "gnss/drivers/geomax/g2geomax.h"

#include "foundation/text.h"
#include "text_gnss_base.h"
#include "text_gnss_keyword.h"

namespace {

enum RecordStatus { NameExists = 208, FirstState = 501, Recording = 502, Starting = 503, CannotWrite = 508 };

bool isRecording(int status) { return status == Recording || status == 505; }
bool isStarting(int status) { return status == Starting || status == 506; }
bool isIdle(int status) { return status == 501 || status == 504 || status == 507 || status == CannotWrite; }

QString recordFailure(int status)
{
    switch (status) {
    case NameExists:
        return CLoadStr(text::RecordNameExists);
    case 501:
        return CLoadStr(text::RecordStatus501);
    case 504:
        return CLoadStr(text::RecordStatus504);
    case 507:
        return CLoadStr(text::RecordStatus507);
    case CannotWrite:
        return CLoadStr(text::RecordStatus508);
    }
    return CLoadStr(text::RecordNotStarted);
}

} // namespace

G2Geomax::G2Geomax(G2Setup setup)
    : G2Commanded(setup,
        {.framing = FRAMING_OEM_BINARY_TEXT2,
            .terminators = "\r\n",
            .separators = ",|",
            .syncQuery = {"GET,DEVICE.SYS_MODE"},
            .receiverInfo = {"GETALL"},
            .satellites = {"LOG,GSV,ONCE"},
            .stopOutput = {CommandText("UNLOGALL").waiting(3)},
            .resetRtk = {"SET,GPS.RTKRESET"},
            .powerOff = {"SET,DEVICE.POWEROFF"},
            .trackedSystems = SYSTEM_GPS | SYSTEM_GLONASS,
            .supportedSystems = SYSTEM_GLONASS | SYSTEM_SBAS,
            .linkInfo = isZenith(setup) ? 0xF7 : 0x66})
{
}

bool G2Geomax::isCorrectedRover() const
{
    return Profile().CorrectionMode != LinkNone && Profile().GNSSMode == InstrumentKind::GnssRover;
}

double G2Geomax::antennaHeight() const
{
    return Setup().GetAntennaHeight(isZenith() ? HeightToReferencePoint : HeightToPhaseCentre);
}

/// Sends commands without waiting for their replies. Each reply names its command, so no other command takes it for its
/// own.
void G2Geomax::SendWithoutWaiting(std::initializer_list<CommandText> commands)
{
    for (const CommandText &command : commands)
        if (std::optional<MarkedBytes> line = Build(command))
            SendRaw(line->plain("\r\n"));
}

G2Verdict G2Geomax::Identify()
{
    if (isAccepted(Send("\r\nSET,DEVICE.CUR_LANGUAGE,ENGLISH")))
        return G2Verdict::Accepted;
    return SendToDevice("SET,DEVICE.CUR_LANGUAGE,ENGLISH\r\n");
}

G2Verdict G2Geomax::Initialise()
{
    StopOutput();
    warnIfBaseStopped();
    SendWithoutWaiting({"SET,DEVICE.STOPBASE", "SET,GPS.BASE.AUTO_BASE,NO"});
    Send("SET,GPS.BASE.PDOP_THRESHOLD,99.0");
    SendWithoutWaiting({"SET,DEVICE.CUR_DATALINK,NO_DATALINK"});
    SendAll({"SET,DEVICE.RECORD.PDOP_THRESHOLD,99.0", "SET,DEVICE.RTK.RECORD_RAW,NO", "SET,NETWORK.AUTO_CONNECT,NO"});
    SendWithoutWaiting({"SET,GPS.RTKTIMEOUT,60", "SET,NETWORK.UPLOADGGA,0"});
    Send("SET,NETWORK.RESET");
    QueryReceiverInfo();
    SetAntenna();
    ApplyElevationMask();
    if (IsBase())
        ReportModel([](ReceiverModelRecord &model) { model.CorrectionFormats &= ~FormatRtcm2; });
    return G2Verdict::Accepted;
}

/// Tells the surveyor if the receiver is working as a base. The settings that follow end this work, so the base must be
/// started again.
void G2Geomax::warnIfBaseStopped()
{
    m_isInBaseMode = false;
    if (!IsBase() || !isAccepted(Send("GET,DEVICE.SYS_MODE")) || !m_isInBaseMode)
        return;
    Notify(CLoadStr(text::KindBase), CLoadStr(text::BaseEndedByConnecting));
    // So that the next connection does not report it again.
    m_state.Measures = isAccepted(Send("SET,DEVICE.SYS_MODE,ROVER"));
}

G2Verdict G2Geomax::SetAntenna()
{
    constexpr int ownAntenna = 175;
    // Millimetres from the reference point to the band from which the receiver measures.
    constexpr double bandHeight = 70.4;
    const G2Verdict verdict = Send("SET,DEVICE.ANT_HEIGHT,%.0f", antennaHeight() * 1000);
    const std::optional<G2Antenna> &antenna = Setup().Antenna;
    const G2AntennaOffset *point = antenna ? antenna->GetOffsetAt(Profile().Antenna.AntModelOffset) : nullptr;
    if (!isAccepted(verdict) || !point)
        return verdict;
    const bool isOwn = antenna->Id == ownAntenna;
    SendWithoutWaiting({isOwn ? "SET,ANTENNA.TYPE,GMXZENITH" : "SET,ANTENNA.TYPE,USER"});
    if (isOwn && antenna->PhaseCentreL1 == 0) // no dimensions were entered, so the receiver keeps its own calibration
        return verdict;
    SendWithoutWaiting(
        {{"SET,ANTENNA.HL2,%.0f", ((isOwn ? antenna->PhaseCentreL2 : antenna->PhaseCentreL1) - bandHeight) * 10},
            {"SET,ANTENNA.R,%.0f", point->Horizontal * 10}, "SET,ANTENNA.H,711",
            {"SET,ANTENNA.HL1,%.0f", (antenna->PhaseCentreL1 - bandHeight) * 10}});
    return verdict;
}

G2Verdict G2Geomax::SetElevationMask(int degrees)
{
    SendWithoutWaiting({{"SET,GPS.ELE_MASK,%d", degrees}});
    return G2Verdict::Accepted;
}

G2Verdict G2Geomax::QueryLinkStatus()
{
    constexpr int callsAQuery = 26;
    if (m_nextStationQuery)
        m_nextStationQuery = Deadline::timeout(Setup().Clock, 0);
    const bool isDue = std::exchange(m_linkQueryCount, (m_linkQueryCount + 1) % callsAQuery) == 0;
    return isDue ? Send("GET,GPS.REFSTATION.ANTENNA_TYPE") : G2Verdict::Accepted;
}

/// Only the messages that are needed for a position decide about the verdict.
G2Verdict G2Geomax::StartOutput()
{
    G2Steps steps;
    if (isZenith()) {
        steps.count(Send("LOG,BESTPOSB,ONTIME,1HZ"));
        SendWithoutWaiting({"LOG,GEVCV,ONTIME,1S"});
    } else {
        if (isCorrectedRover())
            SendWithoutWaiting({"LOG,GEREF,ONTIME,10S"});
        steps.count(SendAll({"LOG,GGA,ONTIME,1HZ", "LOG,ZDA,ONTIME,1HZ", "LOG,GST,ONTIME,1HZ"}));
    }
    SendAll({CommandText("LOG,GSA,ONTIME,1HZ").waiting(1), CommandText("LOG,VTG,ONTIME,1HZ").waiting(1)});
    m_isOutputOn = true;
    return steps;
}

/// A Zenith reports its reference station only when asked.
void G2Geomax::DoDeferredWork()
{
    if (!m_isOutputOn || !m_nextStationQuery || !m_nextStationQuery->hasExpired())
        return;
    const bool hasBase = WorkingData.Position.SolutionType & (SOLUTION_DGPS | SOLUTION_FLOAT | SOLUTION_FIXED)
        && WorkingData.Correction.ReceivedCount > 4;
    if (hasBase)
        SendWithoutWaiting({"LOG,REFSTATIONB,ONCE"});
    m_nextStationQuery = Deadline::timeout(Setup().Clock, hasBase ? 10000 : 5000);
}

G2Verdict G2Geomax::sendConstellations(int systems)
{
    const auto state = [systems](int system) { return systems & system ? "ENABLE" : "DISABLE"; };
    return SendAll({{"SET,GPS.SBAS,%s", state(SYSTEM_SBAS)}, {"SET,GPS.GLONASS,%s", state(SYSTEM_GLONASS)},
        {"SET,GPS.BEIDOU,%s", state(SYSTEM_BDS)}});
}

G2Verdict G2Geomax::QueryConstellations(int &systems)
{
    m_constellationFlags = 0;
    const G2Verdict verdict = SendAll({"GET,GPS.GLONASS", "GET,GPS.BEIDOU", "GET,GPS.SBAS"});
    systems = m_constellationFlags;
    return verdict;
}

/// Some receivers do not answer this command, so silence counts as accepted.
G2Verdict G2Geomax::ResetRtkEngine()
{
    const G2Verdict verdict = G2Commanded::ResetRtkEngine();
    return verdict == G2Verdict::NoAnswer ? G2Verdict::Accepted : verdict;
}

G2Verdict G2Geomax::GetCurrentLogFile(QString &name)
{
    m_recordStatus = -1;
    const G2Verdict verdict = Send("GET,DEVICE.RECORD.STATUS");
    if (isRecording(m_recordStatus) && m_currentLogName.isEmpty())
        m_currentLogName = QStringLiteral("*unknown*");
    else if (isIdle(m_recordStatus)) // logging may have ended by itself
        m_currentLogName.clear();
    name = m_currentLogName;
    return verdict;
}

G2Verdict G2Geomax::FormatStorage()
{
    const G2Verdict verdict = Send("SET,DEVICE.FORMAT");
    if (verdict == G2Verdict::NoAnswer)
        ReportFailure(CLoadStr(text::FormatNotConfirmed));
    return verdict;
}

G2Verdict G2Geomax::StartLogging(const QString &name, int rate, int)
{
    const int ms = LogRateToMilliseconds(rate);
    const CommandText naming("SET,DEVICE.RECORD.POINTNAME,%s", name);
    if (ms == 0 || !Build(naming))
        return G2Verdict::Refused;
    SendAll({naming, {"SET,DEVICE.RECORD.INTERVAL,%d%s", ms < 1000 ? 1000 / ms : ms / 1000, ms < 1000 ? "HZ" : "S"},
        {"SET,DEVICE.RECORD.CUTANGLE,%d", Profile().activeTolerance().SVMask}});
    m_recordStatus = -1;
    G2Steps steps(SendLine(CommandText("SET,DEVICE.RECORD.STARTRECORD").waiting(7)));
    if (m_recordStatus == 107 || m_recordStatus == 110)
        m_recordStatus = CannotWrite;
    if (m_recordStatus < FirstState && m_recordStatus != NameExists)
        steps.count(Send("GET,DEVICE.RECORD.STATUS"));
    const G2Verdict verdict = isStarting(m_recordStatus)
        ? awaitRecording()
        : both(steps, verdictOf(isRecording(m_recordStatus) || m_recordStatus == NameExists));
    m_currentLogName = isAccepted(verdict) ? name : QString();
    if (!isAccepted(verdict)) {
        SendWithoutWaiting({"SET,DEVICE.RECORD.STOPRECORD"});
        ReportFailure(recordFailure(m_recordStatus));
    }
    return verdict;
}

G2Verdict G2Geomax::awaitRecording()
{
    constexpr int maxQueries = 7;
    for (int query = 0; query < maxQueries; ++query) {
        Pause(1000);
        const G2Verdict asked = Send("GET,DEVICE.RECORD.STATUS");
        if (!isAccepted(asked) || m_recordStatus != Starting)
            return both(asked, verdictOf(m_recordStatus == Recording));
    }
    return G2Verdict::Refused;
}

G2Verdict G2Geomax::StopLogging()
{
    const G2Verdict verdict = Send("SET,DEVICE.RECORD.STOPRECORD");
    if (isAccepted(verdict))
        m_currentLogName.clear();
    return verdict;
}

G2Verdict G2Geomax::MarkEvent(G2Event event, const QString &pointName, const QString &)
{
    if (event != G2Event::End)
        return Send(event == G2Event::Begin ? "SET,DEVICE.RECORD.MARKER_START" : "SET,DEVICE.RECORD.MARKER_CANCEL");
    const G2Verdict stopped = Send("SET,DEVICE.RECORD.MARKER_STOP");
    if (pointName.isEmpty())
        return stopped;
    return both(stopped, Send("SET,DEVICE.RECORD.MARKER_INFO,%s", sanitisedText(pointName, ",|;*")));
}
