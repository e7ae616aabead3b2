#include "finger.h"
#include "foundation/files/inistore.h"
#include "kit/device/devicefolders.h"
#include "mockbluez.h"
#include "setupfixture.h"
#include "shell/livesettings.h"
#include "totalstation/models/modelrecord.h"
#include "totalstation/plainfront.h"
#include "totalstation/targets/constanttext.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/dialogs/progresswnd.h"

#include <QApplication>
#include <QScopeGuard>
#include <QTest>

namespace {

using TotalStationInTheProgram = SetupFixture;

TEST(PrismConstant, IsAPlainNumberOfMillimetres)
{
    for (const auto &[text, value] : {std::pair{"-30", -30.0}, {"+17.5", 17.5}, {"34.4MM", 34.4}})
        EXPECT_EQ(readPrismConstant(text), value) << text;
    for (const char *text : {"3-0", "1.2.3", "5m", "5mmm", "1e3", "", "-", "mm"})
        EXPECT_FALSE(readPrismConstant(text)) << text;
}

TEST_F(TotalStationInTheProgram, ANewProfileIsGivenItsModelAndPortAndConnects)
{
    program.newProject("Yard");
    hand.then([this] { station.tools().instruments().ChooseInstrument(); }).at("Instrument").tap("Total station");
    hand.picture("station-choice").tap("New").at("New profile").type("Robot").tap("Add");
    hand.at("Model and port").tap("Done").at("Instrument").tap("Edit"); // leads to the same page
    hand.at("Total station profile").picture("station-profile").tap("Model and port");
    hand.at("Model and port")
        .select("Manufacturer", t2::GetMakeName(t2::model::TpsRobot))
        .select("Port", "Cable or network 3");
    hand.picture("station-make").enter("Device", station.sim.name()).tap("Connect").at("Level").tap("Done");
    hand.at({}).tap("Tasks").at("Total station tasks").picture("station-tasks").tap("Laser pointer on");
    hand.at({}).tap("Tasks").at("Total station tasks").tap("Information").at("Information").picture("station-info");
    hand.tap("Done");
    hand.at({}).tap("Tasks").at("Total station tasks").tap("Tolerances");
    hand.at("Tolerances").enter("Horizontal angle", "x").tap("Done").at("Horizontal angle").tap("Continue");
    hand.at("Tolerances")
        .enter("Horizontal angle", "5")
        .enter("Distance", "1 ft")
        .picture("station-tolerances")
        .tap("Done");
    hand.at({}).tap("Tasks").at("Total station tasks").tap("EDM settings");
    hand.at("EDM settings").enter("Longest distance", "80").picture("station-edm").tap("Done");
    chooseMode("View only").then([this] { station.sight(90, 90, 100); }).tap("Measure");
    hand.at("Instrument").see("limits").tap("Continue");
    hand.at({}).tap("Tasks").at("Total station tasks").tap("Disconnect").at({}).tap("Connect");
    hand.at("Instrument").tap("Manual shots").tap("Connect");
    ASSERT_TRUE(run());
    EXPECT_TRUE(station.sim.withFront<GeoComFront>([](GeoComFront &front) { return front.settings.isLaserOn; }));

    IniStore file;
    file.config_setIniFileName(bench.settings.file());
    ASSERT_TRUE(file.config_openIniFile() && file.config_loadAllGroups());
    T2ProfileList saved;
    saved.LoadSettings(file);
    EXPECT_EQ(saved.names(), QStringList({"Sample", "Robot"}));
    EXPECT_EQ(saved.working().ModelId, t2::model::TpsRobot) << "the typed-in instrument leaves the profile alone";
    EXPECT_EQ(saved.working().Ports[0].Port, 3);
    EXPECT_EQ(saved.working().ToleranceHorzAngle, 5);
    EXPECT_NEAR(saved.working().ToleranceDistance, 0.3048, 1e-4);
}

TEST_F(TotalStationInTheProgram, ItsRemoteControlHasAPortAndADeviceOfItsOwn)
{
    SimulatedStation instrument(makeFront("Robotic")), remoteControl(makeFront("Robotic"));
    program.newProject("Yard");
    hand.then([this] { station.tools().instruments().ChooseInstrument(); }).at("Instrument").tap("Total station");
    hand.tap("New").at("New profile").type("Robot").tap("Add").at("Model and port");
    hand.select("Manufacturer", t2::GetMakeName(t2::model::Robotic)).select("Port", "Bluetooth");
    hand.select("Port of the remote control", "Cable or network 4").enter("Device", remoteControl.name());
    hand.select("Port", "Cable or network 3").enter("Device", instrument.name()).tap("Connect").at("Level").tap("Done");
    ASSERT_TRUE(run());
    EXPECT_FALSE(remoteControl.takeCommands().isEmpty());
}

TEST_F(TotalStationInTheProgram, AnOwnPrismCountsOnceAndATemporaryHeightHoldsForOneShot)
{
    begin("Yard", ProjectKind::Awkward);
    station.setUp();
    station.sim.change([](StationWorld &world) { world.sightPrism(90, 90, 100, -30); });
    hand.tap("Target").at("Targets").tap("List").at("Target list").picture("station-list").tap("New");
    hand.at("New target").enter("Name", "Old prism").enter("Absolute constant", "5m").tap("Add");
    hand.at("Target not saved")
        .tap("Continue")
        .at("New target")
        .enter("Absolute constant", "-30")
        .picture("station-target");
    hand.tap("Add").at("Target list").tap("Done").at("Targets").enter("Target height", "2 m");
    hand.tap("Another height for one shot").enter("Height for one shot", "3.6 m").picture("station-targets").tap("Use");
    hand.at({}).until("the picture of the new target", [this] {
        const auto buttons = program.app.frame().findChildren<CBtn *>();
        return std::ranges::any_of(buttons, [](CBtn *each) { return each->iconName() == "prism-own"; });
    });
    hand.picture("station-temporary").tap("Measure").at("New point").tap("Store");
    hand.at({}).tap("Measure").at("New point").tap("Store");
    QObject::disconnect(
        // It tells that the prism was added to those of the instrument.
        &station.station(), &T2::notice, nullptr, nullptr);
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {standardShot.x, standardShot.y, 97.9}}, {"4", standardShot}});

    // A deletion remains if the manager is cancelled, and no profile is left with the wrong target.
    hand.tap("Target")
        .at("Targets")
        .tap("List")
        .at("Target list")
        .tap("Copy")
        .at("New target")
        .type("Second")
        .tap("Add");
    hand.at("Target list").tap("Done").at("Targets").tap("Use");
    hand.at({}).tap("Target").at("Targets").tap("List").at("Target list").row("Old prism").tap("Delete");
    hand.at("Delete").tap("Delete").at("Target list").tap("Done").at("Targets").tap("Cancel");
    ASSERT_TRUE(run());
    CTargetCollection saved;
    ASSERT_TRUE(saved.Load(bench.folders.data + "/Settings.xml"));
    EXPECT_FALSE(saved.FindByName("Old prism"));
    const CTarget *used = saved.GetAt(station.station().GetProfile().CurrentForesightIndex);
    EXPECT_EQ(used->GetName(), "Second");
    EXPECT_NEAR(used->GetLeicaConstant(), -30, 1e-9);
}

