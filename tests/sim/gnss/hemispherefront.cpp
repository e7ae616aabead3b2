#include "hemispherefront.h"

#include "nmeasource.h"
#include "worldsentences.h"
#include <numeric>

namespace {

const QByteArray relay = "$JRELAY,PORTC,";

WorldFormat formatOf(const QByteArray &word)
{
    return word == "RTCM3" ? WorldFormat::Rtcm3
        : word == "RTCM"   ? WorldFormat::Rtcm2
        : word == "CMR"    ? WorldFormat::Cmr
                           : WorldFormat::None;
}

} // namespace

std::optional<QByteArray> HemisphereFront::answer(const QByteArray &command)
{
    if (command.contains("REPLYPORT") || command.contains("$JSITERECORD"))
        return QByteArray(); // written to the log file, so there is no answer
    const bool isRelayed = command.startsWith(relay);
    const QByteArrayList fields = command.mid(isRelayed ? relay.size() : 0).split(',');
    std::optional<QByteArray> lines;
    if (fields[0] == "$JSD" || fields[0] == "$JFLASH")
        lines = storage(fields);
    else if (set(fields))
        lines = "$>";
    else if (!isRelayed)
        lines = engine(fields);
    else
        lines = fields[0] == "$JRADIO" ? radio(fields) : modem(fields);
    return lines ? std::optional(QByteArray((isRelayed ? relay : QByteArray()) + *lines + "\r\n")) : std::nullopt;
}

/// Executes the commands that are answered with a bare "$>". Returns false for any other command.
bool HemisphereFront::set(const QByteArrayList &fields)
{
    const QByteArray name = fields[0], sub = fields.value(1);
    if (name == "$JOFF" && sub.isEmpty())
        m_outputs.clear();
    else if (name == "$JASC" && fields.value(3) == "OTHER")
        m_base.format = formatOf(sub);
    else if ((name == "$JASC" || name == "$JBIN") && fields.size() == 3 && fields[2] == "0")
        m_outputs.remove(sub);
    else if ((name == "$JASC" || name == "$JBIN") && (fields.size() == 3 || sub == "PSAT"))
        m_outputs << sub;
    else if (name == "$JNP")
        m_decimals = sub.toInt();
    else if (name == "$JDIFF")
        m_source = sub;
    else if (name == "$JMODE" && sub == "BASE")
        m_isBase = fields.value(2) == "YES";
    else if (name == "$JFREQ" && !sub.isEmpty())
        m_kilohertz = sub.toDouble();
    else
        return QByteArrayList{"$JOFF", "$JASC", "$JBIN", "$JMASK", "$JMODE", "$JDIFFX", "$JAGE", "$JHP", "$JBOOT"}
            .contains(name);
    return true;
}

std::optional<QByteArray> HemisphereFront::engine(const QByteArrayList &fields)
{
    const QByteArray name = fields[0], sub = fields.value(1);
    const QByteArray first = m_isCrescent ? "WAAS" : "RTKSBAS";
    if (name == "$JAPP" && sub.isEmpty())
        return m_application == 1 ? QByteArray("$>JAPP," + first + ",LBAND,1,2") : "$>JAPP,LBAND," + first + ",2,1";
    if (name == "$JAPP") {
        m_application = sub.toInt();
        return "$> Rebooting to Application " + sub;
    }
    if (name == "$JFREQ" || name == "$JLBEAM") {
        const QByteArray megahertz = QByteArray::number(m_kilohertz / 1000, 'f', 4);
        return "$>JLBEAM,Sent " + megahertz + ",Used " + megahertz + ",Baud 1200,Geo -101";
    }
    if (name == "$JRTK" && sub == "17") {
        const WorldPlace base = m_world.receivedBasePosition.value_or(m_base).antenna;
        return QString::asprintf("$>JRTK,17,%.9f,%.9f,%.3f", base.latitude, base.longitude, base.height).toLatin1();
    }
    if (name == "$JRTK") {
        if (sub == "1")
            m_base.antenna = {fields.value(2).toDouble(), fields.value(3).toDouble(), fields.value(4).toDouble()};
        else if (sub == "28")
            m_base.station = fields.value(2).toInt();
        m_isBaseOn |= sub == "5";
        return "$>JRTK," + sub + ",OK";
    }
    static const QMap<QByteArray, QByteArray> answers{{"$JI", "$>JI,810133,1,3,09031998,01/06/1998,12/31/2018,3.5,31"},
        {"$JT", "$>JT,SX2a"}, {"$JSHOW", "$>JSHOW,THISPORT,PORTA"}, {"$JBAUD", "$>JBAUD"},
        {"$JOMS", "$>JOMS,OMNI,4711,VBS,0,1/6/2026,12/31/2027,90061,,0,Active"}};
    return answers.contains(name) ? std::optional(answers[name]) : std::nullopt;
}

