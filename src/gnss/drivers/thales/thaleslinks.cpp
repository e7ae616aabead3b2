// Rover, base, radio and modem.
#include "gnss/drivers/thales/g2thales.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include <cmath>

namespace {

constexpr int serialPort = 0, internalPort = 3;

int codeOfBaud(int baud)
{
    constexpr int codeOf9600 = 5;
    const qsizetype code = QList<int>{300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200}.indexOf(baud);
    return code < 0 ? codeOf9600 : int(code);
}

const char *radioKind(int model)
{
    return model == RadioPdl ? "PDL" : model == RadioModule ? "MGL" : model == RadioUhf ? "ADL" : nullptr;
}

/// Degrees and minutes in one number (DDDMM.MMMM), rounded first so that there are never 60 minutes.
QByteArray degreesAndMinutes(double angle)
{
    constexpr qint64 aMinute = 10'000'000'000, aDegree = 60 * aMinute;
    const qint64 steps = std::llround(std::abs(angle) * aDegree);
    return QByteArray::number(steps / aDegree)
        + QByteArray::number(double(steps % aDegree) / aMinute, 'f', 10).rightJustified(13, '0');
}

} // namespace

G2Verdict G2Thales::setUpLink(const G2LinkRequest &request)
{
    const int mode = Profile().CorrectionMode;
    G2Steps steps(setUpPort());
    if (mode == LinkRadio)
        steps.then([&] { return setUpRadio(request); });
    steps.then([&] { return StartRoverOrBase(request); });
    if (isAccepted(steps) && (mode == LinkDevice || mode == LinkModem))
        SendLine(CommandText("$PASHS,RDP,OFF").waiting(10));
    return mode == LinkModem ? steps.then([this] { return setUpModem(); }) : steps;
}

G2Verdict G2Thales::setUpPort()
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    m_portLetter.clear();
    if (port.Port == serialPort) {
        m_portLetter = "A";
        return SendWhileAccepted({{"$PASHS,PRT,A,%d", codeOfBaud(port.Baud)},
            {"$PASHS,CTS,A,%s", port.Flow == HardwareFlow ? "ON" : "OFF"}});
    }
    if (port.Port != internalPort || Profile().CorrectionMode != LinkRadio)
        return G2Verdict::Accepted;
    m_portLetter = "D";
    return Send("$PASHS,PRT,D,7");
}

G2Verdict G2Thales::setUpRadio(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::SettingUpRadio));
    const char *kind = radioKind(Profile().Radio.RadioModel);
    if (!kind)
        return G2Verdict::Accepted;
    const char *power = Profile().CorrectionPort.Port == internalPort ? "$PASHS,RDP,ON" : "$PASHS,RDP,OFF";
    const G2Verdict verdict
        = SendWhileAccepted({{"$PASHS,RDP,TYP,%s,%s", m_portLetter, kind}, CommandText(power).waiting(10)});
    if (isAccepted(verdict) && request.Task == G2LinkTask::ReadRadio)
        return SendLine(CommandText("$PASHQ,RDP,PAR,%s", m_portLetter).waiting(60));
    if (!isAccepted(verdict) || request.Task != G2LinkTask::WriteRadio)
        return verdict;
    const int channel = request.Radio.value_or(m_state.RadioConfig).GetCurrentChannel();
    const G2Verdict written = SendLine(CommandText("$PASHS,RDP,PAR,%s,%s,%d", m_portLetter, kind, channel).waiting(60));
    if (isAccepted(written))
        m_state.RadioConfig.SelectChannel(channel);
    return written;
}

G2Verdict G2Thales::setUpModem()
{
    const int mode = Profile().Modem.MobileMode;
    if (mode != SourceNetworkClient && mode != SourceNtripClient)
        return G2Verdict::Accepted;
    const structGsmG2 &gsm = Profile().Gsm;
    Progress(CLoadStr(text::PoweringGsm));
    G2Steps steps(SendWhileAccepted({CommandText("$PASHS,MDM,ON").waiting(60),
        CommandText("$PASHS,MDM,PAR,PWR,MAN,PIN,%s,BND,%d,PTC,1,CBS,0,APN,%s,LGN,%s,PWD,%s,IPT,0", Secret{gsm.GSMPIN},
            gsm.GSMBand, gsm.GSMAPN, gsm.GSMUsername, Secret{gsm.GSMPassword})
            .waiting(10)}));
    steps.then([this] {
        Progress(CLoadStr(text::SettingUpModem));
        return SendLine(CommandText("$PASHS,MDM,INI").waiting(120));
    });
    return steps.then([this] { return sendServer(); });
}

