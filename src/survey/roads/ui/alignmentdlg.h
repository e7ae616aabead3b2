#pragma once

#include "survey/roads/ui/listpage.h"

#include <QSet>

class AlignmentQM;
class Alignments;
class ProjectRoads;

/// Lists the project's roads under their sets. The surveyor can create, open and delete roads here.
class CAlignmentDlg : public ListPage {
public:
    /// Borrows both.
    CAlignmentDlg(Workbench &bench, ProjectRoads &roads, bool offersStaking);

    /// Runs the page with one road selected. Returns the name of the road that the surveyor wants to stake, otherwise
    /// nullopt.
    std::optional<QString> Open(const QString &selected = {});

private:
    struct Item {
        Alignments *set = nullptr;
        AlignmentQM *road = nullptr; // nullptr in the row of a set
    };
    void fill(const void *selected);
    Item selectedItem() const;
    void showSelection() override;
    void toggleSet(int row);
    void createRoad();
    void openSelected() override;
    void deleteRoad();
    void OnOK() override { openSelected(); }

    ProjectRoads &m_roads;
    bool m_offersStaking;
    QList<Item> m_items;
    QSet<const Alignments *> m_closedSets;
    QString m_toStake;
    CBtn *m_delete;
};
