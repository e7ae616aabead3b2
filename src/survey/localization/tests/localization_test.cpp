#include "coordsys/gpsposition.h"
#include "job/footing/consequences.h"
#include "job/replay/projectpositionconverter.h"
#include "kit/geodesy/dictionary.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "project/tests/projectfixture.h"
#include "survey/control/rawedit.h"
#include "survey/localization/pointmover.h"
#include "survey/localization/sitefit.h"
#include "survey/setup/checks.h"

#include <cmath>
#include <csignal>
#include <sys/resource.h>

namespace {

struct Site : testing::Test {
    Office office;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CQuillmarkDoc project{office.settings, office.settingsFile(), office.surveyor};
    ProjectCoordSys coordSys{project, positions, office.surveyor, [] {}};
    CSvPnts &points = project.points();

    void SetUp() override
    {
        ASSERT_TRUE(project.CreateProject(office.folderOfProject()));
        ASSERT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    }
    void type(const QString &name, double east, double north, double elevation = undefined)
    {
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = namedPoint(name, east, north, elevation), .origin = PointOrigin::asBefore(), .replace = true}));
    }
    /// At 536387.8082 E, 5455367.9809 N, by cs2cs.
    void measure(const QString &name)
    {
        GnssPointRecord epoch;
        epoch.latitude = 49.25, epoch.longitude = -116.5, epoch.height = 500;
        Pnt point(coordSys.positions().toProject(epoch.latitude, epoch.longitude, epoch.height).point);
        point.name = name;
        RawRecords records = project.rawFile().records();
        records.WriteGnssStatistics(point, 2, epoch);
        ASSERT_FALSE(points.AddOrReplacePoint({.record = point,
                                                  .origin = PointOrigin::measured(PointOrigin::OfGround),
                                                  .replace = true,
                                                  .position = GnssPosition{49.25, -116.5, 500}},
            records));
    }
    /// Sets up on the station, and shoots a point 100 to the east of it.
    void shoot(const QString &station, const QString &name, const QString &backsight = {})
    {
        COrientate &orientation = project.job().orientation;
        orientation.SetOccupiedPoint(station);
        orientation.SetBacksightPoint(backsight);
        orientation.backsightShot = {0, 90, 0, 0};
        orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;
        project.rawFile().WriteHeights(0, 0, true);
        project.rawFile().WriteSetupCheck();
        const Pnt from = *points.pointRecord(station);
        const Pnt point = namedPoint(name, from.x + 100, from.y, from.z);
        RawRecords records = project.rawFile().records();
        records.WriteSideshot(from, point, {90, 90, 100, 0});
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records));
    }
    void expectAt(const QString &name, const PntXYZ &expected)
    {
        const Pnt point = points.pointRecord(name).value_or(Pnt());
        EXPECT_TRUE(point.IsNear(expected, 1e-4))
            << qPrintable(name) << qPrintable(QString::asprintf(": %.4f %.4f %.4f", point.x, point.y, point.z));
    }
    /// Live, after reopening, and after recomputing.
    void expectAlways(const std::function<void()> &check)
    {
        check();
        ASSERT_TRUE(project.OnOpenDocument(office.folderOfProject()));
        check();
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        check();
    }
    /// With another raw data file from now on.
    void goOnWith(const QString &file, bool isNew = true)
    {
        office.surveyor.review = [&](ProjectFiles &files) {
            files.rawFile = file;
            files.startsNewRawFile = isNew;
        };
        ASSERT_TRUE(project.OnOpenDocument(office.folderOfProject()));
        office.surveyor.review = {};
        ASSERT_TRUE(coordSys.apply(CGPSPosition::Silently));
    }
    /// In the last record of that kind, or the one so many before.
    void correctLast(const char *kind, int field, double by, qsizetype before = 0)
    {
        QStringList lines;
        ASSERT_FALSE(readRawLines(project.rawFile(), lines));
        qsizetype line = lines.size();
        do {
            while (--line >= 0 && !lines[line].startsWith(kind)) {
            }
            ASSERT_GE(line, 0);
        } while (before-- > 0);
        QStringList fields = lines[line].split(u',');
        fields[field] = fields[field].left(2) + QString::number(fields[field].mid(2).toDouble() + by, 'f', 4);
        const RawEdit edit{RawEdit::Replace, line, fields.join(u','), 1, project.recordedPositions()};
        ASSERT_FALSE(applyRawEdit(project.rawFile(), edit, lines));
        ASSERT_FALSE(project.Replay(ReplayMode::RestoreState));
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    }
    void fitByShift(const QString &control)
    {
        SiteFit fit(project);
        ASSERT_FALSE(fit.storePair(control, {536387.8082, 5455367.9809, 500}, PairBoth));
        ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
        ASSERT_FALSE(fit.recordParameters());
    }
};

} // namespace

