#include "gnss/drivers/stx/g2trimble.h"

#include "foundation/text.h"
#include "gnss/drivers/common/gpstime.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"

using namespace stx;

namespace {

constexpr int settleMs = 2000;
constexpr int fileNameLength = 12;
constexpr size_t maxFiles = 10000;

int baudCode(int baud)
{
    constexpr int bauds[] = {9600, 2400, 4800, 0, 19200, 38400, 57600, 115200};
    const int *found = std::ranges::find(bauds, baud);
    return found == std::end(bauds) || baud == 0 ? 0 : int(found - bauds);
}

QByteArray eventRecord(const QString &pointName, const QString &description)
{
    const QByteArray name = pointName.toLatin1();
    return name.leftJustified(55, ' ', true) + bytesOf({0, 0, 0, 'V'}) + name.leftJustified(8, ' ', true)
        + description.toLatin1().rightJustified(20, 0, true);
}

} // namespace

G2Verdict G2Trimble::SendPacket(int type, const QByteArray &data, int attempts)
{
    const std::optional<QByteArray> packet = BuildPacket(type, data);
    return packet ? SendFrame(MarkedBytes(*packet), {.attempts = attempts}) : G2Verdict::Refused;
}

G2Verdict G2Trimble::Transmit(const MarkedBytes &packet, const RetryPolicy &retryPolicy)
{
    m_listed.clear();
    return G2Commanded::Transmit(packet, retryPolicy);
}

G2Verdict G2Trimble::Identify()
{
    StopOutput();
    return SendPacket(AskPort);
}

G2Verdict G2Trimble::Initialise()
{
    StopOutput();
    G2Steps steps(SetDynamics(true, true));
    steps.count(SetAntenna());
    SetPositionMode();
    return steps;
}

G2Verdict G2Trimble::Shutdown(bool powerOff)
{
    const G2Verdict stopped = StopOutput();
    return powerOff ? both(stopped, SendPacket(PowerOff, bytesOf({0}))) : stopped;
}

G2Verdict G2Trimble::SetElevationMask(int degrees)
{
    return SendPacket(Application, record(General, bytesOf({degrees, 0, 0xFF, 0, 0, 0})));
}

G2Verdict G2Trimble::QueryReceiverInfo()
{
    G2Steps steps(SendPacket(AskIdentity));
    return steps.count(SendPacket(AskStatus));
}

G2Verdict G2Trimble::askReports(std::initializer_list<int> types)
{
    QByteArray records;
    for (const int type : types)
        records += BuildOutputRecord(Report, ReceiverPortIndex, OneHertz, type, true);
    return SendPacket(Application, records);
}

G2Verdict G2Trimble::sendDynamics(bool kinematic)
{
    return SendPacket(Application, record(Motion, bytesOf({!kinematic})));
}

G2Verdict G2Trimble::StartLogging(const QString &, int rate, int)
{
    const G2Verdict verdict = SendPacket(BeginLog,
        bytesOf({6, 1, 0, 0, Profile().activeTolerance().SVMask}) + bigEndian(quint16(LogRateToMilliseconds(rate)))
            + QByteArray(16, 0) + bytesOf({1, 0}) + QByteArray(8, ' '));
    if (!isAccepted(verdict))
        return verdict;
    Pause(settleMs);
    QString ownName;
    GetCurrentLogFile(ownName);
    m_state.CurrentLogFile = ownName.isEmpty() ? QStringLiteral("unknown") : ownName;
    return verdict;
}

G2Verdict G2Trimble::MarkEvent(G2Event event, const QString &pointName, const QString &description)
{
    if (event != G2Event::End)
        return G2Verdict::NotSupported;
    G2Steps steps(SendPacket(EventMark));
    steps.count(SendPacket(EventText, eventRecord(pointName, description)));
    SetDynamics(true, true);
    return steps;
}

G2Verdict G2Trimble::DeleteLoggedFiles(const QString &name)
{
    if (name != u'*')
        return name.size() == fileNameLength ? SendPacket(DeleteFile, name.toLatin1()) : G2Verdict::Refused;
    G2Steps steps;
    for (const G2DataFile &file : std::vector(m_state.Files.List))
        steps.count(SendPacket(DeleteFile, file.Name.toLatin1().leftJustified(fileNameLength, 0)));
    return steps;
}

G2Verdict G2Trimble::setUpLink(const G2LinkRequest &request)
{
    G2Steps steps(closeLink());
    if (Profile().CorrectionMode != LinkNone) {
        steps.then([this] { return setUpPort(); });
        if (request.Task == G2LinkTask::Reference)
            steps.then([&] { return setUpBase(request); });
        else if (request.Task == G2LinkTask::Rover)
            steps
                .then([this] {
                    return SendPacket(Application, record(Input, bytesOf({0, 1, 0x86, 0xA0, 0xFF, 0xFF})));
                })
                .then([this] {
                    return SendPacket(Application, record(Base, bytesOf({0xFF, 0, 0})));
                });
    }
    Pause(settleMs);
    return steps;
}

