#include "units/parseengine.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "text_fields.h"
#include "text_numbers.h"
#include "units/surveyutility.h"
#include "units/typedvalues.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>

namespace {

constexpr QStringView separator = u"..";
/// More ways to read a text than any sensible one has. Without a limit, a row of dots would keep the program busy.
constexpr std::size_t maxChains = 200;

using Words = std::vector<CParseWord>;

CParseWord unresolved(QStringView text) { return {.text = text}; }

/// Adds a reading for each separator at which `text` can be split: 12..15..17 has two.
void splitAtSeparators(QStringView text, std::vector<Words> &readings)
{
    for (qsizetype at = text.indexOf(separator, 1); at > 0 && at < text.size() - 2;
         at = text.indexOf(separator, at + 1)) {
        readings.push_back({unresolved(text.first(at)), {.text = text.sliced(at, 2), .kind = CParseWord::Separator},
            unresolved(text.sliced(at + 2))});
    }
}

/// Returns the place of the operation in `text`, or -1. The slash in 5'6 1/2" is none: it belongs to a fraction.
qsizetype placeOf(char16_t operation, QStringView text)
{
    const bool hasInches = operation == u'/' && text.contains(u'"');
    const auto isDigitAt = [text](qsizetype at) { return at < text.size() && text[at].isDigit(); };
    qsizetype at = text.indexOf(QChar(operation), 1);
    while (hasInches && at > 0 && isDigitAt(at - 1) && isDigitAt(at + 1))
        at = text.indexOf(QChar(operation), at + 1);
    return at;
}

/// Adds the reading that splits `text` at its arithmetic operation. A sign at the start belongs to the number, and
/// several dashes separate degrees, minutes and seconds.
void splitAtOperator(QStringView text, std::vector<Words> &readings)
{
    const qsizetype dash = text.indexOf(u'-', 1);
    if (dash > 0 && text.indexOf(u'-', dash + 1) > 0)
        return;
    for (const char16_t operation : {u'+', u'-', u'*', u'/'}) {
        const qsizetype at = placeOf(operation, text);
        if (at <= 0)
            continue;
        if (at < text.size() - 1) {
            readings.push_back({unresolved(text.first(at)),
                {.text = text.sliced(at, 1), .kind = CParseWord::Operator, .operation = operation},
                unresolved(text.sliced(at + 1))});
        }
        return;
    }
}

double computed(double a, char16_t operation, double b)
{
    switch (operation) {
    case u'+':
        return a + b;
    case u'-':
        return a - b;
    case u'*':
        return a * b;
    default:
        return b == 0 ? undefined : a / b;
    }
}

/// Returns the plain number in a factor or divisor, or nullopt if it is none. It is never an angle: half an angle is
/// the same in gons, and 30*1.5 is 45 even if 1.5 would otherwise mean 1 degree and 50 minutes.
std::optional<double> factorIn(const CParseWord &word)
{
    static const QRegularExpression number(QStringLiteral("^\\s*(-?(\\d+\\.?\\d*|\\.\\d+))\\s*$"));
    const auto found = number.match(word.text);
    return found.hasMatch() && word.kind == CParseWord::Value ? std::optional(found.capturedView(1).toDouble())
                                                              : std::nullopt;
}

/// Returns whether a dash without blanks joins feet and inches. 5'-6" is 5.5 feet to many surveyors, but 4.5 by
/// arithmetic, so it is refused. With blanks around the dash, it is a difference.
bool joinsInchesByDash(const QString &text)
{
    static const QRegularExpression dash(QStringLiteral("'-[0-9./ ]+(\"|in)?\\s*$"));
    return text.contains(dash);
}

struct ProjectPoints : SurveyContext {
    explicit ProjectPoints(const CSurveyUtility &units) : units(units) { }
    std::optional<Pnt> FindPoint(const QString &name) const override { return units.FindPoint(name, false); }
    void ShowNotice(const SurveyNotice &) override { }
    const CSurveyUtility &units;
};

std::optional<std::size_t> firstUnresolved(const CParseChain &chain)
{
    const auto word = std::find_if(
        chain.words.begin(), chain.words.end(), [](const CParseWord &w) { return w.kind == CParseWord::Unresolved; });
    return word == chain.words.end() ? std::nullopt : std::optional<std::size_t>(word - chain.words.begin());
}

} // namespace

QStringList pointsNamedIn(const QString &text, const CSurveyUtility &units)
{
    const ProjectPoints points(units);
    CParseEngine engine(units, &points);
    if (text.contains(separator) && !engine.ParseDistance(text))
        engine.ParseDirection(text); // reads texts such as 12..15+N45E
    return engine.points();
}

bool CParseChain::refersToPoints() const
{
    return std::any_of(words.begin(), words.end(), [](const CParseWord &word) {
        return word.kind == CParseWord::Separator
            || (word.kind == CParseWord::Unresolved && word.text.contains(separator));
    });
}

