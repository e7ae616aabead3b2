#include "datamodel/tests/randomroad.h"

#include <gtest/gtest.h>

namespace {

std::unique_ptr<Line> lineBetween(PntXYZ from, PntXYZ to)
{
    auto line = std::make_unique<Line>();
    line->Init();
    line->getStart()->setEasting(from.x);
    line->getStart()->setNorthing(from.y);
    line->getStart()->setElevation(from.z);
    line->getEnd()->setEasting(to.x);
    line->getEnd()->setNorthing(to.y);
    line->getEnd()->setElevation(to.z);
    return line;
}

std::unique_ptr<Curve> curveAbout(PntXYZ start, PntXYZ centre, PntXYZ end, bool isClockwise)
{
    auto curve = std::make_unique<Curve>();
    curve->Init(start, centre, end, isClockwise);
    return curve;
}

struct Road : testing::Test {
    Road() { geometry = road.coordGeom().append(std::make_unique<CoordGeom>()); }
    void equation(double ahead, double back, double internal = undefined, const QString &increment = {})
    {
        auto equation = std::make_unique<StaEquation>();
        equation->setStaAhead(ahead);
        equation->setStaBack(back);
        equation->setStaInternal(internal);
        if (!increment.isEmpty())
            equation->setStaIncrement(increment);
        road.staequation().append(std::move(equation));
    }

    Alignment road;
    CoordGeom *geometry;
};

void expectPlace(const std::optional<PntXYZ> &place, double x, double y)
{
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->x, x, 1e-6);
    EXPECT_NEAR(place->y, y, 1e-6);
}

} // namespace

TEST_F(Road, StationsFollowTheEquations)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 1000}));
    road.setStaStart(1000);
    EXPECT_EQ(road.StationToDistance(1250), 250);
    EXPECT_EQ(road.DistanceToStation(250), 1250);

    equation(1200, 1100);
    EXPECT_NEAR(road.StationToDistance(1300), 200, 1e-9);
    EXPECT_NEAR(road.DistanceToStation(200), 1300, 1e-9);
    EXPECT_NEAR(road.StationToDistance(1150), 150, 1e-9) << "left out: counts on from before";
    EXPECT_NEAR(road.DistanceToStation(100), 1100, 1e-9) << "the station back";
    EXPECT_NEAR(road.StationToDistance(1100), 100, 1e-9);
    EXPECT_NEAR(road.StationToDistance(1200), 100, 1e-9) << "the station ahead is the same place";

    // The second equation stands where station 1400 is reached, 300 along the line; from the third on, the stations
    // count down.
    equation(5000, 1400);
    equation(2000, 5200, 1500, "decreasing");
    const struct {
        double distance, station;
    } rows[] = {{50, 1050}, {99, 1099}, {101, 1201}, {299, 1399}, {301, 5001}, {499, 5199}, {501, 1999}, {900, 1600}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.distance);
        EXPECT_NEAR(road.DistanceToStation(row.distance), row.station, 1e-9);
        EXPECT_NEAR(road.StationToDistance(row.station), row.distance, 1e-9);
    }
}

TEST_F(Road, EquationsCountInTheOrderOfTheRoad)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 1000}));
    equation(5000, 1400, 600);
    equation(1000, 300, 300);
    const struct {
        double distance, station;
    } rows[] = {{200, 200}, {400, 1100}, {700, 5100}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.distance);
        EXPECT_NEAR(road.DistanceToStation(row.distance), row.station, 1e-9);
        EXPECT_NEAR(road.StationToDistance(row.station), row.distance, 1e-9);
    }
}

TEST_F(Road, BesideAHairpinTheLegOfTheExpectedStationCounts)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 100}));
    geometry->GeomList().append(curveAbout({0, 100}, {10, 100}, {20, 100}, true));
    geometry->GeomList().append(lineBetween({20, 100}, {20, 0}));
    const AlignmentGeometry line(road);
    const double there = 30, back = line.length() - 30;
    for (const double east : {4, 8, 12, 16}) {
        SCOPED_TRACE(east);
        const auto first = line.StationOffsetOfPoint({east, 45}, false, there),
                   second = line.StationOffsetOfPoint({east, 45}, false, back);
        EXPECT_NEAR(first->station, 45, 1e-9);
        EXPECT_NEAR(first->offset, east, 1e-9);
        EXPECT_NEAR(second->station, line.length() - 45, 1e-9);
        EXPECT_NEAR(second->offset, 20 - east, 1e-9);
    }
}

