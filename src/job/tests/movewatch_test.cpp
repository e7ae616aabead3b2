#include "coordsys/localtransformation.h"
#include "job/points/movewatch.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "job/tests/pointproject.h"

#include <QCoreApplication>

namespace {

TEST(MoveWatch, TellsOnceAStepWhatRestsOnTheOldPlaces)
{
    PointProject project;
    CSvPnts &points = project.points;
    const MoveWatch watch(points, project.job, project);
    for (const char *name : {"STN", "BS", "other"})
        project.add(name, 10, 20, 5);
    const Pnt station = *points.pointRecord("STN");
    COrientate &setup = project.job.orientation;
    setup.setPoints(&points);
    setup.SetOccupiedPoint("STN");
    setup.azimuthSet = true;
    RawRecords records = points.raw().records();
    Pnt shot(20, 20, 5);
    shot.name = "7";
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 0});
    records.WriteSideshot(station, shot, {90, 90, 10, 0});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::typed()}, records));

    const auto move = [&](const char *name, double by, bool isSettled = false) {
        Pnt point = *points.pointRecord(name);
        point.x += by;
        return PointToStore{
            .record = point, .origin = PointOrigin::asBefore(), .replace = true, .isMoveSettled = isSettled};
    };
    const auto measureAgain = [&](const Pnt &from) {
        ASSERT_TRUE(points.DeletePoint("7", false));
        RawRecords again = points.raw().records();
        again.WriteSideshot(from, shot, {90, 90, 10, 0});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::typed()}, again));
    };
    Pnt right(10, 20, 6);
    right.name = "STN";
    const struct {
        const char *what;
        std::function<void()> change;
        int messages;
        bool isOfSetup = false;
        bool isAsked = false; // whether it is the same mark, and if not, nothing is told
    } rows[] = {
        {"rounded", [&] { ASSERT_FALSE(points.AddOrReplacePoint(move("STN", 0.0004))); }, 0},
        {"nothing rests on it", [&] { ASSERT_FALSE(points.AddOrReplacePoint(move("other", 1))); }, 0},
        {"both at once",
            [&] {
                ASSERT_FALSE(points.AddOrReplacePoints({move("STN", 1), move("other", 1)}));
            },
            1, true},
        {"back where it was", [&] { ASSERT_FALSE(points.AddOrReplacePoint(move("STN", -1))); }, 0},
        {"and away again", [&] { ASSERT_FALSE(points.AddOrReplacePoint(move("STN", 1))); }, 1, true},
        {"again, while it holds no longer",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.AddOrReplacePoint(move("STN", 1)));
            },
            1},
        {"taken back", [&] { points.UndoLastPoint(); }, 0},
        {"asked before", [&] { ASSERT_FALSE(points.AddOrReplacePoint(move("STN", 1, true))); }, 0},
        {"renamed, and a stake gets its old name",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.RenamePoint("STN", "wrong"));
                ASSERT_FALSE(points.AddOrReplacePoint({.record = right, .origin = PointOrigin::staked("BS")}));
            },
            0},
        {"typed anew elsewhere, and taken back",
            [&] {
                ASSERT_TRUE(points.DeletePoint("STN", false));
                ASSERT_FALSE(points.RenamePoint("wrong", "STN"));
                ASSERT_FALSE(points.RenamePoint("STN", "wrong"));
                ASSERT_FALSE(points.AddOrReplacePoint({.record = right, .origin = PointOrigin::typed()}));
                points.UndoLastPoint();
            },
            0},
        {"and back", [&] { ASSERT_FALSE(points.RenamePoint("wrong", "STN")); }, 0},
        {"renamed, and its old name typed anew elsewhere",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.RenamePoint("STN", "wrong"));
                ASSERT_FALSE(points.AddOrReplacePoint({.record = right, .origin = PointOrigin::typed()}));
            },
            1},
        {"deleted", [&] { ASSERT_TRUE(points.DeletePoint("wrong", false)); }, 0},
        {"and typed anew elsewhere",
            [&] {
                right.name = "wrong";
                ASSERT_FALSE(points.AddOrReplacePoint({.record = right, .origin = PointOrigin::typed()}));
            },
            1},
        {"renumbered",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.RenamePoint("STN", "old"));
                project.add("next", 60, 20, 5);
                ASSERT_FALSE(points.RenamePoint("next", "STN"));
            },
            0, false, true},
        {"and back",
            [&] {
                ASSERT_TRUE(points.DeletePoint("STN", false));
                ASSERT_FALSE(points.RenamePoint("old", "STN"));
            },
            0},
        {"renamed, corrected, and renamed back",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.RenamePoint("STN", "old"));
                ASSERT_FALSE(points.RenamePoint("old", "older"));
                ASSERT_FALSE(points.AddOrReplacePoint(move("older", 1, true)));
                ASSERT_FALSE(points.RenamePoint("older", "STN"));
            },
            0},
        {"renumbered, and a new point has its old number",
            [&] {
                measureAgain(station);
                ASSERT_FALSE(points.RenamePoint("STN", "old"));
                project.add("STN", 60, 20, 5);
            },
            0, false, true},
        {"and back",
            [&] {
                ASSERT_TRUE(points.DeletePoint("STN", false));
                ASSERT_FALSE(points.RenamePoint("old", "STN"));
            },
            0},
        {"deleted, and its name given to the right one",
            [&] {
                measureAgain(station);
                Pnt beside = right;
                beside.name = "right";
                beside.y += 2;
                ASSERT_FALSE(points.AddOrReplacePoint({.record = beside, .origin = PointOrigin::typed()}));
                ASSERT_TRUE(points.DeletePoint("STN", false));
                ASSERT_FALSE(points.RenamePoint("right", "STN"));
            },
            1},
        {"exchanged with its neighbour",
            [&] {
                measureAgain(*points.pointRecord("STN"));
                Pnt beside = *points.pointRecord("STN");
                beside.name = "beside";
                beside.y += 2;
                ASSERT_FALSE(points.AddOrReplacePoint({.record = beside, .origin = PointOrigin::typed()}));
                ASSERT_FALSE(points.RenamePoint("STN", "third"));
                ASSERT_FALSE(points.RenamePoint("beside", "STN"));
                ASSERT_FALSE(points.RenamePoint("third", "beside"));
            },
            0, false, true},
        {"exchanged with another, which was meant",
            [&] {
                measureAgain(*points.pointRecord("STN"));
                project.isSameMark = true;
                project.add("far", 60, 20, 5);
                ASSERT_FALSE(points.RenamePoint("STN", "third"));
                ASSERT_FALSE(points.RenamePoint("far", "STN"));
            },
            1, false, true},
        {"one beside it gets its name",
            [&] {
                project.isSameMark = false;
                Pnt near = *points.pointRecord("STN");
                near.y += 2;
                project.add("near", near.x, near.y, near.z);
                measureAgain(*points.pointRecord("STN"));
                ASSERT_FALSE(points.RenamePoint("STN", "fourth"));
                ASSERT_FALSE(points.RenamePoint("near", "STN"));
            },
            0, false, true},
        {"and that its own", [&] { ASSERT_FALSE(points.RenamePoint("fourth", "near")); }, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        project.told.clear();
        project.askedForMarks = 0;
        row.change();
        EXPECT_TRUE(project.told.isEmpty()) << "not in the middle of a step";
        QCoreApplication::processEvents();
        EXPECT_EQ(project.askedForMarks, row.isAsked ? 1 : 0);
        ASSERT_EQ(project.told.size(), row.messages);
        EXPECT_TRUE(row.messages == 0 || project.told[0].contains(": 7."));
        EXPECT_EQ(project.told.value(0).contains("set up again"), row.isOfSetup);
    }
}

