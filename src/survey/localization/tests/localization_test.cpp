#include "coordsys/earthcentred.h"
#include "coordsys/gpsposition.h"
#include "foundation/geometry/cogocalc.h"
#include "job/notes/computednote.h"
#include "job/points/ellipsoidalheight.h"
#include "job/raw/recordedits.h"
#include "job/replay/projectpositionconverter.h"
#include "kit/geodesy/dictionary.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "project/tests/projectfixture.h"
#include "survey/localization/pointmover.h"
#include "survey/localization/sitefit.h"
#include "survey/setup/checks.h"

#include <QRegularExpression>
#include <cmath>
#include <csignal>
#include <map>
#include <random>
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
        project.setDictionary(&dictionary);
        ASSERT_TRUE(project.CreateProject(office.folderOfProject()));
        ASSERT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    }
    void type(const QString &name, double east, double north, double elevation = undefined)
    {
        ASSERT_FALSE(points.AddOrReplacePoint({.record = namedPoint(name, east, north, elevation),
            .origin = PointOrigin::correction(),
            .replace = true}));
    }
    /// Stores a GNSS point. By default it lies at 536387.8082 E, 5455367.9809 N (computed with cs2cs).
    void measure(const QString &name, double latitude = 49.25,
        const std::optional<GnssPointRecord::Reference> &base = std::nullopt)
    {
        GnssPointRecord epoch;
        if (base)
            epoch.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        epoch.reference = base;
        epoch.latitude = latitude, epoch.longitude = -116.5, epoch.height = 500;
        Pnt point(coordSys.positions().toProject(epoch.latitude, epoch.longitude, epoch.height).point);
        point.name = name;
        RawRecords records = project.rawFile().records();
        records.WriteGnssStatistics(point, 2, epoch);
        ASSERT_FALSE(points.AddOrReplacePoint({.record = point,
                                                  .origin = PointOrigin::measured(PointOrigin::OnGround),
                                                  .replace = true,
                                                  .position = GnssPosition{latitude, -116.5, 500}},
            records));
    }
    /// Writes a record after which typed points count as imported.
    void beginList()
    {
        RawRecords records = project.rawFile().records();
        records.WriteLine("Import Coordinate File: revised.csv");
        ASSERT_FALSE(project.rawFile().Append(records));
    }

    /// Sets up on `station`, and stores a shot to a point 100 to the east of it.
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
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround)}, records));
    }
    void expectAt(const QString &name, const PntXYZ &expected)
    {
        const Pnt point = points.pointRecord(name).value_or(Pnt());
        EXPECT_TRUE(point.IsNear(expected, 1e-4))
            << qPrintable(name) << qPrintable(QString::asprintf(": %.4f %.4f %.4f", point.x, point.y, point.z));
    }
    /// Runs `check` on the open project, then after reopening it, and after recomputing it.
    void expectAlways(const std::function<void()> &check)
    {
        check();
        ASSERT_TRUE(project.OnOpenDocument(office.folderOfProject()));
        check();
        ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        check();
    }
    /// Reopens the project with another raw data file.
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
    /// Adds `by` to a field of the last record of this kind, or of the one that is `before` such records earlier.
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
        ASSERT_FALSE(project.correct({.changed = {{line, fields.join(u',')}}}));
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
    EXPECT_FALSE(fit.shiftAtSite());
    for (const auto &[name, place] : {std::pair("A", PntXYZ{597800, 6643800}), {"B", {597900, 6643900, 80}}}) {
        type(name, place.x, place.y, 80);
        ASSERT_FALSE(fit.storePair(name, place, PairHorizontal));
    }
    const PntXYZ move = fit.shiftAtSite().value();
    EXPECT_NEAR(move.x, 0.001, 1e-6);
    EXPECT_NEAR(move.y, 0.002, 1e-6);
    EXPECT_NEAR(move.z, -0.01, 1e-6);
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

