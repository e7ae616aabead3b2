// Tests robotic and other total stations in the real frame.
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "shell/keymap.h"
#include "standardstation.h"
#include "survey/setup/ui/setupmanager.h"
#include "totalstation/plainfront.h"
#include "totalstation/ui/level/t2leveldlg.h"
#include "totalstation/ui/robot/joystickdlg.h"
#include "totalstation/ui/robot/videooptdlg.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/lists/optiontree.h"

#include <QTest>

using namespace t2;

namespace {

struct Field {
    explicit Field(ModelId model = model::TpsRobot, ProjectKind trial = ProjectKind::Plain)
        : station(program, model, makeFront(GetModelName(model).toLatin1()))
    {
        if (trial == ProjectKind::Awkward)
            station.origin = {612345.678, 5661002.867, 1308};
        program.newProject("Yard", trial);
        station.connect();
    }
    /// Runs an action from the event loop, as a key does, so that the hand can continue while a dialog is open.
    SurveyorHand &later(std::function<void()> action)
    {
        return hand.then([this, action] { QTimer::singleShot(0, &hand, action); });
    }
    SurveyorHand &key(KeyId id)
    {
        hand.at({});
        return later([this, id] { EXPECT_TRUE(bench.keys.RunAction(id, 0, TopoMode)) << int(id); });
    }
    SurveyorHand &task(const QString &entry)
    {
        hand.at({});
        return later([this] { station.tools().ShowInstrumentMenu(); }).at("Total station tasks").tap(entry).at(entry);
    }
    SurveyorHand &scanMode()
    {
        return key(KeyId::MeasureMode).at("Set up and measure").tap("Point scanning").at("Point scanning");
    }
    SurveyorHand &world(const std::function<void(StationWorld &)> &change)
    {
        return hand.then([this, change] { station.sim.change(change); });
    }
    SurveyorHand &pointsAt(double circle, double zenith)
    {
        return hand.until("the turn", [=, this] {
            const StationWorld now = station.sim.world();
            return std::hypot(now.circle() - circle, now.zenith - zenith) < 0.001 && !station.station().isBusy();
        });
    }
    const DriverState &state() const { return station.station().state(); }
    int pointCount() const
    {
        int count = 0;
        while (bench.points.PointExists(QString::number(count + 1)))
            ++count;
        return count;
    }
    /// Waits until `count` points are stored. A single step of the hand has a short time limit, so several are used.
    void awaitPoints(int count)
    {
        for (int some = 5; some < count + 5; some += 5)
            hand.until(
                "points", [=, this] { return bench.points.PointExists(QString::number(std::min(some, count))); });
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    StandardStation station;
};

} // namespace

TEST(RobotInTheProgram, LosesItsPrismIsSteeredSearchesLocksAndFollows)
{
    Field f;
    f.station.setUp();
    f.station.station().GetProfile().Search.Mode = SearchAroundTelescope;
    f.station.sight(90, 90, 100);
    f.key(KeyId::PrismSearch).until("lock", [&] { return f.state().lock == Lock::Locked; });
    f.key(KeyId::PrismTracking).until("a live place", [&] { return f.station.station().liveShot().has_value(); });
    f.world([](StationWorld &world) { world.prisms[0].isVisible = false; });
    f.hand.until("the loss", [&] { return f.state().lock == Lock::Lost && !f.station.station().liveShot(); });
    f.world([](StationWorld &world) { world.prisms = {{world.placeAt(120, 90, 50)}}; });

    const auto turnsAt = [&](double radians) {
        f.hand.until("the speed",
            [&, radians] { return std::abs(f.station.sim.world().azimuthPerSecond / 57.29578 - radians) < 1e-4; });
    };
    f.key(KeyId::Joystick).at("Joystick").press(Qt::Key_Left).press(Qt::Key_Left);
    turnsAt(0.13);
    f.hand.press(Qt::Key_Up);
    turnsAt(0);
    f.hand.picture("joystick").tap("Left 1");
    turnsAt(0.06);
    f.hand.then([&] {
        for (const int nth : {1, 2, 3})
            f.station.sim.fail("%R1Q,6002", SimulatedStation::Refuse, nth);
    });
    f.hand.tap("Done")
        .at("Not stopped")
        .picture("joystick-not-stopped")
        .tap("Continue")
        .at("Joystick")
        .tap("Done")
        .at({});
    turnsAt(0);
    f.world([](StationWorld &world) { world.turnTo(110, 90); });

    f.key(KeyId::PrismSearch).until("lock", [&] { return f.state().lock == Lock::Locked; });
    f.world([](StationWorld &world) { world.prisms[0].centre = world.placeAt(90, 90, 100); });
    f.hand.until("following", [&] {
        const auto live = f.station.tools().instruments().instruments().current().live();
        return live && std::hypot(live->place.x - 1070.7107, live->place.y - 1929.2893, live->place.z - 99.5) < 0.001;
    });
    f.key(KeyId::LaserPointer).until("the laser", [&] { return f.state().isLaserOn; });
    f.key(KeyId::GuideLight).until("the light", [&] { return f.state().isGuideLightOn; });
    f.key(KeyId::TargetRecognition).until("recognition", [&] { return f.state().isAtrOn; });
    EXPECT_TRUE(f.program.run());
}

TEST(RobotInTheProgram, IsTurnedAndGetsItsSearchWindowInGons)
{
    Field f(model::Robot5600, ProjectKind::Awkward);
    f.task("Turn the telescope")
        .enter("Horizontal angle", "50")
        .enter("Vertical angle", "90")
        .picture("turn")
        .tap("Turn to");
    f.pointsAt(45, 81).tap("Change face");
    f.pointsAt(225, 279).tap("Quarter left");
    f.pointsAt(135, 279).enter("Vertical angle", "").tap("Turn by");
    f.pointsAt(180, 279).tap("Done");

    f.task("Prism search").select("Search", "In a fixed window").tap("Sight corners").at("Search window");
    f.world([](StationWorld &world) { world.turnTo(10, 80); }).tap("Continue").see("opposite corner");
    f.world([](StationWorld &world) { world.turnTo(350, 100); }).tap("Continue");
    f.hand.at("Prism search").picture("search-page").enter("Window height", "10").tap("Done").at({});
    f.later([&] { f.station.tools().showRadioPage(); }).at("Radio link").select("Channel", "7");
    f.hand.picture("radio-page").select("Link", "External radio modem").tap("Done").at({});
    f.hand.until("the end", [&] { return !f.state().isOpen; });
    ASSERT_TRUE(f.program.run());
    const CProfileT2 &profile = f.station.station().GetProfile();
    EXPECT_NEAR(profile.Search.RangeHorz, 20, 1e-4);
    EXPECT_NEAR(std::remainder(profile.Search.CenterHorz, 360), 0, 1e-4);
    EXPECT_NEAR(profile.Search.RangeVert, 9, 1e-9);
    EXPECT_EQ(std::pair(profile.Radio.GetChannel(), profile.Radio.GetConnection()), std::pair(7, 2));
}

TEST(RobotInTheProgram, ScansAWallAndKeepsThePointsOfACancelledScan)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        const bool isWhole = trial == ProjectKind::Plain && qEnvironmentVariableIsSet("QUILLMARK_LONG");
        Field f(trial == ProjectKind::Plain ? model::TpsRobot : model::Srx, trial);
        f.station.setUp();
        f.bench.coding.topo().SetSelectionMode(DrawLine); // the line must continue after the scan
        // The wall leans, so heights matter.
        f.station.sim.change([](StationWorld &world) { world.sightWall(15, 80, 20); });
        f.scanMode().see("1891").picture("scan");
        if (!isWhole)
            f.hand.enter("Step", trial == ProjectKind::Plain ? "10" : "11.11111111").see(": 28");
        const int count = isWhole ? 1891 : 28;
        const QString mode = trial == ProjectKind::Plain ? "RL Standard" : "RL Fine";
        f.hand.tap("Scan")
            .at("EDM mode")
            .tap(mode)
            .at("Point scanning")
            .see("without a prism")
            .picture("scan-question")
            .tap("Scan");
        f.awaitPoints(1 + count);
        f.hand.see(QString("Points visited: %1. Not stored: 0.").arg(count)).tap("Continue");

