#include "job/jobstate.h"
#include "job/tests/pointproject.h"
#include "survey/setup/checks.h"
#include "survey/setup/circlesetting.h"

#include <gtest/gtest.h>

#include <map>

namespace {

struct Site : PointSource {
    Site()
    {
        job.orientation.setPoints(this);
        job.orientation.SetOccupiedPoint("1");
        job.orientation.SetBacksightPoint("2");
        job.orientation.instrumentHeight = 1.5;
    }
    std::optional<Pnt> pointRecord(const QString &name) const override
    {
        return points.contains(name) ? std::optional(points.at(name)) : std::nullopt;
    }
    std::map<QString, Pnt> points{{"1", {0, 0, 100}}, {"2", {0, 999.6, 110}}};
    JobState job;
};

TEST(BacksightShot, IsComparedOnTheGroundWithCurvatureOnEitherFace)
{
    Site site;
    site.job.scale.dcalc_applyScaleFactor(true);
    site.job.scale.cogoCalc_setScaleFactor(0.9996);
    site.job.curvature = true;
    const double zenith = 90 - cogo_radToDeg(std::atan(0.01));
    const double bulge = 0.86 * 1000 * 1000 / (2 * 6370000.0);
    for (const Shot &shot : {Shot{5, zenith, std::hypot(1000, 10), 1.5}, Shot{185, 360 - zenith, undefined, 1.5}}) {
        SetupRecord setup{.orientation = site.job.orientation};
        setup.orientation.backsightShot = shot;
        ComputeOrientationResult(setup, site.job);
        EXPECT_NEAR(setup.elevationDifference, bulge, 1e-6);
        if (isDefined(shot.slope))
            EXPECT_NEAR(setup.distanceDifference, -10 * 1.86 * 1000 / (2 * 6370000.0), 1e-6);
        else
            EXPECT_FALSE(isDefined(setup.distanceDifference));
    }
    EXPECT_NEAR(stationElevation({{0, 270, 1000, 1.5}, 1.6, 100}, site.job), 99.9 - bulge, 1e-9);
}

TEST(BacksightShot, HoldsTheErrorOfItsHeightAgainstAnAngle)
{
    EXPECT_NEAR(elevationTolerance(100, 30), 0.01454, 1e-5);
    EXPECT_NEAR(elevationTolerance(5, 30), 0.00073, 1e-5);
}

TEST(BacksightCheck, ComparesOnFaceOneAndKeepsTheSignOfTheHeight)
{
    Site site;
    site.job.orientation.backsightShot = {359.999, 90, 999.6, 1.5};
    const BacksightCheck check = checkBacksight({180.001, 270, 999.5, 1.6}, site.job);
    EXPECT_NEAR(check.readingDifference, 0.002, 1e-9);
    EXPECT_NEAR(check.zenithDifference, 0, 1e-9);
    EXPECT_NEAR(check.heightDifference, -0.1, 1e-9);
    EXPECT_NEAR(check.distanceDifference(), 0.1, 1e-9);
}

TEST(BacksightCheck, ComparesWithTheBacksightsElevationOfNow)
{
    Site site;
    const Shot shot{0, 90, 999.6, 1.5}; // level, and the instrument is as high as the target
    site.job.orientation.backsightShot = shot;
    EXPECT_NEAR(checkBacksight(shot, site.job).elevationDifference(), 10, 1e-9);
    site.points["2"].z = 100.312; // levelled after the set-up
    const BacksightCheck check = checkBacksight(shot, site.job);
    EXPECT_NEAR(check.elevationDifference(), 0.312, 1e-9);
    EXPECT_EQ(check.heightDifference, 0) << "the instrument stands as it did";
    EXPECT_FALSE(isDefined(checkBacksight({0, 90, undefined, 1.5}, site.job).elevationDifference())) << "angles only";
    site.points["2"].z = undefined;
    EXPECT_FALSE(isDefined(checkBacksight(shot, site.job).elevationDifference()));
}

TEST(CircleSetting, KnowsWhatBecameOfTheCircle)
{
    enum Outcome { Set, Unchanged, Unknown };
    const struct {
        const char *name;
        std::optional<double> before;
        bool isAcknowledged;
        std::optional<double> after;
        Outcome outcome;
        double sent = undefined;
    } rows[] = {
        {"set", 30, true, {}, Set, 0},
        {"crept a little", 29.99, true, {}, Set, 359.99},
        {"turned left", 25, true, {}, Unchanged},
        {"turned right", 35, true, {}, Unchanged},
        {"silent", {}, true, {}, Unchanged},
        {"set without an answer", 30, false, 0, Set, 0},
        {"refused", 30, false, 30, Unchanged, 0},
        {"silent since", 30, false, {}, Unknown, 0},
        {"somewhere else", 30, false, 350, Unknown, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        SetupRecord setup{.orientation = COrientate(), .circle = CircleChoice::Zero};
        setup.orientation.backsightShot = {30, 90};
        double sent = undefined;
        const auto failure = setCircleFor(setup, CSurveyUtility(),
            {[&] { return isDefined(sent) ? row.after : row.before; },
                [&](double reading) { return sent = reading, row.isAcknowledged; }});
        EXPECT_EQ(!failure ? Set : failure->isCircleUnknown ? Unknown : Unchanged, row.outcome);
        EXPECT_NEAR(isDefined(sent) ? sent : -1, isDefined(row.sent) ? row.sent : -1, 1e-9);
        EXPECT_NEAR(setup.orientation.backsightShot.horizontal, row.outcome == Set ? 0 : 30, 1e-9);
    }
}

TEST(DirectionLine, EndsAtTheEdgeOfTheMapButIsNeverShort)
{
    const PntXYZ low{-10, -100}, high{100, 50};
    EXPECT_NEAR(directionLineEnd({0, 0}, 45, low, high, 20).x, 50, 1e-9);
    EXPECT_NEAR(directionLineEnd({0, 0}, 180, low, high, 20).y, -100, 1e-9);
    EXPECT_NEAR(directionLineEnd({0, 0}, 270, low, high, 20).x, -20, 1e-9);
    EXPECT_NEAR(directionLineEnd({200, 0}, 0, low, high, 20).y, 20, 1e-9);
}

} // namespace
