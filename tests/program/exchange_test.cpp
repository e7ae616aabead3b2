// Designs in and results out, by taps.
#include "program.h"

#include "document/landxml.h"
#include "document/roads/alignmentqm.h"
#include "document/roads/grademodelqm.h"
#include "exchange/tests/samplefiles.h"
#include "mapview/ndcview.h"
#include "project/projectcoordsys.h"
#include "project/projectdesign.h"
#include "project/ui/memorycheck.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/lists/gridview.h"
#include "units/surveyutility.h"

#include <QTest>

namespace {

const QString exchangePage = "Import and export";

struct Exchange : testing::TestWithParam<Trial> {
    Exchange()
    {
        program.newProject("Before");
        program.newProject("Mill Lane", GetParam());
    }

    QString given(const QString &name, const QByteArray &bytes)
    {
        QFile file(office.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }
    QByteArray written(const QString &name) const
    {
        QFile file(office.filePath(name)); // where a file was taken from, the next one goes
        if (!file.exists())
            file.setFileName(bench.project.place().folder + name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void choose(const QString &title, const QString &path)
    {
        hand.at(title).then([this, path] { program.chooseFile(path); }).tap("Open");
    }
    void openLayers()
    {
        hand.at({}).then([this] { bench.viewBar.button(CViewControlDlg::BackgroundLayers)->click(); });
        hand.at("Map layers");
    }
    void tapEye(int row)
    {
        hand.then([this, row] {
            const auto list = bench.frame.pages().top()->findChild<GridView *>();
            QTest::mouseClick(
                list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(row, 0)).center());
        });
    }
    scene::Box onMap() const { return bench.model.scene().extents(bench.model.ModelKey(), true); }

    QTemporaryDir office;
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
};

} // namespace

TEST_P(Exchange, ADrawingIsTappedStoredAndSentBack)
{
    hand.menu(exchangePage, "Import DXF");
    choose("Import DXF", given("plan.dxf", twoLayers));
    hand.at("Map layers").picture("layers").tap("Done");
    hand.at({}).picture("drawing").tapMap({1010, 2000});
    hand.tap("Store").at("New point").tap("Store");
    hand.at({}).until("the vertex is stored", [this] { return bench.points.GetCount() == 1; }).tap("Done");
    hand.tapMap({1005, 2010}).picture("drawing-bar").tap("Store corners");
    hand.at("Store line of the drawing").picture("drawing-line").tap("With line").at({}).tap("Done");
    openLayers();
    hand.row("+  plan.dxf");
    tapEye(3);
    hand.tap("Done").menu(exchangePage, "Export DXF");
    hand.at("Export DXF").picture("export-dxf").then([this] {
        for (SwitchBtn *button : bench.frame.findChildren<SwitchBtn *>())
            if (button->text() == "Point name")
                button->click();
    });
    hand.enter("Text height", "0.5m").tap("Export");
    hand.at("Export DXF")
        .tap("Save")
        .see("Without elevation, at height 0 in this file: points 2, 3")
        .picture("exported-dxf")
        .tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(program.run());

    EXPECT_TRUE(bench.points.pointRecord("1").value().IsNearXYZ(1010, 2000, 6, 1e-9));
    EXPECT_EQ(bench.coding.figures().GetFigureCount(), 1);
    EXPECT_TRUE(written("Mill Lane.dxf").contains(" 10\n1010.125000\n 20\n2000.000000\n 30\n6.000000\n 40\n 0.5\n"));
    program.reopenProject();
    EXPECT_EQ(onMap().high.y, 2010); // without the text of the hidden layer
}

TEST_P(Exchange, AVertexDrawnAtHeightZeroHasNoElevationOnceTheSurveyorHasSaidSoOfItsDrawing)
{
    const auto plan = [this](const QString &name, const QByteArray &east) {
        QByteArray lines = "0\nSECTION\n2\nENTITIES\n";
        for (const char *north : {"2000", "2010", "2020"})
            lines += "0\nLINE\n8\nKERB\n10\n" + east + "00\n20\n" + north + "\n30\n95.5\n11\n" + east + "10\n21\n"
                + north + "\n31\n0.0\n";
        return given(name, lines + "0\nENDSEC\n0\nEOF\n");
    };
    for (const QString &drawing : {plan("day.dxf", "10"), plan("sea.dxf", "11")}) {
        hand.menu(exchangePage, "Import DXF");
        choose("Import DXF", drawing);
        hand.at("Map layers").tap("Done").at({});
    }
    const auto settle = [this](const QString &drawing, const QString &answer) {
        if (!answer.isEmpty())
            hand.at(drawing).see("What does 0 mean").picture("drawing-zero").tap(answer);
    };
    const auto storeLine = [&](const PntXYZ &place, const QString &drawing = {}, const QString &answer = {}) {
        hand.at({}).tapMap(place).tap("Length, area").at("Segment and line").tap("Back"); // needs no answer
        hand.at({}).tap("Store corners");
        settle(drawing, answer);
        hand.at("Store line of the drawing").tap("With line").at({}).tap("Done");
        ASSERT_TRUE(program.run());
    };
    storeLine({1005, 2000}, "day.dxf", "No elevation");
    storeLine({1005, 2010});
    hand.at({}).tapMap({1110, 2020}).tap("Store"); // a single vertex
    settle("sea.dxf", "Height 0");
    hand.at("New point").tap("Cancel").at({}).tap("Done");
    storeLine({1105, 2000});
    program.reopenProject();
    storeLine({1005, 2020});
    storeLine({1105, 2010});
    ASSERT_EQ(bench.points.GetCount(), 10);
    for (int i = 1; i < 10; i += 2) {
        EXPECT_EQ(bench.points.pointRecord(QString::number(i))->z, 95.5);
        const bool isMissing = i != 5 && i != 9;
        EXPECT_EQ(bench.points.pointRecord(QString::number(i + 1))->Is2d(), isMissing) << i + 1;
    }
    // Who looks for a point to stake finds the corners, too.
    hand.menu("Stake out", "Staking list")
        .at("Staking list")
        .tap("Map")
        .at({})
        .tapMap({1110, 2020})
        .tapMap({1000, 2000});
    hand.tapMap({1100, 2020}).see("Corners: 2, 1").tapMap({1000, 2000}).picture("stake-corners").tap("Add 2");
    hand.at("Staking list").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    const auto listed = bench.coding.stakingList().entries();
    ASSERT_EQ(listed.size(), 2);
    EXPECT_EQ(listed[0]->getName(), "11");
    EXPECT_TRUE(
        listed[0]->NewPnt().IsNear({1110, 2020, 0}, 1e-6) && listed[1]->NewPnt().IsNear({1100, 2020, 95.5}, 1e-6));
    EXPECT_EQ(bench.points.GetCount(), 12);
}

TEST_P(Exchange, ALowMemoryWarnsUntilTheCheckIsSwitchedOff)
{
    program.addPoint("1", {1000, 2000, 10});
    bench.subjects.get<MemoryCheck>().freeBytes = [] { return 500'000; };
    const QString plan = given("plan.dxf", twoLayers);
    hand.menu(exchangePage, "Import DXF");
    choose("Import DXF", plan);
    hand.at("Memory is low").picture("memory-low").tap("Continue").at(exchangePage).backToMap().then([this] {
        EXPECT_LT(onMap().high.y, 2010) << "the drawing was read";
        EXPECT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    });
    hand.at("Memory is low").tap("Do not check again").tap("Continue");
    hand.at({}).menu(exchangePage, "Import DXF");
    choose("Import DXF", plan);
    hand.at("Map layers").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_GE(onMap().high.y, 2010);
}

TEST_P(Exchange, ADesignAndAPictureComeAndGo)
{
    const bool isInFeet = GetParam() != Trial::Plain;
    given("air.jgw", "1 0 0 -1 1200.5 2424.5");
    hand.menu(exchangePage, "Import LandXML");
    choose("Import LandXML",
        given("lane.xml",
            "<LandXML><Units><Metric linearUnit='meter'/></Units><CgPoints><CgPoint name='D1'>2410 1220</CgPoint>"
            "<CgPoint name='D2'>2410 1320</CgPoint></CgPoints><Alignments><Alignment name='Lane'><CoordGeom><Line>"
            "<Start>2400 1210</Start><End>2400 2400</End></Line></CoordGeom></Alignment><Alignment name='Path'>"
            "<CoordGeom><Chain>D1 D2</Chain></CoordGeom></Alignment></Alignments></LandXML>"));
    if (isInFeet)
        hand.at("Map layers").see("Units do not match").picture("units-differ").tap("Go on");
    hand.at("Map layers").tap("Add");
    choose("Add layer", given("air.jpg", sampleJpeg()));
    if (isInFeet)
        hand.at("Map layers").see("metres?").tap("Metres");
    hand.at("Map layers").tap("Options").at("Picture").enter("Strength", "40").picture("picture-options").tap("Use");
    hand.at("Map layers").tap("Done").at({}).picture("design-on-picture");
    ASSERT_TRUE(program.run());

    program.reopenProject();
    EXPECT_NEAR(onMap().low.x, isInFeet ? 3937 : 1200, 1e-6);
    EXPECT_NEAR(onMap().high.x, isInFeet ? 7874 : 2400, 1e-6);
    const PntXYZ designed{1220 * onMap().low.x / 1200, 2410 * onMap().low.x / 1200};
    hand.menu("Stake out", "Staking list").at("Staking list").tap("Map").at({}).tapMap(designed).tap("Add 1");
    hand.at("Staking list").tap("Done").backToMap();
    ASSERT_TRUE(program.run());
    ASSERT_TRUE(bench.points.PointExists("D1")) << "as the design calls it";
    EXPECT_TRUE(bench.points.pointRecord("D1")->IsNear({designed.x, designed.y, undefined}, 1e-3));
    openLayers();
    hand.row("+  lane.xml").tap("Delete").see("made or changed in the field stays").tap("Delete").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.project.design().alignments().isEmpty());
}

TEST_P(Exchange, ARoadThatAFileReplacedComesBackWithItsTemplateAndFollowsItsPoints)
{
    const double metre = bench.units.ConvertDistance(1, unit::Metre, unit::Display);
    const auto store = [&](const char *name, double east, double north) {
        Pnt point(east * metre, north * metre);
        point.name = name;
        EXPECT_FALSE(
            bench.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::asBefore(), .replace = true}));
    };
    const auto version = [this](const QByteArray &line, const QByteArray &width) {
        return given("lane.xml",
            "<LandXML><Units><Metric linearUnit='meter'/></Units><Alignments><Alignment name='Lane' staStart='0'>"
            "<CoordGeom><Line>"
                + line
                + "</Line></CoordGeom></Alignment></Alignments><GradeModel name='Job'><GradeSurface name='Typical' "
                  "alignmentRef='Lane'><Zones side='right'><Zone priority='1' staStart='0' staEnd='100' startWidth='"
                + width + "'/></Zones></GradeSurface></GradeModel></LandXML>");
    };
    const auto expectRoad = [&](double length, double width) {
        EXPECT_NEAR(bench.project.design().FindAlignment("Lane")->geometry().length(), length * metre, 1e-6);
        const Zone &zone
            = *bench.project.design().gradeModels().first()->gradeSurfaces().first()->zones().first()->zone().first();
        EXPECT_NEAR(zone.getStartWidth(), width * metre, 1e-6);
        EXPECT_NEAR(zone.getStaEnd(), 100 * metre, 1e-6);
    };
    store("1", 0, 0);
    store("2", 0, 100);
    LandXML field;
    ASSERT_FALSE(field.ParseFile(version("<Start pntRef='1'/><End pntRef='2'/>", "3")));
    bench.project.design().take(field.takeDocument());
    ASSERT_FALSE(bench.project.design().SaveDesign());
    emit bench.project.designChanged();
    expectRoad(100, 3);

