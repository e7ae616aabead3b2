#include "points/ui/csvviewerdlg.h"

#include "foundation/text.h"
#include "job/csvtable.h"
#include "job/raw/rawlines.h"
#include "text_csv_viewer.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

#include <QFile>
#include <QFileInfo>

CCSVViewerDlg::CCSVViewerDlg(QWidget *parent)
    : CXGDialog(parent),
      m_rows(new RowModel({}, this)),
      m_grid(new GridView(m_rows)),
      m_remark(new CStaticEx),
      m_remarkArea(new TouchScroll)
{
    SetHeaderStyle(CancelOnly);
    SetDoneButton();
    SetHelpPage(QStringLiteral("table_view.htm"));
    m_grid->setSelectionMode(QAbstractItemView::NoSelection);
    m_remark->setWordWrap(true);
    m_remarkArea->setPage(m_remark);
    m_remarkArea->hide();
    setContent({m_remarkArea, m_grid}, m_grid);
}

void CCSVViewerDlg::SetRemark(const QString &remark)
{
    m_remark->setText(remark);
    m_remarkArea->setVisible(!remark.isEmpty());
}

void CCSVViewerDlg::resizeEvent(QResizeEvent *event)
{
    constexpr int share = 3; // the remark gets at most a third of the page
    CXGDialog::resizeEvent(event);
    m_remarkArea->setFixedHeight(std::min(m_remark->heightForWidth(m_grid->width()), height() / share));
}

void CCSVViewerDlg::SetFile(const QString &path, QChar separator, int fixedRows, int decimals)
{
    m_path = path;
    m_separator = separator;
    m_fixedRows = fixedRows;
    m_decimals = decimals;
    SetTitle(CLoadStr(text::CsvTitle).arg(QFileInfo(path).fileName()));
}

int CCSVViewerDlg::DoModal()
{
    QFile file(m_path);
    if (!file.open(QIODevice::ReadOnly)) {
        CPrompt(CLoadStr(text::CsvNotOpenedTitle)).ShowMessage(CLoadStr(text::CsvNotOpened).arg(m_path));
        return Cancel;
    }
    FillGrid(readCsvTable(recordText(file.readAll()), m_separator, m_decimals));
    file.close();
    return CXGDialog::DoModal();
}

void CCSVViewerDlg::FillGrid(const QList<QStringList> &lines)
{
    QStringList headings;
    QList<RowModel::Row> rows;
    for (int line = 0; line < lines.size(); ++line) {
        const QStringList &cells = lines[line];
        headings.resize(std::max(headings.size(), cells.size()));
        if (line >= m_fixedRows)
            rows.append({cells});
        else
            for (int column = 0; column < cells.size(); ++column)
                headings[column] = (headings[column] + u' ' + cells[column]).trimmed();
    }
    m_rows->setColumns(headings);
    m_rows->setRows(rows);
    m_grid->setHeadingsShown(m_fixedRows > 0);
    m_grid->fitColumns();
}
