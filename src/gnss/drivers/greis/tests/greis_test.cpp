#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/greis/greismessages.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "radios/simulatedradios.h"

namespace {

constexpr G2Verdict accepted = G2Verdict::Accepted;
constexpr quint32 triumph = 0x80001, grx1 = 0x1000001, legacy = 0x4000004;

/// These receivers report no date, so the simulated world must have that of the handheld.
void today(ReceiverRig &rig)
{
    rig.receiver.with([](ReceiverWorld &world) {
        world.utc = QDateTime::fromSecsSinceEpoch(QDateTime::currentSecsSinceEpoch(), Qt::UTC);
    });
}

struct Rig : ReceiverRig {
    explicit Rig(quint32 model) : ReceiverRig(model) { today(*this); }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Greis, EveryReceiver,
    testing::Values(ReceiverRow{.name = "Triumph",
                        .model = triumph,
                        .hasModem = true,
                        .failsEveryStep = true,
                        .prepare = today,
                        .internetSources = {{SourceNtripClient, 2}, {SourceNetworkClient, 2}}},
        ReceiverRow{.name = "Grx1",
            .model = grx1,
            .hasModem = true,
            .prepare = today,
            .internetSources = {{SourceNtripClient, 2}, {SourceNetworkClient, 2}}},
        ReceiverRow{.name = "Gr3", .model = 0x4000001, .failsEveryStep = true, .prepare = today},
        ReceiverRow{.name = "Hiper", .model = 0x4000002, .format = FormatCmrPlus, .prepare = today},
        ReceiverRow{.name = "Legacy", .model = legacy, .format = FormatRtcm2, .prepare = today},
        ReceiverRow{.name = "Odyssey", .model = 0x4000008, .format = FormatCmr, .prepare = today}),
    nameOfRow);

TEST(Greis, ReadsAnglesTimesAndPowers)
{
    EXPECT_NEAR(*greis::ParseGreisAngle("S33d52m10.123456s"), -33.869479, 1e-6);
    EXPECT_FALSE(greis::ParseGreisAngle("N33d52m"));
    EXPECT_EQ(greis::angleText(-33.5, 'N', 'S'), "S33d30m00.00000s");
    EXPECT_EQ(greis::angleText(150.9999999999, 'E', 'W'), "E151d0m00.00000s");
    const QDateTime midnight(QDate(2026, 6, 2), QTime(0, 0), Qt::UTC);
    EXPECT_EQ(greis::ParseGreisTime("235959.00", midnight.addSecs(3)), midnight.addSecs(-1));
    EXPECT_EQ(greis::ParseGreisTime("000001.00", midnight.addSecs(-3)), midnight.addSecs(1));
    for (const auto &[milliwatts, dbm] :
        {std::pair{1000, 30}, {100, 20}, {10, 15}, {2000, 30}, {500, 26}, {501, 27}, {398, 26}, {450, 26}})
        EXPECT_EQ(greis::uhfDbm(milliwatts), dbm);
}

TEST(Greis, TakesTheYoungestLink)
{
    G2DataCorrection link;
    EXPECT_TRUE(greis::readLink(MessageFields("DL000,DLINK,2,{A,C,0001,003,9,0,4},{B,T,0017,001,120,0,2}"), link));
    EXPECT_EQ(link.CorrectionType + link.ReferenceId, "RTCM30017");
    EXPECT_FALSE(greis::readLink(MessageFields("DL000,DLINK,0"), link));
    EXPECT_EQ(link.CorrectionType, "None");
}

TEST(Greis, TellsAboutItselfAndLogs)
{
    for (const quint32 model : {triumph, grx1}) {
        Rig rig(model);
        rig.receiver.with([](ReceiverWorld &world) {
            for (int i = 0; i < 100; ++i)
                world.files["old" + QByteArray::number(i)] = 2500;
        });
        ASSERT_EQ(rig.connect(), accepted);
        G2Base &driver = rig.driver();
        ASSERT_EQ(both(driver.QueryReceiverInfo(), driver.RequestSatellites()), accepted);
        EXPECT_EQ(rig.data.Hardware.IdentTexts[2], "3.4.0, Jan 2012");
        EXPECT_EQ(rig.data.Hardware.PowerTexts[1], "7.2V");
        EXPECT_EQ(rig.data.Satellites.GetCount(), 9);
        ASSERT_TRUE(rig.nextPosition());
        EXPECT_NEAR(rig.data.Satellites.PDOP, 1, 1e-9);
        EXPECT_NEAR(rig.data.Position.Speed, 10, 1e-9);
        EXPECT_EQ(rig.data.Position.VectorCovariance[7], 6e-5);

        EXPECT_NE(driver.StartLogging("a;set,/par/reset", 16, 0), accepted);
        ASSERT_EQ(driver.StartRawLogging("day1", 16, 0), accepted);
        EXPECT_EQ(driver.MarkEvent(G2Event::Begin, "10\"", "pin"), accepted);
        EXPECT_EQ(rig.receiver.world().logComments.first(), "\"_SIT=10_\"");
        QString current;
        ASSERT_EQ(both(driver.GetCurrentLogFile(current), driver.QueryMemory()), accepted);
        EXPECT_EQ(current, "day1");
        ASSERT_EQ(driver.State().Files.GetFileCount(), 101);
        EXPECT_EQ(driver.State().Files.List.back().Size, 2);
        EXPECT_EQ(driver.State().Files.MemoryTotal, 1024);
        ASSERT_EQ(driver.StopLogging(), accepted);
        EXPECT_EQ(driver.DeleteLoggedFiles("*"), accepted);
        EXPECT_TRUE(rig.receiver.world().files.isEmpty());
    }
}

TEST(Greis, WritesBackToTheUhfModemWhatItRead)
{
    Rig rig(triumph);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.CorrectionPort.Port = 2;
    rig.setup.Profile.Radio.RadioModel = 0x2000;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    const G2LinkRequest write{G2LinkTask::WriteRadio, rig.driver().State().RadioConfig};
    ASSERT_EQ(rig.driver().SetupCorrectionLink(write), accepted);
    for (const char *sent : {"freq,438125000", "pwr,27", "prot,trmrx", "trm/scr,1", "trm/space,12500"})
        EXPECT_EQ(rig.timesSent(sent), 1) << sent;
    rig.receiver.failNext("freq,", SimulatedReceiver::Refuse);
    EXPECT_NE(rig.driver().SetupCorrectionLink(write), accepted);
}

TEST(Greis, ReachesANetworkServerOnlyWithASignal)
{
    for (const auto &[model, signal] : {std::pair{triumph, 17}, {grx1, 17}, {grx1, 99}}) {
        Rig rig(model);
        useModem(rig);
        rig.setup.Profile.Modem.MobileMode = SourceNetworkClient;
        rig.setup.Profile.Network = {"192.0.2.7", 8000, {}, {}};
        rig.receiver.with([quality = signal](ReceiverWorld &world) { world.signalQuality = quality; });
        ASSERT_EQ(rig.connect(), accepted);
        EXPECT_EQ(isAccepted(rig.driver().SetupCorrectionLink({})), signal != 99);
        EXPECT_TRUE(rig.measuresMark(signal == 99 ? SOLUTION_AUTONOMOUS : SOLUTION_FIXED));
    }
}

TEST(Greis, TunesTheRadioOnItsPortAndThenTakesItsCorrections)
{
    using enum SimulatedRadio::Make;
    const struct {
        quint32 model;
        int type;
        SimulatedRadio::Make make;
        int channel, inRadio;
    } rows[] = {{triumph, RadioSoh, Soh, 5, 5}, {triumph, RadioAdl, Adl, 5, 5}, {triumph, RadioSatel, Satel, -1, 3},
        {triumph, RadioPacificCrestByPort, PacificCrest, 5, 5}, {grx1, RadioSoh, Soh, 5, 5},
        {grx1, RadioAdl, Adl, 5, 5}, {grx1, RadioSatel, Satel, -1, 3},
        {grx1, RadioPacificCrestDirect, PacificCrestDirect, 2, 5}, {legacy, RadioPacificCrest, PacificCrest, 5, 5}};
    for (const auto &row : rows) {
        SCOPED_TRACE(testing::Message() << std::hex << row.model << " with " << row.type);
        SimulatedRadio radio(row.make);
        radio.settings["rfsw"] = 1; // still switched to the GSM modem
        Rig rig(row.model);
        rig.setup.Profile.CorrectionMode = LinkRadio;
        rig.setup.Profile.CorrectionMsg = FormatCmr;
        rig.setup.Profile.Radio.RadioModel = row.type;
        rig.receiver.with([&](ReceiverWorld &world) {
            world.radio = std::bind_front(&SimulatedRadio::take, &radio);
            world.onAir = WorldFormat::Cmr;
        });
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        G2LinkRequest write{G2LinkTask::WriteRadio, rig.driver().State().RadioConfig};
        write.Radio->SelectChannel(row.channel);
        write.Radio->Frequency = 450'125'000;
        ASSERT_EQ(rig.driver().SetupCorrectionLink(write), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));
        rig.receiver.with([&](ReceiverWorld &) {
            EXPECT_EQ(radio.stored["chan"], row.inRadio);
            EXPECT_EQ(radio.stored["hertz"] == 450'125'000, row.make == Satel);
            EXPECT_EQ(radio.stored["rfsw"] == 0, row.make == PacificCrestDirect);
            EXPECT_FALSE(radio.isInCommandMode);
        });
    }
}

TEST(Greis, AHoppingRadioGetsTheProfilesChannel)
{
    SimulatedRadio radio(SimulatedRadio::Hopping);
    Rig rig(0x4000002);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.Radio.RadioModel = RadioHopping;
    rig.setup.Profile.Radio.RadioChannel = 4;
    rig.receiver.with([&](ReceiverWorld &world) { world.radio = std::bind_front(&SimulatedRadio::take, &radio); });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_EQ(rig.timesSent("fh/type,1"), 1); // type 1 is a rover
    EXPECT_EQ(rig.receiver.with([&](ReceiverWorld &) { return radio.settings["chan"]; }), 4);
}
