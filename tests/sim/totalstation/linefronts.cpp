// Instruments that answer with a line of named values.
#include "plainfront.h"

#include <QMap>

namespace {

class BasicFront : public PlainFront {
public:
    qsizetype commandLength(const QByteArray &input) const override
    {
        return input.startsWith('a') || input.startsWith('e') ? 1 : StationFront::commandLength(input);
    }
    QByteArray refusal(const QByteArray &) const override { return "j\r\n"; }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command.size() > 1)
            return "i\r\n"; // answer to a setting of the models with numbered commands
        if (!world.isLevel())
            return "Wa:Out of tilt range\r\n";
        const QByteArray angles = "HH" + angle(world.circle()) + " VV" + angle(world.zenith);
        if (command == "e")
            return angles + "\r\n";
        return metres(world) ? angles + print(" SL%c %.4f BAT 4\r\n", isInFeet ? 'F' : 'M', distance(world))
                             : "Er:Unsuitable Condition\r\n";
    }

private:
    QByteArray angle(double degrees) const
    {
        return isInGons ? print("G %.5f", degrees / 0.9) : "D " + dms(degrees, 1).insert(5, '.').insert(3, '.');
    }
};

class SeriesFront : public PlainFront {
public:
    QByteArray refusal(const QByteArray &) const override { return reply("\x15"); }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        const QByteArray code = command.size() > 9 ? command.mid(4).chopped(5) : QByteArray();
        if (command != frame("CT\x02" + code + '\x03'))
            return refusal(command);
        const QMap<QByteArray, QByteArray> values{{"?BAT", "BAT:4"}, {"?SER", "SER:520331"},
            {"?CND", isInFeet ? "CND:0000000000I" : "CND:0000000000M"}, {"?HAN", "HAN HA:0" + dms(world.circle(), 1)},
            {"?VAN", "VAN VA:0" + dms(world.zenith, 1)}};
        if (values.contains(code))
            return reply('\x02' + values[code] + '\x03');
        if (code.startsWith("!HAN"))
            world.setCircle(fromDms(code.mid(4)));
        else if (code.startsWith("!TGT"))
            isReflectorless = code != "!TGTP";
        else if (!QByteArrayList{"\x06", "$DNX", "$MSR", "$TRK", "$DOF"}.contains(code))
            return refusal(command);
        if ((code != "$MSR" && code != "$TRK") || !metres(world))
            return reply("\x06");
        return reply("\x06") + reply(print("\x02MSR SD:%09.0f A B\x03", distance(world) * (isInFeet ? 1e3 : 1e4)));
    }

private:
    static QByteArray frame(const QByteArray &text)
    {
        int sum = 0;
        for (const char byte : text)
            sum += byte;
        return '\x01' + text + char(sum % 64 + 32) + "\x04\r\n";
    }
    static QByteArray reply(const QByteArray &text) { return frame("TC" + text); }
};

class EltaFront : public PlainFront {
public:
    EltaFront() { ownConstant = lastUsersConstant; }

    QByteArray refusal(const QByteArray &) const override { return "E\r\n"; }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        const QByteArray angles = "|Hz " + angle(world.circle()) + "|V1 " + angle(world.zenith) + "|\r\n";
        if (command == "FMW\r\n")
            return "For M5|Adr 00001" + angles;
        if (command == "FMS\r\n" && metres(world))
            return print("For M5|Adr 00001|SD %14.4f %s ", distance(world), isInFeet ? "ft" : "m") + angles;
        if (command.startsWith("?K00"))
            return '!' + command.mid(1, 4) + "  | 500123 \r\n";
        if (const auto m = match(command, R"(!KHz   \|([ \d]{11}\.\d{4}) DMS \r\n)"); !m.isEmpty())
            world.setCircle(fromPacked(m[1].trimmed()));
        else if (const auto m = match(command, R"(!KA    \| +([\d.]+) m   \r\n)"); !m.isEmpty())
            ownConstant = m[1].toDouble() - 0.035; // relative to the manufacturer's own prism
        else
            return refusal(command);
        return "Q\r\n";
    }

private:
    QByteArray angle(double degrees) const
    {
        return isInGons ? print("%.5f grd ", degrees / 0.9) : packed(degrees) + " DMS ";
    }
};

class ImpulseFront : public PlainFront {
public:
    QByteArray refusal(const QByteArray &) const override { return {}; }
    QByteArray answer(const QByteArray &command, StationWorld &) override
    {
        return command == "$PLTIT,RQ,HV\r\n" ? sentence("PLTIT,HV,,,,,,,,") : QByteArray();
    }
    QByteArray spontaneousOutput(StationWorld &world) override
    {
        isReflectorless = true;
        if (!std::exchange(isKeyPressed, false))
            return {};
        return sentence(print("PLTIT,HV,%.3f,%c,,,0.00,D,,", distance(world), isInFeet ? 'F' : 'M'));
    }

private:
    static QByteArray sentence(const QByteArray &text)
    {
        return '$' + text + print("*%02X\r\n", withXor(text).right(4).left(3).toInt());
    }
};

} // namespace

std::unique_ptr<PlainFront> makeLineFront(const QByteArray &model)
{
    if (model == "Basic")
        return std::make_unique<BasicFront>();
    if (model == "New Series" || model == "Old Series")
        return std::make_unique<SeriesFront>();
    if (model == "Elta R Series")
        return std::make_unique<EltaFront>();
    return model == "Impulse (CR400)" ? std::make_unique<ImpulseFront>() : nullptr;
}
