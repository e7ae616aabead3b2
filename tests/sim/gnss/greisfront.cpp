#include "greisfront.h"

#include <QRegularExpression>
#include <cmath>

namespace {

QByteArray line(const char *kind, const QByteArray &body)
{
    return kind + QByteArray::number(body.size(), 16).toUpper().rightJustified(3, '0') + body + "\r\n";
}

QByteArray tagOf(const QByteArray &command)
{
    return command.startsWith('%') ? command.left(command.indexOf('%', 1) + 1) : QByteArray();
}

QString angle(double degrees, const char *letters)
{
    const qint64 micro = std::llround(std::abs(degrees) * 3600e6);
    return QString::asprintf("%c%02lldo%02lld'%09.6f\"", letters[degrees < 0], micro / 3'600'000'000,
        micro / 60'000'000 % 60, double(micro % 60'000'000) * 1e-6);
}

std::optional<WorldPlace> placeOf(const QByteArray &value)
{
    static const QRegularExpression form(
        R"(^\{W84,([NS])(\d+)d([0-5]?\d)m([0-5]\d\.\d+)s,([EW])(\d+)d([0-5]?\d)m([0-5]\d\.\d+)s,([-+][\d.]+)\}$)");
    const QRegularExpressionMatch match = form.match(value);
    const auto number = [&](int group) { return match.captured(group).toDouble(); };
    const auto degrees = [&](int at) {
        return (number(at + 1) + number(at + 2) / 60 + number(at + 3) / 3600)
            * (QString("SW").contains(match.captured(at)) ? -1 : 1);
    };
    return match.hasMatch() ? std::optional(WorldPlace{degrees(1), degrees(5), number(9)}) : std::nullopt;
}

WorldFormat formatOf(const QByteArray &text)
{
    return text.contains("rtcm3") ? WorldFormat::Rtcm3
        : text.contains("rtcm")   ? WorldFormat::Rtcm2
        : text.contains("cmr")    ? WorldFormat::Cmr
                                  : WorldFormat::None;
}

} // namespace

std::optional<QByteArray> GreisFront::cut(QByteArray &input)
{
    if (isBridged() && m_world.radio) { // the radio gets every byte unchanged
        const qsizetype end = input.indexOf("QUIT\n\r");
        if (end != 0) {
            const QByteArray bytes = input.left(end < 0 ? input.size() : end);
            input.remove(0, bytes.size());
            return bytes.isEmpty() ? std::nullopt : std::optional(bytes);
        }
    }
    if (isBridged() && input.trimmed().startsWith('+'))
        return std::exchange(input, {}).trimmed();
    const std::optional<QByteArray> command = ReceiverFront::cut(input);
    if (command && input.startsWith('\r')) // the rest of the line end, which must not reach a device
        input.remove(0, 1);
    return command;
}

std::optional<QByteArray> GreisFront::refusal(const QByteArray &command)
{
    const QByteArray tag = tagOf(command);
    return tag.isEmpty() ? std::nullopt : std::optional(line("ER", tag + "{1,,not allowed}"));
}

std::optional<QByteArray> GreisFront::answer(const QByteArray &command)
{
    if (command == "QUIT")
        return m_tree.remove("/par/cur/term/echo"), "";
    if (isBridged() && m_world.radio)
        return m_world.radio(command);
    if (isBridged()) {
        const QByteArray heard = device(command);
        return heard.isEmpty() && command != "datamode" ? std::nullopt : std::optional(heard);
    }
    const QByteArray tag = tagOf(command);
    const QByteArrayList words = command.mid(tag.size()).split(',');
    const QByteArray object = words.value(1), value = words.mid(2).join(',');
    if (words[0] == "out")
        return checked(value.contains("GSA") ? m_world.usedSentences(true) : m_world.skySentences(true));
    if (words[0] != "print")
        return !execute(words[0], object, value) ? refusal(command) : tag.isEmpty() ? "" : line("RE", tag);
    QByteArray lines;
    for (const QByteArray &part : print(object.chopped(3)))
        lines += line("RE", tag + part);
    return lines.isEmpty() ? refusal(command) : lines;
}

