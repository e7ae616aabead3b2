// Correction links, the radio, rover and base.
#include "gnss/drivers/chc/g2chc.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include "text_gnss_packet_drivers.h"
#include "text_gnss_radio.h"
#include <cmath>

using namespace chc;

namespace {

constexpr int stateQuestions = 240, moduleStartsMs = 5000, inputChangesSeconds = 20;

MarkedBytes valueOf(int number) { return MarkedBytes(bytesOf({number})); }

} // namespace

int G2CHC::GetLinkInfoFields() const
{
    return IsBase() || BoardType == UnknownBoard ? 0 : BoardType == StxBoard ? 100 : 101;
}

G2Verdict G2CHC::setUpLink(const G2LinkRequest &request)
{
    G2Steps steps(setUpDevice(request));
    // With a caster, the rover starts when a mountpoint is connected. A network server has no mountpoints.
    const int link = Profile().CorrectionMode;
    const bool isByServer = link == LinkInternet && Profile().InternetMode == SourceNetworkClient;
    if (isByServer || !(link & (LinkNone | LinkModem | LinkInternet)))
        steps.then([&] { return StartRoverOrBase(request); });
    if (isAccepted(steps) && BoardType == OemBoard)
        sendTexts({"saveconfig"});
    return steps;
}

G2Verdict G2CHC::setUpDevice(const G2LinkRequest &request)
{
    switch (Profile().CorrectionMode) {
    case LinkInternet:
        Progress(CLoadStr(text::TestingInternet));
        Internet.ForwardTarget = CorrectionTarget::Driver;
        return G2Steps(routeCorrections(false)).then([this] { return SetupInternetLink(); });
    case LinkModem:
        return setUpGsm();
    case LinkDevice:
        return G2Steps(routeCorrections(false)).then([this] { return verdictOf(Pause(1000)); });
    case LinkRadio:
        return G2Steps(routeCorrections(true)).then([&] {
            if (request.Task == G2LinkTask::Rover || request.Task == G2LinkTask::Reference)
                return G2Verdict::Accepted;
            if (RadioFamily == UnknownRadio)
                return Refuse(CLoadStr(text::ChcRadioUnknown));
            return request.Task == G2LinkTask::WriteRadio && request.Radio ? writeRadio(*request.Radio) : readRadio();
        });
    }
    return G2Verdict::Accepted;
}

G2Verdict G2CHC::routeCorrections(bool byRadio)
{
    G2Steps steps(SendControllerCommand("SJ", bytesOf({0x3E, byRadio ? 3 : 1})));
    steps.count(SendControllerCommand("SG", bytesOf({byRadio ? 3 : 2})));
    steps.count(SendControllerCommand("VR", bytesOf({2})));
    return steps.count(sendToRadio(SetAutoConnect, valueOf(0)));
}

G2Verdict G2CHC::setUpGsm()
{
    const structGsmG2 &gsm = Profile().Gsm;
    Progress(CLoadStr(text::SettingUpModem));
    if (!Build({"\"%s%s%s\"", gsm.GSMAPN, gsm.GSMUsername, gsm.GSMPassword}))
        return G2Verdict::Refused;
    G2Steps steps(SendControllerCommand("SG", bytesOf({2})));
    steps.count(sendToRadio(SetProtocol, valueOf(0)));
    steps.count(sendToRadio(SetAccessPoint, MarkedBytes(gsm.GSMAPN.toLatin1())));
    steps.count(sendToRadio(
        SetGsmLogin, MarkedBytes(gsm.GSMUsername.toLatin1()).plain(bytesOf({0})).secret(gsm.GSMPassword.toLatin1())));
    m_mountpoint.clear();
    if (Profile().Modem.MobileMode == SourceNtripClient)
        steps.then([this] { return connectCaster(Profile().Ntrip.NTRIPCasterMountpoint); });
    return steps;
}

