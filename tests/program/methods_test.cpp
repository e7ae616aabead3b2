// Measures points that no prism can reach, from the measuring menu to the recomputed project.
#include "gnssrover.h"
#include "setupfixture.h"
#include "shell/livesettings.h"
#include "survey/methods/ui/manualdistancedlg.h"
#include "totalstation/plainfront.h"
#include "units/shownunits.h"

namespace {

struct Methods : SetupFixture {
    void standAt(const QString &project, ProjectKind trial)
    {
        begin(project, trial);
        station.setUp();
    }
    /// Aims the instrument with `aim`, then presses the large button.
    void measure(const std::function<void()> &aim)
    {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); }).then(aim).tap("Measure");
    }
    void sight(double circle, double zenith, double slope, int face)
    {
        measure([=, this] { station.sight(circle + (face - 1) * 180, face == 1 ? zenith : 360 - zenith, slope); });
    }
    void measureRows(const QString &page, const std::vector<PntXYZ> &places)
    {
        for (int face = 1; const PntXYZ &metres : places) {
            hand.at(page).tap("Measure");
            measure([=, this] { station.aimAt(station.inProject(metres), face); });
            face = 3 - face;
        }
        hand.at(page);
    }
    void storeAndLeave(const QString &page)
    {
        hand.at(page).picture(page).tap("Accept").at("New point").tap("Store").at(page).tap("Done");
    }
};

// The surveyor changes the scale factor between two shots to a corner.
TEST_F(Methods, ACornerHasOneScaleFactor)
{
    standAt("Yard", ProjectKind::Plain);
    const QString page = "Corner of two lines";
    chooseMode(page);
    measureRows(page, {{1000, 2300, 100}, {1100, 2300, 100}});
    hand.tap("Measure").menu("Settings", "Units and scale").at("Units and scale").enter("Scale factor", "0.999");
    hand.tap("Use").at("Menu").tap("Map");
    measure([this] { station.aimAt(station.inProject({1300, 2000, 100})); });
    measureRows(page, {{1300, 2100, 100}});
    storeAndLeave(page);
    ASSERT_TRUE(run());
    // A large tolerance, because the corner is far from the measured points.
    expectAfterReplay({{"3", {1300, 2300, 100}}}, 0.02);
}

// The surveyor corrects the instrument height between two shots to a corner, extends the pole, and corrects the
// instrument height again.
TEST_F(Methods, ACornerFollowsItsSetUp)
{
    const auto correctHeight = [this](const char *shown, const char *right) {
        hand.menu("Data", "Points").at("Points").row("10").tap("Edit").at("Edit point");
        hand.tap(withSpacedUnits("Target height 2.000m")).at("Target height");
        hand.tap(withSpacedUnits(shown)).at("Instrument height");
        hand.enter("Instrument height", right).tap("Correct").at("Edit point").tap("Cancel").at("Points").tap("Done");
        hand.backToMap();
    };
    standAt("Yard", ProjectKind::Plain);
    shoot(standardShot);
    hand.enter("Name", "10").tap("Store");
    const QString page = "Corner of two lines";
    chooseMode(page);
    measureRows(page, {{1000, 2100, 100}, {1050, 2100, 100}});
    hand.tap("Measure");
    correctHeight("Instrument height 1.500m", "1.6 m");
    measure([this] {
        station.setTargetHeight(3);
        station.aimAt({1100, 2000, 100});
    });
    measureRows(page, {{1100, 2050, 100}});
    hand.tap("Accept").at("New point").enter("Name", "11").tap("Store").at(page).tap("Done");
    correctHeight("Instrument height 1.600m", "1.7 m");
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1100, 2100, 100.2}}}, 0.01);
}

TEST_F(Methods, OffsetShotsOnEitherFace)
{
    for (const auto &[trial, face] : {std::pair{ProjectKind::Plain, 1}, {ProjectKind::Awkward, 2}}) {
        standAt(QString::number(face), trial);
        chooseMode("Angle offset").at("Angle offset").tap("Sight");
        sight(55, 85, 20, face);
        hand.at("Angle offset").tap("Prism");
        sight(45, 90, 50, 1);
        storeAndLeave("Angle offset");

        chooseMode("Remote height").at("Remote height").tap("Prism");
        sight(45, 90, 50, 1);
        hand.at("Remote height").tap("Sight");
        sight(45, 70, 20, face);
        storeAndLeave("Remote height");
        hand.at({}).until("the mode before", [this] { return instruments().mode() == MeasureMode::StorePoint; });

        chooseMode("Distance offset");
        sight(90, 90, 100, face);
        hand.at("Distance offset").enter("Along the sight", "0.5 m").enter("Sideways", "2 m");
        if (face == 2)
            hand.select("Seen from", "Prism").see("in front of the prism").tap("Forward").enter("Sideways", "-2 m");
        hand.see("behind the prism").see("to the right of it");
        hand.picture("distance-offset").tap("Use").at("New point").tap("Store");

        chooseMode("Taped distance");
        sight(45, 80, 33, face);
        hand.at("Taped distance").enter("Distance", "10 m").tap("Horizontal, not along the sight").picture("taped");
        hand.tap("Use").at("New point").tap("Store");
        ASSERT_TRUE(run());
        expectAfterReplay({{"3", {1048.4923, 1991.4495, 99.5}}, {"4", {1050, 2000, 119.6985}},
            {"5", {1069.6500, 1927.5216, 99.5}}, {"6", {1010, 2000, 101.2633}}});
        EXPECT_THAT(records(), HasSubstr("--Vert Angle Offset"));
    }
}

