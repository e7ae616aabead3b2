#include "job/jobstate.h"
#include "project/tests/openproject.h"
#include "shell/livesettings.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/stakeoutcontroller.h"

#include <QCoreApplication>
#include <QSignalSpy>

namespace {

struct Course : testing::Test, OpenProject, StakeQuestions {
    Course()
    {
        instruments.setCurrent(&rover);
        QObject::connect(
            &controller, &StakeoutController::reachedChanged, [this](bool isReached) { heard << isReached; });
        controller.start(StakeTarget::ofPoint({1052, 1986, 99.5}), [this](StakeEnd how) { ended = how; });
        QSignalSpy changed(&controller, &StakeoutController::changed);
        while (!controller.isNavigating() && changed.wait()) {
        }
    }
    void moveTo(const PntXYZ &place) { rover.moveTo({.place = place}); }

    bool turnTo(const StakeTarget &) override
    {
        ++turned;
        return true;
    }
    std::optional<StakeResult> storeStake(const Reading &reading, Guide guide, NavigationRules rules, double) override
    {
        ++asked;
        controller.StopStaking(); // has no effect while a stake is being stored
        whileStoring();
        return stores ? std::optional(RecordStakeResult(Pnt(reading.place), guide, rules, project.job().units))
                      : std::nullopt;
    }
    bool wantsHub() override { return false; }

    FakeInstrument rover;
    Instruments instruments;
    LiveSettings live{project.MakeProjectPath(".program")};
    int turned = 0, asked = 0;
    std::function<void()> whileStoring = [] {};
    bool stores = true;
    QList<bool> heard;
    std::optional<StakeEnd> ended;
    StakeoutController controller{{instruments, project, coding, live, *this}};
};

TEST_F(Course, TellsOnceThatTheTargetIsReached)
{
    for (const double north : {0.5, 0.031, 0.030, -0.01, 0.02})
        moveTo({1052, 1986 + north, 99.5});
    EXPECT_EQ(heard, QList{true});
    moveTo({1052.03, 1986.03, 99.5});
    rover.moveTo(std::nullopt);
    EXPECT_EQ(heard, (QList{true, false}));
    EXPECT_FALSE(controller.canStore());
}

TEST_F(Course, ACoarsePositionLeadsToTheStakeButDoesNotReachIt)
{
    const auto moveCoarsely = [this](double north) {
        Reading reading{.place = {1052, 1986 + north, 99.5}};
        reading.isCoarse = true;
        rover.moveTo(reading);
    };
    moveCoarsely(0.5);
    EXPECT_NEAR(controller.way().missDistance, 0.5, 1e-9);
    EXPECT_FALSE(controller.isTooCoarse());
    moveCoarsely(0.01);
    EXPECT_TRUE(controller.isTooCoarse());
    EXPECT_FALSE(controller.isReached());
    moveTo({1052, 1986.01, 99.5});
    EXPECT_FALSE(controller.isTooCoarse());
    EXPECT_TRUE(controller.isReached());
}

TEST_F(Course, SaysWhereThePolesHeightIsOneAboveTheEllipsoid)
{
    store(namedPoint("PLAN", 1052, 1986, 99.5));
    for (const auto &[name, elevation] : {std::pair("GNSS", 147.0), {"LEVELLED", 99.0}}) {
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = namedPoint(name, 1000, 2000, elevation),
            .origin = PointOrigin::measured(PointOrigin::OnGround),
            .position = GnssPosition{48, 11, 147}}));
    }
    const GnssReading fix{.latitude = 48, .longitude = 11, .height = 147.7};
    const std::pair<Reading, const char *> rows[] = {
        {{.place = {1052, 1986, 147.7}, .gnss = fix}, ""},
        {{.place = {1052, 1986, 99.7}, .gnss = fix}, ""},
        {{.place = {1052, 1986, 147.7}, .shot = Shot()}, "GNSS"},
        {{.place = {1052, 1986, 99.7}, .shot = Shot()}, "LEVELLED"},
    };
    for (const auto &[reading, station] : rows) {
        project.job().orientation.SetOccupiedPoint(station);
        controller.start(StakeTarget::ofPoint(project.points().pointRecord("PLAN").value()), {});
        rover.moveTo(reading);
        EXPECT_EQ(controller.way().isAboveEllipsoid, reading.place.z > 140) << station;
    }
}

TEST_F(Course, OnlyAStationThatDoesNotFollowThePrismIsTurned)
{
    struct Robot : FakeInstrument {
        Robot() : FakeInstrument(InstrumentKind::TotalStation) { }
        bool hasRunningMeasurement() const override { return runs; }
        bool runs = false;
    } station;
    EXPECT_EQ(turned, 0) << "by a receiver";
    instruments.setCurrent(&station);
    for (const auto &[runs, isWanted] : {std::pair(false, true), {true, false}, {true, true}}) {
        station.runs = runs;
        live->staking.roboticMode = isWanted;
        turned = 0;
        controller.start(StakeTarget::ofPoint({1052, 1986, 99.5}), {});
        EXPECT_EQ(turned, !(runs && isWanted)) << runs << isWanted;
    }
    instruments.setCurrent(nullptr);
}

