#include "exchange/backgrounds/designlayer.h"
#include "exchange/backgrounds/designlines.h"

#include "document/landxml.h"
#include "document/roads/grademodelqm.h"
#include "job/jobstate.h"
#include "project/basischange.h"
#include "project/tests/openproject.h"
#include "support/lostmedium.h"
#include "support/referenceroad.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <random>

using testing::EndsWith;
using testing::HasSubstr;

namespace {

QByteArray landXml(const QByteArray &content, const QByteArray &units = "<Metric linearUnit='meter'/>")
{
    return "<LandXML version='1.2'><Units>" + units + "</Units>" + content + "</LandXML>";
}

QByteArray alignment(const QByteArray &name, const QByteArray &elements)
{
    return "<Alignments><Alignment name='" + name + "' staStart='0'><CoordGeom>" + elements
        + "</CoordGeom></Alignment></Alignments>";
}

const QByteArray site = landXml("<CgPoints><CgPoint name='1'>100 200 5</CgPoint><CgPoint name='2'>100 300</CgPoint>"
                                "<CgPoint name='3' pointGeometry='curve'>150 300</CgPoint></CgPoints>"
    + alignment("Lane", "<Line><Start pntRef='1'/><End pntRef='2'/></Line>") + alignment("Path", "<Chain>2 3</Chain>")
    + "<Parcels><Parcel name='Lot 1'><Center>5 5</Center><CoordGeom><Line><Start>0 0</Start><End>0 10</End></Line>"
      "</CoordGeom></Parcel></Parcels>"
      "<Surfaces><Surface name='Ground'><SourceData><Chain>1 3</Chain><Breaklines><Breakline>"
      "<PntList3D>0 0 1 5 5 2</PntList3D></Breakline></Breaklines></SourceData></Surface></Surfaces>");

struct DesignLayerTest : testing::Test, OpenProject {
    std::optional<DesignLayer> layer{std::in_place, project, model, surveyor};

    void reopenWithLayer()
    {
        reopen();
        layer.emplace(project, model, surveyor);
        layer->draw();
    }
    AlignmentQM *road(const char *name) { return project.design().FindAlignment(name); }
};

} // namespace

TEST_F(DesignLayerTest, EverythingIsDrawnAlsoAfterReopeningWithoutTheFile)
{
    const QString path = given("site.xml", site);
    ASSERT_TRUE(layer->importFile(path).isDone());
    QFile::remove(path);
    for (int session = 0; session < 2; ++session) {
        EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Points)), 3);
        EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Chains)), 2);
        EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Alignments)), 2);
        EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Parcels)), 2); // its line and its name
        reopenWithLayer();
    }
    EXPECT_EQ(project.points().GetCount(), 0);
}

TEST_F(DesignLayerTest, FieldPointsOfTheSameNamesDoNotMoveTheDesign)
{
    store(namedPoint("1", 5000, 5000));
    store(namedPoint("2", 300, 100, 7)); // at the same place as in the file, where it has no elevation
    ASSERT_TRUE(layer->importFile(given("site.xml", site)).isDone());
    store(namedPoint("3", 7000, 7000));
    reopenWithLayer();
    EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 100);
    EXPECT_DOUBLE_EQ(road("Path")->geometry().length(), 50);
}

// The file comes from a project whose design has points of the same names, and is imported into projects with and
// without that design.
TEST_F(DesignLayerTest, DesignPointsOfTheSameNamesDoNotMoveRoadsThroughSurveyPoints)
{
    ASSERT_TRUE(layer->importFile(given("site.xml", site)).isDone());
    store(namedPoint("1", 5000, 5000));
    store(namedPoint("2", 5000, 5010));
    store(namedPoint("3", 5000, 5030));
    LandXML field;
    ASSERT_FALSE(field.ParseFile(given("field.xml",
        landXml(alignment("Field", "<Line><Start pntRef='1'/><End pntRef='2'/></Line><Chain>2 3</Chain>")))));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());

    for (const auto &[hasDesign, lengthUnit] :
        {std::pair(false, unit::Metre), {true, unit::Metre}, {true, unit::UsFoot}}) {
        SCOPED_TRACE(hasDesign + 10 * lengthUnit);
        const double metre = unit::convertDistance(1, unit::Metre, lengthUnit);
        OpenProject other(lengthUnit);
        DesignLayer theirs(other.project, other.model, other.surveyor);
        if (hasDesign)
            ASSERT_TRUE(theirs.importFile(other.given("site.xml", site)).isDone());
        ASSERT_TRUE(theirs.importFile(project.design().designFile()).isDone());
        for (int session = 0; session < 2; ++session) {
            const AlignmentQM *road = other.project.design().FindAlignment("Field");
            EXPECT_NEAR(road->geometry().length(), 30 * metre, 1e-6);
            EXPECT_LT(dist(road->PointAtStation(25 * metre).value_or(PntXYZ()), {5000 * metre, 5025 * metre}), 1e-6);
            EXPECT_NEAR(other.project.design().FindAlignment("Path")->geometry().length(), 50 * metre, 1e-6);
            other.reopen();
        }
    }
}

