// Parses angles, times and data messages.
#include "gnss/drivers/greis/greismessages.h"

#include <cmath>

namespace greis {
namespace {

constexpr double metresPerSecondPerKmh = 1 / 3.6;

int solutionOf(QByteArrayView kinds)
{
    switch (kinds.isEmpty() ? ' ' : kinds[0]) {
    case 'A':
        return SOLUTION_AUTONOMOUS;
    case 'C':
    case 'D':
        return SOLUTION_DGPS;
    case 'F':
        return SOLUTION_FLOAT;
    case 'R':
        return SOLUTION_FIXED;
    }
    return SOLUTION_NONE;
}

/// Covariances are small and may have an exponent.
double scientific(QByteArrayView text)
{
    const double number = text.toByteArray().toDouble();
    return std::isfinite(number) ? number : 0;
}

QString formatOf(QByteArrayView decoder)
{
    constexpr std::pair<const char *, const char *> names[]
        = {{"R", "RTCM2"}, {"T", "RTCM3"}, {"C", "CMR"}, {"J", "JPS"}};
    for (const auto &[letter, name] : names)
        if (decoder == QByteArrayView(letter))
            return QString::fromLatin1(name);
    return QStringLiteral("Unknown");
}

} // namespace

std::optional<double> ParseGreisAngle(QByteArrayView text)
{
    if (text.isEmpty())
        return std::nullopt;
    const double sign = text[0] == 'S' || text[0] == 'W' ? -1 : 1;
    if (QByteArrayView("NSEW").contains(text[0]))
        text = text.sliced(1);
    double degrees = 0;
    for (const double divisor : {1.0, 60.0, 3600.0}) {
        const auto end
            = std::find_if(text.begin(), text.end(), [](char c) { return c != '.' && (c < '0' || c > '9'); });
        const std::optional<double> number = toNumber(QByteArrayView(text.begin(), end));
        if (!number)
            return std::nullopt;
        degrees += *number / divisor;
        text = QByteArrayView(end == text.end() ? end : end + 1, text.end());
    }
    return sign * degrees;
}

QByteArray angleText(double degrees, char positive, char negative)
{
    constexpr qint64 second = 100'000, minute = 60 * second, degree = 60 * minute;
    const qint64 steps = std::llround(std::abs(degrees) * degree);
    return QString::asprintf("%c%lldd%lldm%02lld.%05llds", degrees < 0 ? negative : positive, steps / degree,
        steps % degree / minute, steps % minute / second, steps % second)
        .toLatin1();
}

std::optional<QDateTime> ParseGreisTime(QByteArrayView time, const QDateTime &now)
{
    constexpr qint64 day = 86400;
    const std::optional<double> number = time.size() >= 6 ? toNumber(time.first(6)) : std::nullopt;
    if (!number || !(*number >= 0 && *number < 240000))
        return std::nullopt;
    const int digits = int(*number);
    const qint64 ofDay = digits / 10000 * 3600 + digits / 100 % 100 * 60 + digits % 100;
    const qint64 days = (now.toSecsSinceEpoch() - ofDay + day / 2) / day;
    return QDateTime::fromSecsSinceEpoch(days * day + ofDay, Qt::UTC);
}

std::optional<ReportedPosition> readPosition(const MessageFields &navpos, const QDateTime &now, G2Data &data)
{
    if (const auto time = ParseGreisTime(navpos.GetField(4), now))
        data.Position.Time = *time;
    const auto latitude = ParseGreisAngle(navpos.GetField(9)), longitude = ParseGreisAngle(navpos.GetField(10));
    const auto height = navpos.GetFieldDouble(11);
    if (navpos.GetFieldInt(5) != 0 || !latitude || !longitude || !height)
        return std::nullopt;

    G2DataSatelliteList &satellites = data.Satellites;
    const MessageFields used(navpos.GetField(7));
    if (const auto gps = used.GetFieldInt(1), glonass = used.GetFieldInt(2); gps && glonass)
        satellites.SatellitesUsed = std::clamp(*gps, 0, 99) + std::clamp(*glonass, 0, 99);
    if (const auto horizontal = navpos.GetFieldDouble(14), vertical = navpos.GetFieldDouble(15);
        horizontal && vertical) {
        satellites.HDOP = *horizontal;
        satellites.VDOP = *vertical;
        satellites.PDOP = std::hypot(*horizontal, *vertical);
    }
    if (const auto speed = navpos.GetFieldDouble(18))
        data.Position.Speed = *speed * metresPerSecondPerKmh;
    data.Position.Course = navpos.GetFieldDouble(20).value_or(data.Position.Course);

    const G2DataPosGeod &last = data.Position.Geodetic;
    const double across = navpos.GetFieldDouble(16).value_or(last.SigmaLatitude);
    ReportedPosition position;
    position.geodetic
        = {*latitude, *longitude, *height, across, across, navpos.GetFieldDouble(17).value_or(last.SigmaHeight)};
    position.solution = solutionOf(navpos.GetField(6));
    position.correctionAge = navpos.GetFieldDouble(26).value_or(data.Correction.CorrectionAge);
    return position;
}

void readBaseline(const MessageFields &baslin, G2DataPosition &position)
{
    const auto number = [&](int field) { return baslin.GetFieldDouble(field).value_or(0); };
    position.Vector = {};
    if (baslin.GetField(5) == "V")
        position.Vector = {number(7), number(8), number(9)};
}

void readCovariance(const MessageFields &poscov, G2DataPosition &position)
{
    const auto number = [&](int field) { return scientific(poscov.GetField(field)); };
    position.VectorCovariance = {};
    if (poscov.GetField(5) != "V")
        return;
    const double xy = number(11), xz = number(12), yz = number(14);
    position.VectorCovariance = {number(7), xy, xz, xy, number(8), yz, xz, yz, number(9)};
}

bool readLink(const MessageFields &dlink, G2DataCorrection &correction)
{
    const int count = std::min(dlink.GetFieldInt(3).value_or(0), dlink.CountFields() - 3);
    if (count < 1) {
        correction.CorrectionAge = noCorrections;
        correction.CorrectionType = QStringLiteral("None");
        correction.ReceivedCount = correction.ErrorCount = 0;
        return false;
    }
    std::optional<double> youngest;
    for (int field = 4; field < 4 + count; ++field) {
        const MessageFields link(dlink.GetField(field));
        const std::optional<double> age = link.GetFieldDouble(4);
        if (!age || (youngest && *age >= *youngest))
            continue;
        youngest = age;
        correction.CorrectionType = formatOf(link.GetField(2));
        correction.ReferenceId = QString::fromLatin1(link.GetField(3));
        correction.ReceivedCount = link.GetFieldInt(5).value_or(0);
        correction.ErrorCount = link.GetFieldInt(7).value_or(0);
    }
    return true;
}

} // namespace greis
