#include "app/ui/quillmarkapp.h"

#include "app/batterytext.h"
#include "app/startlanguage.h"
#include "app/ui/starttipsdlg.h"
#include "coordsys/geocscollection.h"
#include "coordsys/ui/csmapcommands.h"
#include "coordsys/ui/geoselectdlg.h"
#include "foundation/files/inistore.h"
#include "gnss/ui/gnsstools.h"
#include "job/ui/pointdatabase.h"
#include "mapview/ui/mapwidget.h"
#include "mapview/ui/menupopup.h"
#include "project/ui/projectmanager.h"
#include "shell/barmodes.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/selectpointbar.h"
#include "shell/ui/viewcontrolbar.h"
#include "text_app.h"
#include "text_app_ui.h"
#include "text_foundation.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/theme/theme.h"

#include <QDir>

namespace {

QString settingsFileOf(const DeviceFolders &folders) { return QDir(folders.data).filePath(IniStore::defaultFileName); }

} // namespace

CQuillmarkApp::CQuillmarkApp(const DeviceFolders &folders) : m_folders(folders)
{
    if (const auto failure = loadProgramSettings(settingsFileOf(folders), m_settings))
        m_startFailures << failure->text;
    if (const auto failure = startLanguage(folders.data, m_settings.program))
        m_startFailures << failure->text;
    if (m_settings.program.projectsFolder.isEmpty())
        m_settings.program.projectsFolder = folders.projects;
    m_document = std::make_unique<CQuillmarkDoc>(m_settings, settingsFileOf(folders), m_questions);
    m_surveyContext = std::make_unique<ProjectSurveyContext>(*m_document, m_questions);
    units().SetContext(m_surveyContext.get());
    m_document->design().setScene(&m_model.scene());
    m_mapHost.setDocument(&m_document->design());
    m_mapHost.setJob(&m_document->job());
    if (const auto failure = m_positions.SetMappingFolder(QDir(folders.data).filePath("mapping")))
        m_startFailures << failure->text;
    m_document->setDictionary(&m_dictionary);
    m_coordSys = std::make_unique<ProjectCoordSys>(*m_document, m_positions, m_questions, [this] { SaveSettings(); });
    m_coordSys->choose = [this](const QString &reason) { ChooseCoordinateSystem(reason); };
    m_coordSys->mapRotationChanged = [this] { m_map->RefreshViewRotation(); };

    m_coding = std::make_unique<ProjectCoding>(*m_document, m_model, m_questions);

    buildMap();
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

void CQuillmarkApp::buildMap()
{
    m_frame = std::make_unique<CMainFrame>();
    m_map = std::make_unique<NDCView>(m_model, units(), m_mapHost, *m_frame);
    auto *widget = new MapWidget(*m_map, m_frame.get());
    m_mapHost.choose = [widget](const QStringList &titleAndEntries, const QPointF &at) {
        const QPoint place = widget->mapToGlobal(at.toPoint());
        CMenuPopup menu;
        menu.BuildMenu(titleAndEntries, true);
        return menu.Track(place.x(), place.y(), widget->window());
    };
    m_view = std::make_unique<CQuillmarkView>(*m_map, *widget);
    m_frame->setMap(widget, m_view.get());
    m_frame->setWindowTitle(CLoadStr(text::ProgramName));
    m_viewBar = new CViewControlDlg(*m_view);
    m_frame->setViewBar(m_viewBar);
    m_viewBar->offer(CViewControlDlg::MapSettings);
    connect(m_viewBar, &CViewControlDlg::commandGiven, this, &CQuillmarkApp::carryOut);
}

CQuillmarkApp::~CQuillmarkApp()
{
    m_gnss.reset(); // before the project that it measures into
    m_document->OnCloseDocument();
}

bool CQuillmarkApp::SaveSettings()
{
    const auto failure = saveProgramSettings(
        settingsFileOf(m_folders), m_settings, [this](IniStore &file) { m_gnss->writeSettings(file); });
    if (failure)
        m_questions.tell(CLoadStr(text::ProgramName), failure->text);
    return !failure;
}

void CQuillmarkApp::buildGnss()
{
    m_mapHost.isSouthOriented = [this] { return m_positions.SouthOriented(); };
    m_gnss = std::make_unique<GnssTools>(GnssSurroundings{*m_document, *m_coordSys, *m_desk, m_coding->topo(),
        m_settings, m_questions, *m_frame, *m_viewBar, *m_map, m_mapHost, m_keys, m_folders.data,
        [this] { SaveSettings(); }, [this](int event) { PlaySoundEvent(event); }});
    IniStore file;
    file.config_setIniFileName(settingsFileOf(m_folders));
    if (file.config_openIniFile() && file.config_loadAllGroups())
        m_gnss->readSettings(file);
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
    m_mapHost.setLabels({.names = display.labelId,
        .codes = display.labelDesc,
        .elevations = display.labelElev,
        .thinOut = display.labelLod,
        .size = display.hudFontSize * 16.0 / 7});
    m_map->SetTheme(mapTheme());
    m_map->UpdateSafe();
}

void CQuillmarkApp::RunStartWorkflow()
{
    for (const QString &failure : std::exchange(m_startFailures, {}))
        m_questions.tell(CLoadStr(text::ProgramName), failure);
    checkOwnSystems();
    CStartTipsDlg tips(readStartTips(GetHelpFolder() + "StartTips.txt"), m_settings.program.startTips, m_frame.get());
    if (tips.ShowTips() == CXGDialog::Ok)
        SaveSettings();
    if (!ShowProjectStart()) {
        QuitFromStart();
        return;
    }
    m_model.redrawSwitch().set(true);
    m_map->UpdateSafe();
}

/// Coordinate systems of the surveyor's own may have stayed on another device.
void CQuillmarkApp::checkOwnSystems()
{
    const QStringList missing = CGeocsCollection(m_dictionary).AddByNames(m_settings.coordinateSystems);
    if (missing.isEmpty())
        return;
    constexpr int mostNames = 4;
    const QString backup = QDir(m_dictionary.folder()).filePath("BackupUserCoordSys.csmap");
    const QString message = CLoadStr(text::SystemsMissing).arg(missing.mid(0, mostNames).join('\n'));
    if (!QFile::exists(backup))
        m_questions.tell(CLoadStr(text::CoordinateSystemTitle), message);
    else if (m_questions.askYesNo(CLoadStr(text::CoordinateSystemTitle),
                 message + '\n' + CLoadStr(text::ReadBackupQuestion).arg(backup)))
        ImportUserCoordSys(m_dictionary);
    for (const QString &key : missing) {
        if (!m_dictionary.find(key))
            m_settings.coordinateSystems.removeAll(key);
    }
    SaveSettings();
}

/// The projects folder may be gone with its memory card. The program's own takes its place until a project is opened
/// there: the card may be back at the next start.
QString CQuillmarkApp::findProjectsFolder()
{
    const QString &folder = m_settings.program.projectsFolder;
    if (QDir(folder).exists())
        return folder;
    CPrompt(CLoadStr(text::ProgramName))
        .ShowMessage(CLoadStr(text::ProjectsFolderGone).arg(folder, m_folders.projects));
    QDir().mkpath(m_folders.projects);
    return m_folders.projects;
}

int CQuillmarkApp::ShowProjectStart()
{
    const NDCUpdateLock lock(m_model.redrawSwitch());
    QString folder = findProjectsFolder();
    for (;;) {
        const QString openName = m_document->isOpen() ? m_document->place().name : QString();
        CDlgStart dialog(folder, m_settings.program.recentProject, openName, m_frame.get());
        const int result = dialog.DoModal();
        if (result != CDlgStart::CreateNew && result != CDlgStart::OpenExisting)
            return 0;
        folder = m_settings.program.projectsFolder = m_desk->folder = dialog.projectsFolder();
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
    if (CPrompt(m_document->place().name)
            .AskYesNo(CLoadStr(text::ChooseSystemQuestion), 1, {}, CLoadStr(text::ChooseSystemNow),
                CLoadStr(text::ChooseSystemLater))
        == 1)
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
        job.scale.cogoCalc_getScaleFactor(), job.instrument.curvature);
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

CQMBaseMainFrame *CQuillmarkApp::GetMainFrame() { return m_frame.get(); }
