#include "exchange/backgrounds/designlayer.h"

#include "document/landxml.h"
#include "document/roads/alignmentqm.h"
#include "job/jobstate.h"
#include "project/basischange.h"
#include "project/tests/openproject.h"
#include "support/lostmedium.h"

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
    ASSERT_TRUE(layer->bringIn(path).isDone());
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
    store(namedPoint("2", 300, 100, 7)); // as in the file, which gives it no elevation
    const ExchangeOutcome outcome = layer->bringIn(given("site.xml", site));
    ASSERT_TRUE(outcome.isDone());
    EXPECT_THAT(outcome.text().toStdString(), HasSubstr("are staked there: 1."));
    store(namedPoint("3", 7000, 7000));
    reopenWithLayer();
    EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 100);
    EXPECT_DOUBLE_EQ(road("Path")->geometry().length(), 50);
}

// In the file of a project that has a design with points of the same names, and in another such project.
TEST_F(DesignLayerTest, DesignPointsOfTheSameNamesDoNotMoveRoadsThroughSurveyPoints)
{
    ASSERT_TRUE(layer->bringIn(given("site.xml", site)).isDone());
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
            ASSERT_TRUE(theirs.bringIn(other.given("site.xml", site)).isDone());
        ASSERT_TRUE(theirs.bringIn(project.design().designFile()).isDone());
        ASSERT_TRUE(theirs.bringIn(project.design().designFile()).isDone());
        EXPECT_FALSE(other.project.design().FindDesignPoint("1_3")) << "the same points once more";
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
    ASSERT_TRUE(layer->bringIn(given("site.xml", site)).isDone());
    store(namedPoint("1", 1, 1));
    AlignmentQM::CreateCoordGeom(*project.design().alignments().first(), "Own");
    road("Path")->setDesc("checked");
    ASSERT_FALSE(project.design().SaveDesign());
    reopenWithLayer();

    ASSERT_FALSE(layer->remove());
    reopenWithLayer();
    EXPECT_FALSE(road("Lane"));
    EXPECT_TRUE(road("Own"));
    ASSERT_TRUE(road("Path"));
    EXPECT_DOUBLE_EQ(road("Path")->geometry().length(), 50); // its two points stayed with it
    EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Points)), 2);
    EXPECT_EQ(shown(layer->segmentOf(DesignLayer::Chains)) + shown(layer->segmentOf(DesignLayer::Parcels)), 0);
    EXPECT_TRUE(project.points().PointExists("1"));
}

TEST_F(DesignLayerTest, TheLayerOfAProjectOnAnotherCardCanStillBeDeleted)
{
    const QString path = given("site.xml", site), place = folderOfProject(), other = place + "-other";
    ASSERT_TRUE(layer->bringIn(path).isDone());
    project.OnCloseDocument();
    ASSERT_TRUE(QDir().rename(place, other) && project.CreateProject(place));
    store(namedPoint("1", 1, 1));
    loseOpenFiles(place);
    ASSERT_TRUE(QDir().rename(place, place + "-out") && QDir().rename(other, place));
    EXPECT_EQ(layer->bringIn(path).state, ExchangeOutcome::Failed);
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
    EXPECT_THAT(layer->bringIn(given("plain.xml", landXml(plain))).text().toStdString(),
        testing::Not(testing::HasSubstr("DesignCrossSectSurf")));
    EXPECT_THAT(layer->bringIn(given("lane.xml", landXml(lane))).text().toStdString(),
        testing::HasSubstr("Cross-sections of Lane that are kept, but neither shown nor staked: 3."));
    const QByteArray inFeet = landXml(lane.replace("Lane", "Mill road"), "<Imperial linearUnit='foot'/>");
    EXPECT_THAT(layer->bringIn(given("feet.xml", inFeet)).text().toStdString(),
        testing::HasSubstr("Cross-sections of Mill road that are left out: 3."));
}

TEST_F(DesignLayerTest, WhatIsOfNoUseHereIsToldOf)
{
    const QByteArray plain = alignment("Lane", "<Line><Start>0 0</Start><End>0 160</End></Line>");
    const auto with = [&plain](const char *inside) {
        return landXml(QByteArray(plain).replace("</CoordGeom>", QByteArray("</CoordGeom>") + inside));
    };
    const std::pair<QByteArray, const char *> rows[]
        = {{with("<Superelevation staStart='0'><FullSuperSta>5</FullSuperSta></Superelevation>"),
               "neither shown nor staked: superelevation of Lane."},
            {with("<Cant name='C' gauge='1.5'><CantStation station='0' appliedCant='0.1'/></Cant>"),
                "staked: cant of Lane."},
            {with("<CrossSects><CrossSect sta='20' angleSkew='30'/><CrossSect sta='40' angleSkew='0'/></CrossSects>"),
                "Skewed cross-sections of Lane, at station 0+020.000. "},
            {landXml(plain
                 + "<PipeNetworks><PipeNetwork name='Sewer'><Structs><Struct name='1'><Invert elev='97.5' "
                   "flowDir='both' refPipe='A'/></Struct><Struct name='2'/></Structs>"
                   "<Pipes><Pipe name='A'/></Pipes></PipeNetwork></PipeNetworks>"),
                "staked: pipe networks (manholes: 2, pipes: 1)."}};
    for (const auto &[xml, told] : rows)
        EXPECT_THAT(layer->replaceBy(given("road.xml", xml)).text().toStdString(), testing::HasSubstr(told));
    EXPECT_EQ(layer->replaceBy(given("road.xml", landXml(plain))).text().toStdString(), "");
}