G2Verdict G2CHC::connectCaster(const QString &mountpoint)
{
    const structNtripG2 &caster = Profile().Ntrip;
    if (mountpoint.isEmpty() || mountpoint == m_mountpoint)
        return G2Verdict::Accepted;
    if (!Build({"\"%s%s%s\"", mountpoint, caster.NTRIPUsername, caster.NTRIPPassword}))
        return G2Verdict::Refused;
    const std::optional<QByteArray> address = addressNumbers(caster.NTRIPIPAddress);
    if (!address)
        return Refuse(CLoadStr(text::CasterAddressUnknown).arg(caster.NTRIPIPAddress));
    MarkedBytes login(mountpoint.toLatin1());
    login.plain(bytesOf({0, 'm', 0})).plain(caster.NTRIPUsername.toLatin1()).plain(bytesOf({0}));
    login.secret(caster.NTRIPPassword.toLatin1()).plain(bytesOf({0}));

    G2Steps steps(sendToRadio(SetServer, MarkedBytes(*address).plain(bigEndian(caster.NTRIPPort)).plain(bytesOf({1}))));
    steps.count(sendToRadio(SetCasterMode, valueOf(1)));
    steps.count(sendToRadio(SetAutoConnect, valueOf(1)));
    steps.count(sendToRadio(SetCasterLogin, login));
    steps.then([this] {
        sendToRadio(Save);
        SendRaw(packetOf("VS", BuildRadioPacket(Connect, {}), Radio));
        Pause(moduleStartsMs);
        return sendToRadio(AskGsmState, {}, {.attempts = stateQuestions});
    });
    m_mountpoint = isAccepted(steps) ? mountpoint : QString();
    return steps;
}

G2Verdict G2CHC::readRadio()
{
    Progress(CLoadStr(text::ReadingRadio));
    G2Steps steps(sendToRadio(AskProtocol));
    if (RadioFamily == SatelRadio)
        for (const RadioCommand question : {AskPower, AskBandwidth, AskFec, AskChannels, AskChannel})
            steps.count(sendToRadio(question));
    return steps;
}

G2Verdict G2CHC::writeRadio(const G2DataRadioConfig &radio)
{
    Progress(CLoadStr(text::WritingRadio));
    const double step = std::floor(radio.Frequency / frequencyStep + 1e-6);
    if (radio.GetCurrentProtocol() < 0
        || (RadioFamily == OwnRadio ? !(step > 0 && step <= 0xFFFF) : radio.GetCurrentChannel() < 0))
        return G2Verdict::Refused;
    G2Steps steps(sendToRadio(SetProtocol, valueOf(radio.GetCurrentProtocol())));
    if (RadioFamily == OwnRadio) {
        steps.count(sendToRadio(SetFrequency, MarkedBytes(littleEndian(quint16(step)))));
    } else {
        steps.count(sendToRadio(SetPower, valueOf(radio.GetCurrentPower())));
        steps.count(sendToRadio(SetBandwidth, valueOf(radio.GetCurrentBandwidth())));
        steps.count(sendToRadio(SetFec, valueOf(radio.Fec)));
        steps.count(sendToRadio(SetChannel, valueOf(radio.GetCurrentChannel())));
    }
    if (isAccepted(steps))
        m_state.RadioConfig = radio;
    return steps;
}

G2Verdict G2CHC::closeLink()
{
    m_mountpoint.clear();
    G2Steps steps(SendControllerCommand("SG", bytesOf({2})));
    // An OEM board would continue to send observations, even without a fixed position.
    return steps.count(BoardType == OemBoard ? sendTexts({"unlogall com2"}) : StopCorrectionOutput(boardPort));
}

G2Verdict G2CHC::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    return G2Steps(StartRover(Profile().CorrectionMsg)).then([&] {
        if (Profile().CorrectionMode == LinkModem)
            return WithReceiverQuiet([&] { return connectCaster(mountpoint); });
        return Profile().CorrectionMode == LinkInternet ? ConnectInternetMountpoint(mountpoint, sendPosition)
                                                        : G2Verdict::Accepted;
    });
}

G2Verdict G2CHC::ForwardCorrections(QByteArrayView corrections)
{
    G2Steps steps;
    for (qsizetype at = 0; at < corrections.size(); at += longestPiece) {
        const qsizetype size = std::min<qsizetype>(longestPiece, corrections.size() - at);
        steps.count(SendRaw(packetOf("VD", MarkedBytes(corrections.sliced(at, size)))));
    }
    return steps;
}

