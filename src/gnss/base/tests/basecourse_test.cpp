#include "basecrew.h"
#include "corrections/correction.h"
#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"
#include "foundation/files/freename.h"
#include "gnss/drivers/novatel/g2novatel5.h"
#include "job/replay/rawreplay.h"
#include "project/editmark.h"
#include "project/tests/baseedit.h"

#include <QCoreApplication>
#include <QRegularExpression>

namespace {

const QStringList nothing;

} // namespace

TEST(BaseCourse, ThreeDaysAndTheNextLot)
{
    Crew crew;
    const PntXYZ middle = crew.onGrid(crew.mark);
    crew.site = {middle.x, middle.y, 5000, 10000, 1.23, 0.9998, 12};

    // Day 1: averaged, and the site fitted to its control.
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {5, -4, 6}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.fitToControl();
    crew.measure("T1", crew.at(512, -433, 22));
    crew.expectTruth("day 1");

    // Day 2: the mark's place has come, and the tripod is another one.
    crew.job().now = [] { return QDateTime::currentDateTime().addDays(1); };
    crew.gnss.Disconnect();
    crew.receiver.restart();
    crew.setPole(1.8);
    crew.profile.Antenna.AntHeight = 1.8;
    crew.connect();
    crew.answers.log.clear();
    ASSERT_TRUE(crew.base->setUp({.mark = raised(crew.mark, 0.15)})); // mistyped
    EXPECT_EQ(crew.answers.log, QStringList("same"));
    EXPECT_TRUE(crew.answers.along.carriesFit);
    EXPECT_EQ(crew.answers.along.movedPoints, 0);
    crew.start();
    crew.measure("T2", crew.at(-300, 80, 5));
    crew.expectTruth("day 2");

    // Day 3: the place is corrected, then the antenna's height.
    crew.job().now = [] { return QDateTime::currentDateTime().addDays(2); };
    crew.gnss.Disconnect();
    crew.receiver.restart();
    crew.setPole(1.6);
    crew.profile.Antenna.AntHeight = 1.7; // mistyped
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = crew.mark}));
    crew.start();
    crew.measure("T3", crew.at(100, 480, -5));
    crew.answers.log.clear();
    crew.setHeight(1.6);
    EXPECT_EQ(crew.answers.log, QStringList({"height", "started"}));
    crew.expectMisfit(0);
    crew.measure("T3again", crew.at(100, 480, -5));
    crew.expectTruth("day 3");
    ASSERT_FALSE(SiteFit(crew.project).apply(crew.positions));
    crew.expectTruth("applied");
    crew.openProject("Mill Lane");
    ASSERT_FALSE(crew.project.Replay(ReplayMode::RecomputeAll));
    crew.expectTruth("opened again");

    // The next lot has its own project, on the bare grid. It knows the base from the first point on.
    crew.newProject("Next");
    crew.truth.clear();
    crew.site = {};
    crew.measure("N1", crew.at(900, 20, 0));
    crew.measure("N2", crew.at(910, 20, 0));
    EXPECT_EQ(crew.countOf("BP,"), 1);
    crew.expectTruth("the next lot");
}

// The mark's place comes only when the surveyor has begun another raw data file.
TEST(BaseCourse, TheNextRawDataFileKnowsWhatWasMeasuredFromABase)
{
    for (const bool isFitted : {false, true}) {
        SCOPED_TRACE(isFitted ? "fitted to control" : "on the grid");
        Crew crew;
        const PntXYZ middle = crew.onGrid(crew.mark);
        crew.connect();
        ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {5, -4, 6}), .origin = BasePlace::Averaged}));
        crew.start();
        if (isFitted) {
            crew.site = {middle.x, middle.y, 5000, 10000, 1.23, 0.9998, 12};
            crew.fitToControl();
        }
        crew.measure("T1", crew.at(512, -433, 22));
        crew.office.surveyor.review = [](ProjectFiles &files) {
            files.rawFile = freeName(files.place.folder, "Tuesday.raw");
            files.startsNewRawFile = true;
        };
        crew.openProject("Mill Lane");
        crew.office.surveyor.review = {};
        BaseEffect along;
        ASSERT_FALSE(
            BaseRecords(crew.project)
                .preview({.mark = crew.mark, .antennaHeight = 2, .how = BaseNote::SameBase, .of = {7, 1, 2}}, along));
        EXPECT_TRUE(along.isNothing()) << "this file knows of no such base";

        crew.gnss.Disconnect();
        crew.receiver.restart();
        crew.connect();
        crew.answers.log.clear();
        ASSERT_TRUE(crew.base->setUp({.mark = crew.mark}));
        EXPECT_EQ(crew.answers.log, QStringList("same"));
        EXPECT_EQ(crew.answers.along.carriesFit, isFitted);
        EXPECT_EQ(crew.answers.along.movedPoints, isFitted ? 0 : 1);
        crew.start();
        crew.measure("T2", crew.at(-300, 80, 5));
        crew.expectTruth("on Tuesday");
    }
}

TEST(BaseCourse, OfOthersIsToldOfWhereTheSiteWasFittedToAnAverage)
{
    Crew crew;
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {5, -4, 6}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.fitToControl();
    crew.answers.log.clear();
    GnssPointRecord record;
    record.reference = GnssPointRecord::Reference{"0312", 51.1, -115.3, 1400, "RTCM3"};
    crew.base->noteHeard(record);
    crew.base->noteHeard(record);
    EXPECT_EQ(crew.answers.log, QStringList("no fit"));
}

TEST(BaseCourse, IsStartedAgainWithWhatIsCorrected)
{
    for (const quint32 model : {aps3, oem4}) {
        SCOPED_TRACE(model);
        Crew crew(model);
        crew.startOnPoint();
        crew.setPole(1.5);
        crew.setHeight(1.5);
        crew.expectMisfit(0);
        crew.raise("1", 0.5);
        crew.expectMisfit(0.5);
        ASSERT_FALSE(crew.points.RenamePoint("1", "30"));
        crew.raise("30", -0.5);
        crew.expectMisfit(0);
        crew.settle();
        EXPECT_EQ(crew.answers.log, QStringList({"started", "started", "started"}));
        EXPECT_EQ(crew.countOf("BP,PN1,"), 3);
        EXPECT_EQ(crew.countOf("BP,PN30,"), 1);
        crew.answers.log.clear();

        // With a slip that no correction is.
        crew.answers.takes = false;
        crew.raise("30", 15);
        crew.settle();
        crew.raise("30", -14);
        crew.expectMisfit(1);
        crew.raise("30", 14);
        crew.settle();
        crew.expectMisfit(1);
        EXPECT_EQ(crew.answers.log, QStringList({"place", "started", "place"}));
        crew.answers.log.clear();
        ASSERT_TRUE(crew.points.DeletePoint("30", false));
        crew.settle();
        EXPECT_EQ(crew.answers.log, QStringList("gone"));
        crew.expectPhase(BaseCourse::Sending);
    }
}

