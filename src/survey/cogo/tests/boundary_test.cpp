#include "document/parcelsqm.h"
#include "exchange/backgrounds/designlayer.h"
#include "foundation/geometry/longway.h"
#include "project/tests/openproject.h"
#include "survey/cogo/boundary/areafigure.h"
#include "survey/cogo/boundary/areapartition.h"
#include "survey/cogo/boundary/linepartition.h"
#include "survey/cogo/boundary/offsetfigure.h"
#include "survey/cogo/boundary/parcelboundary.h"
#include "survey/cogo/boundary/pathstations.h"
#include "survey/cogo/boundary/pattern.h"
#include "survey/cogo/boundary/plotaround.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/boundary/side.h"
#include "survey/cogo/boundary/tappedarcs.h"

#include <csignal>
#include <sys/resource.h>

namespace {

constexpr double farEast = 32500000, pi = std::numbers::pi;

struct Corner {
    double east, north;
    int kind = Straight;
};
Path pathOf(const std::vector<Corner> &corners)
{
    Path path;
    for (const auto &[east, north, kind] : corners)
        path.vertices.push_back({Pnt(farEast + east, north), kind});
    return path;
}
const Path lot = pathOf({{0, 0}, {0, 60}, {80, 60}, {80, 40, ShortArc}, {100, 40}, {100, 0}, {0, 0}});
const Path rectangle = pathOf({{0, 0}, {0, 60}, {100, 60}, {100, 0}});

void expectAt(const PntXYZ &place, double east, double north)
{
    EXPECT_NEAR(place.x - farEast, east, 0.0001);
    EXPECT_NEAR(place.y, north, 0.0001);
}
void expectPath(const Path &path, const std::vector<Corner> &corners)
{
    ASSERT_EQ(path.vertices.size(), corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) {
        SCOPED_TRACE(i);
        expectAt(path.vertices[i].point, corners[i].east, corners[i].north);
        EXPECT_EQ(path.vertices[i].kind, corners[i].kind);
    }
}

TEST(ClosedLine, EnclosesWhatItsArcsTakeIn)
{
    // The corner at 100, 60 is cut off by a quarter of a circle around 80, 40.
    const struct {
        double east, north;
        bool isInside;
    } rows[]
        = {{50, 30, true}, {94, 54, true}, {95, 55, false}, {50, 61, false}, {-1, 30, false}, {50, 60 - 1e-6, true}};
    for (const auto &row : rows)
        for (const Path &path : {lot, lot.reversed()})
            EXPECT_EQ(encloses(path, PntXYZ{farEast + row.east, row.north}), row.isInside) << row.east;
}

TEST(ClosedLine, IsARectangleOnlyWithRightAngles)
{
    EXPECT_TRUE(isRectangle(pathOf({{0, 0}, {30, 40}, {-10, 70}, {-40, 30}, {0, 0}})));
    EXPECT_FALSE(isRectangle(pathOf({{0, 0}, {10, 30}, {40, 30}, {50, 0}, {0, 0}}))) << "the diagonals are equal";
    EXPECT_FALSE(isRectangle(pathOf({{0, 0}, {10, 30}, {60, 30}, {50, 0}, {0, 0}}))) << "the sides are";
    EXPECT_FALSE(isRectangle(pathOf({{0, 0}, {0, 60}, {30, 60}, {0, 0}})));
}

TEST(ClosedLine, IsMeantByATapNearerToItsMiddleThanToASide)
{
    const Path angle = pathOf({{0, 0}, {0, 60}, {20, 60}, {20, 20}, {60, 20}, {60, 0}, {0, 0}});
    const struct {
        const Path &line;
        double east, north;
        std::optional<double> depth;
    } rows[] = {{lot, 50, 30, 30}, {lot, 50, 16, 16}, {lot, 50, 14, {}}, {lot, 50, 46, {}}, {lot, 50, -5, {}},
        {lot, 5, 30, {}}, {angle, 10, 40, 10}, {angle, 4, 40, {}}, {angle, 14, 40, 6}, {angle, 50, 16, {}}};
    for (const auto &[line, east, north, depth] : rows) {
        SCOPED_TRACE(testing::Message() << east << ' ' << north);
        const auto found = depthAmid(line, PntXYZ{farEast + east, north});
        ASSERT_EQ(found.has_value(), depth.has_value());
        EXPECT_NEAR(found.value_or(0), depth.value_or(0), 1e-6);
    }
}

struct Stored : testing::Test, OpenProject {
    const figure_rec &add(const Path &path)
    {
        QStringList stored;
        EXPECT_FALSE(storeLines(project, coding, {path}, {.isFinished = true}, stored));
        return *coding.figures().figures().back();
    }
    std::optional<Failure> divide(FigureVertex start, PartitionBy method, double value)
    {
        const Side side = *sideAt(*start.figure, start.index);
        QStringList stored;
        return StorePartition(project, coding, start, *partitionPoints(side, method, value, 1), stored);
    }
    Path firstLine() { return Path::of(*coding.figures().figures().front()); }
};

} // namespace

TEST(PlotAround, IsMadeOfTheLinesThatMeetAtItsCorners)
{
    // Two plots in an estate, whose outline two lines make: a fence with an arc parts them, and in the west one stand a
    // house, which a path joins to the outline, a lonely wall, and a side that was drawn twice.
    const std::vector<Path> lines{pathOf({{0, 0}, {0, 50}, {40, 50}, {100, 50}}),
        pathOf({{100, 50}, {100, 0}, {40, 0}, {0, 0}}), pathOf({{40, 50}, {40, 35}, {30, 25, ArcThrough}, {40, 15}}),
        pathOf({{40.0004, 15}, {40, 0}}), pathOf({{10, 10}, {10, 20}, {20, 20}, {20, 10}, {10, 10}}),
        pathOf({{0, 0}, {10, 10}}), pathOf({{25, 5}, {25, 45}}), pathOf({{0, 50}, {0, 0}})};
    const double halfCircle = pi * 100 / 2;
    const struct {
        double east, north, area;
    } rows[] = {{5, 30, 2000 - halfCircle}, {28, 45, 2000 - halfCircle}, {35, 25, 3000 + halfCircle},
        {90, 5, 3000 + halfCircle}, {15, 15, 100}, {-5, 20, 0}, {50, 51, 0}};
    for (const auto &[east, north, area] : rows) {
        SCOPED_TRACE(testing::Message() << east << ", " << north);
        const Path plot = plotAround({farEast + east, north}, lines);
        EXPECT_NEAR(plot.isEmpty() ? 0 : plot.area().area, area, 0.05);
        EXPECT_TRUE(plot.isEmpty() || plot.isClosed());
    }
    EXPECT_TRUE(plotAround({farEast + 90, 5}, std::span(lines).first(1)).isEmpty()) << "a gap";
}

