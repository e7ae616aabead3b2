// A base in a project without a geoid: what its rovers measure, and what becomes of that when a geoid is chosen.
#include "basecrew.h"

#include "job/points/ellipsoidalheight.h"

namespace {

// Of the geoid EGM96 below the ellipsoid, by cs2cs EPSG:32611+5773 EPSG:4979.
constexpr double atMark = 13.0111, atFirst = 13.0105, atSecond = 13.0034, atFar = 12.8820;

struct Site : Crew {
    Site()
    {
        EXPECT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", mapping.filePath("egm96.gtx")));
        EXPECT_TRUE(dictionary.openFolder(mapping.path()));
        connect();
        coordSys.convertHeights = [this] {
            SiteFit::Effect effect;
            ASSERT_FALSE(SiteFit(project).apply(positions, &effect));
            converted = effect.movedPoints;
        };
    }
    /// As the window does.
    void setUpOn(const QString &name)
    {
        const CgPointQM &point = *points.FindPoint(name);
        const KnownPosition there = KnownPosition::ofPoint(*this, *points.pointRecord(name), points.positionOf(point));
        ASSERT_TRUE(base->setUp({.mark = there.geodetic,
            .origin = point.hasGeodetic() ? BasePlace::Known : BasePlace::OnGrid,
            .point = points.pointRecord(name)}));
        start();
    }
    double elevationOf(const QString &name) const { return points.pointRecord(name).value_or(Pnt()).z; }
    bool isEllipsoidal(const QString &name) { return points.ellipsoidal().contains(*points.FindPoint(name)); }

    QTemporaryDir mapping;
    PntXYZ known = [this] {
        PntXYZ place = onGrid(mark);
        place.z += atMark;
        return place;
    }();
    const GeodeticPosition first = at(300, 400, 5), second = at(-200, 900, 8), far = at(-6000, 7000, 40);
    int converted = 0;
};

} // namespace

TEST(BaseWithoutGeoid, AtAnElevationMakesElevationsThatStayWhenAGeoidIsChosen)
{
    for (const bool isTyped : {true, false}) {
        SCOPED_TRACE(isTyped ? "on typed coordinates" : "on a known point");
        Site site;
        if (isTyped) {
            ASSERT_TRUE(site.base->setUp({.mark = site.coordSys.positionsOnGrid().toWgs84(site.known),
                .origin = BasePlace::OnGrid,
                .typed = site.known}));
            site.start();
        } else {
            site.type("1", site.known);
            site.setUpOn("1");
        }
        EXPECT_EQ(site.answers.log, QStringList("usual"));
        site.measure("T", site.first);
        site.measure("FAR", site.far);
        // The next day's base stands on what was measured.
        site.gnss.Disconnect();
        site.receiver.restart();
        site.receiver.with([&](ReceiverWorld &world) {
            world.mark = {site.first.latitude, site.first.longitude, site.first.height};
        });
        site.connect();
        site.setUpOn("T");
        site.measure("U", site.second);

        const auto expectElevations = [&](const char *when) {
            SCOPED_TRACE(when);
            EXPECT_NEAR(site.elevationOf("T"), site.first.height + atFirst, right);
            EXPECT_NEAR(site.elevationOf("U"), site.second.height + atSecond, 0.01); // flat, without a geoid
            EXPECT_FALSE(site.isEllipsoidal("T"));
            EXPECT_FALSE(site.isEllipsoidal("U"));
        };
        expectElevations("without a geoid");
        site.answers.log.clear();
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM83-11", "egm96.gtx", {}}));
        EXPECT_EQ(site.converted, 1) << "the geoid is not as high there as at the base";
        EXPECT_NEAR(site.elevationOf("FAR"), site.far.height + atFar, right);
        expectElevations("with a geoid");
        site.expectMisfit(0);
        site.settle();
        EXPECT_EQ(site.answers.log, QStringList("started"));
        site.measure("U", site.second);
        expectElevations("from a base that knows its height");
        site.openProject("Mill Lane");
        ASSERT_FALSE(site.project.Replay(ReplayMode::RecomputeAll));
        expectElevations("opened again");
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        expectElevations("without a geoid again");
    }
}

TEST(BaseWithoutGeoid, AtItsTrueHeightMakesEllipsoidalHeightsThatAGeoidConverts)
{
    Site site;
    ASSERT_TRUE(site.base->setUp({.mark = site.mark}));
    site.start();
    EXPECT_TRUE(site.answers.log.isEmpty());
    site.measure("T", site.first);
    EXPECT_NEAR(site.elevationOf("T"), site.first.height, right);
    EXPECT_TRUE(site.isEllipsoidal("T"));
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM83-11", "egm96.gtx", {}}));
    EXPECT_EQ(site.converted, 1);
    EXPECT_NEAR(site.elevationOf("T"), site.first.height + atFirst, right);
    site.expectMisfit(0);
}

TEST(BaseWithoutGeoid, OfAnotherHandheldIsKnownByThePointUnderIt)
{
    for (const bool isAtElevation : {true, false}) {
        SCOPED_TRACE(isAtElevation ? "given the point's elevation" : "given its true height");
        Site site;
        const PntXYZ given = isAtElevation ? site.known : site.onGrid(site.mark);
        ASSERT_TRUE(site.base->setUp({.mark = site.coordSys.positionsOnGrid().toWgs84(given)}));
        site.start();
        site.gnss.Disconnect();
        site.base = std::make_unique<BaseCourse>(site.desk());
        site.newProject("Of the rover");
        site.type("101", site.known);
        site.answers.log.clear();
        site.measure("T", site.first);
        EXPECT_EQ(site.isEllipsoidal("T"), !isAtElevation);
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM83-11", "egm96.gtx", {}}));
        EXPECT_EQ(site.converted, !isAtElevation);
        EXPECT_NEAR(site.elevationOf("T"), site.first.height + atFirst, right);
        EXPECT_TRUE(site.answers.log.isEmpty());
        site.measure("U", site.second);
        site.measure("V", site.second);
        EXPECT_EQ(site.answers.log, isAtElevation ? QStringList("old place") : QStringList());
    }
}

// It was set up on an elevation, and goes on sending that.
TEST(BaseWithoutGeoid, LeftRunningForTheNextProjectStillMakesElevations)
{
    for (const bool hasGeoidFirst : {false, true}) {
        SCOPED_TRACE(hasGeoidFirst ? "the next one has a geoid" : "it gets a geoid later");
        Site site;
        site.type("1", site.known);
        site.setUpOn("1");
        site.newProject("Next");
        const auto takeGeoid = [&site] {
            ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM83-11", "egm96.gtx", {}}));
        };
        if (hasGeoidFirst)
            takeGeoid();
        site.measure("T", site.first);
        if (!hasGeoidFirst)
            takeGeoid();
        EXPECT_EQ(site.converted, 0);
        EXPECT_NEAR(site.elevationOf("T"), site.first.height + atFirst, right);
        ASSERT_FALSE(SiteFit(site.project).apply(site.positions));
        EXPECT_NEAR(site.elevationOf("T"), site.first.height + atFirst, right) << "computed again";
    }
}

TEST(BaseWithoutGeoid, IsNotWhereARoverStandsThatTellsNothingOfIt)
{
    Site site;
    site.type("101", site.known);
    const GeodeticPosition there = site.coordSys.positionsOnGrid().toWgs84(site.known);
    GnssPointRecord checked;
    std::tie(checked.latitude, checked.longitude, checked.height)
        = std::tuple(there.latitude, there.longitude, there.height + 0.02);
    site.base->noteHeard(checked);
    EXPECT_EQ(site.countOf("BP"), 0);
}
