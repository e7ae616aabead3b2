#pragma once

#include "job/resection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;

/// The observations of a resection with their residuals; each can be switched off, and get another prism height.
class CResectionDlg : public CXGDialog {
public:
    /// The resection and the rules' units are borrowed.
    CResectionDlg(CResection &resection, const ReductionRules &rules);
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
    RowModel m_rows;
    GridView *m_list;
    CBtn *m_height; // of the prism at the chosen sight
    CStaticEx *m_status;
    bool m_isFilling = false;
};
