#pragma once

#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QSet>

class GridView;
class ParcelQM;
class ParcelsQM;
struct Workbench;

/// What the list of parcels remembers while the project is open. A group is identified by its place in the list and its
/// name.
struct ParcelListState {
    QSet<QString> expanded;
    QString markedGroup;
    QString markedParcel;
};

/// Lists the groups of parcels, and the parcels of expanded groups. The box of a group shows or hides it on the map.
class CParcelsDlg : public CXGDialog {
public:
    explicit CParcelsDlg(Workbench &bench);

protected:
    /// Stores the selected parcel.
    void OnOK() override;

private:
    /// A row of the list. The pointers stay valid because the design does not change while the dialog is open.
    struct Entry {
        QString groupKey;
        ParcelsQM *group;
        const ParcelQM *parcel; // nullptr in the row of a group
    };

    void fillGrid();
    bool isMarked(const Entry &entry) const;
    void toggleBox(int row);
    void toggleGroup(int row);
    const ParcelQM *selected() const;

    Workbench &m_bench;
    ParcelListState &m_state;
    std::vector<Entry> m_entries;
    RowModel m_rows{{QString(), QString()}};
    GridView *m_list;
};
