#include "coordsys/gpsposition.h"
#include "corrections/correction.h"
#include "corrections/giver.h"
#include "foundation/geometry/cogocalc.h"
#include "job/footing/consequences.h"
#include "job/notes/computednote.h"
#include "job/notes/designnote.h"
#include "job/notes/listednote.h"
#include "job/points/movewatch.h"
#include "job/replay/projectpositionconverter.h"
#include "kit/geodesy/dictionary.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "project/reduction.h"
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
    /// What is typed from now on counts as imported.
    void beginList()
    {
        RawRecords records = project.rawFile().records();
        records.WriteLine("Import Coordinate File: revised.csv");
        ASSERT_FALSE(project.rawFile().Append(records));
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

TEST_F(Site, ACorrectedPairNamesWhatTheFormerFitHasLaidOntoTheSite)
{
    // The plan's corner lies between its marks. One of these had a slip of the pen.
    const std::pair<const char *, PntXYZ> plan[] = {{"W", {100, 200, 5}}, {"E", {300, 200, 5}}};
    for (const auto &[name, place] : plan)
        type(name, place.x + 5000, place.y + 7000, 5);
    type("corner", 200, 200, 5);
    type("other", 200, 300, 5);
    const auto fitWith = [&](double slip) {
        SiteFit fit(project);
        for (const auto &[name, place] : plan)
            EXPECT_FALSE(fit.storePair(name, {place.x, place.y + (name[0] == 'E' ? slip : 0), place.z}, PairBoth));
        EXPECT_FALSE(fit.transformation().SolveFromPairs({.fixesScale = true}));
        EXPECT_FALSE(fit.recordParameters());
        return fit.laidByFormer();
    };
    EXPECT_EQ(fitWith(0.3), QStringList());
    const LocalTransformation wrong = project.job().station.localization;
    ASSERT_EQ(
        points.TransformSelected({"corner"}, [&](const PntXYZ &place) { return TransformPoint(wrong, place); }), 1);
    EXPECT_EQ(fitWith(0.3), QStringList()) << "computed again, and the same";
    EXPECT_EQ(fitWith(0), QStringList("corner"));
    EXPECT_EQ(pairsTakenFrom(project.job(), Pnt(PntXYZ{300, 200, 9})), QStringList("E")) << "in plan";
    EXPECT_EQ(pairsTakenFrom(project.job(), Pnt(PntXYZ{300, 200.3, 5})), QStringList()) << "it has given up that place";
    const LocalTransformation &fit = project.job().station.localization;
    Pnt measured(TransformPoint(fit, {300, 200, 5}));
    EXPECT_EQ(pairsTakenFrom(project.job(), measured, fit), QStringList("E")) << "moved by the fit since";
    measured.name = "E";
    EXPECT_EQ(pairsTakenFrom(project.job(), measured, fit), QStringList()) << "the mark itself";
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

TEST_F(Site, ApplyMovesWhatRestsOnGnssAndSaysSoBeforehand)
{
    type("control", 536390.8082, 5455371.9809, 512);
    for (const char *name : {"station", "deleted", "typed", "coded"})
        measure(name);
    shoot("station", "shot");
    ASSERT_TRUE(points.DeletePoint("deleted", false));
    type("typed", 5, 6, 7);
    ASSERT_FALSE(points.EditPoint("coded", [](CgPointQM &point) { point.setCode("TREE"); }));
    RawRecords records = project.rawFile().records();
    writeComputedNote(records, {"mean", {"station", "coded"}});
    records.WriteStorePoint(namedPoint("mean", 536387.8082, 5455367.9809, 500));
    ASSERT_FALSE(points.AddOrReplacePoint(
        {.record = namedPoint("mean", 536387.8082, 5455367.9809, 500), .origin = PointOrigin::typed()}, records));
    fitByShift("control");

    QFile surface(project.place().folder + "may.nvb"); // of a version that kept no names
    ASSERT_TRUE(surface.open(QIODevice::WriteOnly));
    SiteFit fit(project);
    SiteFit::Effect effect;
    ASSERT_FALSE(fit.preview(positions, effect));
    EXPECT_TRUE(effect.remarks().contains("may.nvb")) << effect.remarks().toStdString();
    EXPECT_EQ(effect.movedPoints, 3);
    EXPECT_EQ(effect.computed, QStringList("mean"));
    EXPECT_NEAR(effect.largestMove, 13, 1e-3);
    expectAt("station", {536387.8082, 5455367.9809, 500});
    EXPECT_EQ(fit.pointsToApply(positions), 2);
    ASSERT_FALSE(fit.apply(positions));
    EXPECT_EQ(fit.pointsToApply(positions), 0);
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
        ASSERT_FALSE(fit.preview(positions, effect));
        EXPECT_EQ(effect.movedPoints, 3);
        EXPECT_EQ(effect.remarks().toStdString(), "");
        ASSERT_FALSE(fit.apply(positions));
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
    ASSERT_FALSE(fit.preview(positions, effect));
    EXPECT_EQ(effect.movedPoints, 2);
    ASSERT_FALSE(fit.apply(positions));
    expectAlways([&] {
        for (const char *measured : {"before", "since"})
            expectAt(measured, {place.x, place.y, place.z + 0.3});
    });
}

// A control point of the fit was wrong, and so was the scale that the surveyor took from it at his set-up.
TEST_F(Site, AScaleFactorThatCameFromTheFitBeforeIsKnown)
{
    type("A", 536300, 5455300, 500);
    type("B", 536500, 5455300, 500);
    const Pnt station = *points.pointRecord("A"), backsight = *points.pointRecord("B");
    const auto scaleAt = [this](const PntXYZ &place) { return coordSys.scaleAt(place); };
    const auto fitWith = [&](double scale) {
        SiteFit fit(project);
        fit.transformation().SetParameters({station.y, station.x, station.y, station.x, 0, scale});
        ASSERT_FALSE(fit.recordParameters());
    };
    const auto use = [this](double scale) {
        UnitChoice units = project.units();
        units.scaleFactor = std::round(scale * 1e6) / 1e6;
        ASSERT_FALSE(project.changeBasis({.units = units}));
    };
    const auto correctFit = [this] { // with a pair, in the raw data file
        QStringList lines;
        ASSERT_FALSE(readRawLines(project.rawFile(), lines));
        RecordChange change{.before = lines, .after = lines};
        change.after.replaceInStrings("SC1.0005", "SC1.0000");
        ASSERT_FALSE(project.rawFile().BackupFile(withOldRecords(change, {})));
        ASSERT_FALSE(project.Replay(ReplayMode::RestoreState));
    };
    const double here = std::round(scaleAt(station) * 1e6) / 1e6;
    const struct {
        const char *name;
        double taken, distance, right;
    } rows[] = {{"corrected", here * 1.0005, undefined, here},
        {"distances of the ground", here * 1.0005, 200 / here, here}, {"no distance", here * 1.0005, undefined, here},
        {"distances of the grid", here * 1.0005, 200, 1}, {"a factor of his own", 0.9998, 200, undefined}};
    for (const auto &[name, taken, distance, right] : rows) {
        SCOPED_TRACE(name);
        fitWith(1.0005);
        use(taken);
        RawRecords records = project.rawFile().records();
        records.WriteSetup(station, backsight, 90, {0, 90, distance, 0});
        ASSERT_FALSE(project.rawFile().Append(records));
        if (QLatin1String(name) == "corrected")
            correctFit();
        else
            fitWith(1);
        const double found = scaleByPresentFit(project, scaleAt);
        EXPECT_TRUE(isDefined(right) ? std::abs(found - right) < 1e-9 : !isDefined(found)) << found;
        use(1);
    }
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

TEST_F(Site, ApplyNamesWhatWasShotFromStationsThatAreNoMore)
{
    for (const char *station : {"replaced", "deleted", "typed", "moved", "renamed", "restored"})
        measure(station);
    type("known", 536300, 5455300, 500);
    for (const char *station : {"replaced", "deleted", "typed", "moved", "renamed", "restored", "known"})
        shoot(station, QString("from ") + station);
    shoot("from replaced", "further");
    fitByShift("known");
    ASSERT_FALSE(SiteFit(project).apply(positions)); // an adjusted station is still the same
    measure("replaced");
    shoot("replaced", "since");
    ASSERT_TRUE(points.DeletePoint("deleted", false));
    type("typed", 536310, 5455300, 500);
    ASSERT_EQ(points.TransformSelected({"moved"}, [](const PntXYZ &at) { return PntXYZ{at.x + 1, at.y, at.z}; }), 1);
    type("known", 536301, 5455300, 500);
    ASSERT_FALSE(points.RenamePoint("renamed", "new name"));
    measure("restored");
    points.UndoLastPoint();

    SiteFit fit(project);
    fit.transformation().SetParameters({.shiftEast = 5});
    SiteFit::Effect effect;
    ASSERT_FALSE(fit.preview(positions, effect));
    EXPECT_EQ(effect.ofFormerStations.join(", ").toStdString(),
        "from replaced, from deleted, from typed, from moved, further");
    const Pnt before = *points.pointRecord("from replaced");
    ASSERT_FALSE(fit.apply(positions));
    expectAlways([&] {
        expectAt("from replaced", before);
        for (const char *name : {"since", "from renamed", "from restored"})
            expectAt(name, {536492.8082, 5455367.9809, 500});
    });
}

TEST_F(Site, ApplyNamesTheSetupsThatItWouldTearApart)
{
    measure("G1");
    measure("G2");
    measure("G3");
    measure("moved");
    measure("replaced");
    type("free", 536300, 5455300, 500);
    type("control", 536200, 5455300, 500);
    for (const auto &[station, backsight] : {std::pair{"G1", "G2"}, {"G2", ""}, {"free", "G1"}, {"control", "free"},
             {"G3", "control"}, {"G2", "moved"}, {"moved", "replaced"}, {"replaced", "G1"}})
        project.rawFile().WriteSetup(*points.pointRecord(station), points.pointRecord(backsight), 0, {0, 90, 0, 0});
    ASSERT_EQ(points.TransformSelected({"moved"}, [](const PntXYZ &at) { return PntXYZ{at.x + 1, at.y, at.z}; }), 1);
    measure("replaced");
    SiteFit fit(project);
    SiteFit::Effect unchanged, lifted, shifted;
    ASSERT_FALSE(fit.preview(positions, unchanged));
    EXPECT_TRUE(unchanged.tornSetups.isEmpty());
    fit.transformation().SetParameters({.heightShift = -45});
    ASSERT_FALSE(fit.preview(positions, lifted));
    EXPECT_TRUE(lifted.movedPoints > 0 && lifted.tornSetups.isEmpty()) << "directions stay as they are";
    fit.transformation().SetParameters({.shiftEast = 0.02});
    ASSERT_FALSE(fit.preview(positions, shifted));
    EXPECT_EQ(shifted.tornSetups.join(' ').toStdString(), "free G3 G2 replaced");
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

TEST_F(Site, PointsFittedOntoAMonumentRestOnIt)
{
    type("found", 500, 600);
    type("other", 500, 700);
    type("corner", 10, 20);
    type("beside", 10, 30);
    const auto restOn = [&](const char *name) {
        Consequences found;
        EXPECT_FALSE(findConsequences(project.rawFile(), {name}, found));
        return found.behind.join(' ').toStdString();
    };
    const struct {
        const char *name;
        PointMove move;
        const char *onFound, *onOther;
    } rows[] = {
        {"shifted", {.from = "corner", .to = "found"}, "corner beside", ""},
        {"turned", {.pivot = "corner", .angle = 30, .rotationFrom = {"found", "other"}}, "beside", "beside"},
        {"not turned", {.pivot = "found", .offset = {1, 2, 0}, .rotationFrom = {"other"}}, "", ""},
        {"scaled", {.base = "other", .scale = 2}, "", "corner beside"},
    };
    PointMover mover(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ASSERT_EQ(mover.ApplyToPoints(row.move, {"corner", "beside"}).count, 2);
        EXPECT_EQ(restOn("found"), row.onFound);
        EXPECT_EQ(restOn("other"), row.onOther);
        ASSERT_EQ(mover.undo().count, 2);
        EXPECT_EQ(restOn("found") + restOn("other"), "");
    }
    type("control", 536390.8082, 5455371.9809, 512);
    fitByShift("control");
    ASSERT_EQ(points.TransformSelected({"corner"}, [](const PntXYZ &at) { return PntXYZ{at.x + 1, at.y, at.z}; }), 1);
    EXPECT_EQ(restOn("control"), "corner") << "the site's fit is that of its pairs";
}

// It goes on with the former one, without the marks being named again.
TEST_F(Site, ARevisedPlanRestsOnTheMarksOfTheFormer)
{
    const QStringList plan{"beside", "corner"};
    const PointMove turn{.pivot = "corner", .angle = 30}, onto{.from = "corner", .to = "found"},
        raised{.from = "corner", .to = "found", .offset = {0, 0, 300}}, north{.offset = {0, 0.5, 0}};
    const struct {
        const char *name;
        std::vector<PointMove> since;
        QStringList rests;
    } rows[] = {{"shifted", {onto}, plan}, {"and moved on", {onto, north}, plan},
        {"raised with the mark", {raised}, plan}, {"by typed numbers", {north}, {}}};
    PointMover mover(project);
    double place = 0; // each plan goes elsewhere
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        place += 1000;
        type("found", place, 600, 300);
        const auto restOnMark = [&] {
            Consequences found;
            EXPECT_FALSE(findConsequences(project.rawFile(), {"found"}, found));
            return found.behind;
        };
        const auto import = [&](double length) {
            for (const Pnt &point : {namedPoint("corner", 10, 20, 0), namedPoint("beside", 10, 20 + length, 0)})
                ASSERT_FALSE(
                    points.AddOrReplacePoint({.record = point, .origin = PointOrigin::imported(), .replace = true}));
            EXPECT_EQ(restOnMark(), QStringList());
        };
        import(10);
        ASSERT_EQ(mover.ApplyToPoints(turn, plan).count, 2);
        for (const PointMove &step : row.since)
            ASSERT_EQ(mover.ApplyToPoints(step, plan).count, 2);
        EXPECT_EQ(restOnMark(), row.rests);
        for (const double length : {10.5, 11.0}) {
            SCOPED_TRACE(length);
            import(length);
            PointMove again = turn;
            again.further = mover.othersWay(turn, plan).further;
            ASSERT_FALSE(again.further.isEmpty());
            ASSERT_EQ(mover.ApplyToPoints(again, plan).count, 2);
            EXPECT_EQ(restOnMark(), row.rests);
        }
        ASSERT_EQ(mover.undo().count, 2);
        EXPECT_EQ(restOnMark(), QStringList());
    }
}

// The architect's elevations count from the old sill.
TEST_F(Site, APlanIsRaisedWithTheSillThatItWasLaidOnto)
{
    type("sill", 500, 600, 251.635);
    type("ground floor", 10, 20, 0);
    type("wing", 10, 30, -0.15);
    const auto restsOnElevation = [this] {
        QStringList lines;
        EXPECT_FALSE(readRawLines(project.rawFile(), lines));
        const qsizetype sill = lines.indexOf(QRegularExpression("^SP,PNsill,.*"));
        const QString right = QString(lines[sill]).replace("EL251.6350", "EL251.7350");
        const Correction correction = correctionOf(project.rawFile(), lines, sill, right, nullptr);
        const Corrected corrected = correct(project.rawFile(), lines, correction, nullptr);
        return findConsequences(project.rawFile(), corrected.change(), nullptr).held.contains("wing");
    };
    PointMover mover(project);
    for (const auto &[rise, rests] : {std::pair(251.64, true), std::pair(250.0, false), std::pair(0.0, false)}) {
        SCOPED_TRACE(rise);
        const PointMove move{.from = "ground floor", .to = "sill", .offset = {0, 0, rise}};
        ASSERT_EQ(mover.ApplyToPoints(move, {"ground floor", "wing"}).count, 2);
        EXPECT_EQ(restsOnElevation(), rests);
        ASSERT_EQ(mover.undo().count, 2);
    }
}

// The corner of an old plan lies on its monument afterwards, whatever was typed for it. The others don't.
TEST_F(Site, WhatMovedWithAPointRestsOnItsOldRecordAlone)
{
    type("found", 500, 600);
    type("corner", 10, 20);
    type("beside", 10, 30);
    const auto restOnRecord = [this] {
        QStringList lines;
        EXPECT_FALSE(readRawLines(project.rawFile(), lines));
        RecordChange change{.before = lines, .after = lines};
        const qsizetype typed = lines.indexOf(QRegularExpression("^SP,PNcorner,.*"));
        change.after[typed].replace("E 10.0000", "E 10.3000");
        return findConsequences(project.rawFile(), change, nullptr).held.contains("beside");
    };
    const auto restOnPlace = [this] {
        Consequences found;
        EXPECT_FALSE(findConsequences(project.rawFile(), {"corner"}, found));
        return found.behind.contains("beside");
    };
    const struct {
        const char *name;
        PointMove move;
        bool onRecord, onPlace;
    } rows[] = {{"shifted", {.from = "corner", .to = "found"}, true, false},
        {"turned", {.pivot = "corner", .angle = 30}, true, true},
        {"by typed numbers", {.offset = {1, 2, 0}}, false, false}};
    PointMover mover(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ASSERT_EQ(mover.ApplyToPoints(row.move, {"corner", "beside"}).count, 2);
        EXPECT_EQ(restOnRecord(), row.onRecord);
        EXPECT_EQ(restOnPlace(), row.onPlace);
        ASSERT_EQ(mover.undo().count, 2);
        EXPECT_FALSE(restOnRecord() || restOnPlace());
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

TEST_F(Site, LengthsOfAPlanAreOfferedTheScaleFactorOntoTheMapAndBack)
{
    type("A", 10, 5, undefined), type("B", 40, 5, undefined);
    type("T", 536390, 5455371, 512), type("U", 536420, 5455371, 512);
    measure("rover");
    const struct {
        const char *name;
        PointMove move;
        QStringList points;
        double before, now; // the project's factor
        double scale; // that is offered
        PntXYZ pinned = {}; // what the surveyor has put in its place
    } rows[] = {
        {"without a factor", {.from = "A", .to = "T"}, {"A", "B"}, 1, 1, 1},
        {"a correction", {.offset = {0.25, 0, 0}}, {"T", "U"}, 0.9996, 0.9996, 1},
        {"typed", {.from = "A", .to = "T", .base = "A", .scale = 0.9996}, {"A", "B"}, 0.9996, 0.9996, 1},
        {"the same grid with fewer digits", {.offset = {-530000, -5455000, 0}}, {"T", "U"}, 0.9996, 0.9996, 1},
        {"onto a mark", {.from = "A", .to = "T"}, {"A", "B"}, 0.9996, 0.9996, 0.9996, {536390, 5455371}},
        {"onto another", {.from = "B", .to = "T"}, {"A", "B"}, 0.9996, 0.9996, 0.9996, {536390, 5455371}},
        {"chosen now", {.from = "A", .to = "T"}, {"A", "B"}, 1, 0.9996, 0.9996, {536390, 5455371}},
        {"by numbers", {.offset = {536380.5, 5455366, 0}}, {"A", "B"}, 1, 0.9996, 0.9996, {536390.5, 5455371}},
        {"one point alone", {.from = "A", .to = "T"}, {"B"}, 1, 0.9996, 0.9996, {536390, 5455371}},
        {"turned back", {.pivot = "T", .angle = 30, .offset = {-536390, -5455371, 0}}, {"U"}, 1, 0.9996, 1 / 0.9996,
            {0, 0}},
        {"back", {.pivot = "T", .angle = 30, .offset = {-536390, -5455371, 0}}, {"U", "rover"}, 1, 0.9996, 1 / 0.9996,
            {0, 0}},
        {"back by numbers", {.offset = {-536380.5, -5455366, 0}}, {"T", "U"}, 0.9996, 0.9996, 1 / 0.9996, {9.5, 5}},
    };
    const PointMover mover(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        project.job().scale.cogoCalc_setScaleFactor(row.now);
        const auto carried = mover.carriedLength(row.move, row.points);
        const auto plan = carried ? mover.lengthsOfPlan(row.move, *carried, row.before) : std::nullopt;
        ASSERT_EQ(plan.has_value(), row.scale != 1);
        if (!plan)
            continue;
        EXPECT_EQ(plan->scaled.scale, row.scale);
        EXPECT_LT(dist(plan->scaled.basePlace, row.pinned), 1e-6);
        EXPECT_NEAR(plan->moved / plan->now, 1 / row.scale, 1e-9);
    }
    const PointMove move{.from = "A", .to = "T"};
    ASSERT_EQ(
        PointMover(project)
            .ApplyToPoints(mover.lengthsOfPlan(move, *mover.carriedLength(move, {"A", "B"}), 1)->scaled, {"A", "B"})
            .count,
        2);
    expectAt("A", {536390, 5455371, undefined});
    expectAt("B", {536390 + 30 * 0.9996, 5455371, undefined});
}

TEST_F(Site, WhatWasMeasuredComesBackFromAPlanAsItWas)
{
    type("T", 536390, 5455371, 512);
    shoot("T", "shot");
    const Pnt before = *points.pointRecord("shot");
    project.job().scale.cogoCalc_setScaleFactor(0.9996);
    PointMover mover(project);
    for (const double way : {-1, 1}) {
        const PointMove move{.pivot = "T", .angle = 20 * way, .offset = {536390 * way, 5455371 * way, 0}};
        const auto carried = mover.carriedLength(move, {"T", "shot"});
        ASSERT_TRUE(carried);
        const auto plan = mover.lengthsOfPlan(move, *carried, 0.9996);
        ASSERT_TRUE(plan);
        ASSERT_EQ(mover.ApplyToPoints(plan->scaled, {"T", "shot"}).count, 2);
        EXPECT_NEAR(dist(*points.pointRecord("T"), *points.pointRecord("shot")), way < 0 ? 100 / 0.9996 : 100, 1e-4);
    }
    expectAt("shot", before);
}

// The office sends two corners anew, and the others stay on the site.
TEST_F(Site, RevisedPointsOfAPlanGoTheWayThatTheOthersHaveGone)
{
    const struct {
        const char *name;
        PntXYZ site;
        double scale;
    } rows[] = {{"on the map", {536390, 5455371, 512}, 0.9996}, {"of its own coordinates", {5020, 7015, 512}, 1}};
    for (const auto &[name, at, scale] : rows) {
        SCOPED_TRACE(name);
        type("A", 5010, 7005, 1), type("B", 5040, 7005, 1), type("C", 5040, 7025, 1), type("T", at.x, at.y, at.z);
        project.job().scale.cogoCalc_setScaleFactor(scale);
        const auto lay = [this](const PointMove &move, const QStringList &names) {
            PointMover mover(project); // of another day
            const PointMove whole = mover.ofPlan(move, names);
            const auto carried = mover.carriedLength(whole, names);
            const auto plan = carried ? mover.lengthsOfPlan(whole, *carried, 1) : std::nullopt;
            EXPECT_EQ(mover.ApplyToPoints(plan ? plan->scaled : whole, names).count, names.size());
        };
        const PointMove move{.pivot = "A", .angle = 90, .from = "B", .to = "T", .offset = {0, 0, 500}};
        if (scale != 1) {
            lay(move, {"A"});
            lay(move, {"B", "C"});
        } else {
            lay(move, {"A", "B", "C"});
        }
        expectAt("A", {at.x, at.y + 30 * scale, 501});
        expectAt("B", {at.x, at.y, 501});
        lay({.offset = {0.02, 0, 0}}, {"A"});
        type("C", 5040, 7026, 1), type("D", 5030, 7026, 1);
        lay(move, {"C", "D"});
        expectAt("C", {at.x + 21 * scale, at.y, 501});
        expectAt("D", {at.x + 21 * scale, at.y + 10 * scale, 501});
        lay({.pivot = "T", .angle = -90, .from = "B", .to = "T"}, {"A"});
        expectAt("A", {at.x - 30 * scale, at.y + 0.02, 501});
    }
}

// The twin of a corner is typed when that has gone its way, and must come to lie there.
TEST_F(Site, PointsTypedLaterGoTheWholeWayOfTheOthers)
{
    const PointMove lay{.pivot = "A", .angle = -27, .from = "A", .to = "T", .offset = {0, 0, 300}},
        byPoints{.pivot = "A",
            .rotatesByAzimuths = true,
            .secondAzimuth = 63,
            .oldDirection = {"A", "B"},
            .from = "A",
            .to = "T",
            .offset = {0, 0, 300}},
        plain{.from = "A", .to = "T"}, north{.offset = {0, 0.5, 0}}, up{.offset = {0, 0, 0.1}};
    const auto with = [](PointMove move, auto member, const auto &value) {
        move.*member = value;
        return move;
    };
    const struct {
        const char *name;
        std::vector<PointMove> way;
        PointMove later;
        double further; // 0 where the later values are those of the whole way, undefined where each goes another one
    } rows[] = {{"moved on", {lay, north}, lay, 0.5}, {"by the direction of two points", {byPoints}, byPoints, 0},
        {"and moved on", {byPoints, north}, byPoints, 0.5},
        {"in two steps", {lay, north, up, north}, lay, std::hypot(1, 0.1)},
        {"turned", {lay, {.pivot = "B", .angle = 0.5}}, lay, undefined},
        {"and back", {lay, north, {.offset = {0, -0.5, 0}}}, lay, 0},
        {"with the new zero", {lay, up}, with(lay, &PointMove::offset, PntXYZ{0, 0, 300.1}), 0},
        {"wrong corner", {with(lay, &PointMove::to, "U"), plain}, lay, 0},
        {"wrong corner, not turned", {with(plain, &PointMove::to, "U"), plain}, plain, 0},
        {"wrong direction", {with(lay, &PointMove::angle, -26), {.pivot = "A", .angle = -1}}, lay, 0},
        {"wrong corner, then moved on", {with(lay, &PointMove::to, "U"), plain, north}, lay, 0.5}};
    PointMover mover(project);
    double place = 0; // each plan goes elsewhere
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        place += 1000;
        type("T", place, 5000, 300), type("U", place + 20, 5010, 300);
        const auto move = [&](PointMove move, const QStringList &names, double further) {
            if (!move.oldDirection.isEmpty())
                move.firstAzimuth = azm(*points.pointRecord("A"), *points.pointRecord("B"));
            move = mover.ofPlan(move, names);
            const PointMover::OthersWay way = mover.othersWay(move, names);
            EXPECT_EQ(way.further.isEmpty(), further == 0);
            EXPECT_FALSE(std::abs(way.length - further) > 1e-4) << way.length;
            EXPECT_FALSE(way.isGone);
            move.further = way.further;
            EXPECT_EQ(mover.ApplyToPoints(move, names).count, names.size());
        };
        type("A", 10, 20, 0), type("B", 40, 20, 0), type("C", 40, 60, -0.3), type("D", 0, 50, 0);
        for (const PointMove &step : row.way)
            move(step, {"A", "B", "C", "D"}, 0);
        const Pnt corner = *points.pointRecord("C");
        const PointMove &last = row.way.back();
        for (const QStringList &typed : {QStringList{"C2", "D"}, QStringList{"C2"}, QStringList{"A", "B", "C2", "D"}}) {
            SCOPED_TRACE(typed.size());
            type("C2", 40, 60, -0.3), type("D", 0, 50, 0);
            if (typed.contains("A"))
                type("A", 10, 20, 0), type("B", 40, 20, 0);
            move(row.later, typed, row.further);
            expectAt("C2", corner);
            EXPECT_EQ(mover.othersWay(last, typed).isGone, !last.translatesByPoints()) << "else it is repeated";
        }
        EXPECT_EQ(mover.undo().count, 4);
        expectAt("C2", {40, 60, -0.3});
    }
}

// A house and two posts are of one plan, and the house is moved alone. Then revised lists come.
TEST_F(Site, EachRevisedPointGoesWhereTheOneOfItsNameHasGone)
{
    const QStringList house{"A", "B", "C"}, posts{"P", "Q"}, whole = house + posts;
    const QHash<QString, PntXYZ> plan{
        {"A", {10, 20, 0}}, {"B", {40, 20, 0}}, {"C", {40, 60, 0.3}}, {"P", {60, 20, 0}}, {"Q", {60, 60, 0}}};
    const PointMove lay{.pivot = "A", .angle = -27, .from = "A", .to = "T", .offset = {0, 0, 300}},
        north{.offset = {0, 0.5, 0}}, south{.offset = {0, -0.5, 0}}, turn{.pivot = "B", .angle = 0.5},
        up{.offset = {0, 0, 0.1}};
    const struct {
        const char *name;
        std::vector<std::pair<PointMove, QStringList>> steps;
        QStringList goOn;
    } rows[] = {{"moved", {{north, house}}, house}, {"moved and turned", {{north, house}, {turn, house}}, house},
        {"moved back", {{north, house}, {south, house}}, {}},
        {"all moved before", {{up, whole}, {north, house}}, whole},
        {"all moved after", {{north, house}, {up, whole}}, whole},
        {"a part again", {{north, house}, {up, {"C"}}}, house},
        {"the posts, too", {{north, house}, {up, posts}}, whole}, {"only a post", {{north, {"P"}}}, {"P"}}};
    double place = 0; // each plan goes elsewhere
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        place += 1000;
        type("T", place, 5000, 300);
        const auto draw = [&](const QStringList &names) {
            for (const QString &name : names) {
                const PntXYZ at = plan[name.first(1)];
                type(name, at.x, at.y, at.z);
            }
        };
        draw(whole);
        PointMover(project).ApplyToPoints(lay, whole);
        for (const auto &[step, names] : row.steps)
            PointMover(project).ApplyToPoints(step, names);
        QHash<QString, PntXYZ> before;
        for (const QString &name : whole)
            before[name] = *points.pointRecord(name);
        QStringList renamed = whole;
        renamed.replaceInStrings(QRegularExpression("$"), QString::number(place));
        for (const QStringList &revised : {whole, QStringList{"C", "Q"}, posts, whole, renamed}) {
            SCOPED_TRACE(revised.join(' ').toStdString());
            draw(revised);
            PointMover mover(project); // of another day
            PointMove move = mover.ofPlan(lay, revised);
            move.further = mover.othersWay(move, revised).further;
            EXPECT_EQ(mover.ApplyToPoints(move, revised).count, revised.size());
            for (const QString &name : whole + revised) {
                expectAt(name, before[name.first(1)]);
                EXPECT_EQ(move.further.find(name) != nullptr, revised.contains(name) && row.goOn.contains(name[0]));
            }
        }
    }
}

// The house is extended at the corner by which its plan was laid onto the site.
TEST_F(Site, ARevisedCornerDoesNotTakeItsPlanElsewhere)
{
    const QStringList whole{"A", "B", "P"};
    const PointMove shift{.from = "A", .to = "T"},
        turned{.pivot = "A",
            .rotatesByAzimuths = true,
            .secondAzimuth = 63,
            .oldDirection = {"A", "B"},
            .from = "A",
            .to = "T",
            .offset = {0, 0, 300}};
    const struct {
        const char *name;
        PointMove lay;
        double aside; // of the corner
        QStringList revised;
        bool isMovedOn, isAsked;
    } rows[] = {{"shifted", shift, 1, whole, false, true}, {"turned", turned, 1, whole, false, true},
        {"the corner alone", turned, 1, {"A"}, false, true}, {"moved on", turned, 1, whole, true, true},
        {"rounded", shift, 0.004, whole, false, false}};
    double place = 0; // each plan goes elsewhere
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        place += 1000;
        type("T", place, 5000, 300);
        PointMover mover(project);
        const auto layFor = [&](const QStringList &names) {
            PointMove lay = row.lay;
            if (!lay.oldDirection.isEmpty())
                lay.firstAzimuth = azm(*points.pointRecord("A"), *points.pointRecord("B"));
            return mover.ofPlan(lay, names);
        };
        type("A", 10, 20, 0), type("B", 40, 20, 0), type("P", 40, 60, 0);
        mover.ApplyToPoints(layFor(whole), whole);
        mover.ApplyToPoints({.offset = {0, row.isMovedOn ? 0.5 : 0, 0}}, whole);
        const Pnt corner = *points.pointRecord("A"), post = *points.pointRecord("P");
        for (const QString &name : row.revised)
            type(name, name == "A" ? 10 - row.aside : 40, name == "P" ? 60 : 20, 0);
        EXPECT_EQ(mover.goneBefore(layFor(whole), whole).come, row.revised == whole ? QStringList() : row.revised);
        PointMove again = layFor(row.revised);
        const PointMover::OthersWay way = mover.othersWay(again, row.revised);
        EXPECT_EQ(!way.further.isEmpty(), row.isAsked);
        EXPECT_EQ(way.correctedMarks, row.isAsked && !row.isMovedOn ? QStringList("A") : QStringList());
        again.further = way.further;
        mover.ApplyToPoints(again, row.revised);
        EXPECT_NEAR(dist(*points.pointRecord("A"), corner), row.isAsked ? row.aside : 0, 1e-4);
        EXPECT_NEAR(dist(*points.pointRecord("P"), post), row.isAsked ? 0 : row.aside, 1e-4);
    }
}

// A mark gets better coordinates between a plan and its revised part.
TEST_F(Site, PointsTypedLaterGoTheWayOfTheOthersThoughTheirMarkWasCorrected)
{
    const struct {
        const char *name;
        PntXYZ plan; // its first corner
        double turn; // of the plan; else it is only shifted
        bool isLaidAgain, isMovedOn;
        bool isOntoOthers = false; // such as the official stones beside those that were measured
    } rows[] = {{"beside the site, onto others", {1000.52, 5000.24}, 0, false, false, true},
        {"beside the site, turned onto others", {1000.62, 5000.34}, 0.5, false, false, true},
        {"beside the site", {1000.32, 5000.24}, 0, false, false},
        {"beside the site, turned", {1000.42, 5000.34}, 0.5, false, false},
        {"beside the site, laid again", {1000.12, 5000.44}, 0, true, false},
        {"of its own coordinates, turned", {210, 320}, 40, false, false},
        {"of its own coordinates, moved on", {10, 20}, 0, false, true},
        {"of its own coordinates, laid again and moved on", {110, 220}, 0, true, true}};
    PointMover mover(project);
    double north = 5000; // each plan goes elsewhere
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto put = [&](const char *name, double east, double up) {
            const PntXYZ origin{row.plan.x, row.plan.y + north - 5000};
            const PntXYZ at = SiteMove{.turn = -row.turn, .from = {0, 0}, .to = origin}.placeAfter({east, up});
            type(name, at.x, at.y, 0);
        };
        QStringList marks{"T", "U"};
        const auto move = [&](const QStringList &names) {
            const auto direction = [this](const QStringList &ends) {
                return azm(*points.pointRecord(ends.front()), *points.pointRecord(ends.back()));
            };
            PointMove lay{.from = "A", .to = marks[0]};
            if (row.turn != 0) {
                std::tie(lay.pivot, lay.rotatesByAzimuths) = std::tuple("A", true);
                std::tie(lay.oldDirection, lay.newDirection) = std::tuple(QStringList{"A", "B"}, marks);
                lay.firstAzimuth = direction(lay.oldDirection), lay.secondAzimuth = direction(lay.newDirection);
                lay.rotationFrom = lay.oldDirection + lay.newDirection;
            }
            lay = mover.ofPlan(lay, names);
            const PointMover::OthersWay way = mover.othersWay(lay, names);
            EXPECT_FALSE(way.isGone);
            lay.further = way.further;
            EXPECT_EQ(mover.ApplyToPoints(lay, names).count, names.size());
            return way;
        };
        type("T", 1000, north, 300), type("U", 1000, north + 25, 300);
        put("A", 0, 0), put("B", 0, 25), put("C", -19, 12);
        EXPECT_TRUE(move({"A", "B", "C"}).further.isEmpty());
        const PntXYZ first = *points.pointRecord("C");
        EXPECT_LT(dist(first, {981, north + 12}), 1e-4);
        QStringList better{row.turn == 0 ? "T" : "U"};
        if (row.isOntoOthers)
            better = row.turn == 0 ? QStringList{"V"} : QStringList{"V", "W"}, marks = {"V", "W"};
        type("V", 1000.02, north, 300), type("W", 1000.02, north + 25, 300);
        type(better[0], 1000.02, points.pointRecord(better[0])->y, 300);
        if (row.isLaidAgain)
            EXPECT_TRUE(move({"A", "B", "C"}).further.isEmpty()) << "which lie on the site by now";
        if (row.isMovedOn)
            mover.ApplyToPoints({.offset = {0, 0.5, 0}}, {"A", "B", "C"});
        put("C2", -19, 12);
        const PointMover::OthersWay way = move({"C2"});
        EXPECT_EQ(!way.further.isEmpty(), row.isMovedOn || !row.isLaidAgain);
        EXPECT_EQ(way.correctedMarks, row.isMovedOn || row.isLaidAgain ? QStringList() : better);
        EXPECT_LT(dist(*points.pointRecord("C2"), *points.pointRecord("C")), 1e-3);
        north += 1000;
    }
}

// Two posts come anew, and the list of all points is typed as before.
TEST_F(Site, WhoNamesAWholePlanAgainMeansWhatCameSince)
{
    const PointMove onto{.from = "A", .to = "T"}, typed{.offset = {-0.24, -0.32, 0}},
        turned{.pivot = "A", .angle = -1, .from = "A", .to = "T", .offset = {0, 0, 300}},
        scaled{.from = "A", .to = "T", .base = "A", .scale = 0.9996};
    const QStringList whole{"A", "B", "C"}, site{"T", "U", "shot"};
    const struct {
        const char *name;
        PointMove first, second;
        QStringList now, gone;
        QStringList raised = {}; // in between
    } rows[] = {{"onto a mark", onto, onto, whole, {"A", "B"}}, {"by numbers", typed, typed, whole, {"A", "B"}},
        {"turned and raised", turned, turned, whole, {"A", "B"}}, {"scaled", scaled, onto, {"B", "A", "C"}, {"B", "A"}},
        {"the new one alone", onto, onto, {"C"}, {}}, {"without it", onto, onto, {"A", "B"}, {}},
        {"another way", onto, {.offset = {0, 0.5, 0}}, whole, {}},
        {"with the site", onto, onto, whole + site, {"A", "B"}},
        {"with the site, by numbers", typed, typed, whole + site, {"A", "B"}},
        {"the whole site", typed, typed, QStringList{"A", "B"} + site, {}},
        {"raised with a shot", onto, onto, whole + site, {"A", "B"}, whole + QStringList("shot")}};
    PointMover mover(project);
    type("T", 5000, 7000, 300), type("U", 5030, 7000, 300);
    shoot("T", "shot");
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto draw = [&](const char *name, double up) { type(name, 5000.24, 7000.32 + up, 0); };
        draw("A", 0), draw("B", 100), draw("C", 20);
        ASSERT_EQ(mover.ApplyToPoints(row.first, whole).count, 3);
        mover.ApplyToPoints({.offset = {0, 0, 0.05}}, row.raised);
        ASSERT_TRUE(points.DeletePoint("C", false));
        beginList();
        draw("C", 21);
        const PointMover::Gone found = mover.goneBefore(row.second, row.now);
        EXPECT_EQ(found.before, row.gone);
        EXPECT_EQ(found.come, row.gone.isEmpty() ? QStringList() : QStringList("C"));
    }
}

