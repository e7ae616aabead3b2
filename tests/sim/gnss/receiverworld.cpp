#include "receiverworld.h"

#include "nmeasource.h"
#include <cmath>

namespace {

constexpr double semiMajor = 6378137;
constexpr double flattening = 1 / 298.257223563;
constexpr double eccentricity2 = flattening * (2 - flattening);
constexpr double radian = M_PI / 180;
constexpr int secondsAWeek = 604800;
constexpr int coordinateBits[] = {34, 74, 114}; // first bits of X, Y and Z in message 1005

double normalRadius(double latitude)
{
    return semiMajor / std::sqrt(1 - eccentricity2 * std::pow(std::sin(latitude), 2));
}

quint32 crc24(const QByteArray &bytes)
{
    quint32 crc = 0;
    for (const char byte : bytes) {
        crc ^= quint32(quint8(byte)) << 16;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 0x800000 ? crc << 1 ^ 0x1864CFB : crc << 1;
    }
    return crc;
}

void putBits(QByteArray &bytes, int from, int count, qint64 value)
{
    for (int i = 0; i < count; ++i)
        if (value >> (count - 1 - i) & 1)
            bytes[(from + i) / 8] = char(bytes[(from + i) / 8] | 0x80 >> (from + i) % 8);
}

qint64 bitsOf(const QByteArray &bytes, int from, int count, bool isSigned = false)
{
    qint64 value = 0;
    for (int i = from; i < from + count; ++i)
        value = value << 1 | (bytes[i / 8] >> (7 - i % 8) & 1);
    return isSigned && value >> (count - 1) ? value - (1LL << count) : value;
}

qint64 sinceGpsOrigin(const ReceiverWorld &world)
{
    return QDateTime(QDate(1980, 1, 6), QTime(0, 0), Qt::UTC).secsTo(world.utc) + world.leapSeconds;
}

QList<ReceiverWorld::Satellite> ofSystem(QList<ReceiverWorld::Satellite> sky, bool isGlonass)
{
    sky.removeIf([isGlonass](const auto &satellite) { return (satellite.number >= 65) != isGlonass; });
    return sky;
}

} // namespace

std::array<double, 3> WorldPlace::earthCentred() const
{
    const double phi = latitude * radian, lambda = longitude * radian, n = normalRadius(phi);
    return {(n + height) * std::cos(phi) * std::cos(lambda), (n + height) * std::cos(phi) * std::sin(lambda),
        (n * (1 - eccentricity2) + height) * std::sin(phi)};
}

WorldPlace WorldPlace::of(const std::array<double, 3> &earthCentred)
{
    const auto [x, y, z] = earthCentred;
    const double fromAxis = std::hypot(x, y);
    double phi = std::atan2(z, fromAxis);
    for (int round = 0; round < 10; ++round)
        phi = std::atan2(z + eccentricity2 * normalRadius(phi) * std::sin(phi), fromAxis);
    return {phi / radian, std::atan2(y, x) / radian, fromAxis / std::cos(phi) - normalRadius(phi)};
}

double WorldPlace::metresTo(const WorldPlace &other) const
{
    const auto here = earthCentred(), there = other.earthCentred();
    return std::hypot(here[0] - there[0], here[1] - there[1], here[2] - there[2]);
}

WorldPlace ReceiverWorld::solution(bool isFixed) const
{
    if (!isFixed || !receivedBasePosition || !trueBaseAntenna)
        return antenna();
    auto place = antenna().earthCentred();
    for (size_t i = 0; i < 3; ++i)
        place[i] += receivedBasePosition->antenna.earthCentred()[i] - trueBaseAntenna->earthCentred()[i];
    return WorldPlace::of(place);
}