TEST(Area, CornersWithAnArcBetweenThemCutItShort)
{
    const Path corners = pathOf({{0, 0}, {0, 60}, {80.02, 60}, {100, 40}, {100, 0}});
    const Path dShape = pathOf({{80, 60}, {80, 40, ShortArc}, {100, 40}, {80, 60}});
    const struct {
        const char *what;
        Path outline, line;
        bool isShort;
    } rows[] = {{"its corners", corners, lot, true}, {"the other way round", corners.reversed(), lot, true},
        {"the arc between the last and the first", beginningAt(corners, 3), lot, true},
        {"the line itself", lot, lot, false}, {"without its arc", rectangle, lot, false},
        {"a straight is drawn there, too", corners, dShape, false}};
    for (const auto &row : rows)
        EXPECT_EQ(cutsArcShort(row.outline, row.line), row.isShort) << row.what;
}

TEST(Area, IsOnTheGroundAndFollowsLongArcs)
{
    EXPECT_NEAR(lot.area(1).area, 5914.159, 0.001);
    EXPECT_NEAR(lot.area(1).perimeter, 311.416, 0.001);
    EXPECT_NEAR(lot.area(0.9996).area, 5918.893, 0.001);
    EXPECT_NEAR(lot.area(0.9996).perimeter, 311.541, 0.001);
    EXPECT_NEAR(pathOf({{0, 0}, {0, 10}, {0, 0, LongArc}, {-10, 0}}).area(1).area, 235.619, 0.001);
    EXPECT_NEAR(pathOf({{-10, 0}, {0, 10, ArcThrough}, {10, 0}}).area(1).area, 50 * pi, 0.001);
    EXPECT_NEAR(pathOf({{0, 0}, {3, 4}}).area(1).perimeter, 10, 1e-9);
    EXPECT_FALSE(isDefined(pathOf({{0, 0}, {0, 0, ShortArc}, {3, 4}}).area(1).area));
}

TEST(Area, ATappedHalfCircleLiesOutsideUnlessALineTellsOtherwise)
{
    const auto settled = [](const std::vector<Corner> &taps, const std::vector<Path> &lines) {
        AreaFigure figure;
        for (const auto &[east, north, kind] : taps)
            figure.AddToFigure(Pnt(farEast + east, north), kind);
        return settleTappedArcs(
            figure.path(),
            [&](const auto &tell) {
                for (const Path &line : lines)
                    tell(line);
            },
            1);
    };
    constexpr double larger = 400 + 50 * pi, smaller = 400 - 50 * pi;
    const Path inwards = pathOf({{0, 20}, {10, 20, LongArc}, {20, 20}});
    for (const double rounding : {-0.001, 0.0, 0.001}) {
        SCOPED_TRACE(rounding);
        const std::vector<Corner> walks[] = {{{0, 20}, {10, 20 + rounding, ShortArc}, {20, 20}, {20, 0}, {0, 0}},
            {{20, 20}, {10, 20 + rounding, ShortArc}, {0, 20}, {0, 0}, {20, 0}}};
        for (const std::vector<Corner> &walk : walks) {
            const SettledOutline outline = settled(walk, {});
            EXPECT_NEAR(outline.path.area().area, larger, 0.05);
            EXPECT_NEAR(outline.otherArea, smaller, 0.05);
            for (const Path &line : {inwards, inwards.reversed()}) {
                const SettledOutline along = settled(walk, {lot, line});
                EXPECT_NEAR(along.path.area().area, smaller, 0.05);
                EXPECT_FALSE(isDefined(along.otherArea));
            }
        }
    }
    // The long way round a turning place.
    const Path street = pathOf({{-6, 8}, {0, 0, LongArc}, {6, 8}});
    const std::vector<Corner> taps{{-6, 8}, {0, 0, ShortArc}, {6, 8}, {6, 40}, {-6, 40}};
    const double mouth = 2 * std::asin(0.6), segment = 100 * pi - 50 * (mouth - std::sin(mouth));
    EXPECT_NEAR(settled(taps, {street}).path.area().area, 12 * 32 + segment, 1e-6);
    EXPECT_NEAR(settled(taps, {}).path.area().area, 12 * 32 - 50 * (mouth - std::sin(mouth)), 1e-6);
}

TEST(Area, SegmentsJoinTheEndOfTheFigure)
{
    AreaFigure figure;
    figure.AddToFigure(pathOf({{0, 10}, {0, 0}}));
    figure.ReverseLastSegment();
    figure.AddToFigure(pathOf({{10, 10}, {5, 10, LongArc}, {0, 10}})); // a half circle, against the figure's sense
    EXPECT_TRUE(figure.isOpen()) << "its area is not that of the lot";
    figure.AddToFigure(pathOf({{10, 10}, {10, 0}}));
    figure.AddToFigure(pathOf({{0, 0}, {10, 0}}));
    EXPECT_FALSE(figure.isOpen());
    figure.RemoveLastSegment();
    EXPECT_TRUE(figure.isOpen());
    EXPECT_NEAR(figure.path().area(1).area, 100 + 12.5 * pi, 1e-6);
    EXPECT_FALSE(figure.CanReverse());
    figure.RemoveLastSegment();
    figure.RemoveLastSegment();
    expectPath(figure.path(), {{0, 0}, {0, 10}});
    figure.AddToFigure(Pnt(PntXYZ{10, 10}));
    EXPECT_FALSE(figure.isOpen()) << "points are joined by straights, the last one to the first";
    figure.RemoveLastSegment();
    figure.RemoveLastSegment();
    EXPECT_FALSE(figure.HasEntries()) << "a tap on a line took both its ends";
}

