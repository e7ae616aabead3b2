// The modem of a second-generation receiver, which reports its progress in messages.
#include "gnss/drivers/leica/g2leica2.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int telitModem = 16;

CommandText withThreeAttempts(const CommandText &command) { return command.waiting(-1, 3); }

} // namespace

G2Verdict G2Leica2::setUpModem(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::SettingUpModem));
    if (!hasInternalDevices()) {
        const bool isTelit = Profile().Modem.MobileModelSubType == telitModem;
        m_modemName = isTelit ? "Telit GSM(SLG1)" : "";
        m_modemCode = isTelit ? "19" : "";
    }
    const QByteArray name = m_modemName;
    G2Steps steps;
    if (switchesAntenna(Setup().Model.ModemAntennaExtOption))
        steps.count(Send("$PLEIS,CTL,512,%d", Profile().MobileAntennaExt));
    const int source = Profile().Modem.MobileMode;
    if (source == SourceDialUp)
        return steps.then([&] { return setUpCall(request, name); });
    if (source != SourceNetworkClient && source != SourceNtripClient && source != SourceNtripServer)
        return steps;
    return steps.then([&] { return goOnline(name, source == SourceNtripClient ? 60 : 40); }).then([&] {
        return setUpServer(request);
    });
}

G2Verdict G2Leica2::setUpCall(const G2LinkRequest &request, const QByteArray &name)
{
    const structGsmG2 &gsm = Profile().Gsm;
    const leica::CallCodes call = leica::callCodes(gsm, m_generation);
    const auto describeCall = [&](const QString &number) {
        return SendLine(CommandText(
            "$PLEIS,DCT,%s,%s,19,%s,%s,0,%s,%s,0", m_port, name, number, call.protocol, call.dataRate, call.element)
                            .waiting(30));
    };
    G2Steps steps(attachDevice(withThreeAttempts({"$PLEIS,DPM,%s,%s,%s", deviceClass(), name, m_port})));
    steps.then([&] {
        return SendLine(withThreeAttempts(
            {"$PLEIS,DCF,1,%s,2,10,0,8,1,2,%s,%s,%s", name, m_modemCode, Secret{gsm.GSMPIN}, Secret{gsm.GSMPUK}}));
    });
    if (IsBase())
        return steps.then([&] { return describeCall({}); }).then([&] { return StartRoverOrBase(request); });
    return steps.then([&] { return StartRover(Profile().CorrectionMsg); })
        .then([&] { return describeCall(Profile().Modem.MobileDialNumber); })
        .then([&] {
            Pause(20000);
            Progress(CLoadStr(text::LeicaDials));
            m_modem.hasCall = false;
            return SendLine(CommandText("$PLEIS,CNT,1,%s,1", m_port).waiting(40));
        })
        .then([&] { return waitForModemState(m_modem.hasCall, 30); });
}

G2Verdict G2Leica2::goOnline(const QByteArray &name, int internetSeconds)
{
    const structGsmG2 &gsm = Profile().Gsm;
    const char *device = hasInternalDevices() ? deviceClass() : "112";
    return G2Steps(attachDevice(withThreeAttempts({"$PLEIS,DPM,%s,%s,%s", device, name, m_port})))
        .then([&] {
            return SendWhileAccepted(
                {withThreeAttempts({"$PLEIS,NET,100,%s,1,0,%s,%s", m_port, gsm.GSMUsername, Secret{gsm.GSMPassword}}),
                    withThreeAttempts({"$PLEIS,NET,101,%s,1,0,%s,%s,%s,0,0", name, Secret{gsm.GSMPIN},
                        Secret{gsm.GSMPUK}, gsm.GSMAPN})});
        })
        .then([&] { return waitForModemState(m_modem.isInitialised, 40); })
        .then([&] {
            Progress(CLoadStr(text::JoiningMobileNetwork));
            return waitForModemState(m_modem.isOnline, internetSeconds);
        });
}

