// Correction links, rover and base.
#include "foundation/text.h"
#include "gnss/drivers/altus/g2altus.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"

namespace {

constexpr int internalDevice = 2; // value of a profile's correction port
constexpr int internalBaud = 115200;

QByteArray baudName(int baud)
{
    constexpr int known[] = {1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200, 230400, 460800};
    return std::count(std::begin(known), std::end(known), baud) ? "baud" + QByteArray::number(baud) : QByteArray();
}

/// Returns the engine's name for a correction format; nullptr if it has none.
const char *formatName(int format)
{
    switch (format) {
    case FormatRtcm2:
        return "RTCMv2";
    case FormatRtcm3:
        return "RTCMv3";
    case FormatCmr:
    case FormatCmrPlus:
        return "CMRv2";
    }
    return nullptr;
}

} // namespace

int G2Altus::GetLinkInfoFields() const
{
    constexpr int withoutModemState = 0x67, withModemState = 0x77;
    return IsBase() ? 0 : Profile().CorrectionMode == LinkModem ? withModemState : withoutModemState;
}

/// After a failure the modem is already off, so the link counts as closed.
G2Verdict G2Altus::SetupCorrectionLink(const G2LinkRequest &request)
{
    const G2Verdict verdict = G2Commanded::SetupCorrectionLink(request);
    if (!isAccepted(verdict))
        SetLinkState(LinkIsClosed);
    return verdict;
}

G2Verdict G2Altus::setUpLink(const G2LinkRequest &request)
{
    applyInternalPortSettings();
    G2Steps steps(setUpPort());
    if (Profile().CorrectionMode == LinkDirectPort)
        return steps.then([this] { return openInternalUhf(); });
    return steps.then([&] { return setUpDevice(request); }).then([&] { return StartRoverOrBase(request); });
}

void G2Altus::applyInternalPortSettings()
{
    const int link = Profile().CorrectionMode;
    const bool isBuiltIn = Profile().CorrectionPort.Port == internalDevice && (link == LinkRadio || link == LinkModem);
    if (!isBuiltIn && link != LinkDirectPort)
        return;
    const int flow = isBuiltIn && hasOlderModem() ? NoFlow : HardwareFlow;
    ReportProfile([flow](structProfileG2 &profile) {
        profile.CorrectionPort.Port = internalDevice;
        profile.CorrectionPort.Baud = internalBaud;
        profile.CorrectionPort.Flow = flow;
    });
}

G2Verdict G2Altus::setUpPort()
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    sendGgaToModem(false);
    m_correctionPortName = port.Port == 0 ? "COM3" : "COM2";
    if (!(Profile().CorrectionMode & (LinkDevice | LinkRadio | LinkModem | LinkInternet | LinkDirectPort)))
        return G2Verdict::Accepted;
    return Send("setCOMSettings, %s, %s, bits8, No, bit1, %s", m_correctionPortName, baudName(port.Baud),
        port.Flow == HardwareFlow ? "RTS|CTS" : "none");
}

G2Verdict G2Altus::setUpDevice(const G2LinkRequest &request)
{
    G2Verdict verdict = G2Verdict::Accepted;
    switch (Profile().CorrectionMode) {
    case LinkDevice:
        SetPowerSwitch(false);
        SetGpioLevels(Path::RadioOrCable);
        allowRtk();
        break;
    case LinkSbas:
        SetGpioLevels(Path::RadioOrCable);
        UpdateRoverModes("SBAS");
        break;
    case LinkRadio:
        verdict = setUpRadio(request);
        allowRtk();
        break;
    case LinkModem:
        verdict = setUpModem(request.Task);
        allowRtk();
        break;
    case LinkInternet:
        verdict = setUpInternet();
    }
    return verdict;
}

