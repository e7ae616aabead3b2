#include "gnssrover.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "shell/keymap.h"
#include "stakeoutfixture.h"
#include "standardstation.h"
#include "support/lostmedium.h"
#include "survey/control/rawedit.h"
#include "survey/localization/sitefit.h"
#include "survey/stakeout/ui/stakebar.h"
#include "text_job_ui.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/lists/gridview.h"

#include <QDir>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScopeGuard>

namespace {

TEST_F(StakeoutByFake, ATotalStationStakesAPointInBothProjects)
{
    settings.addToId = "1000";
    begin(InstrumentKind::TotalStation);
    hand.menu("Stake out", "Points").at("Stake points").picture("stake-point").tap("Stake");
    hand.at("Turn to 25").picture("stake-turn").tap("Continue");
    reads("Away 2.746! | Left 3.530! | Cut 0.300!").tap("Zoom").picture("stake-station");
    hand.select("Show", "Direction");
    reads("Direction 153°26'06\" | Distance 4.472! | Cut 0.300!").select("Show", "Towards, right").tap("Info");
    shows("Info", "Circle 60°04'07\"").picture("stake-info").tap("Done");
    hand.at({}).then([this] { fake->moveTo(std::nullopt); });
    reads("No position |  | Cut or fill").picture("stake-lost").until("Store is off", [this] {
        return !isOn("Store");
    });
    walk({1052.4, 1986.3, 99.8}).tap("Store");
    shows("Staked point", "Off by 0.500m").picture("stake-result").tap("Change");
    hand.at("New point").enter("Target height", "2.1").picture("stake-store").tap("Store");
    hand.at("Stake points").tap("Cancel");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.units.FormatAngle(fake->turns.at(0).horizontal), "60°04'07\"");
    EXPECT_EQ(
        report(StakeReportType::Deltas), "25,KERB,0.500,-0.200,1052.000,1986.000,99.500,1052.4000,1986.3000,99.7000\n");
    expectAfterReplay("1025", {1052.4, 1986.3, 99.7});
    EXPECT_EQ(bench.map.GetViewRotation(), 0);
    EXPECT_FALSE(fake->isTracking);

    begin(InstrumentKind::TotalStation, ProjectKind::Awkward);
    scene::Point middle;
    hand.at({}).then([&] { bench.frame.resize(800, 480); }).then([&] { middle = bench.map.GetCamera().target; });
    hand.press(Qt::Key_S).at("Stake points").tap("Stake").at("Turn to 25").tap("Continue");
    reads("Away 2.747! | Left 3.532! | Cut 0.300!").select("Show", "Direction");
    reads("Direction 370.4833\u202fgon | Distance 4.474! | Cut 0.300!").select("Show", "Towards, right");
    walk({1052, 1886, 99.5}).select("Show", "Direction");
    reads("Direction 200.0000\u202fgon | Distance 100.040! | On grade 0.000=");
    walk({1052, 1985.91, 99.39});
    reads("Direction 200.0000\u202fgon | Distance 0.090= | Fill 0.110!").tap("Stop").at({});
    ASSERT_TRUE(run());
    EXPECT_LT(length(bench.map.GetCamera().target - middle), bench.map.GetCamera().width / 20);
    EXPECT_NEAR(fake->turns.at(1).horizontal, fake->turns.at(0).horizontal, 1e-9);
}

TEST_F(StakeoutByFake, TheFirstPointIsTheNearestToTheLastShot)
{
    begin(InstrumentKind::TotalStation); // the instrument's position is nearer to 25
    fake->moveTo(std::nullopt);
    emit tools.instruments().measured({.place = {1061, 1986, 99}});
    settings.showPointLayout = false;
    hand.menu("Stake out", "Points").at("Turn to 26").tap("Cancel");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, AStakeThatIsTakenBackIsStakedAgain)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(InstrumentKind::GnssRover, trial);
        settings.showPointLayout = false;
        settings.useStakeList = trial == ProjectKind::Plain;
        ASSERT_TRUE(bench.coding.stakingList().AddPoints({"25", "26"}));
        hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
        walk({1052, 1986.3, 99.5}).tap("Measure").at("Staked point").tap("Store");
        hand.at({}).until("the next stake", [this] { return readout().contains("South 0.300"); }).tap("Stop");
        hand.at({}).then([this] {
            EXPECT_EQ(bench.points.FindPoint("25")->getRole(), EnumSurveyRoleType::stakedOut);
            EXPECT_TRUE(report(StakeReportType::Deltas).startsWith("25,"));
            bench.keys.RunAction(KeyId::UndoLastPoint, 0, TopoMode);
        });
        hand.at("Undo").tap("Delete").at({});
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.FindPoint("25")->getRole(), EnumSurveyRoleType::toStakeOut);
        EXPECT_EQ(report(StakeReportType::Deltas), "");
    }
}

