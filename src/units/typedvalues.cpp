#include "units/typedvalues.h"

#include "foundation/undefined.h"
#include "units/unitcodes.h"

#include <array>
#include <charconv>
#include <cmath>
#include <string_view>

namespace {

constexpr char degreeSign = '\xB0';
constexpr std::string_view cardinals = "nesw";

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return c >= 'a' && c <= 'z'; }

/// The typed text in lower case, kept on the stack because dialogs read these short texts at every key press.
class Typed {
public:
    explicit Typed(QStringView text)
    {
        text = text.trimmed();
        if (text.size() > static_cast<qsizetype>(m_chars.size()))
            return;
        for (const QChar c : text) {
            const char16_t code = c.unicode();
            m_chars[m_size++] = code >= u'A' && code <= u'Z' ? static_cast<char>(code + 32)
                : code > 0 && code < 256                     ? static_cast<char>(code)
                : code == 0x202f                             ? ' ' // the space that fields show before a unit
                                                             : '?'; // no value contains one, so the text is refused
        }
        m_end = m_size;
        // Two foot marks stand for an inch mark, which some keyboards lack.
        for (std::size_t marks; (marks = view().find("''")) != std::string_view::npos;) {
            m_chars[marks] = '"';
            remove(marks + 1);
        }
        // The calculator joins a unit to its number like this: 12.5_ftUS.
        const std::size_t joint = view().find('_');
        if (joint != std::string_view::npos && joint > 0 && joint + 1 < view().size() && isLetter(view()[joint + 1]))
            remove(joint);
    }

    std::string_view view() const { return {m_chars.data() + m_begin, static_cast<std::size_t>(m_end - m_begin)}; }
    int size() const { return m_end - m_begin; }
    bool isEmpty() const { return m_begin == m_end; }
    char front() const { return m_chars[m_begin]; }
    char back() const { return m_chars[m_end - 1]; }
    void dropFront() { ++m_begin; }
    void dropBack() { --m_end; }
    void blank(std::size_t from, std::size_t count)
    {
        for (std::size_t i = 0; i < count; ++i)
            m_chars[m_begin + from + i] = ' ';
    }
    void remove(std::size_t place)
    {
        std::copy(m_chars.begin() + m_begin + place + 1, m_chars.begin() + m_end, m_chars.begin() + m_begin + place);
        --m_end;
    }
    void trim()
    {
        while (!isEmpty() && front() == ' ')
            dropFront();
        while (!isEmpty() && back() == ' ')
            dropBack();
    }
    bool has(char c) const { return view().find(c) != std::string_view::npos; }
    bool hasTwoPoints() const { return view().find('.') != view().rfind('.'); }

private:
    std::array<char, 64> m_chars{};
    int m_size = 0;
    int m_begin = 0;
    int m_end = 0;
};

double numberOf(std::string_view digits)
{
    double value = undefined;
    const auto [end, error]
        = std::from_chars(digits.data(), digits.data() + digits.size(), value, std::chars_format::fixed);
    return error == std::errc() && end == digits.data() + digits.size() ? value : undefined;
}

/// The numbers of a text, with the mark that follows each of them (0 for none), and whether a slash stood before it.
struct Words {
    std::array<double, 4> value{};
    std::array<char, 4> mark{};
    std::array<bool, 4> afterSlash{};
    std::array<std::string_view, 4> text{};
    int count = 0; // -1 when there are too many, or something that is no number

    double fraction(int numerator) const
    {
        const bool isFraction = afterSlash[numerator + 1] && value[numerator + 1] != 0;
        return isFraction ? value[numerator] / value[numerator + 1] : undefined;
    }
};

