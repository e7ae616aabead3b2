// Access through the engine's ports to the power board, the modem and the radio.
#include "foundation/text.h"
#include "gnss/drivers/altus/g2altus.h"
#include "text_gnss_drivers.h"

namespace {

constexpr qint64 betweenPowerSwitchesMs = 20000;

bool isPowerBoard(QByteArrayView port) { return port == "COM1"; }

} // namespace

G2Verdict G2Altus::enterPort(const char *port)
{
    G2Steps steps(SendWhileAccepted({{"getDataInOut, %s", port}, "getDataInOut, COM3"}));
    if (!isPowerBoard(port))
        steps.then([&] { return Send("setDataInOut, %s, CMD, SBF+NMEA", port); });
    return steps.then([&] {
        return SendWhileAccepted({{"setDataInOut, %s, DC1, DC2", port}, "setDataInOut, COM3, DC2, DC1"});
    });
}

G2Verdict G2Altus::leavePort(const char *port)
{
    return Restore([&]() -> G2Verdict {
        G2Steps steps(SendToDevice(CommandText("%s\r\n", AltusReplies::commandModeSequence).waiting(-1, 3)));
        steps.count(restorePort("COM3", "CMD, SBF+NMEA"));
        return steps.count(restorePort(port, isPowerBoard(port) ? "CMD, SBF+NMEA" : "none, none"));
    });
}

/// Restores the modes of a port. Tries twice, because a port that stays bridged sends no positions.
G2Verdict G2Altus::restorePort(const char *port, const char *defaultModes)
{
    const AltusReplies::PortModes saved = m_replies.ports[port];
    const bool isKnown = !saved.input.isEmpty() && !saved.output.isEmpty() && !saved.input.startsWith("DC");
    const CommandText command = isKnown ? CommandText("setDataInOut, %s, %s, %s", port, saved.input, saved.output)
                                        : CommandText("setDataInOut, %s, %s", port, defaultModes);
    return isAccepted(SendLine(command)) ? G2Verdict::Accepted : SendLine(command);
}

G2Verdict G2Altus::throughPort(const char *port, G2Bridge::DeviceAccess access, const Operation &operation)
{
    G2Steps steps;
    // After a refusal G2Bridge would not call `leave`, but a half-built bridge must be removed too.
    access.enter = [&] { return isAccepted(steps.count(enterPort(port))) ? G2Verdict::Accepted : G2Verdict::NoAnswer; };
    access.leave = [&] { steps.count(leavePort(port)); };
    {
        const G2Bridge bridge(*this, std::move(access));
        steps.then(operation);
    }
    return steps;
}

G2Verdict G2Altus::withPowerBoard(const Operation &operation)
{
    const auto parse
        = [this](const QByteArray &line) { return acceptedIf(readPowerBoard(line, WorkingData.Hardware)); };
    return throughPort("COM1", {.parse = parse, .framing = FRAMING_TEXT_LINE, .terminators = "\n"}, operation);
}

G2Verdict G2Altus::SetPowerSwitch(bool on)
{
    return withPowerBoard([&] {
        const qint64 restMs
            = m_lastPowerSwitchMs ? *m_lastPowerSwitchMs + betweenPowerSwitchesMs - Setup().Clock.nowMs() : 0;
        if (restMs > 0) {
            Progress(CLoadStr(text::WaitingForPowerSwitch));
            if (!Pause(int(restMs)))
                return G2Verdict::Cancelled;
        }
        const G2Verdict verdict = SendToDevice(CommandText("#PSPO,%d\n", int(on)).waiting(1));
        m_lastPowerSwitchMs = Setup().Clock.nowMs();
        return verdict;
    });
}

G2Verdict G2Altus::SetGpioLevels(Path path)
{
    const bool isHigh[] = {path != Path::Modem, path != Path::InternalUhf, path != Path::InternalUhf};
    G2Steps steps;
    for (int pin = 1; pin <= 3; ++pin)
        steps.count(
            Send("setGPIOFunctionality, GP%d, Output, none, %s", pin, isHigh[pin - 1] ? "LevelHigh" : "LevelLow"));
    return steps;
}
