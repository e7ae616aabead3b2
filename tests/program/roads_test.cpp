#include "finger.h"
#include "program.h"

#include "datamodel/roads/joints.h"
#include "datamodel/xml/fstream.h"
#include "document/landxml.h"
#include "drawing/ndcmodel.h"
#include "mapview/ndcview.h"
#include "mapview/ui/ndccontrol.h"
#include "project/projectcoordsys.h"
#include "project/projectdesign.h"
#include "shell/ui/workbench.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/ui/roadtools.h"
#include "uikit/ui/controls/typedfields.h"
#include "units/surveyutility.h"

#include <QDir>
#include <QTableView>

namespace {

QByteArray xmlOf(const Object &object)
{
    QByteArray xml;
    {
        FStream out(xml);
        object.toXml(out);
    }
    return xml;
}

struct RoadTools : testing::Test {
    AlignmentQM &road() { return *roadsOf(bench)->find("Road 1"); }
    SurveyorHand &openList()
    {
        return hand.at({}).then([this] { ChooseAlignment(bench); }).at("Roads");
    }
    /// Returns the text of a field, which may be read-only.
    QString valueOf(const QString &label) const
    {
        const auto fields = bench.frame.pages().top()->findChildren<QLineEdit *>();
        const auto field = std::ranges::find(fields, label, &QWidget::accessibleName);
        return field == fields.end() ? QString() : (*field)->text();
    }
    SurveyorHand &selectRow(int row)
    {
        return hand.then([this, row] { bench.frame.pages().top()->findChild<QTableView *>()->selectRow(row); });
    }

