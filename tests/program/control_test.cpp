#include "control/controlfixture.h"
#include "mapview/ndcview.h"
#include "project/cogohistory.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "shell/ui/subjects/projecttools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/forms/limitslist.h"

TEST_F(ControlFixture, AResectionFindsTheStationAndOrients)
{
    const PntXYZ east{1080, 1930, 103}, west{900, 1950, 97};
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        program.addPoint("3", station.inProject(east), "NAIL, old");
        program.addPoint("4", station.inProject(west));
        chooseMode("Resection").see("Enter the instrument's height").enter("Instrument height", "1.5 m");
        hand.then([this] { EXPECT_FALSE(instruments().canMeasure()); });
        hand.tap("Resection").at("Resection").tap("Help").at("Measuring a resection").tap("Back");
        hand.at("Resection").tap("Angles and distance").at({});
        for (const auto &[name, place] : {std::pair{"2", backsightMark}, {"3", east}, {"4", west}}) {
            hand.enter("Known point", name);
            measureAndRest(place, name[0] == '3' ? 1 : 2);
        }
        hand.see("Precision N").picture("resection").tap("Sights").at("Resection sights").picture("resection-sights");
        hand.tap("Done").at({}).tap("Accept").at("New point").enter("Name", "50").tap("Store");
        hand.at("Backsight summary").tap("Accept");
        storeStandardShot("51");
        ASSERT_TRUE(run());
        EXPECT_THAT(records(), HasSubstr("RS,PN3,CR"));
        EXPECT_THAT(readCogoHistory(bench.project.place()).toStdString(), HasSubstr("Station point: 50\n"));
        expectAfterReplay({{"50", {1000, 2000, 100}}, {"51", standardShot}, {"3", east}});
        expectStationFollows();
        EXPECT_EQ(bench.points.pointRecord("3")->code, "NAIL, old");
    }
}

// Point 3 lies 0.2 m lower than its coordinates say. That has the same effect as a prism that stood 0.2 m lower.
TEST_F(ControlFixture, AFreeStationFollowsThePrismHeightsOfItsSights)
{
    const PntXYZ east{1080, 1930, 103}, west{900, 1950, 97};
    begin("Yard");
    program.addPoint("3", {east.x, east.y, east.z + 0.2});
    program.addPoint("4", west);
    chooseMode("Resection").enter("Instrument height", "1.5 m");
    for (const auto &[name, place] : {std::pair{"2", backsightMark}, {"3", east}, {"4", west}}) {
        hand.enter("Known point", name);
        measureAndRest(place);
    }
    hand.tap("Sights").at("Resection sights").picture("resection-prism").tap("Prism " + worded(2));
    hand.at("Target height").enter("Target height", "1.8 m").tap("Use").at("Resection sights").see("Solved");
    hand.tap("Done").at({}).tap("Accept").at("New point").enter("Name", "50").tap("Store");
    hand.at("Backsight summary").tap("Accept");
    storeStandardShot("51");
    ASSERT_TRUE(run());
    expectAfterReplay({{"50", {1000, 2000, 100}}, {"51", standardShot}});
}

TEST_F(ControlFixture, PointsMayBeRenamedWhileTheyAreSighted)
{
    begin("Renamed", ProjectKind::Awkward);
    program.addPoint("3", station.inProject({1080, 1930, 103}));
    const auto rename = [this](const char *from, const char *to) {
        hand.at({}).then([=, this] { EXPECT_FALSE(bench.points.RenamePoint(from, to)); });
    };
    chooseMode("Resection").enter("Instrument height", "1.5 m").enter("Known point", "3");
    measureAndRest({1080, 1930, 103});
    hand.enter("Known point", "2");
    measureAndRest(backsightMark);
    rename("3", "K3");
    hand.tap("Accept").at("New point").enter("Name", "50").tap("Store").at("Backsight summary").tap("Accept");

    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets").enter("New target", "60");
    hand.tap("Add").tap("Observe");
    rename("50", "S50");
    measure(standardShot);
    hand.at("Multiple sets").tap("Review").at("Observations").tap("Accept").at("New point").tap("Store");
    hand.at("Multiple sets").tap("Done");

    chooseMode("Set up").at("Set up").tap("Accept");
    rename("K3", "N3");
    measure({1080, 1930, 103});
    hand.at("Backsight summary").tap("Accept");
    storeStandardShot("61");
    ASSERT_TRUE(run());
    expectAfterReplay({{"S50", {1000, 2000, 100}}, {"60", standardShot}, {"61", standardShot}});
    expectStationFollows();
}

