#include "navcomfront.h"

#include <QtEndian>
#include <cmath>

namespace {

const QByteArrayList keys = QByteArray(
    "3RDPARTYRTKGLONASS ANTENNAHEIGHT COLDSTART DATUM DEFINESFSAT DYNAMICS ENABLEGEOFENCE FORCETALKERID FSCD "
    "GEOIDALMODEL "
    "GLONASSCORRECTION LOGFILEAUTOSTART NAVELEVMASK NAVMEASUSE PDOPLIMIT PORT PRDGPSMODE PRDGPSTIMEOUT PROFILE RADIO "
    "RAPIDRECOVERY REFSTNPOS RTGQUICKSTART RTKFIXMODE RTKFLOATTIMEOUT RTKMODE RTKNAVRESET RTKSYNCMODE RTKTIMEOUT "
    "SERIALMODE SHUTDOWN SOLIDEARTHTIDE STARFIREALTSAT STARFIREMODE TRACKELEVMASK TRACKINGMODE USEPROFILE")
                                .split(' ');

QByteArray checkText(const QByteArray &bytes)
{
    quint16 crc = 0;
    for (const char byte : bytes) {
        crc ^= quint16(quint8(byte) << 8);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1);
    }
    return QString::asprintf("*%04X\r\n", crc).toLatin1();
}

QByteArray line(const QByteArray &name, const QByteArray &text) { return '[' + name + ']' + text + "\r\n"; }

} // namespace

NavcomFront::NavcomFront(ReceiverWorld &world) : ReceiverFront(world)
{
    m_settings = {{"PING", "3"}, {"USEPROFILE", "NONE"}, {"PROFILE", "\"FIELD\""}, {"PRODUCTINFO", "SF-3050,10280,2"},
        {"INPUTSWOPTION", "OPTION_L1: 1, OPTION_L2: 1, OPTION_G1: 1, OPTION_DATARATE: 10, OPTION_NAVRATE: 5"},
        {"PRDGPSMODE SFRTG", "SFRTG,OFF,INTERNAL"}, {"RTKMODE", "ROVER,RTCM,0,,STATIC,Auto,X_OFF"},
        {"3RDPARTYRTKGLONASS", "ON,UNKNOWN"}, {"DEFINESFSAT", "NONE"}, {"RAPIDRECOVERY", "ENABLE,9"},
        {"RADIO", "OFF,464.75000,500,-118,3,12.5,1"}, {"RTGQUICKSTART", "0,0,0,0,0,0"}, {"LOGFILEAUTOSTART", "OFF"}};
}

/// Packets of corrections may arrive between the commands.
std::optional<QByteArray> NavcomFront::cut(QByteArray &input)
{
    while (input.startsWith("[PACKB]")) {
        const int length = input.size() < 11 ? 0 : qFromLittleEndian<quint16>(input.constData() + 7);
        if (input.size() < length + 14)
            return std::nullopt;
        QByteArray body = input.mid(7, length);
        const bool isWhole = input.mid(7 + length, 7) == checkText(body) && body[2] == ~body[0];
        input.remove(0, length + 14);
        const char contents = body[9];
        for (char &byte : body.remove(0, 11))
            byte ^= 0x55;
        if (isWhole && contents == 3)
            m_world.takeCorrections(body);
        m_hasServicePackets |= isWhole && contents == 1 && body.contains("STARFIRE");
    }
    return ReceiverFront::cut(input);
}

std::optional<QByteArray> NavcomFront::refusal(const QByteArray &command) { return line("??", ' ' + command); }

std::optional<QByteArray> NavcomFront::answer(const QByteArray &command)
{
    const QByteArray name = command.mid(1, command.indexOf(']') - 1), values = command.mid(name.size() + 2);
    const QByteArray ok = line("OK", ' ' + name);
    if (name == "OUTPUT")
        return ok + output(values.split(','));
    if (name == "VERSION")
        return line(name, values + ",\"03.01.12 CORE NAV 4.2\"");
    if (const std::optional<QByteArray> done = fileCommand(name, values))
        return done;
    if (name == "PRDGPSMODE" && values.isEmpty())
        return line(name, "RTCM1,OFF") + line(name, m_settings["PRDGPSMODE SFRTG"]);
    if (values.isEmpty() && m_settings.contains(name))
        return line(name, m_settings[name]);
    if (!keys.contains(name))
        return refusal(command);
    if (name == "RTGQUICKSTART")
        m_settings[name] = values.startsWith("START") ? "2,50,20,0,0,0" : "0,0,0,0,0,0";
    else if (name == "RADIO") // switch and tuning are set separately
        m_settings[name]
            = values.contains(',') ? setting(name) + values : values + m_settings[name].mid(setting(name).size());
    else if (name == "RTKMODE" && values.count(',') < 6)
        m_settings[name] = values + QByteArray(6 - values.count(','), ',') + setting(name, 6);
    else if (!values.isEmpty())
        m_settings[name == "PRDGPSMODE" ? name + ' ' + values.split(',')[0] : name] = values;
    return ok;
}

