// The radio and the modem of a first-generation receiver.
#include "gnss/drivers/leica/g2leica.h"

#include "foundation/text.h"
#include "gnss/data/modelids.h"
#include "text_gnss_drivers.h"
#include "text_gnss_radio.h"
#include <QScopedValueRollback>

namespace {

const char *radioName(int model, bool isSr500)
{
    return leica::codeOf(model,
        {{RadioPdl, isSr500 ? "|Pacific Crest PDL" : "PacificCrest PDL"}, {RadioSatelByOffset, "|Satelline 3AS"},
            {RadioIntuicom, "Intuicom 1200 DL"}, {RadioRfm, isSr500 ? "|Pacific Crest RFM96W" : "PacificCrest RFM"}});
}

const char *modemName(int model)
{
    return leica::codeOf(model,
        {{0, "USER"}, {9, "Siemens MC45"}, {12, "MultiTechVerizon"}, {13, "MultiTech Bell"}, {14, "Siemens MC75"},
            {15, "MultiTech AllTel"}, {50, "AirLink CDMA"}, {51, "Motorola Phone"}, {52, "Nokia Phone"},
            {53, "Sony Ericsson"}});
}

const char *modemType(int model)
{
    return leica::codeOf(model, {{12, "17"}, {13, "17"}, {15, "17"}, {50, "17"}}, *modemName(model) ? "2" : "");
}

} // namespace

G2Verdict G2Leica::setUpLink(const G2LinkRequest &request)
{
    const int link = Profile().CorrectionMode;
    if (isSr500() && link != LinkNone && Profile().CorrectionPort.Port == Profile().GNSSPort)
        return Refuse(CLoadStr(text::PortIsHandhelds)); // a radio on this port would cut the handheld off
    if (link != LinkNone)
        m_port = leica::portCode(Profile().CorrectionPort.Port, m_port);
    G2Steps steps(link == LinkRadio ? setUpRadio(request)
            : link == LinkModem     ? setUpModem(request)
                                    : G2Verdict::Accepted);
    if (request.Task == G2LinkTask::Reference)
        steps.then([&] { return Send("$PLEIS,POB"); });
    return steps;
}

G2Verdict G2Leica::startRtk(const G2LinkRequest &request, const char *port, bool namesStationTwice)
{
    if (request.Task != G2LinkTask::Reference) {
        const leica::FormatCodes codes = leica::roverCodes(Profile().CorrectionMsg, m_generation);
        return Send("$PLEIS,RTK,1,%s,%s,%s,%s,0,0,%s,1", codes.format, port, anyStation(),
            namesStationTwice ? anyStation() : "", codes.version);
    }
    const leica::FormatCodes codes = leica::baseCodes(Profile(), m_generation);
    if (!*codes.format)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    const QByteArray station = QByteArray::number(request.ReferenceID);
    const QByteArray place = placeText(
        request.ReferenceLatitude, request.ReferenceLongitude, request.ReferenceHeight + PhaseCentreHeight());
    return Send("$PLEIS,RTK,0,%s,%s,%s,%s,0,0,%s,%s,3,%s", codes.format, port, station,
        namesStationTwice ? station : QByteArray(), codes.version, place.constData(), codes.messages);
}

/// Repeats a command, because the device refuses it while it is still starting.
G2Verdict G2Leica::sendUntilAccepted(const CommandText &command)
{
    G2Verdict verdict = G2Verdict::Refused;
    for (int attempt = 0; attempt < 5 && verdict == G2Verdict::Refused; ++attempt)
        verdict = SendLine(command.waiting(10));
    return verdict;
}

G2Verdict G2Leica::setUpRadio(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::SettingUpRadio));
    const char *radio = radioName(Profile().Radio.RadioModel, isSr500());
    const bool isBuiltIn = Setup().is(receiver::Gps900);
    Send("$PLEIS,NET,100,%s,0,0", m_port);
    return G2Steps(Send("$PLEIS,DPM,101,%s,%s", radio, m_port))
        .then([&] { return startRtk(request, isBuiltIn ? "0" : m_port, true); })
        .then([&] {
            return sendUntilAccepted({"$PLEIS,DCT,%s,%s,1,%d", m_port, radio, Profile().Radio.RadioChannel});
        });
}

G2Verdict G2Leica::setUpModem(const G2LinkRequest &request)
{
    Progress(CLoadStr(text::SettingUpModem));
    const structModemG2 modem = Profile().Modem;
    const char *device = modemName(modem.MobileModelSubType);
    const bool isBase = request.Task == G2LinkTask::Reference;
    if (modem.MobileMode == SourceNetworkClient || modem.MobileMode == SourceNtripClient)
        return isBase ? G2Verdict::Refused : goOnline(device);
    if (modem.MobileMode != SourceDialUp)
        return G2Verdict::Accepted;
    Send("$PLEIS,NET,100,%s,0,0", m_port);
    G2Steps steps(Send("$PLEIS,DPM,101,%s,%s", device, m_port));
    steps.then([&] { return startRtk(request, m_port, false); });
    if (isBase || !isAccepted(steps))
        return steps;
    const leica::CallCodes call = leica::callCodes(Profile().Gsm, m_generation);
    return sendUntilAccepted({"$PLEIS,DCT,%s,%s,%s,%s,%s,0,%s,%s,1", m_port, device,
        modemType(modem.MobileModelSubType), modem.MobileDialNumber, call.protocol, call.dataRate, call.element});
}

