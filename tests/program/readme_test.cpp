#include "program.h"

#include <QFile>

#include <filesystem>

// Follows the first days in README.md, and what comes after them, tap by tap. If a text changes here, change it there,
// too.

namespace {

void beginProject(SurveyorHand &hand, const QString &name)
{
    hand.at("Tip").tap("Begin");
    hand.at("Projects").tap("New");
    hand.at("New project").type(name).tap("Create");
    hand.at("Project files").tap("Start work");
    hand.at("Units and scale").tap("Use");
}

void exportAs(SurveyorHand &hand, const QString &entry)
{
    hand.menu("Import and export", entry).at(entry).tap("Export").tap("Save");
}

void typeShot(SurveyorHand &hand, const QString &circle, const QString &zenith, const QString &distance)
{
    hand.at({}).tap("Measure").at("Manual shot");
    hand.type(circle).press(Qt::Key_Tab).type(zenith).press(Qt::Key_Tab).type(distance).tap("Use");
}

/// Creates a project and sets up in it, up to the first shot.
void setUpInYard(SurveyorHand &hand)
{
    beginProject(hand, "Yard");
    hand.at("Yard").tap("Later");
    hand.at("Instrument").tap("Manual shots").tap("Connect");
    hand.at("First station").tap("Later");
    hand.menu("Survey", "Key in points").at("Key in points");
    for (const char *northing : {"1000", "1100"})
        hand.enter("Northing", northing).enter("Easting", "2000").enter("Elevation", "100").tap("Store");
    hand.tap("Done").at("Menu").tap("Map");
    hand.at({}).tap("Mode").at("Set up and measure").tap("Set up");
    hand.at("Set up").enter("Station point", "1").enter("Instrument height", "1.5").enter("Backsight point", "2");
    hand.enter("Target height", "1.5").tap("Accept");
    typeShot(hand, "0", "90", "100");
    hand.at("Backsight summary").tap("Accept");
}

QString contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

} // namespace

TEST(Readme, AFirstDayWithTheDemoReceiver)
{
    QTemporaryDir home;
    Program program(home.path());
    SurveyorHand &hand = program.hand;
    beginProject(hand, "Demo");
    hand.at("Demo").tap("Choose");
    hand.at("Find system").type("26911").tap("Use").at("Coordinate system").tap("Use");
    hand.at("Instrument").tap("GNSS demo").tap("Connect");
    hand.at({}).tap("Measure");
    hand.at("Antenna").type("2").tap("Done");
    hand.at("Measure").tap("Accept");
    hand.at("New point").tap("Store");
    hand.at({}).tap("Measure").at("Measure").tap("Accept");
    hand.at("New point").type("KERB").tap("Line").tap("Store").tap("Add it");
    exportAs(hand, "Export points");
    hand.at("Import and export").see("Not included: lines");
    ASSERT_TRUE(program.run());

    const QStringList lines = contentOf(home.filePath("Projects/Demo/Demo.txt")).split('\n', Qt::SkipEmptyParts);
    ASSERT_EQ(lines.size(), 2);
    const QStringList first = lines[0].split(',');
    EXPECT_NEAR(first.value(1).toDouble(), 5661000, 100); // the demo receiver walks around
    EXPECT_NEAR(first.value(2).toDouble(), 614930, 100);
    EXPECT_NEAR(first.value(3).toDouble(), 1308.0, 0.1);
    EXPECT_TRUE(lines[1].contains("KERB"));
}

TEST(Readme, AFirstDayWithTheTypedTotalStation)
{
    QTemporaryDir home;
    Program program(home.path());
    SurveyorHand &hand = program.hand;
    setUpInYard(hand);
    typeShot(hand, "45.3000", "88", "50");
    hand.at("New point").tap("Store");
    exportAs(hand, "Export DXF");
    ASSERT_TRUE(program.run());

    const QString drawing = contentOf(home.filePath("Projects/Yard/Yard.dxf"));
    for (const char *coordinate : {"1035.0241", "2035.6407", "101.7449"})
        EXPECT_TRUE(drawing.contains(coordinate)) << coordinate;
}

