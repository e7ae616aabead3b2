#pragma once

#include "survey/cogo/boundary/areafigure.h"
#include "survey/cogo/ui/cogobar.h"

class CAreaCalcDlg;

/// Puts the figure of the area dialog together from points or segments that are tapped on the map.
class CAreaToolbar : public CogoBar {
public:
    static constexpr BarMode barMode = AreaMode;
    explicit CAreaToolbar(Workbench &bench);

    void ShowAreaDlg();
    /// Opens for an outline. Where there is one already the surveyor is asked whether to go on with it.
    void openForOutline();

    AreaFigure &figure() { return m_figure; }
    /// With its points where they are now; nothing when one of them is gone.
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
    int m_pickKind = Straight; // of the next point
    std::optional<PathVertex> m_pending; // waits for the end of its arc
    CComboEx *m_mode;
    EnteredPointField *m_name;
    std::map<Command, CBtn *> m_buttons;
};
