#include "corrections/resection.h"
#include "corrections/traverse.h"
#include "foundation/text.h"
#include "job/notes/traversenotes.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"
#include "job/tests/pointproject.h"
#include "survey/control/localstation.h"
#include "survey/control/multiset.h"
#include "text_control.h"
#include "text_job.h"

namespace {

constexpr double second = 1.0 / 3600;
const CSurveyUtility metres;

void expectAt(const PntXYZ &place, double east, double north, double tolerance = 0.0001)
{
    EXPECT_NEAR(place.x, east, tolerance);
    EXPECT_NEAR(place.y, north, tolerance);
}

CResection fourKnownPoints()
{
    CResection resection;
    resection.AddObservation(makePoint("A", 1100, 2050), {10, 90, 111.815});
    resection.AddObservation(makePoint("B", 950, 2120), {ddms2d(283.5703), 90, 129.992});
    resection.AddObservation(makePoint("C", 900, 1900), {ddms2d(171.3339), 90, 141.436});
    resection.AddObservation(makePoint("D", 1080, 1930), {ddms2d(77.4514), 90, 106.296});
    return resection;
}

/// Legs of these lengths to the north, east, south and west, and a last shot to the north; each angle is this wrong.
std::vector<Pnt> loop(const std::vector<double> &lengths, double angleError = 0)
{
    std::vector<Pnt> points{Pnt(1000, 2000, 100)};
    for (const double length : lengths) {
        const double turns = double(points.size());
        points.emplace_back(traversed(points.back(), 90 * (turns - 1) + turns * angleError, length));
    }
    return points;
}

} // namespace

// The figures are those of two independent adjustment programs.
TEST(Resection, AdjustsDistancesAndAnglesOnEitherFace)
{
    for (const bool isFaceTwo : {false, true}) {
        CResection resection = fourKnownPoints();
        for (ResectionObs &observation : resection.observations)
            observation.shot = isFaceTwo ? ToOtherFace(observation.shot) : observation.shot;
        ASSERT_TRUE(resection.Compute({metres}));
        expectAt(resection.GetStationPoint(), 999.9994, 2000.0013);
        EXPECT_NEAR(resection.precisionEasting, 0.0138, 0.0001);
        EXPECT_NEAR(resection.precisionNorthing, 0.0124, 0.0001);
        EXPECT_FALSE(isDefined(resection.GetStationPoint().z));
        EXPECT_FALSE(isDefined(resection.observations[0].angleResidual));
        EXPECT_NEAR(resection.observations[0].distanceResidual, std::hypot(100.0006, 49.9987) - 111.815, 0.0002);
    }
}

/// The shots are without error, on both faces, from 1000, 2000.
CResection resectionOn(const std::vector<Pnt> &places, const std::vector<Pnt> &typed)
{
    CResection resection;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const PntXYZ station{1000, 2000};
        const Shot shot{normang(azm(station, places[i]) + 77), 90, dist(station, places[i]), 0};
        resection.AddObservation(typed[i], shot);
        resection.AddObservation(typed[i], {normang(shot.horizontal + 180), 270, shot.slope, 0});
    }
    return resection;
}

TEST(Resection, NamesThePointThatIsWrongAndGoesOnWithoutIt)
{
    const std::vector<Pnt> known{
        makePoint("A", 1100, 2050), makePoint("B", 950, 2120), makePoint("C", 900, 1900), makePoint("D", 1080, 1930)};
    CResection good = resectionOn(known, known);
    ASSERT_TRUE(good.Compute({metres}));
    EXPECT_TRUE(good.misfits(0.01, {metres}).empty());
    for (std::size_t wrong = 0; wrong < known.size(); ++wrong) {
        for (const double length : {0.05, 0.2, 0.6}) {
            for (int direction = 0; direction < 360; direction += 45) {
                SCOPED_TRACE(QString("%1 by %2 to %3").arg(known[wrong].name).arg(length).arg(direction).toStdString());
                std::vector<Pnt> typed = known;
                static_cast<PntXYZ &>(typed[wrong]) = traversed(known[wrong], direction, length);
                CResection resection = resectionOn(known, typed);
                ASSERT_TRUE(resection.Compute({metres}));
                const auto misfits = resection.misfits(0.01, {metres});
                ASSERT_EQ(misfits.size(), 1u);
                EXPECT_EQ(misfits.front().point, known[wrong].name);
                EXPECT_NEAR(misfits.front().length, length, length / 50);
                for (ResectionObs &sight : resection.observations)
                    sight.useForPosition = sight.point.name != known[wrong].name;
                ASSERT_TRUE(resection.Compute({metres}));
                expectAt(resection.GetStationPoint(), 1000, 2000);
                EXPECT_NE(resection.FindReference()->point.name, known[wrong].name) << "all points would be turned";
                EXPECT_TRUE(resection.misfits(0.01, {metres}).empty()) << "it is not used any more";
                EXPECT_NEAR(difazm(resection.zeroWithoutReference(), 360 - 77), 0, 1e-6);
            }
        }
    }
}

