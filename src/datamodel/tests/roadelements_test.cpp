#include "datamodel/roads/grademodel.h"
#include "datamodel/roads/profiles.h"

#include <gtest/gtest.h>

TEST(Curve, FollowsFromWhatIsGiven)
{
    // All rows describe the same arc: radius 100, from north a quarter turn to the right.
    const struct {
        int mask;
        const char *given;
    } rows[] = {{2091, "centre, length"}, {2105, "radius, length"}, {2123, "centre, chord"}, {2137, "radius, chord"},
        {2345, "length, degree of arc"}, {2377, "chord, degree of arc"}, {2601, "length, degree of chord"},
        {2633, "chord, degree of chord"}, {3083, "centre, delta"}, {3097, "radius, delta"}, {3113, "length, delta"},
        {3145, "chord, delta"}, {3337, "degree of arc, delta"}, {3593, "degree of chord, delta"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.given);
        Curve curve;
        curve.Init({0, 0}, {100, 0}, {}, true);
        curve.setDirStart(0);
        curve.calcMask = row.mask;
        if (row.mask & Curve::fromRadius)
            curve.setRadius(100);
        if (row.mask & Curve::fromLength)
            curve.setLength(157.0796326795);
        if (row.mask & Curve::fromChord)
            curve.setChord(141.4213562373);
        if (row.mask & Curve::fromDelta)
            curve.setDelta(90);
        curve.degArc = row.mask & Curve::fromDegArc ? 57.2957795131 : 0;
        curve.degChord = row.mask & Curve::fromDegChord ? 60 : 0;
        ASSERT_TRUE(curve.CalcCurv());
        EXPECT_NEAR(curve.getRadius(), 100, 1e-7);
        EXPECT_NEAR(curve.getDelta(), 90, 1e-7);
        EXPECT_NEAR(curve.getTangent(), 100, 1e-6);
        EXPECT_NEAR(curve.getDirEnd(), 90, 1e-7);
        EXPECT_NEAR(curve.getCenter()->getEasting(), 100, 1e-6);
        EXPECT_NEAR(curve.getPI()->getNorthing(), 100, 1e-6);
        EXPECT_NEAR(curve.getEnd()->getEasting(), 100, 1e-6);
        EXPECT_NEAR(curve.getEnd()->getNorthing(), 100, 1e-6);
    }
    Curve half;
    half.Init({2'000'000, 6'000'000}, {2'000'070.2, 6'000'000}, {}, true);
    half.setDirStart(0);
    half.setChord(140.4);
    half.calcMask = 2123;
    ASSERT_TRUE(half.CalcCurv()) << "the centre's coordinates are rounded";
    EXPECT_NEAR(half.getDelta(), 180, 0.001);
    Curve left;
    left.Init({0, 0}, {-100, 0}, {-100, 100}, false);
    ASSERT_TRUE(left.Validate());
    EXPECT_NEAR(left.getDelta(), 90, 1e-9);
    EXPECT_NEAR(left.getDirStart(), 0, 1e-9);
    EXPECT_NEAR(left.getDirEnd(), 270, 1e-9);
}

TEST(Curve, ThatCannotBeStaysAsItWas)
{
    Curve curve;
    curve.Init({0, 0}, {100, 0}, {100, 100}, true);
    curve.setDirStart(0);
    curve.setRadius(0);
    curve.setLength(10);
    EXPECT_FALSE(curve.CalcCurv()) << "no radius";
    curve.setChord(3000);
    curve.degArc = 5;
    curve.calcMask = 2377;
    EXPECT_FALSE(curve.CalcCurv()) << "the chord is longer than the diameter";
    curve.calcMask = 2048;
    EXPECT_FALSE(curve.CalcCurv());
    EXPECT_EQ(curve.getEnd()->getEasting(), 100);
    curve.resetValue_Rot();
    EXPECT_FALSE(curve.Validate());
}