G2Verdict G2Altus::setUpRadio(const G2LinkRequest &request)
{
    constexpr int knownRadios = RadioSoh | RadioSatel | RadioPacificCrest | RadioAdl;
    const int radio = Profile().Radio.RadioModel;
    const bool isReading = request.Task == G2LinkTask::ReadRadio;
    const bool isWriting = request.Task == G2LinkTask::WriteRadio && request.Radio;
    SetPowerSwitch(false);
    if (!(radio & knownRadios))
        return isReading || isWriting ? G2Verdict::NotSupported : G2Verdict::Accepted;
    const bool isInternalUhf = radio == RadioPacificCrest && Profile().CorrectionPort.Port == internalDevice;
    SetGpioLevels(isInternalUhf ? Path::InternalUhf : Path::RadioOrCable);
    if (!isReading && !isWriting)
        return G2Verdict::Accepted;
    return throughPort(
        "COM2", {}, [&] { return isReading ? QueryRadioSettings(radio) : ApplyRadioSettings(radio, *request.Radio); });
}

G2Verdict G2Altus::setUpInternet()
{
    Progress(CLoadStr(text::TestingInternet));
    SetPowerSwitch(false);
    SetGpioLevels(Path::RadioOrCable);
    allowRtk();
    sendGgaToModem(false);
    Internet.ForwardTarget = CorrectionTarget::PassThroughPort;
    Internet.SetPassThroughPort(Profile().InternetDataPort, Profile().CorrectionPort.Baud);
    Progress(CLoadStr(Profile().InternetMode == SourceNtripServer ? text::StartingNtripServer : text::TestingInternet));
    return SetupInternetLink();
}

G2Verdict G2Altus::openInternalUhf()
{
    Progress(CLoadStr(text::AccessingUhf));
    SetGpioLevels(Path::InternalUhf);
    const G2Verdict verdict = enterPort("COM2");
    m_isUhfOpen = isAccepted(verdict);
    if (m_isUhfOpen)
        Notify(CLoadStr(text::AccessingUhf), CLoadStr(text::UhfIsReady));
    else
        leavePort("COM2");
    return verdict;
}

G2Verdict G2Altus::sendGgaToModem(bool on)
{
    return Send("setNMEAOutput, Stream8, %s", on ? "COM2, GGA, sec5" : "none, none, off");
}

G2Verdict G2Altus::closeLink()
{
    const G2Verdict verdict = WithReceiverQuiet([this] {
        UpdateRoverModes("StandAlone+DGPS");
        if (m_state.LinkState == LinkIsClosed || Profile().CorrectionMode != LinkModem)
            return G2Verdict::Accepted;
        Progress(CLoadStr(text::ClosingMobileConnection));
        sendGgaToModem(false);
        const G2Verdict closed = withModem([this] {
            closeSocket(); // refused if no socket is open
            return G2Verdict::Accepted;
        });
        SetPowerSwitch(false);
        return closed;
    });
    WorkingData.Correction.StatusText.clear();
    PublishData(false);
    return verdict;
}

G2Verdict G2Altus::RequestSourceTable(bool)
{
    return WithReceiverQuiet([this] {
        const int link = Profile().CorrectionMode;
        return link == LinkModem   ? readSourceTableByModem()
            : link == LinkInternet ? RequestInternetSourceTable()
                                   : G2Verdict::Accepted;
    });
}

G2Verdict G2Altus::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    return WithReceiverQuiet([&]() -> G2Verdict {
        G2Steps steps;
        if (Profile().CorrectionMode == LinkModem) {
            steps.count(connectMountpointByModem(mountpoint));
            steps.count(sendGgaToModem(isAccepted(steps) && sendPosition));
        } else if (Profile().CorrectionMode == LinkInternet) {
            steps.count(ConnectInternetMountpoint(mountpoint, sendPosition));
        }
        return steps.count(StartRover(Profile().CorrectionMsg));
    });
}

G2Verdict G2Altus::StartRover(int correctionFormat)
{
    G2Steps steps(SendAll({"setPVTMode, Rover", "getDataInOut, COM2", "getDataInOut, COM3"}));
    for (const char *port : {"COM2", "COM3"})
        if (m_replies.ports[port].sendsCorrections())
            steps.count(Send("setDataInOut, %s, , SBF+NMEA", port));
    if (correctionFormat == FormatUnchanged || !m_correctionPortName)
        return steps;
    // Without a link, this would stop the handheld's own port from taking commands.
    if (Profile().CorrectionPort.Port == 0 && Profile().CorrectionMode & (LinkNone | LinkSbas | LinkPrecise))
        return steps;
    const char *format = formatName(correctionFormat);
    if (format)
        steps.count(Send("set%sUsage, all", format));
    return steps.count(Send("setDataInOut, %s, %s, SBF+NMEA", m_correctionPortName, format ? format : "none"));
}

