#include "job/jobstate.h"
#include "support/stationrig.h"
#include "totalstation/totalstationinstrument.h"
#include "units/unitcodes.h"
#include <gtest/gtest.h>

namespace {

struct AsInstrument : testing::Test, PointSource {
    void SetUp() override
    {
        job.units.SetDistanceUnits(unit::Metre);
        ASSERT_TRUE(rig.connect().isGood());
        rig.station.GetCurrentTarget(T2::Foresight)->SetHeight(2);
        rig.sightPrism(90, 90, 100);
    }
    std::optional<Pnt> pointRecord(const QString &) const override { return Pnt(1000, 2000, 100); }
    void setUpOnTheMark()
    {
        COrientate &orientation = job.orientation;
        orientation.setPoints(this);
        orientation.SetOccupiedPoint("1");
        orientation.backsightAzimuth = 45;
        orientation.backsightShot = {0, 90};
        orientation.instrumentHeight = 1.5;
        orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;
    }
    std::optional<Failure> waitFor(const std::function<void(CompletionHandler)> &begin)
    {
        std::optional<std::optional<Failure>> end;
        begin([&](const std::optional<Failure> &failure) { end.emplace(failure); });
        EXPECT_TRUE(rig.waitUntil([&] { return end.has_value(); }));
        return *end;
    }
    std::optional<Reading> measure(const Want &want)
    {
        std::optional<Reading> taken;
        const auto take = [&](const Reading &reading) { return taken = reading, true; };
        const bool hasFailed
            = waitFor([&](CompletionHandler ended) { instrument.measure(want, take, ended); }).has_value();
        EXPECT_NE(hasFailed, taken.has_value());
        return taken;
    }

    StationRig rig;
    JobState job;
    TotalStationInstrument instrument{rig.station, job};
};

} // namespace

TEST_F(AsInstrument, GivesLengthsInTheProjectsUnit)
{
    const struct {
        int unit;
        double slope, targetHeight;
    } rows[] = {{unit::Metre, 100, 2}, {unit::Foot, 328.0840, 6.5617}, {unit::UsFoot, 328.0833, 6.5617}};
    for (const auto &row : rows) {
        job.units.SetDistanceUnits(row.unit);
        const auto reading = measure({.quantity = Want::AnglesAndDistance});
        ASSERT_TRUE(reading);
        EXPECT_NEAR(reading->shot->slope, row.slope, 0.00005);
        EXPECT_NEAR(reading->shot->targetHeight, row.targetHeight, 0.00005);
        EXPECT_FALSE(isDefined(reading->place.x));
    }
}

TEST_F(AsInstrument, GivesAPlaceOnlyWithASetUpAndADistance)
{
    EXPECT_FALSE(measure({}));
    setUpOnTheMark();
    const PntXYZ place = measure({})->place;
    EXPECT_NEAR(place.x, 1070.7107, 0.00005);
    EXPECT_NEAR(place.y, 1929.2893, 0.00005);
    EXPECT_NEAR(place.z, 99.5, 0.00005);
    EXPECT_FALSE(isDefined(measure({.quantity = Want::AnglesOnly})->place.x));
}

TEST_F(AsInstrument, TheBacksightHasItsOwnTarget)
{
    const int prism360 = 3;
    rig.station.SetCurrentTarget(T2::Backsight, prism360);
    rig.station.GetCurrentTarget(T2::Backsight)->SetHeight(1.3);
    rig.sightPrism(0, 90, 50, StationWorld::prism360Mm);
    const Shot shot = *measure({.quantity = Want::AnglesAndDistance, .sight = Want::Backsight})->shot;
    EXPECT_NEAR(shot.slope, 50, 1e-6);
    EXPECT_EQ(shot.targetHeight, 1.3);
    EXPECT_EQ(job.instrument.target->name, "Leica 360 Prism");
    EXPECT_EQ(instrument.targetHeight(Want::Foresight), 2);
}

