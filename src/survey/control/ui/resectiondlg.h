#pragma once

#include "survey/control/resection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;

/// The observations of a resection with their residuals; each can be switched off.
class CResectionDlg : public CXGDialog {
public:
    /// The resection and the rules' units are borrowed.
    CResectionDlg(CResection &resection, const ReductionRules &rules);
    void ShowObservations() { DoModal(); }

private:
    enum Column { Point, Reference, Position, Elevation, AngleResidual, DistanceResidual, HeightResidual };
    void FillGrid();
    void OnGridClick(const QModelIndex &cell);

    CResection &m_resection;
    ReductionRules m_rules;
    RowModel m_rows;
    CStaticEx *m_status;
    bool m_isFilling = false;
};