std::optional<QByteArray> HemisphereFront::modem(const QByteArrayList &fields)
{
    const QByteArray name = fields[0], sub = fields.value(1);
    if (name == "$POWERSTATE") {
        if (!sub.isEmpty())
            (sub == "GSM" ? m_isModemOn : m_isRadioOn) = fields.value(2) == "ON";
        m_isStreaming &= m_isModemOn;
        return "$>POWERSTATE,OK";
    }
    if (name == "$GSM" && sub == "MOUNTSELECT")
        return "$>GSM,MOUNTSELECT,OK";
    if (!m_isModemOn)
        return std::nullopt;
    if (name == "$APNCFG")
        return "$>APNCFG,OK";
    if (name == "$GSM")
        return m_isStreaming ? "$>GSM,STATUS,24,0,8,0" : "$>GSM,STATUS,13,0,0,0";
    if (name != "$GSMCFG")
        return std::nullopt;
    if (sub == "NTRIP" && fields.size() == 4)
        return "$>NTRIP," + m_world.sourceTable().trimmed().replace("\n", "\n$>NTRIP,");
    m_isStreaming = sub == "DIRECT" || (fields.value(4) == "HILL" && fields.mid(5).join(':') == m_world.casterLogin);
    return "$>" + fields.mid(0, 5).join(',').mid(1);
}

std::optional<QByteArray> HemisphereFront::radio(const QByteArrayList &fields)
{
    static const QMap<QByteArray, QByteArray> values{{"VERSION", "1,2,UHF400"}, {"MODES", "PC1,HGPS,PC2"},
        {"POWER", "30"}, {"FREQUENCY", "464.500000,12.5"}, {"CHANNEL", "4"}, {"BASEOUTPUT", {}}};
    const QByteArray sub = fields.value(1);
    if (!m_isRadioOn || !values.contains(sub))
        return std::nullopt;
    if (sub == "BASEOUTPUT")
        m_base.format = formatOf(fields.value(2));
    return "$>JRADIO," + sub + ',' + (fields.size() > 2 ? "OK" : values[sub]);
}

std::optional<QByteArray> HemisphereFront::storage(const QByteArrayList &fields)
{
    const QByteArray head = "$>" + fields[0].mid(1) + ',', sub = fields.value(1), action = fields.value(2);
    if (sub == "QUERYCONNECT")
        return head + "CONNECTED";
    if (sub == "FREESPACE")
        return head + "FREESPACE,4294967296";
    if (sub == "DIR") {
        QByteArrayList lines;
        for (const QByteArray &name : m_world.files.keys())
            lines << head
                    + (fields[0] == "$JSD" ? "DIR," + name + ',' + QByteArray::number(m_world.files[name]) : name);
        return lines.isEmpty() ? std::nullopt : std::optional(lines.join("\r\n"));
    }
    if (action == "CLOSE")
        return head + "CLOSE MASS_STORAGE:0:\\" + std::exchange(m_world.loggingFile, {});
    if (action == "NAME")
        m_world.files[m_world.loggingFile = fields.value(3)] += 0;
    return head + "OPEN MASS_STORAGE:0:\\" + m_world.loggingFile;
}

std::optional<QByteArray> HemisphereFront::refusal(const QByteArray &command)
{
    if (command.startsWith("$JRTK,"))
        return "$>JRTK," + command.split(',')[1] + ",FAILED\r\n";
    return std::nullopt;
}

bool HemisphereFront::isQuestion(const QByteArray &command) const
{
    return !command.contains(',') && command != "$JOFF";
}

int HemisphereFront::quality() const
{
    const bool isOnAir = m_world.arriving() != WorldFormat::None;
    if (m_isCrescent)
        return isOnAir && m_source == (m_application == 1 ? "WAAS" : "LBAND") ? 2 : 1;
    if (isOnAir && m_source == "WAAS")
        return 2;
    return (isOnAir || m_isStreaming) && m_source == "RTK" && m_application == 1 && !m_isBase ? 4 : 1;
}

QByteArray HemisphereFront::positionBlock() const
{
    const WorldPlace place = m_world.solution(quality() == 4);
    QByteArray data;
    putAt(data, 1, quint8(m_world.usedSatellites()));
    putAt(data, 2, quint16(m_world.gpsWeek()));
    putAt(data, 4, double(m_world.gpsSeconds()));
    putAt(data, 12, place.latitude);
    putAt(data, 20, place.longitude);
    putAt(data, 28, float(place.height));
    putAt(data, 50, quint16(quality() > 1));
    putAt(data, 52,
        quint16(std::accumulate(data.begin(), data.end(), 0, [](int sum, quint8 byte) { return sum + byte; })));
    return QByteArray("$BIN\x01\0\x34\0", 8) + data + "\r\n";
}

QByteArray HemisphereFront::epoch()
{
    QByteArrayList frames;
    if (m_outputs.contains("GPZDA"))
        frames << zdaOf(m_world);
    if (m_outputs.contains("GPGGA"))
        frames << ggaOf(m_world, quality(), m_decimals);
    if (m_outputs.contains("GPGST"))
        frames << gstOf(m_world);
    if (m_outputs.contains("1"))
        frames << positionBlock();
    if (m_outputs.contains("GPGSA") || m_outputs.contains("GNGSA"))
        frames << m_world.usedSentences(!m_isCrescent);
    if (m_outputs.contains("GPGSV"))
        frames << m_world.skySentences(m_outputs.contains("GLGSV"));
    if (m_outputs.contains("D1"))
        frames << "$RD1,1,1,1557.855,1,20,87\r\n";
    if (m_outputs.contains("PSAT"))
        frames << nmeaSentence("PSAT,RTKSTAT,FIX,RTCM3,1,007F,9.5,(,L1,G1,)(,5,2,)(,A,B,),0,0.01");
    return checked(frames);
}

std::optional<Broadcast> HemisphereFront::broadcast() const
{
    return m_isBase && m_isBaseOn && m_base.format != WorldFormat::None ? std::optional(m_base) : std::nullopt;
}
