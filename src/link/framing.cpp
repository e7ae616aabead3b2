#include "link/framing.h"

#include <algorithm>
#include <utility>

namespace {

constexpr char stx = 0x02, etx = 0x03, ack = 0x06, nak = 0x15;
constexpr int longestSbfBlock = 4096; // a larger length comes from a damaged block

bool isPrintable(char c) { return c >= 0x20 && c <= 0x7E; } // char is signed, so 0x80 and above are negative
bool isControl(char c) { return quint8(c) < 0x20; }
int byteAt(const QByteArray &frame, qsizetype i) { return i >= 0 && i < frame.size() ? quint8(frame[i]) : 0; }
int wordAt(const QByteArray &frame, qsizetype i) { return byteAt(frame, i) | byteAt(frame, i + 1) << 8; }

bool discard(QByteArray &frame)
{
    frame.resize(0);
    return false;
}

/// Keeps only the last `keep` bytes, with which a new frame begins.
void restart(QByteArray &frame, int keep) { frame.remove(0, frame.size() - keep); }

bool frameStx(char byte, QByteArray &frame)
{
    frame += byte;
    if (frame[0] == ack || frame[0] == nak)
        return true;
    if (frame[0] != stx)
        return discard(frame);
    if (byte != etx)
        return false;
    const int before = int(frame.size()) - 1;
    const int dataLength = byteAt(frame, 3);
    const int dataSoFar = (before - 5) & 0xFF;
    if (dataSoFar == dataLength)
        return true;
    return dataSoFar > dataLength && before >= 5 ? discard(frame) : false;
}

bool frameTextAtBlock(char byte, QByteArray &frame)
{
    if (frame.startsWith("$@")) {
        frame += byte;
        if (frame.size() == 8 && (wordAt(frame, 6) < 8 || wordAt(frame, 6) > longestSbfBlock))
            return discard(frame);
        return frame.size() >= 8 && frame.size() == wordAt(frame, 6);
    }
    if (byte >= 0x20)
        frame += byte;
    if (byte == '@' && frame.endsWith("$@"))
        restart(frame, 2); // what came before is the rest of a damaged block
    return frame != "$@" && (byte == '\r' || byte == '>');
}

bool frameCaret(char byte, QByteArray &frame)
{
    frame += byte;
    if (frame[0] != '^' || (frame.size() >= 3 && byteAt(frame, 1) + byteAt(frame, 2) != 255))
        return discard(frame);
    return frame.size() >= 5 && frame.size() == byteAt(frame, 3) + 5;
}

/// Returns whether `frame` is a complete log. Its header length is in byte 3, its data length in bytes 8 and 9, and
/// four bytes of check value follow the data.
bool isCompleteOemLog(const QByteArray &frame)
{
    const int header = byteAt(frame, 3);
    const int data = wordAt(frame, 8);
    return header && frame.size() >= header && data && frame.size() == header + data + 4;
}

bool frameOemBinaryText(QByteArrayView terminators, char byte, QByteArray &frame)
{
    if (byte == 0x12 && frame.endsWith("\xAA\x44"))
        restart(frame, 2);
    if (frame.startsWith("\xAA\x44") && (frame.size() == 2 ? byte : frame[2]) == 0x12) {
        frame += byte;
        return isCompleteOemLog(frame);
    }
    if (!isControl(byte))
        frame += byte;
    return terminators.contains(byte);
}

bool frameBracketBlock(QByteArrayView terminators, char byte, QByteArray &frame)
{
    frame += byte;
    // Only the text before the first zero byte can be the name of a block.
    const qsizetype bracket = frame.indexOf(']');
    const qsizetype zero = frame.indexOf('\0');
    if (frame.size() >= 4 && frame[0] == '[' && bracket > 0 && (zero < 0 || zero > bracket)
        && frame[bracket - 1] == 'B') {
        const qsizetype data = bracket + 1;
        return frame.size() - data >= 9 && frame.size() == data + wordAt(frame, data) + 5;
    }
    if (isControl(byte))
        frame.chop(1);
    return terminators.contains(byte);
}

/// Handles "$$" packets, which have their data length in byte `lengthAt` and end with the next line feed. With
/// `withText`, other lines are messages, too.
bool frameDollar(char byte, QByteArray &frame, int lengthAt, bool withText)
{
    frame += byte;
    if (frame.size() > 2 && frame.endsWith("$$"))
        restart(frame, 2);
    if (!frame.startsWith("$$"))
        return withText && byte == '\n';
    const int shortest = lengthAt == 4 ? 9 : 7;
    return frame.size() >= shortest && frame.size() >= byteAt(frame, lengthAt) + shortest && byte == '\n';
}

bool frameOemBinaryText2(QByteArrayView terminators, char byte, QByteArray &frame)
{
    frame += byte;
    if (byteAt(frame, 0) == 0xAA) {
        if (frame.size() < 4)
            return false;
        if (!frame.startsWith("\xAA\x44\x12"))
            return discard(frame);
        return frame.size() >= byteAt(frame, 3) && frame.size() == byteAt(frame, 3) + wordAt(frame, 8) + 4;
    }
    if (byte == 0x12 && frame.size() >= 4) {
        if (frame.endsWith("\xAA\x44\x12"))
            restart(frame, 3);
    } else if (isControl(byte)) {
        frame.chop(1);
    }
    return terminators.contains(byte);
}

bool frame55Ab(char byte, QByteArray &frame)
{
    frame += byte;
    if (byteAt(frame, 0) != 0x55 || (frame.size() > 1 && byteAt(frame, 1) != 0xAB))
        return discard(frame);
    if (frame.size() < 3)
        return false;
    return frame.size() == byteAt(frame, 2) + 3 || (frame.size() == 5 && frame[2] == 3 && frame[3] == '$');
}

bool frameBinText(QByteArrayView terminators, char byte, QByteArray &frame)
{
    frame += byte;
    if (frame.startsWith("$BIN"))
        return frame.size() >= 8 && frame.size() == wordAt(frame, 6) + 12;
    if (!isPrintable(byte))
        frame.chop(1);
    return terminators.contains(byte);
}

bool frameHashBinary(char byte, QByteArray &frame)
{
    frame += byte;
    const qsizetype size = frame.size();
    if (size > 3 && frame[size - 3] == '#' && byteAt(frame, size - 2) + byteAt(frame, size - 1) == 255)
        restart(frame, 3);
    if (frame[0] == '#') {
        if (frame.size() >= 3 && byteAt(frame, 1) + byteAt(frame, 2) != 255)
            return discard(frame);
        return frame.size() >= 5 && frame.size() == byteAt(frame, 3) + 8;
    }
    if (size > 3 && frame.endsWith("\xAA\x44\x12")) {
        restart(frame, 3);
        return false;
    }
    if (size >= 4 && frame.startsWith("\xAA\x44\x12"))
        return isCompleteOemLog(frame);
    return frame.endsWith("\r\n") && std::all_of(frame.begin(), frame.end() - 2, isPrintable);
}

} // namespace