// The office sends one list after the other. What the surveyor let stand for a millimetre is half a metre off then.
TEST(MoveWatch, TellsWithEachListWhatRestsOnTheFirstOne)
{
    PointProject project;
    CSvPnts &points = project.points;
    const MoveWatch watch(points, project.job, project);
    const auto import = [&](double north, double elevation) {
        std::vector<PointToStore> list;
        for (const auto &[name, east] : {std::pair("A", 10), {"B", 30}}) {
            list.push_back({.record = Pnt(east, north, elevation), .origin = PointOrigin::imported(), .replace = true});
            list.back().record.name = name;
        }
        project.told.clear();
        ASSERT_FALSE(points.AddOrReplacePoints(std::move(list)));
        QCoreApplication::processEvents();
    };
    import(20, 5);
    Pnt lamp(16, 22, 5);
    lamp.name = "L1";
    ASSERT_FALSE(
        points.AddOrReplacePoint({.record = lamp, .origin = PointOrigin::computed({"A", "B"}, PointOrigin::OfGround)}));
    const struct {
        double north, elevation;
        bool isTold = true;
    } lists[] = {{20.001, 5}, {20.5, 5}, {20.5, 4.85}, {20, 5, false}, {20.5, 5}};
    for (const auto &[north, elevation, isTold] : lists) {
        SCOPED_TRACE(testing::Message() << north << ' ' << elevation);
        import(north, elevation);
        ASSERT_EQ(project.told.size(), isTold ? 1 : 0);
        EXPECT_EQ(project.told.value(0).contains("stay where they are: L1"), isTold);
    }
}

