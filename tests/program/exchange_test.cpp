// Tests the import of designs and the export of results by taps.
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

struct Exchange : testing::TestWithParam<ProjectKind> {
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
        QFile file(office.filePath(name)); // exports go to the folder from which the last file was imported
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
    hand.at("Store drawing line").picture("drawing-line").tap("With line").at({}).tap("Done");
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
        .see("Without elevation, written as 0: points 2, 3")
        .picture("exported-dxf")
        .tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(program.run());

    EXPECT_TRUE(bench.points.pointRecord("1").value().IsNearXYZ(1010, 2000, 6, 1e-9));
    EXPECT_EQ(bench.coding.figures().GetFigureCount(), 1);
    EXPECT_TRUE(written("Mill Lane.dxf").contains(" 10\n1010.125000\n 20\n2000.000000\n 30\n6.000000\n 40\n 0.5\n"));
    program.reopenProject();
    EXPECT_EQ(onMap().high.y, 2010); // without the text of the hidden layer, which lies further north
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
    const bool isInFeet = GetParam() != ProjectKind::Plain;
    given("air.jgw", "1 0 0 -1 1200.5 2424.5");
    hand.menu(exchangePage, "Import LandXML");
    choose("Import LandXML",
        given("lane.xml",
            "<LandXML><Units><Metric linearUnit='meter'/></Units><CgPoints><CgPoint name='D1'>2410 1220</CgPoint>"
            "<CgPoint name='D2'>2410 1320</CgPoint></CgPoints><Alignments><Alignment name='Lane'><CoordGeom><Line>"
            "<Start>2400 1210</Start><End>2400 2400</End></Line></CoordGeom></Alignment><Alignment name='Path'>"
            "<CoordGeom><Chain>D1 D2</Chain></CoordGeom></Alignment></Alignments></LandXML>"));
    if (isInFeet)
        hand.at("Import LandXML").see("Units do not match").picture("units-differ").tap("Continue");
    hand.at("Map layers").tap("Add");
    choose("Add layer", given("air.jpg", sampleJpeg()));
    hand.at("Map layers").tap("Options").at("Picture").enter("Opacity", "40").picture("picture-options").tap("Use");
    hand.at("Map layers").tap("Done").at({}).picture("design-on-picture");
    ASSERT_TRUE(program.run());

    program.reopenProject();
    EXPECT_NEAR(onMap().low.x, isInFeet ? 3937 : 1200, 1e-6);
    EXPECT_NEAR(onMap().high.x, isInFeet ? 7874 : 2400, 1e-6);
    const PntXYZ designed{1220 * onMap().low.x / 1200, 2410 * onMap().low.x / 1200};
    const PntXYZ second{1320 * onMap().low.x / 1200, designed.y};
    program.addPoint("D2", {designed.x, designed.y * 0.9}, "");
    hand.menu("Stake out", "Staking list").at("Staking list").tap("Map").at({}).tapMap(designed).tapMap(second);
    hand.tap("Add 2").at("Staking list").tap("Done").backToMap();
    ASSERT_TRUE(program.run());
    ASSERT_TRUE(bench.points.PointExists("D1")) << "as the design calls it";
    EXPECT_TRUE(bench.points.pointRecord("D1")->IsNear({designed.x, designed.y, undefined}, 1e-3));
    const CgPointQM *renamed = bench.points.collection()->FindPointByCoords(second);
    EXPECT_TRUE(renamed && renamed->GetStakeOrder() > 0) << "another point is called D2";
    openLayers();
    hand.row("+  lane.xml").tap("Delete").see("that came from lane.xml? Points stored in the project stay.");
    hand.tap("Delete").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.points.PointExists("D1"));
    EXPECT_TRUE(bench.project.design().alignments().isEmpty());
}

TEST_P(Exchange, TheDaysWorkGoesOutAndShapesComeBack)
{
    program.addPoint("A", {6500000.125, 2100000.25, 10}, "KERB");
    program.addPoint("B", {6500100.125, 2100000.25, 11}, "KERB");
    program.addFigure({{"A", Straight}, {"B", Straight}});
    for (const char *entry : {"Points as field book", "Copy raw data file", "Export LandXML"})
        hand.menu(exchangePage, entry).at(entry).tap("Save").at(exchangePage).see("was written");
    hand.menu(exchangePage, "Shots as SDR33")
        .at("Shots as SDR33")
        .tap("Save")
        .at(exchangePage)
        .see("Not included: lines");
    hand.menu(exchangePage, "Export shapefiles").picture("exported-shapes");
    hand.menu(exchangePage, "Import shapefile");
    choose("Import shapefile", program.projectFolder("Mill Lane") + "/Shapefiles/Mill Lane.shp");
    hand.at("Code from shapefile").select("Field", "CODE").picture("shape-field").tap("Import");
    hand.backToMap();
    ASSERT_TRUE(program.run());

    EXPECT_TRUE(written("Mill Lane.fbk")
                    .contains(GetParam() == ProjectKind::Plain   ? "METER DMS\r\nSCALE FACTOR 1.0"
                            : GetParam() == ProjectKind::Awkward ? "USFOOT DMS\r\nSCALE FACTOR 0.9996"
                                                                 : "USFOOT DMS\r\nSCALE FACTOR 1.0"));
    EXPECT_TRUE(written("Mill Lane copy.raw").contains("SP,PNA,N 2100000.2500,E 6500000.1250,EL10.0000,--KERB"));
    EXPECT_TRUE(written("Mill Lane.sdr").contains("B2100000.2500    6500100.1250    11.0000"));
    // The project's own design is not overwritten by the export.
    EXPECT_FALSE(written("Mill Lane.xml").contains("CgPoint "));
    EXPECT_EQ(bench.points.GetCount(), 4);
}

TEST_P(Exchange, PointsWithoutLinesComeBackWithoutASurface)
{
    program.addPoint("A", {2000, 1000, 10});
    hand.menu(exchangePage, "Export LandXML").at("Export LandXML").tap("Save").at(exchangePage).see("was written");
    hand.menu(exchangePage, "Import LandXML");
    choose("Import LandXML", program.projectFolder("Mill Lane") + "/Mill Lane_export.xml");
    hand.at("Map layers").see("Included: points (1).").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(surfacesOf(bench)->sets().size(), 1u) << "the surface of the project's points alone";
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

INSTANTIATE_TEST_SUITE_P(
    Projects, Exchange, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));
