#include "units/coordinateorder.h"

#include "foundation/geometry/intersections.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_numbers.h"

#include <cmath>

void CSurveyUtility::notify(const SurveyNotice &notice) const
{
    if (m_context)
        m_context->ShowNotice(notice);
}

std::optional<Pnt> CSurveyUtility::FindPoint(const QString &name, bool prompt) const
{
    if (name.isEmpty() || !m_context)
        return std::nullopt;
    const auto point = m_context->FindPoint(name);
    if (!point && prompt)
        notify({CLoadStr(text::PointLookUpTitle), CLoadStr(text::PointNotInProject), {}});
    return point;
}

bool CSurveyUtility::GetPointCoords(const QString &name, Pnt &record, bool prompt) const
{
    const auto point = FindPoint(name, prompt);
    if (point)
        record = *point;
    return point.has_value();
}

void CSurveyUtility::SetCurrentCoords(double northing, double easting, double elevation)
{
    m_currentPosition = {easting, northing, elevation};
}

QString CSurveyUtility::FormatCoordinate(int which, int from, int to, int decimals) const
{
    return FormatCoordinate(m_currentPosition, which, from, to, decimals);
}

QString CSurveyUtility::FormatCoordinate(const PntXYZ &point, int which, int from, int to, int decimals) const
{
    return FormatDistance(coordinateOf(point, which, *this), false, from, to, decimals);
}

QString CSurveyUtility::GetCoordinateLabel(int which, int kind, bool colon, int width) const
{
    static constexpr int labels[3][3] = {
        {text::LabelNorthing, text::LabelNorth, text::HemisphereNorth},
        {text::LabelEasting, text::LabelEast, text::HemisphereEast},
        {text::LabelElevation, text::LabelElev, text::LabelElevationLetter},
    };
    static constexpr int plainLabels[3] = {text::LabelFirstAxis, text::LabelSecondAxis, text::LabelThirdAxis};
    QString label;
    if (which >= 0 && which <= 2 && kind >= LongLabel && kind <= OneLetter && coordinateOrder >= NorthingFirst
        && coordinateOrder <= PlainAxes) {
        const int coordinate = which < 2 && coordinateOrder == EastingFirst ? 1 - which : which;
        label = CLoadStr(coordinateOrder == PlainAxes ? plainLabels[which] : labels[coordinate][kind]);
    }
    if (colon)
        label += u':';
    return width < 0 ? label : label.leftJustified(width);
}

void CSurveyUtility::SetFirstCoordinate(double value, double &northing, double &easting) const
{
    if (coordinateOrder >= NorthingFirst && coordinateOrder <= PlainAxes)
        (coordinateOrder == NorthingFirst ? northing : easting) = value;
}

void CSurveyUtility::SetSecondCoordinate(double value, double &northing, double &easting) const
{
    if (coordinateOrder >= NorthingFirst && coordinateOrder <= PlainAxes)
        (coordinateOrder == NorthingFirst ? easting : northing) = value;
}

void CSurveyUtility::SetElevationCoordinate(double value, double &elevation) const
{
    if (coordinateOrder >= NorthingFirst && coordinateOrder <= PlainAxes)
        elevation = value;
}

double CSurveyUtility::TextToDouble(const QString &text)
{
    const QByteArray number = withDecimalPoints(text).trimmed().toLatin1();
    // Take the longest start that is a single number: "1-2" gives 1, and "12.5m" gives 12.5.
    qsizetype end = 0;
    if (end < number.size() && (number[end] == '-' || number[end] == '+'))
        ++end;
    const qsizetype firstDigit = end;
    bool hasPoint = false;
    while (end < number.size() && ((number[end] >= '0' && number[end] <= '9') || (number[end] == '.' && !hasPoint)))
        hasPoint |= number[end++] == '.';
    const bool isCut = end < number.size() && number[end] == ','; // 1,234 must not be read as 1
    if (isCut || end - firstDigit <= (hasPoint ? 1 : 0))
        return undefined;
    return number.left(end).toDouble();
}

QByteArray CSurveyUtility::StringToChars(const QString &text, qsizetype size)
{
    return (size > 0 ? text.left(size - 1) : text).toLatin1();
}

QString CSurveyUtility::CharsToString(QByteArrayView chars, qsizetype length)
{
    if (length > 0)
        return QString::fromLatin1(chars.first(std::min(length, chars.size())));
    const qsizetype terminator = chars.indexOf('\0');
    return QString::fromLatin1(terminator < 0 ? chars : chars.first(terminator));
}

QString CSurveyUtility::FormatDate(const QDateTime &time)
{
    // The time scale of GNSS receivers starts here. An earlier date comes from a clock that was never set.
    static const QDate firstDate(1980, 1, 6);
    return time.isValid() && time.date() >= firstDate ? time.toString(QStringLiteral("yyyy-MM-dd")) : QString();
}

bool CSurveyUtility::IsDeviceModel() const
{
    const QString model = QStringLiteral("ps236");
    return m_context
        && (m_context->DeviceManufacturer().contains(model, Qt::CaseInsensitive)
            || m_context->DeviceName().contains(model, Qt::CaseInsensitive));
}

std::optional<PntXYZ> CSurveyUtility::CircleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    return circleCentre(a, b, c);
}

std::optional<PntXYZ> CSurveyUtility::IntersectTwoLines(
    const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2)
{
    return crossingOfLines(a1, a2, b1, b2);
}

std::optional<std::pair<PntXYZ, PntXYZ>> CSurveyUtility::IntersectLineCircle(
    const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius)
{
    return crossingsWithCircle(a, b, centre, radius);
}