G2Verdict G2Leica::goOnline(const char *device)
{
    const structProfileG2 &profile = Profile();
    const G2Verdict online = SendWhileAccepted({{"$PLEIS,DPM,112,%s,%s", device, m_port},
        {"$PLEIS,NET,100,%s,1,0,%s,%s", m_port, profile.Gsm.GSMUsername, Secret{profile.Gsm.GSMPassword}}});
    if (!isAccepted(online))
        return online;
    // May be refused, because a CDMA modem has no access point.
    Send("$PLEIS,NET,101,%s,1,0,,,%s,0,0", device, profile.Gsm.GSMAPN);
    G2Steps steps;
    if (profile.Modem.MobileMode == SourceNtripClient) {
        const structNtripG2 &caster = profile.Ntrip;
        steps.count(
            SendWhileAccepted({{"$PLEIS,NET,102,5,2,0,temp,%s,%s", Secret{caster.NTRIPPassword}, caster.NTRIPUsername},
                {"$PLEIS,PRT,5,2,0,%s,%d,0", caster.NTRIPIPAddress, caster.NTRIPPort}}));
    } else {
        const structNetworkG2 &server = profile.Network;
        const leica::FormatCodes codes = leica::roverCodes(profile.CorrectionMsg, m_generation);
        const leica::Login login = leica::loginOf(server);
        steps.count(SendWhileAccepted(
            {"$PLEIS,NET,102,5,0,0", {"$PLEIS,PRT,5,2,0,%s,%d,0", server.NetworkIPAddress, server.NetworkPort},
                {"$PLEIS,RTK,11,%s,5,%s,,0,%s,%s,1,%s,%s%s%s%s,0", codes.format, anyStation(), codes.auxiliary,
                    codes.version, leica::networkTypeCode(server.NetworkType), login.head, login.user, login.comma,
                    login.password},
                "$PLEIS,CTL,128,1"}));
    }
    return steps.then([&] { return awaitInternet(); });
}

G2Verdict G2Leica::awaitInternet()
{
    Progress(CLoadStr(text::JoiningMobileNetwork));
    const QScopedValueRollback expecting(m_expectedMessage, QByteArray("connected to the internet"));
    const G2Verdict verdict = SendLine(CommandText("$PLEIQ,MSG,0,200,0").waiting(-1, 30));
    return verdict == G2Verdict::Refused ? Refuse(CLoadStr(text::NoWirelessLink)) : verdict;
}

void G2Leica::goOffline()
{
    if (*m_port)
        SendLine(CommandText("$PLEIS,NET,100,%s,0,0", m_port).waiting(20));
}

G2Verdict G2Leica::RequestSourceTable(bool withDetails)
{
    return WithReceiverQuiet(
        [&] { return readSourceTable(CommandText("$PLEIQ,NET,0,200,103").waiting(20), withDetails); });
}

G2Verdict G2Leica::ConnectMountpoint(const QString &mountpoint, int, bool)
{
    if (mountpoint.isEmpty())
        return Send("$PLEIS,CTL,128,0");
    const structNtripG2 &caster = Profile().Ntrip;
    const leica::FormatCodes codes = leica::roverCodes(Profile().CorrectionMsg, m_generation);
    return SendWhileAccepted({"$PLEIS,CTL,128,0",
        {"$PLEIS,NET,102,5,2,0,%s,%s,%s", mountpoint, Secret{caster.NTRIPPassword}, caster.NTRIPUsername},
        {"$PLEIS,RTK,11,%s,5,%s,,0,%s,%s,1,1,0,0", codes.format, anyStation(), codes.auxiliary, codes.version},
        "$PLEIS,CTL,128,1"});
}

G2Verdict G2Leica::closeLink()
{
    const G2Verdict verdict = Send("$PLEIS,RTK,2");
    goOffline();
    return verdict;
}

/// Only ends what the receiver did before. That may have been nothing, so refusals are ignored.
G2Verdict G2Leica::StartRover(int)
{
    SendAll({"$PLEIS,RTK,2", "$PLEIS,POE,RTK,0,0"});
    return G2Verdict::Accepted;
}

/// Sends no query. Returns the position that the receiver has reported before.
G2Verdict G2Leica::QueryBasePosition(G2DataPosGeod &position)
{
    position = m_referencePosition.value_or(position);
    return m_referencePosition ? G2Verdict::Accepted : G2Verdict::NoAnswer;
}