TEST_F(ControlFixture, AMotorisedInstrumentTurnsThroughTheSets)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        chooseMode("Multiple sets").at("Multiple sets").enter("Station point", "1").enter("Instrument height", "1.5 m");
        hand.tap("Point").enter("Backsight point", "2").tap("Accept").at("Multiple sets");
        if (trial == ProjectKind::Plain)
            hand.tap("Turn to the target");
        const auto bothFaces = [this](const PntXYZ &place) {
            hand.tap("Observe");
            measure(place);
            hand.at("Multiple sets").tap("Observe").at({});
            hand.until("the bar", [this] { return instruments().canMeasure(); }).tap("Measure");
        };
        bothFaces(backsightMark);
        hand.at("Multiple sets").enter("New target", "60").tap("Add");
        bothFaces(standardShot);
        hand.at("Multiple sets")
            .picture("sets")
            .tap("Review")
            .at("Observations")
            .see("1 on face 1, 1 on face 2")
            .picture("sets-review");
        hand.tap("Accept").at("New point").tap("Store").at("Multiple sets").tap("Done");
        storeStandardShot("61");
        ASSERT_TRUE(run());
        EXPECT_THAT(records(), testing::ContainsRegex("RB,OP1,BP2.*RB,OP1,BP2.*RF,OP1,FP60.*RF,OP1,FP60.*SS,OP1,FP60"));
        expectAfterReplay({{"60", standardShot}, {"61", standardShot}});
    }
}

// Measured on one face only, the backsight is 7 mm too high. What is corrected in the set-up must reach the sets.
TEST_F(ControlFixture, SetsOnBothFacesBelongToASetUpMadeOnOne)
{
    begin("Index");
    station.sim.change([](StationWorld &world) { world.misadjustment.indexSeconds = 28; });
    measureBacksight();
    hand.tap("Accept");
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets").row("2").tap("Observe");
    measure(backsightMark, 2);
    hand.at("Multiple sets").enter("New target", "60").tap("Add");
    for (const int face : {1, 2}) {
        hand.at("Multiple sets").row("60").tap("Observe");
        measure(standardShot, face);
    }
    hand.at("Multiple sets").row("60").tap("Review").at("Observations").tap("Accept").at("New point").tap("Store");
    hand.at("Multiple sets").tap("Done");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::ContainsRegex("--QM:SameSetup.*RB,OP1,BP2.*SS,OP1,FP60"));
    expectAfterReplay({{"60", standardShot}});
}

TEST_F(ControlFixture, ARoomIsOccupiedFromNorthAndFromSouth)
{
    const struct {
        const char *name;
        ProjectKind kind;
        const char *system;
        double east; // where eastings grow to
    } trials[] = {{"Plain", ProjectKind::Plain, "", 1}, {"Awkward", ProjectKind::Awkward, "", 1},
        {"Cape", ProjectKind::Plain, "HART94.LO29", -1}};
    for (const auto &[name, kind, system, east] : trials) {
        SCOPED_TRACE(name);
        begin(name, kind);
        if (*system)
            ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({system, "Ellipsoidal", {}}));
        chooseMode("Set up from a corner")
            .at("Set up from a corner")
            .enter("Instrument height", "1.5 m")
            .enter("Origin easting", "100");
        hand.enter("Origin northing", "500")
            .enter("Origin elevation", "10")
            .select("Baseline runs", "East")
            .tap("Observe");
        measureAndRest({990, 2005, 101}, 2);
        measure({1020, 2005, 100});
        hand.at("Set up from a corner").picture("room").tap("Accept").at("Station in the room").enter("Name", "50");
        hand.tap("Store");
        storeStandardShot("51");
        ASSERT_TRUE(run());
        for (int pass = 0; pass < 2; ++pass) {
            expectLocal("50", {100, 500, 10}, {10 * east, -5 * east, -1});
            expectLocal("51", {100, 500, 10}, {80.7107 * east, -75.7107 * east, -1.5});
            ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }
}