TEST_F(DesignLayerTest, ALayerStaysWhileAnOlderCopyOfTheProjectIsInItsPlace)
{
    const std::string place = folderOfProject().toStdString(), copy = place + "-copy";
    ASSERT_TRUE(layer->bringIn(given("site.xml", site)).isDone());
    std::filesystem::copy(place, copy, std::filesystem::copy_options::recursive);
    store(namedPoint("1", 1, 1));
    loseOpenFiles(folderOfProject());
    std::filesystem::rename(place, place + "-out");
    std::filesystem::rename(copy, place);
    EXPECT_TRUE(layer->remove());
    EXPECT_TRUE(road("Lane")) << "the next change of a road would save the design without it";
}

TEST_F(DesignLayerTest, ARevisedRoadReplacesTheOldOneUnderItsTemplatesWhenTheSurveyorWantsIt)
{
    const auto version = [](const QByteArray &end, const QByteArray &profile) {
        return "<Alignments><Alignment name='Lane' staStart='0'><CoordGeom><Line><Start>0 0</Start><End>" + end
            + "</End></Line></CoordGeom><Profile name='P'><ProfAlign name='P'><PVI>0 10</PVI><PVI>100 " + profile
            + "</PVI></ProfAlign></Profile></Alignment></Alignments>";
    };
    const QByteArray roadTemplate = "<GradeModel name='Typical'><GradeSurface alignmentRef='Lane' "
                                    "name='Typical'><Start/></GradeSurface></GradeModel>";
    ASSERT_TRUE(layer->bringIn(given("first.xml", landXml(version("0 100", "12")))).isDone());
    LandXML field;
    ASSERT_FALSE(field.ParseFile(given("field.xml", landXml(roadTemplate))));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());
    ASSERT_FALSE(layer->remove()); // a project has one design file at a time
    const QString second = given("second.xml", landXml(version("0 140", "16")));

    const auto expectRoad = [&](double length, double halfway) {
        ASSERT_TRUE(road("Lane"));
        EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), length);
        EXPECT_DOUBLE_EQ(road("Lane")->currentProfile()->ElevationAtDistance(50), halfway);
        EXPECT_FALSE(project.design().gradeModels().isEmpty());
        EXPECT_EQ(project.design().alignments().first()->children().size(), 1u);
        const scene::Scene &map = model.scene();
        EXPECT_DOUBLE_EQ(map.extents(layer->segmentOf(DesignLayer::Alignments), true).high.x, length);
    };
    surveyor.yes = false;
    EXPECT_THAT(layer->bringIn(second).text().toStdString(), HasSubstr("keeps its own: Lane"));
    expectRoad(100, 11);
    surveyor.yes = true;
    const QString designFile = project.design().designFile();
    project.design().setDesignFile(folder.filePath("no folder/design.xml"));
    EXPECT_EQ(layer->bringIn(second).state, ExchangeOutcome::Failed);
    expectRoad(100, 11);
    project.design().setDesignFile(designFile);
    ASSERT_TRUE(layer->bringIn(second).isDone());
    expectRoad(140, 13);
    reopenWithLayer();
    expectRoad(140, 13);
    surveyor.asked.clear();
    ASSERT_TRUE(layer->bringIn(second).isDone());
    EXPECT_TRUE(surveyor.asked.isEmpty()) << "the same version once more";
    const QByteArray withoutProfile = alignment("Lane", "<Line><Start>0 0</Start><End>0 160</End></Line>");
    const QString third = given("third.xml", landXml(withoutProfile));
    project.design().setDesignFile(folder.filePath("no folder/design.xml"));
    EXPECT_EQ(layer->bringIn(third).state, ExchangeOutcome::Failed);
    expectRoad(140, 13);
    EXPECT_EQ(layer->replacedParts(), QStringList("Lane"));
    project.design().setDesignFile(designFile);
    ASSERT_TRUE(layer->bringIn(third).isDone());
    expectRoad(160, 13);
    EXPECT_EQ(layer->replacedParts(), QStringList("Lane"));
    UnitChoice feet = project.units();
    feet.distanceUnit = unit::UsFoot;
    ASSERT_FALSE(project.changeBasis({.units = feet})) << "which converts nothing";
    project.design().setDesignFile(folder.filePath("no folder/design.xml"));
    EXPECT_TRUE(layer->remove());
    expectRoad(160, 13);
    project.design().setDesignFile(designFile);
    ASSERT_FALSE(layer->remove());
    expectRoad(100, 11);
    reopenWithLayer();
    expectRoad(100, 11);
    EXPECT_TRUE(layer->replacedParts().isEmpty());
}

