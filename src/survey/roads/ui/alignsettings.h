#pragma once

#include "survey/roads/roadchoices.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/ui/propertypage.h"

class ProjectRoads;

/// The page of a road: its start, the source of its design elevations, and buttons for its editors and for staking it.
class CAlignSettings : public PropertyPage {
public:
    /// Borrows all three.
    CAlignSettings(Workbench &bench, ProjectRoads &roads, AlignmentQM &road, bool offersStaking);

    /// Runs the page. Returns Extra if the surveyor wants to stake the road.
    int Open();

private:
    void LoadAlignment();
    void addStartRows();
    void addChoiceRows();
    void setStart(const PntXYZ &place, const QString &pointName);
    QStringList surfaceNames() const;
    double length() const;
    bool hasElevations() const;
    bool canStake() const;
    void proposeSurface();

    void draw() override;
    QString problem() const override;
    QString note() const override;

    /// Stores the start and the choices; also called before an editor opens. Returns false if something is wrong and
    /// the page has to stay open.
    bool apply();
    /// Asks whether to edit the chosen profile or template (true) or to create a new one (false). Returns nullopt if
    /// the surveyor cancelled. Doesn't ask if there is none to edit.
    std::optional<bool> chooseEditOrNew(ElevationSource source, int newCaption);
    void editCentreLine();
    void editProfile();
    void editTemplate();
    void showSurfaces();
    void OnOK() override;
    void OnCommand(int command) override;

    ProjectRoads &m_roads;
    AlignmentQM &m_road;
    std::unique_ptr<RoadDraft> m_draft;
    PntXYZ m_start; // one coordinate may be undefined while the surveyor types them
    RoadChoices m_choices;
};
