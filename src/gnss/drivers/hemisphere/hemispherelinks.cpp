// The correction links of a second-generation receiver.
#include "gnss/drivers/hemisphere/g2hemisphere2.h"

#include "foundation/text.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int internalRadio = RadioTwoBands;

/// Returns a command whose format ends with four placeholders for the login. They remain empty if there is no user
/// name.
template <class... Values>
CommandText withLogin(const char *format, const QString &user, const QString &password, const Values &...values)
{
    const char *comma = user.isEmpty() ? "" : ",";
    return {format, values..., comma, user, comma, Secret{user.isEmpty() ? QString() : password}};
}

CommandText toRadio(const CommandText &command) { return command.waiting(10); }

} // namespace

G2Verdict G2Hemisphere2::setUpLink(const G2LinkRequest &request)
{
    G2Steps steps(setUpDevice(request));
    steps.then([&] { return StartRoverOrBase(request); });
    if (request.Task == G2LinkTask::Rover && Profile().CorrectionMode == LinkDevice)
        steps.then([&] { return Send("$JASC,GPGGA,%.3f,%s", 1.0 / 60, correctionPortName()); });
    return steps;
}

G2Verdict G2Hemisphere2::setUpDevice(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::StartingCorrections));
    switch (Profile().CorrectionMode) {
    case LinkNone:
        return Send("$JDIFF,NONE");
    case LinkDevice:
        return G2Steps(takeRtkCorrections()).then([&] { return chooseCorrectionPort(); });
    case LinkRadio:
        return Profile().Radio.RadioModel == internalRadio ? setUpRadio(request) : G2Verdict::Accepted;
    case LinkModem:
        return setUpModem();
    case LinkSbas:
        return SendAll(
            {"$JDIFFX,INCLUDE,SBAS", "$JDIFFX,EXCLUDE,OMNIHP,OMNIVBS,RTCM3,RTCM2,EDIF,ROX,DFX,CMR", "$JDIFF,WAAS"});
    case LinkLBand:
        return setUpLBand(request);
    case LinkInternet:
        return setUpInternet();
    }
    return G2Verdict::Accepted;
}

G2Verdict G2Hemisphere2::takeRtkCorrections()
{
    const int link = Profile().CorrectionMode;
    const int seconds = link == LinkDevice ? -1 : 0;
    const G2Verdict formats = SendAll({CommandText("$JDIFFX,INCLUDE,RTCM3,RTCM2,EDIF,ROX,DFX,CMR").waiting(seconds),
        CommandText("$JDIFFX,EXCLUDE,OMNIHP,OMNIVBS,SBAS").waiting(seconds)});
    const G2Verdict service = SendAll({"$JHP,MODE,IGNORECONV,YES", "$JHP,LIMIT,0.0"});
    if (link == LinkDevice)
        return both(formats, service);
    const G2Verdict source = Send("$JDIFF,RTK");
    return link == LinkInternet ? source : both(service, source);
}

QString G2Hemisphere2::correctionPortName() const
{
    const auto &names = Setup().Model.PortNames;
    const size_t port = size_t(Profile().CorrectionPort.Port);
    return port < names.size() ? names[port] : QString();
}

G2Verdict G2Hemisphere2::chooseCorrectionPort()
{
    const QString name = correctionPortName();
    if (name.compare(m_portName, Qt::CaseInsensitive) == 0)
        return G2Verdict::Accepted;
    G2Steps steps(Send("$JDIFF,%s", name));
    if (!name.startsWith(u"BT", Qt::CaseInsensitive))
        steps.count(Send("$JBAUD,%d,%s", Profile().CorrectionPort.Baud, name));
    return steps;
}

G2Verdict G2Hemisphere2::SetUhfRadioPower(bool on)
{
    Send("$JRELAY,PORTC,$POWERSTATE");
    if (!on) {
        const G2Verdict verdict = Send("$JRELAY,PORTC,$POWERSTATE,UHFRADIO,OFF");
        Pause(1000);
        return verdict;
    }
    Progress(CLoadStr(text::PoweringRadio));
    SendLine(CommandText("$JRELAY,PORTC,$POWERSTATE,UHFRADIO,ON").waiting(0));
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int round = 0; round < 2 && !isAccepted(verdict); ++round) {
        Pause(2000);
        verdict = SendLine(CommandText("$JRELAY,PORTC,$JRADIO,VERSION").waiting(2, 40, 0));
    }
    return verdict;
}