/// Sights from one station in a yard of three points. What is wrong is that the prism did not stand on its point.
class YardStation : public testing::Test {
protected:
    static constexpr double tolerance = 0.01;
    const Pnt a = makePoint("A", 0, 0), b = makePoint("B", 30, 40), c = makePoint("C", 80, 0);
    const PntXYZ station{48, 18}, besideB{30.04, 40};
    CResection resection;

    void sight(const Pnt &point, const PntXYZ &prism)
    {
        resection.AddObservation(point, {normang(azm(station, prism) + 77), 90, dist(station, prism), 0});
        resection.replaceMisfits(tolerance, {metres});
        resection.Compute({metres});
    }
    std::vector<CResection::Misfit> misfits() const { return resection.misfits(tolerance, {metres}); }
};

TEST_F(YardStation, ANewSightTakesThePlaceOfTheOneThatDidNotFit)
{
    sight(a, a);
    sight(b, besideB);
    sight(c, c);
    ASSERT_EQ(misfits().size(), 1u);
    EXPECT_EQ(misfits().front().point, "B");
    EXPECT_NEAR(misfits().front().length, dist(b, besideB), 0.001);
    resection.chooseReference(&resection.observations[1]);
    sight(a, a);
    EXPECT_TRUE(resection.observations[0].isUsed()) << "two that fit give their mean";
    sight(b, b);
    EXPECT_TRUE(misfits().empty());
    EXPECT_FALSE(resection.observations[1].isUsed());
    EXPECT_TRUE(resection.isReplaced(resection.observations[1]));
    EXPECT_EQ(resection.FindReference(), &resection.observations.back()) << "the backsight is still B";
    expectAt(resection.GetStationPoint(), station.x, station.y);
}

TEST_F(YardStation, OneOfSeveralSightsToAPointMayBeToBlame)
{
    for (const Pnt &point : {b, b, a, c})
        sight(point, resection.GetCount() ? point : besideB);
    const auto wrong = misfits();
    ASSERT_EQ(wrong.size(), 1u);
    EXPECT_EQ(wrong.front().sight, 1);
    EXPECT_TRUE(resection.misfitOf(resection.observations[0], wrong));
    EXPECT_FALSE(resection.misfitOf(resection.observations[1], wrong));
}

TEST_F(YardStation, TwoPointsCannotTellWhichIsWrong)
{
    sight(a, a);
    sight(b, besideB);
    ASSERT_EQ(misfits().size(), 2u);
    for (const CResection::Misfit &misfit : misfits())
        EXPECT_FALSE(isDefined(misfit.length));
    sight(a, a);
    EXPECT_TRUE(resection.observations[0].isUsed()) << "it is no better now";
    sight(b, b);
    EXPECT_FALSE(resection.observations[1].isUsed());
    EXPECT_TRUE(misfits().empty());
}

TEST_F(YardStation, APointWithWrongCoordinatesStaysWrongWhenItIsMeasuredAgain)
{
    for (const Pnt &point : {a, b, c, b})
        sight(point, point.name == "B" ? besideB : point);
    EXPECT_TRUE(resection.observations[1].isUsed());
    ASSERT_EQ(misfits().size(), 1u);
    EXPECT_EQ(misfits().front().sight, 0);
}

TEST(Resection, TheSurveyorsBacksightStays)
{
    CResection resection = fourKnownPoints();
    resection.observations[0].useForPosition = false;
    ASSERT_TRUE(resection.Compute({metres}));
    EXPECT_EQ(resection.FindReference()->point.name, "B");
    resection.observations[0].useForPosition = true;
    ASSERT_TRUE(resection.Compute({metres}));
    EXPECT_EQ(resection.FindReference()->point.name, "A");
    resection.chooseReference(&resection.observations[2]);
    resection.observations[2].useForPosition = false;
    ASSERT_TRUE(resection.Compute({metres}));
    EXPECT_EQ(resection.FindReference()->point.name, "C");
}