TEST_F(StakeoutByFake, AStakeThatIsCorrectedInTheRecordsIsCorrectInTheReport)
{
    settings.addToId = "1000";
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(InstrumentKind::GnssRover, trial);
        settings.showPointLayout = false;
        hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
        walk({1052, 1986.3, 99.75}).tap("Measure").at("Staked point").tap("Store");
        hand.at({}).tap("Stop").menu("Survey", "Raw data file").at("Raw data file").then([this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            grid->selectRow(grid->model()->match(grid->model()->index(0, 0), Qt::DisplayRole, "GK,").value(0).row());
        });
        hand.tap("Edit").enter("Record", "GK,PN1025,N 1986.3000,E 1052.0000,EL99.5000,--").tap("Apply").tap("Change");
        hand.tap("Recompute").at("Raw data file").see("Stakes set out with wrong values: 1.").tap("Done");
        hand.at("Menu").tap("Map");
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.pointRecord("1025")->z, 99.5);
        EXPECT_EQ(report(StakeReportType::Deltas),
            "25,KERB,0.300,0.000,1052.000,1986.000,99.500,1052.0000,1986.3000,99.5000\n");
    }
}

TEST_F(StakeoutByFake, AStakeWithoutAPointFollowsThePolesHeight)
{
    settings.addToId = "1000";
    settings.showPointLayout = false;
    settings.roboticMode = false;
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(InstrumentKind::TotalStation, trial);
        hand.at({})
            .then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); })
            .at("Turn to 25")
            .tap("Continue");
        walk({1052.3, 1986, 99.5}).tap("Store").at("Staked point").tap("Results only");
        hand.at("Turn to 26").tap("Cancel").at({}).then([this] {
            bench.pointContext.run(text::DatabaseStake, {"25"});
        });
        hand.at("Turn to 25").tap("Continue");
        walk({1052.3, 1986, 99.5}).tap("Store").at("Staked point").tap("Store");
        hand.at("Turn to 26").tap("Cancel");
        ASSERT_TRUE(run());
        const QByteArray plan = "25,KERB,0.300,", design = ",1052.000,1986.000,99.500,1052.3000,1986.0000,";
        EXPECT_EQ(report(StakeReportType::Deltas), (plan + "0.000" + design + "99.5000\n").repeated(2));
        QStringList lines;
        ASSERT_FALSE(readRawLines(bench.points.raw(), lines));
        const qsizetype heights = lines.lastIndexOf(QRegularExpression("^LS,.*"));
        ASSERT_FALSE(
            bench.project.correct({.changed = {{heights, lines.value(heights).section(u',', 0, 1) + ",HR1.5"}}}));
        EXPECT_EQ(bench.project.recomputed().stakes.size(), 2);
        EXPECT_EQ(report(StakeReportType::Deltas), (plan + "-0.500" + design + "100.0000\n").repeated(2));
    }
}

TEST_F(StakeoutByFake, WalkingInSoundsOnceAndADeletedPointIsNotStored)
{
    begin(InstrumentKind::GnssRover);
    settings.referenceModeGnss = 4;
    settings.referencePoint = "1";
    settings.showPointLayout = false;
    struct Ears : KitServices {
        void PlaySoundEvent(int event) override { heard << event; }
        QList<int> heard;
    };
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    reads("Away 2.746! | Left 3.530! | Cut 0.300!").then([this] { bench.points.DeletePoint("1", false); });
    hand.then([this] { bench.map.SetFollowing(true); });
    reads("South 4.000! | East 2.000! | Cut 0.300!").tap("Zoom").picture("stake-far");
    ASSERT_TRUE(run());
    EXPECT_FALSE(bench.map.IsFollowing()) << "the next position would move the target out of the picture";
    EXPECT_EQ(settings.referenceModeGnss, 0);
    {
        const Ears ears;
        for (const double north : {0.5, 0.031, 0.030, 0.01, -0.02})
            moveTo({1052, 1986 + north, 99.5});
        EXPECT_EQ(ears.heard, QList<int>{5});
        moveTo({1052.025, 1986.025, 99.5});
        EXPECT_EQ(ears.heard, (QList<int>{5, 6}));
    }
    walk({1052.006, 1985.989, 99.504});
    reads("North 0.011= | West 0.006= | Cut 0.004=").tap("Zoom").picture("stake-on");
    hand.then([this] { bench.points.DeletePoint("25", false); });
    reads("No position |  | Cut or fill");
    ASSERT_TRUE(run());
    EXPECT_FALSE(tools.instruments().canMeasure());
    program.reopenProject();
    EXPECT_FALSE(bench.frame.isOpen(StakeMode));
}

