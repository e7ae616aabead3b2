#include "coding/path.h"
#include "datamodel/tables/figuretable.h"
#include "document/landxml.h"
#include "document/lxdocqm.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/coordgeomqm.h"
#include "foundation/geometry/stationstate.h"
#include "survey/stakeout/stakereadout.h"
#include "survey/stakeout/stakeresult.h"
#include "survey/stakeout/staketexts.h"
#include "units/surveyutility.h"

#include <QDir>
#include <QFile>

#include <gmock/gmock.h>

namespace {

StakeLine lineOf(std::vector<PathVertex> vertices, double start = 0, double scale = 1)
{
    return *StakeLine::ofPath({std::move(vertices)}, start, scale);
}

StakeLine square() { return lineOf({{{0, 0}}, {{0, 100}}, {{100, 100}}, {{100, 0}}, {{0, 0}}}); }

/// A line 100 to the north, a quarter circle of radius 50 to the right, and 100 to the east.
StakeLine bend(double start = 0, double scale = 1)
{
    return lineOf(
        {{{0, 0, 10}}, {{0, 100, 12}}, {{50, 100}, ShortArc}, {{50, 150, 14}}, {{150, 150, 14}}}, start, scale);
}

/// Returns the read-out in one line. "!" follows a value outside the tolerance, "=" one within it.
std::string read(const PntXYZ &pole, const StakeTarget &target, const NavigationRules &rules = {},
    StakeDisplay display = StakeDisplay::Move, bool isSouthOriented = false)
{
    const CSurveyUtility units;
    QStringList words;
    for (const ReadoutRow &row : FormatReadout(ComputeNavigation(pole, target, rules), target,
             {units, display, rules.reference.mode, 0.03, isSouthOriented}))
        words << (row.label + ' ' + row.value + row.unit + " !="[row.verdict]).trimmed();
    return words.join(" | ").toStdString();
}

TEST(StakeResults, SayNorthWhereItIs)
{
    struct Project : SurveyContext {
        std::optional<Pnt> FindPoint(const QString &) const override { return {}; }
        void ShowNotice(const SurveyNotice &) override { }
        bool AxesPointSouth() const override { return isSouthOriented; }
        bool isSouthOriented = false;
    } project;
    const CSurveyUtility units(&project);
    StakeResult result;
    result.stake.design = Pnt(1052, 1986);
    result.stake.staked = Pnt(1050, 1990);
    const auto shown = [&] { return resultSheet(result, {}, 0.03, units).text().simplified().toStdString(); };
    EXPECT_THAT(shown(), testing::HasSubstr("North -4.000m East 2.000m"));
    project.isSouthOriented = true;
    EXPECT_THAT(shown(), testing::HasSubstr("North 4.000m East -2.000m"));
}

TEST(Navigation, LeadsToAPointInEveryReference)
{
    const PntXYZ pole{1050, 1990, 99.8}, station{1000, 2000};
    const StakeTarget target = StakeTarget::ofPoint({1052, 1986, 99.5});
    const CSurveyUtility units;
    const struct {
        Reference reference;
        const char *words;
        const char *name;
    } rows[] = {
        {{}, "South 4.000m! | East 2.000m! | Cut 0.300m!", "North, east"},
        {{Reference::TowardInstrument, station}, "Away 2.746m! | Left 3.530m! | Cut 0.300m!", "Towards, right"},
        {{Reference::TowardPoint, station}, "Away 2.746m! | Left 3.530m! | Cut 0.300m!", "Towards, right"},
        {{Reference::FromInstrument, station}, "Away 2.746m! | Right 3.530m! | Cut 0.300m!", "Away, right"},
        {{Reference::AlongPoints, {0, 0}, {-10, 0}}, "Back 2.000m! | Left 4.000m! | Cut 0.300m!", "Forward, right"},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(read(pole, target, {row.reference}), row.words);
        EXPECT_EQ(displayCaption(StakeDisplay::Move, {.units = units, .reference = row.reference.mode}), row.name);
    }
    EXPECT_EQ(read(pole, target, {}, StakeDisplay::Polar), "Direction 153°26'06\" | Distance 4.472m! | Cut 0.300m!");
    EXPECT_EQ(read(pole, target, {}, StakeDisplay::Move, true), "North 4.000m! | West 2.000m! | Cut 0.300m!");
    EXPECT_EQ(read(pole, target, {.scale = 0.9996}), "South 4.002m! | East 2.001m! | Cut 0.300m!");
}

TEST(Navigation, JudgesAtTheToleranceAndNeverInventsAValue)
{
    const StakeTarget target = StakeTarget::ofPoint({500000, 5400000, 10});
    EXPECT_EQ(read({500000.031, 5399999.97, 9.97}, target), "North 0.030m= | West 0.031m! | Fill 0.030m=");
    EXPECT_EQ(read({500000, 5400000}, target), "North 0.000m= | East 0.000m= | Cut or fill");
    EXPECT_EQ(read({1, 1, 5}, StakeTarget::ofPoint({1, 1})), "North 0.000m= | East 0.000m= | No design height");
    EXPECT_EQ(read({}, target), "No position |  | Cut or fill");
    EXPECT_FALSE(RecordStakeResult({500000, 5399999.97}, Guide(target), {}, CSurveyUtility()).isInTolerance(0.03));

    const StakeTarget surface = StakeTarget::ofSurface("Pad", [](double x, double) { return x > 0 ? x : undefined; });
    EXPECT_EQ(
        read({5, 0, 4}, surface, {}, StakeDisplay::Elevations), "Design 5.000m | Elevation 4.000m! | Fill 1.000m!");
    EXPECT_EQ(read({-5, 0, 4}, surface, {}, StakeDisplay::Elevations), "No design ! | Elevation 4.000m | Cut or fill");
}

TEST(StakeLine, GivesStationAndOffsetBesideAFigure)
{
    // Expected values of the first four rows were computed with Shapely.
    const struct {
        StakeLine line;
        PntXYZ place;
        StationOffset wanted;
    } rows[] = {
        {bend(), {3, 40}, {40, 3}},
        {bend(), {10, 140}, {139.2699, -6.5685}},
        {bend(), {30, 120}, {139.2699, 21.7157}},
        {bend(), {90, 155.5}, {218.5398, -5.5}},
        {bend(), {2, -7}, {-7, 2}},
        {bend(), {50, -0.02}, {-0.02, 50}},
        {bend(), {160, 149}, {288.5398, 1}},
        {bend(-20, 0.9996), {3, 40}, {20.0160, 3.0012}},
        {square(), {-3, 104}, {100, -5}},
        {square(), {104, -3}, {300, -5}},
        {square(), {-3, -4}, {0, -5}},
        {lineOf({{{0, 10}}, {{0, 0}, ShortArc}, {{10, 0}}}), {0, -12}, {31.4159, -2}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(testing::Message() << row.place.x << " " << row.place.y);
        const auto found = row.line.StationOffsetOfPoint(row.place);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->station, row.wanted.station, 1e-4);
        EXPECT_NEAR(found->offset, row.wanted.offset, 1e-4);
    }
    const PntXYZ onArc = *bend(0, 0.9996).PointAtStation(139.26991 / 0.9996, -6.56854 / 0.9996);
    EXPECT_TRUE(Pnt(onArc).IsNearXYZ(10, 140, 13, 1e-4)) << onArc.x << ' ' << onArc.y << ' ' << onArc.z;
}

TEST(StakeLine, PassesThePointThatWasMeasuredOnAnArc)
{
    const StakeTarget kerb = StakeTarget::ofLine(lineOf({{{0, 0, 10}}, {{5, 0.1, 9.7}, ArcThrough}, {{10, 0, 10}}}));
    const NavigationRules rules{{Reference::AlongLine}};
    EXPECT_EQ(read({5, 0.1, 9.7}, kerb, rules), "Station 0+005.001= | Right 0.000m= | On grade 0.000m=");
    const Navigation quarter = ComputeNavigation({2.5, 0.075, 9.85}, kerb, rules);
    EXPECT_NEAR(quarter.cutFill, 0, 1e-4);
    // A point without elevation between two ends with elevations doesn't change the slope.
    const StakeLine level = lineOf({{{0, 0, 10}}, {{5, 0.1}, ArcThrough}, {{10, 0, 11}}});
    EXPECT_NEAR(level.PointAtStation(level.length() / 2)->z, 10.5, 1e-9);
}

TEST(StakeLine, APegInsideABendCountsFromTheLegThatItWasSetFrom)
{
    for (const double turn : {15, 30, 90, 130, -30}) {
        SCOPED_TRACE(turn);
        const double azimuth = turn * M_PI / 180, side = turn > 0 ? 1 : -1;
        const StakeLine line = lineOf({{{0, 0}}, {{0, 50}}, {{40 * std::sin(azimuth), 50 + 40 * std::cos(azimuth)}}});
        for (const StationOffset &aside : {StationOffset{0, 0}, {0.003, 0.002}, {-0.004, -0.003}}) {
            for (const double station : {50.0, 50.001}) { // on the first leg, and on the second
                const double forward = station > 50 ? azimuth : 0, offset = side * 2;
                const PntXYZ peg = *line.PointAtStation(station, offset);
                const PntXYZ set{peg.x + aside.station * std::sin(forward) + aside.offset * std::cos(forward),
                    peg.y + aside.station * std::cos(forward) - aside.offset * std::sin(forward)};
                const auto found = line.StationOffsetOfPoint(set, station, peg);
                ASSERT_TRUE(found);
                EXPECT_NEAR(found->station, station + aside.station, 1e-6);
                EXPECT_NEAR(found->offset, offset + aside.offset, 1e-6);
            }
        }
    }
    const StakeLine square = lineOf({{{0, 0}}, {{0, 50}}, {{40, 50}}});
    EXPECT_NEAR(square.StationOffsetOfPoint({10, 50}, 45, {2, 45})->station, 60, 1e-6) << "still far from its design";
}

TEST(StakeLine, APegOutsideACornerOfARoadCountsFromThere)
{
    // The last leg lies square to places outside the first corner.
    const segment_pnt corners[]
        = {{.point = Pnt(0, 0)}, {.point = Pnt(0, 50)}, {.point = Pnt(40, 50)}, {.point = Pnt(40, 100)}};
    CoordGeomQM polyline;
    polyline.BuildFromFigure(corners);
    const StakeLine road = StakeLine::ofAlignment(AlignmentGeometry(polyline));
    for (const double ahead : {-0.02, 0.02}) {
        const StakeTarget peg = StakeTarget::onLine(road, 50, -5).value();
        const StationOffset found = ComputeNavigation({-5.01, 50 + ahead}, peg, {}).onLine;
        EXPECT_NEAR(found.station, 50 + ahead, 1e-6);
        EXPECT_NEAR(found.offset, -5.01, 1e-6);
    }
    EXPECT_NEAR(road.StationOffsetOfPoint({37, 90})->station, 130, 1e-6) << "beside the last leg";
}

TEST(StakeLine, ASlopeStakeAtABendOfARoadKeepsItsHinge)
{
    const segment_pnt corners[] = {{.point = Pnt(0, 0)}, {.point = Pnt(0, 50)}, {.point = Pnt(30, 90)}};
    CoordGeomQM bend;
    bend.BuildFromFigure(corners);
    const StakeLine road = StakeLine::ofAlignment(AlignmentGeometry(bend));
    for (const int side : {-1, 1}) {
        for (const double ahead : {-0.3, 0.0, 0.004, 0.3}) {
            SCOPED_TRACE(testing::Message() << side << ' ' << ahead);
            Guide guide(StakeTarget::ofSlope(road, 50, {.hinge = {side * 1.5, 50, 102}, .centreElevation = 102}));
            guide.setSlopes(1, 1);
            Pnt peg(side * 3.5, 50 + ahead, 100);
            const TscStat::Stake stake = RecordStakeResult(peg, guide, {}, CSurveyUtility()).stake;
            EXPECT_EQ(stake.side, side > 0 ? 1 : 2);
            EXPECT_NEAR(stake.hingeDistance, 2, 1e-6);
            EXPECT_NEAR(stake.stakedOffset, 3.5, 1e-6);
            EXPECT_NEAR(stake.stationDifference, ahead, 1e-6);
        }
    }
}

TEST(StakeLine, ARoadThatBeginsInACurveHasStationsALittleBeforeIt)
{
    // A quarter circle of radius 50 around the origin, clockwise from the west. Its right side is the inside.
    const segment_pnt ends[] = {{.point = Pnt(-50, 0)}, {.point = Pnt(0, 0), .kind = ShortArc}, {.point = Pnt(0, 50)}};
    CoordGeomQM curve;
    curve.BuildFromFigure(ends);
    const StakeLine road = StakeLine::ofAlignment(AlignmentGeometry(curve));
    ASSERT_NEAR(road.length(), 78.5398, 1e-4);
    for (const double station : {-1.5, -0.004, 0.0, 30.0, 78.5458, 80.0}) {
        SCOPED_TRACE(station);
        const double angle = station / 50;
        const auto found = road.StationOffsetOfPoint({-47 * std::cos(angle), 47 * std::sin(angle)}, 0);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->station, station, 1e-3);
        EXPECT_NEAR(found->offset, 3, 1e-3);
    }
    EXPECT_FALSE(road.StationOffsetOfPoint({-50, -20}, 0)) << "nobody knows what comes before it";
}

