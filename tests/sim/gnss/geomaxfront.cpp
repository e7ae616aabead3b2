#include "geomaxfront.h"

#include "keywordsentences.h"
#include "nmeasource.h"
#include <QtEndian>

namespace {

const QByteArrayList keys = QByteArray(
    "ANTENNA.H ANTENNA.HL1 ANTENNA.HL2 ANTENNA.R ANTENNA.TYPE DEVICE.ANT_HEIGHT DEVICE.CUR_DATALINK "
    "DEVICE.CUR_LANGUAGE "
    "DEVICE.FORMAT DEVICE.POWEROFF DEVICE.RECORD.CUTANGLE DEVICE.RECORD.INTERVAL DEVICE.RECORD.MARKER_CANCEL "
    "DEVICE.RECORD.MARKER_INFO DEVICE.RECORD.MARKER_START DEVICE.RECORD.MARKER_STOP DEVICE.RECORD.PDOP_THRESHOLD "
    "DEVICE.RECORD.POINTNAME DEVICE.RECORD.STARTRECORD DEVICE.RECORD.STOPRECORD DEVICE.RTK.RECORD_RAW DEVICE.STARTBASE "
    "DEVICE.STOPBASE DEVICE.SYS_MODE EXTERNAL.BAUD GPS.BASE.AUTO_BASE GPS.BASE.DIFF_TYPE GPS.BASE.PDOP_THRESHOLD "
    "GPS.BASE.POSITION GPS.BASE.SITE_ID GPS.BEIDOU GPS.ELE_MASK GPS.GLONASS GPS.RTKRESET GPS.RTKTIMEOUT GPS.SBAS "
    "NETWORK.ADDR NETWORK.APN NETWORK.APNPASS NETWORK.APNUSER NETWORK.ATTNET NETWORK.AUTO_CONNECT NETWORK.BASE_NUMBER "
    "NETWORK.CSD_PROTOCOL NETWORK.CSD_SPEED NETWORK.CSD_TYPE NETWORK.DISCONNECT NETWORK.MODE NETWORK.MOUNTPOINT "
    "NETWORK.MOUNTPOINTUSERPASS NETWORK.PORT NETWORK.RECONNECT NETWORK.RESET NETWORK.UPLOADGGA RADIO.CHANNEL")
                                .split(' ');

const QMap<QByteArray, WorldFormat> formats{{"RTCM2", WorldFormat::Rtcm2}, {"RTCM3", WorldFormat::Rtcm3},
    {"CMR", WorldFormat::Cmr}, {"CMRPLUS", WorldFormat::Cmr}};

QByteArray reply(const QByteArray &text) { return nmeaSentence("GNSS," + text).replace(0, 1, "@"); }

quint32 crc32(const QByteArray &bytes)
{
    quint32 crc = 0;
    for (const char byte : bytes) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
    }
    return crc;
}

} // namespace

GeomaxFront::GeomaxFront(ReceiverWorld &world) : ReceiverFront(world)
{
    m_settings = {{"DEVICE.INFO.SERIAL", "GMZ203710"}, {"DEVICE.INFO.HARDWARE_VER", "GMZ20-V1"},
        {"DEVICE.POWER_LEVEL", "84"}, {"DEVICE.SYS_MODE", "STATIC"}, {"NETWORK.STATUS", "400"},
        {"NETWORK.LOCAL_IP", "10.1.2.3"}, {"RADIO.CHANNEL", "2"},
        {"RADIO.FREQUENCY", "\"438.125|440.125|441.125|442.125|443.125|444.125|446.125|447.125\""}};
}

/// Packets of corrections may arrive between the commands.
std::optional<QByteArray> GeomaxFront::cut(QByteArray &input)
{
    while (input.startsWith('\xCC')) {
        const int length = input.size() < 8 ? 0 : qFromLittleEndian<quint16>(input.constData() + 6);
        if (input.size() < length + 12)
            return std::nullopt;
        if (input.startsWith(QByteArray("\xCC\x33\0\0\1\0", 6)) && crc32(input.mid(8, length + 4)) == 0
            && m_settings["DEVICE.CUR_DATALINK"] == "BLUE")
            m_world.takeCorrections(input.mid(8, length));
        input.remove(0, length + 12);
    }
    return ReceiverFront::cut(input);
}

