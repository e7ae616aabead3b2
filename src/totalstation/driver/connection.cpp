// Connecting and disconnecting: ports, greeting, radio link and first settings.
#include "totalstation/driver/driver.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/protocols/protocol.h"
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int secondMs = 1000;
constexpr int afterBreakMs = 500;
constexpr int builtInRadioPort = 0;

bool lacksBluetoothDevice(const SerialPortSettings &line)
{
    return line.Port == SerialPortSettings::bluetoothPort && line.BluetoothName.isEmpty()
        && line.BluetoothAddress.isEmpty();
}

/// Returns the port settings of a Robotic instrument's remote-control unit; nullopt if it has no port of its own.
std::optional<SerialPortSettings> secondLine(const CProfileT2 &profile)
{
    SerialPortSettings line = profile.Ports[1];
    const bool isOwnLine = line.Port == SerialPortSettings::bluetoothPort || line.Port != profile.Ports[0].Port;
    if (profile.ModelId != model::Robotic || line.Port == 0 || lacksBluetoothDevice(line) || !isOwnLine)
        return std::nullopt;
    if (profile.Search.Mode == SearchByRemoteControl || profile.Search.Mode == SearchByRemoteControlFast) {
        line.Baud = profile.Search.Mode == SearchByRemoteControl ? 4800 : 9600;
        line.DataBits = 8;
        line.StopBits = 1;
        line.Parity = NoParity;
    }
    return line;
}

} // namespace

Outcome Driver::Connect()
{
    const Outcome error = port().IsOpen() ? errorWithText(text::T2AlreadyConnected) : establish();
    if (error)
        Disconnect();
    return error;
}

Outcome Driver::establish()
{
    const ModelRecord *model = findModel(settings.profile.ModelId);
    if (!model)
        return errorWithText(text::T2ChooseModel, Question::ChooseModel);
    const SerialPortSettings &line = settings.profile.Ports[0];
    const bool usesHandheldRadio
        = model->id == model::Robotic && !CRadio::IsAvailable(settings.profile.Radio.GetConnection());
    if (line.Port == builtInRadioPort || usesHandheldRadio)
        return errorWithText(text::T2RadioNotAvailable);
    state = {};
    state.record = *model;
    m_protocol = makeProtocol(model->family);
    progress(line.Port == SerialPortSettings::bluetoothPort ? text::T2OpeningBluetooth : text::T2Connecting);
    if (auto error = openPort(false, line))
        return error;
    for (const auto step : {&Driver::RunInitSequence, &Driver::InitSecondPort, &Driver::ConfigureAfterConnect})
        if (auto error = (this->*step)())
            return error;
    state.isOpen = state.isConnected = true;
    return {};
}

Outcome Driver::openPort(bool second, const SerialPortSettings &line)
{
    if (lacksBluetoothDevice(line))
        return errorWithText(text::T2ChooseBluetoothDevice, Question::ChooseBluetoothDevice);
    CGPSSerial &opened = port(second);
    opened.SetFramingMode(second ? FRAMING_TEXT_RAW : record().framing);
    opened.SetTerminators(record().terminators);
    opened.SetPortNames(settings.profile.Devices.lookup(m_setup.portNames));
    const std::optional<Failure> failure = opened.OpenSerial(line);
    if (isCancelled())
        return Error{Status::Cancelled};
    if (!failure)
        return {};
    return Error{.text = CLoadStr(second ? text::T2SecondPortNotOpened : text::T2PortNotOpened) + u' ' + failure->text};
}

Outcome Driver::wake(const Slot &init, bool second)
{
    if (auto error = pause(init.settleSeconds * secondMs); error || init.breakSeconds <= 0)
        return error;
    port(second).SetBreak(true);
    const Outcome error = pause(init.breakSeconds * secondMs);
    port(second).SetBreak(false);
    return error ? error : pause(afterBreakMs);
}

Outcome Driver::greet(const Slot &init, bool second)
{
    if (!init.exists())
        return {};
    const Command greeting{.text = init.text, .manner = Command::Lenient, .toSecondPort = second};
    Outcome error = SendCommand(greeting);
    for (int attempt = 2; attempt <= init.attempts && error && error->status == Status::TimedOut; ++attempt)
        error = SendCommand(greeting);
    return error;
}

