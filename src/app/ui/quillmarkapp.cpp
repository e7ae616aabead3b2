#include "quillmarkapp.h"

#include "barmodes.h"
#include "batterytext.h"
#include "csmapcommands.h"
#include "editpoints.h"
#include "exportxyzpage.h"
#include "filebrowse.h"
#include "importxyz.h"
#include "pointdatabase.h"
#include "projectpositionconverter.h"
#include "selectpointbar.h"
#include "editex.h"
#include "geocalcdlg.h"
#include "geoselectdlg.h"
#include "gnsstools.h"
#include "inistore.h"
#include "jobpage.h"
#include "keymapdlg.h"
#include "mainframe.h"
#include "mapwidget.h"
#include "projectmanager.h"
#include "menuapp.h"
#include "prompt.h"
#include "quillmarkview.h"
#include "startlanguage.h"
#include "starttipsdlg.h"
#include "text_app_ui.h"
#include "text_gnss_ui.h"
#include "text_foundation.h"
#include "theme.h"
#include "topotoolbar.h"
#include "unitspage.h"
#include "version.h"
#include "viewcontrolbar.h"

#include <QDir>

namespace {

QString settingsFileOf(const DeviceFolders &folders) { return QDir(folders.data).filePath("Tarvesta.ini"); }

} // namespace

CQuillmarkApp::CQuillmarkApp(const DeviceFolders &folders)
    : m_folders(folders)
{
    loadProgramSettings(settingsFileOf(folders), m_settings);
    if (const auto failure = startLanguage(folders.data, m_settings.program))
        m_startFailures << failure->text;
    if (m_settings.program.projectsFolder.isEmpty())
        m_settings.program.projectsFolder = folders.projects;
    m_document = std::make_unique<CQuillmarkDoc>(m_settings, settingsFileOf(folders), m_questions);
    m_surveyContext = std::make_unique<ProjectSurveyContext>(*m_document, m_questions);
    units().SetContext(m_surveyContext.get());
    m_document->design().setScene(&m_model.scene());
    m_mapHost.setDocument(&m_document->design());
    if (const auto failure = m_positions.SetMappingFolder(QDir(folders.data).filePath("mapping")))
        m_startFailures << failure->text;
    m_document->setDictionary(&m_dictionary);
    m_coordSys = std::make_unique<ProjectCoordSys>(*m_document, m_positions, m_questions, [this] { SaveSettings(); });
    m_coordSys->choose = [this](const QString &reason) { ChooseCoordinateSystem(reason); };
    m_coordSys->mapRotationChanged = [this] { m_map->RefreshViewRotation(); };

    m_coding = std::make_unique<ProjectCoding>(*m_document, m_model, m_questions);

    m_frame = std::make_unique<CMainFrame>();
    m_map = std::make_unique<NDCView>(m_model, units(), m_mapHost, *m_frame);
    auto *widget = new MapWidget(*m_map, m_frame.get());
    m_view = std::make_unique<CQuillmarkView>(*m_map, *widget);
    m_frame->setMap(widget, m_view.get());
    m_frame->setWindowTitle(CLoadStr(text::ProgramName));
    m_viewBar = new CViewControlDlg(*m_view);
    m_frame->setViewBar(m_viewBar);
    connect(m_viewBar, &CViewControlDlg::commandGiven, this, &CQuillmarkApp::carryOut);
    buildPointTools();
    m_pointBar = new CSelectPointToolbar(*m_frame, points(), units(), m_model, *m_viewBar);
    m_frame->addToolbar(SelectPointMode, m_pointBar);
    buildGnss();
    buildMenu();
    buildTopoBars();
    bindKeys();
    applyDisplay();

    m_questions.showJobPage = [this] { ShowJobInfo(); };
    connect(m_document.get(), &CQuillmarkDoc::opened, this, &CQuillmarkApp::showProject);
    connect(&points(), &CSvPnts::pointsChanged, m_map.get(), &NDCView::UpdateSafe);
}

CQuillmarkApp::~CQuillmarkApp()
{
    m_gnss.reset(); // before the project that it measures into
    m_document->OnCloseDocument();
}

