#include "surface/engine/predicates.h"
#include "surface/engine/volumes.h"
#include "surface/tests/surfacesamples.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace {

/// A point up to this far inside a circle counts as lying on it. Of points on one circle, any pair may be joined.
constexpr double tie = 0.0006;

/// Checks that the triangles tile a convex area and use all vertices. Returns the edges that fail the circle test.
std::vector<TinIndex> checkTiling(const Tin &tin)
{
    std::vector<TinIndex> forced;
    std::size_t hullEdges = 0;
    for (TinIndex edge = 0; edge < tin.corners.size(); ++edge) {
        const PntXYZ &a = tin.start(edge), &b = tin.start(nextEdge(edge)), &c = tin.start(previousEdge(edge));
        EXPECT_GT(orientation(a, b, c), 0);
        const TinIndex twin = tin.twins[edge];
        if (twin == noTinIndex) {
            ++hullEdges;
            EXPECT_TRUE(std::ranges::all_of(tin.vertices, [&](const PntXYZ &p) { return orientation(a, b, p) >= 0; }));
            continue;
        }
        EXPECT_EQ(tin.twins[twin], edge);
        EXPECT_EQ(tin.corners[twin], tin.corners[nextEdge(edge)]);
        const PntXYZ &d = tin.start(previousEdge(twin));
        const double one = std::sqrt(planDistanceSquared(a, b)), other = std::sqrt(planDistanceSquared(c, d));
        if (inCircle(a, b, c, d) > tie * one * other * std::max(one, other))
            forced.push_back(edge);
    }
    EXPECT_EQ(tin.triangleCount(), 2 * tin.vertices.size() - 2 - hullEdges);
    return forced;
}

std::vector<PntXYZ> regularGrid(int side, double spacing)
{
    std::vector<PntXYZ> points;
    for (int i = 0; i < side * side; ++i)
        points.push_back({i % side * spacing, i / side * spacing, double(i % 7)});
    return onSite(points);
}

double volumeOf(const Tin &tin) { return std::get<Volumes>(volumesOf({.top = tin})).net(); }

TEST(Predicates, SignsAreExactWhereRoundingWouldDecide)
{
    const double step = std::ldexp(1.0, -53);
    for (int i = 0; i < 16; ++i) {
        for (int j = 0; j < 16; ++j) {
            const double side = orientation({12, 12}, {24, 24}, {0.5 + i * step, 0.5 + j * step});
            EXPECT_EQ((side > 0) - (side < 0), (j > i) - (j < i));
        }
    }
    const PntXYZ a{0.1, 0.3}, b{1e6 + 0.7, 0.3}, c{1e6 + 0.7, 77.7};
    EXPECT_EQ(inCircle(a, b, c, {0.1, 77.7}), 0); // the corners of a rectangle lie on a circle
    EXPECT_GT(inCircle(a, b, c, {std::nextafter(0.1, 1), 77.7}), 0);
    EXPECT_LT(inCircle(a, b, c, {std::nextafter(0.1, 0), 77.7}), 0);
}

TEST(Triangulation, IsDelaunayOnAwkwardPoints)
{
    std::vector<PntXYZ> circle, lineAndOne{{3, 50, 0}}, withStray = scatteredPoints(500, 10);
    for (int i = 0; i < 200; ++i) {
        circle.push_back({std::cos(i * M_PI / 100), std::sin(i * M_PI / 100), 0});
        lineAndOne.push_back({double(i), 2.0 * i, 0});
    }
    withStray.push_back({0, 1e-200, 0});
    for (const auto &points :
        {scatteredPoints(3000, 100), regularGrid(30, 1), regularGrid(30, 0.1), circle, lineAndOne, withStray}) {
        const Tin tin = tinOf(points);
        EXPECT_EQ(tin.vertices.size(), points.size());
        EXPECT_TRUE(checkTiling(tin).empty());
    }
}

TEST(Triangulation, TheLastDecimalOfPointsOnACircleChangesNothing)
{
    std::vector<PntXYZ> arc;
    for (int i = 0; i <= 16; ++i)
        arc.push_back({60 * std::cos(0.15 * i), 60 * std::sin(0.15 * i), double(i * i % 11)});
    std::mt19937 random(1);
    std::uniform_real_distribution<double> noise(-5e-5, 5e-5);
    for (const std::vector<PntXYZ> &exact : {onSite(arc), regularGrid(9, 10)}) {
        std::vector<double> expected;
        for (int round = 0; round < 20; ++round) {
            std::vector<PntXYZ> points = exact;
            for (PntXYZ &point : points)
                point = {point.x + noise(random), point.y + noise(random), point.z + noise(random)};
            const Tin tin = triangulate({.points = points})->tin;
            std::vector<double> elevations;
            TinWalker walker;
            for (std::size_t i = 0; i < exact.size(); ++i) {
                const PntXYZ place = pointBetween(exact[i], exact[(i + exact.size() / 2) % exact.size()], 0.47);
                elevations.push_back(walker.elevationAt(tin, place.x, place.y));
            }
            if (round == 0)
                expected = elevations;
            for (std::size_t i = 0; i < expected.size(); ++i)
                EXPECT_NEAR(elevations[i], expected[i], 0.002) << i;
        }
    }
}