    hand.menu(exchangePage, "Import LandXML");
    choose("Import LandXML", version("<Start>0 0</Start><End>140 0</End>", "4"));
    if (GetParam() != Trial::Plain)
        hand.at("Map layers").see("Units do not match").tap("Go on");
    hand.at("Map layers").see("alignments: Lane").tap("Replace").see("templates: Typical").tap("Replace");
    hand.at("Map layers").tap("Done").at({});
    ASSERT_TRUE(program.run());
    expectRoad(140, 4);

    EXPECT_FALSE(bench.points.RenamePoint("2", "2A"));
    store("2", 700, 700);
    store("1", 0, -50);
    openLayers();
    hand.row("+  lane.xml").tap("Delete").see("come back: Lane, Typical (Lane)").tap("Delete").tap("Done");
    ASSERT_TRUE(program.run());
    for (int session = 0; session < 2; ++session) {
        expectRoad(150, 3);
        EXPECT_NEAR(bench.project.design().FindAlignment("Lane")->getLength(), 150 * metre, 1e-6);
        program.reopenProject();
    }
}

TEST_P(Exchange, TheDaysWorkGoesOutAndShapesComeBack)
{
    program.addPoint("A", {6500000.125, 2100000.25, 10}, "KERB");
    program.addPoint("B", {6500100.125, 2100000.25, 11}, "KERB");
    program.addFigure({{"A", Straight}, {"B", Straight}});
    for (const char *entry : {"Points as field book", "Shots as SDR33", "Copy raw data file", "Export LandXML"})
        hand.menu(exchangePage, entry).at(entry).tap("Save").see("was written").tap("Continue");
    hand.menu(exchangePage, "Export shapefiles").at("Export shapefiles").picture("exported-shapes").tap("Continue");
    hand.menu(exchangePage, "Import shapefile");
    choose("Import shapefile", program.projectFolder("Mill Lane") + "/Shapefiles/Mill Lane.shp");
    hand.at("Code from shapefile").select("Field", "CODE").picture("shape-field").tap("Import");
    hand.at("Import shapefile").see("metres?").tap(GetParam() == Trial::Plain ? "Metres" : "Feet");
    if (GetParam() != Trial::Plain)
        hand.at("Import shapefile").see("international feet?").tap("US survey");
    hand.at("Import shapefile").see("Points stored: 2").tap("Continue").backToMap();
    ASSERT_TRUE(program.run());

    EXPECT_TRUE(written("Mill Lane.fbk")
                    .contains(GetParam() == Trial::Plain   ? "METER DMS\r\nSCALE FACTOR 1.0"
                            : GetParam() == Trial::Awkward ? "USFOOT DMS\r\nSCALE FACTOR 0.9996"
                                                           : "USFOOT DMS\r\nSCALE FACTOR 1.0"));
    EXPECT_TRUE(written("Mill Lane copy.raw").contains("SP,PNA,N 2100000.2500,E 6500000.1250,EL10.0000,--KERB"));
    EXPECT_TRUE(written("Mill Lane.sdr").contains("B2100000.2500    6500100.1250    11.0000"));
    EXPECT_FALSE(written("Mill Lane.xml").contains("CgPoint ")); // the project's own design is not the export
    EXPECT_EQ(bench.points.GetCount(), 4);
}