TEST_F(Methods, AHeightForOneShotWaitsForThePrism)
{
    standAt("Yard", ProjectKind::Plain);
    hand.at({}).tap("Target").at("Targets").tap("Another height for one shot");
    hand.enter("Height for one shot", "3.6").tap("Use");
    chooseMode("Angle offset").at("Angle offset").tap("Sight");
    sight(55, 85, 20, 1);
    hand.at("Angle offset").tap("Prism");
    sight(45, 90, 50, 1);
    hand.at("Angle offset").tap("Accept").at("New point").tap("Store").at("Angle offset").tap("Done");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {1048.4923, 1991.4495, 101.5 - 3.6}}});
    EXPECT_EQ(station.station().GetTargetHeight(), 2);

    hand.at({}).tap("Target").at("Targets").tap("Another height for one shot").tap("Use");
    chooseMode("Taped distance");
    sight(45, 90, 33, 1);
    hand.at("Taped distance").enter("Distance", "10 m").tap("Use").at("New point").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"4", {1010, 2000, 101.5 - 3.6}}});
    EXPECT_EQ(station.station().GetTargetHeight(), 2);
}

TEST_F(Methods, AWallTakesSightsInFrontOnly)
{
    standAt("Yard", ProjectKind::Awkward);
    program.addPoint("A", station.inProject({1020, 1990, 100}));
    program.addPoint("B", station.inProject({1020, 2005, undefined}));
    chooseMode("Points on a wall").at("Points on a wall").enter("First point", "A").tap("Second on the map");
    hand.at({}).tapMap(station.inProject({1020, 2005, 0})).tap("Use");
    hand.at("Points on a wall").picture("wall").tap("Use");
    sight(180, 80, 10, 1);
    hand.at("Points on a wall").see("does not meet").tap("Continue");
    sight(0, 80, 10, 2);
    hand.at("New point").enter("Name", "W").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"W", {1020, 2020, 106.4873}}});
    EXPECT_THAT(records(), HasSubstr("VS,PAA,PBB"));
}

TEST_F(Methods, EachLineMethodFindsTheHiddenCorner)
{
    const PntXYZ corner{1040, 2030, 102}, first{1010, 2030, 100.5}, second{1020, 2030, 101};
    station.measureExactly(); // short lines magnify the noise
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        standAt(QString::number(int(trial)), trial);
        chooseMode("Corner of two lines");
        measureRows("Corner of two lines", {first, second, {1040, 2000, 99}, {1040, 2010, 100}});
        storeAndLeave("Corner of two lines");

        chooseMode("Line and sight");
        measureRows("Line and sight", {first, second, {1020, 2015, 90}});
        storeAndLeave("Line and sight");

        chooseMode("Line and distances").at("Line and distances").enter("From point 1, horizontal", "20 m");
        measureRows("Line and distances", {{1020, 2032, 100}, {1010, 2032, 99.5}});
        hand.enter("From the line", "2 m").tap("Behind").enter("Vertical", "1 m");
        storeAndLeave("Line and distances");

        chooseMode("Perpendicular point");
        measureRows("Perpendicular point", {first, second, {1040, 1995, 97}});
        hand.tap("Accept").at("New point").tap("Store");
        measureRows("Perpendicular point", {second, first});
        hand.enter("Or a stored point", "3");
        storeAndLeave("Perpendicular point");
        ASSERT_TRUE(run());
        expectAfterReplay({{"3", corner}, {"4", corner}, {"5", corner}, {"6", corner}, {"7", corner}}, 0.001);
        EXPECT_THAT(
            records(), testing::ContainsRegex("--HI[0-9.]+,HR[0-9.]+,AR[0-9.]+,ZE[0-9.]+,SD[0-9.]+,--Pnt 2 of Line 2"));
    }
}

// One wall was measured at its foot, and the other above its windows.
TEST_F(Methods, ACornerSaysHowFarItsLinesPassApartInHeight)
{
    const QString page = "Corner of two lines";
    station.measureExactly();
    standAt("Yard", ProjectKind::Plain);
    chooseMode(page);
    measureRows(page, {{1010, 2030, 100}, {1020, 2030, 100}, {1040, 2000, 103}, {1040, 2010, 103}});
    hand.see("pass 3.000 m apart").picture("corner-apart");
    storeAndLeave(page);
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {1040, 2030, 101.5}}}, 0.001);
}