// The records of a new file tell the transformation before its points.
TEST(MoveWatch, NamesTheSiteFitOfACorrectedPair)
{
    for (const auto usage : {PairBoth, PairNotUsed}) {
        PointProject project;
        project.add("K", 10, 20, 5);
        structPntPairs pair = newPair("K");
        pair.usage = usage;
        project.job.localizationPoints = {pair};
        project.job.station.localization.heightShift = 1;
        const MoveWatch watch(project.points, project.job, project);
        Pnt point = *project.points.pointRecord("K");
        point.x += 1;
        ASSERT_FALSE(
            project.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::asBefore(), .replace = true}));
        QCoreApplication::processEvents();
        EXPECT_EQ(project.told.join(' ').contains("local transformation"), usage == PairBoth);
    }
}

TEST(MoveWatch, NamesThePairThatWasTakenFromAPointWithACorrectedRecord)
{
    constexpr double byFit = 2;
    for (const double by : {0.3, byFit}) {
        SCOPED_TRACE(by);
        PointProject project;
        project.add("mark", 10, 20, 5);
        structPntPairs pair = newPair("K");
        std::tie(pair.sourceEast, pair.sourceNorth, pair.usage) = std::tuple(10, 20, PairBoth);
        project.job.localizationPoints = {pair};
        project.job.station.localization.shiftEast = byFit;
        const MoveWatch watch(project.points, project.job, project);
        Pnt corrected = *project.points.pointRecord("mark");
        corrected.x += by;
        ReplayResult replayed;
        replayed.points.push_back({.record = corrected});
        ASSERT_FALSE(project.points.takeOver(replayed));
        QCoreApplication::processEvents();
        EXPECT_EQ(project.told.join(' ').contains("keep the old coordinates: K."), by != byFit);
    }
}

TEST(MoveWatch, APointGetsItsNameBackOnALaterDay)
{
    PointProject project;
    CSvPnts &points = project.points;
    project.add("STN", 10, 20, 5);
    Pnt shot(20, 20, 5);
    shot.name = "7";
    RawRecords records = points.raw().records();
    records.WriteSetup(*points.pointRecord("STN"), std::nullopt, 0, {0, 90, 10, 0});
    records.WriteSideshot(*points.pointRecord("STN"), shot, {90, 90, 10, 0});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::typed()}, records));
    ASSERT_FALSE(points.RenamePoint("STN", "old"));
    Pnt right = *points.pointRecord("old");
    right.x += 0.3;
    ASSERT_FALSE(points.AddOrReplacePoint(
        {.record = right, .origin = PointOrigin::asBefore(), .replace = true, .isMoveSettled = true}));
    const MoveWatch watch(points, project.job, project);
    ASSERT_FALSE(points.RenamePoint("old", "STN"));
    QCoreApplication::processEvents();
    EXPECT_TRUE(project.told.isEmpty()) << "it was told when the point was corrected";
    EXPECT_EQ(project.askedForMarks, 0);
}

// An excavator may have hit it.
TEST(MoveWatch, SaysOfAMarkThatIsMeasuredAgainThatItMayHaveBeenMoved)
{
    for (const PointOrigin &origin : {PointOrigin::measured(PointOrigin::OfGround), PointOrigin::typed()}) {
        PointProject project;
        CSvPnts &points = project.points;
        project.add("PEG", 10, 20, 5);
        Pnt shot(20, 20, 5), peg = *points.pointRecord("PEG");
        shot.name = "7";
        RawRecords records = points.raw().records();
        records.WriteSetup(peg, std::nullopt, 0, {0, 90, 10, 0});
        records.WriteSideshot(peg, shot, {90, 90, 10, 0});
        ASSERT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::typed()}, records));
        const MoveWatch watch(points, project.job, project);
        peg.x += 0.3;
        ASSERT_FALSE(points.AddOrReplacePoint({.record = peg, .origin = origin, .replace = true}));
        QCoreApplication::processEvents();
        ASSERT_EQ(project.told.size(), 1);
        EXPECT_EQ(project.told.first().contains("If the mark itself was moved"), !origin.isTyped());
    }
}

