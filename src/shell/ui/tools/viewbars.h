#pragma once

#include "shell/ui/tools/toolbar.h"

class CNDCControl;

/// Lets the open dialogs step aside, so that the surveyor can look at the map; its one button brings them back.
///     ToolBar::of<CMapViewBar>(bench).Activate();
class CMapViewBar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = MapViewMode;
    explicit CMapViewBar(Workbench &bench);

    /// `back` is called when the dialogs are there again.
    void Activate(std::function<void()> back = {});
    /// With all of a sketch in view.
    void showSketch(scene::Key sketch, std::function<void()> back = {});

protected:
    Outcome recompute(scene::Key) override { return {}; }
    void ended() override;

private:
    std::function<void()> m_back;
};

/// The cross section above the map while staking out. It dies with the project.
class CNDCSectionViewbar : public QWidget {
    Q_OBJECT

public:
    static CNDCSectionViewbar &of(Workbench &bench);

    /// Shows it together with the stake-out bar. Returns where its drawing goes, the same each time.
    scene::Key Activate();
    void Deactivate() { m_frame.hideTool(SectionViewMode); }
    CNDCControl &control() { return *m_control; }

private:
    explicit CNDCSectionViewbar(Workbench &bench);

    CMainFrame &m_frame;
    CNDCControl *m_control;
};