// The expected ends were calculated by integrating the curvature in 200,000 steps.
TEST(Spiral, FollowsFromLengthAndRadius)
{
    const struct {
        bool isEntry;
        int rotation;
        double endX, endY, theta, dirEnd;
    } rows[] = {
        {true, EnumClockwise::cw, 3.3309, 99.9000, 5.7295780, 5.7295780},
        {true, EnumClockwise::ccw, -3.3309, 99.9000, -5.7295780, 354.2704220},
        {false, EnumClockwise::cw, 6.6591, 99.7335, -5.7295780, 5.7295780},
    };
    for (const auto &row : rows) {
        Spiral spiral;
        spiral.Init();
        spiral.setRot(row.rotation);
        spiral.setDirStart(0);
        spiral.setLength(100);
        row.isEntry ? spiral.setRadiusEnd(500) : (spiral.setRadiusStart(500), spiral.setRadiusEndInfinite(true));
        ASSERT_TRUE(spiral.CalcSpiral());
        EXPECT_NEAR(spiral.getEnd()->getEasting(), row.endX, 0.00015);
        EXPECT_NEAR(spiral.getEnd()->getNorthing(), row.endY, 0.00015);
        EXPECT_NEAR(spiral.getTheta(), row.theta, 1e-6);
        EXPECT_NEAR(spiral.getDirEnd(), row.dirEnd, 1e-6);
        EXPECT_NEAR(spiral.getChord(), 99.9556, 0.0001);
        const auto back = spiral.getDistanceOffsetAtPnt(*spiral.getPntAtDistanceOffset(50, 1));
        EXPECT_NEAR(back->station, 50, 1e-7);
        EXPECT_NEAR(back->offset, 1, 1e-7);
        ASSERT_TRUE(spiral.Validate()) << "start, PI and end tell the same";
        EXPECT_NEAR(spiral.getTheta(), row.theta, 1e-6);
    }
    Spiral cubic;
    cubic.Init();
    cubic.setSpiType(EnumSpiralType::cubic);
    EXPECT_FALSE(cubic.CalcSpiral());
    bool hasSize = true;
    cubic.setSpiType(EnumSpiralType::clothoid);
    EXPECT_FALSE(cubic.CalcSpiral(&hasSize));
    EXPECT_FALSE(hasSize);
}

namespace {

struct Design {
    template <class T> T *add(double station, double elevation)
    {
        auto element = std::make_unique<T>();
        element->setStation(station);
        element->setElevation(elevation);
        return static_cast<T *>(profile.PVIElements().append(std::move(element)));
    }
    ProfileGeometry geometry() const { return ProfileGeometry(profile, StationNumbers()); }
    ProfAlign profile;
};

} // namespace

// Examples from Ghilani and Wolf, Elementary Surveying, vertical curves: one with equal tangents of 300 feet, and one
// with tangents of 400 and 600 feet.
TEST(Profile, TextbookCurves)
{
    Design crest;
    crest.add<PVI>(4000, 853.48 - 0.03 * 670);
    crest.add<ParaCurve>(4670, 853.48)->setLength(600);
    crest.add<PVI>(5500, 853.48 - 0.024 * 830);
    const struct {
        double station, elevation;
    } table[] = {{4370, 844.48}, {4400, 845.34}, {4500, 847.62}, {4600, 849.00}, {4700, 849.48}, {4800, 849.06},
        {4900, 847.74}, {4970, 846.28}, {5070, 843.88}};
    for (const auto &row : table)
        EXPECT_NEAR(crest.geometry().ElevationAtDistance(row.station), row.elevation, 0.005) << row.station;
    const auto high = crest.geometry().KeyPoints().at(1);
    EXPECT_NEAR(high.distance, 4703.33, 0.005);
    EXPECT_TRUE(high.isHigh);

    Design sag;
    sag.add<PVI>(8000, 743.24 + 0.02 * 700);
    auto *curve = sag.add<UnsymParaCurve>(8700, 743.24);
    curve->setLengthIn(400);
    curve->setLengthOut(600);
    sag.add<PVI>(9500, 743.24 + 0.016 * 800);
    EXPECT_NEAR(sag.geometry().ElevationAtDistance(8300), 751.24, 1e-9);
    EXPECT_NEAR(sag.geometry().ElevationAtDistance(8700), 747.56, 1e-9) << "where both parabolas meet";
    EXPECT_NEAR(sag.geometry().ElevationAtDistance(9300), 752.84, 1e-9);
    const auto low = sag.geometry().KeyPoints().at(1);
    EXPECT_NEAR(low.distance, 8670.37, 0.005);
    EXPECT_FALSE(low.isHigh);
}