TEST_F(StakeoutByFake, TheNextTargetAndThePoleAreInViewAfterAStakeWasMagnified)
{
    begin(InstrumentKind::GnssRover);
    settings.showPointLayout = false;
    const PntXYZ pole{1052.006, 1985.989, 99.504};
    const auto isSeen = [this](const PntXYZ &place) {
        const scene::View view = bench.map.view();
        return QRectF({}, view.size()).contains(view.toPixel(scenePoint(place)));
    };
    double usual = 0;
    hand.at({}).then([this] { bench.map.SetCamera(bench.map.GetCamera().zoomed(0.1)); });
    hand.then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    walk(pole);
    reads("North 0.011= | West 0.006= | Cut 0.004=").then([&] { usual = bench.map.GetCamera().width; }).tap("Zoom");
    hand.then([&] { EXPECT_LT(bench.map.GetCamera().width, 1); });
    hand.then([this] { bench.pointContext.run(text::DatabaseStake, {"26"}); });
    hand.until("the pole and the next target", [&] { return isSeen(pole) && isSeen({1062, 1986}); });
    hand.then([&] { EXPECT_LT(bench.map.GetCamera().width, 40) << "nobody wants to tap Zoom for each stake"; });
    walk({1062, 1986});
    reads("North 0.000= | East 0.000= | No design height").tap("Zoom").tap("Stop");
    hand.until("the tool's end", [this] { return !bench.frame.isOpen(StakeMode); });
    ASSERT_TRUE(run());
    EXPECT_NEAR(bench.map.GetCamera().width, usual, 0.001 * usual);
}

TEST_F(StakeoutByFake, TheMapAgreesWithTheReadoutHoweverItLies)
{
    begin(InstrumentKind::GnssRover);
    settings.referencePoint = "1";
    const struct {
        const char *system;
        double mapRotation;
        int reference;
        const char *readout;
        QPoint side; // where the target is on the screen, positive to the right and down
    } rows[] = {{"", 0, 0, "South 4.000! | East 2.000! | Cut 0.300!", {1, 1}},
        {"", 180, 0, "North 4.000! | West 2.000! | Cut 0.300!", {-1, -1}},
        {"", 0, 4, "Away 2.746! | Left 3.530! | Cut 0.300!", {-1, 1}},
        {"", 180, 4, "Away 2.746! | Left 3.530! | Cut 0.300!", {-1, 1}},
        {"HART94.LO29", 180, 0, "North 4.000! | West 2.000! | Cut 0.300!", {-1, -1}},
        {"HART94.LO29", 0, 0, "North 4.000! | West 2.000! | Cut 0.300!", {-1, -1}},
        {"UTM84-11N", 180, 0, "South 4.000! | East 2.000! | Cut 0.300!", {1, 1}}};
    for (const auto &row : rows) {
        hand.at({}).then([&] {
            if (*row.system)
                EXPECT_FALSE(bench.coordSys.ChangeProjectSystem({row.system, "Ellipsoidal", {}}));
            bench.settings->display.mapRotation = row.mapRotation;
            settings.referenceModeGnss = row.reference;
            bench.settings.save();
            bench.pointContext.run(text::DatabaseStake, {"25"});
        });
        hand.at("Stake points").tap("Stake");
        reads(row.readout).then([&] {
            const scene::View view = bench.map.view();
            const QPointF way = view.toPixel(scene::Point{1052, 1986, 0}) - view.toPixel(scene::Point{1050, 1990, 0});
            EXPECT_GT(way.x() * row.side.x(), 0) << row.system << row.readout << row.mapRotation;
            EXPECT_GT(way.y() * row.side.y(), 0) << row.system << row.readout << row.mapRotation;
        });
        hand.tap("Stop");
    }
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, ACoarsePositionStillLeadsToThePoint)
{
    begin(InstrumentKind::GnssRover);
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "25").tap("Stake");
    const std::pair<PntXYZ, QString> rows[]
        = {{{1050, 1990, 99.8}, "4.472\u202fm to go"}, {{1052, 1986, 99.5}, "Position too coarse"}};
    for (const auto &[place, words] : rows) {
        hand.at({}).then([this, place] { fake->moveTo({.place = place, .isCoarse = true}); });
        hand.until(words, [this, words] {
            const auto parts = bench.frame.toolbar(StakeMode)->findChildren<QWidget *>();
            return std::ranges::any_of(parts, [&](const QWidget *w) { return w->accessibleDescription() == words; });
        });
    }
    hand.tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, TheListIsFilledAndWorkedOff)
{
    begin(InstrumentKind::GnssRover);
    ASSERT_FALSE(
        bench.points.EditPoint("1", [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::controlPoint); }));
    hand.menu("Stake out", "Staking list").at("Staking list").tap("Add points").at("Add points").tap("Add");
    hand.at("Staking list").row("1").tap("Remove").tap("Remove");
    hand.at("Staking list").row("26").tap("Up").picture("stake-list").tap("Stake");
    reads("South 4.000! | East 12.000! | No design height");
    walk({1062, 1986, 99.8})
        .tap("Measure")
        .at("Staked point")
        .tap("Ask only outside the tolerance")
        .tap("Results only");
    hand.at("Stake points").enter("Offset direction", "90").enter("Offset distance", "1").tap("Stake");
    walk({1053, 1986, 99.5});
    reads("North 0.000= | East 0.000= | On grade 0.000=").tap("Measure");
    hand.menu("Stake out", "Points").at("Which point next?").picture("stake-list-end").tap("Choose point");
    hand.at("Staking list").tap("Map");
    hand.at({}).tap("List").at("Points").row("1").tap("Use").at({}).tap("Add 1");
    hand.at("Staking list").row("25").tap("Stake").at("Stake out").tap("Cancel");
    hand.at("Staking list").tap("Remove").at("Staking list").see("Remove the selected").tap("Remove");
    hand.at("Staking list").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.points.GetCount(), 3);
    EXPECT_EQ(bench.points.FindPoint("26")->getRole(), EnumSurveyRoleType::stakedOut);
    EXPECT_EQ(bench.coding.stakingList().GetStakeOrderOf("26"), 1);
    EXPECT_EQ(bench.coding.stakingList().entries().size(), 2u);
    EXPECT_EQ(report(StakeReportType::Points),
        "26,,,1986.000,1062.000,,0.000,0.000,,\n25,,0.000,1986.000,1053.000,99.500,0.000,0.000,KERB; 1.000m at 90°,\n");
}

