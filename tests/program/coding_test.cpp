// Tests codes, attributes, lines and templates by taps.
#include "program.h"

#include "coding/older/olderfigurefile.h"
#include "job/points/codechange.h"
#include "mapview/ndcview.h"
#include "mapview/ui/mapwidget.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "text_app.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/lists/gridview.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

namespace {

const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);

struct Codes : testing::TestWithParam<ProjectKind> {
    Codes()
    {
        program.newProject("Before");
        program.newProject("Mill Lane", GetParam());
    }

    QString file(const QString &name) const { return bench.project.place().folder + name; }
    void write(const QString &name, const QByteArray &bytes) const
    {
        QFile out(file(name));
        ASSERT_TRUE(out.open(QIODevice::WriteOnly));
        out.write(bytes);
    }
    QByteArray read(const QString &name) const
    {
        QFile in(file(name));
        return in.open(QIODevice::ReadOnly) ? in.readAll() : QByteArray();
    }
    template <class Widget> Widget *onTop() const { return bench.frame.pages().top()->findChild<Widget *>(); }
    void pick(const QString &picker, int index)
    {
        hand.tap(picker).at(picker).picture("picker-" + picker.left(4)).then([this, index] {
            QListWidget *grid = onTop<QListWidget>();
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, grid->visualItemRect(grid->item(index)).center());
        });
    }
    void expectField(const QString &text, int rows)
    {
        hand.then([=, this] {
            EXPECT_EQ(qobject_cast<QLineEdit *>(QApplication::focusWidget())->text().toStdString(), text.toStdString());
            EXPECT_EQ(onTop<GridView>()->model()->rowCount(), rows);
        });
    }
    void keyIn(const QString &code, double east, double north)
    {
        hand.at("Key in points").enter("Code", code);
        hand.enter("Easting", QString::number(east)).enter("Northing", QString::number(north));
    }
    int pixelsOnMap(const QColor &colour) const
    {
        const QImage image = bench.frame.findChild<MapWidget *>()->grab().toImage();
        int count = 0;
        for (int i = 0; i < image.width() * image.height(); ++i)
            count += image.pixel(i % image.width(), i / image.width()) == colour.rgb();
        return count;
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    CFigures &figures = bench.coding.figures();
    TopoState &topo = bench.coding.topo();
};

} // namespace

TEST_P(Codes, AreMadeOnTheSpotAndShowOnTheMap)
{
    constexpr int blue = 5, filledCircle = 5;
    hand.at({}).tap("Code").at("Codes").type("tree").tap("New").at("New code").press(Qt::Key_Return);
    hand.at("Code").tap("Cancel").at("Codes").tap("New").at("New code").press(Qt::Key_Return);
    hand.at("Code").enter("Description", "Oak, 12\" round").enter("Symbol size", "10").tap("Save");
    hand.at("Code").see("at most 9.99").press(Qt::Key_Return).enter("Symbol size", "3");
    pick("Symbol", filledCircle);
    hand.at("Code").picture("code-style").tap("Save").at("Codes").tap("New").at("New code").type("kerb");
    hand.press(Qt::Key_Return).at("Code").tap("Join points into lines").tap("Save");
    hand.at("Codes").picture("codes").tap("Use").at({}).then([this] {
        for (int i = 0; i < 3; ++i)
            EXPECT_FALSE(bench.coding.store(
                {.record = topo.nextPoint({1000.0 + 10 * i, 2000.0 + 5 * i * i}), .origin = measured}));
        program.addPoint("T", {1005, 2012}, "TREE");
        bench.view.ZoomExtents();
        EXPECT_EQ(pixelsOnMap(Qt::blue), 0);
    });
    hand.tap("Code").at("Codes").row("TREE").tap("Edit").at("Code");
    pick("Point colour", blue);
    hand.at("Code").tap("Cancel").at("Codes").tap("Cancel");
    hand.at({}).until("a blue tree", [this] { return pixelsOnMap(Qt::blue) > 100; }).picture("coded-map");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(topo.code(), "KERB");
    ASSERT_EQ(figures.GetFigureCount(), 1);
    const QList<QByteArray> lines = read("Mill Lane_automap.csv").split('\n');
    EXPECT_TRUE(lines.value(1).startsWith(R"(TREE,"Oak, 12"" round",)")) << lines.value(1).data();
    EXPECT_TRUE(lines.value(2).startsWith("KERB,"));

    hand.tap("Code").at("Codes").row("TREE").tap("Delete").at("Delete").tap("Delete").at("Codes").row("No code");
    hand.tap("Use").at({}).until("a plain point", [this] { return pixelsOnMap(Qt::blue) == 0; });
    ASSERT_TRUE(program.run());
    EXPECT_EQ(topo.code(), "");
    EXPECT_FALSE(read("Mill Lane_automap.csv").contains("TREE"));
}