TEST_F(Road, AnswersBeforeBehindAndBesideItself)
{
    geometry->GeomList().append(lineBetween({0, 0, 10}, {0, 100, 20}));
    geometry->GeomList().append(curveAbout({0, 100}, {100, 100}, {100, 200}, true));
    geometry->GeomList().append(lineBetween({100, 200}, {200, 200}));
    const double arc = 50 * 3.14159265358979324;
    const AlignmentGeometry line(road);
    EXPECT_NEAR(line.length(), 200 + arc, 1e-9);

    expectPlace(line.PointAtStation(-10, 3), 3, -10);
    EXPECT_FALSE(line.PointAtStation(-10, 3, true));
    expectPlace(line.PointAtStation(50, -3), -3, 50);
    EXPECT_NEAR(line.PointAtStation(50)->z, 15, 1e-9);
    EXPECT_FALSE(isDefined(line.PointAtStation(150)->z));
    expectPlace(line.PointAtStation(100 + arc / 2, 10), 100 - 90 * std::sqrt(0.5), 100 + 90 * std::sqrt(0.5));
    expectPlace(line.PointAtStation(line.length() + 10, 5), 210, 195);
    expectPlace(line.PointAtStation(line.length(), 0, true), 200, 200);

    const auto place = [&line](double x, double y, bool strict = false) {
        return line.StationOffsetOfPoint({x, y}, strict);
    };
    EXPECT_NEAR(place(-5, -10)->station, -10, 1e-9);
    EXPECT_FALSE(place(-5, -10, true));
    EXPECT_NEAR(place(-3, 100)->offset, -3, 1e-9);
    EXPECT_NEAR(place(-3, 100)->station, 100, 1e-9);
    EXPECT_NEAR(place(110, 190)->station, 110 + arc, 1e-9) << "the line is nearer than the arc";
    EXPECT_NEAR(line.OffsetDirectionAtStation(100 + arc / 2), 135, 1e-6);

    EXPECT_EQ(line.ElementIndexAtStation(0.00005), 0);
    EXPECT_EQ(line.ElementIndexAtStation(101), 1);
    EXPECT_EQ(line.ElementIndexAtStation(500), -1);
    EXPECT_NEAR(line.StationAtElementStart(3), 100 + arc, 1e-9);
    EXPECT_FALSE(isDefined(line.StationAtElementStart(4)));
}

TEST_F(Road, APointWithoutAFootSaysSo)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 100}));
    geometry->GeomList().append(lineBetween({0, 100}, {100, 100}));
    const AlignmentGeometry line(road);
    EXPECT_FALSE(line.StationOffsetOfPoint({-10, 110})) << "outside the corner";
    EXPECT_NEAR(line.StationOffsetOfPoint({10, 95})->station, 110, 1e-9) << "inside it the nearer one counts";
    EXPECT_NEAR(line.StationOffsetOfPoint({10, 95}, false, 95)->station, 95, 1e-9)
        << "unless a station near the other is expected";
    EXPECT_NEAR(line.StationOffsetOfPoint({100.003, 150}, false, 195)->station, 200.003, 1e-9)
        << "beside the end, but not at it";
    EXPECT_FALSE(line.StationOffsetOfPoint({}));

    Alignment curve;
    curve.coordGeom()
        .append(std::make_unique<CoordGeom>())
        ->GeomList()
        .append(curveAbout({0, 0}, {50, 0}, {50, 50}, true));
    EXPECT_FALSE(AlignmentGeometry(curve).StationOffsetOfPoint({80, 30})) << "beyond the end of an arc";
    EXPECT_FALSE(AlignmentGeometry(curve).PointAtStation(80));
    EXPECT_FALSE(AlignmentGeometry(Alignment()).PointAtStation(0));
}

TEST_F(Road, AHalfCircleTurnsAsItSays)
{
    geometry->GeomList().append(curveAbout({0, 0}, {0, 50}, {0, 100}, false));
    expectPlace(AlignmentGeometry(road).PointAtStation(25 * 3.14159265358979324), 50, 50);
}

