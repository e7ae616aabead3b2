#include "uikit/ui/dialogs/listchoice.h"

#include "text_app_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/lists/searchedlist.h"

std::optional<QVariant> chooseFromList(const ListChoice &choice, QWidget *parent)
{
    RowModel model(choice.columns);
    model.setRows(choice.rows);
    CXGDialog dialog(parent);
    dialog.SetTitle(choice.title);
    dialog.SetHelpPage(choice.helpPage);
    dialog.SetOkButton(CLoadStr(text::ChooseRow), "check-lg");
    auto *list = new SearchedList(&model);
    list->setEmptyText(choice.emptyText);
    dialog.setContent(list);
    dialog.setFirstField(list->view());
    list->selectRow(std::max(0, model.rowOf(choice.selected)));
    dialog.okButton()->setEnabled(!choice.rows.isEmpty());
    QObject::connect(
        list, &SearchedList::rowSelected, &dialog, [&](int row) { dialog.okButton()->setEnabled(row >= 0); });
    QObject::connect(list, &SearchedList::chosen, &dialog, [&] { dialog.EndDialog(CXGDialog::Ok); });

    std::optional<QVariant> made;
    if (choice.makeNew) {
        dialog.addButton(CLoadStr(text::ListNewEntry), "plus-lg", CXGDialog::Extra);
        QObject::connect(&dialog, &CXGDialog::commandGiven, &dialog, [&] {
            made = choice.makeNew(list->searchField()->text().trimmed());
            if (made)
                dialog.EndDialog(CXGDialog::Extra);
        });
    }
    if (dialog.DoModal() != CXGDialog::Ok || list->selectedRow() < 0)
        return made;
    return model.rowData(list->selectedRow());
}

std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent)
{
    return chooseFromList({title, columns, rows, selected, emptyText}, parent);
}