TEST(StakeLine, FindsThePlacesThatAScriptComputedBesideARoad)
{
    LXDocQM document;
    document.lowInit();
    const QString folder = TEST_DATA "/../../../../document/tests/data/";
    ASSERT_FALSE(LandXML().Load(QDir::cleanPath(folder + "hillroad.xml"), document));
    const StakeLine road = StakeLine::ofAlignment(document.FindAlignment("Axis")->geometry());
    QFile values(QDir::cleanPath(folder + "hillroad.csv"));
    ASSERT_TRUE(values.open(QIODevice::ReadOnly));
    int count = 0;
    while (!values.atEnd()) {
        const QByteArray line = values.readLine();
        const QByteArrayList row = line.split(',');
        if (!line.startsWith("point,Axis,"))
            continue;
        SCOPED_TRACE(line.constData());
        const auto target = StakeTarget::onLine(road, row[2].toDouble(), row[3].toDouble());
        ASSERT_TRUE(target);
        const Navigation way = ComputeNavigation({row[4].toDouble(), row[5].toDouble()}, *target, {});
        EXPECT_NEAR(road.distanceBetween(way.onLine.station, target->station), 0, 0.001);
        EXPECT_NEAR(way.onLine.offset, target->offset, 0.001);
        ++count;
    }
    EXPECT_GT(count, 20);
}

