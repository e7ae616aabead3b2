#include "gnss/drivers/hemisphere/g2hemisphere2.h"

#include "foundation/text.h"
#include "text_gnss_drivers.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr int allButQuality = 119;

const char *formatWord(int format)
{
    switch (format) {
    case FormatRtcm2:
        return "RTCM";
    case FormatRtcm3:
        return "RTCM3";
    case FormatCmr:
    case FormatCmrPlus:
        return "CMR";
    case FormatRox:
        return "ROX";
    }
    return nullptr;
}

} // namespace

G2Hemisphere2::G2Hemisphere2(G2Setup setup)
    : HemisphereCore(std::move(setup),
        {.framing = FRAMING_BIN_TEXT,
            .terminators = "\r\n",
            .receiverInfo = {"$JI", "$JT"},
            .resetRtk = {"$JRTK,12,FLUSH"},
            .supportedSystems = SYSTEM_GLONASS,
            .linkInfo = allButQuality})
{
}

G2Verdict G2Hemisphere2::Identify() { return SendCommand("$JOFF\r\n", 2, 2, 0); }

G2Verdict G2Hemisphere2::Initialise()
{
    if (!isAccepted(runApplication("RTKSBAS"))) {
        if (IsCancelled())
            return G2Verdict::Cancelled;
        return Refuse(CLoadStr(text::RtksbasMissingTitle) + "\n\n" + CLoadStr(text::RtksbasMissing));
    }
    Send("$JSHOW,THISPORT");
    SetConstellations(m_state.SupportedConstellations);
    ApplyElevationMask();
    if (hasPortC()) {
        switchDevicesOff();
        Send("$JRELAY,PORTC,$GSM,MOUNTSELECT,MANUAL");
    }
    SendAll({"$JNP,7", "$JRTK,12,1", "$JAGE,300"});
    sendOwnBaud();
    if (IsBase())
        ReportModel([](ReceiverModelRecord &model) { model.CorrectionFormats &= ~FormatRtcm2; });
    return G2Verdict::Accepted;
}

G2Verdict G2Hemisphere2::sendOwnBaud()
{
    const int baud = m_state.FoundBaud ? m_state.FoundBaud : Profile().ReceiverPort.Baud;
    if (baud <= 1) // the profile asks for a search instead
        return G2Verdict::Accepted;
    return Send("$JBAUD,%d%s", baud, m_portName.startsWith(u"BT") ? "" : ",SAVE");
}

G2Verdict G2Hemisphere2::SetPortBaud(int baud)
{
    SendCommand(QByteArray("$JBAUD," + QByteArray::number(baud) + "\r\n"), 1); // it may answer at the new baud rate
    return G2Verdict::Accepted;
}

G2Verdict G2Hemisphere2::QueryLinkStatus()
{
    if (m_nextBasePoll)
        m_nextBasePoll = Deadline::timeout(Setup().Clock, 0);
    return G2Verdict::Accepted;
}

G2Verdict G2Hemisphere2::QueryLBandStatus() { return SendAll({"$JLBEAM", "$JI", "$JOMS"}); }

G2Verdict G2Hemisphere2::RequestSatellites()
{
    SendLine(CommandText("$JASC,GPGSV,1").waiting(0));
    const G2Verdict verdict = Send("$JASC,GLGSV,1");
    Restore([this] {
        return SendAll({CommandText("$JASC,GPGSV,0").waiting(0), CommandText("$JASC,GLGSV,0").waiting(0)});
    });
    return verdict;
}

G2Verdict G2Hemisphere2::StartOutput()
{
    m_isOutputOn = true;
    m_solution = SOLUTION_NONE;
    if (Profile().CorrectionMode == LinkLBand)
        Send("$JASC,D1,1");
    if (Profile().CorrectionMode != LinkNone)
        Send("$JASC,PSAT,RTKSTAT,1");
    const G2Verdict verdict = SendAll({"$JBIN,1,1", "$JASC,GPGST,1", "$JASC,GPGGA,1"});
    Send("$JASC,GNGSA,1");
    return verdict;
}

G2Verdict G2Hemisphere2::SetStaticInit(bool off) { return Send("$JHP,STATIC,%s", off ? "NO" : "YES"); }

G2Verdict G2Hemisphere2::sendConstellations(int systems)
{
    return Send("$JMODE,GPSONLY,%s", systems & SYSTEM_GLONASS ? "NO" : "YES");
}

G2Verdict G2Hemisphere2::SeedPosition(const std::optional<G2DataPosGeod> &position, G2Seed)
{
    if (!position)
        return G2Verdict::NotSupported;
    return Send(
        "$JHP,SEED,%.9f,%.9f,%.3f", position->Latitude, position->Longitude, position->Height + PhaseCentreHeight());
}

G2Verdict G2Hemisphere2::ResetRtkEngine()
{
    return Profile().CorrectionMode == LinkLBand ? Send("$JHP,RESET,ENGINE") : HemisphereCore::ResetRtkEngine();
}

G2Verdict G2Hemisphere2::StartRover(int)
{
    G2Steps steps(Send("$JMODE,BASE,NO"));
    // The source was selected when the link was set up.
    if (Profile().CorrectionMode & (LinkNone | LinkSbas | LinkLBand))
        return steps;
    steps.count(Send("$JDIFF,RTK"));
    const int format = Profile().CorrectionMsg;
    if (isAccepted(steps) && formatWord(format) && format != FormatRtcm2 && !m_nextBasePoll)
        m_nextBasePoll = Deadline::timeout(Setup().Clock, 5000);
    return steps;
}

G2Verdict G2Hemisphere2::StartBase(double latitude, double longitude, double height, int stationId)
{
    const char *word = formatWord(Profile().CorrectionMsg);
    if (!word)
        return Refuse(CLoadStr(text::BaseFormatUnknown));
    return SendWhileAccepted({"$JMODE,BASE,YES", {"$JRTK,28,%d", std::max(stationId, 0)},
        {"$JRTK,1,%.9f,%.9f,%.3f", latitude, longitude, height + PhaseCentreHeight()},
        {Profile().CorrectionMode == LinkRadio ? "$JRELAY,PORTC,$JRADIO,BASEOUTPUT,%s" : "$JASC,%s,1,OTHER", word},
        "$JRTK,5,1"});
}

G2Verdict G2Hemisphere2::QueryBasePosition(G2DataPosGeod &position)
{
    const G2Verdict verdict = Send("$JRTK,17");
    if (isAccepted(verdict))
        position = WorkingData.Correction.ReferencePosition;
    return verdict;
}
