#include "gnss/drivers/leica/leicacore.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include "text_gnss_sentence_receivers.h"

using leica::Generation;

namespace {

QByteArray keywordOf(QByteArrayView command) { return MessageFields(command).GetField(2).toByteArray(); }

CommandSet withCommonCommands(CommandSet commandSet, Generation generation)
{
    commandSet.separators = ",*";
    commandSet.lineEnd.clear(); // it is appended with the checksum
    commandSet.syncQuery = {"$PLEIQ,BAT,0,200"};
    commandSet.receiverInfo = {"$PLEIQ,INF,0,200,0,5", "$PLEIQ,INF,0,200,2,5", "$PLEIQ,INF,0,200,2,12"};
    if (generation == Generation::Second)
        commandSet.receiverInfo.emplace_back("$PLEIQ,INF,0,200,2,22");
    commandSet.receiverInfo.emplace_back("$PLEIQ,BAT,0,200");
    commandSet.powerOff = {"$PLEIS,PWR,0"};
    return commandSet;
}

} // namespace

LeicaCore::LeicaCore(G2Setup setup, Generation generation, CommandSet own)
    : G2Commanded(std::move(setup), withCommonCommands(std::move(own), generation)),
      m_generation(generation)
{
}

G2Verdict LeicaCore::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    m_unacknowledged << keywordOf(line.bytes);
    MarkedBytes sentence = line;
    AppendNmeaChecksum(sentence.bytes);
    return G2Commanded::Transmit(sentence, retryPolicy);
}

G2Verdict LeicaCore::Identify() { return Transmit(MarkedBytes("$PLEIQ,BAT,0,200"), {}); }

G2Verdict LeicaCore::sendConstellations(int systems)
{
    const bool hasBds = systems & SYSTEM_BDS && m_generation == Generation::Second;
    return Send("$PLEIS,CFG,64,%d", (systems & SYSTEM_GLONASS ? 1 : 0) + (hasBds ? 16 : 0));
}

G2Verdict LeicaCore::requireAntenna()
{
    const G2Verdict verdict = SendAntenna();
    if (!isAccepted(verdict) && !IsCancelled())
        ReportFailure(CLoadStr(text::LeicaAntennaNotTaken));
    return verdict;
}

G2Verdict LeicaCore::listDirectory(const char *request)
{
    constexpr int maxBlocks = 1000;
    for (int block = 0; block < maxBlocks; ++block) {
        m_hasMoreFiles = false;
        const G2Verdict verdict = Send(request, std::min(block, 1));
        if (!isAccepted(verdict) || !m_hasMoreFiles)
            return verdict;
    }
    return G2Verdict::Refused;
}

G2Verdict LeicaCore::readSourceTable(const CommandText &request, bool withDetails)
{
    G2Steps steps(SendLine(request));
    const G2DataNTRIPSourcetable names = m_state.SourceTable;
    for (int i = 0; withDetails && i < names.GetCount() && isAccepted(steps); ++i) {
        if (i > 0 && i % 10 == 0)
            Pause(3000);
        steps.count(askMountpoint(names.List[i].Mountpoint));
    }
    return steps;
}

G2Verdict LeicaCore::askMountpoint(const QString &name)
{
    Progress(CLoadStr(text::LeicaReadsMountpoint).arg(name));
    return SendLine(CommandText("$PLEIQ,NET,0,200,104,%s", name).waiting(20));
}

G2Verdict LeicaCore::deleteFile(const char *request, const QString &name)
{
    // "|" is the receiver's wildcard.
    if (name.isEmpty() || sanitisedText(name, "|\\/") != name)
        return Refuse(CLoadStr(text::ValueNotSendable));
    return Send(request, name);
}

QByteArray LeicaCore::placeText(double latitude, double longitude, double height)
{
    return leica::FormatDegreesMinutes(latitude) + ',' + leica::FormatDegreesMinutes(longitude) + ','
        + QByteArray::number(height, 'f', 3);
}