TEST(BaseCourse, ItsMeasurementsGoAlongWithItsPoint)
{
    Crew crew;
    crew.type("1", crew.onGrid(raised(crew.mark, 0.15)));
    crew.connect();
    ASSERT_TRUE(crew.base->setUp(
        {.mark = raised(crew.mark, 0.15), .origin = BasePlace::OnGrid, .point = crew.points.pointRecord("1")}));
    crew.start();
    crew.measure("T1", crew.at(10, 20, 3));
    crew.raise("1", -0.15);
    crew.expectMisfit(0);
    crew.settle();
    EXPECT_EQ(crew.answers.log, QStringList({"place", "started"}));
    EXPECT_EQ(crew.answers.along.movedPoints, 0);
    crew.measure("T1again", crew.at(10, 20, 3));
    crew.expectTruth("corrected");
}

// The point would go along with the base and lie as far off again, and the site with it at each yes.
TEST(BaseCourse, StaysWhenItsPointIsMeasuredFromWhatItHasPlaced)
{
    for (const bool isInReach : {true, false}) {
        SCOPED_TRACE(isInReach);
        Crew crew;
        crew.startOnPoint();
        crew.measure("T1", crew.at(0, -10, 0));
        if (!isInReach)
            crew.restart();
        Pnt mark = *crew.points.pointRecord("1");
        const Pnt station = *crew.points.pointRecord("T1");
        mark.y = station.y + 10.3;
        mark.z = station.z;
        RawRecords records = crew.project.rawFile().records();
        records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 0});
        records.WriteSideshot(station, mark, {0, 90, 10.3, 0});
        ASSERT_FALSE(crew.points.AddOrReplacePoint(
            {.record = mark, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}, records));
        crew.settle();
        EXPECT_EQ(crew.answers.log.join(' '), "");
        crew.expectTruth("as it was");
    }
}

TEST(BaseCourse, FollowsItsPointThatWasRenamed)
{
    Crew crew;
    const GeodeticPosition first = raised(crew.mark, 0.15);
    ASSERT_TRUE(crew.runsOn("1", first));
    crew.measure("T", crew.at(10, 20, 3));
    crew.restart();
    ASSERT_FALSE(crew.points.RenamePoint("1", "N1"));
    ASSERT_FALSE(crew.points.RenamePoint("N1", "N2"));
    crew.settle();
    const auto height = correctLast(crew.project, "AH,DC1", {{"MA", 2.1}, {"RA", 2.2135}});
    ASSERT_TRUE(height);
    ASSERT_FALSE(BaseRecords(crew.project).record(*height));
    crew.truth["T"].height += 0.1;
    crew.settle();
    crew.raise("N2", -0.15);
    crew.settle();
    crew.expectTruth("corrected under its new name");
}

// Both crews set up on the same mark, and the office corrects it before or after their files come together.
TEST(BaseCourse, OfAnotherCrewFollowsItsPointWhicheverFileIsInUse)
{
    Crew crew;
    const GeodeticPosition first = raised(crew.mark, 0.15);
    const auto work = [&](const char *measured, const GeodeticPosition &place) {
        crew.type("1", crew.onGrid(first));
        crew.connect();
        ASSERT_TRUE(
            crew.base->setUp({.mark = first, .origin = BasePlace::OnGrid, .point = crew.points.pointRecord("1")}));
        crew.start();
        crew.measure(measured, place);
        crew.restart();
    };
    work("T1", crew.at(10, 20, 3));
    const QString theirs = crew.project.rawFile().fileName();
    for (const char *project : {"corrected before", "corrected after"}) {
        SCOPED_TRACE(project);
        crew.truth.clear();
        crew.receiver.restart();
        crew.newProject(project);
        work("T2", crew.at(-20, 10, 1));
        const bool isBefore = QLatin1String(project).endsWith(QLatin1String("before"));
        if (isBefore)
            crew.raise("1", -0.15);
        crew.settle();
        crew.answers.log.clear();
        crew.office.surveyor.review = [&theirs](ProjectFiles &files) {
            files.rawFile = theirs;
            files.recomputesPoints = true;
        };
        crew.openProject(project);
        crew.office.surveyor.review = {};
        crew.settle();
        if (!isBefore)
            crew.raise("1", -0.15);
        crew.settle();
        EXPECT_TRUE(crew.answers.log.contains("place")) << qPrintable(crew.answers.log.join(' '));
        crew.truth["T1"] = crew.at(10, 20, 3);
        crew.expectTruth("together");
    }
}

TEST(BaseCourse, OnTheWrongPointIsCorrectedByTheRightOne)
{
    Crew crew;
    crew.type("1", crew.onGrid(crew.mark));
    crew.type("2", crew.onGrid(crew.at(80, 60, 1)));
    crew.type("3", crew.onGrid(crew.at(300, 400, 5)));
    const auto setUpOn = [&crew](const char *name) {
        const Pnt point = *crew.points.pointRecord(name);
        crew.answers.log.clear();
        ASSERT_TRUE(crew.base->setUp(
            {.mark = crew.coordSys.positionsOnGrid().toWgs84(point), .origin = BasePlace::OnGrid, .point = point}));
        crew.start();
    };
    crew.connect();
    setUpOn("2");
    EXPECT_EQ(crew.answers.log, QStringList("doubt"));
    crew.measure("T", crew.at(10, 20, 3));
    setUpOn("1");
    EXPECT_EQ(crew.answers.log, QStringList("same"));
    EXPECT_EQ(crew.answers.along.movedPoints, 1);
    crew.expectTruth("corrected");

    const auto carryTo = [&](const char *name, const GeodeticPosition &place) {
        crew.gnss.Disconnect();
        crew.receiver.restart();
        crew.receiver.with([&place](ReceiverWorld &world) {
            world.mark = {place.latitude, place.longitude, place.height};
        });
        crew.connect();
        setUpOn(name);
    };
    carryTo("3", crew.at(300, 400, 5));
    EXPECT_EQ(crew.answers.log, nothing) << "it was carried there";
    crew.expectTruth("from another point");
    crew.measure("near", crew.at(330, 375, 4));
    carryTo("near", crew.at(330, 375, 4));
    EXPECT_EQ(crew.answers.log, nothing) << "no base stands on a point that was measured from it";
    crew.measure("U", crew.at(500, 375, 4));
    crew.expectTruth("from a point that was measured from the base before");
}

// Yesterday's base stood on the first point, today's on the one beside it, though the surveyor chose the first again.
TEST(BaseCourse, OneDayOnTheWrongPointIsCorrectedAlone)
{
    Crew crew;
    const GeodeticPosition beside = crew.at(0.3, 0.2, 0.1);
    crew.type("1", crew.onGrid(crew.mark));
    crew.type("2", crew.onGrid(beside));
    const auto setUpOn = [&crew](const char *name) {
        const Pnt point = *crew.points.pointRecord(name);
        ASSERT_TRUE(crew.base->setUp(
            {.mark = crew.coordSys.positionsOnGrid().toWgs84(point), .origin = BasePlace::OnGrid, .point = point}));
        crew.start();
    };
    crew.connect();
    setUpOn("1");
    crew.measure("yesterday", crew.at(10, 20, 3));
    crew.gnss.Disconnect();
    crew.receiver.restart();
    crew.receiver.with([&beside](ReceiverWorld &world) {
        world.mark = {beside.latitude, beside.longitude, beside.height};
    });
    crew.connect();
    setUpOn("1");
    crew.measure("today", crew.at(10, 20, 3));
    crew.answers.log.clear();
    setUpOn("2");
    EXPECT_EQ(crew.answers.log, QStringList("same"));
    EXPECT_EQ(crew.answers.along.movedPoints, 1);
    crew.expectTruth("corrected");
    crew.measure("later", crew.at(10, 20, 3));
    crew.expectTruth("from there on");
}

