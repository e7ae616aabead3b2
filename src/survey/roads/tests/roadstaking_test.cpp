#include "document/landxml.h"
#include "support/referenceroad.h"
#include "survey/roads/roadstaking.h"
#include "survey/stakeout/navigation.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

struct StakingARoad : testing::Test {
    RoadStaking begin(const QByteArray &xml, RoadStaking::Source source = {ElevationSource::Template})
    {
        QBuffer file;
        file.setData(xml);
        file.open(QIODevice::ReadOnly);
        LandXML reader;
        EXPECT_FALSE(reader.Parse(file, "road.xml"));
        LXDocQM &design = designs.emplace_back();
        design.take(reader.takeDocument());
        source.roadTemplate = design.gradeModels().first()->childList<GradeSurfaceQM>().first();
        return RoadStaking(*design.FindAlignment("Main"), source);
    }
    std::list<LXDocQM> designs;
};

void expectPoint(RoadStaking &staking, double station, double offset, const PntXYZ &wanted)
{
    SCOPED_TRACE(station);
    ASSERT_TRUE(staking.setStation(station));
    staking.setOffset(offset);
    const Pnt design = staking.pointTarget().value().design;
    EXPECT_LT(dist(design, wanted), 0.0001);
    EXPECT_NEAR(design.z, wanted.z, 0.0001);
}

const PntXYZ rightEdge{1025.7442, 5224.7650, 48.6575}; // at station 1230

TEST_F(StakingARoad, EachSourceGivesItsElevationAndTakesTheVerticalOffset)
{
    RoadStaking byTemplate = begin(referenceRoad());
    EXPECT_EQ(byTemplate.choice().side * byTemplate.choice().offset, -5);
    expectPoint(byTemplate, 1140, -3.5, {997.1709, 5140.1649, 47.93});
    expectPoint(byTemplate, 1230, 5, rightEdge);
    byTemplate.setAdjustment(-1); // a section point keeps its elevation with an adjustment, a free offset doesn't
    EXPECT_NEAR(byTemplate.designElevation(), 48.6575, 1e-9);
    byTemplate.setOffset(5.5);
    EXPECT_NEAR(byTemplate.designElevation(), 48.6775, 1e-9);
    EXPECT_FALSE(byTemplate.isBeyondSection());
    byTemplate.setOffset(-9);
    EXPECT_NEAR(byTemplate.designElevation(), 48.6575, 1e-9);
    EXPECT_TRUE(byTemplate.isBeyondSection());
    byTemplate.setOffset(1);
    byTemplate.stepOffset(1);
    EXPECT_EQ(byTemplate.choice().offset, 3.5);

    RoadStaking byProfile = begin(referenceRoad(), {ElevationSource::Profile});
    byProfile.setVerticalOffset(0.1);
    expectPoint(byProfile, 1230, 5, {rightEdge.x, rightEdge.y, 48.8875});

    const auto north = [](double, double northing) { return northing > 5200 ? 40 : undefined; };
    RoadStaking bySurface = begin(referenceRoad(), {.kind = ElevationSource::Surface, .surface = north});
    bySurface.setVerticalOffset(0.1);
    expectPoint(bySurface, 1230, 5, {rightEdge.x, rightEdge.y, 40.1});
    bySurface.setStation(1140);
    EXPECT_FALSE(isDefined(bySurface.pointTarget().value().design.z));
    EXPECT_FALSE(bySurface.slopeTarget());
}