std::optional<QByteArray> GeomaxFront::refusal(const QByteArray &command)
{
    if (command == "GETALL")
        return reply("GET,DEVICE.INFO.SERIAL,ERROR,101");
    return reply(command
        + (isQuestion(command)                    ? ",ERROR,101"
                : command.endsWith("STARTRECORD") ? ",ERROR,110"
                                                  : ",ERROR"));
}

std::optional<QByteArray> GeomaxFront::answer(const QByteArray &command)
{
    const QByteArrayList words = command.split(',');
    const QByteArray verb = words[0], key = words.value(1);
    QByteArray after;
    if (verb == "GET")
        return get(key);
    if (verb == "GETALL") {
        for (const QByteArray &each : m_settings.keys())
            after += each.contains("PASS") ? QByteArray() : get(each);
        return after;
    }
    if (verb == "UNLOGALL")
        m_logs.clear();
    else if (verb == "LOG" && words.value(2) == "ONCE")
        after = message(key);
    else if (verb == "LOG" && words.value(2) == "ONTIME")
        m_logs.removeAll(key), m_logs << key;
    else if (verb == "SET" && keys.contains(key))
        after = set(key, words.mid(2).join(','));
    else
        return refusal(command);
    return reply(command + ",OK") + after;
}

QByteArray GeomaxFront::set(const QByteArray &key, const QByteArray &value)
{
    m_settings[key] = value;
    if (key == "DEVICE.STARTBASE" || key == "DEVICE.STOPBASE") {
        m_isBaseStarted = key == "DEVICE.STARTBASE";
    } else if (key == "DEVICE.RECORD.STARTRECORD" || key == "DEVICE.RECORD.STOPRECORD") {
        m_world.loggingFile = key.contains("START") ? m_settings["DEVICE.RECORD.POINTNAME"] : QByteArray();
    } else if (key == "NETWORK.RECONNECT") {
        m_settings["NETWORK.STATUS"] = reachesCorrections() ? "418" : "412";
    } else if (key == "NETWORK.DISCONNECT" || key == "NETWORK.RESET") {
        m_settings["NETWORK.STATUS"] = "400";
    }
    return key == "NETWORK.RESET" ? "-GPRS- init OK\r\n" : "";
}

bool GeomaxFront::reachesCorrections() const
{
    if (m_settings["NETWORK.MODE"] == "CSD")
        return m_settings["NETWORK.BASE_NUMBER"] == "5550117";
    if (m_settings["NETWORK.MODE"] == "PPP")
        return m_settings["NETWORK.ADDR"] == "10.9.8.7" && m_settings["NETWORK.PORT"] == "5017";
    return m_settings["NETWORK.MOUNTPOINT"] == "HILL"
        && m_settings["NETWORK.MOUNTPOINTUSERPASS"] == QByteArray(m_world.casterLogin).replace(':', '|');
}

QByteArray GeomaxFront::get(const QByteArray &key) const
{
    if (key == "DEVICE.RECORD.STATUS")
        return reply("GET," + key + (m_world.loggingFile.isEmpty() ? ",OK,501" : ",OK,502"));
    return (key == "NETWORK.MOUNTPOINTLIST" ? m_world.sourceTable() : QByteArray())
        + reply("GET," + key + ",OK," + m_settings.value(key, "0"));
}

bool GeomaxFront::isFixed() const
{
    const QByteArray link = m_settings["DEVICE.CUR_DATALINK"];
    const WorldFormat byModem = m_settings["NETWORK.STATUS"] == "418" ? WorldFormat::Rtcm3 : WorldFormat::None;
    const WorldFormat arriving = link == "NETWORK" ? byModem : m_world.arriving();
    return m_settings["DEVICE.SYS_MODE"] == "ROVER" && link != "NO_DATALINK" && arriving != WorldFormat::None
        && formats.value(m_settings["GPS.BASE.DIFF_TYPE"]) == arriving;
}