TEST_F(Site, PairsAndParametersComeBackAsTheyWere)
{
    for (const char *name : {"kept", "flat", "deleted"})
        type(name, 1, 2, 3);
    SiteFit fit(project);
    ASSERT_FALSE(fit.storePair("deleted", {7, 8, 9}, PairBoth));
    ASSERT_FALSE(fit.storePair("kept", {10.123456, 20, 30}, PairVertical));
    ASSERT_FALSE(fit.storePair("flat", {40, 50, undefined}, PairHorizontal));
    ASSERT_FALSE(fit.recordPairs());
    ASSERT_FALSE(fit.deletePair("deleted"));
    fit.transformation().SetParameters({.northSlope = 0.0000049});
    ASSERT_FALSE(fit.recordParameters());
    const qint64 size = project.rawFile().size();
    ASSERT_FALSE(fit.recordParameters());
    EXPECT_EQ(project.rawFile().size(), size) << "nothing has changed";

    expectAlways([&] {
        const auto &pairs = project.job().localizationPoints;
        ASSERT_EQ(pairs.size(), 2u);
        EXPECT_EQ(pairs[0].usage, PairVertical);
        EXPECT_EQ(pairs[0].sourceEast, 10.123456);
        EXPECT_EQ(pairs[1].sourceNorth, 50);
        EXPECT_FALSE(isDefined(pairs[1].sourceElevation));
        EXPECT_EQ(project.job().station.localization.northSlope, 0.0000049);
    });
}

TEST_F(Site, TheMoveAtTheSiteIsMillimetresWhereTheShiftIsThousandsOfKilometres)
{
    SiteFit fit(project);
    fit.transformation().SetParameters({.originEast = 597850,
        .originNorth = 6643850,
        .shiftEast = 597850.001,
        .shiftNorth = 6643850.002,
        .heightShift = -0.01});
    EXPECT_FALSE(fit.moveAtSite());
    for (const auto &[name, place] : {std::pair("A", PntXYZ{597800, 6643800}), {"B", {597900, 6643900, 80}}}) {
        type(name, place.x, place.y, 80);
        ASSERT_FALSE(fit.storePair(name, place, PairHorizontal));
    }
    const PntXYZ move = fit.moveAtSite().value();
    EXPECT_NEAR(move.x, 0.001, 1e-6);
    EXPECT_NEAR(move.y, 0.002, 1e-6);
    EXPECT_NEAR(move.z, -0.01, 1e-6);
}

TEST_F(Site, WhatWasTransformedFollowsWhatIsLearnedOfItsStation)
{
    type("S", 100, 200, 5);
    shoot("S", "before");
    const LocalTransformation toSite{.shiftEast = 5000, .rotation = 10, .heightShift = 100, .northSlope = 1e-4};
    ASSERT_EQ(
        points.TransformSelected({"S", "before"}, [&](const PntXYZ &place) { return TransformPoint(toSite, place); }),
        2);
    PntXYZ before = *points.pointRecord("before");
    shoot("S", "since");
    RawRecords records = project.rawFile().records();
    writeBenchmark(records, {{0, 90, 50, 0}, 0, points.pointRecord("S")->z + 0.25}, project.job());
    ASSERT_FALSE(project.Adjust(records));
    before.z += 0.25;
    expectAlways([&] { expectAt("before", before); });
}