// The next list was imported so that its points have stayed on the site, where the plan had been laid.
TEST_F(Site, APlanThatHasStayedOnTheSiteIsNotLaidTwice)
{
    const PointMove typed{.offset = {-0.24, -0.32, 0}},
        turned{.pivot = "A", .angle = -1, .from = "A", .to = "T", .offset = {0, 0, 300}};
    const QStringList whole{"A", "B", "C"};
    const struct {
        const char *name;
        PointMove first, second;
        bool hasList, isGone;
    } rows[] = {{"by numbers", typed, typed, true, true}, {"turned", turned, turned, true, true},
        {"another way", typed, {.offset = {0, 0.5, 0}}, true, false}, {"on purpose", typed, typed, false, false}};
    type("T", 5000, 7000, 300);
    PointMover mover(project);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        for (const QString &name : whole)
            ASSERT_TRUE(!points.PointExists(name) || points.DeletePoint(name, false));
        beginList();
        type("A", 5000.24, 7000.32, 0), type("B", 5000.24, 7100.32, 0), type("C", 5000.24, 7020.32, 0);
        ASSERT_EQ(mover.ApplyToPoints(row.first, whole).count, 3);
        if (row.hasList) {
            beginList();
            Pnt lower = *points.pointRecord("C");
            lower.z -= 0.08;
            RawRecords records = project.rawFile().records();
            records.putLine(ListedNote{"C", {5000.24, 7020.32, -0.08}}.line());
            records.WriteStorePoint(lower);
            ASSERT_FALSE(points.AddOrReplacePoint(
                {.record = lower, .origin = PointOrigin::imported(0), .replace = true}, records));
        }
        const PointMover::Gone found = mover.goneBefore(row.second, whole);
        EXPECT_EQ(found.before, row.isGone ? whole : QStringList());
        EXPECT_EQ(found.come, QStringList());
    }
}

