#include "foundation/text.h"
#include "support/stationrig.h"
#include "text_totalstation.h"
#include "totalstation/levelbubble.h"
#include <gmock/gmock.h>

using namespace t2;
using Sim = SimulatedStation;

namespace {

const ModelId geoComModels[] = {
    model::TpsRobot, model::Nova, model::IconRobot, model::FlexLine, model::IconBuilder, model::Zoom20, model::Zoom80};

void expectShot(const T2Result &result, double horizontal, double zenith, double slope)
{
    ASSERT_TRUE(result.isGood()) << result.message.toStdString();
    EXPECT_NEAR(result.shot.horizontal, horizontal, 1e-4);
    EXPECT_NEAR(result.shot.zenith, zenith, 1e-4);
    EXPECT_NEAR(result.shot.slope, slope, 1e-6);
}

void expectFailure(const T2Result &result, int text)
{
    EXPECT_FALSE(result.isGood());
    EXPECT_THAT(result.message.toStdString(), testing::HasSubstr(CLoadStr(text).toStdString()));
    EXPECT_FALSE(isDefined(result.shot.slope));
}

void addUserTarget(StationRig &rig, const QString &name, double constantMm)
{
    rig.station.targets().Add({name, "", CTarget::Prism, CTarget::UserDefined, constantMm, CTarget::UserTarget});
    rig.useTarget(name);
}

} // namespace

class EveryGeneration : public testing::TestWithParam<GeoComFront::Build> {
protected:
    bool knowsPrismNames() const { return GetParam().generation >= GeoComGeneration::Tps1200; }
    bool isOldest() const { return GetParam().generation == GeoComGeneration::Tps1000; }
};

INSTANTIATE_TEST_SUITE_P(, EveryGeneration,
    testing::Values(GeoComFront::Build{.name = "TCA1800", .generation = GeoComGeneration::Tps1000},
        GeoComFront::Build{.name = "TCRA1102", .generation = GeoComGeneration::Tps1100},
        GeoComFront::Build{.name = "TCRP1203", .generation = GeoComGeneration::Tps1200}, GeoComFront::Build{}),
    [](const auto &row) { return row.param.name.split(' ').first().toStdString(); });

TEST_P(EveryGeneration, MeasuresEveryTargetAndSetsItsCircleWithEveryModel)
{
    for (const ModelId id : geoComModels) {
        SCOPED_TRACE(GetModelName(id).toStdString());
        StationRig rig(id, StationRig::geoCom(id, GetParam()), Sim::Pty);
        ASSERT_TRUE(rig.connect().isGood());
        const bool isLeica = GetGeoComFamily(id) == GeoComFamily::Leica;
        rig.sightPrism(90, 90, 100);
        expectShot(rig.measure(), 90, 90, 100); // the make's round prism is the default
        rig.useTarget(isLeica ? "Leica 360 Prism" : "360 Prism");
        rig.sightPrism(90, 90, 100, StationWorld::prism360Mm);
        expectShot(rig.measure(), 90, 90, 100);
        rig.useTarget(isLeica ? "Leica Mini Zero" : "Mini Zero");
        rig.sightPrism(90, 90, 100);
        expectShot(rig.measure(), 90, 90, 100);
        if (!isOldest()) {
            rig.useTarget("Reflectorless");
            rig.sim.change([](StationWorld &world) { world.prisms = {}, world.sightWall(90, 90, 100); });
            expectShot(rig.measure(), 90, 90, 100);
        }
        EXPECT_EQ(rig.notices, QStringList());
        addUserTarget(rig, "Pole", -30);
        rig.station.GetCurrentTarget(T2::Foresight)->setConstantReference(CTarget::Absolute); // as other makes count
        rig.sightPrism(271.5, 265.25, 43.21, -30);
        expectShot(rig.measure(), 271.5, 265.25, 43.21);
        EXPECT_EQ(rig.notices.size(), knowsPrismNames());
        EXPECT_TRUE(rig.run(&T2::SetHorizontalAngle, 10.0).isGood());
        EXPECT_NEAR(rig.sim.world().circle(), 10, 1e-4);
    }
}

