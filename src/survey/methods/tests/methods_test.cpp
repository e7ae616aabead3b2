#include "foundation/geometry/cogocalc.h"
#include "job/orientate.h"
#include "survey/methods/linemethods.h"
#include "survey/methods/lineshots.h"
#include "survey/methods/offsetshots.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>

namespace {

void expectAt(const std::optional<PntXYZ> &place, const PntXYZ &wanted)
{
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->x, wanted.x, 1e-6);
    EXPECT_NEAR(place->y, wanted.y, 1e-6);
    EXPECT_NEAR(place->z, wanted.z, 1e-6);
}

Shot onFace(int face, const Shot &shot)
{
    return face == 1 ? shot : Shot{normang(shot.horizontal + 180), 360 - shot.zenith, shot.slope, shot.targetHeight};
}

const MeasuredLine wall{{0, 10, 100}, {10, 10, 101}};

} // namespace

TEST(OffsetShots, AreTheSameOnEitherFace)
{
    const CSurveyUtility units;
    const ReductionRules rules{units};
    for (const auto &[first, second] : {std::pair{1, 1}, {1, 2}, {2, 1}, {2, 2}}) {
        const Shot prism = onFace(second, {355, 90, 50, 2});
        const Shot beside = angleOffsetShot(onFace(first, {5, 80}), prism, rules).value();
        EXPECT_NEAR(beside.horizontal, 5, 1e-9);
        EXPECT_NEAR(beside.slope, 49.2404, 1e-4);
        EXPECT_NEAR(distanceInPlan(beside, prism, rules), 8.6824, 1e-4);
        const Shot above = remoteHeightShot(onFace(first, {5, 70}), prism, rules).value();
        EXPECT_NEAR(above.horizontal, 355, 1e-9);
        EXPECT_NEAR(vdist(above), 18.1985, 1e-4);
        EXPECT_EQ(above.targetHeight, 0);
        EXPECT_NEAR(heightAboveGround(above, prism, rules), 20.1985, 1e-4);
        EXPECT_NEAR(distanceOffsetShot(prism, {.right = 50}).horizontal, 40, 1e-9);
    }
    EXPECT_NEAR(distanceOffsetShot({10, 90, 2, 0}, {.further = -3}).horizontal, 190, 1e-9) << "behind the instrument";
}

TEST(OffsetShots, LieOverThePrismHoweverHighTheyAre)
{
    const CSurveyUtility units;
    const ReductionRules rules{units, 1, true};
    for (const double zenith : {95.0, 84.3, 45.0}) {
        const Shot above = remoteHeightShot({0, zenith}, {0, 90, 1000, 2}, rules).value();
        EXPECT_NEAR(reduceSight(above, rules).horizontal, 1000, 1e-4) << "a level sight is not shortened";
        const Shot taped = shotWithDistance({0, zenith}, 1000, false, rules).value();
        EXPECT_NEAR(reduceSight(taped, rules).horizontal, 1000, 1e-4);
    }
}

// The centre of a round column is 3 away in plan. Its radius is 0.3 or 0.74, and the prism is held at its side.
TEST(OffsetShots, HitTheMiddleHoweverSteepTheSightIs)
{
    const CSurveyUtility units;
    for (const bool curvature : {false, true})
        for (const double aside : {0.3, 0.74})
            for (double zenith = 12; zenith <= 168; zenith += 12) {
                SCOPED_TRACE(zenith);
                const ReductionRules rules{units, 1, curvature};
                const double away = std::hypot(3, aside), up = 3 / std::tan(degToRad(zenith));
                const Shot prism{20 + cogo_radToDeg(std::atan2(aside, 3)), cogo_radToDeg(std::atan2(away, up)),
                    std::hypot(away, up), 1.6};
                const Shot sight{20, zenith};
                const Shot beside = angleOffsetShot(sight, prism, rules).value();
                EXPECT_NEAR(beside.horizontal, 20, 1e-9);
                EXPECT_EQ(beside.targetHeight, 1.6);
                EXPECT_NEAR(reduceSight(beside, rules).horizontal, 3, 1e-5);
                EXPECT_NEAR(reduceSight(beside, rules).vertical, up, 1e-5);
                const Shot taped = distanceOffsetShot(prism, {.further = 3 - away, .up = -up});
                EXPECT_NEAR(hdist(taped), 3, 1e-9);
                EXPECT_NEAR(vdist(taped), 0, 1e-9);
            }
}

