// Tests that all families except GeoCOM share, run for each model, and then those of single families.
#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "support/stationrig.h"
#include "text_stationfamilies.h"
#include "totalstation/plainfront.h"
#include "totalstation/protocols/protocol.h"
#include "units/unitcodes.h"
#include <gtest/gtest.h>

using namespace t2;
using Sim = SimulatedStation;

namespace {

constexpr double second = 1.0 / 3600;
constexpr double prismMm = -30;

/// The settings on the instrument's own keyboard.
struct Keyboard {
    bool isAwkward = false; // feet and gons
    bool hasLongWords = false;
};

QList<Keyboard> keyboardsOf(ModelId id)
{
    const Family family = findModel(id)->family;
    const QList<Keyboard> all{{}, {.isAwkward = true}, {.hasLongWords = true}, {true, true}};
    return family == Family::Gsi || family == Family::Gsi8 ? all : all.first(2);
}

struct Rig : StationRig {
    explicit Rig(ModelId id, int connection = CRadio::OwnLink) : StationRig(id, makeFront(GetModelName(id).toLatin1()))
    {
        station.GetProfile().Radio.SetConnection(connection);
        CTarget target{"Minus 30", {}, CTarget::Prism, CTarget::UserDefined, prismMm, CTarget::UserTarget};
        target.setConstantReference(CTarget::Absolute);
        station.targets().Add(target);
        useTarget("Minus 30");
    }
    Rig(ModelId id, Keyboard keyboard) : Rig(id)
    {
        station.setLengthUnit(keyboard.isAwkward ? unit::Foot : unit::Metre);
        sim.withFront<PlainFront>([&](PlainFront &front) {
            front.isInFeet = front.isInGons = keyboard.isAwkward;
            front.hasLongWords = keyboard.hasLongWords;
        });
    }
    /// Skips time until the request has ended; for requests that have to time out.
    T2Result skipTimeUntilDone(const Pending &pending)
    {
        waitUntil([&] { return clock.skip(400), pending.result->has_value(); });
        return wait(pending);
    }
    void expectShot(double circle, double zenith, double slope)
    {
        const T2Result result = measure();
        ASSERT_TRUE(result.isGood()) << result.message.toStdString() << sim.takeCommands().join(' ').toStdString();
        EXPECT_NEAR(difazm(result.shot.horizontal, circle), 0, 0.51 * second);
        EXPECT_NEAR(result.shot.zenith, zenith, 0.51 * second);
        EXPECT_NEAR(result.shot.slope, slope, 0.00051);
    }
    void expectTrueShot(double circle, double zenith, double slope)
    {
        sightPrism(circle, zenith, slope, prismMm);
        expectShot(circle, zenith, slope);
    }
};

QList<ModelId> models(const std::function<bool(const ModelRecord &)> &isWanted)
{
    QList<ModelId> ids;
    for (const ModelRecord &model : modelTable())
        if (model.family != Family::None && model.family != Family::GeoCom && isWanted(model))
            ids += model.id;
    return ids;
}

std::string nameOf(const testing::TestParamInfo<ModelId> &row)
{
    return GetModelName(row.param).removeIf([](QChar c) { return !c.isLetterOrNumber(); }).toStdString();
}

class EveryStation : public testing::TestWithParam<ModelId> { };
class EveryFamily : public testing::TestWithParam<ModelId> { };
class EveryRobot : public testing::TestWithParam<ModelId> { };

} // namespace

#define ASSERT_GOOD(request)                                                                                           \
    if (const T2Result ended = request; !ended.isGood())                                                               \
    FAIL() << ended.message.toStdString() << rig.sim.takeCommands().join(' ').toStdString()

INSTANTIATE_TEST_SUITE_P(
    , EveryStation, testing::ValuesIn(models([](const ModelRecord &m) { return !m.IsRangefinder(); })), nameOf);
INSTANTIATE_TEST_SUITE_P(, EveryFamily, testing::ValuesIn(models([](const ModelRecord &m) {
    return !m.IsRangefinder() && std::ranges::find(modelTable(), m.family, &ModelRecord::family)->id == m.id;
})),
    nameOf);
INSTANTIATE_TEST_SUITE_P(
    , EveryRobot, testing::ValuesIn(models([](const ModelRecord &m) { return m.CanSearch(); })), nameOf);