G2Verdict G2Thales::sendServer()
{
    if (Profile().Modem.MobileMode == SourceNtripClient) {
        const structNtripG2 &caster = Profile().Ntrip;
        return Send("$PASHS,NTR,PAR,ADD,%s,PRT,%d,LGN,%s,PWD,%s,TYP,0", caster.NTRIPIPAddress, caster.NTRIPPort,
            caster.NTRIPUsername, Secret{caster.NTRIPPassword});
    }
    const structNetworkG2 &server = Profile().Network;
    const bool hasUser = !server.NetworkUsername.isEmpty(), hasPassword = hasUser && !server.NetworkPassword.isEmpty();
    return SendLine(CommandText("$PASHS,DIP,RIP,%s,PRT,%d%s%s%s%s", server.NetworkIPAddress, server.NetworkPort,
        hasUser ? ",LGN," : "", server.NetworkUsername, hasPassword ? ",PWD," : "",
        Secret{hasPassword ? server.NetworkPassword : QString()})
                        .waiting(30));
}

G2Verdict G2Thales::closeLink()
{
    return WithOutputStopped([this] {
        return SendAll({CommandText("$PASHS,MDM,OFF").waiting(30), CommandText("$PASHS,RDP,OFF").waiting(30),
            "$PASHS,RTC,TYP,0", "$PASHS,RTC,TYP,1000"});
    });
}

G2Verdict G2Thales::RequestSourceTable(bool)
{
    return WithOutputStopped([this] {
        return SendAll({CommandText("$PASHS,NTR,MTP,OFF").waiting(10), "$PASHS,NTR,LOD", "$PASHQ,NTR,TBL"});
    });
}

G2Verdict G2Thales::ConnectMountpoint(const QString &mountpoint, int, bool sendPosition)
{
    return WithOutputStopped([&] {
        if (mountpoint.isEmpty())
            return SendAll({CommandText("$PASHS,NTR,MTP,OFF").waiting(10), "$PASHS,NME,GGA,E,OFF"});
        return SendWhileAccepted({CommandText("$PASHS,NTR,MTP,%s", mountpoint).waiting(10),
            sendPosition ? "$PASHS,NME,GGA,E,ON,5" : "$PASHS,NME,GGA,E,OFF"});
    });
}

G2Verdict G2Thales::StartBase(double latitude, double longitude, double height, int stationId)
{
    const G2Verdict placed = SendWhileAccepted({"$PASHS,CPD,MOD,BAS,0",
        {"$PASHS,POS,%s,%s,%s,%s,%.3f", degreesAndMinutes(latitude), latitude < 0 ? "S" : "N",
            degreesAndMinutes(longitude), longitude < 0 ? "W" : "E", height + PhaseCentreHeight()}});
    if (!isAccepted(placed))
        return placed;
    SendAll({"$PASHS,RTC,TYP,0", "$PASHS,RTC,TYP,1000"});
    return G2Steps(Send("$PASHS,STI,%d", std::max(stationId, 0))).then([this] { return sendBaseMessages(); });
}

G2Verdict G2Thales::sendBaseMessages()
{
    constexpr int anyContents = 0;
    static const struct {
        int format;
        int rtcm2Contents;
        const char *name;
        std::vector<const char *> messages;
    } formats[] = {
        {FormatRtcm2, Rtcm2Rtk, "RT2", {"RTC,TYP,3,30", "RTC,TYP,18,1", "RTC,TYP,22,30"}},
        {FormatRtcm2, Rtcm2Dgps, "RT2", {"RTC,TYP,1,1", "RTC,TYP,3,30", "RTC,TYP,22,30"}},
        {FormatRtcm2, Rtcm2Both, "RT2", {"RTC,TYP,1,1", "RTC,TYP,3,30", "RTC,TYP,18,1", "RTC,TYP,22,30"}},
        {FormatRtcm3, anyContents, "RT3", {"RTC,TYP,1004,1", "RTC,TYP,1006,30", "RTC,TYP,1012,1", "RTC,TYP,1033,30"}},
        {FormatCmr, anyContents, "CMR", {"CMR,TYP,0,1", "CMR,TYP,1,30", "CMR,TYP,2,30"}},
        {FormatCmrPlus, anyContents, "CMP", {"CMR,TYP,0,1", "CMR,TYP,1,30", "CMR,TYP,2,30", "CMR,TYP,3,1"}},
    };
    for (const auto &[format, contents, name, messages] : formats) {
        if (format != Profile().CorrectionMsg || (contents != anyContents && contents != Profile().CorrectionMsgRTCM))
            continue;
        G2Steps steps(Send("$PASHS,BAS,%s,%s", m_portLetter, name));
        for (const char *message : messages) {
            const G2Verdict verdict = Send("$PASHS,%s", message);
            const bool needsGlonass
                = QByteArrayView(message).contains("1012") || QByteArrayView(message) == "CMR,TYP,3,1";
            if (!needsGlonass) // the receiver may not have the GLONASS option
                steps.count(verdict);
        }
        return steps;
    }
    return Refuse(CLoadStr(text::BaseFormatUnknown));
}

G2Verdict G2Thales::QueryBasePosition(G2DataPosGeod &position)
{
    const G2Verdict verdict = SendWhileAccepted({"$PASHQ,CPD,MOD", "$PASHQ,CPD,POS"});
    if (isAccepted(verdict))
        position = m_basePosition;
    return verdict;
}