        f.hand.enter("Step", "0.5")
            .tap("Scan")
            .at("EDM mode")
            .tap(mode)
            .at("Point scanning")
            .see("without a prism")
            .tap("Scan");
        f.awaitPoints(count + 4);
        f.hand.then(
            [&] { QTest::mouseClick(f.bench.frame.findChild<CProgressWnd *>()->findChild<CBtn *>(), Qt::LeftButton); });
        f.hand.see("Stop the scan").tap("Stop").tap("Done").at({});
        ASSERT_TRUE(f.program.run());
        EXPECT_EQ(f.station.station().GetTargetHeight(), 2);
        EXPECT_EQ(f.bench.coding.figures().GetFigureCount(), 0);

        const int stored = f.pointCount();
        EXPECT_GE(stored, count + 4);
        f.program.reopenProject();
        ASSERT_EQ(f.pointCount(), stored);
        const StationWorld::Wall wall = f.station.sim.world().walls[0];
        const PntXYZ on = f.station.inProject({wall.point.east, wall.point.north, wall.point.up});
        const double scale = f.bench.job.scale.cogoCalc_getScaleFactor();
        for (int name = 2; name <= stored; ++name) {
            const Pnt p = *f.bench.points.pointRecord(QString::number(name));
            const double off = ((p.x - on.x) * wall.normal.east + (p.y - on.y) * wall.normal.north) / scale
                + (p.z - on.z) * wall.normal.up;
            ASSERT_NEAR(f.bench.units.toMetres(off), 0, 0.001) << name;
        }
    }
}

