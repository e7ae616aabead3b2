#include "gnss/drivers/radio/radiotypes.h"
#include "gnsscrew.h"
#include "job/replay/rawreplay.h"
#include "radios/simulatedradios.h"
#include "shell/mappick.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/theme/paintstext.h"

#include <QPlainTextEdit>

namespace {

constexpr quint32 navcom = 0x20000001, zenith = 0x80010001, oem3 = 0x800002, crescent = 0x40001;

struct Rover : GnssCrew {
    explicit Rover(quint32 model) : GnssCrew(InstrumentKind::GnssRover, model) { describeAntenna(); }

    SurveyorHand &start()
    {
        connect().at("Correction link").tap("Done");
        return awaitPosition();
    }
    SurveyorHand &task(const QString &entry, const QString &title)
    {
        return hand.at({}).tap("Tasks").at("GNSS tasks").tap(entry).at(title);
    }
    SurveyorHand &linkSettings(const QString &title)
    {
        task("Correction link", "Correction link");
        return hand.tap("Settings").at(title);
    }
    /// Returns the last command that starts with `beginning`.
    QByteArray sent(const QByteArray &beginning) const
    {
        QByteArrayList commands = receiver.commands();
        commands.removeIf([&](const QByteArray &command) { return !command.startsWith(beginning); });
        return commands.value(commands.size() - 1);
    }
    template <class Widget> Widget &widget() const { return *program.app.frame().pages().top()->findChild<Widget *>(); }
};

} // namespace

TEST(ReceiverLog, TheStorageIsFormattedOnlyOnPurposeAndSuccessIsToldOnlyWhenConfirmed)
{
    for (const auto &[model, command] : {std::pair(navcom, "[FSFORMAT]"), std::pair(zenith, "SET,DEVICE.FORMAT")}) {
        Rover rover(model);
        SurveyorHand &hand = rover.hand;
        const QString page = "Raw data logging";
        const auto format = [&]() -> SurveyorHand & {
            hand.at(page);
            return rover.hand.tap("Format storage").see("All its logs will be lost");
        };
        rover.start();
        rover.task(page, page).picture(QString("log-%1").arg(model, 0, 16));
        format().picture("format").press(Qt::Key_Return);
        format().then([&, command = command] {
            EXPECT_EQ(rover.sent(command), "");
            rover.receiver.failNext(command, SimulatedReceiver::Refuse);
        });
        hand.tap("Format").at("*").see("not formatted").picture("format-refused").press(Qt::Key_Return);
        format().tap("Format").see("storage was formatted").tap("Done").at({});
        ASSERT_TRUE(rover.program.run()) << model;
    }
}

TEST(ReceiverLog, ItsAutomaticStartShowsWhatTheReceiverHas)
{
    Rover rover(navcom);
    SurveyorHand &hand = rover.hand;
    const QString page = "Raw data logging", label = "Start when switched on";
    const auto expectOn = [&] { EXPECT_TRUE(rover.widget<SwitchBtn>().isChecked()); };
    rover.start();
    rover.task(page, page).tap(label);
    rover.hand.tap("Done");
    rover.task(page, page).then(expectOn).then([&] {
        rover.receiver.failNext("[LOGFILEAUTOSTART]OFF", SimulatedReceiver::Refuse);
    });
    hand.tap(label).see("onfigur").press(Qt::Key_Return);
    rover.hand.then(expectOn).tap("Start");
    rover.hand.until("a log", [&] { return rover.records().contains("Logging Started"); });
    rover.hand.until("the memory", [&] { return !rover.sent("[FSDRIVE]").endsWith("A:"); });
    hand.picture("log-running").tap("Stop");
    hand.until("its end", [&] { return rover.records().contains("Logging Stopped"); });
    rover.hand.tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
}

TEST(ReceiverTerminal, AScriptIsAnsweredLineByLineAndEndsWithTheWindow)
{
    Rover rover(aps3);
    const QString page = "Receiver terminal";
    QFile script(rover.bench.project.place().file(".txt"));
    ASSERT_TRUE(script.open(QIODevice::WriteOnly));
    script.write(
        "\xEF\xBB\xBFgetFileNaming\r\n\r\ngetPPPAutoSeed\n" + QByteArray("getPVTMode\n").repeated(200) + "last");
    script.close();
    rover.start();
    rover.task(page, page).tap("Script").at("Import Script File");
    rover.hand.then([&] { rover.program.chooseFile(script.fileName()); }).picture("script-file").tap("Open");
    rover.hand.at(page).until("the answers", [&] {
        const QString shown = rover.widget<QPlainTextEdit>().toPlainText();
        return shown.contains("FileNaming, DSK1") && shown.contains("PPPAutoSeed, none");
    });
    rover.hand.picture("script").tap("Done").at({}).then(
        [&] { rover.receiver.with([](ReceiverWorld &world) { world.mark = roverMark; }); });
    rover.hand.until("positions again", [&] { return rover.gnss.GetDataCopy()->Position.Geodetic.Latitude > 51.0894; });
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.sent("last"), "");
}

