#include "drawing/ndcmodel.h"
#include "gnss/g2.h"
#include "gnssrover.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "project/basischange.h"
#include "project/cogohistory.h"
#include "project/projectcoordsys.h"
#include "setupfixture.h"
#include "totalstation/ui/stationreadout.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/lists/gridview.h"
#include "units/shownunits.h"

#include <QComboBox>
#include <QScopeGuard>

namespace {

TEST_F(SetupFixture, EveryCircleChoiceOnEitherFaceGivesTheSamePoint)
{
    const struct {
        ProjectKind trial;
        const char *choice;
        double reading; // of the circle on the backsight, as the choice names it
        int backsightFace, shotFace;
        double circleZero; // the azimuth at which the circle then reads 0
    } rows[] = {
        {ProjectKind::Plain, "Set to zero ", 0, 1, 1, 45},
        {ProjectKind::Plain, "Set to zero ", 0, 2, 1, 45},
        {ProjectKind::Plain, "Set to azimuth ", 45, 2, 2, 0},
        {ProjectKind::Plain, "Keep ", 33, 2, 1, 12},
        {ProjectKind::Awkward, "Set to azimuth ", 225, 1, 2, 180},
    };
    for (int number = 0; const auto &row : rows) {
        SCOPED_TRACE(++number);
        begin(QString("Yard %1").arg(number), row.trial);
        station.sim.change([](StationWorld &world) { world.circleZero = 12; });
        measureBacksight(row.backsightFace);
        hand.select("Circle on the backsight", row.choice + withSpacedUnits(bench.units.FormatAngle(row.reading)))
            .picture("setup-summary")
            .tap("Accept");
        shoot(standardShot, row.shotFace);
        hand.tap("Store");
        shoot(standardShot);
        hand.enter("Target height", "3.6 m").tap("Store").at({}).picture("setup-bar");
        ASSERT_TRUE(run());
        EXPECT_NEAR(difazm(station.sim.world().circleZero, row.circleZero), 0, 2.0 / 3600);
        EXPECT_NEAR(station.station().GetTargetHeight(), 3.6, 1e-9);
        expectAfterReplay({{"3", standardShot}, {"4", {standardShot.x, standardShot.y, 97.9}}});
        EXPECT_TRUE(station.manager().IsInstrumentOriented());
        EXPECT_THAT(records(), HasSubstr("--EDM Mode: "));
        station.setTargetHeight(2);
    }
}

TEST_F(SetupFixture, QuickShotsNeedOneTapAndCountCurvature)
{
    bench.settings->defaults.correction = true;
    begin("Yard");
    station.measureExactly(); // the effect of curvature is smaller than the noise
    station.setUp();
    station.sight(90, 90, 100);
    chooseMode("Quick shot").tap("Measure").until("stored", [this] { return bench.points.PointExists("3"); });
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {1070.7107, 1929.2893, 99.5007}}}, 0.0001);
}

// In a system whose axes point south, an azimuth that was computed from coordinates counts from south.
TEST_F(SetupFixture, AnAzimuthCountsFromWhereItsNameSays)
{
    const struct {
        const char *name, *directions, *typed, *changedTo;
    } rows[] = {{"A", "Azimuth from south", "45", "Azimuth from north"},
        {"B", "Azimuth from north", "225", "Quadrant bearing"},
        {"C", "Quadrant bearing", "S45W", "Azimuth from north"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.directions);
        begin(row.name);
        ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"CAPE.LO29", "Ellipsoidal", {}}));
        const auto countFrom = [this](const char *directions) {
            hand.menu("Settings", "Units and scale").at("Units and scale");
            hand.select("Directions", directions).tap("Use").at("Menu").tap("Map");
        };
        countFrom(row.directions);
        chooseMode("Set up").at("Set up").enter("Station point", "1").enter("Instrument height", "1.5 m");
        hand.tap("Azimuth").enter("Backsight azimuth", row.typed).tap("Accept").at({});
        countFrom(row.changedTo);
        hand.at({}).then([this] { station.aimAt(backsightMark); }).tap("Measure").at("Backsight summary").tap("Accept");
        hand.at("Set-up").tap("Skip");
        shoot(standardShot);
        hand.tap("Store");
        ASSERT_TRUE(run());
        expectAfterReplay({{"3", standardShot}}, 0.01);
    }
}

