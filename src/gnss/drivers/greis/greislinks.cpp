// Serial ports, rover and base.
#include "gnss/drivers/greis/g2greis.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"
#include "text_gnss_drivers.h"
#include <cmath>

namespace {

const char *flowText(const SerialPortSettings &port) { return port.Flow == HardwareFlow ? "on" : "off"; }

const char *rtcm2Messages(int contents)
{
    switch (contents) {
    case Rtcm2Rtk:
        return "rtcm{/18:1,/19:1,/22:15,/3:15}";
    case Rtcm2Dgps:
        return "rtcm{/1:1,/31:1,/3:15}";
    case Rtcm2Both:
        return "rtcm{/18:1,/19:1,/22:15,/3:15,/1:1,/31:1}";
    }
    return nullptr;
}

} // namespace

void G2Greis::setAll(std::span<const Setting> settings)
{
    // Refusals are ignored: older firmware does not have all these parameters, and none of them can make a position
    // wrong.
    for (const Setting &setting : settings)
        if (setting.dialects & m_dialect)
            Set("%s", setting.text);
}

G2Verdict G2Greis::CheckPort()
{
    TerminalPath.clear();
    TerminalPort.clear();
    Print("/cur/term");
    if (TerminalPath != "/dev/ser/" + PortLetter)
        return G2Verdict::Accepted;
    PortLetter.clear();
    CorrectionInputPath.clear();
    return Refuse(CLoadStr(text::PortIsHandhelds));
}

G2Verdict G2Greis::SetPortSettings()
{
    const SerialPortSettings &port = Profile().CorrectionPort;
    G2Steps steps(Set("dev/ser/%s/rate,%d", PortLetter, port.Baud));
    steps.count(Set("dev/ser/%s/bits,%d", PortLetter, port.DataBits));
    steps.count(Set("dev/ser/%s/stops,%d", PortLetter, port.StopBits));
    steps.count(Set("dev/ser/%s/parity,%s", PortLetter,
        port.Parity == OddParity        ? "odd"
            : port.Parity == EvenParity ? "even"
                                        : "N"));
    return steps.count(Set("dev/ser/%s/rtscts,%s", PortLetter, flowText(port)));
}

G2Verdict G2Greis::BridgePort(const Operation &operation, bool suspendsFlowControl, G2Base::Parser parse)
{
    const auto leave = [&] {
        SendWithoutReply("QUIT");
        Set("cur/term/imode,cmd");
        Set("dev/ser/%s/echo,/dev/null", PortLetter);
        Set("dev/ser/%s/imode,cmd", PortLetter);
        if (suspendsFlowControl)
            Set("dev/ser/%s/rtscts,%s", PortLetter, flowText(Profile().CorrectionPort));
    };
    const auto enter = [&] {
        if (suspendsFlowControl)
            Set("dev/ser/%s/rtscts,off", PortLetter);
        const int seconds = m_dialect == Topcon ? 1 : -1;
        G2Steps steps;
        for (const CommandText &command :
            std::initializer_list<CommandText>{{"%%ack%%set,/par/dev/ser/%s/echo,/cur/term", PortLetter},
                {"%%ack%%set,/par/dev/ser/%s/imode,echo", PortLetter}, "%%ack%%set,/par/cur/term/eoff,QUIT",
                "%%ack%%set,/par/cur/term/echo,/dev/null", "%%ack%%set,/par/cur/term/imode,echo",
                {"%%ack%%set,/par/cur/term/echo,/dev/ser/%s", PortLetter}})
            steps.then([&] { return SendLine(command.waiting(seconds)); });
        if (steps == G2Verdict::Refused) // a half-built bridge must be removed too
            RunEvenIfCancelled(leave);
        return G2Verdict(steps);
    };
    const G2Bridge bridge(*this, {.enter = enter, .leave = leave, .parse = std::move(parse)});
    return G2Steps(bridge.verdict()).then(operation);
}

