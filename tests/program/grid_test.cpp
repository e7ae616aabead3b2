// Tests the way from the choice of a coordinate system to points that fit the control points of the site.
#include "coordsys/localtransformation.h"
#include "coordsys/systemeditor.h"
#include "foundation/files/wholefile.h"
#include "gnssrover.h"
#include "instrument/ui/observationtoolbar.h"
#include "job/jobstate.h"
#include "project/projectcoordsys.h"
#include "shell/ui/quillmarkview.h"
#include "survey/localization/sitefit.h"
#include "treesteps.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/forms/valuecard.h"

namespace {

const QString moveTitle = "Rotate, shift, scale", fitTitle = "Fit to control";

void expectAt(Program &program, const QString &name, const PntXYZ &expected)
{
    const Pnt point = program.bench().points.pointRecord(name).value_or(Pnt());
    EXPECT_TRUE(point.IsNear(expected, 1e-4))
        << qPrintable(name) << qPrintable(QString::asprintf(": %.5f %.5f %.5f", point.x, point.y, point.z));
}

} // namespace

TEST(Grid, TheSystemJustChosenIsTheOneUsed)
{
    Program program;
    program.newProject("Site");
    SurveyorHand &hand = program.hand;
    hand.menu("Settings", "Coordinate system").at("Find system").tap("Cancel");
    hand.at("Coordinate system").press(Qt::Key_Return).press(Qt::Key_Return).press(Qt::Key_Return);
    hand.at("Find system").tap("Cancel");
    hand.at("Coordinate system").tap("Use").at("No system chosen").tap("Continue");
    hand.at("Coordinate system").tap("Edit List");
    hand.at("My list of systems").tap("Add Predefined");
    hand.at("Find system").type("32611").tap("Use");
    hand.at("My list of systems").tap("Use");
    hand.at("Coordinate system").see("ellipsoidal").tap("Use");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_EQ(program.bench().job.coordinateSystem, "UTM84-11N");
}

TEST(Grid, AChangedSystemOfOnesOwnIsInForceAtOnce)
{
    Program program;
    program.newProject("Site");
    Workbench &bench = program.bench();
    SystemEditor editor(bench.dictionary, bench.units, SystemEditor::Copy, "UTM84-11N");
    editor.setName("SITE:1");
    ASSERT_FALSE(editor.save());
    bench.settings->coordinateSystems << "SITE:1";
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"SITE:1", "Ellipsoidal", {}}));

    SurveyorHand &hand = program.hand;
    const auto changeZone = [&](const char *zone) -> SurveyorHand & {
        hand.menu("Settings", "Coordinate system").at("Coordinate system").tap("Edit List");
        hand.at("My list of systems").row("WGS 84 / UTM zone 11N").tap("Edit User-Defined").at("My coordinate system");
        typeInTree(program, "Zone", zone).tap("Save").at("My list of systems").see("applies to positions from now on");
        return hand.tap("Cancel").at("Coordinate system").tap("Cancel");
    };
    const auto expectMiddle = [&](double longitude) {
        ASSERT_TRUE(program.run());
        double east = 0;
        bench.positions.ProcessPosition(49, longitude, 0, nullptr, &east, nullptr);
        EXPECT_NEAR(east, 500000, 1e-4);
    };
    changeZone("12").at("Menu").tap("Map");
    expectMiddle(-111);

    // Points that were measured in the system stay where they are.
    Pnt measured(500000, 5427000, 0);
    measured.name = "1";
    ASSERT_FALSE(bench.points.AddOrReplacePoint({.record = measured,
        .origin = PointOrigin::measured(PointOrigin::OnGround),
        .position = GnssPosition{.latitude = 49, .longitude = -111, .height = 0}}));
    changeZone("14").at("Menu").tap("Map");
    expectMiddle(-99);
}

