#pragma once

#include "survey/roads/roadchoices.h"
#include "survey/roads/ui/propertypage.h"

class AlignmentQM;
class RoadStaking;
struct RoadStakeChoice;

/// "Profile: Main grade".
QString sourceLine(const RoadChoices &choices);
/// Of the marked point, and the stake's distance from it: "3.800m + 2.000m".
QString stakeOffsetText(const RoadStakeChoice &choice, const CSurveyUtility &units);

/// Chooses what to stake on a road, beside the design section at that station.
class CAlignStakeDlg : public PropertyPage {
public:
    /// Results of DoModal, besides Cancel.
    enum Wish { StakePoint = Ok, StakeSlope = Extra, OpenRoad = 1209 };

    /// All borrowed. What the surveyor chooses goes into `staking` at once.
    CAlignStakeDlg(Workbench &bench, const AlignmentQM &road, const RoadChoices &choices, RoadStaking &staking);

    bool stakesSlopes = false; // then their ratios are shown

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
    QList<CBtn *> m_stationSteps;
    bool m_isZoomed = false;
};
