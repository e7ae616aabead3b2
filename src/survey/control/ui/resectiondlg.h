#pragma once

#include "job/resection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <functional>

class CStaticEx;
class GridView;

/// How the sights of a solved resection fit each other.
struct SightsFit {
    bool isGood = true;
    QString remark = {};
    std::vector<CResection::Misfit> misfits = {};
};

/// The observations of a resection with their residuals; each can be switched off, and get another prism height.
class CResectionDlg : public CXGDialog {
public:
    /// The resection and the rules' units are borrowed. The fit is asked for after each change.
    CResectionDlg(CResection &resection, const ReductionRules &rules, const std::function<SightsFit()> &fit);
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
    std::function<SightsFit()> m_fit;
    RowModel m_rows;
    GridView *m_list;
    CBtn *m_height; // of the prism at the chosen sight
    CStaticEx *m_status;
    CStaticEx *m_remark;
    std::vector<CResection::Misfit> m_wrong;
    bool m_isFilling = false;
};