    /// Types a centre line that runs north from station 1000: a line of 100, a spiral of 80, a clockwise arc of 100
    /// with radius 200, a spiral of 80 and a line of 100.
    void typeCentreLine(const QString &northing, const QString &easting, const QString &north)
    {
        hand.at("Roads")
            .press(Qt::Key_Return)
            .at("New road")
            .press(Qt::Key_Return)
            .at(settings)
            .see("Enter the start point");
        hand.enter("Start station", "1000").enter("Start northing", northing).enter("Start easting", easting);
        // Enter moves past the elevations to the primary button. On an empty list, it adds an element.
        hand.press(Qt::Key_Return).press(Qt::Key_Return).press(Qt::Key_Return).at(centreLine).press(Qt::Key_Return);
        hand.choose("Line").at("Line").enter("Direction", north);
        hand.enter("Length", "-5").tap("Use").at("Length").see("greater than 0").tap("Continue").at("Line");
        finger.fill("Length", "100");
        hand.picture("road-line").tap("Use").at(centreLine).tap("Add").choose("Spiral-curve").at("Spiral-curve-spiral");
        hand.enter("Entry spiral", "80").enter("Exit spiral", "80").enter("Radius", "200").enter("Curve length", "100");
        hand.press(Qt::Key_Tab).picture("road-scs").tap("Use").at(centreLine).tap("Add").choose("Line").at("Line");
        hand.enter("Length", "100").tap("Use").at(centreLine).picture("road-centreline").tap("Save").at(settings);
    }
    void addProfileRow(const QString &page, const QString &kind, const QString &station, const QString &elevation)
    {
        hand.at(page).tap("Add").choose(kind).at(kind).enter("Station", station).enter("Elevation", elevation);
        if (kind == "Parabola")
            hand.tap("Use").see("missing").tap("Continue").enter("Length", "200").picture("road-profile-row");
        hand.tap("Use").at(page);
    }
    void typeProfile()
    {
        const QString page = "Profile: Profile 1";
        hand.tap("Profile").at("New profile").press(Qt::Key_Return);
        addProfileRow(page, "PVI", "1000", "44");
        addProfileRow(page, "Parabola", "1200", "50");
        hand.tap("Save").see("end with a PVI").tap("Continue");
        hand.at(page).tap("Add").choose("PVI").at("PVI").enter("Grade to here", "-2").press(Qt::Key_Tab);
        hand.see("station first").enter("Station", "1460").press(Qt::Key_Tab).enter("Grade to here", "-2").tap("Use");
        hand.at(page).row("Parabola").picture("road-profile").tap("High/low").row("High").picture("road-highlow");
        hand.tap("Query")
            .at("Elevation at a station")
            .picture("road-query")
            .enter("Station", "1050")
            .press(Qt::Key_Tab)
            .until("the elevation there", [this] { return valueOf("Elevation") == "45.500"; })
            .enter("Station", "1500")
            .press(Qt::Key_Tab);
        hand.see("no elevation").tap("Done").at(page).tap("Save").at(settings);
    }
    void typeTemplate()
    {
        hand.tap("Template").at("New template").press(Qt::Key_Return);
        for (const auto &[width, slope] : {std::pair("3.5", "-2"), std::pair("1.5", "-4%")})
            hand.at(templatePage)
                .tap("Add")
                .at("Zone")
                .enter("Width", width)
                .enter("Slope, down is −", slope)
                .picture("road-zone")
                .tap("Use");
        const auto openAlong = [this](const char *page) {
            hand.at(templatePage).row("Zone 2").tap("More").choose("Along the road").at("Zone: Zone 2");
            hand.picture("road-zone-summary").select("Show", page);
        };
        openAlong("Cut and fill (0)");
        hand.tap("Add").at("Element").enter("Cut slope", "2:3").press(Qt::Key_Tab).see("cannot be read");
        hand.enter("Cut slope", "1:2").enter("Fill slope", "25").tap("Use").at("Zone: Zone 2").tap("Use");
        hand.at(templatePage).tap("More").choose("Copy left to right").picture("road-template");
        openAlong("Cut and fill (1)");
        hand.row("50.000%").tap("Edit").at("Element").enter("Cut slope", "1:1.25").tap("Use").at("Zone: Zone 2");
        hand.select("Show", "Slopes (0)")
            .tap("Add")
            .at("Element")
            .picture("road-zone-element")
            .tap("Use")
            .at("Zone: Zone 2");
        hand.picture("road-zone-slopes").tap("Use").at(templatePage).tap("At station").picture("road-template-station");
        hand.tap("More")
            .choose("Show on the map")
            .choose("plan, filled")
            .at({})
            .picture("road-template-map")
            .tap("Back")
            .at(templatePage);
        hand.tap("Save").at(settings).picture("road-settings");
    }
    void typeRoad()
    {
        program.newProject("Plain");
        openList();
        typeCentreLine("5000", "1000", "0");
        typeProfile();
        typeTemplate();
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    Finger finger{program};
    const QString settings = "Road: Road 1", centreLine = "Centre line: Road 1", templatePage = "Template: Template 1";
};

} // namespace

// The expected coordinates were computed with Fresnel integrals.
TEST_F(RoadTools, ARoadIsTypedFromThePlan)
{
    const struct {
        const char *project;
        ProjectKind trial;
        PntXYZ start;
        const char *north;
    } rows[] = {{"Plain", ProjectKind::Plain, {1000, 5000}, "0"},
        {"Awkward", ProjectKind::Awkward, {2'001'000, 6'005'000}, "200"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.project);
        program.newProject(row.project, row.trial);
        openList();
        typeCentreLine(QString::number(row.start.y, 'f', 0), QString::number(row.start.x, 'f', 0), row.north);
        typeProfile();
        typeTemplate();
        hand.tap("Cancel").at("Roads").picture("road-list").tap("Done");
        ASSERT_TRUE(program.run());
        program.reopenProject();

        const auto expectAt = [&](double station, double north, double east) {
            EXPECT_LT(dist(*road().PointAtStation(station), {row.start.x + east, row.start.y + north}), 0.0001)
                << station;
        };
        expectAt(1180, 179.6806, 5.3181);
        expectAt(1280, 268.7903, 48.3630);
        expectAt(1460, 384.6473, 185.8058);
        EXPECT_NEAR(road().getLength(), 460, 1e-6);
        EXPECT_NEAR(road().currentProfile()->geometry().KeyPoints()[1].elevation, 48.8, 1e-9);
        EXPECT_EQ(roadsOf(bench)->choicesOf(road()).source, ElevationSource::Template);
        const auto section = roadsOf(bench)->currentTemplate(road())->BuildCrossSection(1230, false);
        EXPECT_NEAR(section.surface->getOffsetElev(0), 48.7875, 1e-9);
        EXPECT_NEAR(section.surface->getOffsetElev(-3.5), 48.7175, 1e-9);
        EXPECT_NEAR(section.surface->getOffsetElev(5), 48.6575, 1e-9);
        EXPECT_EQ(section.surface->leftSlopes.fillSlope, 25);
        EXPECT_EQ(section.surface->leftSlopes.cutSlope, 80);
        EXPECT_EQ(section.surface->rightSlopes.cutSlope, 50);

        // Opened by a tap on the road in the map. The arc becomes 50 longer.
        hand.at({}).then([&] { bench.map.FitWorld(); }).tapMap({row.start.x, row.start.y + 50}).at(settings);
        hand.tap("Centre line").at(centreLine).row("Spiral").tap("Edit").at("Spiral").picture("road-spiral").tap("Use");
        hand.at(centreLine)
            .row("Curve")
            .tap("Edit")
            .at("Curve")
            .select("Given", "Radius, arc length")
            .enter("Arc length", "150")
            .picture("road-curve")
            .tap("Use");
        hand.at(centreLine)
            .tap("Map")
            .at({})
            .picture("road-map")
            .tap("Back")
            .at(centreLine)
            .tap("Save")
            .at(settings)
            .tap("Save");
        ASSERT_TRUE(program.run());
        program.reopenProject();
        expectAt(1510, 380.8813, 246.8284);
        if (const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES"); !folder.isEmpty())
            QFile::copy(bench.project.design().designFile(), folder + '/' + row.project + ".xml");
    }
}

TEST_F(RoadTools, DrawingsHaveNorthAtTheTopAsOnTheMap)
{
    const auto isBelowStart = [this](double northing) {
        const auto *drawing = bench.frame.pages().top()->findChild<CNDCControl *>();
        const scene::View view(drawing->GetCamera(), drawing->size());
        return view.toPixel(scene::Point{1000, northing, 0}).y() > view.toPixel(scene::Point{1000, 5000, 0}).y() + 20;
    };
    program.newProject("Cape");
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"HART94.LO29", "Ellipsoidal", {}}));
    bench.coordSys.SetMapRotation(180);
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings);
    hand.enter("Start northing", "5000").enter("Start easting", "1000").tap("Centre line").at(centreLine);
    hand.tap("Add").choose("Line").at("Line").enter("Direction", "180").enter("Length", "100").press(Qt::Key_Tab);
    hand.then([=] { EXPECT_TRUE(isBelowStart(5100)); }).tap("Use").at(centreLine);
    hand.then([=] { EXPECT_TRUE(isBelowStart(5100)); }).tap("Save").at(settings).tap("Save").at("Roads");
    hand.then([=] { EXPECT_TRUE(isBelowStart(5100)); }).tap("Done");
    ASSERT_TRUE(program.run());
}