TEST_F(ControlFixture, AReferenceLineGivesTheTrueStationFromEitherSide)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        const bool isPlain = trial == ProjectKind::Plain;
        const double side = isPlain ? 15 : -15;
        begin(isPlain ? "Plain" : "Awkward", trial);
        bench.project.nextPointId().SetNextPointIdText("50");
        chooseMode("Reference line").at("Reference line").enter("Direction", isPlain ? "0" : "200");
        hand.enter("First point to A", "10 m").enter("A to B", "20 m").enter("B to second point", "30 m");
        hand.tap("First point").at({}).then([this] { EXPECT_EQ(barsFor(bench.frame.situation()).tool, 0); });
        measure({1000 + side, 1980, 101});
        hand.at("Reference line").tap("Second point");
        measure({1000 + side, 2040.02, 102}, 2);
        hand.at("Reference line")
            .enter("Instrument height", "1.5 m")
            .see("Error: -0.0")
            .picture("reference-line")
            .tap("Map");
        hand.at({}).picture("reference-map").press(Qt::Key_Escape).at("Reference line").tap("Accept");
        storeStandardShot("70");
        ASSERT_TRUE(run());
        EXPECT_EQ(barsFor(bench.frame.situation()).tool, TopoMode);
        for (int pass = 0; pass < 2; ++pass) {
            expectLocal("50", {5000, 5000, 100}, {-side, 20, -1});
            expectLocal("53", {5000, 5000, 100}, {0, 30, 0});
            expectLocal("54", {5000, 5000, 100}, {0, 60.02, 1});
            expectLocal("70", {5000, 5000, 100}, {70.7107 - side, -50.7107, -1.5});
            ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }
}

TEST_F(ControlFixture, TheCompassRuleClosesALoopAndTakesSideShotsAlong)
{
    begin("Loop");
    leg("1", {}, "11", 180, 100.02);
    leg("11", "1", "12", 270, 200.03);
    store("20", {0, 90, 50}, false);
    leg("12", "11", "13", 270, 99.99);
    leg("13", "12", "14", 270, 199.99);
    hand.menu("Survey", "Traverse").at("Traverse");
    hand.see("First station: 1\nLast station: 13\nLast foresight: 14");
    hand.select("Closes on", "Foresight point").enter("Closing point", "").tap("Report");
    hand.see("Enter the known point").tap("Continue").at("Traverse").tap("Pick point");
    hand.at({}).enter("Point", "1").tap("Use").at("Traverse");
    hand.picture("traverse").tap("Report").at("Traverse closure").picture("traverse-closure").tap("Coordinates");
    hand.at("Adjust the traverse").see("side shots move").tap("Adjust").at("Traverse closure").tap("Done");
    hand.at("Traverse").tap("Done").at("Menu").tap("Map").at({});
    hand.until("measuring goes on from the adjusted station", [this] { return Finger(program).find("Measure"); });
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::ContainsRegex("Misclosure: 0.050.*1:12001.*AP,PN11.*Horizontal precision: Exact"));
    const std::string history = readCogoHistory(bench.project.place()).toStdString();
    EXPECT_THAT(history, testing::ContainsRegex("1, 11, 12, 13, 14\n.*Misclosure: 0.050.*\n14  N 2000.000"));
    EXPECT_THAT(history, Not(HasSubstr("Horizontal precision: Exact"))) << "only what was adjusted";
    expectAfterReplay({{"11", {999.9933, 2100.0150, 100}}, {"12", {1200.0100, 2100.0050, 100}},
        {"13", {1200.0033, 2000.0100, 100}}, {"14", {1000, 2000, 100}}, {"20", {999.9967, 2050.0150, 100}}});
}

