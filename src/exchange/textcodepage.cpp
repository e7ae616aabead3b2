#include "exchange/textcodepage.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "kit/table/codepage.h"
#include "text_exchange.h"

#include <iconv.h>

#include <algorithm>

namespace {

QByteArray iconvName(const QByteArray &codePage)
{
    QByteArray name = codePage.trimmed().toUpper();
    for (const QByteArray prefix : {"ANSI_", "ANSI ", "OEM ", "DOS"})
        if (name.startsWith(prefix))
            name.remove(0, prefix.size());
    if (name.startsWith("8859"))
        return "ISO-8859-" + name.mid(4).replace('-', "");
    if (name == "65001")
        return "UTF-8";
    return name.toInt() > 0 ? "CP" + name : name;
}

std::optional<QString> converted(QByteArrayView bytes, const QByteArray &from)
{
    const iconv_t converter = iconv_open("UTF-8", from.constData());
    if (converter == iconv_t(-1))
        return std::nullopt;
    constexpr int maxBytesPerLetter = 4;
    QByteArray source = bytes.toByteArray(), utf8(maxBytesPerLetter * bytes.size(), Qt::Uninitialized);
    char *in = source.data(), *out = utf8.data();
    auto inLeft = std::size_t(source.size()), outLeft = std::size_t(utf8.size());
    // A field may be cut in the middle of a letter (EINVAL), which is no error. The second call flushes the last
    // letter, which iconv holds back in some code pages.
    const bool isRead = iconv(converter, &in, &inLeft, &out, &outLeft) != std::size_t(-1) || errno == EINVAL;
    iconv(converter, nullptr, nullptr, &out, &outLeft);
    iconv_close(converter);
    return isRead ? std::optional(QString::fromUtf8(utf8.constData(), out - utf8.constData())) : std::nullopt;
}

} // namespace

QString textInCodePage(QByteArrayView bytes, const QByteArray &codePage)
{
    if (std::all_of(bytes.begin(), bytes.end(), [](char letter) { return uchar(letter) < 0x80; }))
        return QString::fromLatin1(bytes);
    if (const QByteArray name = iconvName(codePage); !name.isEmpty())
        if (const auto text = converted(bytes, name))
            return *text;
    return isUtf8(bytes) ? QString::fromUtf8(bytes) : fromWindows1252(bytes);
}

std::optional<QByteArray> inCodePage(QStringView text, const QByteArray &codePage)
{
    const iconv_t converter = iconv_open(iconvName(codePage).constData(), "UTF-8");
    if (converter == iconv_t(-1))
        return std::nullopt;
    QByteArray source = text.toUtf8(), bytes(2 * text.size(), Qt::Uninitialized);
    char *in = source.data(), *out = bytes.data();
    auto inLeft = std::size_t(source.size()), outLeft = std::size_t(bytes.size());
    const bool isWhole = iconv(converter, &in, &inLeft, &out, &outLeft) != std::size_t(-1);
    iconv_close(converter);
    return isWhole ? std::optional(bytes.first(out - bytes.data())) : std::nullopt;
}

bool fitsWindows1252(QChar letter)
{
    return letter.unicode() < 0x7F ? letter >= u' ' : letter.isPrint() && toWindows1252({&letter, 1});
}

QByteArray windows1252Line(const QString &text)
{
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar letter : text) {
        if (!fitsWindows1252(letter))
            bytes += letter < u' ' ? ' ' : '?';
        else if (letter.unicode() < 0x7F)
            bytes += letter.toLatin1();
        else
            bytes += *toWindows1252({&letter, 1});
    }
    return bytes;
}

QByteArray Windows1252Texts::written(const QString &text)
{
    const auto isLost = [](QChar letter) { return letter >= u' ' && !fitsWindows1252(letter); };
    if (std::any_of(text.begin(), text.end(), isLost) && !m_changed.contains(text))
        m_changed << text;
    return windows1252Line(text);
}

QString Windows1252Texts::remark() const
{
    return m_changed.isEmpty() ? QString() : CLoadStr(text::ExchangeLettersLost).arg(shortList(m_changed));
}
