#pragma once

#include "survey/roads/roadchoices.h"
#include "survey/roads/ui/propertypage.h"

class AlignmentQM;
class RoadStaking;
struct RoadStakeChoice;

/// Returns where the elevations come from as a text, such as "Profile: Main grade".
QString sourceLine(const RoadChoices &choices);
/// Returns the offset of the chosen point, and the distance of the stake from it, such as "3.800m + 2.000m".
QString stakeOffsetText(const RoadStakeChoice &choice, const CSurveyUtility &units);

/// Asks what to stake on a road, and shows the design section at the station.
class CAlignStakeDlg : public PropertyPage {
public:
    /// Results of DoModal, besides Cancel.
    enum Wish { StakePoint = Ok, StakeSlope = Extra, OpenRoad = 1209 };

    /// Borrows all of them. Changes `staking` at once when the surveyor chooses something.
    CAlignStakeDlg(Workbench &bench, const AlignmentQM &road, const RoadChoices &choices, RoadStaking &staking);

    bool stakesSlopes = false; // whether to show the ratios of the side slopes

private:
    void addStationRow();
    void addOffsetRows();
    void addIntervalRow();
    void addSteps();
    void addViewButton();
    void changeView();
    bool hasSectionView() const;

    void draw() override;
    void lookAtMap() override;
    QString problem() const override;
    QString note() const override;
    void OnOK() override;
    void OnCommand(int command) override;

    const AlignmentQM &m_road;
    RoadStaking &m_staking;
    double m_gap; // distance along the road; undefined without a gap
    QList<CBtn *> m_stationSteps;
    bool m_isZoomed = false;
};