TEST(Grid, PointsAreRotatedShiftedAndScaledAndPutBack)
{
    // The expected positions come from cct +proj=affine.
    const struct {
        ProjectKind trial;
        const char *angle, *east;
        PntXYZ pivot, moved;
    } rows[] = {{ProjectKind::Plain, "-27", "90", {1000, 2000, 10}, {1027.85586, 2081.38996, 12.5}},
        {ProjectKind::Awkward, "-30", "300", {2500000, 5000000, 10}, {2500027.84986, 5000081.38996, 12.5}}};
    Program program;
    SurveyorHand &hand = program.hand;
    for (const auto &row : rows) {
        program.newProject(row.east, row.trial);
        const PntXYZ start{row.pivot.x + 30, row.pivot.y + 40, 12};
        program.addPoint("1", row.pivot);
        program.addPoint("2", start);
        program.addPoint("3", start);
        hand.menu("Calculations", moveTitle).at(moveTitle).tap("Undo").see("no move");
        hand.enter("Angle, clockwise", row.angle).tap("Move").see("needs a pivot").tap("Continue");
        hand.enter("Pivot point", "1").picture("move-rotate").tap("Scale").enter("Base point", "1");
        hand.enter("Scale factor", "1,234").tap("Move").at("Scale factor").tap("Continue");
        hand.at(moveTitle).enter("Scale factor", "1.5").tap("Shift").enter("Northing", "5").enter("Elevation", "0.5");
        hand.enter("Direction", row.east).enter("Distance", "10").picture("move-shift").tap("Move");
        hand.see("Which points").type("2").press(Qt::Key_Return).at("Menu").tap("Map");
        ASSERT_TRUE(program.run());
        expectAt(program, "2", row.moved);
        expectAt(program, "3", start);

        hand.menu("Data", "Points").at("Points").row("3").tap("More").tap("Move");
        hand.at(moveTitle).tap("Keep").tap("Undo").see("Undo the last move").tap("Undo");
        hand.then([&] { expectAt(program, "2", start); }).tap("Move");
        hand.at("Points").tap("Done").at("Menu").tap("Map");
        ASSERT_TRUE(program.run());
        program.reopenProject();
        expectAt(program, "2", start);
        expectAt(program, "3", row.moved);
    }
}

TEST(Grid, PairsAreTypedPickedAndDeleted)
{
    Program program;
    program.newProject("Site");
    program.addPoint("1", {1000, 2000, 10});
    program.addPoint("2", {1100, 2000, 11});
    program.addPoint("GPS", {900, 2100, 61});
    SurveyorHand &hand = program.hand;
    hand.menu("Survey", fitTitle).at(fitTitle).tap("Point pairs").at("Point pairs").picture("pairs-none").tap("New");
    hand.at("Point pair").enter("Northing", "2000").enter("Easting", "900").tap("Store").see("control point");
    hand.tap("Continue").enter("Control point", "1").picture("pair").tap("Store");
    hand.at("Point pairs").tap("New").at("Point pair").tap("From a measured point");
    hand.at({}).tapMap({900, 2100, 0}).tap("Use").at("Point pair").enter("Control point", "1").tap("Store");
    hand.see("already has a pair").tap("Continue").enter("Control point", "2").tap("Store");
    hand.at("Point pairs").picture("pairs-invalid").tap("Keep the scale at 1").row("1").tap("Edit");
    hand.at("Point pair").enter("Elevation", "60").tap("Store");
    hand.at("Point pairs").tap("Compute").see("Fewer than three").tap("Continue").row("1").tap("Edit");
    hand.at("Point pair").tap("Delete").see("Delete the pair").tap("Delete");
    hand.at("Point pairs").tap("Done").see("was not computed").tap("Continue");
    hand.at(fitTitle).enter("Scale", "0").tap("Done").at("Scale").tap("Continue");
    hand.at(fitTitle).enter("Scale", "1.0001").enter("Height shift", "10'6\"").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_TRUE(SiteFit(program.bench().project).options().fixesScale) << "decided once for the project";
    const JobState &job = program.bench().job;
    ASSERT_EQ(job.localizationPoints.size(), 1u);
    EXPECT_EQ(job.localizationPoints[0].sourceElevation, 61);
    EXPECT_NEAR(job.station.localization.rotation, 90, 1e-9);
    EXPECT_EQ(job.station.localization.scale, 1.0001);
    EXPECT_NEAR(job.station.localization.heightShift, 10.5 * 0.3048, 1e-4);
}

