#include "foundation/geometry/angles.h"

#include <QRegularExpression>
#include <QStringList>

namespace {

constexpr QChar degreeSign(0x00B0);

double fromParts(double degrees, double minutes, double seconds, double sign)
{
    return sign * (degrees + minutes / 60 + seconds / 3600);
}

/// Returns the number at the start of a text; 0 if there is none.
double leadingNumber(const QString &text)
{
    static const QRegularExpression number(QStringLiteral(R"(^\s*[-+]?(\d+\.?\d*|\.\d+))"));
    return number.match(text).captured().trimmed().toDouble();
}

int digitAt(const QString &digits, qsizetype place) { return place < digits.size() ? digits[place].digitValue() : 0; }

bool isAllDigits(const QString &text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

} // namespace

double difazm(double from, double to)
{
    if (!isDefined(from) || !isDefined(to))
        return undefined;
    double turn = std::remainder(to - from, 360.0);
    if (std::abs(std::abs(turn) - 180) < 0.0001)
        return 180;
    return turn;
}

double ddms2d(double packed)
{
    if (!isDefined(packed))
        return packed;
    const double magnitude = std::abs(packed);
    const double wholeDegrees = std::floor(magnitude);
    // Packed angles are written with ten decimals. Rounding to these gives 34 minutes for 12.34, not 33.999999.
    const double tenDigits = std::round((magnitude - wholeDegrees) * 1e10);
    const double minutes = std::floor(tenDigits / 1e8);
    const double seconds = (tenDigits - minutes * 1e8) / 1e6;
    return fromParts(std::fmod(wholeDegrees, 360.0), minutes, seconds, packed < 0 ? -1 : 1);
}

double dangcvt_dmsTextToDeg(const QString &text)
{
    const QString packed = text.trimmed();
    if (packed.isEmpty())
        return undefined;
    if (packed.contains(degreeSign))
        return dangcvt_symbolTextToDeg(packed);

    const qsizetype point = packed.indexOf(u'.');
    const QString digits = point < 0 ? QString() : packed.mid(point + 1);
    QString degrees = point < 0 ? packed : packed.left(point);
    const double sign = degrees.startsWith(u'-') ? -1 : 1;
    if (degrees.startsWith(u'-') || degrees.startsWith(u'+'))
        degrees.remove(0, 1);
    if (!isAllDigits(degrees) || !isAllDigits(digits) || (degrees.isEmpty() && digits.isEmpty()))
        return undefined;

    const double minutes = 10 * digitAt(digits, 0) + digitAt(digits, 1);
    const double seconds = 10 * digitAt(digits, 2) + digitAt(digits, 3) + (u'.' + digits.mid(4) + u'0').toDouble();
    return fromParts(degrees.toDouble(), minutes, seconds, sign);
}

double dangcvt_symbolTextToDeg(const QString &text)
{
    static const QRegularExpression marks(QStringLiteral("[°\\s^'\"-]+"));
    const QString trimmed = text.trimmed();
    const QStringList pieces = trimmed.split(marks, Qt::SkipEmptyParts);
    if (pieces.isEmpty())
        return undefined;
    const auto piece = [&pieces](int i) { return i < pieces.size() ? leadingNumber(pieces[i]) : 0.0; };
    return fromParts(piece(0), piece(1), piece(2), trimmed.startsWith(u'-') ? -1 : 1);
}

QString d2sta(double station)
{
    if (!isDefined(station))
        return {};
    const auto hundredths = static_cast<long long>(std::floor(std::abs(station) * 100 + 0.5));
    const bool isNegative = station < 0 && hundredths > 0;
    return QString::asprintf(
        "%s%lld+%02lld.%02lld", isNegative ? "-" : "", hundredths / 10000, hundredths / 100 % 100, hundredths % 100);
}
