#include "gnss/viewmodels/gnssmenus.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"

namespace {

constexpr int chosenIcon = 594, otherIcon = 561;
constexpr quint32 omniStarModel = 0x800008, starFireModel = 0x20000001, starFireModel2 = 0x20000002;

} // namespace

// Not in the menu, because the program has no page for them: logging in the receiver, the set-up of
// L-band services and their seeds, the receiver's terminal, its utility and its data port.
GnssMenu gnssmenus::taskMenu(const G2 &gnss)
{
    const CGPSConfig &config = gnss.Config;
    const InstrumentKind mode = config.Profile.GNSSMode;
    const bool isRover = mode == InstrumentKind::GnssRover || mode == InstrumentKind::GnssDemo;
    const G2DriverState state = gnss.DriverState();
    GnssMenu menu;
    const auto add = [&menu](bool isOffered, const QString &caption, int command, int icon) {
        if (isOffered)
            menu.push_back({caption, command, icon});
    };
    add(true, CLoadStr(text::GnssProfile), Profiles, 3020);
    add(true, CLoadStr(text::ReceiverInformation), ReceiverInfo, 3021);
    add(state.SupportsLinkSettings, CLoadStr(text::CorrectionLink), CorrectionLinkPage, 3023);
    add(state.LinkInfoFields, CLoadStr(text::LinkInformation), LinkInfo, 3022);
    add(true, CLoadStr(text::PositionInformation), PositionInfo, 3024);
    add(isRover, CLoadStr(text::AntennaHeight), Antenna, 653);
    add(isRover, CLoadStr(text::ToleranceMode).arg(config.Profile.activeTolerance().Desc), ToleranceMode, 3000);
    add(mode == InstrumentKind::GnssRover && config.Model.OutputRates, CLoadStr(text::OutputRate), OutputRate, 589);
    add(state.SupportsRtkReset && mode != InstrumentKind::GnssReference, CLoadStr(text::ResetRtk), RtkReset, 3036);
    add(config.Profile.correctionSource() == SourceNtripClient && state.LinkState == LinkIsSetUp,
        CLoadStr(text::NtripMountpoint), Ntrip, 3044);
    const quint32 model = config.Model.ModelCode;
    const auto hasService = [&](int link) {
        return (config.Model.LinkModes & link) && mode != InstrumentKind::GnssReference && state.LBandConfig.PppEnabled;
    };
    add(hasService(LinkPrecise), CLoadStr(text::LBandStatus), LBandStatus, 3021);
    add(hasService(LinkLBand) && model == omniStarModel, CLoadStr(text::LBandInformation), OmniStarStatus, 3021);
    add((model == starFireModel || model == starFireModel2) && state.LBandConfig.PppEnabled,
        CLoadStr(text::StarFireStatus), StarFireStatus, 3021);
    add(state.SupportsGlonassBias, CLoadStr(text::GlonassBias), GlonassBias, 3020);
    add(true, CLoadStr(text::Disconnect), Disconnect, 2997);
    return menu;
}

GnssMenu gnssmenus::outputRates(const G2 &gnss)
{
    const int current = gnss.DriverState().OutputRate;
    GnssMenu menu;
    for (const auto &[rate, name] : {std::pair(1, "1 Hz"), std::pair(2, "2 Hz"), std::pair(4, "5 Hz")})
        if (gnss.Config.Model.OutputRates & rate)
            menu.push_back({QLatin1String(name), rate, rate == current ? chosenIcon : otherIcon});
    return menu;
}

GnssMenu gnssmenus::toleranceModes(const G2 &gnss)
{
    const structProfileG2 &profile = gnss.Config.Profile;
    GnssMenu menu;
    for (int set = 0; set < 3; ++set)
        menu.push_back({profile.Tolerances[size_t(set)].Desc, set, set == profile.Tolerance ? chosenIcon : otherIcon});
    return menu;
}

void gnssmenus::selectToleranceMode(G2 &gnss, GnssHost &host, int set)
{
    gnss.Config.Profile.Tolerance = set;
    host.SaveSettings();
    gnss.ProfileChanged();
    gnss.Request([](G2Base &driver) { return driver.SetPositionMode(); });
}

GnssMenu gnssmenus::profileMenu(const G2 &gnss)
{
    const structProfileG2 &profile = gnss.Config.Profile;
    const bool isRover = profile.GNSSMode == InstrumentKind::GnssRover || profile.GNSSMode == InstrumentKind::GnssDemo;
    GnssMenu menu;
    if (profile.GNSSMode != InstrumentKind::GnssDemo && !gnss.IsReceiverResponding())
        menu.push_back({CLoadStr(text::ReceiverEntry), ReceiverPage, 0});
    if (isRover) {
        for (int set = 0; set < 3; ++set)
            menu.push_back(
                {CLoadStr(text::TolerancesEntry) + QStringLiteral("\n[%1]").arg(profile.Tolerances[size_t(set)].Desc),
                    ToleranceSet1 + set, 0});
        menu.push_back({CLoadStr(text::ToleranceModeEntry).arg(profile.activeTolerance().Desc), ToleranceModePage, 0});
    }
    menu.push_back({CLoadStr(text::AntennaEntry), AntennaPage, 0});
    if (isRover)
        menu.push_back({CLoadStr(text::AutoRecordEntry), AutoRecordPage, 0});
    if (gnss.Config.ViewDebug())
        menu.push_back({CLoadStr(text::ModemDebugEntry), DebugLinkPage, 0});
    return menu;
}

QString instrumentNote(const CGPSConfig &config)
{
    return QStringLiteral("Instrument Selected: Type=GNSS,Profile=%1,Model=%2")
        .arg(config.Profile.GNSSProfile, config.Model.Name);
}