TEST(OffsetShots, AreRefusedWhereTheyMeanNothing)
{
    const CSurveyUtility units;
    const ReductionRules rules{units};
    EXPECT_FALSE(angleOffsetShot({100, 90}, {0, 90, 50, 2}, rules));
    EXPECT_FALSE(remoteHeightShot({0, 0}, {0, 90, 50, 2}, rules));
    EXPECT_FALSE(shotWithDistance({0, 359.95}, 5, false, rules));
    for (const double azimuth : {90, 180, 270})
        EXPECT_FALSE(shotOntoPlane({0, 80}, {5, 0, 0}, azimuth, wall.first, wall.second, rules)) << azimuth;
}

TEST(LineShots, StandWhereASideShotWould)
{
    struct Site : PointSource {
        std::optional<Pnt> pointRecord(const QString &) const override { return Pnt(station); }
        PntXYZ station{1000, 2000, 100};
    } site;
    COrientate setup(&site);
    setup.SetOccupiedPoint("1");
    setup.backsightAzimuth = 30;
    setup.backsightShot = {10, 90};
    setup.instrumentHeight = 1.6;
    setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    const CSurveyUtility units;
    const ReductionRules rules{units, 0.9996, true};
    LineShots shots;
    shots.station = site.station;
    for (const int face : {1, 2}) {
        const Shot sight = onFace(face, {70, 95, 1200, 1.4});
        shots.all[1] = {sight, 1.6, 90};
        expectAt(reduceObservation(sight, setup, rules), shots.placeOf(1, rules));
    }
    EXPECT_FALSE(crds_xyDefined(shots.placeOf(0, rules))) << "not measured yet";
}

TEST(LineMethods, TakeTheElevationOfTheLineAbreast)
{
    for (const auto &[east, elevation] : {std::pair{4.0, 100.4}, {5, 100.5}, {-10, 99}, {25, 102.5}})
        expectAt(perpendicularFootOnLine(wall, {east, 3, 7}), {east, 10, elevation});
    expectAt(cornerOf(wall, {{20, 0, 104}, {20, 5, 104}}), {20, 10, 103});
    EXPECT_FALSE(cornerOf(wall, {{0, 0, 0}, {-5, 0, 0}}));
    EXPECT_FALSE(perpendicularFootOnLine({wall.first, wall.first}, {1, 1, 1}));
    const MeasuredLine edge{{10, 10, 100}, {10.004, 10, 103}}; // vertical, but for errors of measurement
    EXPECT_FALSE(perpendicularFootOnLine(edge, {1, 1, 1}));
    EXPECT_FALSE(offsetFromLine(edge, {5, 0, 0}, {.right = 1}, 1));
    EXPECT_FALSE(cornerOf(wall, edge));
    EXPECT_FALSE(isDefined(perpendicularFootOnLine({wall.first, {10, 10, undefined}}, {4, 0, 5})->z));
}

TEST(LineMethods, OffsetsAreSeenFromTheStationWhicheverWayTheLineWasMeasured)
{
    const LineOffsets offsets{.right = 2, .behind = 1, .up = 0.5};
    expectAt(offsetFromLine(wall, {5, 0, 0}, offsets, 0.5), {1, 10.5, 100.6});
    expectAt(offsetFromLine({wall.second, wall.first}, {5, 0, 0}, offsets, 1), {12, 11, 101.7});
    expectAt(offsetFromLine(wall, {5, 30, 0}, offsets, 1), {-2, 9, 100.3});
}

TEST(Trilateration, HasASideAndNeedsCirclesThatMeet)
{
    const PntXYZ a{0, 0, 7}, b{10, 0, 9};
    expectAt(trilaterate(a, 6, b, 8, true, 1), {3.6, -4.8, 7});
    expectAt(trilaterate(a, 12, b, 16, false, 0.5), {3.6, 4.8, 7});
    EXPECT_FALSE(trilaterate(a, 4, b, 5, true, 1));
    EXPECT_FALSE(trilaterate(a, 6, a, 6, true, 1));
}
