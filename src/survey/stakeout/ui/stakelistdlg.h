#pragma once

#include "foundation/instrumentkind.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <map>

class CFindDlg;
class CgPointQM;
class GridView;
class StakingListQM;
struct Workbench;

/// The staking list: adds, removes and orders its points. Ok means that the selected one is to be staked.
class CStakeListDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { FromMap = 1990 }; // a result: the surveyor wants to add a point from the map

    /// The find dialog is made on first use; it outlives this one, and so keeps its entries.
    CStakeListDlg(Workbench &bench, InstrumentKind instrument, std::unique_ptr<CFindDlg> &find);

    int Open(const QString &selected);
    /// Empty unless exactly one is selected.
    QString selectedName() const;

protected:
    void OnCommand(int command) override;

private:
    enum Command { Find = 100, Remove, Clear, Up, Down, ByName, ByPath, Several };

    QWidget *makeButtons();
    RowModel::Row rowOf(const CgPointQM &point);
    void fill(const QString &selected);
    void enableButtons();
    QStringList selectedNames() const;
    void order(const QString &start = {});
    void setOrder(bool byName, bool byPath);
    void orderByPath(const QString &start);
    void find();
    void remove();
    void clear();

    Workbench &m_bench;
    StakingListQM &m_list;
    InstrumentKind m_instrument;
    std::unique_ptr<CFindDlg> &m_find;
    RowModel m_rows;
    GridView *m_grid;
    std::map<int, CBtn *> m_buttons;
};

/// Returns how many were added.
int addToStakingList(Workbench &bench, const QStringList &names);
