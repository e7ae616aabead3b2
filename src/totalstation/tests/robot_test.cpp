#include "foundation/text.h"
#include "support/stationrig.h"
#include "text_totalstation.h"
#include <gtest/gtest.h>

using namespace t2;
using Sim = SimulatedStation;

namespace {

constexpr int trackingMode = 4;

struct Robot : testing::Test {
    void SetUp() override { ASSERT_TRUE(rig.connect().isGood()); }
    void putPrismAside(double circle, double slope = 80)
    {
        rig.sim.change([&](StationWorld &world) { world.prisms = {{world.placeAt(circle, 91, slope)}}; });
    }
    void showPrism(bool isVisible)
    {
        rig.sim.change([&](StationWorld &world) { world.prisms[0].isVisible = isVisible; });
    }
    bool comesLive(double circle, double slope)
    {
        return rig.waitUntil([&] {
            const auto shot = station.liveShot();
            return shot && std::abs(shot->horizontal - circle) < 1e-6 && std::abs(shot->slope - slope) < 1e-6;
        });
    }

    StationRig rig;
    T2 &station = rig.station;
};

} // namespace

TEST_F(Robot, APrismIsSearchedLockedLostAndFound)
{
    putPrismAside(130);
    station.setOriented(true);
    station.SetEDMMode(trackingMode);
    ASSERT_TRUE(rig.run(&T2::SendEDMMode).isGood());
    ASSERT_TRUE(rig.run(&T2::SearchPrism, SearchKind::Search).isGood());
    EXPECT_EQ(station.state().lock, Lock::Locked);
    EXPECT_TRUE(comesLive(130, 80));
    putPrismAside(131, 81);
    EXPECT_TRUE(comesLive(131, 81));

    showPrism(false);
    ASSERT_TRUE(rig.waitUntil([&] { return station.state().lock == Lock::Lost; }));
    EXPECT_FALSE(station.liveShot());
    EXPECT_FALSE(isDefined(station.displayedShot().slope));
    EXPECT_EQ(rig.measure().message, CLoadStr(text::T2PrismNotFound));

    putPrismAside(200, 50);
    EXPECT_NEAR(rig.measure().shot.slope, 50, 1e-6); // the measurement itself searches for the prism
    EXPECT_TRUE(comesLive(200, 50));

    // After a change of target there is no live shot until the instrument has the new constant.
    rig.useTarget("Leica 360 Prism");
    EXPECT_FALSE(station.liveShot());
    station.SetEDMMode(trackingMode);
    EXPECT_TRUE(comesLive(200, 50.0231));

    rig.sim.setSilent(true);
    rig.clock.speedUp(20);
    EXPECT_TRUE(rig.waitUntil([&] { return !station.liveShot(); }));
    EXPECT_TRUE(rig.waitUntil([&] { return !station.IsConnected(); }));
    rig.sim.setSilent(false);
    EXPECT_TRUE(comesLive(200, 50.0231));
    EXPECT_TRUE(station.IsConnected());
}

TEST_F(Robot, EachSearchModeLooksWhereItShould)
{
    const struct {
        SearchMode mode;
        double circle;
        bool isFound;
        double circleAfter;
    } rows[] = {{SearchAroundTelescope, 14, true, 14}, {SearchAroundTelescope, 16, false, 0},
        {PowerSearchLeft, 200, true, 200}, {PowerSearchWindow, 110, true, 110}, {PowerSearchWindow, 120, false, 0}};
    station.GetProfile().Search.CenterHorz = 100;
    station.GetProfile().EDMDistMin = -5;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.circle);
        ASSERT_TRUE(rig.run(&T2::TurnToAngles, 0.0, 90.0, true).isGood());
        putPrismAside(row.circle);
        station.GetProfile().Search.Mode = row.mode;
        EXPECT_EQ(rig.run(&T2::SearchPrism, SearchKind::LockFirst).isGood(), row.isFound);
        EXPECT_NEAR(rig.sim.world().circle(), row.circleAfter, 1e-3);
    }
    station.GetProfile().Search.Mode = PowerSearchRight;
    putPrismAside(100, 450); // out of reach of a power search, which then turns on by ten degrees
    EXPECT_FALSE(rig.run(&T2::SearchPrism, SearchKind::Search).isGood());
    EXPECT_NEAR(rig.sim.world().circle(), 350, 1e-3);
    station.GetProfile().Search.Mode = SearchByRemoteLight;
    EXPECT_EQ(rig.run(&T2::SearchPrism, SearchKind::Search).question(), Question::ChangeSearchSettings);
}

TEST_F(Robot, CancelEndsASearchOnTheInstrumentToo)
{
    rig.sim.fail("%R1Q,9051", Sim::Hold);
    const auto search = rig.begin(&T2::SearchPrism, SearchKind::Search);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
    station.Cancel(search.request);
    const T2Result result = rig.wait(search);
    EXPECT_TRUE(result.isCancelled());
    EXPECT_EQ(result.message, QString());
    EXPECT_TRUE(rig.waitUntil([&] { return !rig.sim.isHolding(); }));
    rig.sightPrism(5, 90, 30);
    EXPECT_NEAR(rig.measure().shot.slope, 30, 1e-6);
}

