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
#include "gnss/ui/services/servicetasks.h"
#include "gnss/ui/status/gpsdatuminfodlg.h"
#include "gnss/ui/status/gpsinfodlg.h"
#include "gnss/viewmodels/gnssmenus.h"
#include "text_gnss.h"
#include "uikit/ui/dialogs/menupage.h"

#include <QHash>

namespace {

constexpr int firstCommand = 60000; // beyond the results of a page

QString iconOf(int icon)
{
    static const QHash<int, QString> names{{561, "circle"}, {594, "check-circle-fill"}, {589, "speedometer2"},
        {653, "rover"}, {2997, "x-circle"}, {3000, "ui-checks"}, {3020, "sliders"}, {3021, "info-circle"},
        {3022, "reception-4"}, {3023, "broadcast"}, {3044, "globe"}, {3024, "geo-alt"}, {3036, "arrow-repeat"},
        {3019, "sd-card"}, {3025, "pin-map"}, {593, "lightning-charge"}, {3126, "keyboard"}, {3100, "check2-circle"},
        {2994, "plug"}};
    return names.value(icon, QStringLiteral("rover"));
}

/// The chosen command, or -1.
int run(const QString &title, const QString &helpPage, const GnssMenu &entries,
    const std::function<QString(const GnssMenuEntry &)> &icon, const QString &subtitle = {})
{
    CMenuPage menu(title, subtitle);
    menu.SetHelpPage(helpPage);
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    for (const GnssMenuEntry &entry : entries)
        menu.addEntry(entry.caption, icon(entry), firstCommand + entry.command);
    const int result = menu.DoModal();
    return result >= firstCommand ? result - firstCommand : -1;
}

int run(const QString &title, const QString &helpPage, const GnssMenu &entries, const QString &subtitle = {})
{
    return run(
        title, helpPage, entries, [](const GnssMenuEntry &entry) { return iconOf(entry.icon); }, subtitle);
}

void chooseOutputRate(GnssDesk &desk)
{
    const int rate
        = run(CLoadStr(text::OutputRate), QStringLiteral("GPS_Output_Rate.htm"), gnssmenus::outputRates(desk.gnss));
    if (rate > 0)
        RunReceiverTask(desk.gnss, [&] {
            desk.gnss.StartTask({CLoadStr(text::OutputRate), CLoadStr(text::AskingReceiver),
                CLoadStr(text::ConfigurationProblem), [rate](G2Base &driver) { return driver.SetOutputRate(rate); }});
        });
}

void resetRtk(G2 &gnss)
{
    RunReceiverTask(gnss, [&] {
        gnss.StartTask({CLoadStr(text::ResetRtk), CLoadStr(text::AskingReceiver), CLoadStr(text::ConfigurationProblem),
            [](G2Base &driver) { return driver.ResetRtkEngine(); }});
    });
}

void openCorrectionTask(GnssDesk &desk, int command)
{
    const QHash<int, int> linkKinds{{gnssmenus::LinkInfo, desk.gnss.Config.Profile.CorrectionMode},
        {gnssmenus::LBandStatus, LinkPrecise}, {gnssmenus::OmniStarStatus, LinkLBand},
        {gnssmenus::StarFireStatus, LinkStarFire}};
    if (linkKinds.contains(command)) {
        CGPSDlgLinkInfo(desk).ShowForLinkKind(linkKinds[command]);
    } else if (command == gnssmenus::CorrectionLinkPage) {
        ShowLinkPage(desk);
    } else if (command == gnssmenus::Ntrip) {
        CGPSDlgNTRIP(desk).DoModal();
        desk.gnss.QueryLinkSoon();
    }
}

void openProfilePage(GnssDesk &desk, int command)
{
    G2 &gnss = desk.gnss;
    switch (command) {
    case gnssmenus::ReceiverPage:
        CPageGPSCfgSen(desk).DoModal();
        break;
    case gnssmenus::ToleranceSet1:
    case gnssmenus::ToleranceSet2:
    case gnssmenus::ToleranceSet3:
        CPageGPSCfgTol(gnss.Config, desk.host.Units(), command - gnssmenus::ToleranceSet1).DoModal();
        gnss.ProfileChanged();
        gnss.Request([](G2Base &driver) { return driver.SetPositionMode(); });
        break;
    case gnssmenus::ToleranceModePage:
        SelectToleranceMode(desk);
        break;
    case gnssmenus::ReferencePage:
        CPageGPSCfgRef(gnss.Config).DoModal();
        gnss.ProfileChanged();
        gnss.Request([](G2Base &driver) { return driver.SetPositionMode(); });
        break;
    case gnssmenus::AntennaPage:
        CPageGPSCfgAnt(desk).DoModal();
        break;
    case gnssmenus::DebugLinkPage:
        ShowLinkPage(desk);
        break;
    case gnssmenus::AutoRecordPage:
        CPageGPSCfgAuto(gnss.Config, desk.host.Units()).DoModal();
        break;
    }
}

} // namespace