TEST_F(TotalStationInTheProgram, ManualShotsKeepTheirTargetWhenAnotherIsDeleted)
{
    const auto choose = [this](InstrumentKind kind) {
        hand.at({}).then([=, this] {
            station.tools().instruments().setKind(kind);
            EXPECT_TRUE(station.tools().Connect());
        });
        if (kind == InstrumentKind::TotalStation)
            hand.at("Level").tap("Done").at({});
    };
    begin("Yard");
    choose(InstrumentKind::SimulatedTotalStation);
    for (const char *name : {"Mast", "Mini"}) {
        hand.tap("Target").at("Targets").tap("List").at("Target list").tap("New").at("New target");
        hand.enter("Name", name).tap("Add").at("Target list").tap("Done").at("Targets");
        hand.enter("Target height", "1.3").tap("Use").at({});
    }
    choose(InstrumentKind::TotalStation);
    hand.tap("Target").at("Targets").tap("List").at("Target list").row("Mast").tap("Delete");
    hand.at("Delete").tap("Delete").at("Target list").tap("Done").at("Targets").tap("Cancel");
    choose(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(run());
    EXPECT_EQ(station.station().targetInUse().GetName(), "Mini");
}

TEST_F(TotalStationInTheProgram, ANewPrismStaysWhenTheManagerIsCancelled)
{
    begin("Yard");
    hand.tap("Target").at("Targets").enter("Target height", "1.7").tap("List").at("Target list").tap("New");
    hand.at("New target").enter("Name", "New prism").enter("Absolute constant", "-30").tap("Add");
    hand.at("Target list").tap("Done").at("Targets").tap("Cancel");
    hand.at({}).tap("Target").at("Targets").tap("Use");
    ASSERT_TRUE(run());
    CTargetCollection saved;
    ASSERT_TRUE(saved.Load(bench.folders.data + "/Settings.xml"));
    EXPECT_TRUE(saved.FindByName("New prism"));
    EXPECT_EQ(station.station().GetTargetHeight(), 2) << "the height was not used";
}

// Without the height, all elevations would be too high by the length of the pole.
TEST_F(TotalStationInTheProgram, AHeightThatNobodyGaveIsAskedForBeforeThePrismIsMeasured)
{
    const auto isAsked = [this] { return station.station().lacksTargetHeight(); };
    begin("Yard");
    station.setUp();
    for (const auto &[typed, metres] : {std::pair("1.6 m", 1.6), {"0", 0.0}}) {
        station.station().GetCurrentTarget(T2::Foresight)->takeHeightOf(CTarget()); // as on a new handheld
        station.sight(90, 90, 100);
        hand.at({}).tap("Measure").at("Target height").picture("target-height").tap("Cancel");
        hand.at({}).then([&] { EXPECT_TRUE(isAsked()); }).tap("Measure");
        hand.at("Target height").enter("Target height", typed).tap("Use").at("New point").tap("Store");
        hand.at({}).then([&] { EXPECT_FALSE(isAsked()) << "0 may be right"; });
        hand.tap("Measure").at("New point").tap("Store");
        ASSERT_TRUE(run());
        const QString last = bench.project.nextPointId().GetNextPointIdString();
        EXPECT_NEAR(bench.points.pointRecord(QString::number(last.toInt() - 1))->z, 101.5 - metres, 0.002);
    }
}

// The surveyor types the height of a pole into the field that has the focus, and looks at the list before he measures.
TEST_F(TotalStationInTheProgram, APoleRaisedBetweenTheRoundsHasTheHeightThatWasTyped)
{
    begin("Yard");
    station.setUp();
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it").at("Multiple sets");
    for (const char *target : {"4", "5"})
        hand.enter("New target", target).tap("Add");
    const std::pair<const char *, double> sights[]{{"4", 2.1}, {"5", 3}, {"4", 2.5}, {"5", 3.2}};
    for (const auto &[target, height] : sights) {
        hand.at("Multiple sets").row(target).tap("Observe").at({}).tap("Target").at("Targets");
        hand.type(QString("%1 m").arg(height))
            .tap("Use")
            .at({})
            .tap("Multiple sets")
            .at("Multiple sets")
            .tap("List of targets");
        hand.at("Multiple sets").tap("Observe").at({});
        hand.until("the bar", [this] { return instruments().canMeasure(); });
        hand.then([this, height = height] {
            EXPECT_NEAR(station.station().GetTargetHeight(), height, 1e-6);
            station.sight(90, 90, 100);
        });
        hand.tap("Measure");
    }
    hand.at("Multiple sets").tap("Done").at("Multiple sets").tap("End").at({});
    ASSERT_TRUE(run());
}

TEST_F(TotalStationInTheProgram, ATypedDistanceIsTheDistance)
{
    begin("Yard");
    station.setUp();
    CTargetCollection &targets = station.station().targets();
    ASSERT_TRUE(targets.Add({"Old prism", {}, CTarget::Prism, CTarget::UserDefined, -30, CTarget::UserTarget}));
    station.tools().instruments().setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    station.station().SetCurrentTarget(T2::Foresight, targets.GetCount() - 1);
    station.setTargetHeight(2);
    const auto type = [this] {
        hand.tap("Measure").at("Manual shot").enter("Circle reading", "90").enter("Zenith angle", "90");
        hand.enter("Slope distance", "100").tap("Use").at("New point").tap("Store").at({});
    };
    hand.at({});
    type();
    chooseMode("Manual shot");
    type();
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", standardShot}, {"4", standardShot}});
}

// This also applies to manual shots. If the height were kept for longer, the next point would be 1.6 m too low.
TEST_F(TotalStationInTheProgram, AHeightForOneShotWaitsForTheOneThatIsStored)
{
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto usual = qScopeGuard([] { tapguard::setDelay(20); });
    begin("Yard");
    station.setUp();
    station.tools().instruments().setKind(InstrumentKind::SimulatedTotalStation);
    ASSERT_TRUE(station.tools().Connect());
    const auto typeShot = [this]() -> SurveyorHand & {
        hand.at({}).tap("Measure").at("Manual shot").enter("Circle reading", "90").enter("Zenith angle", "90");
        return hand.enter("Slope distance", "100").tap("Use").at("New point");
    };
    hand.at({}).tap("Target").at("Targets").enter("Target height", "2").tap("Another height for one shot");
    hand.enter("Height for one shot", "3.6").tap("Use");
    typeShot().tap("Cancel").tap("Discard");
    typeShot().tap("Store");
    typeShot().tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {standardShot.x, standardShot.y, 97.9}}, {"4", standardShot}});

    hand.at({}).tap("Target").at("Targets").tap("Another height for one shot").tap("Use");
    chooseMode("Manual shot");
    typeShot().tap("Store");
    typeShot().tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"5", {standardShot.x, standardShot.y, 97.9}}, {"6", standardShot}});

    hand.at({}).tap("Target").at("Targets").tap("Another height for one shot").tap("Use").at({});
    ASSERT_TRUE(run());
    program.newProject("Quarry");
    EXPECT_NEAR(station.station().GetTargetHeight(), 2, 1e-6) << "it was meant for a shot of the other project";
}

