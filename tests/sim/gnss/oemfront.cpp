#include "oemfront.h"

#include "nmeasource.h"
#include <QRegularExpression>

namespace {

const QByteArray accepted = "\r\n<OK\r\n[COM1]";
const QMap<QByteArray, WorldFormat> protocols{
    {"rtcm", WorldFormat::Rtcm2}, {"rtcmv3", WorldFormat::Rtcm3}, {"cmr", WorldFormat::Cmr}};

/// Commands whose effect the simulated world does not show.
const QByteArrayList harmless = QByteArray(
    "assignlband com datum dgpstimeout dynamics ecutoff gloecutoff group groupantheight groupantsn groupecutoff "
    "grouplog "
    "groupmode groupposave groupsitename hpseed hpstaticinit magvar nmeatalker posave psrdiffsource reset rtkantenna "
    "rtkbaseline rtkcommand rtkdynamics rtkelevmask rtknetwork rtksolution rtktimeout saveconfig site "
    "siteupdateantheight "
    "siteupdateanttype softpower unlockoutall")
                                    .split(' ');

quint32 crc32(const QByteArray &bytes)
{
    quint32 crc = 0;
    for (const char byte : bytes) {
        quint32 entry = (crc ^ quint8(byte)) & 0xFF;
        for (int bit = 0; bit < 8; ++bit)
            entry = entry & 1 ? entry >> 1 ^ 0xEDB88320 : entry >> 1;
        crc = crc >> 8 ^ entry;
    }
    return crc;
}

QByteArrayList wordsOf(const QByteArray &command)
{
    static const QRegularExpression word("\"[^\"]*\"|[^ ,\\r\\n]+");
    QByteArrayList words;
    for (const auto &match : word.globalMatch(QString::fromLatin1(command)))
        words << match.captured().remove('"').toLatin1();
    words.resize(std::max<qsizetype>(words.size(), 7));
    return words;
}

bool hasAll(const QSet<QByteArray> &logs, const QByteArrayList &wanted)
{
    return logs.contains({wanted.begin(), wanted.end()});
}

/// Returns the format of the corrections that these logs give. A rover needs the base's position and observations, and
/// cannot read a mixture of formats.
WorldFormat formatOf(const QSet<QByteArray> &logs)
{
    QSet<char> kinds;
    for (const QByteArray &log : logs)
        if (log.startsWith("cmr") || log.startsWith("rtcm"))
            kinds << (log.startsWith("cmr") ? 'c' : log.startsWith("rtcm10") ? '3' : '2');
    if (kinds.size() > 1)
        return WorldFormat::None;
    if (hasAll(logs, {"rtcm1006", "rtcm1004"}))
        return WorldFormat::Rtcm3;
    if (hasAll(logs, {"cmrobs", "cmrref"}) || hasAll(logs, {"cmrobs", "cmrplus"}))
        return WorldFormat::Cmr;
    return hasAll(logs, {"rtcm3", "rtcm1819"}) ? WorldFormat::Rtcm2 : WorldFormat::None;
}

} // namespace

std::optional<QByteArray> OemFront::refusal(const QByteArray &) { return "\r\n<ERROR:Invalid Message ID\r\n[COM1]"; }

std::optional<QByteArray> OemFront::answer(const QByteArray &command)
{
    const Words words = wordsOf(command);
    if (words[0] == "log") {
        const std::optional<QByteArray> first = startLog(words.mid(1));
        return first ? accepted + *first : OemFront::refusal(command);
    }
    if (words[0] == "send" || words[0] == "sendhex") {
        const QByteArray sent = words[0] == "send" ? words[2] + "\r\n" : QByteArray::fromHex(words[3]);
        QByteArray heard = m_world.radio ? m_world.radio(sent) : QByteArray();
        if (heard.isEmpty() || !m_passesThrough)
            return std::nullopt;
        const QString count = QString::number(heard.size());
        return accepted + text("PASSCOM2A", count + ',' + heard.replace("\r", "\\x0d").replace("\n", "\\x0a"));
    }
    return set(words) || setMemory(words) ? accepted : OemFront::refusal(command);
}