bool FrameByte(int mode, QByteArrayView terminators, char byte, QByteArray &frame)
{
    switch (mode) {
    case FRAMING_TEXT_LINE:
        if (isPrintable(byte))
            frame += byte;
        return terminators.contains(byte);
    case FRAMING_TEXT_RAW:
        frame += byte;
        return terminators.contains(byte);
    case FRAMING_BYTE:
        frame += byte;
        return true;
    case FRAMING_STX:
        return frameStx(byte, frame);
    case FRAMING_TEXT_AT_BLOCK:
        return frameTextAtBlock(byte, frame);
    case FRAMING_CARET:
        return frameCaret(byte, frame);
    case FRAMING_OEM_BINARY_TEXT:
        return frameOemBinaryText(terminators, byte, frame);
    case FRAMING_BRACKET_BLOCK:
        return frameBracketBlock(terminators, byte, frame);
    case FRAMING_DOLLAR_LEN4:
        return frameDollar(byte, frame, 4, true);
    case FRAMING_OEM_BINARY_TEXT2:
        return frameOemBinaryText2(terminators, byte, frame);
    case FRAMING_55AB:
        return frame55Ab(byte, frame);
    case FRAMING_BIN_TEXT:
        return frameBinText(terminators, byte, frame);
    case FRAMING_DOLLAR_LEN5:
        return frameDollar(byte, frame, 5, false);
    case FRAMING_HASH_BINARY:
        return frameHashBinary(byte, frame);
    default:
        return false;
    }
}

void Framer::setMode(int mode)
{
    if (mode != m_mode)
        dropUnfinished();
    m_mode = mode;
}

void Framer::setTerminators(QByteArrayView terminators)
{
    const qsizetype zero = terminators.indexOf('\0');
    m_terminators = terminators.first(std::min<qsizetype>(4, zero < 0 ? terminators.size() : zero)).toByteArray();
}

void Framer::dropAll()
{
    dropUnfinished();
    m_readUpTo = m_unread.size();
}

void Framer::add(QByteArrayView bytes)
{
    if (m_frame.size() >= longestFrame - 1)
        dropUnfinished(); // a line that has grown too long without ending
    m_unread.remove(0, std::exchange(m_readUpTo, 0));
    m_unread += bytes;
}

std::optional<Framer::Message> Framer::next()
{
    if (m_mode == FRAMING_CHUNK && m_readUpTo < m_unread.size())
        return Message{m_unread.sliced(std::exchange(m_readUpTo, m_unread.size()))};
    while (m_readUpTo < m_unread.size()) {
        if (!FrameByte(m_mode, m_terminators, m_unread.at(m_readUpTo++), m_frame) || m_frame.isEmpty())
            continue;
        const bool isTooLong = m_frame.size() > longestFrame;
        Message message{isTooLong ? QByteArray() : QByteArray(m_frame.constData(), m_frame.size()), isTooLong};
        dropUnfinished();
        return message;
    }
    return std::nullopt;
}

std::vector<Framer::Message> Framer::feed(QByteArrayView bytes)
{
    add(bytes);
    std::vector<Message> messages;
    while (auto message = next())
        messages.push_back(std::move(*message));
    return messages;
}
