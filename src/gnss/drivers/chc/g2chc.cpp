// Connecting, the output and events.
#include "gnss/drivers/chc/g2chc.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"

using namespace chc;

namespace {

constexpr double renewalSeconds = 10;
constexpr int longestEventName = 100;

} // namespace

G2CHC::G2CHC(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.framing = FRAMING_DOLLAR_LEN5, .terminators = {}, .separators = " ,", .eventsTakeNames = true})
{
    m_state.OutputRate = OutputAt1Hz;
    m_state.LoggingState = LoggingOff;
    PollRate = 1 / renewalSeconds;
    // Its lists of satellites always end with GLONASS.
    m_satellites.read(MessageFields("$GNGSA"), WorkingData.Satellites);
}

MarkedBytes G2CHC::packetOf(const char *name, const MarkedBytes &data, Address addressee) const
{
    const bool isBluetooth = Profile().ReceiverPort.Port == SerialPortSettings::bluetoothPort;
    return controllerPacket(name, isBluetooth ? ByBluetooth : BySerialPort, addressee, data);
}

G2Verdict G2CHC::SendControllerCommand(const char *name, const QByteArray &data, const RetryPolicy &retryPolicy)
{
    SystemInfo.clear();
    return SendFrame(packetOf(name, MarkedBytes(data)), retryPolicy);
}

G2Verdict G2CHC::sendToRadio(RadioCommand command, const MarkedBytes &data, const RetryPolicy &retryPolicy)
{
    const MarkedBytes packet = BuildRadioPacket(command, data);
    return packet.bytes.size() <= 255 ? SendFrame(packetOf("VS", packet, Radio), retryPolicy)
                                      : Refuse(CLoadStr(text::ValueNotSendable));
}

G2Verdict G2CHC::sendToBoard(const QByteArray &bytes)
{
    G2Steps steps;
    for (qsizetype at = 0; at < bytes.size(); at += longestPiece)
        steps.then([&] { return SendControllerCommand("RZ", bytes.mid(at, longestPiece)); });
    return steps;
}

G2Verdict G2CHC::sendRecords(const QByteArray &records)
{
    const std::optional<QByteArray> packet = stx::BuildPacket(stx::Application, records);
    return packet ? sendToBoard(*packet) : G2Verdict::Refused;
}

G2Verdict G2CHC::sendTexts(std::initializer_list<CommandText> commands)
{
    G2Steps steps;
    for (const CommandText &command : commands)
        steps.then([&] {
            const std::optional<MarkedBytes> line = Build(command);
            return line ? sendToBoard(line->bytes + "\r\n") : G2Verdict::Refused;
        });
    return steps;
}

G2Verdict G2CHC::Identify()
{
    SendControllerCommand("ST", bytesOf({0}));
    const G2Verdict verdict = SendControllerCommand("SI");
    StopOutput();
    const int unusable = !IsBase() ? LinkDevice : RadioFamily != SatelRadio ? LinkRadio : 0;
    if (isAccepted(verdict))
        ReportModel([unusable](ReceiverModelRecord &model) { model.LinkModes &= ~unusable; });
    return verdict;
}

G2Verdict G2CHC::Initialise()
{
    if (BoardType == UnknownBoard)
        return Refuse(CLoadStr(text::ChcBoardUnknown));
    SendControllerCommand("SJ", bytesOf({0x60, 0}));
    G2Steps steps(BoardType == OemBoard ? sendTexts({"posave off"}) : G2Verdict::Accepted);
    steps.then([this] { return StartBoardOutput(m_state.OutputRate); }).then([this] { return SetAntenna(); });
    ApplyElevationMask();
    QueryReceiverInfo();
    return steps;
}

G2Verdict G2CHC::StartBoardOutput(int rate)
{
    if (BoardType == StxBoard)
        return sendRecords(stx::reportRecords(boardPort,
            rate == OutputAt2Hz       ? stx::TwoHertz
                : rate == OutputAt5Hz ? stx::FiveHertz
                                      : stx::OneHertz));
    return sendTexts({"unlogall thisport", "unlogall com2", "nmeatalker auto", "log gpgga ontime 1",
        "log gpgsv ontime 10", "log rangecmpb ontime 5", "log psrdopb ontime 1", "log refstationb ontime 10",
        {"log bestposb ontime %.1f",
            rate == OutputAt2Hz       ? 0.5
                : rate == OutputAt5Hz ? 0.2
                                      : 1.0}});
}

G2Verdict G2CHC::SetAntenna()
{
    return BoardType == StxBoard ? sendRecords(stx::antennaRecord()) : G2Verdict::Accepted;
}

G2Verdict G2CHC::SetElevationMask(int degrees)
{
    if (BoardType != StxBoard)
        return sendTexts({{"ecutoff %d", degrees}, {"gloecutoff %d", degrees}, {"rtkelevmask user %d", degrees}});
    G2Steps steps(sendRecords(stx::record(stx::General, bytesOf({degrees, 1, 99, 0, 0, 1, 0, 0}))));
    return steps.count(sendRecords(stx::record(stx::Motion, bytesOf({0}))));
}

G2Verdict G2CHC::QueryReceiverInfo()
{
    return WithOutputStopped([this] {
        G2Steps steps(SendControllerCommand("SD", {}, {.attempts = 3}));
        if (!isAccepted(steps.count(SendControllerCommand("SI", {}, {.attempts = 3})))) {
            WorkingData.Hardware = {};
            PublishData(false);
        }
        return G2Verdict(steps);
    });
}

G2Verdict G2CHC::StartOutput()
{
    m_stream.clear();
    const G2Verdict verdict = SendControllerCommand("RG", bytesOf({OutputRequestCount}));
    m_isOutputOn = true;
    renewOutput();
    return verdict;
}

/// Repeats the request for output as soon as no command is waiting, and then every 10 seconds.
void G2CHC::renewOutput()
{
    if (m_isOutputOn)
        SetPollCommands({packetOf("RG", MarkedBytes(bytesOf({OutputRequestCount}))).bytes});
}

G2Verdict G2CHC::StopOutput()
{
    m_isOutputOn = false;
    SetPollCommands({});
    return SendControllerCommand("RG", bytesOf({0}));
}

G2Verdict G2CHC::SetOutputRate(int rate)
{
    const G2Verdict verdict = WithOutputStopped([&] { return StartBoardOutput(rate); });
    if (isAccepted(verdict))
        m_state.OutputRate = rate;
    return verdict;
}

G2Verdict G2CHC::GetCurrentLogFile(QString &name)
{
    name = QStringLiteral("unknown");
    return G2Verdict::Accepted;
}

G2Verdict G2CHC::MarkEvent(G2Event event, const QString &pointName, const QString &)
{
    const G2DataPosition position = WorkingData.Position;
    const auto mark = [&](EventBlock type, const QByteArray &data) {
        return SendControllerCommand("FY", BuildEventBlock(type, position, data));
    };
    if (event == G2Event::End)
        return mark(EventEnd, littleEndian(quint32(std::max<qint64>(0, EventStartTime.secsTo(position.Time)))));
    if (event != G2Event::Begin)
        return G2Verdict::Accepted;
    EventStartTime = position.Time;
    const QByteArray name = pointName.toLatin1().left(longestEventName);
    G2Steps steps(mark(EventStart, char(name.size()) + name));
    steps.count(mark(EventAntenna, char(2) + littleEndian(float(position.AntennaHeight)) + QByteArray(7, 0)));
    return steps.count(SendControllerCommand("FY", bytesOf({0, 0, 0, 0x89, 0x10})));
}
