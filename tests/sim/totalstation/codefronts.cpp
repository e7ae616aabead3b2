// Instruments whose commands and records end in a checksum.
#include "plainfront.h"

namespace {

const QByteArray ack = "\x06"
                       "006\x03",
                 nak = "\x15"
                       "021\x03";

class CodeFront : public PlainFront {
public:
    qsizetype commandLength(const QByteArray &input) const override { return input.indexOf('\x03') + 1; }
    QByteArray refusal(const QByteArray &) const override { return nak; }

protected:
    /// Returns the command without its checksum, or an empty text if that is wrong.
    static QByteArray codeOf(const QByteArray &command)
    {
        return command.size() > 4 && withXor(command.chopped(4)) == command ? command.chopped(4) : QByteArray();
    }
    QByteArray angle(double degrees, int decimals) const
    {
        return !isInGons ? dms(degrees, decimals)
            : decimals   ? print("%08.0f", degrees / 0.9 * 1e5)
                         : print("%07.0f", degrees / 0.9 * 1e4);
    }
    QByteArray angles(const StationWorld &world, int decimals) const
    {
        return angle(world.zenith, decimals) + '+' + angle(world.circle(), decimals);
    }
    char angleUnit() const { return isInGons ? 'g' : 'd'; }
    char lengthUnit() const { return isInFeet ? 'f' : 'm'; }
};

class NonRoboticFront : public CodeFront {
public:
    explicit NonRoboticFront(QByteArray lineEnd = {}) : m_lineEnd(std::move(lineEnd)) { }

    qsizetype commandLength(const QByteArray &input) const override
    {
        return input.indexOf(m_lineEnd.isEmpty() ? '\x03' : '\n') + 1;
    }
    QByteArray refusal(const QByteArray &) const override { return nak + m_lineEnd; }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        const QByteArray code = codeOf(command.chopped(m_lineEnd.size()));
        if (code == "\x06")
            return {};
        if (code == "C")
            return ack + m_lineEnd + record(world) + m_lineEnd;
        if (const auto m = match(code, R"(TFA\+(\d{7})\+(\d{7})d)"); !m.isEmpty()) {
            world.turnTo(fromDms(m[2]), fromDms(m[1]));
            return ack + withXor("TMS");
        }
        return (set(code, world) ? ack : nak) + m_lineEnd;
    }

private:
    QByteArray record(const StationWorld &world) const
    {
        if (!m_measuresDistance)
            return withXor('<' + angles(world, 0) + "+0000" + angleUnit());
        const QByteArray slope = print("?+%08.0f%c", distance(world) * 1000, lengthUnit());
        return metres(world) ? withXor(slope + angles(world, 0) + angleUnit() + "+00000000t**+00+00") : QByteArray();
    }

    bool set(const QByteArray &code, StationWorld &world)
    {
        if (const auto m = match(code, R"(J\+(\d{7})d)"); !m.isEmpty())
            world.setCircle(fromDms(m[1]));
        else if (!match(code, R"(<|\(|\?|Z1[02]|Z3[24])").isEmpty())
            m_measuresDistance = code != "<" && !code.startsWith("Z1");
        else if (code == "ZB0" || code == "ZB1")
            isReflectorless = code == "ZB1";
        else
            return !match(code, "J|ZA[01]|TMP").isEmpty();
        return true;
    }

    const QByteArray m_lineEnd;
    bool m_measuresDistance = false;
};

/// A robotic instrument, with the remote-control unit through which it may be reached.
class RoboticFront : public CodeFront {
public:
    explicit RoboticFront(bool isOlder) : m_isOlder(isOlder) { ownConstant = lastUsersConstant; }

    qsizetype commandLength(const QByteArray &input) const override
    {
        return input.startsWith("SLC0") && input.size() >= 5 ? 5 : CodeFront::commandLength(input);
    }

    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command.startsWith("SLC0"))
            return "OK";
        if (command.startsWith('\x02'))
            return answerAsUnit(command.mid(1).chopped(3), world);
        const QByteArray code = codeOf(command);
        if (const QByteArray values = read(code, world); !values.isEmpty())
            return ack + withXor('Q' + values);
        return move(code, world) || set(code, world) ? ack : nak;
    }

    QByteArray spontaneousOutput(StationWorld &world) override
    {
        return m_output.isEmpty() ? QByteArray() : withXor('Q' + read(m_output, world));
    }