TEST_F(StakeoutByFake, AnImportKeepsTheOrderOfItsFileAndTheSwitchOfTheList)
{
    begin(InstrumentKind::GnssRover);
    QFile file(program.projectFolder("Yard") + "/pegs.txt");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("P3,1980,1050,98,PEG\nP1,1970,1050,98,PEG\n");
    file.close();
    hand.menu("Import and export", "Import points").at("Import points").tap("Choose a file");
    hand.then([&] { program.chooseFile(file.fileName()); }).tap("Open").at("Import points");
    hand.select("Points are", "To stake out").tap("Import").backToMap();
    hand.menu("Stake out", "Staking list").at("Staking list").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_FALSE(settings.useStakeList);
    EXPECT_FALSE(settings.sortStakeListById);
    EXPECT_EQ(bench.coding.stakingList().GetStakeOrderOf("P3"), 1);
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "P1").tap("Stake");
    walk({1050, 1970, 98}).tap("Measure").at("Staked point").tap("Store").at("Stake points").tap("Cancel").backToMap();
    ASSERT_TRUE(run());
    // A corrected list does not change what is to be staked, unless the surveyor chooses a role.
    for (const auto &[chosen, role, line, told] :
        {std::tuple("Typed or imported", EnumSurveyRoleType::stakedOut, "P1,1970,1051,98,PEG\n", "already staked"),
            std::tuple("To stake out", EnumSurveyRoleType::toStakeOut, "P1,1970,1051,99,PEG\n", "to be staked again"),
            std::tuple(
                "Typed or imported", EnumSurveyRoleType::toStakeOut, "P1,1970,1052,99,PEG\n", "to be staked again"),
            std::tuple("Control point", EnumSurveyRoleType::controlPoint, "P1,1970,1053,99,PEG\n", "already staked")}) {
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(line);
        file.close();
        hand.menu("Import and export", "Import points").at("Import points").tap("Choose a file");
        hand.then([&] { program.chooseFile(file.fileName()); }).tap("Open").at("Import points");
        hand.tap("Replace points of the same name").select("Points are", chosen).tap("Import");
        hand.see(QStringLiteral("P1 by 1.000 m (%1)").arg(told)).tap("Continue").backToMap();
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.FindPoint("P1")->getRole(), role);
    }
}

TEST_F(StakeoutByFake, StakingEndsWithTheListUntilThatIsTurnedOff)
{
    begin(InstrumentKind::GnssRover);
    EXPECT_TRUE(bench.coding.stakingList().AddByName("25"));
    settings.useStakeList = true;
    hand.menu("Stake out", "Points").at("Stake points").tap("Go straight to the next point").tap("Stake");
    walk({1052, 1986, 99.5}).tap("Measure").at("Staked point").tap("Store");
    hand.menu("Stake out", "Points")
        .at("Which point next?")
        .tap("Turn Off 'Use Staking List' option.")
        .tap("Choose point");
    reads("North 0.000= | East 10.000! | No design height").tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_FALSE(settings.useStakeList);
}

