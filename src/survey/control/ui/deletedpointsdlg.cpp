#include "survey/control/ui/deletedpointsdlg.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/workbench.h"
#include "text_coding.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/lists/gridview.h"

namespace {

/// False: the surveyor was told why they are not back.
bool bringBackAndTell(Workbench &bench, std::vector<DeletedPoint> points)
{
    std::ranges::sort(points, {}, &DeletedPoint::number);
    const std::vector<DeletedPoint> before = points;
    if (const auto failure = bringBack(bench.project, points)) {
        bench.questions.tell(CLoadStr(text::DeletedTitle), failure->text);
        return false;
    }
    QStringList names, newNames;
    for (const DeletedPoint &point : points) {
        const auto was = std::ranges::find(before, point.number, &DeletedPoint::number);
        names << point.name;
        if (was->name != point.name)
            newNames << CLoadStr(text::DeletedNewName).arg(was->name, point.name);
    }
    PassingNotice::say(names.size() == 1 ? CLoadStr(text::DeletedIsBack).arg(names.first())
                                         : CLoadStr(text::DeletedAreBack).arg(withThousands(names.size())));
    if (!newNames.isEmpty())
        bench.questions.tell(CLoadStr(text::DeletedTitle), CLoadStr(text::DeletedAreBackAs).arg(shortList(newNames)));
    return true;
}

/// Those that have just been deleted.
std::vector<DeletedPoint> latest(Workbench &bench, QStringList names)
{
    std::vector<DeletedPoint> all, found;
    if (const auto failure = readDeletedPoints(bench.project, all))
        bench.questions.tell(CLoadStr(text::DeletedTitle), failure->text);
    for (QString &name : names)
        name = inRecord(name);
    for (const DeletedPoint &point : all) {
        if (point.file.isEmpty() && names.removeOne(point.name))
            found.push_back(point);
    }
    return found;
}

} // namespace

void offerWayBack(Workbench &bench, const QStringList &deleted)
{
    const QString gone = deleted.size() == 1 ? CLoadStr(text::DeletedOne).arg(deleted.first())
                                             : CLoadStr(text::DeletedSeveral).arg(withThousands(deleted.size()));
    PassingNotice::offer(
        gone, CLoadStr(text::DeletedUndo), [&bench, deleted] { bringBackAndTell(bench, latest(bench, deleted)); });
}

DeletedPointsDlg::DeletedPointsDlg(Workbench &bench)
    : m_bench(bench),
      m_rows({CLoadStr(text::ChoiceName), CLoadStr(text::ChoiceCode), CLoadStr(text::ColumnTime)}),
      m_list(new GridView(&m_rows))
{
    SetTitle(CLoadStr(text::DeletedTitle));
    SetHelpPage(QStringLiteral("coordinate_database.htm"));
    SetOkButton(CLoadStr(text::DeletedBringBack), QStringLiteral("arrow-counterclockwise"));
    m_list->setEmptyText(CLoadStr(text::DeletedNone));
    setContent(m_list);
    setFirstField(m_list);
    if (const auto failure = readDeletedPoints(bench.project, m_deleted))
        bench.questions.tell(title(), failure->text);
    QList<RowModel::Row> rows;
    for (const DeletedPoint &point : m_deleted)
        rows.append({.texts = {point.name, point.code, point.timeStamp}, .data = int(rows.size())});
    m_rows.setRows(rows);
    connect(m_list, &GridView::rowSelected, this, &DeletedPointsDlg::showChosen);
    // A tap chooses one more, and takes none away where there is only one.
    m_list->setSelectionMode(rows.size() == 1 ? QAbstractItemView::SingleSelection : QAbstractItemView::MultiSelection);
    if (rows.size() == 1)
        m_list->selectRow(0);
    showChosen();
}

std::vector<DeletedPoint> DeletedPointsDlg::chosen() const
{
    std::vector<DeletedPoint> points;
    for (const QModelIndex &row : m_list->selectionModel()->selectedRows())
        points.push_back(m_deleted[std::size_t(m_rows.rowData(row.row()).toInt())]);
    return points;
}

void DeletedPointsDlg::showChosen()
{
    const std::vector<DeletedPoint> points = chosen();
    const auto elsewhere = std::ranges::find_if(points, [](const auto &point) { return !point.file.isEmpty(); });
    const bool isHere = elsewhere == points.end();
    okButton()->setEnabled(!points.empty() && isHere);
    SetSubtitle(!isHere         ? CLoadStr(text::DeletedElsewhere).arg(elsewhere->file)
            : points.size() > 1 ? CLoadStr(text::DeletedChosen).arg(withThousands(qsizetype(points.size())))
            : points.size() == 1 && points.front().isNameTaken
            ? CLoadStr(text::DeletedNameTaken).arg(points.front().name)
            : QString());
}

void DeletedPointsDlg::OnOK()
{
    if (bringBackAndTell(m_bench, chosen()))
        CXGDialog::OnOK();
}
