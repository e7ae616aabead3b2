#include "gnss/drivers/novatel/g2pentax.h"

#include "foundation/text.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_radio.h"

namespace {

constexpr int headerSize = 4;
constexpr int aroundPacketMs = 100;
constexpr double stepsPerVolt = 82;

/// The controller's own checksum: a CRC with the polynomial 0x1021, but shifted in the other direction.
quint16 controllerChecksum(QByteArrayView data)
{
    quint16 value = 0;
    for (const char byte : data) {
        quint16 entry = quint16((value ^ quint8(byte)) << 8);
        for (int bit = 0; bit < 8; ++bit)
            entry = quint16(entry & 0x8000 ? entry << 1 ^ 0x1021 : entry << 1);
        value = entry ^ value >> 8;
    }
    return value;
}

} // namespace

CommandSet G2Pentax::commandSet()
{
    CommandSet commandSet = commandSetOf(Path::Packet);
    commandSet.framing = FRAMING_HASH_BINARY;
    commandSet.linkStatus = commandSet.lBandStatus = {};
    commandSet.linkInfo = 0x65;
    return commandSet;
}

G2Pentax::G2Pentax(G2Setup setup) : G2Novatel5(std::move(setup), Path::Packet, commandSet()) { }

std::optional<MarkedBytes> G2Pentax::packetOf(int command, const MarkedBytes &data)
{
    std::optional<MarkedBytes> packet = complementPacket('#', command, data);
    if (packet) {
        const quint16 check = controllerChecksum(data.bytes);
        packet->bytes.back() = char(check);
        packet->bytes += char(check >> 8);
    }
    return packet;
}

G2Verdict G2Pentax::SendPacket(int command, const MarkedBytes &data, int timeoutSeconds, int attempts)
{
    const std::optional<MarkedBytes> packet = packetOf(command, data);
    if (!packet)
        return G2Verdict::Refused;
    const G2Bridge withoutCorrections(*this, {});
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (; attempts > 0 && verdict == G2Verdict::NoAnswer; --attempts) {
        Pause(aroundPacketMs);
        verdict = SendCommand(*packet, timeoutSeconds);
        if (verdict == G2Verdict::NoAnswer)
            Beep();
        Pause(aroundPacketMs);
    }
    return verdict;
}

G2Verdict G2Pentax::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    return SendPacket(PacketReceiverCommand, line, retryPolicy.timeoutSeconds, 1);
}

G2Verdict G2Pentax::sendPacket(int command, const MarkedBytes &data, QByteArray *reply)
{
    constexpr int attempts = 5;
    if (IsCancelled())
        return G2Verdict::Cancelled;
    const G2Verdict verdict = SendPacket(command, data, packetSeconds(command), attempts);
    if (reply && isAccepted(verdict))
        *reply = m_packetReply;
    return verdict;
}

G2Verdict G2Pentax::Initialise()
{
    const G2Verdict verdict = sendBasicSettings();
    sendSurveySettings();
    sendPacket(PacketRadioKind);
    if (IsBase()) // the radio can only receive, so a base cannot use it
        ReportModel([](ReceiverModelRecord &model) { model.LinkModes &= ~LinkRadio; });
    return verdict;
}

G2Verdict G2Pentax::switchLogsOn()
{
    const G2Verdict verdict = G2Novatel5::switchLogsOn();
    Send("log refstationb ontime 1.0");
    return verdict;
}

G2Verdict G2Pentax::tuneControllerRadio(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::ReadRadio) {
        Progress(CLoadStr(text::ReadingRadio));
        return sendPacket(PacketReadRadio);
    }
    if (request.Task != G2LinkTask::WriteRadio || !request.Radio)
        return G2Verdict::Accepted;
    Progress(CLoadStr(text::WritingRadio));
    const int channel = request.Radio->GetCurrentChannel();
    return channel < 0 ? G2Verdict::Refused : sendBytes(PacketSetChannel, {channel});
}