bool OemFront::set(const Words &words)
{
    const QByteArray &name = words[0];
    if (name == "fix") {
        m_fix = WorldPlace{words[2].toDouble(), words[3].toDouble(), words[4].toDouble()};
        if (words[1] != "position")
            m_fix.reset();
    } else if (name == "undulation") {
        m_undulation = words[2].toDouble();
    } else if (name == "interfacemode") {
        if (words[1] == "com2" || words[1] == "all")
            m_takes = words[2], m_gives = words[3];
    } else if (name == "dgpstxid") {
        m_station = words[2].toInt();
    } else if (name == "rtksource") {
        m_usesRtk = words[1] != "none";
    } else if (name == "unlogall") {
        if (words[1] != "com2")
            m_logs.clear();
        if (words[1] != "thisport")
            m_correctionLogs.clear();
    } else if (name == "unlog") {
        return words[1] == "passcom2a" ? std::exchange(m_passesThrough, false) : m_correctionLogs.remove(words[2]);
    } else if (name == "assignall" || name == "unassignall") {
        m_usesGlonass = name == "unassignall";
    } else {
        return harmless.contains(name);
    }
    return true;
}

bool OemFront::setMemory(const Words &words)
{
    if (words[0] == "groupuse" && words[1] == "start") {
        m_world.files[m_world.loggingFile = words[4]] += 1024;
        return true;
    }
    if (words[0] == "siteupdatename") {
        m_world.logComments << words[2];
        return true;
    }
    if (words[0] == "logfile" && !words[2].isEmpty() && words[2] == m_world.loggingFile) {
        m_world.loggingFile.clear();
        return true;
    }
    return words[0] == "del" && m_world.files.removeIf([&](const QMap<QByteArray, int>::iterator &file) {
        return (words[1] == "all" || file.key() == words[2]) && file.key() != m_world.loggingFile;
    });
}

std::optional<QByteArray> OemFront::startLog(Words words)
{
    if (words[0] == "com2") {
        m_correctionLogs << words[1];
        return "";
    }
    if (words[0] == "passcom2a") {
        m_passesThrough = true;
        return "";
    }
    const std::optional<QByteArray> first = log(words[0]);
    if (!first || words[1] != "ontime")
        return first;
    if (!m_logs.contains(words[0]))
        m_logs << words[0];
    return "";
}

QByteArray OemFront::epoch()
{
    QByteArray logs;
    for (const QByteArray &name : m_logs)
        logs += *log(name);
    return logs;
}

bool OemFront::isFixed() const
{
    return !m_fix && m_usesRtk && arriving() != WorldFormat::None && protocols.value(m_takes) == arriving();
}

std::optional<Broadcast> OemFront::broadcast() const
{
    const WorldFormat format = formatOf(m_correctionLogs);
    if (!m_fix || format == WorldFormat::None || protocols.value(m_gives) != format)
        return std::nullopt;
    return Broadcast{format, m_fix->raised(undulation()), m_station};
}

QByteArray OemFront::text(const QByteArray &name, const QString &fields, int sequence) const
{
    const QByteArray body = name
        + (QString::asprintf(",COM1,%d,74.0,FINESTEERING,%d,%d.000,00000000,6145,3153;", sequence, m_world.gpsWeek(),
               m_world.gpsSeconds())
            + fields)
              .toLatin1();
    return checked('#' + body + '*' + QByteArray::number(crc32(body), 16).rightJustified(8, '0')) + "\r\n";
}

QByteArray OemFront::binary(int id, const QByteArray &data) const
{
    QByteArray log = QByteArray("\xAA\x44\x12\x1C").leftJustified(28, '\0') + data;
    putAt(log, 4, quint16(id));
    putAt(log, 8, quint16(data.size()));
    putAt(log, 14, quint16(m_world.gpsWeek()));
    putAt(log, 16, quint32(m_world.gpsSeconds()) * 1000);
    putAt(log, int(log.size()), crc32(log));
    return checked(log);
}

