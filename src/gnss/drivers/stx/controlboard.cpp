// The control board through which some housings reach their radio and their GSM module.
#include "gnss/drivers/stx/g2tbd900.h"

#include "foundation/text.h"
#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"
#include "text_gnss_radio.h"

namespace {

constexpr int headerSize = 6, frameSize = 9;
constexpr int statusSize = 44;
constexpr int loginField = 50, nameField = 30, connectionSize = 160;
constexpr int boardRestartsMs = 8000, radioWakesMs = 10000, gprsJoinsMs = 20000;

enum WorkMode { AsBase = 0, AsRover = 1 };
enum DataLink { ByRadio = 0, ByGsm = 1, ByPort = 2 };
enum ModuleCommand { PlainModuleCommand = 0, AskSignal = 3 };

bool isAsked(const QByteArray &request, const char *name, ModuleCommand command)
{
    return request.size() > frameSize && request.mid(2, 2) == name && request[headerSize] == command;
}

bool isSignalReport(QByteArray line)
{
    constexpr int noSignal = 99, bestSignal = 32;
    return line.contains("+CSQ: ")
        && MessageFields(line.replace(": ", ",")).GetFieldInt(2).value_or(noSignal) <= bestSignal;
}

/// Returns nullopt if the text is too long or contains characters that the board does not accept.
std::optional<QByteArray> fieldOf(const QString &text, int size)
{
    if (text.size() > size || std::ranges::any_of(text, [](QChar c) { return c < u' ' || c.unicode() > 0xFF; }))
        return std::nullopt;
    return text.toLatin1().leftJustified(size, 0);
}

QString tenths(int number) { return QString::number(number / 10.0, 'f', 1); }

} // namespace

G2Verdict G2TBD900::withBoard(const Operation &operation)
{
    const G2Bridge board(
        *this, {.parse = std::bind_front(&G2TBD900::ParseBoardMessage, this), .framing = FRAMING_DOLLAR_LEN4});
    return operation();
}

G2Verdict G2TBD900::sendToBoard(const char *command, const MarkedBytes &data, int timeoutSeconds)
{
    if (IsCancelled())
        return G2Verdict::Cancelled;
    const QByteArray header = QByteArray("$$") + command + bytesOf({int(data.bytes.size()), 0});
    return SendCommand(packetWithChecksum(header, data, 2, "\r\n"), timeoutSeconds);
}

G2Verdict G2TBD900::setUpBoardLink(const G2LinkRequest &request)
{
    const QByteArray port = stx::record(stx::SerialPort, bytesOf({CorrectionPortIndex, 4, 0, 0, 0, 0}));
    G2Steps steps(SendPacket(stx::Application, port));
    if (Profile().CorrectionMode == LinkInternet)
        steps.then([this] { return setUpInternet(); });
    return steps.then([&] { return withBoard([&] { return configureBoard(request); }); });
}

G2Verdict G2TBD900::configureBoard(const G2LinkRequest &request)
{
    if (const G2Verdict verdict = m_board ? G2Verdict::Accepted : QueryBoardConfig(); !m_board)
        return both(verdict, G2Verdict::Refused);
    const int link = Profile().CorrectionMode;
    BoardConfig config = *m_board;
    if (request.Task == G2LinkTask::Rover || request.Task == G2LinkTask::Reference)
        config.workMode = request.Task == G2LinkTask::Rover ? AsRover : AsBase;
    if (link != LinkNone)
        config.dataLink = link == LinkRadio ? ByRadio : link == LinkModem ? ByGsm : ByPort;
    if (link == LinkRadio && request.Task == G2LinkTask::ReadRadio)
        return readBoardRadio(config);
    const bool writesRadio = link == LinkRadio && request.Task == G2LinkTask::WriteRadio && request.Radio;
    if (writesRadio) {
        Progress(CLoadStr(text::WritingRadio));
        const G2DataRadioConfig &radio = *request.Radio;
        config.radio = {quint8(radio.GetCurrentChannel()), quint8(radio.Power), quint8(radio.GetCurrentLinkRate())};
    }
    G2Steps steps(WriteBoardConfig(config));
    if (writesRadio && isAccepted(steps))
        m_state.RadioConfig = *request.Radio;
    return link == LinkModem ? steps.then([this] { return setUpGprs(); }) : steps;
}

