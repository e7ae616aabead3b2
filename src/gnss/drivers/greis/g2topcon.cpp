#include "gnss/drivers/greis/g2topcon.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"

namespace {

constexpr int firstPositionMs = 3000;
constexpr int noSignal = 99;

} // namespace

G2Verdict G2Topcon::Identify()
{
    const G2Verdict verdict = G2Greis::Identify();
    if (isAccepted(verdict))
        for (const char *port : {"a", "b", "c", "d"})
            Set("dev/ser/%s/echo,/dev/null", port);
    return verdict;
}

void G2Topcon::enableMessages()
{
    for (const char *message : {"DL", "AP", "AB", "NP"})
        SendWithoutReply(QByteArray(QByteArray("em,/cur/term,/msg/jps/") + message + ":1"));
}

G2Verdict G2Topcon::StartOutput()
{
    // These commands have no reply. The first position shows that they were accepted.
    m_isOutputOn = m_hasReported = false;
    enableMessages();
    const bool isRunning = WaitUntil([this] { return m_hasReported; }, firstPositionMs);
    m_isOutputOn = true;
    return isRunning ? G2Verdict::Accepted : IsCancelled() ? G2Verdict::Cancelled : G2Verdict::NoAnswer;
}

void G2Topcon::PositionMessageReceived()
{
    m_hasReported = true;
    const int solution = WorkingData.Position.SolutionType;
    if (std::exchange(LastSolutionType, solution) != solution && m_isOutputOn)
        enableMessages();
}

G2Verdict G2Topcon::StartLogging(const QString &name, int rate, int option)
{
    return WithOutputStopped([&] {
        if (HasTwoBatteries())
            Send("%%ack%%set,/ext/audio/vol/1,0");
        return G2Greis::StartLogging(name, rate, option);
    });
}

G2Verdict G2Topcon::closeLink()
{
    return WithOutputStopped([this] {
        for (const char *setting : {"ppp/speed,115200", "ntrip/mode,off", "mobile/mode,off", "modem/c/mode,off"})
            Set("%s", setting); // refused by the models without a modem
        return StopCorrections();
    });
}

void G2Topcon::usePort(const QByteArray &letter)
{
    PortLetter = letter;
    CorrectionInputPath = "dev/ser/" + letter;
}

QByteArray G2Topcon::ProfilePort() const
{
    return QByteArrayList{"a", "b", "c", "d"}.value(Profile().CorrectionPort.Port, "a");
}

G2Verdict G2Topcon::setUpLink(const G2LinkRequest &request)
{
    if (Profile().CorrectionMode == LinkNone)
        return StartRoverOrBase(request);
    usePort(ProfilePort());
    if (const G2Verdict verdict = CheckPort(); !isAccepted(verdict))
        return verdict;
    powerPorts();
    G2Steps steps(SetPortSettings());
    const int link = Profile().CorrectionMode, source = Profile().correctionSource();
    if (link == LinkRadio) {
        steps.then([&] { return setUpRadio(request); });
    } else if (link == LinkInternet) {
        steps.then([this] { return SetUpInternet(); });
    } else if (link == LinkModem) {
        steps.then([this] { return joinMobileNetwork(); });
        if (source == SourceNetworkClient)
            steps.then([this] { return connectNetworkServer(); });
        else if (source == SourceNtripClient)
            steps.then([this] { return setUpCaster(); });
    }
    // These rovers are started when their connection is made.
    const bool startsElsewhere = source == SourceNtripClient || (link == LinkModem && source == SourceNetworkClient);
    if (request.Task == G2LinkTask::Rover && startsElsewhere)
        return steps;
    return steps.then([&] { return StartRoverOrBase(request); });
}

void G2Topcon::powerPorts()
{
    if (HasTwoBatteries()) {
        Set("pwr/switch/2,y");
    } else {
        Set("pwr/slots,on");
        Set("pwr/switch,{y,y,y}");
    }
    const bool isRadio = Profile().CorrectionMode == LinkRadio;
    const bool isFast = HasTwoBatteries()
        && (Profile().CorrectionMode == LinkModem
            || (isRadio && Profile().Radio.RadioModel == RadioPacificCrestDirect));
    if (PortLetter != "c" || !(isFast || (isRadio && Setup().is(receiver::HiPer))))
        return;
    ReportProfile([isFast](structProfileG2 &profile) {
        SerialPortSettings &port = profile.CorrectionPort;
        port.Baud = isFast ? 115200 : port.Baud;
        port.DataBits = 8;
        port.StopBits = 1;
        port.Parity = NoParity;
        port.Flow = NoFlow;
    });
}