void ShowTaskMenu(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    prepareServiceTasks(gnss);
    const char *helpPage = gnss.Config.Model.has(Trait::StarFire) ? "Select_GPS_TaskNavCom.htm" : "select_gps_task.htm";
    const int command
        = run(CLoadStr(text::GnssTasks), QLatin1String(helpPage), gnssmenus::taskMenu(gnss, desk.offersPointCheck()));
    switch (command) {
    case gnssmenus::Profiles:
        EditProfiles(desk);
        break;
    case gnssmenus::ReceiverInfo:
        CGPSDlgInfo(gnss).DoModal();
        break;
    case gnssmenus::PositionInfo:
        CGPSDlgDatumInfo(gnss, desk.host).DoModal();
        break;
    case gnssmenus::Antenna:
        CPageGPSCfgAnt(desk).DoModal();
        break;
    case gnssmenus::ToleranceMode:
        SelectToleranceMode(desk);
        break;
    case gnssmenus::OutputRate:
        chooseOutputRate(desk);
        break;
    case gnssmenus::GlonassBias:
        CGPSDlgGlonassBias(gnss).DoModal();
        break;
    case gnssmenus::RtkReset:
        resetRtk(gnss);
        break;
    case gnssmenus::PointCheck:
        desk.beginPointCheck();
        break;
    case gnssmenus::Disconnect:
        gnss.Disconnect();
        break;
    default:
        if (!runServiceTask(desk, command))
            openCorrectionTask(desk, command);
    }
}

void EditProfiles(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    const bool isReference = gnss.Config.Profile.GNSSMode == InstrumentKind::GnssReference;
    static const QHash<int, QString> icons{{gnssmenus::ReceiverPage, "plug"}, {gnssmenus::ToleranceSet1, "ui-checks"},
        {gnssmenus::ToleranceSet2, "ui-checks"}, {gnssmenus::ToleranceSet3, "ui-checks"},
        {gnssmenus::ToleranceModePage, "check-circle"}, {gnssmenus::AntennaPage, "rover"},
        {gnssmenus::ReferencePage, "ui-checks"}, {gnssmenus::AutoRecordPage, "record-circle"},
        {gnssmenus::DebugLinkPage, "broadcast"}};
    for (;;) {
        gnss.Config.NormaliseProfile(gnss.Config.Profile.GNSSMode);
        const int command = run(CLoadStr(text::GnssConfiguration),
            QString::fromLatin1(isReference ? "gps_configuration_reference_.htm" : "gps_configuration_rover_.htm"),
            gnssmenus::profileMenu(gnss), [&](const GnssMenuEntry &entry) { return icons.value(entry.command); });
        if (command < 0)
            return;
        const bool wasResponding = gnss.IsReceiverResponding();
        if (!gnssmenus::needsAdministrator(command) || desk.isAdministrator())
            openProfilePage(desk, command);
        gnss.Config.NormaliseProfile(gnss.Config.Profile.GNSSMode);
        desk.host.SaveSettings();
        if (command == gnssmenus::ReceiverPage && !wasResponding && gnss.IsReceiverResponding())
            return;
    }
}

void SelectToleranceMode(GnssDesk &desk)
{
    const int set = run(CLoadStr(text::ToleranceModes), QStringLiteral("Tolerance_Modes.htm"),
        gnssmenus::toleranceModes(desk.gnss), CLoadStr(text::ToleranceModesHint));
    if (set >= 0)
        gnssmenus::selectToleranceMode(desk.gnss, desk.host, set);
}
