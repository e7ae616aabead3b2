// The operations of G2Base for the GPRS modem inside a receiver.
#include "foundation/text.h"
#include "gnss/corrections/ntriprequests.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "text_gnss_radio.h"

namespace {

constexpr int switchMs = 750; // time that the receiver needs to switch its ports
constexpr int modemWakesMs = 10000, modemRestartsMs = 60000;
constexpr int signalQuestions = 60;
constexpr int sourceTableSeconds = 45, mountpointSeconds = 60;

/// Returns whether no text contains a character that could end its field or the command.
bool areFields(const QStringList &texts)
{
    return std::ranges::none_of(
        texts.join(QString()), [](QChar c) { return c < u' ' || c > u'~' || c == u',' || c == u'"'; });
}

G2Base::Parser parserOf(ModemReplies &replies, const QByteArray &lastCommand)
{
    return [&](const QByteArray &reply) { return replies.ParseModemReply(lastCommand, reply); };
}

} // namespace

/// Switches the modem to text commands while this object exists. After a command has failed, no further ones are sent.
class ModemExchange {
public:
    explicit ModemExchange(G2Base &driver)
        : replies{driver.WorkingData.Hardware},
          m_driver(driver),
          m_bridge(driver,
              {.enter = [this] { return switchTextCommands(true); },
                  .leave = [this] { switchTextCommands(false); },
                  .parse = parserOf(replies, driver.LastCommand),
                  .framing = FRAMING_TEXT_LINE,
                  .terminators = "\r"})
    {
        verdict = m_bridge.verdict();
        wait(modemWakesMs);
    }

    void send(const QByteArray &command, int timeoutSeconds = -1, int attempts = 1)
    {
        send(MarkedBytes(QByteArray("SOUTH," + command + "\r\n")), timeoutSeconds, attempts);
    }

    void send(const MarkedBytes &command, int timeoutSeconds = -1, int attempts = 1)
    {
        if (isAccepted(verdict))
            verdict = m_driver.SendCommand(command, timeoutSeconds, attempts);
    }

    /// Returns the verdict on a command whose failure does not stop the exchange.
    G2Verdict sendOptional(const QByteArray &command)
    {
        return isAccepted(verdict) ? m_driver.SendCommand(QByteArray("SOUTH," + command + "\r\n")) : verdict;
    }

    void wait(int milliseconds)
    {
        if (isAccepted(verdict) && !m_driver.Pause(milliseconds))
            verdict = G2Verdict::Cancelled;
    }

    void show(int text)
    {
        if (isAccepted(verdict))
            m_driver.Progress(CLoadStr(text));
    }

    void setServer(const QString &host, int port, const QString &mountpoint = {})
    {
        send("IPSET," + host.toLatin1() + ',' + QByteArray::number(port) + ','
            + (mountpoint.isEmpty() ? QByteArray(",") : mountpoint.toLatin1()));
    }

    void uploadPosition()
    {
        const G2Data &data = m_driver.WorkingData;
        const QByteArray sentence
            = ntrip::BuildGgaSentence({data.Position.Geodetic, data.Position.SolutionType,
                                          data.Correction.CorrectionAge, data.Correction.ReferenceId},
                QDateTime::currentDateTimeUtc().time());
        send("USEGGA,ON,10");
        send(MarkedBytes("SOUTH,GGA,\"").plain(sentence).plain("\""));
    }

    /// Returns whether the modem has other settings stored, so that it must be restarted.
    bool differsFrom(const ModemReplies::Stored &wanted)
    {
        replies.wanted = wanted;
        m_driver.Port.Trace().hideReceived(true); // the reply contains passwords
        const bool differs = sendOptional("READALL") == G2Verdict::Refused;
        m_driver.Port.Trace().hideReceived(false);
        return differs;
    }

    ModemReplies replies;
    G2Verdict verdict = G2Verdict::Accepted;

private:
    G2Verdict switchTextCommands(bool on)
    {
        return m_driver.SendModemPacket(ModemPacketTextCommands, QByteArray(1, on ? 2 : 0));
    }

    G2Base &m_driver;
    G2Bridge m_bridge;
};

G2Verdict G2Base::SendModemPacket(int command, QByteArrayView data)
{
    const std::optional<MarkedBytes> packet = complementPacket('$', command, MarkedBytes(data), QByteArray(1, 0));
    if (!packet)
        return G2Verdict::Refused;
    ModemReplies replies{WorkingData.Hardware};
    const bool answersWithText = command == ModemPacketIdentity || command == ModemPacketBattery;
    const G2Bridge modem(*this,
        {.parse = parserOf(replies, LastCommand),
            .framing = answersWithText ? FRAMING_TEXT_LINE : FRAMING_CHUNK,
            .terminators = "\r"});
    if (command == ModemPacketTextCommands)
        Pause(switchMs);
    const G2Verdict verdict = SendCommand(*packet);
    if (command == ModemPacketCorrectionInput)
        Pause(switchMs);
    if (answersWithText && isAccepted(verdict))
        PublishData(false);
    return verdict;
}

