// The receiver's GSM modem. The modems of the first housings take "at*e2" commands, those of later ones "at+mip".
#include "foundation/text.h"
#include "gnss/corrections/ntriprequests.h"
#include "gnss/corrections/sourcetablereader.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/altus/g2altus.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include <QScopedValueRollback>

namespace {

constexpr int breakInRounds = 5;
constexpr int socketSeconds = 15;
constexpr int casterSeconds = 20;

} // namespace

bool G2Altus::hasOlderModem() const { return Setup().is(receiver::Aps3) || Setup().is(receiver::Smt888); }

/// Connects the handheld to the modem, and runs the operation while the modem takes commands.
G2Verdict G2Altus::withModem(const Operation &operation)
{
    if (m_modemKind == ModemKind::Unknown)
        m_modemKind = hasOlderModem() ? ModemKind::E2 : ModemKind::Gsm;
    m_correctionPortName = "COM2";
    const auto parse
        = [this](const QByteArray &line) { return m_isTalkingToCaster ? readCaster(line) : readModem(line); };
    return throughPort("COM2", {.parse = parse, .framing = FRAMING_TEXT_LINE, .terminators = "\r"},
        [&]() -> G2Verdict { return G2Steps(breakIntoModem()).then(operation); });
}

G2Verdict G2Altus::sendAt(const CommandText &command, const char *success, const char *failure)
{
    m_modem.expect(success, failure);
    return SendToDevice(command);
}

G2Verdict G2Altus::breakIntoModem()
{
    constexpr int guardMs = 500;
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int round = 0; round < breakInRounds && !isAccepted(verdict); ++round) {
        if (!Pause(guardMs))
            return G2Verdict::Cancelled;
        const bool isOlder = m_modemKind == ModemKind::E2;
        sendAt(CommandText("+++").waiting(isOlder ? 3 : 1));
        if (!isOlder)
            sendAt(CommandText("\r").waiting(1));
        verdict = sendAt(CommandText(isOlder ? "ate0\r\n" : "ate0\r").waiting(1));
    }
    return verdict;
}

G2Verdict G2Altus::setUpModem(G2LinkTask task)
{
    SetGpioLevels(Path::Modem);
    SetPowerSwitch(true);
    Progress(CLoadStr(text::SettingUpModem));
    const G2Verdict verdict = withModem([&]() -> G2Verdict {
        return G2Steps(hasOlderModem() ? attachOlderModem() : attachNewerModem()).then([&] {
            return connectSource(task);
        });
    });
    if (!isAccepted(verdict)) {
        SetPowerSwitch(false);
        return verdict;
    }
    const bool sendsPosition = Profile().Modem.MobileMode == SourceNetworkClient && Profile().Network.NetworkNMEA;
    return sendsPosition ? sendGgaToModem(true) : verdict;
}

G2Verdict G2Altus::attachOlderModem()
{
    const structGsmG2 &gsm = Profile().Gsm;
    G2Steps steps(unlockSim());
    const auto then = [&](const CommandText &command) { steps.then([&] { return sendAt(command); }); };
    then("at*e2est=2\r\n");
    then("at*e2ips=2,8,2,1020,1,64\r\n");
    if (isAccepted(steps))
        sendAt("at*e2ipa=0,1\r\n"); // refused if there was no session
    then({"at+cgdcont=1,\"ipv4\",\"%s\"\r\n", gsm.GSMAPN});
    then({"at*enad=1,\"GPRS 1\",\"%s\",\"%s\",1\r\n", gsm.GSMUsername, Secret{gsm.GSMPassword}});
    return steps.then([this] { return waitForSignal(CommandText("at+csq\r\n").waiting(-1, 20)); }).then([this] {
        Progress(CLoadStr(text::JoiningMobileNetwork));
        return sendAt(CommandText("at*e2ipa=1,1\r\n").waiting(socketSeconds, 5));
    });
}

G2Verdict G2Altus::attachNewerModem()
{
    constexpr int closingMs = 4000;
    const G2Verdict named = sendAt("ati7\r", "OEM Module");
    if (isAccepted(named))
        m_modemKind = m_modem.answerContains("C24") ? ModemKind::Cdma : ModemKind::Gsm;
    if (m_modemKind == ModemKind::Cdma)
        return Refuse(CLoadStr(text::CdmaModemNotDriven));
    closeSocket();
    Pause(closingMs);
    sendAt("at+mipcall=0\r", "+MIPCALL:");
    G2Steps steps(unlockSim());
    return steps.then([this] { return waitForSignal(CommandText("at+csq\r").waiting(-1, 60)); }).then([this] {
        const structGsmG2 &gsm = Profile().Gsm;
        Progress(CLoadStr(text::CreatingWirelessLink));
        const CommandText call(
            "at+mipcall=1,\"%s\",\"%s\",\"%s\"\r", gsm.GSMAPN, gsm.GSMUsername, Secret{gsm.GSMPassword});
        const G2Verdict verdict = sendAt(call.waiting(30), "+MIPCALL:", "+MIPCALL: 0");
        if (!isAccepted(verdict) && !IsCancelled())
            ReportFailure(CLoadStr(text::NoWirelessLink));
        return verdict;
    });
}

G2Verdict G2Altus::unlockSim()
{
    return SendSimPin([this](const Secret &pin) {
        const char *end = m_modemKind == ModemKind::E2 ? "\r\n" : "\r";
        // A card that is already unlocked refuses even the right PIN.
        if (isAccepted(sendAt({"at+cpin?%s", end})) && m_modem.answerContains("READY"))
            return G2Verdict::Accepted;
        return sendAt({"at+cpin=\"%s\"%s", pin, end});
    });
}