TEST(Resection, TheReferenceMayBeMeasuredTwice)
{
    for (const double apart : {3 * second, -3 * second}) {
        CResection resection = fourKnownPoints();
        resection.AddObservation(makePoint("A", 1100, 2050), {10 + apart, 90, 111.815});
        ASSERT_TRUE(resection.Compute({metres}));
        expectAt(resection.GetStationPoint(), 1000, 2000, 0.01);
        EXPECT_LT(resection.precisionEasting, 0.02);
        EXPECT_NEAR(resection.observations.back().angleResidual, apart, 1e-9);
        EXPECT_EQ(resection.usedPoints().size(), 4u);
    }
}

TEST(Resection, ByAnglesOnlyNeedsFourPoints)
{
    CResection resection;
    resection.AddObservation(makePoint("A", 1303.599, 1458.615), {0, 90});
    resection.AddObservation(makePoint("B", 1636.436, 1310.468), {ddms2d(30.2933), 90});
    resection.AddObservation(makePoint("C", 1503.395, 888.362), {ddms2d(69.0004), 90});
    EXPECT_FALSE(resection.Compute({metres}));
    resection.AddObservation(makePoint("D", 1506.262, 785.061), {ddms2d(79.3001), 90});
    ASSERT_TRUE(resection.Compute({metres}));
    expectAt(resection.GetStationPoint(), 999.9929, 1000.0385);
}

TEST(Resection, NeverTrustsTheCircleThroughItsPoints)
{
    for (const double noise : {0.0, second, -2 * second, 10 * second}) {
        CResection resection;
        for (const double at : {40, 110, 170, 260}) {
            Pnt point(traversed({0, 0}, at, 100));
            point.name = QString::number(at);
            resection.AddObservation(point, {azm({0, 100}, point) + (at == 110 ? noise : 0), 90});
        }
        EXPECT_TRUE(!resection.Compute({metres}) || resection.precisionEasting + resection.precisionNorthing > 1)
            << noise;
    }
}

TEST(Resection, SaysThatOnePointGivesNoStart)
{
    CResection resection;
    for (int sight = 0; sight < 2; ++sight)
        resection.AddObservation(makePoint("A", 0, 100), {0, 90, 100});
    EXPECT_FALSE(resection.Compute({metres}));
    EXPECT_EQ(resection.message, CLoadStr(text::ResectionNoStart));
}

TEST(Resection, HeightsTakeCurvatureButNoScale)
{
    CResection resection;
    resection.instrumentHeight = 1.5;
    resection.AddObservation(makePoint("A", 0, 250 * std::sqrt(3.0), 600), {0, 60, 1000, 2});
    resection.AddObservation(makePoint("no elevation", 50, 0), {90, 90, 100, 2});
    ASSERT_TRUE(resection.Compute({metres, 0.5, true}));
    EXPECT_NEAR(resection.GetStationPoint().z, 600 - 500 - 0.86 * 750000 / 12740000 + 2 - 1.5, 1e-6);
}

TEST(LocalStation, ARoomIsTheSameOnBothFaces)
{
    Room room{{1000, 5000, 100}, 0, 1.5, {0, 90, 10, 1.5}, {90, 90, 20, 1.5}};
    for (int face = 1; face <= 2; ++face, room.toOrigin = ToOtherFace(room.toOrigin)) {
        const PntXYZ station = stationInRoom(room, {metres}).value();
        expectAt(station, 1000 + 4 * std::sqrt(5.0), 5000 + 2 * std::sqrt(5.0));
        EXPECT_NEAR(station.z, 100, 1e-9);
    }
    room.toBaseline = room.toOrigin;
    EXPECT_FALSE(stationInRoom(room, {metres}));
}