// Its own elevation was measured, and that of its site raised since.
TEST_F(Site, WhatWasShotFromAGnssPointBeforeItMovedFollowsItsBenchmark)
{
    measure("G");
    shoot("G", "before");
    ASSERT_FALSE(PointMover(project).ApplyToPoints({.offset = {0, 0, 100}}, {"G", "before"}).failure);
    PntXYZ before = *points.pointRecord("before");
    shoot("G", "since");
    RawRecords records = project.rawFile().records();
    writeBenchmark(records, {{0, 90, 50, 0}, 0, points.pointRecord("G")->z + 0.25}, project.job());
    ASSERT_FALSE(project.Adjust(records));
    before.z += 0.25;
    expectAlways([&] {
        expectAt("before", before);
        expectAt("since", before);
    });
}

TEST_F(Site, ParametersThatADiskRefusesStayForTheNextAttempt)
{
    SiteFit fit(project);
    fit.transformation().SetParameters({.northSlope = 0.0000049});
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{rlim_t(project.rawFile().size()), before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const auto failure = fit.recordParameters();
    setrlimit(RLIMIT_FSIZE, &before);
    ASSERT_TRUE(failure);
    EXPECT_EQ(project.job().station.localization.northSlope, 0);
    ASSERT_FALSE(fit.recordParameters());
    expectAlways([&] { EXPECT_EQ(project.job().station.localization.northSlope, 0.0000049); });
}

TEST_F(Site, ApplyMovesWhatRestsOnGnssAndSaysHowFar)
{
    type("control", 536390.8082, 5455371.9809, 512);
    for (const char *name : {"station", "deleted", "typed", "coded"})
        measure(name);
    shoot("station", "shot");
    ASSERT_TRUE(points.DeletePoint("deleted", false));
    type("typed", 5, 6, 7);
    ASSERT_FALSE(points.EditPoint("coded", [](CgPointQM &point) { point.setCode("TREE"); }));
    fitByShift("control");

    SiteFit::Effect effect;
    ASSERT_FALSE(SiteFit(project).apply(positions, &effect));
    EXPECT_EQ(effect.movedPoints, 3);
    EXPECT_NEAR(effect.largestMove, 13, 1e-3);
    expectAlways([&] {
        expectAt("station", {536390.8082, 5455371.9809, 512});
        expectAt("coded", {536390.8082, 5455371.9809, 512});
        expectAt("shot", {536490.8082, 5455371.9809, 512});
        expectAt("typed", {5, 6, 7});
        EXPECT_FALSE(points.PointExists("deleted"));
        EXPECT_EQ(points.FindPoint("coded")->getCode(), "TREE");
        EXPECT_FALSE(project.job().orientation.GetOccupiedPoint());
    });
}

// Corrected in the plain system, turned by a fit, corrected there, and turned back.
TEST_F(Site, ACorrectedPlaceHoldsThroughEveryFit)
{
    project.setDictionary(&dictionary);
    constexpr double east = 536387.8082, north = 5455367.9809;
    measure("P");
    const auto applyRotation = [&](double degrees) {
        SiteFit fit(project);
        fit.transformation().SetParameters(
            {.originEast = east, .originNorth = north, .shiftEast = east, .shiftNorth = north, .rotation = degrees});
        ASSERT_FALSE(fit.recordParameters());
        ASSERT_FALSE(fit.apply(positions));
    };
    correctLast("GS,", 2, 1);
    expectAlways([&] { expectAt("P", {east, north + 1, 500}); });
    applyRotation(90);
    const double aside = points.pointRecord("P")->x - east;
    EXPECT_NEAR(std::abs(aside), 1, 1e-4);
    expectAlways([&] { expectAt("P", {east + aside, north, 500}); });
    correctLast("AP,", 3, -aside);
    expectAlways([&] { expectAt("P", {east, north, 500}); });
    applyRotation(0);
    expectAlways([&] { expectAt("P", {east, north, 500}); });
}

// A crew begins a raw data file each morning, and the control was corrected overnight.
TEST_F(Site, ApplyTakesAlongWhatWasShotBeforeTheRawDataFileBegan)
{
    measure("station");
    shoot("station", "before");
    type("typed", 5, 6, 7);
    type("known", 536300, 5455300, 500);
    goOnWith(office.file("second.raw"));
    shoot("station", "since");
    const PntXYZ station = *points.pointRecord("station"), typed = *points.pointRecord("typed");
    for (const double rise : {0.3, 0.5}) {
        SCOPED_TRACE(rise);
        SiteFit fit(project);
        LocalTransformation lifted = project.job().station.localization;
        lifted.heightShift = rise;
        fit.transformation().SetParameters(lifted);
        SiteFit::Effect effect;
        ASSERT_FALSE(fit.apply(positions, &effect));
        EXPECT_EQ(effect.movedPoints, 3);
        expectAlways([&] {
            expectAt("station", {station.x, station.y, station.z + rise});
            for (const char *shot : {"before", "since"})
                expectAt(shot, {station.x + 100, station.y, station.z + rise});
            expectAt("typed", typed);
        });
    }
}

// The surveyor has gone back to the first file, which knows nothing of what came later.
TEST_F(Site, ApplyTakesAlongWhatLaterRawDataFilesHaveMeasured)
{
    const QString first = project.rawFile().fileName();
    measure("before");
    goOnWith(office.file("second.raw"));
    measure("since");
    const PntXYZ place = *points.pointRecord("since");
    goOnWith(first, false);
    SiteFit fit(project);
    LocalTransformation lifted = project.job().station.localization;
    lifted.heightShift = 0.3;
    fit.transformation().SetParameters(lifted);
    SiteFit::Effect effect;
    ASSERT_FALSE(fit.apply(positions, &effect));
    EXPECT_EQ(effect.movedPoints, 2);
    expectAlways([&] {
        for (const char *measured : {"before", "since"})
            expectAt(measured, {place.x, place.y, place.z + 0.3});
    });
}

// A levelled benchmark has raised the station by 2 cm, at once or after it had sunk. Then GNSS gets another fit.
TEST_F(Site, ALevelledStationFollowsAFitOnlyInPlan)
{
    for (const bool fromNowOn : {false, true}) {
        const QString station = fromNowOn ? "sunk" : "levelled", shot = "from " + station, mark = "mark of " + station;
        SCOPED_TRACE(station.toStdString());
        type(mark, 536400, 5455300, 500.02);
        measure(station);
        shoot(station, "before " + shot);
        RawRecords records = project.rawFile().records();
        writeBenchmark(records, {{0, 90, 50, 0}, 0, 500.02, mark}, project.job(), fromNowOn);
        ASSERT_FALSE(project.Adjust(records));
        double level = points.pointRecord(station)->z;
        EXPECT_NEAR(level, 500.02, 0.001);
        shoot(station, shot);
        const auto fit = [&](double east) {
            SiteFit fit(project);
            fit.transformation().SetParameters({.shiftEast = east, .heightShift = 0.3});
            ASSERT_FALSE(fit.apply(positions));
            expectAlways([&] {
                expectAt(station, {536387.8082 + east, 5455367.9809, level});
                expectAt(shot, {536487.8082 + east, 5455367.9809, level});
            });
        };
        fit(5);
        RawRecords corrected = project.rawFile().records();
        corrected.WriteAddPoint(namedPoint(mark, 536400, 5455300, 500.12));
        ASSERT_FALSE(project.Adjust(corrected));
        level += 0.1;
        fit(7);
        goOnWith(office.file(station + "2.raw"));
        fit(9);
        SiteFit none(project);
        none.transformation().SetParameters({});
        ASSERT_FALSE(none.apply(positions));
    }
}

// As boundary stones do, whose official list has no heights.
TEST_F(Site, PointsPlacedInPlanFollowTheFitInHeight)
{
    project.setDictionary(&dictionary);
    const QString first = project.rawFile().fileName();
    constexpr double east = 536387.8082, north = 5455367.9809, aside = 0.012;
    const auto give = [this](const QString &name, double move, double elevation, bool isMeasured) {
        const Pnt now = points.pointRecord(name).value_or(Pnt());
        ASSERT_FALSE(points.AddOrReplacePoint({.record = namedPoint(name, now.x + move, now.y, elevation),
            .origin = PointOrigin::typed(),
            .replace = true,
            .keepsElevation = isMeasured}));
    };
    measure("again");
    give("again", aside, 500, true);
    const QStringList measured{"station", "levelled", "lifted", "again", "old", "stone", "late", "given"};
    for (const QString &name : measured)
        measure(name);
    type("known", 536300, north, 500);
    shoot("station", "shot stone");
    shoot("known", "known stone");
    for (const char *name : {"stone", "levelled", "old", "shot stone", "known stone", "late", "given"})
        give(name, aside, 500, true);
    correctLast("SP,", 4, 0.2); // of the last one
    give("levelled", aside, 501, false);
    give("lifted", 0, 502, false);
    ASSERT_FALSE(points.RenamePoint("old", "new"));
    shoot("stone", "from stone");
    const auto fit = [&](double rise) {
        SCOPED_TRACE(rise);
        SiteFit fit(project);
        fit.transformation().SetParameters({.shiftEast = rise, .heightShift = rise});
        ASSERT_FALSE(fit.apply(positions));
    };
    const auto expectRaised = [&](double fitted, double rise) {
        SCOPED_TRACE(rise);
        expectAlways([&] {
            for (const char *point : {"station", "again"})
                expectAt(point, {east + fitted, north, 500 + rise});
            expectAt("lifted", {east + fitted, north, 502});
            for (const char *stone : {"new", "stone"})
                expectAt(stone, {east + aside, north, 500 + rise});
            for (const char *shot : {"shot stone", "from stone"})
                expectAt(shot, {east + 100 + aside, north, 500 + rise});
            expectAt("levelled", {east + 2 * aside, north, 501});
            expectAt("given", {east + aside, north, 500.2});
            expectAt("late", {east + aside, north, 500.55});
            expectAt("known stone", {536400 + aside, north, 500});
        });
    };
    const auto lower = [&](double antenna) { // it stood higher than was typed
        for (qsizetype position = 0; position < measured.size(); ++position)
            correctLast("EP,", 4, -antenna, position);
    };
    fit(0.35);
    correctLast("AP,", 4, 0.2);
    expectRaised(0.35, 0.35);
    lower(0.1);
    expectRaised(0.35, 0.25);
    goOnWith(office.file("second.raw"));
    fit(0.4);
    expectRaised(0.4, 0.3);
    goOnWith(first, false);
    lower(0.2);
    expectRaised(0.4, 0.1);
    goOnWith(office.file("third.raw"));
    fit(0.5);
    expectRaised(0.5, 0.2);
}

TEST_F(Site, EachStepOfAMove)
{
    type("P", 100, 200, 10);
    type("A", 100, 210, 20);
    type("B", 130, 240);
    project.job().scale.cogoCalc_setScaleFactor(0.9996);
    const struct {
        const char *name;
        PointMove move;
        PntXYZ a, b;
    } rows[] = {
        {"clockwise", {.pivot = "P", .angle = 90}, {110, 200, 20}, {140, 170}},
        {"over north", {.pivot = "P", .rotatesByAzimuths = true, .firstAzimuth = 30, .secondAzimuth = 300},
            {90, 200, 20}, {60, 230}},
        {"by points", {.from = "P", .to = "A"}, {100, 220, 20}, {130, 250}},
        {"offset", {.offset = {1, undefined, 0.5}}, {101, 210, 20.5}, {131, 240}},
        {"on the ground", {.polarAzimuth = 90, .polarDistance = 10}, {109.996, 210, 20}, {139.996, 240}},
        {"scale", {.base = "A", .scale = 2}, {100, 210, 20}, {160, 270}},
        {"the turned A goes onto P", {.pivot = "P", .angle = 90, .from = "A", .to = "P", .base = "A", .scale = 2},
            {100, 200, 20}, {160, 140}},
    };
    PointMover mover(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        QStringList names;
        ASSERT_FALSE(mover.findPoints("A,B", names));
        EXPECT_EQ(mover.ApplyToPoints(row.move, names).count, 2);
        expectAt("A", row.a);
        expectAt("B", row.b);
        EXPECT_EQ(mover.undo().count, 2);
    }
}

TEST_F(Site, TheNotesOfAMoveCountDirectionsAsTheProjectDoes)
{
    const PointMove move{.pivot = "P",
        .rotatesByAzimuths = true,
        .firstAzimuth = 30,
        .secondAzimuth = 300,
        .polarAzimuth = 90,
        .polarDistance = 10};
    project.job().units.SetDirectionType(SouthAzimuth);
    const QString notes = move.description(project.job().units).join('\n');
    for (const char *direction : {"210°00'00\"", "120°00'00\"", "270°00'00\""})
        EXPECT_TRUE(notes.contains(direction)) << qPrintable(notes);
}

TEST_F(Site, ThePivotOfATurnIsNotToldToBeLeftBehind)
{
    type("S", 0, 0, 10);
    shoot("S", "pivot"), shoot("S", "other");
    ASSERT_EQ(PointMover(project).ApplyToPoints({.pivot = "pivot", .angle = 30}, {"S", "pivot"}).count, 2);
    Consequences found;
    ASSERT_FALSE(findConsequences(project.rawFile(), {"S"}, found, points.lastStep()));
    EXPECT_EQ(found.behind, QStringList("other"));
}

TEST_F(Site, AMoveThatCannotActChangesNothingAndKeepsTheUndo)
{
    type("1", 100, 200, 10);
    type("2", 100, 210, 20);
    PointMover mover(project);
    ASSERT_EQ(mover.ApplyToPoints({.offset = {1, 0, 0}}, {"1", "2"}).count, 2);
    const qint64 size = project.rawFile().size();
    EXPECT_TRUE(mover.ApplyToPoints({.base = "1", .scale = 0}, {"2"}).failure);
    EXPECT_TRUE(mover.ApplyToPoints({.base = "1", .scale = undefined}, {"2"}).failure);
    EXPECT_TRUE(mover.ApplyToPoints({.pivot = "gone", .angle = 5}, {"2"}).failure);
    EXPECT_EQ(mover.ApplyToPoints({.pivot = "1", .angle = 5e-6, .base = "1", .scale = 1.000000005}, {"2"}).count, 0);
    EXPECT_EQ(project.rawFile().size(), size);

    type("1", 7, 8, 9);
    EXPECT_EQ(mover.undo().left, QStringList("1"));
    expectAlways([&] {
        expectAt("1", {7, 8, 9});
        expectAt("2", {100, 210, 20});
    });
}

TEST_F(Site, AGnssPointThatWasMovedByHandStaysThere)
{
    type("control", 536390.8082, 5455371.9809, 512);
    measure("moved");
    measure("other");
    PointMover mover(project);
    ASSERT_EQ(mover.ApplyToPoints({.offset = {2, 0, 0}}, {"moved"}).count, 1);
    fitByShift("control");
    ASSERT_FALSE(SiteFit(project).apply(positions));
    expectAlways([&] {
        expectAt("moved", {536389.8082, 5455367.9809, 500});
        expectAt("other", {536390.8082, 5455371.9809, 512});
    });
    EXPECT_EQ(mover.undo().count, 1);
}

// A stone with an official place follows the fit in height alone, and then not even so.
TEST_F(Site, AMovedStoneKeepsItsHeight)
{
    project.setDictionary(&dictionary);
    const auto place = [this](const QString &name) {
        const Pnt now = *points.pointRecord(name);
        ASSERT_FALSE(points.AddOrReplacePoint({.record = namedPoint(name, now.x + 0.012, now.y, now.z),
            .origin = PointOrigin::typed(),
            .replace = true,
            .keepsElevation = true}));
    };
    for (const char *name : {"moved", "moved first", "given", "back", "other"})
        measure(name);
    PointMover mover(project);
    ASSERT_EQ(mover.ApplyToPoints({.offset = {0, 2, 0}}, {"moved first"}).count, 1);
    for (const char *stone : {"moved", "moved first", "given", "back"})
        place(stone);
    shoot("moved", "shot");
    ASSERT_EQ(mover.ApplyToPoints({.offset = {0, 2, 0}}, {"moved", "given"}).count, 2);
    type("given", 536389.8082, 5455367.9809, 501);
    ASSERT_EQ(mover.ApplyToPoints({.offset = {0, 2, 0}}, {"back"}).count, 1);
    ASSERT_EQ(mover.undo().count, 1);
    double lowered = 0;
    const auto expectAfter = [&](double rise) {
        SCOPED_TRACE(rise);
        SiteFit fit(project);
        fit.transformation().SetParameters({.heightShift = rise});
        ASSERT_FALSE(fit.apply(positions));
        expectAlways([&] {
            EXPECT_NEAR(points.pointRecord("moved")->z, 500 - lowered, 0.001);
            EXPECT_NEAR(points.pointRecord("given")->z, 501, 0.001);
            for (const char *follows : {"moved first", "back", "other"})
                EXPECT_NEAR(points.pointRecord(follows)->z, 500 + rise - lowered, 0.001) << follows;
        });
    };
    expectAfter(0);
    expectAfter(0.35);
    lowered = 0.1; // the antenna stood higher than was typed
    for (qsizetype position = 0; position < 5; ++position)
        correctLast("EP,", 4, -lowered, position);
    expectAfter(0.35);
    goOnWith(office.file("second.raw"));
    expectAfter(0.4);
}

TEST_F(Site, AfterAnUndoPointsAreTheObservationsThatTheyWere)
{
    type("control", 1000, 2000, 50);
    measure("station");
    shoot("station", "shot");
    ASSERT_FALSE(points.EditPoint("shot", [](CgPointQM &point) {
        point.setZoneNumber(3);
        point.setDTMAttribute(EnumDTMAttributeType::ground);
        point.setPointGeometry(EnumPointGeometryType::curve);
    }));
    const QByteArray table = office.read("Job7.dbf");
    PointMover mover(project);
    EXPECT_EQ(mover.ApplyToPoints({.pivot = "control", .angle = 30}, {"station", "shot"}).count, 2);
    EXPECT_FALSE(project.job().orientation.holds());
    EXPECT_EQ(mover.undo().count, 2);
    EXPECT_TRUE(project.job().orientation.holds());
    EXPECT_FALSE(mover.canUndo());
    EXPECT_TRUE(office.read("Job7.dbf").startsWith(table)) << "all records, up to the mark that ends them";

    fitByShift("control");
    ASSERT_FALSE(SiteFit(project).apply(positions));
    expectAlways([&] { expectAt("shot", {1100, 2000, 50}); });
}

TEST_F(Site, AnUndoneMoveBringsNoRoundings)
{
    type("control", 1000, 2000, 50);
    shoot("control", "shot");
    const Pnt measured = namedPoint("exact", 1100.0004, 2000, 50);
    RawRecords records = project.rawFile().records();
    records.WriteSideshot(*points.pointRecord("control"), measured, {90, 90, 100, 0});
    ASSERT_FALSE(points.AddOrReplacePoint(
        {.record = measured, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records));
    PointMover mover(project);
    ASSERT_FALSE(mover.ApplyToPoints({.offset = {0, 0, 7}}, {"exact"}).failure);
    EXPECT_EQ(mover.undo().count, 1);
    EXPECT_TRUE(points.pointRecord("exact")->IsNear(measured, 1e-6));
}

TEST_F(Site, AnUndoneMoveKeepsWhatWasCorrectedMeanwhile)
{
    type("control", 1000, 2000, 50);
    for (const char *shot : {"shot", "other"})
        shoot("control", shot);
    PointMover mover(project);
    ASSERT_FALSE(mover.ApplyToPoints({.offset = {0, 0, 7}}, {"shot"}).failure);
    QStringList lines;
    ASSERT_FALSE(
        project.rawFile().readRecords([&](qint64, QByteArrayView record, bool) { lines << recordText(record); }));
    lines.replaceInStrings(QStringLiteral("LS,HI0.0"), QStringLiteral("LS,HI0.2"));
    ASSERT_FALSE(project.rawFile().BackupFile(lines));
    ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    expectAt("shot", {1100, 2000, 57});
    EXPECT_EQ(mover.undo().count, 1);
    expectAlways([&] {
        for (const char *shot : {"shot", "other"})
            expectAt(shot, {1100, 2000, 50.2});
    });
}

// Whoever moves a whole site takes its faults along, and may learn of them later.
TEST_F(Site, WhatIsCorrectedBeforeAMoveGoesAlongWithIt)
{
    type("control", 1000, 2000, 50), type("beside", 1000, 2050, 50);
    for (const char *shot : {"shot", "other"})
        shoot("control", shot);
    PointMover mover(project);
    const QStringList site{"control", "beside", "shot", "other"};
    ASSERT_EQ(mover.ApplyToPoints({.pivot = "control", .angle = 90, .offset = {10, 0, 7}}, site).count, 4);
    const auto correct = [&](const char *record, const char *wrong, const char *right) {
        QStringList lines;
        ASSERT_FALSE(readRawLines(project.rawFile(), lines));
        const qsizetype line = lines.indexOf(QRegularExpression(QStringLiteral("^%1.*").arg(record)));
        ASSERT_GE(line, 0);
        const QString now = QString(lines[line]).replace(wrong, right);
        ASSERT_NE(now, lines[line]);
        ASSERT_FALSE(applyRawEdit(project.rawFile(), {.line = line, .text = now}, lines));
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    };
    correct("LS,", "HI0.0", "HI0.2");
    expectAt("shot", {1010, 1900, 57.2});
    expectAt("beside", {1060, 2000, 57});
    correct("SP,PNcontrol", "EL50.0", "EL51.0");
    expectAt("control", {1010, 2000, 58});
    expectAt("other", {1010, 1900, 58.2});
    expectAt("beside", {1060, 2000, 57});
    correct("SP,PNcontrol", "N 2000.0", "N 2000.5");
    expectAt("control", {1010.5, 2000, 58});
    expectAt("other", {1010.5, 1900, 58.2});
    EXPECT_EQ(mover.undo().left, QStringList());
    expectAlways([&] {
        expectAt("control", {1000, 2000.5, 51});
        expectAt("other", {1100, 2000.5, 51.2});
    });
}

TEST_F(Site, ControlCorrectedAfterAMoveNamesWhatWasMeasuredBeforeIt)
{
    type("control", 1000, 2000, 50), type("beside", 1000, 2050, 50);
    shoot("control", "shot", "beside");
    ASSERT_EQ(PointMover(project).ApplyToPoints({.offset = {10, 0, 0}}, {"control", "beside", "shot"}).count, 3);
    for (const char *name : {"beside", "control"}) {
        SCOPED_TRACE(name);
        Consequences before, after;
        ASSERT_FALSE(findConsequences(project.rawFile(), {name}, before));
        const Pnt at = *points.pointRecord(name);
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = namedPoint(name, at.x + 0.05, at.y, at.z), .origin = PointOrigin::imported(), .replace = true}));
        ASSERT_FALSE(findConsequences(project.rawFile(), {name}, after, points.lastStep()));
        EXPECT_EQ(before.corrected, QStringList("shot")) << "a correction of the records reaches it";
        EXPECT_EQ(after.behind, QStringList("shot"));
    }
}