TEST(Area, LinesCloseTheOutlineInAnyOrderAndDirection)
{
    // Shapely gives these areas, with 4000 chords for each arc.
    const struct {
        const char *name;
        std::array<Path, 4> sides;
        double area;
    } rows[] = {
        {"plot",
            {pathOf({{0, 0}, {14, 0}}), pathOf({{14, 0}, {15, 30}}), pathOf({{15, 30}, {0, 31}}),
                pathOf({{0, 31}, {0, 0}})},
            442.5},
        {"rounded",
            {pathOf({{0, 0}, {14, 0}}), pathOf({{14, 0}, {6, 15, ShortArc}, {14, 30}}),
                pathOf({{14, 30}, {7, 26, ArcThrough}, {0, 30}}), pathOf({{0, 30}, {0, 0}})},
            572.694},
    };
    for (const auto &row : rows) {
        std::array<int, 4> order{0, 1, 2, 3};
        do {
            for (int turned = 0; turned < 16; ++turned) {
                SCOPED_TRACE(testing::Message() << row.name << ' ' << testing::PrintToString(order) << ' ' << turned);
                AreaFigure figure;
                for (const int side : order) {
                    EXPECT_TRUE(!figure.HasEntries() || figure.isOpen());
                    EXPECT_FALSE(figure.contains(row.sides[side]));
                    figure.AddToFigure(turned >> side & 1 ? row.sides[side].reversed() : row.sides[side]);
                    EXPECT_TRUE(figure.contains(row.sides[side]));
                }
                EXPECT_FALSE(figure.isOpen());
                ASSERT_NEAR(figure.path().area(1).area, row.area, 0.001);
            }
        } while (std::ranges::next_permutation(order).found);
    }
}

TEST(Area, TheEdgesOfAPathAreTappedInAnyOrderAndMayHaveGaps)
{
    // Shapely gives these areas, with straights in the place of what is missing.
    const struct {
        const char *name;
        std::vector<Path> sides;
        double area;
    } rows[] = {
        {"straight",
            {pathOf({{0, 0}, {30, 0}}), pathOf({{39, 0}, {70, 0}}), pathOf({{0, 2}, {30, 2}}),
                pathOf({{33, 2}, {70, 2}})},
            140},
        {"round a corner",
            {pathOf({{0, 0}, {20, 0}}), pathOf({{25, 0}, {40, 0}}), pathOf({{70, 50}, {50, 5}}),
                pathOf({{0, 2}, {20, 2}}), pathOf({{40, 2}, {25, 2}}), pathOf({{48, 5}, {68, 50}})},
            183},
    };
    for (const auto &[name, sides, area] : rows) {
        std::vector<std::size_t> order(sides.size());
        std::iota(order.begin(), order.end(), 0);
        do {
            SCOPED_TRACE(testing::Message() << name << ' ' << testing::PrintToString(order));
            AreaFigure figure;
            for (const std::size_t side : order)
                figure.AddToFigure(sides[side]);
            EXPECT_TRUE(figure.isOpen());
            EXPECT_FALSE(crossesItself(withOpenEdge(figure.path())));
            ASSERT_NEAR(figure.path().area(1).area, area, 0.001);
        } while (std::ranges::next_permutation(order).found);
    }
}

TEST(Area, AmongPointsTheOutlineGoesOnAlongASide)
{
    AreaFigure figure;
    EXPECT_FALSE(figure.GoOnAlong(pathOf({{0, 0}, {10, 0}}))) << "nothing is begun";
    figure.AddToFigure(Pnt(PntXYZ{farEast + 10, 0}));
    figure.AddToFigure(Pnt(PntXYZ{farEast, 0}));
    EXPECT_FALSE(figure.GoOnAlong(pathOf({{10, 10}, {20, 10}}))) << "it lies elsewhere";
    EXPECT_TRUE(figure.GoOnAlong(pathOf({{0, 10}, {0, 0}})));
    EXPECT_FALSE(figure.isOpen()) << "points close their outline by themselves";
    EXPECT_TRUE(figure.GoOnAlong(pathOf({{10, 10}, {5, 15, ArcThrough}, {0, 10}})));
    EXPECT_NEAR(figure.path().area(1).area, 100 + 12.5 * pi, 1e-9);
    figure.RemoveLastSegment();
    figure.RemoveLastSegment();
    expectPath(figure.path(), {{10, 0}, {0, 0}});
    figure.TakeWhole(pathOf({{0, 0}, {0, 10}, {10, 10}, {10, 0.2}}));
    EXPECT_FALSE(figure.isOpen()) << "it has no side there";
    EXPECT_FALSE(figure.missed());
    for (const double beyond : {0.02, -0.02}) { // the first side
        const Path deed = pathOf({{0, 0}, {0, 100}, {100, 100}, {100, 0}, {-beyond, 0.01}});
        figure.TakeWhole(deed);
        EXPECT_NEAR(figure.missed().value_or(Misclosure()).gap, std::hypot(0.02, 0.01), 1e-6);
        EXPECT_FALSE(crossesItself(withOpenEdge(figure.path())));
        EXPECT_NEAR(figure.path().area(1).area, 10000, 1e-6);
    }
    figure.RemoveLastSegment();
    EXPECT_FALSE(figure.HasEntries());
}

TEST(Area, ATurnedSideLeavesTheOutlineOpen)
{
    AreaFigure figure;
    for (const Path &side : {pathOf({{0, 0}, {0, 10}}), pathOf({{0, 10}, {10, 10}})})
        figure.AddToFigure(side);
    figure.ReverseLastSegment();
    expectPath(figure.path(), {{0, 0}, {10, 10}, {0, 10}});
    figure.AddToFigure(pathOf({{0, 10}, {0, 0}}));
    EXPECT_TRUE(figure.isOpen());
    EXPECT_TRUE(crossesItself(pathOf({{0, 0}, {10, 10}, {10, 0}, {0, 10}})));
    EXPECT_FALSE(crossesItself(rectangle));
}

