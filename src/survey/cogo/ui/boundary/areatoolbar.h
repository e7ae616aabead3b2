#pragma once

#include "survey/cogo/boundary/areafigure.h"
#include "survey/cogo/ui/cogobar.h"

class CAreaCalcDlg;

/// Builds the figure for the area dialog from points or segments that are tapped on the map.
class CAreaToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = AreaMode;
    explicit CAreaToolbar(Workbench &bench);

    void ShowAreaDlg();
    /// Opens the bar to define an outline. If there is one already, asks whether to continue with it or to begin a new
    /// one.
    void openForOutline();

    AreaFigure &figure() { return m_figure; }
    /// Returns the figure with the current coordinates of its points, or nullopt if one of them no longer exists.
    std::optional<Path> presentFigure() const;
    void DrawFigure(scene::Key sketch, bool hasClosingEdge);
    void mark(scene::Key sketch, const PntXYZ &place, int label);

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override;

private:
    enum Command { Results = FirstOwnCommand, Remove, Reverse, Corner, Centre, OnArc };

    bool isLineMode() const;
    void InputCallback(const MapPick &pick);
    void takePoint(const Pnt &point);
    void takeTyped();
    void showControls();

    AreaFigure m_figure;
    CAreaCalcDlg *m_dialog = nullptr;
    int m_pickKind = Straight; // kind of the next vertex
    std::optional<PathVertex> m_pending; // an arc vertex that waits for the end of its arc
    CComboEx *m_mode;
    EnteredPointField *m_name;
    std::map<Command, CBtn *> m_buttons;
};
