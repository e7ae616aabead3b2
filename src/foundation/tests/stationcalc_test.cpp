#include "foundation/geometry/stationcalc.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

void expectAt(const StationCalc &calc, PntXYZ p, double station, double offset)
{
    const auto place = calc.stacalc_staoff(p);
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->station, station, 1e-6);
    EXPECT_NEAR(place->offset, offset, 1e-6);
}

/// Returns a curve with radius 100 and spirals of 50 that turns right by 90 degrees; its tangents meet in (1000, 2000).
SpiralSolution rightCurve(double ls = 50)
{
    SpiralSolution solution;
    EXPECT_TRUE(solution.spiral_solve({1000, 2000}, 180, 90, cogo_radToDeg(100) / 100, ls));
    return solution;
}

StationSegment segmentOf(const SpiralSolution::KeyPoints &points)
{
    return {.kind = StationSegment::SpiralCurveSpiral,
        .start = points.ts,
        .curveStart = points.sc,
        .middle = points.cc,
        .curveEnd = points.cs,
        .end = points.st};
}

} // namespace

TEST(Stations, OnALine)
{
    StationCalc line;
    ASSERT_TRUE(line.stacalc_initWithPnts({.start = {0, 0, 10}, .end = {0, 100, 20}, .startStation = 1000}));
    expectAt(line, {5, 40}, 1040, 5);
    expectAt(line, {-5, -10}, 990, -5);
    EXPECT_TRUE(Pnt(*line.stacalc_xy(980, 3)).IsNear({3, -20, 8}, 1e-9));
    EXPECT_TRUE(Pnt(*line.stacalc_xy(1000, 0)).IsNear({0, 0, 10}, 1e-9));
    EXPECT_EQ(line.stacalc_endStation(), 1100);
    EXPECT_FALSE(isDefined(line.stacalc_getRadius()));
    EXPECT_FALSE(line.stacalc_staoff({}));
    EXPECT_FALSE(StationCalc().stacalc_staoff({5, 40}));
    EXPECT_FALSE(line.stacalc_initWithPnts({.start = {0, 0}}));
    EXPECT_FALSE(line.stacalc_xy(1000, 0));

    ASSERT_TRUE(line.stacalc_initWithPnts({.start = {0, 0}, .end = {0, 100}}, 2.0));
    expectAt(line, {10, 40}, 20, 5);
    EXPECT_TRUE(Pnt(*line.stacalc_xy(20, 5)).IsNear({10, 40}, 1e-9));
    EXPECT_EQ(line.stacalc_endStation(), 50);
}

TEST(Stations, OnAnArc)
{
    const double quarter = 5 * std::numbers::pi;
    StationSegment segment{.kind = StationSegment::Arc, .start = {0, 10}, .middle = {0, 0}, .end = {10, 0}};
    StationCalc arc;
    ASSERT_TRUE(arc.stacalc_initWithPnts(segment));
    EXPECT_NEAR(arc.stacalc_getArclen(), quarter, 1e-9);
    EXPECT_EQ(arc.stacalc_getDir(), 1);
    expectAt(arc, {0, 0}, 0, 10);
    expectAt(arc, {std::sqrt(50.0), std::sqrt(50.0)}, quarter / 2, 0);
    // This place is before the start, not after the end.
    expectAt(arc, {-std::sqrt(50.0), std::sqrt(50.0)}, -quarter / 2, 0);
    expectAt(arc, {0, -12}, 2 * quarter, -2);

    segment.longArc = true;
    ASSERT_TRUE(arc.stacalc_initWithPnts(segment));
    EXPECT_NEAR(arc.stacalc_getArclen(), 3 * quarter, 1e-9);
    EXPECT_EQ(arc.stacalc_getDir(), -1);
    expectAt(arc, {-12, 0}, quarter, 2);

    segment.middle = {0, 10};
    EXPECT_FALSE(arc.stacalc_initWithPnts(segment));
}