TEST(AreaPartition, ByHinge)
{
    const Path sector = pathOf({{0, 0}, {0, 10}, {0, 0, ShortArc}, {10, 0}});
    const struct {
        const char *name;
        Path figure;
        Hinge hinge;
        double target, scale, east, north;
    } rows[] = {
        {"first", rectangle, Hinge::FirstPoint, 4000, 1, 100, 40},
        {"last", rectangle, Hinge::LastPoint, 4000, 1, 0, 40},
        {"beyond the corner", rectangle, Hinge::FirstPoint, 50000, 1, 100, -880},
        {"ground", rectangle, Hinge::FirstPoint, 16000, 0.5, 100, 40},
        {"past the half circle", sector, Hinge::FirstPoint, 75 * pi, 1, -10, 0},
        // At 100 / -10 the figure has this area too, inside out.
        {"nearest", pathOf({{0, 0}, {100, 0}, {100, -20}, {100, 60}}), Hinge::FirstPoint, 500, 1, 100, 10},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto cut = PartitionByHinge(row.figure, row.hinge, row.target, row.scale);
        ASSERT_TRUE(cut);
        expectAt(cut->first, row.east, row.north);
    }
    expectAt(PartitionByHinge(rectangle, Hinge::FirstPoint, 1500, 1).value().first, 50, 60);
    // Shapely: what is left of the plot has 1200.
    const Path plot = pathOf({{0, 0}, {5, 40}, {50, 45}, {62, 10}, {35, -10}});
    expectAt(PartitionByHinge(plot, Hinge::FirstPoint, 1200, 1).value().first, 53.2751, 35.4476);
    const Path notched = pathOf({{0, 0}, {0, 60}, {50, 10}, {100, 60}, {100, 0}});
    expectAt(PartitionByHinge(notched, Hinge::FirstPoint, 3000, 1).value().first, 100, 10);
    EXPECT_FALSE(PartitionByHinge(notched, Hinge::FirstPoint, 2000, 1)); // the cut would pass through the notch
    EXPECT_FALSE(PartitionByHinge(pathOf({{0, 0}, {0, 60}, {100, 0}, {50, 0}}), Hinge::FirstPoint, 4000, 1));
}

TEST(AreaPartition, ByDirection)
{
    const auto narrow = PartitionByDirection(pathOf({{0, 0}, {0, 100}, {5, 100}, {5, 0}}), 80, 200, 1);
    ASSERT_TRUE(narrow);
    expectAt(narrow->first, 0, 59.5592);
    expectAt(narrow->second, 5, 60.4408);

    // These sides meet at 50 / -50, where the figure has 2500. Beyond that they would cross.
    const Path wedge = pathOf({{10, -10}, {0, 0}, {100, 0}, {90, -10}});
    expectAt(PartitionByDirection(wedge, 90, 2400, 1).value().first, 40, -40);
    EXPECT_FALSE(PartitionByDirection(wedge, 90, 2600, 1));
    EXPECT_FALSE(PartitionByDirection(rectangle, 0, 3000, 1)) << "the closing edge is no side to cut";
    expectAt(PartitionByDirection(beginningAt(rectangle, 1), 0, 3000, 1).value().first, 50, 60);
    // Shapely: so much of the plot lies east of 55, where the cut has passed a corner at each end.
    const Path pentagon = pathOf({{5, 40}, {50, 45}, {62, 10}, {35, -10}, {0, 0}});
    expectAt(PartitionByDirection(pentagon, 0, 89.6064815, 1).value().first, 55, 30.4167);

    const Path plot = withOpenEdge(pathOf({{0, 0}, {100, 0}, {100, 80}, {0, 80}, {0, 0}})); // from a closed line
    expectAt(PartitionByDirection(plot, 0, 4000, 1).value().first, 50, 0);
    expectAt(PartitionByHinge(plot, Hinge::FirstPoint, 6000, 1).value().first, 50, 80);

    // The road's arc is the last side of the closed line, and cannot move.
    const Path atCurve = withOpenEdge(pathOf({{0, 0}, {0, 80}, {60, 80}, {60, 40, ShortArc}, {60, 0}, {0, 0}}));
    EXPECT_EQ(atCurve.vertices.size(), 5);
    const Path endingWithArc = withOpenEdge(pathOf({{60, 0}, {0, 0}, {0, 80}, {60, 80}, {60, 40, ShortArc}, {60, 0}}));
    for (const std::size_t side : movableSides(endingWithArc)) {
        const auto &corners = endingWithArc.vertices;
        EXPECT_GT(dist(corners[(side + corners.size() - 1) % corners.size()].point, corners[side].point), 1);
    }
    expectAt(PartitionByDirection(endingWithArc, 90, 2400 + 400 * pi, 1).value_or(AreaCut()).first, 0, 40);

    const Path rounded = pathOf({{0, 0}, {0, 60}, {80, 60}, {80, 40, ShortArc}, {100, 40}});
    const auto onArc = PartitionByDirection(rounded, 270, 800 + 200 * pi / 3 - 50 * std::sqrt(3), 1);
    ASSERT_TRUE(onArc);
    expectAt(onArc->first, 0, 50);
    expectAt(onArc->second, 80 + 10 * std::sqrt(3), 50);
}