TEST_F(Road, ARingGoesOnAtItsStart)
{
    geometry->GeomList().append(curveAbout({0, 0}, {50, 0}, {100, 0}, true));
    geometry->GeomList().append(curveAbout({100, 0}, {50, 0}, {0, 0}, true));
    const AlignmentGeometry line(road);
    for (const double expected : {0.0, line.length()})
        for (const double ahead : {-0.01, 0.01}) {
            const double turn = ahead / 50;
            const auto place
                = line.StationOffsetOfPoint({50 - 53 * std::cos(turn), 53 * std::sin(turn)}, false, expected);
            EXPECT_NEAR(place->offset, -3, 1e-6) << ahead;
            EXPECT_NEAR(line.signedDistance(expected, place->station), ahead, 1e-6);
        }
}

TEST_F(Road, AnElementThatCannotBeComputedKeepsItsLength)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 100}));
    auto egg = std::make_unique<Spiral>();
    egg->Init();
    egg->setRadiusStart(500);
    egg->setRadiusEnd(200);
    egg->setLength(60);
    geometry->GeomList().append(std::move(egg));
    geometry->GeomList().append(lineBetween({10, 159}, {20, 259}));
    const AlignmentGeometry line(road);
    EXPECT_FALSE(line.PointAtStation(130));
    expectPlace(
        line.PointAtStation(160.001), 10 + 0.001 * 10 / std::hypot(10, 100), 159 + 0.001 * 100 / std::hypot(10, 100));
}

TEST_F(Road, LinesCrossOnlyWhereTheElementsAre)
{
    geometry->GeomList().append(lineBetween({0, 0}, {0, 100}));
    geometry->GeomList().append(curveAbout({0, 100}, {100, 100}, {100, 200}, true));
    const AlignmentGeometry line(road);
    EXPECT_EQ(line.Intersect({-20, 50}, 90).count, 1);
    // The full circle would have two crossings.
    const Crossing crossing = line.Intersect({-20, 150}, 90);
    ASSERT_EQ(crossing.count, 1);
    EXPECT_NEAR(crossing.first.x, 100 - std::sqrt(10000 - 2500), 1e-6);
    EXPECT_EQ(line.Intersect({-20, 50}, 0).count, 0);
}

TEST(RandomRoads, PointsGoToStationAndOffsetAndBack)
{
    std::mt19937 engine(1);
    int found = 0, crossings = 0;
    for (unsigned seed = 0; seed < 100; ++seed) {
        const auto road = randomRoad(21, seed);
        const AlignmentGeometry line(*road);
        std::vector<PntXYZ> samples;
        constexpr double step = 1;
        for (double s = 0; s < line.length(); s += step)
            samples.push_back(*line.PointAtDistance(s, 0, true));
        const PntXYZ end = *line.PointAtDistance(line.length());
        for (int i = 0; i < 100; ++i) {
            const PntXYZ &near = samples[engine() % samples.size()];
            std::normal_distribution<double> spread(0, 60);
            const PntXYZ p{near.x + spread(engine), near.y + spread(engine)};
            double nearest = HUGE_VAL;
            for (const PntXYZ &sample : samples)
                nearest = std::min(nearest, dist(p, sample));
            const auto place = line.StationOffsetOfPoint(p, true);
            if (!place) {
                // Without a result, one end of the road must be nearer than all the rest of it.
                EXPECT_NEAR(std::min(dist(p, samples.front()), dist(p, end)), nearest, step);
                continue;
            }
            ++found;
            EXPECT_GE(std::abs(place->offset), nearest - step);
            if (std::min(dist(p, samples.front()), dist(p, end)) > nearest + step) {
                EXPECT_LE(std::abs(place->offset), nearest + 1e-6) << "there is a nearer place";
            }
            const auto back = line.PointAtStation(place->station, place->offset, true);
            ASSERT_TRUE(back);
            EXPECT_LT(dist(*back, p), 0.0001);

            // A line through `p` at a right angle to the road must cross the road at the place that was found.
            const int element = line.ElementIndexAtStation(place->station);
            const double square = line.OffsetDirectionAtStation(place->station);
            const Crossing crossing = line.piece(element).crossingsWith(p, square);
            const PntXYZ foot = *line.PointAtStation(place->station);
            crossings += (crossing.count > 0 && dist(crossing.first, foot) < 0.001)
                || (crossing.count > 1 && dist(crossing.second, foot) < 0.001);
        }
    }
    EXPECT_GT(found, 9500);
    EXPECT_GT(crossings, found - 20) << "but for places at a joint";
}
