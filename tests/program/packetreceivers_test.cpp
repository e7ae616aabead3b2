#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "scriptedcaster.h"
#include "shell/livesettings.h"
#include "treesteps.h"

namespace {

struct Model {
    const char *name;
    quint32 code;
    int link;
};

void PrintTo(const Model &model, std::ostream *out) { *out << model.name; }

const Model javad{"Javad", 0x80001, LinkDevice}, topcon{"Topcon", 0x4000001, LinkDevice},
    sokkia{"Sokkia", 0x1000001, LinkDevice}, trimble{"Trimble", 0x8000001, LinkDevice},
    tbd900{"Tbd900", 0x30001, LinkDevice}, v30{"V30", 0x80000001, LinkDevice}, chc{"Chc", 0x80080001, LinkRadio};

/// The program with a project in feet, and a simulated rover on a pole of 2 m.
struct Crew {
    explicit Crew(const Model &model) : receiver(model.code)
    {
        program.newProject("Quarry", ProjectKind::Awkward);
        EXPECT_FALSE(program.bench().coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        gnss.Clock.speedUpPauses(100);
        gnss.SetPlaces(
            [main = receiver.portName(), data = receiver.dataPortName()](int port) { return port == 2 ? data : main; },
            program.bench().folders.data, [] { return false; });
        gnss.Config.FillProfileCombo(InstrumentKind::GnssRover);
        gnss.Config.SetModel(profile.GNSSModel = model.code);
        profile.Tolerance = 2; // the tolerances for RTK fixed
        profile.CorrectionMode = model.link;
        profile.CorrectionPort.Port = 1;
        profile.CorrectionMsg = 4; // the format CMR
        gnss.Config.NormaliseProfile(InstrumentKind::GnssRover);
        profile.Antenna.AntHeight = 2;
    }

    /// Connects the rover, up to the page of the correction link.
    SurveyorHand &connect()
    {
        gnss.Config.StoreCurrentProfile();
        receiver.with([&](ReceiverWorld &world) {
            world.poleHeight = gnss.Config.GetAntennaHeight(HeightToPhaseCentre) - world.phaseCentre;
        });
        hand.at({}).then([&] { emit program.bench().frame.projectOpened(true); });
        hand.at("Instrument").tap("GNSS rover").tap("Connect");
        if (gnss.Config.Model.RawFormats)
            hand.at("GNSS receiver").see("Start logging").tap("Later");
        return hand.at("Correction link");
    }

    void storeAndExpectMark()
    {
        constexpr double usFoot = 1200.0 / 3937;
        constexpr PntXYZ mark{614924.579, 5661002.867, 1310}; // from cs2cs EPSG:4979 EPSG:26911
        hand.at({}).until("the solution", [&] { return gnss.GetSolutionStatus() == SOLUTION_FIXED; }).tap("Measure");
        hand.at("Measure").tap("Accept");
        hand.at("New point").tap("Store").at({});
        hand.until("the point", [&] { return program.bench().points.pointRecord("1").has_value(); });
        ASSERT_TRUE(program.run());

        const Pnt stored = *program.bench().points.pointRecord("1");
        EXPECT_NEAR(stored.x * usFoot, mark.x, 0.002);
        EXPECT_NEAR(stored.y * usFoot, mark.y, 0.002);
        EXPECT_NEAR(stored.z * usFoot, mark.z, 0.002);
    }

    /// Opens the settings of a radio from the page of the link, enters these rows and sends them.
    void tuneRadio(const QString &link, const QString &page, const QList<std::pair<QString, QVariant>> &rows)
    {
        const auto tree = [this] { return program.app.frame().pages().top()->findChild<COptionTree *>(); };
        connect().select("Link", link).select("Receiver's port", "Internal Device");
        hand.tap("Settings").at(page).until("the rows", tree).then([tree, rows] {
            COptionTreeModel &model = tree()->model();
            for (const auto &[label, value] : rows) {
                const auto found
                    = model.match(model.index(0, 0), Qt::DisplayRole, label, 1, Qt::MatchExactly | Qt::MatchRecursive);
                ASSERT_TRUE(!found.isEmpty() && model.enter(model.item(found[0]), value)) << qPrintable(label);
            }
        });
        hand.picture("radio-" + QString::number(profile.GNSSModel, 16)).tap("Send");
        hand.at("Correction link").tap("Done").at({});
        EXPECT_TRUE(program.run());
    }

    bool hasSent(const QByteArray &bytes) const { return receiver.commands().join().contains(bytes); }

    ~Crew() { gnss.Disconnect(); }

    SimulatedReceiver receiver;
    Program program;
    SurveyorHand &hand = program.hand;
    G2 &gnss = program.bench().subjects.get<GnssTools>().gnss();
    structProfileG2 &profile = gnss.Config.Profile;
};

class PacketReceivers : public testing::TestWithParam<Model> { };
class LoggingReceivers : public PacketReceivers { };
class InternetReceivers : public PacketReceivers { };

std::string nameOf(const testing::TestParamInfo<Model> &row) { return row.param.name; }

INSTANTIATE_TEST_SUITE_P(Program, PacketReceivers, testing::Values(javad, topcon, trimble, tbd900, chc), nameOf);
INSTANTIATE_TEST_SUITE_P(Program, LoggingReceivers, testing::Values(javad, topcon, trimble), nameOf);
INSTANTIATE_TEST_SUITE_P(Program, InternetReceivers, testing::Values(javad, sokkia, tbd900, v30, chc), nameOf);

} // namespace

TEST_P(PacketReceivers, GetFixedAndStoreTheMarkInFeet)
{
    Crew crew(GetParam());
    crew.connect();
    if (GetParam().link == LinkRadio)
        crew.hand.select("Link", "Built-in UHF radio");
    crew.hand.picture("link").tap("Connect").at({});
    crew.hand.then([&] { crew.receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Cmr; }); });
    crew.storeAndExpectMark();
}

