#include "gnss/drivers/leica/leicareplies.h"

#include "gnss/drivers/common/sentences.h"
#include <QMap>
#include <bit>
#include <cmath>

using leica::Generation;

namespace {

constexpr double knot = 1852.0 / 3600;

std::optional<double> readAngle(const MessageFields &fields, int field, double largest)
{
    const std::optional<double> number = fields.GetFieldDouble(field);
    if (!number)
        return std::nullopt;
    const double minutes = std::fmod(*number, 100), degrees = (*number - minutes) / 100 + minutes / 60;
    return std::abs(minutes) <= 60 && std::abs(degrees) <= largest ? std::optional(degrees) : std::nullopt;
}

int solutionOf(int code, Generation generation)
{
    switch (code) {
    case 1:
    case 253:
        return SOLUTION_DGPS;
    case 2:
    case 254:
        return SOLUTION_FIXED;
    case 3:
    case 255:
        return SOLUTION_AUTONOMOUS;
    case 5:
    case 252:
        return generation == Generation::Second ? SOLUTION_PRECISE3 : SOLUTION_NONE;
    }
    return SOLUTION_NONE;
}

int systemOf(int number, Generation generation)
{
    if (number >= 65 && number <= 96)
        return SYSTEM_GLONASS;
    if (generation == Generation::First || number < 140 || number > 227)
        return SYSTEM_GPS;
    return number <= 190 ? SYSTEM_GALILEO : SYSTEM_BDS;
}

const char *formatName(int code, Generation generation)
{
    const bool isSecond = generation == Generation::Second;
    if (code >= 0 && code <= 4)
        return "Leica";
    if (code >= 16 && code <= 21)
        return isSecond && code >= 19 ? "CMR+" : "CMR";
    if (code >= 5 && code <= 23)
        return "RTCM";
    return isSecond && code == 24 ? "Leica 4G" : "Unknown";
}

QString typeName(int code)
{
    static const QStringList numbered{"SR510", "SR520", "SR530", "SR540", "GS50", "RS500", "MC500", "GS50+", "GX1210",
        "GX1220", "GX1230", "GRX1200", "GRX1200 Pro", "GRX1200 Lite", "MNS1210", "MNS1230", "RX1250", "GTX1230", "AGRS",
        "RX1250X", "GX1230 GG", "GRX1200 GG Pro", "MNS1200 GG", "MNS1230 MPC", "RX900", "ZGP800C", "GX1220 GG",
        "MNS1230 GG MPC", "RX1250T", "RX1250GC", "RX1250XC", "RX1250TC", "RX900C", "RX900CS", "RX900CSC", "MNS1250GG",
        "MCP950C", "MNS1250GGBase", "GX1230+ GNSS", "GRX1200+ GNSS", "MNS1230+ GNSS", "GX1220+ GNSS", "MNS1250+ GNSS",
        "GX1210+", "GX1220+", "GX1230+", "GRX1200+"};
    static const QMap<int, QString> later{
        {50, "GS10"}, {51, "GS15"}, {53, "GR10"}, {55, "GMX902GG"}, {56, "GMX902GNSS"}, {58, "GS14"}, {59, "Zenith25"}};
    return numbered.value(code, later.value(code, "Unknown"));
}

G2DataNTRIPMountpoint readMountpoint(const MessageFields &fields)
{
    G2DataNTRIPMountpoint entry;
    const std::pair<int, QString &> texts[]
        = {{4, entry.Mountpoint}, {5, entry.Identifier}, {6, entry.Format}, {7, entry.FormatDetails},
            {8, entry.Authentication}, {10, entry.Fee}, {12, entry.NavSystem}, {13, entry.Network}, {14, entry.Country},
            {18, entry.Generator}, {19, entry.Compression}, {20, entry.Bitrate}, {21, entry.Misc}};
    for (const auto &[field, text] : texts)
        takeField(fields, field, text);
    takeField(fields, 9, entry.Nmea);
    takeField(fields, 11, entry.Carrier);
    takeField(fields, 15, entry.Latitude);
    takeField(fields, 16, entry.Longitude);
    takeField(fields, 17, entry.Solution);
    entry.ClassifyFormat();
    return entry;
}

QByteArrayView withoutCheckValue(QByteArrayView line)
{
    return line.size() > 3 && line[line.size() - 3] == '*' ? line.chopped(3) : line;
}

int wholeNumber(double value) { return int(std::clamp(value, 0.0, 2e9)); }

} // namespace

