#include "surface/engine/boundary.h"
#include "surface/engine/contours.h"
#include "surface/engine/grids.h"
#include "surface/engine/predicates.h"
#include "surface/engine/slopes.h"
#include "surface/engine/volumes.h"
#include "surface/tests/surfacesamples.h"

#include <gtest/gtest.h>

namespace {

double lengthOf(const ContourLine &line)
{
    double length = 0;
    for (std::size_t i = 1; i < line.points.size(); ++i)
        length += std::sqrt(planDistanceSquared(line.points[i - 1], line.points[i]));
    return length;
}

/// Returns a TIN of random points and the corners of a square with sides of 100, on a plane that rises towards the
/// east.
Tin tiltedSquare(unsigned seed, double elevation, double slope)
{
    std::vector<PntXYZ> points = scatteredPoints(200, 100, seed);
    for (const PntXYZ &corner : onSite({{0, 0}, {100, 0}, {100, 100}, {0, 100}}))
        points.push_back(corner);
    for (PntXYZ &point : points)
        point.z = elevation + slope * (point.x - siteEast);
    return tinOf(points);
}

TEST(Volumes, OfAPyramid)
{
    const Tin tin = tinOf(pyramid());
    const struct {
        const char *name;
        double elevation;
        std::vector<PntXYZ> boundary;
        Volumes expected;
    } rows[] = {
        {"to 0", 0, {}, {800, 0, 400}},
        {"to 3", 3, {}, {100, -500, 400}},
        {"to the tip", 6, {}, {0, -1600, 400}},
        {"rectangle", 0, {{2, 4}, {12, 4}, {12, 9}, {2, 9}}, {161.4, 0, 50}},
        {"clockwise and closed", 0, {{2, 4}, {2, 9}, {12, 9}, {12, 4}, {2, 4}}, {161.4, 0, 50}},
        {"an L beyond the edge", 0, {{-5, -5}, {25, -5}, {25, 10}, {10, 10}, {10, 25}, {-5, 25}}, {600, 0, 300}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto found = std::get<Volumes>(volumesOf({tin, nullptr, row.elevation, onSite(row.boundary)}));
        EXPECT_NEAR(found.positive, row.expected.positive, 1e-7);
        EXPECT_NEAR(found.negative, row.expected.negative, 1e-7);
        EXPECT_NEAR(found.area, row.expected.area, 1e-7);
    }
}

TEST(Volumes, BetweenSurfacesWithDifferentTriangles)
{
    // The planes intersect at easting 25, and their distance grows by 0.2 per unit of easting.
    const Tin top = tiltedSquare(1, 100, 0.1), base = tiltedSquare(2, 105, -0.1);
    const auto whole = std::get<Volumes>(volumesOf({top, &base}));
    EXPECT_NEAR(whole.positive, 75 * 15 / 2.0 * 100, 1e-5);
    EXPECT_NEAR(whole.negative, -25 * 5 / 2.0 * 100, 1e-5);
    EXPECT_NEAR(whole.area, 10'000, 1e-6);
    const auto strip = std::get<Volumes>(volumesOf({top, &base, 0, onSite({{15, -9}, {45, -9}, {45, 10}, {15, 10}})}));
    EXPECT_NEAR(strip.positive, 400, 1e-6);
    EXPECT_NEAR(strip.negative, -100, 1e-6);
}

TEST(Volumes, RefusesWhatHasNoAnswer)
{
    const Tin tin = tinOf(pyramid()), beside = tinOf(onSite({{20, 0, 1}, {40, 0, 1}, {20, 20, 1}}));
    const auto within = [&](const std::vector<PntXYZ> &ring) {
        return std::get<VolumeProblem>(volumesOf({tin, nullptr, 0, onSite(ring)}));
    };
    EXPECT_EQ(within({{0, 0}, {9, 9}, {9, 0}, {0, 9}}), VolumeProblem::BoundaryCrossesItself);
    EXPECT_EQ(within({{0, 0}, {4, 4}, {8, 8}, {8, 0}, {0, 8}}), VolumeProblem::BoundaryCrossesItself);
    EXPECT_EQ(within({{0, 0}, {9, 9}, {0, 0}}), VolumeProblem::TooFewCorners);
    EXPECT_EQ(within({{30, 0}, {39, 9}, {39, 0}}), VolumeProblem::NoOverlap);
    EXPECT_EQ(std::get<VolumeProblem>(volumesOf({tin, &beside})), VolumeProblem::NoOverlap);
    EXPECT_EQ(std::get<VolumeProblem>(volumesOf({tin, nullptr, undefined})), VolumeProblem::NoElevation);
}

TEST(Contours, AreRingsAroundAPyramidAndWholeLinesAcrossASlope)
{
    const auto rings = std::get<0>(contoursOf(tinOf(pyramid()), 2));
    ASSERT_EQ(rings.size(), 2u);
    for (const ContourLine &ring : rings) {
        EXPECT_NEAR(lengthOf(ring), 80 * (6 - ring.elevation) / 6, 1e-8);
        EXPECT_TRUE(isSamePlace(ring.points.front(), ring.points.back()));
    }
    const Tin slope = tiltedSquare(3, -4.5, 0.1);
    const auto lines = std::get<0>(contoursOf(slope, 1));
    ASSERT_EQ(lines.size(), 10u);
    for (const ContourLine &line : lines) {
        EXPECT_NEAR(lengthOf(line), 100, 1e-6);
        EXPECT_NEAR(line.points.front().x - siteEast, (line.elevation + 4.5) * 10, 1e-6);
        EXPECT_GT(line.points.front().y, line.points.back().y);
    }
    EXPECT_EQ(std::get<ContourProblem>(contoursOf(slope, 1e-7)), ContourProblem::TooMany);
}

TEST(Contours, APeakOrPitAtAContoursElevationGivesNoLineOfItsOwn)
{
    for (int tenths = 1; tenths < 300; ++tenths) // tenths have no exact binary value
        for (const double rim : {-3.05, 3.05}) {
            const double tip = 100 + tenths / 10.0;
            std::vector<PntXYZ> points{{0, 0}, {20, 0}, {20, 20}, {0, 20}, {9, 11, tip}};
            for (int corner = 0; corner < 4; ++corner)
                points[std::size_t(corner)].z = tip + rim;
            const auto rings = std::get<0>(contoursOf(tinOf(points), 0.1));
            for (const ContourLine &ring : rings)
                EXPECT_GT(lengthOf(ring), 0.01) << tip;
        }
}

TEST(Grids, KrigingTrendAndSlopes)
{
    const std::vector<PntXYZ> points = pyramid();
    EXPECT_NEAR(Kriging(points)(siteEast + 5, siteNorth + 10), 3.5717, 5e-5);
    const Tin slope = tiltedSquare(4, 7, 0.25);
    EXPECT_NEAR(Kriging(slope.vertices)(slope.vertices[9].x, slope.vertices[9].y), slope.vertices[9].z, 1e-9);
    EXPECT_NEAR(TrendPlane(slope.vertices)(siteEast + 200, siteNorth), 57, 1e-6);
    EXPECT_NEAR(vertexGradients(slope)[5].x, 0.25, 1e-7);
    const TinStatistics statistics = statisticsOf(tinOf(points));
    EXPECT_NEAR(statistics.slopeArea, 40 * std::sqrt(136.0), 1e-9);
    EXPECT_NEAR(statistics.greatestSlopeDegrees, 30.9637565, 1e-6);
    EXPECT_FALSE(ElevationGrid::covering(PlanBox::around(points), 0.001, 0.001));
}

TEST(Boundary, BulgedEdgesAreArcs)
{
    const BoundaryVertex circle[] = {{-10, 0, 1}, {10, 0, 1}};
    for (int degrees = 0; degrees < 360; degrees += 15) {
        const double x = std::cos(degrees * M_PI / 180), y = std::sin(degrees * M_PI / 180);
        EXPECT_TRUE(nv_point_in_polygon(circle, {9.999 * x, 9.999 * y})) << degrees;
        EXPECT_FALSE(nv_point_in_polygon(circle, {10.001 * x, 10.001 * y})) << degrees;
    }
    const BoundaryVertex lowerHalf[] = {{-10, 0, 1}, {10, 0, 0}};
    const PntXYZ segment[] = {{0, -5}, {0, 1}};
    EXPECT_TRUE(nv_inside_boundary(lowerHalf, Clipping::Centroid, segment));
    EXPECT_TRUE(nv_inside_boundary(lowerHalf, Clipping::AnyVertex, segment));
    EXPECT_FALSE(nv_inside_boundary(lowerHalf, Clipping::AllVertices, segment));
}

} // namespace