TEST(LocalStation, AReferenceLineIsSeenFromEitherSideOrFromOnIt)
{
    for (const double east : {25.0, -25.0, 0.0}) {
        const PntXYZ station{5000 + east, 5020}, first{5000, 5000}, last{5000, 5060.02};
        const auto shot = [&](const PntXYZ &to) {
            return Shot{normang(azm(station, to) + 33), 90, dist(station, to), 2};
        };
        const auto layout = layOut({0, 10, 20, 30, 1.5, shot(first), shot(last)}, {metres}).value();
        expectAt(layout.station.value(), station.x, station.y);
        EXPECT_NEAR(layout.station->z, 100.5, 1e-9);
        EXPECT_NEAR(layout.lineError, -0.02, 1e-9);
        expectAt(layout.pointB, 5000, 5030);
    }
}

TEST(Sets, MeansAcrossZeroAndBothFaces)
{
    structMultiSetListRec target;
    target.AddObservation({360 - 2 * second, 89, 10.002});
    EXPECT_NEAR(target.nextSight()->zenith, 271, 1e-9);
    target.AddObservation({180 + 4 * second, 271, 10.000});
    const SetMean set = target.ReduceTarget();
    EXPECT_NEAR(set.mean.horizontal, second, 1e-9);
    EXPECT_NEAR(set.deviation.horizontal, 3 * second, 1e-9);
    EXPECT_NEAR(set.deviation.slope, 0.001, 1e-9);
    EXPECT_NEAR(ToRawReading(target.observations[1]).horizontal, 180 + 4 * second, 1e-9);
    target.observations[0].isActive = false;
    EXPECT_NEAR(target.ReduceTarget().mean.horizontal, 4 * second, 1e-9);
    target.observations[1].isActive = false;
    EXPECT_FALSE(isDefined(target.ReduceTarget().mean.horizontal));
}

TEST(Traverse, CompassRuleAndElevations)
{
    std::vector<Pnt> points = loop({100.02, 200.03, 99.99, 199.99});
    points.back().z = 100.06;
    const Traverse traverse(points, {.kind = TraverseClosing::OnForesight, .backsight = points.front()});
    EXPECT_NEAR(traverse.length() / dist(traverse.known(), traverse.computed()), 12001, 0.5);
    const auto adjusted = traverse.adjustedByCompassRule();
    ASSERT_EQ(adjusted.size(), 4u);
    expectAt(adjusted[0], 999.9933, 2100.0150);
    expectAt(adjusted[1], 1200.0100, 2100.0050);
    expectAt(adjusted[2], 1200.0033, 2000.0100);
    expectAt(adjusted[3], 1000, 2000);
    EXPECT_NEAR(traverse.adjustedElevations().at(1).z, 99.97, 0.0001);
    EXPECT_TRUE(traverse.adjustedByAngles().empty());
    EXPECT_TRUE(Traverse(points, {.backsight = Pnt(1000, 2000)}).adjustedElevations().empty());
    EXPECT_TRUE(Traverse(loop({0, 0}), {.backsight = points.front()}).adjustedByCompassRule().empty());
    EXPECT_FALSE(Traverse(loop({100}), {.backsight = points.front()}).hasClosingPoint()) << "there is no leg";
    points.back().name = "END"; // the known point of that name gave way to the shot
    const Traverse overKnown(points, {.kind = TraverseClosing::OnForesight, .backsight = points.back()});
    EXPECT_FALSE(overKnown.hasClosingPoint());
    EXPECT_EQ(overKnown.ownEnd(), "END");
}