Outcome Driver::RunInitSequence()
{
    progress(text::T2Greeting);
    Outcome error = wake(record().init, false);
    error = error ? error : protocol().InitRadioLink(*this);
    error = error ? error : greet(record().init, false);
    error = error ? error : protocol().InitRadioModem(*this);
    port().SetTerminators(record().terminators);
    const bool isClosed = !port().IsOpen(); // a network connection may close at once if the instrument is switched off
    if (error && error->status != Status::Cancelled && (error->status == Status::TimedOut || isClosed))
        error->text = CLoadStr(text::T2NoCommunication);
    return error;
}

Outcome Driver::InitSecondPort()
{
    const auto line = secondLine(settings.profile);
    if (!line)
        return {};
    progress(
        line->Port == SerialPortSettings::bluetoothPort ? text::T2OpeningSecondBluetooth : text::T2OpeningSecondPort);
    if (auto error = openPort(true, *line))
        return error;
    if ((wake(record().secondPortInit, true) || greet(record().secondPortInit, true)) && !stopReason())
        notify({CLoadStr(text::T2Caption), CLoadStr(text::T2SecondPortSilent)});
    return stopReason();
}

/// Sends the first settings. Errors are ignored, because models refuse what they lack. Settings that a measurement
/// depends on are sent and checked again before it.
Outcome Driver::ConfigureAfterConnect()
{
    progress(text::T2Configuring);
    std::ignore = send(record().afterConnect, 0, Command::Lenient);
    settings.target.CheckEDMMode(record());
    settings.edmMode = settings.target.GetEDMMode();
    std::ignore = SetContinuousMeasure(false, true);
    std::ignore = SetEDMMode();
    std::ignore = SendPrismConstant(true);
    std::ignore = SetATR(false);
    std::ignore = SetLaserPointer(record().id == model::Disto3D);
    std::ignore = SetGuideLight(false);
    std::ignore = protocol().finishConnecting(*this);
    if (port(true).IsOpen() && record().secondPortStart.isSent())
        std::ignore = SendCommand({.text = record().secondPortStart.text, .toSecondPort = true});
    if (record().HasCameraSettings() && !protocol().GetEDMConfig(*this))
        std::ignore = protocol().SetEDMConfig(*this, T2EDMConfig(state.edmConfig));
    return stopReason();
}

void Driver::SendExitCommands()
{
    if (m_turnRates != std::pair(0.0, 0.0) || state.isSteered) {
        const QScopedValueRollback mustStop(m_ignoresCancel, true);
        std::ignore = Joystick(Direction::None, 0);
    }
    std::ignore = send(record().exit, 0, Command::Urgent);
    if (port(true).IsOpen() && record().secondPortExit.isSent())
        std::ignore
            = SendCommand({.text = record().secondPortExit.text, .manner = Command::Urgent, .toSecondPort = true});
}

void Driver::Disconnect()
{
    port().SetBluetoothOff(settings.switchesBluetoothOff);
    if (port().IsOpen())
        SendExitCommands();
    loseConnection();
}

/// Closes the ports and resets the state. Keeps the model record, which an interrupted operation may still be using.
void Driver::loseConnection()
{
    for (CGPSSerial &port : m_ports)
        port.Close();
    DriverState closed;
    closed.record = state.record;
    state = closed;
    m_answerMayComeUntilMs = m_silentSinceMs = std::nullopt;
    m_edmModeSet = m_edmModeSent = std::nullopt;
    m_isConstantZeroed = false;
    m_restartsRunning = true;
    m_turnRates = {};
    rotator = {};
    publish();
}

Outcome Driver::GetInstrumentInfo()
{
    if (!record().HasInstrumentInfo())
        return errorWithText(text::T2NotAvailable);
    state.info = {};
    if (auto error = send(record().info, text::T2ReadingInfo, Command::Lenient))
        return during(text::T2InfoNotRead, error);
    protocol().finishInfo(*this);
    return stopReason();
}

} // namespace t2
