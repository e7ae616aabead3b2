#include "foundation/geometry/arcs.h"
#include "foundation/geometry/figurearea.h"

#include <gtest/gtest.h>
#include <numbers>

constexpr double pi = std::numbers::pi;

TEST(Arcs, TurnAndLength)
{
    const PntXYZ centre{0, 0}, north{0, 10}, east{10, 0}, south{0, -10};
    EXPECT_EQ(crvdir(north, centre, east), 1);
    EXPECT_EQ(crvdir(east, centre, north), -1);
    EXPECT_EQ(crvdir(north, centre, south), 0);
    EXPECT_EQ(crvdir(centre, centre, south), 0);
    EXPECT_NEAR(arc_len(north, centre, east), 15.70796326795, 1e-9);
    EXPECT_NEAR(arc_longLen(north, centre, east), -47.12388980385, 1e-9);
    EXPECT_NEAR(arc_len(north, centre, east, 2.0), 15.70796326795 / 2, 1e-9);
    EXPECT_EQ(arc_len(centre, centre, east), 0);

    EXPECT_EQ(arcTurn(north, centre, south, false)->direction, 1);
    EXPECT_EQ(arcTurn(north, centre, south, true)->direction, -1);
    EXPECT_EQ(arcTurn(north, centre, south, false, -1)->direction, -1);
    EXPECT_DOUBLE_EQ(arcTurn(north, centre, north, true)->sweep, 360);
}

TEST(Arcs, ThroughThreePoints)
{
    const struct {
        const char *name;
        PntXYZ pc, poc, pt, centre;
        double radius, length;
        int direction;
        bool large;
    } rows[] = {
        {"short", {0, 0}, {-0.5, 1}, {0, 2}, {0.75, 1}, 1.25, 2.5 * std::asin(0.8), 1, false},
        {"long", {0, 0}, {2, 1}, {0, 2}, {0.75, 1}, 1.25, 2.5 * (pi - std::asin(0.8)), -1, true},
        {"half, clockwise", {0, 0}, {-1, 1}, {0, 2}, {0, 1}, 1, pi, 1, false},
        {"half, counter-clockwise", {0, 0}, {1, 1}, {0, 2}, {0, 1}, 1, pi, -1, true},
        {"full circle", {0, 0}, {2, 0}, {0, 0}, {1, 0}, 1, 2 * pi, 1, true},
        {"large coordinates", {5e5, 6e6}, {5e5 - 0.5, 6e6 + 1}, {5e5, 6e6 + 2}, {5e5 + 0.75, 6e6 + 1}, 1.25,
            2.5 * std::asin(0.8), 1, false},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ThreePointArc arc;
        ASSERT_FALSE(arc.tsc3ptc_calc3PntCurve(row.pc, row.poc, row.pt));
        const auto info = arc.c3ptc_getCurveInfo();
        EXPECT_NEAR(arc.centre().x, row.centre.x, 1e-8);
        EXPECT_NEAR(arc.centre().y, row.centre.y, 1e-8);
        EXPECT_NEAR(info->radius, row.radius, 1e-8);
        EXPECT_NEAR(info->length, row.length, 1e-8);
        EXPECT_EQ(info->direction, row.direction);
        EXPECT_EQ(info->largeArc, row.large);
        const auto again = arcTurn(row.pc, arc.centre(), row.pt, info->largeArc);
        EXPECT_EQ(again->direction == row.direction || again->sweep == 360, true)
            << "the centre and the flag tell the arc";
    }
}

TEST(Arcs, RefusesPointsWithoutACircle)
{
    ThreePointArc arc;
    const auto inLine = arc.tsc3ptc_calc3PntCurve({0, 0}, {1, 0.0005}, {2, 0});
    ASSERT_TRUE(inLine);
    EXPECT_EQ(inLine->text, "3-Pt Arc\nPnts are colinear.");
    EXPECT_FALSE(arc.c3ptc_getCurveInfo());
    EXPECT_FALSE(isDefined(arc.centre().x));
    EXPECT_EQ(arc.tsc3ptc_calc3PntCurve({0, 0}, {0, 0.00004}, {2, 0})->text, "PC and POC\nARE SAME POINTS");
    EXPECT_EQ(arc.tsc3ptc_calc3PntCurve({0, 0}, {2, 0}, {2, 0})->text, "POC and PT\nARE SAME POINTS");
}

