#include "job/raw/rawfields.h"

#include "job/raw/rawlines.h"
#include "kit/table/readdecimal.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace {

// Sorted, for binary search.
constexpr std::array<QByteArrayView, 38> knownCodes{"AH", "AP", "BK", "BL", "BP", "BR", "CF", "CS", "CT", "CV", "DE",
    "DP", "EP", "GK", "GO", "GS", "HA", "JB", "LS", "MO", "OB", "OC", "OE", "OF", "RB", "RE", "RF", "RP", "RS", "SD",
    "SK", "SL", "SP", "SR", "SS", "TR", "VA", "VS"};

std::from_chars_result read(const char *begin, const char *end, double &value)
{
    return readDecimal(begin, end, value);
}
std::from_chars_result read(const char *begin, const char *end, int &value)
{
    return std::from_chars(begin, end, value);
}

template <typename Number> bool readNumber(QByteArrayView text, Number &value)
{
    text = text.trimmed();
    if (text.startsWith('+'))
        text = text.sliced(1);
    const char *end = text.data() + text.size();
    const auto [stop, error] = read(text.data(), end, value);
    return error == std::errc() && stop == end;
}

} // namespace

RawFields::RawFields(QByteArrayView line) : m_line(line)
{
    const char *at = line.data();
    const char *end = at + line.size();
    while (m_count < maxFields) {
        const auto *comma
            = at == end ? nullptr : static_cast<const char *>(std::memchr(at, ',', static_cast<size_t>(end - at)));
        m_fields[m_count++] = QByteArrayView(at, comma ? comma : end);
        if (!comma)
            return;
        at = comma + 1;
    }
}

bool RawFields::hasKnownCode() const
{
    const QByteArrayView code = m_fields[0];
    return code.size() == 2
        && std::binary_search(knownCodes.begin(), knownCodes.end(), code,
            [](QByteArrayView a, QByteArrayView b) { return std::memcmp(a.data(), b.data(), 2) < 0; });
}

bool RawFields::has(int index, const char (&key)[3]) const
{
    if (index >= m_count)
        return false;
    const QByteArrayView field = m_fields[index];
    return field.size() >= 2 && field[0] == key[0] && field[1] == key[1];
}

bool RawFields::text(int index, const char (&key)[3], QByteArrayView &value) const
{
    if (!has(index, key))
        return false;
    value = m_fields[index].sliced(2);
    return true;
}

bool RawFields::text(int index, const char (&key)[3], QString &value) const
{
    QByteArrayView bytes;
    if (!text(index, key, bytes))
        return false;
    value = recordText(bytes);
    return true;
}

bool RawFields::number(int index, const char (&key)[3], double &value) const
{
    QByteArrayView bytes;
    if (!text(index, key, bytes))
        return false;
    value = undefined;
    if (bytes.trimmed().isEmpty())
        return true;
    double read = 0;
    if (!readNumber(bytes, read) || !isDefined(read))
        return false;
    value = fromStored(read);
    return true;
}

bool RawFields::number(int index, const char (&key)[3], int &value) const
{
    QByteArrayView bytes;
    return text(index, key, bytes) && readNumber(bytes, value);
}