TEST_P(Exchange, AnEarthworksDayGivesTheSameGroundInAProjectWithAnotherUnit)
{
    const bool isMetric = GetParam() == Trial::Plain;
    const PntXYZ places[]
        = {{0, 0, 95.5}, {20, 0, 95.25}, {20, 20, 96}, {0, 20, 97}, {10, 10, 101}, {5, 5}, {12, 4, 98}, {14, 8, 98.5}};
    const auto onSite = [](double x, double y, double z) { return PntXYZ{600'000 + x, 200'000 + y, z}; };
    int number = 0;
    for (const PntXYZ &place : places)
        program.addPoint(QString::number(++number), onSite(place.x, place.y, place.z), "BANK");
    program.addFigure({{"1", Straight}, {"2", Straight}, {"3", Straight}, {"4", Straight}, {"1", Straight}});
    program.addFigure({{"1", Straight}, {"6", Straight}, {"5", Straight}});
    program.addFigure({{"7", Straight}, {"8", Straight}, {"3", Straight}});
    const auto heights = [&](double unit) {
        hand.at({}).then([&] { surfacesOf(bench)->setDisplay("Point Database", SurfaceQM::Shaded); });
        hand.at("Surfaces").see("left out").tap("Continue").at({});
        EXPECT_TRUE(program.run());
        std::vector<double> heights;
        for (const auto &[x, y] : {std::pair(9, 9), std::pair(13, 6), std::pair(17, 3), std::pair(3, 4)}) {
            const PntXYZ at = onSite(x, y, 0);
            heights.push_back(surfacesOf(bench)->elevationAt("Point Database", at.x * unit, at.y * unit) / unit);
        }
        return heights;
    };
    const std::vector<double> before = heights(1);
    hand.menu(exchangePage, "Export shapefiles").at("Export shapefiles").see("Not in this file: surfaces (1)");
    hand.picture("exported-surface").tap("Continue").at({});
    ASSERT_TRUE(program.run());

    program.newProject("Next", isMetric ? Trial::Awkward : Trial::Plain);
    for (const auto &[file, field] : {std::pair("Mill Lane", "CODE"), std::pair("Mill Lane_PolyLine", "NAME")}) {
        hand.menu(exchangePage, "Import shapefile");
        choose("Import shapefile", program.projectFolder("Mill Lane") + "/Shapefiles/" + file + ".shp");
        hand.at("Code from shapefile").select("Field", field).tap("Import").at("Import shapefile").see("metres?");
        hand.tap(isMetric ? "Metres" : "Feet");
        if (!isMetric)
            hand.at("Import shapefile").see("international feet?").tap("US survey");
        if (field == QString("NAME"))
            hand.at("Import shapefile").see("height 0").tap("No elevation");
        hand.at("Import shapefile").see("were converted").tap("Continue").backToMap();
    }
    ASSERT_TRUE(program.run());
    const std::vector<double> after = heights(isMetric ? 3937.0 / 1200 : 1200.0 / 3937);
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_NEAR(after[i], before[i], 1e-5) << i;
}

