// Instruments that answer with GSI words.
#include "plainfront.h"

#include <QMap>

namespace {

class WordFront : public PlainFront {
public:
    QByteArray refusal(const QByteArray &) const override { return "@W127\r\n"; }

protected:
    double constantOriginMm() const override { return StationWorld::roundPrismMm; }
    /// Returns a GSI word. `head` has the two digits of the index and four characters up to the sign.
    QByteArray word(const QByteArray &head, const QByteArray &value) const
    {
        return head + value.rightJustified(hasLongWords ? 16 : 8, '0') + ' ';
    }
    QByteArray angleWord(int index, double degrees) const
    {
        const QByteArray head = print("%d.10%c%c", index, isInGons ? '2' : '4', degrees < 0 ? '-' : '+');
        return word(head, isInGons ? print("%.0f", std::abs(degrees) / 0.9 * 1e5) : dms(degrees, 1));
    }
    QByteArray slopeWord(const StationWorld &world) const
    {
        return word(isInFeet ? "31..01+" : "31..06+", print("%.0f", distance(world) * (isInFeet ? 1e3 : 1e4)));
    }
    /// Returns a line of words. An asterisk before the first word tells that all are long.
    QByteArray reply(const QByteArray &words) const { return (hasLongWords ? "*" : "") + words + "\r\n"; }
};

class GsiFront : public WordFront {
public:
    GsiFront() { ownConstant = lastUsersConstant; }

    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        const QByteArray text = command.chopped(2);
        if (text == "GET/M/WI22" && !world.isLevel())
            return "@E158\r\n";
        if (text == "GET/M/WI31" && !aimAndMeasure(world))
            return "@E139\r\n";
        if (text.startsWith("CONF/"))
            return text == "CONF/90" ? "0090/0009\r\n" : text == "CONF/151" ? "0151/0001\r\n" : refusal(text);
        if (text == "GET/I/WI13")
            return "*13....+000000TCRA1105p0 \r\n"; // a long word, because the name has more than eight characters
        if (const QByteArray word = read(text, world); !word.isEmpty())
            return reply(word);
        if (text.startsWith("POSIT/S/")) {
            const QByteArrayList size = text.split('/');
            return world.search(world.around(size[2].toDouble(), size[3].toDouble())) ? "?\r\n" : refusal(text);
        }
        return set(text, world) ? "?\r\n" : refusal(text);
    }

private:
    bool aimAndMeasure(StationWorld &world) const
    {
        if (m_isAtrOn)
            world.centreOnPrism();
        return metres(world).has_value();
    }

    QByteArray read(const QByteArray &text, const StationWorld &world) const
    {
        const QMap<QByteArray, QByteArray> words{{"GET/M/WI21", angleWord(21, world.circle())},
            {"GET/M/WI22", angleWord(22, world.zenith)}, {"GET/M/WI31", slopeWord(world)},
            {"GET/I/WI12", word("12....+", "640123")}, {"GET/I/WI61", angleWord(61, world.crossTilt)},
            {"GET/I/WI62", angleWord(62, world.lengthTilt)}};
        return words.value(text);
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
        else if (line.startsWith("SET/40/"))
            isInGons = line.endsWith('0');
        else if (line.startsWith("SET/161/"))
            isReflectorless = line.mid(8).toInt() >= 6;
        else if (line.startsWith("SET/158/"))
            m_isAtrOn = line.endsWith('1');
        else // knows only the second of the two sets of commands for the guide light
            return !match(line, R"(a|c|PASSWORD|GSI/EXTEND|SET/(35|36|102|160)/\d)").isEmpty();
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
        return world.isLevel() ? reply(angles + (command[0] == 'u' ? slopeWord(world) : "")) : "@E158\r\n";
    }
};

class DistoFront : public WordFront {
public:
    QByteArray answer(const QByteArray &command, StationWorld &) override
    {
        return command == "cfm\r\n" ? "?\r\n" : refusal(command);
    }
    QByteArray spontaneousOutput(StationWorld &world) override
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
