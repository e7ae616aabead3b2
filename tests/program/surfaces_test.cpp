#include "program.h"

#include "project/cogohistory.h"
#include "shell/ui/viewcontrolbar.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/resultpage.h"

#include <QTableView>
#include <QTest>

namespace {

PntXYZ onSite(double x, double y, double z = undefined) { return {500'000 + x, 5'400'000 + y, z}; }

struct SurfaceTools : testing::Test {
    void beginWithPyramid(const QString &name, ProjectKind trial)
    {
        program.newProject(name, trial);
        int number = 0;
        for (const PntXYZ &place : {onSite(0, 0, 0), onSite(20, 0, 0), onSite(20, 20, 0), onSite(0, 20, 0),
                 onSite(10, 10, 6), onSite(2, 4), onSite(12, 4), onSite(12, 9), onSite(2, 9)})
            program.addPoint(QString::number(++number), place);
        program.addFigure({{"6", Straight}, {"7", Straight}, {"8", Straight}, {"9", Straight}});
    }
    /// Taps the box in this row of the list of surfaces.
    SurveyorHand &tick(int row)
    {
        return hand.at("Surfaces").then([this, row] {
            auto *list = bench.frame.pages().top()->findChild<QTableView *>();
            const QModelIndex box = list->model()->index(row, 1);
            list->scrollTo(box);
            QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(box).center());
        });
    }
    SurveyorHand &read(const QString &title, const QString &text)
    {
        return hand.at(title).until("read " + text, [this, text] {
            const auto *page = dynamic_cast<const ResultPage *>(bench.frame.pages().top());
            return page->sheet().text().contains(QString(text).remove(u':'));
        });
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
};

} // namespace

TEST_F(SurfaceTools, FromTheMenuToAVolumeInsideATappedLine)
{
    const struct {
        const char *project;
        ProjectKind trial;
        const char *whole, *inside;
    } rows[] = {{"Plain", ProjectKind::Plain, "Net: 400.0 m³ fill", "Net: 161.4 m³ cut"},
        {"Awkward", ProjectKind::Awkward, "Net: 400.3 ", "Net: 161.5 "}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.project);
        beginWithPyramid(row.project, row.trial);
        EXPECT_TRUE(surfacesOf(bench)->names().isEmpty());
        hand.menu("Data", "Surfaces");
        tick(1).see("Points without elevation, left out: 4").picture("surface-remarks").tap("Continue");
        hand.picture("surface-list").tap("Details");
        read("About the surface", "Triangles: 4").picture("surface-info").tap("Back");
        hand.at("Surfaces").tap("Volume").at("Volume").enter("Elevation", "3").tap("Compute");
        read("Computed volume", row.whole).tap("Back");
        hand.at("Volume")
            .enter("Elevation", "0")
            .tap("Inside a boundary")
            .tap("Compute")
            .see("boundary needs")
            .tap("Continue");
        hand.tap("Define Volume Area")
            .at({})
            .tapMap(onSite(7, 4))
            .see("Corners of the boundary: ")
            .picture("surface-boundary");
        hand.tap("Done").at("Volume").picture("surface-volume").tap("Compute");
        read("Computed volume", row.inside).picture("surface-report").tap("Back");
        hand.at("Volume").tap("Done").at("Surfaces").tap("Done").at({}).picture("surface-map");
        ASSERT_TRUE(program.run());
        EXPECT_TRUE(readCogoHistory(bench.project.place()).contains(row.inside));

        // The boundary keeps its corners when their line is deleted. Tapped points without a line give the same result.
        bench.coding.figures().DeleteFigure(*bench.coding.figures().figures().front());
        hand.menu("Data", "Surfaces").at("Surfaces").tap("Volume").at("Volume").tap("Compute");
        read("Computed volume", row.inside).tap("Back").at("Volume").tap("Define Volume Area").at({});
        for (const PntXYZ &corner : {onSite(2, 4), onSite(12, 4), onSite(12, 9), onSite(2, 9), onSite(2, 4)})
            hand.tapMap(corner);
        hand.see("Corners of the boundary: 4").tap("Done").at("Volume").tap("Compute");
        read("Computed volume", row.inside).tap("Back").at("Volume").tap("Done").at("Surfaces").tap("Done").at({});
        ASSERT_TRUE(program.run());
    }
}

TEST_F(SurfaceTools, AVolumeIsAmongTheCalculationsAndLeadsToTheSurfaceThatItNeeds)
{
    beginWithPyramid("Heap", ProjectKind::Plain);
    hand.menu("Calculations", "Volume");
    tick(1).see("left out: 4").tap("Continue").tap("Volume").at("Volume").tap("Compute");
    read("Computed volume", "Net: 800.0 m³ cut").tap("Back").at("Volume").tap("Done").at("Surfaces").tap("Done").at({});
    hand.menu("Calculations", "Volume").at("Volume").tap("Done").at({});
    ASSERT_TRUE(program.run());
}

TEST_F(SurfaceTools, PointsThatAreChosenInTheListStayOutOfTheGround)
{
    beginWithPyramid("Posts", ProjectKind::Plain);
    program.addPoint("POST", onSite(10, 4, 30));
    hand.then([this] { surfacesOf(bench)->toggle("Points"); }).at("Surfaces").tap("Continue").at({});
    hand.menu("Data", "Points").at("Points").row("POST").tap("More").tap("More").tap("In surfaces").at("In surfaces");
    hand.see("point POST").picture("surface-use").tap("Keep out").at("Points").tap("Done").at({});
    // The triangles of the heap have shorter sides, but those below it do not.
    hand.menu("Data", "Surfaces").at("Surfaces").tap("Settings").at("Surface settings").tap("Limit triangle sides");
    hand.enter("Longest side", "21").tap("Use").at("Surfaces").tap("Continue").tap("Done").at({});
    hand.menu("Calculations", "Volume").at("Volume").select("Compute to", "The toe of a stockpile");
    hand.tap("Define Volume Area").at({});
    for (const PntXYZ &corner : {onSite(0, 0), onSite(20, 0), onSite(20, 20), onSite(0, 20)})
        hand.tapMap(corner);
    hand.tap("Done").at("Volume").picture("volume-foot").tap("Compute");
    read("Computed volume", "Net: 800.0 m³ cut").picture("volume-heap").tap("Back").at("Volume").tap("Done").at({});
    ASSERT_TRUE(program.run());
}

TEST_F(SurfaceTools, ASavedSurfaceIsComparedWithTheGroundLater)
{
    beginWithPyramid("Heap", ProjectKind::Plain);
    const QString file = program.projectFolder("Heap") + "/May.nvb";
    hand.then([&] { emit bench.viewBar.commandGiven(CViewControlDlg::Surfaces); });
    tick(1).see("left out").tap("Continue").tap("Save as");
    hand.at("Save surface")
        .type("May 1.")
        .press(Qt::Key_Return)
        .at("Surfaces")
        .see("Illegal character: <.>")
        .tap("Continue");
    hand.at("Save surface").type("May").press(Qt::Key_Return).tap("Save").at("Surfaces").see("May.nvb was written");
    hand.then([&] { program.addPoint("10", onSite(30, 10, 3)); }).tap("Open file");
    hand.at("Open surface file").then([&] { program.chooseFile(file); }).tap("Open");
    hand.at("Surfaces").tap("Volume").at("Volume").select("Top surface", "Points");
    hand.select("Compute to", "A second surface").picture("volume-second").tap("Compute");
    read("Computed volume", "To the surface: MAY").tap("Back").at("Volume").tap("Done");
    hand.at("Surfaces").row("May.nvb").picture("surface-file").tap("Remove").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(surfacesOf(bench)->sets().size(), 1u);
    EXPECT_TRUE(QFile::exists(file));
}

TEST_F(SurfaceTools, TheChoiceLeadsThroughTheListAndTheSettingsReachTheContours)
{
    beginWithPyramid("Choice", ProjectKind::Awkward);
    bool isChosen = false;
    hand.then([&] { isChosen = chooseSurface(bench); });
    hand.at("Choose a surface").see("No surface is switched on").tap("Surfaces");
    hand.at("Surfaces").tap("Settings").at("Surface settings").enter("Contour interval", "2");
    hand.tap("Limit triangle sides").enter("Longest side", "25").picture("surface-settings").tap("Use");
    tick(2).see("left out").tap("Continue").tap("Done").at("Choose a surface").picture("surface-choice").tap("Use");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(isChosen);
    EXPECT_EQ(surfacesOf(bench)->selected(), "Points");
    EXPECT_EQ(bench.project.settings().surfaces.maximumSide, 25);

    hand.menu("Import and export", "Export DXF").at("Export DXF").tap("Export").tap("Save").see("was written");
    hand.tap("Continue").backToMap();
    ASSERT_TRUE(program.run());
    QFile drawing(bench.project.place().file(".dxf"));
    ASSERT_TRUE(drawing.open(QIODevice::ReadOnly));
    const QByteArray text = drawing.readAll(), contour = "POLYLINE\n 8\nCONTOUR\n 10\n0.0\n 20\n0.0\n 30\n";
    EXPECT_EQ(text.count(contour), 2);
    EXPECT_TRUE(text.contains(contour + "2.000000") && text.contains(contour + "4.000000"));
}

TEST_F(SurfaceTools, CrossingBreakLinesGiveTheSameSurfaceWhenTheProjectIsOpenedAgain)
{
    program.newProject("Crossing");
    int number = 0;
    for (const PntXYZ &place : {onSite(0, 0, 0), onSite(20, 20, 0), onSite(0, 20, 10), onSite(20, 0, 10)})
        program.addPoint(QString::number(++number), place);
    CFigures &figures = bench.coding.figures();
    const int first = program.addFigure({{"1", Straight}, {"2", Straight}});
    program.addFigure({{"3", Straight}, {"4", Straight}});
    EXPECT_TRUE(figures.DeleteFigure(*figures.FindFigureById(first)));
    EXPECT_EQ(program.addFigure({{"1", Straight}, {"2", Straight}}), first) << "the second line, and the first again";
    const auto height = [this] { return surfacesOf(bench)->elevationAt("Points", onSite(10, 10).x, onSite(10, 10).y); };
    hand.at({}).then([this] { surfacesOf(bench)->setDisplay("Points", SurfaceQM::Edges); });
    hand.at("Surfaces").tap("Continue").at({});
    ASSERT_TRUE(program.run());
    const double before = height();
    program.reopenProject();
    EXPECT_NEAR(height(), before, 1e-9);
}