G2Verdict G2Altus::StartBase(double latitude, double longitude, double height, int stationId)
{
    const double antenna
        = Setup().GetAntennaHeight(m_antennaFromReceiver ? HeightToReferencePoint : HeightToPhaseCentre);
    const G2Verdict fixed = SendWhileAccepted(
        {{"setStaticPosGeodetic, Geodetic1, %.8f, %.8f, %.3f, WGS84", latitude, longitude, height + antenna},
            "setPVTMode, Static, , Geodetic1"});
    if (!isAccepted(fixed) || Profile().CorrectionMode == LinkNone)
        return fixed;
    switch (Profile().CorrectionMsg) {
    case FormatCmr:
        SendAll({"setCMRv2Interval, CMR0, 1", "setCMRv2Interval, CMR1, 15", "setCMRv2Interval, CMR3, 1"});
        return sendBaseOutput("CMRv2", stationId, "CMR0+CMR1+CMR3");
    case FormatRtcm3:
        for (const char *interval : {"RTCM1001|2, 1", "RTCM1003|4, 1", "RTCM1005|6, 15", "RTCM1007|8, 15",
                 "RTCM1009|10, 1", "RTCM1011|12, 1", "RTCM1013, 60", "RTCM1033, 15"})
            Send("setRTCMv3Interval, %s", interval);
        return sendBaseOutput("RTCMv3", stationId, "RTCM1004+RTCM1006+RTCM1008+RTCM1012+RTCM1013+RTCM1033");
    case FormatRtcm2:
        return startRtcm2Base(stationId);
    }
    return Refuse(CLoadStr(text::BaseFormatUnknown));
}

G2Verdict G2Altus::startRtcm2Base(int stationId)
{
    enum Content { Code = 1, Phase = 2, Both = 4 };
    const int content = Profile().CorrectionMsgRTCM;
    if (content != Code && content != Phase && content != Both)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    for (const char *interval : {"RTCM1, 1", "RTCM3, 15", "RTCM16, 15", "RTCM22, 15", "RTCM23|24, 30"})
        Send("setRTCMv2Interval, %s", interval);
    if (content != Code)
        Send("setRTCMv2IntervalObs, RTCM18|19, 1");
    return sendBaseOutput("RTCMv2", stationId,
        content == Code        ? "RTCM1+RTCM3+RTCM22+RTCM23|24"
            : content == Phase ? "RTCM3+RTCM18|19+RTCM22+RTCM23|24"
                               : "RTCM1+RTCM3+RTCM18|19+RTCM22+RTCM23|24");
}

G2Verdict G2Altus::sendBaseOutput(const char *format, int stationId, const char *messages)
{
    if (!m_correctionPortName)
        return G2Verdict::Refused;
    Send("set%sFormatting, %d", format, stationId);
    return SendWhileAccepted({{"setDataInOut, %s, none, %s", m_correctionPortName, format},
        {"set%sOutput, %s, %s", format, m_correctionPortName, messages}});
}

G2Verdict G2Altus::QueryBasePosition(G2DataPosGeod &position)
{
    m_replies.basePosition.reset();
    G2Steps steps(SendWhileAccepted({"getDataInOut, COM2", "getDataInOut, COM3"}));
    steps.count(verdictOf(m_replies.ports["COM2"].sendsCorrections() || m_replies.ports["COM3"].sendsCorrections()));
    steps.then([this] { return Send("getStaticPosGeodetic, Geodetic1"); });
    if (isAccepted(steps.count(verdictOf(m_replies.basePosition.has_value()))))
        position = *m_replies.basePosition;
    return steps;
}
