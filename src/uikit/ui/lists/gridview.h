#pragma once

#include "uikit/ui/lists/twolines.h"

#include <QHeaderView>
#include <QTableView>

class QTimer;

/// A list or table of any Qt model. Whole rows are selected, dragging scrolls, and a double tap or Enter chooses a row.
/// Icons come from RowModel::IconRole and check boxes from Qt::CheckStateRole. Editable cells are edited in place.
///     auto *list = new GridView(&model);
///     dialog.setContent(list);
///     connect(list, &GridView::chosen, ...);
class GridView : public QTableView {
    Q_OBJECT
public:
    explicit GridView(QAbstractItemModel *model = nullptr, QWidget *parent = nullptr);

    void setModel(QAbstractItemModel *model) override;
    /// Sets the column that takes the spare width, by default the first one.
    void setWideColumn(int column);
    /// Sets the column that is emphasised, by default the first one.
    void setMainColumn(int column);
    int mainColumn() const { return m_mainColumn; }
    /// Sets columns that share rows of two lines where they do not fit side by side. The columns in `beside`, such as
    /// check boxes, then remain visible to the right of the lines; all others are reached by scrolling sideways.
    void setTwoLines(const QList<int> &upper, const QList<int> &lower, const QList<int> &beside = {});
    const TwoLines &twoLines() const { return m_lines; }
    /// Returns whether the columns do not fit side by side. They then have narrower margins, and captions in two lines.
    bool isCrowded() const { return m_isCrowded; }
    QRect insideOf(const QRect &cell, int column) const;
    QString captionOf(int column) const;
    /// Lets a tap on a heading sort by its column. The model must support sorting.
    void setSortable(bool isSortable);
    void setHeadingsShown(bool isShown) { horizontalHeader()->setVisible(isShown); }
    /// Sets the text that is shown while the list is empty.
    void setEmptyText(const QString &text);

    /// Returns the selected row, or -1 if there is none.
    int selectedRow() const;
    void selectRow(int row);
    /// Adjusts the widths of the columns to their texts and to the width of the list.
    void fitColumns();

    QRect visualRect(const QModelIndex &index) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;

signals:
    /// `row` is -1 if no row is selected any more.
    void rowSelected(int row);
    void chosen(int row);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

private:
    struct Width {
        int text = 0, lead = 0; // widths of the text, and of the icon or check box before it
        int cell = 0;
    };
    int marginBefore(int column) const;
    QList<Width> widthsOfColumns() const;
    int spareRoom(const QList<Width> &widths) const;
    bool fitLines(const QList<Width> &widths);
    void narrowMargins();
    bool fitSideBySide(const QList<Width> &widths);
    void applyTheme();
    void applyTwoLines();
    QTimer *m_fitTimer;
    QString m_emptyText;
    int m_wideColumn = 0;
    int m_mainColumn = 0;
    bool m_isCrowded = false;
    int m_cellMargin = 0;
    TwoLines m_lines;
    QList<int> m_besideLines;
};