// The office lets a road begin elsewhere. Its file has no heights: they were typed from a list.
TEST_F(DesignLayerTest, WhatWasTypedByStationsKeepsItsPlaceOnTheGround)
{
    using Corners = std::vector<std::pair<double, double>>; // northing and easting
    const auto version = [this](const Corners &corners, double station, const QByteArray &parts = {}) {
        QByteArray lines;
        const auto place = [](const auto &corner) {
            return QByteArray::number(corner.first) + ' ' + QByteArray::number(corner.second);
        };
        for (std::size_t i = 1; i < corners.size(); ++i)
            lines += "<Line><Start>" + place(corners[i - 1]) + "</Start><End>" + place(corners[i]) + "</End></Line>";
        return given("path.xml",
            landXml("<Alignments><Alignment name='Path' staStart='" + QByteArray::number(station) + "'><CoordGeom>"
                + lines + "</CoordGeom>" + parts + "</Alignment></Alignments>"));
    };
    const QByteArray typed = "<Profile name='Typed'><ProfAlign name='Typed'><PVI>0 100</PVI><PVI>400 108</PVI>"
                             "</ProfAlign></Profile>",
                     section = "<CrossSects><CrossSect sta='30'><CrossSectSurf name='Top'><PntList2D>0 5 1 5"
                               "</PntList2D></CrossSectSurf></CrossSect></CrossSects>";
    const auto heightAt = [this](const PntXYZ &place) {
        const auto there = road("Path")->geometry().DistanceOffsetOfPoint(place);
        return there ? road("Path")->currentProfile()->ElevationAtDistance(there->station) : undefined;
    };
    const Corners first{{0, 0}, {0, 100}, {300, 100}};
    const struct {
        const char *what;
        Corners corners;
        double station = 0;
        double eastingOf30 = 30; // where the height of station 30 lies now
        double behindCorner = 104; // at 200
    } rows[] = {{"begins further back", {{0, -20}, {0, 100}, {300, 100}}},
        {"begins later", {{0, 3.5}, {0, 100}, {300, 100}}},
        {"is longer at both ends", {{0, -20}, {0, 100}, {350, 100}}},
        {"begins and ends earlier", {{0, -20}, {0, 100}, {280, 100}}}, {"is numbered anew", first, 1000},
        {"begins further back, and is numbered anew", {{0, -20}, {0, 100}, {300, 100}}, 1000},
        {"begins further back, and counts as before", {{0, -20}, {0, 100}, {300, 100}}, -20},
        {"comes from elsewhere", {{-80, 40}, {0, 100}, {300, 100}}, 0, undefined},
        {"begins further back, and lies aside", {{0.3, -20}, {0.3, 100.3}, {300, 100.3}}},
        {"was moved as a whole", {{0, 20}, {0, 120}, {300, 120}}, 0, 50, undefined},
        {"has another corner", {{0, 0}, {0, 110}, {300, 110}}, 0, 30, undefined}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        ASSERT_TRUE(layer->bringIn(version(first, 0)).isDone());
        LandXML field;
        ASSERT_FALSE(field.ParseFile(version(first, 0, typed + section)));
        for (Element *part :
            std::initializer_list<Element *>{field.document()->FindAlignment("Path")->profile().first(),
                field.document()->FindAlignment("Path")->crossSects()})
            road("Path")->addChild(part->newOfKind())->Copy(*part);
        ASSERT_FALSE(project.design().SaveDesign());

        EXPECT_EQ(layer->replaceBy(version(row.corners, row.station)).text(), "");
        if (isDefined(row.eastingOf30)) {
            EXPECT_NEAR(heightAt({row.eastingOf30, 0}), 100.6, 1e-9);
            const auto place = road("Path")->crossSects()->CrossSectList().first()->Surfaces().first()->SectionPoint(0);
            ASSERT_TRUE(place);
            EXPECT_NEAR(place->x, row.eastingOf30, 1e-9);
        }
        if (isDefined(row.behindCorner))
            EXPECT_NEAR(heightAt({100, 100}), row.behindCorner, 1e-9);

        EXPECT_EQ(layer->replaceBy(version(Corners(row.corners.rbegin(), row.corners.rend()), 0)).text(),
            "These roads run the other way now: Path. Profiles and templates that were typed for them still count from "
            "the former start. Type them anew.");
        // Those of the office count as they stand.
        ASSERT_TRUE(layer->replaceBy(version({{0, -40}, {0, 100}, {300, 100}}, 0, typed)).isDone());
        EXPECT_NEAR(heightAt({-10, 0}), 100.6, 1e-9);
        static_cast<Element *>(road("Path")->parent())->takeChild(road("Path"));
        ASSERT_FALSE(project.design().SaveDesign());
    }

    // One that was typed beside the office's stays beside its next versions.
    ASSERT_TRUE(layer->bringIn(version(first, 0, QByteArray(typed).replace("Typed", "Grade"))).isDone());
    LandXML field;
    ASSERT_FALSE(field.ParseFile(version(first, 0, QByteArray(typed).replace("Typed", "Gutter"))));
    const Profile *gutter = field.document()->FindAlignment("Path")->profile().first();
    road("Path")->addChild(gutter->newOfKind())->Copy(*gutter);
    road("Path")->setCurrentProfile("Gutter");
    ASSERT_FALSE(project.design().SaveDesign());
    for (const auto &[name, start] : {std::pair("Grade", -20.0), {"Grade B", -30.0}, {"Grade C", -10.0}}) {
        SCOPED_TRACE(name);
        const auto revised = version({{0, start}, {0, 100}, {300, 100}}, 0,
            "<Profile><ProfAlign name='" + QByteArray(name)
                + "'><PVI>0 50</PVI><PVI>400 51</PVI></ProfAlign></Profile>");
        EXPECT_THAT(
            layer->replaceBy(revised).text().toStdString(), HasSubstr("beside those of the file: Gutter (Path)"));
        reopenWithLayer();
        road("Path")->setCurrentProfile("Gutter");
        EXPECT_EQ(road("Path")->namedProfiles().size(), 2u);
        EXPECT_NEAR(heightAt({30, 0}), 100.6, 1e-9);
    }
}

