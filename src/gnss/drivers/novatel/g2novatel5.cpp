#include "gnss/drivers/novatel/g2novatel5.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "text_gnss.h"
#include "text_gnss_drivers.h"

CommandSet G2Novatel5::commandSetOf(Path path)
{
    return {.framing = FRAMING_OEM_BINARY_TEXT,
        .separators = " ,",
        .syncQuery = {"log gpgga once"},
        .linkStatus = {"log refstationa once", "log portstatsa once"},
        .lBandStatus = {"log lbandinfoa once", "log lbandstata once", "log hpdebuga once"},
        .satellites = {"log gpgsa once", "log gpgsv once"},
        .memory = {"log filechannela once"},
        .resetRtk = {"rtkcommand reset"},
        .reset = {"reset"},
        .leaveWorkMode = {"interfacemode all novatel novatel on"},
        .powerOff = {"softpower now"},
        .linkInfo = path == Path::Plain ? 0x77 : 0x67};
}

G2Novatel5::Path G2Novatel5::pathOf(const G2Setup &setup)
{
    return setup.is(receiver::A20Novatel) ? Path::Packet : setup.is(receiver::StonexS8) ? Path::Modem : Path::Plain;
}

G2Novatel5::G2Novatel5(G2Setup setup) : G2Novatel5(setup, pathOf(setup), commandSetOf(pathOf(setup))) { }

G2Novatel5::G2Novatel5(G2Setup setup, Path path, CommandSet commandSet)
    : G2Controlled(std::move(setup), std::move(commandSet)),
      m_path(path)
{
}

G2Verdict G2Novatel5::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    if (m_path != Path::Packet)
        return G2Commanded::Transmit(line, retryPolicy);
    if (!IsCancelled())
        return SendRadioPacket(PacketReceiverCommand, line, retryPolicy.timeoutSeconds);
    // Commands that restore settings are sent even after a cancel.
    if (const auto packet = complementPacket('^', PacketReceiverCommand, line))
        SendRaw(*packet);
    return G2Verdict::Cancelled;
}

G2Verdict G2Novatel5::Identify()
{
    if (Setup().is(receiver::WakingNovatel))
        SendRaw(QByteArrayView("NOVATEL"));
    return askVersion();
}

/// The line end before the command completes whatever the board received at other baud rates.
G2Verdict G2Novatel5::askVersion()
{
    const G2Verdict verdict = Transmit(MarkedBytes("\r\nlog versiona once\r\n"), {});
    return isAccepted(verdict) || IsCancelled() ? verdict : Transmit(MarkedBytes("log versiona once\r\n"), {});
}

/// Only the datum and the undulation decide the result: without them a base would get a wrong position.
G2Verdict G2Novatel5::sendBasicSettings()
{
    StopOutput();
    G2Steps steps(Send("datum wgs84"));
    SendAll({"dynamics foot", "magvar auto", "posave off", "unlockoutall"});
    steps.count(Send("undulation user 0"));
    Send("nmeatalker auto");
    return steps;
}

void G2Novatel5::sendSurveySettings()
{
    SetAntenna();
    SetPositionMode();
    SetDynamics(true, true);
    SetConstellations(m_state.SupportedConstellations);
}

G2Verdict G2Novatel5::Initialise()
{
    const G2Verdict verdict = sendBasicSettings();
    m_path == Path::Packet ? sendPacket(PacketRadioKind) : Send("interfacemode novatel novatel on");
    sendSurveySettings();
    if (m_path == Path::Plain)
        SendAll({"log assignlbanda", "saveconfig"});
    if (m_path != Path::Packet && isAccepted(QueryReceiverInfo()) && m_path == Path::Modem)
        checkWorkMode();
    return verdict;
}

void G2Novatel5::checkWorkMode()
{
    if (WorkingData.Hardware.IdentTexts[3] == (IsBase() ? u"BASE" : u"ROVER"))
        return;
    if (isAccepted(SendModemPacket(ModemPacketWorkMode, QByteArray(1, IsBase()))))
        Notify(CLoadStr(text::GnssReceiver), CLoadStr(IsBase() ? text::WorkModeNowBase : text::WorkModeNowRover));
}

/// Ignores the result: the program subtracts the antenna height itself, so boards without this command work as well.
G2Verdict G2Novatel5::SetAntenna()
{
    Send("rtkantenna unknown disable");
    return G2Verdict::Accepted;
}

G2Verdict G2Novatel5::SetElevationMask(int degrees)
{
    const G2Verdict verdict = Send("ecutoff %d", degrees);
    // Boards without GLONASS refuse the first command, and boards without RTK the second.
    const G2Verdict others = SendAll({{"gloecutoff %d", degrees}, {"rtkelevmask user %d", degrees}});
    return others == G2Verdict::Refused ? verdict : both(verdict, others);
}

G2Verdict G2Novatel5::QueryReceiverInfo()
{
    return endReceiverInfo(WithOutputStopped([this]() -> G2Verdict {
        if (m_path == Path::Packet)
            return askPackets({1, 2, 17, 18, 3, 4, PacketVoltage});
        if (m_path == Path::Plain)
            return SendAll({"log rxhwlevelsa once", "log rxstatusa once", "log versiona once"});
        return G2Steps(SendModemPacket(ModemPacketIdentity)).count(SendModemPacket(ModemPacketBattery));
    }));
}

