#include "controlfixture.h"
#include "foundation/files/wholefile.h"
#include "shell/ui/subjects/projecttools.h"

TEST_F(ControlFixture, InsertedHeightsLiftOnlyTheLaterPoints)
{
    begin("Heights");
    station.setUp();
    storeStandardShot("10");
    storeStandardShot("11");
    hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
    hand.menu("Survey", "Add a comment").at("Add a comment").type("Wind").press(Qt::Key_Return);
    hand.at("Menu").tap("Map").at({}).menu("Survey", "Raw data file").at("Raw data file");
    selectRecord("SS,OP1,FP11");
    hand.picture("raw").tap("Map").picture("raw-map").tap("Records").tap("Heights");
    hand.at("Raw data file")
        .type("LS,HIx")
        .tap("Apply")
        .see("cannot be read")
        .tap("Continue")
        .enter("Record", "LS,HI1.800,HR2.000");
    hand.picture("raw-edit").tap("Apply").see("backup").tap("Change").tap("Note at end").then([this] {
        bench.project.rawFile().WriteLine("meanwhile"); // like anything that is stored while the page is open
    });
    hand.enter("Record", "Rain").tap("Apply").see("backup").tap("Change").tap("Done");
    hand.at("Menu").tap("Map");
    storeStandardShot("12");
    ASSERT_TRUE(run());
    EXPECT_THAT(records(), HasSubstr("--Wind"));
    EXPECT_THAT(records(), testing::ContainsRegex("--meanwhile\r?\n--Rain"));
    const PntXYZ lifted{standardShot.x, standardShot.y, standardShot.z + 0.3};
    expectAfterReplay({{"10", standardShot}, {"11", lifted}, {"12", lifted}});
}

TEST_F(ControlFixture, TheHeightOfAMeasuredPointIsCorrectedWhereItIsShown)
{
    for (const ProjectKind trial : {ProjectKind::Plain}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        station.setUp();
        for (const char *name : {"10", "11", "12", "13"})
            storeStandardShot(name);
        const auto openPoint = [this](const char *name) -> SurveyorHand & {
            hand.menu("Data", "Points").at("Points").row(name).tap("Edit").at("Edit point").picture("measured-point");
            return hand.tap("Target height " + worded(2)).at("Target height");
        };
        const auto finish = [this] { hand.at("Edit point").tap("Cancel").at("Points").tap("Done").backToMap(); };
        openPoint("11").enter("Target height", "high").tap("Correct").at("*").press(Qt::Key_Return);
        hand.at("Target height").enter("Target height", "2.45 m").picture("height").tap("Correct");
        hand.at("Edit point").tap("Target height " + worded(2.45)).at("Target height").enter("Target height", "2 m");
        hand.tap("Correct");
        finish();
        hand.menu("Data", "Points").at("Points").tap("Several").row("12").row("13").tap("Height");
        hand.at("Target height").enter("Target height", "1.9 m").tap("Correct");
        hand.at("Points").tap("Done").backToMap();
        openPoint("10").enter("Distances too short by", "30").tap("Correct");
        finish();
        storeStandardShot("14");
        ASSERT_TRUE(run());
        const auto lifted = [](double by) { return PntXYZ{standardShot.x, standardShot.y, standardShot.z + by}; };
        expectAfterReplay({{"11", standardShot}, {"12", lifted(0.1)}, {"13", lifted(0.1)}, {"14", standardShot}});
        const Pnt from = bench.points.pointRecord("1").value(), longer = bench.points.pointRecord("10").value(),
                  before = bench.points.pointRecord("11").value();
        EXPECT_NEAR(dist(from, longer) - dist(from, before), length(0.03), length(0.001));
    }
}

TEST_F(ControlFixture, AListThatCorrectsTheStationTakesItsShotsAlong)
{
    begin("Office");
    station.setUp();
    storeStandardShot("10");
    ASSERT_TRUE(run());
    const QString list = bench.project.place().folder + "control.csv";
    ASSERT_FALSE(writeWholeFile(list, "1,2000,1000,100.5\n"));
    hand.at({}).menu("Import and export", "Import points").at("Import points").tap("Choose a file");
    hand.then([&] { program.chooseFile(list); }).tap("Open").at("Import points");
    hand.tap("Replace points of the same name")
        .tap("Import")
        .see("Points with new coordinates: 1 by 0.500")
        .see("Point 10 has moved")
        .tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(run());
    expectAfterReplay({{"1", {1000, 2000, 100.5}}, {"10", {standardShot.x, standardShot.y, standardShot.z + 0.5}}});
}

