#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>

/// Eight bytes as two words, the first byte most significant.
struct SBlock {
    std::uint32_t left = 0;
    std::uint32_t right = 0;
};

/// The Blowfish cipher for enciphered raw data files. It hides their lines from a passing glance; whoever has the
/// program and a file with equal lines can tell more. New secrets need something stronger.
class CBlowFish {
public:
    enum Mode { EachBlockAlone = 0, Chained = 1, Feedback = 2 };

    /// Uses the first 56 bytes of the key, which needs at least one.
    CBlowFish(const unsigned char *key, unsigned keyLength, SBlock start = {});

    /// In place, on whole blocks of eight bytes; the rest stays as it is. Every call begins with the start block.
    void Encrypt(unsigned char *bytes, unsigned length, int mode) const;
    void Decrypt(unsigned char *bytes, unsigned length, int mode) const;

    /// Adds one to eight '~' up to a multiple of eight bytes.
    static QByteArray Pad(QByteArray text);
    /// Also takes away every '~' that the text itself ended with.
    static QByteArray PadRemove(QByteArray text);
    /// One byte a character, of the same code.
    static QString Convert1(const QByteArray &bytes) { return QString::fromLatin1(bytes); }
    static QByteArray Convert2(const QString &text);

private:
    std::uint32_t F(std::uint32_t word) const;
    SBlock BlockEncrypt(SBlock block) const;
    SBlock BlockDecrypt(SBlock block) const;

    SBlock m_start;
    std::array<std::uint32_t, 18> m_rounds;
    std::array<std::array<std::uint32_t, 256>, 4> m_boxes;
};
