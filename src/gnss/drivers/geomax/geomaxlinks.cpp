// Rover, base and their correction links.
#include "gnss/drivers/geomax/g2geomax.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_keyword.h"
#include "text_gnss_radio.h"

namespace {

constexpr int internalRadio = RadioChannelTable;
constexpr int networkSeconds = 60;

const char *formatName(int format)
{
    static const QMap<int, const char *> names{{FormatRtcm2, "RTCM2"}, {FormatRtcm3, "RTCM3"}, {FormatCmr, "CMR"},
        {FormatCmrPlus, "CMRPLUS"}, {FormatNovatelX, "NOVATELX"}};
    return names.value(format);
}

CommandText reconnect() { return CommandText("SET,NETWORK.RECONNECT").waiting(networkSeconds); }

} // namespace

G2Verdict G2Geomax::setUpLink(const G2LinkRequest &request)
{
    const bool hasLink = Profile().CorrectionMode != LinkNone;
    G2Steps steps(hasLink ? StartRoverOrBase(request) : G2Verdict::Accepted);
    steps.then([&] { return setUpDataLink(request); });
    if (hasLink && request.Task == G2LinkTask::Reference)
        steps.then([this] { return SendLine(CommandText("SET,DEVICE.STARTBASE").waiting(7)); });
    return steps;
}

G2Verdict G2Geomax::setUpDataLink(const G2LinkRequest &request)
{
    switch (Profile().CorrectionMode) {
    case LinkDevice:
        Progress(CLoadStr(text::SettingUpDataPort));
        return useExternalPort();
    case LinkRadio:
        return Profile().Radio.RadioModel == internalRadio ? setUpRadio(request) : G2Verdict::Accepted;
    case LinkModem:
        return setUpModem();
    case LinkInternet:
        return setUpInternet();
    }
    return Send("SET,DEVICE.CUR_DATALINK,NO_DATALINK");
}

G2Verdict G2Geomax::useExternalPort()
{
    return SendAll({"SET,DEVICE.CUR_DATALINK,EXT", {"SET,EXTERNAL.BAUD,%d", Profile().CorrectionPort.Baud}});
}

G2Verdict G2Geomax::setUpRadio(const G2LinkRequest &request)
{
    G2DataRadioConfig &radio = m_state.RadioConfig;
    if (request.Task == G2LinkTask::ReadRadio || request.Task == G2LinkTask::WriteRadio) {
        const bool reads = request.Task == G2LinkTask::ReadRadio;
        const int wanted = request.Radio.value_or(radio).GetCurrentChannel();
        Progress(CLoadStr(reads ? text::ReadingRadio : text::WritingRadio));
        const G2Verdict verdict
            = reads ? SendAll({"GET,RADIO.FREQUENCY", "GET,RADIO.CHANNEL"}) : Send("SET,RADIO.CHANNEL,%d", wanted);
        if (isAccepted(verdict) && !reads)
            radio.SelectChannel(wanted);
        if (const G2RadioChoice *channel = radio.Channels.GetCurrentEntry())
            radio.Frequency = channel->Frequency;
        return verdict;
    }
    Progress(CLoadStr(text::SettingUpRadio));
    const G2Verdict verdict
        = SendAll({"SET,EXTERNAL.BAUD,38400", CommandText("SET,DEVICE.CUR_DATALINK,UHF").waiting(5, 4, 2000)});
    // The S9 may not respond while its radio is starting.
    return isZenith() ? verdict : SendToDevice(CommandText("GET,DEVICE.CUR_DATALINK\r\n").waiting(1, 11, 0));
}