TEST_F(ControlFixture, AStationThatIsCorrectedInPlanLeavesTheElevationsFromBeforeItsBenchmark)
{
    begin("Benchmark");
    program.addPoint("BM", {1050, 2000, 100});
    station.setUp();
    storeStandardShot("10");
    chooseMode("Benchmark").then([this] { station.aimAt({1050, 2000, 99}); }).tap("Measure");
    hand.at("Benchmark").tap("Point").enter("Benchmark point", "BM").tap("Store").at("New elevation").tap("Change");
    storeStandardShot("11");
    ASSERT_TRUE(run());
    for (const auto &[name, by] : {std::pair{"BM", PntXYZ{0, 0, 0.5}}, {"1", PntXYZ{3, 0, 0}}}) {
        Pnt right = bench.points.pointRecord(name).value();
        right.x += by.x;
        right.z += by.z;
        ASSERT_FALSE(bench.project.correctPlaces({right}));
    }
    const auto &[east, north, elevation] = standardShot;
    expectAfterReplay(
        {{"1", {1003, 2000, 101.5}}, {"10", {east + 3, north, elevation}}, {"11", {east + 3, north, elevation + 1.5}}});
}

// The elevation is brought to another station by a point beside the road.
TEST_F(ControlFixture, AStationFollowsABenchmarkThatWasMeasuredItself)
{
    begin("Turning point");
    station.setUp();
    storeStandardShot("10");
    ASSERT_TRUE(run());
    SetupRecord setup{.orientation = COrientate(&bench.points), .isByAzimuth = true};
    setup.orientation.SetOccupiedPoint("2");
    setup.orientation.backsightShot = {0, 90};
    ASSERT_TRUE(station.manager().CommitSetup(setup));
    chooseMode("Benchmark").then([this] { station.sight(0, 90, 40); }).tap("Measure");
    hand.at("Benchmark").tap("Point").enter("Benchmark point", "10").tap("Store").at("New elevation").tap("Change");
    hand.menu("Data", "Points").at("Points").row("10").tap("Edit").at("Edit point").tap("Target height " + worded(2));
    hand.at("Target height").tap("Instrument height " + worded(1.5)).at("Instrument height");
    hand.enter("Instrument height", "1.6 m").tap("Correct").at("Edit point").tap("Cancel");
    hand.at("Points").tap("Done").backToMap();
    ASSERT_TRUE(run());
    expectAfterReplay(
        {{"10", {standardShot.x, standardShot.y, 99.6}}, {"2", {backsightMark.x, backsightMark.y, 101.6}}});
}

TEST_F(ControlFixture, AListThatCorrectsAMeasuredStationTakesItsShotsAlong)
{
    for (const QByteArray &behindTheEnd : {"", "9,1300,xx,1\n50,2000,1000,8\n"}) {
        begin(behindTheEnd.isEmpty() ? "Whole" : "Ended");
        occupyFreeStation("50");
        storeStandardShot("10");
        ASSERT_TRUE(run());
        const Pnt station = bench.points.pointRecord("50").value(), shot = bench.points.pointRecord("10").value();
        const QString list = bench.project.place().folder + "control.csv";
        ASSERT_FALSE(writeWholeFile(list, "50,2000,1000,7\n50,2000,1000,100.5\n" + behindTheEnd));
        hand.at({}).menu("Import and export", "Import points").at("Import points").tap("Choose a file");
        hand.then([&] { program.chooseFile(list); }).tap("Open").at("Import points");
        hand.tap("Replace points of the same name").tap("Import");
        if (!behindTheEnd.isEmpty())
            hand.at("Line left out").tap("Import lines above").at("Import points");
        hand.see("new coordinates: 50 by").see("Point 10 has moved").tap("Continue").backToMap();
        ASSERT_TRUE(run());
        EXPECT_EQ(bench.points.FindPoint("50")->getRole(), EnumSurveyRoleType::userEnteredPoint);
        const double lift = 100.5 - station.z;
        expectAfterReplay({{"50", {1000, 2000, 100.5}}, {"10", {shot.x, shot.y, shot.z + lift}}});
    }
}