G2Verdict G2Greis::TuneRadio(int radioType, const G2LinkRequest &request, bool suspendsFlowControl)
{
    const auto tune = [&] {
        if (request.Task == G2LinkTask::ReadRadio)
            return QueryRadioSettings(radioType);
        return request.Task == G2LinkTask::WriteRadio && request.Radio ? ApplyRadioSettings(radioType, *request.Radio)
                                                                       : G2Verdict::Accepted;
    };
    return BridgePort(tune, suspendsFlowControl);
}

G2Verdict G2Greis::SetUpInternet()
{
    Internet.ForwardTarget = CorrectionTarget::PassThroughPort;
    Internet.SetPassThroughPort(Profile().InternetDataPort, Profile().CorrectionPort.Baud);
    if (Profile().InternetMode == SourceNtripClient)
        Progress(CLoadStr(text::TestingInternet));
    return SetupInternetLink();
}

G2Verdict G2Greis::StopCorrections()
{
    QByteArray port = PortLetter;
    if (port.isEmpty() && IsBase()) { // an earlier connection may have started them
        Print("/cur/term");
        port = ProfilePort();
        if (TerminalPath == "/dev/ser/" + port)
            return G2Verdict::Accepted;
    }
    return port.isEmpty() ? G2Verdict::Accepted : Send("%%ack%%dm,dev/ser/%s", port);
}

G2Verdict G2Greis::readTableByModem(bool)
{
    return WithReceiverQuiet([this] { return ReadModemSourceTable(); });
}

G2Verdict G2Greis::connectByModem(const QString &mountpoint, int, bool sendPosition)
{
    return WithReceiverQuiet([&] { return ConnectModemMountpoint(mountpoint, sendPosition); });
}

G2Verdict G2Greis::StartRover(int correctionFormat)
{
    static constexpr Setting settings[] = {{"rtcm/rover/ver,v2.3"}, {"rtcm/rover/locdtm,off"}, {"rtcm/rover/usenm,on"},
        {"rtcm/rover/seqnum,on"}, {"rtcm/rover/mmi,off"}, {"rtcm/rover/full,def"}, {"cmr/rover/glo/type,3"},
        {"pos/sp/meas,ca"}, {"pos/cd/maxage,10", Javad}, {"pos/cd/maxage,1", Topcon}, {"pos/cd/port,any", Javad},
        {"pos/cd/src/mode,any", Javad}, {"pos/pd/mode,extrap"}, {"pos/pd/port,any", Javad}, {"pos/pd/aflevel,medium"},
        {"pos/pd/fixpos,off"}, {"pos/pd/meas/ca,on"}, {"pos/pd/meas/p1,on"}, {"pos/pd/meas/p2,on"}, {"pos/pd/scale,1"},
        {"pos/pd/period,1"}, {"pos/pd/ion,on"}, {"pos/pd/ionr,4000"}, {"pos/pd/mem,0.9995"}, {"pos/pd/si,{off,off}"},
        {"pos/pd/se,on"}, {"pos/pd/check,17"}, {"pos/pd/minsat,4"}, {"pos/pd/dyn,1"}, {"pos/pd/env,open"},
        {"pos/pd/ionf,4.0"}, {"pos/pd/ref/clean,on"}, {"pos/pd/ref/keep,off"}, {"pos/pd/reset,on", Topcon},
        {"pos/pd/port,any", Topcon}, {"pos/mode/sp,on"}, {"pos/mode/cd,on"}, {"pos/mode/pf,on", Javad},
        {"dev/ser/a/imode,cmd", Javad}, {"dev/ser/b/imode,cmd", Javad}, {"dev/ser/d/imode,none", Javad},
        {"dev/tcpcl/a/imode,none", Javad}};
    G2Steps steps(Set("base/mode/,off"));
    if (correctionFormat == FormatUnchanged || CorrectionInputPath.isEmpty())
        return steps;
    StopCorrections(); // the receiver may have been a base
    setAll(settings);
    const auto takes = [&](const char *mode) { return steps.count(Set("%s/imode,%s", CorrectionInputPath, mode)); };
    switch (correctionFormat) {
    case 0:
        return steps.count(Set("rover/mode/,off"));
    case FormatRtcm2:
        return takes("rtcm");
    case FormatRtcm3:
        return takes("rtcm3");
    case FormatCmr:
    case FormatCmrPlus:
        return takes("cmr");
    case FormatJps:
        return takes("jps");
    }
    return steps;
}