TEST(Profile, CircularCurvesTouchBothGrades)
{
    for (const double side : {1.0, -1.0}) {
        Design design;
        design.add<PVI>(0, 100 - side * 5);
        auto *arc = design.add<CircCurve>(100, 100);
        const double angle = std::atan(0.05);
        arc->setRadius(1000);
        arc->setLength(2000 * angle);
        design.add<PVI>(200, 100 - side * 5);
        const ProfileGeometry profile = design.geometry();
        EXPECT_NEAR(profile.ElevationAtDistance(100), 100 - side * 1000 * (1 / std::cos(angle) - 1), 1e-9);
        const double begin = 100 - 1000 * std::sin(angle);
        EXPECT_NEAR(profile.ElevationAtDistance(begin), 100 - side * 0.05 * (100 - begin), 1e-9);
        EXPECT_NEAR(profile.KeyPoints().at(1).distance, 100, 1e-9);
        arc->setLength(150);
        EXPECT_FALSE(isDefined(design.geometry().ElevationAtDistance(100))) << "radius and length disagree";
    }
}

TEST(Profile, HasNoElevationWhereTheDesignHasNone)
{
    Design design;
    design.add<PVI>(0, 10);
    design.add<ParaCurve>(100, 20)->setLength(60);
    EXPECT_NEAR(design.geometry().ElevationAtDistance(50), 15, 1e-9);
    EXPECT_NEAR(design.geometry().ElevationAtDistance(-0.005), 9.9995, 1e-9) << "a rounding before the start";
    EXPECT_FALSE(isDefined(design.geometry().ElevationAtDistance(-0.02)));
    EXPECT_FALSE(isDefined(design.geometry().ElevationAtDistance(80))) << "in a curve without its second grade";
    design.add<PVI>(200, 10);
    EXPECT_NEAR(design.geometry().ElevationAtDistance(100), 20 - 60 * 0.2 / 8, 1e-9);
    EXPECT_EQ(design.geometry().FindOverlap(), -1);
    EXPECT_NEAR(design.geometry().ElevationAtDistance(150.005), 14.9995, 1e-9);

    design.add<PVI>(200, 50);
    EXPECT_FALSE(isDefined(design.geometry().ElevationAtDistance(200.005))) << "two elements at one station";
    EXPECT_EQ(design.geometry().FindOverlap(), 2);

    Design overlap;
    overlap.add<PVI>(0, 0);
    overlap.add<ParaCurve>(100, 10)->setLength(200);
    overlap.add<ParaCurve>(180, 0)->setLength(100);
    overlap.add<PVI>(300, 5);
    EXPECT_EQ(overlap.geometry().FindOverlap(), 1);
    EXPECT_FALSE(isDefined(overlap.geometry().ElevationAtDistance(150))) << "in both curves";
    EXPECT_FALSE(isDefined(overlap.geometry().ElevationAtDistance(190))) << "still, behind the second break";
    EXPECT_TRUE(isDefined(overlap.geometry().ElevationAtDistance(210)));
}

TEST(CrossSection, ElevationsBetweenThePairs)
{
    CrossSectSurf surface;
    EXPECT_FALSE(isDefined(surface.CalcMinMax().left));
    for (const auto &values : {std::vector<double>{-10, 5, 0, 4, 0, 4.15, 2, 4.15}, {5, 3, 15, 1}}) {
        auto list = std::make_unique<PntList2D>();
        list->setValues(values);
        surface.getPntList2D().append(std::move(list));
    }
    EXPECT_EQ(surface.getCount(), 6);
    EXPECT_EQ(surface.getOffsetElev(-5), 4.5);
    EXPECT_EQ(surface.getOffsetElev(0), 4) << "the foot of the kerb comes first";
    EXPECT_EQ(surface.getOffsetElev(1), 4.15);
    EXPECT_FALSE(isDefined(surface.getOffsetElev(3))) << "a gap";
    EXPECT_FALSE(isDefined(surface.getOffsetElev(15.00001)));
    EXPECT_EQ(surface.getOffsetIndex(15), 5);
    EXPECT_EQ(surface.getOffsetIndex(14.9995), -1);
    EXPECT_EQ(surface.getOffsetElevAt(5)->elevation, 1);
    EXPECT_FALSE(surface.getOffsetElevAt(6));
    EXPECT_EQ(surface.CalcMinMax().right, 15);
    EXPECT_EQ(surface.CalcMinMax().lowest, 1);
}

