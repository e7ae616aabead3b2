#include "totalstation/protocols/fields.h"

#include <QByteArrayList>
#include <algorithm>
#include <cstdarg>
#include <limits>
#include <numeric>

namespace t2 {

namespace {

constexpr int maxTextLength = 2000;

std::optional<double> toNumber(const std::optional<QByteArray> &field)
{
    if (!field || !std::ranges::all_of(*field, [](char c) { return QByteArrayView("0123456789.-+").contains(c); }))
        return std::nullopt;
    bool isNumber = false;
    const double value = field->toDouble(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

} // namespace

int CountFields(const QByteArray &text, char separator)
{
    return text.isEmpty() || text.size() >= maxTextLength ? 0 : int(text.count(separator)) + 1;
}

std::optional<QByteArray> GetField(const QByteArray &text, char separator, int index)
{
    if (index < 0 || index >= CountFields(text, separator))
        return std::nullopt;
    return text.split(separator).at(index);
}

std::optional<double> GetFieldDouble(const QByteArray &text, char separator, int index)
{
    return toNumber(GetField(text, separator, index));
}

std::optional<int> GetFieldInt(const QByteArray &text, char separator, int index)
{
    const auto value = GetFieldDouble(text, separator, index);
    if (!value || std::abs(*value) > std::numeric_limits<int>::max())
        return std::nullopt;
    return int(*value);
}

std::optional<QByteArray> GetSubstring(const QByteArray &text, int first, int last)
{
    if (first < 0 || last < first || last >= text.size())
        return std::nullopt;
    return text.sliced(first, last - first + 1);
}

std::optional<double> GetSubstringDouble(const QByteArray &text, int first, int last)
{
    return toNumber(GetSubstring(text, first, last));
}

QByteArray AppendXorChecksum(const QByteArray &text)
{
    return text + compose("%03d\x03", std::accumulate(text.begin(), text.end(), quint8(0), std::bit_xor<quint8>()));
}

QByteArray AppendSumChecksum(const QByteArray &text)
{
    return text + compose("%02d\x03", std::accumulate(text.begin(), text.end(), quint8(0), std::plus<quint8>()) % 100);
}

QByteArray compose(const char *format, ...)
{
    va_list values;
    va_start(values, format);
    const QString text = QString::vasprintf(format, values);
    va_end(values);
    return text.toLatin1();
}

std::optional<QByteArray> quotedName(const QString &name)
{
    const auto isUnsafe
        = [](QChar c) { return c.category() == QChar::Other_Control || QStringView(u"\",\\").contains(c); };
    if (name.isEmpty() || std::ranges::any_of(name, isUnsafe))
        return std::nullopt;
    return '"' + name.toLatin1() + '"';
}

QByteArrayList splitCommand(const QByteArray &text, char separator)
{
    if (separator == 0 || !text.contains(separator))
        return {text};
    QByteArrayList parts = text.split(separator);
    parts.removeLast();
    for (QByteArray &part : parts)
        part += separator;
    return parts;
}

} // namespace t2
