#pragma once

#include "shell/ui/tools/toolbar.h"
#include "survey/stakeout/stakeoutcontroller.h"
#include "survey/stakeout/stakereadout.h"

class InstrumentTools;
class StakeCaption;
class TotalStationTools;

/// The toolbar for staking out. Shows the way to the target in the read-out and on the map. With a receiver, the large
/// button stores the stake. With a total station it only measures, and Store takes another shot for the stake.
class CStakeBar : public ToolBar, private StakeQuestions {
    Q_OBJECT
public:
    static constexpr BarMode barMode = StakeMode;
    explicit CStakeBar(Workbench &bench);

    StakeoutController &controller() { return m_controller; }
    /// Returns whether a surface is being staked.
    bool IsElevationStaking() const
    {
        return m_controller.isUnderWay() && m_controller.target().kind == StakeTarget::Surface;
    }

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void askMap() override;
    void ended() override;

private:
    enum Command { StoreStake = FirstOwnCommand, Info, Zoom, Section, Settings, Skip, Stop };

    // StakeQuestions
    bool turnTo(const StakeTarget &target) override;
    std::optional<StakeResult> storeStake(
        const Reading &reading, Guide guide, NavigationRules rules, double tolerance) override;
    bool wantsHub() override;

    void addButtons();
    void connectController();
    void begin(bool wasUnderWay);
    void markTarget();
    void offerControls();
    void showStakeout();
    ReadoutRules readoutRules() const;
    void nameDisplays(const ReadoutRules &rules);
    int buttonToTap() const;
    void UpdateReadout();
    void fillNext(bool isStoreNext);
    void turnMap();
    void zoom();
    void endMagnifying();

    InstrumentTools &m_tools;
    TotalStationTools &m_station;
    StakeoutController m_controller;
    StakeDisplay m_display = StakeDisplay::Move; // the surveyor's last choice
    bool m_hadReadout = false;
    double m_mapFacing = undefined;
    double m_widthBeforeZoom = undefined; // width of the map before Zoom; undefined if not zoomed
    Reference::Mode m_facedMode = Reference::North;
    QTimer m_sketchDelay;

    StakeCaption *m_caption;
    CComboEx *m_displays;
    CBtn *m_storeButton;
    CBtn *m_info;
    CBtn *m_zoom;
    CBtn *m_section;
    CBtn *m_skip;
};