G2Verdict G2TBD900::readBoardRadio(const BoardConfig &config)
{
    Progress(CLoadStr(text::ReadingRadio));
    const bool wakesRadio = config.dataLink != m_board->dataLink;
    G2Steps steps(WriteBoardConfig(config));
    steps.then([&] { return Pause(wakesRadio ? radioWakesMs : 0) ? QueryBoardConfig() : G2Verdict::Cancelled; });
    G2DataRadioConfig &radio = m_state.RadioConfig;
    radio.Reset();
    if (isAccepted(steps) && m_board) {
        radio.Channels = radiolists::numbers(0, 15);
        radio.Channels.Set(m_board->radio[0]);
        radio.Power = m_board->radio[1];
        radio.LinkRates.Set(m_board->radio[2]);
    }
    return steps;
}

G2Verdict G2TBD900::WriteBoardConfig(const BoardConfig &config)
{
    if (config == m_board)
        return G2Verdict::Accepted;
    const auto [channel, power, third] = config.radio;
    const G2Verdict verdict = sendToBoard(
        "VC", MarkedBytes(bytesOf({config.workMode, config.dataLink, 0xFF, channel, power, third, 0xFF})));
    m_board = isAccepted(verdict) ? std::optional(config) : std::nullopt;
    Pause(boardRestartsMs);
    return verdict;
}

G2Verdict G2TBD900::setUpGprs()
{
    SetGsmSwitch(false);
    Progress(CLoadStr(text::BoardConfiguringGprs));
    Port.Trace().hideReceived(true); // both blocks hold a password
    G2Steps steps(QueryGprsLogin());
    steps.then([this] { return WriteGprsLogin(); }).then([this] { return QueryGprsConnection(); }).then([this] {
        return WriteGprsConnection();
    });
    Port.Trace().hideReceived(false);
    Pause(isAccepted(steps) ? gprsJoinsMs : 0);
    return steps;
}

G2Verdict G2TBD900::WriteGprsLogin()
{
    const auto user = fieldOf(Profile().Gsm.GSMUsername, loginField);
    const auto password = fieldOf(Profile().Gsm.GSMPassword, loginField);
    return user && password ? sendToBoard("GA", MarkedBytes(*user).secret(*password))
                            : Refuse(CLoadStr(text::ValueNotSendable));
}

G2Verdict G2TBD900::WriteGprsConnection()
{
    const structNtripG2 &caster = Profile().Ntrip;
    const QString credentials = caster.NTRIPUsername + u':' + caster.NTRIPPassword;
    const auto accessPoint = fieldOf(Profile().Gsm.GSMAPN, nameField);
    const auto login = fieldOf(QString::fromLatin1(credentials.toLatin1().toBase64()), nameField);
    if (!accessPoint || !login)
        return Refuse(CLoadStr(text::ValueNotSendable));
    const std::optional<QByteArray> address = addressNumbers(caster.NTRIPIPAddress);
    if (!address)
        return Refuse(CLoadStr(text::CasterAddressUnknown).arg(caster.NTRIPIPAddress));
    const QByteArray block = BoardPacket.leftJustified(connectionSize, 0, true);
    MarkedBytes data(bytesOf({0, 0}));
    data.plain(block.mid(2, 4)).plain(*address).plain(bigEndian(caster.NTRIPPort)).plain(bytesOf({0}));
    data.plain(block.mid(13, 16)).plain(*accessPoint).secret(*login).plain(QByteArray(31, 0)).plain(block.mid(120));
    return sendToBoard("GC", data);
}

G2Verdict G2TBD900::ConnectBoardMountpoint(const QString &mountpoint)
{
    const std::optional<QByteArray> name = fieldOf(mountpoint, nameField);
    return name ? sendToBoard("GB", MarkedBytes(bytesOf({0})).plain(*name)) : Refuse(CLoadStr(text::ValueNotSendable));
}

