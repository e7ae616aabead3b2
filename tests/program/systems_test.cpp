// Checks that the system, datum shift and geoid in force are those that were recorded, from the first position on.
#include "gnssrover.h"
#include "instrument/ui/instrumenttools.h"
#include "kit/geodesy/definitiontext.h"
#include "kit/geodesy/dictionary.h"
#include "project/cogohistory.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "shell/ui/subjects/projecttools.h"
#include "uikit/ui/controls/tapguard.h"

#include <cmath>

namespace {

const QString countryQuestion = "Which country is the site in?", systemTitle = "Coordinate system";

struct Systems : testing::Test {
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;

    Instrument &instrument() { return bench.subjects.get<InstrumentTools>().instruments().current(); }
    Pnt point(const QString &name) { return bench.points.pointRecord(name).value_or(Pnt()); }
    void storeAs(const QString &name)
    {
        hand.tap("Accept").at("New point").enter("Name", name).tap("Store").at({});
        hand.until("the point " + name, [this, name] { return bench.points.PointExists(name); });
    }
    void measure(const QString &name)
    {
        hand.at({}).tap("Measure").at("Measure");
        storeAs(name);
        hand.until("the end", [this] { return !instrument().isMeasuring(); });
    }
    void changeSystem(const QString &name)
    {
        hand.menu("Settings", systemTitle).at(systemTitle).select("System", name).tap("Use");
    }
};

} // namespace

TEST_F(Systems, AnOldDatumIsSettledByTheFirstPosition)
{
    // At the border of two countries.
    GnssRover rover(program, {.latitude = 38.88, .longitude = -6.97, .rate = 20, .noiseFactor = 0});
    program.newProject("Site");
    program.addPoint("STAKE", {676210, 4305630, 300});
    bench.settings->coordinateSystems << "ED50.UTM-29N";
    rover.useSystem("ED50.UTM-29N");
    rover.connectByTaps();
    hand.tap("Measure").at(countryQuestion).picture("datum-shifts").tap("Cancel").menu("Stake out", "Points");
    hand.at(countryQuestion).row("Spain - onshore mainland except northwest (north of 41°30'N and west of 4°30'W).");
    PntXYZ staked;
    hand.tap("Use").at("Stake points").tap("Stake").at({}).tap("Info").at("Info").tap("Done").at({}).then([&] {
        staked = instrument().live()->place;
    });
    hand.tap("Stop").at("Menu").tap("Map");
    measure("1");
    ASSERT_TRUE(program.run());
    const ProjectSystem settled = bench.coordSys.GetProjectSystem();
    EXPECT_EQ(settled.datumShift, "Inverse of ED50 to WGS 84 (28)");
    EXPECT_TRUE(point("1").IsNear(staked, 1e-3)) << "staking stands where measuring does";
    program.reopenProject();
    EXPECT_EQ(bench.coordSys.GetProjectSystem(), settled);
    measure("2");
    changeSystem("ED50 / UTM zone 29N");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.coordSys.GetProjectSystem(), settled);
}

TEST_F(Systems, HeightsFollowAnotherGeoid)
{
    const QString geoid = "egm96.gtx", none = "None";
    ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", bench.dictionary.folder() + '/' + geoid));
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Site");
    bench.settings->coordinateSystems << "UTM83-11";
    rover.useSystem();
    rover.connectByTaps();
    measure("1");
    measure("2");
    double ellipsoidal = 0;
    const auto choose = [&](const QString &name) {
        hand.menu("Settings", systemTitle).at(systemTitle).select("Geoid", name).tap("Use").at("Menu").tap("Map");
    };
    hand.then([&] { ellipsoidal = point("1").z; });
    choose(geoid);
    for (const QString &next : {none, geoid}) // switches the geoid off and on again
        choose(next);
    ASSERT_TRUE(program.run());
    EXPECT_GT(std::abs(ellipsoidal - point("1").z), 5);
    for (const char *when : {"live", "recomputed"}) {
        SCOPED_TRACE(when);
        for (const char *name : {"1", "2"})
            EXPECT_NEAR(point(name).z, instrument().live()->place.z, 1e-3) << "old and new points lie on one surface";
        ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    }
}