/// Splits a text into numbers, which are separated by blanks and by the given marks.
Words wordsOf(std::string_view text, std::string_view marks)
{
    Words words;
    bool slash = false;
    for (std::size_t i = 0; i < text.size();) {
        const char c = text[i];
        if (!isDigit(c) && c != '.') {
            if (c != ' ' && marks.find(c) == std::string_view::npos)
                return {.count = -1};
            slash |= c == '/';
            if (c != ' ' && c != '-' && words.count > 0 && words.mark[words.count - 1] == 0)
                words.mark[words.count - 1] = c;
            ++i;
            continue;
        }
        std::size_t end = i;
        while (end < text.size() && (isDigit(text[end]) || text[end] == '.'))
            ++end;
        const std::string_view word = text.substr(i, end - i);
        const double value = numberOf(word);
        if (words.count == 4 || !isDefined(value))
            return {.count = -1};
        words.value[words.count] = value;
        words.text[words.count] = word;
        words.afterSlash[words.count] = slash;
        ++words.count;
        slash = false;
        i = end;
    }
    return slash ? Words{.count = -1} : words;
}

std::optional<double> ifDefined(double value) { return isDefined(value) ? std::optional(value) : std::nullopt; }

/// The first group of letters in a text and its position. It may be a unit if a number stands before it and no further
/// letters follow; in D1, it belongs to the name of a point.
struct Letters {
    std::string_view run;
    std::size_t place = 0;
    bool mayBeUnit = false;
};

Letters lettersOf(std::string_view text)
{
    Letters letters;
    std::size_t i = 0;
    for (; i < text.size() && !isLetter(text[i]); ++i)
        letters.mayBeUnit |= isDigit(text[i]);
    letters.place = i;
    while (i < text.size() && isLetter(text[i]))
        ++i;
    letters.run = text.substr(letters.place, i - letters.place);
    while (i < text.size())
        letters.mayBeUnit &= !isLetter(text[i++]);
    return letters;
}

// Angles

/// Removes the letters of a quadrant bearing such as N45E from the text. Returns the quadrant, 1 to 4 clockwise from
/// north-east, or 0 if the text is no such bearing.
int takeQuadrant(Typed &text)
{
    const std::string_view view = text.view();
    const std::size_t ns = view.find_first_of("ns"), ew = view.find_first_of("ew"), last = view.size() - 1;
    if (ns == std::string_view::npos || ew == std::string_view::npos || ns > ew)
        return 0;
    const bool isAround = ns == 0 && ew == last;
    const bool isTogether = ew == ns + 1 && (ns == 0 || ew == last);
    if (!isAround && !isTogether)
        return 0;
    const bool isNorth = view[ns] == 'n', isEast = view[ew] == 'e';
    text.blank(ns, 1);
    text.blank(ew, 1);
    text.trim();
    return isNorth ? (isEast ? 1 : 4) : (isEast ? 2 : 3);
}

double fromQuadrant(int quadrant, double degrees)
{
    if (!(degrees >= 0 && degrees <= 90))
        return undefined;
    switch (quadrant) {
    case 1:
        return degrees;
    case 2:
        return 180 - degrees;
    case 3:
        return 180 + degrees;
    case 4:
        return 360 - degrees;
    default:
        return undefined;
    }
}

/// Removes a typed angle unit from the text and stores it in `valueUnit`. Returns false if the letters are no angle
/// unit.
bool takeAngleUnit(Typed &text, int &valueUnit)
{
    const Letters letters = lettersOf(text.view());
    if (text.size() > 2 && text.view().ends_with("_\xB0")) { // how the calculator marks decimal degrees
        text.dropBack();
        text.dropBack();
        valueUnit = unit::Degrees;
        return letters.run.empty();
    }
    if (letters.run.empty())
        return true;
    if (!letters.mayBeUnit)
        return false;
    const bool isLast = letters.place + letters.run.size() == text.view().size();
    if (isLast && (letters.run == "g" || letters.run == "gon" || letters.run == "grad"))
        valueUnit = unit::Gon;
    else if (isLast && (letters.run == "r" || letters.run == "rad"))
        valueUnit = unit::Radian;
    else if (letters.run == "dms")
        valueUnit = unit::Dms;
    else if (letters.run == "dm")
        valueUnit = unit::DegreesMinutes;
    else if (letters.run == "d")
        valueUnit = unit::Degrees;
    else
        return false;
    text.blank(letters.place, letters.run.size());
    return true;
}