TEST(RobotInTheProgram, ATiltedScanIsAskedAboutOnce)
{
    Field f;
    f.station.setUp();
    f.station.station().GetProfile().CheckLevel = true;
    f.station.station().GetProfile().SetLevelTolerance(2);
    f.world([](StationWorld &world) {
        world.sightWall(15, 80, 20);
        world.crossTilt = 0.05;
    });
    f.scanMode().enter("Step", "30").tap("Scan").at("EDM mode").tap("RL Standard");
    f.hand.at("Point scanning").see("without a prism").tap("Scan").at("Total station").see("not level").tap("Measure");
    f.hand.at("Point scanning").see("Not stored: 0.").tap("Continue").at("Point scanning").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
}

TEST(RobotInTheProgram, ACancelledScanNeedNotWaitForTheInstrumentAndLosesNoPoint)
{
    Field f(model::TpsRobot);
    f.station.setUp();
    f.station.sim.change([](StationWorld &world) { world.sightWall(15, 80, 20); });
    f.scanMode().enter("Step", "30").see(": 6").tap("Scan").at("EDM mode").tap("RL Standard");
    f.hand.at("Point scanning").see("without a prism");
    f.hand.then([&] { f.station.sim.fail("%R1Q,9027", SimulatedStation::Hold, 2); }).tap("Scan");
    f.hand.until("the turn", [&] { return f.station.sim.isHolding(); }).then([&] {
        QTest::mouseClick(f.bench.frame.findChild<CProgressWnd *>()->findChild<CBtn *>(), Qt::LeftButton);
    });
    f.hand.see("Stop the scan").then([&] { f.station.sim.release(); }).tap("Continue");
    f.hand.see("Points visited: 6. Not stored: 0.").tap("Continue").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_EQ(f.pointCount(), 7);
}

TEST(RobotInTheProgram, AScanEndsWithItsInstrumentAndCountsWhatIsMissing)
{
    Field f(model::TpsRobot);
    f.station.setUp();
    f.station.sim.change([](StationWorld &world) { world.sightWall(15, 80, 20); });
    f.scanMode().enter("Step", "10").tap("Skip failed points").tap("Scan").at("EDM mode").tap("RL Standard");
    f.hand.at("Point scanning").see("without a prism").tap("Scan").at("*");
    f.awaitPoints(6);
    f.hand.then([&] { f.station.sim.pullLine(); }).at("Point scanning").see("Not stored: ").picture("scan-cut-off");
    f.hand.tap("Continue").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_GE(f.pointCount(), 6);
    EXPECT_LT(f.pointCount(), 29);
}

