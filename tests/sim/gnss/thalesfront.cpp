#include "thalesfront.h"

#include "keywordsentences.h"
#include "nmeasource.h"

namespace {

const QByteArrayList keys{"ANH", "ANR", "BAS", "BEEP", "CMR,TYP", "CPD,AFP", "CPD,FST", "CPD,MOD", "CPD,REM", "CPD,RST",
    "CTS", "DIP", "DRI", "DYN", "ELM", "FIL,D", "GLO", "MDM,INI", "MDM,OFF", "MDM,ON", "MDM,PAR", "MEM", "NME",
    "NTR,LOD", "NTR,MTP", "NTR,PAR", "OCC", "PEM", "POS", "PRT", "PWR", "RDP,OFF", "RDP,ON", "RDP,PAR", "RDP,TYP",
    "REC", "RST", "RTC,TYP", "SIT", "STI"};

QByteArray reply(const QString &text) { return nmeaSentence("PASHR," + text); }

} // namespace

std::optional<QByteArray> ThalesFront::refusal(const QByteArray &) { return reply("NAK"); }

std::optional<QByteArray> ThalesFront::answer(const QByteArray &command)
{
    const std::optional<QByteArray> done = isQuestion(command) ? ask(command.mid(7))
        : command.startsWith("$PASHS,")                        ? set(command.mid(7))
                                                               : std::nullopt;
    return done ? done : refusal(command);
}

std::optional<QByteArray> ThalesFront::set(const QByteArray &text)
{
    const auto found
        = std::ranges::find_if(keys, [&](const QByteArray &key) { return (text + ',').startsWith(key + ','); });
    if (found == keys.end())
        return std::nullopt;
    const QByteArray key = *found, ack = reply("ACK");
    const QByteArrayList values = m_settings[key] = text.mid(key.size() + 1).split(',');
    if (key == "RTC,TYP" && (values[0] == "0" || values[0] == "1000")) {
        m_messages.removeIf([&](const QByteArray &message) { return (message.size() == 11) == (values[0] == "1000"); });
    } else if (key.endsWith(",TYP") && key != "RDP,TYP") {
        m_messages << key + values[0];
    } else if (key == "MDM,OFF") {
        m_isOnline = m_isStreaming = false;
    } else if (key == "MDM,INI") {
        m_isOnline = setting("MDM,PAR", 3) == m_world.simPin;
        return ack + reply(m_isOnline ? "MDM,INI,OK" : "MDM,INI,FAILED");
    } else if (key == "DIP") {
        m_isStreaming = m_isOnline
            && values.join(',') == "RIP,10.9.8.7,PRT,5017,LGN," + QByteArray(m_world.casterLogin).replace(':', ",PWD,");
    } else if (key == "NTR,LOD") {
        return ack + reply(m_isOnline ? "NTR,OK" : "NTR,FAIL");
    } else if (key == "NTR,MTP") {
        m_isStreaming = m_isOnline && values[0] == "HILL"
            && setting("NTR,PAR", 5) + ':' + setting("NTR,PAR", 7) == m_world.casterLogin;
        return values[0] == "OFF" ? ack : ack + reply(m_isStreaming ? "NTR,OK" : "NTR,FAIL");
    } else if (key == "REC") {
        m_world.loggingFile = values[0] == "Y" ? "G" + setting("SIT").trimmed() + ".152" : QByteArray();
        if (values[0] == "Y")
            m_world.files[m_world.loggingFile] += 1024;
    } else if (key == "FIL,D") {
        m_world.files.remove(m_world.files.keys().value(values[0].toInt()));
    }
    return ack;
}

std::optional<QByteArray> ThalesFront::ask(const QByteArray &text) const
{
    const QString time = sentenceTime(m_world);
    if (text == "POS")
        return checked(position());
    if (text == "GST")
        return nmeaSentence("GNGST," + time + ",1.0,,,," + (isFixed() ? "0.010,0.010,0.020" : "1.5,1.5,3.0"));
    if (text == "GGA")
        return nmeaSentence("GPGGA," + time + ",,,,,1,7,1.2,,M,,M," + (isFixed() ? "1.0,0017" : ","));
    if (text.startsWith("FLS,")) {
        const int index = text.mid(4).toInt();
        return reply(QString::asprintf("FLS,65240,%03d,01,%s,175031030,12", int(m_world.files.size()),
            m_world.files.keys().value(index).constData()));
    }
    if (text == "NTR,TBL")
        return reply("NTR,TBL") + m_world.sourceTable();
    const QMap<QByteArray, QString> answers{{"VEC", "VEC,3,7," + time + ",1.0,2.0,3.0,0.01,0.01,0.02,0.1,0.2,0.3"},
        {"PWR", "PWR,PAR,,0,8.1,84,,"}, {"RID", "RID,PM,30,S020,FKS,,200751223"}, {"OPTION", "OPTION,S,GLONASS,7A"},
        {"SAT", "SAT,02,02,040,62,44.0,U,70,150,55,41.0,-"}, {"REC", m_world.loggingFile.isEmpty() ? "REC,N" : "REC,Y"},
        {"CPD,MOD", "CPD,MOD," + setting("CPD,MOD")},
        {"CPD,POS", "CPD,POS," + sentencePlace(basePlace()) + QString::asprintf(",%.3f", basePlace().height)},
        {"RDP,PAR,D", "RDP,PAR,D," + setting("RDP,TYP", 1) + ",AUT," + m_settings.value("RDP,PAR").value(2, "3")}};
    return answers.contains(text) ? std::optional(reply(answers[text])) : std::nullopt;
}

bool ThalesFront::isFixed() const
{
    return setting("CPD,MOD") == "ROV" && (m_isStreaming || m_world.arriving() != WorldFormat::None);
}

WorldPlace ThalesFront::basePlace() const
{
    const auto angle = [this](int index, const char *negative) {
        const double number = setting("POS", index).toDouble();
        return (int(number / 100) + std::fmod(number, 100) / 60) * (setting("POS", index + 1) == negative ? -1 : 1);
    };
    return {angle(0, "S"), angle(2, "W"), setting("POS", 4).toDouble()};
}

QByteArray ThalesFront::position() const
{
    const WorldPlace place
        = m_world.solution(isFixed()).raised(setting("ANR") == "OFF" ? 0 : -setting("ANH").toDouble());
    return reply(QString::asprintf("POS,%d,%d,", isFixed() ? 3 : 0, m_world.usedSatellites()) + sentenceTime(m_world)
        + ',' + sentencePlace(place) + QString::asprintf(",%.3f,,90.0,2.0,0.0,2.0,1.2,1.6,1.0,S020", place.height));
}

std::optional<Broadcast> ThalesFront::broadcast() const
{
    const QByteArray name = setting("BAS", 1);
    const auto [format, stationMessage] = name == "RT3" ? std::pair(WorldFormat::Rtcm3, "RTC,TYP1006")
        : name == "RT2"                                 ? std::pair(WorldFormat::Rtcm2, "RTC,TYP3")
                                                        : std::pair(WorldFormat::Cmr, "CMR,TYP1");
    if (!isBase() || setting("BAS").isEmpty() || !m_messages.contains(stationMessage))
        return std::nullopt;
    return Broadcast{format, basePlace(), setting("STI").toInt()};
}