TEST(Navigation, LeadsToALine)
{
    const StakeTarget line = StakeTarget::ofLine(lineOf({{{0, 0, 10}}, {{30, 40, 15}}}));
    const PntXYZ pole{19, 17, 12}; // at station 25, 5 to the right
    EXPECT_EQ(read(pole, line), "Station 0+025.000= | West 6.250m! | Fill 0.500m!");
    EXPECT_EQ(
        read(pole, line, {.lineMode = LineMode::NeverSideways}), "Station 0+025.000= | North 8.333m! | Fill 0.500m!");
    EXPECT_EQ(read(pole, line, {{Reference::AlongLine}}), "Station 0+025.000= | Left 5.000m! | Fill 0.500m!");
    EXPECT_EQ(read({-3, -4, 9.5}, line, {}, StakeDisplay::Station),
        "Station -0+005.000! | Offset 0.000m= | On grade 0.000m=");

    const StakeTarget around = StakeTarget::ofLine(square());
    EXPECT_EQ(read({40, 90}, around), "Station 0+140.000= | North 10.000m! | No design height");
    EXPECT_EQ(read({40, 90}, around, {.lineMode = LineMode::Sideways}),
        "Station 0+140.000= | West 40.000m! | No design height");
}

TEST(Navigation, AStationAtACornerIsNotReachedAnywhereAroundIt)
{
    const StakeTarget corner = *StakeTarget::onLine(square(), 100, -5);
    EXPECT_EQ(read({-3, 104}, corner, {}, StakeDisplay::StationToGo), "Back 4.000m! | Left 2.000m! | No design height");
    const StakeTarget inside = *StakeTarget::onLine(square(), 99, 5);
    EXPECT_EQ(read({5, 99}, inside, {}, StakeDisplay::StationToGo),
        "At station 0.000m= | At offset 0.000m= | No design height");
}

