#include "gnss/drivers/common/g2controlled.h"

#include "foundation/text.h"
#include "gnss/drivers/radio/devicepackets.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"

namespace {

constexpr int externalPort = 1, internalDevice = 2; // values of a profile's correction port

/// Bits in the first byte of PacketLink: the role, and the source or destination of corrections.
enum LinkBits { AsBase = 0x01, AsRover = 0x02, ByRadio = 0x10, ByModem = 0x20, ByHandheld = 0x40, ByOwnRadio = 0x80 };

int baudCode(int baud)
{
    constexpr int bauds[] = {4800, 9600, 19200, 38400, 57600, 115200};
    const int *found = std::ranges::find(bauds, baud);
    return found == std::end(bauds) ? 3 : int(found - bauds);
}

/// Appends a text after its length. Returns false if it cannot be sent.
bool appendCounted(MarkedBytes &data, const QString &text, bool isSecret = false)
{
    const QByteArray bytes = text.toLatin1();
    data.bytes += char(bytes.size());
    isSecret ? data.secret(bytes) : data.plain(bytes);
    return data.bytes.size() < 255 && CommandText("%s", text).build({});
}

} // namespace

G2Verdict G2Controlled::sendPacket(int command, const MarkedBytes &data, QByteArray *reply)
{
    return SendRadioPacket(command, data, -1, reply);
}

G2Verdict G2Controlled::sendBytes(int command, std::initializer_list<int> bytes)
{
    MarkedBytes data;
    for (const int byte : bytes)
        data.bytes += char(byte);
    return sendPacket(command, data);
}

G2Verdict G2Controlled::setUpControllerLink(const G2LinkRequest &request)
{
    const int link = Profile().CorrectionMode, port = Profile().CorrectionPort.Port;
    G2Steps steps;
    const auto power = [&](int device, bool on) { steps.then([&] { return sendBytes(device, {on}); }); };
    if (port == externalPort)
        steps.count(sendBytes(PacketBaud, {baudCode(Profile().CorrectionPort.Baud)}));
    if (link == LinkRadio && port == internalDevice) {
        if (request.Task != G2LinkTask::WriteRadio) {
            Progress(CLoadStr(text::PoweringRadio));
            power(PacketModemPower, false);
            power(PacketRadioPower, true);
        }
        steps.then([&] { return tuneControllerRadio(request); });
    } else if (link == LinkModem) {
        Progress(CLoadStr(text::SettingUpModem));
        power(PacketRadioPower, false);
        steps.then([this] { return setUpControllerModem(); });
    } else if (link == LinkInternet) {
        ReportProfile([](structProfileG2 &profile) { profile.CorrectionPort.Port = internalDevice; });
        power(PacketRadioPower, false);
        power(PacketModemPower, false);
        Internet.ForwardTarget = CorrectionTarget::ReceiverPort;
        steps.then([this] { return RequestInternetSourceTable(); });
    }
    return steps;
}

G2Verdict G2Controlled::tuneControllerRadio(const G2LinkRequest &request)
{
    if (request.Task == G2LinkTask::ReadRadio)
        return QueryRadioSettingsEx(Profile().Radio.RadioModel);
    if (request.Task == G2LinkTask::WriteRadio && request.Radio)
        return ApplyRadioSettingsEx(Profile().Radio.RadioModel, {}, *request.Radio);
    return G2Verdict::Accepted;
}

G2Verdict G2Controlled::setUpControllerModem()
{
    G2Steps steps(sendGsmSettings());
    return steps.then([this] { return sendPacket(PacketHangUp); }).then([this] { return waitForGsmSignal(); });
}

