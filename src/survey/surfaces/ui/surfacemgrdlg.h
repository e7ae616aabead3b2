#pragma once

#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CStaticEx;
class GridView;
class ProjectSurfaces;
class QBoxLayout;
class QComboBox;
struct Workbench;

/// The project's surface sets, under each its surfaces, under each of those its three ways of being shown.
class CSurfaceMgrDlg : public CXGDialog {
    Q_OBJECT

public:
    /// All borrowed.
    CSurfaceMgrDlg(Workbench &bench, ProjectSurfaces &surfaces);

    /// With these names, the preferred one chosen, or else the first; disabled when there are none.
    static void FillSurfaceCombo(QComboBox &combo, const QStringList &names, const QString &preferred);

protected:
    void arrange() override;

private:
    struct Item {
        QString file = {}; // of a set that can be removed
        QString surface = {};
        int display = 0; // of an option
    };

    void FillTree();
    /// Beside the list; without a selection its first surface.
    void describeSelected();
    Item selectedItem() const;
    /// Tells the surveyor why there is none.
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
