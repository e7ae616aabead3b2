// The correction links of a second-generation receiver; its modem is in leica2modem.cpp.
#include "gnss/drivers/leica/g2leica2.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include "text_gnss_sentence_receivers.h"
#include <QUrl>

using leica::codeOf;

G2Verdict G2Leica2::setUpLink(const G2LinkRequest &request)
{
    const int link = Profile().CorrectionMode, port = Profile().CorrectionPort.Port;
    if (link == LinkNone)
        return G2Verdict::Accepted;
    m_port = hasInternalDevices() && port == 1 && link == LinkModem ? "3" : leica::portCode(port, m_port);
    m_modem = {};
    const G2Verdict role = Send(IsBase() ? "$PLEIS,CNF,Base" : "$PLEIS,CNF,Rover");
    if (!isAccepted(role))
        return role;
    Send("$PLEIS,CTL,128,0");
    stopAllRtk();
    SendLine(CommandText("$PLEIS,NET,100,%s,0,0", m_port).waiting(-1, 3));
    switch (link) {
    case LinkDevice:
        return G2Steps(ConfigureDevicePort()).then([&] { return StartRoverOrBase(request); });
    case LinkRadio:
        return setUpRadio(request);
    case LinkModem:
        return setUpModem(request);
    case LinkSbas:
        Progress(CLoadStr(text::StartingCorrections));
        return StartRover(0);
    case LinkInternet:
        return setUpInternet();
    }
    return G2Verdict::Accepted;
}

void G2Leica2::stopAllRtk()
{
    for (const int port : {100, 101, 102, 1, 2, 3})
        Send("$PLEIS,RTK,2,0,%d", port);
}

G2Verdict G2Leica2::ConfigureDevicePort()
{
    const SerialPortSettings &line = Profile().CorrectionPort;
    const char *baud = codeOf(line.Baud,
        {{1200, "3"}, {2400, "4"}, {4800, "5"}, {9600, "6"}, {19200, "7"}, {57600, "9"}, {115200, "10"}}, "8");
    return SendAll({{"$PLEIS,DPM,%s,|RS232,%s", deviceClass(), m_port},
        {"$PLEIS,PRT,%s,%s,%s,%d,%d,%d", m_port, baud, codeOf(line.Parity, {{OddParity, "2"}, {EvenParity, "1"}}, "0"),
            line.DataBits == 7 ? 7 : 8, line.StopBits == 2 ? 2 : 1, line.Flow == HardwareFlow ? 2 : 0}});
}

G2Verdict G2Leica2::ConfigureReceiverPort()
{
    CloseCorrectionLink();
    return SendAll({"$PLEIS,DPM,106,RS232,1", "$PLEIS,PRT,1,10,0,8,1,0"});
}

bool G2Leica2::switchesAntenna(int option) const
{
    return option && Setup().is(receiver::Gs15) && Profile().CorrectionPort.Port == 2;
}

G2Verdict G2Leica2::attachDevice(const CommandText &command)
{
    Pause(3000);
    const G2Verdict verdict = SendLine(command);
    Pause(3000);
    return verdict;
}