TEST_P(Exchange, FilesAreSoughtWhereTheLastOneWasUnlessThatIsAProject)
{
    const QDir own(bench.project.place().folder);
    ASSERT_TRUE(own.mkpath("../Stick"));
    for (const QString &folder : {QDir::cleanPath(own.filePath("../Stick")), own.path()}) {
        QFile file(folder + "/list.csv");
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("7,1000,2000,100,\n"));
        file.close();
        hand.menu(exchangePage, "Import points").at("Import points").tap("Choose a file");
        choose("Import points", file.fileName());
        hand.at("Import points").tap("Cancel").backToMap();
        ASSERT_TRUE(program.run());
        const QString kept = KitServices::current().GetExchangeFolder();
        EXPECT_EQ(kept, folder == own.path() ? QString() : folder + '/');
    }
}

TEST_P(Exchange, ARevisedListAsksBeforeItTakesTheNumberOfAStake)
{
    CSvPnts &points = bench.points;
    program.addPoint("1", {1000, 2000, 10}, "PEG");
    program.addPoint("2", {1010, 2000, 10});
    EXPECT_FALSE(
        points.EditPoints({"2"}, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::storedDuringStakeOut); }));
    for (const char *answer : {"Keep", "Replace", "Other points"}) {
        const bool areOthers = answer == QString("Other points");
        const QString list = given("revised.csv",
            areOthers ? "1,2001,1000,11,PEG\n2,2090,1050,12,PEG\n" : "1,2001,1000,11,PEG\n2,2050,1050,12,PEG\n");
        if (areOthers) {
            ASSERT_FALSE(points.RenamePoint("2", "3"));
            program.addPoint("2", {1010, 2000, 10});
            EXPECT_FALSE(points.EditPoints(
                {"2"}, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::storedDuringStakeOut); }));
        }
        hand.menu(exchangePage, "Import points").at("Import points").tap("Choose a file");
        choose("Import points", list);
        hand.at("Import points")
            .select("Unit in the file", GetParam() == Trial::Plain ? "Metres" : "US survey feet")
            .select("Order in the file", "Northing, easting")
            .tap("Replace points of the same name");
        hand.tap("Import").see("under other names: 2 is ").picture("import-in-the-way");
        if (!areOthers)
            hand.tap("The same").see("measured or computed: 2.").picture("import-measured");
        hand.tap(answer).see("imported").tap("Continue").backToMap();
        ASSERT_TRUE(program.run());
        EXPECT_EQ(points.pointRecord("1")->y, 2001);
        EXPECT_EQ(points.pointRecord("2")->y, areOthers ? 2090 : answer == QString("Keep") ? 2000 : 2050);
        EXPECT_EQ(points.PointExists("4"), areOthers);
    }
}

