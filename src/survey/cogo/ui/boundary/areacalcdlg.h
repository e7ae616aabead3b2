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

/// Area and perimeter of the figure that its bar has put together, and the cut that leaves a given area.
class CAreaCalcDlg : public CXGDialog {
public:
    /// It ends with the bar.
    CAreaCalcDlg(Workbench &bench, CAreaToolbar &bar);

    /// Takes the figure as it is now; a cut that was found before is forgotten.
    void ComputeArea();

protected:
    /// On to the bar.
    void OnOK() override;
    void OnCancel() override { EndModeless(); }
    /// The look at the map.
    void OnCommand(int command) override;

private:
    void addPartitionPage();
    bool isByDirection() const;
    double scale() const;
    /// With a note where the lengths on the ground differ from those of the plan.
    QString onGround(int name) const;
    void RefreshControls();
    void showArea();
    void showCut();
    QString cutText() const;
    void forgetCut();
    void OnCompute();
    void takeFigure();
    void store(PntXYZ place);

    Workbench &m_bench;
    CAreaToolbar &m_bar;
    std::optional<Path> m_figure; // nothing when one of its points is gone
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
    QList<CBtn *> m_actions; // compute, and store each new point
    QLabel *m_cutText = nullptr;
};
