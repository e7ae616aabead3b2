// Passes each message to its parser, and decides which command it answers.
#include "gnss/drivers/navcom/g2navcom.h"

#include "gnss/drivers/common/gpstime.h"
#include "gnss/drivers/navcom/starfiredatum.h"

using navcom::Line;

namespace {

bool asksOnce(const Line &command) { return command.name() == "[OUTPUT]" && command.field(3) == "ONCE"; }
bool isDrive(const QByteArray &word) { return word == "A:" || word == "B:"; }

} // namespace

Reply G2Navcom::ParseMessage(const QByteArray &message)
{
    if (navcom::isBlock(message)) {
        const std::optional<navcom::Block> block = navcom::blockOf(message);
        if (!block)
            return DropDamaged();
        readBlock(*block);
        return acceptedIf(!LastCommand.isEmpty() && asksOnce(Line(LastCommand))
            && QByteArrayView(Line(LastCommand).field(2)) == block->name);
    }
    if (QByteArrayView(message).trimmed().isEmpty())
        return Reply::None;
    const Line line(message), command(LastCommand);
    const bool isAsked = line.name() == command.name();
    if (line.name() == "[OK]" || line.name() == "[??]" || line.text().startsWith("??"))
        return readAcknowledgement(line, command);
    if (command.name() == "[FSDIR]" && line.name().endsWith("FSDIR]"))
        return navcom::readDirectory(line, m_state.Files);
    if (const Reply reply = readStatusLine(line); reply != Reply::None) {
        PublishData(false);
        const bool answersCommand = isAsked || (asksOnce(command) && line.name() == '[' + command.field(2) + ']');
        return answersCommand ? reply : Reply::None;
    }
    if (!isAsked)
        return Reply::None;
    const Reply answer = readAskedLine(line, command);
    PublishData(false);
    return answer;
}

/// Returns the date by the receiver. The handheld's clock may be wrong by years, and the datum changes with time.
QDate G2Navcom::dayOfReceiver() const
{
    const QDateTime &time = WorkingData.Position.Time;
    return (time == gpsTimeOrigin ? QDateTime::currentDateTimeUtc() : time).date();
}

void G2Navcom::readBlock(const navcom::Block &block)
{
    if (block.name == "PVT1B") {
        std::optional<navcom::Solution> solution = navcom::readSolution(block, WorkingData);
        if (!solution)
            return;
        m_week = block.time.week;
        m_usedSatellites = std::move(solution->usedSatellites);
        ReportedPosition &position = solution->position;
        if (solution->isStarFire) {
            const auto *time = std::get_if<GpsTime>(&position.time);
            position.geodetic = shiftStarFireDatum(position.geodetic, Profile().LBand,
                StarFireDatumDirection::ToProfile, time ? utcOf(*time).date() : dayOfReceiver());
        }
        position.subtractedAntennaHeight = m_subtractedAntennaHeight;
        PublishPosition(position);
    } else if (block.name == "RTKSTATUS1B") {
        navcom::readBaseline(block, WorkingData.Position);
    } else if (block.name == "ECHODGPSB") {
        navcom::readCorrectionEcho(block, WorkingData.Correction);
    } else if (block.name == "SFSTATUS1B") {
        if (navcom::readServiceStatus(block, WorkingData.LBand))
            restartLockTimer();
        m_isSwitchToIpDue = Profile().LBand.LBandSourceAutoSwitch && m_lockLostAt->hasExpired();
    } else if (block.name == "CHNLSTATUS1B") {
        navcom::readChannels(block, m_usedSatellites, WorkingData.Satellites);
        PublishData(false);
    } else if (block.name == "SFSATLIST1B") {
        navcom::readServiceSatellites(block, WorkingData.LBand);
        PublishData(false);
    } else if (block.name == "SFLICENSEB") {
        navcom::readSubscription(block, QDate::currentDate(), WorkingData.LBand);
        PublishData(false);
    }
}

/// Some commands are acknowledged at once, but only end with a later message.
Reply G2Navcom::readAcknowledgement(const Line &line, const Line &command) const
{
    const QByteArray of = line.field(2).toUpper();
    if (of.contains("PACKB")) // for corrections, which do not await an answer
        return Reply::None;
    if (line.name() != "[OK]")
        return Reply::Refused;
    if ('[' + of + ']' != command.name())
        return Reply::Accepted;
    const bool goesOn = (asksOnce(command) && !command.field(2).isEmpty() && !command.field(5).startsWith("FH"))
        || (of == "LOGFILE" && isDrive(command.field(2)) && command.field(3) == "START")
        || (of == "FSFORMAT" && isDrive(command.field(2)));
    return acceptedIf(!goesOn);
}

/// Parses lines that are used whatever command is waiting.
Reply G2Navcom::readStatusLine(const Line &line)
{
    const QByteArray name = line.name();
    if (name == "[PING]")
        return Reply::Accepted;
    if (name == "[MSGPRODUCTINFO]" || name == "[PRODUCTINFO]") {
        WorkingData.Hardware.IdentTexts[0] = QString::fromLatin1(line.rest()).replace(u',', u'/');
        if (name == "[PRODUCTINFO]")
            m_productTexts = {line.string(2), line.string(3)};
        return Reply::Accepted;
    }
    if (name == "[BATSTAT]")
        return acceptedIf(navcom::readBatteries(line, WorkingData.Hardware));
    if (name == "[3RDPARTYRTKGLONASS]")
        return replyOf(readGlonassBias(line));
    if (name == "[REFSTNPOS]" || name == "[BASEINFOA]")
        return acceptedIf(navcom::readStationPosition(line, WorkingData.Correction.ReferencePosition));
    if (name == "[RADIOSTAT]")
        return replyOf(navcom::readRadioStatus(line, WorkingData.Radio));
    return readServiceLine(line);
}

