#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class GridView;
class RowModel;
struct Workbench;

/// Writes the project's stakes into a comma-separated file, in one of five layouts, and shows such files.
class CCutSheetRpt : public CXGDialog {
public:
    explicit CCutSheetRpt(Workbench &bench);

private:
    enum { OpenSaved = 3000 };

    void OnOK() override;
    void OnCommand(int command) override;
    QString markedLayout() const;
    /// Returns an empty path if the surveyor cancels.
    QString chooseFile(int title, int options) const;
    /// Shows a file. Without a heading, its name is the title.
    void view(const QString &path, const QString &heading = {}, const QStringList &remarks = {});
    void writeAndView(const QString &path, const QString &heading = {});
    void showMarked();

    Workbench &m_bench;
    RowModel *m_layouts;
    GridView *m_list;
};
