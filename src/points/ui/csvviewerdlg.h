#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;
class RowModel;
class TouchScroll;

/// Shows a delimited text file in a grid, to be read only.
class CCSVViewerDlg : public CXGDialog {
public:
    explicit CCSVViewerDlg(QWidget *parent = nullptr);

    /// The first `fixedRows` lines are the heading. With `decimals` below 0 numbers are shown as they are.
    void SetFile(const QString &path, QChar separator = u',', int fixedRows = 1, int decimals = -1);
    /// Above the table. It scrolls where it would take the table's room.
    void SetRemark(const QString &remark);
    /// Cancel at once, after a message, when the file cannot be opened.
    int DoModal() override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void FillGrid(const QList<QStringList> &lines);

    QString m_path;
    QChar m_separator = u',';
    int m_fixedRows = 0;
    int m_decimals = -1;
    RowModel *m_rows;
    GridView *m_grid;
    CStaticEx *m_remark;
    TouchScroll *m_remarkArea;
};
