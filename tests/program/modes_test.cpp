// The shots that a measuring mode holds must survive a lost connection, a look at the settings, an attempt to leave,
// and a power cut.
#include "mapview/ndcview.h"
#include "setupfixture.h"
#include "shell/livesettings.h"
#include "shell/ui/subjects/projecttools.h"

#include <QDirIterator>

#include <csignal>
#include <sys/resource.h>

namespace {

struct HeldShots : SetupFixture {
    void shot(const PntXYZ &metres, int face = 1)
    {
        hand.at({}).until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(metres), face); }).tap("Measure");
    }
    void dropTheLine()
    {
        hand.at({}).then([this] { station.sim.pullLine(); });
        hand.until("the loss", [this] { return !station.station().IsConnected(); });
    }
    void connectAgain()
    {
        hand.then([this] {
            station.sim.plugIn();
            station.sim.restart();
            EXPECT_TRUE(station.station().GetProfile().Devices.setAddress(1, station.sim.name()));
            station.station().profiles().StoreWorkingProfile();
        });
        hand.tap("Connect").at("Instrument").tap("Connect").at("Level").tap("Done").at({});
    }
    /// Prevents all files from growing beyond the size of the raw data file, as on a full disk. With false, there is
    /// room again.
    void fillDisk(bool isFull = true)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit limit{};
        getrlimit(RLIMIT_FSIZE, &limit);
        limit.rlim_cur = isFull ? rlim_t(QFileInfo(bench.project.rawFile().fileName()).size()) : limit.rlim_max;
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    QJsonObject held() { return instruments().unsavedWork(); }
    QFileInfo keptFile() const { return QFileInfo(bench.project.MakeProjectPath("_measuring.json")); }
    /// Simulates a power cut: opens the project again with the held shots as they are saved now.
    void cutThePower(const QString &project = "Yard")
    {
        QFile file(keptFile().filePath());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly)) << "nothing was written down";
        const QByteArray written = file.readAll();
        file.close();
        program.openProject(project);
        EXPECT_FALSE(file.exists()) << "the shots were given up with the project";
        EXPECT_TRUE(held().isEmpty());
        bench.project.OnCloseDocument();
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(written) == written.size());
        file.close();
        hand.then([=, this] {
            QTimer::singleShot(0, &bench.frame, [=, this] { OpenProject(bench, program.projectFolder(project)); });
        });
    }
};

/// A mode that can hold shots.
struct Holder {
    const char *name;
    std::vector<const char *> before; // taps on its first pages, each written as "page: button"
    const char *ask; // button of its page that leads to the map; nullptr for a bar
    int shots;
    const char *held; // the held shots, as the question names them
    const char *wayOut = "Done";
};

const Holder holders[] = {
    {"Multiple sets", {"Multiple sets: Use it"}, "Observe", 1, "60"},
    {"Resection", {}, nullptr, 1, "1 shot"},
    {"Angle offset", {}, "Prism", 1, "1 shot"},
    {"Remote height", {}, "Prism", 1, "1 shot"},
    {"Corner of two lines", {}, "Measure", 2, "2 shots"},
    {"Line and sight", {}, "Measure", 2, "2 shots"},
    {"Set up from a corner", {"Set up from a corner: Set up"}, "Observe", 1, "1 shot", "Cancel"},
    {"Reference line", {}, "First point", 1, "1 shot", "Cancel"},
};

struct EachHolder : HeldShots, testing::WithParamInterface<Holder> {
    const Holder &row = GetParam();
    const QString name = row.name;

    void measure()
    {
        chooseMode(name);
        for (const QString tap : row.before)
            hand.at(tap.section(": ", 0, 0)).tap(tap.section(": ", 1));
        if (row.ask)
            hand.at(name);
        if (name == "Multiple sets")
            hand.enter("New target", "60").tap("Add");
        if (name == "Set up from a corner" || name == "Resection")
            hand.enter("Instrument height", "1.5 m");
        if (name == "Resection")
            hand.enter("Known point", "2");
        const PntXYZ places[] = {backsightMark, {1020, 2030, 101}};
        for (int number = 0; number < row.shots; ++number) {
            if (row.ask)
                hand.at(name).tap(row.ask);
            shot(places[number]);
        }
        if (row.ask && name != "Set up from a corner") // this mode continues by itself
            hand.at(name).tap(row.ask);
        hand.at({}).until("the shot", [this] { return !held().isEmpty() && !instruments().current().isMeasuring(); });
    }
    /// Returns whether the Menu button is visible. Two modes hide the bar that has it.
    bool hasMenu() const { return row.ask && name != "Reference line"; }
    SurveyorHand &stay() { return hand.at(name).see(QString("Not stored yet: %1.").arg(row.held)).tap("Stay"); }
};

