#pragma once

#include "uikit/rowmodel.h"

#include <QWidget>

#include <functional>
#include <optional>

class CEditEx;
class FormField;
class GridView;
class QAbstractItemModel;
class QSortFilterProxyModel;

/// A list to choose from. A long one has a search field above it, which searches all columns. Row numbers are always
/// those of the given model, whatever the search hides.
///     auto *list = new SearchedList(&model);
///     dialog.setContent(list);
///     connect(list, &SearchedList::chosen, ...);
class SearchedList : public QWidget {
    Q_OBJECT
public:
    explicit SearchedList(QAbstractItemModel *model, QWidget *parent = nullptr);

    GridView *view() const { return m_view; }
    CEditEx *searchField() const { return m_search; }
    /// Sets the text that is shown while the model is empty.
    void setEmptyText(const QString &text);
    /// Returns the selected row, or -1 if there is none.
    int selectedRow() const;
    /// Selects a row. Clears the search if it hides the row.
    void selectRow(int row);

signals:
    void rowSelected(int row);
    void chosen(int row);

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    int modelRow(int shownRow) const;
    void search(const QString &words);
    void arrange();

    QSortFilterProxyModel *m_found;
    GridView *m_view;
    CEditEx *m_search;
    FormField *m_field;
    QString m_emptyText;
};

struct ListChoice {
    QString title;
    QStringList columns;
    QList<RowModel::Row> rows;
    QVariant selected = {}; ///< the value of the row that is selected at first
    QString emptyText = {};
    QString helpPage = QStringLiteral("choose_from_list.htm");
    /// If set, the dialog has a button New, which calls this function with the text of the search field. The returned
    /// value is the choice; with nullopt the list stays open.
    std::function<std::optional<QVariant>(const QString &searched)> makeNew = {};
};

/// Lets the surveyor choose one row of a list, with a search field if the list is long. Returns the value of the row,
/// or nullopt if none was chosen.
std::optional<QVariant> chooseFromList(const ListChoice &choice, QWidget *parent = nullptr);
std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent);