TEST(RobotInTheProgram, ScansBetweenSightedCornersAndTellsOfFailedPoints)
{
    Field f(model::TpsRobot, ProjectKind::Awkward);
    f.station.setUp();
    f.scanMode().enter("Step", "10").tap("Corners").see("lower left");
    f.world([](StationWorld &world) { world.turnTo(350.9, 94.6); }).tap("Continue").see("upper right");
    f.world([](StationWorld &world) { world.turnTo(9.1, 85.4); }).tap("Continue");
    f.hand.see("window: 6").picture("scan-corners").tap("Scan").at("EDM mode").tap("RL Standard");
    f.hand.at("Point scanning").see("without a prism").tap("Scan");
    f.hand.see("was not stored").picture("scan-failure").tap("Stop").tap("Scan").at("EDM mode").tap("RL Standard");
    f.hand.at("Point scanning").see("without a prism").tap("Scan");
    f.hand.see("was not stored").tap("Keep reporting").see("was not stored");
    f.world([](StationWorld &world) { world.sightWall(0, 90, 20); }).tap("Continue");
    f.hand.see("Points visited: 6. Not stored: 2.").tap("Continue").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    ASSERT_EQ(f.pointCount(), 5);
    const double circle = degToRad(-0.1), zenith = degToRad(94.6), level = 20 / std::cos(circle);
    const double azimuth = circle + degToRad(45);
    const PntXYZ wanted = f.station.inProject(
        {1000 + level * std::sin(azimuth), 2000 + level * std::cos(azimuth), 101.5 + level / std::tan(zenith)});
    const Pnt first = *f.bench.points.pointRecord("2");
    EXPECT_LT(std::hypot(first.x - wanted.x, first.y - wanted.y, first.z - wanted.z), 0.004);
}

TEST(RobotInTheProgram, SearchesAboutASightedCentre)
{
    Field f(model::TpsRobot, ProjectKind::Awkward);
    f.task("Prism search").select("Search", "Power search in a window").enter("Window width", "10");
    f.hand.enter("Window height", "10").tap("Sight centre").at("Search window");
    f.world([](StationWorld &world) { world.turnTo(358, 81); }).tap("Continue");
    f.hand.at("Prism search").tap("Done").at({});
    f.world([](StationWorld &world) {
        world.prisms = {{world.placeAt(1, 83, 50)}, {world.placeAt(180, 90, 50)}};
        world.turnTo(177, 90);
    });
    f.key(KeyId::PrismSearch).until("lock", [&] { return f.state().lock == Lock::Locked; });
    f.pointsAt(1, 83);
    ASSERT_TRUE(f.program.run());
    const T2SearchSettings &search = f.station.station().GetProfile().Search;
    EXPECT_NEAR(search.CenterHorz, 358, 1e-4);
    EXPECT_NEAR(search.RangeVert, 9, 1e-9);
}

TEST(RobotInTheProgram, TheInstrumentsOwnKeyMeasures)
{
    Field f(model::Srx, ProjectKind::Awkward);
    f.station.setUp();
    f.station.sim.change([](StationWorld &world) { world.sightPrism(90, 90, 100, 0); });
    f.hand.at({}).until("the bar", [&] { return f.station.manager().instruments().canMeasure(); });
    f.hand.then([&] { f.station.sim.withFront<PlainFront>([](PlainFront &front) { front.isKeyPressed = true; }); });
    f.hand.at("New point").tap("Store").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_LT(dist(*f.bench.points.pointRecord("2"), f.station.inProject({1070.7107, 1929.2893})), 0.01); // feet
}

TEST(RobotInTheProgram, TheLevelWithTheInstrumentsOwnSettingsSwitchesThePlummet)
{
    Field f(model::Rts350);
    f.hand.at({});
    f.later([&] { CT2LevelFOIFDlg(f.station.tools()).DoModal(); }).at("Level");
    f.hand.until("the settings", [&] { return f.bench.frame.pages().top()->findChild<CComboEx *>(); });
    f.hand.then([&] { f.station.sim.takeCommands(); }).select("Laser plummet", "Level 2");
    f.hand.until("the command", [&] { return f.state().edmConfig.words[T2EDMConfig::Plummet] == 2; });
    f.hand.picture("level-own-settings").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_TRUE(f.station.sim.takeCommands().contains("/Dn 1,2\r\n"));
}