// The left shoulder ends at 1200. On the right, a bay lies between lane and shoulder from there on.
TEST_F(StakingARoad, AnEdgeStaysTheSameWhereTheTemplateChanges)
{
    QByteArray xml = referenceRoad();
    const QByteArray shoulder = R"(<Zone priority="2" staStart="1000" staEnd="1460")";
    xml.replace(xml.indexOf(shoulder), shoulder.size(), R"(<Zone priority="2" staStart="1000" staEnd="1200")");
    xml.replace(xml.lastIndexOf(shoulder), shoulder.size(),
        R"(<Zone priority="2" staStart="1201" staEnd="1460" startWidth="3" startVertValue="-2" startVertType="slope"/>)"
        R"(<Zone priority="3" staStart="1000" staEnd="1460")");
    RoadStaking staking = begin(xml);
    EXPECT_EQ(staking.choice().side * staking.choice().offset, -5);
    const struct {
        double before, behind;
    } rows[] = {{0, 0}, {3.5, 3.5}, {5, 8}, {-3.5, -3.5}, {-5, -5}, {2, 2}};
    for (const auto &row : rows) {
        staking.setStation(1190);
        staking.setOffset(row.before);
        for (const auto &[direction, wanted] : {std::pair(1, row.behind), std::pair(-1, row.before)}) {
            staking.stepStation(direction, 20);
            EXPECT_EQ(staking.choice().side * staking.choice().offset, wanted) << row.before;
        }
    }
}

TEST_F(StakingARoad, WhereAZoneFollowsAnotherOnlyOneCounts)
{
    QByteArray xml = referenceRoad();
    const QByteArray lane = R"(<Zone priority="1" staStart="1000" staEnd="1460" startWidth="3.5")";
    xml.replace(xml.lastIndexOf(lane), lane.size(),
        R"(<Zone priority="1" staStart="1000" staEnd="1200" startWidth="3.5" startVertValue="-2" startVertType="slope"/>)"
        R"(<Zone priority="1" staStart="1200" staEnd="1460" startWidth="4")");
    RoadStaking staking = begin(xml);
    for (const auto &[station, edge] : {std::pair(1199.99, 5.0), {1200.0, 5.5}, {1200.01, 5.5}, {1460.0, 5.5}}) {
        staking.setStation(station);
        EXPECT_NEAR(staking.sectionCorners().back().offset, edge, 1e-9) << station;
    }
    staking.setStation(1190);
    staking.setOffset(3.5);
    for (const double edge : {4.0, 3.5}) {
        staking.stepStation(edge == 4 ? 1 : -1, 20);
        EXPECT_EQ(staking.choice().offset, edge);
    }
}

// A kerb with a height of 0.15 on both sides of the lane.
TEST_F(StakingARoad, AnUprightFaceIsStakedAtTheSamePointOnBothSides)
{
    QByteArray xml = referenceRoad();
    xml.replace(R"(<Zone priority="2")",
        R"(<Zone priority="2" staStart="1000" staEnd="1460" startWidth="0" startVertValue="0.15" startVertType="vertDistance"/>)"
        R"(<Zone priority="3")");
    RoadStaking staking = begin(xml);
    staking.setStation(1230);
    for (const double side : {-1, 1}) {
        SCOPED_TRACE(side);
        staking.setOffset(0);
        const double crown = staking.designElevation();
        staking.setOffset(3.5 * side);
        EXPECT_NEAR(staking.designElevation() - crown, -0.07, 1e-9) << "the foot";
        staking.stepOffset(int(side));
        EXPECT_NEAR(staking.designElevation() - crown, 0.08, 1e-9) << "the top";
        staking.setOffset(3.3 * side);
        staking.setAdjustment(0.2);
        EXPECT_NEAR(staking.designElevation() - crown, -0.07, 1e-9) << "a free offset that ends there";
        staking.setAdjustment(0);
    }
}