// Offices write the version into the name. What was made here for a road goes on with its next version.
TEST_F(DesignLayerTest, ARenamedRoadTakesThePlaceOfTheFormerOneUnderItsTemplates)
{
    struct Line {
        QByteArray name;
        int begin, end, beside, elevation;
    };
    const auto version = [this](const std::vector<Line> &lines) {
        QByteArray roads;
        for (const auto &[name, begin, end, beside, elevation] : lines) {
            const auto place
                = [beside](int east) { return QByteArray::number(beside) + ' ' + QByteArray::number(east); };
            roads += "<Alignment name='" + name + "' staStart='0'><CoordGeom><Line><Start>" + place(begin)
                + "</Start><End>" + place(end)
                + "</End></Line></CoordGeom><Profile name='P'><ProfAlign name='P'><PVI>0 "
                + QByteArray::number(elevation) + "</PVI><PVI>999 " + QByteArray::number(elevation)
                + "</PVI></ProfAlign></Profile></Alignment>";
        }
        return given("roads.xml", landXml("<Alignments>" + roads + "</Alignments>"));
    };
    std::vector<std::pair<QString, QString>> names;
    QObject::connect(&project, &CQuillmarkDoc::roadsRenamed, &project, [&](const auto &renamed) { names = renamed; });
    const auto templates = [this] {
        QStringList roads;
        for (const GradeModel *set : project.design().gradeModels())
            for (const GradeSurface *each : set->gradeSurfaces())
                roads << each->getAlignmentRef();
        return roads.join(", ").toStdString();
    };
    const auto design = [this] {
        QStringList roads;
        for (const Alignments *set : project.design().alignments())
            for (const AlignmentQM *each : set->childList<AlignmentQM>())
                roads << QString("%1 %2").arg(each->getName()).arg(each->currentProfile()->ElevationAtDistance(5));
        roads.sort();
        return roads.join(", ").toStdString();
    };
    ASSERT_TRUE(
        layer->bringIn(version({{"Track", 0, 100, 0, 10}, {"Left", 0, 100, 3, 11}, {"Ramp", 0, 50, 40, 12}})).isDone());
    LandXML field;
    ASSERT_FALSE(field.ParseFile(given("field.xml",
        landXml(
            "<GradeModel name='T'><GradeSurface alignmentRef='Track' name='T'/>"
            "<GradeSurface alignmentRef='Left' name='L'/><GradeSurface alignmentRef='Ramp' name='R'/></GradeModel>"))));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());

    // Both were moved by more than half of what is between them; a lane is new, and the ramp is gone.
    const QString second = version({{"Left B", 0, 100, 5, 21}, {"Track B", 0, 120, 2, 20}, {"Lane", 0, 100, 80, 22}});
    surveyor.yes = false;
    ASSERT_TRUE(layer->replaceBy(second).isDone());
    EXPECT_THAT(surveyor.asked.join("").toStdString(), HasSubstr("Track B (until now Track), Left B (until now Left)"));
    EXPECT_EQ(design(), "Lane 22, Left 11, Left B 21, Ramp 12, Track 10, Track B 20");
    surveyor.yes = true;
    ASSERT_FALSE(layer->remove());
    const QString designFile = project.design().designFile();
    project.design().setDesignFile(folder.filePath("no folder/design.xml"));
    EXPECT_EQ(layer->bringIn(second).state, ExchangeOutcome::Failed);
    project.design().setDesignFile(designFile);
    EXPECT_EQ(design(), "Left 11, Ramp 12, Track 10");
    EXPECT_EQ(templates(), "Track, Left, Ramp");
    const auto expectSecond = [&] {
        EXPECT_EQ(design(), "Lane 22, Left B 21, Ramp 12, Track B 20");
        EXPECT_EQ(templates(), "Track B, Left B, Ramp");
    };
    ASSERT_TRUE(layer->bringIn(second).isDone());
    expectSecond();
    reopenWithLayer();
    expectSecond();

    ASSERT_TRUE(layer->replaceBy(version({{"Track C", 0, 120, 2, 30}, {"Left B", 0, 100, 5, 31}})).isDone());
    EXPECT_EQ(design(), "Left B 31, Ramp 12, Track C 30");
    EXPECT_EQ(templates(), "Track C, Left B, Ramp");
    reopenWithLayer();
    EXPECT_EQ(layer->replacedParts(), QStringList({"Left", "Track"}));
    ASSERT_FALSE(layer->remove());
    EXPECT_EQ(design(), "Left 11, Ramp 12, Track 10");
    EXPECT_EQ(templates(), "Track, Left, Ramp");
    EXPECT_EQ(names, (std::vector<std::pair<QString, QString>>{{"Left B", "Left"}, {"Track C", "Track"}}));
}

// Stakes would be right again as marked first, though nobody has taken the revision back.
TEST_F(DesignLayerTest, ARoadThatWasChangedHereStaysInTheOfficesLastVersion)
{
    const auto version = [this](const QByteArray &name, const QByteArray &end, const QByteArray &elevation) {
        return given("lane.xml",
            landXml("<Alignments><Alignment name='" + name + "' staStart='0'><CoordGeom><Line><Start>0 0</Start><End>0 "
                + end + "</End></Line></CoordGeom><Profile name='P'><ProfAlign name='P'><PVI>0 " + elevation
                + "</PVI><PVI>100 " + elevation + "</PVI></ProfAlign></Profile></Alignment></Alignments>"));
    };
    const QString other = given("plots.xml", landXml("<Parcels><Parcel name='Lot 1'/></Parcels>"));
    const auto beginWithChange = [&](bool isOfLine) {
        ASSERT_TRUE(layer->bringIn(version("Lane", "100", "10")).isDone());
        road("Lane")->currentProfile()->PVIElements().first()->setElevation(12);
        if (isOfLine)
            road("Lane")->RotateElementsFrom(road("Lane")->ElementAt(0), {0, 0}, {0.5, 0}, 0);
        ASSERT_FALSE(project.design().SaveDesign());
    };
    const auto expectRoad = [this](const char *name, double elevation) {
        ASSERT_TRUE(road(name));
        EXPECT_EQ(road(name)->currentProfile()->ElevationAtDistance(50), elevation);
        EXPECT_EQ(project.design().alignments().CountAlignments(), 1u);
    };
    const struct {
        const char *name;
        QByteArray end;
        bool isLineChanged = false;
    } revisions[]
        = {{"Lane", "100"}, {"Lane", "140"}, {"Lane B", "100"}, {"Lane", "140", true}, {"Lane B", "100", true}};
    for (const auto &[name, end, isLineChanged] : revisions) {
        SCOPED_TRACE(testing::Message() << name << ' ' << end.constData() << ' ' << isLineChanged);
        beginWithChange(isLineChanged);
        for (const char *elevation : {"20", "30", "30"}) {
            EXPECT_EQ(layer->replaceBy(version(name, end, elevation)).text(), QString());
            reopenWithLayer();
        }
        for (int file = 0; file < 2; ++file) {
            ASSERT_TRUE(layer->replaceBy(other).isDone());
            expectRoad(name, 30);
        }
        ASSERT_FALSE(layer->remove());
        expectRoad(name, 30);
        static_cast<Element *>(road(name)->parent())->takeChild(road(name));
        ASSERT_FALSE(project.design().SaveDesign());

        beginWithChange(isLineChanged);
        ASSERT_TRUE(layer->replaceBy(version(name, end, "20")).isDone());
        reopenWithLayer();
        EXPECT_EQ(layer->replacedParts(), QStringList("Lane"));
        ASSERT_FALSE(layer->remove()); // which takes the revision back
        expectRoad("Lane", 11);
        static_cast<Element *>(road("Lane")->parent())->takeChild(road("Lane"));
        ASSERT_FALSE(project.design().SaveDesign());
    }
}