G2Verdict G2Geomax::setUpModem()
{
    const structGsmG2 &gsm = Profile().Gsm;
    const CommandText apn("SET,NETWORK.APN,%s", gsm.GSMAPN), user("SET,NETWORK.APNUSER,%s", gsm.GSMUsername);
    if (!Build(apn) || !Build(user))
        return G2Verdict::Refused;
    SendWithoutWaiting({apn, user});
    G2Steps steps(Send("SET,NETWORK.APNPASS,%s", Secret{gsm.GSMPassword}));
    if (!isAccepted(steps))
        return steps;
    const auto sendServer = [this](const QString &address, int port) {
        return SendAll({{"SET,NETWORK.ADDR,%s", address}, {"SET,NETWORK.PORT,%d", port}});
    };
    const int mode = Profile().Modem.MobileMode;
    if (mode == SourceDialUp) {
        steps.count(setUpDialling());
    } else if (mode == SourceNtripClient) {
        steps.count(restartModem("NTRIP"));
        Send("GET,NETWORK.LOCAL_SP");
        steps.count(Send("GET,NETWORK.STATUS"));
        steps.count(sendServer(Profile().Ntrip.NTRIPIPAddress, Profile().Ntrip.NTRIPPort));
    } else if (mode == SourcePpp) {
        steps.count(sendServer(Profile().Ppp.PPPIPAddress, Profile().Ppp.PPPPort));
        steps.count(restartModem("PPP"));
        steps.count(SendLine(reconnect()));
    }
    return steps.count(Send("GET,NETWORK.SIGNAL_LEVEL"));
}

G2Verdict G2Geomax::setUpDialling()
{
    static const QMap<int, const char *> speeds{{5, "2400"}, {6, "4800"}, {7, "9600"}, {17, "14400"}};
    const structGsmG2 &gsm = Profile().Gsm;
    G2Steps steps(SendAll({"SET,DEVICE.CUR_DATALINK,NETWORK", "SET,NETWORK.MODE,CSD",
        {"SET,NETWORK.CSD_PROTOCOL,%s", gsm.GSMProtocol == 1 ? "ISDN110" : "ANALOG"},
        {"SET,NETWORK.CSD_SPEED,%s", speeds.value(gsm.GSMDataRate, "AUTO")},
        {"SET,NETWORK.CSD_TYPE,%s", gsm.GSMElement == 1 ? "NON_TRANSPARENT" : "TRANSPARENT"}}));
    if (IsBase()) // a base waits to be called
        return steps;
    return steps.count(Send("SET,NETWORK.BASE_NUMBER,%s", Profile().Modem.MobileDialNumber)).then([this] {
        Progress(CLoadStr(text::DiallingBase));
        return SendLine(reconnect());
    });
}

G2Verdict G2Geomax::restartModem(const char *mode)
{
    Progress(CLoadStr(text::JoiningMobileNetwork));
    m_isNetworkReady = false;
    m_mountpointListError = -1; // the caster may have changed
    G2Steps steps(Send("SET,NETWORK.MODE,%s", mode));
    Send("SET,NETWORK.ATTNET,ENABLE");
    steps.count(SendAll({"SET,NETWORK.RESET", "SET,DEVICE.CUR_DATALINK,NETWORK"}));
    if (isAccepted(steps))
        WaitUntil([this] { return m_isNetworkReady; }, networkSeconds * 1000);
    Progress(CLoadStr(text::ConnectingServer));
    return steps;
}

G2Verdict G2Geomax::setUpInternet()
{
    constexpr int commandPortOnly = 2;
    Progress(CLoadStr(text::TestingInternet));
    const bool byDataPort = Profile().InternetDataPort && Setup().Model.InternetDataRoutes != commandPortOnly;
    Internet.ForwardTarget = byDataPort ? CorrectionTarget::PassThroughPort : CorrectionTarget::Driver;
    if (byDataPort)
        Internet.SetPassThroughPort(Profile().InternetDataPort, Profile().CorrectionPort.Baud);
    return G2Steps(byDataPort ? useExternalPort() : Send("SET,DEVICE.CUR_DATALINK,BLUE")).then([this] {
        return SetupInternetLink();
    });
}

G2Verdict G2Geomax::closeLink()
{
    m_nextStationQuery.reset();
    G2Steps steps;
    if (Profile().GNSSMode == InstrumentKind::GnssReference)
        steps.count(Send("SET,DEVICE.STOPBASE"));
    else if (Profile().CorrectionMode == LinkModem)
        Send("SET,NETWORK.DISCONNECT");
    steps.count(SendAll({"GET,DEVICE.CUR_DATALINK", "SET,DEVICE.CUR_DATALINK,NO_DATALINK"}));
    WorkingData.Correction.StatusText.clear();
    PublishData(false);
    return steps;
}

G2Verdict G2Geomax::readTableByModem(bool)
{
    return G2Steps(Send("GET,NETWORK.STATUS")).then([this] { return readModemSourceTable(); });
}

