#include "stxfront.h"

#include <QtEndian>
#include <numbers>

namespace {

constexpr double radian = 180 / std::numbers::pi;

template <class... Numbers> QByteArray big(Numbers... numbers)
{
    QByteArray bytes;
    ((bytes += QByteArray(sizeof numbers, 0), qToBigEndian(numbers, bytes.end() - sizeof numbers)), ...);
    return bytes;
}

char sumOf(const QByteArray &bytes) { return char(std::accumulate(bytes.begin(), bytes.end(), 0)); }
char exclusiveOr(const QByteArray &bytes)
{
    return std::accumulate(bytes.begin(), bytes.end(), char(0), std::bit_xor<char>());
}

std::optional<QByteArray> takeCounted(QByteArray &input, int lengthAt, int frameSize)
{
    if (input.size() <= lengthAt || input.size() < quint8(input[lengthAt]) + frameSize)
        return std::nullopt;
    const QByteArray frame = input.left(quint8(input[lengthAt]) + frameSize);
    input.remove(0, frame.size());
    return frame;
}

WorldPlace placeAt(const QByteArray &bytes, int at)
{
    const auto number = [&](int index) { return qFromBigEndian<double>(bytes.constData() + at + 8 * index); };
    return {number(0) * radian, number(1) * radian, number(2)};
}

QByteArray dollars(const QByteArray &header, const QByteArray &data)
{
    return "$$" + header + data + exclusiveOr(header + data) + "\r\n";
}

} // namespace

bool StxFront::takeCorrections(QByteArray &input)
{
    while (input.startsWith('\xD3')) {
        const std::optional<QByteArray> corrections = takeCounted(input, 2, 6);
        if (!corrections)
            return false;
        m_world.takeCorrections(*corrections);
    }
    return true;
}

std::optional<QByteArray> StxFront::cut(QByteArray &input)
{
    if (!takeCorrections(input))
        return std::nullopt;
    input.remove(0, input.contains('\2') ? input.indexOf('\2') : input.size());
    return takeCounted(input, 3, 6);
}

QByteArray StxFront::packet(int type, const QByteArray &data) const
{
    const QByteArray summed = big(quint8(isFixed() ? 0x40 : 0), quint8(type), quint8(data.size())) + data;
    return checked('\2' + summed + sumOf(summed) + '\3');
}

std::optional<QByteArray> StxFront::answer(const QByteArray &request)
{
    const QByteArray data = request.mid(4, request.size() - 6);
    bool isGood = request.endsWith(sumOf(request.mid(1, request.size() - 3)) + QByteArray("\3"));
    switch (isGood ? quint8(request[2]) : 0) {
    case 0x06:
        return packet(0x07, "44123456R8 GNSS 003200031000301");
    case 0x08:
        return packet(0x09, "0007000085");
    case 0x4A:
        return packet(0x4B, QByteArray(29, char(m_port + 1)) + big(quint16(40000), quint8(25)));
    case 0x6F:
        return packet(0x6E, "PRODUCT,R8;PORT," + QByteArray::number(m_port) + ",9600");
    case 0x9C:
        return directory();
    case 0x4C:
        m_world.files[m_world.loggingFile = "34561520.T00"] += 1024;
        break;
    case 0x4D:
        m_world.loggingFile.clear();
        break;
    case 0x03:
        m_world.logComments << data;
        break;
    case 0xA0:
        isGood = m_world.files.remove(data);
        break;
    case 0x64:
        isGood = data.startsWith(QByteArray::fromHex("00000003000100"));
        for (int at = 7; isGood && at < data.size(); at += quint8(data[at + 1]) + 2)
            isGood = apply(data[at], data.mid(at + 2, quint8(data[at + 1])));
        break;
    default:
        isGood = isGood && QByteArray("\x01\x5A\x77\x84").contains(request[2]);
    }
    return isGood ? "\x06" : "\x15";
}