TEST_F(ControlFixture, ARenamedStationStaysInTheTraverseAndTheNextNameOutlastsTheAdjustment)
{
    begin("Renamed");
    leg("1", {}, "11", 180, 100);
    ASSERT_FALSE(bench.points.RenamePoint("11", "T1"));
    leg("T1", "1", "12", 270, 200);
    reloadTraverse(bench.points, bench.job);
    ASSERT_FALSE(bench.points.RenamePoint("12", "T2"));
    chooseMode("Set up").at("Set up").until(
        "the next station", [this] { return bench.frame.pages().top()->findChild<PointField *>()->name() == u"T2"; });
    hand.tap("Cancel");
    ASSERT_TRUE(run());
    leg("T2", "T1", "13", 270, 100);
    leg("13", "T2", "14", 270, 200.06);
    bench.project.nextPointId().SetNextPointIdText("500");
    hand.menu("Survey", "Traverse").at("Traverse").select("Closes on", "Foresight point").enter("Closing point", "1");
    hand.tap("Report").at("Traverse closure").tap("Coordinates").at("Adjust the traverse").tap("Adjust");
    hand.at("Traverse closure").tap("Done").at("Traverse").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::ContainsRegex("Legs: 4.*AP,PNT1,.*AP,PNT2,"));
    EXPECT_EQ(bench.project.nextPointId().GetNextPointIdString(), "500");
    expectAfterReplay({{"T1", {1000.01, 2100, 100}}, {"T2", {1200.03, 2100, 100}}, {"14", {1000, 2000, 100}}}, 0.0002);
}

TEST_F(ControlFixture, AnglesAreAdjustedFromAPointAndFromAnAzimuth)
{
    constexpr double error = 10.0 / 3600;
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        program.addPoint("3", station.inProject({1000, 1950, 100}));
        leg("1", trial == ProjectKind::Plain ? "" : "3", "11", 180 + error, 100);
        leg("11", "1", "12", 270 + error, 200);
        leg("12", "11", "13", 270 + error, 100);
        leg("13", "12", "14", 270 + error, 200);
        // The traverse does not end there.
        hand.menu("Survey", "Traverse").at("Traverse").tap("Done").at("Menu").tap("Map");
        leg("14", "13", "15", 90 + error, 50);
        hand.menu("Survey", "Traverse").at("Traverse").tap("Report").at("Traverse closure").tap("Angles");
        hand.at("Adjust the traverse").tap("Adjust").at("Traverse closure").tap("Done");
        hand.at("Traverse").tap("Done").at("Menu").tap("Map");
        ASSERT_TRUE(run());
        expectAfterReplay({{"12", {1200, 2100, 100}}, {"14", {1000, 2000, 100}}, {"15", {1000, 1950, 100}}}, 0.0005);
    }
}

TEST_F(ControlFixture, TheBacksightOfTheSetsMeansTheElevationOfATraverseStation)
{
    begin("Reciprocal");
    bench.settings->program.traverseReciprocate = true;
    leg("1", {}, "11", 180, 100);
    reloadTraverse(bench.points, bench.job);
    SetupRecord setup = proposedSetup(bench.job);
    setup.orientation.backsightShot = {0, 90 - cogo_radToDeg(std::atan(0.02 / 100)), 100};
    ASSERT_TRUE(station.manager().CommitSetup(setup));
    const auto store = [this](const char *name) {
        hand.at("Multiple sets").enter("New target", name).tap("Add").tap("Observe").at({});
        hand.until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([this] { station.sight(90, 90, 50); }).tap("Measure").at("Multiple sets").tap("Review");
        hand.at("Observations").tap("Accept").at("New point").tap("Store");
    };
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it");
    store("50");
    hand.at("Multiple sets").row("1").tap("Review").at("Observations").tap("Store reciprocal");
    hand.at("Observations").tap("Back");
    store("60"); // the next rounds start from the new elevation of the station
    hand.at("Multiple sets").tap("Done");
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1000, 2100, 99.99}}, {"50", {950, 2100, 98}}, {"60", {950, 2100, 97.99}}});
    // Another prism height of either sight changes the elevation by half.
    QStringList lines;
    ASSERT_FALSE(readRawLines(bench.project.rawFile(), lines));
    const qsizetype mean = lines.indexOf("--Traverse point by reciprocal observation");
    for (const auto &[from, elevation] :
        {std::pair(qsizetype(0), 99.84), {lines.indexOf("--QM:EndSetup", mean), 100.14}}) {
        const qsizetype heights = lines.indexOf("LS,HI0.000,HR0.000", from);
        ASSERT_FALSE(bench.project.correct({.changed = {{heights, "LS,HI0.000,HR0.300"}}}));
        EXPECT_NEAR(bench.points.pointRecord("11")->z, elevation, 0.0005);
        EXPECT_EQ(bench.project.recomputed().stayed, QStringList());
        ASSERT_FALSE(bench.project.rawFile().BackupFile(lines));
        ASSERT_FALSE(bench.project.recompute());
    }
}

