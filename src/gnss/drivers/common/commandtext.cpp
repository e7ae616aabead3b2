#include "gnss/drivers/common/commandtext.h"

#include <QByteArrayList>
#include <QList>
#include <cmath>
#include <cstring>

namespace {

bool isHarmless(QChar character, QByteArrayView separators)
{
    const char16_t code = character.unicode();
    return code >= ' ' && code != 0x7F && code <= 0xFF && code != '"' && !separators.contains(char(code));
}

QByteArray padded(bool isNegative, const QByteArray &digits, int width)
{
    return isNegative ? '-' + digits.rightJustified(width - 1, '0') : digits.rightJustified(width, '0');
}

} // namespace

CommandText CommandText::waiting(int timeoutSeconds, int attempts, int pauseMs) const
{
    CommandText command = *this;
    command.m_retryPolicy = {timeoutSeconds, attempts, pauseMs};
    return command;
}

bool CommandText::append(MarkedBytes &command, QByteArrayView placeholder, const Value &value, QByteArrayView refused)
{
    const QByteArrayList sizes = placeholder.chopped(1).toByteArray().split('.');
    const int width = sizes[0].toInt();
    if (const auto *whole = std::get_if<qint64>(&value)) {
        const int base = placeholder.back() == 'X' ? 16 : 10;
        command.plain(padded(*whole < 0, QByteArray::number(std::abs(*whole), base).toUpper(), width));
        return true;
    }
    if (const auto *number = std::get_if<double>(&value)) {
        const int decimals = sizes.value(1, "6").toInt();
        command.plain(padded(std::signbit(*number), QByteArray::number(std::abs(*number), 'f', decimals), width));
        return std::isfinite(*number);
    }
    if (const auto *word = std::get_if<const char *>(&value)) {
        command.plain(*word);
        return true;
    }
    const auto *secret = std::get_if<Secret>(&value);
    const QString &text = secret ? secret->text : std::get<QString>(value);
    secret ? command.secret(text.toLatin1()) : command.plain(text.toLatin1());
    return std::all_of(text.begin(), text.end(), [refused](QChar each) { return isHarmless(each, refused); });
}

std::optional<MarkedBytes> CommandText::build(QByteArrayView separators) const
{
    MarkedBytes command;
    auto value = m_values.begin();
    bool isQuoted = false;
    for (const char *at = m_format; *at; ++at) {
        if (*at != '%' || *++at == '%') {
            isQuoted ^= *at == '"';
            command.bytes += *at;
            continue;
        }
        const char *letter = std::strpbrk(at, "dXfs");
        if (!letter || value == m_values.end()
            || !append(command, QByteArrayView(at, letter + 1), *value++, isQuoted ? QByteArrayView() : separators))
            return std::nullopt;
        at = letter;
    }
    return value == m_values.end() ? std::optional(command) : std::nullopt;
}

QString sanitisedText(QString text, QByteArrayView separators)
{
    for (QChar &character : text)
        if (!isHarmless(character, separators))
            character = u'_';
    return text;
}