// The same control is typed in both projects.
TEST(BaseCourse, ThatWasSetUpInAnotherProjectFollowsThePointUnderIt)
{
    Crew crew;
    crew.startOnPoint();
    crew.newProject("Next");
    crew.type("101", crew.onGrid(crew.mark));
    crew.measure("T", crew.at(10, 20, 3));
    const double before = crew.points.pointRecord("T")->z;
    crew.raise("101", 0.3);
    crew.settle();
    EXPECT_EQ(crew.answers.log, QStringList({"place", "started"}));
    EXPECT_NEAR(crew.points.pointRecord("T")->z, before + 0.3, right);
}

TEST(BaseCourse, FollowsTheTransformationUnlessThatWasMeasuredFromIt)
{
    Crew crew;
    crew.startOnPoint();
    crew.fitToControl();
    crew.settle();
    EXPECT_EQ(crew.answers.log, nothing);
    crew.expectMisfit(0);
    ASSERT_FALSE(crew.project.changeBasis({.fit = LocalTransformation{.heightShift = 0.3}})); // typed
    crew.settle();
    crew.expectMisfit(0);

    // Nothing was measured from this one, and the pairs are those of a network.
    Crew other;
    other.startOnPoint();
    ASSERT_FALSE(other.project.changeBasis({.fit = LocalTransformation{.heightShift = 0.3}}));
    other.expectMisfit(-0.3);
    other.settle();
    EXPECT_EQ(other.answers.log, QStringList("started"));
    ASSERT_FALSE(other.coordSys.ChangeProjectSystem({"UTM83-12", "Ellipsoidal", {}}));
    other.settle();
    EXPECT_TRUE(other.wait([&] { return other.answers.log.contains("ended"); }));
    EXPECT_EQ(other.answers.log, QStringList({"started", "place", "refused", "ended"}));
    EXPECT_FALSE(other.receiver.world().broadcast);
}

// What rovers measured from it lies on the site all the same.
TEST(BaseCourse, IsNotCalledWrongWhereOnlyTheFitRestedOnItsPoint)
{
    for (const bool isReached : {true, false}) {
        SCOPED_TRACE(isReached ? "running" : "out of reach");
        Crew crew;
        crew.startOnPoint();
        crew.fitToControl();
        crew.measure("T", crew.at(10, 20, 3));
        if (!isReached)
            crew.gnss.Disconnect();
        crew.raise("1", 0.3);
        crew.settle();
        EXPECT_EQ(crew.answers.log, nothing);
        crew.expectTruth("its point is corrected");
    }
}

// The pairs were measured from the base, so the fit has taken up the error. What was measured before has it still.
TEST(BaseCourse, ItsCorrectedPointTakesAlongWhatWasMeasuredBeforeTheSiteWasFitted)
{
    for (const auto &[when, isRunning, hasNewFile] :
        {std::tuple("running", true, false), {"packed away", false, false}, {"in the next file", false, true}}) {
        SCOPED_TRACE(when);
        Crew crew;
        const GeodeticPosition wrong = crew.at(0.2, 0.4, 0.3);
        ASSERT_TRUE(crew.runsOn("1", wrong));
        crew.measure("before", crew.at(10, 20, 3));
        crew.fitToControl(false);
        crew.measure("after", crew.at(15, 25, 4));
        crew.type("by hand", crew.onGrid(crew.at(1, 2, 3)));
        if (!isRunning) {
            crew.gnss.Disconnect();
            crew.receiver.restart();
        }
        if (hasNewFile) {
            crew.office.surveyor.review = [](ProjectFiles &files) {
                files.rawFile = freeName(files.place.folder, "Tuesday.raw");
                files.startsNewRawFile = true;
            };
            crew.openProject("Mill Lane");
        }
        crew.settle();
        crew.answers.log.clear();
        crew.type("1", crew.onGrid(crew.mark));
        crew.settle();
        EXPECT_EQ(crew.answers.log, QStringList("place"));
        EXPECT_EQ(crew.answers.along.movedPoints, 5) << "with the four that the site was fitted by";
        EXPECT_FALSE(crew.answers.along.carriesFit);
        EXPECT_EQ(crew.answers.along.left, nothing);
        crew.expectTruth("corrected");
        ASSERT_FALSE(crew.project.Replay(ReplayMode::RecomputeAll));
        crew.expectTruth("computed anew");
        ASSERT_FALSE(SiteFit(crew.project).apply(crew.positions));
        crew.expectTruth("applied");
    }
}