TEST(Traverse, ClosesOnlyOnAPointOfAnotherSource)
{
    PointProject site;
    Pnt end(100, 200, 50);
    end.name = "END";
    const struct {
        const char *name;
        double aside, elevation;
        PointOrigin origin;
        bool isProposed;
    } rows[] = {
        {"side shot", 0.1, 50, PointOrigin::measured(PointOrigin::OfGround), false},
        {"stake", 0.1, 50, PointOrigin::staked({}), false},
        {"mean", 0.1, 50, PointOrigin::computed({}, PointOrigin::OfGround), false},
        {"on the next floor", 0.1, 53.5, PointOrigin::typed(), false},
        {"too far", 3.1, 50, PointOrigin::typed(), false},
        {"control", 2.5, 50.5, PointOrigin::typed(), true},
        {"without elevation", 2, undefined, PointOrigin::imported(EnumSurveyRoleType::controlPoint), true},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const Pnt point = makePoint(row.name, 100 + row.aside, 200, row.elevation);
        ASSERT_FALSE(site.points.AddOrReplacePoint({.record = point, .origin = row.origin}));
        const auto nearest = ClosingPoints(site.points, 3).FindNearestOtherPoint(end);
        EXPECT_EQ(nearest.has_value(), row.isProposed);
        EXPECT_EQ(nearest.value_or(Pnt()).name, row.isProposed ? row.name : "");
    }
    const PointToStore byRover{.record = makePoint("rover", 101, 200, 50),
        .origin = PointOrigin::measured(PointOrigin::OfGround),
        .position = GnssPosition{52, 5, 50}};
    ASSERT_FALSE(site.points.AddOrReplacePoint(byRover));
    const auto nearest = [&] { return ClosingPoints(site.points, 3).FindNearestOtherPoint(end)->name.toStdString(); };
    EXPECT_EQ(nearest(), "rover");

    const auto store = [&site](const char *name, double east, const QStringList &from) {
        ASSERT_FALSE(site.points.AddOrReplacePoint({.record = makePoint(name, east, 200, 50),
            .origin = PointOrigin::computed(from, PointOrigin::OfGround).withoutLengths(),
            .replace = true}));
    };
    store("of shots", 100.1, {"rover", "side shot"});
    EXPECT_EQ(nearest(), "rover");
    store("of both", 100.2, {"rover", "control"});
    EXPECT_EQ(nearest(), "of both");
    RawRecords records = site.points.raw().records();
    records.putLine("--Adjusted,PNEND,OPT2,SN,BPcontrol,AZ,CK1,AK1");
    ASSERT_FALSE(site.points.raw().Append(records));
    store("control", 102, {"rover", "control"});
    EXPECT_EQ(nearest(), "control") << "its mean has taken its place, and the traverse closed there";
    ASSERT_FALSE(site.points.RenamePoint("control", "K1"));
    EXPECT_EQ(nearest(), "K1");
    ASSERT_FALSE(site.points.AddOrReplacePoint({.record = makePoint("K1", 101.9, 200, 50),
        .origin = PointOrigin::measured(PointOrigin::OfGround),
        .replace = true}));
    EXPECT_EQ(nearest(), "rover") << "of both rests on a shot now";
}

static Sights sightsOf(const CTDSRaw &raw, const QByteArray &records)
{
    RawReplay replay = raw.newReplay(ReplayMode::RestoreState);
    replay.keepSights();
    replay.beginPass();
    for (const QByteArray &line : records.split('\n'))
        replay.read(line);
    return replay.finish().sights;
}

TEST(Traverse, RunsFromStationToStationWhateverButtonStoredThem)
{
    const auto shot = [](const char *kind, const char *from, const char *to) {
        return QByteArray(kind) + ",OP" + from + ",FP" + to + ",AR90.0,ZE90.0,SD50.0,--\n";
    };
    const auto setUp = [](const char *on) { return QByteArray("BK,OP") + on + ",BP0,BS0.0,BC0.0\n"; };
    const auto traverse = [&](const char *kind, const char *other) {
        return "LS,HI1.5,HR1.5\n" + setUp("A") + shot(kind, "A", "T1") + shot("SS", "A", "S1") + setUp("T1")
            + shot("SS", "T1", "S2") + shot(other, "T1", "T2") + setUp("T2") + shot(kind, "T2", "END");
    };
    const QByteArray plain = traverse("SS", "SS"), adjusted = "--" + CLoadStr(text::TravAnglesNote).toUtf8() + '\n',
                     moveT1 = "AP,PNT1,N 0,E 50,EL1,--\n";
    const struct {
        const char *what;
        QByteArray records;
        const char *end = "END";
        const char *points = "A T1 T2 END";
    } rows[] = {
        {"side shots", plain},
        {"traverse shots", traverse("TR", "TR")},
        {"both", traverse("TR", "SS")},
        {"both, the other way round", traverse("SS", "TR")},
        {"ends with a side shot elsewhere", plain, "S2", "A T1 S2"},
        {"a spur afterwards", plain + shot("TR", "T2", "X") + setUp("X") + shot("TR", "X", "Y")},
        {"adjusted", plain + adjusted + moveT1},
        {"measured from an adjusted station", plain + adjusted + moveT1 + shot("SS", "T1", "B"), "B", "T1 B"},
        {"moved with the site", plain + moveT1 + shot("SS", "T1", "B"), "B", "A T1 B"},
        {"a station typed since", plain + "--QM:Replace,PNT1\nSP,PNT1,N 0,E 50,EL1,--\n", "END", "T1 T2 END"},
        {"that taken back",
            plain + "--QM:Step,PNT1\n--QM:Replace,PNT1\nSP,PNT1,N 0,E 50,EL1,--\n--QM:TakeBack,PNT1\n"
                + shot("SS", "A", "T1")},
        {"renamed", plain + "--QM:Rename,PNT1,--K\nDP,PNT1\nSP,PNK,N 0,E 50,EL1,--\n", "END", "A K T2 END"},
        {"a station measured again from the next one", plain + shot("SS", "T2", "T1")},
        {"carried into a new file",
            "--QM:TraversePoint,A,1,0,0\n--QM:TraversePoint,T1,2,0,50\n--QM:TraverseShot,T1,T2,A,0,90,50,0,0,0,0,90,50,"
            "0\n"
                + setUp("T2") + shot("SS", "T2", "END")},
        {"carried on, but for its damaged first station", "--QM:TraversePoint,T1,2,0,50\n" + shot("SS", "T1", "END"),
            "END", "T1 END"},
        {"a known point", plain, "A", ""},
        {"a damaged record", shot("SS", "A", "A"), "A", ""},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        PointProject site;
        const Sights sights = sightsOf(site.points.raw(), row.records);
        EXPECT_EQ(traverseTo(row.end, sights).join(' ').toStdString(), row.points);
        QByteArray carried
            = "--QM:TraversePoint,A,1,0,0\n--QM:TraversePoint,T1,2,0,50\n"; // T1 may have been typed since
        for (const QByteArray &note : sightNotes(sights))
            carried += note + '\n';
        EXPECT_EQ(traverseTo(row.end, sightsOf(site.points.raw(), carried)).join(' ').toStdString(), row.points)
            << "in a new raw data file";
    }
}

