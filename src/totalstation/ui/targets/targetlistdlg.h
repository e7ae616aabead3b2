#pragma once

#include "totalstation/targets/targetcollection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class GridView;

/// The targets that suit the instrument's make. Each change is stored in the collection at once.
class CTargetListDlg : public CXGDialog {
public:
    CTargetListDlg(CTargetCollection &targets, int selected, t2::ModelId model);

    /// Returns the indexes of the deleted targets, each as it was when that target was deleted.
    const std::vector<int> &removed() const { return m_removed; }
    /// Returns the index of the target that was added last; nullopt if there is none.
    std::optional<int> made() const { return m_made; }

private:
    void FillGrid(int selected);
    bool showsAbsolutes() const { return t2::roundPrismOf(m_model) == t2::GeoComFamily::Leica; }
    void Refresh();
    /// Returns nullptr if no row is selected.
    const CTarget *selectedTarget() const;
    int selectedIndex() const;
    void add(const CTarget &proposed, bool isCopy);
    void edit();
    void remove();
    void copy();

    CTargetCollection &m_targets;
    t2::ModelId m_model;
    std::vector<int> m_removed;
    std::optional<int> m_made;
    RowModel *m_rows;
    GridView *m_list;
    CBtn *m_edit;
    CBtn *m_delete;
    CBtn *m_copy;
};