QByteArray NavcomFront::output(const QByteArrayList &values)
{
    if (!values.value(3).isEmpty()) // output for another port
        return {};
    if (values.value(1) == "ONCE")
        return message(values[0]);
    m_outputs.removeIf([&](const QByteArray &name) { return values[0] == "NONE" || name == values[0]; });
    if (values.value(1) == "ONTIME" || values.value(1) == "ONCHANGE")
        m_outputs << values[0];
    return {};
}

std::optional<QByteArray> NavcomFront::fileCommand(const QByteArray &name, const QByteArray &values)
{
    if (name == "FSDRIVE")
        return line(name, "A: FAT, TOTAL: 1950000 KB, FREE: 1200000 KB");
    if (name == "FSDIR") {
        QByteArray lines = line(name, "VOLUME SERIAL NUMBER IS 1") + line(name, "12/31/2013 23:59:58 <DIR> ..");
        for (const QByteArray &file : m_world.files.keys())
            lines
                += line(name, "12/31/2013 23:59:58  " + QByteArray::number(m_world.files[file]) + ' ' + file.toUpper());
        return lines + line(name, "2 DIR(S)");
    }
    if (name == "FSDELETE")
        return line(name, m_world.files.remove(QByteArray(values).replace('"', "")) ? "DELETED" : "UNKNOWN FILE");
    if (name == "FSFORMAT") {
        m_world.files.clear();
        return line("OK", " FSFORMAT") + line(name, "A: \"FORMATTING 50%\"") + line(name, "A: \"FORMATTING DONE\"");
    }
    if (name != "LOGFILE")
        return std::nullopt;
    if (values == "A:,START")
        m_world.files[m_world.loggingFile = "log" + QByteArray::number(m_world.files.size() + 1) + ".nav"] = 1024;
    else if (values == "A:,STOP")
        m_world.loggingFile.clear();
    return (values.isEmpty() ? "" : line("OK", " LOGFILE"))
        + line(name, m_world.loggingFile.isEmpty() ? "A: STOPPED" : "A: RUNNING");
}

bool NavcomFront::isFixed() const
{
    const WorldFormat arriving = m_world.arriving();
    const bool isTunedAway = setting("RADIO") == "ON" && setting("RADIO", 1).toDouble() != 461.025;
    return !isTunedAway && setting("RTKMODE") == "ROVER" && arriving != WorldFormat::None
        && setting("RTKMODE", 1).startsWith(arriving == WorldFormat::Cmr ? "CMR" : "RTCM");
}

std::optional<Broadcast> NavcomFront::broadcast() const
{
    const QByteArray mode = setting("RTKMODE");
    if (!mode.startsWith("Base") || setting("RTKMODE", 3).isEmpty())
        return std::nullopt;
    const auto number = [this](int index) { return setting("REFSTNPOS", index).toDouble(); };
    const auto angle = [&](int at) {
        return std::copysign(std::abs(number(at)) + number(at + 1) / 60 + number(at + 2) / 3600, number(at));
    };
    return Broadcast{mode.contains("CMR") ? WorldFormat::Cmr
            : mode.contains("1003")       ? WorldFormat::Rtcm3
                                          : WorldFormat::Rtcm2,
        {angle(0), angle(3), number(6)}, setting("RTKMODE", 2).toInt()};
}

QByteArray NavcomFront::epoch()
{
    QByteArray all;
    for (const QByteArray &name : m_outputs)
        all += message(name);
    return all;
}