// Its records tell the known point again, and so did those of the new names.
TEST(MoveWatch, AFreeStationHoldsAlthoughAnotherPointHadTheNameOfItsKnownOne)
{
    PointProject project;
    CSvPnts &points = project.points;
    project.add("1", 10, 20, 5);
    project.add("2", 110, 20, 5);
    const std::pair<const char *, const char *> swap[] = {{"1", "3"}, {"2", "1"}, {"3", "2"}};
    for (int i = 0; i < 6; ++i) // and back
        ASSERT_FALSE(points.RenamePoint(swap[i % 3].first, swap[i % 3].second));
    RawRecords records = points.raw().records();
    Pnt station(60, 20, 5);
    station.name = "F";
    records.WriteNote({ReplayNote::Keep, "1"});
    records.WriteStorePoint(*points.pointRecord("1"));
    records.WriteResectionObs("1", {0, 90, 50, 1.5});
    records.WriteStorePoint(station);
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 0});
    ASSERT_FALSE(points.AddOrReplacePoint({.record = station, .origin = PointOrigin::typed()}, records));
    ReplayResult replayed;
    ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, replayed));
    EXPECT_EQ(replayed.state.orientation.GetOccupiedPoint().value_or(Pnt()).name, "F");
    EXPECT_TRUE(replayed.state.orientation.holds());
}

// The instrument stands on a point that was shot from another one, which turns out to be wrong.
/// The instrument stands on 7, which was measured from "known".
class StationBehindPoint : public testing::Test {
protected:
    StationBehindPoint()
    {
        project.add("known", 10, 20, 5);
        RawRecords records = points.raw().records();
        Pnt shot(20, 20, 5);
        shot.name = "7";
        records.WriteSetup(*points.pointRecord("known"), std::nullopt, 0, {0, 90, 10, 0});
        records.WriteSideshot(*points.pointRecord("known"), shot, {90, 90, 10, 0});
        EXPECT_FALSE(points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::typed()}, records));
        setup.setPoints(&points);
        setup.SetOccupiedPoint("7");
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
        points.raw().WriteSetupCheck();
    }
    void expectHolds(bool holds)
    {
        QCoreApplication::processEvents();
        EXPECT_EQ(setup.azimuthSet && setup.holds(), holds);
        ReplayResult replayed;
        ASSERT_FALSE(points.raw().Replay(ReplayMode::RestoreState, replayed));
        const COrientate &restored = replayed.state.orientation;
        EXPECT_EQ(restored.azimuthSet && restored.holds(), holds) << "after reopening";
    }

    PointProject project;
    CSvPnts &points = project.points;
    const MoveWatch watch{points, project.job, project};
    COrientate &setup = project.job.orientation;
};

TEST_F(StationBehindPoint, LosesItsSetUpWithAWholeSiteForGood)
{
    for (int i = 0; i < 200; ++i)
        project.add(QString("S%1").arg(i), i, 0, 5);
    expectHolds(true);
    std::vector<PointToStore> moved;
    for (const CgPoint *each : points.collection()->points()) {
        Pnt point = *points.pointRecord(each->getName());
        point.x += point.name == "7" ? 0 : 1;
        moved.push_back({.record = point, .origin = PointOrigin::asBefore(), .replace = true});
    }
    ASSERT_FALSE(points.AddOrReplacePoints(moved));
    expectHolds(false);
    EXPECT_TRUE(setup.control().points.empty()) << "each later record would be held beside all of them";
}

TEST_F(StationBehindPoint, KeepsItsSetUpWhenItSeesThatThePegWasHit)
{
    Pnt known = *points.pointRecord("known");
    known.x += 0.03;
    RawRecords records = points.raw().records();
    records.WriteSideshot(*points.pointRecord("7"), known, {270, 90, 9.97, 0});
    const PointToStore seen{.record = known,
        .origin = PointOrigin::measured(PointOrigin::OfGround),
        .replace = true,
        .isMoveSettled = true};
    ASSERT_FALSE(points.AddOrReplacePoint(seen, records));
    expectHolds(true);
}

TEST_F(StationBehindPoint, LosesItsSetUpUntilTheMoveIsTakenBack)
{
    expectHolds(true);
    for (const bool isSettled : {false, true}) {
        SCOPED_TRACE(isSettled ? "asked before" : "told");
        project.told.clear();
        Pnt known = *points.pointRecord("known");
        known.x += 1;
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = known, .origin = PointOrigin::asBefore(), .replace = true, .isMoveSettled = isSettled}));
        expectHolds(false);
        EXPECT_EQ(project.told.size(), isSettled ? 0 : 1);
        points.UndoLastPoint();
        expectHolds(true);
    }
    Pnt known = *points.pointRecord("known");
    known.x += 1;
    ASSERT_FALSE(points.AddOrReplacePoint({.record = known, .origin = PointOrigin::asBefore(), .replace = true}));
    QCoreApplication::processEvents();
    ASSERT_TRUE(points.DeletePoint("known", false));
    expectHolds(false);
}

} // namespace