G2Verdict G2Altus::waitForSignal(const CommandText &question)
{
    Progress(CLoadStr(text::CheckingSignal));
    const G2Verdict verdict = sendAt(question);
    if (!isAccepted(verdict) && !IsCancelled())
        ReportFailure(CLoadStr(text::NoMobileSignal));
    return verdict;
}

G2Verdict G2Altus::connectSource(G2LinkTask task)
{
    const structNtripG2 &caster = Profile().Ntrip;
    const structPentaxNetG2 &service = Profile().PentaxNet;
    const int source = Profile().Modem.MobileMode;
    if (source == SourceNetworkClient)
        return logInToNetwork();
    if (source == SourceNtripServer) {
        return G2Steps(openSocket(caster.NTRIPIPAddress, caster.NTRIPPort)).then([&] {
            Progress(CLoadStr(text::StartingNtripServer));
            return askCaster(
                ntrip::BuildNtripServerRequest(caster.NTRIPUsername, caster.NTRIPPassword), {socketSeconds});
        });
    }
    if (source != SourcePentax)
        return G2Verdict::Accepted; // a mountpoint is connected later
    const CorrectionServices &logins = Setup().Services;
    const bool isBase = task == G2LinkTask::Reference;
    if ((isBase ? logins.ServiceCasterPassword : logins.ServiceUsername).isEmpty())
        return Refuse(CLoadStr(text::ServiceLoginMissing));
    return G2Steps(openSocket(service.PentaxNetIPAddress, service.PentaxNetPort)).then([&] {
        return askCaster(isBase ? ntrip::BuildBuiltInServerRequest(service.PentaxNetBaseID, logins)
                                : ntrip::BuildPlaceholderAuthRequest(service.PentaxNetBaseID, logins),
            {socketSeconds, 30});
    });
}

G2Verdict G2Altus::closeSocket() { return sendAt(m_modemKind == ModemKind::E2 ? "at*e2ipc\r\n" : "at+mipclose=1\r"); }

G2Verdict G2Altus::openSocket(const QString &host, quint16 port, int attempts)
{
    closeSocket();
    Progress(CLoadStr(text::ConnectingServer));
    const G2Verdict verdict = m_modemKind == ModemKind::E2
        ? sendAt(CommandText("at*e2ipo=1,\"%s\",%d\r\n", host, port).waiting(socketSeconds, 30), "CONNECT")
        : sendAt(
            CommandText("at+mipodm=1,0,\"%s\",%d,0\r", host, port).waiting(socketSeconds, attempts), "+MIPODM: 1,1");
    if (isAccepted(verdict))
        WorkingData.Correction.StatusText = CLoadStr(text::ModemConnected);
    return verdict;
}

G2Verdict G2Altus::logInToNetwork()
{
    const structNetworkG2 &network = Profile().Network;
    const std::optional<MarkedBytes> login = ntrip::BuildUidSentence(network.NetworkUsername, network.NetworkPassword);
    if (!login)
        return Refuse(CLoadStr(text::ValueNotSendable));
    return G2Steps(openSocket(network.NetworkIPAddress, network.NetworkPort)).then([&] {
        SendRaw(*login);
        return Pause(1000) ? SendRaw(*login) : G2Verdict::Cancelled;
    });
}

G2Verdict G2Altus::askCaster(const std::optional<MarkedBytes> &request, const RetryPolicy &retryPolicy)
{
    if (!request)
        return Refuse(CLoadStr(text::ValueNotSendable));
    const QScopedValueRollback talking(m_isTalkingToCaster, true);
    return SendCommand(*request, retryPolicy.timeoutSeconds, retryPolicy.attempts);
}

G2Verdict G2Altus::readSourceTableByModem()
{
    return withModem([this]() -> G2Verdict {
        return G2Steps(openSocket(Profile().Ntrip.NTRIPIPAddress, Profile().Ntrip.NTRIPPort, 2)).then([this] {
            return askCaster(MarkedBytes(ntrip::BuildSourceTableRequest()), {casterSeconds});
        });
    });
}

G2Verdict G2Altus::connectMountpointByModem(const QString &mountpoint)
{
    const structNtripG2 &caster = Profile().Ntrip;
    return withModem([&]() -> G2Verdict {
        return G2Steps(openSocket(caster.NTRIPIPAddress, caster.NTRIPPort)).then([&] {
            return askCaster(ntrip::BuildNtripRequest(
                                 NtripAuthorisation::Basic, mountpoint, caster.NTRIPUsername, caster.NTRIPPassword),
                {casterSeconds});
        });
    });
}

Reply G2Altus::readModem(const QByteArray &line)
{
    const Reply verdict = m_modem.read(LastCommand, line);
    if (verdict == Reply::Refused)
        WorkingData.Correction.StatusText = CLoadStr(line.contains("OK") ? text::ModemNoSignal : text::ModemError);
    return verdict;
}

Reply G2Altus::readCaster(const QByteArray &line)
{
    if (readSourceTableLine(line, m_state.SourceTable)) {
        const bool wantsTable = LastCommand.startsWith("GET / ");
        if (!wantsTable) // a caster sends its table if it does not have the mountpoint
            ReportFailure(CLoadStr(text::CasterMountpointUnknown));
        return replyOf(wantsTable);
    }
    if (!line.startsWith("ERROR") && !(line.startsWith("HTTP/") && !line.contains(" 200")))
        return acceptedIf(line.startsWith("ICY 200 OK"));
    ReportFailure(QString::fromLatin1(line));
    return Reply::Refused;
}
