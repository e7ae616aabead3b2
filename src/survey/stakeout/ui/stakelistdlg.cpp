#include "survey/stakeout/ui/stakelistdlg.h"

#include "foundation/somenames.h"
#include "job/jobstate.h"
#include "job/points/pointwords.h"
#include "points/ui/finddlg.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "shell/livesettings.h"
#include "shell/ui/workbench.h"
#include "text_stakeout.h"
#include "text_stakeout_ui.h"
#include "uikit/ui/bars/xgtoolbar.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

namespace {

/// Returns the names of points that meet the criteria and aren't in the staking list yet. Stakes are left out, since
/// they are not design points.
QStringList findUnlisted(CSvPnts &points, const PointCriteria &criteria)
{
    const PointSearch search(points, criteria);
    QStringList names;
    for (const CgPoint *point : points.collection()->points()) {
        const bool isStake = point->getRole() == EnumSurveyRoleType::storedDuringStakeOut;
        if (point->GetStakeOrder() == 0 && !isStake && search.accepts(*point))
            names << point->getName();
    }
    sortNames(names);
    return names;
}

} // namespace

int addToStakingList(Workbench &bench, const QStringList &names)
{
    return bench.coding.stakingList().AddPoints(names) ? int(names.size()) : 0;
}

CStakeListDlg::CStakeListDlg(Workbench &bench, InstrumentKind instrument, std::unique_ptr<CFindDlg> &find)
    : m_bench(bench),
      m_list(bench.coding.stakingList()),
      m_instrument(instrument),
      m_find(find),
      m_rows({CLoadStr(text::StkPoint), CLoadStr(text::StkCode), CLoadStr(text::StkState), CLoadStr(text::StkOrder)}),
      m_grid(new GridView(&m_rows))
{
    SetTitle(CLoadStr(text::StkListTitle));
    SetHelpPage(QStringLiteral("staking_list.htm"));
    SetOkButton(CLoadStr(text::StkStake), QStringLiteral("stake"));
    SetDoneButton();
    m_grid->setWideColumn(1);
    m_grid->setTwoLines({0, 2}, {1, 3});
    m_grid->setEmptyText(CLoadStr(text::StkListEmpty));
    setContent({m_grid, makeButtons()}, m_grid, 0);
    connect(m_grid->selectionModel(), &QItemSelectionModel::selectionChanged, this, &CStakeListDlg::enableButtons);
    connect(m_grid, &GridView::chosen, okButton(), &CBtn::click);
}

QWidget *CStakeListDlg::makeButtons()
{
    auto *bar = new CXGToolbar;
    const auto add = [&](int command, int caption, const char *icon) {
        m_buttons[command] = bar->addButton(CLoadStr(caption), QLatin1String(icon), command);
    };
    add(Find, text::StkAddPoints, "plus-lg");
    add(FromMap, text::StkFromMap, "hand-index");
    add(Remove, text::StkRemove, "dash-circle");
    add(Clear, text::StkClear, "trash");
    bar->breakRow();
    // selects rows of the list; beside "Map" it would seem to select points there
    add(Several, text::StkSeveral, "check2-all");
    add(Up, text::StkUp, "arrow-up");
    add(Down, text::StkDown, "arrow-down");
    add(ByName, text::StkByName, "sort-numeric-down");
    add(ByPath, text::StkByPath, "bezier2");
    for (const int toggle : {Several, ByName, ByPath})
        m_buttons[toggle]->setCheckable(true);
    connect(bar, &CXGToolbar::commandGiven, this, &CStakeListDlg::OnCommand);
    return bar;
}

int CStakeListDlg::Open(const QString &selected)
{
    // A long list shows the busy sign until the window responds again or shows something.
    Progress::Part(m_bench.points.raw().progress()).expect(std::size_t(m_bench.points.GetCount()));
    order();
    fill(selected);
    return DoModal();
}

void CStakeListDlg::order(const QString &start)
{
    if (m_bench.settings->staking.sortStakeListByPath)
        orderByPath(start);
    else if (m_bench.settings->staking.sortStakeListById)
        m_list.OrderByName();
}

RowModel::Row CStakeListDlg::rowOf(const CgPointQM &point)
{
    const QString name = point.getName();
    const COrientate &setup = m_bench.job.orientation;
    const auto [state, icon] = setup.IsOccupiedPoint(name, m_instrument)
        ? std::pair(CLoadStr(text::StkStateStation), "total-station")
        : setup.IsBacksightPoint(name, m_instrument) ? std::pair(CLoadStr(text::StkStateBacksight), "backsight")
                                                     : std::pair(PointWords(m_bench.units).role(point.getRole()),
                                                         point.IsPointStakable(1) ? "stake" : "check-circle-fill");
    return {{name, point.getCode(), state, QString::number(point.GetStakeOrder())}, name, QLatin1String(icon)};
}