void G2Hemisphere2::switchDevicesOff()
{
    Send("$JRELAY,PORTC,$POWERSTATE,GSM,OFF");
    SetUhfRadioPower(false);
}

G2Verdict G2Hemisphere2::setUpRadio(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::Rover || request.Task == G2LinkTask::Reference)
        return G2Steps(takeRtkCorrections()).then([&] { return SetUhfRadioPower(true); });
    return G2Steps(SetUhfRadioPower(true)).then([&] {
        if (request.Task == G2LinkTask::WriteRadio)
            return request.Radio ? writeRadio(*request.Radio) : G2Verdict::Accepted;
        Progress(CLoadStr(text::ReadingRadio));
        return SendAll({toRadio("$JRELAY,PORTC,$JRADIO,VERSION"), toRadio("$JRELAY,PORTC,$JRADIO,MODES"),
            toRadio("$JRELAY,PORTC,$JRADIO,POWER"), toRadio("$JRELAY,PORTC,$JRADIO,FREQUENCY")});
    });
}

G2Verdict G2Hemisphere2::writeRadio(const G2DataRadioConfig &radio)
{
    Progress(CLoadStr(text::WritingRadio));
    const int dbm = std::clamp(wholeDbm(radio.Power), 20, 30);
    const CommandText tuning = radio.Band == 400
        ? CommandText(
            "$JRELAY,PORTC,$JRADIO,FREQUENCY,%.6f.%.1f", radio.Frequency / 1e6, radio.GetCurrentBandwidth() / 1000.0)
        : CommandText("$JRELAY,PORTC,$JRADIO,CHANNEL,%d", radio.GetCurrentChannel());
    return SendAll({toRadio({"$JRELAY,PORTC,$JRADIO,POWER,%d", dbm}), toRadio(tuning)});
}

G2Verdict G2Hemisphere2::setUpModem()
{
    Progress(CLoadStr(text::JoiningMobileNetwork));
    const structGsmG2 gsm = Profile().Gsm;
    const structNetworkG2 server = Profile().Network;
    G2Steps steps(takeRtkCorrections());
    steps.then([&] { return Send("$JRELAY,PORTC,$POWERSTATE,GSM,ON"); }).then([&] {
        Pause(2000);
        return SendLine(withLogin("$JRELAY,PORTC,$APNCFG,%s%s%s%s%s", gsm.GSMUsername, gsm.GSMPassword, gsm.GSMAPN));
    });
    if (!isAccepted(steps) || Profile().Modem.MobileMode != SourceNetworkClient)
        return steps;
    return connectModem(withLogin("$JRELAY,PORTC,$GSMCFG,DIRECT,%s,%d%s%s%s%s", server.NetworkUsername,
                            server.NetworkPassword, server.NetworkIPAddress, server.NetworkPort),
        false);
}

G2Verdict G2Hemisphere2::connectModem(const CommandText &configuration, bool isNtrip)
{
    constexpr int registered = 13, connected = 24, streaming = 8;
    const auto askStatus = [this] { return Send("$JRELAY,PORTC,$GSM,STATUS"); };
    Progress(CLoadStr(text::ConnectingServer));
    m_modem = {};
    G2Steps steps(askStatus());
    const int polls = m_modem.signal < registered ? 40 : 20;
    steps.then([&] { return SendLine(configuration); });
    for (int poll = 0; poll < polls && isAccepted(steps); ++poll) {
        Pause(1000);
        if (!isAccepted(steps.count(askStatus()))
            || (m_modem.signal == connected && (!isNtrip || m_modem.state == streaming)))
            return steps;
        if (isNtrip && m_modem.error != 0)
            break;
    }
    return both(steps, G2Verdict::Refused);
}

