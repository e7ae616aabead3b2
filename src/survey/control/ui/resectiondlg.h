#pragma once

#include "job/resection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;

/// Shows the observations of a resection with their residuals. Each can be switched off or get another prism height.
class CResectionDlg : public CXGDialog {
public:
    /// Borrows the resection, and the units in `rules`. A precision within `limit` is shown as good.
    CResectionDlg(CResection &resection, const ReductionRules &rules, double limit);
    void ShowObservations() { DoModal(); }

private:
    enum Column { Point, Reference, Position, Elevation, AngleResidual, DistanceResidual, HeightResidual };
    void FillGrid();
    void OnGridClick(const QModelIndex &cell);
    void OnCommand(int command) override;
    ResectionObs *chosen();
    void showHeight();

    CResection &m_resection;
    ReductionRules m_rules;
    double m_limit;
    RowModel m_rows;
    GridView *m_list;
    CBtn *m_height; // shows and changes the prism height of the selected sight
    CStaticEx *m_status;
    bool m_isFilling = false;
};
