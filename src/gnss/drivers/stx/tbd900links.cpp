// Correction links, rover and base.
#include "gnss/drivers/stx/g2tbd900.h"

#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"

using namespace stx;

namespace {

constexpr int passThroughBaud = 19200;
constexpr int roverStartsMs = 13000, baseStartsMs = 5000;

} // namespace

G2Verdict G2TBD900::setUpLink(const G2LinkRequest &request)
{
    const int link = Profile().CorrectionMode;
    G2Steps steps(m_path == Path::Controller ? setUpControllerLink(request)
            : m_path == Path::Modem          ? setUpModemLink(request)
                                             : setUpBoardLink(request));
    const bool startsNothing
        = (link == LinkNone && m_path != Path::ControlBoard) || (link == LinkModem && m_path == Path::Controller);
    return startsNothing ? steps : steps.then([&] { return StartRoverOrBase(request); });
}

G2Verdict G2TBD900::setUpModemLink(const G2LinkRequest &request)
{
    const auto takeFrom = [this](int input) { return SendModemPacket(ModemPacketCorrectionInput, bytesOf({input})); };
    const bool isTuning = request.Task == G2LinkTask::ReadRadio || request.Task == G2LinkTask::WriteRadio;
    switch (Profile().CorrectionMode) {
    case LinkDevice:
        return takeFrom(FromExternalPort);
    case LinkRadio:
        return isTuning ? tuneModemRadio(request) : takeFrom(FromRadio);
    case LinkModem:
        return G2Steps(takeFrom(FromModem)).then([this] { return ModemSetup(); });
    case LinkInternet:
        return G2Steps(takeFrom(Profile().InternetDataPort ? FromExternalPort : FromHandheld)).then([this] {
            return setUpInternet();
        });
    }
    return G2Verdict::Accepted;
}

G2Verdict G2TBD900::tuneModemRadio(const G2LinkRequest &request)
{
    G2Steps steps(SendModemPacket(ModemPacketTextCommands, bytesOf({1})));
    steps.then([&] {
        return request.Task == G2LinkTask::WriteRadio && request.Radio
            ? ApplyRadioSettings(RadioEightChannels, *request.Radio)
            : QueryRadioSettings(RadioEightChannels);
    });
    return steps.count(Restore([this] { return SendModemPacket(ModemPacketTextCommands, bytesOf({0})); }));
}

G2Verdict G2TBD900::setUpInternet()
{
    const bool hasDataPort = m_path == Path::Modem && Profile().InternetDataPort != 0;
    Internet.ForwardTarget = hasDataPort ? CorrectionTarget::PassThroughPort : CorrectionTarget::ReceiverPort;
    if (hasDataPort)
        Internet.SetPassThroughPort(Profile().InternetDataPort, passThroughBaud);
    if (Profile().InternetMode == SourceNtripClient)
        Progress(CLoadStr(text::TestingInternet));
    return SetupInternetLink();
}

G2Verdict G2TBD900::closeLink()
{
    if (m_path == Path::Modem)
        return SendModemPacket(ModemPacketCorrectionInput, bytesOf({FromExternalPort}));
    if (m_path != Path::Controller)
        return G2Verdict::Accepted;
    return WithOutputStopped([this] {
        G2Steps steps;
        for (const int command : {int(PacketLink), int(PacketRadioPower), int(PacketModemPower)})
            steps.count(sendBytes(command, {0}));
        return G2Verdict(steps);
    });
}

G2Verdict G2TBD900::closeLinkAfter(G2Verdict verdict)
{
    if (!isAccepted(verdict))
        CloseCorrectionLink();
    return verdict;
}

G2Verdict G2TBD900::readTableByModem(bool)
{
    return WithReceiverQuiet([this] {
        if (m_path == Path::Modem)
            return ModemConnectTcp();
        if (m_path == Path::ControlBoard)
            return withBoard([this] { return RequestBoardSourceTable(); });
        return closeLinkAfter(
            G2Steps(sendPacket(PacketHangUp)).then([this] { return sendBytes(PacketLink, {0}); }).then([this] {
                return sendCaster(PacketSourceTable, std::nullopt);
            }));
    });
}

