#include "foundation/geometry/cogocalc.h"
#include "shell/linefrompoints.h"
#include "survey/cogo/constructions.h"
#include "survey/cogo/coordaverager.h"
#include "survey/cogo/inverse.h"
#include "survey/cogo/triangle.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using enum TravIntersectMethod;
const Pnt a(500000, 5400000, 10), b(500300, 5400400, 20);

void expectPlace(const PntXYZ &place, double east, double north)
{
    EXPECT_NEAR(place.x, east, 0.00006);
    EXPECT_NEAR(place.y, north, 0.00006);
}

void expectLines(const QString &report, const QStringList &lines)
{
    qsizetype at = 0;
    for (const QString &line : lines) {
        at = report.indexOf(line, at);
        ASSERT_GE(at, 0) << line.toStdString() << " in\n" << report.toStdString();
    }
}

} // namespace

TEST(TravIntersect, FindsThePlacesOfEachMethod)
{
    const struct {
        TravIntersectMethod method;
        double first, second, scale;
        std::vector<PntXYZ> places;
    } rows[] = {
        {DirectionDistance, 45, 100, 0.9996, {{500070.6824, 5400070.6824}}},
        {AngleDistance, 90, 100, 1, {{500080, 5399940}}},
        {DistanceDistanceIntersection, 300, 400, 1, {{500300, 5400000}, {499916, 5400288}}},
        {DistanceDistanceIntersection, 150, 200, 2, {{500300, 5400000}, {499916, 5400288}}},
        {DistanceDistanceIntersection, 200, 299.999, 1, {}},
        {DirectionDistanceIntersection, 90, 500, 1, {{500600, 5400000}, {500000, 5400000}}},
        {DirectionDistanceIntersection, 90, 400, 1, {{500300, 5400000}}},
        {DirectionDirectionIntersection, 90, 180, 1, {{500300, 5400000}}},
        {DirectionDirectionIntersection, 30, 210, 1, {}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(&row - rows);
        const auto places = solveTravIntersect({row.method, a, b, row.first, row.second}, row.scale);
        ASSERT_EQ(places.size(), row.places.size());
        for (std::size_t i = 0; i < places.size(); ++i) {
            expectPlace(places[i], row.places[i].x, row.places[i].y);
            EXPECT_EQ(places[i].z, 10);
        }
    }
}

TEST(TravIntersect, CirclesThatTouchMeetOnceAlsoInLargeCoordinates)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> azimuth(0, 360);
    for (int i = 0; i < 1000; ++i) {
        const double direction = azimuth(random);
        const Pnt centre(i % 2 ? 500000 + direction : 32500000, 5400000), other(traversed(centre, direction, 500));
        for (const auto &[first, second] : {std::pair{200., 300.}, {700., 200.}}) {
            const auto places = solveTravIntersect({DistanceDistanceIntersection, centre, other, first, second}, 1);
            ASSERT_EQ(places.size(), 1u) << direction;
            ASSERT_LT(dist(places[0], traversed(centre, direction, first)), 1e-6);
        }
    }
}

TEST(TravIntersect, TheReportLeadsToAPlaceBehindADirection)
{
    const TravIntersectInput input{DirectionDirectionIntersection, a, b, 270, 180};
    const QString report = travIntersectReport(input, {Pnt(500300, 5400000)}, CSurveyUtility(), 1);
    expectLines(report, {"270", "-300.000", "180", " 400.000"});
}

TEST(Constructions, OffsetLinesBaselinesAndArcs)
{
    const auto crossing = offsetLinesCrossing({Pnt(0, 0, 7), 0, 5}, {Pnt(100, 100, 8), 90, 0}, 1).value();
    expectPlace(crossing, 5, 100);
    EXPECT_FALSE(isDefined(crossing.z));

    expectPlace(pointOnBaseline(a, b, 100, -5, 0.9996).value(), 500055.9776, 5400082.9668);
    EXPECT_FALSE(pointOnBaseline(a, a, 100, -5, 1));

    const struct {
        ArcInput arc;
        double east, north, endDirection;
    } arcs[] = {
        {{0, 10, ArcDefinition::Delta, 90, true}, 20, 20, 90},
        {{0, 10, ArcDefinition::Length, 15 * std::numbers::pi, false}, -20, -20, 90},
        {{90, 10, ArcDefinition::Chord, 20, true}, 0, -40, 270},
    };
    for (const auto &row : arcs) {
        const DrawnArc arc = arcFrom({0, 0}, row.arc, 2).value();
        expectPlace(arc.end, row.east, row.north);
        EXPECT_NEAR(arc.endDirection, row.endDirection, 1e-9);
    }
    EXPECT_FALSE(arcFrom({0, 0}, {0, 10, ArcDefinition::Chord, 20.1}, 1));
    EXPECT_FALSE(arcFrom({0, 0}, {0, 10, ArcDefinition::Delta, 360}, 1));
}

