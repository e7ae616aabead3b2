#include "gnss/drivers/altus/sbfblock.h"

#include <cmath>
#include <numbers>

namespace sbf {
namespace {

constexpr double doNotUse = -2e10;
constexpr int unknownWord = 65535;
constexpr int unknownByte = 255;
constexpr int subBlocksAt = 16;
constexpr double degreesPerRadian = 180 / std::numbers::pi;

MessageBytes bytesOf(QByteArrayView block) { return {block, false}; }
bool isUsable(double value) { return std::isfinite(value) && value != doNotUse; }
double zeroIfUndefined(double value) { return isUsable(value) ? value : 0; }

int solutionOf(int mode)
{
    constexpr int twoDimensional = 0x80;
    constexpr int solutions[] = {SOLUTION_NONE, SOLUTION_AUTONOMOUS, SOLUTION_DGPS, SOLUTION_AUTONOMOUS, SOLUTION_FIXED,
        SOLUTION_FLOAT, SOLUTION_SBAS, SOLUTION_NONE, SOLUTION_NONE, SOLUTION_SERVICE3, SOLUTION_SERVICE2};
    const size_t type = size_t(mode & 0x0F);
    return mode & twoDimensional || type >= std::size(solutions) ? SOLUTION_NONE : solutions[type];
}

std::optional<ReportedPosition> readPosition(MessageBytes block, MessageBytes covariance, G2Data &data)
{
    const auto deviation = [&](int at) { return std::sqrt(zeroIfUndefined(covariance.GetFloat32(at))); };
    ReportedPosition position;
    position.geodetic = {block.GetFloat64(16) * degreesPerRadian, block.GetFloat64(24) * degreesPerRadian,
        block.GetFloat64(32), deviation(16), deviation(20), deviation(24)};
    position.solution = solutionOf(block.GetUInt8(14));
    if (block.GetUInt16(12) != unknownWord)
        position.time = GpsTime{block.GetUInt16(12), block.GetUInt32(8) / 1000};
    const int age = block.GetUInt16(78);
    position.correctionAge = age == unknownWord ? noCorrections : age * 0.01;
    if (!block.isComplete() || !covariance.isComplete())
        return std::nullopt;

    const double north = block.GetFloat32(44), east = block.GetFloat32(48);
    data.Position.Speed = isUsable(north) && isUsable(east) ? std::hypot(north, east) : unknownSpeed;
    data.Position.Course = zeroIfUndefined(block.GetFloat32(56));
    const int seed = block.GetUInt16(86); // older engines do not send this field, which is then 0
    data.LBand.DiffCode = seed >> 13;
    data.LBand.DiffValue = data.LBand.DiffCode ? seed & 0x0FFF : 0;
    return position;
}

void readVector(QByteArrayView bytes, G2Data &data)
{
    constexpr int length = 99;
    data.Position.Vector = {};
    data.Position.VectorCovariance = {};
    if (bytes.size() < length)
        return;
    MessageBytes block = bytesOf(bytes);
    if (isUsable(block.GetFloat64(40))) {
        const auto cell = [&](int at) { return zeroIfUndefined(block.GetFloat32(at)); };
        data.Position.Vector
            = {block.GetFloat64(40), zeroIfUndefined(block.GetFloat64(48)), zeroIfUndefined(block.GetFloat64(56))};
        data.Position.VectorCovariance
            = {cell(64), cell(76), cell(80), cell(76), cell(68), cell(84), cell(80), cell(84), cell(72)};
    }
    data.Satellites.PDOP = block.GetUInt16(88) * 0.01;
    data.Satellites.HDOP = block.GetUInt16(90) * 0.01;
    data.Satellites.VDOP = block.GetUInt16(92) * 0.01;
    data.Satellites.SatellitesUsed = block.GetUInt8(98) == unknownByte ? 0 : block.GetUInt8(98);
}

/// Converts a satellite number of the engine, which counts GLONASS from 38 and SBAS from 120, to NMEA. Returns 0 if
/// NMEA has no number for the satellite.
int nmeaNumber(int number)
{
    if (number >= 38 && number <= 61)
        return number + 27;
    if (number >= 120 && number <= 140)
        return number - 87;
    return number <= 32 ? number : 0;
}

void readVisibility(MessageBytes block, G2DataSatelliteList &satellites)
{
    std::vector<G2DataSatellite> inView;
    for (int i = 0; i < block.GetUInt8(14); ++i) {
        const int at = subBlocksAt + i * block.GetUInt8(15);
        if (const int number = nmeaNumber(block.GetUInt8(at)))
            inView.push_back({.Number = number,
                .Azimuth = block.GetUInt16(at + 2) / 100,
                .Elevation = qint16(block.GetUInt16(at + 4)) / 100});
    }
    if (!block.isComplete())
        return;
    satellites.List = std::move(inView);
    satellites.AssignSystemsByNumber();
}

void readTracker(MessageBytes block, G2DataLBand &band)
{
    const int lockTime = block.GetUInt16(36);
    if (block.GetUInt8(14) == 0 || !block.isComplete())
        return;
    band.Frequency = block.GetUInt32(16);
    band.BitRate = block.GetUInt16(20);
    band.TunedFrequency = band.Frequency + zeroIfUndefined(block.GetFloat32(24));
    band.SignalLevel = block.GetUInt16(28) * 0.01;
    band.LockText = QStringList{"Idle", "Searching", "Frame Searching", "Locked"}.value(block.GetUInt8(34), "Error");
    band.LockTime = lockTime;
    if (band.ServiceName.isEmpty())
        band.ServiceName = QStringLiteral("Waiting for update");
}

void readDecoder(MessageBytes block, G2DataLBand &band)
{
    const QString service = block.GetString(48, 20);
    if (!block.isComplete())
        return;
    band.Subscription1Status = service;
    band.ServiceName = QStringList{"No signal", "Searching", "Locked"}.value(block.GetUInt8(16), "Error") + " - "
        + (block.GetUInt8(17) == 1 ? "Access enabled" : "Access disabled");
    const qint8 year = qint8(block.GetUInt8(44));
    const QDate expiry(2000 + year, qint8(block.GetUInt8(45)), qint8(block.GetUInt8(46)));
    band.Subscription2End = {year != -128 && expiry.isValid() ? expiry : QDate(2000, 1, 1), QTime(0, 0), Qt::UTC};
}

void readSetup(MessageBytes block, G2DataHardware &hardware)
{
    const QString version = block.GetString(196, 20);
    if (!block.isComplete())
        return;
    hardware.IdentTexts[0] = block.GetString(176, 20);
    hardware.IdentTexts[1] = version;
    hardware.IdentTexts[2] = block.GetString(156, 20);
}

const char *formatName(int source)
{
    switch (source) {
    case 0:
    case 2:
        return "RTCM2";
    case 4:
        return "CMR";
    case 8:
        return "RTCM3";
    case 9:
        return "RTCMV";
    case 10:
        return "CMR+";
    }
    return "Unknown";
}

void readBaseStation(MessageBytes block, G2DataCorrection &correction)
{
    const double z = block.GetFloat64(36);
    if (!block.isComplete())
        return;
    correction.ReferenceId = QString::number(block.GetUInt16(14));
    correction.CorrectionType = formatName(block.GetUInt8(17));
    takeReferencePosition(block.GetFloat64(20), block.GetFloat64(28), z, correction);
}

} // namespace

quint16 crc16(QByteArrayView bytes)
{
    quint16 crc = 0;
    for (const char byte : bytes) {
        quint8 top = quint8(crc >> 8) ^ quint8(byte);
        top ^= top >> 4;
        crc = quint16(crc << 8 ^ top << 12 ^ top << 5 ^ top);
    }
    return crc;
}

std::optional<int> numberOf(QByteArrayView bytes)
{
    MessageBytes block = bytesOf(bytes);
    if (block.GetUInt16(6) != bytes.size() || !block.isComplete() || block.GetUInt16(2) != crc16(bytes.sliced(4)))
        return std::nullopt;
    return block.GetUInt16(4) & 0x1FFF;
}

std::optional<ReportedPosition> Epoch::read(int number, QByteArrayView block, G2Data &data)
{
    if (number != PVTGeodetic && number != PosCovGeodetic && number != PosCart && number != EndOfPVT)
        return std::nullopt;
    if (const quint32 time = bytesOf(block).GetUInt32(8); time != m_time) {
        *this = {};
        m_time = time;
    }
    if (number != EndOfPVT) {
        (number == PVTGeodetic ? m_position : number == PosCart ? m_vector : m_covariance) = block.toByteArray();
        return std::nullopt;
    }
    const Epoch whole = std::exchange(*this, {});
    const auto position = readPosition(bytesOf(whole.m_position), bytesOf(whole.m_covariance), data);
    if (position)
        readVector(whole.m_vector, data);
    return position;
}

void readStatus(int number, QByteArrayView block, G2Data &data)
{
    switch (number) {
    case SatVisibility:
        return readVisibility(bytesOf(block), data.Satellites);
    case LBandTrackerStatus:
        return readTracker(bytesOf(block), data.LBand);
    case LBAS1DecoderStatus:
        return readDecoder(bytesOf(block), data.LBand);
    case ReceiverSetup:
        return readSetup(bytesOf(block), data.Hardware);
    case BaseStation:
        return readBaseStation(bytesOf(block), data.Correction);
    case DiffCorrIn:
        ++data.Correction.ReceivedCount;
    }
}

std::vector<int> usedSatellites(QByteArrayView bytes)
{
    MessageBytes block = bytesOf(bytes);
    std::vector<int> numbers;
    for (int i = 0; i < block.GetUInt8(14); ++i)
        if (const int number = nmeaNumber(block.GetUInt8(subBlocksAt + i * block.GetUInt8(15))))
            numbers.push_back(number);
    return numbers;
}

std::optional<quint32> uptimeSeconds(QByteArrayView bytes)
{
    MessageBytes block = bytesOf(bytes);
    const quint32 seconds = block.GetUInt32(16);
    return block.isComplete() ? std::optional(seconds) : std::nullopt;
}

} // namespace sbf
