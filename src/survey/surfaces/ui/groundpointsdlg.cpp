#include "survey/surfaces/ui/groundpointsdlg.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointwords.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "survey/surfaces/surfaceqm.h"
#include "text_survey_surfaces.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

namespace {

enum Column { Group, Points, IsIn };

} // namespace

CGroundPointsDlg::CGroundPointsDlg(Workbench &bench)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_groups(groundGroups(bench.project, bench.coding))
{
    SetTitle(CLoadStr(text::GroundPointsTitle));
    SetHelpPage(QStringLiteral("surface_sets.htm"));
    SetOkButton(CLoadStr(text::GroundPointsUse));
    const PointWords words(bench.units);
    QList<RowModel::Row> rows;
    for (const GroundGroup &group : m_groups) {
        QStringList name{group.code, words.role(group.role)};
        if (group.role == 0 && !group.code.isEmpty()) // nobody knows how they came to be
            name.removeLast();
        name.removeAll(QString());
        const bool isPartly = group.used > 0 && group.used < group.count;
        const QString count = isPartly ? CLoadStr(text::GroundPointsPartly).arg(group.used).arg(group.count)
                                       : QString::number(group.count);
        QStringList about{group.whyOut(), count + QStringLiteral(": ") + someNames(group.names)};
        about.removeAll(QString());
        rows.append({.texts = {name.join(QStringLiteral(", ")), about.join(QStringLiteral(". "))},
            .checks = {{IsIn, group.isIn}}});
    }
    rows.append({.texts = {CLoadStr(text::GroundPointsLater), CLoadStr(text::GroundPointsLaterNote)},
        .checks = {{IsIn, takesLaterCodes(bench.project)}}});
    m_rows.setRows(rows);
    auto *list = new GridView(&m_rows);
    list->setHeadingsShown(false);
    list->setTwoLines({Group}, {Points}, {IsIn});
    // A row does nothing but be in or out, wherever it is tapped.
    connect(list, &GridView::clicked, this, [this](const QModelIndex &cell) {
        if (cell.column() != IsIn)
            m_rows.setData(m_rows.index(cell.row(), IsIn),
                m_rows.isChecked(cell.row(), IsIn) ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
    });
    setContent(list);
}

void CGroundPointsDlg::OnOK()
{
    for (std::size_t i = 0; i < m_groups.size(); ++i)
        m_groups[i].isIn = m_rows.isChecked(int(i), IsIn);
    if (const auto failure
        = chooseGround(m_bench.project, m_bench.coding, m_groups, m_rows.isChecked(int(m_groups.size()), IsIn)))
        return CPrompt(title()).ShowMessage(failure->text);
    CXGDialog::OnOK();
}

bool settleGround(Workbench &bench, const SurfaceQM &surface)
{
    if (surface.source() != SurfaceQM::PointDatabase || surface.isBuilt())
        return true;
    if (isGroundOpen(bench.project, bench.coding))
        return CGroundPointsDlg(bench).DoModal() == CXGDialog::Ok;
    if (const auto failure = keepGround(bench.project, bench.coding))
        CPrompt(CLoadStr(text::GroundPointsTitle)).ShowMessage(failure->text);
    return true;
}
