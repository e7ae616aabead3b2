#include "units/surveyutility.h"

#include "foundation/geometry/stationstate.h"
#include "foundation/text.h"
#include "text_numbers.h"

#include <algorithm>
#include <cmath>

namespace {

int orDefault(int unit, int usual) { return unit == unit::Display ? usual : unit; }

/// Returns whether there is a value: neither `undefined` nor the number that marks a missing value in files.
bool isShown(double value) { return isDefined(value) && value != storedUndefined; }

double powerOfTen(int exponent) { return std::pow(10.0, exponent); }

/// Removes the sign of a value that is shown as zero.
QString withoutSignOfZero(QString text)
{
    const bool hasValue = std::any_of(text.begin(), text.end(), [](QChar c) { return c >= u'1' && c <= u'9'; });
    if (!hasValue)
        text.remove(u'-');
    return text;
}

bool showsInches(int unit) { return unit == unit::FootInches || unit == unit::UsFootInches; }

QString feetInchesText(double feet)
{
    const auto parts = CSurveyUtility::SplitFeetInches(feet);
    const char *sign = parts.sign < 0 ? "-" : "";
    if (parts.numerator == 0)
        return QString::asprintf("%s%lld'%d\"", sign, parts.feet, parts.inches);
    return QString::asprintf("%s%lld'%d %d/%d\"", sign, parts.feet, parts.inches, parts.numerator, parts.denominator);
}

QString inchesText(double inches)
{
    const auto parts = CSurveyUtility::SplitFeetInches(inches / 12);
    const char *sign = parts.sign < 0 ? "-" : "";
    const long long whole = parts.feet * 12 + parts.inches;
    if (parts.numerator == 0)
        return QString::asprintf("%s%lld\"", sign, whole);
    return QString::asprintf("%s%lld %d/%d\"", sign, whole, parts.numerator, parts.denominator);
}

/// Writes a station such as 12+345.67: with a + before the last two or three digits of the whole part. Zeros at the
/// front make sure that a digit stands before the +.
QString stationText(double value, int decimals, int stationFormat)
{
    QString text = QString::asprintf("%.*f", decimals, std::abs(value));
    const int digitsAfterPlus = stationFormat == StationsByHundred ? 2 : stationFormat == StationsByThousand ? 3 : 0;
    if (digitsAfterPlus > 0) {
        const qsizetype point = text.indexOf(u'.') < 0 ? text.size() : text.indexOf(u'.');
        const qsizetype missing = std::max<qsizetype>(0, digitsAfterPlus + 1 - point);
        text.prepend(QString(missing, u'0'));
        text.insert(point + missing - digitsAfterPlus, u'+');
    }
    return value < 0 ? u'-' + text : text;
}

/// Returns how many steps of the last shown digit make one unit.
double stepsPerUnit(int angleUnit, int decimals)
{
    const bool hasSeconds = angleUnit == unit::Dms || angleUnit == unit::Latitude || angleUnit == unit::Longitude
        || angleUnit == unit::PackedDms;
    return powerOfTen(decimals) * (hasSeconds ? 3600 : angleUnit == unit::DegreesMinutes ? 60 : 1);
}

QString dmsText(const char *prefix, double value, int decimals)
{
    const auto parts = CSurveyUtility::SplitAngle(value, decimals);
    const int width = decimals == 0 ? 2 : decimals + 3;
    return QString::asprintf(
        "%s%.0f°%02.0f'%0*.*f\"", prefix, parts.degrees, parts.minutes, width, decimals, parts.seconds);
}

QString packedText(double value, int decimals)
{
    const auto parts = CSurveyUtility::SplitAngle(value, decimals);
    const int width = decimals == 0 ? 2 : decimals + 3;
    QString text = QString::asprintf(
        "%s%.0f_%02.0f%0*.*f", value < 0 ? "-" : "", parts.degrees, parts.minutes, width, decimals, parts.seconds);
    return text.remove(u'.').replace(u'_', u'.');
}

QString minutesText(double value, int decimals)
{
    const auto parts = CSurveyUtility::SplitAngle(value, decimals, false);
    const int width = decimals == 0 ? 2 : decimals + 3;
    return QString::asprintf("%s%.0f°%0*.*f'", value < 0 ? "-" : "", parts.degrees, width, decimals, parts.minutes);
}

QString angleText(double value, int unit, int decimals)
{
    switch (unit) {
    case unit::Degrees:
        return withoutSignOfZero(QString::asprintf("%.*f°", decimals, value));
    case unit::DegreesMinutes:
        return withoutSignOfZero(minutesText(value, decimals));
    case unit::Dms:
        return withoutSignOfZero(dmsText(value < 0 ? "-" : "", value, decimals));
    case unit::Latitude:
        return CLoadStr(value >= 0 ? text::HemisphereNorth : text::HemisphereSouth) + dmsText("", value, decimals);
    case unit::Longitude:
        return CLoadStr(value >= 0 ? text::HemisphereEast : text::HemisphereWest) + dmsText("", value, decimals);
    case unit::Radian:
        return withoutSignOfZero(QString::asprintf("%.*frad", decimals, value));
    case unit::Gon:
        return withoutSignOfZero(QString::asprintf("%.*fgon", decimals, value));
    case unit::PackedDms:
        return withoutSignOfZero(packedText(value, decimals));
    default:
        return {};
    }
}

struct Quadrant {
    int letters;
    int quartersToBase; // quarter turns from north to the direction where the angle starts
    int sense;
};

Quadrant quadrantOf(double direction, double quarter)
{
    if (direction < quarter)
        return {text::QuadrantNorthEast, 0, 1};
    if (direction < 2 * quarter)
        return {text::QuadrantSouthEast, 2, -1};
    if (direction < 3 * quarter)
        return {text::QuadrantSouthWest, 2, 1};
    return {text::QuadrantNorthWest, 4, -1};
}

} // namespace

