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
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/boundary/side.h"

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

TEST(Area, SegmentsJoinTheEndOfTheFigure)
{
    AreaFigure figure;
    figure.AddToFigure(pathOf({{0, 10}, {0, 0}}));
    figure.ReverseLastSegment();
    // A half circle, tapped against the direction of the figure.
    figure.AddToFigure(pathOf({{10, 10}, {5, 10, LongArc}, {0, 10}}));
    figure.AddToFigure(pathOf({{10, 10}, {10, 0}}));
    EXPECT_NEAR(figure.path().area(1).area, 100 + 12.5 * pi, 1e-6);
    EXPECT_FALSE(figure.CanReverse());
    figure.RemoveLastSegment();
    figure.RemoveLastSegment();
    expectPath(figure.path(), {{0, 0}, {0, 10}});
    figure.clear();
    figure.AddToFigure(lot);
    EXPECT_EQ(figure.GetEntryCount(), 6) << "a closed line has no corner twice";
    EXPECT_TRUE(crossesItself(pathOf({{0, 0}, {10, 10}, {10, 0}, {0, 10}})));
    EXPECT_FALSE(crossesItself(rectangle));
}

TEST(Area, SidesJoinEitherEndOfTheFigureAndOnlyOnce)
{
    const Path top = pathOf({{0, 60}, {80, 50}}), left = pathOf({{0, 0}, {0, 60}}),
               right = pathOf({{80, 50}, {100, 0}}), bottom = pathOf({{100, 0}, {0, 0}});
    AreaFigure figure;
    for (const Path &side : {top, left, right, right.reversed(), bottom, top})
        figure.AddToFigure(side);
    EXPECT_EQ(figure.GetEntryCount(), 5);
    EXPECT_NEAR(figure.path().area(1).area, 4900, 1e-9);
    figure.RemoveLastSegment();
    EXPECT_NEAR(figure.path().area(1).area, 4900, 1e-9) << "the last side closes it";
    figure.RemoveLastSegment();
    EXPECT_NEAR(figure.path().area(1).area, 2400, 1e-9);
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
        // At 100 / -10 the figure has the same area, but is inside out.
        {"nearest", pathOf({{0, 0}, {100, 0}, {100, -20}, {100, 60}}), Hinge::FirstPoint, 500, 1, 100, 10},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto cut = PartitionByHinge(row.figure, row.hinge, row.target, row.scale);
        ASSERT_TRUE(cut);
        expectAt(cut->first, row.east, row.north);
    }
    EXPECT_FALSE(PartitionByHinge(rectangle, Hinge::FirstPoint, 2000, 1));
    const Path notched = pathOf({{0, 0}, {0, 60}, {50, 10}, {100, 60}, {100, 0}});
    expectAt(PartitionByHinge(notched, Hinge::FirstPoint, 3000, 1).value().first, 100, 10);
    EXPECT_FALSE(PartitionByHinge(notched, Hinge::FirstPoint, 2000, 1)); // the cut would cross the notch
    EXPECT_FALSE(PartitionByHinge(pathOf({{0, 0}, {0, 60}, {100, 0}, {50, 0}}), Hinge::FirstPoint, 4000, 1));
}

