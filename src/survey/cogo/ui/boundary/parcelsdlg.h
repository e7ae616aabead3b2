#pragma once

#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QSet>

class GridView;
class ParcelQM;
class ParcelsQM;
struct Workbench;

/// What the list remembers while the project is open. A group is known by its place in the list and its name.
struct ParcelListState {
    QSet<QString> expanded;
    QString markedGroup;
    QString markedParcel;
};

/// The groups of parcels, each with its parcels when it is expanded. A group's box shows it on the map.
class CParcelsDlg : public CXGDialog {
public:
    explicit CParcelsDlg(Workbench &bench);

protected:
    /// Stores the selected parcel.
    void OnOK() override;

private:
    /// The design does not change while the dialog is open.
    struct Entry {
        QString groupKey;
        ParcelsQM *group;
        const ParcelQM *parcel; // null in the row of the group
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