TEST_F(DesignLayerTest, TypedSideSlopesStayWhenTheOfficeRevisesATemplateWithoutAny)
{
    const auto version = [this](int end, const QByteArray &width, const QByteArray &slopes = {}) {
        const QByteArray station = QByteArray::number(end);
        return given("bank.xml",
            landXml(alignment("Bank", "<Line><Start>0 0</Start><End>0 " + station + "</End></Line>")
                + "<GradeModel name='T'><GradeSurface name='T' alignmentRef='Bank'><Zones side='left'><Zone "
                  "priority='1' "
                  "staStart='0' staEnd='"
                + station + "' startWidth='" + width + "' endWidth='" + width + "'>" + slopes
                + "</Zone></Zones></GradeSurface></GradeModel>"));
    };
    const auto zone = [this] {
        return project.design().gradeModels().first()->gradeSurfaces().first()->zones().first()->zone().first();
    };
    const auto fillAt = [&](double station) {
        const auto slopes = zone()->getCutFillAtSta(station);
        return slopes ? slopes->fillSlope : undefined;
    };
    ASSERT_TRUE(layer->bringIn(version(40, "1.5")).isDone());
    EXPECT_FALSE(isDefined(fillAt(20)));
    ZoneCutFill *typed = zone()->zonecutfill().append(std::make_unique<ZoneCutFill>());
    typed->setStaStart(0);
    typed->setStaEnd(40);
    typed->setCutSlope(1.5);
    typed->setFillSlope(2);
    ASSERT_FALSE(project.design().SaveDesign());
    const struct {
        int end;
        QByteArray width, slopes;
        bool asksForTemplate;
        double fill;
    } versions[] = {{40, "1.5", "", false, 2}, {60, "1.7", "", true, 2}, {60, "1.8", "", true, 2},
        {60, "1.8", "<ZoneCutFill staStart='0' staEnd='60' cutSlope='1' fillSlope='3'/>", true, 3}};
    for (const auto &[end, width, slopes, asksForTemplate, fill] : versions) {
        SCOPED_TRACE(width.constData());
        surveyor.asked.clear();
        ASSERT_TRUE(layer->replaceBy(version(end, width, slopes)).isDone());
        EXPECT_EQ(surveyor.asked.join(u' ').contains("road templates"), asksForTemplate);
        EXPECT_EQ(zone()->getWidthAtSta(20), width.toDouble());
        EXPECT_EQ(fillAt(end - 1), fill);
    }
}

TEST_F(DesignLayerTest, ARevisionMayLackAnEquationOrHaveTheProfileOnly)
{
    const QByteArray line = "<CoordGeom><Line><Start>0 0</Start><End>0 100</End></Line></CoordGeom>",
                     equation = "<StaEquation staInternal='50' staAhead='1050'/>",
                     profile = "<Profile><ProfAlign name='P'><PVI>0 10</PVI><PVI>100 20</PVI></ProfAlign></Profile>";
    const auto version = [this](const QByteArray &parts) {
        return given("lane.xml",
            landXml("<Alignments><Alignment name='Lane' staStart='0'>" + parts + "</Alignment></Alignments>"));
    };
    LandXML field;
    ASSERT_FALSE(field.ParseFile(version(line + equation)));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());
    const struct {
        QByteArray parts;
        qsizetype questions;
        double station; // at 60
        std::size_t profiles;
    } rows[] = {{line + equation, 0, 1060, 0}, {line, 1, 60, 0}, {profile, 1, 1060, 1}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.parts.constData());
        surveyor.asked.clear();
        ASSERT_TRUE(layer->bringIn(version(row.parts)).isDone());
        EXPECT_EQ(surveyor.asked.size(), row.questions);
        EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 100);
        EXPECT_DOUBLE_EQ(road("Lane")->stations().DistanceToStation(60), row.station);
        EXPECT_EQ(road("Lane")->namedProfiles().size(), row.profiles);
        ASSERT_FALSE(layer->remove());
        EXPECT_DOUBLE_EQ(road("Lane")->stations().DistanceToStation(60), 1060);
    }
}