TEST(AreaPartition, ByDirection)
{
    const auto narrow = PartitionByDirection(pathOf({{0, 0}, {0, 100}, {5, 100}, {5, 0}}), 80, 200, 1);
    ASSERT_TRUE(narrow);
    expectAt(narrow->first, 0, 59.5592);
    expectAt(narrow->second, 5, 60.4408);

    // The sides of the wedge meet at 50 / -50, where its area is 2500. Beyond that point they would cross.
    const Path wedge = pathOf({{10, -10}, {0, 0}, {100, 0}, {90, -10}});
    expectAt(PartitionByDirection(wedge, 90, 2400, 1).value().first, 40, -40);
    EXPECT_FALSE(PartitionByDirection(wedge, 90, 2600, 1));
    EXPECT_FALSE(PartitionByDirection(rectangle, 0, 3000, 1));

    const Path rounded = pathOf({{0, 0}, {0, 60}, {80, 60}, {80, 40, ShortArc}, {100, 40}});
    const auto onArc = PartitionByDirection(rounded, 270, 800 + 200 * pi / 3 - 50 * std::sqrt(3), 1);
    ASSERT_TRUE(onArc);
    expectAt(onArc->first, 0, 50);
    expectAt(onArc->second, 80 + 10 * std::sqrt(3), 50);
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

TEST(OffsetFigure, ShortSidesHaveTheirOwnDirection)
{
    constexpr double radius = 2;
    for (const double side : {0.005, 0.02, 0.07}) {
        Path curve;
        for (double way = 0; way < 3; way += side)
            curve.vertices.push_back({Pnt(radius * std::sin(way / radius), radius * std::cos(way / radius), 10 + way)});
        // The last side is shorter, as where a drawing program has cut a curve.
        const double end = 3 + side / 10;
        curve.vertices.push_back({Pnt(radius * std::sin(end / radius), radius * std::cos(end / radius), 10 + end)});
        const Path copy = offsetFigure(curve, -1).path;
        ASSERT_EQ(copy.vertices.size(), curve.vertices.size());
        for (const PathVertex &vertex : copy.vertices)
            EXPECT_NEAR(std::hypot(vertex.point.x, vertex.point.y), radius + 1, 0.001) << side;
    }
    expectPath(offsetFigure(pathOf({{0, 0}, {0, 5}, {0.015, 5}, {0.015, 0}, {0, 0}}), -0.3).path,
        {{-0.3, -0.3}, {-0.3, 5.3}, {0.315, 5.3}, {0.315, -0.3}, {-0.3, -0.3}});
    // The side between the two bends of 45 degrees grows by twice the offset times the tangent of 22.5 degrees.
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
    // A straight side, a corner, and an arc at the end.
    const PathStations stations(pathOf({{0, 0}, {30, 40}, {30, 60}, {40, 60, ShortArc}, {40, 70}}), 100, 0.5);
    const StationOffset before = stations.StationOffsetOfPoint({farEast - 6 + 4, -8 - 3}).value();
    EXPECT_NEAR(before.station, 80, 1e-5);
    EXPECT_NEAR(before.offset, 10, 1e-5);
    EXPECT_NEAR(stations.beyondLine(before.station), -20, 1e-5);
    expectAt(stations.PointAtStation(80).value(), -6, -8);
    EXPECT_EQ(stations.beyondLine(99.999), 0);
    EXPECT_FALSE(stations.StationOffsetOfPoint({farEast + 40, 36})) << "outside a corner";
    EXPECT_FALSE(stations.PointAtStation(stations.endStation() + 1)) << "beyond an arc";
    // If a side lies square to the point, the continuations of the line are ignored, however near they are.
    const PathStations hook(pathOf({{0, 0}, {100, 0}, {100, 50}, {-50, 50}}), 0, 1);
    EXPECT_NEAR(hook.StationOffsetOfPoint({farEast - 20, 5})->offset, -45, 1e-5);
    const PathStations slope(Path{{{Pnt(0, 0, 10)}, {Pnt(100, 0, 12)}}}, 0, 1);
    EXPECT_NEAR(slope.PointAtStation(110)->z, 12.2, 1e-9) << "the grade goes on";
    EXPECT_NEAR(slope.PointAtStation(-50, 3)->z, 9, 1e-9);
    // A point is beyond the end even by a few millimetres, and however far it is from the line.
    const PathStations axis(pathOf({{0, 0}, {25, 0}}), 0, 1);
    for (const double along : {-0.02, -0.003, 25.003, 25.02}) {
        const StationOffset found = axis.StationOffsetOfPoint({farEast + along, 50}).value();
        EXPECT_NEAR(found.station, along, 1e-5);
        EXPECT_NEAR(found.offset, -50, 1e-5);
    }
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

// Otherwise, undoing the last point would offer the point that was measured before.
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

// The centre of a half circle does not tell on which side the arc lies, once the coordinates are rounded.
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
                      .importFile(given("lots.xml",
                          "<LandXML><Units><Metric linearUnit='meter'/></Units><Parcels name='a'>" + namesake
                              + "</Parcels><Parcels name='b'>" + halfCircle + "</Parcels></LandXML>"));
    const ParcelQM *parcel = findParcel(project.design(), "1", {5, 0.2});
    ASSERT_TRUE(parcel);
    const figure_rec &figure = add(boundaryOf(*parcel).path);
    EXPECT_EQ(project.points().GetCount(), 6); // including the centre and the middle of the half circle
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
