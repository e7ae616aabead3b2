#pragma once

#include "survey/cogo/boundary/pattern.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CNDCControl;
class GridView;
struct Workbench;

/// Lets the surveyor choose a pattern file, beginning in the project's folder. Empty when he cancels.
QString choosePatternFile(Workbench &bench, bool isForSaving);
/// Tells the surveyor when the file cannot be read.
Pattern openPattern(Workbench &bench, const QString &path);

/// Edits a point pattern: its offsets in a grid, and a preview.
class CPatternDlg : public CXGDialog {
public:
    /// An empty path begins a new pattern.
    CPatternDlg(Workbench &bench, const QString &path);

    /// Of the file that was opened or saved last; empty when there was none.
    const QString &path() const { return m_path; }
    bool hasOpenEdit() const override { return m_isModified; }

protected:
    /// Opens a file.
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;
    void arrange() override;

private:
    enum Command { Delete = 1188 };

    void open(const QString &path);
    void save();
    bool confirmDiscardEdits();
    void fillGrid();
    void takeCell(const QModelIndex &cell);
    void drawPreview();

    Workbench &m_bench;
    QString m_path;
    Pattern m_pattern;
    bool m_isModified = false;
    bool m_isWritingCell = false;
    RowModel m_rows{{QStringLiteral("X"), QStringLiteral("Y")}};
    GridView *m_grid = nullptr;
    CNDCControl *m_preview = nullptr;
};