TEST_F(ControlFixture, SetsShowHowTheirBacksightFitsAndSetUpWithTheirFirstPoint)
{
    const struct {
        const char *what;
        PntXYZ mark;
        const char *instrumentHeight, *shown;
    } rows[] = {
        {"the prism on another pillar", {1060, 2060, 100.25}, "1.5 m", "Distance too long"},
        {"a wrong height", backsightMark, "1.52 m", "Measured too high"},
        {"all is right", backsightMark, "1.5 m", "Distance error Elevation error"},
    };
    begin("Pillars");
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        chooseMode("Multiple sets").at("Multiple sets").enter("Station point", "1");
        hand.enter("Instrument height", row.instrumentHeight).tap("Point").enter("Backsight point", "2").tap("Accept");
        for (const int face : {1, 2}) {
            hand.at("Multiple sets").row("2").tap("Observe");
            measure(row.mark, face);
        }
        const auto review = [this, &row](const char *picture) {
            hand.at("Multiple sets").tap("Review").at("Observations").picture(picture).then([this, &row] {
                QStringList texts;
                bench.frame.pages().top()->findChild<LimitsList *>()->mapTexts(
                    [&](const QString &text) { return texts << text, text; });
                EXPECT_THAT(texts.join(' ').toStdString(), HasSubstr(row.shown));
            });
        };
        review("sets-backsight");
        hand.tap("Back").at("Multiple sets").enter("New target", "60").tap("Add").tap("Observe");
        measure(standardShot);
        review("sets-target");
        if (&row == std::end(rows) - 1)
            break;
        hand.tap("Back").at("Multiple sets").tap("Done").tap("End").at({});
        ASSERT_TRUE(program.run());
        EXPECT_FALSE(station.manager().IsInstrumentOriented());
    }
    hand.tap("Accept").at("New point").tap("Store").at("Multiple sets").tap("Done");
    storeStandardShot("61");
    ASSERT_TRUE(run());
    expectAfterReplay({{"60", standardShot}, {"61", standardShot}});
}