G2Verdict G2Topcon::setUpRadio(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::SettingUpRadio));
    const bool isTuning = request.Task == G2LinkTask::ReadRadio || request.Task == G2LinkTask::WriteRadio;
    switch (const int type = Profile().Radio.RadioModel) {
    case RadioPacificCrestDirect:
        if (isTuning)
            return TuneRadio(type, request, true);
        return HasTwoBatteries() ? SetRadioRfSwitch(ToRadio) : G2Verdict::Accepted;
    case RadioHopping: {
        G2DataRadioConfig radio;
        radio.Channels.Set(Profile().Radio.RadioChannel);
        return BridgePort([&] { return ApplyRadioSettingsEx(type, {}, radio, int(request.Task)); });
    }
    case RadioSoh:
    case RadioSatel:
    case RadioPacificCrest:
    case RadioAdl:
        return isTuning ? TuneRadio(type, request) : G2Verdict::Accepted;
    }
    return G2Verdict::Accepted;
}

G2Verdict G2Topcon::SetRadioRfSwitch(RfSwitch setting)
{
    const auto ask
        = [this](const CommandText &command, int seconds = 1) { return SendToDevice(command.waiting(seconds)); };
    const auto change = [&]() -> G2Verdict {
        G2Verdict verdict = G2Verdict::NoAnswer;
        for (int left = 8; left > 0 && !isAccepted(verdict = ask("++++")); --left)
            ask("\r\ndatamode\r\n");
        if (!isAccepted(verdict))
            return verdict;
        ask("state temp\r\n");
        RfSwitchState.reset();
        G2Steps steps(ask("link rfsw\r\n"));
        if (RfSwitchState != setting)
            steps.then([&] {
                     return ask({"link rfsw %d\r\n", int(setting)}, 3);
                 })
                .then([&] { return ask("save\r\n", 10); });
        SendRaw("datamode\r\n");
        return steps;
    };
    return BridgePort(change, true, std::bind_front(&G2Topcon::readDevice, this));
}

G2Verdict G2Topcon::waitForSignal()
{
    Progress(CLoadStr(text::WaitingForGsmSignal));
    const auto wait = [this] {
        G2Verdict verdict = G2Verdict::NoAnswer;
        for (int left = 5; left > 0 && !isAccepted(verdict); --left) {
            Pause(500);
            SendToDevice(CommandText("+++").waiting(1));
            verdict = SendToDevice(CommandText("ate0\r\n").waiting(1));
        }
        if (!isAccepted(verdict))
            return verdict;
        m_hasSignal = false;
        verdict = SendToDevice(CommandText("at+csq\r\n").waiting(-1, 20));
        return verdict == G2Verdict::Refused ? Refuse(CLoadStr(text::NoMobileSignal)) : verdict;
    };
    return BridgePort(wait, true, std::bind_front(&G2Topcon::readDevice, this));
}

Reply G2Topcon::readDevice(const QByteArray &line)
{
    const bool isClosingCode = line.contains("@00") || line.contains('C');
    if (LastCommand == "link rfsw\r\n" && (line.startsWith('0') || line.startsWith('1')))
        RfSwitchState = line[0] - '0';
    if (LastCommand == "link rfsw\r\n") { // the closing code of the previous command may arrive first
        if (RfSwitchState)
            return Reply::Accepted;
        return isClosingCode ? Reply::None : Reply::Refused;
    }
    for (const char *command : {"++++", "save", "link rfsw", "state temp"})
        if (LastCommand.startsWith(command))
            return replyOf(isClosingCode || line.contains("OK"));
    if (line.contains("+CSQ:"))
        m_hasSignal = MessageFields(line.split(':').last().trimmed()).GetFieldInt(1).value_or(noSignal) != noSignal;
    if (!line.contains("OK"))
        return Reply::None;
    if (m_hasSignal || !LastCommand.startsWith("at+csq"))
        return Reply::Accepted;
    WorkingData.Correction.StatusText = CLoadStr(text::ModemNoSignal);
    return Reply::Refused;
}

