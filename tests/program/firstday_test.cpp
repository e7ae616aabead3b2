#include "coordsys/projectconverter.h"
#include "glove.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "shell/ui/menuapp.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/lists/gridview.h"
#include "units/surveyutility.h"
#include "units/unitcodes.h"

#include <QFile>
#include <QTest>

// What a surveyor does on the first morning, and what he finds on the second.
TEST(Program, APointGoesAllTheWay)
{
    QTemporaryDir home;
    const QString coordinates = home.filePath("office.csv");
    QFile file(coordinates);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("101,5010.5,1020.25,7.125,TREE\n102,5030,1040,,MH\n");
    file.close();
    const QString exported = home.filePath("Mill Lane.txt"); // exports go to the folder of the imported list
    {
        Program program(home.path());
        SurveyorHand &hand = program.hand;
        hand.at("Tip").tap("Begin");
        hand.at("Projects").tap("New");
        hand.at("New project").type("Mill Lane").tap("Create");
        hand.at("Project files").tap("Start work");
        hand.at("Units and scale").tap("Use");
        hand.at("Mill Lane").tap("Later");
        hand.at("Instrument").tap("No instrument");
        hand.at({}).tap("Menu");
        hand.at("Menu").tap("Survey");
        hand.at("Survey").tap("Key in points");
        hand.at("Key in points").then([&] { program.app.bench().coding.topo().SetSelectionMode(DrawLine); });
        hand.tap("Line"); // typing continues in the field that has the focus, and the next points extend the line
        for (const QStringList &point :
            {QStringList{"5000.125", "1000.5", "12.25"}, {"5020", "1010", ""}, {"5040", "1005", "11"}}) {
            for (const QString &coordinate : point)
                hand.type(coordinate).press(Qt::Key_Return);
            hand.tap("Store");
        }
        hand.tap("Done");
        hand.at("Menu").tap("Import and export");
        hand.at("Import and export").tap("Import points");
        hand.at("Import points")
            .tap("Choose a file")
            .then([&] { program.chooseFile(coordinates); })
            .tap("Open")
            .tap("Import")
            .tap("Continue");
        hand.backToMap();
        const auto verticesInLines = [&] {
            int count = 0;
            for (const auto &figure : program.app.bench().coding.figures().figures())
                count += int(figure->vertices.size());
            return count;
        };
        // A tap on a point opens it for a change. The point does not join the line that is being drawn.
        hand.at({}).then([&] {
            EXPECT_EQ(verticesInLines(), 3);
            program.tapMap({1000.5, 5000.125, 0});
        });
        hand.tap("Edit").at("Edit point").tap("Store");
        hand.at({}).then([&] {
            EXPECT_EQ(verticesInLines(), 3);
            program.tapMap({1005, 5040, 0});
        });
        hand.tap("Edit").at("Edit point").press(Qt::Key_Return).type("5041").tap("Store").at({}).tap("Done");
        hand.at({}).tap("Menu");
        hand.at("Menu").tap("Data");
        hand.at("Data").tap("Points");
        hand.at("Points")
            .then([&] { program.app.frame().pages().top()->findChild<GridView *>()->selectRow(1); })
            .tap("Delete")
            .tap("Delete")
            .tap("Done");
        hand.at("Menu").tap("Import and export");
        hand.at("Import and export").tap("Export points");
        hand.at("Export points").tap("Export").tap("Save").tap("Continue");
        hand.at("Import and export").tap("Back").at("Menu").tap("Exit");
        hand.at("Mill Lane").tap("Exit");
        ASSERT_TRUE(hand.run()) << hand.problem().toStdString();
    }
    QFile field(exported);
    ASSERT_TRUE(field.open(QIODevice::ReadOnly));
    EXPECT_EQ(field.readLine(), "1,5000.125,1000.500,12.250,\n");
    EXPECT_TRUE(field.readAll().contains("101,5010.500,1020.250,7.125,TREE\n"));
    {
        Program program(home.path());
        SurveyorHand &hand = program.hand;
        hand.at("Tip").tap("Begin");
        hand.at("Projects").tap("Open");
        hand.at("Project files").tap("Start work");
        hand.at("Instrument").tap("No instrument");
        hand.at({}).tap("Menu");
        hand.at("Menu").tap("Map");
        ASSERT_TRUE(hand.run()) << hand.problem().toStdString();
        CSvPnts &points = program.app.bench().points;
        EXPECT_EQ(program.app.bench().project.place().name, "Mill Lane");
        EXPECT_EQ(points.GetCount(), 4);
        EXPECT_FALSE(points.PointExists("2"));
        const struct {
            const char *name;
            double north, east, elevation;
        } rows[] = {{"1", 5000.125, 1000.5, 12.25}, {"3", 5041, 1005, 11}, {"101", 5010.5, 1020.25, 7.125},
            {"102", 5030, 1040, undefined}};
        for (const auto &row : rows) {
            SCOPED_TRACE(row.name);
            const auto point = points.pointRecord(row.name);
            ASSERT_TRUE(point);
            EXPECT_DOUBLE_EQ(point->y, row.north);
            EXPECT_DOUBLE_EQ(point->x, row.east);
            EXPECT_EQ(isDefined(point->z), isDefined(row.elevation));
            if (isDefined(row.elevation)) {
                EXPECT_DOUBLE_EQ(point->z, row.elevation);
            }
        }
    }
}

