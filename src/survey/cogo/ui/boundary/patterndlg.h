#pragma once

#include "survey/cogo/boundary/pattern.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CNDCControl;
class GridView;
struct Workbench;

/// Lets the surveyor choose a pattern file, starting in the project's folder. Returns an empty path if he cancels.
QString choosePatternFile(Workbench &bench, bool isForSaving);
/// Reads a pattern file. If that fails, tells the surveyor and returns an empty pattern.
Pattern openPattern(Workbench &bench, const QString &path);

/// Edits a point pattern in a table of offsets, with a preview.
class CPatternDlg : public CXGDialog {
public:
    /// Opens a pattern file. An empty path begins a new pattern.
    CPatternDlg(Workbench &bench, const QString &path);

    /// Returns the path of the file that was last opened or saved, or an empty text.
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
