// Parses what a second-generation receiver sends: position blocks, sentences and replies.
#include "gnss/drivers/hemisphere/g2hemisphere2.h"

#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/hemisphere/hemispherereplies.h"
#include <QByteArrayList>

namespace {

QByteArray withoutRelay(const QByteArray &line) { return line.startsWith("$JRELAY,PORT") ? line.mid(14) : line; }

bool takesBareReply(const MessageFields &command)
{
    static const QByteArrayList settings{"$JOFF", "$JNP", "$JMASK", "$JDIFF", "$JDIFFX", "$JFREQ", "$JMODE", "$JAGE",
        "$JHP", "$JBIN", "$JBOOT", "$JRELAY"};
    if (command.GetField(1) == "$JASC")
        return !command.GetField(2).endsWith("GSV"); // a GSV command is answered by the satellites themselves
    return settings.contains(command.GetField(1).toByteArray());
}

} // namespace

Reply G2Hemisphere2::ParseMessage(const QByteArray &message)
{
    if (message.startsWith("$BIN")) {
        if (hemisphere::isPositionBlock(message))
            readBlock(message);
        return Reply::None;
    }
    const QByteArray line = withoutRelay(message);
    if (isDamagedSentence(line))
        return DropDamaged();
    return line.startsWith("$>") ? readReply(line) : readSentence(line);
}

void G2Hemisphere2::readBlock(const QByteArray &message)
{
    constexpr int blocksOfOneGga = 2; // the quality of a GGA is only used for this number of blocks
    std::optional<hemisphere::PositionBlock> block = hemisphere::readPositionBlock(message);
    if (!block) {
        DropDamaged();
        return;
    }
    if (m_solution != SOLUTION_NONE && ++m_blocksSinceGga > blocksOfOneGga)
        m_solution = SOLUTION_NONE;
    ReportedPosition &position = block->position;
    position.solution = m_solution;
    position.geodetic.SigmaLatitude = m_deviations.SigmaLatitude;
    position.geodetic.SigmaLongitude = m_deviations.SigmaLongitude;
    position.geodetic.SigmaHeight = m_deviations.SigmaHeight;
    if (position.correctionAge > 0 && position.correctionAge <= std::round(WorkingData.Correction.CorrectionAge))
        ++WorkingData.Correction.ReceivedCount;
    WorkingData.Satellites.SatellitesUsed = block->satellitesUsed;
    WorkingData.Position.Speed = block->speed;
    WorkingData.Position.Course = block->course;
    TakePosition(position);
    updateBaseline();
    PublishData(true);
    pollBasePosition();
}

void G2Hemisphere2::updateBaseline()
{
    const bool isKnown = WorkingData.Correction.ReferencePosition != G2DataPosGeod();
    if (isKnown && !(Profile().CorrectionMode & (LinkNone | LinkSbas | LinkLBand)))
        WorkingData.Position.Vector = vectorFromStation(WorkingData);
}

void G2Hemisphere2::pollBasePosition()
{
    const bool isDue = m_nextBasePoll && m_nextBasePoll->hasExpired() && m_isOutputOn && LastCommand.isEmpty();
    if (!isDue || !(m_solution & (SOLUTION_FIXED | SOLUTION_FLOAT)))
        return;
    SendRaw("$JRTK,17\r\n");
    m_nextBasePoll = Deadline::timeout(Setup().Clock, 30000);
}

Reply G2Hemisphere2::readSentence(const QByteArray &line)
{
    const MessageFields fields(line);
    const QByteArrayView name = fields.GetField(1);
    if (name == "$GPGGA" && isCompleteGga(fields)) {
        m_solution = NmeaDecoder::SolutionOf(fields.GetFieldInt(7).value_or(0));
        m_blocksSinceGga = 0;
        m_decoder.ExpectFirstGsa();
        takeField(fields, 15, WorkingData.Correction.ReferenceId);
    } else if (name == "$GPGST" && fields.CountFields() == 10) {
        takeField(fields, 7, m_deviations.SigmaLatitude);
        takeField(fields, 8, m_deviations.SigmaLongitude);
        takeField(fields, 9, m_deviations.SigmaHeight);
    } else if (name == "$RD1") {
        hemisphere::readTracking(fields, WorkingData.LBand);
    } else if (name == "$PSAT" && fields.GetField(2) == "RTKSTAT") {
        hemisphere::readRtkStatus(line, WorkingData.Correction);
    } else if (m_decoder.ParseGsaGsv(line, WorkingData) == NmeaDecoder::Information && name.endsWith("GSV")) {
        WorkingData.Satellites.SortBySystemAndPrn();
        PublishData(false);
        return acceptedIf(LastCommand.startsWith("$JASC," + name.sliced(1).toByteArray()));
    }
    return Reply::None; // published with the next position block
}