TEST_P(EveryStation, MeasuresTheWorldInEveryUnitWithTheConstantOnce)
{
    for (const Keyboard keyboard : keyboardsOf(GetParam())) {
        Rig rig(GetParam(), keyboard);
        ASSERT_GOOD(rig.connect());
        rig.expectTrueShot(123.456789, 87.654321, 100.1234);
        rig.expectTrueShot(359.99999, 271.5, 7.5);
        EXPECT_EQ(rig.notices, QStringList());
        if (rig.station.model().HasReflectorlessEDMMode()) {
            rig.useTarget("Default Reflectorless");
            rig.station.SetEDMMode(rig.station.model().family == Family::Rts ? 8 : rig.station.GetEDMModeIndex());
            rig.sim.change([](StationWorld &world) { world.sightWall(10, 95, 33.3); });
            rig.expectShot(10, 95, 33.3);
            rig.useTarget("Minus 30");
            rig.expectTrueShot(200, 90, 50);
        }
    }
}

TEST_P(EveryStation, TurnsSetsItsCircleAndTellsWhatItIs)
{
    for (const Keyboard keyboard : keyboardsOf(GetParam())) {
        Rig rig(GetParam(), keyboard);
        ASSERT_GOOD(rig.connect());
        const ModelRecord &model = rig.station.model();
        if (model.HasLevel()) {
            rig.sim.change(
                [](StationWorld &world) { std::tie(world.crossTilt, world.lengthTilt) = std::pair(0.01, -0.02); });
            ASSERT_GOOD(rig.run(&T2::ReadLevelOnce));
            EXPECT_NEAR(rig.station.GetLevelReading().crossTilt, 0.01, second);
            EXPECT_NEAR(rig.station.GetLevelReading().lengthTilt, -0.02, second);
        }
        if (model.CanSetHorizontalAngle()) {
            ASSERT_GOOD(rig.run(&T2::SetHorizontalAngle, 29.99999));
            EXPECT_NEAR(rig.sim.world().circle(), 30, second);
        }
        for (const auto &[circle, zenith] : {std::pair(-90.0, 80.25), {100.016, 275.5}}) {
            if (!model.IsMotorised())
                break;
            ASSERT_GOOD(rig.run(&T2::TurnToAngles, circle, zenith, true));
            EXPECT_NEAR(rig.sim.world().circle(), normang(circle), second);
            EXPECT_NEAR(rig.sim.world().zenith, zenith, second);
        }
        if (model.HasEGL()) {
            ASSERT_GOOD(rig.run(&T2::SetGuideLight, true));
        }
        if (model.HasInstrumentInfo()) {
            ASSERT_GOOD(rig.run(&T2::GetInstrumentInfo));
            EXPECT_FALSE(rig.station.infoText().isEmpty());
        }
        rig.expectTrueShot(45, 90, 20);
    }
}

TEST_P(EveryFamily, NoMishapGivesAWrongShotOrAFalseSuccess)
{
    Rig rig(GetParam());
    ASSERT_GOOD(rig.connect());
    rig.expectTrueShot(1, 90, 10);
    rig.sim.takeCommands();
    rig.expectTrueShot(2, 90, 10);
    int sight = 2;
    const auto shotIsTrueOrFails = [&] {
        ++sight;
        rig.sightPrism(sight, 90, 10 + sight, prismMm);
        const T2Result got = rig.skipTimeUntilDone(rig.begin(&T2::Measure, MeasureKind::AnglesAndDistance));
        return !got.isGood() || std::hypot(got.shot.horizontal - sight, got.shot.slope - 10 - sight) < 0.001;
    };
    for (const QByteArray &command : rig.sim.takeCommands()) {
        SCOPED_TRACE(command.toStdString());
        for (const auto fault : {Sim::Damage, Sim::Refuse, Sim::Hold}) {
            rig.sim.fail(command, fault);
            EXPECT_TRUE(shotIsTrueOrFails());
        }
        // The answer that was held back arrives while the next point is measured.
        QTimer::singleShot(10, &rig.station, [&] { rig.sim.release(); });
        EXPECT_TRUE(shotIsTrueOrFails());
        rig.sim.forgetFaults();
    }
    rig.sim.change([](StationWorld &world) { world.prisms.clear(); });
    EXPECT_FALSE(rig.skipTimeUntilDone(rig.begin(&T2::Measure, MeasureKind::AnglesAndDistance)).isGood());
    rig.clock.speedUpPauses(5); // longer pauses than before, because a simulator on a busy computer answers late
    rig.expectTrueShot(77, 90, 77);
    rig.sim.setSilent(true);
    EXPECT_FALSE(rig.skipTimeUntilDone(rig.begin(&T2::SetHorizontalAngle, 0.0)).isGood());
}

