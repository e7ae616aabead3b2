// Rover, base and their correction links.
#include "gnss/drivers/navcom/g2navcom.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"

namespace {

constexpr int internalRadio = RadioNetwork, radioPort = 2;

const char *baseMode(int format, int rtcm2Contents)
{
    if (format == FormatRtcm2)
        return rtcm2Contents == Rtcm2Rtk ? "BaseRTCM1819" : rtcm2Contents == Rtcm2Dgps ? "BaseRTCM9" : nullptr;
    static const QMap<int, const char *> modes{
        {FormatRtcm3, "BaseRTCM1003"}, {FormatCmr, "BaseCMR"}, {FormatCmrPlus, "BaseCMRPLUS"}, {FormatNct, "Base5E"}};
    return modes.value(format);
}

} // namespace

bool G2Navcom::usesInternalRadio() const
{
    return Profile().CorrectionMode == LinkRadio && Profile().Radio.RadioModel == internalRadio;
}

G2Verdict G2Navcom::setUpLink(const G2LinkRequest &request)
{
    m_correctionPortName = QByteArrayList{"1", "2", "RADIO"}.value(Profile().CorrectionPort.Port, m_correctionPortName);
    G2Steps steps(setUpDataLink(request));
    const bool isOwnBase = request.Task == G2LinkTask::Reference && Profile().CorrectionMsg == FormatNct;
    if (request.Task == G2LinkTask::Rover || isOwnBase)
        steps.then([this] { return sendServiceDefaults(); });
    return steps.then([&] { return StartRoverOrBase(request); });
}

G2Verdict G2Navcom::setUpDataLink(const G2LinkRequest &request)
{
    const int mode = Profile().CorrectionMode, port = Profile().CorrectionPort.Port;
    if (usesInternalRadio())
        return setUpRadio(request);
    if (mode != LinkDevice && mode != LinkInternet)
        return G2Verdict::Accepted;
    G2Steps steps(hasOwnHousing() ? Send("[RADIO]OFF") : G2Verdict::Accepted);
    steps.count(Send("[PRDGPSMODE]RTCM1,ON"));
    if (mode == LinkInternet)
        return steps.then([this] { return setUpInternet(); });
    if (port == 0 || port == 1)
        steps.count(Send("[OUTPUT]NONE,,,%d", port + 1));
    return port == radioPort ? steps : steps.count(sendPortSettings());
}

G2Verdict G2Navcom::sendPortSettings()
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    const char *flow = !hasOwnHousing() || port.Port != 1 ? "" : port.Flow == HardwareFlow ? ",HARDWARE" : ",NONE";
    const char *parity = port.Parity == OddParity ? "ODD" : port.Parity == EvenParity ? "EVEN" : "NONE";
    return Send("[PORT]%d,%d,%d,%d,%s%s", port.Port + 1, port.Baud, port.DataBits, port.StopBits, parity, flow);
}

G2Verdict G2Navcom::setUpRadio(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::ReadRadio) {
        Progress(CLoadStr(text::ReadingRadio));
        return Send("[RADIO]");
    }
    if (request.Task == G2LinkTask::WriteRadio) {
        Progress(CLoadStr(text::WritingRadio));
        const G2DataRadioConfig radio = request.Radio.value_or(m_state.RadioConfig);
        const G2Verdict verdict = Send("[RADIO],%.5f,%d,-118,%d,%.1f,%d", radio.Frequency / 1e6, radio.Power,
            radio.GetCurrentChannel(), radio.GetCurrentBandwidth() / 1e3, radio.GetCurrentProtocol());
        if (isAccepted(verdict))
            m_state.RadioConfig = radio;
        return verdict;
    }
    Progress(CLoadStr(text::SettingUpRadio));
    return SendAll({CommandText("[RADIO]ON").waiting(-1, 30, 1), "[PRDGPSMODE]RTCM1,ON", "[PRDGPSTIMEOUT]RTCM1,300",
        "[OUTPUT]NONE,,,RADIO"});
}