TEST(Tolerances, TheTimedOccupationIsSwitchedOnByHand)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    Rover rover(navcom);
    SurveyorHand &hand = rover.hand;
    rover.gnss.Config.StoreCurrentProfile();
    const auto chooseInstrument = [&] { rover.bench.subjects.get<InstrumentTools>().ChooseInstrument(); };
    hand.at({}).then(chooseInstrument).at("Instrument").tap("GNSS rover").tap("Edit");
    hand.at("GNSS profile").press(Qt::Key_Down).press(Qt::Key_Return).at("Tolerances 1");
    hand.press(Qt::Key_Down).press(Qt::Key_Return); // with a key
    rover.tapRow("Post-processing"); // with a tap
    rover.typeInRow("With 7 satellites", "1").press(Qt::Key_Return).picture("timed").tap("Done");
    hand.at("GNSS profile").tap("Back").at("Instrument").tap("Connect").at("GNSS receiver").tap("Start");
    hand.at("Raw data logging").tap("Start").until("a log", [&] {
        return !rover.receiver.world().loggingFile.isEmpty();
    });
    hand.tap("Done").at("Correction link").tap("Done");
    rover.awaitPosition().tap("Measure").at("Measure").until("the time that remains", [&] {
        bool isCounting = false;
        for (QWidget *part : rover.program.app.frame().pages().top()->findChildren<QWidget *>())
            if (auto *painted = dynamic_cast<PaintsText *>(part))
                painted->mapTexts([&](const QString &text) {
                    isCounting = isCounting || text.endsWith("sec Remain");
                    return text;
                });
        return isCounting;
    });
    hand.tap("Cancel").tap("End").at({});
    ASSERT_TRUE(rover.program.run());
    tapguard::setDelay(20);
}

TEST(RadioPage, ARadioBehindTheReceiverIsReadChangedAndReadAgain)
{
    SimulatedRadio radio(SimulatedRadio::Satel);
    radio.refuses = "SL@P=10000";
    const auto before = radio.settings;
    Rover rover(oem4);
    SurveyorHand &hand = rover.hand;
    rover.receiver.with([&](ReceiverWorld &world) { world.radio = std::bind_front(&SimulatedRadio::take, &radio); });
    rover.profile.CorrectionMode = LinkRadio;
    rover.profile.Radio.RadioModel = RadioSatelBehindReceiver;
    rover.start();
    rover.linkSettings("Radio").picture("radio-satel");
    rover.typeInRow("Frequency", "441.2").press(Qt::Key_Return).tap("Cancel").at("Correction link");
    hand.then([&] { rover.receiver.with([&](ReceiverWorld &) { EXPECT_EQ(radio.settings, before); }); });
    hand.tap("Settings").at("Radio");
    rover.seeInRow("Frequency", "438.10625 MHz");
    rover.typeInRow("Frequency", "4 38").tap("Send").see("not a valid number").press(Qt::Key_Return);
    hand.type("440.00625").press(Qt::Key_Return);
    rover.chooseInRow("Transmit Power", "1 W").tap("Send").at("Correction link").tap("Settings").at("Radio");
    rover.seeInRow("Frequency", "440.00625 MHz");
    rover.seeInRow("Transmit Power", "1 W").tap("Cancel").at("Correction link").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
}

TEST(RadioPage, TheChannelOfARadioThatCannotBeAskedGoesOutWithTheLink)
{
    for (const quint32 model : {oem4, oem3}) {
        Rover rover(model);
        rover.profile.CorrectionMode = LinkRadio;
        rover.profile.Radio.RadioModel = RadioPdl;
        rover.start();
        rover.linkSettings("Radio");
        rover.chooseInRow("Channel", "7").picture("radio-pdl").tap("Done").at("Correction link").tap("Connect");
        rover.hand.at("*").until(
            "the channel", [&] { return rover.receiver.commands().join().toUpper().contains("010307F5"); });
        rover.hand.until(
            "the map", [&pages = rover.program.app.frame().pages()] { return pages.cancelAll(), !pages.top(); });
        ASSERT_TRUE(rover.program.run()) << model;
    }
}

