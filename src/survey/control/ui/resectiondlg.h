#pragma once

#include "survey/control/resection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>

class CStaticEx;

/// How the sights of a solved resection fit each other.
struct SightsFit {
    bool isGood = true;
    QString remark = {};
    std::vector<CResection::Misfit> misfits = {};
};

/// The observations of a resection with their residuals; each can be switched off.
class CResectionDlg : public CXGDialog {
public:
    /// The resection and the rules' units are borrowed. The fit is asked for after each change.
    CResectionDlg(CResection &resection, const ReductionRules &rules, const std::function<SightsFit()> &fit);
    void ShowObservations() { DoModal(); }

private:
    enum Column { Point, Reference, Position, Elevation, AngleResidual, DistanceResidual, HeightResidual };
    void FillGrid();
    void OnGridClick(const QModelIndex &cell);

    CResection &m_resection;
    ReductionRules m_rules;
    std::function<SightsFit()> m_fit;
    RowModel m_rows;
    CStaticEx *m_status;
    CStaticEx *m_remark;
    bool m_isFilling = false;
};
