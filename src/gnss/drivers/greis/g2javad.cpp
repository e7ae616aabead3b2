#include "gnss/drivers/greis/g2javad.h"

#include "foundation/text.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"
#include "text_gnss_radio.h"

namespace {

constexpr char modemState[] = "/par/modem/c/state", clientState[] = "/par/net/tcpcl/state";
constexpr char clientError[] = "/par/net/tcpcl/error";
constexpr char internalPort[] = "d";

} // namespace

G2Javad::G2Javad(G2Setup setup)
    : G2Greis(std::move(setup), Javad,
        {.startOutput = {"%%ack%%em,/cur/term,/msg/jps/DL:1", "%%ack%%em,/cur/term,/msg/jps/AB:1",
             "%%ack%%em,/cur/term,/msg/jps/AP:1", "%%ack%%em,/cur/term,/msg/jps/NP:1"},
            .resetRtk = {"%%ack%%set,/par/pos/filt/reset,on", "%%ack%%set,/par/pos/pd/reset,on"},
            .leaveWorkMode = {"%%ack%%set,/par/base/mode/,off", "%%ack%%set,/par/rover/mode/,off"}})
{
}

G2Verdict G2Javad::SetAntenna()
{
    G2Steps steps(Set("ref/ant/offs,{0,0,%.3f}", PhaseCentreHeight()));
    return steps.count(Set("ref/ant/arpoffs,{0,0,%.3f}", Setup().GetAntennaHeight(HeightToReferencePoint)));
}

G2Verdict G2Javad::ListLoggedFiles()
{
    return WithOutputStopped([this] { return G2Greis::ListLoggedFiles(); });
}

G2Verdict G2Javad::closeLink()
{
    const G2Verdict stopped = StopCorrections(), modem = SetModemUhf(false);
    return both(stopped, modem == G2Verdict::Refused ? G2Verdict::Accepted : modem); // a receiver may have no modem
}

int G2Javad::GetLinkInfoFields() const
{
    return IsBase() ? 0 : Profile().CorrectionMode == LinkRadio || Profile().CorrectionMode == LinkInternet ? 111 : 127;
}

QByteArray G2Javad::ProfilePort() const
{
    const int port = Profile().CorrectionPort.Port;
    return port == 1 ? "b" : port == 2 ? internalPort : "a";
}

G2Verdict G2Javad::setUpLink(const G2LinkRequest &request)
{
    if (Profile().CorrectionMode == LinkNone)
        return G2Verdict::Accepted;
    PortLetter = ProfilePort();
    CorrectionInputPath = "dev/ser/" + PortLetter;
    G2Steps steps;
    if (PortLetter != internalPort)
        steps.then([this] { return CheckPort(); }).then([this] { return SetPortSettings(); });
    if (Profile().CorrectionMode == LinkRadio)
        steps.then([&] { return setUpRadio(request); });
    else if (Profile().CorrectionMode == LinkModem)
        steps.then([this] { return joinMobileNetwork(); }).then([this] { return setUpTcpClient(); });
    else if (Profile().CorrectionMode == LinkInternet)
        steps.then([this] { return SetUpInternet(); });
    return steps.then([&] { return StartRoverOrBase(request); });
}

G2Verdict G2Javad::setUpRadio(const G2LinkRequest &request)
{
    const int type = Profile().Radio.RadioModel;
    if (type == RadioSoh || type == RadioSatel || type == RadioAdl)
        return TuneRadio(type, request);
    if (type != RadioPacificCrestByPort)
        return G2Verdict::Accepted;
    if (PortLetter != internalPort)
        return TuneRadio(RadioPacificCrest, request);
    if (request.Task == G2LinkTask::ReadRadio)
        return readUhf();
    if (request.Task == G2LinkTask::WriteRadio)
        return request.Radio ? writeUhf(*request.Radio) : G2Verdict::Refused;
    Progress(CLoadStr(text::StartingUhfModem));
    return SetModemUhf(true);
}

G2Verdict G2Javad::switchModemOff()
{
    Set("modem/c/mode,off");
    return AwaitState(modemState, "off", 25);
}

G2Verdict G2Javad::SetModemUhf(bool on)
{
    if (!on)
        return switchModemOff();
    if (isAccepted(AwaitState(modemState, "ready", 1)))
        return G2Verdict::Accepted;
    G2Steps steps(switchModemOff());
    Set("modem/c/mode,uhf");
    return steps.count(AwaitState(modemState, "ready", 25));
}

G2Verdict G2Javad::readUhf()
{
    Progress(CLoadStr(text::ReadingRadio));
    m_state.RadioConfig.Reset();
    G2Steps steps;
    for (const char *setting : {"freq", "pwr", "prot"})
        steps.count(Send("%%req%%print,/par/modem/c/uhf/link/%s:on", setting));
    if (const auto *protocol = greis::findUhfProtocol(m_state.RadioConfig.GetCurrentProtocol())) {
        if (protocol->isSettable)
            steps.count(Send("%%req%%print,/par/modem/c/uhf/link/protst/%s/scr:on", protocol->group));
        steps.count(Send("%%req%%print,/par/modem/c/uhf/link/protst/%s/space:on", protocol->group));
    }
    return steps;
}

