#pragma once

#include "instrument/reading.h"
#include "survey/control/multiset.h"
#include "survey/setup/ui/methodpage.h"
#include "uikit/rowmodel.h"

class CEditEx;
class GridView;

/// A measurement in sets. It is kept while its list is closed.
struct MultiSetWork {
    MultiSet sets;
    int current = 0; // index of the current target
    bool turnsToTarget = false;
    std::optional<int> searchBefore; // the previous search mode, if it was changed for the sets

    structMultiSetListRec &target() { return sets.targets[std::size_t(current)]; }
    /// Returns the kind of sight to the current target.
    Want sight() const
    {
        const bool isBacksight = sets.targets[std::size_t(current)].isBacksight;
        return {.sight = isBacksight ? Want::Backsight : Want::Foresight};
    }
    /// Restores the search mode if it was changed, and tells the surveyor.
    void RestoreSearch(CSetupManager &manager);
};

/// Shows the targets of a measurement in sets. Ok means: measure the current target.
class CMultiSetListDlg : public MethodPage {
public:
    /// Borrows both.
    CMultiSetListDlg(CSetupManager &manager, MultiSetWork &work);
    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    void OnOK() override;
    void OnCommand(int) override { OnOpenObservations(); }

private:
    void FillList();
    void OnGridClick(int row);
    void OnAddTarget();
    void OnNextName();
    void OnOpenObservations();
    void ApplySetSearch();
    bool isNameTaken(const QString &name) const;

    MultiSetWork &m_work;
    RowModel m_rows;
    GridView *m_grid;
    CEditEx *m_name;
};