void PrintTo(const Holder &row, std::ostream *out) { *out << row.name; }

INSTANTIATE_TEST_SUITE_P(, EachHolder, testing::ValuesIn(holders),
    [](const auto &row) { return QString(row.param.name).remove(' ').toStdString(); });

TEST_P(EachHolder, KeepsItsShotsUntilTheSurveyorGivesThemUp)
{
    begin("Yard");
    station.setUp();
    measure();
    ASSERT_TRUE(program.run());
    const MeasureMode mode = instruments().mode();
    const QJsonObject measured = held();
    ASSERT_FALSE(measured.isEmpty());
    const auto expectHeld = [&](const char *after) {
        hand.then([=, this] {
            EXPECT_EQ(instruments().mode(), mode) << after;
            EXPECT_EQ(held(), measured) << after;
        });
    };

    dropTheLine();
    expectHeld("the drop");
    connectAgain();
    expectHeld("reconnecting");
    if (hasMenu())
        hand.menu("Settings", "Instrument").at("Instrument").tap("Done").at("Menu").tap("Map").at({});
    else
        hand.then([this] { station.tools().instruments().ChooseInstrument(); })
            .at("Instrument")
            .press(Qt::Key_Return)
            .at({});
    expectHeld("a look at the settings");
    if (hasMenu())
        hand.tap("Menu").at("Menu").tap("Set up and measure").at("Set up and measure").tap("View only");
    else
        hand.then([this] { instruments().OnModeCommand(MeasureMode::ShowOnly); });
    stay().at({});
    expectHeld("another mode");
    hand.then([this] { QTimer::singleShot(0, &bench.frame, &QWidget::close); });
    stay().at({});
    expectHeld("closing the window");
    if (hasMenu()) {
        hand.tap("Menu").at("Menu").tap("Exit").at("*").tap("Exit").at(name);
        stay().at("Menu").tap("Map").at({});
        expectHeld("leaving the project");
    }
    ASSERT_TRUE(program.run());

    cutThePower();
    hand.at("Project files").tap("Start work");
    row.ask ? hand.at(name) : hand.at({});
    expectHeld("the power cut");

    hand.tap(row.wayOut).at(name).see(row.held).picture("held").tap("End").at("*");
    hand.until("the end", [this] { return held().isEmpty(); });
    ASSERT_TRUE(program.run());
    hand.at({}).until("the file to go", [this] { return !keptFile().exists(); });
    ASSERT_TRUE(program.run());
}

TEST_F(HeldShots, TapedDistancesOutlastAPowerCutToo)
{
    begin("Yard");
    const QString page = "Trilateration";
    chooseMode(page).at(page).enter("Point A", "1").enter("Point B", "2").tap("Add").at("Point to be taped");
    hand.enter("Name", "T").tap("Use").at(page).tap("From A").at("Distance from A").type("40 m").tap("Use").at(page);
    hand.tap("Done").at(page).tap("Leave").at({});
    hand.then([this] { QTimer::singleShot(0, &bench.frame, &QWidget::close); });
    hand.at(page).see("Not stored yet: T.").tap("Stay").at({});
    ASSERT_TRUE(program.run());
    const QJsonObject taped = held();
    cutThePower();
    hand.at("Project files").tap("Start work").at(page).then([&] { EXPECT_EQ(held(), taped); });
    hand.tap("From B")
        .at("Distance from B")
        .type("40 m")
        .tap("Use")
        .at(page)
        .tap("Accept")
        .at("New point")
        .tap("Store");
    hand.at(page).tap("Done").at({}).until("the file to go", [this] { return !keptFile().exists(); });
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(bench.points.PointExists("T"));
}

