#pragma once

#include <charconv>
#include <cstdint>

/// Gives the same result as std::from_chars, but is faster for most numbers in files: those with up to 15 digits. For
/// these, the digits and the power of ten are exact in a double, so their quotient is the nearest double.
inline std::from_chars_result readDecimal(const char *begin, const char *end, double &value)
{
    static constexpr double powers[]
        = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    constexpr std::ptrdiff_t maxDigits = 15;
    std::int64_t digits = 0;
    const auto readDigits = [&digits, end](const char *at) {
        for (; at != end && *at >= '0' && *at <= '9'; ++at)
            digits = digits * 10 + (*at - '0');
        return at;
    };
    const bool isNegative = begin != end && *begin == '-';
    const char *first = begin + isNegative;
    if (end - first > maxDigits + 1)
        return std::from_chars(begin, end, value);
    const char *point = readDigits(first), *stop = point;
    std::ptrdiff_t decimals = 0;
    if (point != end && *point == '.') {
        stop = readDigits(point + 1);
        decimals = stop - point - 1;
    }
    const std::ptrdiff_t count = point - first + decimals;
    if (count == 0 || count > maxDigits || (stop != end && (*stop == 'e' || *stop == 'E')))
        return std::from_chars(begin, end, value);
    value = double(digits) / powers[decimals];
    if (isNegative)
        value = -value;
    return {stop, std::errc()};
}
