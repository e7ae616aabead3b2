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

/// Shows the staking list, in which the surveyor adds, removes and sorts points. Ok means: stake the selected point.
class CStakeListDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { FromMap = 1990 }; // a result: the surveyor wants to add a point from the map

    /// Creates `find` on first use. It outlives this dialog, so that its entries are kept.
    CStakeListDlg(Workbench &bench, InstrumentKind instrument, std::unique_ptr<CFindDlg> &find);

    int Open(const QString &selected);
    /// Returns an empty text unless exactly one point is selected.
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

/// Returns the number of points added. All names must be points that aren't in the list yet.
int addToStakingList(Workbench &bench, const QStringList &names);