TEST_F(ControlFixture, AListThatMovesOnlyTheFirstStationKeepsTheSecondWithItsShots)
{
    for (const double elevation : {100.0, 100.5}) {
        begin(elevation == 100 ? "In plan" : "In space");
        leg("1", {}, "11", 180, 100);
        leg("11", "1", "12", 270, 200);
        const QString list = bench.project.place().folder + "control.csv";
        ASSERT_FALSE(writeWholeFile(list, "1,1999,1000," + QByteArray::number(elevation) + "\n11,2100,1000,100\n"));
        hand.at({}).menu("Import and export", "Import points").at("Import points").tap("Choose a file");
        hand.then([&] { program.chooseFile(list); }).tap("Open").at("Import points");
        hand.tap("Replace points of the same name").tap("Import").see("new coordinates: 1 by 1.000").tap("Continue");
        hand.backToMap();
        ASSERT_TRUE(run());
        expectAfterReplay({{"1", {1000, 1999, elevation}}, {"11", {1000, 2100, 100}}, {"12", {1200, 2100, 100}}});
    }
}

TEST_F(ControlFixture, AFreeStationMovesWithItsInstrumentHeightAndIsNamed)
{
    begin("Free");
    occupyFreeStation("50");
    storeStandardShot("10");
    storeStandardShot("11");
    hand.menu("Data", "Points").at("Points").row("10").tap("Edit").at("Edit point").tap("Target height " + worded(2));
    hand.at("Target height").tap("Instrument height " + worded(1.5)).at("Instrument height");
    hand.enter("Instrument height", "1.6 m").tap("Correct").at("Edit point").tap("Cancel");
    hand.at("Points").tap("Done").backToMap();
    ASSERT_TRUE(run());
    expectAfterReplay({{"50", {1000, 2000, 99.9}}, {"10", standardShot}, {"11", standardShot}});
}

TEST_F(ControlFixture, TheHeightsOfASetUpAreCorrectedEachForItself)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        measureBacksight();
        hand.tap("Accept");
        storeStandardShot("10");
        storeStandardShot("11");
        hand.menu("Data", "Points").at("Points").row("10").tap("Edit").at("Edit point");
        hand.tap("Target height " + worded(2)).at("Target height").tap("Instrument height " + worded(1.5));
        hand.at("Instrument height").picture("height-instrument").enter("Instrument height", "1.6 m").tap("Correct");
        hand.at("Edit point").tap("Cancel").at("Points").tap("Done").backToMap();
        hand.at({}).then([this] { EXPECT_TRUE(station.manager().IsInstrumentOriented()); });
        storeStandardShot("12");
        ASSERT_TRUE(run());
        const PntXYZ lifted{standardShot.x, standardShot.y, standardShot.z + 0.1};
        expectAfterReplay({{"10", lifted}, {"11", lifted}, {"12", lifted}});
        const QString table = bench.project.place().file(".dbf"), name = bench.project.place().name;
        bench.project.OnCloseDocument();
        ASSERT_TRUE(QFile::remove(table));
        hand.then([this, name] { OpenProject(bench, program.projectFolder(name)); });
        hand.at("Project files").tap("Start work").at("*").see("is missing").press(Qt::Key_Return);
        hand.until("the points", [this] { return bench.points.PointExists("12"); });
        hand.then([this] { bench.frame.pages().cancelAll(); });
        ASSERT_TRUE(program.run());
        for (const char *point : {"10", "11", "12"})
            expectAt(point, lifted);
    }
}