TEST_F(DesignLayerTest, DeletingLeavesWhatWasMadeOrChangedInTheField)
{
    ASSERT_TRUE(layer->importFile(given("site.xml", site)).isDone());
    store(namedPoint("1", 1, 1));
    AlignmentQM::CreateCoordGeom(*project.design().alignments().first(), "Own");
    road("Path")->setDesc("checked");
    ASSERT_FALSE(project.design().SaveDesign());
    reopenWithLayer();

    EXPECT_EQ(layer->namesOfFieldWork(), QStringList({"Path", "Own"}));
    ASSERT_FALSE(layer->remove());
    reopenWithLayer();
    EXPECT_FALSE(road("Lane"));
    EXPECT_TRUE(road("Own"));
    ASSERT_TRUE(road("Path"));
    EXPECT_DOUBLE_EQ(road("Path")->geometry().length(), 50); // its two points were kept with it
    EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Points)), 2);
    EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Chains)) + shown(layer->segmentOf(DesignLayer::Parcels)), 0);
    EXPECT_TRUE(project.points().PointExists("1"));
}

TEST_F(DesignLayerTest, ARoadWithTheNameOfAnotherOneKeepsItsTemplate)
{
    Alignments *own = project.design().alignments().append(std::make_unique<Alignments>());
    own->setName("Typed");
    AlignmentQM::CreateCoordGeom(*own, "Main");
    AlignmentQM::CreateCoordGeom(*own, "Main-2");
    const ExchangeOutcome outcome = layer->importFile(given("main.xml", referenceRoad()));
    EXPECT_THAT(outcome.remarks.join(' ').toStdString(), HasSubstr("Main as Main-3"));
    EXPECT_EQ(project.design().gradeModels().first()->childList<GradeSurfaceQM>().first()->alignment(), road("Main-3"));
    EXPECT_NEAR(road("Main-3")->geometry().length(), 460, 1e-4);
    EXPECT_TRUE(layer->namesOfFieldWork().contains("Main"));
    ASSERT_FALSE(layer->remove());
    EXPECT_TRUE(road("Main") && road("Main-2"));
    EXPECT_FALSE(road("Main-3"));
}

TEST_F(DesignLayerTest, TheLayerOfAProjectOnAnotherCardCanStillBeDeleted)
{
    const QString path = given("site.xml", site), place = folderOfProject(), other = place + "-other";
    ASSERT_TRUE(layer->importFile(path).isDone());
    project.OnCloseDocument();
    ASSERT_TRUE(QDir().rename(place, other) && project.CreateProject(place));
    store(namedPoint("1", 1, 1));
    invalidateOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, place + "-out") && QDir().rename(other, place));
    EXPECT_EQ(layer->importFile(path).state, ExchangeOutcome::Failed);
    reopenWithLayer();
    ASSERT_FALSE(layer->remove());
    EXPECT_FALSE(road("Lane"));
}

TEST_F(DesignLayerTest, SectionsInAnotherFormAreToldOf)
{
    QByteArray sections = "</CoordGeom><CrossSects>";
    for (const char *station : {"0", "20", "40"})
        sections += QByteArray("<CrossSect sta='") + station
            + "'><DesignCrossSectSurf name='TOP'><CrossSectPnt>-3 10</CrossSectPnt><CrossSectPnt>3 10</CrossSectPnt>"
              "</DesignCrossSectSurf></CrossSect>";
    QByteArray lane = alignment("Lane", "<Line><Start>0 0</Start><End>0 160</End></Line>");
    const QByteArray plain = lane;
    lane.replace("</CoordGeom>", sections + "</CrossSects>");
    EXPECT_THAT(layer->importFile(given("plain.xml", landXml(plain))).text().toStdString(),
        testing::Not(testing::HasSubstr("DesignCrossSectSurf")));
    EXPECT_THAT(layer->importFile(given("lane.xml", landXml(lane))).text().toStdString(),
        testing::HasSubstr("staked: cross-sections of Lane that are given as DesignCrossSectSurf (3)."));
    const QByteArray inFeet = landXml(lane.replace("Lane", "Mill road"), "<Imperial linearUnit='foot'/>");
    EXPECT_THAT(layer->importFile(given("feet.xml", inFeet)).text().toStdString(),
        testing::HasSubstr("cross-sections of Mill road that are given as DesignCrossSectSurf (3)."));
}

