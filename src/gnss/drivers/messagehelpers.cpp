#include "gnss/drivers/messagehelpers.h"

#include "gnss/data/g2data.h"
#include <charconv>
#include <cmath>

MessageFields::MessageFields(QByteArrayView message)
{
    if (message.isEmpty())
        return;
    int depth = 0;
    bool isQuoted = false;
    qsizetype start = 0;
    const auto add = [&](qsizetype end) {
        QByteArrayView field = message.sliced(start, end - start);
        if (field.size() >= 2 && field.front() == '{' && field.back() == '}')
            field = field.sliced(1, field.size() - 2);
        if (m_count < most)
            m_fields[size_t(m_count)] = field;
        ++m_count;
        start = end + 1;
    };
    for (qsizetype i = 0; i < message.size(); ++i) {
        switch (message[i]) {
        case ',':
        case ';':
        case '*':
            if (depth == 0 && !isQuoted)
                add(i);
            break;
        case '{':
            depth += !isQuoted;
            break;
        case '}':
            depth -= !isQuoted;
            break;
        case '"':
            if (depth == 0)
                isQuoted = !isQuoted;
        }
    }
    add(message.size());
}

std::optional<double> toNumber(QByteArrayView text)
{
    text = text.trimmed();
    if (text.startsWith('+'))
        text = text.sliced(1);
    double value = 0;
    const char *end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, value, std::chars_format::fixed);
    if (text.isEmpty() || read.ec != std::errc() || read.ptr != end || !std::isfinite(value))
        return std::nullopt;
    return value;
}

std::optional<double> MessageFields::GetFieldDouble(int field) const { return toNumber(GetField(field)); }

std::optional<int> MessageFields::GetFieldInt(int field) const
{
    const QByteArrayView text = GetField(field);
    int value = 0;
    if (text.isEmpty() || std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc())
        return std::nullopt;
    return value;
}

namespace {

quint8 xorOf(QByteArrayView bytes)
{
    quint8 value = 0;
    for (const char byte : bytes)
        value ^= quint8(byte);
    return value;
}

quint8 rotatedXorOf(QByteArrayView bytes)
{
    const auto rotate = [](quint8 value) { return quint8(value << 2 | value >> 6); };
    quint8 value = 0;
    for (const char byte : bytes)
        value = rotate(value) ^ quint8(byte);
    return rotate(value);
}

bool isHex(QByteArrayView digits, quint32 value)
{
    quint32 read = 0;
    const char *end = digits.data() + digits.size();
    const auto result = std::from_chars(digits.data(), end, read, 16);
    return result.ec == std::errc() && result.ptr == end && read == value;
}

} // namespace

void AppendNmeaChecksum(QByteArray &sentence)
{
    const quint8 check = xorOf(QByteArrayView(sentence).sliced(1));
    sentence += '*' + QByteArray::number(check, 16).rightJustified(2, '0').toUpper() + "\r\n";
}

bool ValidateMessageChecksum(QByteArrayView message)
{
    const qsizetype length = message.size();
    if (length >= 4 && message.front() == 0x02 && message.back() == 0x03)
        return ByteSum(message.sliced(1, length - 3)) == quint8(message[length - 2]);
    if (length > 9 && message[0] == '$' && message[length - 3] == '*')
        return isHex(message.last(2), xorOf(message.sliced(1, length - 4)));
    if (length > 9 && message[5] == ',' && message[length - 3] == '@')
        return isHex(message.last(2), rotatedXorOf(message.first(length - 2)));
    if (length > 30 && message[0] == '#' && message[length - 9] == '*')
        return isHex(message.last(8), messageCrc32(message.sliced(1, length - 10)));
    return true;
}

int ByteSum(QByteArrayView bytes)
{
    quint8 sum = 0;
    for (const char byte : bytes)
        sum += quint8(byte);
    return sum;
}

quint32 messageCrc32(QByteArrayView bytes)
{
    quint32 crc = 0;
    for (const char byte : bytes) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0);
    }
    return crc;
}

