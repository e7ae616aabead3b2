#include "shell/ui/subjects/settingstools.h"

#include "kit/device/devicefolders.h"
#include "mapview/ndcview.h"
#include "mapview/ui/mapwidget.h"
#include "mapview/ui/menupopup.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/subjects/keymapdlg.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/theme/theme.h"

namespace {

/// Which of the bars that are in view the surveyor wants to read about.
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
    Theme::current().setDark(display.mapColour == 1);
    Theme::current().setLargeFont(display.largeFont);
    bench.menu.setShortcuts(display.menuShortcuts);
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
    // Drawing every point anew takes its time.
    const auto lookOfPoints = [](const ProgramSettings &now) {
        return std::tuple(now.staking.fadeStakedOut, now.staking.showStakedStoredPoints, now.program.prefixCode,
            now.display.mapColour, now.display.viewResolution);
    };
    bench.settings.follow(&bench.frame, lookOfPoints, [&bench] { bench.coding.ApplySettings(); });
}

} // namespace

void ShowSettingsDlg(Workbench &bench, int page)
{
    CSettingsDlg dialog(bench.settings.values(), CSettingsDlg::Page(page), bench.folders.data, &bench.frame);
    if (dialog.DoModal() == CXGDialog::Ok)
        bench.settings.save();
}

void installSettingsTools(Workbench &bench)
{
    followSettings(bench);
    bench.menu.bind(MenuId::ProgramSettings, [&bench] { ShowSettingsDlg(bench, CSettingsDlg::AllBranches); });
    bench.menu.bind(MenuId::Keys, [&bench] {
        if (CKeyMapDlg(bench.keys, bench.settings->shortcuts, &bench.frame).DoModal() == CXGDialog::Ok)
            bench.settings.save();
    });
    bench.viewBar.offer(CViewControlDlg::MapSettings);
    QObject::connect(&bench.viewBar, &CViewControlDlg::commandGiven, &bench.frame, [&bench](int command) {
        if (command == CViewControlDlg::MapSettings)
            ShowSettingsDlg(bench, CSettingsDlg::LabelBranch);
        else if (command == CViewControlDlg::Help)
            showBarHelp(bench);
    });
}