TEST_F(SetupFixture, ASetupThatWasGivenUpIsNotProposedInPlaceOfTheNextStation)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    begin("Yard");
    station.measureExactly();
    const auto entered = [this] {
        QStringList texts;
        for (const QLineEdit *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
            if (field->isVisible())
                texts << field->text();
        return texts.mid(0, 3).join(u' ');
    };
    measureBacksight();
    hand.tap("Accept");
    chooseMode("Set up").at("Set up").then([&] { EXPECT_EQ(entered(), "1 1.500 2") << "this one is in force"; });
    hand.enter("Station point", "2").then([&] { EXPECT_EQ(entered(), "2  2") << "the height is that of point 1"; });
    hand.enter("Station point", "1").then([&] { EXPECT_EQ(entered(), "1 1.500 2"); });
    hand.tap("Cancel");
    shoot(standardShot);
    hand.tap("Traverse");
    measureBacksight();
    hand.tap("Cancel");
    chooseMode("Set up").at("Set up").then([&] { EXPECT_EQ(entered(), "3  1") << "where the tripod stands anew"; });
    hand.tap("Azimuth").then([&] { EXPECT_EQ(entered(), "3  315°00'00\"") << "from there"; }).tap("Cancel");
    ASSERT_TRUE(run());
}

TEST_F(SetupFixture, ASightThatFitsWithTheScaleHereNeedsNoOtherOne)
{
    station.origin = {500000, 5600000, 0};
    program.newProject("Grid");
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"UTM83-17", "Ellipsoidal", {}}));
    const PntXYZ there = station.inProject({1000, 2000, 100}), sighted = station.inProject(backsightMark);
    program.addPoint("1", there);
    program.addPoint(
        "2", {there.x + 0.9996 * (sighted.x - there.x), there.y + 0.9996 * (sighted.y - there.y), sighted.z});
    station.connect();
    measureBacksight();
    hand.see("fits with the scale factor here").picture("backsight-scale");
    hand.press(Qt::Key_Return); // the main button accepts
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
}

TEST(CircleOnTheBacksight, StaysAsItWasChosenTheDayBefore)
{
    QTemporaryDir home;
    for (const QString day : {"Monday", "Tuesday"}) {
        Program program(home.path(), Program::NotStarted);
        StandardStation station(program);
        program.newProject(day);
        program.addPoint("1", {1000, 2000, 100});
        program.addPoint("2", backsightMark);
        station.connect();
        station.measureExactly();
        station.sim.change([](StationWorld &world) { world.circleZero = 12; });
        const QString keep = "Keep " + program.bench().units.FormatAngle(33);
        SurveyorHand &hand = program.hand;
        hand.at({})
            .then([&] { station.manager().StartSetup("1", "2"); })
            .at("Set up")
            .enter("Instrument height", "1.5");
        hand.tap("Accept").at({}).then([&] { station.aimAt(backsightMark); }).tap("Measure").at("Backsight summary");
        if (day == "Monday")
            hand.select("Circle on the backsight", keep);
        hand.then([&] {
            EXPECT_EQ(program.bench().frame.pages().top()->findChild<QComboBox *>()->currentText(), keep)
                << qPrintable(day);
        });
        hand.tap("Accept").at({}).until("the end", [&] { return station.manager().IsInstrumentOriented(); });
        ASSERT_TRUE(program.run());
    }
}

// The instrument has left the old station, so positions and lines must not be computed from there.
TEST_F(SetupFixture, ASightForANewSetupHasNoPlaceYet)
{
    begin("Yard");
    measureBacksight();
    hand.tap("Accept");
    shoot(standardShot);
    hand.tap("Store");
    const auto northing = [this] { return stationReadout(station.tools(), {}).at(2).values[0].text; };
    hand.at({}).then([&] { EXPECT_EQ(northing().left(4), "1929"); });
    chooseMode("Resection").enter("Instrument height", "1.5 m").enter("Known point", "2");
    hand.then([this] { station.aimAt(backsightMark); }).tap("Measure");
    hand.until("the sight", [this] { return !instruments().current().isMeasuring(); }).picture("resection-begun");
    hand.then([&] { EXPECT_EQ(northing(), ""); }).tap("Done").at("Resection").tap("End");
    hand.at({}).then([&] { EXPECT_NE(northing(), ""); });
    ASSERT_TRUE(run());
}

