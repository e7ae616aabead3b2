#include "finger.h"
#include "gnssrover.h"
#include "program.h"
#include "standardstation.h"

#include "document/landxml.h"
#include "instrument/ui/instrumenttools.h"
#include "mapview/ndcview.h"
#include "points/ui/csvviewerdlg.h"
#include "points/ui/pointcontext.h"
#include "project/projectdesign.h"
#include "shell/livesettings.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/viewcontrolbar.h"
#include "support/fakeinstrument.h"
#include "support/referenceroad.h"
#include "survey/control/rawedit.h"
#include "survey/roads/projectroads.h"
#include "survey/roads/ui/roadstakingtools.h"
#include "survey/roads/ui/roadtools.h"
#include "survey/roads/zoneediting.h"
#include "survey/stakeout/aiming.h"
#include "survey/stakeout/stakereport.h"
#include "survey/stakeout/ui/stakebar.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "text_job_ui.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QTableView>
#include <QTest>

namespace {

const PntXYZ rightEdge{1025.7442, 5224.7650, 48.6575}, catchPoint{1029.3460, 5223.0251, 46.6575};

struct RoadStakes : testing::Test {
    ~RoadStakes() override
    {
        if (fake)
            tools.removeKind(fake->kind());
    }
    void load(const QByteArray &xml)
    {
        QFile file(bench.project.place().file("_office.xml"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(xml) > 0 && file.flush());
        ASSERT_FALSE(LandXML().Load(file.fileName(), bench.project.design()));
        ASSERT_FALSE(bench.project.design().SaveDesign());
        emit bench.project.designChanged();
    }
    /// Imports a file of the office by taps.
    SurveyorHand &bring(const QString &name, const QByteArray &xml)
    {
        QFile file(program.projectFolder("Yard") + '/' + name + ".xml");
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(xml) > 0);
        return hand.menu("Import and export", "Import LandXML")
            .at("Import LandXML")
            .then([this, path = file.fileName()] { program.chooseFile(path); })
            .tap("Open");
    }
    void useFakeReceiver()
    {
        if (!fake) {
            fake = std::make_unique<FakeInstrument>(InstrumentKind::GnssRover);
            tools.addKind({.type = fake->kind(), .caption = "Fake", .instrument = fake.get(), .readout = [] {
                               return std::vector<CObservationToolbar::Page>(1);
                           }});
        }
        tools.setKind(fake->kind());
    }
    SurveyorHand &walk(const PntXYZ &place)
    {
        return hand.at({}).then([this, place] { fake->moveTo({.place = place}); });
    }
    SurveyorHand &reads(const QString &words)
    {
        return hand.at({}).until(words, [this, words] {
            QStringList cells;
            for (const Readout::Cell &cell : tools.readout().findChild<Readout *>()->cells())
                cells << (cell.label + ' ' + cell.value).trimmed();
            return (lastRead = cells.join(" | ")).endsWith(words);
        });
    }
    SurveyorHand &fieldHas(const QString &label, const QString &value)
    {
        return hand.until(label + " is " + value, [=, this] {
            for (const QLineEdit *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
                if (field->accessibleName() == label)
                    lastRead = field->text();
            return lastRead == value;
        });
    }
    SurveyorHand &choose(const QString &station, const QString &offset)
    {
        return hand.at(page).enter("Station", station).enter("Offset, right +", offset).press(Qt::Key_Tab);
    }
    /// Saves a cut sheet by taps, and keeps what the viewer shows.
    void saveSheet(const QString &layout)
    {
        const QString name = QString::number(++sheetsAsked) + ".csv";
        hand.at("Cut sheet").row(layout).tap("Save").at("Save cut sheet").enter("File name", name).press(Qt::Key_Tab);
        hand.tap("Save").at("File " + name).picture("cutsheet-" + name).then([=, this] {
            const QAbstractItemModel &rows = *bench.frame.pages().top()->findChild<QTableView *>()->model();
            for (int row = 0; row < rows.rowCount(); ++row) {
                QStringList cells;
                for (int column = 0; column < rows.columnCount(); ++column)
                    cells << rows.index(row, column).data().toString();
                sheets[layout] << cells.join('|');
            }
            if (const QString folder = qEnvironmentVariable("QUILLMARK_PICTURES"); !folder.isEmpty())
                QFile::copy(program.projectFolder("Yard") + '/' + name,
                    folder + '/' + QString(testing::UnitTest::GetInstance()->current_test_info()->name()).remove('/')
                        + name);
        });
        hand.tap("Done");
    }
    /// Returns the row as it is in a project in feet and inches. Its sheets have no inches, but four decimals.
    QString withDecimals(QString row) const
    {
        static const QRegularExpression threeDecimals("(\\.\\d{3})(?!\\d)");
        return bench.units.GetDistanceUnits() == unit::UsFootInches ? row.replace(threeDecimals, "\\10") : row;
    }
    /// Checks the cut sheets after the staking of a road point that is 0.05 too high, a slope stake with its hub, and
    /// the point 25.
    void expectSheets(const QString &offset)
    {
        hand.menu("Stake out", "Cut sheet").at("Cut sheet").picture("cutsheet");
        for (const char *layout :
            {"Points", "Stations and offsets", "Points and stations", "Slope stakes", "Points, as differences"})
            saveSheet(layout);
        hand.at("Cut sheet").tap("Open saved").at("Open cut sheet").then([this] {
            program.chooseFile(program.projectFolder("Yard") + "/2.csv");
        });
        hand.tap("Open").at("File 2.csv").row(withDecimals("-0.050")).tap("Done").at("Cut sheet").tap("Done");
        hand.at("Menu").tap("Map");
        ASSERT_TRUE(run());
        const auto expectRows = [this](const QString &layout, const QStringList &starts) {
            const QStringList rows = sheets[layout];
            ASSERT_EQ(rows.size(), starts.size()) << layout.toStdString();
            for (int i = 0; i < rows.size(); ++i)
                EXPECT_TRUE(rows[i].startsWith(withDecimals(starts[i]))) << rows[i].toStdString();
        };
        expectRows("Points", {"25|"});
        expectRows("Stations and offsets", {"1230.000|Right|" + offset + "|-0.050|"});
        expectRows("Points and stations", {"1230.000|Right|" + offset, "|||25|"});
        expectRows("Slope stakes", {"1230.000|Right|Fill|2.00:1|2.000|", "1230.000|Right|Fill|2.00:1|2.000|"});
        expectRows("Points, as differences", {"25|PIN 6\"|0.000|"});
    }
    testing::AssertionResult run() { return program.run() << "\nLast read: " << lastRead.toStdString(); }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    InstrumentTools &tools = bench.subjects.get<InstrumentTools>();
    std::unique_ptr<FakeInstrument> fake;
    const QString page = "Stake Main", settings = "Road: Main";
    QString lastRead;
    QMap<QString, QStringList> sheets;
    int sheetsAsked = 0;
};

TEST_F(RoadStakes, ARoadKeepsItsElevationAndTakesNoScale)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        const bool isPlain = trial == ProjectKind::Plain;
        const double shift = isPlain ? 0 : 2'000'000;
        program.newProject(isPlain ? "Yard" : "Ranch", trial);
        load(referenceRoad(R"(<StaEquation staInternal="1200" staAhead="2000"/>)", {1000 + shift, 5000, 44}, !isPlain));
        useFakeReceiver();
        program.addPoint("1", {900 + shift, 5200, 30});
        program.addPoint("2", {1200 + shift, 5200, 30});
        program.addPoint("3", {1000 + shift, 5400, 30});
        const QString surface = surfacesOf(bench)->sets().front().surfaces.front()->name();
        surfacesOf(bench)->toggle(surface);