bool StxFront::apply(int type, const QByteArray &record)
{
    if (type == 8 && record.size() == 12) {
        m_antennaHeight = qFromBigEndian<double>(record.constData());
    } else if (type == 3 && record.size() == 37) {
        m_base.antenna = placeAt(record, 10);
        m_base.station = qFromBigEndian<quint16>(record.constData() + 34);
    } else if (type == 7) {
        const int message = quint8(record[0]), port = record[1];
        const bool isOn = record[2] != 0;
        if (port == m_port && (message == 0xFF || (message == 10 && record[4] == 0)))
            m_reports.clear();
        else if (port == m_port && message == 10 && !m_reports.contains(record[4]))
            m_reports << record[4];
        if (port == 1 && (message == 0xFF || message == 2 || message == 3))
            m_base.format = !isOn  ? WorldFormat::None
                : message == 2     ? WorldFormat::Cmr
                : record[4] & 0x20 ? WorldFormat::Rtcm3
                                   : WorldFormat::Rtcm2;
    } else {
        return QList{1, 2, 10, 16, 25}.contains(type);
    }
    return true;
}

QByteArray StxFront::report(int type) const
{
    const WorldPlace place = m_world.solution(isFixed()).raised(-m_antennaHeight);
    const float deviation = isFixed() ? 0.01f : 1.5f;
    QByteArray sky(1, char(m_world.sky.size()));
    switch (type) {
    case 1:
        return big(quint32(m_world.gpsSeconds()) * 1000, quint16(m_world.gpsWeek()), quint8(m_world.usedSatellites()),
            quint8(0x0F), quint8(isFixed() ? 7 : 0), quint8(0));
    case 2:
        return big(place.latitude / radian, place.longitude / radian, place.height);
    case 6:
        return big(10.0, -20.0, 5.0);
    case 8:
        return big(quint8(1), 1.5f, 0.5f, 0.0f);
    case 9:
        return big(2.0f, 1.2f, 1.6f, 1.0f);
    case 11:
        return big(0.0f, 1e-4f, 4e-5f, 5e-5f, 2e-4f, 6e-5f, 3e-4f, 1.0f);
    case 12:
        return big(0.0f, deviation, deviation * 1.1f, 0.0f, deviation * 2, 0.0f); // the east deviation comes first
    case 35:
        return big(quint8(isFixed() ? 8 : 0)) + "BASE0017" + big(quint16(17), 51.1 / radian, -115.3 / radian, 1300.0);
    }
    for (const ReceiverWorld::Satellite &each : m_world.sky)
        sky += big(quint8(each.number % 64)) + (type == 34 ? big(quint8(each.number > 64 ? 2 : 0)) : QByteArray())
            + big(quint8(each.isUsed ? 0x40 : 0), quint8(0), quint8(each.elevation), quint16(each.azimuth), quint8(180),
                quint8(0))
            + QByteArray(type == 34, 0);
    return sky;
}

QByteArrayList StxFront::pages()
{
    constexpr int pageSize = 120;
    QByteArray records;
    for (const int type : m_reports) {
        const QByteArray data = report(type);
        records += big(quint8(type), quint8(data.size())) + data;
    }
    QByteArrayList all;
    ++m_counter;
    for (int at = 0; at < records.size(); at += pageSize)
        all << packet(0x40,
            big(m_counter, quint8(at / pageSize), quint8((records.size() - 1) / pageSize)) + records.mid(at, pageSize));
    return all;
}