TEST(InstrumentSettings, ADistanceMeterInAnOldFileIsATotalStation)
{
    QTemporaryDir home;
    QString path;
    {
        Program first(home.path(), Program::NotStarted);
        first.bench().subjects.get<InstrumentTools>().setKind(InstrumentKind::TotalStation);
        first.bench().settings.save();
        path = first.bench().settings.file();
    }
    IniStore settings;
    settings.config_setIniFileName(path);
    ASSERT_TRUE(settings.config_openIniFile() && settings.config_loadAllGroups());
    settings.config_setItemIntValue("INSTRUMENT", "Type", 256);
    ASSERT_TRUE(settings.config_openIniFileForWrite() && settings.config_wrtAllGroupsToIniFile()
        && !settings.config_closeFile());
    Program second(home.path(), Program::NotStarted);
    EXPECT_EQ(second.bench().subjects.get<InstrumentTools>().kind(), InstrumentKind::TotalStation);
}

TEST_F(TotalStationInTheProgram, UsualHeightsAreTypedInTheProjectsUnit)
{
    begin("Yard", ProjectKind::Awkward);
    station.setUp();
    station.sight(90, 90, 100);
    hand.tap("Target").at("Targets").tap("Defaults").at("Default heights").enter("Prism", "9").tap("Cancel");
    hand.at("Targets").tap("Defaults").at("Default heights").enter("Prism", "5").enter("Height for one shot", "x");
    hand.tap("Save")
        .at("Height for one shot")
        .tap("Continue")
        .at("Default heights")
        .enter("Height for one shot", "3 m");
    hand.picture("station-defaults").tap("Save").at("Targets").tap("Default height");
    hand.tap("Another height for one shot").tap("Default height").tap("Use");
    hand.at({}).tap("Measure").at("New point").tap("Store");
    hand.at({}).tap("Measure").at("New point").tap("Store");
    ASSERT_TRUE(run());
    expectAfterReplay({{"3", {standardShot.x, standardShot.y, 98.5}}, {"4", {standardShot.x, standardShot.y, 99.976}}});
}

