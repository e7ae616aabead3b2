#include "finger.h"
#include "program.h"

#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/backgrounds/designlayer.h"
#include "foundation/files/wholefile.h"
#include "mapview/ndcview.h"
#include "points/ui/pointcontext.h"
#include "project/cogohistory.h"
#include "project/ui/dialogquestions.h"
#include "shell/keymap.h"
#include "shell/ui/quillmarkview.h"
#include "support/screencheck.h"
#include "survey/cogo/boundary/pattern.h"
#include "survey/cogo/boundary/side.h"
#include "survey/cogo/ui/boundary/areatoolbar.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/lists/gridview.h"
#include "uikit/ui/theme/theme.h"

#include <QFile>
#include <QTest>

namespace {

PntXYZ at(double east, double north, double elevation = 10) { return {32500000 + east, 5400000 + north, elevation}; }

struct Boundary : testing::TestWithParam<ProjectKind> {
    Boundary()
    {
        Theme::current().setDark(qEnvironmentVariableIsSet("QUILLMARK_DARK")); // for pictures in dark colours
        program.newProject("Before");
        program.newProject("Site", GetParam());
        for (const auto &[name, place] : corners)
            program.addPoint(name, place);
    }

    void addLot()
    {
        program.addFigure({{"A", Straight}, {"B", Straight}, {"C", Straight}, {"M", ShortArc}, {"D", Straight},
            {"E", Straight}, {"A", Straight}});
    }
    bool isAwkward() const { return GetParam() == ProjectKind::Awkward; }
    bool isInFeet() const { return GetParam() != ProjectKind::Plain; }
    double scale() const { return isAwkward() ? 0.9996 : 1; }
    /// Returns how a length of whole units begins when it is shown.
    QString shown(int length) const
    {
        return QString::number(length) + (GetParam() == ProjectKind::Bearings ? "'0\"" : ".0");
    }
    QString direction(double azimuth) const
    {
        if (GetParam() != ProjectKind::Bearings)
            return QString::number(isAwkward() ? (azimuth + 180) / 0.9 : azimuth);
        const double fromNorth = std::remainder(azimuth, 360), fromBase = std::abs(std::remainder(azimuth, 180));
        return (std::abs(fromNorth) <= 90 ? 'N' : 'S') + QString::number(fromBase) + (fromNorth >= 0 ? 'E' : 'W');
    }
    QString ground(double gridLength) const { return QString::number(gridLength / scale(), 'f', 6); }
    void storeAs(const QString &name) { hand.at("New point").enter("Name", name).tap("Store"); }
    void tapKeys(const QStringList &keys)
    {
        for (const QString &key : keys)
            hand.at("Calculator").tap(key);
    }
    TypedField *fieldOf(int bar, const QString &label) const
    {
        const auto fields = bench.frame.toolbar(bar)->findChildren<TypedField *>();
        return *std::ranges::find(fields, label, &QWidget::accessibleName);
    }

