#include "gnss/ui/gnssmenupages.h"

#include "foundation/text.h"
#include "gnss/ui/base/gpsreferencepage.h"
#include "gnss/ui/corrections/gpsglonassbiasdlg.h"
#include "gnss/ui/corrections/gpslinkinfodlg.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/corrections/gpsntripdlg.h"
#include "gnss/ui/profile/gpsantennapage.h"
#include "gnss/ui/profile/gpsautorecordpage.h"
#include "gnss/ui/profile/gpsreceiverpage.h"
#include "gnss/ui/profile/gpstolerancepage.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/gpslogdlg.h"
#include "gnss/ui/services/gpsradiodlg.h"
#include "gnss/ui/services/gpsseeddlg.h"
#include "gnss/ui/services/gpsterminaldlg.h"
#include "gnss/ui/status/gpsinfodlg.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "text_gnss.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/waitdlg.h"

#include <QProcess>

namespace {

constexpr int firstCommand = 60000; // above the results of a page's own buttons

/// Shows a menu page. Returns the chosen command, or -1.
int run(const QString &title, const QString &helpPage, const GnssMenu &entries, const QString &subtitle = {})
{
    CMenuPage menu(title, subtitle);
    menu.SetHelpPage(helpPage);
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    for (const GnssMenuEntry &entry : entries)
        menu.addEntry(entry.caption, QLatin1String(entry.icon), firstCommand + entry.command);
    const int result = menu.DoModal();
    return result >= firstCommand ? result - firstCommand : -1;
}

bool ask(G2 &gnss, int title, G2Receiver::Operation operation)
{
    return RunReceiverTask(gnss,
        {CLoadStr(title), CLoadStr(text::AskingReceiver), CLoadStr(text::ConfigurationProblem), std::move(operation)});
}

bool sendSeed(G2 &gnss, int title, const std::optional<G2DataPosGeod> &position, G2Seed seed)
{
    return ask(gnss, title, [position, seed](G2Base &driver) { return driver.SeedPosition(position, seed); });
}

void seed(GnssContext &context)
{
    const CGPSConfig &config = context.gnss.Config;
    CGPSDlgSeed dialog(context);
    const bool takesSigmas = !(config.Model.LinkModes & LinkPrecise) && !config.Model.has(Trait::StarFire);
    if (dialog.RunWithSigmas(takesSigmas) == CXGDialog::Ok)
        sendSeed(context.gnss, text::SeedPosition, dialog.GetSeedPosition(), G2Seed::Position);
}

void toggleStaticInit(G2 &gnss)
{
    const bool isOff = !gnss.StaticInitOff;
    if (ask(gnss, text::OmniStarService, [isOff](G2Base &driver) { return driver.SetStaticInit(isOff); }))
        gnss.StaticInitOff = isOff;
}

void setUpPort(G2 &gnss)
{
    if (ask(gnss, text::ConfigureReceiverPort, [](G2Base &driver) { return driver.ConfigureReceiverPort(); }))
        PassingNotice::showText(CLoadStr(text::ReceiverPortConfigured));
}

/// Runs the manufacturer's program and waits until it ends. The port stays open meanwhile. Cancel ends a program that
/// cannot be closed otherwise.
void runUtility(const QString &path)
{
    CWaitDlg wait(CLoadStr(text::ReceiverUtility), CLoadStr(text::ReceiverUtilityRuns));
    WaitQueue &queue = *wait.queue();
    QProcess utility;
    QObject::connect(&utility, &QProcess::stateChanged, &wait, [&](QProcess::ProcessState state) {
        if (state == QProcess::NotRunning)
            queue.finish();
    });
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &utility, [&] {
        if (queue.isCancelled())
            utility.kill();
    });
    utility.start(path, {});
    if (!utility.waitForStarted())
        return void(CPrompt(wait.title()).ShowMessage(CLoadStr(text::ReceiverUtilityNotStarted).arg(path)));
    watch.start(100);
    wait.DoModal();
}

void chooseOutputRate(G2 &gnss)
{
    const int rate
        = run(CLoadStr(text::OutputRate), QStringLiteral("GPS_Output_Rate.htm"), gnssmenus::outputRates(gnss));
    if (rate > 0)
        ask(gnss, text::OutputRate, [rate](G2Base &driver) { return driver.SetOutputRate(rate); });
}

void openCorrectionTask(GnssContext &context, int command)
{
    const QHash<int, int> linkKinds{{gnssmenus::LinkInfo, context.gnss.Config.Profile.CorrectionMode},
        {gnssmenus::LBandStatus, LinkPrecise}, {gnssmenus::OmniStarStatus, LinkLBand},
        {gnssmenus::StarFireStatus, LinkStarFire}};
    if (linkKinds.contains(command)) {
        CGPSDlgLinkInfo(context).ShowForLinkKind(linkKinds[command]);
    } else if (command == gnssmenus::CorrectionLinkPage) {
        ShowLinkPage(context);
    } else if (command == gnssmenus::Ntrip) {
        CGPSDlgNTRIP(context).DoModal();
    }
}