TEST_F(TotalStationInTheProgram, ItIsFoundAndMeasuresOverBluetooth)
{
    const MockBlueZ blueZ(station.sim.name().section(':', 2).toInt());
    ASSERT_TRUE(blueZ.isRunning());
    begin("Yard", ProjectKind::Awkward);
    station.setUp();
    hand.then([this] { station.tools().ShowConfigurationMenu(); }).at("Total station profile").tap("Model and port");
    hand.at("Model and port").select("Port", "Bluetooth").see("No device is chosen").tap("Search for devices");
    hand.at("Bluetooth devices").tap("Rover5017\n(0012F30A0B0C)").at("Bluetooth").see("PIN of");
    Finger finger(program);
    hand.then([&] { finger.touchNow(QApplication::focusWidget(), {10, 10}); });
    finger.keys("4711");
    hand.picture("station-pin").then([&] {
        const auto keys = KeyPadSheet::shownIn(&bench.frame)->findChildren<CBtn *>();
        const auto calculator
            = std::ranges::find_if(keys, [](CBtn *key) { return key->isVisible() && key->accessibleName() == "Calc"; });
        ASSERT_NE(calculator, keys.end());
        EXPECT_FALSE((*calculator)->isEnabled()) << "it would show the PIN, and keep it in its file";
    });
    finger.touch("Done");
    hand.tap("Use").at("Model and port").see("Device: Rover5017").picture("station-bluetooth").tap("Connect");
    hand.at("Level").tap("Done").at("Total station profile").tap("Back");
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAt("3", standardShot);
    station.tools().Disconnect();
}