// Two buildings are lowered alike, and the first is raised again in between.
TEST_F(Site, WhatTheSurveyorLeftOutIsNotAskedToGoOnWithTheOthers)
{
    const PointMove down{.offset = {0, 0, -0.3}}, up{.offset = {0, 0, 0.05}}, ontoTheSite{.offset = {0, 0, 300}};
    const struct {
        const char *name;
        bool isLater, movesAlong; // the garage comes later, or was moved with the house
        PointMove first;
        bool isAsked, areNamedTogether;
        double north = 31; // of the later garage
    } rows[] = {{"another building", false, false, down, false, false}, {"a later one", true, false, down, false, true},
        {"close to the wing", true, false, down, false, true, 22},
        {"the wing by another name", true, false, down, true, true, 20.05},
        {"revised since", true, true, down, true, true},
        {"a plan of its own zero", false, false, ontoTheSite, true, true}};
    PointMover mover(project);
    type("S", 0, 0, 50);
    shoot("S", "shot");
    beginList();
    double place = 0;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        place += 1000;
        const QString garage = QStringLiteral("garage %1").arg(place);
        const auto draw = [&](const QString &name, double up) { type(name, place, up, 50); };
        draw("house", 10), draw("wing", 20);
        if (!row.isLater || row.movesAlong)
            draw(garage, 30);
        const QStringList moved = row.movesAlong ? QStringList{"house", "wing", garage} : QStringList{"house", "wing"};
        EXPECT_EQ(mover.ApplyToPoints(row.first, moved).count, moved.size());
        EXPECT_EQ(mover.ApplyToPoints(up, moved).count, moved.size());
        if (row.isLater)
            draw(garage, row.north);
        EXPECT_EQ(!mover.othersWay(row.first, {garage}).further.isEmpty(), row.isAsked);
        for (const QStringList &measured : {QStringList(), QStringList("shot")})
            EXPECT_EQ(mover.goneBefore(row.first, QStringList{"house", "wing", garage} + measured).before.isEmpty(),
                !row.areNamedTogether);
    }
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

