// The controllers and modems around an OEM4 board.
#include "oemfront.h"

namespace {

char exclusiveOr(const QByteArray &bytes)
{
    return std::accumulate(bytes.begin(), bytes.end(), char(0), std::bit_xor<char>());
}

QByteArray takeFirst(QByteArray &input, qsizetype count)
{
    const QByteArray first = input.left(count);
    input.remove(0, count);
    return first;
}

} // namespace

std::optional<QByteArray> OemControllerFront::cut(QByteArray &input)
{
    const auto isPacket = [&](qsizetype at) {
        return input[at] == m_mark && (at + 2 >= input.size() || input[at + 1] == char(~input[at + 2]));
    };
    qsizetype start = 0;
    while (start < input.size() && !isPacket(start))
        ++start;
    m_world.takeCorrections(takeFirst(input, start)); // everything else is for the board's correction port
    const qsizetype length = input.size() < 4 ? 4 : quint8(input[3]) + (m_mark == '^' ? 5 : 6);
    return input.size() < length ? std::nullopt : std::optional(takeFirst(input, length));
}

QByteArray OemControllerFront::reply(int command, const QByteArray &data) const
{
    const QByteArray packet = QByteArray(1, m_mark) + char(command) + char(~command) + char(data.size()) + data;
    return m_mark == '^' ? packet + exclusiveOr(packet) : packet + QByteArray("\0\0\r\n", 4);
}

std::optional<QByteArray> OemControllerFront::refusal(const QByteArray &packet)
{
    return packet[1] == 11 ? OemFront::refusal(packet) : std::nullopt;
}

std::optional<QByteArray> OemControllerFront::answer(const QByteArray &packet)
{
    const int command = quint8(packet[1]);
    const QByteArray data = packet.mid(4, quint8(packet[3]));
    const QByteArrayList login = m_world.casterLogin.split(':');
    if (m_mark == '^' && exclusiveOr(packet) != 0)
        return std::nullopt;
    switch (command) {
    case 11:
        return OemFront::answer(data.trimmed());
    case 1:
    case 2:
    case 3:
    case 4:
    case 17:
    case 18:
        return reply(command, "text " + QByteArray::number(command));
    case 5:
        return reply(command, m_mark == '^' ? QByteArray("\x03\xE8") : QByteArray("\0\0\xE8\x03\x01\x04", 6));
    case 8:
        setLink(data);
        return reply(command);
    case 24:
    case 25:
        (command == 24 ? m_isModemOn : m_isRadioOn) = data == "\1";
        return reply(command);
    case 26:
        return reply(command, "\1");
    case 40:
        return reply(command, QByteArray(1, char(m_isModemOn ? m_world.signalQuality : 99)));
    case 50: {
        const QByteArray table = m_world.sourceTable();
        return reply(50, "\1") + reply(51, table.left(100)) + reply(51, table.mid(100)) + reply(50, QByteArray(1, 0));
    }
    case 53:
    case 56:
        m_isServed = command == 56 && data.contains("\4HILL")
            && data.endsWith(char(login[0].size()) + login[0] + char(login[1].size()) + login[1] + '\0');
        return reply(command);
    case 33:
    case 34:
    case 35:
        return reply(command);
    case 67:
        m_channel = data[0];
        [[fallthrough]];
    case 115:
        return reply(command, QByteArray(1, 0));
    case 66:
        return m_isRadioOn ? std::optional(reply(command, QByteArray("\2\0", 2) + char(m_channel))) : std::nullopt;
    case 114: {
        const QByteArrayList place = data.mid(3, data[2]).split(' ');
        m_base = {data[0] == 0 ? WorldFormat::Rtcm2
                : data[0] == 1 ? WorldFormat::Rtcm3
                               : WorldFormat::Cmr,
            {place[0].toDouble(), place[1].toDouble(), place[2].toDouble()}, quint8(data[1])};
        return reply(command);
    }
    }
    return std::nullopt;
}

/// Configures the board for a data link, as the controller does by itself.
void OemControllerFront::setLink(const QByteArray &data)
{
    m_link = quint8(data[0]);
    m_fix.reset();
    m_takes = data.size() == 5 ? QByteArrayList{"rtcm", "rtcmv3", "cmr"}.value(data[1]) : "none";
    if (m_link & 1 && m_base) {
        m_fix = m_base->antenna;
        m_gives = "rtcmv3";
        m_correctionLogs = {"rtcm1006", "rtcm1004"};
    }
}

std::optional<Broadcast> OemControllerFront::broadcast() const
{
    const std::optional<Broadcast> board = OemFront::broadcast();
    if (!board || (m_link & 0x10 && !m_isRadioOn))
        return std::nullopt;
    return Broadcast{m_base->format, board->antenna, m_base->station};
}

WorldFormat OemControllerFront::arriving() const
{
    if (m_link & 0x20)
        return m_isModemOn && m_isServed ? WorldFormat::Rtcm3 : WorldFormat::None;
    return m_link & 0x10 && !m_isRadioOn ? WorldFormat::None : m_world.arriving();
}

std::optional<QByteArray> OemModemFront::cut(QByteArray &input)
{
    if (input.startsWith('$')) {
        const qsizetype length = input.size() < 4 ? 4 : quint8(input[3]) + 6;
        return input.size() < length ? std::nullopt : std::optional(takeFirst(input, length));
    }
    if (m_isAtModem && input.startsWith("SOUTH")) // these commands have no line end
        return takeFirst(input, input.size()).trimmed();
    return OemFront::cut(input);
}

std::optional<QByteArray> OemModemFront::refusal(const QByteArray &command)
{
    return m_isAtModem || command.startsWith('$') ? std::nullopt : OemFront::refusal(command);
}

std::optional<QByteArray> OemModemFront::answer(const QByteArray &command)
{
    if (!command.startsWith('$'))
        return !m_isAtModem                ? OemFront::answer(command)
            : command.startsWith("SOUTH,") ? std::optional(modem(command))
                                           : std::nullopt;
    if (command[1] == 52)
        return "\r\n$GPXXX,S82V1234567,0,20301231,0,0,GPRS,1.2,0,ROVER,0\r\n";
    if (command[1] == 62)
        return "\r\n$GPYYY,80,0\r\n";
    if (command[1] == 53)
        m_isAtModem = command[5] == 2;
    if (command[1] == 59)
        m_input = command[5];
    return command;
}

QByteArray OemModemFront::modem(const QByteArray &command)
{
    const QByteArrayList words = command.split(',');
    if (words[1] == "IPSET")
        m_mountpoint = words.value(4);
    if (words[1] == "USER")
        m_login = words.value(2);
    if (words[1] == "CSQ")
        return "SOUTH,CSQ," + QByteArray::number(m_world.signalQuality) + "\r\n";
    if (words[1] == "READALL")
        return "SOUTH,ALL,,,,,,,old.example,80," + m_login + ",,,,internet,\r\n";
    if (words[1] == "OPEN" || words[1] == "CLOSE")
        m_isServed = words[1] == "OPEN" && m_mountpoint == "HILL" && m_login == m_world.casterLogin;
    const QByteArray done = "SOUTH," + words[1] + ",OK\r\n";
    return words[1] != "OPEN" ? done : done + (m_isServed ? "ICY 200 OK\r\n" : m_world.sourceTable());
}

WorldFormat OemModemFront::arriving() const
{
    return m_input == 5 ? m_world.arriving() : m_input == 4 && m_isServed ? WorldFormat::Rtcm3 : WorldFormat::None;
}
