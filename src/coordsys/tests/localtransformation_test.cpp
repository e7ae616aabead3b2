#include "coordsys/localtransformation.h"
#include "foundation/geometry/stationstate.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

struct Points : ControlPoints {
    std::vector<Pnt> points;

    std::optional<Pnt> FindPoint(const QString &name) const override
    {
        for (const Pnt &point : points)
            if (point.name == name)
                return point;
        return std::nullopt;
    }
    std::vector<Pnt> AllPoints() const override { return points; }
    void add(const QString &name, double east, double north, double elevation)
    {
        Pnt point(east, north, elevation);
        point.name = name;
        points.push_back(point);
    }
};

struct LocalTransformationTest : testing::Test {
    Points points;
    TscStat station;
    std::vector<structPntPairs> pairs;
    CLTParam transformation{points, station.localization, pairs};

    void pair(const QString &name, PntXYZ grid, PntXYZ local, int usage = PairBoth)
    {
        points.add(name, local.x, local.y, local.z);
        transformation.SetPairSourceCoords(name, grid.y, grid.x, grid.z);
        transformation.SetPairUsage(name, usage);
    }
};

constexpr PntXYZ grid[]
    = {{500000, 5400000, 100}, {500900, 5400100, 120}, {500700, 5400800, 90}, {500100, 5400600, 110}};

/// Returns the expected values by the definition: clockwise rotation, scale, shift and tilted plane.
PntXYZ localOf(const PntXYZ &p, double clockwise, double scale)
{
    const double angle = clockwise * std::numbers::pi / 180;
    const double e = p.x - 500000;
    const double n = p.y - 5400000;
    return {1000 + scale * (e * std::cos(angle) + n * std::sin(angle)),
        2000 + scale * (n * std::cos(angle) - e * std::sin(angle)), p.z - 30 + 2e-5 * e - 1e-5 * n};
}

} // namespace

TEST_F(LocalTransformationTest, FindsEveryRotationAndScale)
{
    for (int degrees = 0; degrees < 360; degrees += 5) {
        for (const double scale : {0.9, 1.0, 1.1}) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees, scale " << scale);
            points.points.clear();
            transformation.ResetTransformation();
            for (int i = 0; i < 4; ++i)
                pair(QString::number(i), grid[i], localOf(grid[i], degrees, scale));
            ASSERT_FALSE(transformation.SolveFromPairs({}));
            const auto &found = station.localization;
            EXPECT_NEAR(std::remainder(found.rotation - degrees, 360), 0, 1e-9);
            EXPECT_GE(found.rotation, 0);
            EXPECT_LT(found.rotation, 360);
            EXPECT_NEAR(found.scale, scale, 1e-11);
            const PntXYZ far{503000, 5397000, 50};
            const PntXYZ expected = localOf(far, degrees, scale);
            const PntXYZ there = transformation.TransformPoint(far);
            EXPECT_NEAR(there.x, expected.x, 1e-5);
            EXPECT_NEAR(there.y, expected.y, 1e-5);
            EXPECT_NEAR(there.z, expected.z, 1e-5);
            const auto back = TransformPointBack(found, there);
            EXPECT_NEAR(back->x, far.x, 1e-6);
            EXPECT_NEAR(back->y, far.y, 1e-6);
            EXPECT_NEAR(back->z, far.z, 1e-6);
            for (const auto &solved : transformation.pairs())
                EXPECT_LT(solved.planResidual + std::abs(solved.heightResidual), 1e-6);
        }
    }
}

// In a least-squares solution, no small change of a parameter makes the sum of the squared residuals smaller.
TEST_F(LocalTransformationTest, IsTheLeastSquaresSolutionOfNoisyPairs)
{
    const double noise[] = {0.02, -0.013, 0.007, -0.017, 0.011, 0.004, -0.009, 0.015};
    for (int degrees = 0; degrees < 360; degrees += 45) {
        for (const bool fixesScale : {false, true}) {
            SCOPED_TRACE(testing::Message() << degrees << (fixesScale ? " fixed" : " free"));
            points.points.clear();
            transformation.ResetTransformation();
            for (int i = 0; i < 4; ++i) {
                PntXYZ local = localOf(grid[i], degrees, 1.0001);
                local.x += noise[i];
                local.y += noise[i + 4];
                pair(QString::number(i), grid[i], local);
            }
            ASSERT_FALSE(transformation.SolveFromPairs({.fixesScale = fixesScale}));
            const auto squares = [&] {
                transformation.ComputeResiduals();
                double sum = 0;
                for (const auto &solved : transformation.pairs())
                    sum += solved.planResidual * solved.planResidual;
                return sum;
            };
            const double best = squares();
            auto &p = station.localization;
            for (double *parameter : {&p.shiftEast, &p.shiftNorth, &p.rotation, &p.scale}) {
                if (parameter == &p.scale && fixesScale)
                    continue;
                const double kept = *parameter;
                const double step = parameter == &p.shiftEast || parameter == &p.shiftNorth ? 1e-3 : 1e-5;
                for (const double change : {-step, step}) {
                    *parameter = kept + change;
                    EXPECT_GT(squares(), best);
                }
                *parameter = kept;
            }
            EXPECT_TRUE(!fixesScale || p.scale == 1);
        }
    }
}

