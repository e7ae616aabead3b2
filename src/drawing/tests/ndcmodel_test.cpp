#include "drawing/dpstore.h"
#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/stationcalc.h"

#include <gtest/gtest.h>

using namespace scene;

static std::vector<Key> itemsBelow(const Scene &scene, Key segment)
{
    std::vector<Key> all = scene.items(segment);
    for (const Key child : scene.children(segment))
        for (const Key item : itemsBelow(scene, child))
            all.push_back(item);
    return all;
}

struct Drawing : testing::Test {
    NDCModel model;
    Key markers(int category)
    {
        return model.scene().find(model.WorkareaKey(), {"markers", QString::number(category)});
    }
    Key sketch(const QString &name) { return model.scene().find(model.WorkareaKey(), {"sketch", name}); }
};

TEST_F(Drawing, InkDropsVerticesThatHardlyMove)
{
    const Key segment = model.scene().segment(model.ModelKey());
    const Key line = model.InsertInk(segment, {500000.1234, 5538630.7027, 10});
    EXPECT_EQ(model.InsertInk(segment, {500000.1239, 5538630.7027, 10}), 0u);
    EXPECT_EQ(model.InsertInk(segment, {500000.1239, 5538630.7027, 10.002}), line);
    EXPECT_EQ(model.InsertInk(segment, {500001, 5538630, 10}), line);
    const auto drawn = dp_ShowPolyline(model.scene(), line);
    ASSERT_EQ(drawn.size(), 3u);
    EXPECT_EQ(drawn[0], (Point{500000.1234, 5538630.7027, 10}));
    model.RestartInk();
    EXPECT_NE(model.InsertInk(segment, {500001, 5538630, 10}), line);
}

TEST_F(Drawing, AStraightArcIsALineAlsoTowardsNorth)
{
    // The azimuths 359.9999 and 0.0001 are practically the same direction.
    const Key north = model.InsertCurveArc(model.ModelKey(), {0, 0, 0}, {-0.0001, 100, 0}, {0, 200, 0});
    EXPECT_EQ(model.scene().type(north), Type::Polyline);
    const Key bent = model.InsertCurveArc(model.ModelKey(), {0, 0, 0}, {10, 100, 0}, {0, 200, 0});
    EXPECT_TRUE(dp_ShowCircularArc(model.scene(), bent));
}

TEST_F(Drawing, ArcsRunTheWayThatWasAskedFor)
{
    // A quarter circle about the origin from north to east, or the other three quarters.
    const PntXYZ shortWay = middleOfArc({0, 10, 2}, {0, 0, 0}, {10, 0, 4}, false);
    const PntXYZ longWay = middleOfArc({0, 10, 2}, {0, 0, 0}, {10, 0, 4}, true);
    EXPECT_NEAR(azm({0, 0}, shortWay), 45, 1e-9);
    EXPECT_NEAR(azm({0, 0}, longWay), 225, 1e-9);
    EXPECT_NEAR(shortWay.z, 3, 1e-12);

    EXPECT_FALSE(NDCModel::IsArcCounterClockwise({0, 0}, {2, 0}, {1, 1}));
    EXPECT_TRUE(NDCModel::IsArcCounterClockwise({0, 0}, {2, 0}, {1, -1}));
    bool isCounterClockwise = true;
    model.InsertFigureArc(model.ModelKey(), {0, 10, 0}, {0, 0, 0}, {10, 0, 0}, false, &isCounterClockwise);
    EXPECT_FALSE(isCounterClockwise);
}

TEST(Runs, AHalfCircleRunsOnTheSideWhereItIsStaked)
{
    for (const double azimuth : {0., 50., 130., 200., 310.})
        for (const double beyondHalf : {-1e-5, 0., 1e-5})
            for (const bool isLongWay : {false, true}) {
                SCOPED_TRACE(testing::Message() << azimuth << ", " << beyondHalf << ", " << isLongWay);
                const PntXYZ centre{500, 800, 0}, start = traversed(centre, azimuth, 20);
                const PntXYZ end = traversed(centre, azimuth + 180 + beyondHalf, 20);
                StationCalc arc;
                ASSERT_TRUE(arc.stacalc_initWithPnts(
                    {.kind = StationSegment::Arc, .start = start, .middle = centre, .end = end, .longArc = isLongWay}));
                const auto staked = arc.stacalc_xy(arc.stacalc_getTotallen() / 2, 0);
                EXPECT_LT(dist(middleOfArc(start, centre, end, isLongWay), staked.value()), 0.001);
            }
}