Reply G2Navcom::readServiceLine(const Line &line)
{
    G2DataLBandConfig &config = m_state.LBandConfig;
    if (line.name() == "[RTKMODE]" && line.count() >= 4) {
        m_lastRtkModeText = line.text();
        WorkingData.Correction.CorrectionType = line.string(2).remove(QStringLiteral("BASE"));
        WorkingData.Correction.ReferenceId = line.string(4);
        if (line.count() >= 8)
            config.PppService = line.field(8) == "X_ON";
        return Reply::Accepted;
    }
    if (line.name() == "[RAPIDRECOVERY]") {
        const bool isOn = line.field(2) == "ENABLE";
        if (line.field(2).isEmpty() || (isOn && !line.number(3)))
            return Reply::Refused;
        config.Options[G2DataLBandConfig::RapidRecovery] = isOn;
        if (isOn)
            config.Options[G2DataLBandConfig::RapidRecoveryMerit] = line.integer(3);
        return Reply::Accepted;
    }
    if (line.name() != "[PRDGPSMODE]" || line.count() != 4 || line.field(2) != "SFRTG")
        return Reply::None;
    config.PppEnabled = line.field(3) == "ON";
    config.ServiceSource = line.field(4) != "INTERNAL";
    return Reply::Accepted;
}

bool G2Navcom::readGlonassBias(const Line &line)
{
    const bool isOn = line.field(2) == "ON";
    m_glonassBiasMode = isOn ? int(biasModes.indexOf(line.field(3))) + 1 : 0;
    m_glonassBias = m_glonassBiasMode == manualBias ? line.number(4).value_or(0) : 0;
    if (!isOn)
        return !line.field(2).isEmpty();
    return m_glonassBiasMode == manualBias ? line.number(4).has_value() : m_glonassBiasMode != 0;
}

/// Parses lines that are only used as the answer to a command with the same name.
Reply G2Navcom::readAskedLine(const Line &line, const Line &command)
{
    const QByteArray name = line.name();
    if (name == "[VERSION]") {
        navcom::readVersion(line, WorkingData.Hardware);
    } else if (name == "[INPUTSWOPTION]") {
        if (navcom::readOptions(line, WorkingData.Hardware))
            m_state.SupportedConstellations = SYSTEM_GLONASS;
    } else if (name == "[RADIO]") {
        return acceptedIf(command.count() == 1 && navcom::readRadioSettings(line, m_state.RadioConfig));
    } else if (name == "[RTGQUICKSTART]") {
        return acceptedIf(navcom::readQuickStart(line, WorkingData.LBand));
    } else if (name == "[DEFINESFSAT]") {
        if (line.field(2) == "DEFINE" && line.number(3) && line.number(4))
            ReportProfile([id = line.integer(3), frequency = *line.number(4)](structProfileG2 &profile) {
                profile.LBand.LBandUserDefSatID = id;
                profile.LBand.LBandUserDefSatFreq = frequency;
            });
        return acceptedIf(line.field(2) == "DEFINE" || line.field(2) == "NONE");
    } else if (name == "[USEPROFILE]" || (name == "[PROFILE]" && m_profileName == u"NONE")) {
        if (line.string(2).isEmpty())
            return Reply::None;
        m_profileName = line.string(2);
    } else {
        return readFileLine(line, command);
    }
    return Reply::Accepted;
}

Reply G2Navcom::readFileLine(const Line &line, const Line &command)
{
    const QByteArray name = line.name();
    const Line onDrive(QByteArray(line.text()).replace("A: ", "A:,").replace("B: ", "B:,"));
    const QString state = onDrive.string(3);
    if (name == "[LOGFILE]" && (command.count() < 2 || command.field(2) == onDrive.field(2))) {
        const bool hasStopped = state.startsWith(u"STOPPED"), isRunning = state.startsWith(u"RUNNING");
        if (hasStopped || state.startsWith(u"ERROR"))
            m_state.Files.SetCurrentFile({});
        if (!hasStopped && !isRunning)
            return Reply::None;
        return acceptedIf(command.field(3) != (isRunning ? "STOP" : "START"));
    }
    if (name == "[FSDRIVE]")
        return acceptedIf(navcom::readMemory(line, command.field(2), m_state.Files));
    if (name == "[FSDELETE]")
        return replyOf(!line.text().contains("UNKNOWN"));
    if (name == "[FSFORMAT]" && isDrive(onDrive.field(2))) {
        Progress(state);
        return acceptedIf(state.startsWith(u"FORMATTING DONE"));
    }
    if (name != "[LOGFILEAUTOSTART]")
        return Reply::None;
    if (line.count() >= 2)
        m_logAutoStart = line.field(2).contains("ON");
    return replyOf(line.count() >= 2);
}