TEST_F(AsInstrument, ACancelledShotIsNotGivenToTheNextTaker)
{
    instrument.measure({.quantity = Want::AnglesAndDistance}, [](const Reading &) { return ADD_FAILURE(), true; });
    QByteArrayList sent;
    // Once the distance was requested, its result may be on the way to this thread.
    while (!(sent += rig.sim.takeCommands()).join().contains("2108"))
        std::this_thread::yield();
    instrument.cancel();
    rig.sightPrism(5, 90, 55);
    EXPECT_NEAR(measure({.quantity = Want::AnglesAndDistance})->shot->slope, 55, 1e-6);
}

TEST_F(AsInstrument, ATemporaryHeightHoldsForOneShotUnlessABacksightComesFirst)
{
    setUpOnTheMark();
    rig.sightPrism(90, 90, 100);
    rig.station.GetProfile().TargetHeightTemp = 2;
    rig.station.GetCurrentTarget(T2::Foresight)->SetHeight(1.6);
    rig.station.SetSight(T2::OtherSight);
    for (const double height : {2.0, 1.6})
        EXPECT_EQ(measure({})->shot->targetHeight, height);
    rig.station.SetSight(T2::OtherSight);
    instrument.prepareFor({.sight = Want::Backsight});
    EXPECT_EQ(measure({})->shot->targetHeight, 1.6);
}

TEST_F(AsInstrument, TurnsSetsTheCircleAndFollowsThePrism)
{
    rig.sightPrism(90, 85, 100);
    EXPECT_FALSE(waitFor([&](CompletionHandler ended) { instrument.turnTo(120, undefined, ended); }));
    EXPECT_NEAR(rig.sim.world().circle(), 120, 1e-4);
    EXPECT_NEAR(rig.sim.world().zenith, 85, 1e-4);
    rig.sim.fail("%R1Q,2113", SimulatedStation::Refuse);
    EXPECT_TRUE(waitFor([&](CompletionHandler ended) { instrument.setCircle(0, ended); }));

    setUpOnTheMark();
    rig.station.GetCurrentTarget(T2::Foresight)->SetEDMMode(4);
    instrument.prepareFor({});
    ASSERT_TRUE(rig.run(&T2::SearchPrism, t2::SearchKind::Search).isGood());
    std::optional<Reading> heard;
    QObject::connect(&instrument, &Instrument::liveChanged, [&] { heard = instrument.live(); });
    instrument.track(true);
    ASSERT_TRUE(rig.waitUntil([&] { return heard.has_value(); }));
    EXPECT_NEAR(heard->place.x, rig.sim.world().prisms[0].centre.east, 1e-6);
    EXPECT_NEAR(heard->place.z, rig.sim.world().prisms[0].centre.up - 2, 1e-6);
    CTarget &target = *rig.station.GetCurrentTarget(T2::Foresight);
    target.takeHeightOf(CTarget());
    EXPECT_FALSE(isDefined(instrument.live()->place.z)) << "nobody has said how high the prism is";
    target.SetHeight(2);
    rig.sim.change([](StationWorld &world) { world.prisms[0].isVisible = false; });
    EXPECT_TRUE(rig.waitUntil([&] { return !heard; }));
}

TEST_F(AsInstrument, TrackingThatIsWantedAgainWhileItStopsGoesOn)
{
    setUpOnTheMark();
    rig.station.GetCurrentTarget(T2::Foresight)->SetEDMMode(4);
    instrument.prepareFor({});
    ASSERT_TRUE(rig.run(&T2::SearchPrism, t2::SearchKind::Search).isGood());
    const auto isTracking = [this] { return rig.station.state().isTracking; };
    instrument.track(true);
    ASSERT_TRUE(rig.waitUntil(isTracking));
    rig.sim.fail("%R1Q,2008,2008:0", SimulatedStation::Hold, 2);
    for (const bool on : {false, true, false})
        instrument.track(on);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding() && isTracking(); })) << "the second stop is under way";
    instrument.track(true);
    rig.sim.release();
    EXPECT_TRUE(rig.run(&T2::SetLockMode, true).isGood());
    EXPECT_TRUE(isTracking());
}