TEST_F(Site, WhatWasComputedFromAPlanIsRightOnceThatIsBack)
{
    type("T", 2020, 1008, 312.95);
    const QStringList plan{"A", "B", "C"};
    PointMover mover(project);
    const auto lay = [&](double floor) {
        type("A", 100, 100, floor), type("B", 130, 100, floor), type("C", 130, 109, floor);
        const PointMove move{.pivot = "A", .angle = -27, .from = "A", .to = "T", .offset = {0, 0, 312.95}};
        ASSERT_EQ(mover.ApplyToPoints(move, plan).count, 3);
    };
    lay(0);
    for (const QString &from : plan) {
        Pnt beside = *points.pointRecord(from);
        beside.name = "by " + from;
        beside.x += 1;
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = beside, .origin = PointOrigin::computed({from}, PointOrigin::OfGround)}));
    }
    const auto behind = [&] {
        Consequences found;
        EXPECT_FALSE(findConsequences(project.rawFile(), plan, found, points.lastStep()));
        return found.behind.join(' ').toStdString();
    };
    lay(-0.1);
    EXPECT_EQ(behind(), "by A by B by C");
    lay(0);
    EXPECT_EQ(behind(), "");
}

TEST_F(Site, WhatWasMeasuredBeforeTheSiteHadAPlaceCountsWithTheFactorOfThen)
{
    type("1", 1000, 1000, 10), type("T", 536390, 5455371, 512);
    shoot("1", "shot");
    const PointMover mover(project);
    const PointMove move{.from = "1", .to = "T"};
    const auto carried = mover.carriedLength(move, {"1", "shot"});
    ASSERT_TRUE(carried);
    EXPECT_FALSE(mover.carriedLength({.offset = {-200, 0, 0}}, {"1", "shot"}));
    project.job().scale.cogoCalc_setScaleFactor(0.9996);
    EXPECT_FALSE(mover.lengthsOfPlan(move, *carried, 0.9996));
    ASSERT_TRUE(mover.lengthsOfPlan(move, *carried, 1));
}

