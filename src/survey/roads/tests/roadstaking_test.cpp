#include "document/landxml.h"
#include "support/referenceroad.h"
#include "survey/roads/roadstake.h"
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

const PntXYZ rightEdge{1025.7442, 5224.7650, 48.6575}; // at 1230

TEST_F(StakingARoad, EachSourceGivesItsElevationAndTakesTheVerticalOffset)
{
    RoadStaking byTemplate = begin(referenceRoad());
    EXPECT_EQ(byTemplate.choice().side * byTemplate.choice().offset, -5);
    expectPoint(byTemplate, 1140, -3.5, {997.1709, 5140.1649, 47.93});
    expectPoint(byTemplate, 1230, 5, rightEdge);
    byTemplate.setAdjustment(-1); // a point of the section keeps its elevation, a free offset doesn't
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

    // The edge's offset peg stands beyond the surface, and has the height of the edge.
    const auto lane = [](double east, double) { return east < 1004.5 ? 45 : undefined; };
    RoadStaking besideIt = begin(referenceRoad(), {.kind = ElevationSource::Surface, .surface = lane});
    besideIt.setStation(1050);
    besideIt.setOffset(4);
    besideIt.setAdjustment(2);
    const Pnt peg = besideIt.pointTarget().value().design;
    EXPECT_NEAR(peg.x, 1006, 1e-9);
    EXPECT_EQ(peg.z, 45);
    EXPECT_EQ(besideIt.elevationOffset(), 4);
}

// A lane of 3.5 at -2 % and a shoulder of 1.5 at -4 %.
TEST_F(StakingARoad, AStakeBesideAKerbMayHaveTheKerbsElevation)
{
    RoadStaking staking = begin(referenceRoad());
    staking.setStation(1230);
    const double crown = 48.7875;
    const struct {
        double offset, adjustment, there, marked, from; // heights below the crown
    } rows[] = {{4, 2, -0.13, -0.09, 5}, {-4, 0.5, -0.11, -0.09, 4.5}, {3.5, 2, -0.07, -0.07, 3.5}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.offset);
        staking.setOffset(row.offset);
        staking.setAdjustment(row.adjustment);
        EXPECT_NEAR(staking.designElevation() - crown, row.there, 1e-9);
        EXPECT_NEAR(staking.chosenElevation() - crown, row.marked, 1e-9);
        EXPECT_NEAR(staking.elevationOffset(), row.from, 1e-9);
        staking.setKeepsElevation(true);
        staking.setVerticalOffset(0.1);
        EXPECT_NEAR(staking.pointTarget()->design.z - crown, row.marked + 0.1, 1e-9);
        EXPECT_NEAR(staking.elevationOffset(), std::abs(row.offset), 1e-9);
        EXPECT_FALSE(staking.isBeyondSection());
        staking.setVerticalOffset(0);
    }
    staking.setOffset(4);
    staking.setAdjustment(2);
    EXPECT_FALSE(staking.choice().keepsElevation) << "to be asked";
    staking.setDesignElevation(48.5);
    EXPECT_EQ(staking.choice().keepsElevation, false);
    EXPECT_NEAR(staking.pointTarget()->design.z, 48.5, 1e-9);
    staking.setStation(1240);
    staking.settleTypedElevation(false);
    EXPECT_FALSE(staking.choice().keepsElevation) << "to be asked again";
}

TEST_F(StakingARoad, ATypedElevationHoldsForItsPlaceAlone)
{
    RoadStaking staking = begin(referenceRoad(), {ElevationSource::Profile});
    const auto typeAt = [&](double station, double elevation) {
        staking.setStation(station);
        staking.setOffset(3);
        staking.setDesignElevation(elevation);
    };
    staking.setStation(1230);
    staking.setVerticalOffset(0.5); // the top of a wall
    const double wall = staking.designElevation();
    typeAt(1230, wall + 0.2);
    EXPECT_FALSE(staking.choice().isTypedElsewhere());
    staking.setOffset(-3);
    EXPECT_TRUE(staking.choice().isTypedElsewhere()) << "the other side";
    staking.setOffset(3);
    staking.stepStation(1, 10);
    EXPECT_TRUE(staking.choice().isTypedElsewhere());
    staking.stepStation(-1, 10);
    EXPECT_FALSE(staking.choice().isTypedElsewhere()) << "and back";
    typeAt(1240, wall + 0.3);
    staking.setStation(1230);
    staking.settleTypedElevation(false);
    EXPECT_NEAR(staking.designElevation(), wall, 1e-9);
    typeAt(1230, wall + 0.2);
    staking.setStation(1240);
    staking.settleTypedElevation(true);
    EXPECT_NEAR(staking.choice().verticalOffset, 0.7, 1e-9);
    EXPECT_FALSE(staking.choice().typed);
}

