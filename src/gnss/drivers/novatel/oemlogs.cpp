// Splits logs into their parts, and parses the logs about positions.
#include "gnss/drivers/novatel/oemlogs.h"

#include <cmath>

namespace oem {
namespace {

enum LogId { BestPosition = 42, Dilutions = 174, ReferenceStation = 175, Baseline = 686 };
constexpr int checkSize = 4;
constexpr int fewestSatellites = 4;

constexpr struct {
    quint32 code;
    const char *name;
    int solution;
} positionTypes[] = {{1, "FIXEDPOS", SOLUTION_AUTONOMOUS}, {16, "SINGLE", SOLUTION_AUTONOMOUS},
    {17, "PSRDIFF", SOLUTION_DGPS}, {18, "WAAS", SOLUTION_SBAS}, {20, "OMNISTAR", SOLUTION_SERVICE2},
    {32, "L1_FLOAT", SOLUTION_FLOAT}, {33, "IONOFREE_FLOAT", SOLUTION_FLOAT}, {34, "NARROW_FLOAT", SOLUTION_FLOAT},
    {48, "L1_INT", SOLUTION_FIXED}, {49, "WIDE_INT", SOLUTION_FIXED}, {50, "NARROW_INT", SOLUTION_FIXED},
    {64, "OMNISTAR_HP", SOLUTION_SERVICE3}, {65, "OMNISTAR_XP", SOLUTION_SERVICE3}, {66, "CDGPS", SOLUTION_CDGPS}};

template <class IsIt> int solutionOf(bool isComputed, int satellites, IsIt isIt)
{
    const auto *type = std::ranges::find_if(positionTypes, isIt);
    const bool counts = isComputed && satellites >= fewestSatellites && type != std::end(positionTypes);
    return counts ? type->solution : SOLUTION_NONE;
}

double ageOf(double seconds) { return seconds == 0 ? noCorrections : seconds; }

void takeDilutions(double position, double horizontal, G2DataSatelliteList &satellites)
{
    constexpr double notComputed = 9999;
    const bool isKnown = position != notComputed && std::isfinite(position + horizontal);
    satellites.PDOP = isKnown ? position : 0;
    satellites.HDOP = isKnown ? horizontal : 0;
    satellites.VDOP = isKnown ? std::sqrt(std::max(0.0, position * position - horizontal * horizontal)) : 0;
}

/// `numbers` are X, Y, Z and their deviations.
void takeBaseline(const std::array<double, 6> &numbers, G2DataPosition &position)
{
    position.VectorCovariance = {};
    for (size_t i = 0; i < 3; ++i) {
        position.Vector[i] = numbers[i];
        position.VectorCovariance[4 * i] = numbers[3 + i] * numbers[3 + i];
    }
}

/// Stores the station from which a position was measured. The position of another station is unknown until it is
/// reported.
void takeStation(const QString &station, int solution, G2DataCorrection &correction)
{
    bool isNumber = false, wasNumber = false;
    const int number = station.toInt(&isNumber), before = correction.ReferenceId.toInt(&wasNumber);
    const bool isSame = isNumber && wasNumber ? number == before : station == correction.ReferenceId;
    if (isSame || station.isEmpty() || !(solution & (SOLUTION_DGPS | SOLUTION_FLOAT | SOLUTION_FIXED)))
        return;
    correction.ReferenceId = station;
    correction.ReferencePosition = {};
}

std::optional<ReportedPosition> readPosition(const BinaryLog &log, G2Data &data)
{
    constexpr quint32 computed = 0, integrityWarning = 13;
    MessageBytes bytes(log.data, false);
    const int satellites = bytes.GetUInt8(65);
    if (!bytes.isComplete())
        return std::nullopt;
    data.Satellites.SatellitesUsed = satellites;
    const quint32 status = bytes.GetUInt32(0), code = bytes.GetUInt32(4);
    const int solution = solutionOf(status == computed || status == integrityWarning, satellites,
        [code](const auto &type) { return type.code == code; });
    takeStation(bytes.GetString(52, 4), solution, data.Correction);
    return ReportedPosition{
        .geodetic = {bytes.GetFloat64(8), bytes.GetFloat64(16), bytes.GetFloat64(24) + bytes.GetFloat32(32),
            bytes.GetFloat32(40), bytes.GetFloat32(44), bytes.GetFloat32(48)},
        .solution = solution,
        .time = log.time,
        .correctionAge = ageOf(bytes.GetFloat32(56))};
}

std::optional<ReportedPosition> readPosition(const TextLog &log, const MessageFields &fields, G2Data &data)
{
    if (fields.CountFields() != 23)
        return std::nullopt;
    const auto number = [&](int field) { return fields.GetFieldDouble(field).value_or(std::nan("")); };
    const QByteArrayView status = fields.GetField(2), name = fields.GetField(3);
    data.Satellites.SatellitesUsed = fields.GetFieldInt(16).value_or(0);
    ReportedPosition position;
    position.geodetic = {number(4), number(5), number(6) + number(7), number(9), number(10), number(11)};
    position.solution = solutionOf(status == "SOL_COMPUTED" || status == "INTEGRITY_WARNING",
        data.Satellites.SatellitesUsed, [name](const auto &type) { return name == QByteArrayView(type.name); });
    takeStation(QString::fromLatin1(fields.GetField(12)).remove(u'"'), position.solution, data.Correction);
    position.correctionAge = ageOf(number(13));
    if (log.time)
        position.time = *log.time;
    return position;
}

void readReferenceStation(MessageBytes bytes, G2DataCorrection &correction)
{
    const QString station = bytes.GetString(36, 8);
    if (!bytes.isComplete() || bytes.GetUInt32(0) & 1)
        return;
    takeReferencePosition(bytes.GetFloat64(4), bytes.GetFloat64(12), bytes.GetFloat64(20), correction);
    correction.CorrectionType = QStringList{"RTCM", "RTCA", "CMR", "RTCM3"}.value(bytes.GetUInt32(32) - 1LL, "No Data");
    correction.ReferenceId = station;
}

} // namespace

QByteArray withoutPrompt(const QByteArray &message)
{
    QByteArray line = message.trimmed();
    while (line.startsWith('[') && line.contains(']'))
        line.remove(0, line.indexOf(']') + 1);
    return line.startsWith("<OK[") ? line.left(3) : line;
}

QByteArray promptingPort(const QByteArray &message)
{
    const QByteArray line = message.trimmed();
    const qsizetype end = line.indexOf(']');
    return line.startsWith('[') && end > 0 ? line.mid(1, end - 1).toLower() : QByteArray();
}

std::optional<BinaryLog> binaryLog(QByteArrayView message)
{
    MessageBytes bytes(message, false);
    const int header = bytes.GetUInt8(3), length = bytes.GetUInt16(8);
    const GpsTime time{bytes.GetUInt16(14), bytes.GetUInt32(16) / 1000};
    if (!bytes.isComplete() || message.size() != header + length + checkSize || messageCrc32(message) != 0)
        return std::nullopt;
    return BinaryLog{bytes.GetUInt16(4), time, message.sliced(header, length)};
}

std::optional<TextLog> textLog(const QByteArray &line)
{
    const qsizetype comma = line.indexOf(','), semicolon = line.indexOf(';');
    if (line.size() <= 30 || line[line.size() - 9] != '*' || comma < 1 || semicolon < comma
        || !ValidateMessageChecksum(line))
        return std::nullopt;
    const MessageFields header(QByteArrayView(line).first(semicolon));
    TextLog log{
        line.mid(1, comma - 1), header.GetFieldInt(3).value_or(0), {}, line.left(comma + 1) + line.mid(semicolon + 1)};
    if (const auto week = header.GetFieldInt(6), seconds = header.GetFieldInt(7); week && seconds)
        log.time = GpsTime{*week & 0xFFFF, quint32(*seconds)};
    return log;
}

std::optional<ReportedPosition> readSolution(const BinaryLog &log, G2Data &data)
{
    MessageBytes bytes(log.data, false);
    if (log.id == BestPosition)
        return readPosition(log, data);
    if (log.id == Dilutions && log.data.size() >= 12)
        takeDilutions(bytes.GetFloat32(4), bytes.GetFloat32(8), data.Satellites);
    else if (log.id == Baseline && log.data.size() >= 44)
        takeBaseline({bytes.GetFloat64(8), bytes.GetFloat64(16), bytes.GetFloat64(24), bytes.GetFloat32(32),
                         bytes.GetFloat32(36), bytes.GetFloat32(40)},
            data.Position);
    else if (log.id == ReferenceStation)
        readReferenceStation(bytes, data.Correction);
    return std::nullopt;
}

std::optional<ReportedPosition> readSolution(const TextLog &log, G2Data &data)
{
    const MessageFields fields(log.text);
    const auto number = [&](int field) { return fields.GetFieldDouble(field).value_or(0); };
    if (log.name == "BESTPOSA")
        return readPosition(log, fields, data);
    if (log.name == "PSRDOPA" && fields.CountFields() >= 8 && fields.GetFieldDouble(3) && fields.GetFieldDouble(4)) {
        takeDilutions(number(3), number(4), data.Satellites);
    } else if (log.name == "BSLNXYZA") {
        takeBaseline({number(4), number(5), number(6), number(7), number(8), number(9)}, data.Position);
    } else if (log.name == "REFSTATIONA") {
        takeReferencePosition(number(3), number(4), number(5), data.Correction);
        data.Correction.CorrectionType = QString::fromLatin1(fields.GetField(7));
        data.Correction.ReferenceId = QString::fromLatin1(fields.GetField(8)).remove(u'"');
    }
    return std::nullopt;
}

} // namespace oem
