#include "leicafront.h"

#include "nmeasource.h"
#include "worldsentences.h"

namespace {

QByteArrayList fieldsOf(const QByteArray &command) { return command.left(command.lastIndexOf('*')).split(','); }

QString placeText(const WorldPlace &place)
{
    return signedDegreesMinutes(place.latitude, 8) + ',' + signedDegreesMinutes(place.longitude, 8) + ','
        + QString::number(place.height, 'f', 4);
}

} // namespace

QByteArray LeicaFront::acknowledgement(const QByteArray &kind, int code) const
{
    const QString name = m_naming == ByKeyword || kind == "TPV" ? QString(kind) : QString("1");
    return nmeaSentence(QString("PLEIR,ACK,%1,%2").arg(name).arg(code));
}

std::optional<QByteArray> LeicaFront::answer(const QByteArray &command)
{
    const QByteArrayList fields = fieldsOf(command);
    if (fields.size() < 2 || nmeaSentence(fields.join(',').mid(1)).trimmed() != command)
        return std::nullopt;
    const QByteArray kind = fields[1];
    if (fields[0] == "$PLEIS") {
        const QByteArray verdict = acknowledgement(kind, !set(fields));
        return verdict + std::exchange(m_furtherReplies, {});
    }
    if (fields.value(3) != "200" && m_generation == Streaming) {
        fields.value(3) == "0" ? void(m_streams.remove(kind)) : void(m_streams << kind);
        return acknowledgement(kind, 0);
    }
    if (kind == "GGA")
        return ggaOf(m_world, isFixed() ? 4 : 1);
    const std::optional<QString> values = query(fields);
    if (!values)
        return refusal(command);
    const QByteArray reply = checked(nmeaSentence("PLEIR," + kind + ',' + *values));
    return isDamaging ? reply + *refusal(command) : reply; // so that no test has to wait for an undamaged one
}

std::optional<QString> LeicaFront::query(const QByteArrayList &fields)
{
    const QByteArray kind = fields[1];
    if (kind == "SVP") {
        QString list = "0,0," + QString::number(m_world.sky.size());
        for (const ReceiverWorld::Satellite &each : m_world.sky)
            list += QString::asprintf(",%d,%d,%d,%d", each.number, each.azimuth, each.elevation, each.isUsed ? 7 : 1);
        return list;
    }
    if (kind == "INF")
        return (m_generation == Polled ? "10" : "51") + QString(",1507221,") + fields.value(5)
            + (fields.value(5) == "5" ? ",3,0,2,5,1,31,4,2,0,1" : ",1,1");
    if (kind == "NET")
        return !m_isOnline ? std::optional<QString>()
            : fields.value(4) == "103"
            ? QString("103,2,HILL,VALE")
            : "104," + fields.value(5) + ",Hill,RTCM 3.1,1004(1),B,1,N,2,GPS,Net,CAN,51.10,-115.30,0,Sim,none,2400,";
    if (kind == "RTK")
        return m_base ? "0,1,0,0,0,0,0,0,0," + placeText(m_base->antenna) : QString("2,0");
    if (kind == "RTP")
        return "0,0,0," + placeText(m_world.receivedBasePosition.value_or(Broadcast()).antenna);
    if (kind == "LOG")
        return m_world.loggingFile.isEmpty() ? QString("0") : QString("4,0,0,0,0," + m_world.loggingFile);
    if (kind == "TPV")
        return position();
    if (kind == "DIR")
        return directory(fields);
    const QMap<QByteArray, QString> answers{{"BAT", "0,7,-1,10,0,0,0"}, {"MSG", message()},
        {"RTD", isFixed() ? "1,0,0,1200,9800,1,22" : "0"}, {"MEM", "0,0,0,0,1000,8000"},
        {"MST", m_generation == Polled ? "5,1,1,8000,1000" : "19,1,1,2,2,8000,1000"},
        {"ANT", QString::asprintf("0,GS,LEIGS,%.4f,0,%.4f,0.11,0,0,0,0", m_hook, m_offset)}, {"CFG", "64," + m_systems},
        {"DPM", "0,0,2,2,|Satel OEM22,1,3,|Telit GSM,19"}, {"DCT", "2,|Satel OEM22,1," + m_channel}, {"CTL", "512,1"},
        {"ROL", m_isRinex ? "1,4" : "1,0"}};
    return answers.contains(kind) ? std::optional(answers[kind]) : std::nullopt;
}

