#pragma once

#include "survey/roads/ui/roadpage.h"
#include "uikit/rowmodel.h"

class GridView;

/// A road editor whose main part is a list.
class ListPage : public RoadPage {
public:
    bool hasOpenEdit() const override { return m_isEdited; }

protected:
    ListPage(Workbench &bench, const QString &title, const QString &helpPage);

    /// Adds a control above the list.
    void addControl(QWidget *control);
    void setEmptyText(int text);
    /// Fills the list, selects a row (-1: none), and calls showSelection().
    void showRows(std::initializer_list<int> columns, const QList<RowModel::Row> &rows, int selected);
    /// Returns -1 if no row is selected.
    int selectedRow() const;

    /// Draws what is selected, and enables the buttons that apply to it.
    virtual void showSelection() = 0;
    /// Called after a double tap on a row.
    virtual void openSelected() { }

    /// Whether there are changes to lose. Then the page can't be closed by an accidental tap.

    bool m_isEdited = false;

private:
    RowModel m_rows;
    GridView *m_list;
    class QVBoxLayout *m_layout;
    bool m_isFilling = false;
};
