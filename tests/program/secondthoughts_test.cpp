// Changing one's mind: a point is taken back, replaced, deleted or corrected while lines hang on it.
#include "finger.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "mapview/ndcview.h"
#include "project/cogohistory.h"
#include "setupfixture.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "uikit/ui/lists/gridview.h"

#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace {

struct SecondThoughts : SetupInTheProgram, testing::WithParamInterface<Trial> {
    SecondThoughts()
    {
        begin("Yard", GetParam());
        EXPECT_FALSE(bench.coding.codes().addToList("KERB"));
        bench.coding.topo().SetDescription("KERB");
        bench.coding.topo().SetSelectionMode(DrawLine);
        station.setUp();
    }
    static PntXYZ corner(int number) { return {1020.0 + 5 * number, 1990.0 + 7 * (number % 2), 99.5}; }
    /// Under its name, in place of what has it.
    void shootAs(const QString &name, const PntXYZ &metres)
    {
        shoot(metres);
        hand.enter("Name", name).tap("Store").at("New point").see("exists").tap("Replace").at({});
    }
    void shootCorners(int from, int to)
    {
        for (int number = from; number <= to; ++number) {
            shoot(corner(number));
            hand.tap("Store").at({});
        }
    }
    SurveyorHand &takeBack()
    {
        hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
        hand.then([this] { bench.keys.RunAction(KeyId::UndoLastPoint, 0, TopoMode); });
        return hand.at("Last stored point");
    }
    std::string lines() const
    {
        QStringList texts;
        for (const auto &figure : bench.coding.figures().figures()) {
            QStringList names;
            for (const PathVertex &vertex : figure->vertices)
                names << vertex.point.name;
            texts << names.join('-');
        }
        return texts.join(", ").toStdString();
    }
    void changeRecord(const char *start, const QString &wrong, const QString &right,
        const QString &told = QStringLiteral("backup"), const QString &alike = {})
    {
        hand.then([=, this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            grid->selectRow(grid->model()->match(grid->model()->index(0, 0), Qt::DisplayRole, start).value(0).row());
        });
        hand.tap("Edit").then([=, this] {
            for (auto *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
                if (field->isVisible())
                    field->setText(field->text().replace(wrong, right));
        });
        hand.tap("Apply");
        if (!alike.isEmpty())
            hand.tap(alike);
        hand.see(told).tap("Change");
    }
    /// In the records, from 1.5 to 1.7 m. `alike` answers whether another record with that height was wrong, too.
    void liftInstrument(const QString &told = QStringLiteral("backup"), const QString &alike = {})
    {
        const auto height = [this](double metres) {
            const double shown = bench.units.ConvertDistance(metres, unit::Metre, unit::Display);
            return "HI" + QString::number(shown, 'f', GetParam() == Trial::Plain ? 3 : 4);
        };
        hand.at({}).menu("Survey", "Raw data file").at("Raw data file");
        changeRecord("LS,HI", height(1.5), height(1.7), told, alike);
        hand.tap("Recompute").tap("Done").at("Menu").tap("Map");
    }
    enum class Night { Closed, LeftOn };
    void correctYesterdaysHeight(bool hasDistance, Night night);
};

TEST_P(SecondThoughts, APointThatReplacedAnotherLeavesTheLineAgain)
{
    program.addPoint("50", station.inProject({1050, 1950, 99}));
    shootCorners(3, 4);
    shootAs("50", corner(5));
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-50");
    takeBack().tap("Take back");
    shootCorners(5, 5);
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5");
    expectForGood({{"50", {1050, 1950, 99}}, {"5", corner(5)}}, 0.003);
    EXPECT_EQ(lines(), "3-4-5");
}

TEST_P(SecondThoughts, ACornerMeasuredAgainKeepsItsPlace)
{
    shootCorners(3, 6);
    shootAs("4", corner(9));
    shootCorners(7, 7);
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6-7");
    expectForGood({{"4", corner(9)}}, 0.003);
}

TEST_P(SecondThoughts, ATypedPointBendsALineOnlyWhenTheSurveyorKnows)
{
    shootCorners(3, 4);
    hand.menu("Survey", "Key in points").at("Key in points").enter("Name", "4").enter("Northing", "1 m");
    hand.enter("Easting", "1 m")
        .tap("Store")
        .at("Key in points")
        .see("run through the new point: KERB:1")
        .tap("Cancel");
    hand.tap("Cancel").tap("Drop").at("Menu").tap("Map").at({});
    shoot(corner(5));
    hand.enter("Name", "4").tap("Store").at("New point").see("exists").until("no other warning", [this] {
        const auto labels = bench.frame.pages().top()->findChildren<QLabel *>();
        return std::ranges::none_of(labels, [](const QLabel *label) { return label->text().contains("run through"); });
    });
    hand.tap("Replace").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4");
}

TEST_P(SecondThoughts, ALoopOpensWithItsLastCorner)
{
    shootCorners(3, 6);
    hand.at({}).tap("Current line").at("Lines").tap("Close loop").tap("Done").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6-3");
    takeBack().tap("Delete");
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5");
    shoot(corner(6));
    hand.tap("Store").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6");
}

TEST_P(SecondThoughts, WhatReturnsHasBeenCorrectedMeanwhile)
{
    shootCorners(3, 3);
    shootAs("3", corner(8));
    liftInstrument();
    takeBack().tap("Take back");
    ASSERT_TRUE(run());
    expectForGood({{"3", {corner(3).x, corner(3).y, corner(3).z + 0.2}}}, 0.003);
}

void SecondThoughts::correctYesterdaysHeight(bool hasDistance, Night night)
{
    const auto setUpAt = [=, this](double height) { // and type 1.5
        station.sim.change([=](StationWorld &world) { world.height = height; });
        measureBacksight(1, hasDistance);
        hand.tap("Accept");
    };
    setUpAt(1.7);
    shootCorners(3, 3);
    ASSERT_TRUE(run());
    if (night == Night::Closed) {
        program.reopenProject();
        station.connect();
    } else {
        bench.job.now = [] { return QDateTime::currentDateTime().addDays(1); };
    }
    setUpAt(1.5);
    shootCorners(4, 4);
    liftInstrument("backup", "Right there");
    ASSERT_TRUE(run());
    expectForGood({{"3", corner(3)}, {"4", corner(4)}}, 0.003);
}

TEST_P(SecondThoughts, TheNextMorningKeepsItsOwnInstrumentHeight) { correctYesterdaysHeight(true, Night::Closed); }

TEST_P(SecondThoughts, TheNextMorningIsKnownWithoutADistance) { correctYesterdaysHeight(false, Night::Closed); }

TEST_P(SecondThoughts, TheNextMorningIsKnownWhereTheProgramWasLeftOn) { correctYesterdaysHeight(false, Night::LeftOn); }

TEST_P(SecondThoughts, ACorrectionNamesWhatWasComputedFromThePoint)
{
    shootCorners(3, 4);
    hand.at({}).menu("Calculations", "Traverse and intersect").select("Method", "Two distances").enter("Point A", "1");
    hand.enter("Distance A", "30 m").enter("Point B", "3").enter("Distance B", "20 m").tap("Store");
    hand.at("*").tap("Solution 1").at("New point").enter("Name", "X").tap("Store").at({}).tap("Done");
    hand.at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    const PntXYZ middle{(corner(3).x + corner(4).x) / 2, (corner(3).y + corner(4).y) / 2, 0};
    bench.project.nextPointId().SetNextPointIdText("50");
    hand.tapMap(station.inProject(middle)).tap("Offset").select("Find", "Parallel line").enter("Offset", "1 m");
    hand.tap("Store").tap("Done").tap("Done").menu("Data", "Points").at("Points").row("1").tap("Edit").at("Edit point");
    hand.enter("Elevation", "99").tap("Store").see("stay where they are: 3, 4, X").tap("Cancel").at("Edit point");
    hand.tap("Cancel").at("Points").tap("Done").at("Menu").tap("Map").menu("Survey", "Raw data file");
    hand.at("Raw data file");
    changeRecord("SS,OP1,FP3", "SD", "SD1", "again: X, 50, 51");
    hand.tap("Recompute").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_P(SecondThoughts, WhatKeepsTheOldGroundSaysSo)
{
    shootCorners(3, 5);
    ASSERT_TRUE(run());
    const QString ground = "Point Database", file = program.projectFolder("Yard") + "/Monday.nvb";
    ProjectSurfaces &surfaces = *surfacesOf(bench);
    surfaces.setDisplay(ground, SurfaceQM::Edges);
    ASSERT_FALSE(surfaces.write(ground, file, "MONDAY"));
    ASSERT_FALSE(surfaces.AddSurfaceSet(file));
    surfaces.setDisplay("MONDAY", SurfaceQM::Edges);
    const auto compute = [&] {
        const auto report = surfaces.volumeReport({ground, "MONDAY"});
        return report.index() == 0 ? std::get<QString>(report).toStdString() : std::string();
    };
    compute();
    liftInstrument("Monday.nvb");
    ASSERT_TRUE(run());
    EXPECT_THAT(compute(), HasSubstr("without later corrections"));
    const QString history = readCogoHistory(bench.project.place());
    EXPECT_EQ(history.count("Results above that use them"), 1);
    EXPECT_FALSE(history.endsWith("they were before.\n"));

    Pnt moved = *bench.points.pointRecord("4");
    moved.z += 1;
    ASSERT_FALSE(bench.points.AddOrReplacePoint(
        {.record = moved, .origin = PointOrigin::asBefore(), .replace = true, .isMoveSettled = true}));
    QCoreApplication::processEvents();
    EXPECT_TRUE(readCogoHistory(bench.project.place()).endsWith("they were before.\n")) << "whoever moves a point";

    compute();
    ASSERT_FALSE(bench.points.RenamePoint("4", "old"));
    moved.x += 1;
    ASSERT_FALSE(bench.points.AddOrReplacePoint({.record = moved, .origin = PointOrigin::typed()}));
    hand.at("Moved points").tap("Continue");
    ASSERT_TRUE(run());
    EXPECT_TRUE(readCogoHistory(bench.project.place()).endsWith("they were before.\n")) << "whoever takes its name";
}

TEST_P(SecondThoughts, ADrawnArcFollowsItsStartAsAWhole)
{
    shootCorners(3, 3);
    hand.at({})
        .menu("Survey", "Draw lines")
        .select("Draw", "Arc")
        .enter("Start", "3")
        .enter("Direction", GetParam() == Trial::Bearings ? "N0E" : "0");
    hand.enter("Radius", "10 m").tap("Store").tap("Done").at("Menu").tap("Map").menu("Survey", "Raw data file");
    hand.at("Raw data file");
    changeRecord("SS,OP1,FP3", "SD", "SD1");
    hand.tap("Recompute").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    ASSERT_THAT(lines(), HasSubstr("3-4-5"));
    const PntXYZ start = *bench.points.pointRecord("3"), centre = *bench.points.pointRecord("4");
    const double radius
        = bench.units.ConvertDistance(10, unit::Metre, unit::Display) * bench.job.scale.cogoCalc_getScaleFactor();
    EXPECT_GT(dist(start, station.inProject(corner(3))), 50);
    EXPECT_NEAR(dist(start, centre), radius, 0.001);
    EXPECT_NEAR(dist(*bench.points.pointRecord("5"), centre), radius, 0.001);

    hand.at({}).menu("Survey", "Raw data file").at("Raw data file"); // the radius was mistyped
    changeRecord("OB,OP3,FP4", "SD", "SD1", "compute or measure them again: 5");
    hand.tap("Recompute").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
}

TEST_P(SecondThoughts, TheSetupDoesNotGoUnasked)
{
    measureBacksight(); // on the point that was stored last
    hand.tap("Accept");
    takeBack().see("is the backsight").picture("undo-backsight").tap("Keep").at({});
    ASSERT_TRUE(run());
    EXPECT_TRUE(station.manager().IsInstrumentOriented());
    takeBack().see("is the backsight").tap("Delete").at({});
    ASSERT_TRUE(run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
}

TEST_P(SecondThoughts, SeveralPointsGetAnotherCodeAtOnce)
{
    program.addPoint("50", station.inProject({1050, 1950, 99}));
    shootCorners(3, 5);
    hand.menu("Data", "Points").at("Points").tap("Several").row("3").row("4").row("50").picture("points-several");
    hand.tap("Code")
        .at("Code of 3 points")
        .type("WALL")
        .picture("points-code")
        .tap("Change 3")
        .see("WALL")
        .tap("Add it");
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    const auto codes = [this] {
        QStringList all;
        for (const char *name : {"3", "4", "5", "50"})
            all << bench.points.pointRecord(name).value_or(Pnt()).code;
        return all.join(' ').toStdString();
    };
    EXPECT_EQ(codes(), "WALL WALL KERB WALL");
    EXPECT_EQ(lines(), "3-4-5");
    hand.menu("Data", "Points").at("Points").tap("Several").row("4").row("5").tap("Code").at("Code of 2 points");
    hand.type("W").press(Qt::Key_Backspace).press(Qt::Key_Backspace).tap("Change 2"); // thought better of it
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(codes(), "WALL WALL KERB WALL");
    // They are measured points as before, and follow their station.
    liftInstrument();
    ASSERT_TRUE(run());
    const auto lifted = [](int number) { return PntXYZ{corner(number).x, corner(number).y, corner(number).z + 0.2}; };
    EXPECT_EQ(codes(), "WALL WALL KERB WALL");
    takeBack().see("3 points").tap("Take back");
    ASSERT_TRUE(run());
    EXPECT_EQ(codes(), "KERB KERB KERB ");
    expectForGood({{"3", lifted(3)}, {"4", lifted(4)}, {"5", lifted(5)}, {"50", {1050, 1950, 99}}}, 0.003);
    EXPECT_EQ(codes(), "KERB KERB KERB ");
    EXPECT_EQ(lines(), "3-4-5");
}

TEST_P(SecondThoughts, DeletedCornersAreGoneFromTheLine)
{
    shootCorners(3, 8);
    hand.at({}).menu("Data", "Points").at("Points").tap("Several").row("4").row("7").tap("Delete");
    hand.at("*").see("lose a corner").picture("delete-corners").tap("Delete").at("Points").tap("Done");
    hand.at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "5-6, 8") << "the line that was being measured goes on from 8";
    program.addPoint("7", station.inProject(corner(1)));
    program.reopenProject();
    EXPECT_EQ(lines(), "5-6, 8");
}

TEST_P(SecondThoughts, DeletedPointsComeBackWithTheirTime)
{
    const QString morning = "2026-05-04T07:30:00";
    const std::initializer_list<const char *> deleted{"4", "5", "7"};
    std::map<QString, Pnt> before;
    shootCorners(3, 8);
    hand.then([&] {
        for (const char *name : deleted)
            before[name] = *bench.points.pointRecord(name);
        EXPECT_FALSE(bench.points.EditPoints({"4", "5"}, [&](CgPointQM &point) { point.setTimeStamp(morning); }));
    });
    const auto remove
        = [this](const QString &name) { hand.at("Points").row(name).tap("Delete").at("*").tap("Delete").at("Points"); };
    hand.at({}).menu("Data", "Points");
    remove("5");
    hand.picture("deleted");
    Finger(program).touch("Undo");
    hand.until("the point", [this] { return bench.points.PointExists("5"); });
    remove("4");
    remove("7");
    hand.tap("Deleted").at("Deleted points").row("4").row("7").picture("deleted-points").tap("Bring back").at("Points");
    hand.tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    for (const char *name : {"4", "5"})
        EXPECT_EQ(bench.points.FindPoint(name)->getTimeStamp(), morning) << name;
    for (const char *name : deleted) // the records round, and the last digit on the screen would change
        EXPECT_TRUE(bench.points.pointRecord(name)->IsNear(before[name], 1e-6)) << name;
    expectForGood({{"4", corner(4)}, {"5", corner(5)}, {"7", corner(7)}, {"8", corner(8)}}, 0.003);
}

TEST_P(SecondThoughts, AStationComesBackWithoutItsSetup)
{
    shootCorners(3, 3);
    const QString station = bench.job.orientation.GetOccupiedPoint().value_or(Pnt()).name;
    hand.at({}).menu("Data", "Points").at("Points").row(station).tap("Delete").at("*").tap("Delete");
    hand.see("stands on").tap("Delete").at("Points").tap("Deleted").at("Deleted points").tap("Bring back").at("Points");
    hand.tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_TRUE(bench.points.PointExists(station));
    EXPECT_FALSE(bench.job.orientation.GetOccupiedPoint()) << "the instrument may have been moved";
}

TEST_P(SecondThoughts, WhatWasDeletedIsNotOfferedForTakingBack)
{
    shootCorners(3, 5);
    hand.at({}).menu("Data", "Points").at("Points").row("5").tap("Delete").at("*").tap("Delete").at("Points");
    hand.tap("Done").at("Menu").tap("Map").at({});
    takeBack().see("Point 4 was stored last").tap("Delete");
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3");
}

TEST_P(SecondThoughts, ASideShotThatWasStoredAsALegLeavesTheTraverse)
{
    const PntXYZ next{1080, 2060, 101};
    shoot(next);
    hand.tap("Traverse");
    shoot(corner(4));
    hand.tap("Traverse");
    takeBack().tap("Delete").at({}).then([=, this] {
        station.sim.change([=](StationWorld &world) {
            world.mark = {next.x, next.y, next.z};
            world.circleZero += 77;
        });
    });
    chooseMode("Set up").at("Set up").enter("Instrument height", "1.5 m").tap("Accept").at({}).then([this] {
        station.aimAt(station.inProject({1000, 2000, 100}));
    });
    hand.tap("Measure").at("Backsight summary").tap("Accept");
    shoot(corner(5));
    hand.enter("Name", "9").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.job.orientation.GetOccupiedPoint().value_or(Pnt()).name, "3");
    expectForGood({{"3", next}, {"9", corner(5)}}, 0.005);
}

TEST_P(SecondThoughts, SetsOutliveTheirPoint)
{
    const auto observe = [this](const QString &name, const PntXYZ &place) -> SurveyorHand & {
        hand.at("Multiple sets").enter("New target", name).tap("Add").tap("Observe").at({});
        hand.until("the bar", [this] { return instruments().canMeasure(); });
        return hand.then([=, this] { station.aimAt(station.inProject(place)); });
    };
    const auto store = [this](const QString &name) {
        hand.at("Multiple sets").row(name).tap("Review").at("Observations").tap("Accept");
        hand.at("New point").tap("Store").at("Multiple sets");
    };
    chooseMode("Multiple sets").at("Set-up for the sets").tap("Use it");
    observe("60", corner(5)).tap("Measure");
    store("60");
    observe("61", corner(6));
    takeBack().see("Point 60 was stored last").tap("Delete").at({}).tap("Measure");
    store("60");
    store("61");
    // A code that is taken back is none of their business: they are still stored.
    hand.then([this] {
        EXPECT_FALSE(changeCodes(bench.points, {"60", "61"}, "WALL"));
        bench.points.UndoLastPoint();
    });
    hand.at("Last stored point").tap("Take back").at("Multiple sets").tap("Done").at({});
    ASSERT_TRUE(run());
    expectForGood({{"60", corner(5)}, {"61", corner(6)}}, 0.003);
}

TEST_P(SecondThoughts, AStationThatIsMovedNamesTheShotsThatStay)
{
    shootCorners(3, 4);
    const auto openStation = [this] {
        hand.at("Points").tap("Edit").at("Edit point").enter("Elevation", "99").tap("Store");
        return &hand.at("*").see("stay where they are: 3, 4");
    };
    hand.at({}).menu("Data", "Points").at("Points").row("1");
    openStation()->picture("move-station").tap("Cancel").at("Edit point").tap("Cancel");
    openStation()->tap("Change").at("Points").tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_NEAR(bench.points.pointRecord("1")->z, 99, 1e-9);
    expectAt("3", corner(3), 0.003);
    QTest::qWait(500); // readings are shown at leisure
    EXPECT_FALSE(bench.map.HideDirectionArrow()) << "the last shot is no longer there";
}

TEST_P(SecondThoughts, WhatWasMeasuredFollowsAStationThatWasTypedWrongly)
{
    shootCorners(3, 4);
    ASSERT_TRUE(run());
    const double wrong = bench.points.pointRecord("1")->z,
                 metres = bench.units.ConvertDistance(wrong, unit::Display, unit::Metre);
    hand.at({}).menu("Data", "Points").at("Points").row("1").tap("Edit").at("Edit point");
    hand.enter("Elevation", QString::number(metres + 2, 'f', 4) + " m")
        .tap("Store")
        .at("*")
        .see("stay where they are: 3, 4")
        .tap("Correct all");
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({});
    shootCorners(5, 5); // the set-up holds
    ASSERT_TRUE(run());
    const auto lifted = [](int number, double by) {
        return PntXYZ{corner(number).x, corner(number).y, corner(number).z + by};
    };
    expectForGood({{"3", lifted(3, 2)}, {"4", lifted(4, 2)}, {"5", lifted(5, 2)}}, 0.003);

    // The office has a better elevation, too.
    const Pnt station = *bench.points.pointRecord("1");
    const bool isNorthFirst = bench.units.coordinateOrder == 1;
    QStringList fields{"1"};
    for (const double value : {isNorthFirst ? station.y : station.x, isNorthFirst ? station.x : station.y,
             station.z + bench.units.ConvertDistance(1, unit::Metre, unit::Display)})
        fields << QString::number(value, 'f', 6);
    const QString list = bench.project.place().folder + "control.csv";
    ASSERT_FALSE(writeWholeFile(list, fields.join(',').toUtf8()));
    hand.at({}).menu("Import and export", "Import points").at("Import points").tap("Choose a file");
    hand.at("Import points").then([&] { program.chooseFile(list); }).tap("Open");
    hand.at("Import points").tap("Replace points of the same name").tap("Import");
    hand.at("Import points").see("One point").tap("Continue").backToMap();
    ASSERT_TRUE(run());
    expectForGood({{"3", lifted(3, 3)}, {"4", lifted(4, 3)}, {"5", lifted(5, 3)}}, 0.003);
}

INSTANTIATE_TEST_SUITE_P(InAllProjects, SecondThoughts, testing::Values(Trial::Plain, Trial::Awkward, Trial::Bearings));

} // namespace