TEST_P(EveryGeneration, FindsItsPrismAndTellsWhatItIs)
{
    StationRig rig(model::TpsRobot, GetParam());
    ASSERT_TRUE(rig.connect().isGood());
    EXPECT_EQ(rig.station.model().GetEDMModeName(3), isOldest() ? "IR Tracking" : "IR Tape");
    for (const SearchMode mode : {SearchAroundTelescope, PowerSearchRight}) {
        if (!rig.station.model().SupportsSearchMode(mode))
            continue;
        rig.station.GetProfile().Search.Mode = mode;
        rig.sim.change([](StationWorld &world) { world.sightPrism(100, 90, 50), world.turnTo(105, 90); });
        ASSERT_TRUE(rig.run(&T2::SearchPrism, SearchKind::Search).isGood()) << mode;
        EXPECT_EQ(rig.station.state().lock, Lock::Locked);
        EXPECT_NEAR(rig.sim.world().circle(), 100, 1e-3);
    }
    ASSERT_TRUE(rig.run(&T2::SetGuideLight, true).isGood());
    ASSERT_TRUE(rig.run(&T2::GetInstrumentInfo).isGood());
    for (const QString &part : {QString(GetParam().name), QString(isOldest() ? "6.4 V" : "80 %")})
        EXPECT_TRUE(rig.station.infoText().contains(part)) << rig.station.infoText().toStdString();
}

TEST(Measuring, APrismThatTheInstrumentLacksIsDefinedOnceAndTold)
{
    StationRig rig(model::TpsRobot, {.unknownPrismTypes = {3}});
    ASSERT_TRUE(rig.connect().isGood());
    rig.useTarget("Leica 360 Prism");
    rig.sightPrism(10, 90, 50, StationWorld::prism360Mm);
    expectShot(rig.measure(), 10, 90, 50);
    expectShot(rig.measure(), 10, 90, 50);
    ASSERT_EQ(rig.notices.size(), 1);
    EXPECT_TRUE(rig.notices[0].contains("TV 360"));

    // The instrument already has a prism of this name, with another constant.
    rig.sim.withFront<GeoComFront>([](GeoComFront &front) { front.userPrisms["Pole"] = {0.01, 1}; });
    addUserTarget(rig, "Pole", 4.4);
    rig.sightPrism(10, 90, 50, -30);
    expectShot(rig.measure(), 10, 90, 50);
    EXPECT_TRUE(rig.notices.value(1).contains("10.0 mm"));

    // If the program selected the prism by its standard type, the instrument would use that type's constant from the
    // second shot on.
    rig.station.GetCurrentTarget(T2::Foresight)->SetPrismType(CTarget::Circular);
    expectShot(rig.measure(), 10, 90, 50);
}

TEST(Measuring, ANameWithALineEndSendsNoCommand)
{
    StationRig rig(model::FlexLine);
    ASSERT_TRUE(rig.connect().isGood());
    addUserTarget(rig, "x\r\n%R1Q,2113,2113:1\r\n", 0);
    rig.sim.takeCommands();
    expectFailure(rig.measure(), text::T2TargetNameForbidden);
    EXPECT_EQ(rig.sim.takeCommands(), QByteArrayList());
}

TEST(Measuring, ARefusedStepFailsWithItsMessageAndTheNextShotIsRight)
{
    const struct {
        const char *command;
        int text;
    } rows[] = {{"%R1Q,17032", text::T2PrismNotSet}, {"%R1Q,2020", text::T2EDMModeNotSet}};
    for (const auto &row : rows) {
        for (const ModelId id : {model::TpsRobot, model::Zoom20}) {
            SCOPED_TRACE(row.command);
            StationRig rig(id);
            ASSERT_TRUE(rig.connect().isGood());
            addUserTarget(rig, "Pole", 4.4);
            rig.sightPrism(90, 90, 100, -30);
            rig.sim.fail(row.command, Sim::Refuse);
            expectFailure(rig.measure(), row.text);
            expectShot(rig.measure(), 90, 90, 100);
        }
    }
}