// By the fit of another base, its point lies elsewhere.
TEST(BaseCourse, ComesBackToTheMarkOfItsAverageThoughTheSiteWasFittedSince)
{
    Crew crew;
    const auto standOn = [&crew](const GeodeticPosition &mark) {
        crew.gnss.Disconnect();
        crew.receiver.restart();
        crew.receiver.with([&](ReceiverWorld &world) { world.mark = {mark.latitude, mark.longitude, mark.height}; });
        crew.connect();
    };
    const GeodeticPosition nail = crew.mark, average = shifted(nail, {0.8, -0.5, 0.6}), other = crew.at(200, 100, 2);
    crew.type("NAIL", crew.onGrid(average));
    standOn(nail);
    ASSERT_TRUE(
        crew.base->setUp({.mark = average, .origin = BasePlace::Averaged, .point = crew.points.pointRecord("NAIL")}));
    crew.start();
    standOn(other);
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(other, {-0.4, 0.7, -0.3}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.fitToControl();

    standOn(nail);
    crew.answers.log.clear();
    const Pnt before = *crew.points.pointRecord("NAIL");
    ASSERT_TRUE(crew.base->setUp({.mark = crew.coordSys.positions().toWgs84(before),
        .origin = BasePlace::OnGrid,
        .point = crew.points.pointRecord("NAIL")}));
    crew.settle();
    EXPECT_FALSE(crew.answers.log.contains("same") || crew.answers.log.contains("place"))
        << qPrintable(crew.answers.log.join(' '));
    EXPECT_LT(metresBetween(crew.base->place()->mark, average), exact);
    EXPECT_TRUE(crew.points.pointRecord("NAIL")->IsNear(before, exact));
}

TEST(BaseCourse, FollowsTheRightPointThatTakesTheNameOfTheWrongOne)
{
    const struct {
        const char *what;
        std::function<void(Crew &crew, const PntXYZ &right)> correct;
    } rows[] = {
        {"renamed, and typed anew",
            [](Crew &crew, const PntXYZ &right) {
                ASSERT_FALSE(crew.points.RenamePoint("1", "old"));
                crew.type("1", right);
            }},
        {"renamed, and its name given to the right one",
            [](Crew &crew, const PntXYZ &right) {
                crew.type("3", right);
                ASSERT_FALSE(crew.points.RenamePoint("1", "old"));
                crew.settle();
                ASSERT_FALSE(crew.points.RenamePoint("3", "1"));
            }},
        {"deleted, and typed anew",
            [](Crew &crew, const PntXYZ &right) {
                ASSERT_TRUE(crew.points.DeletePoint("1", false));
                crew.settle();
                crew.type("1", right);
            }},
        {"deleted one evening, and typed anew the next morning",
            [](Crew &crew, const PntXYZ &right) {
                ASSERT_TRUE(crew.points.DeletePoint("1", false));
                crew.settle();
                crew.openProject("Mill Lane");
                crew.settle();
                crew.type("1", right);
            }},
    };
    for (const auto &[what, correct] : rows) {
        for (const bool isRunning : {true, false}) {
            SCOPED_TRACE(testing::Message() << what << (isRunning ? ", running" : ", packed away"));
            Crew crew;
            const GeodeticPosition wrong = crew.at(0.2, 0.4, 0.3);
            ASSERT_TRUE(crew.runsOn("1", wrong));
            crew.measure("T1", crew.at(10, 20, 3));
            if (!isRunning) {
                crew.gnss.Disconnect();
                crew.receiver.restart();
            }
            crew.answers.log.clear();
            correct(crew, crew.onGrid(crew.mark));
            crew.settle();
            EXPECT_EQ(crew.answers.log.count("place"), 1);
            crew.expectTruth("corrected");
            if (!isRunning)
                continue;
            crew.expectMisfit(0);
            crew.measure("T2", crew.at(20, 30, 4));
            crew.expectTruth("from then on");
        }
    }
}

TEST(BaseCourse, AsksWhetherPointsWereExchangedOrOnlyGotOtherNumbers)
{
    for (const bool areExchanged : {false, true}) {
        SCOPED_TRACE(areExchanged);
        Crew crew;
        const GeodeticPosition other = crew.at(30, 40, 1), wrong = areExchanged ? other : crew.mark;
        crew.type("1", crew.onGrid(wrong));
        crew.type("2", crew.onGrid(areExchanged ? crew.mark : other));
        crew.connect();
        ASSERT_TRUE(
            crew.base->setUp({.mark = wrong, .origin = BasePlace::OnGrid, .point = crew.points.pointRecord("1")}));
        crew.start();
        crew.measure("T1", crew.at(10, 20, 3));
        crew.gnss.Disconnect();
        crew.receiver.restart();
        crew.answers.log.clear();
        crew.answers.takes = areExchanged;
        for (const auto &[from, to] : {std::pair("1", "3"), {"2", "1"}, {"3", "2"}}) {
            ASSERT_FALSE(crew.points.RenamePoint(from, to));
            crew.settle();
        }
        EXPECT_EQ(crew.answers.log.count("place"), 1);
        crew.expectTruth("renamed");
    }
}

// The surveyor had put off to recompute the points, and does so when he opens the project again.
TEST(BaseCourse, FollowsItsPointThatIsCorrectedWhileTheProjectIsOpened)
{
    Crew crew;
    const GeodeticPosition wrong = raised(crew.mark, 0.3);
    ASSERT_TRUE(crew.runsOn("1", wrong));
    crew.measure("T", crew.at(10, 20, 3));
    crew.gnss.Disconnect();
    QStringList lines;
    ASSERT_FALSE(readRawLines(crew.project.rawFile(), lines));
    const auto elevation
        = [&crew](const GeodeticPosition &place) { return "EL" + QString::number(crew.onGrid(place).z, 'f', 4); };
    for (QString &line : lines)
        if (line.startsWith("SP,PN1,"))
            line.replace(elevation(wrong), elevation(crew.mark));
    ASSERT_FALSE(crew.project.rawFile().BackupFile(lines));
    crew.office.surveyor.review = [](ProjectFiles &files) { files.recomputesPoints = files.replacesPoints = true; };
    crew.answers.log.clear();
    ASSERT_TRUE(crew.project.OnOpenDocument(crew.office.folder.filePath("Mill Lane")));
    crew.settle(); // the surveyor reads what was found
    ASSERT_TRUE(crew.coordSys.apply(CGPSPosition::Silently));
    crew.base->follow();
    crew.settle();
    EXPECT_TRUE(crew.answers.log.contains("place")) << qPrintable(crew.answers.log.join(' '));
    crew.expectTruth("opened");
}

// The base has its place on the earth, or keeps its control point.
TEST(BaseCourse, ACorrectedCoordinateSystemTakesAlongWhatWasMeasured)
{
    for (const auto &[wrong, isOnPoint] : {std::pair("UTM83-12", false), {"UTM27-11", true}}) {
        SCOPED_TRACE(wrong);
        Crew crew;
        const PntXYZ control = crew.onGrid(crew.mark);
        crew.coordSys.convertHeights = [&crew] { ASSERT_FALSE(SiteFit(crew.project).apply(crew.positions)); };
        ASSERT_FALSE(crew.coordSys.ChangeProjectSystem({wrong, "Ellipsoidal", {}}));
        crew.type("1", control);
        BasePlace place{.mark = crew.mark};
        if (isOnPoint)
            place = {.mark = crew.coordSys.positionsOnGrid().toWgs84(control),
                .origin = BasePlace::OnGrid,
                .point = crew.points.pointRecord("1")};
        crew.connect();
        ASSERT_TRUE(crew.base->setUp(place));
        crew.start();
        crew.measure("T", crew.mark);
        ASSERT_FALSE(crew.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        crew.expectTruth("in the right system");
    }
}

// A benchmark may have been measured from it, and the shift computed in the head.
TEST(BaseCourse, NamesATypedHeightShiftThatStays)
{
    for (const bool isBefore : {true, false}) {
        Crew crew;
        crew.connect();
        ASSERT_TRUE(crew.base->setUp({.mark = raised(crew.mark, 0.2)}));
        crew.start();
        if (!isBefore)
            crew.measure("T", crew.at(10, 20, 3));
        ASSERT_FALSE(crew.project.changeBasis({.fit = LocalTransformation{.heightShift = -0.3}}));
        if (isBefore)
            crew.measure("T", crew.at(10, 20, 3));
        ASSERT_TRUE(crew.base->setUp({.mark = crew.mark}));
        EXPECT_EQ(crew.answers.along.movedPoints, 1);
        EXPECT_EQ(crew.answers.along.remarks.size(), isBefore ? 0 : 1);
    }
}

TEST(BaseCourse, OnTypedCoordinatesFollowsTheProject)
{
    Crew crew;
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = crew.mark, .origin = BasePlace::OnGrid, .typed = crew.onGrid(crew.mark)}));
    crew.start();
    ASSERT_FALSE(crew.project.changeBasis({.fit = LocalTransformation{.heightShift = -1}}));
    crew.expectMisfit(1);

    // A place on the earth stays, whatever the project makes of it.
    Crew other;
    other.connect();
    ASSERT_TRUE(other.base->setUp({.mark = other.mark}));
    other.start();
    ASSERT_FALSE(other.project.changeBasis({.fit = LocalTransformation{.heightShift = -1}}));
    other.settle();
    other.expectMisfit(0);
    EXPECT_EQ(other.answers.log, nothing);
}