QDateTime leica::ParseDateTime(QByteArrayView date, QByteArrayView time)
{
    if (date.size() != 6 || time.size() < 6)
        return {};
    const auto pair = [](QByteArrayView digits, int at) { return (digits[at] - '0') * 10 + digits[at + 1] - '0'; };
    const QTime ofDay(pair(time, 0), pair(time, 2), pair(time, 4));
    const QDate day(2000 + pair(date, 4), pair(date, 2), pair(date, 0));
    return ofDay.isValid() ? QDateTime(day, ofDay, Qt::UTC) : QDateTime();
}

QByteArray leica::FormatDegreesMinutes(double degrees)
{
    // Rounded first, so that the minutes never become 60.
    const double minutes = std::round(std::abs(degrees) * 60e10) / 1e10;
    return (degrees < 0 ? "-" : "") + QByteArray::number(std::floor(minutes / 60), 'f', 0)
        + QByteArray::number(std::fmod(minutes, 60), 'f', 10).rightJustified(13, '0');
}

QString leica::FormatPowerText(int charge)
{
    if (charge < 0 || charge > 10)
        return charge == -1 ? QStringLiteral("None") : QStringLiteral("Error");
    return QString::number(charge * 10) + u'%';
}

std::optional<G2DataPosGeod> leica::readPlace(const MessageFields &fields, int first)
{
    const auto latitude = readAngle(fields, first, 90), longitude = readAngle(fields, first + 1, 180),
               height = fields.GetFieldDouble(first + 2);
    if (!latitude || !longitude || !height)
        return std::nullopt;
    return G2DataPosGeod{*latitude, *longitude, *height};
}

void leica::forEachEntry(
    QByteArrayView line, int first, int size, int count, const std::function<void(const MessageFields &)> &take)
{
    line = withoutCheckValue(line);
    MessageFields fields(line);
    for (int start = first; count > 0 && fields.CountFields() >= start + size - 1; start = size + 1, --count) {
        line = QByteArrayView(fields.GetField(start).data(), line.end());
        fields = MessageFields(line);
        take(fields);
    }
}

ReportedPosition leica::readPosition(const MessageFields &fields, Generation generation, G2Data &data)
{
    ReportedPosition position;
    if (const QDateTime time = ParseDateTime(fields.GetField(4), fields.GetField(3)); time.isValid())
        position.time = time;
    position.solution = solutionOf(fields.GetFieldInt(8).value_or(0), generation);
    position.correctionAge = data.Correction.CorrectionAge;
    position.geodetic = readPlace(fields, 13).value_or(G2DataPosGeod{.Height = NAN});
    const G2DataPosGeod &last = data.Position.Geodetic;
    position.geodetic.SigmaLatitude = fields.GetFieldDouble(16).value_or(last.SigmaLatitude);
    position.geodetic.SigmaLongitude = fields.GetFieldDouble(17).value_or(last.SigmaLongitude);
    position.geodetic.SigmaHeight = fields.GetFieldDouble(18).value_or(last.SigmaHeight);
    takeField(fields, 19, data.Position.Speed, knot);
    takeField(fields, 20, data.Position.Course);
    G2DataSatelliteList &satellites = data.Satellites;
    takeField(fields, 21, satellites.HDOP);
    takeField(fields, 22, satellites.VDOP);
    satellites.PDOP = std::hypot(satellites.HDOP, satellites.VDOP);
    takeField(fields, 26, satellites.SatellitesUsed);
    return position;
}

void leica::readSatellites(QByteArrayView line, int count, Generation generation, G2DataSatelliteList &satellites)
{
    constexpr int usedState = 7;
    satellites.RemoveAll();
    satellites.SignalMask = 0;
    forEachEntry(line, 6, 4, count, [&](const MessageFields &entry) {
        const auto number = [&entry](int field) { return entry.GetFieldInt(field).value_or(0); };
        satellites.AddSatellite({.Number = number(1),
            .Azimuth = number(2),
            .Elevation = number(3),
            .Used = number(4) == usedState,
            .System = systemOf(number(1), generation)});
    });
}

void leica::readLinkData(const MessageFields &fields, Generation generation, G2DataCorrection &correction)
{
    if (fields.GetFieldInt(3).value_or(0) <= 0) {
        correction.CorrectionAge = noCorrections;
        correction.CorrectionType.clear();
        return;
    }
    takeField(fields, 6, correction.CorrectionAge, 0.001);
    if (const auto quality = fields.GetFieldInt(7))
        correction.LinkQuality = *quality / 100;
    if (const auto format = fields.GetFieldInt(9); format && fields.GetFieldInt(8).value_or(0) > 0)
        correction.CorrectionType = QString::fromLatin1(formatName(*format, generation));
}

