#include "foundation/geometry/slopestake.h"
#include "foundation/geometry/splinespan.h"

#include <gtest/gtest.h>

#include <random>

TEST(SlopeStaking, FindsTheCatchPoint)
{
    SlopeStaking stake;
    const struct {
        const char *name;
        int side;
        double azimuth, ground, x;
        bool cut;
    } rows[]
        = {{"cut", 1, 90, 102, 4, true}, {"fill", 1, 90, 98, 4, false}, {"cut on the left", -1, 270, 102, -4, true}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        stake.slopestk_done();
        stake.slopestk_activate(row.side, {0, 0, 100}, row.azimuth, 0.5, 0.5);
        EXPECT_FALSE(stake.slopestk_getCalcdCatchPnt());
        EXPECT_TRUE(stake.slopestk_pnt({row.x * 2.5, 0, row.ground}));
        EXPECT_TRUE(stake.slopestk_pnt({row.x * 2, 0, row.ground}));
        ASSERT_TRUE(stake.slopestk_getCalcdCatchPnt());
        EXPECT_TRUE(Pnt(*stake.slopestk_getCalcdCatchPnt()).IsNear({row.x, 0, row.ground}, 1e-9));
        EXPECT_EQ(stake.slopestk_getUsingCutSlope(), row.cut);
        EXPECT_NEAR(stake.slopestk_getCutFillToSlope({0, 0, 99}), 1, 1e-9);
        EXPECT_NEAR(stake.slopestk_getCutFillToSlope({row.x / 2, 0, 100}), (row.ground - 100) / 2, 1e-9);
    }
    stake.slopestk_done();
    EXPECT_FALSE(stake.slopestk_getCalcdCatchPnt());
    EXPECT_FALSE(isDefined(stake.slopestk_getCutFillToSlope({0, 0, 99})));
}

TEST(SlopeStaking, GroundIsTheLineThroughTwoPositions)
{
    SlopeStaking stake;
    stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.5);
    stake.slopestk_pnt({2, 0, 102});
    EXPECT_TRUE(stake.slopestk_pnt({10, 0, 104})); // the ground at 101.5 + 0.25 d meets the slope at 100 + 0.5 d
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 6, 1e-9);
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->z, 103, 1e-9);
    EXPECT_TRUE(stake.slopestk_pnt({10.2, 0, 90})) << "too near to count";
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 6, 1e-9);
    EXPECT_FALSE(stake.slopestk_pnt({12, 0})) << "no elevation, no catch point";

    // A bank that begins below the hinge and is steeper than the cut slope: the ground at 97 + d meets both slopes.
    stake.slopestk_done();
    stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.5);
    stake.slopestk_pnt({10, 0, 107});
    EXPECT_TRUE(stake.slopestk_pnt({4, 0, 101}));
    EXPECT_FALSE(stake.slopestk_getUsingCutSlope());
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 2, 1e-9);
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->z, 99, 1e-9);
    stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.2); // another slope, but the same ground
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 2.5, 1e-9);
}

TEST(SlopeStaking, KnowsTheRoadsSideOfTheHinge)
{
    // The expected catch points are solved by hand. The ground is a plane, so each step outwards must give the same
    // one.
    const struct {
        const char *name;
        double ground, rise, out, z;
        bool cut;
    } rows[] = {
        {"ground falls outwards into a cut", 103, -0.3, 3.75, 101.875, true},
        {"ground rises outwards", 101, 0.3, 5, 102.5, true},
        {"fill", 99, -0.3, 5, 97.5, false},
    };
    for (const auto &row : rows)
        for (const double azimuth : {90.0, 270.0})
            for (const double aside : {0.0, 0.5}) { // offset from the cross section for each metre outwards
                SCOPED_TRACE(testing::Message() << row.name << ' ' << azimuth << ' ' << aside);
                SlopeStaking stake;
                stake.slopestk_activate(azimuth > 180 ? -1 : 1, {0, 0, 100}, azimuth, 0.5, 0.5);
                for (int step = 0; step < 20; ++step) {
                    const double out = -4 + 0.5 * step;
                    PntXYZ pole = traversed({0, 0}, azimuth, out);
                    pole.y += aside * out;
                    pole.z = row.ground + row.rise * out;
                    stake.slopestk_pnt(pole);
                    if (out < -3) // the slope of the ground is known after a metre
                        continue;
                    const auto found = stake.slopestk_getCalcdCatchPnt();
                    ASSERT_TRUE(found);
                    EXPECT_NEAR(dist({0, 0}, *found), row.out, 1e-9) << out;
                    EXPECT_NEAR(found->z, row.z, 1e-9) << out;
                    EXPECT_EQ(stake.slopestk_getUsingCutSlope(), row.cut);
                    const double slope = 100 + (row.cut ? 0.5 : -0.5) * out;
                    EXPECT_NEAR(stake.slopestk_getCutFillToSlope(pole), slope - pole.z, 1e-9) << out;
                }
            }
}

