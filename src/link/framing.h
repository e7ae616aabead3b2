#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <optional>
#include <vector>

/// How the bytes of a device are split into messages. The owner may change the mode at any time, when the device
/// changes its protocol.
enum FramingMode {
    FRAMING_CHUNK = 1, // the bytes of one read are a message
    FRAMING_TEXT_LINE = 2, // printable characters up to a terminator
    FRAMING_TEXT_RAW = 4, // everything up to and including a terminator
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

/// The maximum length of a message in bytes. The content of a longer one is not delivered.
inline constexpr int longestFrame = 1999;

/// Adds one byte to `frame`, and returns true if it is now a complete message. Bytes that cannot belong to a message
/// are dropped. `terminators` (at most four) end the messages of the text modes.
bool FrameByte(int mode, QByteArrayView terminators, char byte, QByteArray &frame);

/// Splits a stream of bytes into messages.
class Framer {
public:
    struct Message {
        QByteArray bytes;
        bool tooLong = false; // the message was longer than longestFrame, and its content is lost
    };

    void setMode(int mode);
    int mode() const { return m_mode; }
    void setTerminators(QByteArrayView terminators); // at most four; a zero byte ends the list
    QByteArray terminators() const { return m_terminators; }

    /// Adds the bytes of one read. They are split only when next() is called, so that a change of mode after one
    /// message applies to the rest of the same read.
    void add(QByteArrayView bytes);
    /// Returns the next complete message; nullopt if there is none.
    std::optional<Message> next();
    /// Adds bytes and returns all messages that they complete.
    std::vector<Message> feed(QByteArrayView bytes);
    void dropUnfinished() { m_frame.resize(0); }
    void dropAll();

private:
    int m_mode = FRAMING_TEXT_LINE;
    QByteArray m_terminators = "\r";
    QByteArray m_frame;
    QByteArray m_unread;
    qsizetype m_readUpTo = 0; // number of bytes in m_unread that were handled already
};