G2Verdict G2Pentax::setUpControllerModem()
{
    constexpr int modemConnectsMs = 61000;
    return G2Steps(sendBytes(PacketModemPower, {1})).then([this] { return sendGsmSettings(); }).then([this] {
        const G2Verdict verdict = sendCaster(PacketMountpoint, Profile().Ntrip.NTRIPCasterMountpoint);
        StartRover(Profile().CorrectionMsg);
        return Pause(modemConnectsMs) ? verdict : G2Verdict::Cancelled;
    });
}

G2Verdict G2Pentax::startControllerRover(int link, int format)
{
    constexpr int onExternalPort = 0x82;
    if (Profile().CorrectionPort.Port == 1 && Profile().CorrectionMode == LinkDevice)
        link = onExternalPort;
    return sendBytes(
        PacketLink, {link, roverFormatCode(format), Profile().activeTolerance().SVMask, highestPdop, anyStation});
}

Reply G2Pentax::ParseMessage(const QByteArray &message)
{
    if (!message.startsWith('#'))
        return G2Novatel5::ParseMessage(message);
    if (message.size() <= headerSize || !LastCommand.startsWith('#') || LastCommand.size() < headerSize)
        return Reply::None;
    const QByteArray data = message.mid(headerSize, quint8(message[3]));
    if (LastCommand[1] == PacketSourceTable && message[1] == PacketSourceTableText)
        m_sourceTable.feed(data);
    if (message[1] != LastCommand[1])
        return Reply::None;
    m_packetReply = message;
    return readPacket(quint8(message[1]), data);
}

Reply G2Pentax::readPacket(int command, const QByteArray &data)
{
    MessageBytes bytes(data, false);
    const int first = data.isEmpty() ? -1 : bytes.GetUInt8(0);
    switch (command) {
    case 1: // the identification texts arrive in swapped pairs: 2, 1, 4, 3
    case 2:
    case 3:
    case 4:
        WorkingData.Hardware.IdentTexts[size_t(command - 1) ^ 1] = bytes.GetString(0, int(data.size()));
        return Reply::Accepted;
    case PacketVoltage:
        for (size_t i = 0; i < 2; ++i)
            WorkingData.Hardware.PowerTexts[i]
                = QString::asprintf("%.2f V", bytes.GetUInt16(2 + 2 * int(i)) / stepsPerVolt);
        return replyOf(bytes.isComplete());
    case PacketRadioKind:
        if (const int radio = first == 1 ? RadioPacketChannels : first == 2 ? RadioPacketFrequency : 0)
            ReportModel([radio](ReceiverModelRecord &model) { model.RadioModels = radio; });
        return Reply::Accepted;
    case PacketSourceTable:
        if (data.size() == 1 && first == 1)
            m_sourceTable = {};
        m_state.SourceTable = m_sourceTable.table();
        return acceptedIf(data.size() == 1 && first == 0);
    case PacketReadRadio:
        return readRadio(bytes);
    case PacketSetChannel:
        return replyOf(first == 0);
    case PacketSetFrequency:
        return replyOf(first == 1 && bytes.GetUInt8(1) == 1);
    case PacketBaud:
        return replyOf(first >= 0 && first <= 5);
    case PacketReceiverCommand: // the board's own answer ends the wait
        return Reply::None;
    }
    return Reply::Accepted;
}

Reply G2Pentax::readRadio(MessageBytes data)
{
    constexpr int receivingRadio = 2, channels = 16;
    const int current = data.GetUInt8(2);
    if (data.GetUInt8(0) != receivingRadio || !data.isComplete())
        return Reply::Refused;
    G2DataRadioConfig &radio = m_state.RadioConfig;
    radio.Reset();
    radio.Label1 = QStringLiteral("Model");
    radio.Value1 = QStringLiteral("PDL-RXO");
    for (int channel = 0; channel < channels; ++channel)
        radio.AddChannel(channel, QString::number(channel), 0, channel == current);
    return Reply::Accepted;
}
