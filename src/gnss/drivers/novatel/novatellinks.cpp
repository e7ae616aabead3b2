// Correction links, rover and base.
#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/novatel/g2novatel5.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"

namespace {

const char *protocolOf(int format)
{
    return format == FormatRtcm2                         ? "rtcm"
        : format == FormatRtcm3                          ? "rtcmv3"
        : format == FormatCmr || format == FormatCmrPlus ? "cmr"
                                                         : nullptr;
}

/// The logs that a base sends, with their periods.
std::vector<const char *> baseLogs(int format, int rtcm2Content)
{
    if (format == FormatRtcm3)
        return {"rtcm1006 ontime 10", "rtcm1004 ontime 1", "rtcm1012 ontime 1"};
    if (format == FormatCmr)
        return {"cmrobs ontime 1.0", "cmrref ontime 10.0", "cmrdesc ontime 10.0"};
    if (format == FormatCmrPlus)
        return {"cmrobs ontime 1.0", "cmrplus ontime 1.0"};
    std::vector<const char *> logs{"rtcm3 ontime 15.0", "rtcm22 ontime 15.0"};
    if (rtcm2Content & OemRtcm2Code)
        logs.push_back("rtcm1 ontime 1.0");
    if (rtcm2Content & OemRtcm2Phase)
        logs.push_back("rtcm1819 ontime 1.0");
    return logs;
}

} // namespace

G2Verdict G2Novatel5::setUpLink(const G2LinkRequest &request)
{
    if (m_path == Path::Packet)
        m_correctionPortName = "com2";
    G2Steps steps(m_path == Path::Packet ? setUpControllerLink(request)
            : m_path == Path::Modem      ? setUpModemLink()
                                         : setUpPlainLink(request));
    return Profile().CorrectionMode == LinkNone ? steps : steps.then([&] { return StartRoverOrBase(request); });
}

G2Verdict G2Novatel5::setUpModemLink()
{
    const int link = Profile().CorrectionMode;
    if (link != LinkDevice && link != LinkModem)
        return G2Verdict::Accepted;
    m_correctionPortName = "com2";
    G2Steps steps(
        SendModemPacket(ModemPacketCorrectionInput, QByteArray(1, link == LinkModem ? FromModem : FromExternalPort)));
    return link == LinkModem ? steps.then([this] { return ModemSetup(); }) : steps;
}

G2Verdict G2Novatel5::setUpPlainLink(const G2LinkRequest &request)
{
    constexpr const char *portNames[] = {"com1", "com2", "aux", "xcom2", "xcom3"};
    const SerialPortSettings &port = Profile().CorrectionPort;
    const int link = Profile().CorrectionMode;
    if (link == LinkNone)
        return G2Verdict::Accepted;
    if (port.Port >= 0 && port.Port < int(std::size(portNames)))
        m_correctionPortName = portNames[port.Port];
    if (!(link & (LinkDevice | LinkRadio | LinkModem)))
        return G2Verdict::Accepted;
    if (!*m_correctionPortName) // otherwise the commands would change the handheld's own port
        return G2Verdict::Refused;
    if (m_connectedPortName == m_correctionPortName)
        return Refuse(CLoadStr(text::PortIsHandhelds));
    G2Steps steps(SendWhileAccepted({{"com %s %d %s %d %d %s off on", m_correctionPortName, port.Baud, oemParity(port),
                                         port.DataBits, port.StopBits, oemHandshake(port)},
        {"interfacemode %s novatel novatel", m_correctionPortName}}));
    return link == LinkRadio ? steps.then([&] { return tuneRadioBehindPort(request); }) : steps;
}

G2Verdict G2Novatel5::tuneRadioBehindPort(const G2LinkRequest &request)
{
    const int radio = Profile().Radio.RadioModel, channel = Profile().Radio.RadioChannel;
    const char *port = m_correctionPortName;
    Progress(CLoadStr(text::SettingUpRadio));
    if (radio != RadioPdl && radio != RadioRfm && radio != RadioSatelBehindReceiver)
        return G2Verdict::Accepted;
    G2Steps steps(Send("log pass%sa onnew", port));
    const QByteArray prefix = "send " + QByteArray(port) + ' ';
    if (radio != RadioSatelBehindReceiver) // these radios send no readable answer; the timeouts give them time to work
        SendAll({CommandText("sendhex %s 3 2B2B2B", port).waiting(2),
            CommandText("sendhex %s 4 0103%02X%02X", port, channel, 252 - channel).waiting(4),
            CommandText("sendhex %s 3 011EE1", port).waiting(4),
            CommandText("sendhex %s 4 011D00E2", port).waiting(4)});
    else if (request.Task == G2LinkTask::ReadRadio)
        steps.then([&] { return QueryRadioSettingsEx(radio, prefix); });
    else if (request.Task == G2LinkTask::WriteRadio && request.Radio)
        steps.then([&] { return ApplyRadioSettingsEx(radio, prefix, *request.Radio); });
    Restore([&] { return Send("unlog pass%sa", port); });
    return steps;
}

G2Verdict G2Novatel5::closeLink()
{
    if (m_path == Path::Packet)
        return WithReceiverQuiet([this] {
            for (const int packet : {int(PacketLink), int(PacketRadioPower), int(PacketModemPower)})
                sendBytes(packet, {0});
            return G2Verdict::Accepted;
        });
    if (m_path == Path::Plain) // the last command also stops the handheld's logs
        return WithOutputStopped([this] {
            return SendAll({"rtksource none", "psrdiffsource none", "unlogall all_ports"});
        });
    if (Profile().CorrectionMode != LinkModem)
        return G2Verdict::Accepted;
    ModemClose();
    return SendAll({"rtksource auto", "psrdiffsource auto"});
}