bool CQuillmarkApp::SaveSettings()
{
    const auto failure = saveProgramSettings(settingsFileOf(m_folders), m_settings, [this](IniStore &file) { m_gnss->writeSettings(file); });
    if (failure)
        m_questions.tell(CLoadStr(text::ProgramName), failure->text);
    return !failure;
}

void CQuillmarkApp::buildGnss()
{
    m_mapHost.isSouthOriented = [this] { return m_positions.SouthOriented(); };
    m_gnss = std::make_unique<GnssTools>(GnssSurroundings{*m_document, *m_coordSys, *m_desk, m_coding->topo(), m_settings, m_questions, *m_frame, *m_viewBar, *m_map,
        m_mapHost, m_keys, m_folders.data, [this] { SaveSettings(); }, [this](int event) { PlaySoundEvent(event); }});
    IniStore file;
    file.config_setIniFileName(settingsFileOf(m_folders));
    if (file.config_openIniFile() && file.config_loadAllGroups())
        m_gnss->readSettings(file);
    file.config_freeAll();
}

void CQuillmarkApp::buildMenu()
{
    using Menu = CMenuApp;
    m_menu = std::make_unique<CMenuApp>();
    m_menu->add(Menu::Main, text::MenuProjects, "folder2-open", [this] {
        return ShowProjectStart() == CDlgStart::CreateNew ? Menu::Closes : Menu::Stays;
    });
    m_menu->addPage(Menu::Settings, text::MenuSettings, "gear", "settings_menu.htm");
    m_menu->add(Menu::Settings, text::MenuInstrument, "rover", [this] { m_gnss->ChooseInstrument(); return Menu::Stays; });
    m_menu->add(Menu::Settings, text::MenuUnits, "rulers", [this] { ShowUnitSettings(false); return Menu::Stays; });
    m_menu->add(Menu::Settings, text::MenuKeys, "keyboard", [this] {
        if (CKeyMapDlg(m_keys, m_settings.shortcuts, m_frame.get()).DoModal() == CXGDialog::Ok)
            SaveSettings();
        return Menu::Stays;
    });
    m_menu->add(Menu::Settings, text::MenuJob, "info-circle", [this] { ShowJobInfo(); return Menu::Stays; });
    m_menu->add(Menu::Settings, text::MenuCoordinateSystem, "globe", [this] { ChooseCoordinateSystem(); return Menu::Stays; });
    m_menu->addPage(Menu::Survey, text::MenuSurvey, "geo-alt", "survey_traverse_menu.htm");
    m_menu->add(Menu::Survey, text::MenuStorePoints, "plus-circle", [this] {
        KeyInPoints();
        return Menu::Stays;
    });
    m_menu->add(Menu::Survey, text::MenuUndoPoint, "arrow-counterclockwise", [this] { points().UndoLastPoint(); return Menu::Stays; });
    m_menu->addPage(Menu::Calculations, text::MenuCalculations, "calculator", "calculations_menu.htm");
    m_menu->add(Menu::Calculations, text::MenuGeoCalculator, "globe2", [this] {
        CGeoCalcDlg(m_positions, *m_coordSys, units(), m_frame.get()).DoModal();
        return Menu::Stays;
    });
    m_menu->addPage(Menu::Data, text::MenuData, "table", "data_management_menu.htm");
    m_menu->add(Menu::Data, text::MenuDatabase, "list-ul", [this] { ShowDatabase(); return Menu::ClosesForTool; });
    m_menu->addPage(Menu::Exchange, text::MenuExchange, "arrow-left-right", "Import_Export_Menu.htm");
    m_menu->add(Menu::Exchange, text::MenuImportPoints, "box-arrow-in-down", [this] { ImportCoordinates(); return Menu::Stays; });
    m_menu->add(Menu::Exchange, text::MenuExportPoints, "box-arrow-up", [this] { ExportCoordinates(); return Menu::Stays; });
    m_menu->add(Menu::Exchange, text::MenuExportLandXml, "filetype-xml", [this] { ExportLandXML(); return Menu::Stays; });
    m_menu->add(Menu::Exchange, text::MenuImportSystems, "box-arrow-in-down", [this] { ImportUserCoordSys(m_dictionary); return Menu::Stays; });
    m_menu->add(Menu::Exchange, text::MenuExportSystems, "box-arrow-up", [this] {
        ExportUserCoordSys(m_dictionary, m_document->place().folder);
        return Menu::Stays;
    });
    m_menu->add(Menu::Main, text::MenuAbout, "info-circle", [this] { ShowAboutBox(); return Menu::Stays; });
    m_menu->setExit([this] {
        const QString question = CLoadStr(text::ExitQuestion).arg(CLoadStr(text::ProgramName));
        if (CPrompt(m_document->place().name).AskYesNo(question, 1, {}, CLoadStr(text::EndProgram), CLoadStr(text::StayInProgram)) != 1)
            return false;
        QuitFromStart();
        return true;
    });
    connect(m_frame.get(), &CMainFrame::toolEnded, m_menu.get(), &CMenuApp::toolEnded);
    connect(m_frame.get(), &CMainFrame::pointSelected, this, &CQuillmarkApp::EditPoint);
}