namespace {

/// Returns the result for a square with sides of 10, whose northern side may be an arc about a centre.
FigureArea::Result square(double centreNorthing, bool longArc, bool clockwise = true, double scale = 1)
{
    FigureArea figure(scale);
    const PntXYZ southWest{100, 0}, northWest{100, 10}, northEast{110, 10}, southEast{110, 0};
    const PntXYZ centre{105, centreNorthing};
    figure.cogoArea_init(southWest);
    if (clockwise) {
        EXPECT_EQ(figure.cogoArea_addLine(northWest), FigureArea::Open);
        isDefined(centreNorthing) ? figure.cogoArea_addArc(centre, northEast, longArc)
                                  : figure.cogoArea_addLine(northEast);
        figure.cogoArea_addLine(southEast);
    } else {
        figure.cogoArea_addLine(southEast);
        figure.cogoArea_addLine(northEast);
        isDefined(centreNorthing) ? figure.cogoArea_addArc(centre, northWest, longArc)
                                  : figure.cogoArea_addLine(northWest);
    }
    EXPECT_EQ(figure.cogoArea_addLine(southWest), FigureArea::Closed);
    return figure.area_closeArea();
}

} // namespace

TEST(Areas, OfFiguresWithArcs)
{
    const double r2 = 50, smallSegment = r2 / 2 * (pi / 2 - 1), largeSegment = r2 / 2 * (3 * pi / 2 + 1);
    const double quarter = std::sqrt(r2) * pi / 2;
    const struct {
        const char *name;
        double centre;
        bool longArc;
        double area, perimeter;
    } rows[] = {
        {"straight", undefined, false, 100, 40},
        {"bulging", 5, false, 100 + smallSegment, 30 + quarter},
        {"a lobe of more than a half circle", 15, true, 100 + largeSegment, 30 + 3 * quarter},
        {"hollow", 15, false, 100 - smallSegment, 30 + quarter},
    };
    for (const auto &row : rows) {
        for (const bool clockwise : {true, false}) {
            SCOPED_TRACE(row.name);
            const auto result = square(row.centre, row.longArc, clockwise);
            EXPECT_NEAR(result.area, row.area, 1e-9);
            EXPECT_NEAR(result.perimeter, row.perimeter, 1e-9);
            EXPECT_NEAR(result.centroidEasting, 105, 1e-9);
            EXPECT_EQ(result.clockwise, clockwise);
        }
    }
    EXPECT_NEAR(square(undefined, false, true, 2.0).area, 25, 1e-9) << "on the ground";
}

TEST(Areas, OfAHalfDiscWestOfTheOrigin)
{
    FigureArea figure;
    figure.cogoArea_init({-20, 0});
    EXPECT_EQ(figure.cogoArea_addArc({-20, 0}, {-20, 10}, false), FigureArea::Refused);
    figure.cogoArea_add3ptArc({-25, 5}, {-20, 10});
    const auto result = figure.area_closeArea();
    EXPECT_NEAR(result.area, pi * 25 / 2, 1e-9);
    EXPECT_NEAR(result.perimeter, 10 + 5 * pi, 1e-9);
    EXPECT_NEAR(result.centroidEasting, -20 - 4 * 5 / (3 * pi), 1e-9);

    figure.cogoArea_init({0, 0});
    figure.cogoArea_add3ptArc({0, 5}, {0, 10}); // the three points are on a line, so this is a straight edge
    figure.cogoArea_addLine({10, 10});
    EXPECT_NEAR(figure.area_closeArea().area, 50, 1e-9);
}