QDateTime ParseNmeaDateTime(QByteArrayView date, QByteArrayView time, QDate today)
{
    const auto pair = [](QByteArrayView text, int at) {
        int value = 0;
        if (text.size() >= at + 2)
            std::from_chars(text.data() + at, text.data() + at + 2, value);
        return value;
    };
    int year = today.year(), month = today.month(), day = today.day();
    if (!date.isEmpty()) {
        const int readYear = 2000 + pair(date, 4), readMonth = pair(date, 2), readDay = pair(date, 0);
        year = readYear <= 2038 ? readYear : year;
        month = readMonth >= 1 && readMonth <= 12 ? readMonth : month;
        day = readDay >= 1 && readDay <= 31 ? readDay : day;
    }
    const QDate valid = QDate::isValid(year, month, day) ? QDate(year, month, day) : today;
    const int seconds = pair(time, 0) * 3600 + pair(time, 2) * 60 + pair(time, 4);
    int milliseconds = 0;
    for (qsizetype at = 7, unit = 100; unit > 0 && at < time.size() && time[at] >= '0' && time[at] <= '9';
         ++at, unit /= 10)
        milliseconds += int(unit) * (time[at] - '0');
    const QDateTime midnight(valid, QTime(0, 0), Qt::UTC); // a leap second becomes the first second of the next day
    return midnight.addSecs(seconds).addMSecs(milliseconds);
}

std::optional<double> ParseNmeaAngle(QByteArrayView angle, QByteArrayView hemisphere)
{
    angle = angle.trimmed();
    const qsizetype point = angle.indexOf('.');
    if (point < 1 || hemisphere.size() != 1 || !QByteArrayView("NSEW").contains(hemisphere[0]))
        return std::nullopt;
    const qsizetype minutesAt = std::max<qsizetype>(0, point - 2);
    int degrees = 0;
    if (minutesAt > 0) {
        const char *end = angle.data() + minutesAt;
        const auto read = std::from_chars(angle.data(), end, degrees);
        if (read.ec != std::errc() || read.ptr != end)
            return std::nullopt;
    }
    const auto minutes = toNumber(angle.sliced(minutesAt));
    if (!minutes || !(*minutes >= 0 && *minutes < 60) || degrees < 0 || degrees > 180)
        return std::nullopt;
    const double value = degrees + *minutes / 60;
    return hemisphere == "S" || hemisphere == "W" ? -value : value;
}

QDateTime GpsTimeToDateTime(int week, quint32 secondsOfWeek)
{
    return gpsTimeOrigin.addDays(week * 7LL).addSecs(secondsOfWeek);
}

GpsTime GpsWeekAndSeconds(const QDateTime &time)
{
    constexpr qint64 week = 604800;
    const qint64 total = gpsTimeOrigin.secsTo(time);
    const qint64 weeks = total >= 0 ? total / week : (total - week + 1) / week;
    return {int(weeks), quint32(total - weeks * week)};
}

QString MessageBytes::GetString(int position, int length)
{
    if (position < 0 || length < 0 || position + qsizetype(length) > m_bytes.size()) {
        m_isComplete = false;
        return {};
    }
    const QByteArrayView text = m_bytes.sliced(position, length);
    const qsizetype zero = text.indexOf('\0');
    return QString::fromLatin1(zero < 0 ? text : text.first(zero));
}

std::array<double, 3> TransformDatum(
    const DatumShift &shift, bool reverse, double year, const std::array<double, 3> &position)
{
    const double years = year - shift.epoch;
    const double sign = reverse ? -1 : 1;
    const auto now = [&](double value, double rate) { return sign * (value + rate * years); };
    std::array<double, 3> t, r;
    for (size_t i = 0; i < 3; ++i) {
        t[i] = now(shift.translation[i], shift.translationRate[i]);
        r[i] = now(shift.rotation[i], shift.rotationRate[i]);
    }
    const double factor = 1 + now(shift.scale, shift.scaleRate);
    const auto [x, y, z] = position;
    return {factor * (x + r[2] * y - r[1] * z) + t[0], factor * (-r[2] * x + y + r[0] * z) + t[1],
        factor * (r[1] * x - r[0] * y + z) + t[2]};
}