TEST(BaseCourse, OnAnAverageKeepsItsAntennaWhenTheHeightWasWrong)
{
    for (const bool wasWrong : {true, false}) {
        Crew crew;
        crew.answers.wasWrong = wasWrong;
        crew.connect();
        const GeodeticPosition average = shifted(crew.mark, {3, 2, 1});
        ASSERT_TRUE(crew.base->setUp({.mark = average, .origin = BasePlace::Averaged}));
        crew.start();
        const double height = crew.receiver.world().broadcast->antenna.height;
        crew.setHeight(1.5);
        EXPECT_EQ(crew.answers.log, QStringList({"height", "started"}));
        EXPECT_NEAR(crew.answers.measuredHeight, 2, exact);
        EXPECT_NEAR(crew.receiver.world().broadcast->antenna.height, height - (wasWrong ? 0 : 0.5), exact);

        // The window proposes this place for the next set-up, but that makes it no better.
        ASSERT_TRUE(crew.base->setUp({.mark = crew.base->place()->mark}));
        EXPECT_TRUE(crew.base->place()->isAverage);
    }
}

TEST(BaseCourse, OnAnAverageWhoseMarkIsKnownByNowKeepsThatMark)
{
    Crew crew;
    crew.profile.Antenna.AntHeight = 1.8; // it is 2 m high
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {3, 2, 1}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.measure("T1", crew.at(10, 20, 3));
    const auto known = correctLast(
        crew.project, "BP,", {{"LA", crew.mark.latitude}, {"LN", crew.mark.longitude}, {"HT", crew.mark.height}});
    ASSERT_TRUE(known);
    ASSERT_FALSE(BaseRecords(crew.project).record(*known));
    crew.settle();
    crew.setHeight(2);
    crew.expectMisfit(0);
    crew.measure("T2", crew.at(20, 30, 4));
    crew.expectTruth("its height is corrected");
}

// Its antenna stays where rovers hear it.
TEST(BaseCourse, OnAnAverageIsRightOutOfReachWhenItsHeightWasWrong)
{
    Crew crew;
    crew.profile.Antenna.AntHeight = 1.8; // it is 2 m high
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {3, 2, 1}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.measure("T1", crew.at(10, 20, 3));
    crew.gnss.Disconnect();
    crew.settle();
    crew.answers.log.clear();
    const auto record = [&crew](const std::optional<BaseWord> &word) {
        ASSERT_TRUE(word);
        ASSERT_FALSE(BaseRecords(crew.project).record(*word));
        crew.settle();
    };
    record(correctLast(crew.project, "AH,DC1", {{"MA", 2}, {"RA", 2 + crew.receiver.world().phaseCentre}}));
    EXPECT_EQ(crew.answers.log, nothing);
    record(correctLast(
        crew.project, "BP,", {{"LA", crew.mark.latitude}, {"LN", crew.mark.longitude}, {"HT", crew.mark.height}}));
    EXPECT_EQ(crew.answers.log, QStringList("old place"));
}

TEST(BaseCourse, SetUpAgainOnItsMarkMayHaveHadAWrongHeight)
{
    const auto comeBack = [](Crew &crew, const GeodeticPosition &mark, double height, double tooHigh = 0) {
        crew.gnss.Disconnect();
        crew.receiver.restart();
        crew.receiver.with([&](ReceiverWorld &world) { world.mark = {mark.latitude, mark.longitude, mark.height}; });
        crew.profile.Antenna.AntHeight = height;
        crew.connect();
        crew.answers.log.clear();
        ASSERT_TRUE(crew.base->setUp({.mark = raised(mark, tooHigh)}));
        crew.start();
    };
    constexpr double truly = 2, mistyped = 1.8, otherTripod = 1.6;
    for (const bool isAverage : {false, true}) {
        SCOPED_TRACE(isAverage ? "on an average" : "on a known mark");
        Crew crew;
        crew.profile.Antenna.AntHeight = mistyped;
        crew.connect();
        const double tooHigh = isAverage ? truly - mistyped : 0; // reckoned down from the antenna
        ASSERT_TRUE(crew.base->setUp(
            {.mark = raised(crew.mark, tooHigh), .origin = isAverage ? BasePlace::Averaged : BasePlace::Known}));
        crew.start();
        crew.measure("T1", crew.at(10, 20, 3));
        comeBack(crew, crew.mark, truly, tooHigh);
        EXPECT_EQ(crew.answers.log, QStringList("height"));
        EXPECT_NEAR(crew.answers.measuredHeight, mistyped, exact);
        EXPECT_EQ(crew.answers.along.movedPoints, isAverage ? 0 : 1);
        crew.measure("T2", crew.at(20, 30, 4));
        crew.expectTruth("corrected");
        ASSERT_FALSE(crew.project.Replay(ReplayMode::RecomputeAll));
        crew.expectTruth("computed anew");
    }

    // Its average is given up for the mark's known place.
    Crew averaged;
    averaged.profile.Antenna.AntHeight = mistyped;
    averaged.connect();
    ASSERT_TRUE(averaged.base->setUp({.mark = shifted(averaged.mark, {3, -2, 1}), .origin = BasePlace::Averaged}));
    averaged.start();
    averaged.measure("T1", averaged.at(10, 20, 3));
    comeBack(averaged, averaged.mark, truly);
    EXPECT_EQ(averaged.answers.log, QStringList({"same", "height"}));
    averaged.measure("T2", averaged.at(20, 30, 4));
    averaged.expectTruth("known");

    // It had the right height each time.
    Crew crew;
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = crew.mark}));
    crew.start();
    crew.measure("T1", crew.at(10, 20, 3));
    crew.answers.wasWrong = false;
    crew.setPole(otherTripod);
    comeBack(crew, crew.mark, otherTripod);
    EXPECT_EQ(crew.answers.log, QStringList("height")) << "after lunch";
    crew.measure("T2", crew.at(20, 30, 4));
    comeBack(crew, crew.at(300, 200, 1), otherTripod);
    crew.measure("T3", crew.at(30, 40, 5));
    crew.setPole(truly);
    comeBack(crew, crew.mark, truly);
    EXPECT_EQ(crew.answers.log, nothing) << "back from another mark";
    crew.measure("T4", crew.at(40, 50, 6));
    crew.job().now = [] { return QDateTime::currentDateTime().addDays(1); };
    crew.setPole(otherTripod);
    comeBack(crew, crew.mark, otherTripod);
    EXPECT_EQ(crew.answers.log, nothing) << "the next morning";
    crew.measure("T5", crew.at(50, 60, 7));
    crew.expectTruth("all days");
}

