#pragma once

#include "survey/roads/ui/listpage.h"

#include <QSet>

class AlignmentQM;
class Alignments;
class ProjectRoads;

/// The project's roads, each under its set: the way to make, open and delete one.
class CAlignmentDlg : public ListPage {
public:
    /// Both borrowed.
    CAlignmentDlg(Workbench &bench, ProjectRoads &roads, bool offersStaking);

    /// Runs the page with that road selected. Returns the name of a road that is to be staked.
    std::optional<QString> Open(const QString &selected = {});

private:
    struct Item {
        Alignments *set = nullptr;
        AlignmentQM *road = nullptr; // none in the row of a set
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
