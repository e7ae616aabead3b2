#include "survey/cogo/ui/boundary/parcelsdlg.h"

#include "document/parcelsqm.h"
#include "mapview/ndcview.h"
#include "project/perproject.h"
#include "project/projectdesign.h"
#include "survey/cogo/boundary/parcelboundary.h"
#include "survey/cogo/ui/boundary/parceltool.h"
#include "text_boundary.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/lists/gridview.h"

namespace {

enum Column { NameColumn, BoxColumn };

QString keyOf(const std::vector<ParcelsQM *> &groups, std::size_t number)
{
    return QString::number(number) + u' ' + groups[number]->getName();
}

} // namespace

CParcelsDlg::CParcelsDlg(Workbench &bench)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_state(*bench.subjects.get<PerProject<ParcelListState>>()),
      m_list(new GridView(&m_rows))
{
    SetTitle(CLoadStr(text::ParcelsTitle));
    SetHelpPage("Parcels_(XML).htm");
    SetOkButton(CLoadStr(text::ParcelStore));
    SetDoneButton();
    m_list->setHeadingsShown(false);
    m_list->setEmptyText(CLoadStr(text::ParcelsNone));
    setContent(m_list);
    // Both handlers replace the rows, so they wait until the list has processed the tap.
    connect(
        &m_rows, &RowModel::dataChanged, this, [this](const QModelIndex &cell) { toggleBox(cell.row()); },
        Qt::QueuedConnection);
    connect(
        m_list, &GridView::clicked, this,
        [this](const QModelIndex &cell) {
            if (cell.column() == NameColumn)
                toggleGroup(cell.row());
        },
        Qt::QueuedConnection);
    connect(m_list, &GridView::rowSelected, this, [this] { okButton()->setEnabled(selected()); });
    if (const auto groups = parcelGroupsOf(bench.project.design()); groups.size() == 1)
        m_state.expanded.insert(keyOf(groups, 0));
    fillGrid();
}

bool CParcelsDlg::isMarked(const Entry &entry) const
{
    return entry.groupKey == m_state.markedGroup && entry.parcel->getName() == m_state.markedParcel;
}

void CParcelsDlg::fillGrid()
{
    m_entries.clear();
    QList<RowModel::Row> rows;
    const auto groups = parcelGroupsOf(m_bench.project.design());
    for (std::size_t number = 0; number < groups.size(); ++number) {
        ParcelsQM *group = groups[number];
        const QString key = keyOf(groups, number);
        const bool isExpanded = m_state.expanded.contains(key);
        m_entries.push_back({key, group, nullptr});
        rows.append(
            {.texts = {group->getName().isEmpty() ? CLoadStr(text::ParcelGroup).arg(number + 1) : group->getName()},
                .icon = isExpanded ? "chevron-down" : "chevron-right",
                .checks = {{BoxColumn, group->hasBits(Object::visible)}}});
        if (!isExpanded)
            continue;
        for (const ParcelQM *parcel : group->parcels()) {
            m_entries.push_back({key, group, parcel});
            rows.append({.texts = {parcel->getName()},
                .icon = "bounding-box",
                .checks = {{BoxColumn, isMarked(m_entries.back())}}});
        }
    }
    m_rows.setRows(rows);
    if (groups.size() == 1 && m_entries.size() == 2)
        m_list->selectRow(1);
    okButton()->setEnabled(selected());
}

void CParcelsDlg::toggleBox(int row)
{
    if (std::size_t(row) >= m_entries.size())
        return;
    const Entry entry = m_entries[std::size_t(row)];
    if (entry.parcel) {
        m_state.markedGroup = isMarked(entry) ? QString() : entry.groupKey;
        m_state.markedParcel = entry.parcel->getName();
    } else {
        entry.group->hasBits(Object::visible) ? entry.group->resetVisible() : entry.group->setVisible();
        m_bench.map.UpdateSafe();
    }
    fillGrid();
    m_list->scrollTo(m_rows.index(row, NameColumn));
}

void CParcelsDlg::toggleGroup(int row)
{
    if (std::size_t(row) >= m_entries.size() || m_entries[std::size_t(row)].parcel)
        return;
    if (const QString key = m_entries[std::size_t(row)].groupKey; !m_state.expanded.remove(key))
        m_state.expanded.insert(key);
    fillGrid();
    m_list->scrollTo(m_rows.index(row, NameColumn));
}

const ParcelQM *CParcelsDlg::selected() const
{
    const auto row = std::size_t(m_list->selectedRow());
    return row < m_entries.size() ? m_entries[row].parcel : nullptr;
}

void CParcelsDlg::OnOK()
{
    if (const ParcelQM *parcel = selected())
        storeParcel(m_bench, *parcel);
}
