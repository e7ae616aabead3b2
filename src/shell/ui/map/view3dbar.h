#pragma once

#include "shell/ui/tools/toolbar.h"

class C3DSettingsDlg;

/// The bar for looking at the map in three dimensions: orbit and its centre, the two grids, and the view from the
/// station.
class C3DCtrlBar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = View3DMode;
    explicit C3DCtrlBar(Workbench &bench);
    ~C3DCtrlBar() override;

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    enum Command { Orbit = FirstOwnCommand, LevelGrid, VerticalGrid, GridSettings, PickTarget, Perspective };
    enum class Picking { Nothing, Target, GridOrigin };

    CBtn *addTool(int caption, const char *icon, int tip, Command command, bool isToggle);
    void setOrbit(bool isOn);
    void setPicking(Picking picking);
    void takePoint(const Pnt &point);
    void setTarget(const Pnt &point);
    void editGrids();
    void lookFromStation();

    std::unique_ptr<C3DSettingsDlg> m_grids;
    Picking m_picking = Picking::Nothing;
    PntXYZ m_targetPlace;
    CBtn *m_orbit;
    CBtn *m_level;
    CBtn *m_vertical;
    CBtn *m_target;
    CBtn *m_perspective;
};