void openProfilePage(GnssContext &context, int command)
{
    G2 &gnss = context.gnss;
    switch (command) {
    case gnssmenus::ReceiverPage:
        CPageGPSCfgSen(context).DoModal();
        break;
    case gnssmenus::ToleranceSet1:
    case gnssmenus::ToleranceSet2:
    case gnssmenus::ToleranceSet3:
        CPageGPSCfgTol(gnss.Config, context.host.Units(), command - gnssmenus::ToleranceSet1).DoModal();
        gnss.ProfileChanged();
        gnss.Request([](G2Base &driver) { return driver.SetPositionMode(); });
        break;
    case gnssmenus::ToleranceModePage:
        SelectToleranceMode(context);
        break;
    case gnssmenus::ReferencePage:
        CPageGPSCfgRef(gnss.Config).DoModal();
        gnss.ProfileChanged();
        gnss.Request([](G2Base &driver) { return driver.SetPositionMode(); });
        break;
    case gnssmenus::AntennaPage:
        CPageGPSCfgAnt(context).DoModal();
        break;
    case gnssmenus::DebugLinkPage:
        ShowLinkPage(context);
        break;
    case gnssmenus::AutoRecordPage:
        CPageGPSCfgAuto(gnss.Config, context.host.Units()).DoModal();
        break;
    }
}

} // namespace

void ShowTaskMenu(GnssContext &context)
{
    G2 &gnss = context.gnss;
    if (gnss.Config.Model.has(Trait::StarFire) && gnss.DriverState().LBandConfig.PppEnabled)
        RunReceiverTask(gnss, {CLoadStr(text::GnssTasks), CLoadStr(text::AskingReceiver), {}, [](G2Base &driver) {
                                   return driver.QueryServiceStatus(G2Base::ServiceQuickStart);
                               }});
    const char *helpPage = gnss.Config.Model.has(Trait::StarFire) ? "Select_GPS_TaskNavCom.htm" : "select_gps_task.htm";
    const int command = run(
        CLoadStr(text::GnssTasks), QLatin1String(helpPage), gnssmenus::taskMenu(gnss, context.offersPointCheck()));
    switch (command) {
    case gnssmenus::Profiles:
        EditProfiles(context);
        break;
    case gnssmenus::ReceiverInfo:
        CGPSDlgInfo(gnss).DoModal();
        break;
    case gnssmenus::PositionInfo:
        CGPSDlgDatumInfo(context).DoModal();
        break;
    case gnssmenus::Antenna:
        CPageGPSCfgAnt(context).DoModal();
        break;
    case gnssmenus::ToleranceMode:
        SelectToleranceMode(context);
        break;
    case gnssmenus::OutputRate:
        chooseOutputRate(gnss);
        break;
    case gnssmenus::GlonassBias:
        CGPSDlgGlonassBias(gnss).DoModal();
        break;
    case gnssmenus::RtkReset:
        ask(gnss, text::ResetRtk, [](G2Base &driver) { return driver.ResetRtkEngine(); });
        break;
    case gnssmenus::PointCheck:
        context.beginPointCheck();
        break;
    case gnssmenus::Disconnect:
        gnss.Disconnect();
        break;
    case gnssmenus::RawLogging:
        CGPSDlgLogCtrl(context).DoModal();
        break;
    case gnssmenus::Seed:
        seed(context);
        break;
    case gnssmenus::StaticInit:
        toggleStaticInit(gnss);
        break;
    case gnssmenus::QuickStart:
        sendSeed(gnss, text::StarFireQuickStart, std::nullopt, G2Seed::CancelQuickStart);
        break;
    case gnssmenus::ServiceRestart:
        sendSeed(gnss, text::StarFireRestart, std::nullopt, G2Seed::ResetQuickStart);
        break;
    case gnssmenus::Terminal:
        CGPSDlgTerminal(gnss, context.terminal).DoModal();
        break;
    case gnssmenus::Utility:
        runUtility(gnss.Config.Services.ReceiverUtility);
        break;
    case gnssmenus::LBandService:
        ShowLBandSettings(context);
        break;
    case gnssmenus::PortSetup:
        setUpPort(gnss);
        break;
    default:
        openCorrectionTask(context, command);
    }
}

void EditProfiles(GnssContext &context)
{
    G2 &gnss = context.gnss;
    const bool isReference = gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference;
    for (;;) {
        gnss.Config.NormaliseProfile(gnss.Config.Profile.GNSSMode);
        const int command = run(CLoadStr(text::GnssConfiguration),
            QString::fromLatin1(isReference ? "gps_configuration_reference_.htm" : "gps_configuration_rover_.htm"),
            gnssmenus::profileMenu(gnss));
        if (command < 0)
            return;
        const bool wasResponding = gnss.IsReceiverResponding();
        if (!gnssmenus::needsAdministrator(command) || context.isAdministrator())
            openProfilePage(context, command);
        gnss.Config.NormaliseProfile(gnss.Config.Profile.GNSSMode);
        context.host.SaveSettings();
        if (command == gnssmenus::ReceiverPage && !wasResponding && gnss.IsReceiverResponding())
            return;
    }
}

void SelectToleranceMode(GnssContext &context)
{
    const int set = run(CLoadStr(text::ToleranceModes), QStringLiteral("Tolerance_Modes.htm"),
        gnssmenus::toleranceModes(context.gnss), CLoadStr(text::ToleranceModesHint));
    if (set >= 0)
        gnssmenus::selectToleranceMode(context.gnss, context.host, set);
}