    /// Checks the points in the open project, and after recomputing from the raw data file.
    void expectPoints(const std::map<QString, PntXYZ> &places)
    {
        for (const bool isRecomputed : {false, true}) {
            ASSERT_FALSE(isRecomputed && bench.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_EQ(bench.points.GetCount(), int(places.size() + corners.size()));
            for (const auto &[name, place] : places) {
                const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
                EXPECT_TRUE(point.IsNear(place, 0.0002))
                    << name.toStdString() << std::fixed << ' ' << point.x << ' ' << point.y << ' ' << point.z;
            }
        }
    }
    double areaOfLine(std::size_t number) const
    {
        return figures.GetClosedArea(figures.figures().at(number).get()).value().area * scale() * scale();
    }

    const std::map<QString, PntXYZ> corners{
        {"A", at(0, 0)}, {"B", at(0, 60)}, {"C", at(80, 60)}, {"M", at(80, 40)}, {"D", at(100, 40)}, {"E", at(100, 0)}};
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    CFigures &figures = bench.coding.figures();
};

INSTANTIATE_TEST_SUITE_P(, Boundary, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

} // namespace

TEST_P(Boundary, AnAreaIsOutlinedByPointsAndCut)
{
    hand.menu("Calculations", "Area").at("Area").see("no outline").press(Qt::Key_Return).at({});
    hand.tapMap(at(0, 0)).enter("Point", "B").press(Qt::Key_Return).see("Area 0").tapMap(at(80, 60));
    hand.see(isAwkward() ? "2401.9" : "2400.000").tap("Centre").tapMap(at(80, 40)).see("end of the arc");
    hand.tapMap(at(100, 40))
        .tapMap(at(100, 0))
        .see(isAwkward()     ? "5918.893ft²"
                : isInFeet() ? "5914.159ft²"
                             : "5914.159m²")
        .picture("area-bar");
    hand.tap("Result").at("Area").picture("area").tap("Partition");
    hand.enter("Area to keep", "1000000000").tap("Compute").see("No closing edge from this").tap("Continue");
    const double whole = 5600 + 100 * std::numbers::pi;
    const double perLargeUnit = (isInFeet() ? 43560 : 10000) * scale() * scale();
    const auto wanted = [&](double area) { return QString::number(area / perLargeUnit, 'f', 12); };
    hand.select("Unit", isInFeet() ? "US survey acres" : "Hectares").enter("Area to keep", wanted(whole - 500));
    hand.tap("Compute").see("Area kept with the new point").picture("area-hinge").press(Qt::Key_Return);
    storeAs("H");
    hand.at("Area").select("Cut by", "Direction").enter("Direction", direction(90));
    hand.enter("Area to keep", wanted(whole - 3000) + '+' + wanted(500))
        .tap("Compute")
        .see("Area kept with the two new points");
    hand.picture("area-direction").then([&] { bench.map.CentreOn(at(5000, 5000)); }).tap("Map").at({});
    hand.until("the outline in view", [&] {
        const scene::View view = bench.map.view();
        return std::ranges::all_of(std::array{at(0, 0), at(0, 60), at(80, 60), at(100, 0)},
            [&](const PntXYZ &corner) { return QRectF({}, view.size()).contains(view.toPixel(scenePoint(corner))); });
    });
    hand.picture("area-map").tap("Back").at("Area").tap("Store 1");
    storeAs("P");
    hand.at("Area").press(Qt::Key_Return); // Store 2
    storeAs("Q");
    hand.at("Area").press(Qt::Key_Return).at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    expectPoints({{"H", at(100, 10)}, {"P", at(0, 25)}, {"Q", at(100, 25)}});
    EXPECT_EQ(readCogoHistory(bench.project.place()).count("Outline: A, B, C, short arc about M, D, E"), 3)
        << "the area and each cut";

    ASSERT_TRUE(bench.points.DeletePoint("M", false));
    hand.menu("Calculations", "Area").at("Area").see("no longer exists").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    program.newProject("Next");
    hand.menu("Calculations", "Area").at("Area").see("no outline").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Boundary, ACutGoesWithTheCornersThatItWasComputedFor)
{
    hand.menu("Calculations", "Area").at("Area").tap("Outline").at({});
    for (const PntXYZ &corner : {at(0, 0), at(0, 60), at(80, 60), at(100, 0)})
        hand.tapMap(corner);
    hand.tap("Result").at("Area").tap("Partition").select("Cut by", "Direction").enter("Direction", direction(90));
    hand.select("Unit", isInFeet() ? "US survey acres" : "Hectares").enter("Area to keep", isInFeet() ? "0.05" : "0.2");
    hand.tap("Compute").see("Area kept with the two new points").tap("Store 1");
    hand.at("New point").enter("Name", "A").tap("Store").see("exists").tap("Replace").at("Area");
    hand.until("the second point to be gone", [this] {
        const auto buttons = bench.frame.pages().top()->findChildren<CBtn *>();
        return std::ranges::none_of(buttons, [](const CBtn *b) { return b->text() == "Store 2" && b->isEnabled(); });
    });
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Boundary, AnAreaIsOutlinedByLines)
{
    addLot();
    hand.menu("Calculations", "Area").at("Area").tap("Outline").at({}).select("Select", "Lines");
    hand.tapMap(at(100, 20)).tap("Reverse").tapMap(at(94.14, 54.14)).tapMap(at(40, 60)).tapMap(at(0, 30));
    hand.see(isAwkward() ? "5918.893" : "5914.159").tap("Remove").see(isAwkward() ? "2916.49" : "2914.159");
    hand.press(Qt::Key_Escape).at("Area").tap("Outline").tap("New").at({}).see("Area 0").tap("Result");
    hand.at("Area").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Boundary, ALineGivesStationsAndOffsetLines)
{
    addLot();
    ASSERT_FALSE(bench.coding.codes().addToList("WALL"));
    bench.coding.topo().SetDescription("WALL"); // the current code
    hand.tapMap(at(0, 30)).tap("Offset").enter("Start station", "100").enter("Station", ground(100 * scale() + 20));
    hand.select("Side", "Right").enter("Offset", '-' + ground(5)).picture("offset-point").tap("Store"); // to the left
    storeAs("1");
    hand.at({})
        .select("Find", "Point to line")
        .enter("Point", "1")
        .see("offset " + shown(-5))
        .picture("offset-station")
        .tap("Store");
    storeAs("2");
    hand.at({})
        .select("Find", "Parallel line")
        .select("Side", "Both")
        .enter("Offset", "21")
        .see("That is on the right");
    hand.enter("Offset", ground(2)).picture("offset-lines").tap("Store").tap("Reverse").see("along the arrow");
    hand.tap("Done").tap("Done");
    ASSERT_TRUE(program.run());
    expectPoints({{"1", at(-5, 20)}, {"2", at(0, 20)}, {"3", at(-2, -2)}, {"4", at(-2, 62)}, {"5", at(80, 62)},
        {"6", at(102, 40)}, {"7", at(102, -2)}, {"8", at(2, 2)}, {"9", at(2, 58)}, {"10", at(80, 58)},
        {"11", at(98, 40)}, {"12", at(98, 2)}});
    EXPECT_EQ(figures.figures().front()->vertices[1].point.name, "E");
    for (int corner = 3; corner <= 12; ++corner)
        EXPECT_EQ(bench.points.FindPoint(QString::number(corner))->getCode(), "WALL") << corner;
    EXPECT_EQ(figures.figures().back()->code, "WALL");
    EXPECT_NEAR(areaOfLine(1), 6552.133, 0.002);
    EXPECT_NEAR(areaOfLine(2), 5306.469, 0.002);
}

TEST_P(Boundary, TheOffsetBarIsReachedFromPointsMenuAndKey)
{
    addLot();
    program.addPoint("Z", at(-3, -4));
    hand.tapMap(at(80, 40)).tap("Offset").tapMap(at(0, 30)).tap("Use").see("offset " + shown(20));
    hand.enter("Point", "Z").see("The nearest corner is " + shown(5)).enter("Point", "M").see("offset " + shown(20));
    hand.tap("Other line").select("Select", "Segment").tapMap(at(50, 0)).tap("Use").see("offset " + shown(40));
    hand.select("Find", "New point").see("N 5400040").tap("Done").tap("Done");
    hand.then([this] { bench.pointContext.run(text::DatabaseOffset, {"B"}); })
        .tapMap(at(50, 0))
        .tap("Use")
        .see("offset " + shown(60));
    hand.then([this] { bench.points.DeletePoint("E", false); }).see("no longer exists").tap("Done");
    hand.then([this] { bench.keys.RunAction(KeyId::StationOffset, 0, bench.frame.GetBarMode()); }).tap("Cancel");
    hand.menu("Calculations", "Parallel, point to line").tapMap(at(0, 30)).tap("Use").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Boundary, SegmentsAreDivided)
{
    addLot();
    hand.tapMap(at(94.14, 54.14)).tap("Divide").select("Divide by", "Angle").enter("Angle", isAwkward() ? "50" : "45");
    hand.see("new points: 1").picture("divide").tap("Store");
    hand.tapMap(at(0, 30)).tap("Divide").see(isAwkward() ? "points: 30" : "points: 29").tap("Done").tap("Divide");
    hand.enter("Spacing", ground(25)).see("new points: 2").tap("Store");
    ASSERT_TRUE(program.run());
    expectPoints({{"1", at(80 + std::sqrt(200), 40 + std::sqrt(200))}, {"2", at(0, 25)}, {"3", at(0, 50)}});
    EXPECT_EQ(figures.figures().front()->vertices.size(), 11);
    EXPECT_NEAR(areaOfLine(0), 5914.159, 0.002);
}

TEST_P(Boundary, ADrawnHalfCircleKeepsItsSide)
{
    hand.menu("Survey", "Draw lines").select("Draw", "Arc").tapMap(at(0, 0));
    for (int i = 0; i < 8; ++i) {
        hand.enter("Direction", direction(17 + 41 * i)).enter("Radius", QString::number(3.3 + i));
        hand.enter("Delta", isAwkward() ? "200" : "180").tap("Store");
    }
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    const auto senses = [this] {
        std::vector<int> all;
        for (const Side &side : sidesOf(Path::of(*bench.coding.figures().figures().front())))
            all.push_back(side.direction());
        return all;
    };
    const std::vector<int> drawn = senses();
    EXPECT_EQ(drawn, std::vector<int>(8, drawn.at(0)));
    program.reopenProject();
    EXPECT_EQ(senses(), drawn);
    ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
    EXPECT_EQ(senses(), drawn);
}

TEST_P(Boundary, ALineOfADrawingGivesAnAreaAndAnOffsetLine)
{
    QFile plan(bench.project.place().folder + "plan.dxf");
    ASSERT_TRUE(plan.open(QIODevice::WriteOnly));
    plan.write("0\nSECTION\n2\nENTITIES\n0\nPOLYLINE\n8\nLOT\n66\n1\n70\n1\n"
               "0\nVERTEX\n10\n32500020\n20\n5400010\n0\nVERTEX\n10\n32500050\n20\n5400010\n42\n1\n"
               "0\nVERTEX\n10\n32500050\n20\n5400040\n0\nVERTEX\n10\n32500020\n20\n5400040\n"
               "0\nSEQEND\n0\nENDSEC\n0\nEOF\n");
    plan.close();
    hand.menu("Import and export", "Import DXF").at("Import DXF");
    hand.then([&] { program.chooseFile(plan.fileName()); }).tap("Open").at("Map layers").tap("Done").at({});
    hand.menu("Calculations", "Area").at("Area").tap("Outline").at({}).select("Select", "Lines");
    hand.tapMap(at(35, 10))
        .tapMap(at(60.6, 35.6))
        .tapMap(at(35, 40)); // the square has an area of 900, and the half circle 353.429
    hand.see(isAwkward() ? "1254.43" : "1253.429").tap("Result").at("Area").tap("Done").at("Menu").tap("Map").at({});
    hand.tapMap(at(60.6, 35.6)).tap("Offset").select("Find", "Parallel line").select("Side", "Right");
    hand.enter("Offset", "2").picture("offset-drawing").tap("Store").tap("Done").tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    const std::vector<Side> sides = sidesOf(Path::of(*bench.coding.figures().figures().at(0)));
    const auto arc = std::ranges::find_if(sides, &Side::isArc);
    ASSERT_NE(arc, sides.end());
    EXPECT_NEAR(arc->length(), 17 * std::numbers::pi, 0.001);
    EXPECT_LT(dist(arc->pointAt(arc->length() / 2), at(67, 25)), 0.001);
}

TEST_P(Boundary, EveryKeyPadLeadsToTheCalculator)
{
    Finger finger(program);
    const auto doubled = [&] {
        finger.touch("Calc");
        tapKeys({"2", "×", "Use"});
    };
    const auto grid = [this] { return bench.frame.pages().top()->findChild<GridView *>(); };
    const auto shows = [&](const QString &label, const QString &text) {
        hand.until(label + " shows " + text, [&finger, label, text] {
            const auto *field = qobject_cast<QLineEdit *>(finger.find(label));
            return field && field->text().startsWith(text);
        });
    };
    addLot();
    hand.tapMap(at(0, 30)).tap("Offset");
    finger.touch("Station").keys("21");
    hand.picture("pad-sheet");
    doubled();
    hand.at({}).until("the station", [this] { return fieldOf(OffsetMode, "Station")->value() == 42; });
    hand.tap("Done").tap("Done");

    hand.menu("Survey", "Point pattern").tap("Edit").at("Pattern").then([&] {
        const QPoint cell = grid()->visualRect(grid()->model()->index(0, 0)).center();
        QTest::mouseDClick(
            bench.frame.windowHandle(), Qt::LeftButton, {}, grid()->viewport()->mapTo(&bench.frame, cell));
    });
    finger.keys("1.5");
    hand.picture("pad-cell").then([&] { EXPECT_FALSE(finger.find("Q")) << "the keys for numbers"; });
    doubled();
    hand.at("Pattern").until(
        "the cell", [&] { return grid()->model()->index(0, 0).data().toString().startsWith(shown(3)); });
    hand.tap("Done").tap("Discard").at({});
    hand.then([&] { qobject_cast<CEditEx *>(finger.find("Base point"))->RunMode(CEditEx::FromKeyPad); }).at("Key pad");
    finger.keys("8");
    doubled();
    hand.at("Base point").see("There is no point 16.").tap("Continue").at({});
    shows("Base point", "16");
    finger.touch("Direction").keys("110.3").touch("Calc");
    tapKeys({"3", "5", "+", "Use"});
    hand.at({});
    shows("Direction",
        isAwkward()                            ? "145.3"
            : GetParam() == ProjectKind::Plain ? "145°30'"
                                               : "N45°30'"); // in the first quadrant
    hand.tap("Done").at("Menu").tap("Map");

    hand.at({})
        .then([this] { bench.frame.resize(1280, 800); })
        .menu("Calculations", "Area")
        .at("Area")
        .tap("Partition");
    finger.touch("Area to keep").keys("35");
    hand.picture("pad-beside").then([this] { bench.frame.resize(1280, 800); });
    doubled();
    hand.at("Area");
    shows("Area to keep", "70");
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Boundary, APatternIsMadeAndLaidOut)
{
    const auto typeCell = [this](int row, int column, const QString &text) {
        hand.then([=, this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            grid->setCurrentIndex(grid->model()->index(row, column));
            grid->setFocus();
        });
        hand.press(Qt::Key_F2).type(text).press(Qt::Key_Return);
    };
    const QString path = bench.project.place().folder + "posts.pattern";
    hand.menu("Survey", "Point pattern").tap("Edit").at("Pattern");
    typeCell(0, 0, "2");
    typeCell(0, 1, "many");
    hand.tap("Continue");
    typeCell(0, 1, "50");
    typeCell(1, 0, "7");
    hand.picture("pattern")
        .tap("Done")
        .tap("Keep")
        .tap("Save")
        .at("Save pattern")
        .enter("File name", "posts")
        .tap("Save");
    hand.at("Pattern").tap("Done").at({}).tap("Open");
    hand.at("Open pattern").then([&] { program.chooseFile(path); }).tap("Open").at({}).tapMap(at(80, 40));
    hand.see(isAwkward() ? "Grid distances" : "posts.pattern").tap("Edit").at("Pattern");
    typeCell(0, 1, "5");
    hand.tap("Save").at("Save pattern").enter("File name", "posts").tap("Save").tap("Replace");
    hand.at("Pattern")
        .tap("Done")
        .at({})
        .enter("Direction", direction(30))
        .picture("pattern-bar")
        .tap("Store")
        .tap("Done")
        .at("Menu")
        .tap("Map");
    ASSERT_TRUE(program.run());
    expectPoints({{"1", at(84.2321, 43.3301)}});
    EXPECT_EQ(bench.points.pointRecord("1")->note, "Pattern point");
}

TEST_P(Boundary, APatternIsLaidOutInTheTappedDirection)
{
    const QString path = bench.project.place().folder + "posts.pattern";
    ASSERT_FALSE(writeWholeFile(path, "Point pattern version=1\n0.000,20.000\n"));
    hand.menu("Survey", "Point pattern").tap("Open").at("Open pattern").then([&] { program.chooseFile(path); });
    hand.tap("Open").at({}).enter("Base point", "A").press(Qt::Key_Return).tapMap(at(100, 0)).tap("Store").tap("Done");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    expectPoints({{"1", at(20, 0)}});
}

TEST_P(Boundary, AParcelIsTappedListedAndStored)
{
    QFile file(bench.project.place().folder + "lots.xml");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray("<LandXML><Units>")
        + (isInFeet() ? "<Imperial linearUnit='USSurveyFoot'/>" : "<Metric linearUnit='meter'/>")
        + "</Units><Parcels name='Farm'><Parcel name='Lot 7' desc='Orchard' owner='Ames'><CoordGeom>"
          "<Line><Start>5400010 32500020</Start><End>5400010 32500060</End></Line><Curve rot='ccw'>"
          "<Start>5400010 32500060</Start><Center>5400010 32500040</Center><End>5400010 32500020</End></Curve>"
          "</CoordGeom></Parcel><Parcel name='Lot 8'/></Parcels></LandXML>");
    file.close();
    DesignLayer layer(bench.project, bench.model, bench.questions);
    std::ignore = layer.importFile(file.fileName());
    const auto tapBoxOfGroup = [this] {
        auto *list = bench.frame.pages().top()->findChild<GridView *>();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(0, 1)).center());
    };
    hand.tapMap(at(30, 10)).see("Orchard").see("Ames").picture("parcel-bar").tap("Store");
    hand.at("Store parcel")
        .tap("With line")
        .at({})
        .tap("List")
        .at("Parcels")
        .row("Lot 8")
        .picture("parcels")
        .tap("Store");
    hand.at("Store parcel").see("no straights or arcs").tap("Continue").at("Parcels").row("Farm").then(tapBoxOfGroup);
    hand.tap("Done").menu("Data", "Parcels").at("Parcels").row("Lot 7").tap("Store").at("Store parcel");
    hand.tap("With line").at("Point at the same position").tap("Use it").at("Parcels").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(figures.GetFigureCount(), 2) << "also through the same points";
    expectPoints({{"1", at(20, 10, undefined)}, {"2", at(60, 10, undefined)}, {"3", at(40, 10, undefined)},
        {"4", at(40, 30, undefined)}});
    EXPECT_NEAR(areaOfLine(0), 200 * std::numbers::pi, 0.001);
    const scene::Scene &drawing = bench.model.scene();
    EXPECT_TRUE(drawing.attributes(drawing.children(layer.segmentOf(DesignLayer::Parcels)).back()).isHidden);
}

