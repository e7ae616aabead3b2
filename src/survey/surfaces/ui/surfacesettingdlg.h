#pragma once

#include "project/settings/projectsettings.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class DistanceField;
class ProjectSurfaces;
class QLabel;
class SwitchBtn;
struct Workbench;

/// Edits how surfaces are built and drawn. Ok saves the two options that belong to the program; the caller applies
/// those of the project.
class CSurfaceSettingDlg : public CXGDialog {
    Q_OBJECT

public:
    explicit CSurfaceSettingDlg(Workbench &bench);
    const ProjectSettings::Surfaces &settings() const { return m_settings; }

protected:
    void OnOK() override;

private:
    void enableFields();

    Workbench &m_bench;
    ProjectSettings::Surfaces m_settings;
    DistanceField *m_interval, *m_minimum, *m_maximumSide, *m_gridSize;
    SwitchBtn *m_limitsSides, *m_usesGrid, *m_colours, *m_preservesTin;
};

/// Asks which surface to stake, out of those that are switched on.
class CSurfaceSelectDlg : public CXGDialog {
    Q_OBJECT

public:
    CSurfaceSelectDlg(Workbench &bench, ProjectSurfaces &surfaces);

protected:
    void OnInitDialog() override;
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void updateControls();

    Workbench &m_bench;
    ProjectSurfaces &m_surfaces;
    CComboEx *m_choice;
    QLabel *m_none; // says why nothing is chosen, and what to do
};