// A point that was computed from an ellipsoidal height has one, too, but no number shows that.
TEST_F(Systems, ResultsPassNoJudgementOnHeights)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Site");
    rover.useSystem();
    rover.connectByTaps();
    measure("1");
    hand.menu("Survey", "Key in points").at("Key in points").enter("Name", "BENCH").enter("Northing", "5661010");
    hand.enter("Easting", "614930").enter("Elevation", "1290").tap("Store").tap("Done").at("Menu").tap("Map").at({});
    hand.menu("Calculations", "Inverse").enter("From", "1").enter("To", "BENCH").tap("Report").at("Inverse");
    hand.see("1 to BENCH").tap("Back").at({}).tap("Done").menu("Import and export", "Export DXF").at("Export DXF");
    hand.tap("Export").tap("Save").at("Import and export").see("was written").tap("Back").at("Menu").tap("Map");
    EXPECT_TRUE(program.run());
    tapguard::setDelay(20);
    const QString inverse = readCogoHistory(bench.project.place());
    EXPECT_TRUE(inverse.contains("1 to BENCH") && !inverse.contains("llipsoidal")) << inverse.toStdString();
}

// The system may be edited for another project, or replaced by an import.
TEST_F(Systems, AnEditedSystemMovesPointsOnceItIsChosen)
{
    const auto define = [this](int east) {
        const QString text = QString("SITE:1 TM datum=0 p1=-117 scale=1 a=6378137 b=6356752.3 east=%1 end").arg(east);
        EXPECT_TRUE(bench.dictionary.store(geodesy::definitionFromText(text, "SITE:1").value()));
    };
    GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Site");
    bench.settings->coordinateSystems << "SITE:1";
    define(500000);
    rover.useSystem("SITE:1");
    rover.connectByTaps();
    measure("1");
    hand.then([&] { define(600000); });
    measure("2");
    hand.then(
        [this] { QTimer::singleShot(0, &bench.frame, [this] { OpenProject(bench, program.projectFolder("Site")); }); });
    hand.at("Project files").tap("Start work").at("Site").see("SITE:1 on this device differs").tap("Continue");
    measure("3");
    double before = 0;
    hand.then([&] { before = point("1").x; }).menu("Settings", systemTitle).at(systemTitle).tap("Use");
    hand.at("Menu").tap("Map");
    measure("4");
    ASSERT_TRUE(program.run());
    for (const char *when : {"live", "recomputed"}) {
        SCOPED_TRACE(when);
        for (const char *name : {"2", "3", "4"})
            EXPECT_TRUE(point(name).IsNear(point("1"), 1e-3)) << name;
        EXPECT_NEAR(point("1").x - before, 100000, 1e-3);
        ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    }
}

// If the records of a project name two old datums, the project has two datum shifts.
TEST_F(Systems, AnOffsetPointFollowsFromOneOldDatumToAnother)
{
    GnssRover rover(program, {.latitude = 52.1, .longitude = 5.2, .rate = 20, .noiseFactor = 0});
    program.newProject("Site");
    bench.settings->coordinateSystems = QStringList{"ED50.UTM-31N", "AMERSFOORT.RD-NEW"};
    rover.useSystem("ED50.UTM-31N");
    rover.connectByTaps();
    hand.tap("Measure").at(countryQuestion).row("Netherlands - offshore North Sea.").tap("Use").at("Measure");
    storeAs("1");
    hand.tap("Point").at("Set up and measure").tap("Offset point").at({}).tap("Measure").at("Measure").tap("Offset");
    hand.at("Offset").enter("Azimuth to the point", "90").enter("Horizontal distance", "100");
    hand.enter("Height difference", "0");
    storeAs("2");
    changeSystem("Amersfoort / RD New");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    for (const char *when : {"live", "recomputed"}) {
        SCOPED_TRACE(when);
        // Expected value: echo "52.1 5.2" | cs2cs EPSG:4326 EPSG:28992
        EXPECT_NEAR(point("1").x, 141300, 2000);
        EXPECT_NEAR(std::hypot(point("2").x - point("1").x, point("2").y - point("1").y), 100, 0.05);
        EXPECT_NEAR(point("2").x - point("1").x, 100, 0.5) << "the grids' norths differ by a degree at most";
        ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    }
}