TEST_F(SetupFixture, AShotDoesNotReplaceAPointThatTheSetupRestsOn)
{
    begin("Yard");
    measureBacksight();
    hand.tap("Accept");
    shoot(standardShot);
    hand.enter("Name", "1").tap("Store").at("New point").see("uses point 1").tap("Continue");
    hand.enter("Name", "2").tap("Store").at("New point").see("uses point 2").tap("Continue");
    hand.enter("Name", "5").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"1", {1000, 2000, 100}}, {"2", backsightMark}, {"5", standardShot}});
}

TEST_F(SetupFixture, AReplacedPointGetsWhatItsPageSays)
{
    using Role = EnumSurveyRoleType;
    using Dtm = EnumDTMAttributeType;
    begin("Yard");
    station.setUp();
    const auto replacesIt = [this] { hand.tap("Store").at("New point").tap("Replace").at(SurveyorHand::anyPage); };
    const auto expect = [this](const char *note, int role, int dtmAttribute) {
        hand.then([=, this] {
            const CgPointQM *point = bench.points.FindPoint("3");
            ASSERT_NE(point, nullptr);
            EXPECT_EQ(point->getNote(), note);
            EXPECT_EQ(point->getRole(), role);
            EXPECT_EQ(point->getDTMAttribute(), dtmAttribute);
        });
    };
    const auto choose = [this](const char *role, const char *surfaces) {
        hand.tap("Advanced").at("Point details").select("Role", role).select("In surfaces", surfaces);
        hand.tap("Use").at("New point");
    };
    hand.menu("Data", "Points").at("Points").tap("New").at("New point").enter("Northing", "2010");
    hand.enter("Easting", "1010").enter("Elevation", "100").tap("Add note").at("Note of point").type("brass nail");
    hand.tap("Use").at("New point");
    choose("Control point", "Ground");
    hand.tap("Store");
    expect("brass nail", Role::controlPoint, Dtm::ground);
    hand.enter("Name", "3").enter("Northing", "2011").enter("Easting", "1011").enter("Elevation", "100");
    replacesIt();
    expect("", Role::controlPoint, Dtm::ground);
    hand.at("New point").tap("Done").at("Points").tap("Done").at("Menu").tap("Map");
    shoot({1012, 2012, 100});
    hand.enter("Name", "3");
    choose("Typed or imported", "Not in surfaces");
    replacesIt();
    expect("", Role::userEnteredPoint, Dtm::donotinclude);
    shoot({1013, 2013, 100});
    hand.enter("Name", "3");
    replacesIt();
    expect("", Role::measured, Dtm::donotinclude);
    ASSERT_TRUE(run());
}

TEST_F(SetupFixture, AMoveThatTakesTheBacksightAlongEndsTheSetup)
{
    begin("Yard");
    measureBacksight();
    hand.tap("Accept").at({});
    const auto isDrawn = [this] {
        const scene::Scene &scene = bench.model.scene();
        const scene::Key sketch = scene.find(bench.model.WorkareaKey(), {"sketch", "setup"});
        return !scene.extents(sketch).isEmpty();
    };
    const QString move = "Rotate, shift, scale";
    hand.until("the set-up on the map", isDrawn);
    // The shift runs along the sight, so it changes no direction.
    hand.menu("Calculations", move).at(move).tap("Shift").enter("Direction", "45").enter("Distance", "10").tap("Move");
    hand.see("Which points").type("2").press(Qt::Key_Return).see("its set-up has ended").tap("Continue").backToMap();
    hand.until("nothing on the map", [=] { return !isDrawn(); });
    ASSERT_TRUE(run());
    EXPECT_FALSE(instruments().canMeasure());
    EXPECT_THAT(records(), HasSubstr("QM:EndSetup"));
    hand.menu("Calculations", move).at(move).tap("Keep").tap("Undo").see("Undo the last move").tap("Undo").tap("Done");
    hand.at("Menu").tap("Map").at({}).until("the set-up on the map again", isDrawn);
    ASSERT_TRUE(run());
    EXPECT_TRUE(instruments().canMeasure());
}

