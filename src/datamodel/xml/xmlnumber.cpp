#include "datamodel/xml/xmlnumber.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <string>

namespace {

QByteArrayView trimmed(QByteArrayView text)
{
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isBlank(text.back()))
        text.chop(1);
    return text;
}

/// Reads the number at `begin` and returns where it ends. `check` tells whether it is valid.
const char *parse(const char *begin, const char *end, double &value, NumberCheck &check)
{
    if (begin != end && *begin == '+' && end - begin > 1 && begin[1] != '-')
        ++begin;
    const auto [after, error] = std::from_chars(begin, end, value);
    check = NumberCheck::number;
    if (error == std::errc::invalid_argument || (error == std::errc() && !std::isfinite(value)))
        check = NumberCheck::notANumber;
    if (error == std::errc::result_out_of_range) {
        // A number too small for a double is read as 0 or the smallest one; a number too large is an error in the file.
        value = std::strtod(std::string(begin, after).c_str(), nullptr);
        if (std::abs(value) > 1)
            check = NumberCheck::tooLarge;
    }
    return after;
}

} // namespace

bool isBlank(QByteArrayView text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return isBlank(c); });
}

NumberCheck takeNumber(QByteArrayView &text, double &value)
{
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    if (text.isEmpty())
        return NumberCheck::none;
    NumberCheck check;
    const char *after = parse(text.begin(), text.end(), value, check);
    if (check != NumberCheck::number)
        return check;
    if (after != text.end() && !isBlank(*after))
        return NumberCheck::notANumber;
    text = text.sliced(after - text.begin());
    return check;
}

NumberCheck readNumber(QByteArrayView text, double &value, bool infinite)
{
    text = trimmed(text);
    if (infinite && (text == "INF" || text == "-INF")) {
        value = text.front() == '-' ? -HUGE_VAL : HUGE_VAL;
        return NumberCheck::number;
    }
    const NumberCheck check = takeNumber(text, value);
    return check == NumberCheck::number && !text.isEmpty() ? NumberCheck::notANumber : check;
}

NumberCheck readInteger(QByteArrayView text, qint64 &value)
{
    text = trimmed(text);
    if (text.isEmpty())
        return NumberCheck::none;
    const char *begin = text.begin() + (text.front() == '+' && text.size() > 1 && text[1] != '-');
    const auto [after, error] = std::from_chars(begin, text.end(), value);
    if (error == std::errc::result_out_of_range)
        return NumberCheck::tooLarge;
    return error == std::errc() && after == text.end() ? NumberCheck::number : NumberCheck::notANumber;
}

int formatNumber(char *buffer, double value)
{
    if (!std::isfinite(value)) {
        const std::string_view word = std::isnan(value) ? "NaN" : value < 0 ? "-INF" : "INF";
        word.copy(buffer, word.size());
        return int(word.size());
    }
    // Plain decimals for everything that can be a coordinate: some programs don't read exponents.
    const double size = std::abs(value);
    const auto format
        = size == 0 || (size >= 1e-9 && size < 1e15) ? std::chars_format::fixed : std::chars_format::scientific;
    return int(std::to_chars(buffer, buffer + 32, value, format).ptr - buffer);
}
