#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/stationstate.h"

#include <gtest/gtest.h>

TEST(Cogo, AzimuthTurnsClockwiseFromNorth)
{
    const struct {
        PntXYZ to;
        double azimuth;
    } rows[] = {
        {{0, -5}, 180}, {{-5, 0}, 270}, {{5, 0}, 90}, {{0, 0}, 0}, {{-1, 1}, 315}, {{-1, -1}, 225}, {{-1e-30, 5}, 0}};
    for (const auto &row : rows)
        EXPECT_DOUBLE_EQ(azm({0, 0}, row.to), row.azimuth) << row.to.x << ' ' << row.to.y;
}

TEST(Cogo, AngleAtAPoint)
{
    EXPECT_DOUBLE_EQ(shrtang({0, 1}, {0, 0}, {0, -1}), -180);
    EXPECT_DOUBLE_EQ(shrtang({0, -1}, {0, 0}, {0, 1}), 180);
    EXPECT_DOUBLE_EQ(shrtang({0, 1}, {0, 0}, {1, 0}), 90);
    EXPECT_DOUBLE_EQ(shrtang({-1, 1}, {0, 0}, {1, 1}), 90);
    EXPECT_FALSE(isDefined(shrtang({0, 0}, {0, 0}, {1, 0})));
}

TEST(Cogo, SamePointsOnTheGround)
{
    EXPECT_EQ(cogoCalc_samePnts({0, 0}, {0, 0.00004}), 1);
    EXPECT_EQ(cogoCalc_samePnts({0, 0}, {0, 0.0001}), 0);
    EXPECT_EQ(cogoCalc_samePnts({0, 0}, {0, 0.00008}, 2.0), 1);
    EXPECT_EQ(cogoCalc_samePnts({}, {0, 0}), -1);
    EXPECT_EQ(cogoCalc_samePnts({0, 0}, {0, undefined}), -2);
}

TEST(Cogo, ScaleFactorActsOnlyWhenSwitchedOn)
{
    CogoScale scale;
    EXPECT_EQ(scale.cogoCalc_setScaleFactor(0.9996), 0.9996);
    EXPECT_EQ(scale.cogoCalc_getScaleFactor(), 1);
    scale.dcalc_applyScaleFactor(true);
    const double grid = scale.cogoCalc_getScaleFactor();
    EXPECT_EQ(grid, 0.9996);
    EXPECT_DOUBLE_EQ(traversed({0, 0}, 90, 1000, grid).x, 999.6);
    EXPECT_DOUBLE_EQ(dist({0, 0}, {999.6, 0}, grid), 1000);
    EXPECT_EQ(scale.cogoCalc_setScaleFactor(0.0005), 1);
    EXPECT_EQ(scale.cogoCalc_setScaleFactor(undefined), 1);
}

TEST(Cogo, TraverseTakesTheElevationWhenThereIsOne)
{
    Pnt target(1, 2, 3);
    target.name = "12";
    dcalc_trav(PntXYZ{10, 20}, 90, 5, target);
    EXPECT_TRUE(target.IsNear({15, 20, 3}, 1e-9));
    dcalc_trav(PntXYZ{10, 20, 7}, 180, 5, target);
    EXPECT_TRUE(target.IsNear({10, 15, 7}, 1e-9));
    EXPECT_EQ(target.name, "12");

    target.id = 9;
    trav({0, 0}, undefined, 5, target);
    EXPECT_FALSE(isDefined(target.x));
    EXPECT_EQ(target.id, 9);
    EXPECT_TRUE(target.name.isEmpty());
}

TEST(Cogo, ObservationsAreReducedAndBack)
{
    const struct {
        double hdist, vdist, zenith, slope;
    } rows[] = {{100, 0, 90, 100}, {3, 4, 36.86989764584402, 5}, {0, 12, 0, 12}, {0, -12, 180, 12}, {0.0005, 0, 90, 0}};
    for (const auto &row : rows) {
        const auto sight = tscalc_zenithAndSlopeFromHV(row.hdist, row.vdist);
        EXPECT_NEAR(sight.zenith, row.zenith, 1e-9);
        EXPECT_NEAR(sight.slope, row.slope, 1e-9);
        if (row.slope > 0) {
            const auto reduced = tscalc_hvFromZenithAndSlope(row.zenith, row.slope);
            EXPECT_NEAR(reduced.hdist, row.hdist, 1e-9);
            EXPECT_NEAR(reduced.vdist, row.vdist, 1e-9);
        }
    }
    EXPECT_EQ(tscalc_hvFromZenithAndSlope(45, 0.00005).hdist, 0);
}

TEST(Cogo, ObservedPointInBothFaces)
{
    const Pnt station(1000, 2000, 50);
    Pnt seen;
    // The backsight is due north of the station, with a circle reading of 10. The target is due east, with a reading of
    // 100.
    calc_pt({100, 90, 40, 1.5}, 180, 10, station, 1.7, seen);
    EXPECT_TRUE(seen.IsNear({1040, 2000, 50.2}, 1e-9));
    calc_pt({280, 270, 40, 1.5}, 180, 10, station, 1.7, seen);
    EXPECT_TRUE(seen.IsNear({1040, 2000, 50.2}, 1e-9));

    calc_pt({100, 90, 40, 1.5}, 180, 10, Pnt(1000, 2000), 1.7, seen);
    EXPECT_TRUE(seen.Is2d()) << "a station without elevation gives none";
}

TEST(Cogo, ObservationThatWouldSeeAPoint)
{
    const Pnt station(1000, 2000, 50), target(1030, 2040, 62);
    const Shot shot = shotcalc_shotToPnt(25, 15, station, 1.6, 1.4, target);
    Pnt seen;
    calc_pt(shot, 195, 25, station, 1.6, seen);
    EXPECT_TRUE(seen.IsNear(target, 1e-9));

    const Shot level = shotcalc_shotToPnt(0, 0, Pnt(1000, 2000), 1.6, 1.4, target);
    EXPECT_DOUBLE_EQ(level.zenith, 90);
    EXPECT_DOUBLE_EQ(level.slope, 50);
    const Shot plumb = shotcalc_shotToPnt(0, 0, station, 1.5, 1.5, Pnt(1000, 2000, 40));
    EXPECT_DOUBLE_EQ(plumb.zenith, 180);
    EXPECT_DOUBLE_EQ(plumb.slope, 10);
}

TEST(CogoRecords, TellWhatTheyHold)
{
    EXPECT_FALSE(Pnt().IsDefined());
    EXPECT_FALSE(Pnt().Is2d());
    EXPECT_TRUE(Pnt(1, 2).Is2d());
    EXPECT_TRUE(Pnt(1, 2, 3).IsDefined());
    EXPECT_TRUE(Pnt(1, 2).IsNear({1.0009, 2}, 0.001)) << "both without elevation";
    EXPECT_FALSE(Pnt(1, 2).IsNear({1, 2, 0}, 0.001));
    EXPECT_FALSE(Pnt(1, 2, 3).IsNear({1, 2, 3.0011}, 0.001));
}

TEST(CogoRecords, AnEmptiedSetUpKeepsTheProjectsUnits)
{
    TscStat state;
    EXPECT_EQ(state.method, TscStat::SideShot);
    state.directionDisplayFormat = 2;
    state.localization.scale = 0.9996;
    state.file = "Site";
    state.stake.station = 100;
    svstate_init(state);
    EXPECT_EQ(state.directionDisplayFormat, 2);
    EXPECT_EQ(state.localization.scale, 1);
    EXPECT_TRUE(state.file.isEmpty());
    EXPECT_FALSE(isDefined(state.stake.station));
}