TEST_F(Site, PointsMovedByLengthsOnTheGroundAreNamedWhenTheScaleFactorChanges)
{
    type("A", 10, 5), type("B", 40, 5), type("T", 536390, 5455371, 512), type("U", 536420, 5455371, 512);
    PointMover mover(project);
    const auto isNamed = [this](const char *name) {
        UnitChoice units = project.units();
        units.scaleFactor *= 0.9999;
        office.surveyor.asked.clear();
        EXPECT_FALSE(project.changeBasis({.units = units}));
        return office.surveyor.asked.join(' ').contains(QRegularExpression(QStringLiteral("[ :]%1[,.]").arg(name)));
    };
    ASSERT_EQ(mover.ApplyToPoints({.offset = {1, 0, 0}}, {"U"}).count, 1);
    EXPECT_FALSE(isNamed("U"));
    ASSERT_EQ(mover.ApplyToPoints({.polarAzimuth = 90, .polarDistance = 100}, {"U"}).count, 1);
    EXPECT_TRUE(isNamed("U"));
    ASSERT_EQ(mover.undo().count, 1);
    EXPECT_FALSE(isNamed("U"));
    ASSERT_EQ(mover.ApplyToPoints({.from = "A", .to = "T"}, {"A", "B"}).count, 2);
    EXPECT_TRUE(isNamed("A") && isNamed("B") && !isNamed("T"));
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
    SiteFit fit(project);
    EXPECT_EQ(fit.pointsToApply(positions), 0);
    SiteFit::Effect effect;
    ASSERT_FALSE(fit.preview(positions, effect));
    EXPECT_EQ(effect.movedPoints, 0);
    EXPECT_EQ(effect.movedByHand, QStringList("moved"));
    fitByShift("control");
    ASSERT_FALSE(SiteFit(project).apply(positions));
    expectAlways([&] {
        expectAt("moved", {536389.8082, 5455367.9809, 500});
        expectAt("other", {536390.8082, 5455371.9809, 512});
    });
    EXPECT_EQ(mover.undo().count, 1);
    EXPECT_EQ(SiteFit(project).pointsToApply(positions), 1);
}