void CQuillmarkApp::bindKeys()
{
    // The resting bars, from which every tool can be opened.
    const auto fromTopo = [](auto action) {
        return [action](int barMode, int) {
            if (barMode != TopoMode && barMode != CompactTopoMode)
                return false;
            action();
            return true;
        };
    };
    m_keys.bind(28, fromTopo([this] { m_menu->ShowMainMenu(); }));
    m_keys.bind(22, fromTopo([this] { KeyInPoints(); }));
    m_keys.bind(24, fromTopo([this] { ShowDatabase(); }));
    m_keys.bind(23, fromTopo([this] { points().UndoLastPoint(); }));
    m_frame->shortcut = [this](int key) { return m_keys.HandleKey(key, m_frame->GetBarMode()); };
}

void CQuillmarkApp::carryOut(int) {}

void CQuillmarkApp::ShowAboutBox()
{
    CPrompt(CLoadStr(text::ProgramName)).ShowNotice(CLoadStr(text::AboutText).arg(programVersion()));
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

void CQuillmarkApp::buildPointTools()
{
    const auto &program = m_settings.program;
    m_desk = std::make_unique<PointDesk>(PointDesk{m_document->job(), points(), m_document->nextPointId()});
    m_desk->names = {program.alphaNumericIds, program.pointIdRangeMin, program.pointIdRangeMax};
    m_desk->asksForNewCodes = program.promptNewDesc;
    m_desk->folder = program.projectsFolder;
    m_desk->tools.showOnMap = [this](const QStringList &names) {
        if (const auto point = names.isEmpty() ? std::nullopt : points().pointRecord(names.first()))
            m_map->ZoomToPoint(*point, true);
    };
    m_desk->tools.listClosed = [this] { m_menu->toolEnded(); };
    m_desk->tools.allowLetters = [this] {
        m_settings.program.alphaNumericIds = m_desk->names.allowsLetters = true;
        points().setAlphaNumericIds(true);
        SaveSettings();
    };
    buildCodeTools();
    m_desk->tools.positions = [this]() -> std::unique_ptr<PositionConverter> {
        return m_positions.Converter() ? std::make_unique<ProjectPositionConverter>(m_coordSys->positions()) : nullptr;
    };
}

/// Typed points get codes and join figures as measured ones do.
void CQuillmarkApp::buildCodeTools()
{
    PointTools &tools = m_desk->tools;
    CEdFcfDoc &codes = m_coding->codes();
    CFigures &figures = m_coding->figures();
    TopoState &topo = m_coding->topo();
    tools.codes = [&codes] { return codes.codes(); };
    tools.isCode = [&codes](const QString &code) { return codes.hasFeature(code); };
    tools.addCode = [&codes](const QString &code) { return codes.AddFeatureCode(code) != nullptr; };
    tools.chooseCode = [this, &codes](const QString &code) { return ::chooseCode(codes, code, m_frame.get()); };
    tools.zoneOfCode = [&codes](const QString &code) { return codes.featureOf(code).zoneNumber; };
    tools.figureCommand = [&topo] { return topo.selectionMode(); };
    tools.setFigureCommand = [&topo](int command) { topo.SetSelectionMode(command); };
    tools.canEndArc = [&topo] { return topo.canDrawArc(); };
    // Announced before, so that point and figure change in one step.
    tools.prepareAttributes = [&](const QString &point) {
        if (topo.selectionMode() == NoLineCommand)
            return;
        const figure_rec *figure = figures.activeFigure();
        figures.JoinWhenStored({.point = point, .command = topo.selectionMode(), .feature = &topo.GetCurrentFeatureCode(), .figure = figure ? figure->id : 0});
    };
    tools.addToFigure = [&figures](const QString &, int) { figures.JoinWhenStored({}); };
}

void CQuillmarkApp::EditPoint(const QString &name)
{
    const CgPointQM *point = points().FindPoint(name);
    if (!point)
        return;
    Pnt record = point->NewPnt();
    CDlgEditPnts dialog(*m_desk, m_frame.get());
    dialog.isNewPoint = false;
    dialog.DoModal(record, 0);
}

void CQuillmarkApp::KeyInPoints()
{
    const bool wasEmpty = points().GetCount() == 0;
    CDlgEditPnts(*m_desk, m_frame.get()).StoreManualPoint();
    // The first points of a project may lie anywhere.
    if (wasEmpty && points().GetCount() > 0)
        m_view->ZoomExtents();
}

void CQuillmarkApp::ShowDatabase()
{
    if (!m_database)
        m_database = std::make_unique<CCgPointDBFDlg>(*m_desk, m_frame.get());
    m_database->ShowDatabase(CCgPointDBFDlg::Manage);
    m_database->ShowModeless();
}

int CQuillmarkApp::GetFetchWays() const
{
    return CEditEx::FromKeyPad | CEditEx::FromKeyPadOnLeft | CEditEx::SeedPoint | CEditEx::FromPointList | CEditEx::FromDatabase | CEditEx::NewPoint;
}

bool CQuillmarkApp::StartPointList(const QString &title, const QString &text, int, CEditEx *edit)
{
    m_pointBar->start(title, text, [edit = QPointer<CEditEx>(edit), text](const std::optional<QString> &name) {
        if (edit)
            edit->ModeReturn(name.value_or(text), undefined);
    });
    return true;
}

std::optional<QString> CQuillmarkApp::ChoosePointName()
{
    CCgPointDBFDlg list(*m_desk, m_frame.get());
    if (list.DoModalInMode(CCgPointDBFDlg::Pick) != CXGDialog::Ok || list.pickedPoint().isEmpty())
        return std::nullopt;
    return list.pickedPoint();
}

std::optional<QString> CQuillmarkApp::EnterNewPoint(const QString &name)
{
    CDlgEditPnts dialog(*m_desk, m_frame.get());
    Pnt point;
    point.name = name;
    if (dialog.DoModal(point, PointEntry::UserEntered) != CXGDialog::Ok)
        return std::nullopt;
    return dialog.lastStoredName();
}

void CQuillmarkApp::ShowErrorBox(const QString &message) { CPrompt(CLoadStr(text::ProgramName)).ShowMessage(message); }

KitServices::Battery CQuillmarkApp::GetBatteryState()
{
    const ::BatteryState state = batteryState();
    return {state.flag, state.percent == 255 ? -1 : state.percent, batteryText(state)};
}

/// What the display settings say, at the start and after each change.
void CQuillmarkApp::applyDisplay()
{
    const auto &display = m_settings.display;
    Theme::current().setDark(display.mapColour == 1);
    Theme::current().setLargeFont(display.largeFont);
    m_menu->setShortcuts(display.menuShortcuts);
    m_frame->setMeasuringBarRight(display.instrumentControls);
    m_coding->ApplySettings();
    m_mapHost.setLabels({.names = display.labelId, .codes = display.labelDesc, .elevations = display.labelElev, .thinOut = display.labelLod});
    m_map->SetTheme(mapTheme());
    m_map->UpdateSafe();
}

void CQuillmarkApp::RunStartWorkflow()
{
    for (const QString &failure : std::exchange(m_startFailures, {}))
        m_questions.tell(CLoadStr(text::ProgramName), failure);
    CStartTipsDlg(readStartTips(GetHelpFolder() + "StartTips.txt"), m_settings.program.startTips, m_frame.get()).ShowTips();
    if (!ShowProjectStart()) {
        QuitFromStart();
        return;
    }
    m_model.redrawSwitch().set(true);
    m_map->UpdateSafe();
}

// The projects folder may be gone with its memory card; the program's own is always there.
QString CQuillmarkApp::chooseProjectsFolder()
{
    QString &folder = m_settings.program.projectsFolder;
    if (folder.isEmpty() || !QDir(folder).exists()) {
        if (!folder.isEmpty())
            CPrompt(CLoadStr(text::ProgramName)).ShowMessage(CLoadStr(text::ProjectsFolderGone).arg(folder, m_folders.projects));
        folder = m_folders.projects;
        SaveSettings();
    }
    return folder;
}

int CQuillmarkApp::ShowProjectStart()
{
    const NDCUpdateLock lock(m_model.redrawSwitch());
    for (;;) {
        const QString openName = m_document->isOpen() ? m_document->place().name : QString();
        CDlgStart dialog(chooseProjectsFolder(), m_settings.program.recentProject, openName, m_frame.get());
        const int result = dialog.DoModal();
        if (result != CDlgStart::CreateNew && result != CDlgStart::OpenExisting)
            return 0;
        m_settings.program.projectsFolder = dialog.projectsFolder();
        m_settings.program.recentProject = dialog.projectName();
        SaveSettings();
        if (result == CDlgStart::CreateNew ? NewProject(dialog.projectPath()) : OpenProject(dialog.projectPath())) {
            m_gnss->OfferInstrument();
            return result;
        }
    }
}

bool CQuillmarkApp::NewProject(const QString &folder)
{
    if (!m_document->CreateProject(folder))
        return false;
    ShowUnitSettings(true);
    PrepareProject();
    if (CPrompt(m_document->place().name).AskYesNo(CLoadStr(text::ChooseSystemQuestion), 1, {}, CLoadStr(text::ChooseSystemNow), CLoadStr(text::ChooseSystemLater)) == 1)
        ChooseCoordinateSystem();
    return true;
}

bool CQuillmarkApp::ChooseCoordinateSystem(const QString &reason)
{
    return CGeoSelectDlg(m_positions, *m_coordSys, units(), m_frame.get()).RunSelection(reason) == CXGDialog::Ok;
}

bool CQuillmarkApp::OpenProject(const QString &folder)
{
    if (!m_document->OnOpenDocument(folder))
        return false;
    PrepareProject();
    // A project without GNSS needs no coordinate system; one with a system must have it in force.
    if (m_coordSys->hasSystem())
        m_coordSys->apply(CGPSPosition::WithNotice);
    return true;
}

void CQuillmarkApp::PrepareProject()
{
    CTDSRaw &raw = m_document->rawFile();
    RawRecords records = raw.records();
    records.WriteJob(true);
    const JobState &job = m_document->job();
    records.WriteUnits(job.units.GetDirectionType(), job.units.GetDistanceUnits(), job.units.GetAngleUnits(),
        job.station.scaleFactor, job.instrument.curvature);
    if (const auto failure = raw.Append(records))
        m_questions.tell(m_document->place().name, failure->text);
}

void CQuillmarkApp::showProject()
{
    m_frame->setWindowTitle(m_document->place().name + " - " + CLoadStr(text::ProgramName));
    m_menu->setProjectName(m_document->place().name);
    m_frame->situation().isProjectOpen = true;
    m_frame->RecalcBars();
    m_map->ResetTrack();
    m_map->SetTitle(m_document->place().name);
    m_view->ZoomExtents();
}

void CQuillmarkApp::QuitFromStart()
{
    SaveSettings();
    m_model.redrawSwitch().set(false);
    m_document->OnCloseDocument();
    m_frame->close();
}

void CQuillmarkApp::ImportCoordinates()
{
    CDlgImportXYZ(*m_desk, m_frame.get()).DoModal();
    m_view->ZoomExtents();
}

void CQuillmarkApp::ExportCoordinates() { CDlgExportXYZ(*m_desk, m_frame.get()).DoModal(); }

void CQuillmarkApp::ExportLandXML()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::ExportLandXmlTitle));
    browser.SetHelpPage("LandXML_Export.htm");
    browser.SetOptions(CFileBrowse::Save | CFileBrowse::MayReplace);
    browser.SetPattern("*.xml");
    browser.SetStartFolder(m_document->place().folder);
    if (browser.DoModal() != CXGDialog::Ok)
        return;
    LXDocQM::Parts parts = LXDocQM::Parts::design();
    parts.projectPoints = parts.figures = true;
    if (const auto failure = m_document->design().SaveAsLandXML(browser.GetPathName(), parts))
        m_questions.tell(CLoadStr(text::ExportLandXmlTitle), failure->text);
    else
        browser.ShowFileWritten();
}