TEST_F(StakeoutByFake, TheOrderOfTheListNeedsNoPosition)
{
    begin(InstrumentKind::GnssRover);
    EXPECT_TRUE(bench.coding.stakingList().AddPoints({"26", "25"}));
    settings.showPointLayout = false;
    settings.useStakeList = true;
    for (const auto &[nearest, way] : {std::pair(false, "North 0.000= | East 0.000= | No design height"),
             std::pair(true, "North 0.000= | West 10.000! | Cut 0.300!")}) {
        settings.findNextNearest = nearest;
        hand.at({}).then([this] { fake->moveTo(std::nullopt); }).menu("Stake out", "Points");
        walk({1062, 1986, 99.8});
        reads(way).tap("Stop").at("Menu").tap("Map");
        ASSERT_TRUE(run());
    }
}

TEST_F(StakeoutByFake, TheOffsetAlsoCountsForAPointOfTheList)
{
    begin(InstrumentKind::GnssRover);
    EXPECT_TRUE(bench.coding.stakingList().AddPoints({"25", "26"}));
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    hand.at("Stake points").enter("Offset direction", "90").enter("Offset distance", "1").tap("Staking list");
    hand.at("Staking list").row("26").tap("Stake").at("Stake points").tap("Stake");
    walk({1063, 1986, 99.8});
    reads("North 0.000= | East 0.000= | No design height").tap("Stop");
    hand.menu("Stake out", "Staking list").at("Staking list").row("25").tap("Stake").at("Stake points").tap("Stake");
    walk({1053, 1986, 99.5});
    reads("North 0.000= | East 0.000= | On grade 0.000=").tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, ThePointThatDiffersFromTheStationByCaseIsStaked)
{
    begin(InstrumentKind::TotalStation);
    program.addPoint("a", {1052, 1986, 99.5});
    EXPECT_TRUE(bench.coding.stakingList().AddByName("a"));
    EXPECT_FALSE(bench.points.RenamePoint("1", "A"));
    hand.menu("Stake out", "Staking list").at("Staking list").row("a").tap("Stake").at("Turn to a").tap("Continue");
    reads("Away 2.746! | Left 3.530! | Cut 0.300!").tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(Stakeout, WhoSetsUpLaterIsBackInTheList)
{
    StandardStation station(program);
    program.newProject("Yard");
    program.addPoint("25", {1052, 1986, 99.5});
    program.addPoint("26", {1062, 1986, 99.5});
    EXPECT_TRUE(bench.coding.stakingList().AddPoints({"25", "26"}));
    station.connect();
    hand.menu("Stake out", "Staking list").at("Staking list").row("26").tap("Stake").at("No set-up").tap("Later");
    hand.at("Staking list").tap("Stake").at("No set-up").tap("Set up").at("Set up").tap("Cancel");
    hand.at("Staking list").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, ASkippedPointIsOfferedAgainAtTheEndOfTheList)
{
    begin(InstrumentKind::GnssRover);
    EXPECT_TRUE(bench.coding.stakingList().AddPoints({"25", "26"}));
    settings.showPointLayout = false;
    settings.useStakeList = true;
    hand.menu("Stake out", "Points");
    reads("South 4.000! | East 2.000! | Cut 0.300!").tap("Skip");
    reads("South 4.000! | East 12.000! | No design height");
    walk({1062, 1986, 99.8}).tap("Measure").at("Staked point").tap("Store");
    reads("North 0.000= | West 10.000! | Cut 0.300!").tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, AStoppedStakeComesNeitherBeforeTheNearestPointNorBeforeTheList)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    begin(InstrumentKind::GnssRover);
    settings.showPointLayout = false;
    settings.findNextNearest = true;
    hand.menu("Stake out", "Points");
    reads("South 4.000! | East 2.000! | Cut 0.300!").tap("Stop").at("Menu").tap("Map");
    walk({1062, 1987, 99.8}).menu("Stake out", "Points");
    reads("South 1.000! | East 0.000= | No design height").tap("Stop").at("Menu").tap("Map").at({}).then([this] {
        EXPECT_TRUE(bench.coding.stakingList().AddByName("25"));
        settings.useStakeList = true;
    });
    hand.menu("Stake out", "Points");
    reads("South 1.000! | West 10.000! | Cut 0.300!").tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, AListedPointThatWasFoundAndMeasuredIsNotProposed)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    begin(InstrumentKind::GnssRover);
    hand.menu("Stake out", "Staking list").at("Staking list").tap("Add points").at("Add points").type("25-26");
    hand.tap("Add").at("Staking list").tap("Done").at("Menu").tap("Map");
    walk({1052.02, 1986.01, 99.5}).tap("Measure").at("New point").enter("Name", "25").tap("Store").tap("Replace");
    hand.menu("Stake out", "Staking list").at("Staking list").row("Measured").picture("staking-list-measured");
    hand.tap("Done").at("Menu").tap("Map").menu("Stake out", "Points").at("Stake points").tap("Use the staking list");
    for (const char *way : {"Nearest", "Next", "Previous"}) {
        hand.enter("Point", "25").tap(way).then([this, way] {
            EXPECT_EQ(bench.frame.pages().top()->findChild<PointField *>()->name(), "26") << way;
        });
    }
    hand.tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, AnotherPointIsChosenOnTheWay)
{
    begin(InstrumentKind::GnssRover);
    settings.showPointLayout = false; // so that no page offers the next point between two stakes
    const QString to25 = "South 4.000! | East 2.000! | Cut 0.300!",
                  to26 = "South 4.000! | East 12.000! | No design height";
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    reads(to25).tap("Staking…").at("Staking").tap("Skip");
    reads(to26).tap("Staking…").at("Staking").tap("Another point").at("Stake points").enter("Point", "25").tap("Stake");
    reads(to25).tap("Zoom to project").tapMap({1062, 1986});
    reads(to26).then([this] { settings.showPointLayout = true; }).tapMap({1052, 1986});
    hand.at("Stake points").tap("Stake");
    reads(to25).tap("Skip").at("Stake points").tap("Cancel");
    reads(to25).tap("Staking…").at("Staking").tap("Stop staking").at({});
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, ANameThatNoPointHasLeadsToANewPoint)
{
    begin(InstrumentKind::GnssRover);
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "P9").tap("New point").at("New point");
    hand.enter("Northing", "1986").enter("Easting", "1052").tap("Store").at("Stake points").tap("Stake");
    reads("South 4.000! | East 2.000! | No design height").tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    for (const char *point : {"1", "25", "26", "P9"})
        ASSERT_TRUE(bench.points.DeletePoint(point, false));
    hand.menu("Stake out", "Points").at("Stake points").tap("Next").tap("New point").at("New point").tap("Cancel");
    hand.at("Stake points").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, WhoWantsNoPagesIsOnlyAskedOutsideTheTolerance)
{
    begin(InstrumentKind::GnssRover);
    settings.addToId = "100";
    hand.menu("Stake out", "Points").at("Stake points").tap("Go straight to the next point").tap("Stake");
    reads("South 4.000! | East 2.000! | Cut 0.300!");
    walk({1052, 1986, 99.5}).tap("Measure").at("Staked point").tap("Ask only outside the tolerance").tap("Store");
    reads("North 0.000= | East 10.000! | No design height");
    walk({1062, 1986.01, 99.5}).tap("Measure").until("the next point", [this] {
        return ToolBar::of<CStakeBar>(bench).controller().target().design.name == "1";
    });
    walk({1000.04, 2000, 100}).tap("Measure").at("Staked point").tap("Again").at({}).tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_TRUE(bench.points.PointExists("125") && bench.points.PointExists("126"));
    EXPECT_FALSE(bench.points.PointExists("101"));
}

