#include "job/raw/rawlines.h"

#include "foundation/files/blowfish.h"
#include "kit/table/codepage.h"

#include <QtEndian>

#include <algorithm>
#include <cstring>

namespace {

constexpr int cipherBlock = 8;
// Programs that read enciphered lines use a buffer of this many bytes.
constexpr int longestEnciphered = 1023;
constexpr int shortestEnciphered = 2 + cipherBlock;

bool isLength(qsizetype length) { return length > 0 && length % cipherBlock == 0 && length <= longestEnciphered; }

int lengthAt(QByteArrayView file, qsizetype position) { return qFromLittleEndian<quint16>(file.data() + position); }

bool isSeparator(QChar letter)
{
    constexpr char16_t lastPlain = u'~';
    if (letter <= lastPlain) // fast path: nearly all letters are ASCII
        return letter < u' ';
    const auto category = letter.category();
    return category == QChar::Other_Control || category == QChar::Separator_Line
        || category == QChar::Separator_Paragraph;
}

QString withoutControls(const QString &line)
{
    if (std::ranges::none_of(line, isSeparator))
        return line;
    QString text = line;
    std::replace_if(text.begin(), text.end(), isSeparator, QLatin1Char(' '));
    return text;
}

bool isAscii(QByteArrayView bytes)
{
    return std::none_of(bytes.begin(), bytes.end(), [](char byte) { return static_cast<uchar>(byte) > 127; });
}

} // namespace

RawLines::RawLines() = default;
RawLines::~RawLines() = default;
RawLines::RawLines(RawLines &&) noexcept = default;
RawLines &RawLines::operator=(RawLines &&) noexcept = default;

RawLines::RawLines(const QByteArray &key)
{
    QByteArray keyBytes = key;
    m_cipher = std::make_unique<CBlowFish>(
        reinterpret_cast<unsigned char *>(keyBytes.data()), static_cast<unsigned>(keyBytes.size()));
}

QByteArray RawLines::plain(const QString &line)
{
    return cutToWholeLetters(withoutControls(line).toUtf8(), longestLine) + '\n';
}

QByteArray RawLines::encode(const QString &line) const
{
    if (!isEnciphered())
        return plain(line);
    const QString text = withoutControls(line);
    // The format has one byte per letter. Text that does not fit, or whose bytes could be taken for UTF-8, is written
    // as UTF-8, which the reader recognises. Cutting letters to eight bits would turn one point's name into another's.
    const bool fitsOneByte = std::all_of(text.begin(), text.end(), [](QChar letter) { return letter.unicode() < 256; });
    const QByteArray narrow = fitsOneByte ? text.toLatin1() : QByteArray();
    const bool useNarrow = fitsOneByte && (isAscii(narrow) || !isUtf8(narrow));
    return encipher(useNarrow ? narrow.left(longestLine) : cutToWholeLetters(text.toUtf8(), longestLine));
}

QByteArray RawLines::encipher(const QByteArray &text) const
{
    const qsizetype length = text.size() + cipherBlock - text.size() % cipherBlock;
    QByteArray block = text;
    if (text.size() % cipherBlock == 0)
        block.append(cipherBlock, '\0');
    else if (text.endsWith('~')) // a zero keeps the reader from taking the text's own '~' for padding
        block.append('\0').append(length - text.size() - 1, '~');
    else
        block.append(length - text.size(), '~');
    m_cipher->Encrypt(reinterpret_cast<unsigned char *>(block.data()), static_cast<unsigned>(length), 0);
    const quint16 stored = qToLittleEndian(static_cast<quint16>(length));
    return QByteArray(reinterpret_cast<const char *>(&stored), sizeof stored) + block;
}

RawLines::Found RawLines::next(QByteArrayView file, qsizetype &position, QByteArrayView &text) const
{
    if (position >= file.size())
        return Found::End;
    if (isEnciphered())
        return nextEnciphered(file, position, text);
    const char *begin = file.data() + position;
    const qsizetype rest = file.size() - position;
    const auto *end = static_cast<const char *>(std::memchr(begin, '\n', static_cast<size_t>(rest)));
    qsizetype length = end ? end - begin : rest;
    position += end ? length + 1 : length;
    if (length > 0 && begin[length - 1] == '\r')
        --length;
    text = QByteArrayView(begin, length);
    return end ? Found::Record : Found::Incomplete;
}

