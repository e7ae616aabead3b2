#include "survey/cogo/calculator/calculatortext.h"

#include "foundation/writtennumbers.h"
#include "units/surveyutility.h"
#include "units/typedvalues.h"

#include <algorithm>
#include <numbers>

namespace {

using enum CalculatorValue::Unit;

std::optional<double> numberOf(const QString &text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

std::optional<CalculatorValue> angleOf(const QString &text, const CSurveyUtility &units)
{
    const auto degrees = units.RecallDirection(text, unit::Display, unit::Degrees, false);
    if (!degrees)
        return std::nullopt;
    const int shown = units.GetAngleUnits();
    if (shown == unit::Gon || shown == unit::Radian)
        return CalculatorValue{unit::convertAngle(*degrees, unit::Degrees, shown), shown == unit::Gon ? Gon : Radians};
    // A bearing stays in degrees: its field would read the first digit of a plain number as the quadrant.
    const bool isPacked = shown == unit::Dms && text.contains(u'\'') && !namesCompassDirection(text);
    return isPacked ? CalculatorValue{CalculatorStack::DegToDms(*degrees), Plain} : CalculatorValue{*degrees, Degrees};
}

} // namespace

QString FormatValue(double number)
{
    const int wholeDigits = int(std::log10(std::max(std::abs(number), 1.0))) + 1;
    const int digits = wholeDigits > 10 ? 10 : std::max(10, wholeDigits + 4);
    return QString::number(number == 0 ? 0 : number, 'G', digits);
}

QString UnitSuffix(CalculatorValue::Unit unit)
{
    constexpr const char *suffixes[] = {"", "", "_m", "_ft", "_ftUS", "_r", "_°", "_grad"};
    return QString::fromUtf8(suffixes[unit]);
}

QString resultText(const CalculatorValue &value, FieldKind field)
{
    constexpr double fullTurns[] = {0, 0, 0, 0, 0, 2 * std::numbers::pi, 360, 400};
    if (!value.isPresent())
        return {};
    if (field == FieldKind::Direction && value.isAngle() && value.number < 0)
        return resultText({std::fmod(value.number, fullTurns[value.unit]) + fullTurns[value.unit], value.unit});
    QString number = FormatValue(value.number);
    if (number.contains(u'E'))
        number = QString::number(value.number, 'f', std::abs(value.number) < 1 ? 14 : 0);
    return number + UnitSuffix(value.unit);
}

std::optional<double> ParseEntry(const QString &entry, const CSurveyUtility &units, QString *error)
{
    const QString typed = withDecimalPoints(entry);
    const auto number = numberOf(typed);
    return number ? number : units.RecallDistance(typed, unit::Display, unit::Display, false, error);
}

std::optional<CalculatorValue> startingValue(const QString &entry, FieldKind field, const CSurveyUtility &units)
{
    const QString text = withDecimalPoints(entry);
    if (const auto number = numberOf(text))
        return CalculatorValue{*number, Plain};
    if (field == FieldKind::Angle || field == FieldKind::Direction || text.contains(u'°'))
        return angleOf(text, units);
    const auto length = [&](bool hasArithmetic) {
        return units.RecallDistance(text, unit::Display, unit::Display, false, nullptr, true, hasArithmetic);
    };
    auto found = length(field == FieldKind::Distance);
    if (!found && field == FieldKind::Unknown)
        found = length(true);
    if (found)
        return CalculatorValue{*found, Plain};
    const bool hasDigit = std::ranges::any_of(text, [](QChar character) { return character.isDigit(); });
    return field == FieldKind::Unknown && hasDigit ? angleOf(text, units) : std::nullopt;
}

void changeSignOfEntry(QString &entry, int &caret)
{
    const qsizetype exponent = entry.indexOf(u'E', 0, Qt::CaseInsensitive);
    const qsizetype place = exponent >= 0 && exponent < caret ? exponent + 1 : 0;
    const QChar sign = place < entry.size() ? entry[place] : QChar();
    if (sign == u'-' || sign == u'+') {
        entry[place] = sign == u'-' ? u'+' : u'-';
    } else {
        entry.insert(place, u'-');
        ++caret;
    }
}