CParseChain CParseChain::replaced(std::size_t place, const std::vector<CParseWord> &by) const
{
    CParseChain chain;
    chain.words.reserve(words.size() + by.size());
    chain.words.insert(chain.words.end(), words.begin(), words.begin() + place);
    chain.words.insert(chain.words.end(), by.begin(), by.end());
    chain.words.insert(chain.words.end(), words.begin() + place + 1, words.end());
    return chain;
}

std::optional<double> CParseEngine::ParseDirection(const QString &text, QString *error, int input, int output,
    bool quadrantNumbers, bool pointsAllowed, bool arithmeticAllowed, bool azimuthOnly)
{
    m_input = input != 0 ? input : m_utility.GetAngleUnits();
    m_output = output != 0 ? output : unit::Degrees;
    m_isPlainAngle = azimuthOnly || m_input == unit::Latitude || m_input == unit::Longitude;
    return Evaluate(
        quadrantNumbers && !m_isPlainAngle ? Bearing : Direction, text, error, pointsAllowed, arithmeticAllowed);
}

std::optional<double> CParseEngine::ParseDistance(
    const QString &text, QString *error, int input, int output, bool pointsAllowed, bool arithmeticAllowed)
{
    m_input = input != 0 ? input : m_utility.GetDistanceUnits();
    m_output = output != 0 ? output : m_utility.GetDistanceUnits();
    return Evaluate(arithmeticAllowed ? Distance : Station, text, error, pointsAllowed, arithmeticAllowed);
}

std::optional<double> CParseEngine::Evaluate(
    Mode mode, const QString &text, QString *error, bool pointsAllowed, bool arithmeticAllowed)
{
    m_mode = mode;
    m_named.clear();
    auto value = readValue(text);
    if (!value && !(mode == Distance && joinsInchesByDash(text)))
        value = search(text, pointsAllowed, arithmeticAllowed);
    if (!value && error && text.trimmed().isEmpty()) {
        *error = CLoadStr(text::FieldNeedsValue);
    } else if (!value && error) {
        *error = mode == Bearing ? CLoadStr(text::BearingNotRead).arg(text)
                                 : CLoadStr(mode == Station ? text::StationNotRead : text::ValueNotRead) + u' ' + text;
        if (text.contains(u','))
            *error += QStringLiteral("\n\n") + CLoadStr(text::DecimalSignIsPoint);
    }
    return value;
}

std::optional<double> CParseEngine::search(QStringView text, bool pointsAllowed, bool arithmeticAllowed)
{
    std::deque<CParseChain> chains{{{unresolved(text)}}};
    for (std::size_t i = 0; i < chains.size(); ++i) {
        while (const auto place = firstUnresolved(chains[i])) {
            const auto readings = readingsOf(chains[i], *place, pointsAllowed, arithmeticAllowed);
            if (readings.empty()) {
                chains[i].words[*place].kind = CParseWord::Invalid;
                break;
            }
            for (std::size_t other = 1; other < readings.size() && chains.size() < maxChains; ++other)
                chains.push_back(chains[i].replaced(*place, readings[other]));
            chains[i] = chains[i].replaced(*place, readings.front());
            if (chains[i].words.size() > CParseChain::longest)
                break;
        }
        const auto value = valueOf(chains[i]);
        if (!value)
            continue;
        for (const CParseWord &word : chains[i].words)
            if (word.kind == CParseWord::Point)
                m_named << word.text.trimmed().toString();
        return value;
    }
    return std::nullopt;
}

std::optional<double> CParseEngine::readValue(QStringView text, bool isOffset) const
{
    switch (m_mode) {
    case Direction:
    case Bearing:
        return isOffset && m_mode == Bearing ? readAngle(text, m_input, m_output) : readAzimuth(text);
    case Distance:
        return readDistance(text, m_input, m_output);
    case Station:
        return readStation(text, m_input, m_output);
    }
    return std::nullopt;
}

/// Reads a direction. N45E points north-east in every project, so it is 225 where azimuths count from south; as a plain
/// angle it stays 45.
std::optional<double> CParseEngine::readAzimuth(QStringView text) const
{
    const bool isBearing = m_mode == Bearing;
    const auto read = isBearing ? readBearing : readAngle;
    const bool countsFromSouth = (m_utility.GetDirectionType() == SouthAzimuth) != m_utility.AxesPointSouth();
    const bool isOfCompass = namesCompassDirection(text) || (isBearing && isQuadrantNumber(text));
    if (m_isPlainAngle || !countsFromSouth || !isOfCompass)
        return read(text, m_input, m_output);
    const auto fromNorth = read(text, m_input, unit::Degrees);
    if (!fromNorth)
        return std::nullopt;
    return unit::convertAngle(m_utility.NormalizeAngle(*fromNorth + 180, unit::Degrees), unit::Degrees, m_output);
}