TEST_P(Exchange, ARevisedListOfASmallSiteIsReadAsItsPointsLie)
{
    const double other = GetParam() == Trial::Plain ? 3937.0 / 1200 : 1200.0 / 3937;
    const struct {
        QString names;
        double factor;
        bool isEastingFirst;
        double movedBy = 0;
        QString told = "were chosen by points";
    } rows[] = {{"A", 1, true}, {"B", other, false}, {"C", 1, false, 0.3, "Chosen by where the points lie"},
        {"D", other, true}, {"E", other, false}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.names.toStdString());
        QByteArray list;
        const auto add = [&](const char *number, double north, double east, double movedBy) {
            program.addPoint(row.names + number, PntXYZ(east, north, 100), "PEG");
            std::pair numbers(row.factor * north, row.factor * (east + movedBy));
            if (row.isEastingFirst)
                std::swap(numbers.first, numbers.second);
            list += row.names.toLatin1() + number + ',' + QByteArray::number(numbers.first, 'f', 3) + ','
                + QByteArray::number(numbers.second, 'f', 3) + ",,PEG\n";
        };
        add("1", 110, 105, row.movedBy);
        add("2", 130, 105, row.movedBy);
        add("3", 130, 145, 0.5);
        hand.menu(exchangePage, "Import points").at("Import points").tap("Choose a file");
        choose("Import points", given("revised.csv", list));
        hand.at("Import points").see(row.told).tap("Replace points of the same name");
        hand.tap("Import").see("imported").tap("1").backToMap();
        ASSERT_TRUE(program.run());
        EXPECT_TRUE(bench.points.pointRecord(row.names + "2")->IsNearXYZ(105 + row.movedBy, 130, 100, 1e-9));
        EXPECT_TRUE(bench.points.pointRecord(row.names + "3")->IsNearXYZ(145.5, 130, 100, 0.002));
    }
    hand.menu(exchangePage, "Import points").at("Import points").tap("Choose a file");
    choose("Import points", given("new.csv", "N1,145,130,100,PEG\n"));
    hand.at("Import points").tap("Import").see("imported").tap("1").backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.points.pointRecord("N1")->IsNearXYZ(145, 130, 100, 1e-9)) << "in the order of the first list";
}

