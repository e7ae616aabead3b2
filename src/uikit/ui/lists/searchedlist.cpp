#include "uikit/ui/lists/searchedlist.h"

#include "foundation/text.h"
#include "text_app_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QSortFilterProxyModel>

static constexpr int maxRowsWithoutSearch = 9;

SearchedList::SearchedList(QAbstractItemModel *model, QWidget *parent)
    : QWidget(parent),
      m_found(new QSortFilterProxyModel(this)),
      m_view(new GridView(nullptr, this)),
      m_search(new CEditEx)
{
    m_found->setSourceModel(model);
    m_found->setFilterCaseSensitivity(Qt::CaseInsensitive);
    m_found->setFilterKeyColumn(-1);
    m_view->setModel(m_found);
    m_search->Init(CEditEx::FromKeyPad);
    m_field = new FormField(CLoadStr(text::ListSearch), m_search, {}, this);
    setFocusProxy(m_view);
    connect(m_search, &QLineEdit::textChanged, this, &SearchedList::search);
    connect(m_view, &GridView::rowSelected, this, [this](int row) { emit rowSelected(modelRow(row)); });
    connect(m_view, &GridView::chosen, this, [this](int row) { emit chosen(modelRow(row)); });
    connect(model, &QAbstractItemModel::modelReset, this, &SearchedList::arrange);
    connect(model, &QAbstractItemModel::rowsInserted, this, &SearchedList::arrange);
    arrange();
}

void SearchedList::setEmptyText(const QString &text)
{
    m_emptyText = text;
    m_view->setEmptyText(text);
}

int SearchedList::modelRow(int shownRow) const { return m_found->mapToSource(m_found->index(shownRow, 0)).row(); }

int SearchedList::selectedRow() const { return modelRow(m_view->selectedRow()); }

void SearchedList::selectRow(int row)
{
    const QModelIndex index = m_found->sourceModel()->index(row, 0);
    if (index.isValid() && !m_found->mapFromSource(index).isValid())
        m_search->clear();
    m_view->selectRow(m_found->mapFromSource(index).row());
}

// Shows the rows that contain `words`. Selects a row only if there is no doubt: if it is the only one left, or if its
// first column is exactly the text of the search, apart from case.
void SearchedList::search(const QString &words)
{
    const QString wanted = words.trimmed();
    m_view->clearSelection();
    m_view->setCurrentIndex({}); // otherwise the view would select a neighbour of a row that disappears
    m_found->setFilterFixedString(wanted);
    m_view->setEmptyText(wanted.isEmpty() ? m_emptyText : CLoadStr(text::ListSearchFoundNothing).arg(wanted));
    if (wanted.isEmpty() || m_found->rowCount() == 0)
        return;
    const auto named = m_found->match(m_found->index(0, 0), Qt::DisplayRole, wanted, 1, Qt::MatchFixedString);
    if (!named.isEmpty() || m_found->rowCount() == 1)
        m_view->selectRow(named.isEmpty() ? 0 : named.first().row());
}

void SearchedList::arrange()
{
    const bool hasSearch = m_found->sourceModel()->rowCount() > maxRowsWithoutSearch || !m_search->text().isEmpty();
    const int tall = Theme::current().rowHeight();
    const int top = hasSearch ? tall + Theme::gap : 0;
    m_field->setVisible(hasSearch);
    m_field->setGeometry(0, 0, width(), tall);
    m_view->setGeometry(0, top, width(), height() - top);
}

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