// The other handheld has its own targets, whose height is 0.
TEST(Readme, TheYardGoesOnOnAnotherHandheld)
{
    QTemporaryDir home, other;
    {
        Program program(home.path());
        setUpInYard(program.hand);
        program.hand.at({}).then([] {});
        ASSERT_TRUE(program.run());
    }
    std::filesystem::copy(home.filePath("Projects").toStdString(), other.filePath("Projects").toStdString(),
        std::filesystem::copy_options::recursive);
    Program program(other.path());
    SurveyorHand &hand = program.hand;
    hand.at("Tip").tap("Begin").at("Projects").row("Yard").tap("Open").at("Project files").tap("Start work");
    hand.at("Instrument").tap("Manual shots").tap("Connect").at("Set-up").tap("Still there");
    hand.at({}).tap("Measure").at("Target height").type("1.5").tap("Use").at("Manual shot");
    hand.type("45.3000").press(Qt::Key_Tab).type("88").press(Qt::Key_Tab).type("50").tap("Use");
    hand.at("New point").tap("Store").at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(program.bench().points.pointRecord("3").value_or(Pnt()).z, 101.7449, 1e-4);
}

TEST(Readme, TheDaysAfter)
{
    QTemporaryDir home;
    Program program(home.path());
    SurveyorHand &hand = program.hand;
    beginProject(hand, "Demo");
    QFile drawing(home.filePath("Projects/site.dxf"));
    ASSERT_TRUE(drawing.open(QIODevice::WriteOnly));
    drawing.write("0\nSECTION\n2\nENTITIES\n0\nLINE\n8\nWALL\n10\n614900\n20\n5661000\n11\n614950\n21\n5661020\n"
                  "0\nENDSEC\n0\nEOF\n");
    drawing.close();
    const QString search = "Country, name or EPSG number";
    hand.at("Demo").tap("Choose").at("Find system").enter(search, "Germany").row("ETRS89 / UTM zone 32N");
    hand.enter(search, "26911").tap("Use").at("Coordinate system").tap("Use");
    hand.at("Instrument").tap("GNSS demo").tap("Connect");
    hand.at({}).tap("Measure").at("Antenna").type("2").tap("Done");
    hand.at("Measure").tap("Accept").at("New point").tap("Store");
    hand.menu("Import and export", "Import DXF").at("Import DXF").then([&] { program.chooseFile(drawing.fileName()); });
    hand.tap("Open").at("Map layers").tap("Done");
    hand.at({}).then([&] { program.tapMap(*program.bench().points.pointRecord("1")); });
    hand.tap("Stake").at("Stake points").tap("Stake");
    hand.at({}).tap("Measure").at("Measure").tap("Accept").at("Staked point").tap("Store").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(program.bench().points.GetCount(), 2);
}

TEST(Readme, ABuildingIsClosedAndGetsItsCodeLater)
{
    QTemporaryDir home;
    Program program(home.path());
    SurveyorHand &hand = program.hand;
    beginProject(hand, "House");
    hand.at("House").tap("Later").at("Instrument").tap("No instrument");
    hand.menu("Survey", "Key in points").at("Key in points");
    const struct {
        const char *northing, *easting, *button;
    } corners[] = {{"100", "500", "Line"}, {"100", "520", nullptr}, {"105", "525", "Arc"}, {"110", "520", nullptr},
        {"110", "500", nullptr}};
    for (const auto &[northing, easting, button] : corners) {
        hand.enter("Northing", northing).enter("Easting", easting);
        button ? hand.tap(button).tap("Store") : hand.tap("Store");
    }
    hand.tap("Done").at("Menu").tap("Map");
    hand.at({}).tap("Current line").at("Lines").tap("Close loop").tap("Done");
    hand.menu("Data", "Points").at("Points").tap("Several").row("1").row("2").row("4").row("5").tap("Code");
    hand.at("Code of 4 points").type("HOUSE").tap("Change 4").tap("Add it").at("Points").tap("Done");
    hand.backToMap().then([] {});
    ASSERT_TRUE(program.run());
    const auto &figures = program.bench().coding.figures().figures();
    ASSERT_EQ(figures.size(), 1);
    EXPECT_TRUE(figures.front()->isClosed());
    EXPECT_NEAR(figures.front()->length(1), 20 + 5 * M_PI + 20 + 10, 1e-6);
    for (const char *name : {"1", "2", "4", "5"})
        EXPECT_EQ(program.bench().points.pointRecord(name).value_or(Pnt()).code, "HOUSE") << name;
}