TEST_F(Systems, AMarkKeepsOnePlaceThroughChangesThatAreTakenBack)
{
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    const QString fitTitle = "Fit to control", unitsTitle = "Units and scale";
    bench.settings->coordinateSystems << "UTM83-12";
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings}) {
        SCOPED_TRACE(int(trial));
        program.newProject(QString("Site %1").arg(int(trial)), trial);
        rover.useSystem();
        if (trial == ProjectKind::Plain)
            rover.connectByTaps();
        int points = 0;
        const auto expectOnePlace = [&](const std::string &after) {
            for (const CgPoint *each : bench.points.collection()->points())
                EXPECT_TRUE(point(each->getName()).IsNear(point("1"), 1e-3))
                    << after << ", " << each->getName().toStdString();
        };
        const auto measureAfter = [&](const char *change) {
            measure(QString::number(++points));
            hand.then([=] { expectOnePlace(change); });
        };
        const auto fit = [&](const QString &field, const QString &value) {
            hand.menu("Survey", fitTitle)
                .at(fitTitle)
                .enter(field, value)
                .tap("Apply")
                .see("Convert the stored")
                .tap("Convert");
            hand.at(fitTitle).tap("Done").at("Menu").tap("Map").at({});
        };
        const auto changeSystemAndApply = [&](const QString &name) {
            changeSystem(name);
            hand.at("Menu").tap("Map").at({});
            fit("Shift east", "0");
        };
        measureAfter("nothing");
        Pnt first;
        hand.then([&] { first = point("1"); });
        hand.menu("Settings", unitsTitle).at(unitsTitle).enter("Scale factor", "0.9991").tap("Use");
        hand.at("Menu").tap("Map").at({});
        measureAfter("another scale");
        fit("Shift east", "10");
        fit("Height shift", "2");
        measureAfter("a fit");
        hand.then([&] { EXPECT_NEAR(point("1").x, first.x + 10, 1e-3); });
        fit("Height shift", "0");
        fit("Shift east", "0");
        measureAfter("the fit was taken back");
        hand.then([&] { EXPECT_TRUE(point("1").IsNear(first, 1e-3)); });
        changeSystemAndApply("NAD83 / UTM zone 12N");
        hand.tap("Measure").at("Measure").tap("Cancel").tap("End").at({});
        hand.until("the end", [this] { return !instrument().isMeasuring(); });
        measureAfter("another zone");
        changeSystemAndApply("NAD83 / UTM zone 11N");
        measureAfter("the zone before");
        ASSERT_TRUE(program.run());
        program.reopenProject();
        expectOnePlace("reopening");
        measureAfter("a night");
        ASSERT_TRUE(program.run());
        ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        expectOnePlace("recomputing");
        EXPECT_TRUE(point("1").IsNear(first, 1e-3));
    }
}

TEST_F(Systems, PointPairsFollowIntoAnotherSystem)
{
    GnssRover rover(program, {.rate = 50, .noiseFactor = 0});
    const QString fitTitle = "Fit to control";
    const std::pair<double, double> marks[] = {{51.089, -115.359}, {51.091, -115.358}, {51.0885, -115.355}};
    bench.settings->coordinateSystems << "UTM83-12";
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings}) {
        SCOPED_TRACE(int(trial));
        program.newProject(QString("Site %1").arg(int(trial)), trial);
        rover.useSystem();
        for (int i = 0; i < 3; ++i) {
            const PntXYZ grid = bench.coordSys.positionsOnGrid().toProject(marks[i].first, marks[i].second, 50).point;
            program.addPoint(QChar('A' + i), {grid.x + 700, grid.y - 300, grid.z + 5});
        }
        if (trial == ProjectKind::Plain)
            rover.connectByTaps();
        hand.at({}).tap("Point").at("Set up and measure").tap("Fit to control").at({});
        for (int i = 0; i < 3; ++i) {
            rover.walkTo(marks[i].first + 1e-9 * int(trial), marks[i].second);
            hand.tap("Measure").at("Measure").tap("Accept").at("Point pair").tap("Skip");
            hand.enter("Control point", QChar('A' + i)).tap("Store").at("Point pairs").tap("Done").at({});
        }
        hand.tap("Fit to control").at("Set up and measure").tap("Point").at({});
        changeSystem("NAD83 / UTM zone 12N");
        hand.at(systemTitle).see("keep their coordinates").tap("Continue").at("Menu").tap("Map").at({});
        hand.menu("Survey", fitTitle).at(fitTitle).tap("Point pairs").at("Point pairs").tap("Compute").tap("Done");
        hand.at(fitTitle).press(Qt::Key_Return).see("Convert the stored").tap("Later");
        hand.at(fitTitle).tap("Done").at("Menu").tap("Map").at({});
        hand.tap("Measure").at("Measure");
        storeAs("1");
        hand.until("the end", [this] { return !instrument().isMeasuring(); });
        ASSERT_TRUE(program.run());
        const Pnt control = point("C"), measured = point("1");
        EXPECT_NEAR(measured.x, control.x, 5e-3);
        EXPECT_NEAR(measured.y, control.y, 5e-3);
    }
}