TEST_F(ControlFixture, AWrongStationAndItsInstrumentHeightAreCorrectedInOneRecordEach)
{
    for (const ProjectKind trial : {ProjectKind::Plain, ProjectKind::Awkward}) {
        begin(trial == ProjectKind::Plain ? "Plain" : "Awkward", trial);
        program.addPoint("3", station.inProject({1003, 2001, 99}));
        measureBacksight(2);
        hand.tap("Accept");
        storeStandardShot("10");
        shoot(standardShot, 2);
        hand.enter("Name", "11").enter("Target height", "1.8 m").tap("Store"); // records the heights again
        hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
        const auto correct = [this](const char *start, const QString &wrong, const QString &right) {
            selectRecord(start);
            hand.tap("Edit").then([=, this] {
                for (auto *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
                    if (field->isVisible())
                        field->setText(field->text().replace(wrong, right));
            });
            hand.tap("Apply").see("backup").picture("raw-repeats").tap("Change");
        };
        const auto elevation = [this](double metres) {
            return "EL" + QString::number(station.inProject({0, 0, metres}).z, 'f', 4);
        };
        hand.menu("Survey", "Raw data file").at("Raw data file");
        correct("SP,PN3", elevation(99), elevation(98.5));
        correct("BK,OP1", "OP1", "OP3"); // point 3 has its new elevation in the file, but not yet in the project
        const QString height = QString::number(length(1.5), 'f', trial == ProjectKind::Plain ? 3 : 4);
        correct("LS,HI", "HI" + height, QString("HI%1").arg(length(1.6), 0, 'f', 4));
        hand.tap("Recompute");
        correct("SP,PN3", elevation(98.5), elevation(98));
        hand.tap("Recompute").tap("Done").at("Menu").tap("Map");
        storeStandardShot("12"); // still from the same set-up
        ASSERT_TRUE(run());

        // The same sights, rotated to the azimuth at which the true station sees the backsight.
        const double turn = std::atan2(backsightMark.x - 1003, backsightMark.y - 2001) - M_PI / 4;
        const double east = standardShot.x - 1000, north = standardShot.y - 2000;
        const PntXYZ right{1003 + east * std::cos(turn) + north * std::sin(turn),
            2001 + north * std::cos(turn) - east * std::sin(turn), standardShot.z - 2 + 0.1};
        expectAfterReplay({{"10", right}, {"11", {right.x, right.y, right.z + 0.2}}, {"12", right}});
        station.setTargetHeight(2);
        station.sim.change([](StationWorld &world) { world.circleZero = 45; });
    }
}

TEST_F(ControlFixture, AMarkThatIsTypedAnewNamesWhatWasMeasuredWithIt)
{
    begin("Retyped");
    measureBacksight();
    hand.tap("Accept");
    storeStandardShot("60");
    occupyFreeStation("70");
    storeStandardShot("71");
    const struct {
        const char *field, *value, *left;
    } rows[] = {{"Elevation", "105", "not moved: 70, 71."}, {"Easting", "1030", "not moved: 60, 70, 71."}};
    for (const auto &[field, value, left] : rows) {
        hand.menu("Data", "Points")
            .at("Points")
            .tap("New")
            .at("New point")
            .enter("Name", "2")
            .enter("Northing", "2035.3553")
            .enter("Easting", "1035.3553");
        hand.enter("Elevation", "105").enter(field, value).tap("Store").at("*").tap("Replace").see(left);
        hand.at("New point").tap("Done").at("Points").tap("Done").backToMap();
    }
    ASSERT_TRUE(program.run());
}

TEST_F(ControlFixture, WhoLeavesTheRecordsGoesOnWithTheRightPoints)
{
    begin("Later");
    occupyFreeStation("50");
    hand.menu("Survey", "Raw data file").at("Raw data file");
    selectRecord("SP,PN3");
    hand.tap("Edit").enter("Record", "SP,PN3,N 1930.0000,E 1080.1000,EL103.0000,--").tap("Apply").tap("Change");
    hand.tap("Done").at("Menu").tap("Map").at({});
    hand.until("the set-up", [this] { return instruments().canMeasure(); });
    ASSERT_TRUE(run());
    EXPECT_NEAR(bench.points.pointRecord("3")->x, 1080.1, 1e-6);
}

TEST_F(ControlFixture, ACorrectionSaysThatAnAdjustedPointStaysUntilTheAdjustmentIsTakenBack)
{
    begin("Held", ProjectKind::Awkward);
    leg("1", {}, "11", 180, 100);
    RawRecords adjustment = bench.points.raw().records();
    adjustment.WriteAddPoint(bench.points.pointRecord("11").value());
    ASSERT_FALSE(bench.project.Adjust(adjustment));
    hand.menu("Survey", "Raw data file").at("Raw data file");
    selectRecord("TR,OP1,FP11");
    hand.tap("Heights").at("Raw data file");
    hand.enter("Record", QString("LS,HI0,HR%1").arg(length(0.5))).tap("Apply");
    hand.see("backup").tap("Change").tap("Recompute").see("Not moved").press(Qt::Key_Return);
    hand.at("Raw data file").then([this] { expectAt("11", {1000, 2100, 100}, 0.0002); });
    selectRecord("AP,PN11");
    hand.tap("Edit").enter("Record", "--AP,PN11").tap("Apply").see("backup").tap("Change").tap("Recompute");
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1000, 2100, 99.5}}}, 0.0002);
}