// A stone with an official place follows the fit in height alone, and then not even so.
TEST_F(Site, AMovedStoneIsNamedWhereItsHeightStays)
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
    const auto expectNamed = [&](double rise, const QString &expected, const QString &shot) {
        SCOPED_TRACE(rise);
        SiteFit fit(project);
        fit.transformation().SetParameters({.heightShift = rise});
        ASSERT_FALSE(fit.recordParameters());
        SiteFit::Effect effect;
        ASSERT_FALSE(fit.preview(positions, effect));
        EXPECT_EQ(effect.movedByHand.join(", ").toStdString(), expected.toStdString());
        EXPECT_EQ(effect.ofFormerStations.join(", ").toStdString(), shot.toStdString());
        ASSERT_FALSE(fit.apply(positions));
        expectAlways([&] {
            EXPECT_NEAR(points.pointRecord("moved")->z, 500 - lowered, 0.001);
            EXPECT_NEAR(points.pointRecord("given")->z, 501, 0.001);
            for (const char *follows : {"moved first", "back", "other"})
                EXPECT_NEAR(points.pointRecord(follows)->z, 500 + rise - lowered, 0.001) << follows;
        });
    };
    expectNamed(0, "", "shot");
    expectNamed(0.35, "moved", "shot");
    lowered = 0.1; // the antenna stood higher than was typed
    for (qsizetype position = 0; position < 5; ++position)
        correctLast("EP,", 4, -lowered, position);
    expectNamed(0.35, "moved", "shot");
    goOnWith(office.file("second.raw"));
    expectNamed(0.4, "moved", ""); // this file does not tell what was shot before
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
    correct("SP,PNcontrol", "N 2000.0", "N 2000.5"); // the pivot: nobody knows where the others were to lie
    expectAt("other", {1010, 1900, 58.2});
    EXPECT_EQ(mover.undo().left, QStringList());
    expectAlways([&] {
        expectAt("control", {1000, 2000.5, 51});
        expectAt("other", {1100, 2000.5, 51.2});
    });
}

