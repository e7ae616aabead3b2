#include "survey/cogo/ui/boundary/patterndlg.h"

#include "foundation/files/wholefile.h"
#include "mapview/ui/ndccontrol.h"
#include "project/projectsession.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"
#include "units/unitmetres.h"

#include <QFileInfo>
#include <QScopedValueRollback>

QString choosePatternFile(Workbench &bench, bool isForSaving)
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(isForSaving ? text::PatternSaveTitle : text::PatternOpenTitle));
    browser.SetOptions(isForSaving ? CFileBrowse::Save | CFileBrowse::MayReplace : int(CFileBrowse::Open));
    browser.SetPattern(QStringLiteral("*.pattern"));
    browser.SetExchangeFolder(bench.project.place().folder);
    return browser.DoModal() == CXGDialog::Ok ? browser.GetPathName() : QString();
}

Pattern openPattern(Workbench &bench, const QString &path)
{
    Pattern pattern;
    if (const auto failure = readPattern(path, pattern, unitMetres(bench.units)))
        CPrompt(CLoadStr(text::PatternTitle)).ShowMessage(failure->text);
    return pattern;
}

CPatternDlg::CPatternDlg(Workbench &bench, const QString &path) : CXGDialog(&bench.frame), m_bench(bench)
{
    SetTitle(CLoadStr(text::PatternTitle));
    SetHelpPage("Point_Patterns.htm");
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::PatternOpen), "folder2-open");
    SetExtraButton(CLoadStr(text::PatternSave), "save");
    SetDoneButton();
    addButton(CLoadStr(text::CogoDelete), "trash3", Delete);
    m_rows.setEditable(0);
    m_rows.setEditable(1);
    auto *page = new QWidget;
    m_grid = new GridView(&m_rows, page);
    m_grid->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_grid->viewport()->setInputMethodHints(Qt::ImhPreferNumbers);
    m_preview = new CNDCControl(bench.model, page);
    setContent(page);
    connect(&m_rows, &RowModel::dataChanged, this, &CPatternDlg::takeCell);
    open(path);
}

void CPatternDlg::arrange()
{
    CXGDialog::arrange();
    if (!m_preview || !content())
        return;
    const int wide = content()->width(), high = content()->height();
    const bool isBeside = width() > height();
    const int half = (isBeside ? wide : high) / 8 * 4, second = half + Theme::gap;
    m_grid->setGeometry(isBeside ? QRect(0, 0, half, high) : QRect(0, 0, wide, half));
    m_preview->setGeometry(isBeside ? QRect(second, 0, wide - second, high) : QRect(0, second, wide, high - second));
    drawPreview();
}

void CPatternDlg::open(const QString &path)
{
    m_path = path;
    m_pattern = openPattern(m_bench, path);
    m_isModified = false;
    SetSubtitle(path.isEmpty() ? CLoadStr(text::PatternHowToEdit) : QFileInfo(path).fileName());
    fillGrid();
}

void CPatternDlg::save()
{
    const QString path = choosePatternFile(m_bench, true);
    if (path.isEmpty())
        return;
    if (const auto failure = writeWholeFile(path, patternText(m_pattern, unitMetres(m_bench.units))))
        return CPrompt(title()).ShowMessage(failure->text);
    m_path = path;
    m_isModified = false;
    SetSubtitle(QFileInfo(path).fileName());
}

void CPatternDlg::fillGrid()
{
    QList<RowModel::Row> rows;
    for (const PatternEntry &entry : m_pattern)
        rows.append({{m_bench.units.FormatDistance(entry.x), m_bench.units.FormatDistance(entry.y)}});
    rows.append({{QString(), QString()}});
    m_rows.setRows(rows);
    drawPreview();
}

void CPatternDlg::takeCell(const QModelIndex &cell)
{
    if (m_isWritingCell)
        return;
    const QScopedValueRollback writing(m_isWritingCell, true);
    const int row = cell.row(), column = cell.column();
    PatternEntry entry = std::size_t(row) < m_pattern.size() ? m_pattern[std::size_t(row)] : PatternEntry();
    const bool wasComplete = entry.isComplete();
    double &offset = column == 0 ? entry.x : entry.y;
    QString error;
    const auto typed = m_bench.units.RecallGridLength(m_rows.text(row, column), &error);
    offset = typed.value_or(offset);
    m_rows.setText(row, column, m_bench.units.FormatDistance(offset));
    if (!typed) { // the message waits until the cell's editor has closed
        if (!error.isEmpty())
            QTimer::singleShot(0, this, [this, error] { CPrompt(title()).ShowMessage(error); });
        return;
    }
    m_pattern.resize(std::max(m_pattern.size(), std::size_t(row) + 1));
    m_pattern[std::size_t(row)] = entry;
    m_isModified = true;
    if (entry.isComplete() && !wasComplete) {
        if (row + 1 == m_rows.rowCount())
            m_rows.addRow({QString(), QString()});
        QTimer::singleShot(0, this, [this, row] { m_grid->setCurrentIndex(m_rows.index(row + 1, 0)); });
    }
    drawPreview();
}

void CPatternDlg::drawPreview()
{
    constexpr double margin = 1.05;
    NDCModel &model = m_bench.model;
    const scene::Key sketch = m_preview->SegmentKey();
    model.scene().clear(sketch);
    double wide = 0, high = 0;
    for (const PatternEntry &entry : m_pattern) {
        if (!entry.isComplete())
            continue;
        model.InsertSketchMarker(sketch, {entry.x, entry.y, 0}, scene::Colour::Foreground, "(*)", 2);
        wide = std::max(wide, std::abs(entry.x));
        high = std::max(high, std::abs(entry.y));
    }
    wide = wide > 0 ? wide : high > 0 ? high : 1;
    high = high > 0 ? high : wide;
    model.InsertSketchLine(sketch, {-margin * wide, 0, 0}, {margin * wide, 0, 0}, {});
    model.InsertSketchLine(sketch, {0, -margin * high, 0}, {0, margin * high, 0}, {});
    m_preview->FitBox(-wide, wide, -high, high, 0.05);
    m_preview->Redraw();
}

bool CPatternDlg::confirmDiscardEdits()
{
    return !m_isModified
        || CPrompt(title()).confirmDestructive(
            CLoadStr(text::PatternDropQuestion), text::PatternDrop, text::PatternKeep);
}

void CPatternDlg::OnOK()
{
    if (const QString path = confirmDiscardEdits() ? choosePatternFile(m_bench, false) : QString(); !path.isEmpty())
        open(path);
}

void CPatternDlg::OnCancel()
{
    if (confirmDiscardEdits())
        CXGDialog::OnCancel();
}

void CPatternDlg::OnCommand(int command)
{
    if (command == Extra)
        return save();
    const int row = m_grid->selectedRow();
    if (row < 0 || std::size_t(row) >= m_pattern.size())
        return;
    m_pattern.erase(m_pattern.begin() + row);
    m_isModified = true;
    fillGrid();
}