TEST(Stations, OnAHalfCircleInBothSenses)
{
    for (const int direction : {1, -1}) {
        StationCalc arc;
        ASSERT_TRUE(arc.stacalc_initWithPnts({.kind = StationSegment::Arc,
            .start = {0, 10},
            .middle = {0, 0},
            .end = {0, -10},
            .direction = direction}));
        expectAt(arc, {10.0 * direction, 0}, 5 * std::numbers::pi, 0);
        ASSERT_TRUE(arc.stacalc_initWithPnts({.kind = StationSegment::ThreePointArc,
            .start = {0, 10},
            .middle = {6.0 * direction, 8},
            .end = {0, -10}}));
        expectAt(arc, {9.0 * direction, 0}, 5 * std::numbers::pi, direction);
    }
}

TEST(Stations, ThreePointsInLineMakeALine)
{
    StationCalc line;
    ASSERT_TRUE(line.stacalc_initWithPnts({.kind = StationSegment::ThreePointArc,
        .start = {0, 0, 10},
        .middle = {0, 40, 30},
        .end = {0, 100, 0},
        .startStation = 500}));
    EXPECT_EQ(line.kind(), StationSegment::Line);
    EXPECT_FALSE(isDefined(line.stacalc_getRadius()));
    EXPECT_EQ(line.stacalc_getDir(), 1);
    EXPECT_NEAR(line.stacalc_xy(520, 0)->z, 20, 1e-9);
    EXPECT_NEAR(line.stacalc_xy(540, 0)->z, 30, 1e-9);
    EXPECT_NEAR(line.stacalc_xy(570, 0)->z, 15, 1e-9);
}

TEST(Spirals, MeetPublishedTables)
{
    // The example in the documentation of LandXML: radius 500, length 100.
    const TangentOffset end = spiral_xyAtLength(100, 0.1);
    EXPECT_NEAR(end.x, 99.90004627, 1e-7);
    EXPECT_NEAR(end.y, 3.33095321, 1e-7);
}

TEST(Spirals, SolveFromTangents)
{
    SpiralSolution solution = rightCurve();
    const auto lengths = solution.spiral_getLengths();
    EXPECT_EQ(lengths.ls, 50);
    EXPECT_NEAR(lengths.lc, 100 * std::numbers::pi / 2 - 50, 1e-9);
    EXPECT_EQ(solution.direction(), 1);
    // Both spirals end on the same circle.
    EXPECT_NEAR(dist(solution.keyPoints().cc, solution.keyPoints().cs), 100, 1e-9);

    EXPECT_NEAR(rightCurve(0).spiral_getLengths().lc, 50 * std::numbers::pi, 1e-9);
    const struct {
        const char *name;
        double back, ahead, degree, ls;
    } refused[]
        = {{"straight on", 180, 0, 5, 10}, {"back on itself", 180, 180, 5, 10}, {"no curvature", 180, 90, 0.00005, 10},
            {"spirals longer than the turn", 180, 90, cogo_radToDeg(100) / 100, 158}, {"negative", 180, 90, 5, -1}};
    for (const auto &row : refused) {
        EXPECT_FALSE(solution.spiral_solve({0, 0}, row.back, row.ahead, row.degree, row.ls)) << row.name;
        EXPECT_FALSE(isDefined(solution.spiral_getLengths().total)) << row.name;
    }
}

TEST(Spirals, FromKeyPointsAreExact)
{
    const auto points = rightCurve().keyPoints();
    SpiralSolution solution;
    ASSERT_TRUE(solution.spiral_calcFromPnts(points));
    EXPECT_NEAR(solution.spiral_getLengths().ls, 50, 1e-8);
    EXPECT_NEAR(solution.spiral_getLengths().lc, 50 * std::numbers::pi - 50, 1e-8);

    auto moved = points;
    moved.ts.x += 10;
    EXPECT_FALSE(solution.spiral_calcFromPnts(moved)) << "no clothoid";
    moved.ts = {};
    EXPECT_FALSE(solution.spiral_calcFromPnts(moved));
}