TEST_F(TotalStationInTheProgram, ATiltedInstrumentOffersItsLevelBeforeTheShot)
{
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    station.station().GetProfile().CheckLevel = true;
    station.station().GetProfile().SetLevelTolerance(2);
    station.sim.change([](StationWorld &world) { world.crossTilt = 0.05, world.lengthTilt = -0.01; });
    hand.tap("Measure").at("Total station").see("not level").tap("Level");
    hand.at("Level")
        .until("polled", [this] { return station.station().state().isLevelPolled; })
        .picture("station-level");
    hand.then([this] { station.sim.change([](StationWorld &world) { world.crossTilt = 0; }); }).tap("Done");
    hand.at("New point").tap("Store").at({}).tap("Measure").at("New point").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_FALSE(station.station().state().isLevelPolled);
    expectAt("4", standardShot);
}

TEST_F(TotalStationInTheProgram, AnInstrumentThatDoesNotTellItsLevelIsSilentAndNotTilted)
{
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    station.station().GetProfile().CheckLevel = true;
    const auto silence = [this](bool on) { hand.then([=, this] { station.sim.setSilent(on); }); };
    silence(true);
    hand.tap("Measure").tap("Cancel");
    hand.then([this] { EXPECT_FALSE(instruments().current().isMeasuring()) << "a late answer would be a shot"; });
    silence(false);
    hand.tap("Measure").at("New point").tap("Store").at({});
    silence(true);
    hand.then([this] { timeoutSkipper.start(10); })
        .tap("Measure")
        .at("Instrument")
        .see("did not answer")
        .tap("Continue");
    ASSERT_TRUE(run());
    timeoutSkipper.stop();
    expectAt("3", standardShot);
    station.sim.setSilent(false);
}

TEST_F(TotalStationInTheProgram, ACancelledOrFailedShotStoresNothing)
{
    begin("Yard");
    station.setUp();
    station.sight(10, 90, 30);
    station.sim.fail("%R1Q,2008", SimulatedStation::Hold);
    hand.tap("Measure").until("the distance", [this] { return station.sim.isHolding(); }).tap("Cancel");
    ASSERT_TRUE(run());
    station.sim.release();

    station.sim.change([](StationWorld &world) { world.crossTilt = 0.5; });
    hand.tap("Measure").at("Instrument").tap("Continue").at("Level").then([this] {
        station.sim.change([](StationWorld &world) { world.crossTilt = 0; });
    });
    hand.tap("Done");
    shoot(standardShot);
    hand.tap("Store");
    ASSERT_TRUE(run());
    expectAt("3", standardShot);
    EXPECT_EQ(bench.points.GetCount(), 3);
}

TEST_F(TotalStationInTheProgram, ANameTypedOnTheMapIsThatOfTheNextShot)
{
    begin("Yard");
    station.setUp();
    hand.enter("Point", "77"); // tapping Measure leaves the focus in this field
    for (const char *name : {"77", "78"}) {
        shoot(standardShot);
        hand.tap("Store");
        ASSERT_TRUE(run());
        expectAt(name, standardShot);
    }
}

TEST_F(TotalStationInTheProgram, AnEdmModeChosenByKeyIsThatOfTheNextShot)
{
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    const t2::ModelRecord &model = station.station().model();
    const auto key = [](int mode) { return KeyId(int(KeyId::EdmMode1) + mode); };
    EXPECT_FALSE(bench.keys.RunAction(key(model.listEDMModes(false, true).first()), 0, TopoMode)) << "not to a prism";
    EXPECT_TRUE(bench.keys.RunAction(key(1), 0, TopoMode));
    EXPECT_TRUE(bench.keys.RunAction(KeyId::QuickSideShot, 0, TopoMode));
    hand.tap("Measure");
    ASSERT_TRUE(run());
    expectAt("3", standardShot);
    EXPECT_THAT(records(), HasSubstr("--EDM Mode: " + model.GetEDMModeName(1).toStdString()));
}