G2Verdict G2Navcom::setUpInternet()
{
    Progress(CLoadStr(text::TestingInternet));
    const int dataPort = Profile().InternetDataPort;
    Internet.SetPassThroughPort(dataPort, Profile().CorrectionPort.Baud);
    Internet.ForwardTarget = dataPort ? CorrectionTarget::PassThroughPort : CorrectionTarget::Driver;
    return G2Steps(dataPort ? sendPortSettings() : G2Verdict::Accepted).then([this] { return SetupInternetLink(); });
}

G2Verdict G2Navcom::closeLink()
{
    return WithOutputStopped([this]() -> G2Verdict {
        G2Steps steps(hasOwnHousing() ? Send("[RADIO]OFF") : G2Verdict::Accepted);
        if (!m_correctionPortName.isEmpty())
            steps.count(Send("[OUTPUT]NONE,,,%s", m_correctionPortName));
        steps.count(Send("[PRDGPSMODE]RTCM1,OFF"));
        steps.count(ResetRtkEngine());
        ClearCorrection();
        PublishData(false);
        return steps;
    });
}

G2Verdict G2Navcom::StartRover(int correctionFormat)
{
    const int station = std::max(Profile().Reference.ReferenceID, 0);
    switch (correctionFormat == FormatUnchanged ? Profile().CorrectionMsg : correctionFormat) {
    case 0:
        return G2Verdict::Accepted;
    case FormatCmr:
        return Send("[RTKMODE]ROVER,CMR,%d,,STATIC", station);
    case FormatCmrPlus:
        return Send("[RTKMODE]ROVER,CMR+,%d,,STATIC", station);
    case FormatNct:
        return Send("[RTKMODE]ROVER,NCT,%d,,", station);
    }
    return Send("[RTKMODE]ROVER,RTCM,%d,,STATIC", station);
}

G2Verdict G2Navcom::StartBase(double latitude, double longitude, double height, int stationId)
{
    const char *mode = baseMode(Profile().CorrectionMsg, Profile().CorrectionMsgRTCM);
    if (!mode)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    const navcom::SplitAngle north(latitude, 5), east(longitude, 5);
    return SendWhileAccepted({"[PRDGPSMODE]RTCM1,OFF",
        {"[REFSTNPOS]%.0f,%.0f,%08.5f,%.0f,%.0f,%08.5f,%.3f", north.degrees, north.minutes, north.seconds, east.degrees,
            east.minutes, east.seconds, height + PhaseCentreHeight()},
        {"[OUTPUT]NONE,,,%s", m_correctionPortName},
        {"[RTKMODE]%s,,%d,%s,STATIC,Auto", mode, std::max(stationId, 0), m_correctionPortName}});
}

G2Verdict G2Navcom::QueryLinkStatus()
{
    constexpr int callsAQuery = 10;
    G2Steps steps(IsBase() ? SendAll({"[REFSTNPOS]", "[RTKMODE]"}) : Send("[OUTPUT]BASEINFOA,ONCE"));
    if (usesInternalRadio() && std::exchange(m_linkQueryCount, (m_linkQueryCount + 1) % callsAQuery) == 0)
        steps.count(Send("[OUTPUT]RADIOSTAT,ONCE"));
    return steps;
}

int G2Navcom::GetLinkInfoFields() const
{
    constexpr int roverRows = 0x77, baseRows = 0x61, radioRows = 0x18F00, levelRows = 0x3000, powerRow = 0x4000;
    const int rows = IsBase() ? baseRows : roverRows;
    if (!usesInternalRadio() || m_state.LinkState != LinkIsSetUp)
        return rows;
    return rows | radioRows | (Setup().InstrumentType == InstrumentKind::GnssRover ? levelRows : powerRow);
}

G2Verdict G2Navcom::ForwardCorrections(QByteArrayView corrections)
{
    using enum navcom::PacketContents;
    static const QMap<int, navcom::PacketContents> contents{
        {FormatRtcm2, Rtcm2}, {FormatRtcm3, Rtcm3}, {FormatCmr, Cmr}, {FormatCmrPlus, Cmr}, {FormatNct, Own}};
    if (corrections.isEmpty())
        return G2Verdict::Refused;
    return SendRaw(navcom::correctionPackets(corrections, contents.value(Profile().CorrectionMsg, Unknown)));
}