TEST_P(Codes, ThatCameWithPointsCanBeEdited)
{
    program.addPoint("T", {1005, 2012}, "Tree");
    const auto edit = [this] { hand.at({}).tap("Code").at("Codes").row("Tree").tap("Edit").at("Code"); };
    edit();
    hand.tap("Cancel").at("Codes").tap("Cancel");
    edit();
    hand.enter("Description", "Oak").tap("Save").at("Codes").tap("Cancel");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(read("Mill Lane_automap.csv").contains("TREE,Oak,"));
}

TEST_P(Codes, TypedPointsGoOnWithTheirCodeAndLine)
{
    hand.at({}).press(Qt::Key_W);
    keyIn("KERB", 0, 0);
    hand.see("No line").tap("Line").see("New line").tap("Store").tap("Add it");
    hand.at("Key in points").see("Joins KERB:1").picture("typed-line");
    for (int east : {10, 20})
        hand.enter("Easting", QString::number(east)).enter("Northing", "0").tap("Store").at("Key in points");
    hand.tap("Done");
    ASSERT_TRUE(program.run());
    ASSERT_EQ(figures.GetFigureCount(), 1);
    EXPECT_EQ(figures.figures().front()->vertices.size(), 3u);
    EXPECT_EQ(figures.figures().front()->code, "KERB");
    EXPECT_TRUE(figures.activeFigure());
}

TEST_P(Codes, PointsOfADitchComeIntoTheirLines)
{
    const auto joined = [this] {
        QStringList all;
        for (const auto &line : figures.figures()) {
            QStringList names;
            for (const PathVertex &vertex : line->vertices)
                names << vertex.point.name;
            all << line->code + ' ' + names.join('-');
        }
        all.sort();
        return all.join(' ');
    };
    for (const char *code : {"LB", "RB"})
        ASSERT_FALSE(bench.coding.codes().addToList(code));
    const struct {
        const char *code;
        double east, north;
    } shots[] = {{"LB", 0, 0}, {"LB", 10, 0}, {"LB", 10, 3}, {"LB", 30, 0}, {"LB", 20, 0}, {"RB", 0, 3}, {"RB", 20, 3}};
    for (const auto &[code, east, north] : shots) {
        if (topo.code() != code) {
            topo.SetDescription(code);
            topo.SetSelectionMode(DrawLine);
            topo.BeginNextFigure();
        }
        ASSERT_FALSE(bench.coding.store({.record = topo.nextPoint({east, north}), .origin = measured}));
    }
    ASSERT_EQ(joined(), "LB 1-2-3-4-5 RB 6-7");

    hand.at({}).tap("Current line").at("Lines").row("LB").tap("Edit points").at("Points of LB:1");
    hand.row("3").tap("Remove").row("5").tap("Remove");
    hand.row("2").tap("Insert after").at("Points").row("5").tap("Use").at("Points of LB:1");
    hand.picture("line-points").tap("Done");
    hand.at("Lines").picture("lines").tap("Done").at({});
    ASSERT_TRUE(program.run());
    const QString right = "LB 1-2-5-4 RB 6-7";
    EXPECT_EQ(joined(), right);
    ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    EXPECT_EQ(joined(), right);
    program.reopenProject();
    EXPECT_EQ(joined(), right);

    // A line that joins stored points gets the current code.
    hand.at({})
        .then([this] { topo.SetDescription("LB"); })
        .tap("Current line")
        .at("Lines")
        .row("LB")
        .tap("Delete")
        .at("Delete line")
        .tap("Delete");
    hand.at("Lines").tap("Join points").at({}).enter("Start", "1").enter("To", "2").tap("Join");
    hand.at({}).see("LB:1").enter("To", "5").picture("join").tap("Join");
    hand.tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(joined(), "LB 1-2-5 RB 6-7");
    program.reopenProject();
    EXPECT_EQ(joined(), "LB 1-2-5 RB 6-7");
}