G2Verdict G2Novatel5::askPackets(std::initializer_list<int> commands)
{
    G2Steps steps;
    for (const int command : commands)
        steps.then([&] { return sendPacket(command); });
    return steps;
}

G2Verdict G2Novatel5::endReceiverInfo(G2Verdict verdict)
{
    if (!isAccepted(verdict))
        WorkingData.Hardware = {};
    PublishData(false);
    return verdict;
}

G2Verdict G2Novatel5::RequestSatellites()
{
    m_satellites.begin();
    return G2Controlled::RequestSatellites();
}

G2Verdict G2Novatel5::StartOutput()
{
    m_outputStopCount = std::max(0, m_outputStopCount - 1);
    if (m_outputStopCount > 0)
        return G2Verdict::Accepted;
    m_isOutputOn = true;
    return switchLogsOn();
}

G2Verdict G2Novatel5::switchLogsOn()
{
    const char *form = m_path == Path::Packet ? "b" : "a";
    G2Steps steps(Send("log psrdop%s ontime 1.0", form));
    if (const G2Verdict baseline = Send("log bslnxyz%s ontime 1.0", form); baseline != G2Verdict::Refused)
        steps.count(baseline); // a board without RTK refuses this log, which is no failure
    return steps.count(Send("log bestpos%s ontime 1.0", form));
}

G2Verdict G2Novatel5::StopOutput()
{
    m_isOutputOn = false;
    ++m_outputStopCount;
    return Send("unlogall thisport");
}

G2Verdict G2Novatel5::sendDynamics(bool kinematic) { return Send("rtkdynamics %s", kinematic ? "dynamic" : "static"); }

G2Verdict G2Novatel5::sendConstellations(int systems)
{
    return Send(systems & SYSTEM_GLONASS ? "unassignall" : "assignall glol1l2 idle");
}

/// Accepts silence too: the board may reset before it answers.
G2Verdict G2Novatel5::ResetRtkEngine()
{
    const G2Verdict verdict = G2Controlled::ResetRtkEngine();
    return verdict == G2Verdict::NoAnswer ? G2Verdict::Accepted : verdict;
}

bool G2Novatel5::isAskedFor(QByteArrayView log) const
{
    return LastCommand.contains(QByteArray("log " + log.toByteArray().toLower() + " once"));
}

Reply G2Novatel5::ParseMessage(const QByteArray &message)
{
    if (oem::isBinaryLog(message)) {
        const std::optional<oem::BinaryLog> log = oem::binaryLog(message);
        if (!log)
            return DropDamaged();
        if (const auto position = oem::readSolution(*log, WorkingData))
            PublishPosition(*position);
        return Reply::None;
    }
    if (const QByteArray port = oem::promptingPort(message); !port.isEmpty())
        m_connectedPortName = port;
    return readLine(oem::withoutPrompt(message));
}

Reply G2Novatel5::readLine(const QByteArray &line)
{
    // "<OK" does not answer a query, which a log answers, or a text for a device, which the device answers.
    if (line == "<OK") {
        const bool waitsForMore = LastCommand.contains(" once\r") || LastCommand.startsWith("send");
        return acceptedIf(!waitsForMore);
    }
    if (line.startsWith('#')) {
        const std::optional<oem::TextLog> log = oem::textLog(line);
        return log ? readLog(*log) : DropDamaged();
    }
    if (line.contains("<ERROR"))
        return Reply::Refused;
    if (!line.startsWith("$G"))
        return Reply::None;
    if (!ValidateMessageChecksum(line))
        return DropDamaged();
    const SatelliteSentences::ParseResult result = m_satellites.read(MessageFields(line), WorkingData.Satellites);
    if (result == SatelliteSentences::ListIsComplete)
        PublishData(false);
    return acceptedIf(result == SatelliteSentences::ListIsComplete ? isAskedFor("gpgsv")
            : result == SatelliteSentences::UsedAreKnown           ? isAskedFor("gpgsa")
                                                                   : line.mid(3, 3) == "GGA" && isAskedFor("gpgga"));
}

Reply G2Novatel5::readLog(const oem::TextLog &log)
{
    if (const auto position = oem::readSolution(log, WorkingData)) {
        PublishPosition(*position);
        return Reply::None;
    }
    if (log.name == "PSRDOPA" || log.name == "BSLNXYZA") // published together with the position
        return Reply::None;
    if (log.name.startsWith("PASS"))
        return LastCommand.startsWith("send") ? m_passThrough.read(log, m_state.SourceTable) : Reply::None;
    if (log.name == "FIXA") {
        m_fixPosition = oem::fixedPosition(log);
        return isAskedFor(log.name) ? replyOf(m_fixPosition.has_value()) : Reply::None;
    }
    const int link = Profile().CorrectionMode;
    const QString service = link == LinkLBand ? "OmniSTAR" : link == LinkCdgps ? "CDGPS" : "User";
    const bool isRead = log.name == "REFSTATIONA"
        || oem::readHardware(log, WorkingData.Hardware, m_state.SupportedConstellations)
        || oem::readPortStatistics(log, m_correctionPortName, WorkingData.Correction)
        || oem::readLBand(log, service, WorkingData.LBand, m_state.LBandConfig)
        || oem::readFiles(log, m_state.Files, m_logFileName);
    if (isRead)
        PublishData(false);
    const bool isLast = log.name != "DIRENTA" || log.sequence == 0;
    return acceptedIf(isRead && isLast && isAskedFor(log.name));
}
