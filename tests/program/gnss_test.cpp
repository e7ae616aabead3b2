#include "gnss/g2.h"
#include "gnss/ui/measure/gpsmeasuredlg.h"
#include "gnssrover.h"
#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "job/points/pointreport.h"
#include "job/replay/gnssbases.h"
#include "kit/table/table.h"
#include "points/ui/pointcontext.h"
#include "project/baserecords.h"
#include "project/projectcoordsys.h"
#include "shell/livesettings.h"
#include "support/lostmedium.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/forms/valuecard.h"
#include "units/shownunits.h"

#include <QDir>
#include <QRegularExpression>

namespace {

constexpr double usFoot = 1200.0 / 3937;
constexpr PntXYZ mark{614924.579, 5661002.867, 1308}; // from cs2cs EPSG:4979 EPSG:26911

struct Rover {
    void begin(const QString &project, ProjectKind trial = ProjectKind::Plain)
    {
        program.newProject(project, trial);
        rover.useSystem();
        rover.connectByTaps();
    }
    void measure(const std::function<void()> &inPointDialog = [] {})
    {
        hand.at({}).tap("Measure");
        hand.at("Measure").tap("Accept");
        hand.at("New point");
        inPointDialog();
        hand.tap("Store").at({}).until("the end", [this] { return !instruments().current().isMeasuring(); });
    }
    void chooseMode(const QString &now, const QString &next)
    {
        hand.at({}).tap(now).at("Set up and measure").tap(next).at({});
    }
    Instruments &instruments() { return program.bench().subjects.get<InstrumentTools>().instruments(); }
    Pnt point(const QString &name) { return program.bench().points.pointRecord(name).value_or(Pnt()); }
    QByteArray read(const QString &ending)
    {
        QFile file(program.bench().project.place().file(ending));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void expectTheSameRecomputed(const QStringList &names)
    {
        QList<Pnt> before;
        for (const QString &name : names)
            before += point(name);
        ASSERT_FALSE(program.bench().project.Replay(ReplayMode::RecomputeAll));
        for (const Pnt &known : before)
            EXPECT_TRUE(point(known.name).IsNear(known, 1e-4)) << qPrintable(known.name);
    }

    NmeaSource::Settings settings{.rate = 20};
    Program program = {};
    SurveyorHand &hand = program.hand;
    GnssRover rover{program, settings};
};

struct Units {
    ProjectKind trial;
    double metres; // length of the unit
    double scale;
    const char *east; // the direction east, as it is typed
    const char *pole; // 2 m, as they are shown
    const char *shorterPole; // 1.8 m, as they are typed
};

class GnssInUnits : public testing::TestWithParam<Units> { };

INSTANTIATE_TEST_SUITE_P(Program, GnssInUnits,
    testing::Values(Units{ProjectKind::Plain, 1, 1, "90.0000", "2.000", "1.8"},
        Units{ProjectKind::Awkward, usFoot, 0.9996, "300", "6.562", "5.9055"},
        Units{ProjectKind::Bearings, usFoot, 1, "N90E", "6'6 3/4\"", "5.9055"}),
    [](const auto &row) {
        return row.param.trial == ProjectKind::Plain  ? "Metres"
            : row.param.trial == ProjectKind::Awkward ? "Feet"
                                                      : "Inches";
    });

// The point beside the pole has a position of its own. The records keep both positions, and give the same points again.
TEST_P(GnssInUnits, StoresAPointAndAnotherByOffset)
{
    const Units &units = GetParam();
    Rover field;
    field.begin("Harbour", units.trial);
    field.hand.picture("gnss-map");
    field.measure([&] { field.hand.picture("gnss-point"); });
    field.chooseMode("Point", "Offset point");
    field.hand.tap("Measure").at("Measure").tap("Offset");
    field.hand.at("Offset").enter("Azimuth to the point", units.east).enter("Horizontal distance", "1000");
    field.hand.enter("Height difference", "-1.5").tap("Accept");
    field.hand.at("New point").tap("Store").at({}).until("stored", [&] { return field.point("2").IsDefined(); });
    ASSERT_TRUE(field.program.run());

    const Pnt occupied = field.point("1"), beside = field.point("2");
    EXPECT_NEAR(occupied.x * units.metres, mark.x, 0.03);
    EXPECT_NEAR(occupied.y * units.metres, mark.y, 0.03);
    EXPECT_NEAR(occupied.z * units.metres, mark.z, 0.05);
    EXPECT_NEAR(beside.x - occupied.x, 1000 * units.scale, 0.03 / units.metres);
    EXPECT_NEAR(beside.z - occupied.z, -1.5, 0.05 / units.metres);
    const CSvPnts &points = field.program.bench().points;
    EXPECT_NEAR(points.FindPoint("1")->getLongitude(), -115.359, 1e-6);
    const double degreesAMetre = 0.000428 / 30; // from cs2cs -I, for 30 m further east
    EXPECT_NEAR(points.FindPoint("2")->getLongitude(), -115.359 + 1000 * units.metres * degreesAMetre, 3e-5);
    field.expectTheSameRecomputed({"1", "2"});
}

// If the antenna height is corrected while the point is named, it counts for this point and the next ones.
TEST_P(GnssInUnits, TakesTheAntennaHeightTypedWithThePoint)
{
    const Units &units = GetParam();
    Rover field;
    field.begin("Harbour", units.trial);
    const auto showsPole = [&] {
        const auto edits = field.program.app.frame().pages().top()->findChildren<CEditEx *>();
        return std::ranges::any_of(edits, [&](CEditEx *edit) { return edit->text() == units.pole; });
    };
    field.measure([&] {
        field.hand.until("the pole's height", showsPole).enter("Antenna height", "-2").tap("Store");
        field.hand.tap("Continue").enter("Antenna height", "3").tap("Cancel");
        field.hand.at("Measure").tap("Accept");
        field.hand.at("New point").until("the pole's height", showsPole).enter("Antenna height", units.shorterPole);
    });
    field.measure();
    ASSERT_TRUE(field.program.run());

    for (const char *name : {"1", "2"})
        EXPECT_NEAR(field.point(name).z * units.metres, mark.z + 0.2, 0.05) << name;
    EXPECT_NEAR(field.rover.gnss().Config.Profile.Antenna.AntHeight, 1.8, 1e-4);
    EXPECT_TRUE(field.read(".raw").contains("AH,DC2,MA" + QByteArray::number(1.8 / units.metres, 'f', 1)));
    field.expectTheSameRecomputed({"1", "2"});
}

// What the list says about heights depends on the records, which must not be read while the list is painted.
TEST(Gnss, TheListOfPointsFollowsWhatIsStoredMeanwhile)
{
    Rover field;
    field.begin("Harbour");
    field.measure();
    field.hand.menu("Data", "Points").at("Points").see("1 point").then([&] { field.program.addPoint("2", mark); });
    field.hand.see("2 points").tap("Done").backToMap();
    EXPECT_TRUE(field.program.run());
}

TEST_P(GnssInUnits, TheAntennaHeightOfAStoredPointIsCorrectedForThatPoint)
{
    Rover field;
    field.begin("Harbour", GetParam().trial);
    for (int point = 0; point < 3; ++point)
        field.measure();
    const CSurveyUtility &units = field.program.bench().units;
    const auto worded
        = [&](double metres) { return withSpacedUnits(units.FormatDistance(metres, false, unit::Metre)); };
    const auto correct = [&](const char *name) -> SurveyorHand & {
        field.hand.menu("Data", "Points").at("Points").row(name).tap("Edit").at("Edit point");
        field.hand.tap("Antenna height " + worded(2)).at("Antenna height").enter("Antenna height", "1.8 m");
        return field.hand.tap("Correct");
    };
    const auto leave = [&] { field.hand.at("Edit point").tap("Cancel").at("Points").tap("Done").backToMap(); };
    correct("2");
    leave();
    correct("3");
    leave();
    field.measure();
    ASSERT_TRUE(field.program.run());
    for (const auto &[name, lifted] : {std::pair{"1", 0.0}, {"2", 0.2}, {"3", 0.2}, {"4", 0.0}})
        EXPECT_NEAR(field.point(name).z * GetParam().metres, mark.z + lifted, 0.05) << name;
    field.expectTheSameRecomputed({"1", "2", "3", "4"});
}

// A new profile has no antenna height yet, and points that are two metres too high would look right.
TEST(Gnss, ShowsOnceThatTheAntennaHeightIsZero)
{
    Rover field;
    field.begin("Harbour");
    field.hand.then([&] { field.rover.gnss().Config.Profile.Antenna.AntHeight = 0; });
    // A surveyor who prepares the receiver indoors does not know the height yet.
    field.hand.tap("Antenna height").at("Antenna").tap("Done").at({});
    field.hand.tap("Measure").at("Antenna").enter("Antenna height", "1.7").tap("Cancel").at({});
    field.hand.tap("Measure").at("Antenna").tap("Done").at("Measure").tap("Accept");
    field.hand.at("New point").tap("Store").at({});
    field.hand.until("the end", [&] { return !field.instruments().current().isMeasuring(); }).picture("height-of-zero");
    field.measure();
    ASSERT_TRUE(field.program.run());
    for (const char *name : {"1", "2"})
        EXPECT_NEAR(field.point(name).z, mark.z + 2, 0.05) << name;
}

TEST(Gnss, TheLastEpochTakesNoFocusAway)
{
    Rover field;
    field.begin("Harbour");
    const auto page = [&] { return field.program.app.frame().findChild<CGPSMeasureDlg *>(); };
    const auto isComplete = [&] { return page()->okButton()->isEnabled(); };
    field.hand.tap("Measure").at("Measure").tap("Cancel").until("the last epoch", isComplete).then([&] {
        EXPECT_TRUE(field.program.app.frame().pages().top()->isAncestorOf(QApplication::focusWidget()));
    });
    field.hand.tap("Continue").then([&] { EXPECT_TRUE(page()->cancelButton()->hasFocus()); }).tap("Cancel").tap("End");
    // After the last epoch, the button that accepts the result has the focus.
    field.hand.at({}).tap("Measure").at("Measure").until("the last epoch", isComplete).then([&] {
        EXPECT_TRUE(page()->okButton()->hasFocus());
    });
    field.hand.tap("Cancel").tap("End").at({}).then([] {});
    ASSERT_TRUE(field.program.run());
}

// Otherwise a point would be stored that the surveyor has just given up.
TEST(Gnss, StoresNothingByItselfWhileTheSurveyorIsAskedWhetherToEnd)
{
    Rover field;
    Workbench &bench = field.program.bench();
    bench.settings->program.gpsAutoStats = bench.settings->program.gpsAutoStore = true;
    bench.settings.save();
    field.begin("Harbour");
    const auto isComplete
        = [&] { return field.program.app.frame().findChild<CGPSMeasureDlg *>()->okButton()->isEnabled(); };
    field.hand.tap("Measure").at("Measure").tap("Cancel").until("the last epoch", isComplete).tap("End").at({});
    field.hand.tap("Measure").until("stored", [&] { return bench.points.GetCount() > 0; }).at({}).then([] {});
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(bench.points.GetCount(), 1);
}

TEST(Gnss, RecordsALineByItselfUntilTheNamesRunOut)
{
    Rover field{.settings = {.rate = 50, .track = NmeaSource::Walking}};
    Workbench &bench = field.program.bench();
    field.rover.gnss().Config.Profile.AutoRecord.AutoRecordDistance = 0.3;
    field.begin("Kerb");
    field.hand.then([&] {
        bench.settings->program.alphaNumericIds = false;
        bench.settings->program.pointIdRangeMax = 4;
        bench.settings.save();
        bench.coding.topo().SetSelectionMode(DrawLine);
    });
    field.chooseMode("Point", "Auto-record");
    field.hand.tap("Measure").at("Point not stored").tap("Continue");
    field.hand.at({}).until("the end", [&] { return !field.rover.gnss().IsRecording(); });
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(bench.points.GetCount(), 4);
    ASSERT_EQ(bench.coding.figures().figures().size(), 1u);
    EXPECT_EQ(bench.coding.figures().figures().front()->vertices.size(), 4u);
}

TEST(Gnss, UndoTakesBackThePointThatItNamesWhileOthersAreRecorded)
{
    Rover field{.settings = {.rate = 20, .track = NmeaSource::Walking}};
    const CSvPnts &points = field.program.bench().points;
    field.rover.gnss().Config.Profile.AutoRecord.AutoRecordDistance = 0.3;
    field.begin("Kerb");
    field.chooseMode("Point", "Auto-record");
    int count = 0;
    field.hand.tap("Measure").until("a point", [&] { return points.GetCount() > 0; });
    field.hand.menu("Survey", "Undo").at("Undo").then([&] { count = points.GetCount(); });
    field.hand.until("another", [&] { return points.GetCount() > count; }).then([&] {
        field.rover.setCorrectionAge(90);
    });
    field.hand.until("the end", [&] { return field.rover.gnss().GetSolutionStatus() == SOLUTION_AGED; });
    field.hand.then([&] { count = points.GetCount(); }).tap("Delete").at("Undo").then([&] {
        EXPECT_EQ(points.GetCount(), count) << "the question was about another point";
    });
    field.hand.tap("Delete").at(SurveyorHand::anyPage);
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(points.GetCount(), count - 1);
    EXPECT_FALSE(points.PointExists(QString::number(count)));
}

TEST(Gnss, ShowsWhereACorrectedBaseHasPutIt)
{
    Rover field{.settings = {.rate = 20, .noiseFactor = 0}};
    QString elevation;
    field.begin("Yard");
    field.hand.at({}).then([&] {
        const Instrument &rover = field.instruments().current();
        const Reading before = *rover.live();
        BaseRecords bases(field.program.bench().project);
        EXPECT_FALSE(
            bases.record({.mark = receivedBasePosition(before.gnss->record), .antennaHeight = 0, .measuredHeight = 0}));
        std::vector<RecordedBase> all;
        EXPECT_FALSE(bases.bases(all));
        RecordedBase higher = all.at(0);
        higher.mark.height += 1;
        EXPECT_FALSE(bases.record(higher));
        EXPECT_NEAR(rover.live()->place.z, before.place.z + 1, 0.001);
        elevation = shownLength(rover.live()->place.z, field.program.bench().units).number;
    });
    field.hand.tap("Measure").at("Measure").until("what will be stored", [&] {
        const auto *card = field.program.app.frame().pages().top()->findChild<ValueCard *>();
        return card && card->rows().value(2).value == elevation;
    });
    field.hand.tap("Accept").at("New point").tap("Store").at({}).then([&] {
        EXPECT_EQ(shownLength(field.point("1").z, field.program.bench().units).number, elevation);
    });
    EXPECT_TRUE(field.program.run());
}

TEST(Gnss, RecordsNothingByItselfWhileCorrectionsAreOld)
{
    Rover field{.settings = {.rate = 20, .track = NmeaSource::Walking}};
    const CSvPnts &points = field.program.bench().points;
    const G2 &gnss = field.rover.gnss();
    field.begin("Kerb");
    field.chooseMode("Point", "Auto-record");
    field.hand.then([&] { field.rover.setCorrectionAge(90); });
    field.hand.until("old corrections", [&] { return gnss.GetSolutionStatus() == SOLUTION_AGED; });
    QString told;
    field.hand.then([&] { QObject::connect(&gnss, &G2::recordingHeld, [&](const QString &why) { told = why; }); });
    field.hand.tap("Measure").until("the reason", [&] { return !told.isEmpty(); }).then([&] {
        EXPECT_EQ(points.GetCount(), 0);
        field.rover.setCorrectionAge(1);
    });
    field.hand.until("a point", [&] { return points.GetCount() == 1; });
    ASSERT_TRUE(field.program.run());
}

TEST(Gnss, APointWaitsUntilTheMemoryCardIsBack)
{
    Rover field{.settings = {.rate = 20}};
    const CSvPnts &points = field.program.bench().points;
    SurveyorHand &hand = field.hand;
    field.begin("Kerb");
    field.measure();
    const QString card = field.program.projectFolder("Kerb");
    const auto takeOut = [&] {
        invalidateOpenFiles(card);
        ASSERT_TRUE(QDir().rename(card, card + "-out"));
    };
    const auto putBack = [&] { ASSERT_TRUE(QDir().rename(card + "-out", card)); };
    hand.then(takeOut).tap("Measure").at("Measure").tap("Accept").at("New point").tap("Store").see("cannot be reached");
    hand.tap("Continue").at("New point").then(putBack).tap("Store").at({});
    hand.until("the point", [&] { return points.GetCount() == 2; });
    field.chooseMode("Point", "Auto-record");
    hand.then(takeOut).tap("Measure").at("Point not stored").see("cannot be reached").tap("Continue").at({});
    hand.until("the end", [&] { return !field.rover.gnss().IsRecording(); });
    hand.then(putBack).tap("Measure").until("the point", [&] { return points.GetCount() == 3; });
    ASSERT_TRUE(field.program.run());
    field.program.reopenProject();
    EXPECT_EQ(points.GetCount(), 3);
    field.expectTheSameRecomputed({"1", "2", "3"});
}

// The records are the same, so only the table shows the change.
TEST(Gnss, AProjectWhoseTableWasChangedElsewhereIsOpenedAgain)
{
    Rover field{.settings = {.rate = 20}};
    SurveyorHand &hand = field.hand;
    field.begin("Kerb");
    field.measure();
    const QString card = field.program.projectFolder("Kerb");
    const auto correctElsewhere = [&] {
        invalidateOpenFiles(card);
        ASSERT_TRUE(QDir().rename(card, card + "-out"));
        Table table;
        ASSERT_EQ(table.open(card + "-out/Kerb.dbf"), TableError::None);
        auto record = table.read(1);
        ASSERT_TRUE(record && record->setText(table.field("DESC"), "KERB"));
        ASSERT_EQ(table.update(1, *record), TableError::None);
        table.close();
        ASSERT_TRUE(QDir().rename(card + "-out", card));
    };
    const auto openAgain = [&]() -> SurveyorHand & {
        return hand.tap("Menu").at("Menu").tap("Projects").at("Projects").row("Kerb").tap("Open");
    };
    openAgain().see("already open").tap("Continue").at("Projects").tap("Done").at("Menu").tap("Map");
    hand.at({}).then(correctElsewhere).tap("Measure").at("Measure").tap("Accept").at("New point").tap("Store");
    hand.see("Open the project again").tap("Continue").at("New point").tap("Cancel").at("Measure").tap("Cancel");
    hand.tap("End").at({});
    openAgain().at("Project files").tap("Start work").at("Menu").tap("Map");
    field.measure();
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(field.point("1").code, "KERB");
    EXPECT_TRUE(field.point("2").IsDefined());
}

// ---- One project after another

/// Returns the project's files without what differs each time: times, and the receiver's noise.
QMap<QString, QString> filesOf(const ProjectPlace &place, const QString &home)
{
    QMap<QString, QString> files;
    for (const QFileInfo &entry : QDir(place.folder).entryInfoList(QDir::Files)) {
        QFile file(entry.filePath());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        QString text = QString::fromLatin1(file.readAll()).replace(home, "HOME").replace(QChar(0), ' ');
        static const QRegularExpression moment(R"(\d\d:\d\d:\d\d|EP,TM[\d:.]+)");
        files[entry.fileName()] = text.remove(moment);
    }
    return files;
}

const NmeaSource::Settings steady{.rate = 20, .noiseFactor = 0};

void workInProjectA(Rover &field)
{
    Workbench &bench = field.program.bench();
    field.begin("A", ProjectKind::Awkward);
    field.hand.then([&] {
        bench.coding.topo().SetPointId("700");
        bench.coding.topo().SetSelectionMode(DrawLine);
        bench.pointContext.defaults = {.code = "KERB", .note = "of A", .keepsNote = true};
        bench.job.station.localization.shiftEast = 500;
        bench.job.orientation.instrumentHeight = 5.2;
    });
    field.measure();
    field.chooseMode("Point", "Offset point");
    ASSERT_TRUE(field.program.run());
}

QMap<QString, QString> workInProjectB(Rover &field)
{
    Workbench &bench = field.program.bench();
    field.program.newProject("B");
    EXPECT_FALSE(bench.coordSys.converter()) << "it would convert imported latitudes";
    EXPECT_FALSE(bench.coordSys.GetProjectPlace()) << "it would choose the datum shift";
    EXPECT_EQ(bench.job.orientation.instrumentHeight, 0);
    field.rover.useSystem();
    if (field.rover.gnss().IsConnected())
        emit bench.frame.projectOpened(true);
    else
        field.rover.connectByTaps();
    field.measure();
    field.measure();
    EXPECT_TRUE(field.program.run());
    const ProjectPlace place = bench.project.place();
    bench.project.OnCloseDocument();
    return filesOf(place, bench.folders.projects);
}

TEST(SecondProject, WritesTheSameFilesAsIfItWereTheFirst)
{
    QMap<QString, QString> first;
    {
        Rover field{.settings = steady};
        first = workInProjectB(field);
    }
    Rover field{.settings = steady};
    ASSERT_NO_FATAL_FAILURE(workInProjectA(field));
    const QMap<QString, QString> second = workInProjectB(field);
    EXPECT_TRUE(first["B.raw"].contains("GNSS Profile Tolerance RT") && first["B.raw"].contains("GS,PN2,"));
    ASSERT_EQ(first.keys(), second.keys());
    for (const QString &name : first.keys())
        EXPECT_EQ(first[name].toStdString(), second[name].toStdString()) << qPrintable(name);
}

TEST(SecondProject, WarnsOutsideItsZoneAndRecordsNothingOfTheFirst)
{
    Rover field;
    field.begin("A");
    field.chooseMode("Point", "Auto-record");
    field.hand.tap("Measure").until("recording", [&] { return field.rover.gnss().IsRecording(); });
    ASSERT_TRUE(field.program.run());

    field.program.newProject("B");
    EXPECT_FALSE(field.rover.gnss().IsRecording());
    EXPECT_EQ(field.instruments().mode(), MeasureMode::GnssTopo);
    field.rover.useSystem("UTM83-17");
    emit field.program.bench().frame.projectOpened(true);
    field.hand.until("the warning", [&] { return field.rover.gnss().IsOutsideSystem(); }).picture("outside-system");
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(field.program.bench().points.GetCount(), 0);
}

TEST(SecondProject, IsAskedForTheSystemThatWasPutOffWhenAPositionIsNeeded)
{
    Rover field;
    field.begin("A");
    ASSERT_TRUE(field.program.run());
    field.program.newProject("B");
    emit field.program.bench().frame.projectOpened(true);
    field.hand.at({}).tap("Measure").at("Coordinate system").tap("Continue").at("Find system").tap("Cancel");
    field.hand.at("Coordinate system").tap("Cancel").at({});
    field.hand.menu("Stake out", "Points").at("Coordinate system").tap("Continue").at("Find system");
    field.hand.tap("Cancel").at("Coordinate system").tap("Cancel").at("Menu").tap("Map");
    ASSERT_TRUE(field.program.run());
    field.rover.useSystem();
    field.measure();
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(field.program.bench().points.GetCount(), 1);
}

TEST(Gnss, ANewProfileBeginsAsACopyOfTheChosenOne)
{
    Rover field;
    Workbench &bench = field.program.bench();
    CGPSConfig &config = field.rover.gnss().Config;
    field.program.newProject("A");
    field.rover.useSystem();
    field.hand.at({}).then([&] { emit bench.frame.projectOpened(true); });
    field.hand.at("Instrument").tap("GNSS rover").tap("New").at("New profile").type("Second").tap("Add");
    field.hand.at("Receiver and port").tap("Done");
    field.hand.at("Instrument").tap("Connect").at({});
    field.hand.until("a fix", [&] { return field.rover.gnss().GetSolutionStatus() == SOLUTION_FIXED; });
    ASSERT_TRUE(field.program.run());
    EXPECT_EQ(config.Profile.GNSSProfile, "Second");
    EXPECT_EQ(config.Profile.Antenna.AntHeight, 2);
}

TEST(Gnss, TheDeviceOfOneProfileLeavesTheOthersAlone)
{
    Rover field;
    SurveyorHand &hand = field.hand;
    const G2 &gnss = field.rover.gnss();
    const QString first = gnss.Config.Profile.GNSSProfile;
    field.program.newProject("A");
    field.rover.useSystem();
    hand.at({}).then([&] { emit field.program.bench().frame.projectOpened(true); });
    hand.at("Instrument").tap("GNSS rover").tap("New").at("New profile").type("Second").tap("Add");
    hand.at("Receiver and port").enter("Device", "/dev/ttyUSB7").tap("Done");
    hand.at("Instrument").select("Profile", first).tap("Connect").at({});
    hand.until("a fix", [&] { return gnss.GetSolutionStatus() == SOLUTION_FIXED; });
    ASSERT_TRUE(field.program.run());
    CGPSConfig saved;
    IniStore file;
    file.config_setIniFileName(field.program.bench().settings.file());
    ASSERT_TRUE(file.config_openIniFile() && file.config_loadAllGroups());
    saved.LoadProfiles(file);
    EXPECT_EQ(saved.GetAt(saved.GetCount() - 1).Devices.address(1), "/dev/ttyUSB7");
    EXPECT_NE(gnss.DeviceOf(1), "/dev/ttyUSB7");
}

TEST(Gnss, HasTheDebugEntryOfTheSettingsAndTheMakersUtility)
{
    constexpr quint32 proMark100 = 0x200002;
    Rover field;
    SurveyorHand &hand = field.hand;
    Workbench &bench = field.program.bench();
    CGPSConfig &config = field.rover.gnss().Config;
    config.SetModel(config.Profile.GNSSModel = proMark100);
    config.StoreCurrentProfile();
    const QString utility = config.Services.ReceiverUtility = bench.folders.data + "/a utility";
    bench.settings->program.viewDebug = true;
    bench.settings.save();
    field.begin("A", ProjectKind::Plain);
    const auto task
        = [&](const QString &name) -> SurveyorHand & { return hand.at({}).tap("Tasks").at("GNSS tasks").tap(name); };
    task("Receiver utility").at("Receiver utility").see("could not be started").tap("Continue").at({}).then([&] {
        QFile script(utility);
        ASSERT_TRUE(script.open(QIODevice::WriteOnly));
        script.write("#!/bin/sh\ntouch \"$0 ran\"\nexec sleep 600\n");
        script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    });
    task("Receiver utility").at("Receiver utility").until("its start", [&] { return QFile::exists(utility + " ran"); });
    hand.tap("Cancel");
    task("GNSS profile").at("GNSS profile").tap("Modem (Debug Only)");
    hand.at("Correction link").tap("Done").at("GNSS profile").tap("Back").at({});
    ASSERT_TRUE(field.program.run());
}

} // namespace
