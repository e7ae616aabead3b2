#include "gnss/drivers/hemisphere/hemispherereplies.h"

#include "gnss/drivers/common/sentences.h"
#include <QtMath>
#include <numeric>

namespace {

constexpr int headerSize = 8, dataSize = 52;
constexpr double hertzInMegahertz = 1e6;

int rounded(double value) { return int(std::lround(std::clamp(value, -2e9, 2e9))); }

QString durationText(std::optional<int> seconds)
{
    if (!seconds)
        return QStringLiteral("0");
    return QString::asprintf(
        "%dD %dh %dm %ds", *seconds / 86400, *seconds / 3600 % 24, *seconds / 60 % 60, *seconds % 60);
}

} // namespace

bool hemisphere::isPositionBlock(QByteArrayView message)
{
    return message.startsWith("$BIN") && MessageBytes(message, false).GetUInt16(4) == 1;
}

std::optional<hemisphere::PositionBlock> hemisphere::readPositionBlock(QByteArrayView message)
{
    constexpr double secondsAWeek = 604800;
    if (message.size() < headerSize + dataSize + 2)
        return std::nullopt;
    const QByteArrayView bytes = message.sliced(headerSize);
    MessageBytes data(bytes, false);
    const int sum = std::accumulate(
        bytes.begin(), bytes.begin() + dataSize, 0, [](int total, char byte) { return total + quint8(byte); });
    const double seconds = data.GetFloat64(4);
    if (sum != data.GetUInt16(dataSize) || !(seconds >= 0 && seconds <= secondsAWeek))
        return std::nullopt;

    PositionBlock block;
    block.position.geodetic = {data.GetFloat64(12), data.GetFloat64(20), data.GetFloat32(28)};
    block.position.time = GpsTime{data.GetUInt16(2), quint32(std::lround(seconds))};
    if (const int age = data.GetUInt16(50) ? data.GetUInt16(50) : data.GetUInt8(0))
        block.position.correctionAge = age;
    block.satellitesUsed = data.GetUInt8(1);
    const double north = data.GetFloat32(32), east = data.GetFloat32(36);
    const bool isKnown = std::isfinite(north + east);
    block.speed = isKnown ? std::hypot(north, east) : unknownSpeed;
    block.course = isKnown ? 90 - qRadiansToDegrees(std::atan2(north, east)) : unknownSpeed;
    return block;
}

void hemisphere::readIdentification(const MessageFields &fields, G2Data &data)
{
    auto text = data.Hardware.IdentTexts.begin();
    for (const int field : {2, 4, 5, 8, 9})
        takeField(fields, field, *text++);
    takeField(fields, 2, data.LBand.SubscriberSerial);
}

void hemisphere::readTracking(const MessageFields &fields, G2DataLBand &band)
{
    const std::optional<int> bitErrors = fields.GetFieldInt(6);
    band.LockText = QString::fromLatin1(!bitErrors ? "Error"
            : *bitErrors == 500                    ? "No Lock"
            : *bitErrors <= 20                     ? "Excellent Data"
                                                   : "Poor Data");
    takeField(fields, 7, band.SignalLevel);
}

void hemisphere::readTuning(QByteArray line, G2DataLBand &band)
{
    const MessageFields fields(line.replace(' ', ','));
    takeField(fields, 3, band.Frequency, hertzInMegahertz);
    if (fields.GetField(10) == "AUTO")
        band.Frequency = 0;
    takeField(fields, 5, band.TunedFrequency, hertzInMegahertz);
    takeField(fields, 7, band.BitRate);
    band.LockTime = -1;
}

void hemisphere::readBeam(QByteArray line, G2DataLBand &band)
{
    const MessageFields fields(line.replace('(', ' ').replace(')', ' '));
    const auto megahertz = fields.GetFieldDouble(2), degrees = fields.GetFieldDouble(6);
    if (fields.CountFields() != 6 || !megahertz || !degrees || std::abs(*degrees) > 180)
        return;
    const int frequency = rounded(*megahertz * hertzInMegahertz), longitude = int(*degrees);
    auto &[frequencies, rates, longitudes] = band.BeamTable;
    for (size_t i = 0; i < frequencies.size(); ++i) {
        if (frequencies[i] != 0 && (frequencies[i] != frequency || longitudes[i] != longitude))
            continue;
        frequencies[i] = frequency;
        rates[i] = rounded(fields.GetFieldDouble(5).value_or(0));
        longitudes[i] = longitude;
        return;
    }
}

void hemisphere::readDate(QByteArrayView monthDayYear, QDateTime &date)
{
    const QByteArray numbers = monthDayYear.toByteArray().replace('/', ',');
    const MessageFields fields(numbers);
    const auto month = fields.GetFieldInt(1), day = fields.GetFieldInt(2), year = fields.GetFieldInt(3);
    if (month && day && year && *year > 0 && *year < 10000 && QDate::isValid(*year, *month, *day))
        date = QDateTime(QDate(*year, *month, *day), QTime(0, 0), Qt::UTC);
}

void hemisphere::readSubscription(const MessageFields &fields, G2DataLBand &band)
{
    if (fields.CountFields() != 11)
        return;
    readDate(fields.GetField(6), band.LicenseStart);
    readDate(fields.GetField(7), band.Subscription1End);
    takeField(fields, 2, band.ServiceName);
    takeField(fields, 4, band.Subscription1Text);
    band.ServiceId = QString::fromLatin1(band.Subscription1Text == u"VBS" ? fields.GetField(3) : QByteArrayView("n/a"));
    band.Subscription2Status = durationText(fields.GetFieldInt(8));
    band.Subscription2Text = durationText(fields.GetFieldInt(9));
    takeField(fields, 11, band.Subscription1Remaining);
}

void hemisphere::readRtkStatus(QByteArray line, G2DataCorrection &correction)
{
    // Its lists are in brackets, without a comma between two lists.
    const MessageFields fields(line.replace("(,", "\"").replace(",)", "\"").replace("\"\"", "\",\""));
    takeField(fields, 4, correction.CorrectionType);
    correction.StatusText = QString::fromLatin1(fields.GetField(8)) + " / " + QString::fromLatin1(fields.GetField(9));
    correction.StatusText.remove(u'"');
}

void hemisphere::readRadio(const MessageFields &fields, G2DataRadioConfig &radio)
{
    const QByteArrayView item = fields.GetField(2);
    const std::optional<double> value = fields.GetFieldDouble(3);
    if (item == "VERSION") {
        radio.Band = fields.GetField(5).contains("400") ? 400 : 900;
    } else if (item == "MODES") {
        radio.RemoveAllProtocols();
        for (int field = 3; field <= fields.CountFields(); ++field)
            if (const QByteArrayView mode = fields.GetField(field); mode == "PC1" || mode == "PC2")
                radio.AddProtocol(mode.back() - '0', QString::fromLatin1(mode), 0);
    } else if (item == "POWER" && value) {
        radio.Power = rounded(std::floor(std::pow(10, *value / 10) + 1e-6));
        radio.MinimumPower = 10;
        radio.MaximumPower = 1000;
    } else if (item == "FREQUENCY" && value) {
        radio.Frequency = *value < hertzInMegahertz ? std::round(*value * hertzInMegahertz) : *value;
        if (const auto kilohertz = fields.GetFieldDouble(4))
            radio.Bandwidths.Set(rounded(*kilohertz * 1000));
        radio.LowerFrequency = 406'100'000;
        radio.UpperFrequency = 480'000'000;
    } else if (item == "CHANNEL" && value) {
        radio.Channels.Set(rounded(*value));
    }
}