double twoDigits(std::string_view digits, std::size_t place)
{
    const auto digit = [digits](std::size_t i) { return i < digits.size() ? digits[i] - '0' : 0; };
    return 10 * digit(place) + digit(place + 1);
}

/// Returns the digits from `place` on as decimals: 25 gives 0.25.
double decimalsAfter(std::string_view digits, std::size_t place)
{
    double value = 0, weight = 0.1;
    for (std::size_t i = place; i < digits.size(); ++i, weight /= 10)
        value += (digits[i] - '0') * weight;
    return value;
}

/// Returns decimal degrees for DDD.MMmm or DDD.MMSSss; undefined if minutes or seconds reach 60.
double packedDegrees(std::string_view word, int valueUnit)
{
    const std::size_t point = word.find('.');
    const std::string_view digits = word.substr(point + 1);
    const bool hasSeconds = valueUnit != unit::DegreesMinutes;
    const double minutes = twoDigits(digits, 0) + (hasSeconds ? 0 : decimalsAfter(digits, 2));
    const double seconds = hasSeconds ? twoDigits(digits, 2) + decimalsAfter(digits, 4) : 0;
    const double degrees = point == 0 ? 0 : numberOf(word.substr(0, point));
    // 45.75 typed for decimal degrees is refused rather than read as 46 degrees 15 minutes.
    return minutes < 60 && seconds < 60 ? degrees + minutes / 60 + seconds / 3600 : undefined;
}

/// Returns decimal degrees for degrees, minutes and seconds as separate numbers. Their marks may be missing, but not
/// contradict the order: 54°-44° is a difference, and so is 45.30-10, because only the last number has decimals.
double degreesOf(const Words &words, int valueUnit)
{
    if (words.count == 1 && words.mark[0] == 0 && valueUnit != unit::Degrees
        && words.text[0].find('.') != std::string_view::npos)
        return packedDegrees(words.text[0], valueUnit);
    std::array<double, 3> parts{};
    std::size_t next = 0;
    for (int i = 0; i < words.count; ++i) {
        const char mark = words.mark[i];
        const std::size_t part = mark == '\'' ? 1 : mark == '"' ? 2 : mark != 0 ? 0 : next;
        const bool isLast = i + 1 == words.count;
        if (part < next || part >= parts.size() || !(isLast || words.text[i].find('.') == std::string_view::npos))
            return undefined;
        parts[part] = words.value[i];
        next = part + 1;
    }
    return parts[1] < 60 && parts[2] < 60 ? parts[0] + parts[1] / 60 + parts[2] / 3600 : undefined;
}

/// Returns the number in the unit `valueUnit`, or as decimal degrees for all forms of degrees; undefined if it cannot
/// be read.
double angleOf(Typed &text, int &valueUnit)
{
    text.trim();
    if (text.isEmpty())
        return undefined;
    const double sign = text.front() == '-' ? -1 : 1;
    if (text.front() == '-' || text.front() == '+')
        text.dropFront();

    if (text.has(degreeSign)) { // 45.5° has decimals of a degree, 45.5 has minutes
        valueUnit = unit::Degrees;
    } else if (valueUnit == unit::Gon || valueUnit == unit::Radian) {
        text.trim();
        return sign * numberOf(text.view());
    }
    const Words words = wordsOf(text.view(), "\xB0^'\"-");
    return words.count >= 1 ? sign * degreesOf(words, valueUnit) : undefined;
}

/// Removes the hemisphere letter of a latitude or longitude from the text. Returns 1 for the letter `positive`, -1 for
/// `negative` and 0 without one.
int takeHemisphere(Typed &text, char positive, char negative)
{
    const char letter = isLetter(text.front()) ? text.front() : text.back();
    if (letter != positive && letter != negative)
        return 0;
    text.blank(letter == text.front() ? 0 : text.size() - 1, 1);
    return letter == negative ? -1 : 1;
}

// Distances

