#include "gnss/drivers/altus/g2altus.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_drivers.h"
#include <QScopedValueRollback>

namespace {

constexpr double unknownHeight = std::numeric_limits<double>::quiet_NaN();
constexpr int settlingMs = 2000;
constexpr quint32 startSeconds = 20; // after it was switched on; until then the engine takes no settings

/// Returns whether the antenna has a type code. The engine can only have a calibration for such an antenna.
bool hasTypeCode(const G2Antenna &antenna)
{
    const QString code = antenna.NgsRecord.left(20).trimmed();
    return !code.isEmpty() && code != QLatin1String("USER_DEFINED");
}

} // namespace

G2Altus::G2Altus(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.framing = FRAMING_TEXT_AT_BLOCK,
            .separators = ",",
            .syncQuery = {"getReceiverCapabilities"},
            .stopOutput = {"setSBFOutput, Stream5, none, none, off", "setSBFOutput, Stream6, none, none, off"},
            .memory = {"lstDiskInfo, DSK1"},
            .resetRtk = {"exeResetNavFilter, all", "getSatelliteTracking"},
            .supportedSystems = SYSTEM_GLONASS}),
      m_subtractedAntennaHeight(unknownHeight)
{
}

G2Verdict G2Altus::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    if (std::exchange(m_isUhfOpen, false))
        leavePort("COM2");
    m_replies.beginReply();
    return G2Commanded::Transmit(line, retryPolicy);
}

G2Verdict G2Altus::Identify()
{
    Pause(settlingMs);
    if (!isAccepted(StopOutput())) { // the port may have been left bridged
        SendToDevice(CommandText("%s\r\n", AltusReplies::commandModeSequence).waiting(1));
        SendLine(CommandText("setDataInOut, COM3, CMD, SBF+NMEA").waiting(1));
    }
    return Send("getReceiverCapabilities");
}

G2Verdict G2Altus::waitForStart()
{
    const G2Verdict verdict = SendLine(CommandText("exeSBFOnce, COM3, ReceiverStatus").waiting(-1, 10));
    if (isAccepted(verdict) && Pause(settlingMs) && m_receiverUptime < startSeconds) {
        Progress(CLoadStr(text::ReceiverIsStarting));
        Pause(int(startSeconds - m_receiverUptime) * 1000);
        Progress(CLoadStr(text::InitialisingReceiver));
    }
    return verdict;
}

G2Verdict G2Altus::Initialise()
{
    const QScopedValueRollback initialising(m_isInitialising, true);
    return G2Steps(waitForStart()).then([this] {
        SendAll({"setCOMSettings, COM1, baud2400, bits8, No, bit1, none",
            "setNMEAOutput, Stream1+Stream2+Stream3+Stream4+Stream5+Stream6+Stream7+Stream9+Stream10, none, none, off",
            "setSBFOutput, Stream1+Stream2+Stream3+Stream4+Stream5+Stream6+Stream8+Stream9+Stream10, none, none, off",
            "setDatainOut, COM1, CMD, SBF", "setDataInOut, COM3, CMD, SBF+NMEA"});
        StopOutput();
        SendAll({"setGeodeticDatum, WGS84", "setSatelliteUsage, GPS+GLONASS+GALILEO", "setGeoidUndulation, manual, 0.0",
            "setNMEATalkerID, GN", "SetSmoothingInterval, all, 0, 0", "lstInternalFile, LBAS1Access"});
        offerPreciseService();
        if (!isAccepted(Send("setDiffCorrMaxAge, 120, 20, 360, 600")))
            Send("setDiffCorrUsage, LowLatency, 20, auto, 0, off");
        G2Steps steps(UpdateRoverModes("StandAlone+DGPS"));
        steps.count(SetConstellations(m_state.SupportedConstellations));
        steps.count(SetAntenna());
        return G2Verdict(steps.count(SetPositionMode()));
    });
}

void G2Altus::offerPreciseService()
{
    if (m_replies.hasServiceAccess)
        ReportModel([](ReceiverModelRecord &model) { model.LinkModes |= LinkPrecise; });
}

G2Verdict G2Altus::Shutdown(bool) { return m_isUhfOpen ? G2Verdict::Accepted : StopOutput(); }

G2Verdict G2Altus::SetAntenna()
{
    return m_isInitialising ? sendAntenna() : WithOutputStopped([this] { return sendAntenna(); });
}

/// Sends the antenna, then asks whether the engine has a calibration for its type, and sends the height again. With a
/// calibration, the engine needs the height of the reference point, otherwise that of the phase centre.
G2Verdict G2Altus::sendAntenna()
{
    m_antennaFromReceiver = false;
    const QString type = antennaType();
    const G2Verdict sent = sendAntennaHeight(type);
    if (!isAccepted(sent) || !Setup().Antenna || !hasTypeCode(*Setup().Antenna))
        return sent;
    m_subtractedAntennaHeight
        = unknownHeight; // until the answer it is not known which of the two heights the engine needs
    const G2Verdict listed = SendLine(CommandText("lstAntennaInfo, Main").waiting(60));
    if (!isAccepted(listed))
        return listed;
    Pause(settlingMs);
    m_antennaFromReceiver = m_replies.receiverAntennaName == type.toLatin1() && m_replies.antennaOffsets.size() == 2;
    if (m_antennaFromReceiver) {
        G2Antenna antenna = *Setup().Antenna;
        antenna.PhaseCentreL1 = m_replies.antennaOffsets[0];
        antenna.PhaseCentreL2 = m_replies.antennaOffsets[1];
        ReportAntenna(antenna);
    }
    return sendAntennaHeight(type);
}

