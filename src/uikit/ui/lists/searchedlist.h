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

/// A list to choose from, with a search field above it once it is long. The search looks into all columns. Rows are
/// counted as in the model that was given, whatever the search hides.
///     auto *list = new SearchedList(&model);
///     dialog.setContent(list);
///     connect(list, &SearchedList::chosen, ...);
class SearchedList : public QWidget {
    Q_OBJECT
public:
    explicit SearchedList(QAbstractItemModel *model, QWidget *parent = nullptr);

    GridView *view() const { return m_view; }
    CEditEx *searchField() const { return m_search; }
    /// What the list says while the model is empty.
    void setEmptyText(const QString &text);
    /// -1 when none is selected.
    int selectedRow() const;
    /// Ends a search that hides the row.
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
    QVariant selected = {}; ///< the value of the row to begin with
    QString emptyText = {};
    QString helpPage = QStringLiteral("choose_from_list.htm");
    /// Adds the button New. It is given the words that were searched for; the value that it returns is the choice.
    std::function<std::optional<QVariant>(const QString &searched)> makeNew = {};
};

/// Lets the surveyor choose one row of a list; a long one has a search field. The row's value, or nothing.
std::optional<QVariant> chooseFromList(const ListChoice &choice, QWidget *parent = nullptr);
std::optional<QVariant> chooseFromList(const QString &title, const QStringList &columns,
    const QList<RowModel::Row> &rows, const QVariant &selected, const QString &emptyText, QWidget *parent);