TEST_F(RoadTools, ChoicesAreKeptNamesAreUniqueAndDeletingTakesTheTemplates)
{
    typeRoad();
    hand.tap("Profile").choose("New profile").at("New profile").type("Profile 1").press(Qt::Key_Return);
    hand.at("Name").see("has a profile named").tap("Continue").at("New profile").type("Raised").press(Qt::Key_Return);
    addProfileRow("Profile: Raised", "PVI", "1000", "45");
    addProfileRow("Profile: Raised", "PVI", "1460", "45");
    hand.tap("Save").at(settings).select("Elevations", "Profile only").tap("Save");
    hand.at("Roads").tap("New").at("New road").type("Road 1").press(Qt::Key_Return).at("Name").tap("Continue");
    hand.at("New road").tap("Cancel").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_EQ(road().currentProfile()->ElevationAtDistance(0), 45);
    EXPECT_EQ(roadsOf(bench)->choicesOf(road()).source, ElevationSource::Profile);

    ProfAlignQM &raised = *road().currentProfile();
    raised.setName("Corrected");
    EXPECT_EQ(roadsOf(bench)->choicesOf(road()).profile, "Raised") << "no other one takes its place";
    EXPECT_EQ(road().currentProfile(), nullptr);
    EXPECT_EQ(roadsOf(bench)->missingChoiceOf(road()), "Raised");
    ASSERT_FALSE(roadsOf(bench)->choose(road(), {.profile = "Corrected"}));
    EXPECT_EQ(road().currentProfile(), &raised);
    EXPECT_EQ(roadsOf(bench)->missingChoiceOf(road()), "");
    ASSERT_FALSE(
        roadsOf(bench)->choose(road(), {.source = ElevationSource::CrossSections, .sectionSurface = "Finished"}));
    EXPECT_EQ(roadsOf(bench)->missingChoiceOf(road()), "Finished") << "of a design that was deleted";

    ASSERT_FALSE(roadsOf(bench)->choose(road(), {.profile = "Corrected"}));
    while (Profile *profile = road().profile().first())
        road().takeChild(profile);
    EXPECT_EQ(roadsOf(bench)->missingChoiceOf(road()), "Corrected") << "though there is no other";
    openList()
        .row("Road 1")
        .tap("Open")
        .at(settings)
        .see("no longer exists")
        .select("Profile", "No profile")
        .tap("Save");
    hand.at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(roadsOf(bench)->missingChoiceOf(road()), "");
    EXPECT_EQ(roadsOf(bench)->choicesOf(road()).source, ElevationSource::Profile) << "as told, not by the template";

    openList().tap("Delete").at("Delete road").see("templates are deleted too").tap("Delete").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_TRUE(bench.project.design().alignments().isEmpty());
    EXPECT_TRUE(bench.project.design().gradeModels().isEmpty());
}