/// Returns the list of files. The first request gets the first file, the next one all others.
QString LeicaFront::directory(const QByteArrayList &fields) const
{
    if (fields.value(5) == "126")
        return m_isRinex ? "1,1,126,site1520.26o,2000,101500,310526" : "1,0";
    const QByteArrayList all = m_world.files.keys();
    const bool isFirst = fields.value(6) == "0";
    const QByteArrayList names = isFirst ? all.mid(0, 1) : all.mid(1);
    QString block = QString("%1,%2").arg(!isFirst || all.size() <= 1).arg(names.size());
    for (const QByteArray &name : names)
        block += QString::asprintf(",104,%s.m00,%d,101500,310526%s", name.constData(), m_world.files[name],
            m_generation == Streaming         ? ""
                : name == m_world.loggingFile ? ",1,0,0,0,0,0"
                                              : ",0,0,0,0,0,0");
    return block;
}

bool LeicaFront::set(const QByteArrayList &fields)
{
    const QByteArray kind = fields[1];
    if (kind == "CFG" && fields.value(2) == "64")
        m_systems = fields.value(3);
    m_isBaseOn |= kind == "POB" || kind == "INI";
    return setAntenna(fields) || setLink(fields) || setLogging(fields)
        || QByteArrayList{"STP", "PUR", "CFG", "CUT", "CNF", "SCC", "RPP", "PWR", "POB", "POE", "POQ", "INI", "INT",
            "PRT", "DCF"}
               .contains(kind);
}

bool LeicaFront::setAntenna(const QByteArrayList &fields)
{
    const QByteArray kind = fields[1];
    if (kind == "AHT" && fields.value(2) == "0")
        m_height = fields.value(3).toDouble();
    else if (kind == "ANT")
        (m_generation == Polled ? m_offset : m_userOffset) = fields.value(7).toDouble();
    if (kind == "AMG" && fields.value(2) == "0") {
        m_offset = fields.value(3) == "User Defined" ? m_userOffset : m_world.phaseCentre;
        m_hook = fields.value(3).endsWith("Tripod") ? 0.36 : 0;
    }
    return kind == "AHT" || kind == "ANT" || kind == "AMG";
}

bool LeicaFront::setLink(const QByteArrayList &fields)
{
    const QByteArray kind = fields[1], sub = fields.value(2);
    if (kind == "RTK") {
        setRtk(fields);
    } else if (kind == "DPM") {
        m_hasDevice = !fields.value(3).isEmpty();
        return m_hasDevice;
    } else if (kind == "DCT") {
        m_channel = fields.value(4) == "1" ? fields.value(5) : m_channel;
    } else if (kind == "CNT") {
        tell("Connection established.");
    } else if (kind == "NET" && sub == "100") {
        m_isOnline = fields.value(4) == "1" && m_world.signalQuality != 99;
        m_isStreaming = false;
    } else if (kind == "NET" && sub == "101") {
        tell("Device initialised.");
        tell(m_isOnline ? "Connected to the Internet." : "No network.");
    } else if (kind == "NET" && sub == "102") {
        m_hasLogin = fields.value(4) == "0"
            || (fields.value(6) == "HILL" && fields.value(8) + ':' + fields.value(7) == m_world.casterLogin);
    } else if (kind == "CTL" && sub == "128") {
        m_isStreaming = fields.value(3) == "1" && m_isOnline && m_hasLogin;
        if (fields.value(3) == "1" && m_generation == Streaming)
            tell(m_isStreaming ? "Connected to NTRIP caster." : "Wrong password.");
        return m_isStreaming || fields.value(3) == "0";
    }
    return QByteArrayList{"RTK", "DCT", "CNT", "NET", "CTL"}.contains(kind);
}