TEST_F(ControlFixture, SetsGoOnWithTheCorrectedInstrumentHeight)
{
    begin("Yard");
    station.setUp();
    storeStandardShot("10");
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets").enter("New target", "60");
    hand.tap("Add").tap("Observe").at({}).menu("Data", "Points").at("Points").row("10").tap("Edit").at("Edit point");
    hand.tap("Target height " + worded(2)).at("Target height").tap("Instrument height " + worded(1.5));
    hand.at("Instrument height").enter("Instrument height", "1.6 m").tap("Correct");
    hand.at("Edit point").tap("Cancel").at("Points").tap("Done").backToMap();
    measure(standardShot);
    hand.at("Multiple sets").tap("Review").at("Observations").tap("Accept").at("New point").tap("Store");
    hand.at("Multiple sets").tap("Done");
    ASSERT_TRUE(run());
    const PntXYZ lifted{standardShot.x, standardShot.y, standardShot.z + 0.1};
    expectAfterReplay({{"10", lifted}, {"60", lifted}});
}

/// Closes a traverse of two legs on a control point 3 cm further east.
struct AdjustedTraverse : ControlFixture {
    AdjustedTraverse()
    {
        begin("Control");
        program.addPoint("9", {1200.03, 2100, 100});
        leg("1", {}, "11", 180, 100);
        leg("11", "1", "12", 270, 200);
        adjust();
        EXPECT_TRUE(run());
        expectAt("11", {1000.01, 2100, 100}, 0.0002);
        expectAt("12", {1200.03, 2100, 100}, 0.0002);
    }
    void adjust()
    {
        hand.menu("Survey", "Traverse").at("Traverse").select("Closes on", "Foresight point");
        hand.enter("Closing point", "9").tap("Report").at("Traverse closure").tap("Coordinates");
        hand.at("Adjust the traverse").tap("Adjust").at("Traverse closure").tap("Done").at("Traverse").tap("Done");
        hand.at("Menu").tap("Map").at({});
    }
    /// Types another easting for a point on its page, and reads the notice.
    void type(const QString &name, const QString &easting, const QString &notice)
    {
        hand.menu("Data", "Points").at("Points").row(name).tap("Edit").at("Edit point").enter("Easting", easting);
        hand.tap("Store").at("*").see(notice).tap("Continue").at("Points").tap("Done").backToMap();
    }
};

TEST_F(AdjustedTraverse, StaysAndIsNamedWhenItsControlIsCorrected)
{
    type("9", "1200.33", "adjusted or computed: 11, 12.");
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1000.01, 2100, 100}}, {"12", {1200.03, 2100, 100}}}, 0.0002);
    adjust();
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1000.11, 2100, 100}}, {"12", {1200.33, 2100, 100}}}, 0.0002);
    // The same by a list, for the station where the traverse begins, while another point has an old name.
    ASSERT_FALSE(bench.points.RenamePoint("11", "T1"));
    program.addPoint("11", {1010, 2010, 100});
    const QString list = bench.project.place().folder + "control.csv";
    ASSERT_FALSE(writeWholeFile(list, "1,2000,1000.3,100\n"));
    hand.at({}).menu("Import and export", "Import points").at("Import points").tap("Choose a file");
    hand.then([&] { program.chooseFile(list); }).tap("Open").at("Import points");
    hand.tap("Replace points of the same name").tap("Import").see("adjusted or computed: 12, T1.").tap("Continue");
    hand.backToMap();
    ASSERT_TRUE(run());
    expectAfterReplay({{"T1", {1000.11, 2100, 100}}, {"12", {1200.33, 2100, 100}}}, 0.0002);
}