        hand.menu("Stake out", "Road").at("Roads").row("Main").tap("Open").at(settings).tap("Stake");
        choose("1230", "5").tap("Stake").at("Station").see("This station does not exist").tap("Continue").at(page);
        Finger(program).fill("Station", "2030");
        hand.enter("Vertical offset", "0.1").enter("Total offset", "6").press(Qt::Key_Tab);
        fieldHas("Extra or hub offset", "1.000").picture("roadstake").tap("View").choose("Zoom in");
        hand.tap("View").choose("map").at({}).picture("roadstake-map").tap("Back").at(page);
        hand.enter("Extra or hub offset", "0").enter("Design elevation", "48.5575").press(Qt::Key_Tab);
        fieldHas("Vertical offset", "-0.100").tap("Stake");
        walk({rightEdge.x + shift + 2, rightEdge.y - 100, rightEdge.z});
        reads("North 100.000 | West 2.000 | Cut 0.100").tap("Info").at("Info").picture("road-info");
        hand.tap("Done").at({}).tap("Stop");

        hand.at(page).tap("Station +").tap("To the left");
        fieldHas("Station", isPlain ? "2+040.000" : "20+40.000");
        fieldHas("Offset, right +", "3.500");
        choose("2030", "4").enter("Extra or hub offset", "2").tap("Stake");
        reads("Cut 0.100").tap("Stop").at(page).enter("Extra or hub offset", "0");
        choose("2030", "8").see("Beyond the section").tap("Road");
        hand.at(settings).select("Elevations", "Profile only").tap("Save").at(page);
        fieldHas("Station", isPlain ? "2+030.000" : "20+30.000");
        fieldHas("Offset, right +", "8.000")
            .enter("Offset, right +", "5")
            .enter("Vertical offset", "0.1")
            .picture("roadstake-profile")
            .tap("Stake");
        reads("Fill 0.230").tap("Stop");
        hand.at(page).tap("Road").at(settings).select("Elevations", "Surface").tap("Save").at(page).tap("Done").at({});
        hand.then([this] { OpenRoadSettings(bench, "Main"); }).at(settings).tap("Stake").at(page);
        fieldHas("Station", isPlain ? "1+000.000" : "10+00.000").tap("Done").at({});
        ASSERT_TRUE(run());

