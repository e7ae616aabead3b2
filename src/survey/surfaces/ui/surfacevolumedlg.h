#pragma once

#include "shell/ui/tools/toolbar.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ProjectSurfaces;
class QLabel;
class SwitchBtn;
struct VolumeQuestion;

/// A report about a surface, with a way back.
/// The values that begin with one of these texts are shown large.
void showSurfaceText(
    const QString &title, const QString &text, const QString &helpPage, const QList<int> &figures = {});

/// The volume between a surface and an elevation or a second surface, all over or inside a boundary.
class CSurfaceVolumeDlg : public CXGDialog {
    Q_OBJECT

public:
    /// All borrowed. The dialog begins with the question and leaves its last one there.
    CSurfaceVolumeDlg(Workbench &bench, ProjectSurfaces &surfaces, VolumeQuestion &question);

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    enum Base { ToElevation, ToSurface };
    void updateControls();
    void defineArea();
    void keepChoices();

    Workbench &m_bench;
    ProjectSurfaces &m_surfaces;
    VolumeQuestion &m_question;
    quint32 m_boundary; // a vertex of the line, 0 for none
    CComboEx *m_top, *m_base, *m_second;
    DistanceField *m_elevation;
    SwitchBtn *m_isBounded;
    CBtn *m_define;
    QLabel *m_boundaryNote;
};

/// Takes the boundary of a volume from the map while the dialogs stand aside.
class CSurfaceToolbar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = SurfaceMode;
    explicit CSurfaceToolbar(Workbench &bench);
    /// With the id of a vertex of the present boundary, or 0; `done` gets one of the line tapped last.
    void start(quint32 vertex, std::function<void(quint32 vertex)> done);

protected:
    Outcome recompute(scene::Key sketch) override;
    void askMap() override;
    void ended() override;

private:
    quint32 m_vertex = 0;
    std::function<void(quint32)> m_done;
};