TEST_F(StakingARoad, ATypedElevationGoesWithTheDesign)
{
    const auto by = [](double elevation) {
        return RoadStaking::Source{
            .kind = ElevationSource::Surface, .surface = [=](double, double) { return elevation; }};
    };
    RoadStaking staking = begin(referenceRoad(), by(48));
    staking.setStation(1230);
    staking.setOffset(3);
    staking.setDesignElevation(48.2);
    for (const double raisedBy : {0.0, 0.1, -0.1}) {
        RoadStaking revised = begin(referenceRoad(), by(48 + raisedBy));
        revised.returnTo(staking.choice());
        EXPECT_NEAR(revised.designElevation(), 48.2 + raisedBy, 1e-9);
    }
}

TEST_F(StakingARoad, ASideSlopeRunsFromTheEndOfTheSectionUnlessToldOtherwise)
{
    RoadStaking staking = begin(referenceRoad());
    staking.setStation(1230);
    const auto hinge = [&] { return staking.slopeTarget().value().slope->hinge; };
    for (const double side : {-1, 1})
        for (const double offset : {3.5, 3.0, 5.0, 7.0}) {
            SCOPED_TRACE(side * offset);
            staking.setOffset(side * offset);
            EXPECT_EQ(staking.isBesideEdge(), offset != 5);
            EXPECT_LT(dist(hinge(), *staking.placeAt(side * 5)), 1e-9);
            EXPECT_NEAR(hinge().z, rightEdge.z, 1e-9);
            staking.setSlopesFromHere(true);
            EXPECT_LT(dist(hinge(), *staking.placeAt(side * offset)), 1e-9);
        }
    staking.setOffset(3.5);
    EXPECT_FALSE(staking.choice().slopesFromHere) << "another point is another question";
}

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
    for (const auto &[at, interval, jumped] : {std::tuple(1090.0, 20, 1100.0), {1110, 20, 1100}, {1100, 20, undefined},
             {1100.001, 20, undefined}, {1090, 10, undefined}, {1010, 20, undefined}, {2070, 20, 2080}}) {
        staking.setStation(at);
        const double found = staking.jumpedStation(interval);
        EXPECT_TRUE(isDefined(jumped) ? std::abs(found - jumped) < 1e-5 : !isDefined(found)) << at << ": " << found;
    }
    staking.setStation(2000);
    staking.setOffset(0);
    EXPECT_LT(dist(staking.pointTarget()->design, *staking.line().PointAtDistance(200)), 1e-6);
}

// The left shoulder ends at 1200, and a bay lies between lane and shoulder on the right from there on.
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

