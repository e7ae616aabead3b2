#include "gnss/drivers/novatel/g2novatel3.h"

#include "foundation/text.h"
#include "gnss/drivers/novatel/g2novatel5.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "text_gnss_drivers.h"

G2Novatel3::G2Novatel3(G2Setup setup)
    : G2Commanded(std::move(setup),
        {.separators = " ,",
            .syncQuery = {"log vera,once"},
            .linkStatus = {"log rpsa,once", "log cdsa,once"},
            .satellites = {"log gpgsa,once", "log gpgsv,once"},
            .polls = {"log gpzda,once", "log gpgsa,once", "log spha,once", "log rtkoa,once", "log prtka,once"},
            .startRover = {"unfix"},
            .reset = {"reset"},
            .leaveWorkMode = {"unfix"},
            .powerOff = {"sleep"},
            .linkInfo = 0x67})
{
}

G2Verdict G2Novatel3::Identify() { return SendToDevice("log vera,once\r\n"); }

G2Verdict G2Novatel3::Initialise()
{
    StopOutput();
    const G2Verdict verdict
        = SendAll({"sleep off", "datum wgs84", "dynamics foot", "magvar auto", "resethealthall", "undulation 0"});
    SetPositionMode();
    QueryReceiverInfo();
    Send("log prtka,once");
    return verdict;
}

G2Verdict G2Novatel3::SetElevationMask(int degrees)
{
    return SendAll({{"ecutoff %d", degrees}, {"rtkmode elev_mask %d", degrees}});
}

G2Verdict G2Novatel3::QueryReceiverInfo()
{
    SendAll({"battery", "pversion"}); // a board without a housing supports neither
    return Send("log vera,once");
}

G2Verdict G2Novatel3::StopOutput()
{
    G2Commanded::StopOutput();
    // Without the name of a port, the command would also stop a base's corrections.
    return m_connectedPortName ? Send("unlogall %s", m_connectedPortName) : G2Verdict::Accepted;
}

G2Verdict G2Novatel3::sendDynamics(bool kinematic) { return Send("rtkmode %s", kinematic ? "kinematic" : "static"); }

G2Verdict G2Novatel3::setUpLink(const G2LinkRequest &request)
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    if (Profile().CorrectionMode == LinkNone)
        return G2Verdict::Accepted;
    if (isOwnPort())
        return Refuse(CLoadStr(text::PortIsHandhelds));
    G2Steps steps(Send("%s %d,%s,%d,%d,%s,off,on", correctionPortName(), port.Baud, oemParity(port), port.DataBits,
        port.StopBits, oemHandshake(port)));
    if (Profile().CorrectionMode == LinkRadio)
        steps.then([this] { return tuneRadio(); });
    return steps.then(
        [&] { return request.Task == G2LinkTask::Reference ? StartRoverOrBase(request) : acceptCorrections(); });
}

G2Verdict G2Novatel3::tuneRadio()
{
    const structRadioG2 &radio = Profile().Radio;
    const char *port = correctionPortName();
    Progress(CLoadStr(text::SettingUpRadio));
    G2Steps steps(Send("accept %s none", port));
    const auto sendAndWait = [&](const CommandText &command, int milliseconds) {
        if (isAccepted(steps.then([&] { return SendLine(command); })))
            Pause(milliseconds);
    };
    if (radio.RadioModel == RadioPdl || radio.RadioModel == RadioRfm) {
        Pause(2000);
        sendAndWait({"sendhex %s 2B2B2B", port}, 2000);
        sendAndWait({"sendhex %s 0103%02X%02X", port, radio.RadioChannel, 252 - radio.RadioChannel}, 4000);
        sendAndWait({"sendhex %s 011EE1", port}, 4000);
        sendAndWait({"sendhex %s 011D00E2", port}, 4000);
    } else if (radio.RadioModel == RadioSatelByChannel) {
        sendAndWait({"send %s SL&F=%.5f", port, radio.RadioFrequency}, 1000);
        sendAndWait({"send %s SL**>", port}, 1000);
    }
    return steps.count(Restore([&] { return Send("accept %s commands", port); }));
}

G2Verdict G2Novatel3::acceptCorrections()
{
    G2Steps steps(SendWhileAccepted({"dgpstimeout 30", "rtkmode default", "rtkmode enable", "rtkmode kinematic",
        "rtkmode fixed", "setdgpsid all"}));
    if (Profile().CorrectionMsg == FormatRtcm2)
        steps.then([this] { return SendWhileAccepted({"rtcmrule 6cr", {"accept %s,rtcm", correctionPortName()}}); });
    else if (Profile().CorrectionMsg == FormatCmr)
        steps.then([this] { return Send("accept %s,cmr", correctionPortName()); });
    return steps;
}

G2Verdict G2Novatel3::StartBase(double latitude, double longitude, double height, int stationId)
{
    const int format = Profile().CorrectionMsg;
    if (format != FormatRtcm2 && format != FormatCmr)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    G2Steps steps(
        Send("fix position %.10f,%.10f,%.3f,%d,0", latitude, longitude, height + PhaseCentreHeight(), stationId));
    // Otherwise logs of an earlier run would continue.
    steps.then([this] { return Send("unlogall %s", correctionPortName()); });
    const auto log = [&](const char *name, const char *period) {
        steps.then([&] { return Send("log %s,%s,ontime,%s", correctionPortName(), name, period); });
    };
    if (format == FormatCmr) {
        log("cmrref", "15.0");
        log("cmrobs", "1.0");
        return steps;
    }
    steps.then([this] { return SendWhileAccepted({"rtcmrule 6cr", "rtkmode rtcmver 2.2"}); });
    log("rtcm3", "15.0");
    log("rtcm22", "15.0");
    if (Profile().CorrectionMsgRTCM & OemRtcm2Code)
        log("rtcm1", "1.0");
    if (Profile().CorrectionMsgRTCM & OemRtcm2Phase)
        log("rtcm1819", "1.0");
    return steps;
}

G2Verdict G2Novatel3::closeLink()
{
    return isOwnPort() ? G2Verdict::Accepted
                       : SendAll({{"accept %s none", correctionPortName()}, {"unlogall %s", correctionPortName()}});
}