TEST(Measuring, WhatTheInstrumentCannotMeasureIsNoShot)
{
    StationRig rig(model::TpsRobot, {.isReflectorless = false});
    ASSERT_TRUE(rig.connect().isGood());
    EXPECT_EQ(rig.measure().error->status, Status::NoDistance);
    rig.sightPrism(0, 90, 15000);
    expectFailure(rig.measure(), text::T2OutsideLimits);
    EXPECT_TRUE(rig.run(&T2::Measure, MeasureKind::AnglesOnly).isGood());

    rig.sightPrism(0, 90, 100);
    rig.sim.fail("%R1Q,2108", Sim::Replace, 1, "%R1P,3077,2108:0,0.0,1.5,100.0\r\n");
    EXPECT_EQ(rig.measure().message, GetReturnCodeText(model::TpsRobot, 3077));
    rig.sim.fail("%R1Q,2108", Sim::Split);
    expectShot(rig.measure(), 0, 90, 100);

    rig.useTarget("Reflectorless");
    expectFailure(rig.measure(), text::T2EDMModeMissing);
    rig.useTarget("Leica Round Prism");
    rig.sim.change([](StationWorld &world) { world.crossTilt = 0.3; });
    expectFailure(rig.measure(), text::T2CompensatorOut);
}

TEST(Measuring, ALateAnswerIsNeverTheNextPoints)
{
    for (const bool isCancelled : {false, true}) {
        StationRig rig(model::TpsRobot);
        ASSERT_TRUE(rig.connect().isGood());
        rig.sightPrism(10, 90, 11);
        rig.sim.fail("%R1Q,2108", Sim::Hold);
        const auto first = rig.begin(&T2::Measure, MeasureKind::AnglesAndDistance);
        ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
        isCancelled ? rig.station.Cancel(first.request) : rig.clock.skip(10001);
        EXPECT_EQ(rig.wait(first).error->status, isCancelled ? Status::Cancelled : Status::TimedOut);

        rig.sim.change([](StationWorld &world) { world.sightWall(20, 90, 22); });
        rig.sim.takeCommands();
        const auto second = rig.begin(&T2::ReadRunningMeasurement);
        QByteArrayList sent;
        ASSERT_TRUE(rig.waitUntil([&] { return !(sent += rig.sim.takeCommands()).isEmpty(); }));
        EXPECT_TRUE(sent[0].startsWith("%R1Q,0,")) << sent[0].constData();
        rig.sim.release();
        expectShot(rig.wait(second), 20, 90, 22);
    }
}

TEST(Measuring, LateAnglesAreNotTheNextSights)
{
    StationRig rig(model::FlexLine);
    ASSERT_TRUE(rig.connect().isGood());
    rig.sim.fail("%R1Q,2107", Sim::Hold);
    rig.sightPrism(10, 90, 11);
    const auto first = rig.begin(&T2::Measure, MeasureKind::AnglesOnly);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
    rig.station.Cancel(first.request);
    rig.wait(first);
    rig.sightPrism(20, 90, 22);
    rig.sim.takeCommands();
    const auto second = rig.begin(&T2::Measure, MeasureKind::AnglesOnly);
    ASSERT_TRUE(rig.waitUntil([&] { return !rig.sim.takeCommands().isEmpty(); }));
    rig.sim.release();
    EXPECT_NEAR(rig.wait(second).shot.horizontal, 20, 1e-9);
}

TEST(Measuring, ADamagedAnswerEndsInATimeOut)
{
    StationRig rig(model::TpsRobot);
    ASSERT_TRUE(rig.connect().isGood());
    rig.sightPrism(90, 90, 100);
    rig.station.GetProfile().EDMTimeOut = 1;
    rig.sim.fail("%R1Q,2108", Sim::Damage);
    expectFailure(rig.measure(), text::T2NoAnswer);
    rig.station.GetProfile().EDMTimeOut = -1;
    expectShot(rig.measure(), 90, 90, 100);
}

TEST(Measuring, TheCircleIsSetOrItsRefusalTold)
{
    StationRig rig(model::FlexLine);
    ASSERT_TRUE(rig.connect().isGood());
    EXPECT_TRUE(rig.run(&T2::SetHorizontalAngle, -90.0).isGood());
    EXPECT_NEAR(rig.sim.world().circle(), 270, 1e-4);
    rig.sightPrism(10, 90, 50);
    ASSERT_TRUE(rig.measure().isGood());
    rig.sim.change([](StationWorld &world) { world.setCircle(270); });
    for (const char *step : {"%R1Q,2008,2008:3,1", "%R1Q,2113"}) { // the distance is cleared first
        rig.sim.fail(step, Sim::Refuse);
        expectFailure(rig.run(&T2::SetHorizontalAngle, 10.0), text::T2CircleNotSet);
    }
    expectFailure(rig.run(&T2::SetHorizontalAngle, undefined), text::T2AngleMissing);
    EXPECT_NEAR(rig.sim.world().circle(), 270, 1e-4);
}