TEST_F(SetupFixture, ATurnedInstrumentIsRefusedAndAnUnknownCircleEndsTheSetup)
{
    begin("Yard");
    station.setUp();
    measureBacksight();
    hand.then([this] { station.sim.change([](StationWorld &world) { world.azimuth -= 5; }); }).tap("Accept");
    hand.at("Set-up").see("has been turned").tap("Continue");
    ASSERT_TRUE(run());
    EXPECT_EQ(station.sim.world().circleZero, 45);
    EXPECT_EQ(instruments().mode(), MeasureMode::Backsight) << "it is measured again";

    hand.then([this] { station.aimAt(backsightMark); }).tap("Measure").at("Backsight summary");
    hand.then([this] { station.sim.fail("%R1Q,2113", SimulatedStation::Hold); }).tap("Accept");
    hand.at("Setting the circle").until("the command", [this] { return station.sim.isHolding(); }).then([this] {
        station.sim.setSilent(true);
        station.sim.release();
        timeoutSkipper.start(10);
    });
    hand.at("Set-up").see("has ended too").tap("Continue");
    ASSERT_TRUE(run());
    EXPECT_EQ(instruments().mode(), MeasureMode::Backsight);
    program.reopenProject();
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
}

// A difference of this size is no measuring error: another point was sighted.
TEST_F(SetupFixture, AWrongBacksightOffersToMeasureAgain)
{
    begin("Yard");
    for (const double off : {0.0, 1.5}) {
        chooseMode("Set up").at("Set up").enter("Station point", "1").enter("Instrument height", "1.5 m");
        hand.tap("Point").enter("Backsight point", "2").enter("Target height", "1.8 m");
        // Opens the targets without a change.
        hand.tap("Targets").at("Targets").tap("Cancel").at("Set up").tap("Accept").at({});
        hand.then([=, this] { station.aimAt({backsightMark.x + off, backsightMark.y + off, backsightMark.z}); });
        hand.tap("Measure").at("Backsight summary").picture(off > 0 ? "setup-wrong" : "setup-right");
        hand.then([=, this] {
            CXGDialog *page = bench.frame.pages().top();
            EXPECT_EQ(page->okButton()->role() == CBtn::Primary, off == 0);
            EXPECT_EQ(page->extraButton()->role() == CBtn::Primary, off > 0);
        });
        hand.tap(off > 0 ? "Cancel" : "Accept").at({});
        ASSERT_TRUE(run());
        EXPECT_EQ(station.station().GetTargetHeight(), 1.8);
    }
}

TEST_F(SetupFixture, AKnockedCircleShowsInTheCheckAndIsOrientedAnew)
{
    begin("Yard");
    measureBacksight();
    hand.tap("Accept").at({}).until("set up", [this] { return instruments().mode() == MeasureMode::StorePoint; });
    const auto turnCircle = [this](double seconds) {
        hand.then([this, seconds] {
            station.aimAt(station.inProject(backsightMark));
            station.sim.change([=](StationWorld &world) { world.circleZero -= seconds / 3600, world.azimuth += 70; });
        });
        chooseMode("Backsight check").at("Backsight check").tap("Turn").at({}).tap("Measure");
        hand.at("Backsight check");
    };
    turnCircle(30);
    hand.picture("setup-check").tap("Re-orient").tap("Done");
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::ContainsRegex("Difference of the readings: 0.*00'(2[89]|3[0-2])\""));
    expectAfterReplay({{"3", standardShot}});
}