void ReceiverWorld::takeCorrections(const QByteArray &bytes)
{
    m_corrections += bytes;
    while (m_corrections.size() >= 6) {
        const int length = int(bitsOf(m_corrections, 14, 10));
        const bool isFrame = bitsOf(m_corrections, 0, 14) == 0xD3 << 6;
        if (isFrame && m_corrections.size() < length + 6)
            return;
        if (!isFrame || crc24(m_corrections.left(length + 6)) != 0) {
            m_corrections.remove(0, 1);
            continue;
        }
        const QByteArray message = m_corrections.mid(3, length);
        m_corrections.remove(0, length + 6);
        m_sinceCorrections.start();
        if (length < 19 || (bitsOf(message, 0, 12) != 1005 && bitsOf(message, 0, 12) != 1006))
            continue;
        std::array<double, 3> place;
        for (size_t i = 0; i < 3; ++i)
            place[i] = double(bitsOf(message, coordinateBits[i], 38, true)) * 1e-4;
        receivedBasePosition = {WorldFormat::Rtcm3, WorldPlace::of(place), int(bitsOf(message, 12, 12))};
    }
}

WorldFormat ReceiverWorld::arriving() const
{
    return m_sinceCorrections.isValid() && m_sinceCorrections.elapsed() < correctionsLastMs ? WorldFormat::Rtcm3
                                                                                            : onAir;
}

int ReceiverWorld::usedSatellites() const
{
    return int(std::count_if(sky.begin(), sky.end(), [](const Satellite &satellite) { return satellite.isUsed; }));
}

int ReceiverWorld::gpsWeek() const { return int(sinceGpsOrigin(*this) / secondsAWeek); }
int ReceiverWorld::gpsSeconds() const { return int(sinceGpsOrigin(*this) % secondsAWeek); }

QByteArrayList ReceiverWorld::usedSentences(bool withGlonass) const
{
    QByteArrayList sentences;
    for (int system = 0; system <= int(withGlonass); ++system) {
        QStringList numbers;
        for (const Satellite &satellite : ofSystem(sky, system))
            if (satellite.isUsed)
                numbers << QString::number(satellite.number);
        numbers.resize(12);
        sentences << nmeaSentence((withGlonass ? "GNGSA,M,3," : "GPGSA,M,3,") + numbers.join(',') + ",2.0,1.2,1.6");
    }
    return sentences;
}

QByteArrayList ReceiverWorld::skySentences(bool withGlonass) const
{
    QByteArrayList sentences;
    for (int system = 0; system <= int(withGlonass); ++system) {
        const QList<Satellite> seen = ofSystem(sky, system);
        const int count = int(seen.size());
        for (int first = 0; first < count; first += 4) {
            QString text = QString::asprintf("G%cGSV,%d,%d,%d", "PL"[system], (count + 3) / 4, first / 4 + 1, count);
            for (const Satellite &satellite : seen.mid(first, 4))
                text += QString::asprintf(
                    ",%02d,%02d,%03d,44", satellite.number, satellite.elevation, satellite.azimuth);
            sentences << nmeaSentence(text);
        }
    }
    return sentences;
}

QByteArray ReceiverWorld::sourceTable() const
{
    return "SOURCETABLE 200 OK\r\nContent-Type: text/plain\r\n\r\n"
           "STR;HILL;Hill;RTCM 3.1;1004(1),1005(5);2;GPS+GLO;Net;CAN;51.10;-115.30;1;0;Sim;none;B;N;2400;\r\n"
           "STR;VALE;ERROR Vale OK;CMR;;2;GPS;Net;CAN;51.00;-115.40;0;0;Sim;none;B;N;2400;\r\nENDSOURCETABLE\r\n";
}

QByteArray stationMessage(const Broadcast &base)
{
    QByteArray message(19, '\0');
    putBits(message, 0, 12, 1005);
    putBits(message, 12, 12, base.station);
    putBits(message, 30, 2, 3); // GPS and GLONASS
    for (size_t i = 0; i < 3; ++i)
        putBits(message, coordinateBits[i], 38, std::llround(base.antenna.earthCentred()[i] * 1e4));
    QByteArray frame = QByteArray("\xD3\x00\x13", 3) + message;
    const quint32 check = crc24(frame);
    frame.append(3, '\0');
    putBits(frame, 22 * 8, 24, check);
    return frame;
}