TEST_P(EveryRobot, SearchesLocksFollowsAndIsSteered)
{
    Rig rig(GetParam());
    rig.station.GetProfile().Search.Mode = SearchAroundTelescope;
    ASSERT_GOOD(rig.connect());
    rig.sightPrism(100, 88, 60, prismMm);
    rig.sim.change([](StationWorld &world) { world.turnTo(140, 90); });
    EXPECT_FALSE(rig.skipTimeUntilDone(rig.begin(&T2::SearchPrism, SearchKind::Search)).isGood());

    ASSERT_GOOD(rig.run(&T2::Joystick, Direction::Right, 1));
    ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.world().circle() < 139.9; }));
    ASSERT_GOOD(rig.run(&T2::Joystick, Direction::None, 0));
    EXPECT_EQ(rig.sim.world().azimuthPerSecond, 0);
    for (const double zenith : {90.0, 270.0}) { // in face 2 the circle runs the other way
        rig.sim.change([=](StationWorld &world) { world.turnTo(140, zenith); });
        ASSERT_GOOD(rig.run(&T2::Joystick, Direction::Up, 1));
        ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.world().zenith != zenith; }));
        EXPECT_EQ(rig.sim.world().zenith < zenith, zenith < 180) << zenith;
        ASSERT_GOOD(rig.run(&T2::Joystick, Direction::None, 0));
    }

    rig.sim.change([](StationWorld &world) { world.turnTo(110, 90); });
    ASSERT_GOOD(rig.run(&T2::SearchPrism, SearchKind::Search));
    rig.expectShot(100, 88, 60);
    if (!rig.station.model().HasContinuousMeasure())
        return;
    int tracking = 0;
    while (!rig.station.model().IsTrackingEDMMode(tracking))
        ++tracking;
    rig.station.setOriented(true);
    rig.station.SetEDMMode(tracking);
    ASSERT_GOOD(rig.run(&T2::SendEDMMode));
    rig.sim.change([](StationWorld &world) { world.prisms[0].centre = world.placeAt(105, 89, 65); });
    rig.expectShot(105, 89, 65);
    ASSERT_TRUE(rig.waitUntil([&] { return rig.station.liveShot().has_value(); }));
    EXPECT_NEAR(rig.station.liveShot()->slope, 65, 0.001);
    rig.sim.change([](StationWorld &world) { world.prisms[0].isVisible = false; });
    EXPECT_TRUE(rig.waitUntil([&] { return !rig.station.liveShot() && rig.station.state().lock != Lock::Locked; }));
}

TEST(Families, DistanceMetersSendTheirDistance)
{
    for (const ModelId id : models(&ModelRecord::IsRangefinder)) {
        Rig rig(id);
        ASSERT_GOOD(rig.connect());
        QList<double> readings;
        QObject::connect(&rig.station, &T2::distoRead, [&](const T2DistoReading &r) { readings += r.distanceMetres; });
        rig.sim.change([](StationWorld &world) { world.sightWall(0, 90, 12.345); });
        for (const bool isInFeet : {false, true}) {
            rig.sim.withFront<PlainFront>(
                [&](PlainFront &front) { front.isKeyPressed = true, front.isInFeet = isInFeet; });
            ASSERT_TRUE(rig.waitUntil([&] { return readings.size() > isInFeet; }));
            EXPECT_NEAR(readings.last(), 12.345, 0.0002);
        }
    }
}

TEST(Families, EveryRadioLinkCarriesASearchAndAShot)
{
    const struct {
        ModelId model;
        int connection;
        const char *sent;
    } rows[] = {{model::ApL1a, CRadio::ExternalModem, "SLC0C"}, {model::Robot5600, CRadio::ExternalModem, "AT$$C12\r"},
        {model::Robot5600, CRadio::OwnLink, "WX,67=12\x04"}, {model::Robotic, CRadio::FramedChannels, "\x02V31238\x03"},
        {model::Robotic, CRadio::RemoteControl, "\x02Kt93\x03"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.sent);
        Rig rig(row.model, row.connection);
        rig.station.GetProfile().Radio.SetChannel(12);
        rig.sightPrism(10, 90, 40, prismMm);
        ASSERT_GOOD(rig.connect());
        EXPECT_TRUE(rig.sim.takeCommands().contains(row.sent));
        ASSERT_GOOD(rig.run(&T2::TurnToAngles, 20.0, 90.0, true));
        EXPECT_NEAR(rig.run(&T2::Measure, MeasureKind::AnglesOnly).shot.horizontal, 20, second);
        ASSERT_GOOD(rig.run(&T2::SearchPrism, SearchKind::Search));
        rig.expectShot(10, 90, 40);
    }
}