G2Verdict G2Greis::StartBase(double latitude, double longitude, double height, int stationId)
{
    static constexpr Setting settings[]
        = {{"rtcm/base/ver,v2.3"}, {"rtcm/base/locdtm,off"}, {"rtcm/base/sys,{on,on}"}, {"rtcm/base/svm,0"},
            {"rtcm/base/health,good"}, {"rtcm/base/meas/ca,on"}, {"rtcm/base/meas/p1,off"}, {"rtcm/base/meas/p2,off"},
            {"cmr/base/motion,unknown"}, {"cmr/base/meas/p2,on"}, {"cmr/base/pcode,off"}, {"cmr/base/glo/type,3"}};
    G2Steps steps(Set("rover/mode/,off"));
    steps.count(Set("base/mode/,off"));
    StopCorrections();
    setAll(settings);
    steps.count(Set("ref/avg/mode,off")); // otherwise the receiver would replace the position by its own average
    Set("rtcm/base/stid,%d", stationId);
    if (m_dialect == Topcon)
        Set("rtcm3/base/stid,%d", stationId);
    Set("cmr/base/desc,{\"%d\",\"%d\",\"%d\"}", stationId, stationId, stationId);
    Set("cmr/base/stid,%d", stationId);
    return steps.then([&] { return setBasePosition(latitude, longitude, height + PhaseCentreHeight()); }).then([this] {
        return sendCorrections();
    });
}

G2Verdict G2Greis::setBasePosition(double latitude, double longitude, double height)
{
    if (!(std::abs(latitude) <= 90 && std::abs(longitude) <= 360))
        return Refuse(CLoadStr(text::ValueNotSendable));
    const bool hasGlonass = m_state.SupportedConstellations & SYSTEM_GLONASS;
    const bool sendsReferencePoint = Profile().CorrectionMsg == FormatRtcm3;
    const std::pair<const char *, bool> places[] = {{"pos/gps", true}, {"pos/glo", hasGlonass},
        {"arp/gps", sendsReferencePoint}, {"arp/glo", sendsReferencePoint && hasGlonass}};
    G2Steps steps;
    for (const auto &[place, isBroadcast] : places) {
        const G2Verdict verdict = Set("ref/%s/geo,{W84,%s,%s,%s%.3f}", place, greis::angleText(latitude, 'N', 'S'),
            greis::angleText(longitude, 'E', 'W'), height < 0 ? "-" : "+", std::abs(height));
        if (isBroadcast)
            steps.count(verdict);
    }
    return steps;
}

G2Verdict G2Greis::sendCorrections()
{
    const char *folder = m_dialect == Javad ? "/msg/" : "";
    const char *messages = nullptr;
    switch (Profile().CorrectionMsg) {
    case FormatRtcm2:
        messages = rtcm2Messages(Profile().CorrectionMsgRTCM);
        break;
    case FormatRtcm3:
        folder = "/msg/", messages = "rtcm3{/1004:1,/1012:1,/1006:10,/1008:10}";
        break;
    case FormatCmr:
        messages = "cmr{/10:1,/0:1,/1:10}";
        break;
    case FormatCmrPlus:
        messages = "cmr{/10:1,/0:1,/9:1}";
        break;
    case FormatJps:
        folder = "/msg/", messages = "rtk/jps/max";
    }
    return messages ? Send("%%ack%%em,/dev/ser/%s,%s%s", PortLetter, folder, messages)
                    : Refuse(CLoadStr(text::BaseFormatUnknown));
}

G2Verdict G2Greis::QueryBasePosition(G2DataPosGeod &position)
{
    G2Steps steps(Print("/par/base/mode"));
    steps.then([this] { return BaseModeOn ? Print("/par/ref/pos/gps/geo") : G2Verdict::Refused; });
    if (isAccepted(steps))
        position = BaseReference;
    return steps;
}