G2Verdict G2Base::ModemSetup()
{
    const bool isNetwork = Profile().Modem.MobileMode == SourceNetworkClient;
    const structGsmG2 gsm = Profile().Gsm;
    const structNtripG2 &caster = Profile().Ntrip;
    const structNetworkG2 server = isNetwork
        ? Profile().Network
        : structNetworkG2{caster.NTRIPIPAddress, caster.NTRIPPort, caster.NTRIPUsername, caster.NTRIPPassword};
    if (!areFields({gsm.GSMAPN, gsm.GSMUsername, gsm.GSMPassword, server.NetworkIPAddress, server.NetworkUsername,
            server.NetworkPassword})) {
        ReportFailure(CLoadStr(text::ModemTextRefused));
        return G2Verdict::Refused;
    }
    Progress(CLoadStr(text::SettingUpModem));
    ModemExchange modem(*this);
    modem.send("CLOSE");
    modem.send("COM,19200,115200");
    modem.send("MODEGPRS");
    if (!isNetwork && Profile().Modem.MobileMode != SourceNtripClient)
        return modem.verdict;
    modem.send(isNetwork ? "MODEVRS" : "MODENTRIP");
    if (server.NetworkNMEA)
        modem.uploadPosition();
    else
        modem.send("USEGGA,OFF");
    const bool needsRestart
        = modem.differsFrom({server.NetworkIPAddress.toLatin1(), server.NetworkPort, gsm.GSMAPN.toLatin1()});
    modem.send(MarkedBytes(QByteArray("SOUTH,APN," + gsm.GSMAPN.toLatin1() + ',' + gsm.GSMUsername.toLatin1() + ','))
                   .secret(gsm.GSMPassword.toLatin1())
                   .plain(",\r\n"));
    modem.setServer(server.NetworkIPAddress, server.NetworkPort);
    modem.send(MarkedBytes(QByteArray("SOUTH,USER," + server.NetworkUsername.toLatin1() + ':'))
                   .secret(server.NetworkPassword.toLatin1())
                   .plain("\r\n"));
    modem.send("SAVECONFIG");
    if (needsRestart) {
        modem.show(text::ModemActivatesChanges);
        modem.send("RESET,ON");
        modem.wait(modemRestartsMs);
        if (!isNetwork)
            modem.send("CLOSE");
    }
    modem.show(text::ModemWaitsForSignal);
    modem.send("CSQ", -1, signalQuestions);
    if (isNetwork)
        modem.send("OPEN");
    return modem.verdict;
}

G2Verdict G2Base::ModemClose()
{
    ModemExchange modem(*this);
    modem.send(MarkedBytes("SOUTH,CLOSE"));
    return modem.verdict == G2Verdict::Cancelled ? modem.verdict : G2Verdict::Accepted;
}

G2Verdict G2Base::ModemConnectTcp()
{
    const structNtripG2 &caster = Profile().Ntrip;
    m_state.SourceTable.Clear();
    if (!areFields({caster.NTRIPIPAddress})) {
        ReportFailure(CLoadStr(text::ModemTextRefused));
        return G2Verdict::Refused;
    }
    ModemExchange modem(*this);
    modem.send("CLOSE");
    modem.setServer(caster.NTRIPIPAddress, caster.NTRIPPort);
    modem.send("SAVECONFIG");
    modem.replies.ModemSourceTablePending = true;
    modem.send("OPEN", sourceTableSeconds);
    modem.replies.ModemSourceTablePending = false;
    if (isAccepted(modem.verdict))
        m_state.SourceTable = modem.replies.sourceTable.table();
    modem.send("CLOSE");
    return modem.verdict;
}

G2Verdict G2Base::ModemConnectNtrip(const QString &mountpoint, bool sendPosition)
{
    const structNtripG2 &caster = Profile().Ntrip;
    if (!areFields({caster.NTRIPIPAddress, mountpoint})) {
        ReportFailure(CLoadStr(text::ModemTextRefused));
        return G2Verdict::Refused;
    }
    ModemExchange modem(*this);
    modem.send("CLOSE");
    if (mountpoint.isEmpty())
        return modem.verdict;
    modem.setServer(caster.NTRIPIPAddress, caster.NTRIPPort, mountpoint);
    if (sendPosition) {
        modem.uploadPosition();
    } else {
        modem.sendOptional("USEGGA,OFF");
        modem.sendOptional("GGA,\"\"");
    }
    modem.sendOptional("SAVECONFIG");
    modem.replies.ModemNtripPending = true;
    modem.send("OPEN", mountpointSeconds);
    return modem.verdict;
}

void G2Base::SetInternetCorrectionInput(bool on)
{
    const bool isLinkOpen = Internet.State() != InternetState::Idle && Internet.State() != InternetState::Ended;
    if (!Setup().is(receiver::Nv3) || Profile().InternetDataPort != 0 || !isLinkOpen || Internet.IsHeld() != on)
        return;
    Internet.SetHold(true);
    SendModemPacket(ModemPacketCorrectionInput, QByteArray(1, on ? FromHandheld : FromExternalPort));
    Internet.SetHold(!on);
}