TEST(Traverse, EndsWithTheShotThatClosesIt)
{
    PointProject site;
    site.add("A", 0, 0, 50);
    site.add("K", 200, 0, 50);
    const auto measure = [&site](const char *name, double east) {
        ASSERT_FALSE(site.points.AddOrReplacePoint(
            {.record = makePoint(name, east, 0.02, 50), .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    measure("T1", 100);
    measure("S", 150);
    measure("C", 200);
    measure("NEAR A", 0.01);
    const ReplayedSight toT1{"A", 10};
    const struct {
        const char *what;
        const char *lastLeg;
        Sights sights;
        const char *found;
    } rows[] = {
        {"nothing measured", "", {}, ""},
        {"no second station", "", {{"T1", toT1}, {"NEAR A", {"A", 11}}}, ""},
        {"one leg", "T1", {{"T1", toT1}}, "T1"},
        {"a side shot closes it", "", {{"T1", toT1}, {"C", {"T1", 11}}, {"S", {"T1", 12}}}, "C"},
        {"after a leg, too", "T1", {{"T1", toT1}, {"C", {"T1", 11}}, {"S", {"T1", 12}}}, "C"},
        {"a check before the last leg", "S", {{"T1", toT1}, {"C", {"T1", 11}}, {"S", {"T1", 12}}}, "S"},
        {"a check after the last leg has closed it", "C", {{"T1", toT1}, {"C", {"T1", 11}}, {"NEAR A", {"T1", 12}}},
            "C"},
        {"the last leg leads to a station beside a known point", "C",
            {{"T1", toT1}, {"C", {"T1", 11}}, {"NEAR A", {"C", 12}}}, "NEAR A"},
        {"open after it", "T1", {{"T1", toT1}, {"S", {"T1", 12}}}, "S"},
        {"open", "", {{"T1", toT1}, {"S", {"T1", 12}}}, "S"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        EXPECT_EQ(findLastShot(row.lastLeg, row.sights, ClosingPoints(site.points, 3), site.points), row.found);
    }
}

// K is 100 m south of K2, and the leg from T1 has missed it a little. From there T1 and K2 stand at this angle.
TEST(Traverse, GoesOnFromTheLegThatClosedWhoeverSetsUpOnTheKnownPointItself)
{
    constexpr double angle = 90 + 20 * second;
    PointProject site;
    site.add("A", 0, 0, 50);
    site.add("K", 200, 0, 50);
    site.add("K2", 200, 100, 52);
    const auto measure = [&site](const char *name, const Pnt &point) {
        ASSERT_FALSE(site.points.AddOrReplacePoint({.record = makePoint(name, point.x, point.y, point.z),
            .origin = PointOrigin::measured(PointOrigin::OfGround)}));
    };
    const Pnt t1(100, 0.01, 51), end(200.05, 0.03, 50.02), known(200, 0, 50);
    Pnt last(traversed(known, azm(known, t1) + angle, 100.01));
    last.z = 52.03;
    measure("T1", t1);
    measure("C", end);
    measure("D", last);
    measure("E", Pnt(150, 90, 50));
    const ReplayedSight toT1{.station = "A", .line = 10}, toC{.station = "T1", .line = 20, .backsight = "A"},
        toD{.station = "K", .line = 30, .backsight = "T1"};
    const struct {
        const char *what;
        Sights sights;
        const char *points = "A T1 C D";
    } rows[] = {
        {"set up on it", {{"T1", toT1}, {"C", toC}, {"D", toD}}},
        {"on the end of the leg", {{"T1", toT1}, {"C", toC}, {"D", {"C", 30, 0, "T1"}}}},
        {"oriented to another known point", {{"T1", toT1}, {"C", toC}, {"D", {"K", 30, 0, "K2"}}}, "K D"},
        {"before the leg", {{"T1", toT1}, {"C", toC}, {"D", {"K", 15, 0, "T1"}}}, "K D"},
        {"a new traverse begins there", {{"T1", toT1}, {"C", toC}, {"D", toD}, {"E", {"D", 40, 0, "K"}}}, "K D"},
        {"after a check from the station before", {{"C", {"T1", 20}}, {"D", toD}}, "K D"},
    };
    const ClosingPoints closing(site.points, 3);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        Sights sights = row.sights;
        joinClosingStation(sights, closing, site.points);
        const QStringList traverse = traverseTo("D", sights);
        EXPECT_EQ(traverse.join(' ').toStdString(), row.points);
        if (sights["D"].occupied.isEmpty())
            continue;
        EXPECT_EQ(findLastShot("C", sights, closing, site.points), "D") << "also where it was no leg";
        const PntXYZ place = pointsOf(traverse, sights, site.points).back(),
                     expected = traversed(end, azm(end, t1) + angle, 100.01);
        expectAt(place, expected.x, expected.y, 1e-6);
        EXPECT_NEAR(place.z, 52.05, 1e-6);
    }

    // The known point is corrected since. The shot from it stays where it was, and so does its angle.
    ASSERT_FALSE(site.points.EditPoint("K", [](CgPointQM &point) { point.setNorthing(0.1); }));
    Sights sights{{"T1", toT1}, {"C", toC}, {"D", {"C", 30, 0, "T1", angle, "K"}}};
    const PntXYZ place = pointsOf({"A", "T1", "C", "D"}, sights, site.points).back();
    EXPECT_NEAR(difazm(azm(end, t1), azm(end, place)), angle, 1e-6);
}

TEST(Traverse, ADirectionBetweenKnownPointsCountsOnlyWhereItWasMeasured)
{
    const Pnt from(0, 0), to(0, 100), known(0.03, 100.02);
    EXPECT_TRUE(isSameSight(from, to, Pnt(0.02, -0.01), known, 3));
    EXPECT_FALSE(isSameSight(from, to, Pnt(0.02, -2.9), known, 3));
    EXPECT_FALSE(isSameSight(from, to, Pnt(2.9, 0), known, 3));
}

TEST(Traverse, AnEqualErrorInEachAngleIsRemoved)
{
    const std::vector<double> lengths{100, 200, 100, 200, 50};
    const Traverse traverse(loop(lengths, 10 * second),
        {.kind = TraverseClosing::OnAzimuth, .station = Pnt(1000, 2000), .typedAzimuth = 0});
    EXPECT_EQ(traverse.legs(), 4);
    EXPECT_NEAR(traverse.angularMisclosure(), 50 * second, 1e-9);
    const auto adjusted = traverse.adjustedByAngles(), truth = loop(lengths);
    ASSERT_EQ(adjusted.size(), 5u);
    for (std::size_t i = 0; i < adjusted.size(); ++i)
        expectAt(adjusted[i], truth[i + 1].x, truth[i + 1].y, 1e-6);
}