TEST(Grid, ATurnedSiteIsFittedWithTheReceiver)
{
    // The coordinates of the site are those of cs2cs, rotated, scaled and with small errors. The expected fits come
    // from NumPy's lstsq.
    const struct {
        ProjectKind trial;
        PntXYZ second, third;
        double rotation, scale;
        PntXYZ detail;
    } rows[] = {{ProjectKind::Plain, {1084.377, 5217.464, 50}, {1276.033, 4926.325, 50}, 5.0008215, 1.000126101,
                    {1182.00148, 5099.64004, 50}},
        {ProjectKind::Plain, {1217.494, 4915.633, 50}, {926.295, 4723.977, 50}, 95.0043392, 1.000213871,
            {1099.64078, 4817.99659, 50}},
        {ProjectKind::Awkward, {548.024, 4382.438, 50}, {187.775, 5467.962, 50}, 199.9994363, 1.000221080,
            {338.61795, 4838.77666, 50}}};
    const std::pair<double, double> controls[] = {{51.089, -115.359}, {51.091, -115.358}, {51.0885, -115.355}};
    Program program;
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    SurveyorHand &hand = program.hand;
    for (const auto &row : rows) {
        program.newProject(QString::number(int(row.rotation)), row.trial);
        rover.useSystem();
        program.addPoint("A", {1000, 5000, 50});
        program.addPoint("B", row.second);
        program.addPoint("C", row.third);
        if (&row == rows)
            rover.connectByTaps();
        rover.walkTo(51.090, -115.3565);
        hand.at({}).tap("Measure").at("Measure").tap("Accept").at("New point").enter("Name", "7").tap("Store");
        hand.at({}).tap("Point").at("Set up and measure").tap("Fit to control");
        for (const auto &control : controls) {
            rover.walkTo(control.first, control.second);
            hand.tap("Measure").at("Measure").tap("Accept").at("Point pair").see("as a point").tap("Skip");
            hand.enter("Control point", QChar('A' + int(&control - controls))).tap("Store");
            hand.at("Point pairs").tap("Compute"); // so that the next pair is measured with a transformation in force
            if (&control != controls + 2)
                hand.tap("Continue"); // too few pairs for a full fit
            hand.at("Point pairs").picture("pairs-fitted").tap("Done").at(fitTitle).tap("Done");
        }
        hand.at({}).menu("Survey", fitTitle).at(fitTitle).picture("fit").tap("Apply");
        hand.see("Convert the stored").picture("fit-apply").tap("Convert");
        hand.at(fitTitle).tap("Done").at("Menu").tap("Map");
        ASSERT_TRUE(program.run());
        expectAt(program, "7", row.detail);
        program.reopenProject();
        expectAt(program, "7", row.detail);
        ASSERT_FALSE(program.bench().project.Replay(ReplayMode::RecomputeAll));
        expectAt(program, "7", row.detail);
        expectAt(program, "B", row.second);
        const auto &fit = program.bench().job.station.localization;
        EXPECT_NEAR(std::remainder(fit.rotation - row.rotation, 360), 0, 1e-5);
        EXPECT_NEAR(fit.scale, row.scale, 2e-7);
    }
}

/// Fits the site to point A by one pair, and returns to measuring points.
static void fitToA(SurveyorHand &hand)
{
    hand.tap("Point").at("Set up and measure").tap("Fit to control").at({}).tap("Measure").at("Measure").tap("Accept");
    hand.at("Point pair").see("as a point").tap("Skip").enter("Control point", "A").tap("Store");
    hand.at("Point pairs").tap("Compute").tap("Continue").tap("Done").at(fitTitle).tap("Done");
    hand.at({}).tap("Fit to control").at("Set up and measure").tap("Point").at({});
}