G2Verdict G2Leica2::setUpRadio(const G2LinkRequest &request)
{
    const QByteArray name = hasInternalDevices()
        ? m_radioName
        : QByteArray(codeOf(Profile().Radio.RadioModel,
            {{RadioPdl, "|Pac Crest PDL"}, {RadioSatelByChannel, "|Satel TR1(SLR5)"},
                {RadioIntuicom, "|Intuicom 1200 DL"}, {RadioRfm, "|Pac Crest RFM"}, {RadioUhf, "|Pac Crest ADL"},
                {RadioMicrohard, "Microhard nL400"}}));
    const G2Verdict attached = attachDevice({"$PLEIS,DPM,%s,%s,%s", deviceClass(), name, m_port});
    if (!isAccepted(attached) && !Setup().is(receiver::Zenith25))
        return attached;
    const bool isReading = request.Task == G2LinkTask::ReadRadio;
    if (!isReading && request.Task != G2LinkTask::WriteRadio)
        return StartRoverOrBase(request);

    Progress(CLoadStr(isReading ? text::ReadingRadio : text::WritingRadio));
    const G2DataRadioConfig radio = request.Radio.value_or(m_state.RadioConfig);
    const CommandText channel = isReading
        ? CommandText("$PLEIQ,DCT,0,200,%s", m_port)
        : CommandText("$PLEIS,DCT,%s,%s,1,%d", m_port, name, radio.GetCurrentChannel());
    G2Steps steps(
        SendAll({CommandText("$PLEIS,RTK,1,1,%s,9,65535,,0,0,0,1,0", m_port).waiting(12), channel.waiting(10, 3)}));
    if (switchesAntenna(Setup().Model.RadioAntennaExtOption))
        steps.count(isReading ? Send("$PLEIQ,CTL,0,200,512") : Send("$PLEIS,CTL,512,%d", radio.Values[0]));
    return steps;
}

bool G2Leica2::usesDataSocket() const
{
    return Profile().InternetDataPort == 0 || Setup().Model.InternetDataRoutes == throughDataSocket;
}

G2Verdict G2Leica2::setUpInternet()
{
    G2Steps steps(usesDataSocket() ? prepareDataSocket() : ConfigureDevicePort());
    Internet.ForwardTarget = usesDataSocket() ? CorrectionTarget::Driver : CorrectionTarget::PassThroughPort;
    if (!usesDataSocket())
        Internet.SetPassThroughPort(Profile().InternetDataPort, Profile().CorrectionPort.Baud);
    // With a caster, these steps follow when a mountpoint is connected.
    if (Profile().InternetMode == SourceNetworkClient) {
        steps.then([&] { return StartRover(Profile().CorrectionMsg); });
        steps.then([&] { return usesDataSocket() ? reachDataSocket(true) : G2Verdict::Accepted; });
    }
    return steps.then([&] {
        Progress(CLoadStr(text::TestingInternet));
        return SetupInternetLink();
    });
}

G2Verdict G2Leica2::prepareDataSocket()
{
    m_port = "100";
    Progress(CLoadStr(text::LeicaOpensDataSocket));
    const G2Verdict verdict = SendWhileAccepted(
        {"$PLEIS,PRT,100,1,0,48888,1,0", "$PLEIS,NET,102,100,0,0", "$PLEIS,RTK,1,1,100,12,65535,,0,0,0,1,0"});
    return isAccepted(verdict) ? reachDataSocket(false) : verdict;
}

G2Verdict G2Leica2::reachDataSocket(bool staysConnected)
{
    const QUrl address("tcp://" + Setup().Services.DataSocketAddress);
    if (address.host().isEmpty())
        return Refuse(CLoadStr(text::LeicaDataSocketUnknown));
    const quint16 port = quint16(address.port(CGPSSerial::dataSocketPort));
    if (staysConnected ? Port.ConnectDataSocket(address.host(), port) : Port.OpenDataSocket(address.host(), port))
        return G2Verdict::Accepted;
    return IsCancelled() ? G2Verdict::Cancelled : Refuse(CLoadStr(text::LeicaDataSocketUnreached));
}

G2Verdict G2Leica2::ForwardCorrections(QByteArrayView corrections)
{
    return verdictOf(Port.SendDataSocket(corrections));
}

