#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <optional>
#include <vector>

/// How the bytes of the device that talks now make messages. One at a time; the owner may switch at any moment.
enum FramingMode {
    FRAMING_CHUNK = 1, // whatever one read brings is a message
    FRAMING_TEXT_LINE = 2, // printable characters up to a terminator
    FRAMING_TEXT_RAW = 4, // everything up to and with a terminator
    FRAMING_BYTE = 8, // each byte is a message
    FRAMING_STX = 16, // STX ... ETX packets, ACK and NAK
    FRAMING_TEXT_AT_BLOCK = 32, // text replies and "$@" blocks
    FRAMING_CARET = 64, // '^' packets of an internal radio
    FRAMING_OEM_BINARY_TEXT = 128,
    FRAMING_BRACKET_BLOCK = 256, // text lines and "[NAMEB]" blocks
    FRAMING_DOLLAR_LEN4 = 512, // "$$" packets with their length at byte 4, and text lines
    FRAMING_OEM_BINARY_TEXT2 = 1024,
    FRAMING_55AB = 2048,
    FRAMING_BIN_TEXT = 4096, // "$BIN" messages and text
    FRAMING_DOLLAR_LEN5 = 8192,
    FRAMING_HASH_BINARY = 16384, // '#' packets, OEM binary logs and text lines
};

/// The longest message; one that grows beyond it is not delivered.
inline constexpr int longestFrame = 1999;

/// Adds one byte to the frame; true when the frame is now a whole message. What cannot become one is dropped.
/// The terminators (at most four) end the messages of the text modes.
bool FrameByte(int mode, QByteArrayView terminators, char byte, QByteArray &frame);

/// Cuts a stream into messages.
class Framer {
public:
    struct Message {
        QByteArray bytes;
        bool tooLong = false; // the content is lost
    };

    void setMode(int mode);
    int mode() const { return m_mode; }
    void setTerminators(QByteArrayView terminators); // up to four, ending before the first zero
    QByteArray terminators() const { return m_terminators; }

    /// Takes the bytes of one read. They are cut only as messages are asked for, so that a change of mode after one
    /// message holds for the rest of the same read.
    void add(QByteArrayView bytes);
    /// Returns nothing when the bytes so far complete no further message.
    std::optional<Message> next();
    /// Adds the bytes and returns all messages that they complete.
    std::vector<Message> feed(QByteArrayView bytes);
    void dropUnfinished() { m_frame.resize(0); }
    void dropAll();

private:
    int m_mode = FRAMING_TEXT_LINE;
    QByteArray m_terminators = "\r";
    QByteArray m_frame;
    QByteArray m_unread;
    qsizetype m_readUpTo = 0; // in m_unread
};
