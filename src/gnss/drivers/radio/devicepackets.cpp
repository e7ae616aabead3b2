#include "gnss/drivers/radio/devicepackets.h"

#include "gnss/drivers/common/packetbytes.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/messagehelpers.h"

namespace {

constexpr int headerSize = 4;
constexpr int packetAttempts = 5;
constexpr int aroundPacketMs = 100;
constexpr double voltsPerStep = 0.012435;

/// Returns the index in IdentTexts of the text that a command queries; -1 for other commands.
int identTextOf(int command)
{
    constexpr int commands[] = {2, 1, 18, 17, 4, 3};
    const int *found = std::ranges::find(commands, command);
    return found == std::end(commands) ? -1 : int(found - commands);
}

} // namespace

int packetSeconds(int command)
{
    switch (command) {
    case PacketModemPower:
    case PacketRadioPower:
    case PacketSlowCommand:
    case PacketSourceTable:
        return 30;
    case PacketSetChannel:
    case PacketSetFrequency:
        return 10;
    }
    return -1;
}

std::optional<MarkedBytes> complementPacket(char mark, int command, const MarkedBytes &data, QByteArrayView filling)
{
    if (data.bytes.size() > 255)
        return std::nullopt;
    return packetWithChecksum(bytesOf({mark, command, ~command, int(data.bytes.size())}).append(filling), data, 0);
}

Reply DevicePacketReader::ParseDevicePacket(int command, const QByteArray &packet)
{
    using enum Reply;
    if (packet.size() <= headerSize || packet[0] != '^' || exclusiveOrOf(packet) != 0)
        return None;
    const QByteArray data = packet.mid(headerSize, packet.size() - headerSize - 1);
    const int answered = quint8(packet[1]);
    if (command == PacketSourceTable && answered == PacketSourceTableText)
        sourceTable.feed(data);
    if (answered != command)
        return None;
    PacketReply = packet;
    MessageBytes bytes(data, true);
    const int first = bytes.GetUInt8(0);
    const auto acceptedIf = [&bytes](bool isGood) { return isGood && bytes.isComplete() ? Accepted : Refused; };
    switch (command) {
    case PacketVoltage:
        if (data.size() >= 2)
            hardware.PowerTexts[0] = QString::asprintf("%.2fV", bytes.GetUInt16(0) * voltsPerStep);
        break;
    case PacketRadioKind:
        radioModels = first == 1 ? RadioPacketChannels : first == 2 ? RadioPacketFrequency : 0;
        break;
    case PacketSourceTable:
        if (first == 1) // the table begins
            sourceTable = {};
        return data.size() == 1 && first == 0 ? Accepted : None;
    case PacketSetChannel:
        return acceptedIf(first == 0);
    case PacketSetFrequency:
        return acceptedIf(first == 1 && bytes.GetUInt8(1) == 1);
    case PacketStatus:
        return acceptedIf(first <= 5);
    }
    if (const int place = identTextOf(command); place >= 0)
        hardware.IdentTexts[size_t(place)] = bytes.GetString(0, int(data.size()));
    return Accepted;
}

bool readPacketRadio(const QByteArray &answer, G2DataRadioConfig &radio)
{
    MessageBytes bytes(answer, true);
    const int kind = bytes.GetUInt8(headerSize);
    if ((kind == 0 || kind == 2 || kind == 7) && answer.size() == 8) {
        radio.Channels = radiolists::numbers(0, 15);
        radio.SelectChannel(bytes.GetUInt8(6));
    } else if (kind == 32 && answer.size() == 11 && std::isfinite(bytes.GetFloat32(6))) {
        // Single precision has steps of 30 Hz here, and channels are at multiples of 50 Hz.
        radio.Frequency = std::round(bytes.GetFloat32(6) * hertzInMegahertz / 50) * 50;
    } else {
        return false;
    }
    radio.Protocols.Set(bytes.GetUInt8(5));
    return true;
}

G2Verdict G2Base::SendRadioPacket(int command, const MarkedBytes &data, int timeoutSeconds, QByteArray *reply)
{
    const std::optional<MarkedBytes> packet = complementPacket('^', command, data);
    if (!packet)
        return G2Verdict::Refused;
    DevicePacketReader reader{WorkingData.Hardware};
    const auto parse = [&](const QByteArray &message) {
        return LastCommand.isEmpty() ? Reply::None : reader.ParseDevicePacket(command, message);
    };
    const bool isForReceiver = command == PacketReceiverCommand;
    const G2Bridge controller(*this,
        isForReceiver ? G2Bridge::DeviceAccess() : G2Bridge::DeviceAccess{.parse = parse, .framing = FRAMING_CARET});
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int left = isForReceiver ? 1 : packetAttempts; left > 0 && verdict == G2Verdict::NoAnswer; --left) {
        if (!Pause(aroundPacketMs))
            return G2Verdict::Cancelled;
        verdict = SendCommand(*packet, isForReceiver ? timeoutSeconds : packetSeconds(command));
        if (verdict == G2Verdict::NoAnswer)
            report(G2Beep());
        Pause(aroundPacketMs);
    }
    if (reply)
        *reply = reader.PacketReply;
    if (command == PacketSourceTable)
        m_state.SourceTable = isAccepted(verdict) ? reader.sourceTable.table() : G2DataNTRIPSourcetable();
    if (const int radios = reader.radioModels)
        ReportModel([radios](ReceiverModelRecord &model) { model.RadioModels = radios; });
    PublishData(false);
    return verdict;
}