void CStakeListDlg::fill(const QString &selected)
{
    const auto entries = m_list.entries();
    const auto isOpen = [](const CgPointQM *point) { return point->IsPointStakable(1) != 0; };
    QList<RowModel::Row> rows;
    for (const CgPointQM *point : entries)
        rows.append(rowOf(*point));
    m_rows.setRows(rows);
    if (!rows.isEmpty()) {
        const auto open = std::ranges::find_if(entries, isOpen);
        const int next = open == entries.end() ? 0 : int(open - entries.begin());
        m_grid->selectRow(m_rows.rowOf(selected) >= 0 ? m_rows.rowOf(selected) : next);
    }
    enableButtons();
}

QStringList CStakeListDlg::selectedNames() const
{
    QStringList names;
    for (const QModelIndex &index : m_grid->selectionModel()->selectedRows())
        names << m_rows.rowData(index.row()).toString();
    return names;
}

QString CStakeListDlg::selectedName() const
{
    const QStringList names = selectedNames();
    return names.size() == 1 ? names.first() : QString();
}

void CStakeListDlg::enableButtons()
{
    const QString name = selectedName();
    const int row = name.isEmpty() ? -1 : m_rows.rowOf(name);
    m_buttons[Remove]->setEnabled(m_grid->selectionModel()->hasSelection());
    m_buttons[Clear]->setEnabled(m_rows.rowCount() > 0);
    m_buttons[Up]->setEnabled(row > 0);
    m_buttons[Down]->setEnabled(row >= 0 && row + 1 < m_rows.rowCount());
    m_buttons[ByName]->setChecked(m_bench.settings->staking.sortStakeListById);
    m_buttons[ByPath]->setChecked(m_bench.settings->staking.sortStakeListByPath);
    okButton()->setEnabled(row >= 0 && !m_bench.job.orientation.IsOccupiedPoint(name, m_instrument));
    const bool isEmpty = m_rows.rowCount() == 0;
    setPrimaryButton(isEmpty ? m_buttons[Find] : okButton());
    setFirstField(isEmpty ? m_buttons[Find] : nullptr);
}

void CStakeListDlg::OnCommand(int command)
{
    const QString selected = selectedName();
    switch (command) {
    case FromMap:
        return EndDialog(FromMap);
    case Several:
        m_grid->setSelectionMode(
            m_buttons[Several]->isChecked() ? GridView::MultiSelection : GridView::SingleSelection);
        break;
    case Find:
        find();
        break;
    case Remove:
        remove();
        break;
    case Clear:
        clear();
        break;
    case Up:
    case Down:
        m_list.MoveItem(selected, command == Up);
        setOrder(false, false);
        break;
    case ByName:
    case ByPath: {
        const bool isOn = m_buttons[command]->isChecked();
        setOrder(isOn && command == ByName, isOn && command == ByPath);
        order(selected);
        break;
    }
    }
    fill(selected);
}

void CStakeListDlg::setOrder(bool byName, bool byPath)
{
    auto &settings = m_bench.settings->staking;
    if (settings.sortStakeListById == byName && settings.sortStakeListByPath == byPath)
        return;
    settings.sortStakeListById = byName;
    settings.sortStakeListByPath = byPath;
    m_bench.settings.save();
}

void CStakeListDlg::orderByPath(const QString &start)
{
    if (const auto entries = m_list.entries(); !entries.empty())
        m_list.OrderByNearest(start.isEmpty() ? entries.front()->getName() : start);
}

void CStakeListDlg::find()
{
    if (!m_find) {
        m_find = std::make_unique<CFindDlg>(m_bench.pointContext, [&bench = m_bench](const PointCriteria &criteria) {
            return addToStakingList(bench, findUnlisted(bench.points, criteria));
        });
        m_find->SetTitle(CLoadStr(text::StkAddPoints));
        m_find->SetOkButton(CLoadStr(text::StkAdd), QStringLiteral("plus-lg"));
        m_find->form()->addNote(CLoadStr(text::StkAddAll));
        m_find->setResultTexts(text::StkAddedOne, text::StkAdded);
    }
    m_find->DoModal();
    order();
}

void CStakeListDlg::remove()
{
    if (CPrompt(title()).confirmAction(CLoadStr(text::StkRemoveQuestion), text::StkRemove, text::StkCancel))
        m_list.RemovePoints(selectedNames());
}

void CStakeListDlg::clear()
{
    if (CPrompt(CLoadStr(text::StkClearTitle))
            .confirmDestructive(CLoadStr(text::StkClearQuestion), text::StkClear, text::StkCancel))
        m_list.ClearList();
}