TEST_F(DesignLayerTest, ALayerStaysWhileAnOlderCopyOfTheProjectIsInItsPlace)
{
    const std::string place = folderOfProject().toStdString(), copy = place + "-copy";
    ASSERT_TRUE(layer->importFile(given("site.xml", site)).isDone());
    std::filesystem::copy(place, copy, std::filesystem::copy_options::recursive);
    store(namedPoint("1", 1, 1));
    invalidateOpenFiles(folderOfProject());
    std::filesystem::rename(place, place + "-out");
    std::filesystem::rename(copy, place);
    EXPECT_TRUE(layer->remove());
    EXPECT_TRUE(road("Lane")) << "the next change of a road would save the design without it";
}

TEST_F(DesignLayerTest, OtherUnitsAreAskedForAndConverted)
{
    const QString path = given("feet.xml",
        landXml(
            alignment("Lane", "<Line><Start>0 0</Start><End>0 1000</End></Line>"), "<Imperial linearUnit='foot'/>"));
    surveyor.yes = false;
    EXPECT_EQ(layer->importFile(path).state, ExchangeOutcome::Cancelled);
    EXPECT_FALSE(road("Lane"));
    surveyor.yes = true;
    ASSERT_TRUE(layer->importFile(path).isDone());
    EXPECT_NEAR(road("Lane")->geometry().length(), 304.8, 1e-9);
}

// Many programs state international feet without being asked. 1,000,000 of them are 2 feet shorter than as many US
// survey feet.
TEST_F(DesignLayerTest, FeetOfTheOtherKindCountAsTheyStandAndAreToldOf)
{
    OpenProject site(unit::UsFoot);
    DesignLayer inFeet(site.project, site.model, site.surveyor);
    const ExchangeOutcome outcome = inFeet.importFile(site.given("feet.xml",
        landXml(alignment("Lane", "<Line><Start>0 0</Start><End>0 1000000</End></Line>"),
            "<Imperial linearUnit='foot'/>")));
    EXPECT_EQ(site.surveyor.asked.size(), 0);
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("Its numbers were read as: US survey feet."));
    EXPECT_NEAR(site.project.design().FindAlignment("Lane")->geometry().length(), 1e6, 1e-6);
}

TEST_F(DesignLayerTest, AFileThatCannotBeKeptChangesNothing)
{
    EXPECT_EQ(layer->importFile(given("cut.xml", site.chopped(40))).state, ExchangeOutcome::Failed);
    QDir().mkdir(project.design().designFile());
    EXPECT_EQ(layer->importFile(given("site.xml", site)).state, ExchangeOutcome::Failed);
    EXPECT_EQ(project.design().alignments().CountAlignments(), 0u);
    EXPECT_FALSE(project.design().FindPoint("1"));
    EXPECT_FALSE(layer->hasImportedFile());
}

TEST_F(DesignLayerTest, AGapIsNamedAndAPlaceBesideItHasNoStation)
{
    // The road goes east for 100, on a spiral between two radii for 50, east again, north for 500 and then back west.
    const ExchangeOutcome outcome = layer->importFile(given("gap.xml",
        landXml(alignment("Rail",
            "<Line><Start>0 0</Start><End>0 100</End></Line>"
            "<Spiral length='50' radiusStart='9000' radiusEnd='8000' rot='cw' spiType='clothoid'>"
            "<Start>0 100</Start><PI>0 125</PI><End>0 150</End></Spiral>"
            "<Line><Start>0 150</Start><End>0 300</End></Line><Line><Start>0 300</Start><End>500 300</End></Line>"
            "<Line><Start>500 300</Start><End>500 0</End></Line>"))));
    EXPECT_THAT(outcome.text().toStdString(), testing::ContainsRegex("Rail.*100\\.0.* to .*150\\.0"));
    EXPECT_FALSE(road("Rail")->StationOffsetOfPoint({120, 2}));
    EXPECT_FALSE(road("Rail")->StationOffsetOfPoint({120, 2}, false, 110));
    EXPECT_NEAR(road("Rail")->StationOffsetOfPoint({99.9, 2}).value().station, 99.9, 1e-9);
    EXPECT_NEAR(road("Rail")->StationOffsetOfPoint({120, 490}).value().station, 980, 1e-9);
}