TEST_F(DesignLayerTest, ARoadThroughTheFilesPointsFollowsThemInTheNextVersion)
{
    const auto version = [this](const QByteArray &second) {
        return given("lane.xml",
            landXml("<CgPoints><CgPoint name='1'>0 0</CgPoint><CgPoint name='2'>" + second + "</CgPoint></CgPoints>"
                + alignment("Lane", "<Chain>1 2</Chain>")));
    };
    ASSERT_TRUE(layer->bringIn(version("0 100")).isDone());
    road("Lane")->setDesc("checked");
    ASSERT_FALSE(project.design().SaveDesign());
    ASSERT_FALSE(layer->remove()); // which leaves the road and its points
    reopenWithLayer();
    const QString designFile = project.design().designFile();
    project.design().setDesignFile(folder.filePath("no folder/design.xml"));
    EXPECT_EQ(layer->bringIn(version("0 140")).state, ExchangeOutcome::Failed);
    project.design().setDesignFile(designFile);
    EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 100);
    const ExchangeOutcome outcome = layer->bringIn(version("0 140"));
    EXPECT_THAT(outcome.text().toStdString(), EndsWith("under other names: 2 as 2_2."));
    for (int session = 0; session < 2; ++session) {
        EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 140);
        EXPECT_EQ(project.design().FindDesignPoint("2")->getEasting(), 140) << "where it is staked";
        reopenWithLayer();
    }
    ASSERT_FALSE(layer->remove());
    EXPECT_DOUBLE_EQ(road("Lane")->geometry().length(), 100);
}

TEST_F(DesignLayerTest, ReplacedRoadsAndTemplatesComeBackUnlessTheOfficesWereChangedHere)
{
    const auto roadTemplate = [](const QByteArray &name, const QByteArray &width) {
        return "<GradeSurface alignmentRef='A' name='" + name + "'><Zones side='right'><Zone startWidth='" + width
            + "'/></Zones></GradeSurface>";
    };
    const auto version = [](const QByteArray &length, const QByteArray &templates) {
        QByteArray roads;
        for (const char *name : {"A", "B", "C"})
            roads += alignment(name, "<Line><Start>0 0</Start><End>0 " + length + "</End></Line>");
        return landXml(roads + "<GradeModel name='Job'>" + templates + "</GradeModel>");
    };
    LandXML field;
    ASSERT_FALSE(
        field.ParseFile(given("field.xml", version("100", roadTemplate("Typical", "3") + roadTemplate("Own", "1")))));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());
    const QString office = given("office.xml", version("140", roadTemplate("Typical", "4") + roadTemplate("New", "5")));
    const auto expectDesign = [this](std::vector<double> lengths, double typicalWidth, bool hasNew) {
        for (const char *name : {"C", "B", "A"}) {
            ASSERT_TRUE(road(name)) << name;
            EXPECT_DOUBLE_EQ(road(name)->geometry().length(), lengths.back()) << name;
            lengths.pop_back();
        }
        QMap<QString, double> widths;
        for (const GradeModel *set : project.design().gradeModels())
            for (const GradeSurface *each : set->gradeSurfaces())
                widths[each->getName()] = each->zones().first()->zone().first()->getStartWidth();
        QMap<QString, double> expected{{"Typical", typicalWidth}, {"Own", 1}};
        if (hasNew)
            expected["New"] = 5;
        EXPECT_EQ(widths, expected);
    };

    for (int session = 0; session < 2; ++session) {
        ASSERT_TRUE(layer->bringIn(office).isDone());
        expectDesign({140, 140, 140}, 4, true);
        reopenWithLayer();
        road("B")->setDesc("checked");
        static_cast<Element *>(road("C")->parent())->takeChild(road("C"));
        ASSERT_FALSE(layer->remove());
        expectDesign({100, 140, 100}, 3, false);
        reopenWithLayer();
        expectDesign({100, 140, 100}, 3, false);
    }
    surveyor.yes = false;
    EXPECT_THAT(layer->bringIn(office).text().toStdString(), HasSubstr("keeps its own: A, C, Typical (A)"));
    expectDesign({100, 140, 100}, 3, true);

    surveyor.yes = true;
    ASSERT_TRUE(layer->bringIn(office).isDone());
    write("Job7_replaced.xml", "<LandXML><Align");
    EXPECT_TRUE(layer->remove());
    expectDesign({140, 140, 140}, 4, true);
    EXPECT_FALSE(layer->remove()) << "the surveyor knows by now";
    EXPECT_FALSE(road("C"));
}

// Parcels, points and lines of the field have names that the office has, too.
TEST_F(DesignLayerTest, TheNextDesignTakesThePlaceOfTheOneBefore)
{
    const auto version = [this](const QByteArray &name, const QByteArray &end, const QByteArray &more) {
        const QByteArray line = "<CoordGeom><Line><Start>0 0</Start><End>0 " + end + "</End></Line></CoordGeom>";
        return given(name,
            landXml("<CgPoints><CgPoint name='P'>0 " + end + "</CgPoint></CgPoints><Parcels><Parcel name='Lot 1'>"
                + line + "</Parcel><Parcel name='" + more + "'>" + line
                + "</Parcel></Parcels><PlanFeatures><PlanFeature name=" + "'Fence'>" + line
                + "</PlanFeature></PlanFeatures>"
                + alignment(more, "<Line><Start>0 0</Start><End>0 " + end + "</End></Line>")));
    };
    const auto stand = [this] {
        const LXDocQM &design = project.design();
        QStringList names;
        for (const Parcels *set : design.parcels())
            for (const Parcel *parcel : set->childList<Parcel>()) {
                PntXYZ end;
                parcel->child<CoordGeom>()->GeomList().first()->child<End>()->getPnt(end);
                names << QString("%1 %2").arg(parcel->getName()).arg(end.x);
            }
        names.sort();
        const CgPoint *point = design.FindDesignPoint("P");
        return names.join(", ").toStdString() + (point ? " P " + std::to_string(int(point->getEasting())) : "");
    };
    LandXML field;
    ASSERT_FALSE(field.ParseFile(version("field.xml", "1", "Own")));
    project.design().take(field.takeDocument());
    ASSERT_FALSE(project.design().SaveDesign());
    ASSERT_TRUE(layer->bringIn(version("first.xml", "100", "Lot 2")).isDone());
    EXPECT_EQ(surveyor.asked.size(), 1);
    EXPECT_THAT(surveyor.asked.join("").toStdString(), HasSubstr("P, Fence, Lot 1"));
    EXPECT_EQ(stand(), "Lot 1 100, Lot 2 100, Own 1 P 100");

    const QString second = version("second.xml", "140", "Lot 3"), designFile = project.design().designFile();
    for (int session = 0; session < 2; ++session) {
        project.design().setDesignFile(folder.filePath("no folder/design.xml"));
        EXPECT_EQ(layer->replaceBy(second).state, ExchangeOutcome::Failed);
        EXPECT_EQ(layer->replaceBy(given("broken.xml", "<LandXML")).state, ExchangeOutcome::Failed);
        project.design().setDesignFile(designFile);
        EXPECT_EQ(stand(), "Lot 1 100, Lot 2 100, Own 1 P 100");
        reopenWithLayer();
    }
    ASSERT_TRUE(layer->replaceBy(second).isDone());
    for (int session = 0; session < 2; ++session) {
        EXPECT_EQ(stand(), "Lot 1 140, Lot 3 140, Own 1 P 140");
        reopenWithLayer();
    }
    surveyor.yes = false;
    EXPECT_THAT(layer->replaceBy(version("third.xml", "180", "Lot 4")).text().toStdString(),
        HasSubstr("keeps its own: P, Fence, Lot 1"));
    EXPECT_EQ(stand(), "Lot 1 1, Lot 4 180, Own 1 P 1");
    EXPECT_EQ(layer->replacedParts(), QStringList());
    surveyor.yes = true;
    ASSERT_TRUE(layer->replaceBy(second).isDone());
    ASSERT_FALSE(layer->remove());
    EXPECT_EQ(stand(), "Lot 1 1, Own 1 P 1");
}