// The second section is listed from right to left, and the third has a vertical step at the centre.
TEST_F(StakingARoad, StoredSectionsAreSteppedFromEdgeToEdge)
{
    const RoadStaking::Source sections{.kind = ElevationSource::CrossSections, .sectionSurface = "Top"};
    QByteArray xml = referenceRoad(), stored;
    for (const auto &[station, points] : {std::pair("1100", "-5 43 -3 44 0 44 3 44 5 43"),
             {"1120", "5 43 3 44 0 44 -3 44 -5 43"}, {"1140", "-5 43 -3 44 0 44 0 44.2 3 44.2 5 43.2"}})
        stored += QStringLiteral(R"(<CrossSect sta="%1"><CrossSectSurf name="Top"><PntList2D>%2</PntList2D>)"
                                 "</CrossSectSurf></CrossSect>")
                      .arg(station, points)
                      .toUtf8();
    RoadStaking staking
        = begin(xml.replace("</Alignment>", "<CrossSects>" + stored + "</CrossSects></Alignment>"), sections);
    const auto chosen = [&staking] { return staking.choice().side * staking.choice().offset; };
    for (const double station : {1100, 1120, 1140}) {
        SCOPED_TRACE(station);
        ASSERT_TRUE(staking.setStation(station));
        EXPECT_EQ(staking.sectionCorners().front().offset, -5);
        for (const auto &[free, direction, next] : {std::tuple(-4, 1, -3), {-4, -1, -5}, {4, -1, 3}, {4, 1, 5}}) {
            staking.setOffset(free);
            staking.stepOffset(direction);
            EXPECT_EQ(chosen(), next);
        }
        staking.stepOffset(1);
        EXPECT_EQ(chosen(), 5) << "the last one";
    }
    staking.setOffset(0);
    EXPECT_EQ(staking.designElevation(), 44);
    staking.stepOffset(1);
    EXPECT_EQ(staking.designElevation(), 44.2);
    staking.stepOffset(1);
    for (const int direction : {-1, -1, 1, 1}) {
        EXPECT_EQ(chosen(), 3);
        staking.stepStation(direction, 0);
    }
    EXPECT_EQ(chosen(), 3);
}

TEST_F(StakingARoad, AnEdgeRunsToThePointOfItsTaper)
{
    QByteArray xml = referenceRoad();
    const QByteArray shoulder = R"(<Zone priority="2")";
    xml.replace(xml.lastIndexOf(shoulder), shoulder.size(),
        R"(<Zone priority="2" staStart="1000" staEnd="1200" startWidth="2" endWidth="0" startVertValue="0" startVertType="slope"/>)"
        R"(<Zone priority="3")");
    RoadStaking staking = begin(xml);
    staking.setStation(1100);
    staking.setOffset(4.5);
    for (const double edge : {4.0, 3.5, 3.5}) {
        staking.stepStation(1, 50);
        EXPECT_NEAR(staking.choice().offset, edge, 1e-9);
    }
    staking.setStation(1200);
    staking.setOffset(3.5);
    staking.stepOffset(1);
    EXPECT_NEAR(staking.choice().offset, 5, 1e-9) << "no tap for an edge without a width";
}

TEST_F(StakingARoad, AZoneThatBeginsWhereATaperEndsIsStakedFromThere)
{
    QByteArray xml = referenceRoad();
    const QByteArray shoulder = R"(<Zone priority="2")";
    xml.replace(xml.lastIndexOf(shoulder), shoulder.size(),
        R"(<Zone priority="2" staStart="1000" staEnd="1200" startWidth="2" endWidth="0" startVertValue="0" startVertType="slope"/>)"
        R"(<Zone priority="2" staStart="1200" staEnd="1460" startWidth="3" startVertValue="0" startVertType="slope"/>)"
        R"(<Zone priority="3")");
    RoadStaking staking = begin(xml);
    staking.setStation(1100);
    staking.setOffset(4.5);
    for (const double edge : {4.0, 6.5, 6.5}) {
        staking.stepStation(1, 50);
        EXPECT_NEAR(staking.choice().offset, edge, 1e-9);
    }
}

TEST_F(StakingARoad, ASlopeFromTheCentreLineRunsToTheChosenSide)
{
    RoadStaking staking = begin(referenceRoad(), {ElevationSource::Profile});
    for (const double station : {1050, 1140, 1230})
        for (const int side : {-1, 1}) {
            SCOPED_TRACE(testing::Message() << station << ' ' << side);
            staking.setStation(station);
            staking.setOffset(0);
            staking.stepOffset(side);
            Guide guide(staking.slopeTarget().value(), 1);
            guide.setSlopes(1, 1);
            const PntXYZ pole = *staking.placeAt(side * 2);
            const Navigation way = guide.moveTo({pole.x, pole.y, staking.designElevation() - 3}, {});
            EXPECT_LT(dist(way.aim, *staking.placeAt(side * 3)), 0.01);
        }
}

