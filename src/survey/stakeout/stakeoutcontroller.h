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

/// The questions that a stake-out asks the surveyor.
class StakeQuestions {
public:
    virtual ~StakeQuestions() = default;
    /// Shows how to point a total station at the design point, and can turn a motorised one there. Returns false if the
    /// surveyor cancelled.
    virtual bool turnTo(const StakeTarget &target) = 0;
    /// Shows how the reading compares with the design, and stores the stake. Returns nullopt if the surveyor cancelled
    /// or was told why storing failed. Takes copies, since the project may change and the pole may move on meanwhile.
    virtual std::optional<StakeResult> storeStake(
        const Reading &reading, Guide guide, NavigationRules rules, double tolerance)
        = 0;
    virtual bool wantsHub() = 0;
};

/// Runs a stake-out from the first position to what follows the stored stake: decides when the target is reached, when
/// a stake may be stored, and what comes next. Listens to the instrument and shows nothing itself.
class StakeoutController : public QObject, private MeasureTool {
    Q_OBJECT
public:
    /// What a stake-out works with. All of it must outlive the controller. `surfaces` returns those of the open
    /// project, or nullptr.
    struct Context {
        Instruments &instruments;
        CQuillmarkDoc &project;
        ProjectCoding &coding;
        LiveSettings &settings;
        StakeQuestions &questions;
        std::function<ProjectSurfaces *()> surfaces = {};
    };
    explicit StakeoutController(const Context &context);

    /// Starts staking `target`, also in place of the present target. Does nothing if the surveyor stays in the present
    /// measuring mode. The mode button offers `others` beside End, such as choosing another point.
    void start(StakeTarget target, StakeEndHandler ended, StakeMethod method = StakeMethod::Points,
        std::vector<MeasureTool::Choice> others = {});
    /// Ends staking and tells the StakeEndHandler. Does nothing while a stake is being stored and until its next step
    /// begins.
    void StopStaking();
    /// Ends staking without telling the StakeEndHandler, for instance because another tool took over.
    void abort();
    /// Brings target and reference up to date. Call it when the project or a design may have changed them.
    void updateTarget();

    bool isUnderWay() const { return m_phase != Idle; }
    /// Returns whether positions are used: the start delay is over, and no stake is being stored.
    bool isNavigating() const { return m_phase == Leading; }
    StakeMethod method() const { return m_method; }
    const Guide &guide() const { return m_guide; }
    const StakeTarget &target() const { return m_guide.target(); }
    /// Returns whether the staked point, line or road has been deleted.
    bool isGone() const { return m_isGone; }
    const NavigationRules &rules() const { return m_rules; }
    const Navigation &way() const { return m_way; }
    /// Returns whether positions arrive without Measure: from a receiver, or from a total station that measures
    /// continuously.
    bool isFollowingPole() const;
    /// Returns whether the position is that of the last shot although a total station should be tracking the pole,
    /// which may have moved on since.
    bool isPositionStale() const;
    /// Returns the observation in face 1 that the total station would make to the design point; nullopt without a total
    /// station, a set-up or coordinates.
    std::optional<Shot> GetTurnTarget() const;
    /// Returns the total station's last horizontal circle reading, as in face 1.
    double circle() const { return m_circle; }
    /// Returns what the mode button offers beside End.
    const std::vector<MeasureTool::Choice> &others() const { return m_others; }
    /// Returns the result of the stake that was stored last.
    const StakeResult &result() const { return m_result; }

    /// Returns the staking tolerance in the project's length unit.
    double GetTolerance() const;
    /// Returns the tolerance, or undefined while the position is too coarse to tell whether the stake is reached.
    double effectiveTolerance() const { return m_reading && m_reading->isCoarse ? undefined : GetTolerance(); }
    bool isReached() const { return isWithin(m_way.missDistance, effectiveTolerance()); }
    /// Returns whether the position lies within the tolerance but is too coarse to call the stake reached.
    bool isTooCoarse() const
    {
        return !isDefined(effectiveTolerance()) && isWithin(m_way.missDistance, GetTolerance());
    }

    bool canStore() const;
    /// Takes a new measurement and stores it as the stake; a typed shot is stored as it is. Total stations need this
    /// because their large button only measures.
    void measureAndStore();

signals:
    /// Staking starts, or continues with another target.
    void begins(bool wasUnderWay);
    /// The position, the target, the rules or the available actions have changed.
    void changed();
    /// The target was brought up to date with the project: it may have moved or be gone.
    void targetRenewed();
    /// The pole came within the tolerance, or left it.
    void reachedChanged(bool isReached);
    /// The reference for the directions is missing, so they count from north now.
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
    bool m_isTracked = false; // a live position is available, so m_reading is no single shot
    std::pair<double, bool> m_pole = {}; // the pole's height, and whether its positions are coarse
    double m_circle = undefined;
    Navigation m_way;
    bool m_wasReached = false;
    bool m_isMeasurementFinished = false; // the instrument has completed the measurement of the stake
    StakeResult m_result;
};
