#include "link/framing.h"
#include <QList>
#include <gtest/gtest.h>

namespace {

using Frames = QList<QByteArray>;

Frames frames(int mode, const QByteArray &bytes, const char *terminators = "\r")
{
    Framer framer;
    framer.setMode(mode);
    framer.setTerminators(terminators);
    Frames result;
    for (const char byte : bytes) // byte by byte, since the messages must not depend on how the bytes arrive
        for (const auto &message : framer.feed(QByteArrayView(&byte, 1)))
            result += message.bytes;
    return result;
}

QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

QByteArray oemLog(int dataLength)
{
    QByteArray log = hex("aa44121c") + QByteArray(24, 0) + QByteArray(dataLength + 4, '\r');
    log[8] = char(dataLength);
    return log;
}

QByteArray atBlock(int length) { return "$@1234" + QByteArray(1, char(length)) + '\0' + QByteArray(length - 8, '\r'); }

} // namespace

TEST(Framing, CutsEachProtocolIntoItsMessages)
{
    const QByteArray dollar4 = "$$ab" + QByteArray(1, 10) + QByteArray(13, '\n') + "\n";
    const QByteArray bin = "$BIN12" + QByteArray(1, 52) + QByteArray(1, '\0') + QByteArray(56, 'x');
    const QByteArray bracket = "[PACKB]" + QByteArray(1, 40) + QByteArray(1, '\0') + QByteArray(43, '\r');
    const struct {
        const char *name;
        int mode;
        QByteArray bytes;
        Frames messages;
    } rows[] = {
        {"text without its line end", FRAMING_TEXT_LINE, "$GPGGA,1*00\r\n$A\r\n", {"$GPGGA,1*00", "$A"}},
        {"text as it comes", FRAMING_TEXT_RAW, "ab\x01\r\ncd\r", {"ab\x01\r", "\ncd\r"}},
        {"bytes", FRAMING_BYTE, "ab", {"a", "b"}},
        {"acknowledge", FRAMING_STX, hex("0615"), {hex("06"), hex("15")}},
        {"packet after a stray byte", FRAMING_STX, hex("41 0200400241428503"), {hex("0200400241428503")}},
        {"end byte inside a packet", FRAMING_STX, hex("0200400303034285 03"), {hex("0200400303034285 03")}},
        {"prompt and block", FRAMING_TEXT_AT_BLOCK, "COM1>" + atBlock(20) + "OK\r", {"COM1>", atBlock(20), "OK"}},
        {"radio packet", FRAMING_CARET, hex("5e12ed03 41424344 5e1212"), {hex("5e12ed0341424344")}},
        {"text and log", FRAMING_OEM_BINARY_TEXT, "OK\rhal" + oemLog(100) + "OK\r", {"OK", oemLog(100), "OK"}},
        {"text and log, second kind", FRAMING_OEM_BINARY_TEXT2, "OK\rhalf" + oemLog(100), {"OK", oemLog(100)}},
        {"named block and text", FRAMING_BRACKET_BLOCK, "[OK]\r" + bracket + "a\r", {"[OK]", bracket, "a"}},
        {"dollar packet and text", FRAMING_DOLLAR_LEN4, "ab\n" + dollar4, {"ab\n", dollar4.left(19)}},
        {"dollar packets only", FRAMING_DOLLAR_LEN5, "ab\r\n$$abc" + QByteArray(1, 1) + "x\n\n",
            {"$$abc" + QByteArray(1, 1) + "x\n"}},
        {"two ends of a radio packet", FRAMING_55AB, hex("4155ab032400 55ab020102"),
            {hex("55ab032400"), hex("55ab020102")}},
        {"binary and text", FRAMING_BIN_TEXT, "a\r" + bin, {"a", bin}},
        {"hash packet", FRAMING_HASH_BINARY, "xx" + hex("2310ef04") + "12345678", {hex("2310ef04") + "12345678"}},
        {"lines beside hash packets", FRAMING_HASH_BINARY, "abc\r\n" + oemLog(7), {"abc\r\n", oemLog(7)}},
        {"a damaged line", FRAMING_HASH_BINARY,
            "a\x01"
            "c\r\n",
            {}},
        {"no such mode", 3, "abc\r\n", {}},
    };
    for (const auto &row : rows)
        EXPECT_EQ(frames(row.mode, row.bytes), row.messages) << row.name;
    EXPECT_EQ(frames(FRAMING_TEXT_LINE, "ready>go>", ">"), (Frames{"ready>", "go>"}));
}

TEST(Framing, LosesWhatIsTooLong)
{
    Framer framer;
    EXPECT_TRUE(framer.feed(QByteArray(1999, 'x')).empty());
    const auto next = framer.feed("$A\r"); // the unfinished long line is dropped before the next read
    ASSERT_EQ(next.size(), 1u);
    EXPECT_EQ(next[0].bytes, "$A");

    const auto tooLong = framer.feed(QByteArray(2000, 'x') + "\r");
    ASSERT_EQ(tooLong.size(), 1u);
    EXPECT_TRUE(tooLong[0].tooLong);
    EXPECT_EQ(framer.feed(QByteArray(1999, 'x') + "\r")[0].bytes.size(), 1999);
}

TEST(Framing, ChangingTheModeDropsTheUnfinished)
{
    Framer framer;
    framer.feed("half");
    framer.setMode(FRAMING_TEXT_RAW);
    EXPECT_EQ(framer.feed("a\r")[0].bytes, "a\r");
    framer.setMode(FRAMING_CHUNK);
    EXPECT_EQ(framer.feed("a\rb")[0].bytes, "a\rb");
}
