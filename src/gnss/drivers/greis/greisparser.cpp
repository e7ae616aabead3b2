// Passes each line to its parser, and decides whether it answers the waiting command.
#include "gnss/drivers/greis/g2greis.h"

#include "foundation/text.h"
#include "gnss/corrections/sourcetablereader.h"
#include "text_gnss_packet_drivers.h"

namespace {

constexpr int headerSize = 5;
constexpr int navposFields = 26;

} // namespace

Reply G2Greis::ParseMessage(const QByteArray &message)
{
    if (greis::ReplyLines::isReply(message)) {
        const std::optional<greis::Reply> reply = m_replyLines.add(message);
        return reply ? answerOf(*reply) : Reply::None;
    }
    return message.startsWith("$G") ? readSatellites(message) : readDataMessage(message);
}

/// Data messages never answer a command.
Reply G2Greis::readDataMessage(const QByteArray &line)
{
    if (line.size() <= headerSize + 3 || line[headerSize] != ',')
        return Reply::None;
    const bool hasCheck = line[line.size() - 3] == '@';
    if (!ValidateMessageChecksum(line))
        return DropDamaged();
    QByteArray text = hasCheck ? line.chopped(3) : line;
    text.removeIf([](char c) { return c == '"'; }); // they mark the seconds of angles
    const MessageFields fields(text);
    const QByteArrayView name = fields.GetField(2);
    if (name == "NAVPOS") {
        const auto position = greis::readPosition(fields, QDateTime::currentDateTimeUtc(), WorkingData);
        if (position && !hasCheck && fields.CountFields() < navposFields) // incomplete, possibly within a number
            return DropDamaged();
        position ? TakePosition(*position) : WorkingData.ResetSolution();
        PublishData(true);
        PositionMessageReceived();
        return Reply::None;
    }
    G2DataCorrection &correction = WorkingData.Correction;
    if (name == "BASLIN") {
        greis::readBaseline(fields, WorkingData.Position);
    } else if (name == "POSCOV") {
        greis::readCovariance(fields, WorkingData.Position);
    } else if (name == "DLINK") {
        const bool hasLink = greis::readLink(fields, correction);
        const bool isPlaced = correction.ReferencePosition.Latitude != 0 || correction.ReferencePosition.Longitude != 0;
        if (m_dialect == Javad ? !hasLink : hasLink && !isPlaced)
            correction.ReferenceId.clear();
    } else {
        return Reply::None;
    }
    PublishData(false);
    return Reply::None;
}

Reply G2Greis::readSatellites(const QByteArray &line)
{
    if (!ValidateMessageChecksum(line))
        return DropDamaged();
    const SatelliteSentences::ParseResult result = m_satellites.read(MessageFields(line), WorkingData.Satellites);
    if (result == SatelliteSentences::ListIsComplete)
        PublishData(false);
    return acceptedIf(result != SatelliteSentences::Nothing
        && LastCommand.contains(result == SatelliteSentences::ListIsComplete ? "/nmea/GSV" : "/nmea/GSA"));
}

Reply G2Greis::answerOf(const greis::Reply &reply)
{
    if (reply.tag.isEmpty() || !LastCommand.startsWith(reply.tag))
        return Reply::None;
    if (reply.isError || reply.tag == "%ack%")
        return replyOf(!reply.isError);
    const QByteArray asked = LastCommand.mid(LastCommand.indexOf(',') + 1).split(':').first();
    const bool isCurrentLog = asked == "/cur/log" && reply.path.startsWith("/cur/file");
    if (!reply.path.startsWith(asked) && !isCurrentLog)
        return Reply::None;
    if (asked.endsWith("/table"))
        return acceptedIf(readSourceTableLine(reply.value, m_state.SourceTable));
    if (asked.endsWith("/state"))
        return replyOf(isAwaitedState(reply));
    readValue({false, reply.tag, asked, reply.value});
    return Reply::Accepted;
}

void G2Greis::readValue(const greis::Reply &reply)
{
    const QByteArray &path = reply.path, &value = reply.value;
    const QString plain = QString::fromLatin1(value).remove(u'"');
    if (path.startsWith("/par/pwr"))
        greis::readPower(value, WorkingData.Hardware);
    else if (path == "/par/rcv")
        greis::readIdentity(value, WorkingData.Hardware);
    else if (path == "/par/opts" && greis::hasGlonass(value))
        m_state.SupportedConstellations = SYSTEM_GLONASS;
    else if (path == "/par/pos/pd/ref/pos/geo")
        WorkingData.Correction.ReferencePosition = greis::readPlace(value);
    else if (path == "/par/ref/pos/gps/geo")
        BaseReference = greis::readPlace(value);
    else if (path == "/par/base/mode")
        BaseModeOn = value.startsWith("on") || value.contains("=on");
    else if (path == "/par/dev/blk/a")
        greis::readMemory(value, m_state.Files);
    else if (path == "/log")
        greis::readFiles(value, m_state.Files);
    else if (path == "/cur/log")
        m_state.Files.SetCurrentFile(plain.mid(qstrlen("/log/")));
    else if (path == "/cur/term")
        TerminalPath = value, TerminalPort = value.split('/').value(3);
    else if (path.startsWith("/par/modem/c/uhf/"))
        greis::readUhfSetting(reply, m_state.RadioConfig);
    else if (path.contains("/err") && m_dialect == Javad)
        WorkingData.Correction.StatusText = CLoadStr(text::GreisErrors).arg(plain);
    else if (path.contains("/err"))
        WorkingData.Correction.StatusText = plain == u"none" ? QString(CLoadStr(text::GreisOnline)) : plain;
    PublishData(false);
}

bool G2Greis::isAwaitedState(const greis::Reply &reply)
{
    const QByteArray &state = reply.value;
    if (reply.tag == "%req-connect%" && state == "detect")
        Progress(CLoadStr(text::DetectingGsmModem));
    else if (reply.tag == "%req-connect%" && state.contains("registration"))
        Progress(CLoadStr(text::RegisteringGsmModem));
    else if (reply.path == "/par/ppp/state" && state == "connecting" && reply.tag == "%req-connected%")
        Progress(CLoadStr(text::GreisConnectingGsm));
    const bool isHungUp = reply.path == "/par/ppp/state" && state == "disconnected";
    return reply.tag == QByteArray("%req-" + (isHungUp ? QByteArray("off") : state) + '%');
}
