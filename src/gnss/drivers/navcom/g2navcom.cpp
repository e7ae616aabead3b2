// Connection and settings.
#include "gnss/drivers/navcom/g2navcom.h"

#include "foundation/text.h"
#include "text_gnss_keyword.h"
#include <cmath>

namespace {

constexpr double unknownHeight = std::numeric_limits<double>::quiet_NaN();

} // namespace

G2Navcom::G2Navcom(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.framing = FRAMING_BRACKET_BLOCK,
            .terminators = "\n",
            .separators = ",[]",
            .syncQuery = {"[PING]"},
            .satellites = {"[OUTPUT]CHNLSTATUS1B,ONCE,,"},
            .memory = {"[FSDRIVE]"},
            .stopLogging = {"[LOGFILE]A:,STOP"},
            .resetRtk = {"[RTKNAVRESET]"},
            .reset = {"[COLDSTART]"}}),
      m_subtractedAntennaHeight(unknownHeight)
{
    Port.SetInactivityInterval(8);
    WorkingData.Radio.Label1 = QStringLiteral("Software Version");
    WorkingData.Radio.Label2 = QStringLiteral("Serial Number");
    restartLockTimer();
}

G2Verdict G2Navcom::Identify()
{
    if (isAccepted(SendToDevice(CommandText("[PING]\r\n").waiting(1, 2, 0))))
        return G2Verdict::Accepted;
    Pause(1500);
    return SendToDevice("[PING]\r\n");
}

G2Verdict G2Navcom::Initialise()
{
    SendAll({CommandText("[OUTPUT]NONE").waiting(1), "[OUTPUT]OK,ONCHANGE", "[OUTPUT]??,ONCHANGE"});
    selectProfile();
    Send("[ENABLEGEOFENCE]OFF");
    G2Steps steps(SendAll({"[DATUM]WGS84", "[GEOIDALMODEL]NONE"}));
    SendAll({"[FORCETALKERID]OFF", "[INPUTSWOPTION]", "[SOLIDEARTHTIDE]ON", "[PRDGPSMODE]",
        hasOwnHousing() ? "[OUTPUT]NONE,,,RADIO" : "[SERIALMODE]RS232"});
    SetConstellations(m_state.SupportedConstellations);
    SetDynamics(true, true);
    steps.count(SetAntenna());
    SendAll(
        {"[PDOPLIMIT]99.0", "[RTKFIXMODE]FIXED", "[RTKTIMEOUT]15", "[RTKFLOATTIMEOUT]300", "[RTKSYNCMODE]LOWLATENCY"});
    ApplyElevationMask();
    SendAll({"[PRDGPSMODE]RTCM1,OFF", "[PRDGPSMODE]WAASEGNOS,OFF"});
    if (!isAccepted(startServiceOverIp())) {
        Progress(CLoadStr(text::StarFireIpError));
        Pause(3000);
    }
    restartLockTimer();
    return steps;
}

/// Selects the profile in the receiver in which its settings are saved when the connection ends. Creates one if there
/// is none.
void G2Navcom::selectProfile()
{
    const auto hasProfile = [this] { return m_profileName != u"NONE"; };
    Send("[USEPROFILE]");
    if (hasProfile())
        return;
    Send("[PROFILE]");
    if (hasProfile()) {
        Send("[USEPROFILE]\"%s\"", m_profileName);
        return;
    }
    SendLine(CommandText("[PROFILE]SAVEAS,\"A\"").waiting(10));
    m_profileName = QStringLiteral("A");
}

G2Verdict G2Navcom::Shutdown(bool powerOff)
{
    m_serviceLinks.Close();
    G2Steps steps(StopOutput());
    steps.count(SendLine(CommandText("[PROFILE]SAVEAS,\"%s\"", m_profileName).waiting(10)));
    return powerOff ? steps.count(Send("[SHUTDOWN]HALT")) : steps;
}

/// The answer may arrive at the old or the new baud rate, so it is not needed for success.
G2Verdict G2Navcom::SetPortBaud(int baud)
{
    SendToDevice(CommandText("[PORT],%d\r\n", baud).waiting(1));
    return G2Verdict::Accepted;
}