TEST_F(Drawing, ASmoothRunPassesThroughEveryPoint)
{
    const std::vector<PntXYZ> run{{0, 0, 0}, {10, 5, 1}, {20, 0, 2}, {30, 5, 3}};
    const auto vertices = smoothVertices(run, nullptr, nullptr, 10);
    ASSERT_EQ(vertices.size(), 31u);
    for (std::size_t i = 0; i < run.size(); ++i) {
        EXPECT_DOUBLE_EQ(vertices[i * 10].x, run[i].x);
        EXPECT_DOUBLE_EQ(vertices[i * 10].y, run[i].y);
    }
    // The published formula for the middle of a Catmull-Rom span: (-P0 + 9 P1 + 9 P2 - P3) / 16.
    EXPECT_NEAR(vertices[15].y, (-0 + 9 * 5 + 9 * 0 - 5) / 16.0, 1e-12);
}

TEST(Runs, ChordsStayBesideTheirArcAndHaveItsArea)
{
    for (const double radius : {0.3, 2., 8., 50., 250., 3000.})
        for (const double turn : {0.01, 0.8, 2.5, 5.}) {
            SCOPED_TRACE(testing::Message() << radius << ", " << turn);
            const auto at = [&](double share) {
                return PntXYZ{radius * std::cos(share * turn), radius * std::sin(share * turn), 10 + share};
            };
            const std::vector<PntXYZ> line = arcVerticesThrough(at(0), at(0.3), at(1));
            double area = 0;
            for (std::size_t i = 1; i < line.size(); ++i) {
                const PntXYZ &from = line[i - 1], &to = line[i];
                EXPECT_NEAR(std::hypot(from.x, from.y), radius, 0.003);
                EXPECT_NEAR(std::hypot(from.x + to.x, from.y + to.y) / 2, radius, 0.002);
                EXPECT_GE(to.z, from.z);
                area += (from.x * to.y - from.y * to.x) / 2;
            }
            const double single = line.size() == 3 ? 0.002 * radius * turn : 0; // the area that a single chord cuts off
            EXPECT_NEAR(area, radius * radius * turn / 2, 1e-6 + single);
            EXPECT_LT(line.size(), 2 + 2 * std::sqrt(radius * turn * turn / 0.016 + 1000));
        }
}

TEST_F(Drawing, BreakLinesGoToTheirReceiverInsteadOfTheScene)
{
    std::vector<std::pair<double, bool>> seen;
    model.CaptureBreakLines([&](const PntXYZ &p, bool starts) { seen.push_back({p.x, starts}); });
    EXPECT_EQ(model.InsertLine(model.ModelKey(), {1, 0, 0}, {2, 0, 0}), 0u);
    model.InsertFigureArcThrough(model.ModelKey(), {0, 0, 0}, {0.0001, 0.0001, 0}, {0.0002, 0, 0});
    model.InsertFigureArcThrough(model.ModelKey(), {0, 0, 0}, {5, 5, 0}, {10, 0, 0});
    ASSERT_GT(seen.size(), 2u + 2u);
    EXPECT_TRUE(seen[0].second && !seen[1].second && seen[2].second && !seen[3].second);
    EXPECT_EQ(seen.back().first, 10);
    model.CaptureBreakLines(nullptr);
    EXPECT_TRUE(model.scene().items(model.ModelKey()).empty());
}

TEST_F(Drawing, AMarkStaysUntilItsOwnSketchGoes)
{
    const Key figure = model.OpenSketch("figure"), record = model.OpenSketch("record");
    for (const Key sketch : {figure, record})
        EXPECT_TRUE(model.MarkPosition(sketch, {1, 2}, Mark::GrowingEnd, "1042", "Start"));
    EXPECT_FALSE(model.MarkPosition(figure, {}, Mark::Start));
    model.DeleteSketch("record");
    model.ClearMarkers(-1);
    EXPECT_EQ(itemsBelow(model.scene(), figure).size(), 3u);
}