G2Verdict G2Trimble::setUpPort()
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    if (port.Port == ReceiverPortIndex)
        return Refuse(CLoadStr(text::PortIsHandhelds));
    G2Steps steps(SendPacket(Application,
        record(
            SerialPort, bytesOf({port.Port, baudCode(port.Baud), port.Parity, port.Flow == HardwareFlow, 0, 0x72}))));
    if (Profile().CorrectionMode != LinkRadio || Profile().Radio.RadioModel != RadioDigital || !isAccepted(steps))
        return steps;
    steps.count(SendPacket(JoinPorts, bytesOf({port.Port - 127, ReceiverPortIndex - 127})));
    steps.then([this] { return SendPacket(RadioCommand, bytesOf({0x0E, Profile().Radio.RadioChannel})); });
    return steps.count(Restore([this] { return SendPacket(JoinPorts, bytesOf({4, 4})); }));
}

G2Verdict G2Trimble::setUpBase(const G2LinkRequest &request)
{
    const auto output
        = correctionRecord(Profile().CorrectionPort.Port, Profile().CorrectionMsg, Profile().CorrectionMsgRTCM, 0x10);
    if (!output || Profile().CorrectionMsg == FormatRtcm3)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    const QByteArray station = stationRecord(request.ReferenceLatitude, request.ReferenceLongitude,
        request.ReferenceHeight + PhaseCentreHeight(), request.ReferenceID);
    return G2Steps(SendPacket(Application, station)).then([&] {
        Pause(settleMs);
        return SendPacket(Application, *output);
    });
}

G2Verdict G2Trimble::closeLink()
{
    const int port = Profile().CorrectionPort.Port;
    G2Steps steps(SendPacket(Application, BuildOutputRecord(Rtcm, port, Off, 3, true)));
    return steps.count(SendPacket(Application, BuildOutputRecord(Cmr, port, Off, 0, true)));
}

Reply G2Trimble::ParseMessage(const QByteArray &message)
{
    constexpr int hasCorrections = 0x40;
    const int request = LastCommand.size() > 2 ? quint8(LastCommand[2]) : 0;
    if (message.size() == 1)
        return readAcknowledgement(message, request);
    const std::optional<Packet> packet = readPacket(message);
    if (!packet)
        return DropDamaged();
    WorkingData.Correction.CorrectionAge = packet->status & hasCorrections ? 0 : noCorrections;
    const Reply reply = readReply(*packet);
    return packet->type == replyTo(request) ? reply : Reply::None;
}

Reply G2Trimble::readReply(const Packet &packet)
{
    MessageBytes bytes(packet.data, true);
    const auto digits = [&](int at, int count) { return bytes.GetString(at, count).toInt(); };
    const double age = WorkingData.Correction.CorrectionAge;
    switch (packet.type) {
    case ReportPage:
        if (auto position = m_report.read(packet.data, WorkingData)) {
            position->correctionAge = age;
            PublishPosition(*position);
        }
        return Reply::None;
    case Position: {
        G2DataPosGeod place = WorkingData.Position.Geodetic;
        place.Latitude = bytes.GetFloat64(5);
        place.Longitude = bytes.GetFloat64(13);
        place.Height = bytes.GetFloat64(21);
        if (bytes.isComplete())
            PublishPosition({place, WorkingData.Position.SolutionType, 0, {}, age});
        return Reply::None;
    }
    case Time:
        WorkingData.Position.Time = utcOf({digits(7, 4), quint32(digits(0, 7))});
        break;
    case Identity:
        WorkingData.Hardware.IdentTexts[0] = bytes.GetString(0, 8);
        WorkingData.Hardware.IdentTexts[1] = bytes.GetString(8, 8);
        for (int i = 0; i < 3; ++i)
            WorkingData.Hardware.IdentTexts[size_t(2 + i)] = QString::number(digits(16 + 5 * i, 5) / 100.0, 'f', 2);
        break;
    case Status:
        WorkingData.Satellites.SatellitesUsed = digits(2, 2);
        WorkingData.Hardware.PowerTexts[0] = QString::number(digits(7, 3)) + u'%';
        break;
    case Options:
        if (const int total = bytes.GetUInt16(29), used = std::min(bytes.GetUInt8(31), 100); bytes.isComplete()) {
            m_state.Files.MemoryTotal = total;
            m_state.Files.MemoryFree = total * (100 - used) / 100;
        }
        return replyOf(bytes.isComplete());
    case PortSettings: {
        const std::optional<int> port = MessageFields(packet.data).GetFieldInt(4);
        ReceiverPortIndex = port.value_or(ReceiverPortIndex);
        return replyOf(port.has_value());
    }
    case FilePage:
        if (readFilePage(packet.data, m_listed) && m_listed.size() < maxFiles)
            return Reply::None;
        m_state.Files.List = std::exchange(m_listed, {});
        return Reply::Accepted;
    default:
        return acceptedIf(packet.type == RadioCommand);
    }
    PublishData(false);
    return Reply::Accepted;
}