TEST_F(LocalTransformationTest, SolvesWhatThePairsDetermine)
{
    QString remark;
    ASSERT_FALSE(transformation.SolveFromPairs({}));
    EXPECT_FALSE(transformation.HasTransformation()) << "no pairs";

    pair("A", {500, 600, 10}, {1500, 2600, 12});
    ASSERT_FALSE(transformation.SolveFromPairs({}, &remark));
    EXPECT_TRUE(remark.contains("A"));
    const auto &p = station.localization;
    EXPECT_EQ(p.originEast, 500);
    EXPECT_EQ(p.shiftNorth, 2600);
    EXPECT_EQ(p.rotation, 0);
    EXPECT_EQ(p.scale, 1);
    EXPECT_EQ(p.heightShift, 2);
    auto withGroundScale = p;
    withGroundScale.scale = 1.00044;
    transformation.SetParameters(withGroundScale);
    ASSERT_FALSE(transformation.SolveFromPairs({}, &remark));
    EXPECT_EQ(p.scale, 1);

    pair("B", {600, 600, 10}, {1600.1, 2600, 16});
    ASSERT_FALSE(transformation.SolveFromPairs({}, &remark));
    EXPECT_NEAR(p.scale, 1.001, 1e-12);
    EXPECT_EQ(p.heightShift, 4);
    EXPECT_EQ(p.eastSlope, 0);
    ASSERT_FALSE(transformation.SolveFromPairs({.fixesScale = true}));
    EXPECT_EQ(p.scale, 1);
    EXPECT_FALSE(isDefined(transformation.TransformPoint({1, 2, undefined}).z));
}

TEST_F(LocalTransformationTest, RefusesPairsThatSayNothing)
{
    pair("GOOD", {0, 0, 0}, {100, 100, 5});
    ASSERT_FALSE(transformation.SolveFromPairs({}));
    const double kept = station.localization.shiftEast;

    pair("SAME", {0, 0, 0}, {200, 200, 5});
    auto failure = transformation.SolveFromPairs({});
    ASSERT_TRUE(failure);
    EXPECT_TRUE(failure->text.contains("GOOD, SAME"));
    EXPECT_EQ(station.localization.shiftEast, kept);

    transformation.SetPairUsage("SAME", PairNotUsed);
    pair("LINE1", {500, 500, 1}, {600, 600, 6});
    pair("LINE2", {1000, 1000, 2}, {1100, 1100, 8});
    failure = transformation.SolveFromPairs({});
    ASSERT_TRUE(failure) << "three heights on a line";
    EXPECT_TRUE(failure->text.contains("LINE2"));
    EXPECT_FALSE(transformation.SolveFromPairs({.shiftsHeightsOnly = true}));

    pair("FLAT", {0, 900, 1}, {100, 1000, undefined});
    failure = transformation.SolveFromPairs({});
    ASSERT_TRUE(failure);
    EXPECT_TRUE(failure->text.contains("FLAT"));
    transformation.SetPairUsage("FLAT", PairHorizontal);
    EXPECT_FALSE(transformation.SolveFromPairs({.shiftsHeightsOnly = true}));
}

TEST_F(LocalTransformationTest, PairsFollowTheirPoints)
{
    pair("A", {0, 0, 0}, {10, 10, 1});
    transformation.SetPairSourceCoords("GONE", 1, 2, 3);
    ASSERT_FALSE(transformation.SolveFromPairs({}));
    points.points[0].x = 13;
    points.points[0].y = 14;
    transformation.ComputeResiduals();
    EXPECT_DOUBLE_EQ(transformation.pairs()[0].planResidual, 5);
    EXPECT_FALSE(isValid(pairs[1]));

    points.add("B", 20, 14, 0);
    Pnt here(15, 14);
    here.name = "A";
    EXPECT_EQ(transformation.FindNearestPoint(here, 50).name, "B");
    EXPECT_TRUE(transformation.FindNearestPoint(here, 4).name.isEmpty());
}