TEST_F(RoadTools, AKerbIsUpright)
{
    typeRoad();
    hand.tap("Template").choose("Edit").at(templatePage).tap("Add").at("Zone").enter("Width", "0");
    hand.select("Given as", "Vertical distance")
        .enter("Vertical distance, down is −", "0.125")
        .picture("road-kerb")
        .tap("Use");
    hand.at(templatePage).tap("Save").at(settings).tap("Save").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    for (int session = 0; session < 2; ++session) {
        const auto section = roadsOf(bench)->currentTemplate(road())->BuildCrossSection(1100, false);
        std::vector<double> left;
        for (int i = 0; i < section.surface->getCount(); ++i)
            if (const auto pair = section.surface->getOffsetElevAt(i); pair->offset < 0)
                left.push_back(pair->offset);
        EXPECT_EQ(left, std::vector<double>({-5, -5, -3.5}));
        program.reopenProject();
    }
}

TEST_F(RoadTools, AValueThatIsEnteredForAZoneHoldsAlongTheRoad)
{
    typeRoad();
    hand.tap("Template").choose("Edit").at(templatePage).row("Zone 2");
    for (const char *page : {"Widths (0)", "Slopes (1)"}) {
        hand.at(templatePage).tap("More").choose("Along the road").at("Zone: Zone 2").select("Show", page);
        hand.tap("Add").at("Element").tap("Use").at("Zone: Zone 2").tap("Use");
    }
    hand.at(templatePage).tap("Edit").at("Zone").see("changes along the road").enter("Width", "2.5");
    hand.enter("Slope, down is −", "-6").tap("Use").at(templatePage).tap("Save").at(settings).tap("Save");
    hand.at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    const auto section = roadsOf(bench)->currentTemplate(road())->BuildCrossSection(1100, false);
    EXPECT_EQ(section.surface->getOffsetElevAt(0)->offset, -6);
    EXPECT_NEAR(section.surface->getOffsetElevAt(0)->elevation - section.surface->getOffsetElev(0), -0.07 - 0.15, 1e-9);
}

TEST_F(RoadTools, ANewStartStationSaysThatElevationsKeepTheirs)
{
    typeRoad();
    hand.enter("Start station", "1100").press(Qt::Key_Tab).see("keep their stations").tap("Save").at("Roads");
    hand.tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(road().currentProfile()->ElevationAtDistance(0), 47);
}

TEST_F(RoadTools, CancelAndAFailedWriteLeaveTheDesignAsItWas)
{
    typeRoad();
    LXDocQM &design = bench.project.design();
    const auto all = [&] { return xmlOf(design.alignments()) + xmlOf(design.gradeModels()); };
    QByteArray before;
    hand.then([&] {
        before = all();
        design.setDesignFile(program.projectFolder("Plain") + "/no folder/design.xml");
    });
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line").enter("Length", "20").tap("Use");
    hand.at(centreLine).tap("Save").see("design.xml").tap("Continue");
    hand.tap("Cancel").at(settings);
    hand.tap("Template")
        .choose("Edit")
        .at(templatePage)
        .tap("More")
        .choose("Delete all")
        .at("Delete all")
        .tap("Delete");
    hand.at(templatePage).tap("Save").see("design.xml").tap("Continue").tap("Cancel");
    hand.at(settings)
        .enter("Start northing", "0")
        .tap("Cancel")
        .at("Roads")
        .tap("Delete")
        .at("Delete road")
        .tap("Delete");
    hand.at("Roads").see("design.xml").tap("Continue").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(all(), before);
}