/// A design as a plain model has it: parcels by their names, each with one number.
TEST_F(DesignLayerTest, ManyVersionsLeaveWhatTheFieldHasMade)
{
    std::mt19937 random(7);
    const auto pick = [&random](int count) { return int(random() % unsigned(count)); };
    const auto write = [this](const QMap<QString, int> &parcels) {
        QByteArray text;
        for (const auto &[name, size] : parcels.asKeyValueRange())
            text += "<Parcel name='" + name.toUtf8() + "' desc='" + QByteArray::number(size) + "'/>";
        return given("version.xml", landXml("<Parcels>" + text + "</Parcels>"));
    };
    const auto design = [this] {
        QMap<QString, int> parcels;
        for (const Parcels *set : project.design().parcels())
            for (const Parcel *parcel : set->childList<Parcel>())
                parcels.insert(parcel->getName(), parcel->getDesc().toInt());
        return parcels;
    };
    struct Kept {
        int office = 0, field = 0; // 0: none
    };
    QMap<QString, Kept> model;
    const auto expected = [&model] {
        QMap<QString, int> parcels;
        for (const auto &[name, kept] : model.asKeyValueRange())
            if (const int size = kept.office ? kept.office : kept.field)
                parcels.insert(name, size);
        return parcels;
    };
    int edits = 100;
    for (int step = 0; step < 100 && !HasFailure(); ++step) {
        const int action = pick(5);
        SCOPED_TRACE(QString("step %1, action %2").arg(step).arg(action).toStdString());
        const QString name(QChar('A' + pick(6)));
        if (action < 2) { // the field makes a parcel, or changes what there is
            ++edits;
            QMap<QString, int> parcels = design();
            if (parcels.contains(name)) {
                for (const Parcels *set : project.design().parcels())
                    if (Parcel *parcel = set->childList<Parcel>().find(name))
                        parcel->setDesc(QString::number(edits));
            } else {
                LandXML reader;
                ASSERT_FALSE(reader.ParseFile(write({{name, edits}})));
                project.design().take(reader.takeDocument());
            }
            model[name] = {0, edits};
            ASSERT_FALSE(project.design().SaveDesign());
        } else if (action == 2) {
            ASSERT_FALSE(layer->remove());
            for (Kept &kept : model)
                kept.office = 0;
        } else {
            QMap<QString, int> version;
            for (int i = pick(6); i >= 0; --i)
                version.insert(QString(QChar('A' + pick(6))), 1 + pick(4));
            surveyor.yes = pick(4) > 0;
            const bool isFirst = !layer->isBroughtIn();
            const QString path = write(version);
            ASSERT_TRUE((isFirst ? layer->bringIn(path) : layer->replaceBy(path)).isDone());
            for (Kept &kept : model)
                kept.office = 0;
            for (const auto &[parcel, size] : version.asKeyValueRange())
                if (!model[parcel].field || surveyor.yes)
                    model[parcel].office = size;
            surveyor.yes = true;
        }
        EXPECT_EQ(design(), expected());
        if (pick(4) == 0) {
            reopenWithLayer();
            EXPECT_EQ(design(), expected()) << "reopened";
        }
    }
}

TEST_F(DesignLayerTest, OtherUnitsAreAskedForAndConverted)
{
    const QString path = given("feet.xml",
        landXml(
            alignment("Lane", "<Line><Start>0 0</Start><End>0 1000</End></Line>"), "<Imperial linearUnit='foot'/>"));
    surveyor.yes = false;
    EXPECT_EQ(layer->bringIn(path).state, ExchangeOutcome::Cancelled);
    EXPECT_FALSE(road("Lane"));
    surveyor.yes = true;
    ASSERT_TRUE(layer->bringIn(path).isDone());
    EXPECT_NEAR(road("Lane")->geometry().length(), 304.8, 1e-9);
}