TEST(Triangle, OnlyTrianglesThatExistAreSolutions)
{
    using enum TriangleCase;
    const struct {
        TriangleCase which;
        std::array<double, 3> given;
        std::vector<double> sidesC;
    } rows[] = {{SSS, {3, 4, 5}, {5}}, {SSS, {1, 1, 3}, {}}, {SSS, {1, 1, 2}, {}}, {SAS, {3, 90, 4}, {5}},
        {ASA, {30, 2, 60}, {2}}, {ASA, {100, 5, 90}, {}}, {AAS, {1, 30, 60}, {2}}, {AAS, {5, 100, 80}, {}},
        {SSA, {4, 5, 30}, {7.4526, 1.2076}}, {SSA, {5, 4, 30}, {8.0467}}, {SSA, {5, 5, 30}, {8.6603}},
        {SSA, {2.5, 5, 30}, {4.3301}}, {SSA, {2, 5, 30}, {}}};
    for (const auto &row : rows) {
        SCOPED_TRACE(&row - rows);
        Triangle given;
        for (std::size_t i = 0; i < 3; ++i)
            given.parts[givenParts(row.which)[i]] = row.given[i];
        const auto found = solveTriangle(row.which, given);
        ASSERT_EQ(found.size(), row.sidesC.size());
        for (std::size_t i = 0; i < found.size(); ++i)
            EXPECT_NEAR(found[i].parts[Triangle::SideC], row.sidesC[i], 0.00006);
    }
    EXPECT_NEAR(solveTriangle(SSS, {{3, 4, 5}}).at(0).area(), 6, 1e-12);
}

TEST(Average, MissingElevationsAndExcludedPointsDoNotCount)
{
    CCoordAverager averager;
    for (const Pnt &point : {Pnt(5, 100, 10), Pnt(5, 100.01, 12), Pnt(5, 100.02)})
        averager.AddPoint(point);
    expectPlace(*averager.ComputeMean(), 5, 100.01);
    EXPECT_EQ(averager.ComputeMean()->z, 11);
    averager.SetIncluded(0, false);
    averager.SetIncluded(1, false);
    EXPECT_FALSE(isDefined(averager.ComputeMean()->z));
    averager.SetIncluded(2, false);
    EXPECT_FALSE(averager.ComputeMean());
}

TEST(Inverse, GroundComesFirstThenGrid)
{
    CSurveyUtility units;
    units.SetAngleDecimals(1);
    expectLines(InverseRun(units, 0.9996, a).add({{{a}, {b}}}).report,
        {"ground", "36°52'11.6\"", "Horizontal distance: 500.200", "Slope distance: 500.300", "grid",
            "Horizontal distance: 500.000"});
    EXPECT_FALSE(InverseRun(units, 1, a).add({{{a}, {Pnt(b.x, b.y)}}}).report.contains("Slope"));
}

TEST(Inverse, TheFirstAngleIsTheBearingWhereTheAxesPointSouth)
{
    struct : SurveyContext {
        std::optional<Pnt> FindPoint(const QString &) const override { return std::nullopt; }
        void ShowNotice(const SurveyNotice &) override { }
        bool AxesPointSouth() const override { return true; }
    } project;
    CSurveyUtility units(&project);
    units.SetDirectionType(QuadrantBearing);
    expectLines(InverseRun(units, 1, a).add({{{a}, {b}}}).report, {"S36°52'12\"W", "Angle turned: 216°52'12\""});
}

TEST(Inverse, ALongArcAndTwoRadiiCloseASector)
{
    const CSurveyUtility units;
    const Pnt centre(0, 0), north(0, 10), east(10, 0);
    for (const Path &arc : {*lineFromPoints(PointLineKind::ArcCounterClockwise, north, east, centre),
             *lineFromPoints(PointLineKind::ArcThrough, north, east, Pnt(-10, 0))}) {
        InverseRun run(units, 1, centre);
        run.add({{{centre}, {north}}});
        expectLines(run.add(arc).report, {"Left", "Arc length: 47.124", "Delta: -270", "Angle turned: 315"});
        expectLines(run.add({{{east}, {centre}}}).report, {"Area: 235.6", "Area: 0.02", "Perimeter: 67.124", "grid"});
    }
}

TEST(Reversing, TheCentreOfAnUnfinishedArcIsNoCorner)
{
    const Path turned = Path{{{a}, {b}, {Pnt(1, 2), ShortArc}}}.reversed();
    ASSERT_EQ(turned.vertices.size(), 2u);
    EXPECT_EQ(turned.vertices[0].point.x, b.x);
}
