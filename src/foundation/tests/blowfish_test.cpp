#include "foundation/files/blowfish.h"

#include <gtest/gtest.h>

static CBlowFish cipher(const QByteArray &key, SBlock start = {})
{
    return CBlowFish(
        reinterpret_cast<const unsigned char *>(key.constData()), static_cast<unsigned>(key.size()), start);
}

static QByteArray enciphered(const CBlowFish &cipher, QByteArray text, int mode)
{
    cipher.Encrypt(reinterpret_cast<unsigned char *>(text.data()), static_cast<unsigned>(text.size()), mode);
    return text;
}

static QByteArray deciphered(const CBlowFish &cipher, QByteArray text, int mode)
{
    cipher.Decrypt(reinterpret_cast<unsigned char *>(text.data()), static_cast<unsigned>(text.size()), mode);
    return text;
}

// Test vectors published with the cipher: https://www.schneier.com/code/vectors.txt
TEST(BlowFish, GivesThePublishedResults)
{
    const struct {
        const char *key, *plain, *result;
    } rows[] = {
        {"0000000000000000", "0000000000000000", "4EF997456198DD78"},
        {"FFFFFFFFFFFFFFFF", "FFFFFFFFFFFFFFFF", "51866FD5B85ECB8A"},
        {"3000000000000000", "1000000000000001", "7D856F9A613063F2"},
        {"0123456789ABCDEF", "1111111111111111", "61F9C3802281B096"},
        {"FEDCBA9876543210", "0123456789ABCDEF", "0ACEAB0FC6A0A28D"},
        {"7CA110454A1A6E57", "01A1D6D039776742", "59C68245EB05282B"},
        {"F0E1D2C3B4A5968778695A4B3C2D1E0F0011223344556677", "FEDCBA9876543210", "05044B62FA52D080"},
    };
    for (const auto &row : rows) {
        const CBlowFish blowFish = cipher(QByteArray::fromHex(row.key));
        const QByteArray plain = QByteArray::fromHex(row.plain);
        const QByteArray result = enciphered(blowFish, plain, CBlowFish::EachBlockAlone);
        EXPECT_EQ(result.toHex().toUpper(), row.result);
        EXPECT_EQ(deciphered(blowFish, result, CBlowFish::EachBlockAlone), plain);
    }

    const CBlowFish chained = cipher(QByteArray::fromHex("0123456789ABCDEFF0E1D2C3B4A59687"), {0xFEDCBA98, 0x76543210});
    const QByteArray text("7654321 Now is the time for \0\0\0\0", 32);
    EXPECT_EQ(enciphered(chained, text, CBlowFish::Chained).toHex().toUpper(),
        "6B77B4D63006DEE605B156E27403979358DEB9E7154616D959F1652BD5FF92CC");
    EXPECT_EQ(enciphered(chained, text.left(24), CBlowFish::Feedback).toHex().toUpper(),
        "E73214A2822139CAF26ECF6D2EB9E76E3DA3DE04D1517200");
    for (const int mode : {CBlowFish::Chained, CBlowFish::Feedback})
        EXPECT_EQ(deciphered(chained, enciphered(chained, text, mode), mode), text);
}

TEST(BlowFish, LeavesAPartOfABlockAlone)
{
    const QByteArray result = enciphered(cipher("key"), "twelve bytes", CBlowFish::EachBlockAlone);
    EXPECT_NE(result.left(8), "twelve b");
    EXPECT_EQ(result.mid(8), "ytes");
}

TEST(BlowFish, PadsToWholeBlocks)
{
    EXPECT_EQ(CBlowFish::Pad("short"), "short~~~");
    EXPECT_EQ(CBlowFish::Pad("8 bytes!"), "8 bytes!~~~~~~~~");
    EXPECT_EQ(CBlowFish::PadRemove("8 bytes!~~~~~~~~"), "8 bytes!");
    EXPECT_EQ(CBlowFish::Convert1("\xE9"), QString(QChar(233)));
    EXPECT_EQ(CBlowFish::Convert2(QChar(233)), "\xE9");
}
