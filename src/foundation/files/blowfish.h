#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>

/// Eight bytes as two words, with the first byte as the most significant one.
struct SBlock {
    std::uint32_t left = 0;
    std::uint32_t right = 0;
};

/// The Blowfish cipher for encrypted raw data files. It only protects against a quick look: the key is in the program,
/// and equal lines give equal ciphertext. Use something stronger for new secrets.
class CBlowFish {
public:
    enum Mode { EachBlockAlone = 0, Chained = 1, Feedback = 2 };

    /// Uses the first 56 bytes of the key, which must have at least one.
    CBlowFish(const unsigned char *key, unsigned keyLength, SBlock start = {});

    /// Encrypts in place. Only whole blocks of eight bytes are changed. Each call begins with the start block.
    void Encrypt(unsigned char *bytes, unsigned length, int mode) const;
    void Decrypt(unsigned char *bytes, unsigned length, int mode) const;

    /// Appends one to eight '~', so that the length is a multiple of eight bytes.
    static QByteArray Pad(QByteArray text);
    /// Removes the padding, and also every '~' at the end of the text itself.
    static QByteArray PadRemove(QByteArray text);
    /// Converts each byte to the character with the same code; Convert2() does the reverse.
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