Reply LeicaCore::ParseMessage(const QByteArray &message)
{
    if (isDamagedSentence(message))
        return DropDamaged();
    const MessageFields fields(message);
    QByteArrayView kind = fields.GetField(2);
    if (kind == "ACK")
        return readAcknowledgement(fields, keywordOf(LastCommand));
    Reply reply = Reply::None;
    if (fields.GetField(1) == "$PLEIR") {
        reply = readReply(message, fields);
    } else if (fields.GetField(1).size() == 6) {
        kind = fields.GetField(1).last(3);
        reply = readSentence(fields);
    }
    return !LastCommand.isEmpty() && MessageFields(LastCommand).GetField(2) == kind ? reply : Reply::None;
}

/// An acknowledgement may lack the name of its command. It is ignored only if it names a stream or an earlier command.
Reply LeicaCore::readAcknowledgement(const MessageFields &fields, const QByteArray &asked)
{
    constexpr int hasNoPosition = 4;
    const QByteArray named = fields.GetField(3).toByteArray();
    const bool lacksPosition = named == "TPV" && fields.GetFieldInt(4) == hasNoPosition;
    if (lacksPosition) {
        WorkingData.Position.SolutionType = SOLUTION_NONE;
        PublishData(true);
    }
    const bool isEarlierOrStreamed = m_unacknowledged.remove(named) || named == "TPV" || named == "RTD";
    if (asked.isEmpty() || (named != asked && isEarlierOrStreamed))
        return Reply::None;
    m_unacknowledged.remove(asked);
    const bool ignoresCode = lacksPosition || (named == "ATH" && m_generation == Generation::Second);
    return replyOf(ignoresCode || fields.GetFieldInt(4) == 0);
}

Reply LeicaCore::readReply(const QByteArray &line, const MessageFields &fields)
{
    const QByteArrayView kind = fields.GetField(2);
    const int count = fields.CountFields();
    // What the second generation sends continuously does not answer a command.
    const Reply polled = m_generation == Generation::First ? Reply::Accepted : Reply::None;
    if (kind == "TPV" && count == 27) {
        readPosition(fields);
        return polled;
    }
    if (kind == "MST" && count > 3)
        return replyOf(leica::readMemory(fields, m_generation, m_state.Files));
    if (kind == "RTD") {
        leica::readLinkData(fields, m_generation, WorkingData.Correction);
    } else if (kind == "SVP" && fields.GetFieldInt(5)) {
        leica::readSatellites(line, *fields.GetFieldInt(5), m_generation, WorkingData.Satellites);
    } else if (kind == "RTP") {
        G2DataPosGeod &base = WorkingData.Correction.ReferencePosition;
        base = leica::readPlace(fields, 6).value_or(base);
    } else if (kind == "INF" && count > 6) {
        m_state.SupportedConstellations |= leica::readInformation(line, WorkingData.Hardware);
    } else if (kind == "NET" && (fields.GetField(3) == "103" || fields.GetField(3) == "104")) {
        leica::readMountpoints(line, m_state.SourceTable);
    } else if (kind == "DIR") {
        leica::readDirectory(line, m_generation, m_state.Files);
        m_hasMoreFiles = fields.GetFieldInt(3).value_or(1) != 1;
    } else {
        return readOwnReply(line, fields);
    }
    PublishData(false);
    return kind == "RTD" ? polled : Reply::Accepted;
}

void LeicaCore::readPosition(const MessageFields &fields)
{
    const bool isFirst = m_generation == Generation::First;
    const auto delay = fields.GetFieldInt(5), trouble = fields.GetFieldInt(10);
    const bool isLate = delay.value_or(0) > (isFirst ? 1750 : 1200);
    const bool wasLate = std::exchange(m_wasPositionLate, isLate);
    ReportedPosition position = leica::readPosition(fields, m_generation, WorkingData);
    position.subtractedAntennaHeight = m_subtractedAntennaHeight;
    TakePosition(position);
    if (!delay || !trouble || isLate || wasLate || (isFirst ? *trouble == 1 : *trouble != 0))
        WorkingData.ResetSolution();
    m_lastPositionMs = Setup().Clock.nowMs();
    PublishData(true);
}

void LeicaCore::takeBatteries(const MessageFields &fields, std::initializer_list<int> charges)
{
    auto text = WorkingData.Hardware.PowerTexts.begin();
    for (const int field : charges) {
        if (const auto charge = fields.GetFieldInt(field))
            *text = leica::FormatPowerText(*charge);
        ++text;
    }
    PublishData(false);
}
