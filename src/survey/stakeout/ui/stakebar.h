#pragma once

#include "instrument/measuretool.h"
#include "shell/ui/tools/toolbar.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/stakeout/ui/stakeend.h"

#include <QTimer>

class InstrumentTools;
class StakeCaption;
struct StakeResult;

/// The bar on the map while staking out. It listens to the instrument and shows the way to the target in the read-out
/// and on the map. With a receiver the large button stores the stake; with a total station that button only measures,
/// and Store takes a shot of its own.
class CStakeBar : public ToolBar, private MeasureTool {
    Q_OBJECT
public:
    static constexpr BarMode barMode = StakeMode;
    explicit CStakeBar(Workbench &bench);

    void start(StakeTarget target, WhenStakeEnds ended, StakeMethod method = StakeMethod::Points);
    void StopStaking(StakeEnd how);

    /// It stakes to a surface.
    bool IsElevationStaking() const { return m_isStaking && target().kind == StakeTarget::Surface; }
    /// The total station's sight to the design point.
    std::optional<Shot> GetTurnTarget() const;
    /// In the project's unit.
    double GetTolerance() const;
    /// Undefined while the position is too coarse to say that the stake is reached.
    double toleranceNow() const { return m_reading && m_reading->isCoarse ? undefined : GetTolerance(); }
    PntXYZ lastMeasured() const { return m_lastMeasured; }

protected:
    Outcome recompute(scene::Key sketch) override;
    void run(int command) override;
    void ended() override;

private:
    enum Command { StoreStake = FirstOwnCommand, Info, Zoom, Section, Settings, Stop };

    // MeasureTool
    QString caption() const override;
    Want want() const override { return {.isForStaking = true}; }
    bool take(const Reading &reading) override;
    void leave() override;
    bool isReady() const override;
    std::vector<Choice> choices() override;

    Instrument &instrument() const;
    const StakeTarget &target() const { return m_guide.target(); }
    bool followsByItself() const;
    bool PrepareTurn(const Pnt &design);
    void BeginStaking();
    void offerControls();
    void ApplySettings();
    void followProject();
    void takeSurface();
    void takeReference();

    void followLive();
    void SetMeasurement(const std::optional<Reading> &reading);
    void navigate();
    void UpdateReadout();
    void turnMap();
    void soundTolerance();
    void zoom();

    bool canStore() const;
    void measureAndStore();
    bool storeReading(const Reading &reading);
    void endTemporaryHeight();
    void AfterStakeStored(const StakeResult &result);

    InstrumentTools &m_tools;
    bool m_isStaking = false;
    bool m_isActive = false; // the start delay is over, and the stake is not stored yet
    bool m_isStoring = false;
    WhenStakeEnds m_ended;
    StakeMethod m_method = StakeMethod::Points;
    StakeDisplay m_display = StakeDisplay::Move; // as the surveyor chose it last
    bool m_hadReadout = false;

    Guide m_guide;
    NavigationRules m_rules;
    bool m_isGone = false;
    std::optional<Reading> m_reading;
    bool m_isTracked = false; // the reading is a live one
    double m_circle = undefined; // as last read
    PntXYZ m_lastMeasured;
    Navigation m_way;
    bool m_isPlanGood = false;
    std::optional<bool> m_wasReached;
    double m_mapFacing = undefined;

    QTimer m_startDelay;
    QTimer m_sketchDelay;
    QTimer m_afterMeasuring;
    std::function<void()> m_nextStep; // waits until the instrument has ended the measurement that was stored

    StakeCaption *m_caption;
    CComboEx *m_displays;
    CBtn *m_storeButton;
    CBtn *m_info;
    CBtn *m_zoom;
    CBtn *m_section;
};