G2Verdict G2Leica2::StartRover(int correctionFormat)
{
    const structProfileG2 &profile = Profile();
    const auto start = [this](const CommandText &command) { return SendLine(command.waiting(12)); };
    if (correctionFormat == FormatUnchanged) {
        const G2Verdict stopped = start({"$PLEIS,RTK,2,0,%s", m_port});
        // Refused if RTK was not running.
        return stopped == G2Verdict::Refused && !IsConnected() ? G2Verdict::Accepted : stopped;
    }
    if (profile.CorrectionMode == LinkSbas)
        return start("$PLEIS,RTK,1,1,0,14,65535,,0,0,0,1,0");
    const leica::FormatCodes codes
        = leica::roverCodes(correctionFormat ? correctionFormat : profile.CorrectionMsg, m_generation);
    const int source = profile.CorrectionMode == LinkModem ? profile.Modem.MobileMode : 0;
    if (source != SourceNetworkClient && source != SourceNtripClient)
        return start({"$PLEIS,RTK,1,1,%s,%s,65535,,0,%s,%s,1,0", m_port, codes.format, codes.auxiliary, codes.version});
    const bool isNtrip = source == SourceNtripClient;
    const leica::Login login = leica::loginOf(isNtrip ? structNetworkG2() : profile.Network);
    return start({"$PLEIS,RTK,1,1,100,%s,65535,,0,%s,%s,1,1,%s,%s%s%s%s,0", codes.format, codes.auxiliary,
        codes.version, leica::networkTypeCode(isNtrip ? profile.Ntrip.NTRIPNetworkType : profile.Network.NetworkType),
        login.head, login.user, login.comma, login.password});
}

G2Verdict G2Leica2::StartBase(double latitude, double longitude, double height, int stationId)
{
    const leica::FormatCodes codes = leica::baseCodes(Profile(), m_generation);
    if (!*codes.format)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    const QByteArray place = placeText(latitude, longitude, height); // the receiver adds the antenna height
    return G2Steps(m_subtractedAntennaHeight == PhaseCentreHeight() ? G2Verdict::Accepted : requireAntenna()).then([&] {
        return SendWhileAccepted({{"$PLEIS,RTK,0,1,%s,%s,%d,%d,0,%s,%s,%s,3,0,1,%s", m_port, codes.format, stationId,
                                      stationId, codes.auxiliary, codes.version, place.constData(), codes.messages},
            {"$PLEIS,INI,16,%s", place.constData()}});
    });
}

G2Verdict G2Leica2::QueryBasePosition(G2DataPosGeod &position)
{
    m_referencePosition.reset();
    const G2Verdict verdict = Send("$PLEIQ,RTK,0,200,%s", m_port);
    position = m_referencePosition.value_or(position);
    return both(verdict, verdictOf(m_referencePosition.has_value()));
}

G2Verdict G2Leica2::closeLink()
{
    // Refusals are ignored, because the receiver refuses to stop what is not running.
    Send("$PLEIS,CTL,128,0");
    for (const int port : {100, 101, 102, 0, 1, 2, 3})
        Send("$PLEIS,RTK,2,0,%d", port);
    SendLine(CommandText("$PLEIS,NET,100,%s,0,0", m_port).waiting(-1, 3));
    const int link = Profile().CorrectionMode;
    if (link == LinkDevice || (link == LinkInternet && Profile().InternetDataPort > 0))
        SendAll({"$PLEIS,PRT,1,10,0,8,1,0", "$PLEIS,DPM,106,RS232,1"});
    Port.CloseDataSocket();
    return G2Verdict::Accepted;
}

G2Verdict G2Leica2::RequestSourceTable(bool withDetails)
{
    return WithReceiverQuiet([&] {
        if (Profile().CorrectionMode == LinkModem)
            return readSourceTable(CommandText("$PLEIQ,NET,0,200,103").waiting(10, 3), withDetails);
        return Profile().CorrectionMode == LinkInternet ? RequestInternetSourceTable() : G2Verdict::Accepted;
    });
}

G2Verdict G2Leica2::ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition)
{
    if (Profile().CorrectionMode == LinkModem)
        return WithReceiverQuiet([&] { return connectCaster(mountpoint, format); });
    if (Profile().CorrectionMode != LinkInternet)
        return G2Verdict::Accepted;
    // A caster may send nothing until it has a position, so the receiver's output must run again first.
    const G2Verdict started = WithReceiverQuiet([&] {
        stopAllRtk();
        return StartRover(std::max(format, 0));
    });
    return G2Steps(started)
        .then([&] { return usesDataSocket() ? reachDataSocket(true) : G2Verdict::Accepted; })
        .then([&] { return ConnectInternetMountpoint(mountpoint, sendPosition); });
}
