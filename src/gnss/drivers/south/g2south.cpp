#include "gnss/drivers/south/g2south.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int externalLinkBaud = 19200;
constexpr int ageStationAndBase = 4 | 32 | 64;

const char *formatWord(int format)
{
    switch (format) {
    case FormatRtcm2:
        return "rtcm23";
    case FormatCmr:
        return "cmr";
    case FormatScmrx:
        return "scmrx";
    default:
        return "rtcm30";
    }
}

} // namespace

G2South::G2South(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.separators = ",|*",
            .syncQuery = {"#sic,,get,device.sys_mode"},
            .trackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_GALILEO | SYSTEM_BDS,
            .linkInfo = ageStationAndBase}),
      m_lastModeChangeMs(Setup().Clock.nowMs())
{
}

G2Verdict G2South::SendCommandLine(const CommandText &command) { return SendLine(command.waiting(3, 3)); }

G2Verdict G2South::WaitModeSpacing()
{
    constexpr qint64 spacingMs = 5000;
    const bool hasWaited = Pause(int(std::max<qint64>(0, m_lastModeChangeMs + spacingMs - Setup().Clock.nowMs())));
    m_lastModeChangeMs = Setup().Clock.nowMs();
    return hasWaited ? G2Verdict::Accepted : G2Verdict::Cancelled;
}

G2Verdict G2South::Identify() { return SendCommand("#sic,,log,gpxxx\r\n"); }

G2Verdict G2South::Initialise()
{
    const auto sendTwice = [this](const CommandText &command) { SendAll({command.waiting(0), command.waiting(0)}); };
    G2Steps steps(QueryReceiverInfo());
    if (isAccepted(steps)) {
        for (const char *sentence : {"gga", "gsa", "zda"})
            steps.count(SendCommandLine({"#sic,,log,%s,ontime,1", sentence}));
        sendTwice("#sic,,log,gst,ontime,1");
        steps.count(SendCommandLine("#sic,,log,gsv,ontime,5"));
        sendTwice("#sic,,log,bpq,ontime,10");
    }
    return steps;
}

G2Verdict G2South::QueryReceiverInfo() { return SendCommandLine("#sic,,log,gpxxx"); }

G2Verdict G2South::enterMode(Mode mode)
{
    m_sysMode = Mode::Other;
    const G2Verdict asked = SendCommandLine("#sic,,get,device.sys_mode");
    if (!isAccepted(asked) || m_sysMode == mode)
        return asked;
    const G2Verdict changed = Send("#sic,,set,device.sys_mode,%s", mode == Mode::Base ? "base" : "rover");
    return both(changed, WaitModeSpacing());
}

G2Verdict G2South::StartRover(int) { return enterMode(Mode::Rover); }

G2Verdict G2South::StartBase(double latitude, double longitude, double height, int)
{
    return G2Steps(enterMode(Mode::Base))
        .then([&] {
            Send("#sic,,set,device.stopbase");
            return Send("#sic,,set,gnss.base,single|rtk|%s|1|10.000|22|20.000|", formatWord(Profile().CorrectionMsg));
        })
        .then([&] {
            Pause(8000);
            return Send(
                "#sic,,set,device.startbase,%.10f|%.10f|%.4f", latitude, longitude, height + PhaseCentreHeight());
        });
}

G2Verdict G2South::setUpLink(const G2LinkRequest &request)
{
    G2Steps steps(setUpDevice(request));
    return Profile().CorrectionMode == LinkNone ? steps : steps.then([&] { return StartRoverOrBase(request); });
}

G2Verdict G2South::chooseDataLink(const char *link)
{
    const G2Verdict verdict = SendCommandLine({"#sic,,set,device.cur_datalink,%s", link});
    return both(verdict, WaitModeSpacing());
}

G2Verdict G2South::setUpDevice(const G2LinkRequest &request)
{
    switch (Profile().CorrectionMode) {
    case LinkDevice:
        return chooseDataLink("ext");
    case LinkRadio:
        return G2Steps(chooseDataLink("uhf")).then([&] {
            if (request.Task == G2LinkTask::ReadRadio)
                return readRadio();
            if (request.Task != G2LinkTask::WriteRadio)
                return G2Verdict::Accepted;
            Progress(CLoadStr(text::WritingRadio));
            return Send(
                "#sic,,set,radio.cur_channel,%d", request.Radio.value_or(m_state.RadioConfig).GetCurrentChannel());
        });
    case LinkModem:
        return G2Steps(chooseDataLink("network")).then([&] { return closeNetwork(); }).then([&] {
            return setUpModem();
        });
    case LinkInternet:
        return setUpInternet();
    }
    return G2Verdict::Accepted;
}