TEST_F(Drawing, MarkersLiveInTheirCategory)
{
    Pnt point(1, 2, 3);
    point.name = "1042";
    model.InsertPointMarker(point, 521, 0, true, "Start");
    model.InsertPointMarker(Pnt(4, 5), 1443, 1, true);
    model.InsertPointMarker(point, 521, 14);
    EXPECT_EQ(itemsBelow(model.scene(), markers(0)).size(), 3u);
    EXPECT_EQ(itemsBelow(model.scene(), markers(1)).size(), 1u) << "no name, no label";
    model.ClearMarkers(14);
    EXPECT_EQ(itemsBelow(model.scene(), markers(0)).size(), 3u);
    model.ClearMarkers(0);
    EXPECT_EQ(itemsBelow(model.scene(), markers(0)).size(), 0u);
    model.ClearMarkers(-1);
    EXPECT_EQ(markers(1), 0u);
}

TEST_F(Drawing, ConstructionLinesAreClearedByGroup)
{
    model.InsertConstructionLine({0, 0}, {1, 1}, 5, 8, 83);
    model.InsertConstructionLine({0, 0}, {1, 1}, 5, 1);
    const Key lines = model.scene().find(model.WorkareaKey(), "constructionlines");
    model.ClearConstructionLines(83);
    EXPECT_EQ(itemsBelow(model.scene(), lines).size(), 1u);
    model.ClearConstructionLines(0);
    EXPECT_EQ(itemsBelow(model.scene(), lines).size(), 0u);
}

TEST_F(Drawing, SketchesBelongToTheirName)
{
    const Key staking = model.OpenSketch("staking");
    EXPECT_EQ(model.InsertStakeFace(staking, {0, 0, 0}, 0, {}), 0u);
    EXPECT_EQ(model.InsertSketchLine(0, {0, 0}, {1, 1}, {}), 0u);
    EXPECT_EQ(model.InsertSketchLine(staking, {0, 0}, PntXYZ{}, {}), 0u);
    EXPECT_TRUE(model.scene().children(staking).empty());

    model.InsertSketchMarker(staking, {0, 0}, 5, "(*)", 4, 1, 7);
    EXPECT_EQ(itemsBelow(model.scene(), staking).size(), 2u);
    const Key straight = model.InsertLineWithArrows(staking, {0, 0}, {10, 0}, {5, 0}, {.hasArrow = true});
    EXPECT_EQ(model.scene().type(model.scene().items(straight)[0]), Type::Polyline);
    EXPECT_EQ(model.scene().attributes(straight).arrow, Arrow::AtEnd);
    const Key arc = model.InsertLineWithArrows(staking, {0, 0}, {10, 0}, {5, 1}, {});
    EXPECT_EQ(model.scene().type(model.scene().items(arc)[0]), Type::Arc);

    EXPECT_EQ(model.OpenSketch("staking"), staking);
    EXPECT_EQ(itemsBelow(model.scene(), staking).size(), 0u);
    model.DeleteSketch("no such sketch");
    model.DeleteSketch("staking");
    EXPECT_EQ(sketch("staking"), 0u);
}

TEST(UpdateLock, OnlyTheOutermostRedrawsAndOnlyOnce)
{
    MapRedrawSwitch redraw;
    int drawn = 0;
    redraw.redraw = [&] { ++drawn; };
    {
        NDCUpdateLock closed(redraw);
    }
    EXPECT_EQ(drawn, 0) << "no project is open";
    redraw.set(true);
    {
        NDCUpdateLock outer(redraw);
        EXPECT_FALSE(redraw.isOn());
        {
            NDCUpdateLock inner(redraw);
        }
        EXPECT_EQ(drawn, 0);
    }
    EXPECT_EQ(drawn, 1);
    {
        NDCUpdateLock cancelled(redraw);
        cancelled.cancel();
    }
    EXPECT_EQ(drawn, 1);
    EXPECT_TRUE(redraw.isOn());
}