TEST(SlopeStake, CatchesSquareToTheLineAndLeadsOnToTheHub)
{
    const StakeLine road = lineOf({{{0, 0}}, {{100, 0}}}); // runs east, so its right is south
    const struct {
        double hingeNorth, ground;
        PntXYZ caught;
        int side, slopeKind;
    } rows[] = {{-5, 102, {40, -9, 102}, 1, 0}, {5, 102, {40, 9, 102}, 2, 0}, {5, 99, {40, 8, 99}, 2, 1}};
    for (const auto &row : rows) {
        Guide guide(StakeTarget::ofSlope(
            road, 40, {.hinge = {40, row.hingeNorth, 100}, .hubOffset = 2, .centreElevation = 100.1}));
        guide.setSlopes(2, 3);
        const Navigation way = guide.moveTo({40, row.hingeNorth * 2, row.ground}, {});
        EXPECT_TRUE(Pnt(way.aim).IsNear(row.caught, 1e-9)) << way.aim.x << ' ' << way.aim.y;

        const StakeResult result = RecordStakeResult(Pnt(row.caught), guide, {}, CSurveyUtility());
        EXPECT_EQ(result.stake.side, row.side);
        EXPECT_EQ(result.stake.slopeKind, row.slopeKind);
        EXPECT_NEAR(result.stake.observedSlope, result.stake.designSlope, 1e-9);
        EXPECT_NEAR(result.way.cutFill, 0, 1e-9);

        // The hub stands 0.2 higher than the slope stake. Its distances are its own, because digging is measured from
        // the hub.
        const StakeTarget hub = *hubOf(result, guide.target());
        EXPECT_NEAR(hub.design.y, row.caught.y + std::copysign(2, row.hingeNorth), 1e-9);
        Pnt place = hub.design;
        place.z += 0.2;
        const TscStat::Stake stake = RecordStakeResult(place, Guide(hub), {}, CSurveyUtility()).stake;
        EXPECT_NEAR(stake.hingeDistance, std::abs(row.caught.y - row.hingeNorth) + 2, 1e-9);
        EXPECT_NEAR(stake.hingeHeight, row.caught.z + 0.2 - 100, 1e-9);
        EXPECT_NEAR(stake.gradeDifference, row.caught.z + 0.2 - 100.1, 1e-9);
        EXPECT_NEAR(stake.observedSlope, result.stake.designSlope, 1e-9) << "the slope is that of the stake";

        const Navigation onRoad = guide.moveTo({40, row.hingeNorth - std::copysign(0.5, row.hingeNorth), 100}, {});
        const ReadoutRow height = FormatReadout(onRoad, guide.target(), {.units = CSurveyUtility()})[2];
        EXPECT_EQ(height.label + height.value, "Within the section") << "no slope runs there";
    }
}

} // namespace
