#pragma once

#include "instrument/reading.h"
#include "survey/control/multiset.h"
#include "survey/setup/ui/methodpage.h"
#include "uikit/rowmodel.h"

class CEditEx;
class GridView;

/// A measurement in sets, between one showing of its list and the next.
struct MultiSetWork {
    MultiSet sets;
    int current = 0; // the target's place in the list
    bool turnsToTarget = false;
    std::optional<int> searchBefore; // the search mode that was changed for the sets

    structMultiSetListRec &target() { return sets.targets[std::size_t(current)]; }
    /// To the current target.
    Want sight() const
    {
        const bool isBacksight = sets.targets[std::size_t(current)].isBacksight;
        return {.sight = isBacksight ? Want::Backsight : Want::Foresight};
    }
    /// Puts the changed search mode back, and says so.
    void RestoreSearch(CSetupManager &manager);
};

/// The targets of a measurement in sets. Ok asks for a sight to the current one.
class CMultiSetListDlg : public MethodPage {
public:
    /// Both are borrowed.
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