G2Verdict G2South::readRadio()
{
    Progress(CLoadStr(text::ReadingRadio));
    G2Steps steps;
    if (Setup().is(receiver::S82Of2013)) {
        steps.count(SendCommandLine("#sic,,get,radio.frequency"));
    } else {
        m_state.RadioConfig.RemoveAllChannels();
        for (int channel = 1; channel <= 8; ++channel)
            m_state.RadioConfig.AddChannel(channel, QString::number(channel), 0, 0);
    }
    return steps.then([&] { return SendCommandLine("#sic,,get,radio.cur_channel"); });
}

G2Verdict G2South::setUpModem()
{
    Pause(3000);
    Progress(CLoadStr(text::CheckingSignal));
    const G2Verdict verdict = sendModemParameters(NetworkStep::LinkSetUp, {});
    if (verdict == G2Verdict::NoAnswer)
        ReportFailure(CLoadStr(text::NoMobileSignal));
    return verdict;
}

G2Verdict G2South::setUpInternet()
{
    const int dataPort = Profile().InternetDataPort;
    const G2Verdict verdict = dataPort ? chooseDataLink("ext") : WaitModeSpacing();
    if (!isAccepted(verdict))
        return verdict;
    Internet.ForwardTarget = dataPort ? CorrectionTarget::PassThroughPort : CorrectionTarget::ReceiverPort;
    if (dataPort) {
        ReportProfile([](structProfileG2 &profile) { profile.CorrectionPort.Baud = externalLinkBaud; });
        Internet.SetPassThroughPort(dataPort, externalLinkBaud);
    }
    Progress(CLoadStr(text::TestingInternet));
    return SetupInternetLink();
}

G2Verdict G2South::closeNetwork() { return SendCommandLine("#sic,,set,network.close"); }

G2Verdict G2South::sendModemParameters(NetworkStep step, const QString &mountpoint)
{
    const QString &code = Setup().Services.SouthModemCode;
    if (code.isEmpty())
        return Refuse(CLoadStr(text::SouthModemCodeMissing));
    m_networkStep = step;
    const structNtripG2 &caster = Profile().Ntrip;
    const structGsmG2 &gsm = Profile().Gsm;
    return SendLine(
        CommandText("#sic,,set,network.allpara,S82|S82|0|0|MODEGPRS|MODENTRIP|%s|%d|%s|%s:%s|%s|%s|%s|||OFF||%s",
            caster.NTRIPIPAddress, caster.NTRIPPort, mountpoint, caster.NTRIPUsername, Secret{caster.NTRIPPassword},
            gsm.GSMAPN, gsm.GSMUsername, Secret{gsm.GSMPassword}, Secret{code})
            .waiting(30));
}

G2Verdict G2South::readTableByModem(bool)
{
    m_state.SourceTable.Clear();
    return G2Steps(SendLine(CommandText("#sic,,get,network.sourcetable").waiting(120))).then([&] {
        return closeNetwork();
    });
}

/// Starts the rover first, because corrections that arrive earlier would be lost.
G2Verdict G2South::ConnectMountpoint(const QString &mountpoint, int format, bool sendPosition)
{
    if (Profile().CorrectionMode != LinkInternet)
        return G2Commanded::ConnectMountpoint(mountpoint, format, sendPosition);
    return G2Steps(StartRover(format)).then([&] { return ConnectInternetMountpoint(mountpoint, sendPosition); });
}

G2Verdict G2South::connectByModem(const QString &mountpoint, int, bool)
{
    G2Steps steps(closeNetwork());
    if (mountpoint.isEmpty())
        return steps;
    return steps.then([&] { return sendModemParameters(NetworkStep::Mountpoint, mountpoint); }).then([&] {
        return SendLine(CommandText("#sic,,set,network.init").waiting(120));
    });
}

G2Verdict G2South::closeLink()
{
    G2Verdict verdict = G2Verdict::Accepted;
    if (IsBase())
        verdict = Send("#sic,,set,device.stopbase");
    else if (Profile().CorrectionMode == LinkModem)
        verdict = closeNetwork();
    return verdict == G2Verdict::Refused ? G2Verdict::Accepted : verdict; // there was nothing to stop
}
