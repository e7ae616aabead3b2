#include "foundation/text.h"
#include "job/replay/rawreplay.h"
#include "job/resection.h"
#include "job/tests/jobfixture.h"
#include "job/tests/pointproject.h"
#include "survey/control/localstation.h"
#include "survey/control/multiset.h"
#include "survey/control/traverse.h"
#include "text_control.h"
#include "text_job.h"

#include <ranges>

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

TEST(Resection, TheOnlyPrismMayBeMeasuredTwice)
{
    CResection resection = fourKnownPoints();
    for (ResectionObs &observation : resection.observations | std::views::drop(1))
        observation.shot.slope = undefined;
    ASSERT_TRUE(resection.Compute({metres}));
    resection.AddObservation(resection.observations[0].point, ToOtherFace(resection.observations[0].shot));
    ASSERT_TRUE(resection.Compute({metres}));
    expectAt(resection.GetStationPoint(), 1000, 2000, 0.01);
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
    const Traverse single(loop({100}), {.kind = TraverseClosing::OnForesight, .backsight = Pnt(1000, 2100.03)});
    EXPECT_EQ(single.legs(), 0);
    EXPECT_NEAR(dist(single.known(), single.computed()), 0.03, 1e-9) << "it closes all the same";
    EXPECT_TRUE(single.adjustedByCompassRule().empty());
    points.back().name = "END"; // the shot has replaced the known point of this name
    const Traverse overKnown(points, {.kind = TraverseClosing::OnForesight, .backsight = points.back()});
    EXPECT_FALSE(overKnown.hasClosingPoint());
    EXPECT_EQ(overKnown.sharedEndName(), "END");
}

TEST(Traverse, ProposesTheNearestPoint)
{
    PointProject site;
    const Pnt end = makePoint("END", 100, 200, 50);
    const auto nearest = [&] { return FindNearestOtherPoint(site.points, end, 3).value_or(Pnt()).name; };
    const auto add = [&site](const char *name, double aside, const PointOrigin &origin) {
        ASSERT_FALSE(
            site.points.AddOrReplacePoint({.record = makePoint(name, 100 + aside, 200, 50), .origin = origin}));
    };
    add("END", 0, PointOrigin::typed());
    add("too far", 3.1, PointOrigin::typed());
    EXPECT_EQ(nearest(), "");
    add("control", 2.9, PointOrigin::typed());
    EXPECT_EQ(nearest(), "control");
    add("side shot", 0.1, PointOrigin::measured(PointOrigin::OnGround));
    EXPECT_EQ(nearest(), "side shot");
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