TEST_F(StakingARoad, AnEdgeIsTheSameInARevisedSection)
{
    const QByteArray lane = R"(<Zone priority="1" staStart="1000" staEnd="1460" startWidth="3.5")",
                     shoulder = R"(<Zone priority="2")";
    const QByteArray joint
        = R"(<Zone priority="1" staStart="1000" staEnd="1460" startWidth="2" startVertValue="-2" startVertType="slope"/>)"
          R"(<Zone priority="2" staStart="1000" staEnd="1460" startWidth="WIDTH")";
    const auto withJoint = [&](const char *width) {
        return referenceRoad().replace(shoulder, R"(<Zone priority="3")").replace(lane, joint).replace("WIDTH", width);
    };
    const QByteArray wider = referenceRoad().replace(lane, QByteArray(lane).replace("3.5", "4"));
    QByteArray ditch = referenceRoad().replace(lane, QByteArray(lane).replace("3.5", "5")); // by the shoulder's width
    ditch.replace("</Zones>",
        R"(<Zone priority="3" staStart="1000" staEnd="1460" startWidth="0.6" startVertValue="-0.4" startVertType="vertDistance"/>)"
        R"(<Zone priority="4" staStart="1000" staEnd="1460" startWidth="0.5" startVertValue="0" startVertType="slope"/></Zones>)");
    const struct {
        const char *name;
        QByteArray before, after;
        double offset, now;
        bool isKnownByCount = true; // as older records have it
    } rows[] = {{"as it was", referenceRoad(), referenceRoad(), 5, 5}, {"wider", referenceRoad(), wider, 3.5, 4},
        {"with a joint", referenceRoad(), withJoint("1.5"), 3.5, 3.5},
        {"and its edge", referenceRoad(), withJoint("1.5"), -5, -5},
        {"with a joint, and wider", referenceRoad(), withJoint("2"), 5, 5.5},
        {"without it", withJoint("1.5"), referenceRoad(), 3.5, 3.5},
        {"a ditch, the lane's edge where the shoulder's was", referenceRoad(), ditch, 3.5, 5},
        {"and the shoulder's beyond", referenceRoad(), ditch, -5, -6.5, false},
        {"without the ditch", ditch, referenceRoad(), 5, 3.5, false}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        RoadStaking staking = begin(row.before), revised = begin(row.after);
        staking.setStation(1230);
        staking.setOffset(row.offset);
        RoadStakeChoice choice = staking.choice();
        revised.returnTo(choice);
        EXPECT_NEAR(revised.choice().side * revised.choice().offset, row.now, 1e-9);
        EXPECT_TRUE(revised.choice().corner);
        choice.cornersThere = int(std::exchange(choice.strips, {}).size());
        revised.returnTo(choice);
        EXPECT_EQ(std::abs(revised.choice().side * revised.choice().offset - row.now) < 1e-9, row.isKnownByCount);
    }
}

TEST(SectionEdges, AreKnownByTheStripsThatMeetThere)
{
    using Strips = std::vector<SectionStrip>;
    const SectionStrip lane{3, -0.075}, wideLane{4, -0.1}, shoulder{1, -0.06}, kerb{0, 0.12}, walk{2, 0.04},
        bank{0.6, -0.4}, bed{0.5, 0};
    const struct {
        const char *name;
        Strips before, now;
        std::vector<std::size_t> edges; // of those before
    } rows[] = {{"wider beside a new ditch", {lane, shoulder}, {wideLane, shoulder, bank, bed}, {0, 1}},
        {"a second lane", {lane, shoulder}, {lane, lane, shoulder}, {1, 2}},
        {"a wider shoulder beside a ditch", {lane, shoulder}, {lane, {2, -0.12}, bank, bed}, {0, 1}},
        {"a kerb behind a wider lane", {lane, kerb, walk}, {wideLane, shoulder, kerb, walk}, {1, 2, 3}},
        {"the ditch has gone", {lane, shoulder, bank, bed}, {wideLane, shoulder}, {0, 1, 1, 1}},
        {"other crossfall", {lane, shoulder}, {{3, 0.09}, {1, 0.03}, bank}, {0, 1}}};
    for (const auto &row : rows)
        for (std::size_t edge = 0; edge < row.edges.size(); ++edge)
            EXPECT_EQ(sameEdge(row.before, edge, row.now), row.edges[edge]) << row.name << ", edge " << edge;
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

// A kerb of 0.15 on both sides of the lane.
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
        EXPECT_EQ(staking.cornerPlace().count, 1);
        const double crown = staking.designElevation();
        staking.setOffset(3.5 * side);
        EXPECT_NEAR(staking.designElevation() - crown, -0.07, 1e-9) << "the foot";
        EXPECT_EQ(staking.cornerPlace().number, 1);
        staking.stepOffset(int(side));
        EXPECT_NEAR(staking.designElevation() - crown, 0.08, 1e-9) << "the top";
        EXPECT_EQ(staking.cornerPlace().number, 2);
        EXPECT_EQ(staking.cornerPlace().count, 2);
        staking.setOffset(3.3 * side);
        staking.setAdjustment(0.2);
        EXPECT_NEAR(staking.designElevation() - crown, -0.07, 1e-9) << "a free offset that ends there";
        staking.setAdjustment(0);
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