int leica::readInformation(QByteArrayView line, G2DataHardware &hardware)
{
    constexpr int versions = 5, glonassOption = 12, bdsOption = 22, firstOf1200Series = 8, bootComponent = 2;
    const MessageFields fields(line);
    const int type = fields.GetFieldInt(3).value_or(-1), kind = fields.GetFieldInt(5).value_or(0);
    hardware.IdentTexts[0] = typeName(type);
    takeField(fields, 4, hardware.IdentTexts[1]);
    if (kind != versions)
        return fields.GetFieldInt(7) != 1 ? 0
            : kind == glonassOption       ? SYSTEM_GLONASS
            : kind == bdsOption           ? SYSTEM_BDS
                                          : 0;
    forEachEntry(line, 7, 3, fields.GetFieldInt(6).value_or(0), [&](const MessageFields &entry) {
        const int component = entry.GetFieldInt(1).value_or(-1);
        int major = entry.GetFieldInt(2).value_or(0), minor = entry.GetFieldInt(3).value_or(0);
        if (type >= firstOf1200Series || component == bootComponent)
            std::swap(major, minor);
        if (component >= 0 && component <= bootComponent)
            hardware.IdentTexts[size_t(2 + component)] = QString::asprintf("%d.%02d", major, minor);
    });
    return 0;
}

void leica::readMountpoints(QByteArrayView line, G2DataNTRIPSourcetable &table)
{
    const MessageFields fields(withoutCheckValue(line));
    if (fields.GetField(3) == "104")
        return table.UpdateMountpoint(readMountpoint(fields));
    table.RemoveAll();
    forEachEntry(line, 5, 1, fields.GetFieldInt(4).value_or(0), [&](const MessageFields &name) {
        G2DataNTRIPMountpoint entry;
        takeField(name, 1, entry.Mountpoint);
        table.AddMountpoint(entry);
    });
}

void leica::takeMemory(const MessageFields &fields, int totalField, int usedField, G2DataFileList &files)
{
    const auto total = fields.GetFieldDouble(totalField), used = fields.GetFieldDouble(usedField);
    if (!total || !used)
        return;
    files.MemoryTotal = wholeNumber(*total);
    files.MemoryFree = wholeNumber(*total - *used);
}

bool leica::readMemory(const MessageFields &fields, Generation generation, G2DataFileList &files)
{
    // Each bit stands for a memory, which has two fields in the reply.
    const unsigned memories = unsigned(fields.GetFieldInt(3).value_or(0));
    const unsigned card = generation == Generation::First ? 4 : 16;
    files.MemoryTotal = files.MemoryFree = std::nullopt;
    if (!(memories & card))
        return false;
    const int totalField = 2 * std::popcount(memories & (card - 1)) + 4;
    takeMemory(fields, totalField, totalField + 1, files);
    return true;
}

void leica::readDirectory(QByteArrayView line, Generation generation, G2DataFileList &files)
{
    const bool isFirst = generation == Generation::First;
    const int count = MessageFields(line).GetFieldInt(4).value_or(0);
    forEachEntry(line, 5, isFirst ? 11 : 5, count, [&](const MessageFields &entry) {
        const QString name = QString::fromLatin1(entry.GetField(2));
        const QDateTime date = ParseDateTime(entry.GetField(5), entry.GetField(4));
        const std::optional<double> bytes = entry.GetFieldDouble(3);
        const int size = wholeNumber(bytes.value_or(0) / 1000);
        if (isFirst)
            files.AddFile({name.section(u'.', 0, 0), date.isValid() ? date : gpsTimeOrigin, size,
                entry.GetFieldInt(6).value_or(0)});
        else if ((entry.GetField(1) == "104" || entry.GetField(1) == "126") && !name.isEmpty() && bytes
            && date.isValid())
            files.AddFile({name, date, size});
    });
}

bool leica::readChannels(const MessageFields &fields, G2DataRadioConfig &radio)
{
    constexpr struct {
        const char *name;
        int first, last;
    } radios[] = {{"|Pac Crest PDL", 0, 15}, {"|Microhard nL400", 0, 15}, {"|Pac Crest ADL", 1, 32},
        {"|Satel TR1(SLR5)", 0, 19}, {"|Satel OEM20", 0, 19}, {"|Satel OEM22", 0, 19}};
    const std::optional<int> current = fields.GetFieldInt(6);
    if (fields.GetFieldInt(5) != 1 || !current)
        return false;
    radio.RemoveAllChannels();
    for (const auto &known : radios) {
        if (!fields.GetField(4).contains(known.name))
            continue;
        for (int channel = known.first; channel <= known.last; ++channel)
            radio.AddChannel(channel, QString::number(channel), 0, channel == *current);
        return true;
    }
    return false;
}