G2Verdict G2TBD900::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    const bool isModem = Profile().CorrectionMode == LinkModem;
    if (m_path == Path::Controller) {
        const G2Verdict verdict = connectControllerMountpoint(mountpoint, sendPosition);
        return isModem && !mountpoint.isEmpty() ? closeLinkAfter(verdict) : verdict;
    }
    if (!isModem)
        return Profile().CorrectionMode == LinkInternet ? ConnectInternetMountpoint(mountpoint, sendPosition)
                                                        : G2Verdict::Accepted;
    if (m_path == Path::Modem)
        return WithReceiverQuiet([&] { return ModemConnectNtrip(mountpoint, sendPosition); });
    G2Steps steps(WithReceiverQuiet([&] { return withBoard([&] { return ConnectBoardMountpoint(mountpoint); }); }));
    if (mountpoint.isEmpty())
        return steps;
    if (sendPosition && isAccepted(steps))
        return SendPacket(Application, record(Output, bytesOf({Gga, CorrectionPortIndex, TenSeconds, 0})));
    return steps.count(stopMessages(CorrectionPortIndex));
}

G2Verdict G2TBD900::StartRover(int correctionFormat)
{
    if (correctionFormat == FormatUnchanged)
        return m_path == Path::Controller || is(receiver::Nv3) ? G2Verdict::Accepted
                                                               : stopMessages(CorrectionPortIndex);
    if (m_path != Path::Controller)
        return G2Verdict::Accepted; // the board detects the format itself
    return WithReceiverQuiet([&] {
        const G2Verdict verdict = startControllerRover(controllerRoverLink(), correctionFormat);
        Pause(isAccepted(verdict) ? roverStartsMs : 0);
        return verdict;
    });
}

G2Verdict G2TBD900::StartBase(double latitude, double longitude, double height, int stationId)
{
    if (is(receiver::Nv3))
        return G2Verdict::NotSupported;
    height += PhaseCentreHeight();
    if (m_path == Path::Controller)
        return WithReceiverQuiet([&] { return startControllerBase({latitude, longitude, height}, stationId); });
    const auto output = correctionRecord(CorrectionPortIndex, Profile().CorrectionMsg, Profile().CorrectionMsgRTCM);
    if (!output)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    return G2Steps(stopMessages(CorrectionPortIndex))
        .then([&] { return SendPacket(Application, stationRecord(latitude, longitude, height, stationId)); })
        .then([&] { return SendPacket(Application, *output); });
}

G2Verdict G2TBD900::startControllerBase(const G2DataPosGeod &antenna, int stationId)
{
    if (stationId > 255)
        return Refuse(CLoadStr(text::ValueNotSendable));
    const int format = Profile().CorrectionMsg;
    const QByteArray data = bytesOf({format == FormatCmrPlus ? 3 : roverFormatCode(format), stationId}) + " Base    "
        + bigEndian(degToRad(antenna.Latitude)) + bigEndian(degToRad(antenna.Longitude)) + bigEndian(antenna.Height);
    Pause(1000);
    G2Steps steps(sendPacket(PacketBase, MarkedBytes(data)));
    steps.then([this] { return sendBytes(PacketLink, {controllerBaseLink()}); });
    Pause(isAccepted(steps) ? baseStartsMs : 0);
    return steps;
}

G2Verdict G2TBD900::QueryBasePosition(G2DataPosGeod &position)
{
    constexpr int answerSize = 40;
    if (m_path != Path::Controller)
        return G2Verdict::NotSupported;
    QByteArray answer;
    if (const G2Verdict verdict = sendPacket(PacketBase, {}, &answer);
        !isAccepted(verdict) || answer.size() != answerSize)
        return both(verdict, G2Verdict::Refused);
    MessageBytes bytes(answer, true);
    position = {cogo_radToDeg(bytes.GetFloat64(15)), cogo_radToDeg(bytes.GetFloat64(23)), bytes.GetFloat64(31)};
    return G2Verdict::Accepted;
}
