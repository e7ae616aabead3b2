#pragma once

#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;
class ProjectSurfaces;
class QBoxLayout;
class QComboBox;
struct Workbench;

/// Lists the sets of surfaces in the project, the surfaces of each set, and three display options for each surface.
class CSurfaceMgrDlg : public CXGDialog {
    Q_OBJECT

public:
    /// Borrows both.
    CSurfaceMgrDlg(Workbench &bench, ProjectSurfaces &surfaces);

    /// Fills the list with names, and selects `preferred` or else the first one. Disables the list if there are none.
    static void FillSurfaceCombo(QComboBox &combo, const QStringList &names, const QString &preferred);

protected:
    void arrange() override;

private:
    struct Item {
        QString file = {}; // of a set that can be removed; otherwise empty
        QString surface = {};
        int display = 0; // of a row with a display option; otherwise 0
    };

    void FillTree();
    /// Shows what the selected surface is made from; without a selection, the first surface.
    void describeSelected();
    Item selectedItem() const;
    /// Returns the selected surface, or the only one that is built. If there is none, tells the surveyor why and
    /// returns an empty text.
    QString builtSurface();
    void switchItem(int row);
    void editSettings();
    void computeVolume();
    void showInfo();
    void openFile();
    void saveSurface();
    QString askForName(const QString &surface);
    void removeSet();
    void tell(int text);

    Workbench &m_bench;
    ProjectSurfaces &m_surfaces;
    QList<Item> m_items;
    RowModel m_rows{{QString(), QString()}};
    GridView *m_list;
    QBoxLayout *m_halves;
    CStaticEx *m_ground; // what the selected surface is made from
    CBtn *m_volume, *m_remove;
};