TEST_F(ControlFixture, SetsGoOnAfterAnUndoWithTheSetUpFromBefore)
{
    begin("Undone");
    program.addPoint("60", station.inProject({1010, 2010, 101}));
    measureBacksight();
    hand.tap("Accept").at({}).then(
        [this] { station.sim.change([](StationWorld &world) { world.misadjustment.collimationSeconds = 60; }); });
    const auto accept = [this](const char *target, const char *name) {
        hand.at("Multiple sets").row(target).tap("Review").at("Observations").tap("Accept").at("New point");
        hand.enter("Name", name).tap("Store");
    };
    const auto expectAsRecorded = [this](double instrumentHeight, bool isSetUp = true) {
        ASSERT_TRUE(program.run());
        ReplayResult reopened;
        ASSERT_FALSE(bench.points.raw().Replay(ReplayMode::RestoreState, reopened));
        const COrientate &setup = bench.job.orientation, &recorded = reopened.state.orientation;
        EXPECT_NEAR(setup.backsightShot.horizontal, recorded.backsightShot.horizontal, 1e-4);
        EXPECT_EQ(setup.instrumentHeight, recorded.instrumentHeight);
        EXPECT_EQ(setup.instrumentHeight, instrumentHeight);
        EXPECT_EQ(setup.GetOccupiedPoint().has_value(), isSetUp);
        EXPECT_EQ(recorded.GetOccupiedPoint().has_value(), isSetUp);
    };
    for (const bool isOwn : {false, true}) {
        SCOPED_TRACE(isOwn ? "a set-up of their own" : "the one in force");
        chooseMode("Multiple sets").at("Multiple sets").tap(isOwn ? "New set-up" : "Use it");
        if (isOwn)
            hand.at("Multiple sets").enter("Instrument height", "1.7 m").tap("Accept");
        hand.at("Multiple sets").row("2").tap("Observe");
        measure(backsightMark, 2);
        hand.at("Multiple sets").enter("New target", "61").tap("Add").tap("Observe");
        measure(standardShot);
        accept("61", "60");
        hand.at("*").tap("Replace").at("Multiple sets").row("2").tap("Observe");
        hand.menu("Survey", "Undo").at("Undo").tap("Undo").at({});
        expectAsRecorded(1.5, !isOwn); // with a set-up of their own, the instrument has left the former station
        measure(backsightMark, 2);
        accept("60", isOwn ? "63" : "62");
        hand.at("Multiple sets").tap("Done").at({});
        expectAsRecorded(isOwn ? 1.7 : 1.5);
    }
}

TEST_F(ControlFixture, AFreeStationByAnglesBeginsATraverseWhoseElevationsAreAdjusted)
{
    const std::pair<const char *, PntXYZ> known[]
        = {{"3", {1080, 1930, 103}}, {"4", {900, 1950, 97}}, {"5", {960, 2100, 101}}, {"2", backsightMark}};
    const PntXYZ first{1100, 2000, 102}, second{1100, 2100, 104}, end{1000, 2100, 103};
    station.measureExactly(); // noise has a large effect on a resection by angles
    begin("Quarry", ProjectKind::Awkward);
    Pnt closing(station.inProject(end));
    closing.name = "END";
    ASSERT_FALSE(bench.points.AddOrReplacePoint({.record = closing,
        .origin = PointOrigin::measured(PointOrigin::OnGround),
        .position = GnssPosition{48, 11, closing.z}}));
    for (const auto &[name, place] : std::span(known).first(3))
        program.addPoint(name, station.inProject(place));
    chooseMode("Resection").enter("Instrument height", "1.5 m");
    for (const auto &[name, place] : known) {
        if (place.x == 900)
            hand.tap("Resection").at("Resection").tap("Angles only").at({});
        hand.enter("Known point", name);
        measureAndRest(place, 2);
    }
    hand.tap("Accept").at("New point").enter("Name", "50").tap("Store").at("Backsight summary").tap("Accept");

    const auto goOn = [this](const char *name, const PntXYZ &from, const PntXYZ &to, const char *typedHeight) {
        shoot(to);
        hand.enter("Name", name).tap("Traverse").at({}).then([=, this] {
            station.sim.change([&](StationWorld &world) { world.mark = {to.x, to.y, to.z}, world.circleZero += 77; });
        });
        chooseMode("Set up").at("Set up").enter("Instrument height", typedHeight).tap("Accept");
        measure(from);
        hand.at("Backsight summary").tap("Accept");
    };
    goOn("T1", {1000, 2000, 100}, first, "1.53 m"); // 3 cm too high
    goOn("T2", first, second, "1.5 m");
    shoot(end);
    hand.enter("Name", "T3").tap("Traverse").at({}).until("rest", [this] { return instruments().canMeasure(); });
    hand.menu("Survey", "Traverse").at("Traverse").select("Closes on", "Foresight point").tap("Report");
    hand.at("Traverse closure").tap("Elevations").at("Adjust the traverse").tap("Adjust");
    hand.at("Traverse closure").tap("Done").at("Traverse").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.map.GetTitle(), "") << "there is no next station";

    const std::vector<std::pair<QString, PntXYZ>> adjusted{
        {"50", {1000, 2000, 100}}, {"T1", {1100, 2000, 101.99}}, {"T2", {1100, 2100, 104.01}}, {"T3", end}};
    expectAfterReplay(adjusted, 0.001);
    const QString table = bench.project.place().file(".dbf");
    bench.project.OnCloseDocument();
    ASSERT_TRUE(QFile::remove(table));
    hand.then([this] { OpenProject(bench, program.projectFolder("Quarry")); });
    hand.at("Project files").tap("Start work").at("*").see("is missing").press(Qt::Key_Return);
    hand.until("the points", [this] { return bench.points.PointExists("T3"); });
    hand.then([this] { bench.frame.pages().cancelAll(); });
    ASSERT_TRUE(program.run());
    for (const auto &[name, place] : adjusted)
        expectAt(name, place, 0.001);
}