Reply G2Hemisphere2::readReply(const QByteArray &line)
{
    const QByteArray sent = withoutRelay(LastCommand.trimmed().toUpper()), capitals = line.toUpper();
    const MessageFields command(sent), fields(capitals);
    const QByteArrayView name = fields.GetField(1).sliced(2);
    const bool isAsked = !sent.isEmpty() && command.GetField(1).sliced(1) == name;
    if (line == "$>")
        return acceptedIf(takesBareReply(command));
    if (capitals.startsWith("$> SAVE COMPLETE"))
        return acceptedIf(command.GetField(1) == "$JSAVE");
    if (name == "JRTK")
        return readRtkReply(fields, command);
    if (name == "JFLASH" || name == "JSD")
        return readStorageReply(line, command);
    if (name == "NTRIP" || (isAsked && name.startsWith("GSM")))
        return readModemReply(line, fields, command);
    if (name == "JRADIO")
        return isAsked && !capitals.contains("WAIT") ? readRadioReply(fields, command) : Reply::None;
    if (name == "JBAUD" || name == "POWERSTATE" || name == "APNCFG")
        return acceptedIf(isAsked);
    if (name == "JSHOW" && isAsked) {
        takeField(fields, 3, m_portName);
        return Reply::Accepted;
    }
    if (name == "JOMS")
        hemisphere::readSubscription(fields, WorkingData.LBand);
    else if (name == "JLBEAM" && !fields.GetField(2).startsWith("SENT"))
        hemisphere::readBeam(line, WorkingData.LBand);
    else
        return readCommonReply(line, command.GetField(1));
    PublishData(false);
    return acceptedIf(isAsked && name == "JOMS");
}

Reply G2Hemisphere2::readRtkReply(const MessageFields &fields, const MessageFields &command)
{
    bool isTaken = fields.GetField(3) != "FAILED";
    if (fields.GetField(2) == "17") {
        const auto latitude = fields.GetFieldDouble(3), longitude = fields.GetFieldDouble(4),
                   height = fields.GetFieldDouble(5);
        isTaken = fields.CountFields() == 5 && latitude && longitude && height;
        if (isTaken)
            WorkingData.Correction.ReferencePosition = {*latitude, *longitude, *height};
        else
            WorkingData.Position.Vector = {};
    }
    return command.GetField(1) == "$JRTK" && command.GetField(2) == fields.GetField(2) ? replyOf(isTaken) : Reply::None;
}

Reply G2Hemisphere2::readModemReply(const QByteArray &line, const MessageFields &fields, const MessageFields &command)
{
    const QByteArrayView sub = fields.GetField(2);
    if (fields.GetField(1) == "$>GSM") {
        if (sub == "STATUS") {
            takeField(fields, 3, m_modem.signal);
            takeField(fields, 5, m_modem.state);
            takeField(fields, 6, m_modem.error);
        }
        return acceptedIf(sub == command.GetField(2));
    }
    if (fields.GetField(1) == "$>GSMCFG") {
        const int echo = sub == "NTRIP" ? 5 : 4; // field with the mountpoint, or with the server's port
        return acceptedIf(sub == "IDLE"
            || (sub == command.GetField(2) && !fields.GetField(echo).isEmpty()
                && fields.GetField(echo) == command.GetField(echo)));
    }
    if (command.GetField(1) != "$GSMCFG")
        return Reply::None;
    return acceptedIf(readSourceTableLine(line, m_state.SourceTable));
}

Reply G2Hemisphere2::readRadioReply(const MessageFields &fields, const MessageFields &command)
{
    if (fields.GetField(2) != command.GetField(2) || (fields.GetField(2) == "VERSION" && fields.CountFields() <= 4))
        return Reply::None;
    if (command.CountFields() <= 2)
        hemisphere::readRadio(fields, m_state.RadioConfig);
    return Reply::Accepted;
}