QByteArray StxFront::directory() const
{
    constexpr int pageSize = 3 * 31;
    QByteArray entries, all;
    for (auto file = m_world.files.begin(); file != m_world.files.end(); ++file)
        entries += (char(file.key() == m_world.loggingFile) + file.key().leftJustified(14, 0)
            + big(quint32(file.value()), quint32(1'464'000'000)))
                       .leftJustified(31, 0);
    for (int at = 0; at == 0 || at < entries.size(); at += pageSize)
        all += packet(0x9D, char(at + pageSize < entries.size() ? 0x80 : 0) + entries.mid(at, pageSize));
    return all;
}

std::optional<Broadcast> StxFront::broadcast() const
{
    return m_base.format == WorldFormat::None ? std::nullopt : std::optional(m_base);
}

std::optional<QByteArray> StxControllerFront::refusal(const QByteArray &packet)
{
    return packet[1] == 11 ? StxFront::refusal(packet) : std::nullopt;
}

std::optional<QByteArray> StxControllerFront::answer(const QByteArray &packet)
{
    const QByteArray data = packet.mid(4, quint8(packet[3]));
    if (packet[1] == 11)
        return StxFront::answer(data);
    if (packet[1] == 8)
        m_base.format = data[0] & 1 ? m_baseFormat : WorldFormat::None;
    if (packet[1] != 114)
        return m_controller.answer(packet);
    if (data.size() == 35) {
        m_baseFormat = data[0] == 0 ? WorldFormat::Rtcm2 : data[0] == 1 ? WorldFormat::Rtcm3 : WorldFormat::Cmr;
        m_base = {WorldFormat::None, placeAt(data, 11), quint8(data[1])};
    }
    const WorldPlace &place = m_base.antenna;
    const QByteArray reply = packet.left(3) + char(35) + QByteArray(11, ' ')
        + big(place.latitude / radian, place.longitude / radian, place.height);
    return reply + exclusiveOr(reply);
}

std::optional<QByteArray> StxModemFront::cut(QByteArray &input)
{
    takeCorrections(input);
    if (m_isAtDevice && input.startsWith('\x55'))
        return takeCounted(input, 2, 4);
    return input.startsWith('$') || m_isAtDevice ? m_modem.cut(input) : StxFront::cut(input);
}

std::optional<QByteArray> StxModemFront::refusal(const QByteArray &command)
{
    return command.startsWith('\2') ? StxFront::refusal(command) : std::nullopt;
}

std::optional<QByteArray> StxModemFront::answer(const QByteArray &command)
{
    if (command.startsWith('\x55'))
        return m_world.radio ? std::optional(m_world.radio(command)) : std::nullopt;
    if (command.startsWith("$\x35"))
        m_isAtDevice = command[5] != 0;
    if (command.startsWith("$\x3B"))
        m_input = command[5];
    return command.startsWith('\2') ? StxFront::answer(command) : m_modem.answer(command);
}

WorldFormat StxModemFront::arriving() const
{
    constexpr int fromRadio = 3, fromHandheld = 6;
    return m_input == fromRadio ? m_world.onAir : m_input == fromHandheld ? m_world.arriving() : m_modem.arriving();
}

std::optional<QByteArray> StxControlBoardFront::cut(QByteArray &input)
{
    takeCorrections(input);
    return input.startsWith('$') ? takeCounted(input, 4, 9) : StxFront::cut(input);
}

std::optional<QByteArray> StxControlBoardFront::refusal(const QByteArray &command)
{
    return command.startsWith('\2') ? StxFront::refusal(command) : std::nullopt;
}

std::optional<QByteArray> StxControlBoardFront::answer(const QByteArray &command)
{
    if (command.startsWith('\2'))
        return StxFront::answer(command);
    const QByteArray name = command.mid(2, 2), data = command.mid(6, command.size() - 9);
    const auto reply = [&](const QByteArray &told) { return dollars(name + char(told.size()) + '\0', told); };
    if (command != reply(data))
        return std::nullopt;
    if (name == "VC" && data.isEmpty()) {
        QByteArray status = QByteArray(7, 0) + "3001234\x14\x1E\x0C\x1F";
        for (const auto &[at, value] :
            QList<std::pair<int, int>>{{19, 52}, {20, 21}, {29, m_config[0]}, {30, m_config[1]}, {32, m_config[3]},
                {33, 79}, {34, 85}, {43, 13}, {45, 4}, {46, m_config[4]}, {48, m_config[5]}, {49, 0}})
            putAt(status, at, char(value));
        return reply(status.mid(6));
    }
    if (name == "GB" && data.isEmpty())
        return m_world.sourceTable();
    if (name == "GB") {
        m_isServed = data.mid(1, 5) == QByteArray("HILL", 5) && m_connection.mid(6, 6).toHex() == "c00002070835"
            && m_connection.mid(59).startsWith(m_world.casterLogin.toBase64() + '\0') && m_connection.endsWith("kkk");
        return m_isServed ? std::optional(reply("\2")) : std::nullopt;
    }
    if (!data.isEmpty() && (name == "VC" || name == "GC"))
        (name == "VC" ? m_config : m_connection) = data;
    return reply(name == "GC" && data.isEmpty() ? m_connection : QByteArray());
}

WorldFormat StxControlBoardFront::arriving() const
{
    if (m_config[1] == 0) // there is radio only in a world that has one
        return m_world.radio ? m_world.onAir : WorldFormat::None;
    return m_config[1] == 2              ? m_world.arriving()
        : m_config[1] == 1 && m_isServed ? WorldFormat::Rtcm3
                                         : WorldFormat::None;
}

std::optional<QByteArray> ChcFront::cut(QByteArray &input)
{
    input.remove(0, input.contains('$') ? input.indexOf('$') : input.size());
    return takeCounted(input, 5, 9);
}

QByteArray ChcFront::system() const
{
    QByteArray information = QByteArray("X91 912345 ").leftJustified(52, 0).append("8.13").leftJustified(128, 0);
    information[59] = 1;
    information[90] = m_hasStxBoard ? 2 : 1;
    information[126] = m_hasStxBoard ? 5 : 2;
    return information;
}

std::optional<QByteArray> ChcFront::answer(const QByteArray &packet)
{
    const QByteArray name = packet.mid(2, 2), data = packet.mid(6, packet.size() - 9);
    const auto reply = [](const QByteArray &as, const QByteArray &told = {}) {
        return dollars(as + '\x81' + char(told.size()), told);
    };
    if (packet != dollars(packet.mid(2, 4), data) || (packet[4] & 15) != (name == "VS" ? 11 : 8))
        return std::nullopt;
    if (name == "SI")
        return reply(name, system().left(55)) + reply(name, system().mid(55, 55)) + reply(name, system().mid(110));
    if (name == "SD")
        return reply(name, QByteArray(5, 73));
    if (name == "VS")
        return exclusiveOr(data) ? std::nullopt
                                 : std::optional(reply("VI", radio(quint8(data[1]), data.mid(5, quint8(data[3])))));
    if (name == "VD")
        return m_world.takeCorrections(data), "";
    if (name == "RG")
        m_framesLeft = quint8(data[0]);
    else if (name == "RZ" && data.size() <= 55)
        handToBoard(data);
    else if (name == "RM")
        m_oem.answer(QByteArray("interfacemode com2 ")
            + (data == "J"        ? "rtcm"
                    : data == "j" ? "rtcmv3"
                                  : "cmr")
            + " novatel");
    else if (name == "FY")
        m_world.logComments << data;
    else if (!QByteArrayList{"ST", "SJ", "SG", "VR"}.contains(name))
        return std::nullopt;
    return reply(name);
}

void ChcFront::handToBoard(const QByteArray &piece)
{
    m_boardInput += piece;
    if (m_hasStxBoard) {
        while (const auto packet = m_stx.cut(m_boardInput))
            m_stx.answer(*packet);
        return;
    }
    while (auto line = m_oem.cut(m_boardInput))
        m_oem.answer(line->startsWith("log com2") ? line->replace("b ontime", " ontime") : *line);
}

QByteArray ChcFront::radio(int command, const QByteArray &data)
{
    m_radio[command] = data;
    QByteArray values(3, 0);
    if (command == 99) {
        const QByteArray login = QByteArray("HILL\0m\0", 7) + QByteArray(m_world.casterLogin).replace(':', '\0') + '\0';
        values[0] = m_radio[107] == login && m_radio[82].toHex() == "c0000207083501" ? 4 : 2;
        m_world.onAir = values[0] == 4 ? WorldFormat::Rtcm3 : WorldFormat::None;
        values += QByteArray(2, 0);
    } else if (command == 110) {
        values = m_radio[96] + m_radio[109] + QByteArray(2, 0);
    } else if (command == 133) {
        values = QByteArray("\x1A\x89").repeated(16) + QByteArray(2, 0);
    } else if (command == 118 || command == 121 || command == 131 || command == 135) {
        values = m_radio[command - 1] + QByteArray(2, 0);
    }
    const QByteArray reply
        = big(quint8(0x40), quint8(command), quint8(~command), quint8(values.size() + 2)) + QByteArray(3, 0) + values;
    return reply + exclusiveOr(reply);
}

QByteArray ChcFront::epoch()
{
    m_stx.isDamaging = m_oem.isDamaging = isDamaging;
    QByteArrayList frames = m_hasStxBoard ? m_stx.pages() : QByteArrayList();
    for (QByteArray rest = m_hasStxBoard ? QByteArray() : m_oem.epoch(); !rest.isEmpty();
         rest.remove(0, frames.last().size()))
        frames << rest.left(
            rest[0] == '$' ? rest.indexOf('\n') + 1 : 32 + qFromLittleEndian<quint16>(rest.constData() + 8));
    QByteArray pieces;
    for (const QByteArray &frame : frames) {
        if (m_framesLeft == 0)
            break;
        --m_framesLeft;
        for (int at = 0; at < frame.size(); at += 55)
            pieces += dollars(QByteArray("RG\x81") + char(frame.mid(at, 55).size()), frame.mid(at, 55));
    }
    return pieces;
}