        // Surfaces are switched off when a project is opened.
        program.reopenProject();
        useFakeReceiver();
        hand.menu("Stake out", "Road").at("Roads").row("Main").tap("Open").at(settings).tap("Stake");
        choose("2030", "5");
        fieldHas("Design elevation", "30.000").picture("roadstake-surface");
        hand.tap("Stake");
        walk({rightEdge.x + shift, rightEdge.y, 31});
        reads("0.000 | Cut 1.000").tap("Measure").at("Staked station").tap("Store").at(page);
        fieldHas("Design elevation", "30.000"); // the stake is no part of the surface to which it was set
        choose("1140", "-3.5").see("plan only");
        fieldHas("Design elevation", "").picture("roadstake-plan").tap("Stake");
        walk({997.1709 + shift, 5139.1649, 48});
        reads("0.000 | No design height").tap("Stop").at(page).enter("Station", "1230").tap("Done");
        hand.menu("Stake out", "Road").at(page); // a station equation has removed the former station
        fieldHas("Station", isPlain ? "1+140.000" : "11+40.000").tap("Done");
        ASSERT_TRUE(run());
    }
}

TEST_F(RoadStakes, StoredSectionsAreStakedAtTheirOwnValues)
{
    program.newProject("Yard");
    useFakeReceiver();
    QFile file(QFileInfo(__FILE__).path() + "/../../src/document/tests/data/hillroad.xml");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    load(file.readAll());
    AlignmentQM &road = *roadsOf(bench)->find("Axis");
    ASSERT_FALSE(roadsOf(bench)->choose(road, {.source = ElevationSource::CrossSections, .sectionSurface = "EG"}));
    hand.at({}).then([this] { StakeAlignment(bench, "Axis"); }).at("Stake Axis");
    fieldHas("Design elevation", "410.827").tap("Station +").tap("To the right");
    fieldHas("Design elevation", "409.929").enter("Offset, right +", "-5").press(Qt::Key_Tab).see("plan only");
    hand.select("Station", "2+070.500").enter("Offset, right +", "6.25").picture("roadstake-sections").tap("Stake");
    const PntXYZ place = *road.PointAtStation(2070.5, 6.25);
    walk({place.x, place.y, 410});
    const auto moveSection = [&](double from, double to) { // no other section is used while this one is elsewhere
        for (CrossSectQM *each : road.crossSects()->CrossSectList())
            if (each->getSta() == from)
                each->setSta(to);
        emit bench.project.designChanged();
    };
    reads("0.000 | Cut 0.351").then([&] { moveSection(1420.5, 1425.5); });
    reads("Cut or fill").then([&] { moveSection(1425.5, 1420.5); });
    reads("0.000 | Cut 0.351").tap("Stop").at("Stake Axis");
    fieldHas("Design elevation", "409.649").tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, ARoadOfPisAloneIsNotStaked)
{
    program.newProject("Yard");
    load(R"(<LandXML version="1.2"><Units><Metric linearUnit="meter"/></Units><Alignments>
<Alignment name="Main" staStart="0" length="500"/></Alignments></LandXML>)");
    hand.at({}).then([this] { StakeAlignment(bench, "Main"); }).at("Cannot stake this road").tap("Continue");
    hand.at("Roads").tap("Open").at(settings).see("only has PIs").tap("Cancel").at("Roads").tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, ADeletedPointOfTheCentreLineShiftsNoStation)
{
    program.newProject("Ranch", ProjectKind::Awkward);
    const std::pair<const char *, PntXYZ> corners[]
        = {{"1", {1000, 5000}}, {"2", {1000, 5100}}, {"3", {1100, 5100}}, {"4", {1100, 5200}}, {"5", {1200, 5200}}};
    for (const auto &[name, place] : corners)
        program.addPoint(name, place);
    load(R"(<LandXML version="1.2"><Units><Imperial linearUnit="USSurveyFoot"/></Units><Alignments>
<Alignment name="Main" staStart="0" length="400"><CoordGeom><Line length="100"><Start pntRef="1"/><End pntRef="2"/></Line>
<Chain>2 3 4</Chain><Line><Start pntRef="4"/><End pntRef="5"/></Line></CoordGeom></Alignment></Alignments></LandXML>)");
    for (const auto &[name, place] : {corners[2], corners[4]}) {
        bench.points.DeletePoint(name, false);
        hand.at({}).then([this] { StakeAlignment(bench, "Main"); }).at("Cannot stake this road");
        hand.see(QString("point %1,").arg(name)).tap("Continue").at("Roads").tap("Done");
        ASSERT_TRUE(run());
        program.addPoint(name, place);
    }

    // The file has the length of this line, so the stations behind it stay right.
    bench.points.DeletePoint("1", false);
    program.reopenProject();
    useFakeReceiver();
    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("50", "0").see("without geometry");
    choose("250", "0").tap("Stake");
    walk({1098, 5149});
    reads("North 1.000 | East 2.000 | No design height").tap("Stop").at(page).tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, ARoadThatIsEditedMeanwhileIsStakedAsItIsNow)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        const double east = trial == ProjectKind::Plain ? 1000 : 2'001'000;
        program.newProject(trial == ProjectKind::Plain ? "Yard" : "Ranch", trial);
        program.addPoint("1", {east, 5000, 10});
        program.addPoint("2", {east, 5100, 12});
        load(QByteArray(R"(<LandXML version="1.2"><Units>)")
            + (trial == ProjectKind::Plain ? R"(<Metric linearUnit="meter"/>)"
                                           : R"(<Imperial linearUnit="USSurveyFoot"/>)")
            + R"(</Units><Alignments><Alignment name="Main" staStart="0" length="100"><CoordGeom><Line><Start pntRef="1"/>
<End pntRef="2"/></Line></CoordGeom><Profile name="P"><ProfAlign name="P"><PVI>0 10</PVI><PVI>100 20</PVI></ProfAlign>
</Profile></Alignment></Alignments></LandXML>)");
        useFakeReceiver();
        hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
        choose("50", "2").tap("Stake");
        walk({east + 1, 5049, 16});
        reads("North 1.000 | East 1.000 | Cut 1.000").then([this, east] {
            Pnt moved(PntXYZ{east + 60, 5080, 12});
            moved.name = "2";
            EXPECT_FALSE(bench.points.AddOrReplacePoint(
                {.record = moved, .origin = PointOrigin::correction(), .replace = true}));
        });
        walk({east + 30.6, 5037.8, 16});
        reads("North 1.000 | East 1.000 | Cut 1.000").picture("roadstake-followed").then([this] {
            const auto line = bench.model.scene().find(bench.model.WorkareaKey(), {"sketch", "stakeline"});
            const auto drawn = bench.model.scene().extents(line);
            EXPECT_NEAR(drawn.high.x - drawn.low.x, 60, 0.001) << "the map still marks the old line";
        });
        hand.then([this] { OpenRoadSettings(bench, "Main"); }).at(settings).tap("Profile").choose("Edit");
        hand.at("Profile: P").then([this] { bench.frame.pages().top()->findChild<QTableView *>()->selectRow(1); });
        hand.tap("Edit").at("PVI").enter("Elevation", "22").tap("Use");
        hand.at("Profile: P").tap("Save").at(settings).tap("Save");
        reads("North 1.000 | East 1.000 | On grade 0.000").then([this] { bench.points.DeletePoint("2", false); });
        reads("Cut or fill").then([this, east] { program.addPoint("2", {east, 5100, 12}); });
        walk({east + 1, 5049, 16});
        reads("North 1.000 | East 1.000 | On grade 0.000").tap("Stop").at(page).tap("Done");
        ASSERT_TRUE(run());
    }
}