// The site's fit was measured with the wrong height, and has taken it up.
TEST(BaseCourse, AWrongHeightUnderTheFitIsCorrectedForThatBaseAlone)
{
    enum { AtOnce, OnAnotherDay, InTheRecords };
    for (const auto when : {AtOnce, OnAnotherDay, InTheRecords}) {
        SCOPED_TRACE(when);
        Crew crew;
        const GeodeticPosition other = crew.at(300, 200, 1);
        crew.type("1", crew.onGrid(crew.mark));
        crew.type("2", crew.onGrid(other));
        const auto setUpOn = [&crew](const char *name, const GeodeticPosition &mark, double height) {
            crew.gnss.Disconnect();
            crew.receiver.restart();
            crew.receiver.with([&](ReceiverWorld &world) {
                world.mark = {mark.latitude, mark.longitude, mark.height};
            });
            crew.profile.Antenna.AntHeight = height;
            crew.connect();
            const Pnt point = *crew.points.pointRecord(name);
            ASSERT_TRUE(crew.base->setUp(
                {.mark = crew.coordSys.positions().toWgs84(point), .origin = BasePlace::OnGrid, .point = point}));
            crew.start();
        };
        setUpOn("1", crew.mark, 1.8);
        crew.measure("before", crew.at(10, 20, 3));
        crew.fitToControl(false);
        crew.measure("after", crew.at(15, 25, 4));
        if (when != AtOnce) {
            setUpOn("2", other, 2);
            crew.measure("from the other", crew.at(20, 30, 5));
        }
        if (when == InTheRecords) {
            crew.gnss.Disconnect(); // else it would follow its point by itself
            const BaseReference first{0, crew.mark.latitude, crew.mark.longitude};
            std::optional<BaseRecords::Base> base;
            BaseRecords records(crew.project);
            ASSERT_FALSE(records.find(first, base));
            ASSERT_TRUE(base);
            ASSERT_FALSE(records.record({.mark = base->mark,
                .antennaHeight = base->antennaHeight + 0.2,
                .measuredHeight = 2,
                .point = "1",
                .isOnGrid = true,
                .how = BaseNote::SameBase,
                .of = base->reference}));
            crew.settle();
        } else {
            crew.answers.log.clear();
            setUpOn("1", crew.mark, 2);
            EXPECT_EQ(crew.answers.log, QStringList("height"));
            crew.measure("again", crew.at(25, 35, 6));
        }
        crew.expectTruth("corrected");
    }
}

TEST(BaseCourse, OutOfReachIsToldAboutAndFollowsOnceItIsConnected)
{
    for (const auto &[model, isPulled] : {std::pair(aps3, false), {oem4, false}, {oem4, true}}) {
        SCOPED_TRACE(testing::Message() << model << isPulled);
        Crew crew(model);
        crew.startOnPoint();
        isPulled ? crew.receiver.pullCable() : crew.gnss.Disconnect();
        crew.expectPhase(BaseCourse::OutOfReach);
        crew.raise("1", 1);
        crew.settle();
        EXPECT_EQ(crew.answers.log, QStringList("old place"));
        EXPECT_NEAR(crew.answers.metres, 1, exact);
        crew.restart(); // it remembers that it has told
        crew.setHeight(2.4);
        EXPECT_EQ(crew.answers.log, QStringList("old place"));
        crew.profile.Antenna.AntHeight = 2;
        crew.answers.log.clear();
        crew.connect();
        EXPECT_TRUE(crew.wait([&] { return crew.answers.log.contains("started"); }));
        EXPECT_EQ(crew.answers.log, QStringList({"there", "started"}));
        crew.expectMisfit(1);
    }
}

TEST(BaseCourse, OutOfReachIsToldAboutWhenItIsCorrectedInTheRawData)
{
    Crew crew;
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = raised(crew.mark, 0.15)}));
    crew.start();
    crew.gnss.Disconnect();
    const auto word = correctLast(crew.project, "BP,", {{"HT", crew.mark.height}});
    ASSERT_TRUE(word);
    ASSERT_FALSE(BaseRecords(crew.project).record(*word));
    crew.settle();
    EXPECT_EQ(crew.answers.log, QStringList("old place"));
    crew.measure("since", crew.at(20, 10, 2));
    crew.expectTruth("it still sends the old one");
    EXPECT_NEAR(crew.answers.metres, 0.15, exact);
    crew.connect();
    EXPECT_TRUE(crew.wait([&] { return crew.answers.log.contains("started"); }));
    crew.expectMisfit(0);
}

// The site has axes of its own since, and the base's point still its official coordinates.
TEST(BaseCourse, OutOfReachIsNotCalledFarAwayWhereItsPointIsNoneOfTheSite)
{
    Crew crew;
    const PntXYZ middle = crew.onGrid(crew.mark);
    crew.site = {middle.x, middle.y, 2000, 1000, 31.7, 1.0004, -500};
    crew.startOnPoint();
    crew.fitToControl();
    crew.gnss.Disconnect();
    const auto height
        = correctLast(crew.project, "AH,DC1", {{"MA", 2.2}, {"RA", 2.2 + crew.receiver.world().phaseCentre}});
    ASSERT_TRUE(height);
    ASSERT_FALSE(BaseRecords(crew.project).record(*height));
    crew.settle();
    EXPECT_EQ(crew.answers.log, QStringList("old height"));
    EXPECT_NEAR(crew.answers.metres, 0.2, exact);
}

// Its point lies where the transformation has it, and goes along once the points are computed again.
TEST(BaseCourse, OutOfReachIsNotCalledWrongWhenAPairOfTheFitIsCorrected)
{
    Crew crew;
    crew.answers.store = [&crew](const BasePlace &, const KnownPosition &position, const auto &write) {
        Pnt point(position.place);
        point.name = "B1";
        RawRecords records = crew.project.rawFile().records();
        write(records, point);
        EXPECT_FALSE(crew.points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measuredAside(PointOrigin::OfGround)}, records));
        return crew.points.pointRecord("B1");
    };
    crew.connect();
    ASSERT_TRUE(crew.base->setUp({.mark = shifted(crew.mark, {3, 2, 1}), .origin = BasePlace::Averaged}));
    crew.start();
    crew.fitToControl();
    crew.gnss.Disconnect();
    crew.settle();
    crew.answers.log.clear();
    RawFiles files;
    ASSERT_FALSE(files.read(crew.project.rawFile()));
    const qsizetype line = files.lines.indexOf(QRegularExpression("RP,PNK1,.*"));
    QStringList pair = files.lines[line].split(',');
    pair[2] = "N " + QString::number(pair[2].mid(2).toDouble() + 0.05, 'f', 9);
    const Correction correction{.given = {{line, pair.join(',')}}};
    const auto converter = crew.project.recordedPositions();
    const Corrected corrected = correct(crew.project.rawFile(), files.lines, correction, converter.get());
    QString backup;
    ASSERT_FALSE(
        editMarked(crew.project, [&](CTDSRaw &raw) { return files.write(raw, corrected, {}, false, backup); }));
    for (const auto mode : {ReplayMode::RestoreState, ReplayMode::RecomputeAll}) {
        ASSERT_FALSE(crew.project.Replay(mode));
        crew.settle();
        EXPECT_EQ(crew.answers.log, nothing) << crew.answers.metres;
    }
}

