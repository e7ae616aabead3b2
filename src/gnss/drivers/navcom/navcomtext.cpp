#include "gnss/drivers/navcom/navcomtext.h"

#include <QRegularExpression>
#include <cmath>

namespace navcom {
namespace {

constexpr double megahertz = 1e6, kilohertz = 1e3;

QString protocolName(int code)
{
    return QStringList{"Satel 3AS", "Pacific Crest 4-FSK", "Pacific Crest GMSK", "TRIMTALK GMSK"}.value(
        code, "Unknown");
}

std::optional<double> angleAt(const Line &line, int first)
{
    const auto degrees = line.number(first), minutes = line.number(first + 1), seconds = line.number(first + 2);
    if (!degrees || !minutes || !seconds)
        return std::nullopt;
    const double size = std::abs(*degrees) + std::abs(*minutes) / 60 + std::abs(*seconds) / 3600;
    return line.field(first).startsWith('-') ? -size : size;
}

} // namespace

Line::Line(const QByteArray &line) : m_text(line.trimmed())
{
    const qsizetype nameEnd = m_text.startsWith('[') ? m_text.indexOf(']') + 1 : 0;
    m_fields << m_text.left(nameEnd);
    const QByteArrayView rest = QByteArrayView(m_text).sliced(nameEnd);
    const MessageFields fields(rest);
    for (int field = 1; field <= fields.CountFields() && !rest.isEmpty(); ++field)
        m_fields << fields.GetField(field).trimmed().toByteArray();
}

SplitAngle::SplitAngle(double angle, int decimalsOfSeconds)
{
    const qint64 aSecond = std::llround(std::pow(10, decimalsOfSeconds));
    const qint64 steps = std::llround(std::abs(angle) * 3600 * double(aSecond));
    const qint64 wholeMinutes = steps / (60 * aSecond), wholeDegrees = wholeMinutes / 60;
    degrees = std::copysign(double(wholeDegrees), angle);
    minutes = double(wholeMinutes % 60);
    seconds = double(steps % (60 * aSecond)) / double(aSecond);
}

bool readBatteries(const Line &line, G2DataHardware &hardware)
{
    if (line.count() < 10)
        return false;
    const QByteArray source = line.field(2).toUpper();
    hardware.ActivePowerSource = source == "BAT1" ? 1 : source == "BAT2" ? 2 : 0;
    if (!line.number(4))
        return true;
    hardware.PowerTexts[2] = QString::asprintf("%.1fV", *line.number(4));
    for (const auto &[battery, first] : {std::pair(0u, 5), std::pair(1u, 8)})
        if (const auto volts = line.number(first), warmth = line.number(first + 1); volts && warmth)
            hardware.PowerTexts[battery]
                = QString::asprintf("%.1fV %s %.1f°C", *volts, line.field(first + 2).constData(), *warmth);
    return true;
}

bool readStationPosition(const Line &line, G2DataPosGeod &place)
{
    const bool isOwn = line.name() == "[REFSTNPOS]";
    if (line.count() != (isOwn ? 8 : 6))
        return false;
    const auto decimal = [&](int field, char negative) {
        return line.number(field).value_or(0) * (line.field(field + 1).contains(negative) ? -1 : 1);
    };
    place.Latitude = isOwn ? angleAt(line, 2).value_or(place.Latitude) : decimal(2, 'S');
    place.Longitude = isOwn ? angleAt(line, 5).value_or(place.Longitude) : decimal(4, 'W');
    place.Height = line.number(line.count()).value_or(0);
    return true;
}

bool readRadioStatus(const Line &line, G2DataRadio &radio)
{
    if (line.count() < 10)
        return false;
    const auto number = [&](int field) { return line.number(field).value_or(0); };
    radio.Readings = {number(3) * megahertz, number(9) * kilohertz, number(2), number(5), number(4)};
    radio.ReadingCode = line.integer(6);
    radio.Label1 = QStringLiteral("Software Version");
    radio.Value1 = line.string(7).remove(u' ');
    radio.Label2 = QStringLiteral("Serial Number");
    radio.Value2 = line.string(8).remove(u' ');
    radio.StatusText = protocolName(line.integer(10)).remove(u' ');
    return true;
}

bool readRadioSettings(const Line &line, G2DataRadioConfig &radio)
{
    constexpr double widestKilohertz = 1000;
    if (!line.number(3) || !line.number(4) || !line.number(5) || !line.number(6))
        return false;
    radio.Frequency = *line.number(3) * megahertz;
    radio.Power = line.integer(4);
    radio.MinimumPower = 100;
    radio.MaximumPower = 1000;
    radio.Channels.Set(line.integer(6));
    if (const auto spacing = line.number(7); spacing && std::abs(*spacing) < widestKilohertz) {
        radio.Bandwidths.Set(int(std::lround(*spacing * kilohertz)), QString::asprintf("%g kHz", *spacing));
        radio.Protocols.Set(line.integer(8), protocolName(line.integer(8)));
    }
    return true;
}

bool readQuickStart(const Line &line, G2DataLBand &band)
{
    for (int field = 2; field <= 7; ++field)
        if (line.count() != 7 || !line.number(field))
            return false;
    band.NumberText = QString::number(line.integer(2));
    band.Subscription1Status
        = QStringList{"Idle", "Initiated", "In Progress", "Completed", "Failed:NavProx."}.value(line.integer(2));
    band.FailureValues = {*line.number(4), *line.number(3)};
    return true;
}

bool readMemory(const Line &line, const QByteArray &drive, G2DataFileList &files)
{
    const Line sizes(QByteArray(line.text()).replace(':', ','));
    if (sizes.count() != 7 || sizes.field(5).isEmpty() || (!drive.isEmpty() && sizes.field(2) + ':' != drive))
        return false;
    const auto kilobytes = [&](int field) { return sizes.field(field).left(sizes.field(field).size() - 3).toInt(); };
    files.MemoryTotal = kilobytes(5);
    files.MemoryFree = kilobytes(7);
    return true;
}

void readVersion(const Line &line, G2DataHardware &hardware)
{
    const QByteArray component = line.field(2);
    const QString version = line.string(3);
    if (version.isEmpty())
        return;
    if (component.endsWith("NAV")) {
        const qsizetype core = version.indexOf(u"CORE");
        hardware.IdentTexts[1] = core < 0 ? version : version.left(core + 6);
        hardware.IdentTexts[2] = core < 0 ? QString() : version.mid(core + 8);
    }
    size_t index = 3;
    for (const char *name : {"BOOT1", "BOOT2", "PIOBOOT", "PIOAPP", "BLUETOOTH"}) {
        if (component.endsWith(name))
            hardware.IdentTexts[index] = version;
        ++index;
    }
}

bool readOptions(const Line &line, G2DataHardware &hardware)
{
    const auto has = [&](const char *option) { return line.text().contains(QByteArray(option) + ": 1"); };
    const auto state = [&](const char *option) { return QString(has(option) ? "Enabled" : "Disabled"); };
    const auto word = [&](const char *option, const char *text) { return QString(has(option) ? text : ""); };
    const auto rate = [&](QByteArrayView option) {
        const qsizetype at = line.text().indexOf(option);
        return at < 0 ? 0 : MessageFields(line.text().mid(at + option.size()).trimmed()).GetFieldInt(1).value_or(0);
    };
    hardware.ExtraTexts = {
        word("OPTION_L1", "L1") + word("OPTION_L2", " L2") + word("OPTION_L2C", " L2C") + word("OPTION_L5", " L5"),
        QString(has("OPTION_G1") ? "G1" : "n/a") + word("OPTION_G2", " G2"), "n/a", state("OPTION_SF"),
        state("STARFIREOVERIP"), QString::asprintf("%dHz / %dHz", rate("OPTION_DATARATE:"), rate("OPTION_NAVRATE:")),
        state("OPTION_ONEPPSEVENTLATCH"), state("OPTION_SBAS"), state("OPTION_RTK_BASE"),
        state("OPTION_RTK_ROVER") + " / " + state("OPTION_RTK_EXTEND"), state("OPTION_NRTK")};
    return has("OPTION_G1") || has("OPTION_G2");
}

Reply readDirectory(const Line &line, G2DataFileList &files)
{
    static const QRegularExpression entry(
        QStringLiteral(R"(^(?:\[FSDIR\])?\s*(\d+)/(\d+)/(\d+)\s+(\d+):(\d+):(\d+)\s+(\d+)\s+(\S{1,200}))"));
    const QByteArray text = line.rest();
    if (const QRegularExpressionMatch match = entry.match(QString::fromLatin1(text)); match.hasMatch()) {
        const auto number = [&](int group) { return match.captured(group).toInt(); };
        const QDateTime date({number(3), number(1), number(2)}, {number(4), number(5), number(6)}, Qt::UTC);
        if (number(1) > 0 && number(2) > 0)
            files.AddFile({match.captured(8), date, int(match.captured(7).toLongLong() / 1024)});
    } else if (text.contains("DIR(S)")) {
        files.SetCurrentFile(files.List.empty() ? QString() : files.List.back().Name);
        return Reply::Accepted;
    } else if (text.contains("VOLUME SERIAL NUMBER")) {
        files.SetCurrentFile({});
    } else if (text.contains("DRIVE NOT SELECTED")) {
        files.SetCurrentFile({});
        return Reply::Refused;
    }
    return Reply::None;
}

} // namespace navcom
