#pragma once

#include <QWidget>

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
