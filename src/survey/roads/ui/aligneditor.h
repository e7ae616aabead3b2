#pragma once

#include "survey/roads/roaddraft.h"
#include "survey/roads/ui/listpage.h"

class ProjectRoads;

/// Edits the centre line of a road, element by element.
class CAlignEditor : public ListPage {
public:
    /// Borrows all three.
    CAlignEditor(Workbench &bench, ProjectRoads &roads, AlignmentQM &road);

    /// Runs the editor. Returns true if a changed centre line was stored.
    bool OpenAlignment();

private:
    void ShowElement(int index, const RoadDraft::Report &report = {});
    void showSelection() override;
    void lookAtMap() override;
    void addElement();
    RoadDraft::Elements askForElements(int kind, int index);
    /// Runs the editor for this kind of element on a working copy. Returns true if the copy was changed and can be
    /// used.
    bool edit(CoordGeomType &element, int index);
    void openSelected() override;
    void deleteSelected();
    FollowRules rules() const;
    void OnOK() override;

    ProjectRoads &m_roads;
    AlignmentQM &m_road;
    RoadDraft m_draft;
    CBtn *m_edit;
    CBtn *m_delete;
};
