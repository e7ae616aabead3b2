#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;
class RowModel;
class TouchScroll;

/// Shows a delimited text file as a table, for reading only.
class CCSVViewerDlg : public CXGDialog {
public:
    explicit CCSVViewerDlg(QWidget *parent = nullptr);

    /// The first `fixedRows` lines are the heading. Negative `decimals` show numbers as they are in the file.
    void SetFile(const QString &path, QChar separator = u',', int fixedRows = 1, int decimals = -1);
    /// Shows a text above the table. It scrolls if it would take too much of the table's space.
    void SetRemark(const QString &remark);
    /// If the file cannot be opened, shows a message and returns Cancel.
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
