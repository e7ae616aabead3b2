#include "gnss/drivers/leica/g2leica2.h"

#include "foundation/text.h"
#include "text_gnss_sentence_receivers.h"
#include <cmath>

namespace {

/// Returns the receivers' name for an antenna; an empty text if they do not have it.
const char *antennaName(int antenna, int point)
{
    switch (antenna) {
    case 115:
        return leica::codeOf(point, {{0, "GS15 Pole"}, {1, "GS15 Tripod"}});
    case 116:
        return leica::codeOf(point, {{0, "GS14 Pole"}, {1, "GS14 Tripod"}});
    case 176:
        return leica::codeOf(point, {{0, "GMXZENITH25"}});
    }
    return "";
}

} // namespace

G2Leica2::G2Leica2(G2Setup setup)
    : LeicaCore(std::move(setup), leica::Generation::Second,
        {.satellites = {"$PLEIQ,SVP,0,200,0"},
            .startOutput = {"$PLEIQ,TPV,0,201,0", "$PLEIQ,ZDA,0,4", "$PLEIQ,RTD,0,4"},
            .stopOutput = {"$PLEIQ,TPV,0,0,0", "$PLEIQ,ZDA,0,0", "$PLEIQ,RTD,0,0"},
            .memory = {"$PLEIQ,MST,0,200"},
            .resetRtk = {"$PLEIS,INT,0"},
            .trackedSystems = SYSTEM_GPS | SYSTEM_GLONASS | SYSTEM_BDS})
{
    m_subtractedAntennaHeight = NAN;
}

G2Verdict G2Leica2::Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy)
{
    m_lastMessage.clear();
    return LeicaCore::Transmit(line, retryPolicy);
}

G2Verdict G2Leica2::Initialise()
{
    G2Steps steps(Send("$PLEIQ,TPV,0,0,0"));
    if (!isAccepted(steps) && !IsCancelled())
        ReportFailure(CLoadStr(text::LeicaNotAnswering));
    steps.then([&] {
        SendAll({"$PLEIS,STP,0,0", "$PLEIS,PUR,4", "$PLEIS,CFG,16,0", "$PLEIS,CFG,8192,1",
            {"$PLEIS,CFG,4096,%d", Setup().Model.SolutionTypes & SOLUTION_PRECISE3 ? 1 : 0}, "$PLEIQ,MSG,0,201,0"});
        return requireAntenna();
    });
    steps.then([&] {
        ApplyElevationMask();
        QueryReceiverInfo();
        QString logFile;
        GetCurrentLogFile(logFile);
        if (Setup().Services.DataSocketAddress.isEmpty()) // the receiver may not be reachable over a network
            ReportModel([](ReceiverModelRecord &model) { model.InternetDataRoutes |= throughDataPort; });
        return hasInternalDevices() ? identifyComponents() : G2Verdict::Accepted;
    });
    return steps;
}

G2Verdict G2Leica2::identifyComponents()
{
    const G2Verdict verdict = Send("$PLEIQ,DPM,0,200,200,200,0");
    if (!isAccepted(verdict))
        return IsCancelled() ? verdict : Refuse(CLoadStr(text::LeicaComponentsUnknown));
    m_modemCode = "22";
    if (IsBase() && m_radioName == "Satel OEM20") // this radio can only receive
        ReportModel([](ReceiverModelRecord &model) { model.LinkModes &= ~LinkRadio; });
    return verdict;
}

G2Verdict G2Leica2::SetAntenna()
{
    m_subtractedAntennaHeight = NAN; // until the receiver has accepted all of these settings
    G2Steps steps(Setup().Antenna ? describeAntenna(*Setup().Antenna) : G2Verdict::Accepted);
    steps.then([&] {
        const double height = referencePointHeight();
        return SendWhileAccepted({{"$PLEIS,AHT,0,%.3f,0", height}, {"$PLEIS,AHT,2,%.3f,0", height}, "$PLEIS,AMG,1,0"});
    });
    if (isAccepted(steps))
        m_subtractedAntennaHeight = PhaseCentreHeight();
    return steps;
}

G2Verdict G2Leica2::describeAntenna(G2Antenna antenna)
{
    constexpr int onPole = 0;
    const int model = Profile().Antenna.AntModel, point = Profile().Antenna.AntModelOffset;
    const char *name = antenna.UserDefined ? "" : antennaName(model, point);
    if (!*name)
        return SendWhileAccepted({{"$PLEIS,ANT,0,User Defined,,0,0,%.3f,%.3f,0,0,0,0", antenna.PhaseCentreL1 / 1000,
                                      antenna.PhaseCentreL2 / 1000},
            "$PLEIS,AMG,0,User Defined"});
    G2Steps steps(Send("$PLEIS,AMG,0,%s", name));
    if (!isAccepted(steps) || !antenna.GetOffsetAt(point))
        return steps;
    m_antennaOffsets.reset();
    const G2Verdict verdict = Send("$PLEIQ,ANT,0,200,0");
    if (!isAccepted(verdict) || !m_antennaOffsets)
        return both(verdict, G2Verdict::Refused);
    const auto [first, second, l1, l2] = *m_antennaOffsets;
    antenna.Offsets[size_t(point)].Vertical = first * 1000;
    antenna.Offsets[size_t(point)].Horizontal = second * 1000;
    antenna.PhaseCentreL1 = l1 * 1000;
    antenna.PhaseCentreL2 = l2 * 1000;
    ReportAntenna(antenna);
    if (point == onPole || (first == 0 && second == 0))
        return verdict;
    // The height that is sent next includes the offset of the tripod's hook, so the receiver must not add it again.
    return Send("$PLEIS,AMG,0,%s", antennaName(model, onPole));
}

G2Verdict G2Leica2::QueryLinkStatus() { return SendAll({"$PLEIQ,RTP,0,200,0", "$PLEIQ,GGA,0,200"}); }

G2Verdict G2Leica2::QueryConstellations(int &systems)
{
    m_reportedSystems = 0;
    const G2Verdict verdict = Send("$PLEIQ,CFG,0,200,64");
    systems = m_reportedSystems;
    return verdict;
}

int G2Leica2::GetLinkInfoFields() const
{
    constexpr int ageQualityStationAndBase = 108, modemText = 16;
    return IsBase() ? 0 : ageQualityStationAndBase | (Profile().CorrectionMode == LinkModem ? modemText : 0);
}