QByteArray OemFront::position(bool isBinary) const
{
    const WorldPlace place = m_fix.value_or(m_world.solution(isFixed()).raised(-undulation()));
    const float deviation = isFixed() ? 0.01f : 1.5f, age = isFixed() ? 1 : 0;
    const int used = m_world.usedSatellites();
    if (!isBinary)
        return text("BESTPOSA",
            QString::asprintf(
                "SOL_COMPUTED,%s,%.11f,%.11f,%.4f,%.4f,WGS84,%.4f,%.4f,%.4f,\"\",%.3f,0.000,12,%d,0,0,0,06,00,03",
                m_fix           ? "FIXEDPOS"
                    : isFixed() ? "NARROW_INT"
                                : "SINGLE",
                place.latitude, place.longitude, place.height, undulation(), deviation, deviation, deviation, age,
                used));
    QByteArray data(72, '\0');
    putAt(data, 4, quint32(m_fix ? 1 : isFixed() ? 50 : 16));
    putAt(data, 8, std::array{place.latitude, place.longitude, place.height});
    putAt(data, 32, float(undulation()));
    putAt(data, 40, std::array{deviation, deviation, deviation});
    putAt(data, 56, age);
    putAt(data, 65, quint8(used));
    return binary(42, data);
}

QByteArray OemFront::directory() const
{
    QByteArray logs;
    int left = int(m_world.files.size());
    for (auto file = m_world.files.begin(); file != m_world.files.end(); ++file)
        logs += text(
            "DIRENTA", QString("\"%1\",%2,0,20260601,90507").arg(QString(file.key())).arg(file.value()), --left);
    return logs.isEmpty() ? text("DIRENTA", "\"\",0,0,0,0") : logs;
}

std::optional<QByteArray> OemFront::log(const QByteArray &name) const
{
    static const QMap<QByteArray, QString> constant{{"psrdopa", "2.3,2.0,1.2,1.4,0.8,5.0,4,2,5,12,17"},
        {"bslnxyza", "SOL_COMPUTED,NARROW_INT,10.0,-20.0,5.0,0.01,0.02,0.03,\"17\",12,8,8,8,0,01,00,33"},
        {"versiona",
            "2,GPSCARD,\"L12GRV\",\"DAB0728\",\"OEMV3G\",\"3.301\",\"3.000\",\"2007/Dec/20\",\"12:48:12\","
            "ENCLOSURE,\"DL-V3\",\"NBV0729\",\"5.00\",\"\",\"\",\"\",\"\""},
        {"rxhwlevelsa", "31.5,0.06,1.35,11.76,4.99,0.0,0.0,0.0,0.0,5.0"},
        {"rxstatusa", "00000000,4,00000000,0,0,0,00000000,0,0,0,00001000,0,0,0,0,0,0,0"},
        {"refstationa", "00000000,-1634532.443,-3664608.907,4942482.713,0,RTCMV3,\"17\""},
        {"portstatsa", "2,COM1,4450,58494,4450,0,1869,0,0,0,0,COM2,5385946,0,5385941,0,192414,0,0,5,0"},
        {"assignlbanda", "OMNISTAR,1539952500,1200"},
        {"omnivisa", "TRUE,1,10,0,\"AM_SC\",0,0.000,1539952500,1200,c685,-98.00,28.73"},
        {"lbandinfoa", "1547547,4800,c685,0,762640,FIXEDTIME,1600,0,0,1700,0,0"},
        {"lbandstata", "1551488896,43.19,62.3,0.00,0082,0000,7235,11,0,0004,0001,7762,04000000,0,0,0,0,0,0,0,2"},
        {"hpdebuga", "0,0,0,0,2,100,0,110,0"}};
    QByteArray data;
    if (constant.contains(name))
        return text(name.toUpper(), constant[name]);
    if (name == "bestposa" || name == "bestposb")
        return position(name.endsWith('b'));
    if (name == "psrdopb")
        return putAt(data, 0, std::array{2.3f, 2.0f, 1.2f, 1.4f, 0.8f, 5.0f, 0.0f}), binary(174, data);
    if (name == "bslnxyzb")
        return putAt(data, 8, std::array{10.0, -20.0, 5.0, 0.0, 0.0, 0.0}), binary(686, data);
    if (name == "refstationb")
        return putAt(data, 0, quint32(1)), binary(175, data.leftJustified(44, '\0'));
    if (name == "gpgsa" || name == "gpgsv")
        return checked(name == "gpgsa" ? m_world.usedSentences(m_usesGlonass) : m_world.skySentences(m_usesGlonass));
    if (name == "gpgga")
        return nmeaSentence("GPGGA,,,,,,0,,,,,,,,");
    if (name == "fixa")
        return text("FIXA",
            m_fix ? QString::asprintf("POSITION,%.11f,%.11f,%.4f", m_fix->latitude, m_fix->longitude, m_fix->height)
                  : "NONE,0,0,0");
    if (name == "filechannela")
        return text("FILECHANNELA", "6144000,0,0,8192000,0,0,0,0,0,0,\"" + m_world.loggingFile + '"');
    return name == "direnta" ? std::optional(directory()) : std::nullopt;
}

