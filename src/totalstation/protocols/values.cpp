#include "totalstation/protocols/values.h"

#include "foundation/geometry/angles.h"
#include "totalstation/protocols/fields.h"
#include "units/unitcodes.h"

namespace t2 {

namespace {

constexpr int checksumDigits = 3;

QByteArray dmsText(const char *degreeFormat, double degrees)
{
    const int seconds = qRound(normang(degrees) * 3600) % (360 * 3600);
    return QString::asprintf(degreeFormat, seconds / 3600).toLatin1()
        + compose("%02d%02d", seconds / 60 % 60, seconds % 60);
}

} // namespace

double numberOf(const std::optional<QByteArray> &text)
{
    return text ? GetSubstringDouble(*text, 0, int(text->size()) - 1).value_or(undefined) : undefined;
}

double digitsAt(const QByteArray &text, qsizetype first, qsizetype count)
{
    const auto digits = GetSubstring(text, int(first), int(first + count - 1));
    return digits && std::ranges::all_of(*digits, [](char c) { return c >= '0' && c <= '9'; }) ? numberOf(digits)
                                                                                               : undefined;
}

double dmsAt(const QByteArray &text, int first, int secondDigits, int degreeDigits)
{
    const double minutes = digitsAt(text, first + degreeDigits, 2);
    const double seconds = digitsAt(text, first + degreeDigits + 2, secondDigits) / std::pow(10, secondDigits - 2);
    if (!(minutes < 60 && seconds <= 60))
        return undefined;
    return validCircleAngle((degreeDigits ? digitsAt(text, first, degreeDigits) : 0) + minutes / 60 + seconds / 3600);
}

double packedAngle(const std::optional<QByteArray> &text)
{
    const bool isSigned = text && startsWithAny(*text, {"-", "+"});
    const QByteArrayList parts = text.value_or("").mid(isSigned).split('.');
    if (parts.size() != 2 || parts[1].size() < 4)
        return undefined;
    const double angle = dmsAt(parts.join(), 0, int(parts[1].size()) - 2, int(parts[0].size()));
    return text->startsWith('-') ? -angle : angle;
}

double validCircleAngle(double degrees) { return degrees >= 0 && degrees <= 360 ? degrees : undefined; }

double signedCircle(char sign, double degrees)
{
    return sign == '+' ? degrees : sign == '-' ? normang(-degrees) + 0.0 : undefined;
}

double positiveOrUndefined(double distance) { return distance > 0 && isDefined(distance) ? distance : undefined; }

double fromProjectUnit(double distance, const DriverSettings &settings)
{
    return positiveOrUndefined(unit::convertDistance(distance, settings.lengthUnit, unit::Metre));
}

bool hasXorChecksum(const QByteArray &record)
{
    return record.size() > checksumDigits && AppendXorChecksum(record.chopped(checksumDigits)).startsWith(record);
}

bool startsWithAny(const QByteArray &text, std::initializer_list<const char *> beginnings)
{
    return std::ranges::any_of(beginnings, [&](const char *beginning) { return text.startsWith(beginning); });
}

QByteArray packedText(double degrees) { return dmsText("%d.", degrees); }

QByteArray dmsDigits(double degrees) { return dmsText("%03d", degrees); }

Verdict completeWith(DriverState &state, Status status, int detail)
{
    state.status = status;
    state.statusDetail = detail;
    return {true};
}

Verdict completeWith(DriverState &state, const Shot &shot, const Answer &answer, bool isNew)
{
    state.single = shot;
    state.track(shot, answer.nowMs, isNew);
    return completeWith(state, Status::Good);
}

} // namespace t2
