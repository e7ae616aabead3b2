// The precise positioning service that is received by satellite.
#include "gnss/drivers/altus/g2altus.h"

namespace {

constexpr const char *ownBeams[] = {"User1", "User2", "User3"};
constexpr int longestBeamName = 50;
constexpr int longestAccessCode = 20;

const char *autoSeedName(int seed) { return seed == 1 ? "DGPS" : seed == 2 ? "RTKFixed" : seed == 3 ? "All" : "none"; }

} // namespace

G2Verdict G2Altus::ConfigureLBand()
{
    const G2DataLBandConfig band = m_state.LBandConfig; // a copy, because replies change the state
    G2Steps steps;
    for (const char *own : ownBeams)
        for (const G2DataLBandBeamConfig &beam : band.Beams)
            if (beam.Description == own)
                steps.count(Send("SetLBandBeams, %s, %.0f, baud1200, %s, , Enabled", own, beam.Frequency, own));
    const G2DataLBandBeamConfig *chosen = band.GetBeamAt(int(band.SelectedBeam));
    steps.count(chosen ? Send("setLBandSelectMode, manual, LBAS1, %s", chosen->Description.left(longestBeamName))
                       : G2Verdict::Refused);
    const auto &[x, y, z] = band.DatumOffset;
    steps.count(SendAll({{"setPPPDatumOffset, manual, %.3f, %.3f, %.3f", x, y, z},
        {"setPPPAutoSeed, %s", autoSeedName(band.AutoSeed)}, "setLBAS1RefStations, RTCMV, \"all\""}));
    steps.count(band.PppEnabled ? UpdateRoverModes("PPP") : UpdateRoverModes({}, "PPP"));
    steps.count(verdictOf(m_state.LBandConfig.PppEnabled == band.PppEnabled)); // as read back from the receiver
    return steps.count(Send("exeLBAS1AccessCtrl, %s", band.AccessText.left(longestAccessCode)));
}

G2Verdict G2Altus::QueryLBand()
{
    m_state.LBandConfig.RemoveAllBeams();
    G2Steps steps(SendAll({"lstInternalFile, Identification", "lstInternalFile, LBAS1Access", "getLBAS1AccessCtrl"}));
    offerPreciseService();
    for (const char *own : ownBeams)
        steps.count(Send("setLBandBeams, %s, , baud1200, %s, , Enabled", own, own));
    return steps.count(
        SendAll({"lstLBandBeams", "getLBandBeams", "getLBandSelectMode", "getPPPDatumOffset", "getPPPAutoSeed"}));
}
