#include "document/landxml.h"
#include "document/roads/coordgeomqm.h"
#include "document/roads/roadpoints.h"
#include "survey/roads/elementsolving.h"
#include "survey/roads/profileediting.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/roadstations.h"
#include "survey/roads/workingcopy.h"
#include "survey/roads/zoneediting.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

/// Two roads. The first has a line and an arc whose coordinates have two decimals, a spiral between two radii, and a
/// line; the second has a chain and a line.
const QByteArray roadsFile = R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units>
<CgPoints><CgPoint name="a">0 0 10</CgPoint><CgPoint name="b">30 40 11</CgPoint><CgPoint name="c">30 60 13</CgPoint></CgPoints>
<Alignments><Alignment name="rounded" staStart="1000" length="300"><CoordGeom>
<Line oID="first"><Start>0 0</Start><End>99.99 1.23</End></Line>
<Curve rot="cw"><Start>99.99 1.23</Start><Center>98.75 101.22</Center><End>147.61 13.97</End></Curve>
<Spiral rot="cw" spiType="clothoid" length="50" radiusStart="100" radiusEnd="200">
<Start>147.61 13.97</Start><PI>167 24.83</PI><End>185.5 46</End></Spiral>
<Line><Start>185.5 46</Start><End>251.3 121.3</End></Line></CoordGeom>
<StaEquation staInternal="1200" staAhead="2000"/></Alignment>
<Alignment name="chained" staStart="0" length="80"><CoordGeom><Chain>a b c</Chain>
<Line><Start>30 60</Start><End>30 70</End></Line></CoordGeom></Alignment></Alignments></LandXML>)";

struct RoadDesign : testing::Test {
    RoadDesign()
    {
        QBuffer file;
        file.setData(roadsFile);
        file.open(QIODevice::ReadOnly);
        LandXML reader;
        EXPECT_FALSE(reader.Parse(file, "roads.xml"));
        design.take(reader.takeDocument());
    }
    AlignmentQM &road(const char *name) { return *design.FindAlignment(name); }
    LXDocQM design;
};

RoadDraft::Report turnLine(RoadDraft &draft, int index, double angle, FollowRules rules)
{
    auto line = workingCopyOf(static_cast<Line &>(*draft.road().ElementAt(index)), &draft.centreLine());
    line->setDir(line->getDir() + angle);
    line->ComputeFromStartDirection();
    return draft.replace(index, std::move(line), rules);
}

double bendBefore(const RoadDraft &draft, int index)
{
    return difazm(draft.jointBefore(index).direction, startOf(*draft.road().ElementAt(index)).direction);
}

} // namespace

TEST_F(RoadDesign, AnotherRadiusOfACurveFromAFileTurnsNothingBehindIt)
{
    const auto curve = workingCopyOf(static_cast<Curve &>(*road("rounded").ElementAt(1)), &road("rounded"));
    curve->Validate();
    const double direction = curve->getDirEnd();
    curve->setRadius(120);
    ASSERT_EQ(solveCurve(*curve), Solution::Solved);
    EXPECT_NEAR(curve->getDirEnd(), direction, 1e-9);
}

TEST_F(RoadDesign, WhatFollowsAnEditMovesRigidlyWithItsRoundingAndItsGap)
{
    RoadDraft draft(road("rounded"));
    const PntXYZ end = draft.jointBefore(4).place;
    const double bend = bendBefore(draft, 1);
    EXPECT_FALSE(turnLine(draft, 0, 90, {}));
    EXPECT_LT(dist(draft.jointBefore(4).place, {end.y, -end.x}), 1e-9);
    EXPECT_LT(dist(draft.jointBefore(3).place, {185.5, -46}), 1e-9) << "the spiral without geometry";
    EXPECT_NEAR(bendBefore(draft, 1), bend, 1e-9);
    EXPECT_EQ(static_cast<Line *>(draft.elements()[0])->getOID(), "first");
    EXPECT_EQ(describeElements(draft.road())[2][0], "Gap: Spiral");
    EXPECT_EQ(road("rounded").ElementAt(3)->getEnd()->getNorthing(), 251.3) << "the road itself is not touched";
}

