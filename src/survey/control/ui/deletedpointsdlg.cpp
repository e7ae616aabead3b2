#include "survey/control/ui/deletedpointsdlg.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/lists/gridview.h"

namespace {

/// False: the surveyor was told why they are not back.
bool bringBackAndTell(Workbench &bench, const QStringList &names)
{
    if (const auto failure = bringBack(bench.project, names)) {
        bench.questions.tell(CLoadStr(text::DeletedTitle), failure->text);
        return false;
    }
    bench.coding.figures().RejoinPoints(names);
    if (const auto failure = bench.coding.attributes().rejoinPoints(names))
        bench.questions.tell(CLoadStr(text::DeletedTitle), failure->text);
    PassingNotice::say(names.size() == 1 ? CLoadStr(text::DeletedIsBack).arg(names.first())
                                         : CLoadStr(text::DeletedAreBack).arg(withThousands(names.size())));
    return true;
}

} // namespace

void offerWayBack(Workbench &bench, const QStringList &deleted)
{
    const QString gone = deleted.size() == 1 ? CLoadStr(text::DeletedOne).arg(deleted.first())
                                             : CLoadStr(text::DeletedSeveral).arg(withThousands(deleted.size()));
    PassingNotice::offer(gone, CLoadStr(text::DeletedUndo), [&bench, deleted] { bringBackAndTell(bench, deleted); });
}

DeletedPointsDlg::DeletedPointsDlg(Workbench &bench)
    : m_bench(bench),
      m_rows({CLoadStr(text::ChoiceName), CLoadStr(text::ChoiceCode)}),
      m_list(new GridView(&m_rows))
{
    SetTitle(CLoadStr(text::DeletedTitle));
    SetHelpPage(QStringLiteral("coordinate_database.htm"));
    SetOkButton(CLoadStr(text::DeletedBringBack), QStringLiteral("arrow-counterclockwise"));
    m_list->setEmptyText(CLoadStr(text::DeletedNone));
    setContent(m_list);
    setFirstField(m_list);
    std::vector<DeletedPoint> deleted;
    if (const auto failure = readDeletedPoints(bench.project, deleted))
        bench.questions.tell(title(), failure->text);
    QList<RowModel::Row> rows;
    for (const DeletedPoint &point : deleted)
        rows.append({.texts = {point.name, point.code}, .data = QStringList{point.name, point.file}});
    m_rows.setRows(rows);
    connect(m_list, &GridView::rowSelected, this, &DeletedPointsDlg::showChosen);
    // A tap chooses one more, and takes none away where there is only one.
    m_list->setSelectionMode(rows.size() == 1 ? QAbstractItemView::SingleSelection : QAbstractItemView::MultiSelection);
    if (rows.size() == 1)
        m_list->selectRow(0);
    showChosen();
}

QStringList DeletedPointsDlg::chosen() const
{
    QStringList names;
    for (const QModelIndex &row : m_list->selectionModel()->selectedRows())
        names << m_rows.rowData(row.row()).toStringList().first();
    return names;
}

QString DeletedPointsDlg::neededFile() const
{
    for (const QModelIndex &row : m_list->selectionModel()->selectedRows())
        if (const QString file = m_rows.rowData(row.row()).toStringList().last(); !file.isEmpty())
            return file;
    return {};
}

void DeletedPointsDlg::showChosen()
{
    const qsizetype count = chosen().size();
    const QString file = neededFile();
    okButton()->setEnabled(count > 0 && file.isEmpty());
    SetSubtitle(!file.isEmpty() ? CLoadStr(text::DeletedElsewhere).arg(file)
            : count > 1         ? CLoadStr(text::DeletedChosen).arg(withThousands(count))
                                : QString());
}

void DeletedPointsDlg::OnOK()
{
    if (bringBackAndTell(m_bench, chosen()))
        CXGDialog::OnOK();
}