// Another day it stood on the same mark, with another height of its antenna.
TEST(BaseCourse, IsNotMistakenForThatOfAFormerDay)
{
    Crew crew;
    crew.startOnPoint();
    crew.measure("T1", crew.at(20, 10, 2));
    const QString monday = crew.project.rawFile().fileName();
    crew.gnss.Disconnect();
    const QString tuesday = freeName(crew.project.place().folder, "Tuesday.raw");
    crew.openFile(tuesday, true);
    crew.receiver.restart();
    crew.setPole(1.7);
    crew.profile.Antenna.AntHeight = 1.7;
    crew.answers.wasWrong = false;
    crew.startOnPoint();
    crew.measure("T2", crew.at(-30, 8, 1));
    crew.gnss.Disconnect();
    crew.settle();
    const auto correct = [&crew](std::size_t number, double by) {
        BaseRecords records(crew.project);
        const BaseRecords::Base base = crew.basesOn("1").at(number);
        ASSERT_FALSE(records.record(BaseRecords::withHeight(base, base.measuredHeight + by, base.antennaHeight + by)));
        crew.settle();
    };
    correct(0, 0.3);
    crew.truth["T1"].height += 0.3;
    crew.expectTruth("Monday's height corrected on Tuesday");
    crew.answers.log.clear();
    crew.openFile(monday, false);
    ASSERT_FALSE(crew.project.Replay(ReplayMode::RecomputeAll));
    crew.expectTruth("and in Monday's file");
    std::vector<BaseRecords::Base> ofMonday;
    ASSERT_FALSE(BaseRecords(crew.project).bases(ofMonday));
    ASSERT_EQ(ofMonday.size(), 1u);
    EXPECT_NEAR(ofMonday[0].measuredHeight, 2.3, exact) << "by the last word there";
    EXPECT_EQ(crew.answers.log, QStringList()) << crew.answers.metres;
    crew.measure("T3", crew.at(12, -9, 1));
    crew.measure("T4", crew.at(13, -9, 1));
    crew.expectTruth("measured on in Monday's file");
    correct(0, 0.1);
    crew.truth["T1"].height += 0.1;
    crew.expectTruth("Monday's height corrected");
    crew.openFile(tuesday, false);
    crew.answers.log.clear();
    correct(1, 0.2);
    EXPECT_EQ(crew.answers.log, QStringList("old height"));
    EXPECT_NEAR(crew.answers.metres, 0.2, exact);
    for (const char *name : {"T2", "T3", "T4"})
        crew.truth[name].height += 0.2;
    crew.openFile(monday, false);
    ASSERT_FALSE(crew.project.Replay(ReplayMode::RecomputeAll));
    crew.expectTruth("Tuesday's height corrected");
}

// On Monday it stood on the neighbouring mark, which was measured on Tuesday from the right one.
TEST(BaseCourse, OnAMeasuredMarkFollowsItFromOneFileToTheOther)
{
    Crew crew;
    const GeodeticPosition there = crew.mark, beside = crew.at(0.3, 0.2, 0.1);
    crew.type("1", crew.onGrid(beside));
    const auto work = [&crew, &beside](const char *measured, const GeodeticPosition &place) {
        crew.connect();
        ASSERT_TRUE(
            crew.base->setUp({.mark = beside, .origin = BasePlace::OnGrid, .point = crew.points.pointRecord("1")}));
        crew.start();
        crew.measure(measured, place);
        crew.gnss.Disconnect();
    };
    work("T1", crew.at(20, 10, 2));
    const QString monday = crew.project.rawFile().fileName(),
                  tuesday = freeName(crew.project.place().folder, "Tuesday.raw");
    crew.openFile(tuesday, true);
    crew.receiver.restart();
    crew.receiver.with([&beside](ReceiverWorld &world) {
        world.mark = {beside.latitude, beside.longitude, beside.height};
    });
    crew.profile.Antenna.AntHeight = 2.1; // it is 2
    crew.answers.wasWrong = false;
    work("2", there);

    crew.openFile(monday, false);
    qint64 line = 0;
    QString record;
    ASSERT_FALSE(crew.project.rawFile().readRecords([&](qint64 at, QByteArrayView text, bool) {
        if (text.startsWith("BP,PN1,") && line == 0) {
            line = at;
            record = QString::fromUtf8(text);
        }
    }));
    BaseRecords records(crew.project);
    std::optional<BaseWord> word;
    ASSERT_FALSE(records.readCorrection(line, record.replace("PN1,", "PN2,"), word));
    ASSERT_TRUE(word);
    ASSERT_FALSE(records.record(*word));
    crew.openFile(tuesday, false);
    const BaseRecords::Base base = crew.basesOn("1").back();
    ASSERT_FALSE(records.record(BaseRecords::withHeight(base, 2, base.antennaHeight - 0.1)));
    crew.settle();
    crew.expectTruth("both corrected");
}

TEST(BaseCourse, SwitchedOffAndOnIsSilentOrCannotTell)
{
    for (const quint32 model : {proMark, oem3}) {
        SCOPED_TRACE(model);
        Crew crew(model, SimulatedLine::Pty);
        crew.startOnPoint();
        crew.receiver.setBaud(300);
        crew.expectPhase(BaseCourse::OutOfReach);
        crew.receiver.restart();
        crew.receiver.with([](ReceiverWorld &world) { world.broadcast.reset(); });
        crew.receiver.setBaud(0);
        EXPECT_TRUE(crew.wait([&] { return crew.answers.log.contains("silent"); }));
        crew.expectPhase(model == proMark ? BaseCourse::Placed : BaseCourse::MaySend);
        EXPECT_EQ(crew.base->isRunning(), model != proMark);
        crew.answers.log.clear();
        crew.start();
        EXPECT_EQ(crew.answers.log, QStringList("there"));
    }
}

TEST(BaseCourse, MaySendForAllThatIsKnownWhereItsReceiverCannotBeAsked)
{
    constexpr quint32 gps1200 = 0x100002;
    Crew crew(gps1200);
    crew.receiver.with([](ReceiverWorld &world) { world.phaseCentre = 0.0855; }); // of the AX1202
    crew.startOnPoint();
    crew.gnss.Disconnect();
    crew.connect();
    crew.expectPhase(BaseCourse::MaySend);
    EXPECT_TRUE(crew.receiver.world().broadcast);
    EXPECT_EQ(crew.answers.log, nothing);
}

TEST(BaseCourse, IsAskedAfterASilenceThatNothingExplains)
{
    struct Driver : G2Novatel5 {
        using G2Novatel5::G2Novatel5;
        void fallSilent()
        {
            for (const bool isResponding : {false, true}) {
                m_state.Responding = isResponding;
                PublishState();
                QMetaObject::invokeMethod(
                    qApp, [] {}, Qt::BlockingQueuedConnection); // until the program knows
            }
        }
    };
    G2DriverFactory factory;
    factory.add("G2Novatel5", [](G2Setup setup) { return std::make_unique<Driver>(std::move(setup)); });
    Crew crew(oem4, SimulatedLine::Tcp, factory);
    crew.startOnPoint();
    const auto run = [&](const std::function<void(Driver &)> &steps, bool startsBase = false) {
        const auto operation = [steps](G2Base &driver) {
            steps(static_cast<Driver &>(driver));
            return G2Verdict::Accepted;
        };
        ASSERT_TRUE(crew.run({{}, {}, {}, operation, startsBase}));
        crew.settle();
    };
    // Some are silent while they start as a base, or end that.
    run([](Driver &driver) { driver.fallSilent(); }, true);
    run([](Driver &driver) { driver.fallSilent(); });
    crew.expectPhase(BaseCourse::Sending);
    run([](Driver &driver) {
        driver.fallSilent();
        driver.BecomeRover();
    });
    EXPECT_EQ(crew.answers.log, nothing);
    crew.expectPhase(BaseCourse::Placed);

    crew.start();
    crew.answers.log.clear();
    crew.receiver.restart();
    crew.receiver.with([](ReceiverWorld &world) { world.broadcast.reset(); });
    run([](Driver &driver) { driver.fallSilent(); });
    EXPECT_TRUE(crew.wait([&] { return !crew.answers.log.isEmpty(); }));
    EXPECT_EQ(crew.answers.log, QStringList("silent"));
}