TEST_F(StakeoutByFake, TheNextNearestIsNoneThatWasStaked)
{
    begin(InstrumentKind::GnssRover);
    settings.findNextNearest = true;
    settings.addToId = "1000";
    const auto offers = [this](const QString &name) -> SurveyorHand & {
        return hand.at("Stake points").until("Point " + name, [this, name] {
            const auto fields = bench.frame.pages().top()->findChildren<QLineEdit *>();
            return std::ranges::any_of(
                fields, [&](const QLineEdit *f) { return f->accessibleName() == "Point" && f->text() == name; });
        });
    };
    const auto stake = [this](const PntXYZ &place) {
        hand.tap("Stake").at({}).until("the bar", [this] { return tools.instruments().canMeasure(); });
        walk(place).tap("Measure").at("Staked point").tap("Store");
    };
    hand.menu("Stake out", "Points");
    offers("25");
    stake({1052, 1986, 99.5});
    offers("26").then([this] { // the stake and its design point are still known under their new names
        EXPECT_FALSE(bench.points.RenamePoint("1025", "S"));
        EXPECT_FALSE(bench.points.RenamePoint("25", "A"));
    });
    stake({1062, 1986, 99.5});
    offers("1").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_F(StakeoutByFake, AStakeBesideItsPointFollowsIt)
{
    begin(InstrumentKind::GnssRover);
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); });
    hand.at("Stake points").enter("Offset direction", "90").enter("Offset distance", "1").tap("Stake");
    walk({1053, 1986, 99.5});
    reads("North 0.000= | East 0.000= | On grade 0.000=").tap("Staking…").at("Staking").tap("Another point");
    hand.at("Stake points").tap("Cancel").at({}).tap("Staking…").at("Staking").tap("Another point").at("Stake points");
    hand.until("the offset to be there", [this] {
        const auto fields = bench.frame.pages().top()->findChildren<QLineEdit *>();
        return std::ranges::any_of(fields,
            [](const QLineEdit *f) { return f->accessibleName() == "Offset distance" && f->text().startsWith("1.0"); });
    });
    hand.tap("Stake");
    reads("North 0.000= | East 0.000= | On grade 0.000=").then([this] { // the offset is not applied twice
        Pnt revised = *bench.points.pointRecord("25");
        revised.x += 2;
        revised.z += 0.1;
        EXPECT_FALSE(
            bench.points.AddOrReplacePoint({.record = revised, .origin = PointOrigin::correction(), .replace = true}));
    });
    reads("North 0.000= | East 2.000! | Fill 0.100!");
    hand.then([this] { bench.points.DeletePoint("25", false); });
    hand.until("the point to be gone", [this] { return !isOn("Measure"); }).tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(Stakeout, ASimulatedStationIsSetUpTurnedAndStakes)
{
    StandardStation station(program);
    program.newProject("Yard");
    program.addPoint("1", {1000, 2000, 100});
    program.addPoint("2", {1035.355339, 2035.355339, 100});
    program.addPoint("25", {1052, 1986, 99.5});
    program.addPoint("30", {1200, 1986, 99.5});
    station.measureExactly();
    station.connect();
    settings.roboticMode = false;
    settings.addToId = "1000";
    const auto readCircle = [&] {
        double circle = undefined;
        station.sim.change([&](StationWorld &world) { circle = world.circle(); });
        return bench.units.FormatAngle(circle);
    };
    const auto aimAt = [&](const PntXYZ &place) -> SurveyorHand & {
        const auto isIdle = [&] { return tools.instruments().canMeasure() && !station.station().isBusy(); };
        return hand.at({}).until("the bar", isIdle).then([&station, place] { station.aimAt(place); });
    };

    hand.menu("Stake out", "Points").at("No set-up").tap("Set up");
    hand.at("Set up").enter("Station point", "1").enter("Instrument height", "1.5").tap("Point");
    hand.enter("Backsight point", "2").tap("Accept");
    aimAt({1035.355339, 2035.355339, 100}).tap("Measure").at("Backsight summary").tap("Accept");
    hand.at("Stake points").enter("Point", "25").tap("Stake").at("Turn to 25").tap("Continue");
    hand.at({}).until("the turn", [&] { return (lastRead = readCircle()) == "60°04'07\""; });
    for (int again = 0; again < 2; ++again) {
        aimAt({1052, 1986, 99.5}).tap("Measure");
        hand.until("on the point", [this] { return (lastRead = readout()).count("0.000=") == 3; });
        hand.press(Qt::Key_Return).at("Staked point").tap("Cancel");
        aimAt({1050, 1990, 99.8}).tap("Measure");
        reads("Away 2.746! | Left 3.530! | Cut 0.300!");
    }
    aimAt({1052.4, 1986.3, 99.8}).picture("stake-simulator").tap("Store");
    shows("Staked point", "Off by 0.500m").tap("Store");

    hand.at("Stake points").enter("Point", "25").tap("Stake").at("Turn to 25").tap("Circle to 0");
    hand.see("Set the circle").tap("Circle to 0").tap("Continue");
    hand.at({}).until("the turn", [&] { return (lastRead = readCircle()) == "0°00'00\""; });
    aimAt({1050, 1990, 99.8}).tap("Measure");
    reads("Away 2.746! | Left 3.530! | Cut 0.300!").tap("Stop");
    ASSERT_TRUE(run());
    expectAfterReplay("1025", {1052.4, 1986.3, 99.8}, 0.001);
}