// The surveyor may set out a direction by the read-out, which must then show the current angles.
TEST(Measuring, TheReadoutLeavesTheLastShotWhenTheTelescopeTurns)
{
    StationRig rig;
    ASSERT_TRUE(rig.connect().isGood());
    rig.station.SetTrackReading(true);
    rig.sightPrism(60, 90, 50);
    ASSERT_TRUE(rig.measure().isGood());
    const auto turnAndPoll = [&rig](double horizontal, double zenith) {
        rig.sim.change([=](StationWorld &world) { world.turnTo(horizontal, zenith); });
        rig.sim.takeCommands();
        qsizetype polls = 0;
        EXPECT_TRUE(rig.waitUntil([&] {
            for (const QByteArray &command : rig.sim.takeCommands())
                polls += command.startsWith("%R1Q,2003");
            return polls > 2;
        }));
        return rig.station.displayedShot();
    };
    Shot shown = turnAndPoll(60.001, 90);
    EXPECT_NEAR(shown.horizontal, 60, 1e-4) << "what was measured, to its last digit";
    EXPECT_NEAR(shown.slope, 50, 1e-6);
    shown = turnAndPoll(60.01, 90);
    EXPECT_NEAR(shown.horizontal, 60.01, 1e-4);
    EXPECT_FALSE(isDefined(shown.slope)) << "the distance was to another place";
    shown = turnAndPoll(60.009, 95);
    EXPECT_NEAR(shown.horizontal, 60.009, 1e-4);
    EXPECT_NEAR(shown.zenith, 95, 1e-4);
}

TEST(Measuring, TheRunningMeasurementFollowsTheWallAndLeavesPrismShotsRight)
{
    StationRig rig(model::Nova);
    ASSERT_TRUE(rig.connect().isGood());
    rig.sim.change([](StationWorld &world) { world.sightWall(0, 90, 20), world.sightPrism(60, 90, 5); });
    ASSERT_TRUE(rig.run(&T2::SetMeasureRunning, true).isGood());
    EXPECT_TRUE(rig.waitUntil([&] { return std::abs(rig.station.displayedShot().slope - 40) < 1e-6; }));
    expectShot(rig.measure(), 60, 90, 5);
    EXPECT_FALSE(rig.station.state().isMeasureRunning);
}

TEST(Measuring, TheLevelShowsTheTiltsOfTheWorld)
{
    StationRig rig(model::TpsRobot);
    ASSERT_TRUE(rig.connect().isGood());
    CLevelBubbleLogic level;
    rig.sim.change([](StationWorld &world) { world.crossTilt = 0.01, world.lengthTilt = -0.00125; });
    ASSERT_TRUE(rig.run(&T2::ReadLevelOnce).isGood());
    EXPECT_FALSE(level.Update(rig.station));
    EXPECT_EQ(level.GetTiltTexts(), std::pair(u"0°00'36.0\""_qs, u"-0°00'04.5\""_qs));

    ASSERT_TRUE(rig.run(&T2::LevelMode, LevelKind::StartPolling).isGood());
    rig.sim.change([](StationWorld &world) { world.crossTilt = 0.3; });
    ASSERT_TRUE(rig.waitUntil([&] { return rig.station.GetLevelReading().status == Status::NotLevel; }));
    EXPECT_EQ(level.Update(rig.station)->text, CLoadStr(text::T2NotLevel));

    EXPECT_FALSE(rig.run(&T2::SetPlummetIntensity, 101).isGood());
    EXPECT_TRUE(rig.run(&T2::SetPlummetIntensity, 70).isGood());
    EXPECT_TRUE(rig.run(&T2::ReadPlummetIntensity).isGood());
    EXPECT_EQ(rig.station.state().plummetPercent, 70);
}