std::optional<PntXYZ> CParseEngine::readPoint(QStringView text) const
{
    const QString name = text.trimmed().toString();
    return m_points && !name.isEmpty() ? m_points->FindPoint(name) : std::nullopt;
}

std::vector<Words> CParseEngine::readingsOf(
    const CParseChain &chain, std::size_t place, bool pointsAllowed, bool arithmeticAllowed) const
{
    const auto &words = chain.words;
    const QStringView text = words[place].text;
    const auto isKind
        = [&words](std::size_t i, CParseWord::Kind kind) { return i < words.size() && words[i].kind == kind; };
    const bool isBesideSeparator = isKind(place - 1, CParseWord::Separator) || isKind(place + 1, CParseWord::Separator);

    std::vector<Words> readings;
    if (pointsAllowed && isBesideSeparator) {
        if (const auto point = readPoint(text))
            readings.push_back({{.text = text, .kind = CParseWord::Point, .point = *point}});
    }
    if (pointsAllowed)
        splitAtSeparators(text, readings);
    if (arithmeticAllowed)
        splitAtOperator(text, readings);
    if (!readings.empty())
        return readings;

    // What is added to a direction is an angle: in N45E+10, the 1 is not a quadrant.
    const bool isOffset = isKind(place - 1, CParseWord::Operator)
        || (isKind(place + 1, CParseWord::Operator) && chain.refersToPoints());
    if (const auto value = readValue(text, isOffset))
        readings.push_back({{.text = text, .kind = CParseWord::Value, .value = *value}});
    return readings;
}

std::optional<double> CParseEngine::valueOf(const CParseChain &chain) const
{
    const auto &words = chain.words;
    if (words.size() > CParseChain::longest)
        return std::nullopt;
    std::size_t place = 0;
    auto value = termOf(chain, place);
    if (value && place < words.size() && words[place].kind == CParseWord::Operator) {
        const char16_t operation = words[place++].operation;
        const std::size_t behind = place;
        auto second = termOf(chain, place);
        if (second && (operation == u'*' || operation == u'/')) {
            // If both are plain numbers, the smaller one is the factor: 2*30.3000 is 61 degrees, like 30.3000*2.
            const auto front = operation == u'*' ? factorIn(words.front()) : std::nullopt;
            const auto factor = factorIn(words[behind]);
            if (front && (!factor || std::abs(*front) < *factor))
                value = front;
            else if (factor)
                second = factor;
        }
        value = second ? std::optional(computed(*value, operation, *second)) : std::nullopt;
    }
    return value && place == words.size() && isDefined(*value) ? value : std::nullopt;
}

/// Returns the value that starts at `place`, given as a number or by two or three points, and moves `place` behind it.
std::optional<double> CParseEngine::termOf(const CParseChain &chain, std::size_t &place) const
{
    const auto &words = chain.words;
    if (place < words.size() && words[place].kind == CParseWord::Value)
        return words[place++].value;

    const auto isPointAt = [&words](std::size_t i) { return i < words.size() && words[i].kind == CParseWord::Point; };
    const auto isNextPoint
        = [&](std::size_t i) { return isPointAt(i + 2) && words[i + 1].kind == CParseWord::Separator; };
    const std::size_t first = place;
    if (!isPointAt(first) || !isNextPoint(first))
        return std::nullopt;
    const bool isTriple = isNextPoint(first + 2);
    place += isTriple ? 5 : 3;
    return isTriple ? joined(words[first].point, words[first + 2].point, words[first + 4].point)
                    : directionOrDistance(words[first].point, words[first + 2].point);
}

double CParseEngine::directionOrDistance(const PntXYZ &from, const PntXYZ &to) const
{
    // Typed distances are measured on the ground, so a distance between points is converted to the ground as well.
    if (!isAngle())
        return m_utility.ConvertDistance(dist(from, to, m_points->GetScaleFactor()), unit::Display, m_output);
    // Between coincident points there is no direction.
    const double azimuth = cogoCalc_samePnts(from, to) == 0 ? azm(from, to) : undefined;
    return unit::convertAngle(m_utility.ApplyDirectionType(azimuth), unit::Degrees, m_output);
}

/// Returns the angle at the second point, clockwise from the first to the third. For distances, returns the sum of both
/// legs.
double CParseEngine::joined(const PntXYZ &first, const PntXYZ &second, const PntXYZ &third) const
{
    if (!isAngle())
        return directionOrDistance(first, second) + directionOrDistance(second, third);
    const double turn = unit::fullTurn(m_output) > 0 ? unit::fullTurn(m_output) : 360;
    const double angle = directionOrDistance(second, third) - directionOrDistance(second, first);
    return angle < 0 ? angle + turn : angle;
}