G2Verdict G2Altus::sendAntennaHeight(const QString &type)
{
    const double height
        = Setup().GetAntennaHeight(m_antennaFromReceiver ? HeightToReferencePoint : HeightToPhaseCentre);
    const char *serialNumber = type == QLatin1String(builtInAntenna) ? "APS-3" : "Unknown";
    const G2Verdict verdict
        = Send("setAntennaOffset, MAIN, 0.0000, 0.0000, %.4f, \"%s\", %s", height, type, serialNumber);
    if (verdict != G2Verdict::Refused)
        m_subtractedAntennaHeight = isAccepted(verdict) ? PhaseCentreHeight() : unknownHeight;
    return verdict;
}

G2Verdict G2Altus::SetElevationMask(int degrees)
{
    constexpr int highestForTracking = 5;
    return SendAll({{"setElevationMask, PVT,%d", degrees},
        {"setElevationMask, Tracking,%d", std::min(degrees, highestForTracking)}});
}

G2Verdict G2Altus::QueryReceiverInfo()
{
    return WithOutputStopped([this]() -> G2Verdict {
        G2Steps steps(Send("exeSBFOnce, COM3, ReceiverSetup"));
        steps.count(withPowerBoard([this]() -> G2Verdict {
            G2Steps questions;
            for (const char *question : {"#BAFG\n", "#BBFG\n", "#BEFG\n"})
                questions.count(SendToDevice(CommandText(question).waiting(1)));
            return questions;
        }));
        PublishData(false);
        return steps;
    });
}

G2Verdict G2Altus::RequestSatellites()
{
    constexpr int sentencesTakeMs = 1000; // the sentences arrive after the answer
    m_satellites.begin(m_state.SelectedConstellations & SYSTEM_GLONASS);
    return WithOutputStopped([this] {
        const G2Verdict verdict = SendAll({"exeNMEAOnce, COM3, GSA", "exeNMEAOnce, COM3, GSV"});
        const auto isComplete = [this] { return m_satellites.isComplete(); };
        if (isAccepted(verdict) && !WaitUntil(isComplete, sentencesTakeMs) && !IsCancelled()) {
            m_satellites.show(WorkingData.Satellites);
            PublishData(false);
        }
        return verdict;
    });
}

G2Verdict G2Altus::StartOutput()
{
    if (m_isUhfOpen)
        return G2Verdict::Accepted;
    const G2Verdict verdict = SendAll({"setSBFOutput, Stream5, COM3, PVTGeodetic+PosCovGeodetic+PosCart+EndOfPVT, sec1",
        "setSBFOutput, Stream6, COM3, BaseStation+DiffCorrIn, Onchange"});
    Send("setSBFOutput, Stream6, COM3, +LBandTrackerStatus+LBAS1DecoderStatus, Onchange");
    return verdict;
}

G2Verdict G2Altus::sendConstellations(int systems)
{
    return Send("setSatelliteTracking, %s", systems & SYSTEM_GLONASS ? "all" : "GPS+GALILEO+SBAS");
}

G2Verdict G2Altus::SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed seed)
{
    if (seed != G2Seed::Position)
        return Send("exePPPSetSeedGeod, 0.000000000,0.000000000, 0.0000");
    if (!position)
        return G2Verdict::Refused;
    return Send("exePPPSetSeedGeod, %.9f, %.9f, %.4f", position->Latitude, position->Longitude, position->Height);
}

G2Verdict G2Altus::ResetRtkEngine()
{
    const G2Verdict asked = G2Commanded::ResetRtkEngine();
    if (!isAccepted(asked) || m_replies.trackingList.isEmpty())
        return asked;
    const G2Verdict stopped = Send("setSatelliteTracking, none");
    if (stopped == G2Verdict::Refused)
        return stopped;
    return both(stopped, Restore([this] { return Send("setSatelliteTracking, %s", m_replies.trackingList); }));
}

G2Verdict G2Altus::UpdateRoverModes(const QByteArray &add, const QByteArray &remove)
{
    G2Steps steps(Send("getPVTMode"));
    const QByteArray before = m_replies.roverModes.toLower();
    QByteArray modes = before;
    for (const QByteArray &mode : add.toLower().split('+'))
        if (!modes.contains(mode))
            modes += '+' + mode;
    for (const QByteArray &mode : remove.toLower().split('+'))
        if (!mode.isEmpty())
            modes.replace(QByteArray('+' + mode), "");
    if (isAccepted(steps) && modes != before)
        Send("setPVTMode, Rover, %s", modes);
    return Send("getPVTMode");
}

Reply G2Altus::parseBlock(const QByteArray &block)
{
    const std::optional<int> number = sbf::numberOf(block);
    if (!number)
        return DropDamaged();
    if (std::optional<ReportedPosition> position = m_epoch.read(*number, block, WorkingData)) {
        position->subtractedAntennaHeight = m_subtractedAntennaHeight;
        PublishPosition(*position);
    } else if (number == sbf::ReceiverStatus) {
        m_receiverUptime = sbf::uptimeSeconds(block).value_or(m_receiverUptime);
        return acceptedIf(LastCommand.contains("ReceiverStatus"));
    } else if (number == sbf::PVTSatCartesian) {
        m_satellites.setUsed(sbf::usedSatellites(block));
    } else {
        sbf::readStatus(*number, block, WorkingData);
    }
    return Reply::None;
}

Reply G2Altus::ParseMessage(const QByteArray &message)
{
    if (sbf::isBlock(message))
        return parseBlock(message);
    if (message.startsWith("$G")) {
        if (!ValidateMessageChecksum(message))
            return DropDamaged();
        if (m_satellites.read(MessageFields(message), WorkingData.Satellites) == SatelliteSentences::ListIsComplete)
            PublishData(false);
        return Reply::None;
    }
    return m_replies.read(LastCommand, message, m_state.LBandConfig, m_state.Files);
}
