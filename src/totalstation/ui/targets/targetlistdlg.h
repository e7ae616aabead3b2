#pragma once

#include "totalstation/targets/targetcollection.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class GridView;

/// The targets that suit the instrument's make. Every change goes into the collection at once.
class CTargetListDlg : public CXGDialog {
public:
    CTargetListDlg(CTargetCollection &targets, int selected, t2::ModelId model);

    /// The indices that were deleted, each as it was at that moment.
    const std::vector<int> &removed() const { return m_removed; }
    /// The index of the one that was made last.
    std::optional<int> made() const { return m_made; }

private:
    void FillGrid(int selected);
    bool showsAbsolutes() const { return t2::roundPrismOf(m_model) == t2::GeoComFamily::Leica; }
    void Refresh();
    /// Null when no row is selected.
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