TEST_P(Exchange, TheUnitInTheHeadingsOfOneListIsNotThatOfTheNext)
{
    const QString other = GetParam() == Trial::Plain ? "Northing (US ft),Easting (US ft)" : "Northing (m),Easting (m)";
    const QString lists[] = {given("other.csv", "Name," + other.toUtf8() + "\n8,1000,2000\n"),
        given("own.csv", "Name,Northing,Easting\n9,1000,2000\nMean,,1500\n")};
    hand.menu(exchangePage, "Import points");
    for (const QString &list : lists) {
        hand.at("Import points").tap("Choose a file");
        choose("Import points", list);
    }
    hand.at("Import points").tap("Import").at("Line left out").see("A coordinate is missing").tap("Go on");
    hand.at("Import points").see("imported. Lines left out: 1.").tap("1").backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.points.pointRecord("9")->y, 1000);
}

INSTANTIATE_TEST_SUITE_P(Projects, Exchange, testing::Values(Trial::Plain, Trial::Awkward, Trial::Bearings));

// On NAD27 a place has other numbers than on NAD83, some 200 m off: too near for anybody to see on the map.
TEST(ForeignFiles, AFileThatNamesAnotherCoordinateSystemIsAskedAbout)
{
    QTemporaryDir office;
    Program program;
    Workbench &bench = program.bench();
    const auto given = [&office](const QString &name, const QByteArray &bytes) {
        QFile file(office.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        return file.fileName();
    };
    program.newProject("Site");
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    program.addPoint("1", {500'000, 5'650'000, 10});
    const auto road = [&](const QString &name, const QByteArray &system) {
        return given(name,
            "<LandXML><Units><Metric linearUnit='meter'/></Units>" + system + "<Alignments><Alignment name='"
                + name.toLatin1()
                + "'><CoordGeom><Line><Start>5650010 500010</Start><End>5650090 500010</End></Line>"
                  "</CoordGeom></Alignment></Alignments></LandXML>");
    };
    const auto import = [&](const QString &path) -> SurveyorHand & {
        program.hand.at({}).menu(exchangePage, "Import LandXML").at("Import LandXML");
        return program.hand.then([&program, path] { program.chooseFile(path); }).tap("Open").at("Map layers");
    };
    import(road("old.xml", "<CoordinateSystem desc='NAD27' epsgCode='26711'/>"))
        .see("in NAD27 / UTM zone 11N")
        .see("some 218 m beside")
        .tap("Cancel");
    program.hand.backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.project.design().alignments().isEmpty());
    import(road("new.xml", "<CoordinateSystem epsgCode='26911'/>")).see("Added to the roads: new.xml").tap("Done");
    ASSERT_TRUE(program.run());
    import(road("next.xml", "<CoordinateSystem epsgCode='26711'/>"))
        .tap("Replace")
        .see("in NAD27 / UTM zone 11N")
        .tap("Cancel");
    program.hand.backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.project.design().alignments().size(), 1);
}
