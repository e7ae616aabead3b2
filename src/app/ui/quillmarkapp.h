#pragma once

#include "drawing/ndcmodel.h"
#include "foundation/baseapp.h"
#include "job/ui/pointdesk.h"
#include "kit/device/devicefolders.h"
#include "kit/device/eventsounds.h"
#include "kit/geodesy/dictionary.h"
#include "mapview/ndcview.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/projectsurveycontext.h"
#include "project/settings/programsettings.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/ui/programmaphost.h"
#include "uikit/ui/kitservices.h"

#include <memory>

class CCgPointDBFDlg;
class CMainFrame;
class CMenuApp;
class CQuillmarkView;
class CSelectPointToolbar;
class CViewControlDlg;
class GnssTools;
class UnitChoice;

/// The program: builds the long-lived objects, hands them to each other, and is the only place that knows them all.
/// Tools and dialogs are handed what they use; none of them reaches for this class.
class CQuillmarkApp : public QObject, public CQMBaseApp, public KitServices {
    Q_OBJECT

public:
    explicit CQuillmarkApp(const DeviceFolders &folders);
    ~CQuillmarkApp() override;

    CMainFrame &frame() { return *m_frame; }
    CQuillmarkDoc &document() { return *m_document; }
    CSvPnts &points() { return m_document->points(); }
    ProjectCoding &coding() { return *m_coding; }
    CSurveyUtility &units() { return m_document->job().units; }
    ProgramSettings &settings() { return m_settings; }
    GnssTools &gnss() { return *m_gnss; }
    bool SaveSettings();

    // The start, and other projects later
    /// Keeps the surveyor in the project manager until a project is open; leaving it ends the program.
    void RunStartWorkflow();
    /// What became of it: CDlgStart::CreateNew, CDlgStart::OpenExisting, or 0 when nothing was chosen.
    int ShowProjectStart();
    bool NewProject(const QString &name);
    bool OpenProject(const QString &folder);
    /// The orderly end.
    void QuitFromStart();

    // Pages of the project
    void ShowJobInfo();
    void ImportCoordinates();
    void ExportCoordinates();
    void ExportLandXML();
    void ShowUnitSettings(bool isNewProject);
    /// Calculations write down what they found.
    void AppendCogoHistory(const QString &report);
    void ShowCogoHistory(const QString &title = {});
    void ShowSettingsDlg(int page);
    /// True when the project has a coordinate system afterwards.
    bool ChooseCoordinateSystem(const QString &reason = {});

    // KitServices, CQMBaseApp: what windows and lower rooms ask of the program
    CQMBaseMainFrame *GetMainFrame() override;
    bool FindShortcut(int action, int key) const override { return m_keys.FindShortcut(action, KeyMap::codeOf(key)); }
    int GetFetchWays() const override;
    bool StartPointList(const QString &title, const QString &text, int flag, CEditEx *edit) override;
    std::optional<QString> ChoosePointName() override;
    std::optional<QString> EnterNewPoint(const QString &name) override;
    void ShowAboutBox() override;
    void ShowErrorBox(const QString &message) override;
    void PlaySoundEvent(int event) override { m_sounds.play(event); }
    Battery GetBatteryState() override;
    bool IsKeyPadEnabled() const override { return m_settings.display.inputPanel == 1; }
    int GetTapMode() const override { return m_settings.display.extendedEdit; }

private:
    void buildMap();
    void buildGnss();
    void buildMenu();
    void bindKeys();
    void buildPointTools();
    void buildCodeTools();
    bool addCode(const QString &code);
    void buildTopoBars();
    void switchTopoBar(bool isCompact);
    void ShowDatabase();
    void KeyInPoints();
    void EditPoint(const QString &name);
    void applyDisplay();
    void carryOut(int viewCommand);
    void showBarHelp();
    void checkOwnSystems();
    QString findProjectsFolder();
    void PrepareProject();
    void showProject();
    void keepAsDefault(const UnitChoice &choice, bool isNewProject);

    DeviceFolders m_folders;
    ProgramSettings m_settings;
    KeyMap m_keys{m_settings.shortcuts};
    EventSounds m_sounds;
    DialogQuestions m_questions;
    ProgramMapHost m_mapHost{m_settings};
    NDCModel m_model; // outlives the document, which lies in it
    std::unique_ptr<CQuillmarkDoc> m_document;
    std::unique_ptr<ProjectCoding> m_coding;
    std::unique_ptr<ProjectSurveyContext> m_surveyContext;
    geodesy::Dictionary m_dictionary;
    CGPSPosition m_positions{m_dictionary};
    std::unique_ptr<ProjectCoordSys> m_coordSys;
    std::unique_ptr<CMainFrame> m_frame;
    std::unique_ptr<NDCView> m_map;
    std::unique_ptr<CQuillmarkView> m_view;
    CViewControlDlg *m_viewBar = nullptr; // these are the frame's
    CSelectPointToolbar *m_pointBar = nullptr;
    std::unique_ptr<CMenuApp> m_menu;
    std::unique_ptr<PointDesk> m_desk;
    std::unique_ptr<CCgPointDBFDlg> m_database; // made on first use
    std::unique_ptr<GnssTools> m_gnss;
    QStringList m_startFailures; // told as soon as there is a window
};
