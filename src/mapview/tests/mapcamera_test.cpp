#include "mapview/mapcamera.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace scene;

static Box boxOf(Point low, Point high)
{
    Box box;
    box.add(low);
    box.add(high);
    return box;
}

TEST(ScaleBarLength, TakesRoundSteps)
{
    const struct {
        double target, length;
        int decimals;
    } rows[] = {
        {0.35, 0.4, 1},
        {0.95, 1, 0},
        {3.5, 4, 0},
        {35, 40, 0},
        {350, 350, 0},
        {351, 400, 0},
        {0.3, 0.3, 1},
        {0.012, 0.02, 2},
        {1, 2, 0},
        {2600, 3000, 0},
        {0, 0, 0},
        {-1, 0, 0},
        {NAN, 0, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.target);
        EXPECT_DOUBLE_EQ(scaleBarFor(row.target).length, row.length);
        EXPECT_EQ(scaleBarFor(row.target).decimals, row.decimals);
    }
}

TEST(Fit, LeavesAMarginThatGrowsForTinySites)
{
    const Camera camera;
    // A box of 3 by 1 units gets a margin of 5 % on each side. One of 1.5 by 1 gets 500 times as much.
    EXPECT_NEAR(fitted(camera, boxOf({0, 0, 0}, {3, 1, 0}), 1.6).width, 3.3, 1e-12);
    EXPECT_NEAR(fitted(camera, boxOf({0, 0, 0}, {1.5, 1, 0}), 1).width, 1.5 * 51, 1e-12);

    // A wide site in a tall window keeps its width.
    const Camera tall = fitted(camera, boxOf({500000, 5538000, 0}, {500100, 5538010, 20}), 0.6);
    EXPECT_NEAR(tall.width, 110, 1e-9);
    EXPECT_NEAR(tall.height, 110 / 0.6, 1e-9);
    EXPECT_NEAR(tall.target.x, 500050, 1e-9);
    EXPECT_NEAR(tall.target.z, 10, 1e-9) << "or a view from the side would look below the ground";
    EXPECT_NEAR(tall.position.z, 10 + 2.5 * std::hypot(110, 11), 1e-9);

    Camera turned;
    turned.up = {1, 1, 0};
    EXPECT_NEAR(fitted(turned, boxOf({0, 0, 0}, {30, 10, 0}), 1).width, 1.1 * 40 / std::sqrt(2), 1e-9);
}

TEST(Fit, KeepsItsScaleWithoutExtents)
{
    const Camera camera;
    EXPECT_EQ(fitted(camera, {}, 1), camera);
    const Camera one = fitted(camera, boxOf({7, 8, 9}, {7, 8, 9}), 1);
    EXPECT_EQ(one.width, camera.width);
    EXPECT_EQ(one.target, (Point{7, 8, 9}));
    EXPECT_EQ(zoomedTo(camera, boxOf({7, 8, 9}, {7, 8, 9}), true).width, camera.width);
}

TEST(StakeTarget, ShowsBothPointsHoweverTheMapIsTurned)
{
    const Camera camera;
    const PntXYZ a{0, 0}, b{30, 0}; // b is east of a
    EXPECT_NEAR(showingBoth(camera, a, b, 0.2, 1.6, 0).width, 36, 1e-9);
    EXPECT_NEAR(showingBoth(camera, a, b, 0.2, 1.6, 0).height, 36 / 1.6, 1e-9);
    EXPECT_NEAR(showingBoth(camera, a, b, 0.2, 1.6, 90).height, 36, 1e-9) << "east is up";
    EXPECT_NEAR(showingBoth(camera, a, b, 0.2, 1.6, 90).width, 36 * 1.6, 1e-9);
    const Camera near = showingBoth(camera, a, {0.005, 0}, 0.2, 1.6, 0);
    EXPECT_EQ(near.width, camera.width);
    EXPECT_EQ(near.target, (Point{0, 0, 0}));
}

TEST(ViewDirections, TakeInTheWholeSite)
{
    const Box site = boxOf({500000, 5538000, 300}, {500160, 5538100, 340});
    for (int mode = TopView; mode <= Isometric; ++mode) {
        const Camera camera = showingAll(seenFrom(fitted({}, site, 1.6), ViewMode(mode)), site, 1.6);
        const View view(camera, QSizeF(1280, 800), 300);
        EXPECT_TRUE(view.liesWithin(site, QRectF(0, 0, 1280, 800))) << mode;
        EXPECT_FALSE(view.liesWithin(site, QRectF(100, 60, 1080, 680))) << mode;
    }
}

TEST(ViewDirections, StandAtTheSameDistance)
{
    Camera camera;
    camera.target = {10, 20, 30};
    camera.position = {10, 20, 130};
    const struct {
        ViewMode mode;
        Point position;
    } rows[] = {
        {TopView, {10, 20, 130}},
        {BottomView, {10, 20, -70}},
        {FromSouth, {10, -80, 30}},
        {FromNorth, {10, 120, 30}},
        {FromEast, {110, 20, 30}},
        {FromWest, {-90, 20, 30}},
        {Isometric, {67.74, 77.74, 87.74}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(int(row.mode));
        EXPECT_NEAR(length(seenFrom(camera, row.mode).position - row.position), 0, 1e-9);
    }
    EXPECT_EQ(seenFrom(camera, FreeView), camera);
    // Seen from each side, a higher place is above a lower one.
    for (const ViewMode mode : {FromSouth, FromNorth, FromEast, FromWest}) {
        const View view(seenFrom(camera, mode), QSizeF(100, 100));
        EXPECT_LT(view.toPixel(Point{10, 20, 40}).y(), view.toPixel(Point{10, 20, 30}).y());
    }
}
