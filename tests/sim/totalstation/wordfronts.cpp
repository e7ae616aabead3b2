// Instruments that answer with GSI words.
#include "plainfront.h"

#include <QMap>

namespace {

class WordFront : public PlainFront {
public:
    QByteArray refusal(const QByteArray &) const override { return "@W127\r\n"; }

protected:
    QByteArray angleWord(int index, double degrees) const
    {
        return isInGons ? print("%d.102+%08.0f ", index, degrees / 0.9 * 1e5)
                        : print("%d.104%c", index, degrees < 0 ? '-' : '+') + dms(degrees, 1) + ' ';
    }
    QByteArray slopeWord(const StationWorld &world) const
    {
        return print("31..0%c+%08.0f ", isInFeet ? '1' : '6', distance(world) * (isInFeet ? 1e3 : 1e4));
    }
};

class GsiFront : public WordFront {
public:
    GsiFront() { ownConstant = lastUsersConstant; }

    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        isInGons = false;
        const QByteArray line = command.chopped(2);
        if (const QByteArray word = read(line, world); !word.isEmpty())
            return word + "\r\n";
        if (line.startsWith("POSIT/S/")) {
            const QByteArrayList size = line.split('/');
            return world.search(world.around(size[2].toDouble(), size[3].toDouble())) ? "?\r\n" : refusal(line);
        }
        return set(line, world) ? "?\r\n" : refusal(line);
    }

private:
    QByteArray read(const QByteArray &line, StationWorld &world) const
    {
        if (m_isAtrOn && line == "GET/M/WI31")
            world.centreOnPrism();
        const QMap<QByteArray, QByteArray> words{{"GET/M/WI21", angleWord(21, world.circle())},
            {"GET/M/WI22", world.isLevel() ? angleWord(22, world.zenith) : "@E158"},
            {"GET/M/WI31", metres(world) ? slopeWord(world) : "@E139"}, {"GET/I/WI12", "12....+00640123 "},
            {"GET/I/WI13", "*13....+000000TCRA1105p0 "}, {"GET/I/WI61", angleWord(61, world.crossTilt)},
            {"GET/I/WI62", angleWord(62, world.lengthTilt)}, {"CONF/90", "0090/0009"}, {"CONF/151", "0151/0001"}};
        return words.value(line);
    }

    bool set(const QByteArray &line, StationWorld &world)
    {
        if (const auto m = match(line, R"(POSIT/A/(\d+\.\d{4})/(\d+\.\d{4}))"); !m.isEmpty())
            world.turnTo(fromPacked(m[1]), fromPacked(m[2]));
        else if (const auto m = match(line, R"(POSIT/R/([-\d.]+)/([-\d.]+))"); !m.isEmpty())
            world.turnTo(world.circle() + m[1].toDouble(), world.zenith + m[2].toDouble());
        else if (const auto m = match(line, R"(PUT/21\.\.\.3\+(\d{8}) )"); !m.isEmpty())
            world.setCircle(m[1].toInt() / 1e5);
        else if (line == "PUT/58...8+00000000 ")
            ownConstant = 0;
        else if (line.startsWith("SET/161/"))
            isReflectorless = line.mid(8).toInt() >= 6;
        else if (line.startsWith("SET/158/"))
            m_isAtrOn = line.endsWith('1');
        else // of the two sets of commands for the guide light it knows the second
            return !match(line, R"(a|c|PASSWORD|GSI/EXTEND|SET/(35|36|40|102|160)/\d)").isEmpty();
        return true;
    }

    bool m_isAtrOn = false;
};

class WildFront : public WordFront {
public:
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command != "p\r\n" && command != "u\r\n")
            return refusal(command);
        const QByteArray angles = angleWord(21, world.circle()) + angleWord(22, world.zenith);
        return (world.isLevel() ? angles + (command[0] == 'u' ? slopeWord(world) : "") : "@E158") + "\r\n";
    }
};

class DistoFront : public WordFront {
public:
    QByteArray answer(const QByteArray &command, StationWorld &) override
    {
        return command == "cfm\r\n" ? "?\r\n" : refusal(command);
    }
    QByteArray unasked(StationWorld &world) override
    {
        isReflectorless = true;
        if (!std::exchange(isKeyPressed, false))
            return {};
        return print("31..0%c+%08.0f \r\n", isInFeet ? '7' : '6', distance(world) * 1e4);
    }
};

} // namespace

std::unique_ptr<PlainFront> makeWordFront(const QByteArray &model)
{
    if (model == "TPS Series (GSI)")
        return std::make_unique<GsiFront>();
    if (model == "Wild Series (GSI-8)")
        return std::make_unique<WildFront>();
    return model == "2D Disto A6" ? std::make_unique<DistoFront>() : nullptr;
}