TEST(Program, TwoPointsUnderOneFinger)
{
    QTemporaryDir home;
    Program program(home.path());
    SurveyorHand &hand = program.hand;
    hand.at("Tip").tap("Begin");
    hand.at("Projects").tap("New");
    hand.at("New project").type("Corner").press(Qt::Key_Return).press(Qt::Key_Return);
    hand.at("Project files").press(Qt::Key_Return);
    hand.at("Units and scale").press(Qt::Key_Return);
    hand.at("Corner").tap("Later");
    hand.at("Instrument").press(Qt::Key_Return);
    hand.at({}).press(Qt::Key_W);
    hand.at("Key in points");
    for (const char *north : {"100", "100.001", "120"})
        hand.type(north)
            .press(Qt::Key_Return)
            .type("100")
            .press(Qt::Key_Return)
            .type("5")
            .press(Qt::Key_Return)
            .press(Qt::Key_Return);
    hand.tap("Done");
    QString edited;
    hand.at({}).then([&] { program.tapMap({100, 100, 0}); }).choose("2");
    hand.tap("Edit").at("Edit point").then([&] { edited = program.app.frame().pickedPointName(); }).tap("Cancel");
    hand.at({}).tap("Done").tap("Menu");
    hand.at("Menu").tap("Map");
    ASSERT_TRUE(hand.run()) << hand.problem().toStdString();
    EXPECT_EQ(edited, "2");
    EXPECT_EQ(program.app.bench().points.GetCount(), 3);
}

TEST(Program, WhatStayedElsewhereIsToldAndNotForgotten)
{
    QTemporaryDir home;
    QFile settings(home.filePath("Tarvesta.ini"));
    ASSERT_TRUE(settings.open(QIODevice::WriteOnly));
    settings.write("[SETTINGS]\nDataPath=/media/card/"
                   "\nStartTips=-1\n[COORDSYSLIST]\nCSListCount=2\nCSList00=UTM83-11\nCSList01=MYSITE\n");
    settings.close();
    {
        Program program(home.path());
        SurveyorHand &hand = program.hand;
        hand.at("Coordinate system").tap("Continue");
        hand.at("Quillmark").tap("Continue"); // the card with the projects is missing
        hand.at("Projects").tap("Exit");
        ASSERT_TRUE(hand.run()) << hand.problem().toStdString();
        EXPECT_EQ(program.app.bench().settings.values().coordinateSystems, QStringList("UTM83-11"));
    }
    ProgramSettings kept;
    ASSERT_FALSE(loadProgramSettings(settings.fileName(), kept));
    EXPECT_EQ(kept.program.projectsFolder, "/media/card/");
    EXPECT_EQ(kept.coordinateSystems, QStringList("UTM83-11"));
}

TEST(Program, ANewRawDataFileGoesOnInNoOlderOne)
{
    Program program;
    program.newProject("Yard");
    program.addPoint("1", {100, 200, 5});
    program.newProject("Other");
    SurveyorHand &hand = program.hand;
    Workbench &bench = program.bench();
    QTimer::singleShot(0, &bench.frame, [&] { bench.menu.runEntry(MenuId::Projects); });
    hand.at("Projects").row("Yard").tap("Open").at("Project files").tap("Yard.raw").at("Raw data file").tap("New file");
    hand.at("Raw data file").type("Yard.raw").tap("Create").at("Project files").tap("Yard_2.raw").at("Raw data file");
    hand.tap("Back").at("Project files").tap("Start work").at("Instrument").tap("No instrument");
    ASSERT_TRUE(program.run());
    QFile records(program.projectFolder("Yard") + "/Yard_2.raw");
    ASSERT_TRUE(records.open(QIODevice::ReadOnly));
    EXPECT_TRUE(records.readAll().contains("SP,PN1,")) << "it holds all that a later recomputing needs";
}