TEST_F(ControlFixture, ATypedResectionLeavesOutWhatIsUnticked)
{
    enum Column { Backsight = 1, Position, Elevation };
    const PntXYZ moved{960, 2100, 101}, sunk{1080, 1930, 103}, west{900, 1950, 97}, spire{800, 2300, 140};
    begin("Quarry", ProjectKind::Awkward);
    program.addPoint("3", station.inProject({moved.x + 0.5, moved.y, moved.z + 0.2}));
    program.addPoint("4", station.inProject({sunk.x, sunk.y, sunk.z + 0.3}));
    program.addPoint("5", station.inProject(west));
    program.addPoint("6", station.inProject(spire));
    station.tools().instruments().setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    station.setTargetHeight(2);

    hand.at({}).press(Qt::Key_R).enter("Instrument height", "1.5 m");
    for (const auto &[name, place] : {std::pair{"3", moved}, {"4", sunk}, {"5", west}}) {
        hand.enter("Known point", name);
        typeShot(place, name[0] == '5' ? 2 : 1);
    }
    hand.tap("Resection").at("Resection").tap("Angles only").at({}).enter("Known point", "6");
    typeShot(spire, 2, false);
    const auto acceptIs = [this](CBtn::Role role) {
        hand.then([=, this] {
            const auto buttons = bench.frame.toolbar(ResectionMode)->findChildren<CBtn *>();
            const auto accept = std::ranges::find(buttons, QStringLiteral("Accept"), &CBtn::text);
            ASSERT_NE(accept, buttons.end());
            EXPECT_TRUE((*accept)->isEnabled());
            EXPECT_EQ((*accept)->role(), role);
        });
    };
    acceptIs(CBtn::Plain); // with an error of half a metre
    hand.tap("Sights").at("Resection sights").picture("resection-blunder");
    for (const auto &[row, column] : {std::pair{0, Position}, {0, Elevation}, {1, Elevation}, {3, Backsight}})
        tick(row, column);
    hand.see("Precision N 0.000', E 0.000'").picture("resection-ticked").tap("Done").at({});
    acceptIs(CBtn::Primary);
    hand.tap("Accept").at("New point").enter("Name", "50").tap("Store");
    hand.at("Backsight summary").picture("resection-summary").tap("Accept");
    typeShot(standardShot, 1);
    hand.at("New point").enter("Name", "51").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::AllOf(HasSubstr("BK,OP50,BP6"), testing::Not(HasSubstr("RS,PN3"))));
    expectAfterReplay({{"50", {1000, 2000, 100}}, {"51", standardShot}}, 0.0005);
    expectStationFollows();
}

