#pragma once

#include "shell/ui/tools/toolbar.h"
#include "survey/surfaces/surfacereports.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ProjectSurfaces;
class QLabel;
class SwitchBtn;

/// Shows a report about a surface. The values that begin with a text in `figures` are shown large.
void showSurfaceText(
    const QString &title, const QString &text, const QString &helpPage, const QList<int> &figures = {});

/// Computes the volume between a surface and an elevation, a second surface or the foot of a heap, for the whole
/// surface or inside a boundary.
class CSurfaceVolumeDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows both. Starts with the last question, and stores the new one in its place.
    CSurfaceVolumeDlg(Workbench &bench, ProjectSurfaces &surfaces);

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    enum Base { ToElevation, ToFoot, ToSurface };
    Base base() const;
    void updateControls();
    void defineArea();
    VolumeQuestion asked() const;

    Workbench &m_bench;
    ProjectSurfaces &m_surfaces;
    VolumeQuestion &m_question;
    CComboEx *m_top, *m_base, *m_second;
    DistanceField *m_elevation;
    QLabel *m_footNote, *m_secondNote;
    SwitchBtn *m_isBounded;
    CBtn *m_define;
    QLabel *m_boundaryNote;
};

/// Lets the surveyor tap the boundary of a volume on the map, while the dialogs are hidden.
class CSurfaceToolbar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = SurfaceMode;
    explicit CSurfaceToolbar(Workbench &bench);
    /// Starts with the present boundary. `done` gets the new one.
    void start(const Path &boundary, std::function<void(const Path &boundary)> done);

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    TappedBoundary m_boundary;
    CBtn *m_remove;
    std::function<void(const Path &)> m_done;
};