bool GreisFront::execute(const QByteArray &verb, const QByteArray &object, const QByteArray &value)
{
    const bool isPort = object.contains("dev/ser/");
    if (verb == "set")
        return set(object, value);
    if ((verb == "em" || verb == "dm") && isPort) {
        m_sends = formatOf(value);
    } else if (verb == "em" && object == "/cur/term") {
        m_messages << value.mid(9, 2);
    } else if (verb == "dm") {
        object == "/cur/log" ? m_world.loggingFile.clear() : m_messages.clear();
    } else if (verb == "create") {
        m_world.files[m_world.loggingFile = object.mid(5)] += 2500;
    } else if (verb == "event") {
        m_world.logComments << object;
    } else if (verb == "remove") {
        return m_world.files.removeIf([&](const QMap<QByteArray, int>::iterator &file) {
            return (object == "/log/" || object == file.key()) && file.key() != m_world.loggingFile;
        });
    } else {
        return verb == "em" && object == "/cur/log" && !m_world.loggingFile.isEmpty();
    }
    return true;
}

bool GreisFront::set(const QByteArray &path, const QByteArray &value)
{
    static const QRegularExpression known("^/(ext/audio|par/(pos|out|nmea|ref|base|rover|rtcm3?|cmr|dev|cur|modem|net|"
                                          "ntrip|mobile|ppp|pwr|power|reset|lock))(/|$)");
    if (!known.match(path).hasMatch() || (path.endsWith("/geo") && !placeOf(value)))
        return false;
    m_tree[path] = QByteArray(value).replace('"', "");
    if (path != "/par/modem/c/pin")
        return true;
    m_isUnlocked = m_tree[path] == m_world.simPin;
    m_world.wrongPins += !m_isUnlocked;
    return true;
}

bool GreisFront::isServed(const QByteArray &client) const
{
    const QByteArray caster = client == "/par/ntrip" ? "/par/ntrip/caster/" : "/par/net/tcpcl/ntrip/";
    const QByteArray mode = m_tree[client + "/mode"];
    if (mode == "rcv" || client == "/par/mobile")
        return isOnline() && (mode == "rcv" || mode == "on");
    return isOnline() && (mode == "on" || mode == "ntrip") && m_tree[caster + "mountpt"] == "HILL"
        && m_tree[caster + "user"] + ':' + m_tree[caster + "passwd"] == m_world.casterLogin;
}

QByteArrayList GreisFront::print(const QByteArray &path) const
{
    const QByteArray mode = m_tree["/par/modem/c/mode"], is = path + '=';
    const QMap<QByteArray, QByteArray> values{{"/par/pwr", "{ext=12.14,bat={a=7.91,b=7.2}}"},
        {"/par/pwr/bat", "{a=7.91,b=7.2}"}, {"/par/opts", "{_GPS={cur=1},_GLO={cur=1,pur=1}}"},
        {"/par/dev/blk/a", "{size=1048576,free=524288}"}, {"/cur/term", m_world.ownPort},
        {"/cur/log", m_world.loggingFile.isEmpty() ? QByteArray() : QByteArray("/log/" + m_world.loggingFile)},
        {"/par/base/mode", m_sends == WorldFormat::None ? "{rtcm=off}" : "{rtcm=on}"},
        {"/par/pos/pd/ref/pos/geo", "{W84,N51d06m00.000000s,W115d18m00.000000s,+1300.0000}"},
        {"/par/modem/c/state",
            mode == "uhf"       ? "ready"
                : isOnline()    ? "connect"
                : mode == "off" ? "off"
                                : "detect"},
        {"/par/ppp/state", isOnline() ? "connected" : "disconnected"},
        {"/par/net/tcpcl/state", isServed("/par/net/tcpcl") ? "connected" : "off"},
        {"/par/ntrip/state", isServed("/par/ntrip") ? "data" : "off"},
        {"/par/mobile/state", isServed("/par/mobile") ? "available" : "off"}};
    if (values.contains(path) || m_tree.contains(path))
        return {is + values.value(path, m_tree[path])};
    if (path == "/par/rcv")
        return {is + "{sn=\"00672\",model=TRIUMPH1,", " ver={main=\"3.4.0, Jan 2012\",boot=1.0}}"};
    QByteArrayList lines;
    if (path.contains("/err"))
        lines << is + "\"none\"";
    if (path.endsWith("/table"))
        for (const QByteArray &entry : m_world.sourceTable().trimmed().split('\n'))
            lines << is + entry.trimmed();
    if (path == "/log") {
        for (auto file = m_world.files.begin(); file != m_world.files.end(); ++file)
            lines << file.key() + "={" + QByteArray::number(file.value()) + ",2026Y06M01D09h05m07s},";
        lines = lines.isEmpty() ? QByteArrayList{","} : lines;
        lines.first().prepend(is + '{');
        lines.last().back() = '}';
    }
    return lines;
}