TEST_F(DesignLayerTest, ARadiusOfZeroIsInfiniteOnlyWhenTheEndFits)
{
    // A clothoid of length 100 to radius 500 ends 99.900046 ahead and 3.330953 to the side.
    const auto spiral = [](const QByteArray &end) {
        return "<Spiral length='100' radiusStart='0' radiusEnd='500' rot='ccw' spiType='clothoid'><Start>0 0</Start>"
               "<PI>0 66.7016</PI><End>"
            + end + "</End></Spiral>";
    };
    ASSERT_TRUE(
        layer
            ->importFile(given("zero.xml",
                landXml(alignment("Fits", spiral("3.330953 99.900046")) + alignment("Misses", spiral("6 99.7")))))
            .isDone());
    EXPECT_TRUE(road("Fits")->PointAtStation(50));
    EXPECT_FALSE(road("Misses")->PointAtStation(50));
}

TEST_F(DesignLayerTest, HexagonPointsAreStoredOnceUnderTheirOwnNamesWhereTheseAreFree)
{
    store(namedPoint("B", 5, 5));
    const QByteArray points
        = "<HexagonLandXML><Point uniqueID='A'><Coordinates><Local><Grid e='10' n='20' "
          "hghthO='3'/></Local></Coordinates><PointCode code='MH'/></Point><Point uniqueID='B'>"
          "<Coordinates><Local><Grid e='11' n='21'/></Local></Coordinates></Point><Point uniqueID='1'>"
          "<Coordinates><Local><Grid e='12' n='22'/></Local></Coordinates></Point></HexagonLandXML>";
    ASSERT_TRUE(layer->importFile(given("points.xml", landXml(points))).isDone());
    reopenWithLayer();
    ASSERT_EQ(project.points().GetCount(), 4);
    EXPECT_EQ(project.points().pointRecord("A")->code, "MH");
    EXPECT_EQ(project.points().pointRecord("1")->x, 12);
    EXPECT_EQ(project.points().pointRecord("2")->x, 11);
    EXPECT_TRUE(project.points().pointRecord("2")->Is2d());
}

TEST_F(DesignLayerTest, ALineFromTheDesignFollowsItsSpirals)
{
    ASSERT_TRUE(layer->importFile(given("road.xml", referenceRoad())).isDone());
    const Path line = pathOf(*road("Main")->coordGeom().first());
    EXPECT_NEAR(line.length(1, true), 460, 0.001);
    // Halfway along the first spiral, 40 from its tangent: 40 - 40^5 / 40(RL)^2 ahead and 40^3 / 6RL - 40^7 / 336(RL)^3
    // to the right
    const PntXYZ halfway{1000.66655, 5139.99000};
    const std::size_t segment = segmentNear(line, halfway);
    EXPECT_NEAR(line.geometry(segment).value().stacalc_staoff(halfway).value().offset, 0, 0.002);
}

// The spiral between two radii has no geometry.
TEST_F(DesignLayerTest, ALineFromTheDesignGoesOnWhereItsNextElementBegins)
{
    const QByteArray elements = "<Line><Start>0 0</Start><End>100 0</End></Line>"
                                "<Spiral length='50' radiusStart='9000' radiusEnd='8000' rot='cw' spiType='clothoid'>"
                                "<Start>100 0</Start><PI>125 0</PI><End>150 1</End></Spiral>"
                                "<Line><Start>150 1</Start><End>250 31</End></Line>";
    ASSERT_TRUE(layer->importFile(given("kerb.xml", landXml(alignment("Kerb", elements)))).isDone());
    const Path line = pathOf(*road("Kerb")->coordGeom().first());
    const std::size_t behindGap = segmentNear(line, {16, 200});
    EXPECT_EQ(line.vertices[behindGap].point.y, 150);
    EXPECT_EQ(line.vertices.size(), 4);
}

TEST_F(DesignLayerTest, AFileOfPlanFeaturesIsNotCalledEmpty)
{
    const QByteArray line = "<CoordGeom><Line><Start>0 0</Start><End>100 0</End></Line></CoordGeom>";
    const ExchangeOutcome outcome = layer->importFile(given("kerbs.xml",
        landXml("<PlanFeatures name='Kerbs'><PlanFeature name='left'>" + line
            + "</PlanFeature><PlanFeature name='right'>" + line + "</PlanFeature></PlanFeatures>")));
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("lines (2)"));
}