TEST(BaseCourse, IsNotStartedUnaskedWhereItMayNoLongerStand)
{
    Crew crew;
    crew.startOnPoint();
    crew.restart();
    crew.receiver.restart();
    crew.connect();
    crew.answers.stands = false;
    EXPECT_FALSE(crew.base->mayStart());
    EXPECT_TRUE(crew.base->lacksPlace());
    EXPECT_FALSE(crew.receiver.world().broadcast);

    // The point of another project has the same name, and lies elsewhere.
    Crew next;
    next.startOnPoint();
    next.restart();
    next.receiver.restart();
    next.newProject("Next");
    next.type("1", next.onGrid(next.at(40, 0, 0)));
    next.connect();
    EXPECT_FALSE(next.base->mayStart());
    EXPECT_EQ(next.answers.log, QStringList("other"));
}

TEST(BaseCourse, TakesWhatChangesWhileAQuestionStands)
{
    Crew crew;
    crew.startOnPoint();
    crew.gnss.Disconnect();
    crew.connect();
    ASSERT_TRUE(crew.run(g2tasks::closeCorrectionLink()));
    crew.receiver.with([](ReceiverWorld &world) { world.mark.latitude += 0.001; }); // 111 m
    crew.answers.log.clear();
    crew.answers.meanwhile = [&] {
        crew.answers.meanwhile = [&] {
            crew.raise("1", 1);
            crew.settle();
        };
    };
    crew.start();
    EXPECT_EQ(crew.answers.log, QStringList({"there", "doubt"}));
    crew.expectMisfit(1);
}

TEST(BaseCourse, InAnotherProjectItsHeightIsOwedToItsOwn)
{
    Crew crew;
    crew.startOnPoint();
    crew.newProject("Next");
    crew.setPole(1.5);
    crew.setHeight(1.5);
    crew.expectMisfit(0);
    EXPECT_EQ(crew.countOf("BP,"), 0);
    crew.openProject("Mill Lane");
    crew.settle();
    EXPECT_EQ(crew.countOf("BP,PN1,"), 2);
    crew.expectMisfit(0);
}

TEST(BaseCourse, StartsWithWhatWasCorrectedSinceItWasSetUp)
{
    Crew crew;
    crew.type("1", crew.onGrid(raised(crew.mark, 1)));
    crew.connect();
    EXPECT_TRUE(crew.base->lacksPlace());
    ASSERT_TRUE(crew.base->setUp(
        {.mark = raised(crew.mark, 1), .origin = BasePlace::OnGrid, .point = crew.points.pointRecord("1")}));
    crew.raise("1", -1);
    crew.setPole(1.5);
    crew.setHeight(1.5);
    crew.start();
    crew.expectMisfit(0);
    EXPECT_EQ(crew.answers.log, nothing);

    // The antenna was averaged, and the mark was reckoned down by a wrong height.
    Crew averaged;
    averaged.setPole(1.5);
    averaged.connect();
    ASSERT_TRUE(averaged.base->setUp({.mark = raised(averaged.mark, -0.5), .origin = BasePlace::Averaged}));
    averaged.setHeight(1.5);
    averaged.start();
    averaged.expectMisfit(0);
    EXPECT_EQ(averaged.answers.log, QStringList("height"));
}

TEST(BaseCourse, OutOfReachIsKnownUnderTheCopyOfItsProfileAndBesideARover)
{
    Crew crew;
    crew.startOnPoint();
    crew.gnss.Disconnect();
    CGPSConfig &config = crew.gnss.Config;
    config.StoreCurrentProfile();
    config.AddProfile(config.Profile.GNSSProfile, InstrumentKind::GnssRover);
    crew.connect();
    crew.raise("1", 1);
    crew.settle();
    EXPECT_EQ(crew.answers.log, QStringList("old place"));

    // A profile gets another name when its copy takes its place.
    crew.gnss.Disconnect();
    config.FillProfileCombo(InstrumentKind::GnssReference);
    config.AddProfile("Hill", InstrumentKind::GnssReference);
    for (int i = config.GetCount() - 1; i >= 0; --i) {
        if (config.GetAt(i).GNSSMode == InstrumentKind::GnssReference && config.GetAt(i).GNSSProfile != "Hill")
            config.DeleteProfile(i);
    }
    ASSERT_EQ(config.Profile.GNSSProfile, "Hill");
    crew.raise("1", -1);
    crew.settle();
    crew.answers.log.clear();
    crew.setPole(1.5);
    crew.setHeight(1.5);
    EXPECT_EQ(crew.answers.log, QStringList("old height"));
}

TEST(BaseCourse, IsEndedWhenItsReceiverLacksTheLinkOrStandsElsewhere)
{
    Crew crew;
    crew.startOnPoint();
    crew.gnss.Disconnect();
    crew.raise("1", 1);
    crew.settle();
    crew.profile.CorrectionMode = LinkNone;
    crew.connect();
    EXPECT_TRUE(crew.wait([&] { return crew.answers.log.contains("ended"); }));
    EXPECT_FALSE(crew.receiver.world().broadcast);

    // It still sends, and the surveyor says that it has been set up elsewhere.
    Crew moved;
    moved.startOnPoint();
    moved.gnss.Disconnect();
    moved.raise("1", 1);
    moved.settle();
    moved.answers.log.clear();
    moved.answers.stands = false;
    moved.connect();
    EXPECT_TRUE(moved.wait([&] { return moved.answers.log.contains("ended"); }));
    EXPECT_EQ(moved.answers.log, QStringList({"there", "ended"}));
    EXPECT_FALSE(moved.receiver.world().broadcast);

    Crew carried;
    carried.startOnPoint();
    carried.gnss.Disconnect();
    carried.receiver.with([](ReceiverWorld &world) { world.mark.latitude += 0.001; }); // 111 m
    carried.connect();
    carried.answers.uses = false;
    carried.setHeight(1.5);
    EXPECT_TRUE(carried.wait([&] { return carried.answers.log.contains("ended"); }));
    EXPECT_EQ(carried.answers.log, QStringList({"there", "doubt", "ended"}));
    EXPECT_FALSE(carried.receiver.world().broadcast);
}

TEST(BaseCourse, TellsItsTrueHeightWhenItsReceiverWasSwitchedOffBeforeItWasSetUp)
{
    Crew crew(oem3, SimulatedLine::Pty);
    crew.connect();
    crew.receiver.setBaud(300);
    EXPECT_TRUE(crew.wait([&] { return !crew.gnss.IsReceiverResponding(); }));
    crew.receiver.restart();
    crew.receiver.setBaud(0);
    EXPECT_TRUE(crew.wait([&] { return crew.gnss.IsReceiverResponding(); }));
    ASSERT_TRUE(crew.base->setUp({.mark = crew.mark}));
    crew.start();
    crew.expectMisfit(0);
}