void LeicaFront::setRtk(const QByteArrayList &fields)
{
    const bool isStreaming = m_generation == Streaming;
    m_isRover = fields.value(2).startsWith('1');
    m_usesSbas = m_isRover && isStreaming && fields.value(5) == "14";
    m_base.reset();
    m_isBaseOn = false;
    if (fields.value(2) != "0")
        return;
    const int code = fields.value(isStreaming ? 5 : 3).toInt(), place = isStreaming ? 11 : 10;
    const WorldPlace told{degreesOfSigned(fields.value(place)), degreesOfSigned(fields.value(place + 1)),
        fields.value(place + 2).toDouble()};
    m_base = {code == 13              ? WorldFormat::Rtcm3
            : code == 9 || code == 12 ? WorldFormat::Cmr
                                      : WorldFormat::Rtcm2,
        told, fields.value(isStreaming ? 6 : 5).toInt()};
}

bool LeicaFront::setLogging(const QByteArrayList &fields)
{
    const QByteArray kind = fields[1];
    if (kind == "LOG") {
        m_world.loggingFile = fields.value(7);
        if (!m_world.loggingFile.isEmpty())
            m_world.files[m_world.loggingFile] += 0;
    } else if (kind == "ROL" && fields.value(2) == "1") {
        m_isRinex = fields.value(3) != "0";
    } else if (kind == "DEL" && !fields.last().contains("Rinex")) {
        const QByteArray name = fields.last().split('\\').last().split('.').first();
        name == "|" ? m_world.files.clear() : void(m_world.files.remove(name));
    }
    return kind == "LOG" || kind == "ROL" || kind == "DEL";
}

void LeicaFront::tell(const QString &text)
{
    m_message = text;
    if (m_streams.contains("MSG"))
        m_furtherReplies += nmeaSentence("PLEIR,MSG," + message());
}

QString LeicaFront::message() const { return m_message.isEmpty() ? QString("0,0") : "0,1,0,0," + m_message; }

bool LeicaFront::isFixed() const
{
    return m_isRover && (m_isStreaming || (m_hasDevice && m_world.arriving() != WorldFormat::None));
}

QString LeicaFront::position() const
{
    return m_world.utc.toString("hhmmss.00,ddMMyy")
        + QString(",40,0,0,%1,0,0,0,0,")
              .arg(m_usesSbas     ? 1
                      : isFixed() ? 2
                                  : 3)
        + placeText(m_world.solution(isFixed()).raised(-subtractedHeight()))
        + ",0.008,0.006,0.015,2.0,45.0,1.2,1.6,0,0,0," + QString::number(m_world.usedSatellites());
}

std::optional<QByteArray> LeicaFront::refusal(const QByteArray &command)
{
    return acknowledgement(fieldsOf(command).value(1), 1);
}

bool LeicaFront::isQuestion(const QByteArray &command) const { return command.startsWith("$PLEIQ"); }

QByteArray LeicaFront::epoch()
{
    QByteArrayList sentences;
    if (m_streams.contains("TPV"))
        sentences << nmeaSentence("PLEIR,TPV," + position());
    if (m_streams.contains("ZDA"))
        sentences << zdaOf(m_world);
    if (m_streams.contains("RTD"))
        sentences << nmeaSentence("PLEIR,RTD," + *query({"$PLEIQ", "RTD"}));
    return checked(sentences);
}

std::optional<Broadcast> LeicaFront::broadcast() const
{
    if (!m_base || !m_isBaseOn || !m_hasDevice)
        return std::nullopt;
    return Broadcast{m_base->format, m_base->antenna.raised(subtractedHeight()), m_base->station};
}