TEST_F(Robot, AShotFindsThePrismByRecognitionOrSearch)
{
    putPrismAside(1);
    EXPECT_FALSE(rig.measure().isGood());
    ASSERT_TRUE(rig.run(&T2::SetATR, true).isGood());
    EXPECT_NEAR(rig.measure().shot.horizontal, 1, 1e-6);
    ASSERT_TRUE(rig.run(&T2::SetATR, false).isGood());
    putPrismAside(77);
    station.GetProfile().Search.Auto = true;
    EXPECT_NEAR(rig.measure().shot.horizontal, 77, 1e-6);

    station.SetEDMMode(trackingMode); // without a set-up, this does not start tracking
    EXPECT_EQ(rig.measure().question(), Question::StartTracking);
}

TEST_F(Robot, TurnsAndIsSteeredAndStopsWhenDisconnected)
{
    ASSERT_TRUE(rig.run(&T2::TurnToAngles, -90.0, 80.0, false).isGood());
    ASSERT_TRUE(rig.run(&T2::TurnByAngles, 100.0, 5.0, false).isGood());
    EXPECT_NEAR(rig.sim.world().circle(), 10, 1e-4);
    EXPECT_NEAR(rig.sim.world().zenith, 85, 1e-4);
    ASSERT_TRUE(rig.run(&T2::TurnToAngles, 10.0, 275.0, false).isGood());
    ASSERT_TRUE(rig.run(&T2::Joystick, Direction::Up, 1).isGood());
    EXPECT_GT(rig.sim.world().zenithPerSecond, 0); // in face 2 the circle runs the other way
    ASSERT_TRUE(rig.run(&T2::Joystick, Direction::None, 0).isGood());
    ASSERT_TRUE(rig.run(&T2::TurnToAngles, 10.0, 85.0, false).isGood());
    rig.sim.fail("%R1Q,9027", Sim::Refuse);
    EXPECT_TRUE(rig.run(&T2::TurnToAngles, 0.0, 90.0, false).message.startsWith(CLoadStr(text::T2NotTurned)));

    ASSERT_TRUE(rig.run(&T2::Joystick, Direction::Up, 7).isGood());
    EXPECT_NEAR(rig.sim.world().zenithPerSecond, -45.26, 0.01); // 0.79 radians
    // Each stop is tried three times, so the first one fails, and that of Disconnect succeeds at its second try.
    for (const int nth : {1, 2, 3, 4})
        rig.sim.fail("%R1Q,6002", Sim::Refuse, nth);
    EXPECT_FALSE(rig.run(&T2::Joystick, Direction::None, 0).isGood());
    EXPECT_TRUE(station.state().isSteered);
    rig.run(&T2::Disconnect);
    EXPECT_EQ(rig.sim.world().zenithPerSecond, 0);
}

TEST_F(Robot, AStopReachesAnInstrumentThatStillOwesAnAnswer)
{
    rig.sim.fail("%R1Q,6001", Sim::Hold);
    const auto up = rig.begin(&T2::Joystick, Direction::Up, 2);
    const auto faster = rig.begin(&T2::Joystick, Direction::Up, 3);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
    rig.sim.takeCommands();
    const auto stop = rig.begin(&T2::Joystick, Direction::None, 0);
    EXPECT_TRUE(rig.waitUntil([&] { return rig.sim.takeCommands().join().contains("%R1Q,6002"); }));
    EXPECT_TRUE(rig.sim.isHolding());
    rig.sim.release();
    EXPECT_TRUE(rig.wait(stop).isGood());
    EXPECT_TRUE(rig.wait(up).isCancelled() && rig.wait(faster).isCancelled());
    EXPECT_EQ(rig.sim.world().zenithPerSecond, 0);
}

TEST_F(Robot, ACancelDoesNotWaitForASilentInstrument)
{
    bool hasBegun = false;
    QObject::connect(&station, &T2::progress, [&] { hasBegun = true; });
    rig.sim.setSilent(true);
    const auto level = rig.begin(&T2::ReadLevelOnce); // its final command must be sent even after a cancel
    ASSERT_TRUE(rig.waitUntil([&] { return hasBegun; }));
    station.Cancel(level.request);
    const qint64 cancelledMs = rig.clock.nowMs();
    EXPECT_TRUE(rig.wait(level).isCancelled());
    EXPECT_LT(rig.clock.nowMs() - cancelledMs, station.model().timeoutSeconds * 1000);
    rig.sim.setSilent(false);
    rig.sightPrism(5, 90, 30);
    EXPECT_NEAR(rig.measure().shot.slope, 30, 1e-6);
}

TEST_F(Robot, SwitchesItsLightsAndTellsWhatItIs)
{
    ASSERT_TRUE(station.SetEGLLevel(2));
    ASSERT_TRUE(rig.run(&T2::SetGuideLight, true).isGood());
    ASSERT_TRUE(rig.run(&T2::SetLaserPointer, true).isGood());
    rig.sim.fail("%R1Q,1004", Sim::Refuse);
    EXPECT_FALSE(rig.run(&T2::SetLaserPointer, false).isGood());
    EXPECT_TRUE(station.state().isLaserOn);
    const auto settings = rig.sim.withFront<GeoComFront>([](GeoComFront &front) { return front.settings; });
    EXPECT_EQ(settings.guideLight, 2);
    EXPECT_TRUE(settings.isLaserOn);

    ASSERT_TRUE(rig.run(&T2::GetInstrumentInfo).isGood());
    EXPECT_EQ(station.infoText().toStdString(),
        "Model          : TS15 P 1 R1000\nSerial number  : 1620345\nGeoCOM version : 1.50\nFirmware       : 5.60\n"
        "Battery        : 80 %\nRobotic licence: present");
}
