#pragma once

#include "instrument/instruments.h"
#include "job/points/ellipsoidalheight.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/staketarget.h"

#include <QTimer>

class CQuillmarkDoc;
class LiveSettings;
class ProjectCoding;
class ProjectSurfaces;

/// What a stake-out needs the surveyor for.
class StakeQuestions {
public:
    virtual ~StakeQuestions() = default;
    /// A total station that does not follow the prism by itself is pointed at the design point. False: cancelled.
    virtual bool turnTo(const StakeTarget &target) = 0;
    /// Shows how the reading meets the design, and stores the stake. Nothing when the surveyor cancelled, or was told
    /// why it failed. The project may change and the pole may move on meanwhile, so all of it is a copy.
    virtual std::optional<StakeResult> storeStake(
        const Reading &reading, Guide guide, NavigationRules rules, double tolerance)
        = 0;
    virtual bool wantsHub() = 0;
};

/// The course of a stake-out, from the first position to what comes after the stake: when the target is reached, when a
/// stake may be stored, and what follows. It listens to the instrument and shows nothing.
class StakeoutController : public QObject, private MeasureTool {
    Q_OBJECT
public:
    /// All borrowed. The surfaces are those of the open project, if it has any.
    struct Context {
        Instruments &instruments;
        CQuillmarkDoc &project;
        ProjectCoding &coding;
        LiveSettings &settings;
        StakeQuestions &questions;
        std::function<ProjectSurfaces *()> surfaces = {};
    };
    explicit StakeoutController(const Context &context);

    /// The mode button offers `others` beside the end, such as another target.
    void start(StakeTarget target, StakeEndHandler ended, StakeMethod method = StakeMethod::Points,
        std::vector<MeasureTool::Choice> others = {});
    /// Unless a stake was stored and what follows it is under way.
    void StopStaking();
    /// Another tool, instrument or project has taken its place, and nobody is told but whoever shows it.
    void abort();
    /// The project or the design may have changed what is staked.
    void updateTarget();

    bool isUnderWay() const { return m_phase != Idle; }
    /// Positions count: the start delay is over, and the stake is not stored yet.
    bool isNavigating() const { return m_phase == Leading; }
    StakeMethod method() const { return m_method; }
    const Guide &guide() const { return m_guide; }
    const StakeTarget &target() const { return m_guide.target(); }
    /// It was deleted meanwhile.
    bool isGone() const { return m_isGone; }
    const NavigationRules &rules() const { return m_rules; }
    const Navigation &way() const { return m_way; }
    /// Positions come by themselves: from a receiver, or a total station that measures all the time.
    bool isFollowingPole() const;
    /// The pole is to be followed and is not: its place is that of the last shot, and it may have moved on.
    bool isPositionStale() const;
    /// The total station's sight to the design point.
    std::optional<Shot> GetTurnTarget() const;
    /// Its circle as last read.
    double circle() const { return m_circle; }
    /// What the mode button offers beside the end.
    const std::vector<MeasureTool::Choice> &others() const { return m_others; }
    /// Of the stake that was stored last.
    const StakeResult &result() const { return m_result; }

    /// In the project's unit.
    double GetTolerance() const;
    /// Undefined while the position is too coarse to say that the stake is reached.
    double effectiveTolerance() const { return m_reading && m_reading->isCoarse ? undefined : GetTolerance(); }
    bool isReached() const { return isWithin(m_way.missDistance, effectiveTolerance()); }
    /// It would be reached, if the position were good enough to say so.
    bool isTooCoarse() const
    {
        return !isDefined(effectiveTolerance()) && isWithin(m_way.missDistance, GetTolerance());
    }

    bool canStore() const;
    /// With a shot of its own. The large button stores a receiver's stake, but only measures with a total station.
    void measureAndStore();

signals:
    /// Staking begins, or goes on with another target.
    void begins(bool wasUnderWay);
    /// Position, target, rules or what may be done.
    void changed();
    /// The project changed, and what is staked may lie elsewhere or be gone.
    void targetRenewed();
    /// The pole came within the tolerance, or left it.
    void reachedChanged(bool isReached);
    /// The reference of the directions is gone, and they are from north now.
    void referenceLost();
    void ended();

private:
    enum Phase { Idle, Starting, Leading, Storing, Stored };

    // MeasureTool
    QString caption() const override;
    Want want() const override { return {.isForStaking = true}; }
    bool take(const Reading &reading) override;
    void finished() override;
    void leave() override { abort(); }
    bool isReady() const override { return !m_isGone && (m_phase == Starting || m_phase == Leading); }
    std::vector<Choice> choices() override;

    Instrument &instrument() const { return m_context.instruments.current(); }
    void BeginStaking();
    void end(StakeEnd how);
    void ApplySettings();
    void completeTarget();
    bool renewTarget();
    void takeSurface();
    void takeReference();
    bool isAboveEllipsoid();
    void followLive();
    void SetMeasurement(const std::optional<Reading> &reading);
    void navigate();
    bool storeReading(const Reading &reading);
    void AfterStakeStored();

    Context m_context;
    EllipsoidalPoints &m_ellipsoidal;
    Phase m_phase = Idle;
    QTimer m_startDelay;
    StakeEndHandler m_ended;
    std::vector<Choice> m_others;
    StakeMethod m_method = StakeMethod::Points;
    Guide m_guide;
    NavigationRules m_rules;
    bool m_isGone = false;
    std::optional<Reading> m_reading;
    bool m_isTracked = false; // the reading is a live one
    std::pair<double, bool> m_pole = {}; // its height, and whether its positions are coarse
    double m_circle = undefined;
    Navigation m_way;
    bool m_wasReached = false;
    bool m_isMeasurementFinished = false; // the instrument, with the measurement of the stake
    StakeResult m_result;
};