TEST_F(Course, GoesOnWhenTheInstrumentIsThroughWithTheStake)
{
    moveTo({1052, 1986, 99.5});
    stores = false;
    instruments.Measure();
    EXPECT_TRUE(controller.isNavigating()) << "the surveyor cancelled";

    stores = true;
    struct Slow : FakeInstrument {
        void deliverNow() { deliver({.place = {1052, 1986, 99.5}}); }
    } slow;
    slow.answersAtOnce = false;
    instruments.setCurrent(&slow);
    EXPECT_FALSE(controller.isUnderWay()) << "another instrument has another position";
    controller.start(StakeTarget::ofPoint({1052, 1986, 99.5}), [this](StakeEnd how) { ended = how; });
    instruments.Measure();
    slow.deliverNow();
    QCoreApplication::processEvents();
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(ended) << "it still measures";
    EXPECT_FALSE(instruments.canMeasure());
    slow.moveTo(std::nullopt);
    slow.answer();
    QCoreApplication::processEvents();
    EXPECT_EQ(ended, StakeEnd::Stored);
    EXPECT_FALSE(controller.isUnderWay());
    instruments.setCurrent(nullptr);
}

TEST_F(Course, GoesOnWhenTheCableWasPulledWhileTheStakeWasStored)
{
    rover.answersAtOnce = false;
    moveTo({1052, 1986, 99.5});
    whileStoring = [this] { rover.cancel(); };
    instruments.Measure();
    rover.answer();
    QCoreApplication::processEvents();
    EXPECT_EQ(ended, StakeEnd::Stored);
    EXPECT_FALSE(controller.isUnderWay());
}

TEST_F(Course, FollowsWhatChangedWhileAStakeWasNotStoredAfterAll)
{
    double north = 1986;
    StakeTarget target = StakeTarget::ofPoint({1052, north, 99.5});
    target.renewed = [&north] { return std::optional(StakeTarget::ofPoint({1052, north, 99.5})); };
    controller.start(target, {});
    QSignalSpy changed(&controller, &StakeoutController::changed);
    while (!controller.isNavigating() && changed.wait()) {
    }
    moveTo({1052, 1986, 99.5});
    stores = false;
    whileStoring = [&] {
        north = 1987;
        controller.updateTarget();
    };
    instruments.Measure();
    EXPECT_EQ(asked, 1);
    EXPECT_NEAR(controller.way().missDistance, 1, 1e-9);
}

TEST_F(Course, ASlopeThatGetsAnotherStationKeepsItsGround)
{
    double start = 0, hingeElevation = 100;
    const auto slopeTarget = [&] {
        const StakeLine road = *StakeLine::ofPath({{{{1010, 2000}}, {{1110, 2000}}}}, start, 1);
        return StakeTarget::ofSlope(
            road, start + 40, {.hinge = {1050, 1995, hingeElevation}, .cutSlope = 2, .fillSlope = 2});
    };
    StakeTarget target = slopeTarget();
    target.renewed = [&] { return std::optional(slopeTarget()); };
    controller.start(target, {});
    QSignalSpy changed(&controller, &StakeoutController::changed);
    while (!controller.isNavigating() && changed.wait()) {
    }
    for (int step = 0; step < 8; ++step) // the same ground as in the next test
        moveTo({1050, 1995 - 0.3 * step, 103 - 0.09 * step});
    for (const double newStart : {0, 1000}) {
        start = newStart;
        controller.updateTarget();
        EXPECT_EQ(controller.target().station, start + 40);
        EXPECT_NEAR(controller.way().onLine.station, start + 40, 1e-6);
        EXPECT_NEAR(controller.way().aim.y, 1995 - 3.75, 1e-6) << "it has learnt the ground";
    }
    hingeElevation = 101;
    controller.updateTarget();
    EXPECT_EQ(controller.target().slope->hinge.z, 101);
}

TEST_F(Course, AnotherPoleOrSolutionDoesNotMoveTheCatchPoint)
{
    // At a distance d from the hinge, the ground (103 - 0.3 d) meets the cut slope (100 + 0.5 d) at d = 3.75.
    const StakeLine road = *StakeLine::ofPath({{{{1010, 2000}}, {{1110, 2000}}}}, 0, 1);
    controller.start(StakeTarget::ofSlope(road, 40, {.hinge = {1050, 1995, 100}, .cutSlope = 2, .fillSlope = 2}), {});
    QSignalSpy changed(&controller, &StakeoutController::changed);
    while (!controller.isNavigating() && changed.wait()) {
    }
    for (int step = 0; step < 40; ++step) {
        const double out = -3 + step * 0.3;
        Reading reading{.place = {1050, 1995 - out, 103 - 0.3 * out}};
        reading.isCoarse = step >= 10 && step < 20; // coarse heights are 0.8 m too high
        reading.place.z += reading.isCoarse ? 0.8 : 0;
        reading.shot = Shot{0, 90, 10, step < 30 ? 2.0 : 1.5}; // then the typed pole height is 0.5 m too low
        reading.place.z += step < 30 ? 0 : 0.5;
        rover.moveTo(reading);
        // ground and slope approach each other by 0.8 m in a metre
        const double off = reading.isCoarse ? 1 : step < 30 ? 0 : 0.5 / 0.8;
        if (step >= 4)
            EXPECT_NEAR(1995 - controller.way().aim.y, 3.75 + off, 1e-6) << step;
    }
}

} // namespace