TEST(Triangulation, PointsInALineAreNoSurface)
{
    for (const std::vector<PntXYZ> &points : {std::vector<PntXYZ>{}, {{1, 1, 1}}, {{0, 0, 0}, {1, 1, 1}, {5, 5, 2}}}) {
        SampleGround ground{points};
        ground.addBreakLine(points);
        const Tin tin = ground.triangulated().tin;
        EXPECT_EQ(tin.triangleCount(), 0u);
        EXPECT_FALSE(isDefined(TinWalker().elevationAt(tin, 1, 1)));
    }
}

TEST(Triangulation, CountsWhatItLeavesOut)
{
    SampleGround ground{pyramid()};
    for (const PntXYZ &point : onSite({{10, 10, 99}, {5, 5, undefined}, {6, 5, -40}}))
        ground.points.push_back(point);
    ground.addBreakLine(onSite({{0, 0, 0}, {5, 5, undefined}, {20, 0, 0}}));
    const auto result
        = triangulate({ground.points, ground.breakVertices, ground.breakLineStarts, {}, /* minimumElevation */ 0});
    EXPECT_EQ(result->remarks,
        (TinRemarks{.withoutElevation = 1, .belowMinimum = 1, .duplicates = 1, .breakPiecesLeftOut = 2}));
    EXPECT_NEAR(volumeOf(result->tin), 800, 1e-9);
}

TEST(Triangulation, BreakLineOrStoredFacesTurnTheKitesDiagonal)
{
    SampleGround ground{kite()};
    EXPECT_NEAR(volumeOf(ground.triangulated().tin), 320.0 / 3, 1e-9);
    const TinFace faces[] = {{0, 1, 2}, {0, 3, 2}};
    EXPECT_NEAR(volumeOf(triangulate({.points = ground.points, .faces = faces})->tin), 160.0 / 3, 1e-9);
    ground.addBreakLine({kite()[0], kite()[2]});
    EXPECT_NEAR(volumeOf(ground.triangulated().tin), 160.0 / 3, 1e-9);

    ground.addBreakLine({kite()[1], kite()[3]});
    const Triangulation crossed = ground.triangulated();
    EXPECT_EQ(crossed.remarks, TinRemarks{.crossings = 1});
    EXPECT_EQ(TinWalker().elevationAt(crossed.tin, 10, 0), 0); // the elevation of the earlier line
}

TEST(Triangulation, LongBreakLineLosesNoPiece)
{
    SampleGround ground{scatteredPoints(2000, 1000)};
    std::vector<PntXYZ> line;
    for (int i = 0; i < 2500; ++i)
        line.push_back({i * 0.4, 500.0 + i % 2 * 60, 7});
    ground.addBreakLine(onSite(line));
    const Triangulation result = ground.triangulated();
    std::set<std::pair<TinIndex, TinIndex>> pieces;
    for (std::size_t i = 1; i < line.size(); ++i)
        pieces.insert(std::minmax(result.vertexOfPoint[2000 + i - 1], result.vertexOfPoint[2000 + i]));
    const auto ends = [&](TinIndex edge) -> std::pair<TinIndex, TinIndex> {
        return std::minmax(result.tin.corners[edge], result.tin.corners[nextEdge(edge)]);
    };
    for (const TinIndex edge : checkTiling(result.tin))
        EXPECT_TRUE(pieces.contains(ends(edge)));
    for (TinIndex edge = 0; edge < result.tin.corners.size(); ++edge)
        pieces.erase(ends(edge));
    EXPECT_TRUE(pieces.empty());
}

TEST(Triangulation, TangledBreakLinesAllHold)
{
    // Lines between the nodes of a coarse grid overlap, run through vertices, and often cross three at a time, almost
    // but not quite at one point.
    for (unsigned seed = 0; seed < 30; ++seed) {
        std::mt19937 engine(seed);
        const std::vector<PntXYZ> nodes = regularGrid(7, seed % 2 ? 0.3 : 1);
        SampleGround ground{nodes};
        for (int i = 0; i < 25; ++i)
            ground.addBreakLine({nodes[engine() % nodes.size()], nodes[engine() % nodes.size()]});
        const Triangulation result = ground.triangulated();
        checkTiling(result.tin);
        EXPECT_EQ(result.remarks.breakPiecesLeftOut, 0) << seed;
        for (std::size_t i = nodes.size(); i < ground.points.size(); i += 2) {
            const PntXYZ on = pointBetween(ground.points[i], ground.points[i + 1], 0.377);
            bool isOnEdge = false;
            for (TinIndex edge = 0; edge < result.tin.corners.size() && !isOnEdge; ++edge) {
                const PntXYZ &a = result.tin.start(edge), &b = result.tin.start(nextEdge(edge));
                isOnEdge = std::abs(orientation(a, b, on)) < 1e-6
                    && (a.x - on.x) * (b.x - on.x) + (a.y - on.y) * (b.y - on.y) <= 1e-6;
            }
            EXPECT_TRUE(isOnEdge) << seed;
        }
    }
}