G2Verdict G2Hemisphere2::setUpLBand(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::ReadRadio) {
        Progress(CLoadStr(text::ReadingLBandService));
        const G2Verdict verdict = SendAll({"$JLBEAM", "$JFREQ"});
        m_state.RadioConfig.Frequency = WorkingData.LBand.Frequency;
        m_state.RadioConfig.LinkRates.Set(WorkingData.LBand.BitRate);
        return verdict;
    }
    if (request.Task != G2LinkTask::WriteRadio)
        return startLBand();
    Progress(CLoadStr(text::SettingLBandService));
    if (!request.Radio)
        return G2Verdict::Accepted;
    if (request.Radio->Frequency < 1)
        return Send("$JFREQ,0");
    return Send("$JFREQ,%.1f,%d", request.Radio->Frequency / 1000, request.Radio->GetCurrentLinkRate());
}

G2Verdict G2Hemisphere2::startLBand()
{
    Progress(CLoadStr(text::HemisphereStartsLBand));
    const bool hasVbs = Profile().OmniStar.OmniStarMode & OmniStarVbs,
               hasHp = Profile().OmniStar.OmniStarMode & OmniStarHp;
    G2Steps steps(Send("$JBOOT,OMNI"));
    if (hasVbs || hasHp)
        steps.count(Send("$JDIFFX,INCLUDE%s%s", hasVbs ? ",OMNIVBS" : "", hasHp ? ",OMNIHP" : ""));
    steps.count(SendAll(
        {{"$JDIFFX,EXCLUDE,RTCM3,RTCM2,EDIF,ROX,DFX,CMR,SBAS%s%s", hasVbs ? "" : ",OMNIVBS", hasHp ? "" : ",OMNIHP"},
            "$JHP,MODE,IGNORECONV,NO", "$JHP,LIMIT,0.0", "$JDIFF,LBAND"}));
    Send("$JHP,MODE,AUTOSEED,YES");
    return steps;
}

G2Verdict G2Hemisphere2::setUpInternet()
{
    const int dataPort = Profile().InternetDataPort;
    Internet.ForwardTarget = dataPort ? CorrectionTarget::PassThroughPort
        : hasPortC()                  ? CorrectionTarget::ReceiverPort
                                      : CorrectionTarget::Driver;
    if (dataPort)
        Internet.SetPassThroughPort(dataPort, Profile().CorrectionPort.Baud);
    return G2Steps(takeRtkCorrections())
        .then([&] { return dataPort ? chooseCorrectionPort() : Send("$JDIFF,THIS"); })
        .then([&] {
            Progress(CLoadStr(text::TestingInternet));
            return SetupInternetLink();
        });
}

G2Verdict G2Hemisphere2::ForwardCorrections(QByteArrayView corrections)
{
    return corrections.isEmpty() ? G2Verdict::Refused : SendRaw(QByteArray(corrections.toByteArray() + "\r\n"));
}

G2Verdict G2Hemisphere2::readTableByModem(bool)
{
    const structNtripG2 &caster = Profile().Ntrip;
    return SendLine(
        CommandText("$JRELAY,PORTC,$GSMCFG,NTRIP,%s,%d", caster.NTRIPIPAddress, caster.NTRIPPort).waiting(45));
}

G2Verdict G2Hemisphere2::connectByModem(const QString &mountpoint, int format, bool)
{
    const structNtripG2 &caster = Profile().Ntrip;
    const CommandText configuration = withLogin("$JRELAY,PORTC,$GSMCFG,NTRIP,%s,%d,%s%s%s%s%s", caster.NTRIPUsername,
        caster.NTRIPPassword, caster.NTRIPIPAddress, caster.NTRIPPort, mountpoint);
    return WithReceiverQuiet(
        [&] { return G2Steps(connectModem(configuration, true)).then([&] { return StartRover(format); }); });
}

G2Verdict G2Hemisphere2::closeLink()
{
    m_nextBasePoll.reset();
    if (hasPortC())
        switchDevicesOff();
    const G2Verdict verdict = SendAll({"$JDIFF,NONE", "$JMODE,BASE,NO"});
    WorkingData.Position.Vector = {};
    ClearCorrection();
    PublishData(false);
    return verdict;
}