G2Verdict G2CHC::StopCorrectionOutput(int port)
{
    if (BoardType != StxBoard)
        return G2Verdict::Accepted;
    G2Steps steps(sendRecords(stx::BuildOutputRecord(stx::Cmr, port, stx::Off, 0, true)));
    return steps.count(sendRecords(stx::BuildOutputRecord(stx::Rtcm, port, stx::Off, 0x21, true)));
}

G2Verdict G2CHC::StartRover(int format)
{
    if (BoardType != OemBoard)
        return StopCorrectionOutput(boardPort);
    const bool isCmr = format == FormatCmr || format == FormatCmrPlus;
    const char input = format == FormatRtcm2 ? 'J' : format == FormatRtcm3 ? 'j' : isCmr ? '*' : 0;
    G2Steps steps(sendTexts({"fix none"}));
    return input ? steps.count(SendControllerCommand("RM", bytesOf({input}), {inputChangesSeconds})) : steps;
}

G2Verdict G2CHC::StartBase(double latitude, double longitude, double height, int stationId)
{
    height += PhaseCentreHeight();
    const auto output = stx::correctionRecord(boardPort, Profile().CorrectionMsg, Profile().CorrectionMsgRTCM);
    if (!output)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    if (BoardType == StxBoard)
        return G2Steps(StopCorrectionOutput(boardPort))
            .then([&] { return sendRecords(stx::stationRecord(latitude, longitude, height, stationId)); })
            .then([&] { return Pause(1000) ? sendRecords(*output) : G2Verdict::Cancelled; });
    // The board takes a fixed height as a height above its geoid, so the undulation is set to 0.
    G2Steps steps(sendTexts({"undulation user 0.0", {"fix position %.10f %.10f %.4f", latitude, longitude, height},
        "unlogall com2", "com com2 9600", "log com2 bestposb ontime 5", "log com2 rawephemb ontime 60",
        "log com2 glorawephemb ontime 80", "log com2 rangecmpb ontime 1", "log com2 timeb ontime 1",
        "log com2 gpgga ontime 1"}));
    return steps.then([&] { return sendOemCorrections(stationId); });
}

G2Verdict G2CHC::sendOemCorrections(int stationId)
{
    const int format = Profile().CorrectionMsg, contents = Profile().CorrectionMsgRTCM;
    const char *protocol = format == FormatRtcm2 ? "rtcm" : format == FormatRtcm3 ? "rtcmv3" : "cmr";
    G2Steps steps(
        sendTexts({{"interfacemode com2 novatel %s off", protocol}, {"dgpstxid %s \"%d\"", protocol, stationId}}));
    const bool isRtcm2 = format == FormatRtcm2, isRtcm3 = format == FormatRtcm3, isCmr = !isRtcm2 && !isRtcm3;
    const std::pair<bool, const char *> logs[] = {{isRtcm2, "rtcm3b ontime 15.0"}, {isRtcm2, "rtcm22b ontime 15.0"},
        {isRtcm2 && contents != Rtcm2Rtk, "rtcm1b ontime 1.0"},
        {isRtcm2 && contents != Rtcm2Dgps, "rtcm1819b ontime 1.0"}, {isRtcm3, "rtcm1002b ontime 1"},
        {isRtcm3, "rtcm1004b ontime 1"}, {isRtcm3, "rtcm1010b ontime 1"}, {isRtcm3, "rtcm1012b ontime 1"},
        {isRtcm3, "rtcm1006b ontime 10"}, {isRtcm3, "rtcm1033b ontime 10"}, {isCmr, "cmrobsb ontime 1"},
        {isCmr, "cmrgloobsb ontime 1"}, {format == FormatCmr, "cmrrefb ontime 10"},
        {format == FormatCmr, "cmrdescb ontime 10.0"}, {format == FormatCmrPlus, "cmrplusb ontime 1"}};
    for (const auto &log : logs)
        if (log.first)
            steps.then([&] { return sendTexts({{"log com2 %s", log.second}}); });
    return steps;
}