TEST(RadioPage, ANetworkRadioKeepsToItsBandAndProtocols)
{
    Rover rover(navcom);
    SurveyorHand &hand = rover.hand;
    rover.profile.CorrectionMode = LinkRadio;
    rover.profile.Radio.RadioModel = RadioNetwork;
    rover.profile.CorrectionPort.Port = 2;
    rover.start();
    rover.linkSettings("Radio").picture("radio-network");
    rover.typeInRow("Frequency", "399.9").press(Qt::Key_Return).see("between 400 and 473").press(Qt::Key_Return);
    hand.type("450.125 MHz").press(Qt::Key_Return);
    rover.chooseInRow("Network ID", "4090");
    rover.chooseInRow("Channel Spacing", "25kHz");
    rover.chooseInRow("Protocol", "TRIMTALK");
    rover.chooseInRow("Channel Spacing", "12.5kHz");
    rover.seeInRow("Protocol", "Satel 3AS").tap("Send").at("Correction link").tap("Settings").at("Radio");
    rover.seeInRow("Frequency", "450.1250 MHz");
    rover.seeInRow("Network ID", "4090").tap("Cancel").at("Correction link").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
}

TEST(RadioPage, AChannelOfATableShowsItsFrequency)
{
    Rover rover(zenith);
    rover.profile.CorrectionMode = LinkRadio;
    rover.profile.Radio.RadioModel = RadioChannelTable;
    rover.start();
    rover.linkSettings("Radio");
    rover.seeInRow("Frequency", "440.125 MHz");
    rover.chooseInRow("Channel", "8")
        .picture("radio-table")
        .tap("Send")
        .at("Correction link")
        .tap("Settings")
        .at("Radio");
    rover.seeInRow("Frequency", "447.125 MHz").tap("Cancel").at("Correction link").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
}

TEST(RadioPage, ABeamIsChosenForASatelliteLink)
{
    Rover rover(crescent);
    rover.profile.CorrectionMode = LinkLBand;
    rover.start();
    rover.linkSettings("OmniSTAR service").picture("radio-beam");
    rover.chooseInRow("Frequency", "1539.9125 MHz (ESAT)").tap("Send").at("Correction link").tap("Settings");
    rover.hand.at("OmniSTAR service");
    rover.seeInRow("Frequency", "1539.9125 MHz (ESAT)").tap("Cancel").at("Correction link").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
}

TEST(SatelliteService, StarFireIsSetUpAndReadAgain)
{
    Rover rover(navcom);
    rover.start();
    rover.task("StarFire service", "StarFire").picture("starfire");
    rover.seeInRow("Rapid Recovery FOM", "9");
    rover.chooseInRow("Use the service", "Yes");
    rover.chooseInRow("RTK-X", "Yes");
    rover.chooseInRow("Satellite", "User defined");
    rover.typeInRow("Satellite ID", "700")
        .tap("Send")
        .see("between 320 and 680")
        .tap("Correct it")
        .type("400")
        .press(Qt::Key_Return);
    rover.chooseInRow("Datum", "GDA94");
    rover.seeInRow("Shift X (mm)", "-45.9100").picture("starfire-datum");
    rover.chooseInRow("Datum", "User defined");
    rover.typeInRow("Shift X (mm)", "-12.5").tap("Send");
    rover.task("StarFire service", "StarFire");
    rover.seeInRow("Use the service", "Yes");
    rover.seeInRow("RTK-X", "Yes");
    rover.seeInRow("Satellite ID", "400");
    rover.chooseInRow("Datum", "NAD83");
    rover.hand.tap("Cancel");
    rover.task("StarFire service", "StarFire");
    rover.seeInRow("Shift X (mm)", "-12.5000").tap("Cancel");
    rover.task("StarFire status", "*").picture("starfire-status").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.sent("[DEFINESFSAT]DEFINE"), "[DEFINESFSAT]DEFINE,400,15066600");
    EXPECT_DOUBLE_EQ(rover.profile.LBand.LBandDatumTransX, -0.0125);
}