TEST_F(Site, ApplyMovesWhatRestsOnGnssAndNamesIt)
{
    type("control", 536390.8082, 5455371.9809, 512);
    for (const char *name : {"station", "deleted", "typed", "coded"})
        measure(name);
    shoot("station", "shot");
    ASSERT_TRUE(points.DeletePoint("deleted", false));
    type("typed", 5, 6, 7);
    ASSERT_FALSE(points.EditPoint("coded", [](CgPointQM &point) { point.setCode("TREE"); }));
    fitByShift("control");

    ASSERT_FALSE(SiteFit(project).apply(positions));
    EXPECT_EQ(project.recomputed().moved.size(), 3);
    expectAlways([&] {
        expectAt("station", {536390.8082, 5455371.9809, 512});
        expectAt("coded", {536390.8082, 5455371.9809, 512});
        expectAt("shot", {536490.8082, 5455371.9809, 512});
        expectAt("typed", {5, 6, 7});
        EXPECT_FALSE(points.PointExists("deleted"));
        EXPECT_EQ(points.FindPoint("coded")->getCode(), "TREE");
    });
}

TEST_F(Site, WhatTheOfficeHasGivenAnotherPlaceStaysThere)
{
    measure("corner");
    ASSERT_FALSE(project.correctPlaces({namedPoint("corner", 536400, 5455300, 501)}));
    SiteFit fit(project);
    fit.transformation().SetParameters({.shiftEast = 5, .heightShift = 0.3});
    ASSERT_FALSE(fit.apply(positions));
    expectAlways([&] { expectAt("corner", {536400, 5455300, 501}); });
}

// A levelled benchmark has raised the station by 2 cm. Then the local transformation changes.
TEST_F(Site, ALevelledStationFollowsAFitOnlyInPlan)
{
    for (const QString station : {"levelled", "levelled later"}) {
        const QString shot = "from " + station, mark = "mark of " + station;
        SCOPED_TRACE(station.toStdString());
        type(mark, 536400, 5455300, 500.02);
        measure(station);
        shoot(station, "before " + shot);
        RawRecords records = project.rawFile().records();
        writeBenchmark(records, {{0, 90, 50, 0}, 0, 500.02, mark}, project.job());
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
                expectAt("before " + shot, {536487.8082 + east, 5455367.9809, 500.3});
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

TEST_F(Site, ACorrectedBaseLeavesATypedFit)
{
    project.setDictionary(&dictionary);
    const PntXYZ there{536387.8082, 5455367.9809, 500};
    BaseRecords bases(project);
    ASSERT_FALSE(
        bases.record({.mark = {PositionConverted, 49.25, -116.5, 500, {}}, .antennaHeight = 0, .measuredHeight = 0}));
    type("C", 700, 300, 5); // the mark on which the base stands
    SiteFit fit(project);
    ASSERT_FALSE(fit.storePair("C", there, PairNotUsed));
    fit.transformation().SetParameters({.shiftEast = 100, .shiftNorth = 200, .heightShift = 3});
    ASSERT_FALSE(fit.recordParameters());
    ASSERT_FALSE(points.RenamePoint("C", "D"));
    std::vector<RecordedBase> all;
    ASSERT_FALSE(bases.bases(all));
    ASSERT_EQ(all.size(), 1u);
    RecordedBase higher = all[0];
    higher.mark.height += 1;
    ASSERT_FALSE(bases.record(higher));
    EXPECT_NEAR(project.job().localizationPoints.at(0).sourceElevation, there.z + 1, 1e-3);
    const LocalTransformation &typed = project.job().station.localization;
    EXPECT_EQ(std::tuple(typed.shiftEast, typed.shiftNorth, typed.heightShift), std::tuple(100, 200, 3));
}

TEST_F(Site, ACorrectedBaseTakesAlongOnlyWhatWasMeasuredFromIt)
{
    BaseRecords bases(project);
    ASSERT_FALSE(bases.record(
        {.mark = {PositionConverted, 49.251, -116.5, 500, {}}, .antennaHeight = 1.5, .measuredHeight = 1.5}));
    const GnssPointRecord::Reference base{"1", 49.251, -116.5, 501.5, "RTCM3"},
        network{"2", 49.3, -116.4, 700, "RTCM3"};
    measure("left", 49.25, base);
    measure("left of others", 49.25, network);
    measure("deleted", 49.25, base);
    shoot("deleted", "shot");
    ASSERT_TRUE(points.DeletePoint("deleted", false));
    const PntXYZ there{536387.8082, 5455367.9809, 500};
    SiteFit fit(project);
    fit.transformation().SetParameters({.originEast = there.x,
        .originNorth = there.y,
        .shiftEast = there.x + 100,
        .shiftNorth = there.y + 200,
        .rotation = 270,
        .heightShift = 3});
    ASSERT_FALSE(fit.recordParameters()); // recorded, but not applied to the stored points
    measure("fitted", 49.25, base);
    measure("fitted of others", 49.25, network);
    std::vector<RecordedBase> all;
    for (const double lower : {0.4, 0.7}) {
        all.clear();
        ASSERT_FALSE(bases.bases(all));
        all.back().correctHeight(1.5 - lower, 1.5 - lower);
        ASSERT_FALSE(bases.record(all.back()));
        expectAlways([&] {
            expectAt("left", {there.x, there.y, there.z - lower});
            expectAt("shot", {there.x + 100, there.y, there.z - lower});
            expectAt("left of others", there);
            expectAt("fitted", {there.x + 100, there.y + 200, there.z + 3 - lower});
            expectAt("fitted of others", {there.x + 100, there.y + 200, there.z + 3});
        });
    }
    all.clear();
    ASSERT_FALSE(bases.bases(all));
    all.back().mark.latitude += 0.00001;
    ASSERT_FALSE(bases.record(all.back()));
    constexpr double east = -0.00735, north = 1.11169; // computed with cs2cs
    expectAlways([&] {
        expectAt("left", {there.x + east, there.y + north, there.z - 0.7});
        expectAt("shot", {there.x + 100 + east, there.y + north, there.z - 0.7});
        expectAt("fitted", {there.x + 100 - north, there.y + 200 + east, there.z + 3 - 0.7});
    });
    ASSERT_FALSE(fit.apply(positions));
    expectAlways([&] { expectAt("left", {there.x + 100 - north, there.y + 200 + east, there.z + 3 - 0.7}); });
}

TEST_F(Site, ACorrectedPairNamesTheFitThatStays)
{
    type("C", 700, 300, 5);
    fitByShift("C");
    ASSERT_FALSE(project.recompute());
    EXPECT_FALSE(project.recomputed().isTransformationOutdated);
    correctLast("RP,PNC", 4, 1);
    EXPECT_TRUE(project.recomputed().isTransformationOutdated);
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
    EXPECT_EQ(pointsRestingOn({{"station", Moved::InPlan}}, points), QStringList("shot"));
    const QByteArray table = office.read("Job7.dbf");
    PointMover mover(project);
    EXPECT_EQ(mover.ApplyToPoints({.pivot = "control", .angle = 30}, {"station", "shot"}).count, 2);
    EXPECT_EQ(mover.undo().count, 2);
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
        {.record = measured, .origin = PointOrigin::measured(PointOrigin::OnGround)}, records));
    PointMover mover(project);
    ASSERT_FALSE(mover.ApplyToPoints({.offset = {0, 0, 7}}, {"exact"}).failure);
    EXPECT_EQ(mover.undo().count, 1);
    EXPECT_TRUE(points.pointRecord("exact")->IsNear(measured, 1e-6));
}