std::optional<QByteArray> Oem3Front::answer(const QByteArray &command)
{
    const QByteArrayList words = wordsOf(command);
    const QByteArray &name = words[0];
    if (name == "fix")
        m_fix = Broadcast{{}, {words[2].toDouble(), words[3].toDouble(), words[4].toDouble()}, words[5].toInt()};
    if (name == "unfix")
        m_fix.reset();
    if (name == "undulation")
        m_undulation = words[1].toDouble();
    if (name == "accept" && words[1] == "com2")
        m_takes = protocols.value(words[2]);
    if (name == "log" && words[1] == "com2")
        m_correctionLogs << words[2];
    if (name == "unlogall" && words[1] != "com1")
        m_correctionLogs.clear();
    return "Com1>\r\n" + checked(log(name == "log" ? words[1] : name));
}

std::optional<Broadcast> Oem3Front::broadcast() const
{
    if (!m_fix || formatOf(m_correctionLogs) == WorldFormat::None)
        return std::nullopt;
    return Broadcast{
        formatOf(m_correctionLogs), m_fix->antenna.raised(m_undulation.value_or(m_world.geoid)), m_fix->station};
}

QByteArrayList Oem3Front::log(const QByteArray &name) const
{
    static const QMap<QByteArray, QString> constant{{"vera", "VERA,1600,100.0,OEM-3 MILLEN SW 4.503"},
        {"battery", "BATA,B,11900,12300"}, {"pversion", "PSNA,0,0,CGY0042"}, {"spha", "SPHA,1600,100.0,0.3,45.0,0.0,0"},
        {"rtkoa", "RTKOA" + QString(",1").repeated(31)}, {"rpsa", "RPSA,1600,100.0,0,0,0,0,17"},
        {"cdsa", "CDSA" + QString(",7").repeated(30)}};
    if (constant.contains(name))
        return {nmeaSentence(constant[name])};
    if (name == "gpgsa" || name == "gpgsv")
        return name == "gpgsa" ? m_world.usedSentences(false) : m_world.skySentences(false);
    if (name == "gpzda")
        return {nmeaSentence("GPZDA," + m_world.utc.toString("HHmmss.00,d,M,yyyy,,"))};
    if (name != "prtka")
        return {};
    const bool isFixed = !m_fix && m_takes != WorldFormat::None && m_takes == m_world.arriving();
    const double undulation = m_undulation.value_or(m_world.geoid), deviation = isFixed ? 0.01 : 1.5;
    const WorldPlace place = m_fix ? m_fix->antenna : m_world.solution(isFixed).raised(-undulation);
    return {nmeaSentence(
        QString::asprintf("PRTKA,%d,%d.00,1.000,6,6,6,%.11f,%.11f,%.4f,%.4f,61,%.4f,%.4f,%.4f,0,%d,%d,42,17",
            m_world.gpsWeek(), m_world.gpsSeconds(), place.latitude, place.longitude, place.height, undulation,
            deviation, deviation, deviation, isFixed ? 0 : 8, isFixed ? 4 : 1))};
}