TEST_F(ControlFixture, SetsAskAboutTheirToleranceAndLeaveOutWhatIsUnticked)
{
    const auto observe = [this](const PntXYZ &place, int face) {
        hand.at("Multiple sets").tap("Observe");
        measure(place, face);
    };
    const PntXYZ beside{standardShot.x + 0.1, standardShot.y, standardShot.z};
    begin("Quarry", ProjectKind::Awkward);
    hand.at({}).press(Qt::Key_M).at("Multiple sets").enter("Station point", "1").enter("Instrument height", "1.5 m");
    hand.tap("Point").enter("Backsight point", "2").tap("Accept");
    observe(backsightMark, 2);
    observe({backsightMark.x - 0.1, backsightMark.y, backsightMark.z}, 1); // beyond the zero of the circle
    observe(backsightMark, 1);
    hand.at("Multiple sets").tap("Review").at("Observations");
    tick(1, 0);
    hand.see("1 on face 1, 1 on face 2").tap("Back").at("Multiple sets").enter("New target", "60").tap("Add");
    observe(standardShot, 1);
    observe(standardShot, 2);
    observe(beside, 1);
    hand.at("Multiple sets").tap("Review").at("Observations").picture("sets-blunder").tap("Accept");
    hand.see("horizontal angles differ").see("distances differ").picture("sets-tolerance").tap("Cancel");
    for (const int row : {0, 1, 2})
        tick(row, 0);
    hand.see("No observation is in use");
    for (const int row : {0, 1})
        tick(row, 0);
    hand.tap("Accept").at("New point").tap("Store").at("Multiple sets").enter("New target", "61").tap("Add");
    observe(standardShot, 1);
    observe(beside, 2);
    hand.at("Multiple sets")
        .tap("Review")
        .at("Observations")
        .tap("Accept")
        .tap("Use anyway")
        .at("New point")
        .tap("Store");
    hand.at("Multiple sets").tap("Done");
    ASSERT_TRUE(run());
    const QString written = QString::fromStdString(records());
    EXPECT_EQ(written.count("RF,OP1,FP60"), 2);
    EXPECT_EQ(written.count("RB,OP1,BP2"), 4);
    EXPECT_EQ(written.count("(over tolerance)"), 2) << "of point 61: the angle and the distance";
    expectAfterReplay({{"60", standardShot}, {"61", {standardShot.x + 0.05, standardShot.y, standardShot.z}}});
}

TEST_F(ControlFixture, TheClosingShotKeepsItsDirectionThroughLaterAdjustments)
{
    constexpr double error = 10.0 / 3600;
    begin("Quarry", ProjectKind::Awkward);
    program.addPoint("3", station.inProject({1000, 1950, 100}));
    leg("1", "3", "11", 180 + error, 100.05);
    leg("11", "1", "12", 270 + error, 200.08);
    leg("12", "11", "13", 270 + error, 100);
    leg("13", "12", "14", 270 + error, 200);
    leg("14", "13", "15", 90 + error, 50);
    for (const char *adjustment : {"Angles", "Coordinates", "Elevations"}) {
        hand.menu("Survey", "Traverse").at("Traverse").tap("Report").at("Traverse closure").tap(adjustment);
        hand.at("Adjust the traverse").tap("Adjust").at("Traverse closure").tap("Done");
        hand.at("Traverse").tap("Done").at("Menu").tap("Map");
        ASSERT_TRUE(run());
        program.reopenProject();
    }
    expectAfterReplay({{"14", {1000, 2000, 100}}, {"15", {1000, 1950, 100}}}, 0.0005);
}

TEST_F(ControlFixture, AnAdjustmentIsTakenBack)
{
    begin("Quarry");
    program.addPoint("3", station.inProject({1000, 1950, 100}));
    leg("1", "3", "11", 180, 100.05);
    leg("11", "1", "12", 270, 200.08);
    leg("12", "11", "13", 270, 100);
    leg("13", "12", "14", 270, 200);
    leg("14", "13", "15", 90, 50);
    const Pnt measured = bench.points.pointRecord("12").value_or(Pnt());
    hand.menu("Survey", "Traverse").at("Traverse").tap("Report").at("Traverse closure").tap("Coordinates");
    hand.at("Adjust the traverse").tap("Adjust").at("Traverse closure").then([&] {
        EXPECT_GT(dist(measured, bench.points.pointRecord("12").value()), 0.01);
    });
    hand.tap("Undo adjustment").tap("Done").at("Traverse").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    EXPECT_LT(dist(measured, bench.points.pointRecord("12").value()), 0.0005);
}