TEST_F(Site, AMoveStaysOnceRecordsWereCorrected)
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
    EXPECT_FALSE(mover.canUndo());
    expectAlways([&] {
        expectAt("shot", {1100, 2000, 57});
        expectAt("other", {1100, 2000, 50.2});
    });
}

TEST_F(Site, AFitTakesAlongWhatWasMeasuredFromPointsThatAreGone)
{
    type("control", 1000, 2000, 50);
    // Each trial measures the same mark from the same place.
    for (const char *trial : {"there", "deleted", "typed"}) {
        const QString station = QString("station ") + trial, backsight = QString("backsight ") + trial;
        measure(station);
        measure(backsight, 49.26);
        shoot(station, trial, backsight);
    }
    ASSERT_FALSE(project.recompute());
    ASSERT_FALSE(points.DeletePoints({"station deleted", "backsight deleted"}));
    type("station typed", 1, 2, 3);
    const PntXYZ before = *points.pointRecord("there");
    fitByShift("control");
    ASSERT_FALSE(SiteFit(project).apply(positions));
    const auto expectFitted = [&] {
        for (const char *trial : {"there", "deleted", "typed"})
            expectAt(trial, {before.x - 535387.8082, before.y - 5453367.9809, before.z - 450});
        expectAt("station typed", {1, 2, 3});
    };
    expectAlways(expectFitted);
    project.OnCloseDocument();
    ASSERT_TRUE(QFile::remove(office.file("Job7.dbf")));
    ASSERT_TRUE(project.OnOpenDocument(office.folderOfProject())); // computes all points again
    expectFitted();
    // The result is the same once the deletions are taken out of the records.
    QStringList lines;
    ASSERT_FALSE(readRawLines(project.rawFile(), lines));
    RecordEdits edits;
    for (qsizetype line = 0; line < lines.size(); ++line)
        if (lines[line].startsWith("DP,"))
            edits.changed[line] = "--" + lines[line];
    ASSERT_EQ(edits.changed.size(), 2u);
    ASSERT_FALSE(project.correct(edits));
    expectAlways([&] {
        expectAt("station deleted", {1000, 2000, 50});
        expectAt("deleted", {before.x - 535387.8082, before.y - 5453367.9809, before.z - 450});
    });
}