TEST_F(SetupFixture, ABenchmarkLiftsAMeasuredStationFromThenOn)
{
    bench.settings->program.traverseReciprocate = true;
    program.newProject("Yard");
    // The station is the end of a traverse leg, which was measured from the south with manual shots.
    program.addPoint("A", {1000, 1900, 100.02});
    hand.then([this] { station.tools().instruments().ChooseInstrument(); })
        .at("Instrument")
        .tap("Manual shots")
        .tap("Connect");
    hand.at({}).then([this] { station.setTargetHeight(0); });
    chooseMode("Set up").at("Set up").enter("Station point", "A").enter("Instrument height", "0");
    hand.tap("Azimuth").tap("Accept");
    hand.at({}).tap("Backsight").at("Backsight").tap("Angles only").at({}).tap("Measure");
    hand.at("Manual shot").enter("Circle reading", "10").tap("Use").at("Backsight summary").tap("Accept");
    hand.at({}).tap("Measure").at("Manual shot").enter("Circle reading", "10").enter("Zenith angle", "90");
    hand.enter("Slope distance", "100");
    hand.picture("setup-typed").tap("Use");
    hand.at("New point").tap("Traverse");
    ASSERT_TRUE(run());
    expectAt("1", {1000, 2000, 100.02});
    UnitChoice units = bench.project.units();
    units.directionType = SouthAzimuth;
    ASSERT_FALSE(bench.project.changeBasis({.units = units}));

    // The shot back gives 100.00, so the mean is 100.01.
    station.connect();
    station.setTargetHeight(1.5);
    chooseMode("Set up").at("Set up").enter("Instrument height", "1.5").tap("Accept");
    hand.at({}).tap("BS angles").at("BS angles").tap("Angles and distance");
    hand.at({}).then([this] { station.aimAt({1000, 1900, 100.02}); }).tap("Measure");
    hand.at("Backsight summary").tap("Average station elevation").tap("Accept");
    shoot({1050, 2000, 101});
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"1", {1000, 2000, 100.01}}, {"2", {1050, 2000, 101.01}}});

    chooseMode("Benchmark").then([this] { station.sight(30, 90, 40); }).tap("Measure");
    hand.at("Benchmark")
        .enter("Benchmark's elevation", "100")
        .enter("Instrument height", "1.6")
        .picture("setup-benchmark");
    hand.tap("Store").at("New elevation").see("99.900").tap("Change");
    shoot({1050, 2000, 100});
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"1", {1000, 2000, 99.9}}, {"2", {1050, 2000, 101.01}}, {"3", {1050, 2000, 100}}});
}

TEST_F(SetupFixture, ATypedShotIsWhatItsFieldsShow)
{
    program.newProject("Yard");
    program.addPoint("1", {1000, 2000, 100});
    program.addPoint("2", {1100, 2000, 98.5});
    station.tools().instruments().setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    station.setTargetHeight(1.5);
    chooseMode("Set up").at("Set up").enter("Station point", "1").enter("Instrument height", "1.5");
    hand.enter("Backsight point", "2").tap("Accept").at({}).tap("Measure");
    hand.at("Manual shot").enter("Circle reading", "10").tap("Use");
    hand.at("Backsight summary").tap("Accept").at({}).tap("Measure").at("Manual shot").enter("Circle reading", "100");
    hand.enter("Zenith angle", "60").enter("Slope distance", "50").tap("Use").at("New point").tap("Store").at({});
    hand.tap("Measure").at("Manual shot").enter("Circle reading", "10").enter("Zenith angle", "90");
    hand.enter("Slope distance", "40").tap("Use");
    hand.at("New point").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), HasSubstr("Elevation error")); // that of the backsight, which was typed without a distance
    expectAfterReplay({{"3", {1000, 2000 - 50 * std::sin(M_PI / 3), 125}}, {"4", {1040, 2000, 100}}});

    // Another station has another azimuth, which only the surveyor knows.
    chooseMode("Set up").at("Set up").enter("Station point", "2").enter("Instrument height", "1.5").tap("Azimuth");
    hand.tap("Accept").at("Backsight azimuth").tap("Continue").at("Set up").enter("Station point", "1").tap("Accept");
    hand.at({}).until("the backsight", [this] { return instruments().mode() == MeasureMode::Backsight; });
    ASSERT_TRUE(run());
}