TEST_F(Methods, TrilaterationNeedsNoSetupAndItsListEndsWithTheProject)
{
    const QString page = "Trilateration";
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(QString::number(int(trial)), trial);
        program.addPoint("B", station.inProject({1010, 2000, 50}));
        chooseMode(page).at(page).enter("Point A", "1").enter("Point B", "B");
        for (const char *name : {"R", "L"}) {
            hand.tap("Add").at("Point to be taped").enter("Name", name).tap("Use");
            hand.at(page).tap("From A").at("Distance from A").type("6 m").tap("Use");
            hand.at(page).tap("Accept").see("The point cannot be computed").tap("Continue");
            hand.tap("From B").at("Distance from B").type("8 m").tap("Use").at(page);
            if (*name == 'L')
                hand.tap("Side").tap("Map").at({}).picture("taped-map").tap("Back").at(page).picture(page);
            hand.tap("Accept").at("New point").tap("Store").at(page);
        }
        hand.tap("Done");
        ASSERT_TRUE(run());
        expectAfterReplay({{"R", {1003.6, 1995.2, 100}}, {"L", {1003.6, 2004.8, 100}}});
    }
}

TEST_F(Methods, ARoverIsOfferedTrilaterationToo)
{
    program.newProject("Field");
    GnssRover rover(program);
    rover.useSystem();
    program.addPoint("A", {614900, 5661000, 1308});
    program.addPoint("B", {614910, 5661000, 1308});
    rover.connectByTaps();
    const QString page = "Trilateration";
    chooseMode(page, "Set up and measure").at(page).enter("Point A", "A").enter("Point B", "B").tap("Add");
    hand.at("Point to be taped").enter("Name", "P").tap("Use").at(page);
    for (const auto &[button, length] : {std::pair{"From A", "6"}, {"From B", "8"}})
        hand.tap(button).at(QString("Distance f") + (button + 1)).type(length).tap("Use").at(page);
    hand.tap("Done").tap("Leave").at({});
    chooseMode(page, "Set up and measure").at(page).tap("Keep");
    hand.tap("Accept").at("New point").tap("Store").at(page).tap("Done").at({});
    ASSERT_TRUE(program.run());
    const Pnt point = bench.points.pointRecord("P").value_or(Pnt());
    EXPECT_NEAR(point.x, 614903.6, 0.0001);
    EXPECT_NEAR(point.y, 5660995.2, 0.0001);
    EXPECT_EQ(instruments().mode(), MeasureMode::GnssTopo);
}

TEST_F(Methods, KeysQuickMeasuringAndANote)
{
    standAt("Yard", ProjectKind::Awkward);
    bench.settings->program.quickMeasureMode = true;
    const auto press = [this](KeyId key) -> SurveyorHand & {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
        return hand.then([=, this] { EXPECT_TRUE(bench.keys.RunAction(key, 0, TopoMode)); });
    };
    press(KeyId::AngleOffset).at("Angle offset").then([this] { station.sight(55, 85, 20); }).tap("Sight");
    hand.at("Angle offset").then([this] { station.sight(45, 90, 50); }).tap("Prism");
    hand.at("Angle offset").tap("Accept").at("New point").tap("Cancel");
    hand.at("Angle offset").tap("Accept").at("New point").tap("Add note");
    hand.at("Note of point").enter("Note", "oak, hollow").picture("note").tap("Use");
    hand.at("New point").tap("Store").at("Angle offset").tap("Done");
    hand.at({}).then([this] { station.sight(90, 90, 100); });
    press(KeyId::DistanceOffset)
        .tap("Measure")
        .at("Distance offset")
        .enter("Along the sight", "0.5 m")
        .enter("Sideways", "2 m")
        .enter("Vertical", "-1.2 m");
    hand.tap("Cancel").see("not stored yet").tap("Go back").at("Distance offset");
    hand.tap("Use").at("New point").tap("Store").at({});
    press(KeyId::DistanceOffset).tap("Measure").at("Distance offset").enter("Vertical", "0.8 m"); // upwards again
    hand.tap("Use").at("New point").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {1048.4923, 1991.4495, 99.5}}, {"4", {1069.6500, 1927.5216, 98.3}},
        {"5", {1070.7107, 1929.2893, 100.3}}});
    EXPECT_EQ(bench.points.pointRecord("3").value().note, "oak, hollow");
}

TEST(MethodsWithADistanceMeter, ItsReadingAnswersThePageInFeet)
{
    Program program;
    StandardStation station(program, t2::model::Disto2D, makeFront(t2::GetModelName(t2::model::Disto2D).toLatin1()));
    program.newProject("Yard", ProjectKind::Awkward);
    station.connect();
    station.sim.change([](StationWorld &world) { world.sightWall(0, 90, 100); });
    CManualDistanceDlg dialog("Taped", CManualDistanceDlg::HorizontalOnly, program.bench().units, station.station());
    program.hand.then([&] { EXPECT_EQ(dialog.DoModal(), CXGDialog::Ok); }).at("Taped");
    program.hand.then([&] { station.sim.withFront<PlainFront>([](PlainFront &front) { front.isKeyPressed = true; }); });
    program.hand.at({}).until("the distance", [&] { return dialog.distance() > 0; });
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(dialog.distance(), 328.0833, 0.005);
}

} // namespace
