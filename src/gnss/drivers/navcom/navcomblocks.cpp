// Frames, and the blocks about solutions and satellites.
#include "gnss/drivers/navcom/navcomblocks.h"

#include "gnss/drivers/altus/sbfblock.h"
#include <cmath>

namespace navcom {
namespace {

constexpr int headerSize = 9, trailerSize = 5;
constexpr int firstGlonass = 38, lastGlonass = 61, firstSbas = 120;
constexpr double degree = M_PI / 180;

bool hasSolution(int status) { return status & 0b101; }

template <size_t count> QString wordOf(const char *const (&words)[count], int index, const char *other)
{
    return QString::fromLatin1(index >= 0 && size_t(index) < count ? words[index] : other);
}

std::vector<int> usedSatellites(MessageBytes &bytes)
{
    constexpr int firstNumbers[] = {1, firstGlonass, 0, 0, firstSbas}; // 0: a system whose numbers are not known
    std::vector<int> used;
    for (int system = 0, at = 50; system < std::ssize(firstNumbers); ++system) {
        if (!(bytes.GetUInt8(49) >> system & 1))
            continue;
        const quint32 mask = bytes.GetUInt32(std::exchange(at, at + 8));
        for (int bit = 0; bit < 32 && firstNumbers[system]; ++bit)
            if (mask >> bit & 1)
                used.push_back(firstNumbers[system] + bit);
    }
    return used;
}

void readMode(int mode, int source, Solution &solution, G2DataCorrection &correction)
{
    static constexpr const char *codeSources[] = {"(DGPS) WAAS", "(DGPS) WAAS Test", "(DGPS) StarfireGPS",
        "(DGPS) RTCM1", "(DGPS) RTCM9", "(DGPS) EGNOS", "(DGPS) MSAS", "(DGPS) GAGAN", "(DGPS)StarFireGNSS"};
    static constexpr const char *formats[] = {"Proprietary 5B", "Proprietary 5E", "RTCM18/19", "RTCM20/21", "CMR",
        "CMR+", "RTCM3 L1-Compact", "RTCM3 L1-Full", "RTCM3 Dual-Compact", "RTCM3 Dual-Full", "RTCM3.1"};
    const auto take = [&](int type, const QString &text) {
        solution.position.solution = type;
        correction.CorrectionType = text;
    };
    solution.isStarFire = mode == 2 || (mode == 1 && (source == 2 || source == 8));
    const bool isFromStation = source == 3 || source == 4 || source > 8;
    if (mode == 0)
        take(SOLUTION_AUTONOMOUS, QStringLiteral("None"));
    else if (mode == 1)
        take(source == 2        ? SOLUTION_SERVICE1
                : isFromStation ? SOLUTION_DGPS
                                : SOLUTION_SBAS,
            wordOf(codeSources, source, "(DGPS) Unknown"));
    else if (mode == 2)
        take(SOLUTION_PRECISE1, QStringLiteral("StarFire Dual"));
    else if (mode == 4)
        take(SOLUTION_PRECISE3, QStringLiteral("StarFire RTK-X"));
    else if (mode <= 7)
        take(mode == 3 ? SOLUTION_FLOAT : SOLUTION_FIXED, wordOf(formats, source, "Unknown"));
    else
        take(SOLUTION_NONE, QStringLiteral("Unknown"));
}

QString failureText(int code)
{
    static constexpr const char *failures[] = {"Not 3D", "Too few measurements for navigation initialization",
        "Initialization failed", "Nav initialization completing", "Too few measurements for navigation",
        "Navigation PDOP too high", "No velocity solution", "Navigation update too large",
        "Export height/velocity limits exceeded", "Available nav modes disabled or not authorized"};
    return wordOf(failures, code - 1, "Unknown Nav Failure");
}

void readDilutionsAndVelocity(MessageBytes &bytes, G2Data &data)
{
    const int north = bytes.GetUInt8(23), east = bytes.GetUInt8(24), up = bytes.GetUInt8(25);
    const double unit = (north & east & up) == 0xFF ? 0 : 0.1;
    data.Satellites.HDOP = std::hypot(north, east) * unit;
    data.Satellites.VDOP = up * unit;
    data.Satellites.PDOP = std::hypot(data.Satellites.HDOP, data.Satellites.VDOP);
    const auto velocity = [&](int at) { return (bytes.GetInt32(at - 1) >> 8) / 1024.0; }; // 24 bits
    data.Position.Speed = std::hypot(velocity(26), velocity(29));
    data.Position.Course = std::fmod(std::atan2(velocity(29), velocity(26)) / degree + 360, 360);
}

/// Returns the index of a signal in a satellite's SNR values: L1, L2, L2C, L5, G1, G2.
std::optional<size_t> snrIndex(int kind)
{
    static const QList<int> kinds[] = {{0, 3, 11, 13, 15, 17}, {1, 4, 12, 14, 16}, {5, 6}, {2, 7, 8}, {26}, {27}};
    for (size_t index = 0; index < std::size(kinds); ++index)
        if (kinds[index].contains(kind))
            return index;
    return std::nullopt;
}

std::optional<int> stationOf(MessageBytes &bytes)
{
    const auto byte = [&](int at) { return bytes.GetUInt8(at); };
    switch (byte(0)) {
    case 0x10:
        return bytes.GetUInt16(12) & 0x3FF;
    case 0x40:
        return byte(2) & 0x4C ? std::optional((byte(2) & 3) << 8 | byte(3)) : std::nullopt;
    case 0x50:
        return bytes.GetUInt16(4) & 0x3FF;
    case 0x60:
        return byte(2) == 0x93 ? std::optional(byte(4) & 0x1F) : std::nullopt;
    case 0x70: {
        const int message = byte(4) << 4 | byte(5) >> 4; // number of the RTCM 3 message
        if ((message >= 1003 && message <= 1008) || message == 1011 || message == 1012 || message == 1033)
            return (byte(5) & 0x0F) << 8 | byte(6);
        return message == 1017 ? std::optional(byte(10) << 4 | byte(11) >> 4) : std::nullopt;
    }
    case 0x90:
        return bytes.GetUInt16(6) & 0x3FF;
    }
    return std::nullopt;
}

} // namespace

bool isBlock(QByteArrayView frame)
{
    const qsizetype bracket = frame.indexOf(']');
    return frame.size() > 10 && frame.startsWith('[') && bracket > 0 && frame[bracket - 1] == 'B';
}

std::optional<Block> blockOf(QByteArrayView frame)
{
    const qsizetype start = frame.indexOf(']') + 1;
    MessageBytes bytes(frame.sliced(start), false);
    const int length = bytes.GetUInt16(0);
    if (start < 2 || length < headerSize || frame.size() != start + length + trailerSize)
        return std::nullopt;
    bool isHex = false;
    if (frame.last(4).toUShort(&isHex, 16) != sbf::crc16(frame.sliced(start, length)) || !isHex)
        return std::nullopt;
    return Block{frame.sliced(1, start - 2), {bytes.GetUInt16(2), quint32((bytes.GetUInt32(4) + 500LL) / 1000)},
        bytes.GetUInt8(8), frame.sliced(start + headerSize, length - headerSize)};
}

QByteArray correctionPackets(QByteArrayView corrections, PacketContents contents)
{
    constexpr qsizetype longest = 480, header = 11;
    QByteArray packets;
    for (qsizetype at = 0; at < corrections.size(); at += longest) {
        QByteArray body(header, '\0');
        for (const char byte : corrections.sliced(at, std::min(longest, corrections.size() - at)))
            body += char(byte ^ 0x55);
        qToLittleEndian(quint16(body.size()), body.data());
        qToLittleEndian(quint16(~body.size()), body.data() + 2);
        body[9] = char(contents);
        packets += "[PACKB]" + body + QString::asprintf("*%04X\r\n", sbf::crc16(body)).toLatin1();
    }
    return packets;
}

std::optional<Solution> readSolution(const Block &block, G2Data &data)
{
    constexpr int validTime = 3, fewestSatellites = 4;
    MessageBytes bytes(block.data, false);
    Solution solution;
    solution.usedSatellites = usedSatellites(bytes);
    if (!bytes.isComplete())
        return std::nullopt;
    ReportedPosition &position = solution.position;
    const auto angle = [&](int at, int sixteenths) { return (bytes.GetInt32(at) + sixteenths / 16.0) / 2048 / 3600; };
    const auto sigma = [&](int at) { return bytes.GetUInt16(at) / 1024.0; };
    position.geodetic = {angle(1, bytes.GetUInt8(9) >> 4), angle(5, bytes.GetUInt8(9) & 0x0F),
        bytes.GetInt32(10) * 0.001, sigma(17), sigma(19), sigma(21)};
    if ((block.timeStatus & 0x0F) >= validTime)
        position.time = block.time;
    position.correctionAge = bytes.GetUInt16(37) ? bytes.GetUInt16(37) * 0.1 : noCorrections;
    readDilutionsAndVelocity(bytes, data);
    data.Satellites.FigureOfMerit = bytes.GetUInt8(41);
    data.Satellites.SatellitesUsed = int(solution.usedSatellites.size());
    if (hasSolution(bytes.GetUInt8(0))) {
        data.Correction.StatusText = QStringLiteral("3D Solution");
        data.Position.ReceiverSolutionCode = bytes.GetUInt8(36) >> 4;
        readMode(bytes.GetUInt8(36) >> 4, bytes.GetUInt8(36) & 0x0F, solution, data.Correction);
    } else {
        data.Correction.StatusText = failureText(bytes.GetUInt8(42));
    }
    if (data.Satellites.SatellitesUsed < fewestSatellites)
        position.solution = SOLUTION_NONE;
    return solution;
}

void readChannels(const Block &block, const std::vector<int> &used, G2DataSatelliteList &satellites)
{
    constexpr int tracked = 40, measured = 80, nmeaGlonass = 65;
    MessageBytes bytes(block.data, false);
    satellites.RemoveAll();
    for (int channel = 0, at = 0; channel < (block.timeStatus & 0x3F); ++channel) {
        const int number = bytes.GetUInt8(at), signalCount = bytes.GetUInt8(at + 1) & 0x1F,
                  sky = bytes.GetUInt16(at + 2);
        const bool isGlonass = number >= firstGlonass && number <= lastGlonass;
        G2DataSatellite satellite{.Number = isGlonass ? number - firstGlonass + nmeaGlonass : number,
            .Azimuth = sky >> 7,
            .Elevation = sky & 0x7F,
            .Used = std::ranges::count(used, number) > 0};
        bool isTracked = false;
        at += 4;
        for (int signal = 0; signal < signalCount; ++signal, at += 6) {
            isTracked |= bytes.GetUInt8(at + 2) >= tracked;
            if (const auto index = snrIndex(bytes.GetUInt8(at + 1) >> 2 & 0x1F);
                index && bytes.GetUInt8(at + 2) >= measured)
                satellite.SNR[*index] = bytes.GetUInt8(at + 3) * 0.25;
        }
        if (bytes.isComplete() && isTracked && sky != 0 && (isGlonass || (number >= 1 && number <= 32)))
            satellites.AddSatellite(satellite);
    }
    satellites.AssignSystemsByNumber();
    satellites.SortBySystemAndPrn();
}

void readBaseline(const Block &block, G2DataPosition &position)
{
    MessageBytes bytes(block.data, false);
    const auto metres
        = [&](int endsBefore) { return bytes.GetInt32(int(block.data.size()) - endsBefore - 4) / 2048.0; };
    const double east = metres(14), north = metres(10), up = metres(6);
    position.Vector = {};
    if (!hasSolution(bytes.GetUInt8(0)) || !bytes.isComplete())
        return;
    const double phi = position.Geodetic.Latitude * degree, lambda = position.Geodetic.Longitude * degree;
    const double outward = std::cos(phi) * up - std::sin(phi) * north;
    position.Vector = {outward * std::cos(lambda) - east * std::sin(lambda),
        outward * std::sin(lambda) + east * std::cos(lambda), std::cos(phi) * north + std::sin(phi) * up};
}

void readCorrectionEcho(const Block &block, G2DataCorrection &correction)
{
    MessageBytes bytes(block.data, false);
    ++correction.ReceivedCount;
    if (const std::optional<int> station = stationOf(bytes); station && bytes.isComplete())
        correction.ReferenceId = QString::number(*station);
}

} // namespace navcom