TEST_F(SetupFixture, ACheckShotShowsItsDistanceWithEitherInstrument)
{
    begin("Yard");
    station.measureExactly();
    station.setUp();
    hand.menu("Survey", "Calculations and checks").at("Calculations and checks").tap("Check a point");
    hand.at({}).type("1").press(Qt::Key_Return).at("Point not checked").tap("Continue");
    hand.at({}).type("2").press(Qt::Key_Return);
    hand.then([this] {
            station.aimAt({backsightMark.x + 0.04, backsightMark.y + 0.03, backsightMark.z});
        })
        .tap("Measure");
    hand.at("Check a point").picture("setup-checkshot").tap("Done").at({}).press(Qt::Key_Escape);
    hand.until("the end", [this] { return instruments().mode() == MeasureMode::StorePoint; });
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), HasSubstr("Horizontal distance: 0.050"));
    EXPECT_THAT(readCogoHistory(bench.project.place()).toStdString(), HasSubstr("Horizontal distance: 0.050"));
    EXPECT_EQ(bench.points.GetCount(), 2);

    station.tools().Disconnect();
    program.newProject("Field");
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    rover.useSystem();
    program.addPoint("K", {614924.579 - 0.04, 5661002.867 - 0.03, 1308});
    rover.connectByTaps();
    hand.at({}).tap("Tasks").at("GNSS tasks").tap("Check a point");
    hand.at({}).type("K").press(Qt::Key_Return).tap("Measure");
    hand.at("Measure").tap("Check").at("Check a point").tap("Store point").at("New point").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), testing::ContainsRegex("Horizontal distance: 0.0(49|50|51)"));
    EXPECT_EQ(bench.points.GetCount(), 2);
    EXPECT_EQ(instruments().mode(), MeasureMode::GnssTopo);
}

TEST_F(SetupFixture, AStakeBesideItsPointIsCheckedItself)
{
    begin("Yard");
    station.measureExactly();
    station.setUp();
    Pnt peg(backsightMark.x + 0.03, backsightMark.y + 0.04, backsightMark.z);
    peg.name = "P2";
    ASSERT_FALSE(bench.points.AddOrReplacePoint({.record = peg, .origin = PointOrigin::staked("2")}));
    hand.menu("Survey", "Calculations and checks").at("Calculations and checks").tap("Check a point");
    hand.at({}).tap("Zoom to project").tapMap(backsightMark).choose("P2 : stake").tap("Use");
    hand.then([=, this] { station.aimAt(peg); }).tap("Measure");
    hand.at("Check a point").tap("Done").at({}).press(Qt::Key_Escape);
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), HasSubstr("Horizontal distance: 0.000"));
}

TEST_F(SetupFixture, ANewProjectLeadsToItsFirstStationAndReopeningOffersIt)
{
    program.newProject("Yard");
    hand.then([this] { emit bench.frame.projectOpened(true); }).at("Instrument").tap("Total station").tap("Connect");
    hand.at("Level").tap("Done").at("First station").tap("Enter");
    hand.at("New point")
        .enter("Northing", "2000")
        .enter("Easting", "1000")
        .tap("Store")
        .at("First station")
        .tap("Set up");
    hand.at("Set up").enter("Instrument height", "1.5").tap("Azimuth").enter("Backsight azimuth", "45").tap("Accept");
    hand.at({}).then([this] { station.aimAt(backsightMark); }).tap("Measure").at("Backsight summary").tap("Accept");
    hand.at("Set-up").tap("Store").at("New point").tap("Store");
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"2", backsightMark}, {"3", standardShot}});

    // A new project may start with the raw data file that contains the set-up.
    for (const auto [isNew, isKept] : {std::pair(false, true), {true, true}, {false, false}}) {
        hand.then([this, isNew] { emit bench.frame.projectOpened(isNew); })
            .at("Set-up")
            .tap(isKept ? "Still there" : "Set up again");
        ASSERT_TRUE(run());
        EXPECT_EQ(instruments().canMeasure(), isKept);
        program.reopenProject();
        EXPECT_EQ(station.manager().IsInstrumentOriented(), isKept);
    }
}