TEST(AreaPartition, DividesAPlotInAnyDirection)
{
    const Path plot = pathOf({{0, 0}, {5, 40}, {50, 45}, {62, 10}, {35, -10}});
    const double whole = plot.area(1).area;
    for (const double azimuth : {0., 33., 60., 90., 121., 170., 359.})
        for (const double share : {0.03, 0.4, 0.5, 0.97}) {
            SCOPED_TRACE(testing::Message() << azimuth << ' ' << share);
            const auto found = divideInDirection(plot, 0, azimuth, share * whole, 1);
            ASSERT_TRUE(found);
            const PntXYZ from = found->cut.first, to = found->cut.second;
            EXPECT_NEAR(std::abs(std::remainder(azm(from, to) - azimuth, 180)), 0, 1e-6);
            const PntXYZ middle = middleOfPiece(plot, found->cut, 1);
            EXPECT_TRUE(crds_xyDefined(middle)) << "one side of the line through both new points has that area";
            EXPECT_NEAR(found->cut.area, share * whole, 1e-4);
        }
    const Path square = pathOf({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    const auto eastingOfCorner = [&](std::size_t awayFrom) {
        const auto found = divideInDirection(square, awayFrom, 45, 10, 1);
        return found ? middleOfPiece(square, found->cut, 1).x - square.vertices.front().point.x : undefined;
    };
    EXPECT_GT(eastingOfCorner(0), 7) << "away from the west side";
    EXPECT_LT(eastingOfCorner(2), 3);
    for (const Hinge hinge : {Hinge::FirstPoint, Hinge::LastPoint}) { // of two equal pieces
        const PntXYZ half = middleOfPiece(square, PartitionByHinge(square, hinge, 50, 1).value(), 1);
        const PntXYZ &kept = square.vertices[hinge == Hinge::FirstPoint ? 1 : 2].point,
                     &other = square.vertices[hinge == Hinge::FirstPoint ? 3 : 0].point;
        EXPECT_LT(std::hypot(half.x - kept.x, half.y - kept.y), std::hypot(half.x - other.x, half.y - other.y));
    }
}

TEST(AreaPartition, KeepsThePieceThatIsAskedForAndNoneBesideThePlot)
{
    // Of a triangle each corner can be kept with this area, by a cut across the other two sides.
    const Path triangle = pathOf({{0, 0}, {40, 5}, {15, 35}});
    for (const std::size_t side : {0, 1, 2}) {
        const PntXYZ kept = triangle.vertices[(side + 1) % 3].point;
        const auto found = divideInDirection(
            triangle, side, azm(triangle.vertices[(side + 2) % 3].point, triangle.vertices[side].point), 265, 1);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->side, side);
        const std::vector<PntXYZ> piece = pieceOf(triangle, found->cut, 1);
        EXPECT_EQ(piece.size(), 3u);
        EXPECT_TRUE(std::ranges::any_of(piece, [&](const PntXYZ &each) { return dist(each, kept) < 1e-6; }));
    }
    const Path corner = pathOf({{80, 80}, {130, 82}, {128, 100}, {105, 98}, {107, 122}, {78, 120}});
    const double whole = corner.area(1).area;
    int cuts = 0;
    for (const int azimuth : {24, 114, 160})
        for (const double share : {0.15, 0.85})
            for (std::size_t side = 0; side < 6; side += 2)
                if (const auto found = divideInDirection(corner, side, azimuth, share * whole, 1)) {
                    Path piece;
                    for (const PntXYZ &each : pieceOf(corner, found->cut, 1))
                        piece.vertices.push_back({Pnt(each)});
                    EXPECT_NEAR(piece.area(1).area, share * whole, 1e-3) << azimuth << ' ' << share << ' ' << side;
                    ++cuts;
                }
    EXPECT_EQ(cuts, 18);
    // Of two pieces that are nearly equal.
    const auto half = divideInDirection(corner, 0, 114, 0.502 * whole, 1);
    ASSERT_TRUE(half);
    Path piece;
    for (const PntXYZ &each : pieceOf(corner, half->cut, 1))
        piece.vertices.push_back({Pnt(each)});
    EXPECT_NEAR(piece.area(1).area, 0.502 * whole, 1e-3);
    for (const Hinge hinge : {Hinge::FirstPoint, Hinge::LastPoint})
        for (const double share : {0.3, 0.53, 0.7})
            for (std::size_t from = 0; from < 6; ++from) {
                const Path turned = beginningAt(corner, from);
                const auto cut = PartitionByHinge(turned, hinge, share * whole, 1);
                EXPECT_TRUE(!cut || !pieceOf(turned, *cut, 1).empty()) << "no land beside the plot";
            }
}

TEST(OffsetFigure, TheLotGrowsAndShrinks)
{
    EXPECT_NEAR(offsetFigure(lot, -2).path.area(1).area, 6552.133, 0.001);
    EXPECT_NEAR(offsetFigure(lot, 2).path.area(1).area, 5306.469, 0.001);
    EXPECT_EQ(offsetFigure(lot, 20).problem, OffsetFigure::ArcTooTight);
    EXPECT_EQ(offsetFigure(rectangle, 51).problem, OffsetFigure::SideTurnsRound);
    EXPECT_EQ(offsetFigure(pathOf({{1, 1}, {1, 1}}), 1).problem, OffsetFigure::NoLength);
    const Path sector = pathOf({{0, 0}, {0, 10}, {0, 0, ShortArc}, {10, 0}, {0, 0}});
    for (const double tooFar : {4.5, 6.0})
        EXPECT_EQ(offsetFigure(sector, tooFar).problem, OffsetFigure::SideTurnsRound);
}

TEST(OffsetFigure, SidesMeetWhereTheyCross)
{
    const double lens = std::sqrt(36 - 9), cut = std::sqrt(121 - 1), root = std::sqrt(0.5);
    const struct {
        const char *name;
        std::vector<Corner> line;
        double offset;
        std::vector<Corner> copy;
    } rows[] = {
        {"in line, a point twice", {{0, 0}, {0, 5}, {0, 5}, {0, 9}}, 1, {{1, 0}, {1, 5}, {1, 9}}},
        {"back on itself", {{0, 0}, {0, 5}, {0, 1}}, 1, {{1, 0}, {1, 5}, {0, 6, ArcThrough}, {-1, 5}, {-1, 1}}},
        {"round a cusp", {{-10, 10}, {-10, 0, ShortArc}, {0, 0}, {10, 0, ShortArc}, {10, 10}}, 1,
            {{-10, 9}, {-10, 0, ShortArc}, {-1, 0}, {0, -1, ArcThrough}, {1, 0}, {10, 0, ShortArc}, {10, 9}}},
        {"two arcs", {{0, -4}, {3, 0, ShortArc}, {0, 4}, {-3, 0, ShortArc}, {0, -4}}, -1,
            {{0, -lens}, {3, 0, ShortArc}, {0, lens}, {-3, 0, ShortArc}, {0, -lens}}},
        {"closed by a half circle", {{10, 0}, {-10, 0}, {0, 0, ShortArc}, {10, 0}}, -1,
            {{cut, -1}, {-cut, -1}, {0, 0, LongArc}, {cut, -1}}},
        {"through a point", {{-10, 0}, {0, 10, ArcThrough}, {10, 0}}, 2, {{-8, 0}, {0, 8, ArcThrough}, {8, 0}}},
        {"a circle", {{0, 0}, {0, 10, ArcThrough}, {0, 0}}, -1, {{0, -1}, {0, 11, ArcThrough}, {0, -1}}},
        {"smooth", {{0, 0}, {0, 10, SplineCurve}, {10, 10, SplineCurve}}, 1,
            {{1, 0}, {root, 10 - root, SplineCurve}, {10, 9, SplineCurve}}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        expectPath(offsetFigure(pathOf(row.line), row.offset).path, row.copy);
    }
}

/// As a wall that steps up, whose corners were measured one above the other.
TEST(OffsetFigure, AStepLiesOppositeThatOfTheLine)
{
    const struct {
        const char *name;
        std::vector<PntXYZ> line;
        std::vector<PntXYZ> copy; // 0.3 to the right
    } rows[] = {
        {"some millimetres apart", {{0, 0, 1}, {0, 5, 1}, {0.002, 4.997, 1.5}, {0.002, 9, 1.5}},
            {{0.3, 0, 1}, {0.3, 5, 1}, {0.302, 4.997, 1.5}, {0.302, 9, 1.5}}},
        {"plumb", {{0, 0, 1}, {0, 5, 1}, {0, 5, 1.5}, {0, 9, 1.5}},
            {{0.3, 0, 1}, {0.3, 5, 1}, {0.3, 5, 1.5}, {0.3, 9, 1.5}}},
        {"three corners in a bend", {{0, 0, 1}, {0, 5, 1}, {0.003, 5, 1.2}, {0.003, 5.004, 1.5}, {9, 5.004, 1.5}},
            {{0.3, 0, 1}, {0.3, 4.7, 1}, {0.303, 4.7, 1.2}, {0.303, 4.704, 1.5}, {9, 4.704, 1.5}}},
        {"at both ends", {{0.004, 0, 2}, {0, 0, 1}, {0, 5, 1}, {-0.004, 5, 2}},
            {{0.304, 0, 2}, {0.3, 0, 1}, {0.3, 5, 1}, {0.296, 5, 2}}},
        {"where a ring closes", {{0, 0, 1}, {0.003, 0, 1.5}, {0.003, 5, 1}, {5, 5, 1}, {5, 0, 1}, {0, 0, 1}},
            {{0.3, 0.3, 1}, {0.303, 0.3, 1.5}, {0.303, 4.7, 1}, {4.7, 4.7, 1}, {4.7, 0.3, 1}, {0.3, 0.3, 1}}},
        {"a corner measured twice", {{0, 0}, {0, 5}, {0.006, 4.99}, {0.006, 9}},
            {{0.3, 0}, {0.3, 5}, {0.306, 4.99}, {0.306, 9}}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Path line;
        for (const PntXYZ &place : row.line)
            line.vertices.push_back({Pnt(place)});
        const OffsetFigure copy = offsetFigure(line, 0.3);
        ASSERT_EQ(copy.path.vertices.size(), row.copy.size());
        for (std::size_t i = 0; i < row.copy.size(); ++i) {
            const Pnt &found = copy.path.vertices[i].point;
            EXPECT_TRUE(found.IsNear(row.copy[i], 0.0003)) << i << ": " << found.x << ' ' << found.y << ' ' << found.z;
        }
    }
}

TEST(OffsetFigure, ShortSidesOfACurveAChamferOrAPlateAreNoSteps)
{
    constexpr double radius = 2;
    for (const double side : {0.005, 0.02, 0.07}) {
        Path curve;
        for (double way = 0; way < 3; way += side)
            curve.vertices.push_back({Pnt(radius * std::sin(way / radius), radius * std::cos(way / radius), 10 + way)});
        // The last one is shorter, as where a drawing program has cut a curve.
        const double end = 3 + side / 10;
        curve.vertices.push_back({Pnt(radius * std::sin(end / radius), radius * std::cos(end / radius), 10 + end)});
        const Path copy = offsetFigure(curve, -1).path;
        ASSERT_EQ(copy.vertices.size(), curve.vertices.size());
        for (const PathVertex &vertex : copy.vertices)
            EXPECT_NEAR(std::hypot(vertex.point.x, vertex.point.y), radius + 1, 0.001) << side;
    }
    expectPath(offsetFigure(pathOf({{0, 0}, {0, 5}, {0.015, 5}, {0.015, 0}, {0, 0}}), -0.3).path,
        {{-0.3, -0.3}, {-0.3, 5.3}, {0.315, 5.3}, {0.315, -0.3}, {-0.3, -0.3}});
    // Its side grows by twice the offset times the tangent of 22.5 degrees.
    const Path copy = offsetFigure(pathOf({{0, 0}, {0, 5}, {0.01, 5.01}, {5, 5.01}}), -0.3).path;
    ASSERT_EQ(copy.vertices.size(), 4u);
    EXPECT_NEAR(
        dist(copy.vertices[1].point, copy.vertices[2].point), 0.01 * std::sqrt(2) + 0.6 * std::tan(pi / 8), 1e-6);
}

TEST(PathStations, AreGroundValuesWithinTheLine)
{
    const PathStations stations(lot, 1000, 0.5);
    const double middleOfArc = 1000 + 2 * (140 + 5 * pi), out = 25 * std::sqrt(0.5);
    expectAt(stations.PointAtStation(middleOfArc, -10).value(), 80 + out, 40 + out);
    const StationOffset found = stations.StationOffsetOfPoint({farEast + 80 + out, 40 + out}).value();
    EXPECT_NEAR(found.station, middleOfArc, 1e-5);
    EXPECT_NEAR(found.offset, -10, 1e-5);
    expectAt(stations.PointAtStation(1622.832).value(), 0, 0);
    EXPECT_FALSE(stations.PointAtStation(999));
    EXPECT_FALSE(stations.PointAtStation(1623));
    EXPECT_FALSE(stations.StationOffsetOfPoint({farEast - 5, -5}));
}

TEST(PathStations, GoOnBeyondAStraightEndOfAnOpenLine)
{
    // Eastwards, a corner, and an arc at the end
    const PathStations stations(pathOf({{0, 0}, {30, 40}, {30, 60}, {40, 60, ShortArc}, {40, 70}}), 100, 0.5);
    const StationOffset before = stations.StationOffsetOfPoint({farEast - 6 + 4, -8 - 3}).value();
    EXPECT_NEAR(before.station, 80, 1e-5);
    EXPECT_NEAR(before.offset, 10, 1e-5);
    EXPECT_NEAR(stations.beyondLine(before.station), -20, 1e-5);
    expectAt(stations.PointAtStation(80).value(), -6, -8);
    EXPECT_FALSE(isDefined(stations.PointAtStation(80)->z));
    EXPECT_EQ(stations.beyondLine(99.999), 0);
    EXPECT_FALSE(stations.StationOffsetOfPoint({farEast + 40, 36})) << "outside a corner";
    EXPECT_FALSE(stations.PointAtStation(stations.endStation() + 1)) << "beyond an arc";
    // Where a side lies square to the point, what runs on does not count, however near.
    const PathStations hook(pathOf({{0, 0}, {100, 0}, {100, 50}, {-50, 50}}), 0, 1);
    EXPECT_NEAR(hook.StationOffsetOfPoint({farEast - 20, 5})->offset, -45, 1e-5);
    // A few millimetres are beyond it, too, however far aside.
    const PathStations axis(pathOf({{0, 0}, {25, 0}}), 0, 1);
    for (const double along : {-0.02, -0.003, 25.003, 25.02}) {
        const StationOffset found = axis.StationOffsetOfPoint({farEast + along, 50}).value();
        EXPECT_NEAR(found.station, along, 1e-5);
        EXPECT_NEAR(found.offset, -50, 1e-5);
    }
}

TEST(ProjectLines, APlaceBesideALineRestsOnTheCornersOfItsSegment)
{
    Path line = pathOf({{0, 0}, {100, 0}, {105, 5, ArcThrough}, {100, 10}, {60, 6}, {50, 6}, {40, 6}, {30, 6}});
    for (std::size_t i = 0; i < line.vertices.size(); ++i)
        line.vertices[i].point.name = QChar(u'A' + int(i));
    const struct {
        const char *name;
        double east, north;
        const char *corners;
    } rows[] = {{"far from its corners, with others across", 50, 1, "AB"}, {"before a corner", 55, 5, "EF"},
        {"in a corner", 50, 5, "EFG"}, {"at the end", 29, 7, "GH"}, {"beside an arc", 106, 5, "BCD"}};
    for (const auto &row : rows)
        EXPECT_EQ(cornersBeside(line, {farEast + row.east, row.north}).join(QString()), row.corners) << row.name;
    const auto ofStation = [&line](double east, double north, double aside = 0) {
        return cornersOfPoint(line, {farEast + east, north}, {farEast + east, north + aside}, true).join(QString());
    };
    EXPECT_EQ(ofStation(55, 6), "ABCDEF") << "it counts from A";
    EXPECT_EQ(ofStation(60, 6), "E") << "an angle pole stands on its corner";
    EXPECT_EQ(ofStation(60, 6, 2), "ABCDEF");
    line.vertices.push_back(line.vertices.front()); // closed
    EXPECT_EQ(ofStation(50, 0), "AB");
    Path wall = pathOf({{0, 0}, {5, 0}, {4.997, -0.004}, {9, -0.004}});
    for (std::size_t i = 0; i < wall.vertices.size(); ++i)
        wall.vertices[i].point.name = QChar(u'A' + int(i));
    EXPECT_EQ(cornersBeside(wall, {farEast + 5, -0.3}).join(QString()), "ABCD") << "beside a step";
}

TEST(LinePartition, CountsItsPoints)
{
    using enum PartitionBy;
    const Side line = *sideAt(pathOf({{0, 0}, {0, 10}}), 0), arc = *sideAt(lot, 2);
    const struct {
        Side side;
        PartitionBy method;
        double value, scale;
        std::size_t count;
    } rows[] = {{line, Spacing, 0.1, 1, 99}, {line, Spacing, 2.5, 1, 3}, {line, Spacing, 2.5, 0.9996, 4},
        {line, Spacing, 3.3331, 1, 2}, {line, Spacing, 10, 1, 0}, {line, Spacing, -1, 1, 0}, {line, Parts, 3.7, 1, 2},
        {line, Parts, 1, 1, 0}, {line, Angle, 1, 1, 0}, {arc, Angle, 30, 0.5, 2}};
    for (const auto &row : rows)
        EXPECT_EQ(partitionPoints(row.side, row.method, row.value, row.scale).value().size(), row.count) << row.value;
    EXPECT_FALSE(partitionPoints(line, Spacing, 1e-9, 1));
}

TEST_F(Stored, ADividedLongArcBecomesShortOnesInTheSameFigure)
{
    const figure_rec &figure = add(pathOf({{0, 10}, {0, 0, LongArc}, {-10, 0}, {-20, 5, SplineCurve}}));
    const int id = figure.id;
    ASSERT_FALSE(divide(figure.first(), PartitionBy::Parts, 3));
    for (const bool isReopened : {false, true}) {
        if (isReopened)
            reopen();
        ASSERT_EQ(coding.figures().GetFigureCount(), 1);
        expectPath(firstLine(),
            {{0, 10}, {0, 0, ShortArc}, {10, 0}, {0, 0, ShortArc}, {0, -10}, {0, 0, ShortArc}, {-10, 0},
                {-20, 5, SplineCurve}});
        EXPECT_EQ(coding.figures().FindFigureById(id)->status, 1);
        EXPECT_EQ(project.points().GetCount(), 6);
    }
}

// "Take back the last point" would else offer the point that was measured before.
TEST_F(Stored, ANewLineIsTakenBackWhole)
{
    Pnt measured(farEast, 5);
    measured.name = "M";
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = measured, .origin = PointOrigin::typed()}));
    add(pathOf({{0, 0}, {0, 10}, {10, 10}, {0, 0}}));
    project.points().UndoLastPoint();
    EXPECT_EQ(coding.figures().GetFigureCount(), 0);
    EXPECT_EQ(project.points().lastStored(), "M");
    EXPECT_EQ(project.points().GetCount(), 1);
}