TEST(Program, AProjectFromARawDataFileHasItsUnitsAndCoordinateSystem)
{
    Program program;
    Workbench &bench = program.bench();
    program.newProject("Yard", ProjectKind::Awkward);
    program.addPoint("1", {2500000, 700000, 2700});
    ASSERT_FALSE(bench.coordSys.ChangeProjectSystem({"ID11-W", "Ellipsoidal", {}}));
    const QString records = bench.project.rawFile().fileName();
    program.newProject("Other"); // in metres, as all new projects from now on
    SurveyorHand &hand = program.hand;
    QTimer::singleShot(0, &bench.frame, [&] { bench.menu.runEntry(MenuId::Projects); });
    hand.at("Projects").tap("New").at("New project").type("Again").tap("Create").at("Project files").tap("Again.raw");
    hand.at("Raw data file").tap("Existing file").at("Choose a raw data file");
    hand.then([&] { program.chooseFile(records); }).tap("Open");
    hand.at("Raw data file").tap("Compute all points again").at("Project files").tap("Start work");
    hand.at("Again").tap("Continue").at("Instrument").tap("No instrument");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(bench.units.GetDistanceUnits(), unit::UsFoot);
    ASSERT_TRUE(bench.coordSys.converter());
    EXPECT_EQ(bench.coordSys.converter()->names().systemKey, "ID11-W");
    EXPECT_EQ(bench.points.pointRecord("1").value_or(Pnt()).x, 2500000);
}

namespace {

/// The first days of the README by keys alone, on a low screen. Anything that a key did twice would leave a trace.
struct Gloves : testing::Test {
    Gloves()
    {
        tapguard::setDelay(tapguard::defaultDelayMs);
        program.app.frame().resize(800, 480);
    }
    ~Gloves() override { tapguard::setDelay(20); }

    void begin(const QString &name)
    {
        glove.at("Tip").press("Begin").at("Projects").press("New").at("New project").write(name).press("Create");
        glove.at("Project files").press("Start work").at("Units and scale").press("Use");
    }
    Pnt point(const QString &name) const { return program.bench().points.pointRecord(name).value_or(Pnt()); }

    QTemporaryDir home;
    Program program{home.path()};
    Glove glove{program};
};

} // namespace

TEST_F(Gloves, MeasureWithTheDemoReceiver)
{
    begin("Demo");
    glove.at("Demo").press("Choose").at("Find system").write("26911").press("Use");
    glove.at("Coordinate system").press("Use").at("Instrument").press("GNSS demo").press("Connect");
    glove.at({}).enter().at("Antenna").write("2").press("Done");
    glove.at("Measure").press("Accept").at("New point").press("Store");
    glove.at({}).enter().at("Measure").press("Accept");
    glove.at("New point").write("KERB").reach("Line").enter(1).press("Store").press("Add it").at({}).reach("Menu");
    ASSERT_TRUE(program.run());

    const Workbench &bench = program.bench();
    EXPECT_EQ(bench.points.GetCount(), 2);
    EXPECT_EQ(point("1").code, "");
    EXPECT_EQ(point("2").code, "KERB");
    EXPECT_NEAR(point("1").z, 1308, 0.1);
    ASSERT_EQ(bench.coding.figures().figures().size(), 1);
    EXPECT_EQ(bench.coding.figures().figures().front()->vertices.size(), 1);
}

TEST_F(Gloves, MeasureWithTheTypedTotalStation)
{
    begin("Yard");
    glove.at("Yard").press("Later").at("Instrument").press("Manual shots").press("Connect");
    glove.at("First station").press("Later").at({}).strike(Qt::Key_W, "w").at("Key in points");
    for (const char *northing : {"1000", "1100"})
        glove.write(northing).enter(1).write("2000").enter(1).write("100").enter(1).enter();
    glove.press("Done").at({}).strike(Qt::Key_O, "o");
    glove.at("Set up").fill("Station point", "1").fill("Instrument height", "1.5").fill("Backsight point", "2");
    glove.press("Targets").at("Targets").fill("Target height", "1.5").press("Use").at("Set up").press("Accept");
    const auto typeShot = [this](const QString &circle, const QString &zenith, const QString &distance) {
        glove.at({}).enter().at("Manual shot").write(circle).enter(1).write(zenith).enter(1).write(distance);
        glove.enter(1).enter(); // moves to the primary button, and presses it
    };
    typeShot("0", "90", "100");
    glove.at("Backsight summary").press("Accept");
    glove.at({}).enter().at("Manual shot").write("50.3000").press("Cancel"); // a typing error
    glove.at({}).enter().at("Manual shot").write("45.3000").fill("Zenith angle", "88").fill("Slope distance", "50");
    glove.press("Use");
    glove.at("New point").press("Store").at({}).reach("Menu");
    ASSERT_TRUE(program.run());

    EXPECT_EQ(program.bench().points.GetCount(), 3);
    EXPECT_TRUE(point("1").IsNear({2000, 1000, 100}, 1e-9));
    EXPECT_TRUE(point("2").IsNear({2000, 1100, 100}, 1e-9));
    EXPECT_TRUE(point("3").IsNear({2035.6407, 1035.0241, 101.7449}, 1e-4));
    QFile records(program.bench().project.rawFile().fileName());
    ASSERT_TRUE(records.open(QIODevice::ReadOnly));
    EXPECT_EQ(records.readAll().count("\nSS,"), 1);
}
