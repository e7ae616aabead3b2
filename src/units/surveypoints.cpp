#include "units/surveyutility.h"

#include "foundation/text.h"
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
    currentNorthing = northing;
    currentEasting = easting;
    currentElevation = elevation;
}

QString CSurveyUtility::FormatCoordinate(int which, int from, int to, int decimals) const
{
    const bool isNorthing = which == (coordinateOrder == 1 ? 0 : 1);
    const double value = which == 2 ? currentElevation : isNorthing ? currentNorthing : currentEasting;
    return FormatDistance(value, false, from, to, decimals);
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
    if (which >= 0 && which <= 2 && kind >= 0 && kind <= 2 && coordinateOrder >= 1 && coordinateOrder <= 3) {
        const int coordinate = which < 2 && coordinateOrder == 2 ? 1 - which : which;
        label = CLoadStr(coordinateOrder == 3 ? plainLabels[which] : labels[coordinate][kind]);
    }
    if (colon)
        label += u':';
    return width < 0 ? label : label.leftJustified(width);
}

void CSurveyUtility::SetFirstCoordinate(double value, double &northing, double &easting) const
{
    if (coordinateOrder >= 1 && coordinateOrder <= 3)
        (coordinateOrder == 1 ? northing : easting) = value;
}

void CSurveyUtility::SetSecondCoordinate(double value, double &northing, double &easting) const
{
    if (coordinateOrder >= 1 && coordinateOrder <= 3)
        (coordinateOrder == 1 ? easting : northing) = value;
}

void CSurveyUtility::SetElevationCoordinate(double value, double &elevation) const
{
    if (coordinateOrder >= 1 && coordinateOrder <= 3)
        elevation = value;
}

double CSurveyUtility::TextToDouble(const QString &text)
{
    // Many write 2,5 for 2.5; cut off at the comma it would be a 2 that nobody typed.
    const QByteArray number = text.trimmed().replace(u',', u'.').toLatin1();
    // The longest piece that reads as one number: "1-2" is 1 and "12.5m" is 12.5.
    qsizetype end = 0;
    if (end < number.size() && (number[end] == '-' || number[end] == '+'))
        ++end;
    const qsizetype firstDigit = end;
    bool hasPoint = false;
    while (end < number.size() && ((number[end] >= '0' && number[end] <= '9') || (number[end] == '.' && !hasPoint)))
        hasPoint |= number[end++] == '.';
    if (end - firstDigit <= (hasPoint ? 1 : 0))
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
    // Receivers count from here; an earlier date is a clock that was never set.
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

// The plane solutions work from the first point, so that large coordinates do not eat the decimals.

std::optional<PntXYZ> CSurveyUtility::CircleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c)
{
    const double bx = b.x - a.x, by = b.y - a.y, cx = c.x - a.x, cy = c.y - a.y;
    const double determinant = 2 * (bx * cy - by * cx);
    if (!(std::abs(determinant) > 0))
        return std::nullopt;
    const double b2 = bx * bx + by * by, c2 = cx * cx + cy * cy;
    return PntXYZ{a.x + (b2 * cy - c2 * by) / determinant, a.y + (c2 * bx - b2 * cx) / determinant};
}

std::optional<PntXYZ> CSurveyUtility::IntersectTwoLines(
    const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2)
{
    const double ax = a2.x - a1.x, ay = a2.y - a1.y, bx = b2.x - b1.x, by = b2.y - b1.y;
    const double determinant = ax * by - ay * bx;
    if (!(std::abs(determinant) > 1e-08))
        return std::nullopt;
    const double along = ((b1.x - a1.x) * by - (b1.y - a1.y) * bx) / determinant;
    return PntXYZ{a1.x + along * ax, a1.y + along * ay};
}

std::optional<std::pair<PntXYZ, PntXYZ>> CSurveyUtility::IntersectLineCircle(
    const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius)
{
    const double dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
    const double ax = a.x - centre.x, ay = a.y - centre.y;
    const double distance = (ax * dy - ay * dx) / length; // of the centre from the line
    const double halfChordSquared = radius * radius - distance * distance;
    if (!(halfChordSquared >= 0))
        return std::nullopt;
    // The first point is the northern one; on a level line the one ahead.
    const double half = (dy < 0 ? -1 : 1) * std::sqrt(halfChordSquared);
    const double ux = dx / length, uy = dy / length;
    const double footX = centre.x + distance * uy, footY = centre.y - distance * ux;
    return std::pair{PntXYZ{footX + half * ux, footY + half * uy}, PntXYZ{footX - half * ux, footY - half * uy}};
}