/// Sends the settings for mobile data and switches the modem on.
G2Verdict G2Controlled::sendGsmSettings()
{
    constexpr int gprs = 0x82;
    const structGsmG2 &gsm = Profile().Gsm;
    MarkedBytes login, accessPoint;
    if (!appendCounted(login, gsm.GSMUsername) || !appendCounted(login, gsm.GSMPassword, true)
        || !appendCounted(accessPoint, gsm.GSMAPN))
        return Refuse(CLoadStr(text::ValueNotSendable));
    return G2Steps(sendPacket(PacketHangUp))
        .then([&] { return sendBytes(PacketGsmMode, {gprs}); })
        .then([&] { return sendPacket(PacketGsmLogin, login); })
        .then([&] { return sendPacket(PacketAccessPoint, accessPoint); })
        .then([&] {
            Progress(CLoadStr(text::PoweringGsm));
            return sendBytes(PacketModemPower, {1});
        });
}

G2Verdict G2Controlled::waitForGsmSignal()
{
    constexpr int questions = 30, bestSignal = 31, answerSize = 6;
    Progress(CLoadStr(text::WaitingForGsmSignal));
    for (int question = 0; question < questions && !IsCancelled(); ++question) {
        QByteArray answer;
        if (!isAccepted(sendPacket(PacketSignal, {}, &answer)) || answer.size() != answerSize)
            continue;
        if (quint8(answer[4]) <= bestSignal)
            return G2Verdict::Accepted;
        Pause(1000);
    }
    return IsCancelled() ? G2Verdict::Cancelled : Refuse(CLoadStr(text::NoMobileSignal));
}

G2Verdict G2Controlled::sendCaster(int command, const std::optional<QString> &mountpoint)
{
    const structNtripG2 &caster = Profile().Ntrip;
    MarkedBytes data(QByteArray(1, 0));
    bool fits = appendCounted(data, caster.NTRIPIPAddress);
    data.bytes.append(char(caster.NTRIPPort >> 8)).append(char(caster.NTRIPPort));
    fits = fits && (!mountpoint || appendCounted(data, *mountpoint)) && appendCounted(data, caster.NTRIPUsername)
        && appendCounted(data, caster.NTRIPPassword, true);
    if (mountpoint)
        data.bytes += '\0';
    return fits ? sendPacket(command, data) : Refuse(CLoadStr(text::ValueNotSendable));
}

G2Verdict G2Controlled::connectControllerMountpoint(const QString &mountpoint, bool sendPosition)
{
    const auto startRover = [this] { return StartRover(Profile().CorrectionMsg); };
    if (Profile().CorrectionMode == LinkInternet)
        return G2Steps(ConnectInternetMountpoint(mountpoint, sendPosition)).then(startRover);
    if (Profile().CorrectionMode != LinkModem)
        return G2Verdict::Accepted;
    return WithReceiverQuiet([&]() -> G2Verdict {
        G2Steps steps(sendPacket(PacketHangUp));
        if (mountpoint.isEmpty())
            return steps;
        return steps.then([&] { return sendBytes(PacketLink, {0}); })
            .then([&] { return sendCaster(PacketMountpoint, mountpoint); })
            .then(startRover);
    });
}

int G2Controlled::controllerRoverLink() const
{
    const int link = Profile().CorrectionMode;
    if (Profile().CorrectionPort.Port == externalPort)
        return AsRover | (link == LinkRadio ? ByOwnRadio : 0);
    return AsRover
        | (link == LinkRadio           ? ByRadio
                : link == LinkModem    ? ByModem
                : link == LinkInternet ? ByHandheld
                                       : 0);
}

G2Verdict G2Controlled::startControllerRover(int link, int format)
{
    return sendBytes(
        PacketLink, {link, roverFormatCode(format), anyStation, Profile().activeTolerance().SVMask, highestPdop});
}

int G2Controlled::controllerBaseLink() const
{
    const bool isModem = Profile().CorrectionMode == LinkModem;
    const int way = Profile().CorrectionPort.Port == externalPort ? (isModem ? 0 : ByOwnRadio)
        : isModem                                                 ? ByModem
                                                                  : ByRadio;
    return AsBase | way;
}