G2Verdict G2Topcon::joinMobileNetwork()
{
    Set("rover/mode/,off");
    G2Steps steps(SetRadioRfSwitch(ToGsm));
    if (!isAccepted(steps.then([this] { return waitForSignal(); })))
        return steps;
    // The modem's data must go to a port that the handheld does not use.
    if (!HasTwoBatteries())
        usePort("b");
    else if (TerminalPort == "a" || TerminalPort == "d")
        usePort(TerminalPort == "a" ? "d" : "a");

    const structGsmG2 &gsm = Profile().Gsm;
    Progress(CLoadStr(text::GreisConfiguringGsm));
    steps.count(SendSimPin([this](const Secret &pin) { return Set("modem/c/pin,\"%s\"", pin); }));
    for (const char *setting :
        {"ppp/modem,arwest", "ppp/debug,off", "ppp/speed,115200", "ppp/gprs/dial,\"*99***1#\"", "modem/c/mode,off"})
        Set("%s", setting);
    steps.then([this] { return AwaitState("/par/ppp/state", "off", 20); })
        .then([&] { return Set("ppp/gprs/pdp/apn,\"%s\"", gsm.GSMAPN); })
        .then([&] { return Set("ppp/gprs/user,\"%s\"", gsm.GSMUsername); })
        .then([&] { return Set("ppp/gprs/passwd,\"%s\"", Secret{gsm.GSMPassword}); })
        .then([this] { return Set("modem/c/mode,gprs"); })
        .then([this] { return AwaitState("/par/ppp/state", "connected", 60); });
    if (!isAccepted(steps))
        Print("/par/ppp/error");
    return steps;
}

G2Verdict G2Topcon::switchOff(const char *service, int attempts)
{
    G2Steps steps(Set("%s/mode,off", service));
    return steps.count(AwaitState(QByteArray(QByteArray("/par/") + service + "/state").constData(), "off", attempts));
}

G2Verdict G2Topcon::connectNetworkServer()
{
    const structNetworkG2 &server = Profile().Network;
    Progress(CLoadStr(text::GreisConfiguringNetwork));
    switchOff("ntrip");
    Set("mobile/debug,off");
    switchOff("mobile");
    Set("mobile/service,ip");
    G2Steps steps(Set("mobile/ip/addr,%s", server.NetworkIPAddress));
    steps.count(Set("mobile/ip/port,%d", server.NetworkPort));
    steps.count(Set("mobile/ip/user,\"%s\"", server.NetworkUsername));
    steps.count(Set("mobile/ip/passwd,\"%s\"", Secret{server.NetworkPassword}));
    steps.count(Set("mobile/data/port,/dev/ser/%s", PortLetter));
    Set("mobile/ip/gga,%d", server.NetworkNMEA ? 10 : 0);
    steps.then([this] { return StartRoverOrBase({}); }).then([this] { return Set("mobile/mode,on"); }).then([this] {
        return AwaitState("/par/mobile/state", "available", 10);
    });
    Print("/par/mobile/error");
    return steps;
}

G2Verdict G2Topcon::setUpCaster()
{
    const structNtripG2 &caster = Profile().Ntrip;
    Progress(CLoadStr(text::GreisConfiguringNtrip));
    switchOff("mobile");
    Set("ntrip/debug,off");
    switchOff("ntrip");
    G2Steps steps(Set("ntrip/caster/addr,%s", caster.NTRIPIPAddress));
    steps.count(Set("ntrip/caster/port,%d", caster.NTRIPPort));
    steps.count(Set("ntrip/caster/user,\"%s\"", caster.NTRIPUsername));
    steps.count(Set("ntrip/caster/passwd,\"%s\"", Secret{caster.NTRIPPassword}));
    Print("/par/ntrip/error");
    return steps;
}

G2Verdict G2Topcon::ReadModemSourceTable()
{
    const G2Verdict verdict
        = SendLine(CommandText("%%req-sourcetable%%print,/par/ntrip/caster/table:on").waiting(sourceTableSeconds));
    Print("/par/ntrip/error");
    return verdict;
}

G2Verdict G2Topcon::ConnectModemMountpoint(const QString &mountpoint, bool sendPosition)
{
    G2Steps steps(switchOff("ntrip", mountpoint.isEmpty() ? 10 : 30));
    if (!mountpoint.isEmpty()) {
        steps.count(Set("ntrip/data/port,/dev/ser/%s", PortLetter));
        Set("ntrip/caster/nmea,%d", sendPosition ? 10 : 0);
        steps.count(Set("ntrip/caster/mountpt,%s", mountpoint));
        steps.then([this] { return StartRover(Profile().CorrectionMsg); })
            .then([this] { return Set("ntrip/mode,on"); })
            .then([this] { return AwaitState("/par/ntrip/state", "data", 10); });
    }
    Print("/par/ntrip/error");
    Set("pos/pd/ref/clean,on");
    Set("pos/pd/ref/keep,off");
    return steps;
}