TEST_P(Codes, AreFoundByTyping)
{
    write("Mill Lane_automap.csv", "KEY\nABD\nABC,Cabin\nWALL,Slab wall\nX\n");
    program.reopenProject();
    program.addPoint("1", {0, 0}, "X");
    hand.at({}).tap("Code").at("Codes").type("ab");
    expectField("ABC", 3);
    hand.press(Qt::Key_Backspace);
    expectField("AB", 3);
    hand.press(Qt::Key_D);
    expectField("ABD", 1);
    hand.type("a");
    expectField("ABC", 3);
    hand.type("").tap("In use").enter("Code", "");
    expectField("", 2);
    hand.type("ab").press(Qt::Key_Return).at("New code").tap("Add it");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(topo.code(), "AB");
    EXPECT_TRUE(bench.coding.codes().hasFeature("AB"));
}

TEST_P(Codes, TheOneThatTheFieldShowsCounts)
{
    ASSERT_FALSE(bench.coding.codes().addToList("STUD"));
    hand.at({}).press(Qt::Key_W).at("Key in points").enter("Easting", "10").enter("Northing", "20");
    hand.enter("Code", "st").tap("Store").at("Key in points").tap("Done");
    hand.at({}).tap("Code").at("Codes").type("stu").tap("Use").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(topo.code(), "STUD");
    EXPECT_EQ(bench.points.pointRecord("1").value_or(Pnt()).code, "STUD");
}

TEST_P(Codes, UndoBringsBackWhatWasJustDeletedWithItsLine)
{
    topo.ToggleSelectionMode(DrawLine);
    for (const double east : {0, 10, 20, 30})
        ASSERT_FALSE(bench.coding.store({.record = topo.nextPoint({east, 0}), .origin = measured}));
    hand.menu("Data", "Points")
        .at("Points")
        .tap("Several")
        .row("2")
        .row("3")
        .tap("Delete")
        .see("Undo can restore them");
    hand.tap("Delete").at("Points").tap("Done").at("Menu").tap("Survey").at("Survey").tap("Undo").backToMap();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.points.GetCount(), 4);
    ASSERT_EQ(figures.GetFigureCount(), 1);
    EXPECT_EQ(figures.figures().front()->vertices.size(), 4u);
}

TEST_P(Codes, FiguresAreBegunAndClosedInTheirList)
{
    ASSERT_FALSE(bench.coding.codes().addToList("WALL"));
    const auto measure = [this](double east, double north) {
        hand.at({}).then([=, this] {
            EXPECT_FALSE(bench.coding.store({.record = topo.nextPoint({east, north}), .origin = measured}));
        });
    };
    hand.at({}).tap("Current line").at("Lines").tap("New").at("New line").tap("Line code");
    hand.at("Codes").row("WALL").tap("Use").at("New line").see("WALL:1").enter("Name", "Barn").picture("new-figure");
    hand.tap("Create").at("Lines").row("WALL Barn").tap("Use");
    measure(0, 0);
    measure(10, 0);
    hand.tap("Current line").at("Lines").tap("Close loop").at("Close line").press(Qt::Key_Return);
    hand.at("Lines").then([this] { EXPECT_EQ(figures.activeFigure()->status, 0); }).tap("Use");
    measure(10, 10);
    hand.tap("Current line").at("Lines").tap("Close loop").picture("figures").tap("Unfinished");
    hand.then([this] { EXPECT_EQ(onTop<GridView>()->model()->rowCount(), 0); }).tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(topo.selectionMode(), NoLineCommand);

    program.reopenProject();
    ASSERT_EQ(figures.GetFigureCount(), 1);
    const figure_rec &wall = *figures.figures().front();
    EXPECT_TRUE(wall.isClosed() && wall.status == 1 && wall.name == "Barn" && wall.vertices.size() == 4);
    hand.at({}).tap("Current line").at("Lines").row("WALL Barn").tap("Reopen").tap("Finish");
    hand.then(
        [this] { EXPECT_FALSE(bench.frame.pages().top()->okButton()->isEnabled()) << "the next point would join it"; });
    hand.tap("Delete").at("Delete line").tap("Delete").at("Lines").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(figures.GetFigureCount(), 0);
}

