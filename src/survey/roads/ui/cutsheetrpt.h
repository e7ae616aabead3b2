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
    /// Empty when the surveyor cancels.
    QString chooseFile(int title, int options) const;
    /// Without a heading the file's name stands there.
    void view(const QString &path, const QString &heading = {}, const QStringList &remarks = {});
    void writeAndView(const QString &path, const QString &heading = {});
    void showMarked();

    Workbench &m_bench;
    RowModel *m_layouts;
    GridView *m_list;
};