TEST_F(AdjustedTraverse, FollowsItsControlOnceTheAdjustmentIsTakenBack)
{
    hand.menu("Survey", "Traverse").at("Traverse").tap("Report").at("Traverse closure").tap("Undo adjustment");
    hand.tap("Done").at("Traverse").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    expectAfterReplay({{"11", {1000, 2100, 100}}, {"12", {1200, 2100, 100}}}, 0.0002);
    Pnt control = bench.points.pointRecord("9").value();
    control.x += 0.3;
    ASSERT_FALSE(bench.project.correctPlaces({control}));
    EXPECT_EQ(bench.project.recomputed().stayed, QStringList());
}

TEST_F(ControlFixture, ACorrectionNamesWhatWasComputedByWayOfOthers)
{
    program.newProject("Chain", ProjectKind::Plain);
    const auto compute = [this](const PntXYZ &from, const char *name, const char *notice = "") {
        hand.menu("Calculations", "Traverse and intersect").tapMap(from).enter("Direction", "90");
        hand.enter("Distance", "10 m").tap("Store").at("New point").enter("Name", name).tap("Store");
        if (*notice)
            hand.at("*").tap("Replace").see(notice);
        hand.at({}).tap("Done").at("Menu").tap("Map").at({});
    };
    program.addPoint("D1", {1100, 1900, 100});
    compute({1100, 1900}, "D2");
    compute({1110, 1900}, "D3");
    hand.menu("Data", "Points").at("Points").row("D1").tap("Edit").at("Edit point").enter("Easting", "1101");
    hand.tap("Store").at("*").see("adjusted or computed: D2, D3.").tap("Continue").at("Points").tap("Done").backToMap();
    compute({1101, 1900}, "D2", "not moved: D3.");
    ASSERT_TRUE(run());
    expectAfterReplay({{"D2", {1111, 1900, 100}}, {"D3", {1120, 1900, 100}}}, 0.0002);
}

TEST_F(ControlFixture, APointThatIsTypedAnewNamesWhatWasMeasuredByWayOfOthers)
{
    begin("Retyped");
    leg("1", {}, "T1", 180, 100);
    leg("T1", "1", "GATE", 270, 50);
    const auto retype = [this](const char *name, const char *easting) -> SurveyorHand & {
        hand.at({}).menu("Data", "Points").at("Points").tap("New").at("New point").enter("Name", name);
        return hand.enter("Northing", "2000").enter("Easting", easting).enter("Elevation", "100").tap("Store").at("*");
    };
    retype("1", "1000.5").tap("Replace").see("not moved: GATE, T1.");
    hand.at("New point").tap("Done").at("Points").tap("Done").backToMap();
    ASSERT_TRUE(run());
    expectAfterReplay({{"T1", {1000, 2100, 100}}, {"GATE", {1050, 2100, 100}}}, 0.0002);
    // A new place of the backsight ends the set-up, and the question says so.
    measureBacksight();
    hand.tap("Accept");
    retype("2", "1035.3").see("ends the set-up, which uses point 2.").tap("Cancel");
    hand.at("New point").tap("Cancel").at("Points").tap("Done").backToMap();
    ASSERT_TRUE(run());
    EXPECT_TRUE(station.manager().IsInstrumentOriented());
}

TEST_F(ControlFixture, ADeletedPointComesBackWithItsDayAndItsPlaceInTheStakingList)
{
    begin("Back");
    program.addPoint("25", {1052, 1986, 99.5});
    program.addPoint("26", {1060, 1986, 99.5});
    for (const char *name : {"26", "25"})
        ASSERT_FALSE(bench.points.EditPoint(name, [](CgPointQM &point) {
            point.setRole(EnumSurveyRoleType::toStakeOut);
            point.setTimeStamp("2026-05-04T07:30:00");
        }));
    ASSERT_TRUE(bench.points.DeletePoint("25", false));
    hand.menu("Survey", "Raw data file").at("Raw data file");
    selectRecord("DP,PN25");
    hand.tap("Edit").enter("Record", "--DP,PN25").tap("Apply").see("backup").tap("Change").tap("Recompute");
    hand.see("25").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(run());
    const CgPointQM *back = bench.points.FindPoint("25");
    ASSERT_TRUE(back);
    EXPECT_EQ(back->getTimeStamp(), "2026-05-04T07:30:00");
    EXPECT_EQ(back->getRole(), EnumSurveyRoleType::toStakeOut);
    EXPECT_EQ(back->GetStakeOrder(), 2);
}