CSurveyUtility::CSurveyUtility(SurveyContext *context) : m_context(context) { SetDefaults(); }

void CSurveyUtility::SetDefaults()
{
    m_display = m_second = Settings();
    stationFormat = StationsByThousand;
    coordinateOrder = NorthingFirst;
    SetDistanceUnits(unit::Metre);
    SetDirectionType(NorthAzimuth);
}

void CSurveyUtility::SetContext(SurveyContext *context)
{
    m_context = context;
    updateStationFormats();
}

void CSurveyUtility::updateStationFormats()
{
    // Only the program's own object has a context. One that a replay or a report uses must not change the set-up.
    if (!m_context)
        return;
    if (TscStat *station = m_context->GetCurrentStation()) {
        station->directionInputFormat = m_angleFormats.directionInput();
        station->directionDisplayFormat = m_angleFormats.display();
    }
}

void CSurveyUtility::SetDistanceUnits(int unit, int selector)
{
    of(selector).distanceUnit = unit;
    if (selector != 0)
        return;
    switch (GetUnitCode(unit)) {
    case unit::Metre:
        m_areaUnit = unit::SquareMetre, m_volumeUnit = unit::CubicMetre;
        break;
    case unit::Foot:
        m_areaUnit = unit::SquareFoot, m_volumeUnit = unit::CubicFoot;
        break;
    case unit::UsFoot:
        m_areaUnit = unit::SquareUsFoot, m_volumeUnit = unit::CubicUsFoot;
        break;
    default:
        break;
    }
    updateStationFormats();
}

void CSurveyUtility::SetDirectionType(int type, int selector)
{
    of(selector).directionType = type;
    if (selector != 0 || type < 0 || type > 2)
        return;
    const int displayFormat = (type + 1) % 3;
    m_angleFormats.cogoAngcvt_setDisplayFormat(displayFormat);
    m_angleFormats.dangcvt_setDirInputFormat(displayFormat + 1);
    updateStationFormats();
}

void CSurveyUtility::SetDistanceDecimals(int decimals, int selector)
{
    of(selector).distanceDecimals = decimals < 0 ? DefaultDistanceDecimals() : decimals;
}

int CSurveyUtility::GetPlainDecimals() const
{
    constexpr int besideInches = 4;
    return showsInches(m_display.distanceUnit) ? besideInches : m_display.distanceDecimals;
}

void CSurveyUtility::SetAngleDecimals(int decimals, int selector)
{
    of(selector).angleDecimals = decimals < 0 ? DefaultAngleDecimals() : decimals;
}

int CSurveyUtility::DefaultDistanceDecimals(int unit) const
{
    switch (orDefault(unit, m_display.distanceUnit)) {
    case unit::Foot:
    case unit::UsFoot:
    case unit::Millimetre:
        return 2;
    case unit::FootInches:
    case unit::UsFootInches:
        return 0;
    default:
        return 3;
    }
}

int CSurveyUtility::DefaultAngleDecimals(int unit) const
{
    switch (orDefault(unit, m_display.angleUnit)) {
    case unit::DegreesMinutes:
        return 2;
    case unit::Dms:
        return 0;
    case unit::Latitude:
    case unit::Longitude:
        return 5;
    case unit::Radian:
        return 7;
    default:
        return 4;
    }
}

int CSurveyUtility::LimitDecimals(int decimals, int unit)
{
    switch (unit) {
    case unit::Metre:
    case unit::Foot:
    case unit::UsFoot:
    case unit::Millimetre:
    case unit::Centimetre:
        return decimals > 6 ? 3 : decimals;
    case unit::FootInches:
    case unit::UsFootInches:
    case unit::Inch:
        return 16;
    default:
        return decimals;
    }
}