G2Verdict G2Javad::writeUhf(const G2DataRadioConfig &radio)
{
    Progress(CLoadStr(text::WritingRadio));
    SetModemUhf(false);
    G2Steps steps(Set("modem/c/uhf/link/freq,%.0f", radio.Frequency));
    steps.count(Set("modem/c/uhf/link/pwr,%d", greis::uhfDbm(radio.Power)));
    if (const auto *protocol = greis::findUhfProtocol(radio.GetCurrentProtocol())) {
        if (protocol->isSettable) {
            steps.count(Set("modem/c/uhf/link/prot,%s", protocol->name));
            steps.count(Set("modem/c/uhf/link/protst/%s/scr,%d", protocol->group, radio.Scrambling));
        }
        steps.count(Set("modem/c/uhf/link/protst/%s/space,%d", protocol->group, radio.GetCurrentBandwidth()));
    }
    if (isAccepted(steps))
        m_state.RadioConfig = radio;
    return steps;
}

G2Verdict G2Javad::joinMobileNetwork()
{
    const structGsmG2 &gsm = Profile().Gsm;
    Progress(CLoadStr(text::SettingUpModem));
    CorrectionInputPath = "dev/tcpcl/a";
    Set("net/tcpcl/mode,off");
    Set("modem/c/type,gsm");
    if (!Build({"%s%s%s", gsm.GSMUsername, gsm.GSMPassword, gsm.GSMAPN}))
        return G2Verdict::Refused;
    Set("net/ppp/gprs/user,%s", gsm.GSMUsername);
    Set("net/ppp/gprs/passwd,%s", Secret{gsm.GSMPassword});
    Set("net/ppp/gprs/pdp/apn,%s", gsm.GSMAPN);
    G2Steps steps(SendSimPin([this](const Secret &pin) { return Set("modem/c/pin,\"%s\"", pin); }));
    if (isAccepted(steps) && !isAccepted(AwaitState(modemState, "connect", 1))) {
        steps.count(switchModemOff());
        Set("modem/c/mode,gprs");
        steps.count(AwaitState(modemState, "connect", 75));
    }
    Print("/par/modem/c/err");
    return steps;
}

G2Verdict G2Javad::stopTcpClient()
{
    Set("net/tcpcl/mode,off");
    return AwaitState(clientState, "off", 15);
}

G2Verdict G2Javad::setUpTcpClient()
{
    G2Steps steps;
    if (Profile().Modem.MobileMode == SourceNetworkClient) {
        steps.count(stopTcpClient());
        steps.count(Set("net/tcpcl/rcv/addr,%s", Profile().Network.NetworkIPAddress));
        steps.count(Set("net/tcpcl/rcv/port,%d", Profile().Network.NetworkPort));
        for (const char *setting : {"login,\"\"", "passwd,\"\"", "raw,on"})
            Set("net/tcpcl/rcv/%s", setting);
        steps.then([this] {
            Progress(CLoadStr(text::ConnectingServer));
            Set("net/tcpcl/mode,rcv");
            return AwaitState(clientState, "connected", 30);
        });
    } else if (Profile().Modem.MobileMode == SourceNtripClient) {
        const structNtripG2 &caster = Profile().Ntrip;
        steps.count(stopTcpClient());
        Set("net/tcpcl/ntrip/name,\"\"");
        steps.count(Set("net/tcpcl/ntrip/addr,%s", caster.NTRIPIPAddress));
        steps.count(Set("net/tcpcl/ntrip/port,%d", caster.NTRIPPort));
        steps.count(Set("net/tcpcl/ntrip/user,\"%s\"", caster.NTRIPUsername));
        steps.count(Set("net/tcpcl/ntrip/passwd,\"%s\"", Secret{caster.NTRIPPassword}));
        Set("net/tcpcl/ntrip/mountpt,\"\"");
    }
    Print(clientError);
    return steps;
}

G2Verdict G2Javad::ReadModemSourceTable()
{
    return G2Steps(AwaitState(modemState, "connect", 1)).then([this] {
        const G2Verdict verdict
            = SendLine(CommandText("%%req%%print,/par/net/tcpcl/ntrip/table:on").waiting(sourceTableSeconds));
        Print(clientError);
        return verdict;
    });
}

G2Verdict G2Javad::ConnectModemMountpoint(const QString &mountpoint, bool sendPosition)
{
    G2Steps steps(stopTcpClient());
    if (!mountpoint.isEmpty()) {
        Set("net/tcpcl/ntrip/nmea,%d", sendPosition ? 10 : -1);
        steps.count(Set("net/tcpcl/ntrip/mountpt,%s", mountpoint));
        steps.then([this] { return Set("net/tcpcl/mode,ntrip"); })
            .then([this] { return AwaitState(clientState, "connected", 30); })
            .then([this] { return StartRover(Profile().CorrectionMsg); });
    }
    Print(clientError);
    return steps;
}
