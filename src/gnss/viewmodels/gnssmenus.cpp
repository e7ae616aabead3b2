#include "gnss/viewmodels/gnssmenus.h"

#include "foundation/text.h"
#include "text_app.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"

namespace {

constexpr char chosenIcon[] = "check-circle-fill", otherIcon[] = "circle";

/// Returns the commands for satellite correction services.
GnssMenu serviceEntries(const G2 &gnss)
{
    using namespace gnssmenus;
    const CGPSConfig &config = gnss.Config;
    const int links = config.Profile.GNSSMode == InstrumentKind::GnssReference ? 0 : config.Model.LinkModes;
    const bool isOn = gnss.DriverState().LBandConfig.PppEnabled;
    GnssMenu menu;
    const auto add = [&menu](bool isOffered, int caption, int command, const char *icon) {
        if (isOffered)
            menu.push_back({CLoadStr(caption), command, icon});
    };
    if (links & LinkPrecise) {
        add(true, text::LBandService, LBandService, "sliders");
        add(isOn, text::LBandStatus, LBandStatus, "info-circle");
        add(isOn, text::SeedLBand, Seed, "pin-map");
    }
    if ((links & LinkLBand) && config.Model.has(Trait::OmniStar)) {
        const bool isPrecise = isOn && (config.Profile.OmniStar.OmniStarMode & OmniStarHp);
        add(true, text::OmniStarService, LBandService, "sliders");
        add(isOn, text::LBandInformation, OmniStarStatus, "info-circle");
        add(isPrecise, text::SeedPosition, Seed, "pin-map");
        add(isPrecise, gnss.StaticInitOff ? text::StaticInitialisationOn : text::StaticInitialisationOff, StaticInit,
            "pin-map");
    }
    if (config.Model.has(Trait::StarFire)) {
        const QString quickStart = gnss.GetDataCopy().value_or(G2Data()).LBand.NumberText;
        const bool isStarting = quickStart == u'1' || quickStart == u'2';
        add(true, text::StarFireService, LBandService, "sliders");
        add(isOn, text::StarFireStatus, StarFireStatus, "info-circle");
        add(isOn && isStarting, text::StarFireQuickStart, QuickStart, "lightning-charge");
        add(isOn && isStarting, text::StarFireRestart, ServiceRestart, "lightning-charge");
        add(isOn && !isStarting, text::SeedStarFire, Seed, "pin-map");
    }
    return menu;
}

} // namespace

GnssMenu gnssmenus::taskMenu(const G2 &gnss, bool offersPointCheck)
{
    const CGPSConfig &config = gnss.Config;
    const InstrumentKind mode = config.Profile.GNSSMode;
    const bool isRover = mode == InstrumentKind::GnssRover || mode == InstrumentKind::GnssDemo;
    const G2DriverState state = gnss.DriverState();
    GnssMenu menu;
    const auto add = [&menu](bool isOffered, const QString &caption, int command, const char *icon) {
        if (isOffered)
            menu.push_back({caption, command, icon});
    };
    add(true, CLoadStr(text::GnssProfile), Profiles, "sliders");
    add(true, CLoadStr(text::ReceiverInformation), ReceiverInfo, "info-circle");
    add(state.SupportsLinkSettings, CLoadStr(text::CorrectionLink), CorrectionLinkPage, "broadcast");
    add(state.LinkInfoFields, CLoadStr(text::LinkInformation), LinkInfo, "reception-4");
    add(true, CLoadStr(text::PositionInformation), PositionInfo, "geo-alt");
    add(isRover, CLoadStr(text::AntennaHeight), Antenna, "rover");
    add(isRover, CLoadStr(text::ToleranceMode).arg(config.Profile.activeTolerance().Desc), ToleranceMode, "ui-checks");
    add(config.Model.RawFormats, CLoadStr(text::RawDataLogging), RawLogging, "sd-card");
    add(mode == InstrumentKind::GnssRover && config.Model.OutputRates, CLoadStr(text::OutputRate), OutputRate,
        "speedometer2");
    add(state.SupportsRtkReset && mode != InstrumentKind::GnssReference, CLoadStr(text::ResetRtk), RtkReset,
        "arrow-repeat");
    add(state.SupportsGlonassBias, CLoadStr(text::GlonassBias), GlonassBias, "sliders");
    add(config.Profile.correctionSource() == SourceNtripClient && state.LinkState == LinkIsSetUp,
        CLoadStr(text::NtripMountpoint), Ntrip, "globe");
    std::ranges::copy(serviceEntries(gnss), std::back_inserter(menu));
    add(config.Model.TaskMenuExtra, CLoadStr(text::ReceiverTerminal), Terminal, "keyboard");
    add(config.Model.has(Trait::MakersUtility), CLoadStr(text::ReceiverUtility), Utility, "plug");
    add(config.Model.has(Trait::PortSetup), CLoadStr(text::ConfigureReceiverPort), PortSetup, "plug");
    add(isRover && offersPointCheck, CLoadStr(text::KeyForChkPnt), PointCheck, "check2-circle");
    add(true, CLoadStr(text::Disconnect), Disconnect, "x-circle");
    return menu;
}

GnssMenu gnssmenus::outputRates(const G2 &gnss)
{
    const int current = gnss.DriverState().OutputRate;
    GnssMenu menu;
    for (const auto &[rate, name] : {std::pair(OutputAt1Hz, "1 Hz"), {OutputAt2Hz, "2 Hz"}, {OutputAt5Hz, "5 Hz"}})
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
    gnss.Config.NormaliseProfile(gnss.Config.Profile.GNSSMode);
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
        menu.push_back({CLoadStr(text::ReceiverEntry), ReceiverPage, "plug"});
    if (isRover) {
        for (int set = 0; set < 3; ++set)
            menu.push_back(
                {CLoadStr(text::TolerancesEntry) + QStringLiteral("\n[%1]").arg(profile.Tolerances[size_t(set)].Desc),
                    ToleranceSet1 + set, "ui-checks"});
        menu.push_back({CLoadStr(text::ToleranceModeEntry).arg(profile.activeTolerance().Desc), ToleranceModePage,
            "check-circle"});
    }
    if (profile.GNSSMode == InstrumentKind::GnssReference)
        menu.push_back({CLoadStr(text::ReferenceEntry), ReferencePage, "ui-checks"});
    menu.push_back({CLoadStr(text::AntennaEntry), AntennaPage, "rover"});
    if (isRover)
        menu.push_back({CLoadStr(text::AutoRecordEntry), AutoRecordPage, "record-circle"});
    if (gnss.Config.ViewDebug())
        menu.push_back({CLoadStr(text::ModemDebugEntry), DebugLinkPage, "broadcast"});
    return menu;
}

QString instrumentNote(const CGPSConfig &config)
{
    return QStringLiteral("Instrument Selected: Type=GNSS,Profile=%1,Model=%2")
        .arg(config.Profile.GNSSProfile, config.Model.Name);
}