TEST_F(RoadTools, AChainComesFromTheMapAndGivesAProfile)
{
    program.newProject("Plain");
    program.addPoint("1", {1000, 2000, 10});
    program.addPoint("2", {1040, 2030, 11});
    program.addPoint("3", {1060, 2030, 13});
    program.addPoint("4", {1060, 2060, 13});
    program.addFigure({{"1", Straight}, {"2", Straight}});
    bench.map.FitWorld();
    openList()
        .tap("New")
        .at("New road")
        .press(Qt::Key_Return)
        .at(settings)
        .enter("Start point", "1")
        .tap("Centre line");
    hand.at(centreLine)
        .tap("Add")
        .choose("Polyline")
        .at("Polyline")
        .tap("Add line")
        .at({})
        .tapMap({1020, 2015})
        .tap("Use");
    hand.at("Polyline")
        .tap("Add point")
        .at({})
        .enter("Point", "3")
        .tap("Use")
        .at("Polyline")
        .row("3")
        .picture("road-chain")
        .tap("Use");
    hand.at("New profile")
        .tap("Make profile")
        .see("Name of")
        .press(Qt::Key_Return)
        .at(centreLine)
        .tap("Add")
        .choose("Line");
    hand.at("Line")
        .enter("End point", "4")
        .tap("Use")
        .at(centreLine)
        .tap("Save")
        .at(settings)
        .tap("Save")
        .at("Roads")
        .tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_LT(dist(*road().PointAtStation(80), {1060, 2040}), 1e-6);
    EXPECT_NEAR(road().currentProfile()->ElevationAtDistance(60), 12, 1e-6);

    // The road follows its points, on the map, too.
    ASSERT_FALSE(bench.points.RenamePoint("4", "KERB 4"));
    Pnt moved(PntXYZ{1060, 2090, 13});
    moved.name = "KERB 4";
    ASSERT_FALSE(
        bench.points.AddOrReplacePoint({.record = moved, .origin = PointOrigin::correction(), .replace = true}));
    EXPECT_EQ(bench.model.scene().extents(road().segmentKey()).high.y, 2090);
    program.reopenProject();
    EXPECT_NEAR(road().getLength(), 130, 1e-6);
    EXPECT_LT(dist(road().PointAtStation(120).value_or(PntXYZ()), {1060, 2080}), 1e-6);
}

TEST_F(RoadTools, AClosedLineIsAClosedCentreLine)
{
    program.newProject("Plain");
    const std::pair<const char *, PntXYZ> corners[]
        = {{"1", {1000, 2000}}, {"2", {1000, 2060}}, {"3", {1080, 2060}}, {"4", {1080, 2000}}};
    for (const auto &[name, place] : corners)
        program.addPoint(name, place);
    program.addFigure({{"1", Straight}, {"2", Straight}, {"3", Straight}, {"4", Straight}, {"1", Straight}});
    bench.map.FitWorld();
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "1");
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Polyline").at("Polyline").tap("Add line");
    hand.at({}).tapMap({1000, 2030}).tap("Use").at("Polyline").tap("Use").at("New profile").tap("No profile");
    hand.at(centreLine).tap("Save").at(settings).tap("Save").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(road().geometry().length(), 280, 1e-9);

    openList().tap("Open").at(settings).tap("Centre line").at(centreLine).row("Polyline").tap("Edit").at("Polyline");
    selectRow(4).tap("Remove").tap("Delete").at("Polyline").tap("Use").at("New profile").tap("No profile");
    hand.at(centreLine).tap("Save").at(settings).tap("Save").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(road().geometry().length(), 200, 1e-9) << "the last leg is gone, not the first";
}

