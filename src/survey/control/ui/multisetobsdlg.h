#pragma once

#include "survey/control/multiset.h"
#include "survey/setup/setuprecord.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class CStaticEx;
class LimitsList;
struct MultiSetWork;
struct Workbench;

/// Shows the observations of one target with their mean and residuals. Ok stores the mean: that of a foresight as a
/// point, that of the backsight as the reciprocal elevation of a traverse station.
class CMultiSetObsDlg : public CXGDialog {
public:
    /// Shows the current target of `work`. Borrows both.
    CMultiSetObsDlg(CSetupManager &manager, MultiSetWork &work);

protected:
    void OnOK() override;

private:
    enum Column { Use, Face, ReadingResidual, ZenithResidual, DistanceResidual };
    void Refresh();
    QString summary(const SetMean &set) const;
    SetupRecord backsightCheck() const;
    bool CanStoreBacksight() const;
    void StoreMultiSetBacksight();
    void storeForesight();
    QString deviationNote(const Shot &deviation) const;

    CSetupManager &m_manager;
    Workbench &m_bench;
    MultiSetWork &m_work;
    MultiSet &m_sets;
    structMultiSetListRec &m_target;
    RowModel m_rows;
    CStaticEx *m_summary;
    LimitsList *m_fit; // of the backsight to the known points
};