TEST_F(RoadDesign, ARoadKeepsItsShapeWhenItsStartPointIsCorrected)
{
    CgPoint *start = design.cgPoints().list().list().front()->points().find(QString("a"));
    const auto correct = [start](AlignmentQM &moving) {
        const PntXYZ before = planPlaceOf(start);
        setPlanPlace(*start, {before.x + 0.3, before.y - 0.1});
        moveWithStart(moving, before, planPlaceOf(start));
        recomputeGeometry(moving);
    };
    for (const bool isLineTied : {true, false}) { // whether the first line or the start point was chosen first
        SCOPED_TRACE(isLineTied);
        RoadDraft draft(road("rounded"));
        AlignmentQM &moving = draft.road();
        const auto first = dynamic_cast<Line *>(moving.ElementAt(0));
        draft.setStart(planPlaceOf(start), "a");
        if (isLineTied)
            first->getStart()->setPntRef("a");
        first->UpdateLengthAndDir();
        const double length = first->getLength();
        const PntXYZ end = draft.jointBefore(4).place;
        correct(moving);
        EXPECT_NEAR(first->getLength(), length, 1e-9);
        EXPECT_EQ(first->getStart()->hasValue_PntRef(), isLineTied);
        EXPECT_LT(dist(draft.jointBefore(4).place, {end.x + 0.3, end.y - 0.1}), 1e-9);
    }

    RoadDraft draft(road("rounded"));
    draft.remove(0, {});
    draft.setStart(planPlaceOf(start), "a");
    const PntXYZ end = draft.jointBefore(3).place;
    correct(draft.road());
    EXPECT_LT(dist(draft.jointBefore(3).place, {end.x + 0.3, end.y - 0.1}), 1e-9) << "it begins with a curve";
}

TEST_F(RoadDesign, TheSettingsDecideOnTurningAndOnBends)
{
    const struct {
        int line;
        FollowRules rules;
        int joint;
        double bend;
        bool isTold;
    } rows[] = {{0, {.turns = false, .smooths = false}, 1, -10, false}, {0, {.turns = false}, 1, 0, true},
        {3, {}, 3, 0, true}, {3, {.smooths = false}, 3, 10, false}};
    for (const auto &row : rows) {
        RoadDraft draft(road("rounded"));
        EXPECT_EQ(turnLine(draft, row.line, 10, row.rules).has_value(), row.isTold);
        EXPECT_NEAR(bendBefore(draft, row.joint), row.bend, 0.01);
        EXPECT_LT(dist(draft.jointBefore(row.joint).place, startOf(*draft.elements()[row.joint]).place), 1e-9);
    }
}

TEST_F(RoadDesign, ACurveBetweenTwoLinesTakesTheirCorner)
{
    for (const bool turns : {true, false}) {
        RoadDraft draft(road("chained"));
        draft.remove(0, {});
        RoadDraft::Elements line, curve;
        line.push_back(draft.newLine(1));
        static_cast<Line &>(*line.front()).setDir(90);
        static_cast<Line &>(*line.front()).setLength(20);
        static_cast<Line &>(*line.front()).ComputeFromStartDirection();
        draft.insert(1, std::move(line), {});
        const double corner = bendBefore(draft, 1);
        EXPECT_GT(corner, 30);

        auto arc = draft.newCurve(1);
        arc->setRadius(100);
        arc->setLength(100 * degToRad(corner));
        ASSERT_EQ(solveCurve(*arc), Solution::Solved);
        curve.push_back(std::move(arc));
        draft.insert(1, std::move(curve), {.turns = turns});
        EXPECT_NEAR(startOf(*draft.elements()[2]).direction, 90, 1e-6);
        EXPECT_LT(dist(draft.jointBefore(2).place, startOf(*draft.elements()[2]).place), 1e-9);
        draft.remove(1, {.turns = turns});
        EXPECT_NEAR(bendBefore(draft, 1), corner, 1e-6) << "they meet as before";
    }
}

TEST_F(RoadDesign, DeletingClosesTheGapAndKeepsTheStart)
{
    RoadDraft draft(road("rounded"));
    draft.remove(1, {});
    EXPECT_LT(dist(startOf(*draft.elements()[1]).place, {1.23, 99.99}), 1e-9);
    EXPECT_NEAR(bendBefore(draft, 1), 0, 1e-6);
    for (int i = 0; i < 3; ++i)
        draft.remove(0, {});
    EXPECT_LT(dist(draft.start(), {0, 0}), 1e-9);
    EXPECT_EQ(draft.road().getLength(), 0);
}

TEST_F(RoadDesign, AChainCountsInTheStationsAndGivesAProfile)
{
    RoadDraft draft(road("chained"));
    draft.setStartStation(100);
    EXPECT_EQ(static_cast<Line *>(draft.elements()[1])->getStaStart(), 170);
    ASSERT_TRUE(draft.CreateProfileFromChain(static_cast<Chain &>(*draft.elements()[0]), 0, "ground"));
    EXPECT_NEAR(draft.road().currentProfile()->ElevationAtDistance(25), 10.5, 1e-9);
    EXPECT_NEAR(draft.road().currentProfile()->ElevationAtDistance(60), 12, 1e-9);
}