TEST_F(StakingARoad, BothPlacesOfARepeatedStationCanBeStaked)
{
    RoadStaking staking = begin(referenceRoad(R"(<StaEquation staInternal="1200" staAhead="1110"/>)"));
    expectPoint(staking, 1140, 5, rightEdge);
    staking.setStation(1100);
    staking.setOffset(-3.5);
    staking.stepStation(1, 40);
    const StakeTarget earlier = staking.pointTarget().value();
    EXPECT_TRUE(earlier.design.IsNear(Pnt(997.1709, 5140.1649, 47.93), 0.0001));
    EXPECT_NEAR(ComputeNavigation(earlier.design, earlier, {}).onLine.offset, -3.5, 1e-6);
}

TEST_F(StakingARoad, ASpiralWithoutGeometryHasNoTarget)
{
    RoadStaking staking = begin(referenceRoad().replace(R"(radiusStart="INF")", R"(radiusStart="900")"));
    staking.setStation(1140);
    EXPECT_TRUE(staking.isOnRoad());
    EXPECT_FALSE(staking.pointTarget());
    expectPoint(staking, 1230, 5, rightEdge);
}

TEST_F(StakingARoad, SideSlopesInPercentMeetTheGround)
{
    RoadStaking staking = begin(referenceRoad());
    staking.setStation(1230);
    staking.setAdjustment(2);
    const struct {
        double hinge, ground, caught;
        bool isCut;
    } rows[] = {{5, 46.6575, 9, false}, {5, 50.1575, 8, true}, {-5, 46.6575, -13, false}};
    for (const auto &row : rows) {
        staking.setOffset(row.hinge);
        Guide guide(staking.slopeTarget().value(), 1);
        EXPECT_FALSE(guide.target().design.code.isEmpty()) << "names the road in the cut sheet";
        guide.setSlopes(1, 1);
        const PntXYZ pole = *staking.placeAt(row.hinge * 1.3);
        const Navigation way = guide.moveTo({pole.x, pole.y, row.ground}, {});
        EXPECT_LT(dist(way.aim, *staking.placeAt(row.caught)), 0.0001);
        EXPECT_EQ(way.isCutSlope, row.isCut);
    }
    EXPECT_LT(dist(*staking.placeAt(9), {1029.3460, 5223.0251}), 0.0001);
    EXPECT_LT(dist(*staking.placeAt(8), {1028.4456, 5223.4601}), 0.0001);
}

} // namespace

TEST_F(StakingARoad, StepsJumpAGapAndStopAtTheEnds)
{
    RoadStaking staking = begin(referenceRoad(R"(<StaEquation staInternal="1200" staAhead="2000"/>)"));
    expectPoint(staking, 2030, 5, rightEdge);
    EXPECT_FALSE(staking.setStation(1230));
    const struct {
        double from, step, to;
    } steps[] = {{1190, 20, 2010}, {2010, -20, 1190}, {1180, 20, 1200}, {1200, 20, 2020}, {2000, -20, 1180},
        {1190, 30, 2000}, {1185, 25, 2010}, {2010, -10, 2000}, {1010, -20, 1000}, {2250, 20, 2260}};
    for (const auto &[from, step, to] : steps) {
        staking.setStation(from);
        staking.stepStation(step < 0 ? -1 : 1, std::abs(step));
        EXPECT_NEAR(staking.choice().station, to, 1e-5) << from << " + " << step;
        EXPECT_TRUE(isDefined(staking.pointTarget().value().design.z));
    }
    staking.setStation(2000);
    staking.setOffset(0);
    EXPECT_LT(dist(staking.pointTarget()->design, *staking.line().PointAtDistance(200)), 1e-6);
}
