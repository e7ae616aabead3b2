#pragma once

#include "shell/ui/tools/toolbar.h"

class CNDCControl;

/// Hides the open dialogs, so that the surveyor can look at the map. The only button of the bar shows them again.
///     ToolBar::of<CMapViewBar>(bench).Activate();
class CMapViewBar : public ToolBar {
    Q_OBJECT

public:
    static constexpr BarMode barMode = MapViewMode;
    explicit CMapViewBar(Workbench &bench);

    /// Opens the bar, unless it is open already. `back` is called when the dialogs are shown again.
    void Activate(std::function<void()> back = {});
    /// Opens the bar, and brings the whole sketch into view.
    void showSketch(scene::Key sketch, std::function<void()> back = {});

protected:
    Outcome recompute(scene::Key) override { return {}; }
    void ended() override;

private:
    std::function<void()> m_back;
};

/// The cross section above the map during stake-out. It is deleted with the project.
class CNDCSectionViewbar : public QWidget {
    Q_OBJECT

public:
    static CNDCSectionViewbar &of(Workbench &bench);

    /// Shows the cross section together with the stake-out bar. Returns the key of the segment for its drawing, which
    /// is always the same.
    scene::Key Activate();
    void Deactivate() { m_frame.hideTool(SectionViewMode); }
    CNDCControl &control() { return *m_control; }

private:
    explicit CNDCSectionViewbar(Workbench &bench);

    CMainFrame &m_frame;
    CNDCControl *m_control;
};