TEST_F(RoadTools, AChainKeepsItsShapeWhenTheLineThatItCameFromChanges)
{
    program.newProject("Plain");
    program.addPoint("1", {1000, 2000});
    program.addPoint("2", {1050, 2050});
    program.addPoint("3", {1100, 2000});
    program.addPoint("4", {1100, 1920});
    program.addPoint("5", {1020, 2090});
    program.addPoint("6", {1060, 2090});
    CFigures &figures = bench.coding.figures();
    const struct {
        QString road;
        int kind, laterKind;
        double length;
    } rows[] = {{"Road 1", ArcThrough, Straight, 50 * std::numbers::pi},
        {"Road 2", Straight, ArcThrough, 100 * std::numbers::sqrt2}};
    for (const auto &[road, kind, laterKind, length] : rows) {
        const int line = program.addFigure({{"1", Straight}, {"2", kind}, {"3", Straight}});
        const int wall = program.addFigure({{"5", Straight}, {"2", Straight}, {"6", Straight}});
        openList().tap("New").at("New road").press(Qt::Key_Return).at("Road: " + road).enter("Start point", "1");
        hand.tap("Centre line").at("Centre line: " + road).tap("Add").choose("Polyline").at("Polyline").tap("Add line");
        hand.at({}).tapMap(kind == Straight ? PntXYZ{1075, 2025} : PntXYZ{1080, 2040}).tap("Use").at("Polyline");
        if (kind != Straight)
            hand.see("arcs or smooth curves").tap("Continue");
        hand.tap("Use").at("New profile").tap("No profile").at("Centre line: " + road).tap("Save");
        hand.at("Road: " + road).tap("Save").at("Roads").tap("Done");
        ASSERT_TRUE(program.run());
        for (const int id : {line, wall})
            EXPECT_TRUE(figures.DeleteFigure(*figures.FindFigureById(id)));
        const int later = program.addFigure({{"1", Straight}, {"2", laterKind}, {"3", Straight}});
        program.reopenProject();
        EXPECT_NEAR(roadsOf(bench)->find(road)->geometry().length(), length, 1e-6);
        auto &chain = dynamic_cast<Chain &>(*roadsOf(bench)->find(road)->ElementAt(0));
        chain.changePointRefs({"1", "2", "3", "4"}); // it also keeps its shape when it is extended
        EXPECT_NEAR(chain.planLength(), length + 80, 1e-6);
        EXPECT_TRUE(figures.DeleteFigure(*figures.FindFigureById(later)));
    }
}

TEST_F(RoadTools, ARoadThroughPointsStaysWhereItIsInAnotherProject)
{
    program.newProject("Plain");
    program.addPoint("1", {1000, 2000, 10});
    program.addPoint("2", {1000, 2100, 11});
    program.addPoint("S 3", {1100, 2100, 11});
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "1");
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line").enter("End point", "2").tap("Use");
    hand.at(centreLine).tap("Add").choose("Polyline").at("Polyline");
    for (const char *name : {"2", "S 3"})
        hand.tap("Add point").at({}).enter("Point", name).tap("Use").at("Polyline");
    hand.tap("Use").at("New profile").tap("No profile").at(centreLine).tap("Save").at(settings).tap("Save");
    hand.at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_TRUE(bench.project.design().cgPoints().isEmpty()) << "the project has these points in its table";
    const QString design = bench.project.design().designFile();

    program.newProject("Other", ProjectKind::Awkward);
    for (const char *name : {"1", "2", "S 3"})
        program.addPoint(name, {5000, 5000});
    openList().picture("roads-none").tap("Import").at("Import LandXML").then([&] { program.chooseFile(design); });
    hand.tap("Open").see("Units").tap("Continue");
    hand.at("Roads").row("Road 1").tap("Done").at({});
    const QString move = "Rotate, shift, scale";
    hand.menu("Calculations", move).at(move).tap("Shift").enter("Northing", "10").tap("Move").see("Which points");
    hand.type("1-2").press(Qt::Key_Return).at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    const double metre = 3937.0 / 1200;
    for (int i = 0; i < 2; ++i) {
        EXPECT_NEAR(road().geometry().length(), 200 * metre, 1e-5);
        EXPECT_LT(dist(road().PointAtStation(50 * metre).value_or(PntXYZ()), {1000 * metre, 2050 * metre}), 1e-5);
        EXPECT_LT(dist(road().PointAtStation(150 * metre).value_or(PntXYZ()), {1050 * metre, 2100 * metre}), 1e-5);
        program.reopenProject();
    }
}

