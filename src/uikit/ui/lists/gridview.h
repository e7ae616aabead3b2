#pragma once

#include "uikit/ui/lists/twolines.h"

#include <QHeaderView>
#include <QTableView>

class QTimer;

/// A list or grid of any Qt model: whole rows are selected, dragging scrolls, a double tap or Enter chooses. Icons come
/// from RowModel::IconRole, boxes from Qt::CheckStateRole, and a cell that is editable is typed into in its place.
///     auto *list = new GridView(&model);
///     dialog.setContent(list);
///     connect(list, &GridView::chosen, ...);
class GridView : public QTableView {
    Q_OBJECT
public:
    explicit GridView(QAbstractItemModel *model = nullptr, QWidget *parent = nullptr);

    void setModel(QAbstractItemModel *model) override;
    /// The column that takes the spare width; the first one unless said otherwise.
    void setWideColumn(int column);
    /// The column that is written strongly; the first one unless said otherwise.
    void setMainColumn(int column);
    int mainColumn() const { return m_mainColumn; }
    /// Where these columns do not fit side by side, they share rows of two lines; the others follow to the right. Those
    /// beside the lines, such as boxes, stay in sight.
    void setTwoLines(const QList<int> &upper, const QList<int> &lower, const QList<int> &beside = {});
    const TwoLines &twoLines() const { return m_lines; }
    /// Columns that still do not fit side by side stand closer together, and their captions in two lines.
    bool isCrowded() const { return m_isCrowded; }
    QRect insideOf(const QRect &cell, int column) const;
    QString captionOf(int column) const;
    /// A tap on a heading sorts by that column (the model must be able to).
    void setSortable(bool isSortable);
    void setHeadingsShown(bool isShown) { horizontalHeader()->setVisible(isShown); }
    /// What the list says while it is empty.
    void setEmptyText(const QString &text);

    /// -1 when none is selected.
    int selectedRow() const;
    void selectRow(int row);
    /// Fits the columns to their texts again.
    void fitColumns();

    QRect visualRect(const QModelIndex &index) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;

signals:
    /// -1 when nothing is selected any more.
    void rowSelected(int row);
    void chosen(int row);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

private:
    struct Width {
        int text = 0, lead = 0; // the icon or box before the text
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
