#pragma once

#include "document/roads/alignmentqm.h"
#include "survey/roads/ui/listpage.h"

class ProjectRoads;
class PropertyGrid;

/// Edits the vertical profile of a road: its grade breaks and vertical curves. Also lists the high and low points, and
/// shows the elevation at any station.
class CProfileEditor : public ListPage {
public:
    /// Borrows all three.
    CProfileEditor(Workbench &bench, ProjectRoads &roads, AlignmentQM &road);

    /// Runs the editor on a profile of the road, or on a new one with this name if `profile` is nullptr. Returns true
    /// if it was stored.
    bool SetProfile(ProfAlignQM *profile, const QString &name);

private:
    void RefillGrid(int selected = -1);
    void FillElementGrid(int selected);
    void FillHighLowGrid();
    void showSelection() override;
    /// Returns nullptr if none is selected, or while the high and low points are listed.
    ProfileElement *selectedElement() const;
    QString stationAt(double distance) const;
    void addElement(const ProfileElement *before);
    bool edit(ProfileElement &element);
    void addGrade(PropertyGrid &grid, ProfileElement &element, int index);
    void addLengths(PropertyGrid &grid, ProfileElement &element);
    void openSelected() override;
    void deleteSelected();
    void query();
    bool isToStore() const { return m_isEdited || !m_stored; }
    void OnOK() override;

    ProjectRoads &m_roads;
    AlignmentQM &m_road;
    StationNumbers m_stations;
    ProfAlignQM *m_stored = nullptr;
    Profile m_holder; // parent of the working copy, through which it finds the road
    ProfAlignQM m_profile{&m_holder};
    double m_distance = 0; // of the mark in the drawing
    CBtn *m_add, *m_insert, *m_edit, *m_delete, *m_highLow;
};