TEST_F(DesignLayerTest, AZeroAmongHeightsMayBeNone)
{
    const QString path = given("flat.xml",
        landXml("<CgPoints><CgPoint name='1'>100 200 0.000</CgPoint><CgPoint name='2'>100 300 312.5</CgPoint>"
                "</CgPoints>"));
    const auto elevationOf = [this](const char *name) {
        const auto *point = dynamic_cast<const CgPoint *>(project.design().FindDesignPoint(name));
        return point ? point->getElevation() : -1;
    };
    for (const bool isMissing : {false, true}) {
        surveyor.yes = isMissing;
        ASSERT_TRUE(layer->bringIn(path).isDone());
        EXPECT_EQ(isDefined(elevationOf("1")), !isMissing);
        EXPECT_EQ(elevationOf("2"), 312.5);
        ASSERT_FALSE(layer->remove());
    }
}

TEST(DesignLayer, TheSurveyorSaysWhetherFeetOfTheOtherKindAreConverted)
{
    for (const auto &[asTheyStand, northing] : {std::pair(true, 2'000'000.0), {false, 1'999'996.0}}) {
        OpenProject job(unit::UsFoot);
        job.surveyor.yes = asTheyStand;
        DesignLayer layer(job.project, job.model, job.surveyor);
        const QByteArray lane = alignment("Lane", "<Line><Start>2000000 0</Start><End>2000000 1000</End></Line>");
        EXPECT_TRUE(layer.bringIn(job.given("feet.xml", landXml(lane, "<Imperial linearUnit='foot'/>"))).isDone());
        EXPECT_EQ(job.surveyor.asked.size(), 1);
        EXPECT_NEAR(job.project.design().FindAlignment("Lane")->geometry().PointAtDistance(0)->y, northing, 1e-6);
    }
}

TEST_F(DesignLayerTest, AFileThatCannotBeKeptChangesNothing)
{
    EXPECT_EQ(layer->bringIn(given("cut.xml", site.chopped(40))).state, ExchangeOutcome::Failed);
    QDir().mkdir(project.design().designFile());
    EXPECT_EQ(layer->bringIn(given("site.xml", site)).state, ExchangeOutcome::Failed);
    EXPECT_EQ(project.design().alignments().CountAlignments(), 0u);
    EXPECT_FALSE(project.design().FindPoint("1"));
    EXPECT_FALSE(layer->isBroughtIn());
}

TEST_F(DesignLayerTest, AGapIsNamedAndAPlaceBesideItHasNoStation)
{
    // East for 100, a spiral between two radii for 50, east again, and back west 500 farther north.
    const ExchangeOutcome outcome = layer->bringIn(given("gap.xml",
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

TEST_F(DesignLayerTest, AProfileWhoseCurvesOverlapIsNamed)
{
    const QByteArray profile = "<Profile><ProfAlign name='FG'><PVI>0 0</PVI><ParaCurve length='60'>40 1</ParaCurve>"
                               "<ParaCurve length='60'>60 0</ParaCurve><PVI>100 2</PVI></ProfAlign></Profile>";
    const ExchangeOutcome outcome = layer->bringIn(given("profile.xml",
        landXml(alignment("Lane", "<Line><Start>0 0</Start><End>0 100</End></Line>")
                    .replace("</Alignment>", profile + "</Alignment>"))));
    EXPECT_THAT(outcome.text().toStdString(), testing::ContainsRegex("FG of alignment Lane.*0\\+030.* to .*0\\+070"));
}

TEST_F(DesignLayerTest, ARadiusOfZeroIsInfiniteOnlyWhenTheEndFits)
{
    // A clothoid of length 100 to radius 500 ends 99.900046 ahead and 3.330953 aside.
    const auto spiral = [](const QByteArray &end) {
        return "<Spiral length='100' radiusStart='0' radiusEnd='500' rot='ccw' spiType='clothoid'><Start>0 0</Start>"
               "<PI>0 66.7016</PI><End>"
            + end + "</End></Spiral>";
    };
    ASSERT_TRUE(
        layer
            ->bringIn(given("zero.xml",
                landXml(alignment("Fits", spiral("3.330953 99.900046")) + alignment("Misses", spiral("6 99.7")))))
            .isDone());
    EXPECT_TRUE(road("Fits")->PointAtStation(50));
    EXPECT_FALSE(road("Misses")->PointAtStation(50));
}

TEST_F(DesignLayerTest, HexagonPointsAreStoredOnce)
{
    const QByteArray points
        = "<HexagonLandXML><Point uniqueID='A'><Coordinates><Local><Grid e='10' n='20' "
          "hghthO='3'/></Local></Coordinates><PointCode code='MH'/></Point><Point uniqueID='B'>"
          "<Coordinates><Local><Grid e='11' n='21'/></Local></Coordinates></Point></HexagonLandXML>";
    ASSERT_TRUE(layer->bringIn(given("points.xml", landXml(points))).isDone());
    reopenWithLayer();
    ASSERT_EQ(project.points().GetCount(), 2);
    EXPECT_EQ(project.points().pointRecord("1")->code, "MH");
    EXPECT_TRUE(project.points().pointRecord("2")->Is2d());
}

TEST(DesignLayer, HexagonPointsWithoutAUnitGetTheOneThatTheSurveyorNames)
{
    OpenProject job(unit::UsFoot);
    DesignLayer layer(job.project, job.model, job.surveyor);
    const QString path = job.given("points.xml",
        "<HexagonLandXML><Point uniqueID='A'><Coordinates><Local><Grid e='600000' n='2400000'/></Local></Coordinates>"
        "</Point></HexagonLandXML>");
    const struct {
        bool yes;
        const char *refuses;
        double easting;
    } rows[] = {{true, "", 1968500}, {true, "metres?", 600000}, {false, "", 599998.8}};
    for (const auto &row : rows) {
        job.surveyor.yes = row.yes;
        job.surveyor.refuses = row.refuses;
        ASSERT_TRUE(layer.bringIn(path).isDone());
        EXPECT_NEAR(
            job.project.points().pointRecord(QString::number(job.project.points().GetCount()))->x, row.easting, 1e-6);
    }
}