TEST_F(Stakeout, AReceiverStakesAPoint)
{
    const GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Field");
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const PntXYZ mark = tools.instruments().current().live()->place;
    program.addPoint("25", {mark.x + 2, mark.y - 4, mark.z - 0.3}, "KERB");
    program.addPoint("30", {mark.x + 200, mark.y, mark.z});
    settings.addToId = "1000";
    hand.menu("Stake out", "Points").at("Stake points").tap("Stake");
    reads("South 4.000! | East 2.000! | Cut, ell. height 0.300!").tap("Zoom").picture("stake-receiver").tap("Measure");
    hand.at("Measure").tap("Accept");
    shows("Staked point", "Cut, ell. height 0.300m").tap("Store");
    hand.at("Stake points").enter("Point", "1025").tap("Stake");
    hand.at({}).until(
        "on the point", [this] { return (lastRead = readout()).endsWith("On grade, ell. height 0.000="); });
    hand.tap("Stop").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_TRUE(report(StakeReportType::Deltas).startsWith("25,KERB,4.472,-0.300,"));
    EXPECT_TRUE(bench.points.positionOf(*bench.points.FindPoint("1025")));
    expectAfterReplay("1025", mark, 0.001);
}

TEST_F(Stakeout, AReceiverMeasuresAgainWhereThePoleStandsThen)
{
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Field");
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const Reading first = *tools.instruments().current().live();
    program.addPoint("25", {first.place.x, first.place.y + 1, first.place.z});
    settings.addToId = "1000";
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "25").tap("Stake").at({}).tap("Measure");
    hand.at("Measure").tap("Accept").at("Staked point").tap("Again").at({});
    rover.walkTo(first.gnss->latitude + 1 / 111250.0, first.gnss->longitude); // to a place one metre further north
    hand.tap("Measure").at("Measure").tap("Accept").at("Staked point");
    const QString card = program.projectFolder("Field");
    hand.then([&] {
        invalidateOpenFiles(card);
        ASSERT_TRUE(QDir().rename(card, card + "-out"));
    });
    hand.tap("Store").at("Point not stored").see("cannot be reached").tap("Continue").at("New point");
    hand.then([&] { ASSERT_TRUE(QDir().rename(card + "-out", card)); }).tap("Store");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(run());
    // Grid north differs a little from true north.
    expectAfterReplay("1025", {first.place.x, first.place.y + 1, first.place.z}, 0.03);
}

