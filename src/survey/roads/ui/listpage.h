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

    /// Above the list.
    void addControl(QWidget *control);
    void setEmptyText(int text);
    /// Selects a row, or with -1 none, and calls showSelection.
    void showRows(std::initializer_list<int> columns, const QList<RowModel::Row> &rows, int selected);
    /// -1 when there is none.
    int selectedRow() const;

    /// Draws, and switches the buttons.
    virtual void showSelection() = 0;
    /// A double tap on a row.
    virtual void openSelected() { }

    /// A slip of the finger must not cost a whole road.

    bool m_isEdited = false;

private:
    RowModel m_rows;
    GridView *m_list;
    class QVBoxLayout *m_layout;
    bool m_isFilling = false;
};