TEST_F(Site, APlanFollowsTheScaleFactorThatWasWrongFromTheStart)
{
    const struct {
        const char *name;
        bool isScaled; // as the surveyor was asked
        double factor, reached;
    } rows[] = {{"nobody had chosen", true, 1, 0.9996}, {"another factor", true, 0.9997, 0.9996},
        {"lengths of the map", false, 0.9997, 1}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        type("A", 10, 5), type("B", 1010, 5), type("T", 536390, 5455371, 512);
        UnitChoice units = project.units();
        units.scaleFactor = row.factor;
        ASSERT_FALSE(project.changeBasis({.units = units}));
        PointMover mover(project);
        const PointMove move{.pivot = "B", .angle = 90, .from = "A", .to = "T"};
        const auto plan = mover.lengthsOfPlan(move, *mover.carriedLength(move, {"A", "B"}), 1);
        ASSERT_EQ(mover.ApplyToPoints(plan && row.isScaled ? plan->scaled : move, {"A", "B"}).count, 2);
        units.scaleFactor = 0.9996;
        Consequences consequences;
        ASSERT_FALSE(correctReduction(project, units, [&](const Consequences &found) {
            consequences = found;
            return true;
        }));
        expectAt("A", {536390, 5455371});
        expectAt("B", {536390, 5455371 - 1000 * row.reached});
        EXPECT_EQ(consequences.held.contains("B"), !row.isScaled);
        EXPECT_EQ(consequences.held.contains("A"), !row.isScaled) << "it was laid onto T, and stays";
        for (const double factor : {0.9998, 0.9996}) { // wrongly, and back
            units.scaleFactor = factor;
            ASSERT_FALSE(correctReduction(project, units, [](const Consequences &) { return true; }));
            expectAt("B", {536390, 5455371 - 1000 * (row.isScaled ? factor : 1)});
        }
    }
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