G2Verdict G2Novatel5::RequestSourceTable(bool)
{
    const int link = Profile().CorrectionMode;
    if (m_path == Path::Modem)
        return WithOutputStopped([this] { return ModemConnectTcp(); });
    if (m_path == Path::Plain || (link != LinkModem && link != LinkInternet))
        return G2Verdict::Accepted;
    if (link == LinkInternet)
        return RequestInternetSourceTable();
    return WithReceiverQuiet([this]() -> G2Verdict {
        return G2Steps(sendPacket(PacketHangUp)).then([this] { return sendBytes(PacketLink, {0}); }).then([this] {
            return sendCaster(PacketSourceTable, std::nullopt);
        });
    });
}

G2Verdict G2Novatel5::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    if (m_path == Path::Plain)
        return G2Verdict::Accepted;
    if (m_path == Path::Packet)
        return connectControllerMountpoint(mountpoint, sendPosition);
    return WithOutputStopped([&]() -> G2Verdict {
        return G2Steps(ModemConnectNtrip(mountpoint, sendPosition)).then([this] {
            return StartRover(Profile().CorrectionMsg);
        });
    });
}

G2Verdict G2Novatel5::StartRover(int correctionFormat)
{
    if (m_path == Path::Packet && correctionFormat == FormatUnchanged)
        return G2Verdict::Accepted;
    return WithOutputStopped([&] {
        return m_path == Path::Packet ? startControllerRover(controllerRoverLink(), correctionFormat)
                                      : startBoardRover(correctionFormat);
    });
}

G2Verdict G2Novatel5::startBoardRover(int format)
{
    const char *port = m_correctionPortName;
    const bool hasLBand = Setup().is(receiver::ProPakLb), isByService = Profile().CorrectionMode == LinkLBand;
    G2Steps steps(Send("fix none")); // otherwise a former base would continue to report its fixed position
    SendAll({"dgpstimeout 10", "rtktimeout 10", "rtksolution auto", "rtkbaseline unknown", "rtkdynamics dynamic",
        "rtknetwork auto"});
    sendSources(hasLBand && (format == FormatUnchanged || isByService));
    if (hasLBand)
        Send("hpstaticinit disable");
    if (!*port)
        return steps;
    // L-band needs no port, and the port in the profile may be the handheld's.
    if (protocolOf(format) && !isByService)
        steps.count(Send("interfacemode %s %s novatel", port, protocolOf(format)));
    if (m_path == Path::Modem)
        return steps;
    if (Profile().CorrectionMode == LinkModem && Profile().Modem.MobileMode == SourceNtripClient
        && Profile().Ntrip.NTRIPCasterNMEA)
        return steps.count(Send("log %s gpgga ontime 5", port));
    Send("unlog %s gpgga", port);
    return steps;
}

/// If a service is switched off, corrections by radio or cable must still be accepted.
G2Verdict G2Novatel5::sendSources(bool byService)
{
    const auto source = [&](int service) {
        return !byService || !m_state.LBandConfig.PppEnabled || Profile().OmniStar.OmniStarMode & service
            ? "auto \"any\""
            : "none";
    };
    return SendAll({{"rtksource %s", source(OmniStarHp)}, {"psrdiffsource %s", source(OmniStarVbs)}});
}

G2Verdict G2Novatel5::StartBase(double latitude, double longitude, double height, int stationId)
{
    const double antennaHeight = height + PhaseCentreHeight();
    return WithOutputStopped([&]() -> G2Verdict {
        if (m_path == Path::Packet)
            return startControllerBase({latitude, longitude, antennaHeight}, stationId);
        return G2Steps(Send("fix position %.10f %.10f %.3f", latitude, longitude, antennaHeight)).then([&] {
            return startBoardBase(stationId);
        });
    });
}

G2Verdict G2Novatel5::startBoardBase(int stationId)
{
    const char *port = m_correctionPortName, *protocol = protocolOf(Profile().CorrectionMsg);
    if (!protocol || !*port)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    // Logs of an earlier run would be sent together with these.
    G2Steps steps(SendWhileAccepted({{"unlogall %s", port}, {"interfacemode %s none %s off", port, protocol},
        {"dgpstxid %s \"%d\"", protocol, stationId}}));
    for (const char *log : baseLogs(Profile().CorrectionMsg, Profile().CorrectionMsgRTCM))
        steps.then([&] { return Send("log %s %s", port, log); });
    return steps;
}

G2Verdict G2Novatel5::QueryBasePosition(G2DataPosGeod &position)
{
    const G2Verdict verdict = Send("log fixa once");
    if (isAccepted(verdict) && m_fixPosition)
        position = *m_fixPosition;
    return verdict;
}

G2Verdict G2Novatel5::startControllerBase(const G2DataPosGeod &antenna, int stationId)
{
    const auto position = Build({"%.8f %.8f %.3f", antenna.Latitude, antenna.Longitude, antenna.Height});
    if (!position || stationId > 255)
        return Refuse(CLoadStr(text::ValueNotSendable));
    const int format = Profile().CorrectionMsg;
    const int code = format == FormatRtcm2 ? 0
        : format == FormatCmr              ? 2
        : format == FormatCmrPlus          ? cmrPlusBaseCode()
                                           : 1;
    MarkedBytes data;
    data.bytes.append(char(code)).append(char(stationId)).append(char(position->bytes.size()));
    data.plain(position->bytes).bytes += '\0';
    return G2Steps(sendPacket(PacketBase, data)).then([&] { return sendBytes(PacketLink, {controllerBaseLink()}); });
}
