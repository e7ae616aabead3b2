#include "gnss/ui/services/servicetasks.h"

#include "foundation/text.h"
#include "gnss/ui/receiverwait.h"
#include "gnss/ui/services/gpslogdlg.h"
#include "gnss/ui/services/gpsradiodlg.h"
#include "gnss/ui/services/gpsseeddlg.h"
#include "gnss/ui/services/gpsterminaldlg.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "text_gnss.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/waitdlg.h"

#include <QProcess>

namespace {

constexpr unsigned quickStartStatus = 4;

bool ask(G2 &gnss, int title, G2Receiver::Operation operation)
{
    return RunReceiverTask(gnss,
        {CLoadStr(title), CLoadStr(text::AskingReceiver), CLoadStr(text::ConfigurationProblem), std::move(operation)});
}

bool sendSeed(G2 &gnss, int title, const std::optional<G2DataPosGeod> &position, G2Seed seed)
{
    return ask(gnss, title, [position, seed](G2Base &driver) { return driver.SeedPosition(position, seed); });
}

void seed(GnssDesk &desk)
{
    const CGPSConfig &config = desk.gnss.Config;
    CGPSDlgSeed dialog(desk);
    const bool takesSigmas = !(config.Model.LinkModes & LinkPrecise) && !config.Model.has(Trait::StarFire);
    if (dialog.RunWithSigmas(takesSigmas) == CXGDialog::Ok)
        sendSeed(desk.gnss, text::SeedPosition, dialog.GetSeedPosition(), G2Seed::Position);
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
        CPrompt(CLoadStr(text::GnssTasks)).ShowNotice(CLoadStr(text::ReceiverPortConfigured));
}

/// The port stays open meanwhile. Cancel ends a utility that cannot be closed.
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

} // namespace

void prepareServiceTasks(G2 &gnss)
{
    if (gnss.Config.Model.has(Trait::StarFire) && gnss.DriverState().LBandConfig.PppEnabled)
        RunReceiverTask(gnss, {CLoadStr(text::GnssTasks), CLoadStr(text::AskingReceiver), {}, [](G2Base &driver) {
                                   return driver.QueryServiceStatus(quickStartStatus);
                               }});
}

bool runServiceTask(GnssDesk &desk, int command)
{
    G2 &gnss = desk.gnss;
    switch (command) {
    case gnssmenus::RawLogging:
        CGPSDlgLogCtrl(desk).DoModal();
        break;
    case gnssmenus::Seed:
        seed(desk);
        break;
    case gnssmenus::StaticInit:
        toggleStaticInit(gnss);
        break;
    case gnssmenus::QuickStart:
        sendSeed(gnss, text::StarFireQuickStart, std::nullopt, G2Seed::ServiceFirst);
        break;
    case gnssmenus::ServiceRestart:
        sendSeed(gnss, text::StarFireRestart, std::nullopt, G2Seed::ServiceSecond);
        break;
    case gnssmenus::Terminal:
        CGPSDlgTerminal(gnss, desk.terminal).DoModal();
        break;
    case gnssmenus::Utility:
        runUtility(gnss.Config.Services.ReceiverUtility);
        break;
    case gnssmenus::LBandService:
        ShowLBandSettings(desk);
        break;
    case gnssmenus::PortSetup:
        setUpPort(gnss);
        break;
    default:
        return false;
    }
    return true;
}
