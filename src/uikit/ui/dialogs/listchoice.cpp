#include "uikit/ui/dialogs/listchoice.h"

#include "text_app_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/lists/gridview.h"

std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent)
{
    CXGDialog dialog(parent);
    dialog.SetTitle(title);
    dialog.SetHelpPage("Topo_Toolbar.htm"); // codes and figures are chosen for that bar
    dialog.SetOkButton(CLoadStr(text::ChooseRow), "check-lg");
    RowModel model(columns);
    model.setRows(rows);
    auto *list = new GridView(&model);
    list->setEmptyText(emptyText);
    list->selectRow(std::max(0, model.rowOf(selected)));
    dialog.setContent(list);
    dialog.setFirstField(list);
    dialog.okButton()->setEnabled(!rows.isEmpty());
    QObject::connect(list, &GridView::chosen, &dialog, [&] { dialog.EndDialog(CXGDialog::Ok); });
    if (dialog.DoModal() != CXGDialog::Ok || list->selectedRow() < 0)
        return std::nullopt;
    return model.rowData(list->selectedRow());
}
