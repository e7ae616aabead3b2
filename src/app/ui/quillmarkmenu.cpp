#include "app/ui/quillmarkapp.h"

#include "app/ui/settingsdlg.h"
#include "app/version.h"
#include "coding/ui/topotoolbar.h"
#include "coordsys/ui/csmapcommands.h"
#include "coordsys/ui/geocalcdlg.h"
#include "gnss/ui/gnsstools.h"
#include "mapview/ui/menupopup.h"
#include "project/ui/projectmanager.h"
#include "shell/barmodes.h"
#include "shell/ui/keymapdlg.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_app_ui.h"
#include "text_foundation.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"

// The ways to the tools: main menu, keys and the buttons of the resting bars.

void CQuillmarkApp::buildMenu()
{
    using Menu = CMenuApp;
    m_menu = std::make_unique<CMenuApp>();
    m_menu->add(Menu::Main, text::MenuProjects, "folder2-open",
        [this] { return ShowProjectStart() == CDlgStart::CreateNew ? Menu::Closes : Menu::Stays; });
    m_menu->addPage(Menu::Settings, text::MenuSettings, "gear", "settings_menu.htm");
    m_menu->add(Menu::Settings, text::MenuProgramSettings, "sliders", [this] {
        ShowSettingsDlg(CSettingsDlg::AllBranches);
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuInstrument, "rover", [this] {
        m_gnss->ChooseInstrument();
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuUnits, "rulers", [this] {
        ShowUnitSettings(false);
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuCoordinateSystem, "globe", [this] {
        ChooseCoordinateSystem();
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuKeys, "keyboard", [this] {
        if (CKeyMapDlg(m_keys, m_settings.shortcuts, m_frame.get()).DoModal() == CXGDialog::Ok)
            SaveSettings();
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuJob, "info-circle", [this] {
        ShowJobInfo();
        return Menu::Stays;
    });
    m_menu->addPage(Menu::Survey, text::MenuSurvey, "geo-alt", "survey_traverse_menu.htm");
    m_menu->add(Menu::Survey, text::MenuStorePoints, "plus-circle", [this] {
        KeyInPoints();
        return Menu::Stays;
    });
    m_menu->add(Menu::Survey, text::MenuUndoPoint, "arrow-counterclockwise", [this] {
        points().UndoLastPoint();
        return Menu::Stays;
    });
    m_menu->add(Menu::Survey, text::MenuHistory, "clock-history", [this] {
        ShowCogoHistory();
        return Menu::Stays;
    });
    m_menu->addPage(Menu::Calculations, text::MenuCalculations, "calculator", "calculations_menu.htm");
    m_menu->add(Menu::Calculations, text::MenuGeoCalculator, "globe2", [this] {
        CGeoCalcDlg(m_positions, *m_coordSys, units(), m_frame.get()).DoModal();
        return Menu::Stays;
    });
    m_menu->addPage(Menu::Data, text::MenuData, "table", "data_management_menu.htm");
    m_menu->add(Menu::Data, text::MenuDatabase, "list-ul", [this] {
        ShowDatabase();
        return Menu::ClosesForTool;
    });
    m_menu->addPage(Menu::Exchange, text::MenuExchange, "arrow-left-right", "Import_Export_Menu.htm");
    m_menu->add(Menu::Exchange, text::MenuImportPoints, "box-arrow-in-down", [this] {
        ImportCoordinates();
        return Menu::Stays;
    });
    m_menu->add(Menu::Exchange, text::MenuExportPoints, "box-arrow-up", [this] {
        ExportCoordinates();
        return Menu::Stays;
    });
    m_menu->add(Menu::Exchange, text::MenuExportLandXml, "filetype-xml", [this] {
        ExportLandXML();
        return Menu::Stays;
    });
    m_menu->add(Menu::Exchange, text::MenuImportSystems, "box-arrow-in-down", [this] {
        ImportUserCoordSys(m_dictionary);
        return Menu::Stays;
    });
    m_menu->add(Menu::Exchange, text::MenuExportSystems, "box-arrow-up", [this] {
        ExportUserCoordSys(m_dictionary, m_document->place().folder);
        return Menu::Stays;
    });
    m_menu->add(Menu::Main, text::MenuAbout, "info-circle", [this] {
        ShowAboutBox();
        return Menu::Stays;
    });
    m_menu->setExit([this] {
        const QString question = CLoadStr(text::ExitQuestion).arg(CLoadStr(text::ProgramName));
        if (CPrompt(m_document->place().name)
                .AskYesNo(question, 1, {}, CLoadStr(text::EndProgram), CLoadStr(text::StayInProgram))
            != 1)
            return false;
        QuitFromStart();
        return true;
    });
    connect(m_frame.get(), &CMainFrame::toolEnded, m_menu.get(), &CMenuApp::toolEnded);
    connect(m_frame.get(), &CMainFrame::pointSelected, this, &CQuillmarkApp::EditPoint);
}

namespace {

/// For the resting bars, from which every tool can be opened.
template <class Action> KeyMap::Run fromTopo(Action action)
{
    return [action](int barMode, int) {
        if (barMode != TopoMode && barMode != CompactTopoMode)
            return false;
        action();
        return true;
    };
}

} // namespace

void CQuillmarkApp::bindKeys()
{
    m_keys.bind(28, fromTopo([this] { m_menu->ShowMainMenu(); }));
    m_keys.bind(22, fromTopo([this] { KeyInPoints(); }));
    m_keys.bind(24, fromTopo([this] { ShowDatabase(); }));
    m_keys.bind(23, fromTopo([this] { points().UndoLastPoint(); }));
    m_keys.bind(27, fromTopo([this] { ShowCogoHistory(); }));
    m_frame->shortcut = [this](int key) { return m_keys.HandleKey(key, m_frame->GetBarMode()); };
}

void CQuillmarkApp::buildTopoBars()
{
    auto *full = new CTopoToolbar1(m_coding->topo(), m_coding->codes(), m_coding->figures());
    m_frame->addToolbar(TopoMode, full);
    connect(full, &CXGToolbar::commandGiven, this, [this](int command) {
        if (command == CTopoToolbar1::MainMenu)
            m_menu->ShowMainMenu();
        else if (command == CTopoToolbar1::Compact)
            switchTopoBar(true);
        else if (command == CTopoToolbar1::UserButton)
            m_keys.RunUserButton(m_frame->GetBarMode());
    });

    m_keys.bind(19, fromTopo([full] { full->ChooseCode(); }));
    m_keys.bind(20, fromTopo([full] { full->ChooseFigure(); }));

    auto *compact = new CTopoToolbar2;
    m_frame->addToolbar(CompactTopoMode, compact);
    connect(compact, &CXGToolbar::commandGiven, this, [this, compact](int command) {
        BarSituation &bars = m_frame->situation();
        if (command == CTopoToolbar2::MainMenu)
            m_menu->ShowMainMenu();
        else if (command == CTopoToolbar2::Full)
            switchTopoBar(false);
        else if (command == CTopoToolbar2::ViewBar)
            bars.compactShowsViewBar = !bars.compactShowsViewBar;
        else if (command == CTopoToolbar2::MeasuringBar)
            bars.compactShowsInstrumentBar = !bars.compactShowsInstrumentBar;
        compact->showState(bars.compactShowsViewBar, bars.compactShowsInstrumentBar);
        m_frame->RecalcBars();
    });
    compact->showState(true, true);
}

void CQuillmarkApp::switchTopoBar(bool isCompact)
{
    m_frame->SetBarMode(isCompact ? CompactTopoMode : TopoMode);
    m_frame->RecalcBars();
}

void CQuillmarkApp::carryOut(int viewCommand)
{
    if (viewCommand == CViewControlDlg::MapSettings)
        ShowSettingsDlg(CSettingsDlg::LabelBranch);
    else if (viewCommand == CViewControlDlg::Help)
        showBarHelp();
}

/// Which of the bars that are in view the surveyor wants to read about.
void CQuillmarkApp::showBarHelp()
{
    const ShownBars bars = barsFor(m_frame->situation());
    const bool isGnss = isGnssKind(m_frame->situation().instrumentKind);
    const std::pair<int, int> topics[] = {{text::HelpForViewButtons, 0},
        {text::HelpForMeasuringBar,
            !bars.instrument ? -1
                : isGnss     ? 2
                             : 1},
        {text::HelpForToolbar, m_frame->GetBarMode()}};
    QStringList entries;
    QList<int> modes;
    for (const auto &[caption, mode] : topics) {
        if (m_frame->GetToolbarHelpTopic(mode).isEmpty())
            continue;
        entries << CLoadStr(caption);
        modes << mode;
    }
    const QWidget *button = m_viewBar->button(CViewControlDlg::Help);
    const QPoint corner = button->mapToGlobal(button->rect().bottomRight());
    CMenuPopup menu;
    menu.BuildMenu(entries << CLoadStr(text::CloseHelpMenu));
    if (const int chosen = menu.Track(corner.x(), corner.y(), m_frame.get()); chosen >= 0 && chosen < modes.size())
        m_frame->ShowHelp(modes[chosen]);
}

void CQuillmarkApp::ShowSettingsDlg(int page)
{
    CSettingsDlg dialog(m_settings, CSettingsDlg::Page(page), m_folders.data, m_frame.get());
    if (dialog.DoModal() != CXGDialog::Ok)
        return;
    SaveSettings();
    applyDisplay();
}

void CQuillmarkApp::ShowAboutBox()
{
    CPrompt(CLoadStr(text::ProgramName)).ShowNotice(CLoadStr(text::AboutText).arg(programVersion()));
}
