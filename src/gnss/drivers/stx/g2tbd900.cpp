// Connecting, queries and the parser.
#include "gnss/drivers/stx/g2tbd900.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "text_gnss.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"
#include <QScopedValueRollback>

using namespace stx;

namespace {

constexpr quint32 switchingModels[]
    = {receiver::S82V, receiver::K9T, receiver::R90T, receiver::K200}; // their work mode can be set
constexpr int askSerialNumber = 1;

} // namespace

G2TBD900::G2TBD900(G2Setup setup)
    : G2Controlled(std::move(setup), {.framing = FRAMING_STX, .terminators = "\x03", .linkInfo = 0x60}),
      m_path(is(receiver::A20Trimble) || is(receiver::A30) ? Path::Controller
              : is(receiver::Tko) || is(receiver::V30)     ? Path::ControlBoard
                                                           : Path::Modem)
{
}

G2Verdict G2TBD900::SendPacket(int type, const QByteArray &data, RetryPolicy retryPolicy)
{
    const std::optional<QByteArray> packet = BuildPacket(type, data);
    if (m_path == Path::Controller)
        retryPolicy.attempts = 1;
    return packet ? SendFrame(MarkedBytes(*packet), retryPolicy) : G2Verdict::Refused;
}

G2Verdict G2TBD900::Transmit(const MarkedBytes &packet, const RetryPolicy &retryPolicy)
{
    const QScopedValueRollback<int> request(m_request, quint8(packet.bytes[2]));
    return m_path == Path::Controller ? SendRadioPacket(PacketReceiverCommand, packet, retryPolicy.timeoutSeconds)
                                      : G2Commanded::Transmit(packet, retryPolicy);
}

G2Verdict G2TBD900::Identify()
{
    if (is(receiver::Nv3))
        SendModemPacket(ModemPacketCorrectionInput, bytesOf({FromExternalPort}));
    else if (m_path == Path::Modem)
        SendModemPacket(ModemPacketTextCommands, bytesOf({0}));
    StopOutput();
    OutputStopCount = 0;
    return is(receiver::A30) ? sendPacket(askSerialNumber) : SendPacket(AskIdentity);
}

G2Verdict G2TBD900::Initialise()
{
    G2Steps steps(SendPacket(AskOptions)); // the answer names the port to which reports must be sent
    StopOutput();
    steps.count(SetAntenna());
    SetPositionMode();
    if (m_path == Path::Controller) {
        sendPacket(PacketRadioKind);
        if (is(receiver::A30) && !IsBase())
            ReportModel([](ReceiverModelRecord &model) { model.LinkModes &= ~LinkDevice; });
    } else if (isAccepted(QueryReceiverInfo())) {
        checkWorkMode();
    }
    return steps;
}

void G2TBD900::checkWorkMode()
{
    const bool canSwitch = std::ranges::any_of(switchingModels, [this](quint32 model) { return is(model); });
    if ((!canSwitch && !is(receiver::Nv3)) || WorkingData.Hardware.IdentTexts[3] == (IsBase() ? u"BASE" : u"ROVER"))
        return;
    if (canSwitch && isAccepted(SendModemPacket(ModemPacketWorkMode, bytesOf({IsBase()}))))
        Notify(
            CLoadStr(text::ConnectReceiverTitle), CLoadStr(IsBase() ? text::WorkModeNowBase : text::WorkModeNowRover));
    else
        Notify(CLoadStr(text::ConnectReceiverTitle),
            CLoadStr(IsBase() ? text::SwitchByHandToBase : text::SwitchByHandToRover));
}

G2Verdict G2TBD900::withCorrectionsHeld(const Operation &operation)
{
    SetInternetCorrectionInput(false);
    const G2Verdict verdict = operation();
    RunEvenIfCancelled([this] { SetInternetCorrectionInput(true); });
    return verdict;
}

G2Verdict G2TBD900::SetAntenna()
{
    return withCorrectionsHeld([this] { return SendPacket(Application, antennaRecord()); });
}

G2Verdict G2TBD900::SetElevationMask(int degrees)
{
    return withCorrectionsHeld([&]() -> G2Verdict {
        const QByteArray kinematic = record(Motion, bytesOf({0}));
        G2Steps steps(SendPacket(Application, kinematic));
        return steps.count(
            SendPacket(Application, kinematic + record(General, bytesOf({degrees, 1, highestPdop, 0, 0, 0, 0, 0}))));
    });
}

G2Verdict G2TBD900::askHousing()
{
    if (m_path == Path::ControlBoard)
        return withBoard([this] { return QueryBoardConfig(); });
    G2Steps steps;
    if (m_path == Path::Modem)
        for (const int command : {ModemPacketIdentity, ModemPacketBattery})
            steps.count(SendModemPacket(command));
    else
        for (const int command : {1, 2, 17, 18, 3, 4, 5})
            steps.count(sendPacket(command));
    return steps;
}

G2Verdict G2TBD900::QueryReceiverInfo()
{
    // withBoard() itself pauses the corrections, and the control board's answer can be told apart from the reports.
    const bool keepsOutput = m_path == Path::ControlBoard && Internet.State() == InternetState::Working;
    const G2Verdict verdict = keepsOutput ? askHousing() : WithOutputStopped([this] { return askHousing(); });
    if (!isAccepted(verdict)) {
        WorkingData.Hardware = {};
        PublishData(false);
    }
    return verdict;
}

G2Verdict G2TBD900::stopMessages(int port)
{
    return SendPacket(Application, record(Output, bytesOf({AllMessages, port, Off, 0})));
}

G2Verdict G2TBD900::StopOutput()
{
    if (is(receiver::A30))
        return G2Verdict::Accepted;
    SetInternetCorrectionInput(false);
    ++OutputStopCount;
    return stopMessages(ReceiverPortIndex);
}

G2Verdict G2TBD900::StartOutput()
{
    OutputStopCount = std::max(0, OutputStopCount - 1);
    if (OutputStopCount > 0)
        return G2Verdict::Accepted;
    G2Verdict verdict = G2Verdict::NoAnswer;
    for (int left = 3; left > 0 && !isAccepted(verdict); --left)
        verdict = SendPacket(Application, reportRecords(ReceiverPortIndex, OneHertz), {1, 3});
    SetInternetCorrectionInput(true);
    return verdict;
}

Reply G2TBD900::ParseMessage(const QByteArray &message)
{
    if (message.size() == 1)
        return readAcknowledgement(message, m_request);
    const std::optional<stx::Packet> packet = readPacket(message);
    if (!packet)
        return DropDamaged();
    if (packet->type == ReportPage) {
        if (auto position = m_report.read(packet->data, WorkingData)) {
            const bool isCorrected = position->solution & (SOLUTION_DGPS | SOLUTION_FLOAT | SOLUTION_FIXED);
            position->correctionAge = isCorrected ? 1 : noCorrections;
            PublishPosition(*position);
        }
        return Reply::None;
    }
    if (packet->type == Options && packet->data.size() > 6)
        ReceiverPortIndex = quint8(packet->data[6]) - 1;
    return acceptedIf(packet->type == replyTo(m_request));
}