struct DistanceUnitName {
    std::string_view name;
    int code;
};
constexpr DistanceUnitName distanceUnitNames[] = {
    {"mm", unit::Millimetre},
    {"cm", unit::Centimetre},
    {"m", unit::Metre},
    {"ftus", unit::UsFoot},
    {"usft", unit::UsFoot},
    {"ft", unit::Foot},
    {"in", unit::Inch},
};

bool isFeet(int distanceUnit) { return distanceUnit >= unit::Foot && distanceUnit <= unit::UsFootInches; }

/// Removes a typed distance unit from the text and returns its code. Returns 0 if there is none, and -1 if the letters
/// are no distance unit.
int takeDistanceUnit(Typed &text)
{
    const Letters letters = lettersOf(text.view());
    if (letters.run.empty())
        return 0;
    for (const auto &[name, code] : distanceUnitNames) {
        if (letters.mayBeUnit && letters.run == name) {
            text.blank(letters.place, letters.run.size());
            text.trim();
            return code;
        }
    }
    return -1;
}

/// Returns the unit that foot and inch marks stand for, or else `input`; -1 for two numbers without marks in metric
/// input.
int unitFromMarks(const Typed &text, int input)
{
    const int feet = isFeet(input) ? input : unit::Foot;
    if (text.has('\''))
        return feet;
    if (text.has('"'))
        return unit::Inch;
    if (text.has(' '))
        return isFeet(input) || input == unit::Inch ? input : -1;
    return input;
}

double feetOf(const Words &words)
{
    const auto &value = words.value;
    switch (words.count) {
    case 1:
        return value[0];
    case 2: // 5/6 is 5 feet 6 inches, but 100/16 a division
        return words.afterSlash[1] && value[1] >= 12 ? undefined : value[0] + value[1] / 12;
    case 3:
        return value[0] + words.fraction(1) / 12;
    case 4:
        return value[0] + (value[1] + words.fraction(2)) / 12;
    default:
        return undefined;
    }
}

/// Returns a number that may have a fraction, such as 3 1/2.
double mixedNumberOf(const Words &words)
{
    switch (words.count) {
    case 1:
        return words.value[0];
    case 2:
        return words.fraction(0);
    case 3:
        return words.value[0] + words.fraction(1);
    default:
        return undefined;
    }
}

/// Returns whether a slash divides the length, instead of being part of a fraction: it follows a unit or a mark, as in
/// 5'6"/2, or another slash.
bool dividesLength(std::string_view text)
{
    const std::size_t slash = text.rfind('/');
    const std::size_t before = slash == std::string_view::npos ? slash : text.substr(0, slash).find_last_not_of(' ');
    return before != std::string_view::npos && (!isDigit(text[before]) || text.find('/') != slash);
}

std::optional<double> distanceOf(Typed &text, int input, int output)
{
    if (text.isEmpty() || text.hasTwoPoints() || (text.has('.') && text.has('/')) || dividesLength(text.view()))
        return std::nullopt;
    const double sign = text.front() == '-' ? -1 : 1;
    if (text.front() == '-' || text.front() == '+')
        text.dropFront();
    text.trim();
    const bool endsInUnit = isLetter(text.back());
    int valueUnit = takeDistanceUnit(text);
    const bool hasFractionOfFeet = endsInUnit && isFeet(valueUnit) && text.has('/'); // 5 1/2 ft
    if (valueUnit == 0 || (valueUnit == unit::Inch && text.has('\'')))
        valueUnit = unitFromMarks(text, input);
    if (valueUnit < 0)
        return std::nullopt;

    const Words words = wordsOf(text.view(), "'\"/");
    // The inch mark means a twelfth of the project's foot.
    if (valueUnit == unit::Inch && text.has('"') && isFeet(input))
        return ifDefined(unit::convertDistance(sign * mixedNumberOf(words) / 12, input, output));
    const double value = hasFractionOfFeet || valueUnit == unit::Inch ? mixedNumberOf(words)
        : isFeet(valueUnit)                                           ? feetOf(words)
        : words.count == 1                                            ? words.value[0]
                                                                      : undefined;
    return ifDefined(unit::convertDistance(sign * value, valueUnit, output));
}

} // namespace