TEST(Triangulation, StoredFacesKeepTheirOutline)
{
    const std::vector<PntXYZ> points = pyramid();
    std::vector<TinFace> faces{{0, 1, 4}, {1, 2, 4}, {4, 3, 2}}; // the west face is missing and forms a bay
    const auto result = triangulate({.points = points, .faces = faces});
    EXPECT_EQ(result->remarks, TinRemarks{});
    EXPECT_NEAR(volumeOf(result->tin), 600, 1e-9);
    TinWalker walker;
    for (const PntXYZ &onOutline : onSite({{5, 5, 3}, {0, 20, 0}, {10, 10, 6}, {0, 0, 0}})) {
        EXPECT_FALSE(isDefined(walker.elevationAt(result->tin, siteEast + 2, siteNorth + 10)));
        EXPECT_NEAR(walker.elevationAt(result->tin, onOutline.x, onOutline.y), onOutline.z, 1e-12);
    }
    faces.push_back({0, 1, 3});
    EXPECT_TRUE(triangulate({.points = points, .faces = faces})->remarks.facesOverlap);
}

// Two level terraces, with a bent wall between them that is 2 high and runs out over the last 10 units. A file may also
// contain the faces of the wall, and may give each face its own corners.
TEST(Triangulation, AVerticalWallStandsBetweenGivenFaces)
{
    const std::vector<PntXYZ> corners = onSite({{0, 0, 100}, {0, 40, 100}, {20, 0, 100}, {25, 20, 100}, {20, 30, 100},
        {20, 40, 100}, {20, 0, 102}, {25, 20, 102}, {20, 30, 102}, {40, 0, 102}, {40, 40, 100}});
    const std::vector<TinFace> terraces{
        {0, 2, 3}, {0, 3, 1}, {3, 4, 1}, {4, 5, 1}, {6, 9, 7}, {7, 9, 10}, {7, 10, 8}, {8, 10, 5}};
    std::vector<TinFace> withWall = terraces;
    withWall.insert(withWall.end(), {{2, 3, 7}, {2, 7, 6}, {3, 4, 8}, {3, 8, 7}, {4, 5, 8}});
    std::vector<PntXYZ> single;
    std::vector<TinFace> singleFaces;
    for (const TinFace &face : terraces) {
        singleFaces.push_back({TinIndex(single.size()), TinIndex(single.size() + 1), TinIndex(single.size() + 2)});
        for (const TinIndex corner : face)
            single.push_back(corners[corner]);
    }
    const std::pair<const std::vector<PntXYZ> &, const std::vector<TinFace> &> files[]
        = {{corners, terraces}, {corners, withWall}, {single, singleFaces}};
    for (const auto &[points, faces] : files) {
        const auto result = triangulate({.points = points, .faces = faces});
        EXPECT_EQ(result->remarks.facesOverlap, false);
        EXPECT_EQ(std::ranges::count(result->vertexOfPoint, noTinIndex), 0);
        TinWalker walker;
        for (const PntXYZ &place : onSite({{19.99, 0, 100}, {20.01, 0, 102}, {30, 0, 102}, {24.98, 20, 100},
                 {25.02, 20, 102}, {22.5, 10.1, 100}, {22.6, 10, 102}, {10, 39, 100}, {39.99, 20, 101}}))
            EXPECT_NEAR(walker.elevationAt(result->tin, place.x, place.y), place.z, 0.02)
                << place.x - siteEast << ' ' << place.y - siteNorth;
        double area = 0;
        for (const TinFace &face : result->tin.shownFaces())
            area += orientation(
                        result->tin.vertices[face[0]], result->tin.vertices[face[1]], result->tin.vertices[face[2]])
                / 2;
        EXPECT_NEAR(area, 1600, 0.01) << "no gap beside the wall";
    }
    // The upper edge of the wall has a corner where the lower edge has none.
    const std::vector<PntXYZ> other
        = onSite({{0, 0, 100}, {20, 0, 100}, {20, 40, 100}, {20, 0, 102}, {20, 15, 102}, {20, 40, 102}, {40, 20, 102}});
    const std::vector<TinFace> faces{{0, 1, 2}, {3, 4, 6}, {4, 5, 6}};
    EXPECT_TRUE(triangulate({.points = other, .faces = faces})->remarks.facesOverlap);
}

TEST(Triangulation, MaximumSideHidesLongTriangles)
{
    std::vector<PntXYZ> points = pyramid();
    points.push_back({siteEast + 100, siteNorth + 10, 50});
    const Tin tin = triangulate({.points = points, .maximumSide = 20})->tin;
    EXPECT_NEAR(volumeOf(tin), 800, 1e-9);
    EXPECT_FALSE(isDefined(TinWalker().elevationAt(tin, siteEast + 30, siteNorth + 10)));
}

TEST(Triangulation, CanBeCancelled)
{
    const std::vector<PntXYZ> points = scatteredPoints(10'000, 100);
    EXPECT_FALSE(triangulate({.points = points}, [](double done) { return done < 0.5; }));
}

} // namespace