TEST_F(RoadStakes, EntriesCountInWhicheverOrderTheyAreTyped)
{
    program.newProject("Yard");
    load(referenceRoad());
    useFakeReceiver();
    // Written into the fields directly, because a window without the focus does not notice that a field is left.
    const auto write = [this](const char *label, const char *text) {
        for (QLineEdit *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
            if (field->accessibleName() == label) {
                field->selectAll();
                QTest::keyClicks(field, text);
            }
    };
    hand.at({}).then([this] { StakeAlignment(bench, "Main"); }).at(page).then([&] {
        write("Station interval", "15");
        write("Offset, right +", "-3.5");
        write("Station", "1140");
    });
    hand.tap("Stake");
    walk({997.1709, 5139.1649, 47.93});
    reads("North 1.000 | East 0.000 | On grade 0.000").tap("Stop").at(page).tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, ASlopeIsStakedAsTheRoadIsNow)
{
    program.newProject("Yard");
    load(referenceRoad());
    useFakeReceiver();
    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("1230", "5").tap("Slope");
    for (const double out :
        {0.5, 1.0, 1.5, 2.0, 2.5, 3.0, 3.5, 4.0}) // on level ground, the slope of 2:1 ends 2 m lower
        walk({rightEdge.x + out / 4 * (catchPoint.x - rightEdge.x),
            rightEdge.y + out / 4 * (catchPoint.y - rightEdge.y), catchPoint.z});
    reads("North 0.000 | East 0.000 | On grade 0.000");

    // After this change, the vertical curve is 0.061 higher at 1230, and the slope ends twice as far out.
    hand.then([this] { OpenRoadSettings(bench, "Main"); }).at(settings).tap("Profile").choose("Edit");
    hand.at("Profile: Grade").then([this] { bench.frame.pages().top()->findChild<QTableView *>()->selectRow(0); });
    hand.tap("Edit").at("PVI").enter("Elevation", "45").tap("Use").at("Profile: Grade").tap("Save");
    hand.at(settings).tap("Save");
    reads("South 0.053 | East 0.110 | Fill 0.061");
    // The edge is now 1 m further out and 0.04 lower, so the slope ends 0.92 m further out.
    hand.then([this] { OpenRoadSettings(bench, "Main"); }).at(settings).tap("Template").choose("Edit");
    hand.at("Template: Street").tap("Right").row("1.500m").tap("Edit").at("Zone").enter("Width", "2.5").tap("Use");
    hand.at("Template: Street").tap("Save").at(settings).tap("Save");
    reads("South 0.453 | East 0.939 | Fill 0.521");
    const auto start = [this](const char *station) -> SurveyorHand & {
        hand.at({}).then([this] { OpenRoadSettings(bench, "Main"); }).at(settings).enter("Start station", station);
        return hand.tap("Save").at({});
    };
    start("2000").until("no design there", [this] { return ToolBar::of<CStakeBar>(bench).controller().isGone(); });
    start("1000");
    reads("South 0.453 | East 0.939 | Fill 0.521").tap("Stop").at(page).tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, TheSecondRoadOfANameGetsANumber)
{
    program.newProject("Yard");
    load(referenceRoad());
    load(referenceRoad({}, {1500, 5000, 10}).replace("<Alignments>", R"(<Alignments name="B">)"));
    program.reopenProject();
    bench.map.FitWorld();
    hand.at({}).tapMap({1500, 5050}).at("Road: Main-2").tap("Stake").at("Stake Main-2");
    fieldHas("Design elevation", "10.000").tap("Done");
    ASSERT_TRUE(run());
}

TEST_F(RoadStakes, ARoadCannotBeDeletedBehindItsOpenPage)
{
    program.newProject("Yard");
    bring("site", referenceRoad()).at("Map layers").tap("Done").at({});
    hand.then([this] { StakeAlignment(bench, "Main"); }).at(page).tap("View").choose("Show on the map").at({});
    hand.tap("More buttons").tap("Map layers").at("Map layers").tap("Delete").see("Go back");
    hand.tap("Continue").at("Map layers").tap("Done").at({}).tap("Back").at(page).tap("Station +");
    fieldHas("Station", "1+010.000").tap("Done");
    ASSERT_TRUE(run());
    EXPECT_TRUE(roadsOf(bench)->find("Main"));
}

TEST_F(RoadStakes, ASheetThatCannotBeOpenedSaysSo)
{
    program.newProject("Yard");
    hand.at({}).then([this] {
        CCSVViewerDlg viewer;
        viewer.SetFile(program.projectFolder("Yard") + "/gone.csv");
        EXPECT_EQ(viewer.DoModal(), CXGDialog::Cancel);
    });
    hand.at("File not opened").see("gone.csv").tap("Continue");
    ASSERT_TRUE(run());
}

struct MeasuredRoadStakes : RoadStakes, testing::WithParamInterface<ProjectKind> {
    const bool isInFeet = GetParam() != ProjectKind::Plain;
    const double metresPerUnit = isInFeet ? 1200.0 / 3937 : 1;
    const PntXYZ stationInMetres{1000 * metresPerUnit, 5200 * metresPerUnit, 48 * metresPerUnit};

    SurveyorHand &reads(QString words)
    {
        const std::pair<const char *, const char *> inches[]
            = {{"0.000", "0'0\""}, {"0.050", "0'0 5/8\""}, {"0.870", "0'10 7/16\""}, {"1.801", "1'9 5/8\""}};
        for (const auto &[decimal, inch] : inches) {
            if (GetParam() == ProjectKind::Bearings)
                words.replace(decimal, inch);
        }
        return RoadStakes::reads(words);
    }
};

INSTANTIATE_TEST_SUITE_P(
    , MeasuredRoadStakes, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

TEST_P(MeasuredRoadStakes, ATotalStationFillsTheCutSheets)
{
    StandardStation station(program);
    station.measureExactly();
    station.origin = stationInMetres;
    program.newProject("Yard", GetParam());
    load(referenceRoad({}, {1000, 5000, 44}, isInFeet));
    program.addPoint("25", {1010, 5210, 48}, "PIN 6\"");
    station.connect();
    station.setUp();
    bench.settings->staking.roboticMode = false;
    const auto measureAt = [&](const PntXYZ &place) {
        // A turn that is still in progress would take the telescope off the prism again.
        const auto isIdle = [&] { return tools.instruments().canMeasure() && !station.station().isBusy(); };
        hand.at({}).until("the bar", isIdle).then([&station, place] { station.aimAt(place); }).tap("Measure");
    };

    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("1230", "5").tap("Stake").at("Turn to point").tap("Continue");
    measureAt({rightEdge.x, rightEdge.y, rightEdge.z + 0.05});
    reads("0.000 | Cut 0.050").tap("Section").picture("roadstake-section").tap("Store");
    hand.at("Staked station").tap("Store");
    hand.at(page).enter("Extra or hub offset", "2").tap("Slope");
    measureAt(catchPoint);
    reads("On grade 0.000")
        .tap("Section")
        .picture("roadstake-slope")
        .tap("Store")
        .at("Slope stake")
        .tap("Results only");
    hand.at("Hub").tap("Stake hub").at("Turn to HUB").tap("Continue");
    const PntXYZ hub = *roadsOf(bench)->find("Main")->PointAtStation(1230, 11);
    measureAt({hub.x, hub.y, catchPoint.z});
    reads("0.000 | On grade 0.000").tap("Store").at("Slope stake").tap("Results only").at(page).then([this] {
        EXPECT_EQ(bench.frame.pages().top()->extraButton()->role(), CBtn::Primary) << "Slope, as before";
    });
    hand.tap("Done");
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); }).at("Stake points").tap("Stake");
    hand.at("Turn to 25").tap("Continue");
    measureAt({1010, 5210, 48});
    reads("0.000 | On grade 0.000").tap("Store").at("Staked point").tap("Results only").at({});
    expectSheets("5.000");
}