TEST(Families, TheSearchByRemoteControlNeedsItsPort)
{
    Rig rig(model::Robotic);
    ASSERT_GOOD(rig.connect());
    EXPECT_EQ(rig.run(&T2::SearchPrism, SearchKind::Search).message, CLoadStr(text::T2SecondPortNeeded));
}

TEST(Families, AConstantThatWasNotZeroedIsToldOrFailsTheShot)
{
    Rig rig(model::TpsGsi);
    ASSERT_GOOD(rig.connect());
    rig.sightPrism(0, 90, 10, prismMm);
    for (const char *step : {"PUT/58", "SET/161", "SET/160"}) {
        rig.sim.fail(step, Sim::Refuse);
        EXPECT_FALSE(rig.measure().isGood()) << step;
    }
    Rig mute(model::Srx);
    mute.sim.fail("B", Sim::Ignore);
    EXPECT_TRUE(mute.connect().isGood());
    EXPECT_EQ(mute.notices, QStringList(CLoadStr(text::T2ConstantUnknown)));
}

TEST(Families, ALoopModeGivesFreshShotsAndItsStreamAnswersNoCommand)
{
    Rig rig(model::Rts350);
    ASSERT_GOOD(rig.connect());
    rig.station.setOriented(true);
    rig.station.SetEDMMode(3);
    rig.expectTrueShot(5, 91, 25);
    rig.sim.fail("/Dc", Sim::Ignore);
    EXPECT_FALSE(rig.skipTimeUntilDone(rig.begin(&T2::SetHorizontalAngle, 0.0)).isGood());
    rig.sim.change([](StationWorld &world) { world.prisms.clear(); });
    ASSERT_TRUE(rig.waitUntil([&] { return !rig.station.liveShot(); }));
    EXPECT_FALSE(rig.skipTimeUntilDone(rig.begin(&T2::Measure, MeasureKind::AnglesAndDistance)).isGood());
    rig.station.SetEDMMode(0);
    rig.expectTrueShot(6, 92, 26);
}

// No profile can choose these two models, so the tests change the model of a connected driver.
TEST(Families, TheModelsWithoutARecordGetTheirOwnCommands)
{
    const auto commandsOf = [](ModelId like, ModelId id, const std::function<void(Driver &)> &operation) {
        Sim sim(makeFront(GetModelName(like).toLatin1()));
        sim.change([](StationWorld &world) { world.sightPrism(0, 90, 10, 0); });
        InstrumentThread<Driver> thread;
        const DriverSetup setup{InstrumentClock(), [&](int) { return sim.name(); }, {}, {}};
        DriverListeners listeners;
        listeners.stateChanged = [](const DriverState &) {};
        thread.start(std::make_unique<Driver>(thread, setup, listeners), {&Driver::idle, &Driver::interrupt});
        std::optional<QByteArray> sent;
        const auto run = [&](Driver &driver) {
            driver.settings.profile.ModelId = like;
            driver.settings.profile.Ports[0].Port = 1;
            EXPECT_FALSE(driver.Connect());
            driver.record().id = id;
            sim.takeCommands();
            operation(driver);
            return sim.takeCommands().join();
        };
        thread.request(run, [&](int, const std::optional<QByteArray> &commands) { sent = commands; });
        StationRig::waitUntil([&] { return sent.has_value(); });
        return sent.value_or("");
    };
    const auto turn = [](Driver &driver) {
        driver.rotator.RequestStart(Direction::Left, 1);
        driver.rotator.Step(driver);
        driver.rotator.RequestStart(Direction::Up, 100);
        driver.rotator.Step(driver);
    };
    EXPECT_EQ(commandsOf(model::TpsGsi, model::Disto3D, turn),
        "GET/M/WI31\r\nPOSIT/R/0.011/0.000\r\nGET/M/WI31\r\nPOSIT/R/0.000/-45.000\r\n");
    const auto configure = [](Driver &driver) {
        T2EDMConfig config;
        config.words[T2EDMConfig::Refraction] = 2;
        config.words[T2EDMConfig::Plummet] = 7;
        EXPECT_FALSE(driver.protocol().SetEDMConfig(driver, config));
    };
    EXPECT_TRUE(commandsOf(0x100001, model::BasicW800, configure).startsWith("Setting1:0:2:1:2:0\n02215\n"));
}