TEST_F(RoadTools, StakingSaysThatACorrectedPointLeftAGap)
{
    program.newProject("Plain");
    program.addPoint("1", {1000, 2000, 10});
    program.addPoint("2", {1000, 2100, 11});
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "1");
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line").enter("End point", "2").tap("Use");
    hand.at(centreLine)
        .tap("Add")
        .choose("Curve")
        .at("Curve")
        .enter("Radius", "50")
        .enter("Arc length", "40")
        .tap("Use");
    hand.at(centreLine).tap("Save").at(settings).tap("Save").at("Roads").tap("Done").at({}).then([this] {
        Pnt corrected(PntXYZ{1000, 2100.5, 11});
        corrected.name = "2";
        EXPECT_FALSE(bench.points.AddOrReplacePoint(
            {.record = corrected, .origin = PointOrigin::correction(), .replace = true}));
    });
    hand.menu("Stake out", "Road")
        .at("Roads")
        .tap("Open")
        .at(settings)
        .tap("Stake")
        .at("Stake Road 1")
        .see("gap at 0+100.500")
        .tap("Done");
    ASSERT_TRUE(program.run());
}

TEST_F(RoadTools, ARoadTurnsWithAllItsPointsOrTheSurveyorIsTold)
{
    const QString move = "Rotate, shift, scale";
    for (const bool isTyped : {true, false}) {
        program.newProject(isTyped ? "Typed" : "Tied", isTyped ? ProjectKind::Plain : ProjectKind::Awkward);
        program.addPoint("1", {1000, 2000});
        program.addPoint("2", {1000, 2100});
        program.addPoint("3", {1100, 2100});
        program.addPoint("4", {1100, 2200});
        openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "1");
        hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line");
        isTyped ? hand.enter("Length", "100") : hand.enter("End point", "2");
        hand.tap("Use").at(centreLine);
        if (!isTyped) {
            hand.tap("Add").choose("Polyline").at("Polyline");
            for (const char *name : {"2", "3"})
                hand.tap("Add point").at({}).enter("Point", name).tap("Use").at("Polyline");
            hand.tap("Use").at("New profile").tap("No profile").at(centreLine).tap("Add").choose("Line").at("Line");
            hand.enter("End point", "4").tap("Use").at(centreLine);
        }
        hand.tap("Save").at(settings).tap("Save").at("Roads").tap("Done").at({});
        hand.menu("Calculations", move).at(move).enter("Pivot point", "1");
        hand.enter("Angle, clockwise", isTyped ? "90" : "100").tap("Shift").enter("Northing", "10").tap("Move");
        hand.see("Which points").type("1-4").press(Qt::Key_Return);
        if (isTyped)
            hand.see("did not move as a whole").see("Road 1").picture("move-road").tap("Continue");
        hand.at("Menu").tap("Map");
        ASSERT_TRUE(program.run());
        if (!isTyped) {
            EXPECT_LT(dist(road().PointAtStation(50).value_or(PntXYZ()), {1050, 2010}), 1e-4);
            EXPECT_LT(dist(road().PointAtStation(250).value_or(PntXYZ()), {1150, 1910}), 1e-4);
        }
    }
}

TEST_F(RoadTools, ANewStartMendsALineWhoseStartPointWasDeleted)
{
    program.newProject("Plain");
    program.addPoint("1", {1000, 2000});
    program.addPoint("2", {1000, 1980});
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "1");
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line").enter("Length", "100").tap("Use");
    hand.at(centreLine).tap("Save").at(settings).tap("Save").at("Roads").tap("Done");
    hand.at({}).then([this] { bench.points.DeletePoint("1", false); });
    openList().tap("Open").at(settings).enter("Start point", "2").tap("Save").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_NEAR(road().getLength(), 120, 1e-6);
    EXPECT_LT(dist(road().PointAtStation(50).value_or(PntXYZ()), {1000, 2030}), 1e-6);
}