private:
    QByteArray answerAsUnit(const QByteArray &code, StationWorld &world)
    {
        if (code == "Kt" && world.search(world.around(360, 40)))
            world.lockOn();
        if (code == "O")
            return isLocked(world) ? "\x02O0200\x03" : "\x02O0000\x03";
        const QByteArray values = code == "Y" ? "Y/RC3/1.2"
            : code == "T"                     ? "T3FF"
            : code == "I10"                   ? "I21"
            : code == "V4"                    ? "V5"
                                              : "";
        return code == "\x06"  ? QByteArray()
            : values.isEmpty() ? "\x02\x06"
                                 "08\x03"
                               : '\x02' + values + "00\x03";
    }

    static bool isLocked(const StationWorld &world) { return world.lock == StationWorld::Lock::Following; }

    QByteArray read(const QByteArray &code, const StationWorld &world) const
    {
        const QByteArray slope
            = (metres(world) ? print("+%09.0f", distance(world) * 1e4) : "+*********") + lengthUnit();
        const QByteArray lock = QByteArray::number(int(world.lock));
        const auto tilt
            = [this](double degrees) { return (degrees < 0 ? '-' : '+') + angle(std::abs(degrees), 1).right(5); };
        if (code == "C12")
            return slope + angles(world, 1) + angleUnit() + "000" + lock + '0';
        if (code == "C32") {
            return angles(world, 1) + tilt(world.crossTilt) + tilt(world.lengthTilt) + angleUnit()
                + (world.isLevel() ? "t0000" : "?0000");
        }
        if (code == "C10" || code == "F103")
            return (slope + angles(world, 1) + angleUnit()).leftJustified(62, '0');
        if (code == "C50")
            return isLocked(world) || m_hasArrived ? "100" : "000";
        if (code == "C56" && !m_isOlder)
            return '0' + lock + "00";
        return code == "ZRC000000" ? (isLocked(world) ? "R00" : "R01") : code == "C51" ? "1" : "";
    }

    bool move(const QByteArray &code, StationWorld &world)
    {
        const auto turn = [](const QByteArray &field) { return fromDms(field.mid(1)) * (field[0] == '-' ? -1 : 1); };
        if (const auto m = match(code, R"(T10([-+]\d{7})([-+]\d{7})d)"); !m.isEmpty()) {
            world.lock = StationWorld::Lock::None;
            world.turnTo(world.circle() + turn(m[2]), world.zenith - turn(m[1]));
            m_hasArrived = true;
        } else if (const auto m = match(code, R"(T1C([-+]\d{3})([-+]\d{3}))"); !m.isEmpty()) {
            world.azimuthPerSecond = m[m_isOlder ? 1 : 2].toInt() / 10.0;
            world.zenithPerSecond = -m[m_isOlder ? 2 : 1].toInt() / 10.0;
        } else if (const auto m = match(code, R"(ZC4(\d{4})(\d{4})d0)"); !m.isEmpty()) {
            m_window = {.width = 2.0 * m[2].toInt(), .height = 2.0 * m[1].toInt()};
        } else if (code == (m_isOlder ? "T31" : "T34")) {
            m_hasArrived = false;
            world.search(world.around(m_window.width, m_window.height));
            world.lockOn();
        } else if (code == "T40") {
            m_hasArrived = world.centreOnPrism();
        } else if (code == "T30") {
            world.lock = StationWorld::Lock::None;
        } else {
            return false;
        }
        return true;
    }

    bool set(const QByteArray &code, StationWorld &world)
    {
        if (const auto m = match(code, R"(ZB1\+(\d{7})d)"); !m.isEmpty())
            world.setCircle(fromDms(m[1]));
        else if (code == "ZP1+00")
            ownConstant = 0;
        else if (code.startsWith("ZBA"))
            isReflectorless = code != "ZBA0";
        else if (code == "N" || code == "F123" || code == "F323")
            m_output = code == "N" ? "" : code == "F123" ? "C12" : "C32";
        else
            return !match(code, R"(ZB52|ZB2[1-4]|ZD33600|ZD5[01]|ZH0[01])").isEmpty();
        return true;
    }

    const bool m_isOlder;
    bool m_hasArrived = false;
    StationWorld::Window m_window{.width = 2, .height = 2};
    QByteArray m_output; // the record that is sent repeatedly
};

} // namespace

std::unique_ptr<PlainFront> makeCodeFront(const QByteArray &model)
{
    if (QByteArrayList{"Non-Robotic", "Non-Robotic (Delay)", "TS650", "300R", "NTS"}.contains(model))
        return std::make_unique<NonRoboticFront>(model == "NTS" ? "\r\n" : "");
    return model == "Robotic" || model == "AP-L1A" ? std::make_unique<RoboticFront>(model == "AP-L1A") : nullptr;
}