TEST_P(MeasuredRoadStakes, AStationThatIsCorrectedTakesItsStakesAlongInTheCutSheets)
{
    StandardStation station(program);
    station.measureExactly();
    station.origin = stationInMetres;
    program.newProject("Yard", GetParam());
    load(referenceRoad({}, {1000, 5000, 44}, isInFeet));
    station.connect();
    station.setUp();
    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("1230", "5").tap("Slope");
    const auto isIdle = [&] { return tools.instruments().canMeasure() && !station.station().isBusy(); };
    hand.at({}).until("the bar", isIdle).then([&station] { station.aimAt(catchPoint); }).tap("Measure");
    reads("On grade 0.000").tap("Store").at("Slope stake").tap("Change").at("New point").enter("Name", "PEG");
    hand.tap("Store").at(page).tap("Done");
    ASSERT_TRUE(run());

    QStringList lines;
    ASSERT_FALSE(readRawLines(bench.points.raw(), lines));
    const qsizetype line = lines.indexOf(QRegularExpression("^SP,PN1,.*"));
    QStringList record = lines.value(line).split(",E ");
    const double east = record.value(1).section(u',', 0, 0).toDouble() + 0.5;
    record[1] = QString::number(east, 'f', 4) + ',' + record[1].section(u',', 1);
    ASSERT_FALSE(bench.project.correct({.changed = {{line, record.join(",E ")}}}));
    const Pnt peg = bench.points.pointRecord("PEG").value_or(Pnt());
    EXPECT_NEAR(peg.x, catchPoint.x + 0.5, 0.001);

    const QString path = bench.project.place().file(".csv");
    ASSERT_FALSE(WriteStakeReport(bench.points, StakeReportType::Slopes, bench.units, path));
    QFile sheet(path);
    ASSERT_TRUE(sheet.open(QIODevice::ReadOnly));
    const QStringList cells = QString::fromUtf8(sheet.readAll().trimmed().split('\n').last()).split(',');
    ASSERT_EQ(cells.size(), 15);
    const AlignmentGeometry &road = roadsOf(bench)->find("Main")->geometry();
    const auto here = road.StationOffsetOfPoint(peg, false, {}), edge = road.StationOffsetOfPoint(rightEdge, false, {});
    ASSERT_TRUE(here && edge);
    EXPECT_NEAR(cells[8].toDouble(), here->station - 1230, 0.002);
    EXPECT_NEAR(cells[9].toDouble(), here->offset - edge->offset, 0.002);
    EXPECT_NEAR(cells[11].toDouble(), here->offset, 0.002);
}

