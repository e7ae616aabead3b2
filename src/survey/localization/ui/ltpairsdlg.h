#pragma once

#include "coordsys/localtransformation.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;
class SiteFit;
class SwitchBtn;
struct Workbench;

/// The point pairs with their use and their residuals. Computes the transformation from them.
class CLTPairsDlg : public CXGDialog {
    Q_OBJECT
public:
    CLTPairsDlg(Workbench &bench, SiteFit &fit);

    /// Fills the list. With grid coordinates that were just measured, a new pair begins as soon as the dialog is shown.
    void RefreshPairs(const std::optional<PntXYZ> &measured = std::nullopt);
    /// Returns whether the transformation was computed since the pairs last changed.
    bool isComputed() const { return m_isComputed; }

protected:
    void OnOK() override { OnCompute(); }
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    enum Command { NewCommand = 1190, EditCommand = 1184 };
    enum Column { Name, UsesPlan, UsesHeight, North, East, Elevation };

    void FillPairGrid(int selected);
    RowModel::Row rowOf(const structPntPairs &pair) const;
    void OnNewPair(const PntXYZ &source);
    void OnEditPair();
    void takeUsage(int row);
    SolveOptions chosenOptions() const;
    void OnCompute();
    void noteChange();

    Workbench &m_bench;
    SiteFit &m_fit;
    RowModel m_rows;
    GridView *m_list;
    CBtn *m_new;
    SwitchBtn *m_fixesScale;
    SwitchBtn *m_shiftsHeightsOnly;
    // Shows the current scale and rotation, because with only two pairs no residual reveals a wrong scale.
    CStaticEx *m_inForce;
    bool m_isChanged = false;
    bool m_isComputed = true;
    bool m_isCollecting = false; // pairs are being measured one after the other
};
