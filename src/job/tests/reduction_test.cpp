#include "job/tests/jobfixture.h"

#include "job/reduction.h"

namespace {

struct Reduction : testing::Test {
    Reduction()
    {
        points.add("S", 1000, 2000, 100);
        points.add("B", 1100, 2100);
        orientation.SetOccupiedPoint("S");
        orientation.backsightAzimuth = 45;
        orientation.backsightShot.horizontal = 0;
        orientation.instrumentHeight = 1.5;
        orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;
    }
    KnownPoints points;
    COrientate orientation{&points};
    CSurveyUtility units;
};

TEST_F(Reduction, GivesTheObservedPoint)
{
    const struct {
        const char *name;
        Shot shot;
        double scale;
        bool curvature;
        double x, y, z;
    } rows[] = {
        {"level sight", {90, 90, 100, 2}, 1, false, 1070.710678, 1929.289322, 99.5},
        {"curvature lifts it", {90, 90, 100, 2}, 1, true, 1070.710678, 1929.289322, 99.500675},
        {"straight up", {90, 0, 10, 0}, 1, true, 1000, 2000, 111.5},
        {"scale moves the plan only", {315, 90, 100, 2}, 0.9996, false, 1000, 2099.96, 99.5},
        {"second face", {270, 270, 100, 2}, 1, false, 1070.710678, 1929.289322, 99.5},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto point = reduceObservation(row.shot, orientation, {units, row.scale, row.curvature});
        ASSERT_TRUE(point);
        EXPECT_NEAR(point->x, row.x, 1e-6);
        EXPECT_NEAR(point->y, row.y, 1e-6);
        EXPECT_NEAR(point->z, row.z, 1e-6);
    }
}

TEST_F(Reduction, SouthAzimuthsGiveTheSamePlace)
{
    units.SetDirectionType(1);
    orientation.backsightAzimuth = 225;
    const auto point = reduceObservation({90, 90, 100, 2}, orientation, {units});
    ASSERT_TRUE(point);
    EXPECT_NEAR(point->x, 1070.710678, 1e-6);
    EXPECT_NEAR(point->y, 1929.289322, 1e-6);
}

TEST_F(Reduction, NeedsACompleteOrientation)
{
    points.points["S"].z = undefined;
    const auto flat = reduceObservation({90, 90, 100, 2}, orientation, {units});
    ASSERT_TRUE(flat);
    EXPECT_FALSE(isDefined(flat->z));
    orientation.observationSet = false;
    EXPECT_TRUE(orientation.IsComplete(false, units));
    EXPECT_FALSE(reduceObservation({90, 90, 100, 2}, orientation, {units}));
    orientation.observationSet = true;
    points.points.erase("S");
    EXPECT_FALSE(reduceObservation({90, 90, 100, 2}, orientation, {units})) << "the station was deleted";
}

TEST_F(Reduction, ASetupHoldsWhileItsPointsLieWhereTheyLay)
{
    const Pnt station = points.points["S"];
    Pnt &backsight = points.add("B", 1000, 2100, 50);
    orientation.SetBacksightPoint("B");
    const struct {
        const char *what;
        PntXYZ station, backsight;
        bool holds;
    } rows[] = {
        {"rounded", {1000.0004, 2000.0004, 100}, {1000.0004, 2100, 50}, true},
        {"station aside", {1000.01, 2000, 100}, {1000, 2100, 50}, false},
        {"station raised", {1000, 2000, 100.1}, {1000, 2100, 50}, false},
        {"station without elevation", {1000, 2000}, {1000, 2100, 50}, true},
        {"backsight aside", {1000, 2000, 100}, {1000.01, 2100, 50}, false},
        {"backsight farther and higher", {1000, 2000, 100}, {1000, 2150, 70}, true},
        {"put back", station, {1000, 2100, 50}, true},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        static_cast<PntXYZ &>(points.points["S"]) = row.station;
        static_cast<PntXYZ &>(backsight) = row.backsight;
        EXPECT_EQ(orientation.holds(), row.holds);
        EXPECT_EQ(reduceObservation({90, 90, 100, 2}, orientation, {units}).has_value(), row.holds);
    }
}

TEST_F(Reduction, AFreeStationHoldsWhileItsControlLiesWhereItLay)
{
    StationControl control;
    control.add(points.add("known", 1050, 2050, 100), false);
    control.add(points.add("known", 1050, 2050, 100), true);
    control.add(points.add("spire", 1500, 2500, 140), false);
    orientation.restOn(control);
    const auto holdsWith = [&](const char *name, const PntXYZ &place) {
        static_cast<PntXYZ &>(points.points[name]) = place;
        return orientation.holds();
    };
    EXPECT_TRUE(holdsWith("spire", {1500, 2500, 145})) << "its height was not measured";
    EXPECT_FALSE(holdsWith("spire", {1501, 2500, 145}));
    EXPECT_TRUE(holdsWith("spire", {1500, 2500, 140}));
    EXPECT_FALSE(holdsWith("known", {1050, 2050, 101}));
    orientation.holdForPresentPlaces();
    EXPECT_TRUE(orientation.holds()) << "the surveyor has set it up again";
}

TEST_F(Reduction, TheAzimuthIsThatToTheBacksightPoint)
{
    points.points["B"].x = 1000;
    orientation.SetBacksightPoint("B");
    EXPECT_TRUE(orientation.IsComplete(true, units));
    EXPECT_NEAR(orientation.backsightAzimuth, 0, 1e-12);
    EXPECT_TRUE(orientation.IsBacksightPoint("b", InstrumentKind::TotalStation));
    EXPECT_FALSE(orientation.IsBacksightPoint("B", InstrumentKind::GnssRover)) << "GNSS stands on no point";
    EXPECT_TRUE(orientation.pointDeleted("B", {}));
    EXPECT_FALSE(orientation.IsComplete(false, units));
    EXPECT_NEAR(orientation.backsightAzimuth, 0, 1e-12);
}

} // namespace
