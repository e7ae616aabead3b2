// Instruments that answer with ACK, NAK and lists.
#include "plainfront.h"

#include <QMap>

namespace {

const QByteArray ack = "\x06", nak = "\x15";

/// An instrument that only knows commands of a single byte.
class ByteFront : public PlainFront {
public:
    qsizetype commandLength(const QByteArray &input) const override
    {
        return !input.isEmpty() && input[0] < ' ' ? 1 : StationFront::commandLength(input);
    }
    QByteArray refusal(const QByteArray &) const override { return nak; }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command == "\x12")
            return {};
        const double slope = command == "\x11" ? distance(world) : 0;
        return print("%07.0f ", slope * 1000) + dms(world.zenith) + ' ' + dms(world.circle()) + " \r\n";
    }
};

class SetFront : public ByteFront {
public:
    SetFront() { ownConstant = lastUsersConstant; }

    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command.size() == 1)
            return command == "\x12" ? ack : ByteFront::answer(command, world);
        const QByteArray line = command.chopped(2);
        if (const QByteArray list = read(line, world); !list.isEmpty())
            return list + "\r\n";
        return set(line, world) ? ack : nak;
    }

protected:
    virtual QByteArray read(const QByteArray &line, StationWorld &world)
    {
        const QByteArray head = print(" %d000,0,1.500,0,", isInFeet);
        const QByteArray angles = world.isLevel() ? packed(world.zenith) + ',' + packed(world.circle()) : "E114,E115";
        const QMap<QByteArray, QByteArray> lists{
            {"Ea", "Ea" + head + (metres(world) ? print("%.4f,", distance(world)) : "E200,") + angles},
            {"Ee",
                "Ee" + head + angles + ',' + packed(crossSense() * world.crossTilt) + ',' + packed(-world.lengthTilt)},
            {"A", "A SET3X,104233,4100,2506"}, {"B", print("B %d,0,0,17,0,0,0,1,0,0,0,0", isInFeet)}, {"C", "C 0"}};
        return lists.value(line);
    }

    virtual bool set(const QByteArray &line, StationWorld &world)
    {
        if (const auto m = match(line, R"(/Dc (\d+\.\d{4}))"); !m.isEmpty())
            world.setCircle(fromPacked(m[1]));
        else if (line == print("/B %d,0,0,0,0,0,0,1,0,0,0,0", isInFeet))
            ownConstant = 0;
        else if (line.startsWith("/C "))
            isReflectorless = line == "/C 2";
        else
            return !match(line, R"(X[a-e]|\*GLON|\*GLOFF)").isEmpty();
        return true;
    }

    virtual double crossSense() const { return -1; }
};

class SrxFront : public SetFront {
public:
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (const auto m = match(command, R"(\*ST([013])\r\n)"); !m.isEmpty()) {
            m_output = m[1].toInt();
            return m_output ? status(world) : ack;
        }
        const QByteArray line = command.trimmed();
        bool isFound = true;
        if (const auto m = match(line, R"(\*DHA(\d{7})VA(\d{7}))"); !m.isEmpty())
            world.turnTo(fromDms(m[1]), fromDms(m[2]));
        else if (line.startsWith("*SJ"))
            isFound = world.search(line == "*SJ101000" ? world.around(360, 40) : world.around(m_width, m_height));
        else if (line == "*TBON")
            isFound = world.lockOn();
        else
            return SetFront::answer(command, world);
        return ack + (isFound ? "OK\r\n" : "E575\r\n");
    }

    QByteArray spontaneousOutput(StationWorld &world) override
    {
        return (std::exchange(isKeyPressed, false) ? "*RCA\r\n" : "") + (m_output ? status(world) : QByteArray());
    }

private:
    QByteArray status(const StationWorld &world) const
    {
        const bool isLocked = world.lock == StationWorld::Lock::Following;
        return print("*ST%d,%d,80,", m_output, isLocked ? 5 : 0) + packed(world.circle()) + ',' + packed(world.zenith)
            + (m_output == 3 && isLocked ? print(",%.4f\r\n", distance(world)) : ",\r\n");
    }

    bool set(const QByteArray &line, StationWorld &world) override
    {
        if (const auto m = match(line, R"(\*JH([-+]\d\d)V([-+]\d\d))"); !m.isEmpty()) {
            world.azimuthPerSecond = m[1].toInt();
            world.zenithPerSecond = m[2].toInt();
        } else if (const auto m = match(line, R"(\*/PA \d,\d,(\d+\.\d{4}),(\d+\.\d{4}))"); !m.isEmpty()) {
            m_width = fromPacked(m[1]);
            m_height = fromPacked(m[2]);
        } else if (line == "*TBSP") {
            world.lock = StationWorld::Lock::None;
        } else {
            return line == "*R" || line.startsWith("*/PF ") || SetFront::set(line, world);
        }
        return true;
    }

    int m_output = 0;
    double m_width = 0, m_height = 0;
};

class RtsFront : public SetFront {
public:
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        isInFeet = false;
        m_isLooping = command == "Ef\r\n" || (m_isLooping && command != "\x12");
        return command == "Ef\r\n" ? ack : SetFront::answer(command, world);
    }

    QByteArray spontaneousOutput(StationWorld &world) override
    {
        if (!m_isLooping || !metres(world))
            return {};
        return print("Ef %.0f,%.0f,%.0f,0\r\n", distance(world) * 1e4, world.zenith * 36000, world.circle() * 36000);
    }

private:
    QByteArray read(const QByteArray &line, StationWorld &world) override
    {
        if (line == "De")
            return print("De 0.000,0.000,%d,%d,%d", temperature, pressure, temperature - 20 + (1013 - pressure) / 4);
        if (line.startsWith("/Dm "))
            return "Dm " + line.mid(4) + print(",0,0,%d", m_options.value("/Dn " + line.mid(4)));
        if (line.startsWith("/Dp "))
            return "Dp " + line.mid(4) + print(",%d", m_options.value("/Do " + line.mid(4)));
        return line == "Dq" ? "Dq 1,0,0" : SetFront::read(line, world);
    }

    bool set(const QByteArray &line, StationWorld &world) override
    {
        if (const auto m = match(line, R"(/De 0\.000,0\.000,(-?\d+),(\d+))"); !m.isEmpty()) {
            temperature = m[1].toInt();
            pressure = m[2].toInt();
            return true;
        }
        const auto m = match(line, R"((/D[no] \d),(-?\d+))");
        if (m.isEmpty())
            return SetFront::set(line, world);
        m_options[m[1]] = m[2].toInt();
        isReflectorless = m_options.value("/Do 0") == 1;
        ownConstant = m_options.value("/Do 1") / 1000.0;
        return true;
    }

    double crossSense() const override { return 1; }

    QMap<QByteArray, int> m_options{{"/Do 1", 17}, {"/Dn 0", 4}, {"/Do 6", 1}};
    bool m_isLooping = false;
};

} // namespace

std::unique_ptr<PlainFront> makeListFront(const QByteArray &model)
{
    if (QByteArrayList{"ES", "OS", "SET Advanced", "CX", "FX", "TS680/RTS330", "R2Plus"}.contains(model))
        return std::make_unique<SetFront>();
    if (QByteArrayList{"RTS/OTS/TS630", "RTS350/360/010", "R2W"}.contains(model))
        return std::make_unique<RtsFront>();
    if (model == "SET Basic" || model == "Angle Encoder (SET)")
        return std::make_unique<ByteFront>();
    return model == "SRX" ? std::make_unique<SrxFront>() : nullptr;
}
