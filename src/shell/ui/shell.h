#pragma once

#include "drawing/ndcmodel.h"
#include "kit/device/devicefolders.h"
#include "kit/geodesy/dictionary.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectsurveycontext.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/programmaphost.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"

/// Owns what the Workbench refers to: the project, the frame with its map, the menu and the keys. It contains no tools.
class Shell : public QObject {
public:
    /// Borrows the settings, which must be loaded already.
    Shell(LiveSettings &settings, const DeviceFolders &folders);
    ~Shell() override;

    Workbench &bench() { return m_bench; }

private:
    void connectProject();
    void connectMap();
    void followRenamed(const std::vector<PointEvent> &events);
    void showStored(const std::vector<PointEvent> &events);
    void readPicks();
    void openTapped(const MapPick &pick);
    void showProject();

    DeviceFolders m_folders;
    KeyMap m_keys;
    CMenuApp m_menu;
    MapCommands m_commands;
    DialogQuestions m_questions;
    ProgramMapHost m_mapHost;
    NDCModel m_model; // outlives the project, which is drawn in it
    geodesy::Dictionary m_dictionary;
    CGPSPosition m_positions{m_dictionary};
    CQuillmarkDoc m_project;
    ProjectSurveyContext m_surveyContext{m_project, m_questions};
    ProjectCoordSys m_coordSys;
    ProjectCoding m_coding{m_project, m_model, m_questions};
    PointContext m_pointContext{m_project, m_coding, m_coordSys};
    CMainFrame m_frame;
    NDCView m_map{m_model, m_project.job().units, m_mapHost, m_frame};
    MapWidget *m_mapWidget; // owned by the frame, like m_viewBar
    CQuillmarkView m_view{m_map, *m_mapWidget};
    CViewControlDlg *m_viewBar;
    Workbench m_bench;
};
