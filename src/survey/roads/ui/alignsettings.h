#pragma once

#include "survey/roads/roadchoices.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/ui/propertypage.h"

class ProjectRoads;

/// One road: its start, where its design elevations come from, and the ways to its editors and to staking it.
class CAlignSettings : public PropertyPage {
public:
    /// All borrowed.
    CAlignSettings(Workbench &bench, ProjectRoads &roads, AlignmentQM &road, bool offersStaking);

    /// Runs the page; Extra means that the road is to be staked.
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

    /// Stores the start and the choices, as is done before any editor opens. False: the page stays as it is.
    bool apply();
    /// Lets the surveyor edit the chosen one of some profiles or templates (true), or make a new one (false).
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
    PntXYZ m_start; // one coordinate may be missing while they are typed
    RoadChoices m_choices;
};