TEST_F(Site, ABaseOnAMeasuredPointFollowsItsPositionWhateverFitItHas)
{
    measure("P");
    BaseRecords bases(project);
    ASSERT_FALSE(bases.record({.mark = {PositionConverted, 49.25, -116.5, 500, {}},
        .antennaHeight = 1.5,
        .measuredHeight = 1.5,
        .point = "P"}));
    measure("A", 49.251, GnssPointRecord::Reference{"1", 49.25, -116.5, 501.5, "RTCM3"});
    PntXYZ lowered = *points.pointRecord("A");
    lowered.z -= 0.1;
    SiteFit fit(project);
    fit.transformation().SetParameters({.shiftEast = 100, .shiftNorth = 200, .heightShift = 3});
    ASSERT_FALSE(fit.recordParameters()); // recorded, but not applied to the stored points
    QStringList lines;
    ASSERT_FALSE(readRawLines(project.rawFile(), lines));
    const qsizetype point = lines.indexOf(QRegularExpression("^GS,PNP,.*"));
    RecordEdits edits;
    for (const qsizetype line : {point - 1, point}) // its position and the point itself
        edits.changed[line] = QString(lines[line]).replace("500.0000", "499.9000");
    ASSERT_FALSE(project.correct(edits));
    expectAt("A", lowered);
}

TEST_F(Site, ABaseStandsOnAPointThatWasMeasuredFromAKnownOneUnderAnyFit)
{
    type("known", 536387.8082, 5455367.9809, 500);
    GeodeticPosition mark = coordSys.positions().toWgs84(*points.pointRecord("known"));
    for (const char *name : {"measured", "from there"}) {
        const bool isKnown = name == QStringLiteral("measured");
        ASSERT_FALSE(BaseRecords(project).record({.mark = mark,
            .antennaHeight = 1.5,
            .measuredHeight = 1.5,
            .point = isKnown ? "known" : "measured",
            .isOnGrid = isKnown}));
        measure(
            name, 49.249, GnssPointRecord::Reference{"1", mark.latitude, mark.longitude, mark.height + 1.5, "RTCM3"});
        mark = {PositionConverted, 49.249, -116.5, 500, {}};
    }
    const Pnt there = *points.pointRecord("from there");
    SiteFit fit(project);
    fit.transformation().SetParameters({.heightShift = 3});
    ASSERT_FALSE(fit.apply(positions));
    EXPECT_TRUE(points.pointRecord("from there")->IsNear(there, 0.001));
}

TEST_F(Site, BasesFollowTheirPointsWithAllThatWasMeasuredFromThem)
{
    BaseRecords bases(project);
    const auto stand = [&](const GeodeticPosition &mark, const QString &point, bool isOnGrid = false) {
        EXPECT_FALSE(bases.record(
            {.mark = mark, .antennaHeight = 1.5, .measuredHeight = 1.5, .point = point, .isOnGrid = isOnGrid}));
        return GnssPointRecord::Reference{"1", mark.latitude, mark.longitude, mark.height + 1.5, "RTCM3"};
    };
    measure("received", 49.25, stand({PositionConverted, 49.251, -116.5, 500, {}}, {}));
    shoot("received", "sighted");
    measure("from received", 49.249, stand({PositionConverted, 49.25, -116.5, 500, {}}, "received"));
    const GeodeticPosition sighted = coordSys.positions().toWgs84(*points.pointRecord("sighted"));
    measure("from sighted", 49.249, stand(sighted, "sighted", true));
    const Pnt there = *points.pointRecord("from received");
    const auto expectMoved = [&](double east, double up) {
        for (const char *name : {"from received", "from sighted"})
            EXPECT_TRUE(points.pointRecord(name)->IsNear({there.x + east, there.y, there.z + up}, 0.001)) << name;
    };

    std::vector<RecordedBase> all;
    ASSERT_FALSE(bases.bases(all));
    all[0].mark.height += 1;
    ASSERT_FALSE(bases.record(all[0]));
    expectMoved(0, 1);
    SiteFit fit(project);
    fit.transformation().SetParameters({.shiftEast = 5, .heightShift = 3});
    ASSERT_FALSE(fit.apply(positions));
    expectMoved(5, 4);

    std::optional<RecordedBase> typed;
    ASSERT_FALSE(bases.readCorrection(all[2].line, "BP,PNsighted,LA49.25,LN-116.5,HT500,SG0", typed));
    EXPECT_FALSE(typed.value().isOnGrid) << "a typed position doesn't depend on the fit";

    // Another mark takes the name.
    type("received", 1, 2, 3);
    ASSERT_FALSE(project.correctPlaces({namedPoint("received", 4, 5, 6)}));
    expectMoved(5, 4);
}

