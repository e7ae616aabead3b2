#include "foundation/files/blowfish.h"

#include "foundation/files/blowfishtables.h"

#include <QtEndian>

#include <algorithm>
#include <utility>

static constexpr unsigned blockLength = 8;

static SBlock BytesToBlock(const unsigned char *bytes)
{
    return {qFromBigEndian<std::uint32_t>(bytes), qFromBigEndian<std::uint32_t>(bytes + 4)};
}

static void BlockToBytes(SBlock block, unsigned char *bytes)
{
    qToBigEndian(block.left, bytes);
    qToBigEndian(block.right, bytes + 4);
}

static SBlock mixed(SBlock a, SBlock b) { return {a.left ^ b.left, a.right ^ b.right}; }

CBlowFish::CBlowFish(const unsigned char *key, unsigned keyLength, SBlock start) : m_start(start)
{
    std::copy(std::begin(blowfishRounds), std::end(blowfishRounds), m_rounds.begin());
    for (std::size_t i = 0; i < m_boxes.size(); ++i)
        std::copy(std::begin(blowfishBoxes[i]), std::end(blowfishBoxes[i]), m_boxes[i].begin());
    keyLength = std::min(keyLength, 56u);
    unsigned next = 0;
    for (std::uint32_t &round : m_rounds) {
        std::uint32_t word = 0;
        for (int i = 0; i < 4 && keyLength > 0; ++i, next = (next + 1) % keyLength)
            word = word << 8 | key[next];
        round ^= word;
    }
    SBlock block;
    for (std::size_t i = 0; i < m_rounds.size(); i += 2) {
        block = BlockEncrypt(block);
        m_rounds[i] = block.left;
        m_rounds[i + 1] = block.right;
    }
    for (auto &box : m_boxes) {
        for (std::size_t i = 0; i < box.size(); i += 2) {
            block = BlockEncrypt(block);
            box[i] = block.left;
            box[i + 1] = block.right;
        }
    }
}

std::uint32_t CBlowFish::F(std::uint32_t word) const
{
    return ((m_boxes[0][word >> 24] + m_boxes[1][word >> 16 & 0xFF]) ^ m_boxes[2][word >> 8 & 0xFF])
        + m_boxes[3][word & 0xFF];
}

SBlock CBlowFish::BlockEncrypt(SBlock block) const
{
    for (int round = 0; round < 16; ++round) {
        block.left ^= m_rounds[round];
        block.right ^= F(block.left);
        std::swap(block.left, block.right);
    }
    return {block.right ^ m_rounds[17], block.left ^ m_rounds[16]};
}

SBlock CBlowFish::BlockDecrypt(SBlock block) const
{
    for (int round = 17; round > 1; --round) {
        block.left ^= m_rounds[round];
        block.right ^= F(block.left);
        std::swap(block.left, block.right);
    }
    return {block.right ^ m_rounds[0], block.left ^ m_rounds[1]};
}

void CBlowFish::Encrypt(unsigned char *bytes, unsigned length, int mode) const
{
    SBlock chain = m_start;
    for (unsigned char *end = bytes + length / blockLength * blockLength; bytes != end; bytes += blockLength) {
        const SBlock plain = BytesToBlock(bytes);
        chain = mode == Chained ? BlockEncrypt(mixed(plain, chain))
            : mode == Feedback  ? mixed(plain, BlockEncrypt(chain))
                                : BlockEncrypt(plain);
        BlockToBytes(chain, bytes);
    }
}

void CBlowFish::Decrypt(unsigned char *bytes, unsigned length, int mode) const
{
    SBlock chain = m_start;
    for (unsigned char *end = bytes + length / blockLength * blockLength; bytes != end; bytes += blockLength) {
        const SBlock enciphered = BytesToBlock(bytes);
        const SBlock plain = mode == Chained ? mixed(BlockDecrypt(enciphered), chain)
            : mode == Feedback               ? mixed(enciphered, BlockEncrypt(chain))
                                             : BlockDecrypt(enciphered);
        BlockToBytes(plain, bytes);
        chain = enciphered;
    }
}

QByteArray CBlowFish::Pad(QByteArray text) { return text.append(blockLength - text.size() % blockLength, '~'); }

QByteArray CBlowFish::PadRemove(QByteArray text)
{
    while (text.endsWith('~'))
        text.chop(1);
    return text;
}

QByteArray CBlowFish::Convert2(const QString &text)
{
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar c : text)
        bytes += static_cast<char>(c.unicode() & 0xFF);
    return bytes;
}