TEST_F(RoadDesign, TypedStationsFollowTheEquation)
{
    const StationNumbers stations = road("rounded").stations();
    EXPECT_NEAR(internalStation(stations, 2030), 1230, 1e-9);
    EXPECT_NEAR(internalStation(stations, 2000), 1200, 1e-9);
    EXPECT_NEAR(internalStation(stations, 1200), 1200, 1e-9);
    EXPECT_FALSE(isDefined(internalStation(stations, 1230)));
}

// A curve from the origin to the north with radius 300 and a delta of 40 degrees. The expected values follow from
// closed formulas.
TEST(CurveSolving, EachCombinationGivesTheSameCurveFromItsOwnValuesAlone)
{
    ASSERT_EQ(curveCombinations().size(), 15u);
    const double turn = degToRad(40);
    const PntXYZ end{300 - 300 * std::cos(turn), 300 * std::sin(turn)};
    for (const auto [caption, given] : curveCombinations()) {
        SCOPED_TRACE(given);
        CurveQM curve;
        curve.Init();
        curve.calcMask = given;
        setPlanPlace(*curve.getCenter(), {});
        EXPECT_EQ(solveCurve(curve), Solution::Incomplete);
        const auto only = [given = given](int bit, double value) { return given & bit ? value : undefined; };
        curve.setDirStart(given & Curve::fromCenter ? 180 : 0); // has no effect if a centre is given
        curve.setRadius(only(Curve::fromRadius, 300));
        curve.setDelta(only(Curve::fromDelta, 40));
        curve.setLength(only(Curve::fromLength, 300 * turn));
        curve.setChord(only(Curve::fromChord, 600 * std::sin(turn / 2)));
        curve.degArc = only(Curve::fromDegArc, 19.09859317);
        curve.degChord = only(Curve::fromDegChord, 19.18813645);
        setPlanPlace(*curve.getCenter(), {only(Curve::fromCenter, 300), 0});
        setPlanPlace(*curve.getEnd(), {only(Curve::fromEnd, end.x), end.y});
        ASSERT_EQ(solveCurve(curve), Solution::Solved);
        EXPECT_NEAR(curve.getLength(), 209.4395, 0.0001);
        EXPECT_NEAR(curve.planLength(), 209.4395, 0.0001);
        EXPECT_NEAR(curve.getTangent(), 109.1911, 0.0001);
        EXPECT_NEAR(curve.getChord(), 205.2121, 0.0001);
        EXPECT_LT(dist(endOf(curve).place, end), 0.0001);
    }
}

TEST(ProfileCheck, NamesTheRowThatIsWrong)
{
    struct Row {
        double station, elevation, length = 0;
    };
    const struct {
        const char *name;
        std::vector<Row> rows;
        int wrong;
    } cases[] = {{"empty", {}, -1}, {"sound", {{0, 1}, {100, 2, 200}, {200, 1}}, -1},
        {"one incomplete", {{0, undefined}}, 0}, {"two backwards", {{100, 1}, {0, 2}}, 1},
        {"ends in a curve", {{0, 1}, {100, 2, 20}}, 1}, {"negative length", {{0, 1}, {100, 2, -20}, {200, 1}}, 1},
        {"overlap", {{0, 1}, {100, 2, 202}, {300, 1}}, 1}};
    for (const auto &each : cases) {
        ProfAlignQM profile;
        for (const Row &row : each.rows) {
            auto curve = std::make_unique<ParaCurve>();
            curve->setStation(row.station);
            curve->setElevation(row.elevation);
            curve->setLength(row.length);
            profile.addChild(std::move(curve));
        }
        const auto fault = checkProfile(profile);
        EXPECT_EQ(fault ? fault->index : -1, each.wrong) << each.name;
    }
}

TEST(ProfileExtents, HoldALevelSummitAndALevelValley)
{
    for (const double curve : {0, 20}) {
        for (const double middle : {20, 2}) {
            ProfAlignQM profile;
            for (const auto &[station, elevation] : {std::pair(0, 10.), {100, middle}, {200, middle}, {300, 10.}}) {
                auto gradeBreak = std::make_unique<ParaCurve>();
                gradeBreak->setStation(station);
                gradeBreak->setElevation(elevation);
                gradeBreak->setLength(elevation == middle ? curve : 0);
                profile.addChild(std::move(gradeBreak));
            }
            const ProfAlignQM::Extents extents = profile.ComputeExtents();
            EXPECT_NEAR(extents.lowest, std::min(10., middle), 1e-9);
            EXPECT_NEAR(extents.highest, std::max(10., middle), 1e-9);
        }
    }
}