TEST_P(Codes, AttributesGoWithThePointIntoTheShapefile)
{
    write("library.txt",
        "$F1\nTREE,,1,,,,,\n2,Depth,2,10,0,1.5,\n3,Kind,2,0,Oak,0,,Ash,0,,\n300,KIND,1,\n500,Felled,FELLED,0,no,\n"
        "$F2\nPOLE,\n1,Owner,9,\n100,OWNER,2,Council,\n");
    bench.project.settings().featureLibrary = file("library.txt");
    program.reopenProject();
    ASSERT_FALSE(bench.coding.codes().addToList("TREE"));
    const QString first = "Attributes of 1", second = "Attributes of 2";
    hand.menu("Survey", "Key in points");
    keyIn("TREE", 1000, 2000);
    hand.tap("Attributes: 1 missing")
        .at(first)
        .enter("Depth", "10.5")
        .tap("Use")
        .at("Depth")
        .see("10.00")
        .press(Qt::Key_Return);
    hand.at(first).enter("Depth", "2.25").tap("Use").at("Kind").press(Qt::Key_Return);
    hand.at(first).select("Kind", "Ash").tap("Felled").picture("attributes").tap("Use");
    hand.at("Key in points").tap("Attributes").at(first).select("Feature", "POLE").see("Owner").tap("Cancel");
    hand.at("Key in points").tap("Store");
    keyIn("TREE", 1010, 2000);
    hand.tap("Attributes: 1 missing")
        .at(second)
        .enter("Depth", "")
        .select("Kind", "Oak")
        .tap("Use")
        .at("Key in points")
        .tap("Store");
    keyIn("TREE", 1020, 2000);
    hand.tap("Attributes: 1 missing").at("Attributes of 3").select("Kind", "Ash").tap("Cancel");
    hand.at("Key in points").tap("Store").at("Key in points").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    ASSERT_FALSE(bench.points.RenamePoint("1", "T1"));
    program.reopenProject();
    hand.menu("Import and export", "Export shapefiles").at("Export shapefiles").see("requires: 3.").tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(program.run());

    Table table;
    ASSERT_EQ(table.open(file("Shapefiles/TREE.dbf"), {}, Table::Access::ReadOnly), TableError::None);
    ASSERT_EQ(table.recordCount(), 2);
    EXPECT_EQ(table.read(1)->bytes().toStdString(), " 2" + std::string(31 + 6, ' ') + "OakF");
    EXPECT_EQ(table.read(2)->bytes().toStdString(), " T1" + std::string(30, ' ') + "  2.25AshT");
    EXPECT_EQ(read("Shapefiles/TREE.shx").size(), 100 + 2 * 8);
    table.close();

    // A point that is deleted and added again while no library is loaded has none of its former attributes.
    bench.project.settings().featureLibrary.clear();
    program.reopenProject();
    ASSERT_FALSE(bench.coding.attributes().isLoaded());
    ASSERT_TRUE(bench.points.DeletePoint("2", false));
    program.addPoint("2", {1030, 2000, 5});
    bench.project.settings().featureLibrary = file("library.txt");
    program.reopenProject();
    hand.menu("Import and export", "Export shapefiles").at("Export shapefiles").see("requires: 3.").tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(program.run());
    ASSERT_EQ(table.open(file("Shapefiles/TREE.dbf"), {}, Table::Access::ReadOnly), TableError::None);
    ASSERT_EQ(table.recordCount(), 1);
    EXPECT_EQ(table.read(1)->text(0).toStdString(), "T1");
}

TEST_P(Codes, AttributesStayUntilAnotherFeatureIsChosen)
{
    write("library.txt", "$F1\nTREE,,1,,,,,\n2,Depth,2,10,0,1.5,\n$F2\nPOLE,\n1,Owner,9,\n100,OWNER,2,Council,\n");
    bench.project.settings().featureLibrary = file("library.txt");
    program.reopenProject();
    for (const char *code : {"TREE", "POLE", "OAK"})
        ASSERT_FALSE(bench.coding.codes().addToList(code));
    const CFeatureDB &library = bench.coding.attributes();
    const QString title = "Attributes of 1";
    const auto held = [&] {
        const auto values = library.FindRecord("1");
        return values ? (library.GetFeature(values->feature).code + ' ' + values->values.join('|')).toStdString() : "";
    };
    hand.menu("Survey", "Key in points");
    keyIn("OAK", 1000, 2000);
    hand.tap("Attributes").at(title).select("Feature", "TREE").enter("Depth", "2").tap("Use");
    hand.at("Key in points").enter("Code", "TREE").tap("Store").at("Key in points").tap("Done").at("Menu").tap("Map");
    hand.at({}).tapMap({1000, 2000}).tap("Edit").at("Edit point").enter("Code", "POLE").tap("Store").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(held(), "TREE 2.00");
    hand.tap("Edit").at("Edit point").tap("Attributes").at(title).select("Feature", "POLE").see("Owner").tap("Use");
    hand.at("Edit point").tap("Store").at({}).tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(held(), "POLE Council");
    ASSERT_FALSE(changeCodes(bench.points, {"1"}, "TREE"));
    EXPECT_EQ(held(), "POLE Council");
}