G2Verdict G2Leica2::setUpServer(const G2LinkRequest &request)
{
    const structNtripG2 &caster = Profile().Ntrip;
    const Secret password{caster.NTRIPPassword};
    const auto startRover = [this] { return StartRover(Profile().CorrectionMsg); };
    Progress(CLoadStr(text::ConnectingServer));
    if (Profile().Modem.MobileMode == SourceNetworkClient) {
        const structNetworkG2 &server = Profile().Network;
        const G2Verdict verdict = SendWhileAccepted({"$PLEIS,NET,102,100,0,0",
            withThreeAttempts({"$PLEIS,PRT,100,2,0,%s,%d,0", server.NetworkIPAddress, server.NetworkPort})});
        return G2Steps(verdict).then(startRover).then([&] {
            return SendLine(CommandText("$PLEIS,CTL,128,1").waiting(40, 3));
        });
    }
    const bool isServer = Profile().Modem.MobileMode == SourceNtripServer;
    G2Steps steps(SendWhileAccepted(
        {isServer ? withThreeAttempts({"$PLEIS,NET,102,100,1,0,%s,%s", caster.NTRIPUsername, password})
                  : withThreeAttempts({"$PLEIS,NET,102,100,2,0,MP,%s,%s", password, caster.NTRIPUsername}),
            withThreeAttempts({"$PLEIS,PRT,100,2,0,%s,%d,%d", caster.NTRIPIPAddress, caster.NTRIPPort, isServer})}));
    if (!isServer)
        return steps.then(startRover);
    return steps.then([&] {
        m_port = "100";
        return StartBase(
            request.ReferenceLatitude, request.ReferenceLongitude, request.ReferenceHeight, request.ReferenceID);
    });
}

G2Verdict G2Leica2::connectCaster(const QString &mountpoint, int format)
{
    G2Steps steps(Send("$PLEIS,CTL,128,0"));
    if (mountpoint.isEmpty())
        return steps.count(G2Verdict::Refused);
    if (format <= 0) {
        if (!m_state.SourceTable.FindMountpoint(mountpoint)) {
            G2DataNTRIPMountpoint typed;
            typed.Mountpoint = mountpoint;
            m_state.SourceTable.AddMountpoint(typed);
        }
        steps.then([&] { return askMountpoint(mountpoint); });
        const G2DataNTRIPMountpoint *entry = m_state.SourceTable.FindMountpoint(mountpoint);
        format = entry ? entry->FormatCode : 0;
        if (isAccepted(steps) && entry)
            ReportProfile([entry = *entry](structProfileG2 &profile) {
                profile.Ntrip.NTRIPCasterMountpoint = entry.Mountpoint;
                profile.Ntrip.NTRIPCasterFormat = entry.FormatCode;
                if (entry.FormatCode > 0)
                    profile.CorrectionMsg = entry.FormatCode;
                profile.Ntrip.NTRIPCasterNMEA = entry.Nmea;
            });
    }
    m_modem.hasCaster = false;
    const structNtripG2 &caster = Profile().Ntrip;
    steps
        .then([&] {
            return Send(
                "$PLEIS,NET,102,100,2,0,%s,%s,%s", mountpoint, Secret{caster.NTRIPPassword}, caster.NTRIPUsername);
        })
        .then([&] {
            stopAllRtk();
            return StartRover(format);
        })
        .then([&] { return SendLine(CommandText("$PLEIS,CTL,128,1").waiting(45)); });
    if (isAccepted(steps))
        return waitForModemState(m_modem.hasCaster, 20);
    ShowReceiverMessage();
    return steps;
}

G2Verdict G2Leica2::waitForModemState(const bool &hasChanged, int seconds)
{
    if (WaitUntil([&hasChanged] { return hasChanged; }, seconds * 1000))
        return G2Verdict::Accepted;
    ShowReceiverMessage();
    return IsCancelled() ? G2Verdict::Cancelled : G2Verdict::NoAnswer;
}

void G2Leica2::ShowReceiverMessage()
{
    if (!m_lastMessage.isEmpty() && !IsCancelled())
        ReportFailure(
            CLoadStr(Setup().is(receiver::Zenith25) ? text::ZenithReports : text::LeicaReports).arg(m_lastMessage));
}