int CSurveyUtility::GetUnitCode(int unit)
{
    switch (unit) {
    case unit::Metre:
        return 1;
    case unit::Foot:
    case unit::FootInches:
        return 2;
    case unit::UsFoot:
    case unit::UsFootInches:
        return 4;
    default:
        return 0;
    }
}

int CSurveyUtility::GetAngleFamily(int unit)
{
    if (unit == unit::Degrees || unit == unit::DegreesMinutes || unit == unit::Dms)
        return unit::Dms;
    return unit == unit::Radian || unit == unit::Gon ? unit : 0;
}

int CSurveyUtility::GetAreaUnitFor() const
{
    switch (GetUnitCode(m_display.distanceUnit)) {
    case unit::Metre:
        return unit::SquareMetre;
    case unit::Foot:
        return unit::SquareFoot;
    case unit::UsFoot:
        return unit::SquareUsFoot;
    default:
        return m_areaUnit;
    }
}

double CSurveyUtility::ConvertDistance(double value, int from, int to) const
{
    return unit::convertDistance(value, orDefault(from, m_display.distanceUnit), orDefault(to, m_display.distanceUnit));
}

double CSurveyUtility::ConvertAngle(double value, int from, int to) const
{
    return unit::convertAngle(value, orDefault(from, m_display.angleUnit), orDefault(to, m_display.angleUnit));
}

double CSurveyUtility::ConvertArea(double value, int from, int to) const
{
    return unit::convertArea(value, orDefault(from, m_areaUnit), orDefault(to, m_areaUnit));
}

double CSurveyUtility::ConvertVolume(double value, int from, int to) const
{
    return unit::convertVolume(value, orDefault(from, m_volumeUnit), orDefault(to, m_volumeUnit));
}

double CSurveyUtility::ConvertTemperature(double value, int from, int to)
{
    const double celsius = from == Fahrenheit ? (value - 32) / 1.8 : from == Kelvin ? value - 273.15 : value;
    return to == Fahrenheit ? celsius * 1.8 + 32 : to == Kelvin ? celsius + 273.15 : celsius;
}

double CSurveyUtility::ConvertPressure(double value, int from, int to)
{
    const auto perAtmosphere = [](int unit) {
        return unit == Hectopascals        ? 1013.25
            : unit == MillimetresOfMercury ? 760.0
            : unit == InchesOfMercury      ? 29.92126
                                           : 1.0;
    };
    return from == to ? value : value / perAtmosphere(from) * perAtmosphere(to);
}

double CSurveyUtility::NormalizeAngle(double value, int unit) const
{
    const double turn = unit::fullTurn(orDefault(unit, m_display.angleUnit));
    if (turn == 0 || !isDefined(value))
        return value;
    const double rest = std::fmod(value, turn);
    const double positive = rest < 0 ? rest + turn : rest;
    return positive >= turn ? 0 : positive;
}

double CSurveyUtility::NormalizeAngleSigned(double value, int unit) const
{
    const double turn = unit::fullTurn(orDefault(unit, m_display.angleUnit));
    const double positive = NormalizeAngle(value, unit);
    return positive > turn / 2 ? positive - turn : positive;
}

double CSurveyUtility::ApplyDirectionType(double azimuth) const
{
    return m_display.directionType == SouthAzimuth ? NormalizeAngle(azimuth + 180, unit::Degrees) : azimuth;
}

double CSurveyUtility::RoundToDecimals(double value, int decimals)
{
    const double power = powerOfTen(decimals);
    return std::floor(value * power + 0.5) / power;
}

CSurveyUtility::AngleParts CSurveyUtility::SplitAngle(double degrees, int decimals, bool withSeconds)
{
    AngleParts parts;
    parts.sign = degrees < 0 ? -1 : 1;
    const double magnitude = std::abs(degrees);
    parts.degrees = std::floor(magnitude);

    // Everything below whole degrees is counted in steps of the last decimal, so that rounding up carries over.
    const double stepsPerLast = decimals < 0 ? 1 : powerOfTen(std::min(decimals, 9));
    const double stepsPerDegree = stepsPerLast * (withSeconds ? 3600 : 60);
    double steps = (magnitude - parts.degrees) * stepsPerDegree;
    if (decimals >= 0)
        steps = std::floor(steps + 0.5);
    if (steps >= stepsPerDegree) {
        steps = 0;
        parts.degrees += 1;
        if (parts.degrees >= 360)
            parts.degrees -= 360;
    }
    if (withSeconds) {
        const double stepsPerMinute = stepsPerLast * 60;
        parts.minutes = std::floor(steps / stepsPerMinute);
        parts.seconds = (steps - parts.minutes * stepsPerMinute) / stepsPerLast;
    } else {
        parts.minutes = steps / stepsPerLast;
    }
    return parts;
}