TEST_F(Stored, AFullDiskLeavesPointsAndFigureAsTheyWere)
{
    add(pathOf({{0, 0}, {0, 10}}));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    int failures = 0;
    for (rlim_t size = 1000;; size += size / 3, ++failures) {
        const rlimit limit{size, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        const auto failure = divide(coding.figures().figures().front()->first(), PartitionBy::Spacing, 0.1);
        setrlimit(RLIMIT_FSIZE, &before);
        if (!failure)
            break;
        for (const bool isReopened : {false, true}) {
            if (isReopened)
                reopen();
            ASSERT_EQ(project.points().GetCount(), 2);
            expectPath(firstLine(), {{0, 0}, {0, 10}});
        }
        ASSERT_LT(failures, 40) << failure->text.toStdString();
    }
    EXPECT_GT(failures, 0);
    reopen();
    EXPECT_EQ(project.points().GetCount(), 101);
    ASSERT_EQ(firstLine().vertices.size(), 101);
    expectAt(firstLine().vertices[99].point, 0, 9.9);
}

TEST_F(Stored, WorkGoesOnWithoutReopeningWhenTheDiskHasRoomAgain)
{
    add(pathOf({{0, 0}, {0, 10}}));
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const auto halve = [this] { return divide(coding.figures().figures().front()->first(), PartitionBy::Parts, 2); };
    for (const rlim_t size : {0, 100, 1000}) {
        const rlimit limit{size, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool hasFailed = halve().has_value();
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_TRUE(hasFailed) << size;
        EXPECT_FALSE(halve()) << size;
    }
    reopen();
    ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    EXPECT_EQ(project.points().GetCount(), 5);
    expectPath(firstLine(), {{0, 0}, {0, 1.25}, {0, 2.5}, {0, 5}, {0, 10}});
}

// Its centre does not tell on which side it lies once the coordinates are rounded.
TEST_F(Stored, AHalfCircleKeepsItsSide)
{
    std::vector<double> areas;
    for (int azimuth = 7; azimuth < 360; azimuth += 31) {
        const PntXYZ centre{farEast + azimuth * 100 / 3.0, 1 / 7.0};
        const auto onCircle = [&](double turn) { return Pnt(traversed(centre, azimuth + turn, 10)); };
        const int kind = isLongWay(onCircle(0), centre, onCircle(180), 1) ? LongArc : ShortArc;
        const Pnt tip(traversed(centre, azimuth - 90, 30));
        add({{{onCircle(0)}, {Pnt(centre), kind}, {onCircle(180)}, {tip}, {onCircle(0)}}});
        areas.push_back(50 * pi + 300);
        const figure_rec &sector = add({{{onCircle(0)}, {Pnt(centre), LongArc}, {onCircle(270)}}});
        ASSERT_FALSE(divide(sector.first(), PartitionBy::Angle, 180));
        areas.push_back(75 * pi + 50);
    }
    for (const int round : {0, 1, 2}) {
        if (round == 1)
            reopen();
        ASSERT_FALSE(round == 2 && project.Replay(ReplayMode::RecomputeAll));
        for (std::size_t i = 0; i < areas.size(); ++i)
            EXPECT_NEAR(Path::of(*coding.figures().figures().at(i)).area(1).area, areas[i], 0.01) << round << ' ' << i;
    }
}

TEST_F(Stored, AParcelIsClosedOnItsFirstPoint)
{
    const QByteArray halfCircle
        = "<Parcel name='1'><CoordGeom><Line><Start>0 0</Start><End>0 10</End></Line>"
          "<Line><Start>0 10</Start><End>10 10</End></Line><Curve rot='ccw'><Start>10 10</Start>"
          "<Center>10 5</Center><End>10 0</End></Curve><Line><Start>10 0</Start><End>0 0</End>"
          "</Line></CoordGeom></Parcel>";
    const QByteArray namesake
        = "<Parcel name='1'><CoordGeom><Line><Start>50 0</Start><End>50 10</End></Line></CoordGeom></Parcel>";
    std::ignore = DesignLayer(project, model, surveyor)
                      .bringIn(given("lots.xml",
                          "<LandXML><Units><Metric linearUnit='meter'/></Units><Parcels name='a'>" + namesake
                              + "</Parcels><Parcels name='b'>" + halfCircle + "</Parcels></LandXML>"));
    const ParcelQM *parcel = findParcel(project.design(), "1", {5, 0.2});
    ASSERT_TRUE(parcel);
    const figure_rec &figure = add(boundaryOf(*parcel).path);
    EXPECT_EQ(project.points().GetCount(), 6); // with the centre and the middle of the half circle
    EXPECT_NEAR(coding.figures().GetClosedArea(&figure).value().area, 100 + 12.5 * pi, 1e-6);
}

TEST(Pattern, IsReadWithOrWithoutItsHeader)
{
    const QByteArray head = "Point pattern version=1\nUnit in metres=1\n",
                     written = head + "1.000,2.000\n-0.500,30.000\n";
    for (const QByteArray &bytes : {written, QByteArray("1 2 more\r\n12\nx,1\n1e999,1\nnan,1\n -.5,\t3e1,7")})
        EXPECT_EQ(patternText(parsePattern(bytes)), written);
    EXPECT_EQ(patternText({{1, undefined}}), head);
    const Pattern inFeet = parsePattern(written, 0.3048);
    EXPECT_NEAR(inFeet.at(1).y, 30 / 0.3048, 1e-9);
    EXPECT_EQ(patternText(parsePattern(patternText(inFeet, 0.3048))), written) << "and back";
    expectAt(placed({2, 5}, {farEast + 1000, 2000}, 30), 1004.2321, 2003.3301);
}