void CQuillmarkApp::ShowJobInfo()
{
    auto &saved = m_document->settings().jobTexts;
    CPageProjJob page(saved, m_frame.get());
    if (page.DoModal() != CXGDialog::Ok)
        return;
    const auto texts = page.texts();
    if (texts != saved) {
        constexpr int lines[] = {text::JobCrewRecord, text::JobInstrumentRecord, text::JobSerialRecord, text::JobTemperatureRecord,
            text::JobPressureRecord, text::JobPpmRecord, text::JobFirstNoteRecord, text::JobSecondNoteRecord};
        CTDSRaw &raw = m_document->rawFile();
        RawRecords records = raw.records();
        for (std::size_t i = 0; i < texts.size(); ++i)
            records.WriteLine(CLoadStr(lines[i]).arg(texts[i]));
        if (const auto failure = raw.Append(records)) {
            m_questions.tell(page.title(), failure->text);
            return;
        }
    }
    saved = texts;
    m_document->job().station.jobTexts = texts;
    m_document->SaveProjectIni();
}

void CQuillmarkApp::ShowUnitSettings(bool isNewProject)
{
    if (isNewProject && !m_settings.program.showUnitSettings)
        return;
    JobState &job = m_document->job();
    UnitChoice choice = UnitChoice::of(job.units, isNewProject ? 1 : 0);
    choice.correction = isNewProject ? m_settings.defaults.correction : job.instrument.curvature;
    choice.scaleFactor = isNewProject ? m_settings.defaults.scaleFactor : job.station.scaleFactor;
    CPageSettingsMisc page(choice, isNewProject, m_frame.get());
    if (page.DoModal() != CXGDialog::Ok)
        return;
    choice = page.choice();
    if (page.isDefault())
        keepAsDefault(choice, isNewProject);
    choice.applyTo(job.units, 0);
    job.instrument.curvature = choice.correction;
    job.station.scaleFactor = job.scale.cogoCalc_setScaleFactor(choice.scaleFactor);
    m_document->settings().lengthUnit = choice.distanceUnit;
    m_document->settings().lengthDecimals = choice.distanceDecimals;
    m_document->settings().angleUnit = choice.angleUnit;
    m_document->settings().angleDecimals = choice.angleDecimals;
    m_document->SaveProjectIni();
    if (!isNewProject)
        PrepareProject();
    m_map->UpdateSafe();
}

void CQuillmarkApp::keepAsDefault(const UnitChoice &choice, bool isNewProject)
{
    auto &defaults = m_settings.defaults;
    defaults.lengthUnit = choice.distanceUnit;
    defaults.lengthDecimals = choice.distanceDecimals;
    defaults.angleUnit = choice.angleUnit;
    defaults.angleDecimals = choice.angleDecimals;
    defaults.directionType = choice.directionType;
    defaults.correction = choice.correction;
    defaults.scaleFactor = choice.scaleFactor;
    choice.applyTo(units(), 1);
    if (!SaveSettings())
        return;
    CPrompt notice(CLoadStr(text::DefaultsTitle));
    notice.SetHelpPage("save_as_default_settings.htm");
    notice.ShowNotice(CLoadStr(text::DefaultsSaved), isNewProject ? CLoadStr(text::DoNotAskUnits) : QString());
    if (isNewProject && notice.isChecked())
        m_settings.program.showUnitSettings = false;
}

CQMBaseMainFrame *CQuillmarkApp::GetMainFrame() { return m_frame.get(); }
