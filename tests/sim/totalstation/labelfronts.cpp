// Instruments that keep their values in numbered registers.
#include "plainfront.h"

#include <QMap>
#include <cmath>

namespace {

class TriggerFront : public PlainFront {
public:
    /// `end` follows a list of values, and `prompt` acknowledges a command.
    TriggerFront(QByteArray end, QByteArray prompt) : m_end(std::move(end)), m_prompt(std::move(prompt)) { }

    QByteArray refusal(const QByteArray &) const override { return "INFO 35\r\n"; }
    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        const QByteArray line = command.trimmed();
        const QByteArray circle = "7=" + packed(world.circle()) + "\r\n", zenith = "8=" + packed(world.zenith) + "\r\n";
        const QByteArray slope = metres(world) ? print("9=%.4f\r\n", distance(world)) : "";
        if (line.startsWith("RG"))
            return (line == "RG,7" ? circle : line == "RG,8" ? zenith : circle + zenith + slope) + m_end;
        if (const auto m = match(line, R"(WG,(21|26|27)=(\d+\.\d{4}))"); !m.isEmpty() && m[1] == "21")
            world.setCircle(fromPacked(m[2]));
        else if (!m.isEmpty())
            m_goal[m[1]] = fromPacked(m[2]);
        else if (line.startsWith("WS=PH"))
            world.turnTo(m_goal["27"], m_goal["26"]);
        else if (!line.startsWith("TG"))
            return refusal(line);
        return m_prompt;
    }

private:
    const QByteArray m_end, m_prompt;
    QMap<QByteArray, double> m_goal;
};

/// An instrument that measures in gons and metres, behind a radio modem.
class RobotFront : public PlainFront {
public:
    qsizetype commandLength(const QByteArray &input) const override
    {
        if (input.startsWith("+++"))
            return 3;
        return input.indexOf(input.startsWith('?') ? '\n' : input.startsWith("AT") ? '\r' : '\x04') + 1;
    }
    QByteArray refusal(const QByteArray &) const override { return "35.2\x04"; }

    QByteArray answer(const QByteArray &command, StationWorld &world) override
    {
        if (command.startsWith('?'))
            return ">\r";
        if (command == "+++" || command.startsWith("AT"))
            return "0.6\r";
        const QByteArray line = command.chopped(1);
        const QByteArray result = line.startsWith("RG") ? read(line.mid(3).toInt(), world) : write(line, world);
        return result.isEmpty() ? refusal(line) : result + '\x04';
    }

private:
    QByteArray read(int label, const StationWorld &world) const
    {
        const int lock = world.lock == StationWorld::Lock::Following ? 5
            : world.lock == StationWorld::Lock::Lost                 ? 4
                                                                     : 0;
        const QMap<int, QByteArray> values{{7, print("%.5f", world.circle() / 0.9)},
            {8, print("%.5f", world.zenith / 0.9)}, {9, print("%.4f", metres(world).value_or(0))}, {13, "4"},
            {32, QByteArray::number(lock + (world.isLevel() ? 0 : 8))}, {55, "81230"},
            {102, print("%.5f", (360 - world.circleZero) / 0.9)}, {157, "\"5603\""}, {201, "\"696\""}};
        if (label == 0)
            return "7=" + values[7] + "\r\n8=" + values[8] + "\r\n9=" + values[9];
        return values.contains(label) ? print("G,%d=", label) + values[label] : QByteArray();
    }

    QByteArray write(const QByteArray &line, StationWorld &world)
    {
        const auto degrees = [](const QByteArray &gons) { return gons.toDouble() * 0.9; };
        if (line == "PV,13")
            return world.search(m_window) ? "159240.0" : "158240.0";
        if (line == "PV,20=0")
            return world.isLevel() ? "240.0" : "233240.0";
        if (line == "PV,15=5")
            return world.lockOn() ? "159240.0" : "158240.0";
        if (const auto m = match(line, R"(PV,7=([\d.]+):\d+#([\d.]+):\d+)"); !m.isEmpty())
            world.turnTo(degrees(m[1]), degrees(m[2]));
        else if (const auto m = match(line, R"(PV,15=L([-\d.]+)R([-\d.]+)T([-\d.]+)B([-\d.]+))"); !m.isEmpty())
            m_window = {(degrees(m[1]) + degrees(m[2])) / 2, (degrees(m[3]) + degrees(m[4])) / 2,
                degrees(m[2]) - degrees(m[1]), degrees(m[3]) - degrees(m[4])};
        else if (line.startsWith("WG,102="))
            world.circleZero = 360 - degrees(line.mid(7));
        else if (line == "PV,15=0")
            world.lock = StationWorld::Lock::None;
        else if (line == "PV,4=2" || line == "PV,4=3")
            isReflectorless = line.endsWith('3');
        else if (match(line, R"(PV,0|PV,(3|4|8|15|16|17)=[\d#]+|WX,(51|52|67)=\d+)").isEmpty())
            return {};
        return "240.0";
    }

    StationWorld::Window m_window;
};

} // namespace

std::unique_ptr<PlainFront> makeLabelFront(const QByteArray &model)
{
    if (model == "5600 Robot")
        return std::make_unique<RobotFront>();
    if (model == "5600")
        return std::make_unique<TriggerFront>(">", ">");
    if (model.startsWith("Auto Trigger") || model == "Manual Trigger" || model == "With Servo")
        return std::make_unique<TriggerFront>("\x04", "\x04");
    return nullptr;
}