CSurveyUtility::FeetInches CSurveyUtility::SplitFeetInches(double feet)
{
    constexpr double most = 9e18; // the largest value that fits into the integer
    const auto sixteenths = static_cast<long long>(std::min(std::floor(std::abs(feet) * 12 * 16 + 0.5), most));
    FeetInches parts;
    parts.sign = feet < 0 && sixteenths > 0 ? -1 : 1;
    parts.feet = sixteenths / (12 * 16);
    parts.inches = static_cast<int>(sixteenths / 16 % 12);
    parts.numerator = static_cast<int>(sixteenths % 16);
    while (parts.numerator > 0 && parts.numerator % 2 == 0) {
        parts.numerator /= 2;
        parts.denominator /= 2;
    }
    return parts;
}

QString CSurveyUtility::FormatDistance(double value, bool stationForm, int from, int to, int decimals) const
{
    if (!isShown(value))
        return {};
    from = orDefault(from, m_display.distanceUnit);
    to = orDefault(to, m_display.distanceUnit);
    value = unit::convertDistance(value, from, to);
    decimals = LimitDecimals(LimitDecimals(decimals < 0 ? m_display.distanceDecimals : decimals, from), to);

    if (stationForm)
        return withoutSignOfZero(stationText(value, showsInches(to) ? 2 : decimals, stationFormat));
    switch (to) {
    case unit::Metre:
        return withoutSignOfZero(QString::asprintf("%.*fm", decimals, value));
    case unit::Millimetre:
        return withoutSignOfZero(QString::asprintf("%.*fmm", decimals, value));
    case unit::Foot:
    case unit::UsFoot:
        return withoutSignOfZero(QString::asprintf("%.*f'", decimals, value));
    case unit::FootInches:
    case unit::UsFootInches:
        return feetInchesText(value);
    case unit::Inch:
        return inchesText(value);
    default:
        return {};
    }
}

QString CSurveyUtility::FormatAngle(double value, bool asDirection, int from, int to, int decimals) const
{
    if (!isShown(value))
        return {};
    to = orDefault(to, m_display.angleUnit);
    value = unit::convertAngle(value, orDefault(from, unit::Degrees), to);
    if (decimals < 0)
        decimals = to == unit::Latitude || to == unit::Longitude ? 5 : m_display.angleDecimals;
    if (!asDirection)
        return angleText(value, to, decimals);

    if (m_display.directionType == QuadrantBearing && AxesPointSouth())
        value += (unit::fullTurn(to) > 0 ? unit::fullTurn(to) : 360) / 2;
    // Round first: 359.99999 is shown as 0.0000, not as 360.0000.
    const double steps = stepsPerUnit(to, decimals);
    const double direction = NormalizeAngle(std::round(value * steps) / steps, to);
    if (m_display.directionType != QuadrantBearing)
        return angleText(direction, to, decimals);
    const double turn = unit::fullTurn(to) > 0 ? unit::fullTurn(to) : 360;
    const Quadrant quadrant = quadrantOf(direction, turn / 4);
    const double angle = quadrant.sense * std::remainder(value - quadrant.quartersToBase * turn / 4, turn);
    const QString letters = CLoadStr(quadrant.letters);
    return letters.left(1) + angleText(angle, to, decimals) + letters.right(1);
}

QString CSurveyUtility::FormatArea(double value, int from, int to) const
{
    if (!isShown(value))
        return {};
    to = orDefault(to, m_areaUnit);
    value = ConvertArea(value, from, to);
    const auto text = [value](const char *unitText) {
        return withoutSignOfZero(QString::asprintf("%.3f", value)) + QString::fromUtf8(unitText);
    };
    switch (to) {
    case unit::SquareMetre:
        return text("m²");
    case unit::Hectare:
        return text("ha");
    case unit::SquareFoot:
    case unit::SquareUsFoot:
        return text("SqFt");
    case unit::Acre:
    case unit::UsAcre:
        return text("Acre");
    default:
        return {};
    }
}

QString CSurveyUtility::FormatVolume(double value, int from, int to) const
{
    if (!isShown(value))
        return {};
    to = orDefault(to, m_volumeUnit);
    value = ConvertVolume(value, from, to);
    const auto text = [value](const char *unitText) {
        return withoutSignOfZero(QString::asprintf("%.1f ", value)) + QString::fromUtf8(unitText);
    };
    switch (to) {
    case unit::CubicMetre:
        return text("m³");
    case unit::CubicFoot:
        return text("CubeFt(Intl)");
    case unit::CubicUsFoot:
        return text("CubeFt(US)");
    default:
        return {};
    }
}