G2Verdict G2TBD900::RequestBoardSourceTable()
{
    // A module that has not joined the network yet refuses at once, so the request is repeated.
    constexpr int tries = 4, atOnceMs = 3000, againMs = 10000, tableSeconds = 30;
    for (int attempt = 1;; ++attempt) {
        m_state.SourceTable.RemoveAll();
        const qint64 began = Setup().Clock.nowMs();
        const G2Verdict verdict = sendToBoard("GB", {}, tableSeconds);
        if (isAccepted(verdict) || attempt == tries || Setup().Clock.nowMs() - began >= atOnceMs || !Pause(againMs))
            return verdict;
    }
}

Reply G2TBD900::ParseBoardMessage(const QByteArray &message)
{
    if (LastCommand.size() < frameSize)
        return Reply::None;
    return message.startsWith("$$") ? readBoardPacket(message) : readBoardText(message);
}

Reply G2TBD900::readBoardPacket(const QByteArray &packet)
{
    if (packet.size() < frameSize || packet.size() != quint8(packet[4]) + frameSize
        || exclusiveOrOf(packet.sliced(2, packet.size() - 4)) != 0) {
        DropDamaged();
        // If it does not start like the answer, it may be part of a report, and the answer is still to come.
        return packet.startsWith(LastCommand.left(4)) ? Reply::Refused : Reply::None;
    }
    const QByteArray name = packet.mid(2, 2), data = packet.sliced(headerSize, packet.size() - frameSize);
    const bool wasQuestion = LastCommand.size() == frameSize;
    if (name != LastCommand.mid(2, 2))
        return Reply::None;
    if (name == "VC") {
        if (wasQuestion == data.isEmpty()) // answers a query when settings were sent, or the reverse
            return Reply::None;
        if (data.size() >= statusSize)
            readBoardStatus({packet, true});
        return replyOf(data.isEmpty() || data.size() >= statusSize);
    }
    if (name == "GB")
        return data == bytesOf({wasQuestion ? 0 : 2}) ? replyOf(!wasQuestion) : Reply::None;
    if (name == "GQ") // its other forms are answered by a text from the module
        return acceptedIf(isAsked(LastCommand, "GQ", PlainModuleCommand));
    if (name == "GK")
        return replyOf(data == bytesOf({0}) || data == bytesOf({1}));
    if (name == "GT")
        return replyOf(data.startsWith('\1'));
    if (name == "GC" && wasQuestion)
        BoardPacket = data;
    return Reply::Accepted;
}

Reply G2TBD900::readBoardText(const QByteArray &line)
{
    if (isAsked(LastCommand, "GQ", AskSignal))
        return acceptedIf(isSignalReport(line));
    if (!LastCommand.startsWith("$$GB") || LastCommand.size() != frameSize)
        return Reply::None;
    return acceptedIf(readSourceTableLine(line, m_state.SourceTable));
}

void G2TBD900::readBoardStatus(MessageBytes packet)
{
    const auto byte = [&](int at) { return packet.GetUInt8(at); };
    m_board = {byte(29), byte(30), {byte(32), byte(46), byte(48)}};
    const QString module = QStringList{"GM-200", "GM-300", "GM-46", "GM-46X", "GM-46P"}.value(byte(45) - 1);
    G2DataHardware &hardware = WorkingData.Hardware;
    hardware.IdentTexts[0] = tenths(byte(20));
    hardware.IdentTexts[1] = tenths(byte(19));
    hardware.IdentTexts[2] = QString::asprintf("%4d-%02d-%02d", byte(14) * 100 + byte(15), byte(16), byte(17));
    hardware.IdentTexts[3] = packet.GetString(7, 7);
    hardware.IdentTexts[4]
        = module.isEmpty() ? QStringLiteral("Unknown") : QStringLiteral("%1 (v%2)").arg(module, tenths(byte(43)));
    hardware.PowerTexts[0] = QStringLiteral("%1V (%2%)").arg(tenths(byte(33))).arg(byte(34));
    PublishData(false);
}