TEST(RobotInTheProgram, OtherUnitsLeaveTheInstrumentsAtmosphereAlone)
{
    Field f(model::Rts350);
    const auto row = [&](const QString &label) {
        auto *tree = f.bench.frame.pages().top()->findChild<COptionTree *>();
        const auto &rows = tree->model().item(tree->model().index(0, 0))->children();
        return std::pair(tree, std::ranges::find(rows, label, &COptionTreeItem::GetLabelText)->get());
    };
    const auto set = [&](const QString &label, const QVariant &value) {
        f.hand.then([=] { row(label).first->model().enter(row(label).second, value); });
    };
    const auto shows = [&](const QString &label, const QString &text) {
        f.hand.until(label + ' ' + text, [=] { return row(label).second->valueText().startsWith(text); });
    };
    const auto air = [&] {
        return f.station.sim.withFront<PlainFront>(
            [](PlainFront &front) { return std::pair(front.temperature, front.pressure); });
    };
    f.task("Instrument settings");
    f.hand.until("the tree", [&] { return f.bench.frame.pages().top()->findChild<COptionTree *>(); });
    set("Temperature in", 1);
    set("Pressure in", 2);
    shows("Temperature", "68");
    shows("Pressure", "29.91");
    f.hand.picture("settings-tree").tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_EQ(air(), std::pair(20, 1013));
    EXPECT_FALSE(f.station.sim.takeCommands().join().contains("/De 0"));

    f.task("Instrument settings").until("the tree", [&] {
        return f.bench.frame.pages().top()->findChild<COptionTree *>();
    });
    set("Temperature", "86");
    f.hand.until("sending", [&] { return air().first == 30; });
    f.hand.until("the tree", [&] {
        return f.bench.frame.pages().top()->findChild<COptionTree *>()
            && row("Correction in ppm").second->valueText() == "10";
    });
    f.hand.tap("Done").at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_EQ(air(), std::pair(30, 1013));
}

TEST(RobotInTheProgram, AFieldFetchesTheDistanceMetersNextReading)
{
    Field f(model::Disto2D, ProjectKind::Awkward);
    f.station.sim.change([](StationWorld &world) { world.sightWall(0, 90, 100); });
    CXGDialog dialog;
    auto *field = addField<DistanceField>(*dialog.form(), "Distance", f.bench.units);
    dialog.ShowModeless();
    ASSERT_TRUE(field->modes() & CEditEx::FromInstrument);
    field->RunMode(CEditEx::FromInstrument);
    EXPECT_EQ(field->text(), "Disto...");
    f.station.sim.withFront<PlainFront>([](PlainFront &front) { front.isKeyPressed = true; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return field->value().has_value(); }, 60000));
    EXPECT_NEAR(*field->value(), 328.0833, 0.005);
    f.station.tools().Disconnect();
    EXPECT_FALSE(field->modes() & CEditEx::FromInstrument);
}

TEST(RobotInTheProgram, WhatNoMenuOffersWorksByItself)
{
    Field f;
    CBtnRotator button(f.station.station(), Direction::Down);
    const auto turnsAt = [&](double radians) {
        return QTest::qWaitFor(
            [&] { return std::abs(f.station.sim.world().zenithPerSecond / 57.29578 - radians) < 1e-4; }, 60000);
    };
    ASSERT_TRUE(f.program.run()); // a window that has just appeared takes no taps
    QTest::mousePress(&button, Qt::LeftButton);
    EXPECT_TRUE(turnsAt(0.06) && turnsAt(0.13));
    QTest::mouseRelease(&button, Qt::LeftButton);
    EXPECT_TRUE(turnsAt(0));

    CVideoOptDlg dialog;
    f.later([&] { dialog.DoModal(); })
        .at("Video Streaming Options")
        .select("Frames per second", "10")
        .picture("video")
        .tap("Use")
        .at({});
    ASSERT_TRUE(f.program.run());
    EXPECT_EQ(std::pair(dialog.options.frameRate, dialog.options.quality), std::pair(10, 15));
}