// Deciphers the first block behind the length at `position`, and returns whether it begins like a record: with a code,
// as a comment, or empty. This finds the next record when a length is damaged.
bool RawLines::beginsWithCode(QByteArrayView file, qsizetype position) const
{
    unsigned char block[cipherBlock];
    std::memcpy(block, file.data() + position + 2, cipherBlock);
    m_cipher->Decrypt(block, cipherBlock, 0);
    const auto isCapital = [](unsigned char letter) { return letter >= 'A' && letter <= 'Z'; };
    const bool isEmpty = block[0] == 0
        || std::all_of(std::begin(block), std::end(block), [](unsigned char letter) { return letter == '~'; });
    return isEmpty || (block[0] == '-' && block[1] == '-')
        || (isCapital(block[0]) && isCapital(block[1]) && (block[2] == ',' || block[2] == '~'));
}

bool RawLines::beginsRecord(QByteArrayView file, qsizetype position) const
{
    return file.size() - position >= shortestEnciphered && isLength(lengthAt(file, position))
        && beginsWithCode(file, position);
}

qsizetype RawLines::nextBeginning(QByteArrayView file, qsizetype position) const
{
    while (position < file.size() && !beginsRecord(file, position))
        ++position;
    return position;
}

void RawLines::decipher(QByteArrayView bytes, QByteArrayView &text) const
{
    m_plain = QByteArray(bytes.data(), bytes.size() - bytes.size() % cipherBlock);
    m_cipher->Decrypt(reinterpret_cast<unsigned char *>(m_plain.data()), static_cast<unsigned>(m_plain.size()), 0);
    qsizetype letters = m_plain.size();
    while (letters > 0 && m_plain[letters - 1] == '~')
        --letters;
    text = QByteArrayView(m_plain.constData(), letters);
    if (const qsizetype zero = text.indexOf('\0'); zero >= 0)
        text = text.first(zero);
}

RawLines::Found RawLines::nextEnciphered(QByteArrayView file, qsizetype &position, QByteArrayView &text) const
{
    text = {};
    const qsizetype bytes = position + 2;
    if (file.size() - position < shortestEnciphered) {
        position = file.size();
        return Found::Incomplete;
    }
    if (!beginsWithCode(file, position)) {
        position = nextBeginning(file, position + 1);
        text = file.sliced(bytes, std::max<qsizetype>(0, position - bytes));
        return Found::Damaged;
    }
    const int length = lengthAt(file, position);
    const bool isWhole = isLength(length) && bytes + length <= file.size();
    if (isWhole && (file.size() - bytes - length < shortestEnciphered || beginsRecord(file, bytes + length))) {
        position = bytes + length;
        decipher(file.sliced(bytes, length), text);
        return Found::Record;
    }
    // Either this record's length or the next record is damaged. If there are whole blocks up to the next beginning of
    // a record, they are this record.
    const qsizetype next = nextBeginning(file, bytes + cipherBlock);
    const qsizetype between = next - bytes;
    const bool isThisLength = next < file.size() && between % cipherBlock == 0 && isLength(between);
    if (isThisLength || isWhole) {
        position = isThisLength ? next : bytes + length;
        decipher(file.sliced(bytes, position - bytes), text);
        return Found::Record;
    }
    position = next;
    if (next < file.size()) {
        text = file.sliced(bytes, between);
        return Found::Damaged;
    }
    decipher(file.sliced(bytes), text);
    return Found::Incomplete;
}

QString recordText(QByteArrayView bytes)
{
    if (isAscii(bytes))
        return QString::fromLatin1(bytes);
    return isUtf8(bytes) ? QString::fromUtf8(bytes) : fromWindows1252(bytes);
}