std::optional<Broadcast> GeomaxFront::broadcast() const
{
    if (!m_isBaseStarted || m_settings["DEVICE.SYS_MODE"] != "BASE"
        || m_settings["DEVICE.CUR_DATALINK"] == "NO_DATALINK")
        return std::nullopt;
    const QByteArrayList place = m_settings["GPS.BASE.POSITION"].split(',').last().split('|');
    return Broadcast{formats.value(m_settings["GPS.BASE.DIFF_TYPE"]),
        {place.value(1).toDouble(), place.value(0).toDouble(), place.value(2).toDouble()},
        m_settings["GPS.BASE.SITE_ID"].toInt()};
}

QByteArray GeomaxFront::epoch()
{
    QByteArray all;
    for (const QByteArray &name : m_logs)
        all += message(name);
    return all;
}

QByteArray GeomaxFront::binaryLog(int id, const QByteArray &body) const
{
    QByteArray log = QByteArray("\xAA\x44\x12\x1C").leftJustified(28, '\0') + body;
    putAt(log, 4, quint16(id));
    putAt(log, 8, quint16(body.size()));
    putAt(log, 14, quint16(m_world.gpsWeek()));
    putAt(log, 16, quint32(m_world.gpsSeconds()) * 1000);
    putAt(log, int(log.size()), crc32(log));
    return checked(log);
}

QByteArray GeomaxFront::message(const QByteArray &name) const
{
    const WorldPlace place = m_world.solution(isFixed());
    const QString time = sentenceTime(m_world);
    if (name == "BESTPOSB") {
        QByteArray body(72, '\0');
        const float sigma = isFixed() ? 0.01f : 1.5f;
        putAt(body, 4, quint32(isFixed() ? 50 : 16));
        putAt(body, 8, std::array{place.latitude, place.longitude, place.height - m_world.geoid});
        putAt(body, 32, float(m_world.geoid));
        putAt(body, 40, std::array{sigma, sigma, sigma});
        putAt(body, 56, float(isFixed()));
        putAt(body, 65, quint8(m_world.usedSatellites()));
        return binaryLog(42, body);
    }
    if (name == "REFSTATIONB" && m_world.receivedBasePosition) {
        QByteArray body = QByteArray(44, '\0').replace(36, 4, "0017");
        putAt(body, 4, m_world.receivedBasePosition->antenna.earthCentred());
        putAt(body, 28, std::array<quint32, 2>{2, 4});
        return binaryLog(175, body);
    }
    if (name == "GGA")
        return checked(nmeaSentence("GPGGA," + time + ',' + sentencePlace(place)
            + QString::asprintf(",%d,%d,1.2,%.3f,M,%.3f,M,%s", isFixed() ? 4 : 1, m_world.usedSatellites(),
                place.height - m_world.geoid, m_world.geoid, isFixed() ? "1,0017" : ",")));
    if (name == "ZDA")
        return nmeaSentence("GPZDA," + time + m_world.utc.toString(",dd,MM,yyyy,,"));
    if (name == "GST")
        return nmeaSentence("GPGST," + time + ",1.0,,,," + (isFixed() ? "0.010,0.010,0.020" : "1.5,1.5,3.0"));
    if (name == "VTG")
        return nmeaSentence("GPVTG,90.0,T,,M,0.0,N,3.6,K,A");
    if (const auto &base = m_world.receivedBasePosition; name == "GEREF" && base)
        return QString::asprintf(
            "@GEREF,%.9f,%.9f,%.3f*00\r\n", base->antenna.latitude, base->antenna.longitude, base->antenna.height)
            .toLatin1();
    if (name == "GEVCV")
        return "@GEVCV,0.0001,0,0,0,0.0001,0,0,0,0.0004*00\r\n";
    return name == "GSA" ? checked(m_world.usedSentences(true))
        : name == "GSV"  ? checked(m_world.skySentences(true))
                         : "";
}