namespace {

/// A site of five known points, on the grid or with coordinates of its own. Some are listed wrongly at first, and some
/// antenna heights of the bases on them are typed wrongly.
struct KnownSite : Site {
    struct Known {
        GeodeticPosition mark;
        PntXYZ place; // the true one
    };

    int pick(int count) { return int(random() % unsigned(count)); }
    double upTo(double most) { return most * (pick(2001) - 1000) / 1000; }
    GeodeticPosition anywhere()
    {
        return {PositionConverted, 49.25 + upTo(0.003), -116.5 + upTo(0.003), 500 + upTo(20), {}};
    }
    PntXYZ placeOf(const GeodeticPosition &mark)
    {
        const PntXYZ grid = coordSys.positionsOnGrid().toProject(mark.latitude, mark.longitude, mark.height).point;
        return TransformPoint(site, grid);
    }
    void begin(unsigned seed)
    {
        random.seed(seed);
        known.resize(5);
        for (Known &each : known)
            each.mark = anywhere();
        if (seed % 2) {
            const GeodeticPosition &first = known[0].mark;
            const PntXYZ origin = placeOf(first);
            SiteFit fit(project);
            ASSERT_TRUE(fit.scaleAt(positions, first.latitude, first.longitude, first.height));
            site = {.originEast = origin.x,
                .originNorth = origin.y,
                .shiftEast = 700,
                .shiftNorth = 800,
                .scale = fit.transformation().parameters().scale,
                .heightShift = 90 - origin.z};
        }
        for (std::size_t i = 0; i < known.size(); ++i) {
            const PntXYZ place = known[i].place = placeOf(known[i].mark);
            const double error = i > 0 && pick(3) == 0 ? 0.1 : 0;
            type(QString::number(i), place.x + upTo(error), place.y + upTo(error), place.z + upTo(error));
        }
        setUp(0);
    }
    /// Sets up a base on a known point. Its receiver's average is metres off.
    void setUp(int on)
    {
        const double height = 1.5 + pick(200) / 1e3, typed = pick(3) ? height : height + 0.07;
        const QString name = QString::number(on);
        antenna = known[std::size_t(on)].mark;
        antenna.height += height;
        GeodeticPosition average = shifted(antenna, {upTo(3), upTo(3), upTo(3)});
        average.height -= typed;
        const GeodeticPosition there = coordSys.positions().toWgs84(*points.pointRecord(name));
        const bool isKnown = there.result != PositionFailed && metresBetween(there, average) < 900;
        const RecordedBase base{.mark = isKnown ? there : average,
            .antennaHeight = typed,
            .measuredHeight = typed,
            .point = name,
            .isOnGrid = isKnown};
        ASSERT_FALSE(BaseRecords(project).record(base));
        ASSERT_FALSE(isKnown ? std::nullopt : SiteFit(project).tie(name, positions, average));
        sent = base.mark;
        sent.height += typed;
        heights.push_back(height);
    }
    void measureAnywhere()
    {
        const GeodeticPosition truth = anywhere(),
                               found = shifted(truth, difference(earthCentred(sent), earthCentred(antenna)));
        GnssBases bases = points.ellipsoidal().bases();
        const GeodeticPosition now = shifted(found, bases.shiftOf({bases.findBase(sent)})); // as the rover shows it
        GnssPointRecord epoch;
        epoch.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        epoch.reference = GnssPointRecord::Reference{"1", sent.latitude, sent.longitude, sent.height, "RTCM3"};
        std::tie(epoch.latitude, epoch.longitude, epoch.height)
            = std::tie(found.latitude, found.longitude, found.height);
        Pnt point(coordSys.positions().toProject(now.latitude, now.longitude, now.height).point);
        point.name = QString("T%1").arg(measured.size());
        RawRecords records = project.rawFile().records();
        records.WriteGnssStatistics(point, 2, epoch);
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = point,
                                         .origin = PointOrigin::measured(PointOrigin::OnGround),
                                         .position = GnssPosition{found.latitude, found.longitude, found.height}},
                records));
        measured.emplace(point.name, placeOf(truth));
    }
    void correctHeight(std::size_t which)
    {
        std::vector<RecordedBase> all;
        ASSERT_FALSE(BaseRecords(project).bases(all));
        if (std::abs(all[which].measuredHeight - heights[which]) < 1e-4)
            return;
        all[which].correctHeight(heights[which], heights[which]);
        ASSERT_FALSE(BaseRecords(project).record(all[which]));
    }
    void correctKnown(std::size_t which)
    {
        Pnt right(known[which].place);
        right.name = QString::number(which);
        if (!isAtPlace(right, *points.pointRecord(right.name)))
            ASSERT_FALSE(project.correctPlaces({right}));
    }
    void fit(bool applies)
    {
        SiteFit fit(project);
        ASSERT_FALSE(fit.pairs().empty() ? std::nullopt : fit.solve({}));
        ASSERT_FALSE(applies ? fit.apply(positions) : fit.recordParameters());
    }

    std::mt19937 random;
    std::vector<Known> known;
    LocalTransformation site;
    GeodeticPosition antenna, sent; // the true place of the base's antenna, and the one that the base sends
    std::vector<double> heights; // the true ones of the bases' antennas
    std::map<QString, PntXYZ> measured; // the true places of measured points
};

} // namespace