// The cable is broken, so further shots are typed. The instrument has not moved.
TEST_F(SetupFixture, AnotherProfileLeavesTheSetupToTheSurveyor)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    begin("Yard");
    station.setUp();
    chooseMode("Another instrument").at("Instrument").tap("Manual shots").tap("Connect");
    hand.at("Set-up").see("last set up on point 1").tap("Still there").at("Set up and measure").tap("Back");
    hand.at({}).tap("Measure").at("Target height").enter("Target height", "2").tap("Use").at("Manual shot");
    hand.enter("Circle reading", "90").enter("Zenith angle", "90").enter("Slope distance", "100").tap("Use");
    hand.at("New point").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", standardShot}});
}

// Otherwise metres would be taken for feet, and coordinates of the old site for those of the new one.
TEST_F(SetupFixture, AFirstStationIsProposedAgainOnlyInItsOwnUnit)
{
    const struct {
        const char *name;
        ProjectKind trial;
        double northing;
    } rows[]
        = {{"Yard", ProjectKind::Plain, 2000}, {"Lane", ProjectKind::Plain, 2000}, {"Mill", ProjectKind::Awkward, 100}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const bool isFirst = &row == rows;
        program.newProject(row.name, row.trial);
        hand.then([this] { emit bench.frame.projectOpened(true); });
        if (isFirst)
            hand.at("Instrument").tap("Manual shots").tap("Connect");
        hand.at("First station").tap("Enter").at("New point");
        if (isFirst)
            hand.enter("Northing", "2000");
        hand.tap("Store").at("First station").tap("Later");
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.pointRecord("1").value_or(Pnt()).y, row.northing);
    }
}

TEST_F(SetupFixture, MovingTheInstrumentProposesTheNewStation)
{
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    chooseMode("Move the instrument").at("Move the instrument").tap("Continue");
    hand.at({}).tap("Measure").at("New point").tap("Store");
    hand.at("Move the instrument")
        .see("Carry")
        .tap("Continue")
        .see("switch it on")
        .tap("Continue")
        .at("Level")
        .tap("Done");
    hand.at("Move the instrument").tap("Continue").at("Set up").enter("Instrument height", "1.5").tap("Accept");
    hand.at({}).then([this] { station.sight(10, 90, 100); }).tap("Measure").at("Backsight summary").tap("Accept");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.job.orientation.GetOccupiedPoint().value_or(Pnt()).name, "3");
    EXPECT_EQ(bench.job.orientation.GetBacksightPoint().value_or(Pnt()).name, "1");
}

TEST_F(SetupFixture, ASecondStationInASecondProjectOwesNothingToTheFirst)
{
    const PntXYZ leg{940, 2080, 104}, corner{900, 2150, 97};
    bench.settings->program.traverseReciprocate = true;
    begin("Yard");
    chooseMode("Set up").at("Set up").enter("Station point", "2").enter("Instrument height", "1.6");
    hand.tap("Azimuth").tap("Accept"); // abandoned halfway
    ASSERT_TRUE(run());
    begin("Quarry", ProjectKind::Awkward);
    EXPECT_FALSE(instruments().canMeasure());

    measureBacksight(2);
    hand.tap("Accept");
    shoot(leg);
    hand.tap("Traverse").at({}).then([&] {
        station.sim.change([&](StationWorld &world) {
            world.mark = {leg.x, leg.y, leg.z};
            world.height = 1.62;
            world.circleZero = 301;
        });
    });
    chooseMode("Set up").at("Set up").enter("Instrument height", "1.62 m").tap("Accept");
    hand.at({}).then([&] { station.aimAt(station.inProject({1000, 2000, 100})); }).tap("Measure");
    hand.at("Backsight summary").tap("Average station elevation").picture("setup-leg").tap("Accept");
    shoot(corner, 2);
    hand.tap("Store");
    ASSERT_TRUE(run());
    ASSERT_FALSE(bench.points.RenamePoint("3", "T1"));
    expectAfterReplay({{"T1", leg}, {"4", corner}});

    chooseMode("Set up").at("Set up").tap("Accept").at({}).then([&] {
        station.aimAt(station.inProject({1000, 2000, 100}));
        EXPECT_TRUE(bench.points.DeletePoint("1", true)); // the backsight, before it is measured
    });
    hand.at("Delete point").tap("Delete");
    hand.at({}).tap("Measure").at("Backsight summary").tap("Accept").at("Set-up").tap("Continue");
    ASSERT_TRUE(run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
}

} // namespace