TEST(SlopeStaking, ErrsByNoMoreThanTheGroundExplains)
{
    // Walks from the axis outwards and back over rough ground. `apart` is the difference between the slope and the
    // ground in each metre. An error of the ground's height moves the catch point by 1 / `apart` times as much.
    const struct {
        const char *name;
        double ground, rise, caught, apart;
    } rows[] = {
        {"a cut into level ground", 101.5, 0, 3, 0.5},
        {"a cut into rising ground", 101, 0.3, 5, 0.2},
        {"a cut into falling ground", 103, -0.3, 3.75, 0.8},
        {"a fill on falling ground", 99, -0.25, 4, 0.25},
    };
    std::mt19937 randomState(41);
    for (const auto &row : rows)
        for (const double rough : {0.01, 0.03})
            for (const double step : {0.05, 0.26, 0.7}) {
                SCOPED_TRACE(testing::Message() << row.name << ", " << rough << ", " << step);
                std::normal_distribution<double> noise(0, rough);
                SlopeStaking stake;
                stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.5);
                for (double walked = 0; walked < 20; walked += step) {
                    const double out = 6 - std::abs(walked - 10);
                    stake.slopestk_pnt({out, 0, row.ground + row.rise * out + noise(randomState)});
                    if (walked < 3)
                        continue;
                    const auto found = stake.slopestk_getCalcdCatchPnt();
                    ASSERT_TRUE(found) << out;
                    const double explained = rough * (4 + 2 * std::abs(row.caught - out)) / row.apart;
                    EXPECT_LE(std::abs(found->x - row.caught), explained) << out;
                }
            }
}

TEST(SlopeStaking, TheOtherSideOfTheRoadSaysLittleAboutTheGroundHere)
{
    SlopeStaking stake;
    stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.5);
    stake.slopestk_pnt({-15, 0, 97});
    for (double out = 0; out < 1.4; out += 0.3)
        stake.slopestk_pnt({out, 0, 102});
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 4, 1e-9);
}

TEST(SlopeStaking, AStepAlongTheRoadSaysNothingAboutTheGroundAcrossIt)
{
    SlopeStaking stake;
    stake.slopestk_activate(1, {0, 0, 100}, 90, 0.5, 0.5);
    stake.slopestk_pnt({6, -20, 101}); // the road rises by 5 %
    EXPECT_TRUE(stake.slopestk_pnt({6.1, 0, 102}));
    EXPECT_NEAR(stake.slopestk_getCalcdCatchPnt()->x, 4, 1e-9);
}

TEST(Splines, StepAcrossASpan)
{
    SplineSpan span;
    const PntXYZ p1{0, 0, 0}, p2{2, 0, 4}, before{-2, 2, 0}, after{4, 2, 4};
    const struct {
        double step;
        int points;
    } rows[] = {{4, 5}, {0.5, 5}, {0.1, 21}, {0, 1}};
    for (const auto &row : rows) {
        span.spline_init(nullptr, p1, p2, nullptr, row.step);
        int points = 0;
        while (const auto point = span.spline_getNextXY()) {
            EXPECT_NEAR(point->y, 0, 1e-12);
            ++points;
        }
        EXPECT_EQ(points, row.points) << row.step;
        EXPECT_FALSE(span.spline_getNextXY());
    }
    // Half way, a Catmull-Rom curve has the weights -1, 9, 9 and -1 sixteenths for its four points.
    span.spline_init(&before, p1, p2, &after, 3);
    span.spline_getNextXY();
    span.spline_getNextXY();
    const auto middle = span.spline_getNextXY();
    EXPECT_NEAR(middle->x, (2 + 9 * 2 - 4) / 16.0, 1e-12);
    EXPECT_NEAR(middle->y, -4 / 16.0, 1e-12);
    EXPECT_NEAR(middle->z, (9 * 4 - 4) / 16.0, 1e-12);
}