TEST(SatelliteService, TerraStarTakesItsOffsetInFeetAndARefusalKeepsThePageOpen)
{
    Rover rover(aps3);
    SurveyorHand &hand = rover.hand;
    rover.localise();
    rover.start();
    rover.task("L-band service", "TerraStar").picture("terrastar");
    rover.seeInRow("User ID", "70412");
    rover.chooseInRow("Use the service", "Yes");
    rover.typeInRow("Access code", "xy34").press(Qt::Key_Return);
    rover.typeInRow("Band - User2", "1539.9525").press(Qt::Key_Return);
    rover.chooseInRow("Beam", "User2");
    rover.chooseInRow("Automatic seed", "From both");
    rover.typeInRow("Offset Y", "-3.281").picture("terrastar-offset");
    hand.then([&] { rover.receiver.failNext("setPVTMode, Rover,", SimulatedReceiver::Refuse); });
    hand.tap("Send").at("*").see("onfigur").press(Qt::Key_Return).at("TerraStar").tap("Send");
    rover.task("L-band service", "TerraStar");
    rover.seeInRow("Use the service", "Yes");
    rover.seeInRow("Access code", "XY34");
    rover.seeInRow("Beam", "User2");
    rover.seeInRow("Band - User2", "1539.9525 MHz");
    rover.seeInRow("Automatic seed", "From both").tap("Cancel");
    rover.task("Seed the L-band position", "Seed position").select("Entry", "Cartesian");
    hand.enter("Northing", "10000").enter("Easting", "5000").enter("Elevation", "100").tap("Send");
    rover.task("L-band status", "*").picture("terrastar-status").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.sent("setPPPDatumOffset"), "setPPPDatumOffset, manual, 0.000, -1.000, 0.000");
    EXPECT_EQ(rover.sent("exePPPSetSeedGeod"), "exePPPSetSeedGeod, 51.089000000, -115.359000000, 1310.0000");
}

TEST(ReceiverLog, OfABaseIsStartedStoppedAndDeletedButNotWhileItRuns)
{
    GnssCrew base(InstrumentKind::GnssReference);
    SurveyorHand &hand = base.hand;
    const auto fileCount = [&] { return base.receiver.world().files.size(); };
    base.connect();
    base.awaitPosition().tap("Tasks").at("GNSS tasks").picture("base-tasks").tap("Raw data logging");
    hand.at("Raw data logging").enter("Name", "day 1").tap("Start").see("only contain letters").press(Qt::Key_Return);
    hand.enter("Name", "day1").tap("Start").until("a log", [&] { return fileCount() == 1; });
    base.hand.picture("log").tap("Files");
    hand.at("Logged files").picture("log-files").tap("Delete All").see("Delete all logs").tap("Delete");
    hand.at("Raw data logging").see("Stop logging first").press(Qt::Key_Return).at("Logged files");
    base.hand.tap("Done");
    hand.at("Raw data logging").then([&] { base.receiver.failNext("Stream7, none", SimulatedReceiver::Refuse); });
    hand.tap("Stop").see("did not stop").press(Qt::Key_Return);
    base.hand.then([&] { EXPECT_FALSE(base.records().contains("Logging Stopped")); }).tap("Stop");
    base.hand.tap("Files");
    hand.at("Logged files").then([&] { EXPECT_EQ(fileCount(), 1); });
    hand.press(Qt::Key_Down).tap("Delete").see("Delete day1").tap("Delete");
    hand.until("no log", [&] { return fileCount() == 0; });
    base.hand.tap("Done").at("Raw data logging").tap("Done").at({});
    ASSERT_TRUE(base.program.run());
    EXPECT_TRUE(base.records().contains("Logging Stopped: File=day1"));
}

TEST(ReceiverLog, IsAskedForOnceWhenPointsAreToBeTagged)
{
    GnssCrew rover(InstrumentKind::GnssRover);
    SurveyorHand &hand = rover.hand;
    rover.bench.settings->program.gpsPositionTagging = true;
    rover.bench.settings.save();
    const auto giveUp = [&] { hand.at("Measure").tap("Cancel").tap("End").at({}); };
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().tap("Measure").at("Measure").see("the receiver is not logging").press(Qt::Key_Return);
    hand.at("Raw data logging").enter("Name", "day1").tap("Start");
    hand.until("a log", [&] { // the receiver has given it this name
        return rover.gnss.DriverState().CurrentLogFile == "day1.sbf";
    });
    rover.hand.tap("Done");
    giveUp();

    // The next connection finds the log still running.
    hand.then([&] { rover.gnss.Disconnect(); });
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().tap("Measure");
    giveUp();
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.gnss.DriverState().CurrentLogFile, "day1.sbf");
}

