#pragma once

#include "survey/cogo/boundary/areapartition.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CAreaToolbar;
class CComboEx;
class CEditEx;
class DirectionField;
class QLabel;
class ValueCard;
struct Workbench;

/// Shows the area and perimeter of the figure that the area bar has built, and finds the cut that leaves a given area.
class CAreaCalcDlg : public CXGDialog {
public:
    /// Makes the dialog a child of `bar`, which deletes it.
    CAreaCalcDlg(Workbench &bench, CAreaToolbar &bar);

    /// Takes over the current figure of the bar and writes its area into the history. Discards a cut that was found
    /// before.
    void ComputeArea();

protected:
    /// Opens the area bar to define an outline.
    void OnOK() override;
    void OnCancel() override { EndModeless(); }
    /// Shows the figure on the map.
    void OnCommand(int command) override;

private:
    void addPartitionPage();
    bool isByDirection() const;
    double scale() const;
    /// Returns a label, with a remark if ground lengths differ from those in plan.
    QString onGround(int name) const;
    void RefreshControls();
    void showArea();
    void showCut();
    QString cutText() const;
    void forgetCut();
    void OnCompute();
    void takeFigure();
    /// Asks for the name of a new corner. If the surveyor stores it, `next` becomes the filled button.
    void store(PntXYZ place, CBtn *next);

    Workbench &m_bench;
    CAreaToolbar &m_bar;
    std::optional<Path> m_figure; // nullopt if one of its points no longer exists
    bool m_hasArea = false;
    std::optional<AreaCut> m_cut;
    bool m_showsPartition = false;

    QList<CBtn *> m_pages;
    ValueCard *m_results;
    QLabel *m_note;
    CComboEx *m_method = nullptr;
    CComboEx *m_hinge = nullptr;
    DirectionField *m_direction = nullptr;
    CEditEx *m_target = nullptr;
    CComboEx *m_unit = nullptr;
    QList<CBtn *> m_actions; // indexed by Action
    QLabel *m_cutText = nullptr;
};