G2Verdict G2Geomax::readModemSourceTable()
{
    constexpr int streaming = 418;
    if (m_networkStatus == streaming) {
        if (m_mountpointListError == 0)
            return G2Verdict::Accepted;
        Send("SET,NETWORK.DISCONNECT");
        Pause(100);
    }
    return WithOutputStopped([this] {
        const auto ask = [this] {
            const G2Verdict listed = SendLine(CommandText("GET,NETWORK.MOUNTPOINTLIST").waiting(30));
            Send("GET,NETWORK.STATUS");
            return listed;
        };
        const G2Verdict first = ask();
        return isAccepted(first) || !Pause(500) ? first : ask();
    });
}

G2Verdict G2Geomax::connectByModem(const QString &mountpoint, int, bool sendPosition)
{
    return WithOutputStopped([&] { return connectModem(mountpoint, sendPosition); });
}

G2Verdict G2Geomax::connectModem(const QString &mountpoint, bool sendPosition)
{
    const auto call = [&] {
        const structNtripG2 &caster = Profile().Ntrip;
        return SendWhileAccepted({{"SET,NETWORK.MOUNTPOINT,%s", mountpoint},
            {"SET,NETWORK.MOUNTPOINTUSERPASS,%s|%s", caster.NTRIPUsername, Secret{caster.NTRIPPassword}},
            {"SET,NETWORK.UPLOADGGA,%d", sendPosition ? 5 : 0}, reconnect()});
    };
    G2Steps steps;
    if (!isAccepted(call()))
        steps.count(Send("SET,NETWORK.RESET")).then(call);
    m_networkStatus = -1;
    for (int second = 0; second < networkSeconds && isAccepted(steps); ++second) {
        if (isAccepted(steps.count(Send("GET,NETWORK.STATUS"))) && isOnline())
            return StartRover(Profile().CorrectionMsg);
        Pause(1000);
    }
    return isAccepted(steps) ? Refuse(CLoadStr(text::ReceiverNotOnline)) : G2Verdict(steps);
}

G2Verdict G2Geomax::StartRover(int correctionFormat)
{
    G2Steps steps;
    if (const char *name = formatName(correctionFormat))
        steps.count(Send("SET,GPS.BASE.DIFF_TYPE,%s", name));
    steps.count(Send("SET,DEVICE.SYS_MODE,ROVER"));
    if (isZenith() && isCorrectedRover() && !m_nextStationQuery)
        m_nextStationQuery = Deadline::timeout(Setup().Clock, 5000);
    return steps.count(ResetRtkEngine());
}

G2Verdict G2Geomax::StartBase(double latitude, double longitude, double height, int stationId)
{
    const char *format = formatName(Profile().CorrectionMsg);
    if (!format && Profile().CorrectionMsg != 0)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    m_isInBaseMode = false;
    G2Steps steps(Send("GET,DEVICE.SYS_MODE"));
    if (!m_isInBaseMode)
        steps.count(Send("SET,DEVICE.SYS_MODE,BASE"));
    steps.count(Send("SET,GPS.BASE.POSITION,REPEAT,%.8f|%.8f|%.3f", longitude, latitude, height + antennaHeight()));
    if (format)
        steps.count(Send("SET,GPS.BASE.DIFF_TYPE,%s", format));
    return steps.count(Send("SET,GPS.BASE.SITE_ID,%d", std::max(stationId, 0)));
}

G2Verdict G2Geomax::QueryBasePosition(G2DataPosGeod &position)
{
    m_basePosition = {};
    const G2Verdict verdict = Send("GET,GPS.BASE.POSITION");
    if (isAccepted(verdict))
        position = m_basePosition;
    return verdict;
}

G2Verdict G2Geomax::ForwardCorrections(QByteArrayView corrections)
{
    constexpr qsizetype longest = 65535, header = 8;
    G2Steps steps;
    for (qsizetype at = 0; at < corrections.size(); at += longest) {
        const QByteArrayView data = corrections.sliced(at, std::min(longest, corrections.size() - at));
        QByteArray packet = QByteArray("\xCC\x33\0\0\1\0\0\0", header).append(data).append(4, '\0');
        qToLittleEndian(quint16(data.size()), packet.data() + header - 2);
        qToLittleEndian(messageCrc32(data), packet.data() + header + data.size());
        steps.count(SendRaw(packet));
    }
    return steps;
}
