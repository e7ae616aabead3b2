// Parses the controller's answers, and the frames of the board within them.
#include "gnss/drivers/chc/g2chc.h"

#include "foundation/text.h"
#include "gnss/drivers/novatel/oemlogs.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"

using namespace chc;

namespace {

constexpr int dataStart = 6; // position of the data in a request
constexpr int framesLeftAtRenewal = 10;
constexpr int systemInfoSize = 128;
constexpr int casterConnected = 4;

std::optional<int> gsmStateText(int state)
{
    const std::pair<int, int> texts[] = {{0, text::ChcInitialisingGsm}, {2, text::ChcConnectingCaster},
        {3, text::ChcInitialisingTcp}, {casterConnected, text::ChcCasterConnected}, {5, text::ChcInitialisingPpp},
        {6, text::ChcInitialisingSim}, {7, text::WaitingForGsmSignal}};
    const auto *found = std::ranges::find(texts, state, &std::pair<int, int>::first);
    return found == std::end(texts) ? std::nullopt : std::optional(found->second);
}

/// Returns the satellites in a dilution log, in NMEA numbering.
std::vector<int> usedSatellites(QByteArrayView log)
{
    constexpr int first = 28, firstGlonass = 38, lastGlonass = 61, toNmea = 27;
    MessageBytes bytes(log, false);
    std::vector<int> numbers;
    for (int at = first; at + 4 <= log.size() && numbers.size() < bytes.GetUInt32(24); at += 4) {
        const int number = bytes.GetInt32(at);
        numbers.push_back(number >= firstGlonass && number <= lastGlonass ? number + toNmea : number);
    }
    return numbers;
}

} // namespace

Reply G2CHC::ParseMessage(const QByteArray &message)
{
    if (message.startsWith("\r\n<OK\r\n[COM")) // an OEM board's own answer
        return acceptedIf(LastCommand.startsWith("$$RZ"));
    const std::optional<Packet> packet = readPacket(message);
    if (!packet) {
        m_stream.clear(); // it may have contained a piece of a frame
        return DropDamaged();
    }
    const bool isCounted = packet->name == "RH";
    if (isCounted || packet->name == "RG") {
        if (std::exchange(m_isStreamCounted, isCounted) != isCounted)
            m_stream.clear();
        if (!packet->data.isEmpty()) {
            isCounted ? countStream(packet->data) : readStream(packet->data);
            return Reply::None;
        }
    }
    return LastCommand.size() > dataStart ? readAnswer(*packet) : Reply::None;
}

Reply G2CHC::readAnswer(const Packet &packet)
{
    const QByteArrayView asked = QByteArrayView(LastCommand).sliced(2, 2);
    if (asked == "VS")
        return packet.name == "VI" ? readRadioAnswer(packet.data) : Reply::None;
    if (packet.name != asked)
        return Reply::None;
    if (asked == "SI")
        return acceptedIf(readSystemPart(packet.data));
    if (asked == "RG")
        PassThroughCountdown = quint8(LastCommand[dataStart]);
    if (asked != "SD")
        return Reply::Accepted;
    if (packet.data.size() != 5)
        return Reply::Refused;
    const double percent = std::clamp((quint8(packet.data[1]) - 66) * 50 / 7.0, 10.0, 100.0);
    WorkingData.Hardware.PowerTexts[0] = QString::asprintf("%.0f%%", percent);
    PublishData(false);
    return Reply::Accepted;
}

/// Collects the receiver's information about itself. Returns true when it is complete.
bool G2CHC::readSystemPart(QByteArrayView part)
{
    SystemInfo += part;
    if (part.size() == longestPiece && SystemInfo.size() < systemInfoSize)
        return false;
    const QByteArray information = std::exchange(SystemInfo, {});
    if (information.size() != systemInfoSize)
        return false;
    const System system = readSystem(information, WorkingData.Hardware);
    BoardType = system.board;
    RadioFamily = system.radio;
    G2DataRadioConfig &radio = m_state.RadioConfig;
    radio.Label1 = CLoadStr(text::ChcRadioModel);
    radio.Value1 = system.radioModel;
    radio.Status = system.radio;
    PublishData(false);
    return true;
}

Reply G2CHC::readRadioAnswer(QByteArrayView reply)
{
    constexpr int stateSize = 13, stateAt = 7;
    if (reply.size() <= 5 || LastCommand.size() <= dataStart + 1 || reply[1] != LastCommand[dataStart + 1])
        return Reply::None;
    if (reply[1] != AskGsmState)
        return acceptedIf(readRadioReply(reply, RadioFamily, m_state.RadioConfig));
    if (reply.size() != stateSize)
        return Reply::None;
    if (const std::optional<int> shown = gsmStateText(reply[stateAt]))
        Progress(CLoadStr(*shown));
    return replyOf(reply[stateAt] == casterConnected);
}

void G2CHC::readStream(QByteArrayView piece)
{
    m_stream.add(piece);
    while (const std::optional<QByteArray> frame = m_stream.takeFrame()) {
        if (PassThroughCountdown > 0 && --PassThroughCountdown == framesLeftAtRenewal)
            renewOutput();
        readFrame(*frame);
    }
}

/// Frames of the second stream are not parsed, but count against the request.
void G2CHC::countStream(QByteArrayView piece)
{
    m_stream.add(piece);
    if (m_stream.skipCountedFrame() && PassThroughCountdown > 0 && --PassThroughCountdown == 0)
        renewOutput();
}

void G2CHC::readFrame(const QByteArray &frame)
{
    if (frame.startsWith('$'))
        return readSentence(frame.trimmed());
    if (oem::isBinaryLog(frame))
        return readOemLog(frame);
    const std::optional<stx::Packet> packet = stx::readPacket(frame);
    if (!packet)
        DropDamaged();
    if (!packet || packet->type != stx::ReportPage)
        return;
    if (auto position = m_report.read(packet->data, WorkingData)) {
        position->correctionAge = WorkingData.Correction.CorrectionAge;
        PublishPosition(*position);
    }
}

void G2CHC::readOemLog(const QByteArray &frame)
{
    constexpr int dilutions = 174, referenceStation = 175;
    const std::optional<oem::BinaryLog> log = oem::binaryLog(frame);
    if (!log) {
        DropDamaged();
    } else if (const auto position = oem::readSolution(*log, WorkingData)) {
        PublishPosition(*position);
    } else if (log->id == dilutions) {
        m_satellites.setUsed(usedSatellites(log->data));
    } else if (log->id == referenceStation) {
        const quint32 type = MessageBytes(log->data, false).GetUInt32(32);
        if (type == 0)
            WorkingData.Correction = {};
        else
            WorkingData.Correction.CorrectionType
                = QStringList{"RTCM2", "RTCA", "CMR", "RTCM3"}.value(type - 1LL, "Unknown");
    }
}

void G2CHC::readSentence(const QByteArray &line)
{
    constexpr int ageField = 14;
    if (!ValidateMessageChecksum(line)) {
        DropDamaged();
        return;
    }
    const MessageFields fields(line);
    if (fields.GetField(1) == "$GPGGA" && isCompleteGga(fields) && BoardType == StxBoard) {
        WorkingData.Correction.CorrectionAge = fields.GetFieldDouble(ageField).value_or(noCorrections);
        PublishData(false);
    } else if (m_satellites.read(fields, WorkingData.Satellites) == SatelliteSentences::ListIsComplete) {
        PublishData(false);
    }
}