TEST(Spirals, StationsOnEveryPartOfTheCurve)
{
    const SpiralSolution solution = rightCurve();
    StationSegment segment = segmentOf(solution.keyPoints());
    segment.startStation = 100;
    StationCalc calc;
    ASSERT_TRUE(calc.stacalc_initWithPnts(segment));
    const double total = calc.stacalc_getTotallen();
    EXPECT_NEAR(total, 50 * std::numbers::pi + 50, 1e-8);
    for (const double s : {-20.0, 0.0, 20.0, 50.0, 80.0, total - 50, total - 10, total, total + 30}) {
        for (const double offset : {-30.0, 0.0, 30.0}) {
            SCOPED_TRACE(s);
            const auto point = calc.stacalc_xy(100 + s, offset);
            ASSERT_TRUE(point);
            expectAt(calc, *point, 100 + s, offset);
        }
    }
    expectAt(calc, {segment.start.x + 2, segment.start.y - 5}, 95, 2);
}

TEST(Spirals, WithoutAnArcOrWithoutASpiral)
{
    // The spirals use the whole turn, so SC and CS are the same point.
    const double radius = 100, ls = radius * std::numbers::pi / 2;
    SpiralSolution solution;
    ASSERT_TRUE(solution.spiral_solve({0, 0}, 180, 270, cogo_radToDeg(100) / radius, ls - 1e-9));
    StationCalc calc;
    ASSERT_TRUE(calc.stacalc_initWithPnts(segmentOf(solution.keyPoints())));
    EXPECT_NEAR(calc.stacalc_getTotallen(), 2 * ls, 1e-6);
    EXPECT_EQ(calc.stacalc_getDir(), -1);

    SpiralSolution::KeyPoints points = rightCurve().keyPoints();
    points.ts = points.sc;
    ASSERT_TRUE(solution.spiral_calcFromPnts(points));
    EXPECT_EQ(solution.spiral_getLengths().ls, 0);
    EXPECT_NEAR(solution.spiral_getLengths().total, 50 * std::numbers::pi, 1e-8);
}

TEST(Spirals, SingleElements)
{
    const SpiralElement entry{
        .start = {0, 0}, .pi = {0, 66.7016}, .end = {3.3310, 99.9000}, .length = 100, .radiusEnd = 500};
    SpiralSolution solution;
    ASSERT_EQ(solution.spiral_solveKeyPnts(entry), SpiralSolution::EntrySpiral);
    EXPECT_TRUE(Pnt(*solution.spiral_getPntAtStaOff(0, 0)).IsNear(entry.start, 1e-9));
    EXPECT_TRUE(Pnt(*solution.spiral_getPntAtStaOff(100, 0)).IsNear(entry.end, 1e-4));
    EXPECT_NEAR(solution.spiral_getPntAtStaOff(0, 4)->x, 4, 1e-9);
    const auto before = solution.spiral_staOffAtPnt(true, {1, -5});
    EXPECT_NEAR(before.s, -5, 1e-9);
    EXPECT_NEAR(before.offset, 1, 1e-9);
    EXPECT_FALSE(before.isOnSpiral);

    // The same spiral in the opposite direction.
    const SpiralElement exit{.start = entry.end,
        .pi = entry.pi,
        .end = entry.start,
        .length = 100,
        .startInfinite = false,
        .radiusStart = 500,
        .endInfinite = true,
        .clockwise = false};
    ASSERT_EQ(solution.spiral_solveKeyPnts(exit), SpiralSolution::ExitSpiral);
    EXPECT_TRUE(Pnt(*solution.spiral_getPntAtStaOff(0, 0)).IsNear(exit.start, 1e-4));
    EXPECT_NEAR(solution.spiral_getPntAtStaOff(100, 4)->x, -4, 1e-9);
    const auto place = solution.spiral_staOffAtPnt(false, *solution.spiral_getPntAtStaOff(30, 2));
    EXPECT_NEAR(place.s, 30, 1e-7);
    EXPECT_NEAR(place.offset, 2, 1e-7);

    SpiralElement bloss = entry, straight = entry, curved = entry, empty = entry;
    bloss.clothoid = false;
    straight.endInfinite = true;
    curved.startInfinite = false;
    empty.length = 0;
    for (const SpiralElement &refused : {bloss, straight, curved, empty}) {
        EXPECT_EQ(solution.spiral_solveKeyPnts(refused), SpiralSolution::Nothing);
        EXPECT_FALSE(solution.spiral_getPntAtStaOff(0, 0));
    }
}