QByteArray NavcomFront::block(const QByteArray &name, const QByteArray &data, int status) const
{
    QByteArray body = QByteArray(9, char(status)) + data;
    putAt(body, 0, quint16(body.size()));
    putAt(body, 2, quint16(m_world.gpsWeek()));
    putAt(body, 4, quint32(m_world.gpsSeconds()) * 1000);
    return '[' + name + ']' + checked(body) + checkText(body);
}

QByteArray NavcomFront::positionBlock() const
{
    const WorldPlace place = m_world.solution(isFixed()).raised(-setting("ANTENNAHEIGHT", 2).toDouble() / 1000
        - (setting("GEOIDALMODEL") == "NONE" ? 0 : m_world.geoid) + (setting("DATUM") == "WGS84" ? 0 : 1.2));
    const qint64 north = std::llround(place.latitude * 3600 * 32768),
                 east = std::llround(place.longitude * 3600 * 32768);
    const quint16 sigma = isFixed() ? 10 : 1500;
    std::array<quint64, 2> used{};
    for (const ReceiverWorld::Satellite &satellite : m_world.sky)
        used[satellite.number >= 65] |= quint64(satellite.isUsed) << (satellite.number - 1) % 64;
    QByteArray data(1, '\5');
    putAt(data, 1, std::array{qint32(north >> 4), qint32(east >> 4)});
    putAt(data, 9, quint8((north & 15) << 4 | (east & 15)));
    putAt(data, 10, qint32(std::lround(place.height * 1000)));
    putAt(data, 17, std::array{sigma, sigma, sigma});
    putAt(data, 23, std::array<quint8, 3>{10, 0, 20});
    putAt(data, 29, quint16(1024)); // moves east at a metre per second
    putAt(data, 36, quint8(isFixed() ? 0x79 : m_hasServicePackets ? 0x20 : 0));
    putAt(data, 37, quint16(isFixed() ? 10 : 0));
    putAt(data, 49, quint8(3));
    putAt(data, 50, used);
    return block("PVT1B", data);
}

/// Returns the block with the baseline: east, north and up from the base to the rover, on the rover's horizon.
QByteArray NavcomFront::baselineBlock() const
{
    QByteArray data(40, '\0');
    if (isFixed() && m_world.receivedBasePosition) {
        const WorldPlace rover = m_world.antenna();
        const auto here = rover.earthCentred(), base = m_world.receivedBasePosition->antenna.earthCentred();
        const auto towards = [&](const WorldPlace &near) {
            const auto there = near.earthCentred();
            double along = 0;
            for (size_t i = 0; i < 3; ++i)
                along += (here[i] - base[i]) * (there[i] - here[i]);
            return qint32(std::lround(along / rover.metresTo(near) * 2048));
        };
        data[0] = 5;
        putAt(data, 22,
            std::array{towards({rover.latitude, rover.longitude + 1e-5, rover.height}),
                towards({rover.latitude + 1e-5, rover.longitude, rover.height}), towards(rover.raised(1))});
    }
    return block("RTKSTATUS1B", data);
}

QByteArray NavcomFront::message(const QByteArray &name) const
{
    if (name == "PVT1B")
        return positionBlock();
    if (name == "RTKSTATUS1B")
        return baselineBlock();
    if (name == "SFLICENSEB")
        return block(name, QByteArray::fromHex("01 0000000000  0101 00000000 1027 1127 0040 0000 0000"));
    if (name == "SFSTATUS1B")
        return block(name, QByteArray::fromHex("9201000001 04").leftJustified(35, '\0'));
    if (name == "SFSATLIST1B")
        return block(name, QByteArray::fromHex("01 9201 0000000000000000 2D 01"));
    if (name == "CHNLSTATUS1B") // GPS 2 with L1 and L2, an SBAS satellite, GLONASS slot 2 with G1
        return block(name,
            QByteArray::fromHex("02023E14 000064B00000 000464A00000  7A012814 000064B00000  2701374B 006864A40000"), 3);
    if (name == "ECHODGPSB" && isFixed())
        return block(name, QByteArray::fromHex("70D300133ED7FF")); // RTCM 1005 of station 2047
    if (name == "BASEINFOA")
        return line(name, "33.5,S,70.25,W,567.8");
    if (name == "BATSTAT")
        return line(name, "BAT1,ON,5.0,7.9,25.0,GOOD,0.0,0.0,NONE");
    return name == "RADIOSTAT" ? line(name, "-90,464.75,500,-118,3,V 1.0,1234,12.5,1") : QByteArray();
}