TEST_P(LoggingReceivers, StartStopAndDeleteALog)
{
    Crew crew(GetParam());
    SurveyorHand &hand = crew.hand;
    const bool namesItself = GetParam().code == trimble.code;
    const QByteArray name = namesItself ? "34561520.T00" : "day1";
    crew.connect().tap("Connect").at({}).tap("Tasks").at("GNSS tasks").tap("Raw data logging").at("Raw data logging");
    if (!namesItself)
        crew.hand.enter("Name", name);
    crew.hand.tap("Start").until("a log", [&] { return crew.receiver.world().loggingFile == name; });
    crew.hand.until("the memory", [&] { return crew.gnss.DriverState().Files.MemoryTotal > 0; });
    hand.picture(QString("log-") + GetParam().name).tap("Stop");
    hand.until("its end", [&] { return crew.receiver.world().loggingFile.isEmpty(); });
    crew.hand.tap("Files").at("Logged files").picture(QString("files-") + GetParam().name);
    hand.press(Qt::Key_Down).tap("Delete").see("Delete " + name).tap("Delete");
    hand.until("no log", [&] { return crew.receiver.world().files.isEmpty(); });
    crew.hand.tap("Done").at("Raw data logging").tap("Done").at({});
    hand.then([&] { crew.receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Cmr; }); });
    crew.storeAndExpectMark();

    QFile raw(crew.program.bench().project.place().file(".raw"));
    ASSERT_TRUE(raw.open(QIODevice::ReadOnly));
    const QByteArray records = raw.readAll();
    EXPECT_TRUE(records.contains("Logging Started: File=" + name + ','));
    EXPECT_TRUE(records.contains("Logging Stopped: File=" + name));
}

