#include "kit/table/codepage.h"

#include <QStringDecoder>

#include <algorithm>
#include <iterator>

// The characters of the bytes 0x80 to 0x9F. The five unused bytes stand for themselves, as in Windows.
static constexpr char16_t upperControls[] = {0x20AC, 0x81, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6,
    0x2030, 0x0160, 0x2039, 0x0152, 0x8D, 0x017D, 0x8F, 0x90, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D, 0x017E, 0x0178};

QString fromWindows1252(QByteArrayView bytes)
{
    QString text = QString::fromLatin1(bytes);
    for (QChar &c : text)
        if (c >= QChar(0x80) && c <= QChar(0x9F))
            c = upperControls[c.unicode() - 0x80];
    return text;
}

std::optional<QByteArray> toWindows1252(QStringView text)
{
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar c : text) {
        if (c < QChar(0x80) || (c > QChar(0x9F) && c <= QChar(0xFF))) {
            bytes += static_cast<char>(c.unicode());
            continue;
        }
        const auto found = std::find(std::begin(upperControls), std::end(upperControls), c.unicode());
        if (found == std::end(upperControls))
            return std::nullopt;
        bytes += static_cast<char>(0x80 + std::distance(std::begin(upperControls), found));
    }
    return bytes;
}

QByteArray cutToWholeLetters(QByteArray utf8, qsizetype length)
{
    if (utf8.size() <= length)
        return utf8;
    while (length > 0 && (uchar(utf8[length]) & 0xC0) == 0x80)
        --length;
    utf8.truncate(length);
    return utf8;
}

bool isUtf8(QByteArrayView bytes)
{
    if (std::all_of(bytes.begin(), bytes.end(), [](char byte) { return uchar(byte) < 0x80; }))
        return true;
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString decoded = decoder.decode(bytes);
    return !decoder.hasError();
}