TEST_F(HeldShots, AFullDiskLeavesTheNewSetupToBeMeasuredAgain)
{
    begin("Yard");
    station.setUp();
    measureBacksight();
    hand.then([this] { fillDisk(); })
        .tap("Accept")
        .at("Raw data file")
        .tap("Continue")
        .at("Set-up")
        .then([this] { fillDisk(false); })
        .tap("Continue")
        .at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(instruments().mode(), MeasureMode::Backsight);
    EXPECT_FALSE(station.manager().IsInstrumentOriented()) << "its circle has been turned";
    hand.tap("Measure").at("Backsight summary").tap("Accept");
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", standardShot}});
}

TEST_F(HeldShots, SetsAreStoredWhileTheLineIsDown)
{
    begin("Yard");
    station.setUp();
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets");
    hand.enter("New target", "60").tap("Add").tap("Observe");
    shot(standardShot);
    hand.at("Multiple sets").tap("Observe");
    dropTheLine();
    hand.tap("Multiple sets")
        .at("Multiple sets")
        .tap("List of targets")
        .at("Multiple sets")
        .tap("Review")
        .at("Observations")
        .tap("Accept");
    hand.at("New point").tap("Store").at("Multiple sets").tap("Done").at({});
    ASSERT_TRUE(program.run());
    expectAfterReplay({{"60", standardShot}});
}

TEST_F(HeldShots, StakingFollowsThePoleAgainAfterABreak)
{
    begin("Yard");
    station.setUp();
    program.addPoint("25", {1052, 1986, 99.5});
    bench.settings->staking.roboticMode = true;
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "25").tap("Stake").at({});
    hand.until("tracking", [this] { return station.station().state().isTracking; });
    dropTheLine();
    connectAgain();
    hand.until("tracking again", [this] { return station.station().state().isTracking; });
    hand.then([this] { EXPECT_EQ(instruments().mode(), MeasureMode::StakeOut); });
    ASSERT_TRUE(program.run());
}

// The shots are still valid, but the instrument may have been packed up since.
TEST_F(HeldShots, SetsFromASetupThatIsDroppedAreStoredAndNotContinued)
{
    begin("Yard");
    station.setUp();
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets");
    hand.enter("New target", "60").tap("Add").tap("Observe");
    shot(standardShot);
    hand.at("Multiple sets").tap("Observe").at({});
    ASSERT_TRUE(program.run());
    cutThePower();
    hand.at("Project files")
        .tap("Start work")
        .at("Multiple sets")
        .then([this] { station.manager().ClearOrientation(); })
        .row("60");
    hand.tap("Observe").at({}).then([this] { EXPECT_FALSE(instruments().canMeasure()); });
    hand.tap("Multiple sets").at("Multiple sets").tap("List of targets").at("Multiple sets");
    hand.row("60").tap("Review").at("Observations").tap("Accept").at("New point").tap("Store");
    hand.at("Multiple sets").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
    expectAfterReplay({{"60", standardShot}});
}

TEST_F(HeldShots, AnotherInstrumentIsSetUpAnewWhereItDoesNotStandThere)
{
    begin("Yard");
    station.tools().Disconnect();
    station.tools().instruments().setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    station.setUp();
    hand.then([this] { station.tools().instruments().ChooseInstrument(); });
    hand.at("Instrument").tap("Total station").tap("Connect").at("Level").tap("Done").at("Set-up");
    hand.tap("Set up again").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
    EXPECT_EQ(bench.map.GetTitle(), "Set up the instrument: tap Mode");
}

TEST_F(HeldShots, TheMapSaysWhyMeasureIsOff)
{
    begin("Yard");
    const auto title = [this] { return bench.map.GetTitle(); };
    ASSERT_TRUE(program.run());
    EXPECT_EQ(title(), "Set up the instrument: tap Mode");
    hand.at({}).picture("hint");
    ASSERT_TRUE(program.run());
    station.setUp();
    EXPECT_EQ(title(), "");
    dropTheLine();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(title(), "The total station is not connected: tap Connect");
}

TEST_F(HeldShots, ModesWithoutAnInstrumentAskForNone)
{
    program.newProject("Yard");
    hand.tap("Menu")
        .at("Menu")
        .tap("Set up and measure")
        .at("Set up and measure")
        .picture("modes-none")
        .tap("Trilateration");
    hand.at("Trilateration").tap("Done").at({});
    hand.tap("Menu").at("Menu").tap("Set up and measure").at("Set up and measure").tap("Choose an instrument");
    hand.at("Instrument")
        .tap("Manual shots")
        .tap("Connect")
        .at("Set up and measure")
        .tap("Set up")
        .at("Set up")
        .tap("Cancel");
    ASSERT_TRUE(program.run());
}