// One epoch is enough for this point, but the log must get the name first, and only once.
TEST(PacketReceivers, ALogThatTakesNamesGetsThePointsNameBeforeThePointIsStored)
{
    Crew crew(javad);
    SurveyorHand &hand = crew.hand;
    structToleranceG2 &tolerance = crew.profile.Tolerances[2];
    tolerance.Observations = 1;
    tolerance.PostProcess = true;
    crew.program.bench().settings->program.gpsAutoStats = true;
    crew.program.bench().settings.save();
    crew.connect().tap("Connect").at({}).tap("Tasks").at("GNSS tasks").tap("Raw data logging").at("Raw data logging");
    crew.hand.enter("Name", "day1").tap("Start");
    hand.until("a log", [&] { return crew.gnss.DriverState().CurrentLogFile == "day1"; });
    crew.hand.tap("Done").at({}).then(
        [&] { crew.receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Cmr; }); });
    hand.until("the solution", [&] { return crew.gnss.GetSolutionStatus() == SOLUTION_FIXED; }).tap("Measure");
    hand.at("New point").enter("Name", "55").tap("Use").at("New point").tap("Store").at({});
    hand.until("the mark in the log", [&] { return crew.hasSent("_SAV=55"); });
    ASSERT_TRUE(crew.program.run());
    EXPECT_TRUE(crew.program.bench().points.FindPoint("55"));
    EXPECT_EQ(crew.receiver.commands().join().count("_SIT="), 1);
}

TEST_P(InternetReceivers, GetFixedByACaster)
{
    const ScriptedCaster caster([](ScriptedCaster::Caller &caller) {
        const ReceiverWorld world;
        if (caller.readUntil().startsWith("GET / "))
            return void(caller.send(world.sourceTable()));
        caller.send("ICY 200 OK\r\n");
        while (caller.send(stationMessage({WorldFormat::Rtcm3, world.mark, 17})) && caller.stay(50)) {
        }
    });
    Crew crew(GetParam());
    if (GetParam().code == sokkia.code) // its only serial port receives the corrections
        crew.receiver.with([](ReceiverWorld &world) { world.ownPort = "/dev/blt/a"; });
    crew.profile.CorrectionMsg = 2; // RTCM 3
    crew.profile.InternetMode = SourceNtripClient;
    crew.profile.Ntrip = {"127.0.0.1", caster.port(), "crew", "s3cretword", {}};
    crew.connect().select("Link", "Handheld's internet").picture(QString("internet-") + GetParam().name);
    if (constexpr int sharesPort = 2; !(crew.gnss.Config.Model.InternetDataRoutes & sharesPort)) {
        crew.hand.tap("Settings").at("Correction source");
        selectInTree(crew.program, "Data Port", "Cable or network 3");
        typeInTree(crew.program, "Device", "COM3").tap("Done").see("COM3 is not a device").tap("Continue");
        typeInTree(crew.program, "Device", crew.receiver.dataPortName());
        crew.hand.picture(QString("source-") + GetParam().name).tap("Done").at("Correction link");
    }
    crew.hand.until("a position", [&] { return crew.gnss.GetSolutionStatus() > SOLUTION_NONE; }).tap("Connect");
    crew.hand.at("Mountpoint").tap("Choose from the caster's list").at("Mountpoints").row("HILL").tap("Use");
    crew.hand.tap("Connect");
    crew.storeAndExpectMark();
}

TEST(PacketRadios, TheControlBoardGetsChannelPowerAndBaud)
{
    Crew crew(v30);
    crew.tuneRadio("UHF transceiver", "Radio", {{"Channel", 9}, {"Transmit Power", 2}, {"Baud", 1}});
    EXPECT_TRUE(crew.hasSent(QByteArray::fromHex("0100 ff 09 82 02 ff")));
}

TEST(PacketRadios, TheUhfModemGetsFrequencyAndPower)
{
    Crew crew(javad);
    crew.tuneRadio("Digital UHF radio", "Radio", {{"Frequency", 461.025}, {"Transmit Power", 0}});
    for (const char *setting : {"freq,461025000", "pwr,20", "prot,trmrx", "trm/space,12500"})
        EXPECT_TRUE(crew.hasSent(setting)) << setting;
}

TEST(PacketRadios, TheControllersRadioGetsChannelAndPower)
{
    Crew crew(chc);
    crew.tuneRadio("Built-in UHF radio", "Radio Setup", {{"Channel", 7}, {"Transmit Power", 2}});
    EXPECT_TRUE(crew.hasSent(QByteArray::fromHex("40 86 79 01 00 07")));
    EXPECT_TRUE(crew.hasSent(QByteArray::fromHex("40 75 8a 01 00 04")));
}
