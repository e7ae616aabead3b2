#include "foundation/geometry/intersections.h"

#include <gtest/gtest.h>

using enum IntersectMode;

TEST(Intersections, OfLinesAndCircles)
{
    const PntXYZ a{0, 0}, b{10, 0};
    const struct {
        const char *name;
        PntXYZ a, b;
        IntersectMode mode;
        double value1, value2;
        int count;
        PntXYZ first, second;
    } rows[] = {
        {"lines", a, b, AzimuthAzimuth, 45, 315, 1, {5, 5}, {}},
        {"lines the other way", a, b, AzimuthAzimuth, 225, 135, 1, {5, 5}, {}},
        {"parallel lines", a, b, AzimuthAzimuth, 10, 190, 0, {}, {}},
        {"nearly parallel around north", a, b, AzimuthAzimuth, 359.99999999, 0, 0, {}, {}},
        {"a point without coordinates", a, {}, AzimuthAzimuth, 45, 315, 0, {}, {}},
        {"circles", a, b, DistanceDistance, 6, 8, 2, {3.6, -4.8}, {3.6, 4.8}},
        {"circles that touch", a, b, DistanceDistance, 4, 6, 2, {4, 0}, {4, 0}},
        {"circles apart", a, b, DistanceDistance, 4, 5, 0, {}, {}},
        {"circles about one point", a, a, DistanceDistance, 4, 4, 0, {}, {}},
        {"line and circle", a, b, AzimuthDistance, 90, 3, 2, {13, 0}, {7, 0}},
        {"circle and line", a, b, DistanceAzimuth, 3, 270, 2, {-3, 0}, {3, 0}},
        {"a line that misses", {0, 5}, b, AzimuthDistance, 90, 4, 0, {}, {}},
        {"tangents", b, a, Tangents, 6, 0, 2, {6.4, -4.8}, {6.4, 4.8}},
        {"tangents from inside", b, a, Tangents, 11, 0, 0, {}, {}},
        {"no such mode", a, b, IntersectMode(9), 45, 315, 0, {}, {}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const Crossing crossing = crossingOf(row.a, row.b, row.mode, row.value1, row.value2);
        EXPECT_EQ(crossing.count, row.count);
        EXPECT_TRUE(Pnt(crossing.first).IsNear(row.first, 1e-9)) << crossing.first.x << ' ' << crossing.first.y;
        EXPECT_TRUE(Pnt(crossing.second).IsNear(row.second, 1e-9)) << crossing.second.x << ' ' << crossing.second.y;
    }
    EXPECT_NEAR(crossingOf(a, {20, 0}, DistanceDistance, 6, 8, 2.0).first.x, 7.2, 1e-9) << "radii are ground distances";
}

TEST(Intersections, FillRecords)
{
    Pnt a(0, 0, 50), b(10, 0, 60), first, second;
    a.name = "7";
    a.id = 3;
    EXPECT_EQ(intersect(a, b, AzimuthAzimuth, first, second, 45, 315), 1);
    EXPECT_EQ(first.code, "Inter Pt");
    EXPECT_EQ(first.z, 0);
    EXPECT_FALSE(isDefined(second.x));
    EXPECT_EQ(intersect(a, Pnt(0, 0.00004), AzimuthAzimuth, first, second, 45, 315), 1);
    EXPECT_EQ(first.name, "7");
    EXPECT_EQ(first.id, 3);
    EXPECT_EQ(intersect(a, b, AzimuthAzimuth, first, second, 45, 45), 0);
    EXPECT_FALSE(isDefined(first.x));
}

TEST(Intersections, OfLinesMovedAside)
{
    Pnt out;
    EXPECT_EQ(intersect_offx(out, Pnt(0, 0), 0, 2, Pnt(10, 10), 90, -3), 1);
    EXPECT_NEAR(out.x, 2, 1e-9);
    EXPECT_NEAR(out.y, 13, 1e-9);
    EXPECT_EQ(out.code, "Inter Pt");
    out.code = "BC";
    EXPECT_EQ(intersect_offx(out, Pnt(0, 0), 0, undefined, Pnt(10, 10), 90, undefined), 1);
    EXPECT_NEAR(out.x, 0, 1e-9);
    EXPECT_EQ(out.code, "BC");
    EXPECT_EQ(intersect_offx(out, Pnt(), 0, 0, Pnt(10, 10), 90, 0), 0);
}

TEST(Triangles, FromTwoSidesAndTheirAngle)
{
    const auto right = triangle_solveSAS(3, 90, 4);
    EXPECT_NEAR(right->angle1, 36.86989764584402, 1e-9);
    EXPECT_NEAR(right->side3, 5, 1e-9);
    EXPECT_NEAR(right->angle2, 53.13010235415598, 1e-9);
    const auto obtuse = triangle_solveSAS(5, 36.86989764584402, 3); // the angle opposite the side of 5 is above 90
    EXPECT_NEAR(obtuse->angle1 + obtuse->angle2, 180 - 36.86989764584402, 1e-9);
    EXPECT_GT(obtuse->angle1, 90);
    EXPECT_FALSE(triangle_solveSAS(3, 0, 4));
}

TEST(Resection, TakesTheElevationsThatThereAre)
{
    const PntXYZ station{100, 100, 20}, a{100, 200, 25}, b{200, 100, 15};
    const Shot shotA = shotcalc_shotToPnt(0, 0, station, 0, 0, a), shotB = shotcalc_shotToPnt(0, 0, station, 0, 0, b);
    const struct {
        const char *name;
        PntXYZ a, b;
        int zFrom;
        double z;
    } rows[] = {
        {"both", a, b, 0, 20},
        {"only a", a, {200, 100}, 0, 20},
        {"only b", {100, 200}, b, 0, 20},
        {"none", {100, 200}, {200, 100}, 0, undefined},
        {"a is wrong by 2, mean", {100, 200, 27}, b, 0, 21},
        {"a is wrong by 2, from b", {100, 200, 27}, b, 2, 20},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto result = resect_twoPnt(shotA, shotB, row.a, row.b, 0, row.zFrom);
        ASSERT_TRUE(result);
        EXPECT_TRUE(Pnt(result->station).IsNear({100, 100, row.z}, 1e-9));
        EXPECT_EQ(isDefined(result->halfElevDiff), isDefined(row.a.z) && isDefined(row.b.z));
    }
    EXPECT_FALSE(resect_twoPnt(shotA, shotA, a, b));
}

TEST(Intersections, OfLinesAndCirclesThroughPoints)
{
    const auto centre = circleCentre({0, 0}, {2, 0}, {0, 2});
    ASSERT_TRUE(centre);
    EXPECT_DOUBLE_EQ(centre->x, 1);
    EXPECT_DOUBLE_EQ(centre->y, 1);
    EXPECT_FALSE(circleCentre({0, 0}, {1, 1}, {2, 2}));

    const auto crossing = crossingOfLines({0, 0}, {2, 0}, {1, -1}, {1, 1});
    ASSERT_TRUE(crossing);
    EXPECT_DOUBLE_EQ(crossing->x, 1);
    EXPECT_DOUBLE_EQ(crossing->y, 0);
    EXPECT_FALSE(crossingOfLines({0, 0}, {2, 0}, {0, 1}, {2, 1}));

    const auto cut = crossingsWithCircle({-2, 0}, {2, 0}, {0, 0}, 1);
    ASSERT_TRUE(cut);
    EXPECT_DOUBLE_EQ(cut->first.x, 1);
    EXPECT_DOUBLE_EQ(cut->second.x, -1);
    const auto oblique = crossingsWithCircle({3, 9}, {3, 5}, {0, 4}, 5);
    ASSERT_TRUE(oblique);
    EXPECT_DOUBLE_EQ(oblique->first.y, 8);
    EXPECT_DOUBLE_EQ(oblique->second.y, 0);
    EXPECT_FALSE(crossingsWithCircle({-2, 0}, {2, 0}, {0, 2}, 1));
}