TEST_P(MeasuredRoadStakes, TypedShotsFillTheCutSheets)
{
    StandardStation station(program);
    station.measureExactly();
    station.origin = stationInMetres;
    program.newProject("Yard", GetParam());
    load(referenceRoad({}, {1000, 5000, 44}, isInFeet));
    program.addPoint("25", {1010, 5210, 48}, "PIN 6\"");
    tools.setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    station.setTargetHeight(2);
    station.setUp();
    const auto typeShotAt = [&](const PntXYZ &place) {
        const Shot shot = *sightTo(place, 2 / metresPerUnit, bench.job);
        const auto angle = [](double degrees) {
            if (GetParam() == ProjectKind::Awkward)
                return QString::number(degrees / 0.9, 'f', 6);
            const qint64 hundredths = std::llround(degrees * 360'000);
            return QString::asprintf(
                "%lld.%02lld%04lld", hundredths / 360'000, hundredths / 6000 % 60, hundredths % 6000);
        };
        hand.at({}).tap("Measure").at("Manual shot").enter("Circle reading", angle(shot.horizontal));
        hand.enter("Zenith angle", angle(shot.zenith)).enter("Slope distance", QString::number(shot.slope, 'f', 5));
        hand.tap("Use");
    };

    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("1230", "5").tap("Stake").at("Turn to point").tap("Continue");
    typeShotAt({rightEdge.x, rightEdge.y, rightEdge.z + 0.05});
    reads("0.000 | Cut 0.050").tap("Store").at("Staked station").tap("Results only");
    hand.at(page).enter("Extra or hub offset", "2").tap("Slope");
    typeShotAt(catchPoint);
    reads("On grade 0.000").tap("Store").at("Slope stake").tap("Results only");
    hand.at("Hub").tap("Stake hub").at("Turn to HUB").tap("Continue");
    const PntXYZ hub = *roadsOf(bench)->find("Main")->PointAtStation(1230, 11);
    typeShotAt({hub.x, hub.y, catchPoint.z});
    reads("0.000 | On grade 0.000").tap("Store").at("Slope stake").tap("Results only").at(page).tap("Done");
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); }).at("Stake points").tap("Stake");
    hand.at("Turn to 25").tap("Continue");
    typeShotAt({1010, 5210, 48});
    reads("0.000 | On grade 0.000").tap("Store").at("Staked point").tap("Results only").at({});
    expectSheets("5.000");
}