TEST(SatelliteService, OmniStarIsSetUpAndSeeded)
{
    GnssCrew rover(InstrumentKind::GnssRover, propak);
    SurveyorHand &hand = rover.hand;
    rover.localise();
    rover.profile.OmniStar.OmniStarMode = 4; // the high-precision service
    rover.connect();
    rover.awaitPosition().tap("Tasks").at("GNSS tasks").tap("OmniSTAR service").at("OmniSTAR service");
    rover.tapRow("HP").tap("Cancel").at({}).then([&] { EXPECT_EQ(rover.profile.OmniStar.OmniStarMode, 4); });
    hand.tap("Tasks").at("GNSS tasks").tap("OmniSTAR service").at("OmniSTAR service");
    rover.chooseInRow("Use the service", "Yes");
    hand.picture("lband").tap("Send");
    hand.at({}).tap("Tasks").at("GNSS tasks").tap("Seed position").at("Seed position").select("Entry", "Cartesian");
    hand.enter("Northing", "10000")
        .enter("Easting", "5000")
        .enter("Elevation", "100")
        .picture("seed")
        .tap("Send")
        .at({});
    ASSERT_TRUE(rover.program.run());
    const QByteArrayList seed = rover.receiver.commands().join(' ').split(' ');
    const qsizetype latitude = seed.lastIndexOf("hpseed") + 2;
    EXPECT_NEAR(seed[latitude].toDouble(), baseMark.latitude, 1e-8);
    EXPECT_NEAR(seed[latitude + 1].toDouble(), baseMark.longitude, 1e-8);
}

TEST(SatelliteService, IsSeededWithATappedPoint)
{
    GnssCrew rover(InstrumentKind::GnssRover, propak);
    const PntXYZ place{baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet};
    Pnt point(place);
    point.name = "1";
    ASSERT_FALSE(rover.bench.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    ReplayResult measured;
    measured.positions = {{"1", {baseMark.latitude, baseMark.longitude, place.z, 0.1, 0.1, 0.1}}};
    rover.bench.points.takePositions(measured);
    rover.profile.CorrectionMode = LinkLBand;
    rover.profile.OmniStar.OmniStarMode = 4; // the high-precision service
    rover.connect();
    rover.awaitPosition().then([&] {
        rover.bench.commands.run(
            MapCommand::OpenPoint, {.kind = MapPick::Point, .point = *rover.bench.points.pointRecord("1")});
    });
    rover.hand.tap("Seed").at("Occupied point").picture("seed-list").press(Qt::Key_Return).at({});
    ASSERT_TRUE(rover.program.run());
    const QByteArrayList seed = rover.receiver.commands().join(' ').split(' ');
    const qsizetype latitude = seed.lastIndexOf("hpseed") + 2;
    EXPECT_NEAR(seed[latitude].toDouble(), baseMark.latitude, 1e-8);
    EXPECT_NEAR(seed[latitude + 2].toDouble(), baseGrid.z + 2.0905, 1e-3); // of the phase centre, in metres
}

// After a restart, the receiver no longer knows from which point of its antenna heights are counted.
TEST(Rover, MeasuresTheTrueHeightAfterItWasSwitchedOffAndOn)
{
    constexpr quint32 sr520 = 0x100010;
    GnssCrew rover(InstrumentKind::GnssRover, std::make_shared<Site>(sr520, SimulatedLine::Pty));
    rover.receiver.with([](ReceiverWorld &world) { world.phaseCentre = 0.0618; }); // that of the AT502
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().then([&] { rover.gnss.StartTask(g2tasks::setConstellations(0)); });
    rover.hand.until("GPS alone", [&] { return rover.gnss.DriverState().SelectedConstellations == 0; });
    rover.awaitPosition().then([&] { rover.receiver.setBaud(300); });
    rover.hand.until("silence", [&] { return !rover.gnss.IsReceiverResponding(); }).then([&] {
        rover.receiver.restart();
        rover.receiver.setBaud(0);
        QObject::connect(&rover.gnss, &G2::newData, &rover.bench.frame, [](const G2Data &data) {
            if (data.Position.SolutionType > SOLUTION_NONE) {
                EXPECT_NEAR(data.Position.Geodetic.Height, 1310, 0.001);
            }
        });
    });
    rover.awaitPosition().until("positions", [epochs = 0]() mutable { return ++epochs > 100; });
    ASSERT_TRUE(rover.program.run());
    const QByteArray commands = rover.receiver.commands().join(' ');
    EXPECT_EQ(commands.mid(commands.lastIndexOf("$PLEIS,CFG,64,"), 15), "$PLEIS,CFG,64,0");
    EXPECT_EQ(rover.gnss.DriverState().SelectedConstellations, 0);
}