TEST_F(KnownSite, IsRightOnceAllIsCorrectedInWhateverOrder)
{
    for (unsigned seed = 0; seed < 20 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        ASSERT_TRUE(project.CreateProject(office.folderOfProject() + QString::number(seed)));
        ASSERT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        known.clear(), heights.clear(), measured.clear(), site = {};
        begin(seed);
        for (int step = 0; step < 12; ++step) {
            switch (pick(7)) {
            case 0:
                setUp(pick(5));
                break;
            case 1:
                correctHeight(std::size_t(pick(int(heights.size()))));
                break;
            case 2:
                correctKnown(std::size_t(pick(5)));
                break;
            case 3:
                fit(pick(2));
                break;
            default:
                measureAnywhere();
            }
        }
        for (std::size_t i = 0; i < heights.size(); ++i)
            correctHeight(i);
        for (std::size_t i = 0; i < known.size(); ++i)
            correctKnown(i);
        fit(true);
        for (const auto &[name, place] : measured) {
            const Pnt point = *points.pointRecord(name);
            EXPECT_LT(std::hypot(point.x - place.x, point.y - place.y, point.z - place.z), 0.002) << qPrintable(name);
        }
    }
}

TEST_F(KnownSite, IsRightAgainOnceItIsFittedAfterAChangeOfSystem)
{
    const QTemporaryDir mapping;
    ASSERT_TRUE(dictionary.openFolder(mapping.path()));
    ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", mapping.filePath("egm96.gtx")));
    const std::vector<ProjectSystem> geoid{{"UTM83-11", "egm96.gtx", {}}},
        wrongZone{{"UTM83-12", "Ellipsoidal", {}}, {"UTM83-11", "Ellipsoidal", {}}};
    for (const auto &changes : {geoid, wrongZone}) {
        SCOPED_TRACE(changes.size());
        ASSERT_TRUE(project.CreateProject(office.folderOfProject() + QString::number(changes.size())));
        ASSERT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        known.clear(), heights.clear(), measured.clear(), site = {};
        constexpr unsigned withOwnCoordinates = 1;
        begin(withOwnCoordinates);
        setUp(1);
        measureAnywhere();
        for (const ProjectSystem &change : changes)
            ASSERT_FALSE(coordSys.ChangeProjectSystem(change));
        for (std::size_t i = 0; i < known.size(); ++i) {
            correctKnown(i);
            correctHeight(std::min(i, heights.size() - 1));
        }
        fit(true);
        constexpr double slopeOfGeoid = 0.1; // across the site
        const PntXYZ place = measured.at("T0");
        const Pnt point = *points.pointRecord("T0");
        EXPECT_LT(std::hypot(point.x - place.x, point.y - place.y, point.z - place.z), slopeOfGeoid);
    }
}