QByteArray GreisFront::device(const QByteArray &command)
{
    if (command == "link rfsw")
        return QByteArray::number(m_rfSwitch) + "\r\n";
    if (command.startsWith("link rfsw"))
        m_rfSwitch = command.right(1).toInt();
    if (command.startsWith("link rfsw") || command == "++++" || command == "save" || command == "state temp")
        return "@00\r\n";
    if (m_rfSwitch == 1 && (command == "+++" || command == "ate0"))
        return "OK\r\n";
    if (m_rfSwitch == 1 && command == "at+csq")
        return "+CSQ: " + QByteArray::number(m_world.signalQuality) + ",99\r\nOK\r\n";
    return {};
}

bool GreisFront::isFixed() const
{
    const auto takes = [this](const QByteArray &port) { return formatOf(m_tree["/par" + port + "/imode"]); };
    for (const QByteArray client : {"/par/ntrip", "/par/mobile"})
        if (isServed(client))
            return takes(m_tree[client + "/data/port"]) == WorldFormat::Rtcm3;
    if (isServed("/par/net/tcpcl"))
        return takes("/dev/tcpcl/a") == WorldFormat::Rtcm3;
    return m_world.arriving() != WorldFormat::None
        && std::ranges::count(
            std::array{takes("/dev/ser/a"), takes("/dev/ser/b"), takes("/dev/ser/c"), takes("/dev/ser/d")},
            m_world.arriving());
}

QByteArray GreisFront::message(const QByteArray &id, const QString &fields) const
{
    const QByteArray text
        = id + QString::asprintf("%03X,", int(fields.size()) + 5).toLatin1() + fields.toLatin1() + ",@";
    quint8 check = 0;
    for (const char byte : text)
        check = std::rotl(check, 2) ^ quint8(byte);
    return checked(text + QByteArray(1, char(std::rotl(check, 2))).toHex().toUpper()) + "\r\n";
}

QByteArray GreisFront::epoch()
{
    const QString time = m_world.utc.toString("hhmmss.00");
    // Heights in any other datum differ.
    const WorldPlace place = m_world.solution(isFixed()).raised(m_tree["/par/pos/datum/cur"] == "W84" ? 0 : 1.3);
    QByteArray messages;
    if (m_messages.contains("DL"))
        messages += message("DL", isFixed() ? "DLINK,1,{B,T,0017,001,0120,0002,100.00}" : "DLINK,0");
    if (m_messages.contains("AB"))
        messages += message("AB", "BASLIN,V," + time + ",V,R,10.0,-20.0,5.0,0.01");
    if (m_messages.contains("AP"))
        messages += message("AP", "POSCOV,V," + time + ",V,R,1e-4,2e-4,3e-4,0,4e-5,5e-5,0,6e-5");
    if (m_messages.contains("NP"))
        messages += message("NP",
            QString("NAVPOS,V,%1,0,%2,{05,02},W84,%3,%4,%5,V,-016.4,0.60,0.80,%6,%6,36.0,0.0,123.4,V,N,0.0,0.0,100,%7")
                .arg(time, isFixed() ? "RR" : "AA", angle(place.latitude, "NS"), angle(place.longitude, "EW"),
                    QString::asprintf("%+.4f", place.height), isFixed() ? "0.010" : "1.500",
                    isFixed() ? "001" : "999"));
    return isBridged() ? QByteArray() : messages;
}

std::optional<Broadcast> GreisFront::broadcast() const
{
    const auto place = placeOf(m_tree[m_sends == WorldFormat::Rtcm3 ? "/par/ref/arp/gps/geo" : "/par/ref/pos/gps/geo"]);
    if (m_sends == WorldFormat::None)
        return std::nullopt;
    return Broadcast{m_sends, place && m_tree["/par/ref/avg/mode"] == "off" ? *place : m_world.antenna().raised(2),
        m_tree[m_sends == WorldFormat::Cmr ? "/par/cmr/base/stid" : "/par/rtcm/base/stid"].toInt()};
}
