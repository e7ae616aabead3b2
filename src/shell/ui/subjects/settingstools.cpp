#include "shell/ui/subjects/settingstools.h"

#include "kit/device/devicefolders.h"
#include "mapview/ndcview.h"
#include "mapview/ui/mapwidget.h"
#include "mapview/ui/menupopup.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/settings/adminmode.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/subjects/admindlg.h"
#include "shell/ui/subjects/keymapdlg.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "text_settings.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/theme/theme.h"

namespace {

/// Lets the surveyor choose one of the visible bars, and shows its help page.
void showBarHelp(Workbench &bench)
{
    const ShownBars bars = barsFor(bench.frame.situation());
    const bool isGnss = isGnssKind(bench.frame.situation().instrumentKind);
    const std::pair<int, int> topics[] = {{text::HelpForViewButtons, 0},
        {text::HelpForMeasuringBar,
            !bars.instrument ? -1
                : isGnss     ? 2
                             : 1},
        {text::HelpForToolbar, bench.frame.GetBarMode()}};
    QStringList entries;
    QList<int> modes;
    for (const auto &[caption, mode] : topics) {
        if (bench.frame.GetToolbarHelpTopic(mode).isEmpty())
            continue;
        entries << CLoadStr(caption);
        modes << mode;
    }
    const QWidget *button = bench.viewBar.button(CViewControlDlg::Help);
    const QPoint corner = button->mapToGlobal(button->rect().bottomRight());
    CMenuPopup menu;
    menu.BuildMenu(entries << CLoadStr(text::CloseHelpMenu));
    if (const int chosen = menu.Track(corner.x(), corner.y(), &bench.frame); chosen >= 0 && chosen < modes.size())
        bench.frame.ShowHelp(modes[chosen]);
}

void applyDisplay(Workbench &bench)
{
    const auto &display = bench.settings->display;
    Theme::current().setDark(display.mapColour == display.BlackMap);
    Theme::current().setLargeFont(display.largeFont);
    bench.frame.setMeasuringBarRight(display.instrumentControls);
    bench.mapHost.setLabels({.names = display.labelId,
        .codes = display.labelDesc,
        .elevations = display.labelElev,
        .thinOut = display.labelLod,
        .size = display.hudFontSize * 16.0 / 7});
    bench.map.SetTheme(mapTheme());
    bench.map.UpdateSafe();
}

void followSettings(Workbench &bench)
{
    bench.settings.follow(
        &bench.frame, [](const ProgramSettings &now) { return now.display; }, [&bench] { applyDisplay(bench); });
    bench.settings.follow(
        &bench.frame, [](const ProgramSettings &now) { return now.display.mapRotation; },
        [&bench] {
            bench.coordSys.saveMapRotation();
            bench.map.RefreshViewRotation();
        });
    QObject::connect(
        &bench.settings, &LiveSettings::changed, &bench.frame, [&bench] { bench.project.takeProgramSettings(); });
    // Redrawing all points takes time, so this follows only the settings that change their look.
    const auto lookOfPoints = [](const ProgramSettings &now) {
        return std::tuple(now.staking.fadeStakedOut, now.staking.showStakedStoredPoints, now.program.prefixCode,
            now.display.mapColour, now.display.viewResolution);
    };
    bench.settings.follow(&bench.frame, lookOfPoints, [&bench] { bench.coding.ApplySettings(); });
}

struct SettingsBindings {
    std::vector<std::function<void(SettingsSheet &)>> all;
};

MapSwitches switchesOf(const NDCView &map)
{
    return {map.IsScaleBarShown(), map.AreMarkersSelectable(), map.AreLinesSelectable()};
}

void applySwitches(Workbench &bench, const MapSwitches &switches)
{
    bench.map.SetScaleBarShown(switches.showsScaleBar);
    bench.map.SetMarkersSelectable(switches.picksPoints);
    bench.map.SetLinesSelectable(switches.picksLines);
    if (bench.view.operatorMode() == CQuillmarkView::Pick) // a tool that asks for points must still receive them
        bench.view.SetPickMode(bench.view.pickMode());
    bench.map.UpdateSafe();
}

} // namespace

void bindSettings(Workbench &bench, std::function<void(SettingsSheet &)> bind)
{
    bench.subjects.get<SettingsBindings>().all.push_back(std::move(bind));
}

bool ShowSettingsDlg(Workbench &bench, SettingsPage page)
{
    SettingsSheet sheet(
        bench.settings.values(), switchesOf(bench.map), bench.units, languageLibraries(bench.folders.data));
    for (const auto &bind : bench.subjects.get<SettingsBindings>().all)
        bind(sheet);
    CSettingsDlg dialog(sheet, page, &bench.frame);
    if (dialog.DoModal() != CXGDialog::Ok)
        return false;
    const bool hasOtherLanguage = sheet.settings.program.language != bench.settings->program.language;
    bench.settings.values() = sheet.settings;
    applySwitches(bench, sheet.map);
    for (const auto &accept : sheet.whenAccepted)
        accept();
    if (bench.settings.saveOnRequest() && hasOtherLanguage)
        PassingNotice::showText(CLoadStr(text::AfterNextStart));
    return true;
}

void ShowAdminDlg(Workbench &bench)
{
    const auto showSettings = [&bench] { ShowSettingsDlg(bench, SettingsPage::AllBranches); };
    CAdminDlg(bench.subjects.get<AdminMode>(), showSettings, &bench.frame).DoModal();
}

void installSettingsTools(Workbench &bench)
{
    bench.subjects.make<SettingsBindings>();
    bench.subjects.make<AdminMode>(bench.settings->program.adminPassword);
    followSettings(bench);
    bench.menu.bind(MenuId::ProgramSettings, [&bench] { ShowSettingsDlg(bench, SettingsPage::AllBranches); });
    bench.menu.bind(MenuId::Keys, [&bench] {
        if (CKeyMapDlg(bench.keys, bench.settings->shortcuts, &bench.frame).DoModal() == CXGDialog::Ok)
            bench.settings.saveOnRequest();
    });
    bench.viewBar.offer(CViewControlDlg::MapSettings);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &bench.frame, [&bench](int command) {
        if (command == CViewControlDlg::MapSettings)
            ShowSettingsDlg(bench, SettingsPage::Labels);
        else if (command == CViewControlDlg::Help)
            showBarHelp(bench);
    });
}