namespace {

Zone *addZone(Zones &zones, int priority, double width, double value, int type)
{
    auto zone = std::make_unique<Zone>();
    zone->setPriority(priority);
    zone->setStaStart(0);
    zone->setStaEnd(100);
    zone->setStartWidth(width);
    zone->setStartVertValue(value);
    zone->setStartVertType(type);
    return zones.zone().append(std::move(zone));
}

} // namespace

// A lane of 3.5 with a slope of -2 %, a kerb that rises 0.15 vertically, a footway that widens from 1.5 to 2.5 and
// falls 0.03, and a verge whose slope changes from -10 % to -20 %.
TEST(Template, WorkedByHand)
{
    Zones zones;
    Zone *verge = addZone(zones, 5, 4, -10, EnumZoneVertType::slope);
    verge->setEndVertValue(-20);
    verge->setEndVertType(EnumZoneVertType::slope);
    Zone *lane = addZone(zones, 1, 3.5, -2, EnumZoneVertType::slope);
    Zone *kerb = addZone(zones, 2, 0, 0.15, EnumZoneVertType::vertDistance);
    Zone *footway = addZone(zones, 2, 1.5, -0.03, EnumZoneVertType::vertDistance);
    footway->setEndWidth(2.5);
    addZone(zones, 0, 99, 0, EnumZoneVertType::slope);

    const struct {
        const Zone *zone;
        std::optional<double> station;
        double offset, inner, outer;
    } rows[] = {
        {lane, 50, 3.5, 0, -0.07},
        {kerb, 50, 3.5, -0.07, 0.08},
        {footway, 50, 5.5, 0.08, 0.05},
        {verge, 0, 9, 0.05, -0.35},
        {verge, 50, 9.5, 0.05, -0.55},
        {verge, 100.00005, 10, 0.05, -0.75},
        {verge, {}, 9, 0.05, -0.35},
        {verge, 101, 0, 0, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(testing::Message() << row.zone->getPriority() << " at " << row.station.value_or(-1));
        EXPECT_NEAR(zones.getZoneOffset(*row.zone, row.station), row.offset, 1e-9);
        EXPECT_NEAR(zones.getZoneVertOffset(*row.zone, row.station).inner, row.inner, 1e-9);
        EXPECT_NEAR(zones.getZoneVertOffset(*row.zone, row.station).outer, row.outer, 1e-9);
    }
    EXPECT_NEAR(footway->getSlopeAtSta(50), -1.5, 1e-9);
    EXPECT_NEAR(verge->getVertValueAtSta(50)->value, -15, 1e-9);

    // Between stations 40 and 60, the lane is 10 to 12 wide, and its slope changes from -2 % to a rise of 0.24.
    auto widening = std::make_unique<ZoneWidth>();
    widening->setStaStart(40);
    widening->setStaEnd(60);
    widening->setStartWidth(10);
    widening->setEndWidth(12);
    lane->zonewidth().append(std::move(widening));
    auto turn = std::make_unique<ZoneSlope>();
    turn->setStaStart(40);
    turn->setStaEnd(60);
    turn->setStartVertValue(-2);
    turn->setStartVertType(EnumZoneVertType::slope);
    turn->setEndVertValue(0.24);
    turn->setEndVertType(EnumZoneVertType::vertDistance);
    lane->zoneslope().append(std::move(turn));
    EXPECT_NEAR(lane->getWidthAtSta(50), 11, 1e-9);
    EXPECT_NEAR(lane->getSlopeAtSta(60), 2, 1e-9);
    EXPECT_NEAR(lane->getVertValueAtSta(50)->value, 0, 1e-9);
    EXPECT_NEAR(lane->getWidthAtSta(61), 3.5, 1e-9);
    EXPECT_FALSE(lane->getCutFillAtSta(50));
}