TEST_F(TotalStationInTheProgram, AnOwnPrismKeepsItsConstantWithAnotherMakersInstrument)
{
    program.newProject("Yard");
    CTargetCollection &targets = station.station().targets();
    CTarget own{"Old prism", {}, CTarget::Prism, CTarget::UserDefined, 4.4, CTarget::UserTarget};
    own.setConstantReference(CTarget::RoundPrism);
    ASSERT_TRUE(targets.Add(own));
    station.station().SetCurrentTarget(T2::Foresight, targets.GetCount() - 1);
    hand.then([this] { station.tools().ShowConfigurationMenu(); }).at("Total station profile").tap("Model and port");
    hand.at("Model and port").select("Manufacturer", t2::GetMakeName(t2::model::Srx)).tap("Done");
    hand.at("Total station profile").tap("Back").at({});
    EXPECT_TRUE(program.run());
    EXPECT_NEAR(station.station().targetInUse().GetPrismConstant(), -30, 1e-9);
}

TEST(GsiInTheProgram, APrismOfAnAbsoluteConstantIsMeasuredWhateverTheKeyboardSays)
{
    Program program;
    StandardStation station(program, t2::model::TpsGsi, makeFront(t2::GetModelName(t2::model::TpsGsi).toLatin1()));
    station.sim.withFront<PlainFront>([](PlainFront &front) { front.isInGons = front.hasLongWords = true; });
    program.newProject("Yard");
    station.connect();
    station.setUp();
    station.sim.change([](StationWorld &world) { world.sightPrism(90, 90, 100, -30); });
    SurveyorHand &hand = program.hand;
    hand.at({}).tap("Target").at("Targets").tap("List").at("Target list").tap("New").at("New target");
    hand.enter("Name", "Old prism").enter("Absolute constant", "-30").tap("Add").at("Target list").tap("Done");
    hand.at("Targets").select("Target", "Old prism").enter("Target height", "2 m").tap("Use");
    hand.at({}).tap("Measure").at("New point").tap("Store").at({});
    ASSERT_TRUE(program.run());
    EXPECT_LT(dist(*program.bench().points.pointRecord("2"), station.inProject(standardShot)), 0.001);
}

TEST(UnitsInTheProgram, AnInstrumentThatDoesNotTellItsUnitIsToHaveTheProjects)
{
    Program program;
    const t2::ModelId model = 0x200001;
    StandardStation station(program, model, makeFront(t2::GetModelName(model).toLatin1()));
    const auto notice = [&program] { return program.app.frame().findChild<PassingNotice *>()->accessibleName(); };
    program.newProject("Yard");
    station.connect();
    EXPECT_THAT(notice().toStdString(), HasSubstr("must be set to metres"));
    program.newProject("Feet", ProjectKind::Awkward);
    EXPECT_THAT(notice().toStdString(), HasSubstr("must be set to feet"));
    station.setUp();
    station.sim.withFront<PlainFront>([](PlainFront &front) { front.isInFeet = true; });
    station.sim.change([](StationWorld &world) { world.sightPrism(90, 90, 100, 0); });
    program.hand.at({}).tap("Measure").at("New point").tap("Store").at({});
    ASSERT_TRUE(program.run());
    EXPECT_LT(dist(*program.bench().points.pointRecord("2"), station.inProject(standardShot)), 0.005);
}

TEST_F(TotalStationInTheProgram, ItsTraceTellsHowFarTheProgramWas)
{
    begin("Yard", ProjectKind::Plain);
    bench.settings->program.traceLog = true;
    bench.settings.save();
    CProgressWnd progress(&program.app.frame());
    progress.SetText("Unseen");
    bench.settings->program.viewDebug = true;
    progress.SetText("Point 3 of 9");
    QByteArray traced;
    EXPECT_TRUE(QTest::qWaitFor([&] {
        QFile file(QDir(bench.folders.data).filePath(T2::traceFileName));
        traced = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        return traced.contains(":Point 3 of 9\n");
    }));
    EXPECT_FALSE(traced.contains("Unseen"));
}

TEST_F(TotalStationInTheProgram, TheBarSearchesTracksAndLetsGo)
{
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    station.sim.change([](StationWorld &world) { world.azimuth += 10; });
    const auto isLocked = [this] { return station.station().state().lock == t2::Lock::Locked; };
    Finger(program).touch("Search");
    hand.until("a lock", isLocked).tap("Track").until("a live reading", [this] {
        return bool(instruments().current().live());
    });
    hand.picture("station-tracking").tap("Track").until("the end", [this] {
        return !station.station().state().isTracking;
    });
    Finger(program).touch("Search");
    hand.until("no lock", [&] { return !isLocked(); });
    ASSERT_TRUE(run());
    EXPECT_EQ(station.sim.world().lock, StationWorld::Lock::None);
}

} // namespace