std::optional<double> readAngle(QStringView typed, int input, int output)
{
    Typed text(typed);
    if (text.isEmpty() || text.hasTwoPoints())
        return std::nullopt;

    int valueUnit = input;
    int hemisphere = 0;
    int quadrant = 0;
    if (input == unit::Latitude || input == unit::Longitude) {
        hemisphere = input == unit::Latitude ? takeHemisphere(text, 'n', 's') : takeHemisphere(text, 'e', 'w');
        valueUnit = unit::Dms;
    } else {
        if (text.size() == 1 && cardinals.find(text.front()) != std::string_view::npos)
            return unit::convertAngle(90.0 * cardinals.find(text.front()), unit::Degrees, output);
        quadrant = takeQuadrant(text);
    }
    if (!takeAngleUnit(text, valueUnit))
        return std::nullopt;
    double value = angleOf(text, valueUnit);
    if (hemisphere == 1 && value < 0)
        return std::nullopt;
    if (hemisphere == -1)
        value = -std::abs(value);
    if (quadrant != 0) {
        const double angle = unit::convertAngle(value, valueUnit, unit::Degrees);
        // A right angle rounded to 1.571 radians is slightly more than 90 degrees.
        value = fromQuadrant(quadrant, valueUnit == unit::Radian && angle < 90.03 ? std::min(angle, 90.0) : angle);
        valueUnit = unit::Degrees;
    }
    return ifDefined(unit::convertAngle(value, valueUnit, output));
}

bool namesCompassDirection(QStringView typed)
{
    Typed text(typed);
    return (text.size() == 1 && cardinals.find(text.front()) != std::string_view::npos) || takeQuadrant(text) != 0;
}

bool isQuadrantNumber(QStringView typed)
{
    const QStringView text = typed.trimmed();
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    return !text.isEmpty() && isDigit(text.front())
        && std::ranges::all_of(text, [=](QChar c) { return isDigit(c) || c == u'.' || c == u' ' || c == u'-'; });
}

std::optional<double> readBearing(QStringView typed, int input, int output)
{
    const QStringView text = typed.trimmed();
    if (text.isEmpty() || text.front() == u'-')
        return std::nullopt;
    if (!isQuadrantNumber(text))
        return readAngle(text, input, output);
    if (text.size() == 2 && text.contains(u'.'))
        return std::nullopt;
    const auto angle = readAngle(text.sliced(1), input, unit::Degrees);
    const double direction = angle ? fromQuadrant(text.front().unicode() - u'0', *angle) : undefined;
    return ifDefined(unit::convertAngle(direction, unit::Degrees, output));
}

std::optional<double> readDistance(QStringView typed, int input, int output)
{
    Typed text(typed);
    return distanceOf(text, input, output);
}

std::optional<double> readStation(QStringView typed, int input, int output)
{
    Typed text(typed);
    const std::string_view view = text.view();
    const std::size_t plus = view.find('+');
    if (plus != std::string_view::npos) {
        // Stations have two or three digits after the plus: 12+5 could be 125 or 1205.
        const std::string_view rest = view.substr(plus + 1);
        const std::size_t digits = std::min(rest.find_first_not_of("0123456789"), rest.size());
        if (plus == 0 || !isDigit(view[plus - 1]) || view.substr(0, plus).find('.') != std::string_view::npos
            || digits < 2 || digits > 3)
            return std::nullopt;
        text.remove(plus);
    }
    return distanceOf(text, input, output);
}

std::optional<double> readSideSlope(QStringView text)
{
    bool isNumber = false, isRise = true;
    const qsizetype colon = text.indexOf(u':'), percent = text.indexOf(u'%');
    double run = text.left(colon < 0 ? percent : colon).toDouble(&isNumber);
    if (colon >= 0) {
        const double second = text.mid(colon + 1).toDouble(&isRise);
        isRise &= run == 1 || second == 1;
        run = run == 1 ? second : run;
    } else if (percent >= 0) {
        run = 100 / run;
    }
    return isNumber && isRise && run > 0 && std::isfinite(run) ? std::optional(run) : std::nullopt;
}