TEST_F(RoadTools, ALengthBetweenPointsReachesTheSecondOne)
{
    program.newProject("Awkward", ProjectKind::Awkward);
    const PntXYZ a{2'000'000, 6'000'000}, b{2'000'300, 6'000'400};
    program.addPoint("A", a);
    program.addPoint("B", b);
    openList().tap("New").at("New road").press(Qt::Key_Return).at(settings).enter("Start point", "A");
    hand.tap("Centre line").at(centreLine).tap("Add").choose("Line").at("Line").enter("Direction", "A..B");
    hand.enter("Length", "A..B").tap("Use").at(centreLine).tap("Add").choose("Line").at("Line").then([this] {
        for (TypedField *field : bench.frame.pages().top()->findChildren<TypedField *>())
            if (field->accessibleName() == "Length")
                return field->RunMode(CEditEx::DistanceFromMap);
    });
    hand.at({}).tapMap(a).tapMap(b).see("500.200").tap("Use").at("Line").tap("Use").at(centreLine).tap("Save");
    hand.at(settings).tap("Save").at("Roads").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_LT(dist(endOf(*road().ElementAt(0)).place, b), 1e-6);
    EXPECT_LT(dist(endOf(*road().ElementAt(1)).place, {2'000'600, 6'000'800}), 1e-6);
}

TEST_F(RoadTools, TheCurveCalculatorStoresItsEnd)
{
    program.newProject("Awkward", ProjectKind::Awkward);
    program.addPoint("1", {2'000'000, 6'000'000, 10});
    hand.menu("Calculations", "Curve calculator").at("Curve calculator").select("Given", "Delta, arc length");
    hand.enter("Start point", "1")
        .enter("Start direction", "300")
        .enter("Delta", "100")
        .enter("Arc length", "157.07963268");
    hand.press(Qt::Key_Tab).picture("road-calculator").tap("Store end").at("New point").enter("Name", "E").tap("Store");
    hand.at("Curve calculator").tap("Done").at("Menu").tap("Roads").at("Roads").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    const Pnt end = *bench.units.FindPoint("E", false);
    EXPECT_LT(dist(end, {2'000'100, 5'999'900}), 0.0001);
    EXPECT_FALSE(isDefined(end.z));
}

// QUILLMARK_ROAD_FILES can name a folder, whose LandXML files are then tested instead of the project's own.
TEST_F(RoadTools, LookingAtEveryEditorMovesNothing)
{
    const QDir folder(
        qEnvironmentVariable("QUILLMARK_ROAD_FILES", QFileInfo(__FILE__).path() + "/../../src/document/tests/data"));
    const QStringList files
        = folder.entryList({qEnvironmentVariableIsSet("QUILLMARK_ROAD_FILES") ? "*.xml" : "hillroad.xml"});
    ASSERT_FALSE(files.isEmpty());
    for (const QString &file : files) {
        program.newProject(QFileInfo(file).baseName());
        LXDocQM &design = bench.project.design();
        ASSERT_FALSE(LandXML().Load(folder.filePath(file), design));
        const auto all = [&] { return xmlOf(design.alignments()) + xmlOf(design.gradeModels()); };
        const QByteArray before = all();
        for (const Alignments *set : design.alignments())
            for (const AlignmentQM *each : set->childList<AlignmentQM>()) {
                const QString name = each->getName(), page = "Road: " + name;
                const RoadChoices choices = roadsOf(bench)->choicesOf(*each);
                hand.at({}).then([this, name] { OpenRoadSettings(bench, name); }).at(page);
                for (int i = 0; const CoordGeomType *element = each->ElementAt(i); ++i) {
                    hand.at(page);
                    if (i == 0)
                        hand.tap("Centre line");
                    hand.at("Centre line: " + name);
                    selectRow(i).tap("Edit").at(element->elementName()).tap("Use").at("Centre line: " + name);
                    if (!each->ElementAt(i + 1))
                        hand.picture("road-imported").tap("Save");
                }
                if (!choices.profile.isEmpty())
                    hand.at(page)
                        .tap("Profile")
                        .choose("Edit")
                        .at("Profile: " + choices.profile)
                        .tap("High/low")
                        .tap("Save");
                if (!choices.roadTemplate.isEmpty())
                    hand.at(page)
                        .tap("Template")
                        .choose("Edit")
                        .at("Template: " + choices.roadTemplate)
                        .tap("Right")
                        .tap("Save");
                hand.at(page).tap("Save");
                ASSERT_TRUE(program.run());
            }
        EXPECT_EQ(all(), before) << qPrintable(file);
    }
}