TEST_P(Boundary, TheCalculatorServesAField)
{
    addLot();
    const auto calculate
        = [this] { hand.at({}).then([this] { fieldOf(OffsetMode, "Offset")->RunMode(CEditEx::FromCalculator); }); };
    hand.tapMap(at(0, 30)).tap("Offset").enter("Offset", "20+5");
    calculate();
    tapKeys({"4", "×", "ftUS", "m"});
    hand.row("30.48006096_m").picture("calculator");
    for (const QSize size : {QSize(800, 480), QSize(1280, 800), QSize(480, 800)}) {
        hand.then([this, size] { bench.frame.resize(size); }).tap("Shift");
        hand.then(
            [this] { EXPECT_EQ(screencheck::problems(*bench.frame.pages().top()).join('\n').toStdString(), ""); });
    }
    hand.tap("Shift");
    tapKeys({"1", "E", "Use"});
    hand.at("Not calculated").tap("Continue");
    tapKeys({"+/−", "1", "Enter"});
    hand.row("0.1");
    tapKeys({"Drop", "Use"});
    calculate();
    tapKeys({"Drop", "7", "Shift", "Close without result"});
    hand.at({}).then([this] {
        EXPECT_NEAR(fieldOf(OffsetMode, "Offset")->value().value_or(0), isInFeet() ? 100 : 30.48006096, 1e-7);
    });
    hand.tap("Done").tap("Done");
    ASSERT_TRUE(program.run());
}

TEST(Calculator, ItsStackSurvivesARestart)
{
    const QTemporaryDir folder;
    for (const bool isFirstRun : {true, false}) {
        Program program(folder.path());
        program.hand.at("Tip").tap("Begin").at("Projects").tap("Calculator").at("Calculator");
        if (isFirstRun)
            program.hand.press(Qt::Key_9).press(Qt::Key_Return).press(Qt::Key_4).tap("÷");
        program.hand.row("2.25").tap("Done").at("Projects").tap("Exit");
        ASSERT_TRUE(program.run());
    }
}