// A power cut leaves the files as they are at that moment.
struct PowerCut : HeldShots {
    QString folder() const { return bench.folders.projects + "/cut/Yard"; }
    void cut()
    {
        hand.then([this] {
            const QString from = program.projectFolder("Yard");
            QDir(folder()).removeRecursively();
            QDirIterator files(from, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
            while (files.hasNext()) {
                const QString path = files.next(), copy = folder() + path.mid(from.size());
                EXPECT_TRUE(QDir().mkpath(QFileInfo(copy).path()) && QFile::copy(path, copy));
            }
        });
    }
    SurveyorHand &startAgain()
    {
        hand.then([this] {
            QTimer::singleShot(0, &bench.frame, [this] {
                if (OpenProject(bench, folder()))
                    emit bench.frame.projectOpened(false);
            });
        });
        return hand.at("Project files").tap("Start work");
    }
};

TEST_F(PowerCut, LeavesWhatTwoModesHold)
{
    begin("Yard");
    station.setUp();
    const QString page = "Trilateration";
    chooseMode(page).at(page).enter("Point A", "1").enter("Point B", "2").tap("Add").at("Point to be taped");
    hand.enter("Name", "T").tap("Use").at(page).tap("From A").at("Distance from A").type("40 m").tap("Use").at(page);
    hand.tap("Done").at(page).tap("Leave").at({});
    chooseMode("Resection").enter("Instrument height", "1.5 m").enter("Known point", "2");
    shot(backsightMark);
    hand.until("the shot", [this] { return held().size() == 2; });
    cut();
    ASSERT_TRUE(program.run());
    const QJsonObject before = held();
    startAgain().at("Set-up").see("last set up on point 1").tap("Set up again");
    hand.at(page).tap("Done").at(page).tap("Leave").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(held(), before);
}

TEST_F(PowerCut, ASetupThatNobodyIsAskedAboutEnds)
{
    begin("Yard");
    station.setUp();
    cut();
    hand.at({}).then([this] { bench.settings->program.showUseLastSetup = false; });
    startAgain().at({}).then([] {});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
}

struct CutLine : PowerCut, testing::WithParamInterface<const char *> { };
INSTANTIATE_TEST_SUITE_P(, CutLine, testing::Values("Line and distances", "Line and sight"),
    [](const auto &row) { return QString(row.param).remove(' ').toStdString(); });

// The instrument has been packed up. The last shot and the typed lengths are still there, and count from where the
// instrument stood.
TEST_P(CutLine, GivesTheSamePointOnceTheSetupIsDropped)
{
    begin("Yard");
    station.setUp();
    station.measureExactly();
    const QString page = GetParam();
    const bool hasLengths = page == "Line and distances";
    const auto measure = [&] {
        hand.at(page);
        for (const PntXYZ &place : {backsightMark, PntXYZ{1020, 2030, 101}, PntXYZ{1028, 2033, 101}}) {
            if (hasLengths && place.x == 1028)
                break;
            hand.at(page).tap("Measure");
            shot(place);
        }
        hand.at(page);
        if (hasLengths)
            hand.enter("From point 1, horizontal", "3 m").enter("From the line", "2 m");
    };
    const auto store = [&](const char *name) {
        hand.at(page).tap("Accept").at("New point").enter("Name", name).tap("Store").at(page);
    };
    chooseMode(page);
    if (hasLengths)
        hand.at(page).tap("Behind");
    measure();
    store("A");
    if (hasLengths)
        hand.tap("Behind");
    measure();
    cut();
    hand.tap("Done").at(page).tap("End").at({});
    ASSERT_TRUE(program.run());
    startAgain().at("Set-up").tap("Set up again").at(page);
    store("B");
    hand.tap("Done").at({});
    ASSERT_TRUE(program.run());
    const Pnt a = bench.points.pointRecord("A").value_or(Pnt()), b = bench.points.pointRecord("B").value_or(Pnt());
    EXPECT_TRUE(a.IsDefined());
    EXPECT_LT(std::hypot(a.x - b.x, a.y - b.y, a.z - b.z), 0.0005) << a.x << ' ' << a.y << ", " << b.x << ' ' << b.y;
}

TEST_F(PowerCut, LeavesAnOldSetupInDoubt)
{
    begin("Yard");
    station.setUp();
    chooseMode("Set up").at("Set up").enter("Station point", "2").enter("Instrument height", "1.6 m");
    hand.tap("Point").enter("Backsight point", "1").tap("Accept").at({});
    hand.then([this] { station.aimAt(standardShot); }).tap("Measure").at("Backsight summary");
    cut();
    hand.tap("Cancel").at({});
    ASSERT_TRUE(program.run());
    startAgain().at("Set-up").see("last set up on point 1, oriented to 45°00").tap("Set up again").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
}

TEST_F(PowerCut, LeavesAnInstrumentThatWasToBeCarriedInDoubt)
{
    begin("Yard");
    station.setUp();
    const QString page = "Move the instrument";
    chooseMode(page).at(page).tap("Continue");
    shot(standardShot);
    hand.at("New point").tap("Store").at(page).see("Carry");
    cut();
    hand.tap("Cancel").at({});
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(instruments().canMeasure());
    startAgain().at("Set-up").see("last set up on point 1").tap("Set up again").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
}

TEST_F(PowerCut, LeavesASetupInDoubtWhoseEndIsNotInTheRecords)
{
    begin("Yard");
    station.setUp();
    const QString page = "Move the instrument";
    chooseMode(page).at(page).tap("Continue");
    shot(standardShot);
    hand.at("New point").tap("Store").at(page).see("Carry").then([this] { fillDisk(); }).tap("Continue");
    hand.at("Raw data file").then([this] { fillDisk(false); }).tap("Continue").at(page).see("Level");
    cut();
    hand.tap("Cancel").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
    startAgain().at("Set-up").see("last set up on point 1").tap("Set up again").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
}

TEST_F(PowerCut, LeavesASetupInDoubtWhoseTurnedCircleIsNotInTheRecords)
{
    begin("Yard");
    station.setUp();
    bench.settings->staking.roboticMode = false;
    program.addPoint("25", {1052, 1986, 99.5});
    const QString page = "Turn to 25";
    hand.menu("Stake out", "Points").at("Stake points").enter("Point", "25").tap("Stake").at(page).tap("Circle to 0");
    hand.at(page).then([this] { fillDisk(); }).tap("Circle to 0");
    hand.at("Raw data file").then([this] { fillDisk(false); }).tap("Continue").at(page).tap("Continue");
    hand.at("Menu").tap("Map").at({});
    cut();
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
    startAgain().at("Set-up").see("last set up on point 1").tap("Set up again").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
}

TEST_F(HeldShots, ACarriedInstrumentHasLeftItsStation)
{
    begin("Yard");
    station.setUp();
    const QString page = "Move the instrument";
    chooseMode(page).at(page).tap("Continue");
    shot(standardShot);
    hand.at("New point").tap("Store").at(page).see("Carry").tap("Continue").at(page).see("Level").tap("Cancel").at({});
    ASSERT_TRUE(program.run());
    EXPECT_FALSE(instruments().canMeasure());
}

// While the backsight of a new set-up is awaited, the former set-up no longer applies.
struct NewSetup : HeldShots {
    void await()
    {
        begin("Yard");
        station.setUp();
        chooseMode("Set up").at("Set up").enter("Station point", "2").enter("Instrument height", "1.6 m");
        hand.tap("Point").enter("Backsight point", "1").tap("Accept").at({});
    }
    SurveyorHand &choose(const QString &mode)
    {
        return hand.at({}).tap("Menu").at("Menu").tap("Set up and measure").at("Set up and measure").tap(mode);
    }
};

TEST_F(NewSetup, SetsDoNotRestOnTheOneBefore)
{
    await();
    choose("Multiple sets").at("Multiple sets").tap("Accept").at("Multiple sets").tap("Done").at({});
    ASSERT_TRUE(program.run());
}

TEST_F(NewSetup, NothingIsMeasuredFromTheOneBefore)
{
    await();
    for (const char *mode : {"Point scanning", "Angle offset"})
        choose(mode).at("No set-up").tap("Continue").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(instruments().mode(), MeasureMode::Backsight);
}

} // namespace