TEST(Grid, APairTakesTheGridPlaceOfAPointThatWasMeasuredUnderATransformation)
{
    Program program;
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    program.newProject("Site");
    rover.useSystem();
    program.addPoint("A", {1000, 5000, 50});
    program.addPoint("B", {1150, 5100, 50});
    rover.connectByTaps();
    fitToA(hand);
    rover.walkTo(51.090, -115.357);
    hand.tap("Measure").at("Measure").tap("Accept").at("New point").enter("Name", "7").tap("Store").at({});
    hand.until("the point", [&] { return bench.points.PointExists("7"); });
    hand.then([&] { bench.view.ZoomExtents(); }); // the track in the former coordinates must be gone there
    hand.menu("Survey", fitTitle).at(fitTitle).tap("Point pairs").at("Point pairs").tap("New");
    hand.at("Point pair").tap("From a measured point").at({});
    hand.then([&] { program.tapMap(*bench.points.pointRecord("7")); }).tap("Use");
    hand.at("Point pair").enter("Control point", "B").tap("Store").at("Point pairs").tap("Done");
    hand.tap("Continue").at(fitTitle).tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    ASSERT_EQ(bench.job.localizationPoints.size(), 2u);
    EXPECT_NEAR(bench.job.localizationPoints[1].sourceEast, 615062.156, 1e-3); // from cs2cs EPSG:4979 EPSG:26911
    EXPECT_NEAR(bench.job.localizationPoints[1].sourceNorth, 5661117.187, 1e-3);
}

TEST(Grid, PairsAreCollectedWithoutAWordAboutComputing)
{
    Program program;
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    SurveyorHand &hand = program.hand;
    program.newProject("Site");
    rover.useSystem();
    program.addPoint("A", {1000, 5000, 50});
    program.addPoint("B", {1150, 5100, 50});
    rover.connectByTaps();
    hand.tap("Point").at("Set up and measure").tap("Fit to control").at({});
    for (const char *name : {"A", "B"}) {
        hand.tap("Measure").at("Measure").tap("Accept").at("Point pair").tap("Skip").enter("Control point", name);
        hand.tap("Store").at("Point pairs").tap("Done").at({});
        rover.walkTo(51.090, -115.357);
    }
    ASSERT_TRUE(program.run());
    EXPECT_EQ(program.bench().job.localizationPoints.size(), 2u);
}

TEST(Grid, TheChosenPointsAreTransformed)
{
    Program program;
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    program.newProject("Site");
    rover.useSystem();
    bench.job.station.localization.shiftEast = 0.25;
    rover.connectByTaps();
    hand.tap("Measure").at("Measure").tap("Accept").at("New point").enter("Name", "7").tap("Store").at({});
    hand.until("the point", [&] { return bench.points.PointExists("7"); }).then([&] {
        program.addPoint("GRID", {614900, 5661000, 1308});
    });
    hand.menu("Data", "Points").at("Points").tap("Several").row("7").row("GRID").tap("More").tap("To site");
    hand.see("Apply the fit to control to the selected points").tap("Apply").at("Points").see("2 points").tap("Done");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    expectAt(program, "7", {614924.5794 + 0.5, 5661002.8674, 1308});
    expectAt(program, "GRID", {614900.25, 5661000, 1308});
}

TEST(Grid, AHeightSaysThatItIsEllipsoidalUntilItIsTiedToTheSite)
{
    Program program;
    GnssRover rover(program);
    program.newProject("Yard");
    rover.useSystem();
    rover.connectByTaps();
    const auto isEllipsoidal = [&] {
        QStringList texts;
        auto *readout = static_cast<CObservationToolbar *>(program.app.frame().readout());
        readout->ShowPage(1);
        readout->mapTexts([&](const QString &text) { return texts << text, text; });
        return texts.contains("Ell. height");
    };
    program.hand.at({}).until("the label", isEllipsoidal).picture("ellipsoidal-height");
    const auto measuresEllipsoidal = [&] {
        QStringList texts;
        for (auto *card : program.app.frame().pages().top()->findChildren<ValueCard *>())
            card->mapTexts([&](const QString &text) { return texts << text, text; });
        return texts.contains("Ellipsoidal height");
    };
    program.hand.tap("Measure").at("Measure").until("its name", measuresEllipsoidal).tap("Accept");
    program.hand.at("New point").enter("Name", "7").tap("Store").at({}).then([&] {
        program.addPoint("peg", {500000, 5400000, 10});
    });
    program.hand.menu("Stake out", "Points").at("Stake points");
    program.hand.enter("Point", "7").enter("Ellipsoidal height", "12").picture("stake-above-ellipsoid");
    program.hand.enter("Elevation", "13").tap("Cancel").at("Menu").tap("Map").at({});
    program.hand.then([&] { program.bench().job.station.localization.heightShift = -17; });
    program.hand.until("an elevation", [&] { return !isEllipsoidal(); });
    ASSERT_TRUE(program.run());
}