TEST_F(Stakeout, AStakeWithoutAPointFollowsALaterSiteFit)
{
    const GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Field");
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const PntXYZ mark = tools.instruments().current().live()->place;
    program.addPoint("25", {mark.x + 2, mark.y - 4, mark.z - 0.3}, "KERB");
    program.addPoint("30", {mark.x + 200, mark.y, mark.z});
    settings.addToId = "1000";
    hand.menu("Stake out", "Points");
    for (const char *answer : {"Results only", "Store"}) {
        hand.at("Stake points").enter("Point", "25").tap("Stake").at({}).tap("Measure").at("Measure").tap("Accept");
        hand.at("Staked point").tap(answer);
    }
    hand.at("Stake points").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    const auto expectRow = [this](double off, double height) {
        const QByteArrayList rows = report(StakeReportType::Deltas).trimmed().split('\n');
        EXPECT_EQ(rows.size(), 2);
        for (const QByteArray &row : rows) {
            EXPECT_NEAR(row.split(',').value(2).toDouble(), off, 0.0021) << row.constData();
            EXPECT_NEAR(row.split(',').value(3).toDouble(), height, 0.0021) << row.constData();
        }
    };
    expectRow(std::hypot(2, 4), -0.3);
    SiteFit fit(bench.project);
    fit.transformation().SetParameters({.shiftEast = -0.5, .heightShift = 0.2});
    ASSERT_FALSE(fit.recordParameters());
    expectRow(std::hypot(2, 4), -0.3); // unchanged until the fit is applied
    ASSERT_FALSE(fit.apply(bench.positions));
    expectRow(std::hypot(2.5, 4), -0.5);
}

TEST_F(Stakeout, ACoarsePositionIsNeverOnThePoint)
{
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Field");
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const PntXYZ mark = tools.instruments().current().live()->place;
    // A small offset, so that 0.000 always has the same direction.
    program.addPoint("25", {mark.x + 1e-4, mark.y + 1e-4, mark.z});
    hand.menu("Stake out", "Points").at("Stake points").tap("Stake");
    reads("North 0.000= | East 0.000= | On grade, ell. height 0.000=");
    hand.then([&] { rover.setCorrectionAge(90); });
    reads("North 0.000 | East 0.000 | On grade, ell. height 0.000").picture("stake-coarse");
    hand.then([&] { rover.setCorrectionAge(1); });
    reads("North 0.000= | East 0.000= | On grade, ell. height 0.000=").tap("Stop");
    ASSERT_TRUE(run());
}

TEST_F(Stakeout, AReceiverStakesInFeet)
{
    const GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Ranch", ProjectKind::Awkward);
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const PntXYZ mark = tools.instruments().current().live()->place;
    EXPECT_NEAR(mark.z, 1308 * 3937.0 / 1200, 0.005);
    program.addPoint("25", {mark.x + 20 * 0.9996, mark.y - 40 * 0.9996, mark.z - 0.3});
    program.addPoint("30", {mark.x + 2000, mark.y, mark.z});
    settings.addToId = "1000";
    hand.menu("Stake out", "Points").at("Stake points").tap("Stake");
    reads("South 40.000! | East 20.000! | Cut, ell. height 0.300!").tap("Measure").at("Measure").tap("Accept");
    hand.at("Staked point").tap("Store");
    hand.at("Stake points").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    expectAfterReplay("1025", mark, 0.003);
}

} // namespace