TEST_P(Codes, ATemplateIsSavedAndPlacedByAnotherOfItsPoints)
{
    program.addPoint("A", {950, 1980, 5});
    program.addPoint("B", {946, 1970, 4});
    program.addPoint("T", {1000, 2000, 100});
    program.addFigure({{"A", Straight}, {"B", Straight}});
    bench.view.ZoomExtents();
    hand.menu("Import and export", "Template from map").see("Points: 0").then([this] {
        auto *map = bench.frame.findChild<MapWidget *>();
        const auto pixel = [&](double east, double north) {
            return bench.map.view().toPixel(scene::Point{east, north, 0}).toPoint();
        };
        QTest::mousePress(map, Qt::LeftButton, {}, pixel(960, 1985));
        QTest::mouseMove(map, pixel(944, 1968));
        QTest::mouseRelease(map, Qt::LeftButton, {}, pixel(944, 1968));
    });
    hand.see("Points: 2   Lines: 1").tap("Clear").select("Select", "A point or line").tapMap({948, 1975});
    hand.see("Points: 2   Lines: 1").picture("template-save").tap("Save");
    hand.at("Save a template").enter("File name", "peg").tap("Save").at("*").see("peg.tpl");
    hand.menu("Import and export", "Place a template");
    hand.at("Place a template").then([this] { program.chooseFile(file("peg.tpl")); }).tap("Open");
    hand.at({}).tapMap({1000, 2000}).see("Template point A is on T").enter("Rotation", "north-ish").see("not an angle");
    hand.enter("Rotation", GetParam() == ProjectKind::Awkward ? "33.33333333" : "30").tap("Next");
    hand.tapMap({1000 - 8.4641, 2000 - 6.6603})
        .see("Template point B is on T")
        .picture("template-place")
        .tap("Store")
        .at({});
    ASSERT_TRUE(program.run());
    program.reopenProject();
    ASSERT_EQ(bench.points.GetCount(), 4);
    EXPECT_TRUE(bench.points.pointRecord("1")->IsNear({1008.4641, 2006.6603, 101}, 1e-4));
    ASSERT_EQ(figures.GetFigureCount(), 2);
    EXPECT_EQ(figures.figures().back()->last()->point.name, "T");
}

// The menu reopens after the last step, which must not hold up the hand.
TEST_P(Codes, ATemplateBarMayBeLeftAtOnce)
{
    hand.menu("Import and export", "Template from map").see("Points: 0").tap("Cancel");
    hand.at("Import and export").tap("Place a template").at("Place a template").tap("Cancel");
    hand.at("Import and export").tap("Back").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Codes, TheConversionOfOlderFiguresIsShownAndCanBeCancelled)
{
    struct Watcher : QObject {
        bool eventFilter(QObject *watched, QEvent *event) override
        {
            auto *window = qobject_cast<CProgressWnd *>(watched);
            if (window && event->type() == QEvent::Show) {
                titles << window->findChild<QLabel *>()->text();
                if (cancels)
                    QMetaObject::invokeMethod(window->findChild<CBtn *>(), "click", Qt::QueuedConnection);
            }
            return false;
        }
        QStringList titles;
        bool cancels = true;
    } watcher;
    program.addPoint("1", {0, 0});
    program.addPoint("2", {10, 0});
    QByteArray older;
    binfig_appendFigure(older, {.id = 1, .elements = {{.names = {"1", {}, {}, {}, "2"}}}});
    write("Mill Lane.qm2", older);
    const QString table = file("Mill Lane_figures");
    program.openProject("Before");
    ASSERT_TRUE(QFile::remove(table + ".dbf") && QFile::remove(table + ".cpg"));
    qApp->installEventFilter(&watcher);
    program.openProject("Mill Lane");
    EXPECT_FALSE(QFile::exists(table + ".dbf"));
    watcher.cancels = false;
    program.reopenProject();
    watcher.titles.removeAll(CLoadStr(text::OpeningProject)); // shown only on a slow machine
    EXPECT_EQ(watcher.titles, QStringList({"Older lines", "Older lines", "Saving the lines"}));
    EXPECT_EQ(figures.GetFigureCount(), 1);
    EXPECT_FALSE(bench.frame.findChild<CProgressWnd *>());
}

INSTANTIATE_TEST_SUITE_P(
    Trials, Codes, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));
