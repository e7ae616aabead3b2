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
    EXPECT_TRUE(orientation.IsComplete(false));
    EXPECT_FALSE(reduceObservation({90, 90, 100, 2}, orientation, {units}));
    orientation.observationSet = true;
    points.points.erase("S");
    EXPECT_FALSE(reduceObservation({90, 90, 100, 2}, orientation, {units})) << "the station was deleted";
}

TEST_F(Reduction, ASetupFollowsItsPoints)
{
    points.add("B", 1000, 2100, 50);
    orientation.SetBacksightPoint("B");
    const PntXYZ before = *reduceObservation({90, 90, 100, 2}, orientation, {units});
    points.points["S"].x += 10;
    points.points["S"].z += 1;
    points.points["B"].x += 10;
    const auto now = reduceObservation({90, 90, 100, 2}, orientation, {units});
    ASSERT_TRUE(now);
    EXPECT_NEAR(now->x, before.x + 10, 1e-9);
    EXPECT_NEAR(now->y, before.y, 1e-9);
    EXPECT_NEAR(now->z, before.z + 1, 1e-9);
}

TEST_F(Reduction, ASetupIsLostWhenItsNamesStandForOtherMarks)
{
    points.add("B", 1000, 2100, 50);
    orientation.SetBacksightPoint("B");
    const Pnt station = points.points["S"], backsight = points.points["B"];
    EXPECT_FALSE(orientation.isInvalidatedByMoveFrom(station));
    points.points["B"].y += 10;
    points.points["B"].z += 10;
    EXPECT_FALSE(orientation.isInvalidatedByMoveFrom(backsight)) << "the instrument looks the same way";
    points.points["B"].x += 10;
    EXPECT_TRUE(orientation.isInvalidatedByMoveFrom(backsight));
    points.points["S"].z += 1;
    EXPECT_TRUE(orientation.isInvalidatedByMoveFrom(station));
}

TEST_F(Reduction, TheAzimuthIsThatToTheBacksightPoint)
{
    points.points["B"].x = 1000;
    orientation.SetBacksightPoint("B");
    EXPECT_TRUE(orientation.IsComplete(true));
    EXPECT_NEAR(orientation.backsightAzimuth, 0, 1e-12);
    EXPECT_TRUE(orientation.IsBacksightPoint("b", InstrumentKind::TotalStation));
    points.add("b", 1100, 2000);
    EXPECT_FALSE(orientation.IsBacksightPoint("b", InstrumentKind::TotalStation)) << "another point";
    EXPECT_FALSE(orientation.IsBacksightPoint("B", InstrumentKind::GnssRover)) << "GNSS stands on no point";
    EXPECT_TRUE(orientation.pointDeleted("B"));
    EXPECT_FALSE(orientation.IsComplete(false));
    EXPECT_NEAR(orientation.backsightAzimuth, 0, 1e-12);
}

} // namespace
