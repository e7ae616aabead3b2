#pragma once

#include "survey/cogo/boundary/areafigure.h"
#include "survey/cogo/boundary/tappedarcs.h"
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
    void beginWith(const MapPick &line);
    void pointRenamed(const QString &oldName, const QString &newName) override;

    AreaFigure &figure() { return m_figure; }
    /// With its points where they are now; nothing when one of them is gone, or what was tapped in a drawing.
    std::optional<Path> presentFigure() const;
    /// Why there is none; else empty.
    QString whatIsGone() const;
    /// Whether its line is gone, whether it has corners that were drawn and not measured, the area that a half circle
    /// may mean, too, and by how much a deed misses its beginning; empty without these.
    QString remark() const;
    void DrawFigure(scene::Key sketch, bool hasClosingEdge);
    void mark(scene::Key sketch, const PntXYZ &place, int label);
    /// The line on the map that has an arc where the outline runs straight from corner to corner.
    std::optional<Path> lineWithArc() const;

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override;

private:
    enum Command { Results = FirstOwnCommand, Remove, Reverse, Corner, Centre, OnArc };

    SettledOutline settled() const;
    void eachLineAbout(const PntXYZ &place, const std::function<void(const Path &)> &tell) const;
    bool isLineMode() const;
    void computeArea();
    void InputCallback(MapPick pick);
    void offerWholeLine(int remark, const Path &line);
    void takeWhole(const Path &line);
    std::vector<Path> plotsAround(const PntXYZ &place) const;
    void takePlot(std::vector<Path> plots);
    bool takePlotAround(const PntXYZ &place);
    bool isAmidPlot(const PntXYZ &place, double nearest) const;
    bool isInSight(const Path &line) const;
    scene::Box partInSight() const;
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