// The road is placed so that the pole stands on the catch point.
TEST_P(MeasuredRoadStakes, AReceiverFillsTheCutSheets)
{
    const GnssRover rover(program, {.rate = 20, .noiseFactor = 0});
    program.newProject("Yard", GetParam());
    rover.useSystem();
    rover.connectByTaps();
    ASSERT_TRUE(run());
    const PntXYZ pole = tools.instruments().current().live()->place;
    load(referenceRoad(
        {}, {pole.x - catchPoint.x + 1000, pole.y - catchPoint.y + 5000, pole.z - catchPoint.z + 44}, isInFeet));
    program.addPoint("25", pole, "PIN 6\"");
    const auto record = [this](const QString &words, const QString &result) -> SurveyorHand & {
        return reads(words).tap("Measure").at("Measure").tap("Accept").at(result).tap("Results only");
    };

    hand.at({}).then([this] { StakeAlignment(bench, "Main"); });
    choose("1230", "9").enter("Vertical offset", "-2.05").tap("Stake");
    record("0.000 | Cut, ell. height 0.050", "Staked station");
    choose("1230", "5").enter("Vertical offset", "0").enter("Extra or hub offset", "2").tap("Slope");
    record("0.000 | On grade, ell. height 0.000", "Slope stake").at("Hub").tap("Stake hub");
    record("South 0.870 | East 1.801 | On grade, ell. height 0.000", "Slope stake").at(page).tap("Done");
    hand.at({}).then([this] { bench.pointContext.run(text::DatabaseStake, {"25"}); }).at("Stake points").tap("Stake");
    record("0.000 | On grade, ell. height 0.000", "Staked point").at({});
    expectSheets("9.000");
}

} // namespace