G2Verdict G2Navcom::SetAntenna()
{
    const double millimetres = std::round(PhaseCentreHeight() * 1000);
    const G2Verdict verdict = Send("[ANTENNAHEIGHT]ON,0,%.0f,0", millimetres);
    if (verdict != G2Verdict::Refused)
        m_subtractedAntennaHeight = isAccepted(verdict) ? millimetres / 1000 : unknownHeight;
    return verdict;
}

G2Verdict G2Navcom::SetElevationMask(int degrees)
{
    return SendAll({{"[NAVELEVMASK]%d", degrees}, {"[TRACKELEVMASK]%d", std::max(degrees - 2, 0)}});
}

G2Verdict G2Navcom::QueryReceiverInfo()
{
    return WithOutputStopped([this]() -> G2Verdict {
        G2Steps steps(SendAll({"[PRODUCTINFO]", "[VERSION]NAV", "[VERSION]BOOT1", "[VERSION]BOOT2", "[VERSION]PIOBOOT",
            "[VERSION]PIOAPP", "[VERSION]BLUETOOTH"}));
        return hasOwnHousing() ? steps.count(Send("[OUTPUT]BATSTAT,ONCE,,")) : steps;
    });
}

G2Verdict G2Navcom::StartOutput()
{
    G2Steps steps;
    if (Profile().CorrectionMode != LinkNone)
        steps.count(SendAll({"[OUTPUT]ECHODGPSB,ONCHANGE,,", "[OUTPUT]RTKSTATUS1B,ONTIME,1,"}));
    steps.count(SendAll({"[OUTPUT]SFSTATUS1B,ONTIME,1,", "[OUTPUT]PVT1B,ONTIME,1,"}));
    Internet.SetHold(false);
    m_serviceLinks.SetHold(false);
    return steps;
}

G2Verdict G2Navcom::StopOutput()
{
    Internet.SetHold(true);
    m_serviceLinks.SetHold(true);
    G2Steps steps(SendAll({"[OUTPUT]PVT1B,OFF", "[OUTPUT]SFSTATUS1B,OFF"}));
    if (Profile().CorrectionMode != LinkNone)
        steps.count(SendAll({"[OUTPUT]ECHODGPSB,OFF", "[OUTPUT]RTKSTATUS1B,OFF"}));
    return steps;
}

G2Verdict G2Navcom::sendDynamics(bool kinematic) { return Send(kinematic ? "[DYNAMICS]MEDIUM" : "[DYNAMICS]STATIC"); }

/// The channels are sufficient for L5 or GLONASS, but not for both.
G2Verdict G2Navcom::sendConstellations(int systems)
{
    const bool withGlonass = systems & SYSTEM_GLONASS;
    WorkingData.Satellites.SignalMask = withGlonass ? 0b110111 : 0b1111;
    if (withGlonass)
        return SendAll({"[TRACKINGMODE]L2,ON,L2C,ON,L5,OFF,STARFIRE,ON,G1,ON,G2,ON",
            "[NAVMEASUSE]L1,ON,L2,ON,L2C,ON,L5,OFF,GLONASS,ON", "[GLONASSCORRECTION]ON"});
    return SendAll({"[TRACKINGMODE]L2,ON,L2C,ON,G1,OFF,G2,OFF,L5,ON,STARFIRE,ON",
        "[NAVMEASUSE]L1,ON,L2,ON,L2C,ON,GLONASS,OFF,L5,ON", "[GLONASSCORRECTION]OFF"});
}

G2Verdict G2Navcom::SetGlonassCompatibility(int kind, double value)
{
    if (kind == manualBias)
        return Send("[3RDPARTYRTKGLONASS]ON,MANUAL,%.4f", value);
    const QByteArray mode = biasModes.value(kind - 1);
    return mode.isEmpty() ? Send("[3RDPARTYRTKGLONASS]OFF") : Send("[3RDPARTYRTKGLONASS]ON,%s", mode);
}

G2Verdict G2Navcom::GetGlonassCompatibility(int &kind, double &value)
{
    const G2Verdict verdict = Send("[3RDPARTYRTKGLONASS]");
    if (isAccepted(verdict)) {
        kind = m_glonassBiasMode;
        value = m_glonassBias;
    }
    return verdict;
}
