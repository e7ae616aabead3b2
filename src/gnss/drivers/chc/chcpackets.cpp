#include "gnss/drivers/chc/chcpackets.h"

#include "gnss/drivers/common/gpstime.h"
#include "gnss/drivers/radio/radiotypes.h"

namespace chc {
namespace {

constexpr int headerSize = 6;
constexpr int longestFrame = 2000;

/// Returns the length of the frame at the start of `bytes`; 0 if more bytes are needed to know it, -1 if no frame
/// starts there.
qsizetype frameLength(QByteArrayView bytes)
{
    const auto mayBegin = [&](QByteArrayView mark) { return bytes.startsWith(mark) || mark.startsWith(bytes); };
    MessageBytes numbers(bytes, false);
    if (mayBegin("\x02"))
        return bytes.size() > 3 ? numbers.GetUInt8(3) + 6 : 0;
    if (mayBegin("\xAA\x44\x12"))
        return bytes.size() > 9 ? numbers.GetUInt8(3) + numbers.GetUInt16(8) + 4 : 0;
    return mayBegin("$G") ? bytes.indexOf('\n') + 1 : -1;
}

void readChannels(MessageBytes bytes, int first, G2DataRadioConfig &radio)
{
    radio.RemoveAllChannels();
    for (int channel = 0; channel < 16; ++channel) {
        const double hertz = double(bytes.GetUInt16(first + 2 * channel)) * frequencyStep;
        radio.AddChannel(channel, QString::asprintf("%d - %.4f MHz", channel + 1, hertz / hertzInMegahertz), hertz, 0);
    }
}

} // namespace

MarkedBytes controllerPacket(const char *name, Address sender, Address addressee, const MarkedBytes &data)
{
    const QByteArray header = QByteArray("$$") + name + bytesOf({sender << 4 | addressee, int(data.bytes.size())});
    return packetWithChecksum(header, data, 2, "\r\n");
}

MarkedBytes BuildRadioPacket(RadioCommand command, const MarkedBytes &data)
{
    return packetWithChecksum(bytesOf({0x40, command, 255 - command, int(data.bytes.size()), 0}), data, 0);
}

QByteArray BuildEventBlock(EventBlock type, const G2DataPosition &position, const QByteArray &data)
{
    const GpsTime time = gpsTimeOf(position.Time);
    const G2DataPosGeod &place = position.Geodetic;
    const QByteArray block = bytesOf({0x01, 0x0B, 0xF4, int(data.size()) + 37, type}) + littleEndian(qint32(time.week))
        + littleEndian(double(time.seconds)) + littleEndian(place.Latitude) + littleEndian(place.Longitude)
        + littleEndian(place.Height) + data;
    quint16 sum = 0;
    for (const char byte : block)
        sum += quint8(byte);
    return block + littleEndian(sum);
}

std::optional<Packet> readPacket(QByteArrayView message)
{
    const int length = message.size() > headerSize ? quint8(message[5]) : 0;
    if (message.size() <= headerSize + length || exclusiveOrOf(message.sliced(2, length + 5)) != 0)
        return std::nullopt;
    return Packet{message.sliced(2, 2), message.sliced(headerSize, length)};
}

System readSystem(const QByteArray &information, G2DataHardware &hardware)
{
    MessageBytes bytes(information, false);
    const QStringList words = bytes.GetString(0, int(information.size())).replace(u',', u' ').split(u' ');
    hardware.IdentTexts[0] = words.value(1);
    hardware.IdentTexts[1] = words.value(0);
    hardware.IdentTexts[2] = bytes.GetString(52, int(information.size()) - 52);

    const Board board = bytes.GetUInt8(90) == 1 ? OemBoard : bytes.GetUInt8(90) == 2 ? StxBoard : UnknownBoard;
    const QStringList ownModels{
        "CHC-FX909 (450-470MHz)", "CHC-FX589 (450-470MHz)", "CHC-FX589 (410-430MHz)", "CHC-FX589 (430-450MHz)"};
    switch (bytes.GetUInt8(126)) {
    case 2:
        return {board, OwnRadio, ownModels.value(bytes.GetUInt8(59) - 1, "Motorola Radio")};
    case 3:
        return {board, UnknownRadio, "Lifangsheng"};
    case 4:
        return {board, UnknownRadio, "Huace TR"};
    case 5:
        return {board, SatelRadio, "SATEL"};
    }
    return {board, UnknownRadio, {}};
}

bool readRadioReply(QByteArrayView reply, RadioKind kind, G2DataRadioConfig &radio)
{
    constexpr int first = 7, oneValue = 11, threeValues = 13, channelTable = 42;
    MessageBytes bytes(reply, false);
    const int command = bytes.GetUInt8(1), value = bytes.GetUInt8(first);
    const auto choose = [&](G2RadioChoices &choices, std::initializer_list<std::pair<int, const char *>> entries) {
        choices.List = radiolists::of(entries).List;
        choices.Select(value);
    };
    if (command == AskChannels && reply.size() == channelTable)
        return readChannels(bytes, first, radio), true;
    if (command == AskProtocol && reply.size() == threeValues) {
        kind == OwnRadio ? choose(radio.Protocols, {{1, "CHC"}, {5, "Transparent"}, {6, "TRIMTALK"}})
                         : choose(radio.Protocols, {{5, "Transparent"}, {6, "TRIMTALK"}});
        radio.Frequency = double(bytes.GetUInt16(first + 1)) * frequencyStep;
        return true;
    }
    if (!QList<int>{AskProtocol, AskPower, AskBandwidth, AskFec, AskChannels, AskChannel}.contains(command))
        return true;
    if (reply.size() != oneValue || command == AskProtocol)
        return false;
    if (command == AskPower)
        choose(radio.Powers, {{2, "100 mW"}, {3, "500 mW"}, {4, "1 W"}});
    else if (command == AskBandwidth)
        choose(radio.Bandwidths, {{1, "12.5 kHz"}, {0, "25 kHz"}});
    else if (command == AskFec)
        radio.Fec = value;
    else
        radio.SelectChannel(value);
    return true;
}

std::optional<QByteArray> PassThrough::takeFrame()
{
    const qsizetype length = frameLength(PassThroughBuffer);
    if (length < 0 || length > longestFrame || (length == 0 && PassThroughBuffer.size() > longestFrame))
        PassThroughBuffer.clear();
    if (length <= 0 || length > PassThroughBuffer.size())
        return std::nullopt;
    const QByteArray frame = PassThroughBuffer.left(length);
    PassThroughBuffer.remove(0, length);
    return frame;
}

bool PassThrough::skipCountedFrame()
{
    constexpr int unit = 8, frameSize = 10;
    const qsizetype length = PassThroughBuffer.isEmpty() ? frameSize : quint8(PassThroughBuffer[0]) * unit + frameSize;
    const bool isComplete = PassThroughBuffer.size() == length;
    if (PassThroughBuffer.size() >= length)
        clear();
    return isComplete;
}

} // namespace chc
