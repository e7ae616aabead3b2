#include "foundation/text.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/profile/g2config.h"
#include "text_gnss_drivers.h"

INSTANTIATE_TEST_SUITE_P(Altus, EveryReceiver,
    testing::Values(ReceiverRow{.name = "Aps3", .model = 0x10001, .hasModem = true, .knowsAntenna = true},
        ReceiverRow{
            .name = "Aps3Rev2", .model = 0x10002, .hasModem = true, .knowsAntenna = true, .failsEveryStep = true},
        ReceiverRow{.name = "Smt888", .model = 0x40000001, .format = FormatCmr},
        ReceiverRow{.name = "Smt888Rev2", .model = 0x40000002, .format = FormatRtcm2},
        ReceiverRow{.name = "G3100", .model = 0x40000004}),
    nameOfRow);

namespace {

constexpr quint32 olderModel = 0x10001, model = 0x10002;
constexpr G2Verdict accepted = G2Verdict::Accepted, refused = G2Verdict::Refused;

} // namespace

TEST(Altus, AnAntennaHeightThatWasNotTakenGivesNoWrongPosition)
{
    ReceiverRig rig(model);
    ASSERT_EQ(rig.connect(), accepted);
    rig.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
    rig.setup.Profile.Antenna.AntHeight = 1.5;
    rig.driver().SetSetup(rig.setup);
    rig.receiver.failNext("setAntennaOffset", SimulatedReceiver::Refuse);
    EXPECT_EQ(rig.driver().SetAntenna(), refused);
    EXPECT_TRUE(rig.measuresMark()); // the program corrects the height itself

    rig.receiver.failNext("setAntennaOffset", SimulatedReceiver::AnswerLate);
    EXPECT_EQ(rig.driver().SetAntenna(), G2Verdict::NoAnswer);
    EXPECT_EQ(rig.nextPosition(~0).value().Position.SolutionType, SOLUTION_NONE);
    EXPECT_EQ(rig.driver().SetAntenna(), accepted);
    EXPECT_TRUE(rig.measuresMark());
}

TEST(Altus, AnotherAntennaIsNotTakenForTheOneThatTheEngineKnows)
{
    ReceiverRig rig(model);
    rig.receiver.with([](ReceiverWorld &world) { world.knowsAntenna = true; });
    const CGPSConfig config;
    for (const auto &[id, type] : {std::pair(101, "APS_APS-3       NONE"), {100, "USER_DEFINED"}, {101, "APS_APS-3"},
             {102, "SEP_POLANT+_GG  NONE"}, {104, "G3100"}}) {
        rig.setup.Antenna = *config.Antennas.FindById(id);
        rig.setup.Antenna->PhaseCentreL1 = rig.receiver.world().phaseCentre * 1000;
        rig.setup.Profile.Antenna.AntModel = id;
        if (id == 101 && rig.receiver.commands().isEmpty())
            ASSERT_EQ(rig.connect(), accepted);
        rig.driver().SetSetup(rig.setup);
        ASSERT_EQ(rig.driver().SetAntenna(), accepted) << type;
        EXPECT_TRUE(rig.measuresMark()) << type;
        EXPECT_GT(rig.timesSent(QByteArray("\"") + type), 0) << type;
    }
}

TEST(Altus, TellsOfItselfItsBatteriesAndItsSky)
{
    ReceiverRig rig(model);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().QueryReceiverInfo(), accepted);
    EXPECT_EQ(
        rig.data.Hardware.PowerTexts, (std::array<QString, 3>{"7.9 V (75%) In Use", "Not Present", "12.4 V Stand By"}));
    EXPECT_EQ(rig.data.Hardware.IdentTexts[2], "3001234");
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    ASSERT_EQ(rig.data.Satellites.GetCount(), 9);
    EXPECT_EQ(rig.data.Satellites.List[6], (G2DataSatellite{2, 150, 55, {44}, 1, SYSTEM_GLONASS}));
    EXPECT_FALSE(rig.data.Satellites.List[8].Used);
    EXPECT_EQ(rig.timesSent("setPVTMode, Rover, standalone+sbas+rtkfloat+rtkfixed+dgps"), 1);

    ASSERT_EQ(rig.driver().SetConstellations(0), accepted); // switches GLONASS off
    rig.receiver.setSplitting(true); // so that the sentences arrive some time after the answer
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    EXPECT_EQ(rig.data.Satellites.GetCount(), 6);
}

TEST(Altus, LogsListsAndDeletes)
{
    ReceiverRig rig(model);
    rig.receiver.with([](ReceiverWorld &world) { world.files["old one.sbf"] = 4096; });
    ASSERT_EQ(rig.connect(), accepted);
    G2Base &driver = rig.driver();
    EXPECT_EQ(driver.StartLogging("a, b", 16, 0), refused);
    ASSERT_EQ(driver.StartLogging("day1", 64, 0), accepted);
    EXPECT_EQ(rig.timesSent("SatVisibility, sec5"), 1);
    QString name;
    EXPECT_EQ(driver.GetCurrentLogFile(name), accepted);
    EXPECT_EQ(name, "day1.sbf");
    EXPECT_EQ(driver.State().Files.MemoryFree, 5859375);
    EXPECT_EQ(driver.MarkEvent(G2Event::End, "7", "pin \"A\";x"), accepted);
    EXPECT_TRUE(rig.receiver.world().logComments.last().startsWith("END_POINT;7;pin _A__x;2.11"));
    EXPECT_EQ(driver.DeleteLoggedFiles(name), refused);
    EXPECT_EQ(driver.StopLogging(), accepted);
    EXPECT_EQ(rig.timesSent("setFileNaming, DSK1, IGS24H, \"log\""), 1);
    EXPECT_EQ(driver.DeleteLoggedFiles("all"), refused);
    EXPECT_EQ(driver.DeleteLoggedFiles(name), accepted);
    EXPECT_EQ(driver.ListLoggedFiles(), accepted);
    ASSERT_EQ(driver.State().Files.GetFileCount(), 1);
    EXPECT_EQ(driver.State().Files.List[0].Name, "old one.sbf");
    EXPECT_EQ(driver.State().Files.List[0].Size, 4);
}

TEST(Altus, NeverRepeatsARefusedPin)
{
    for (const quint32 code : {olderModel, model}) {
        ReceiverRig rig(code);
        useModem(rig);
        rig.setup.Profile.Gsm.GSMPIN = "1111";
        ASSERT_EQ(rig.connect(), accepted);
        for (int attempt = 0; attempt < 3; ++attempt)
            EXPECT_EQ(rig.driver().SetupCorrectionLink({}), refused);
        EXPECT_EQ(rig.receiver.world().wrongPins, 1);
        EXPECT_EQ(rig.failures.value(0), CLoadStr(text::SimPinRefused));
        EXPECT_EQ(rig.failures.value(1), CLoadStr(text::NoMobileSignal));
        EXPECT_TRUE(rig.measuresMark());
    }
}

TEST(Altus, ItsModemReachesServersOrSaysWhyNot)
{
    const struct {
        int source;
        const char *password;
        const char *mountpoint;
        G2Verdict verdict;
    } rows[] = {
        {SourceNetworkClient, "s3cretword", nullptr, accepted},
        {SourceNtripServer, "s3cretword", nullptr, accepted},
        {SourceNtripServer, "wrong", nullptr, refused},
        {SourcePentax, "", nullptr, refused},
        {SourceNtripClient, "wrong", "HILL", refused},
        {SourceNtripClient, "s3cretword", "GONE", refused},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(&row - rows);
        ReceiverRig rig(model);
        useModem(rig);
        rig.setup.Profile.Modem.MobileMode = row.source;
        rig.setup.Profile.Ntrip.NTRIPPassword = row.password;
        rig.setup.Profile.Network = {"server.example", 5000, "crew", row.password, true};
        ASSERT_EQ(rig.connect(), accepted);
        G2Verdict verdict = rig.driver().SetupCorrectionLink({});
        if (row.mountpoint)
            verdict = both(verdict, rig.driver().ConnectMountpoint(row.mountpoint, FormatRtcm3, false));
        EXPECT_EQ(verdict, row.verdict);
        EXPECT_EQ(rig.failures.isEmpty(), isAccepted(verdict));
        EXPECT_TRUE(rig.measuresMark(isAccepted(verdict) ? SOLUTION_FIXED : SOLUTION_AUTONOMOUS));
    }
}

TEST(Altus, ReadsAndWritesItsPreciseService)
{
    ReceiverRig rig(model);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_TRUE(rig.driver().Setup().Model.LinkModes & LinkPrecise);
    ASSERT_EQ(rig.driver().QueryLBand(), accepted);
    const G2DataLBandConfig &band = rig.driver().State().LBandConfig;
    ASSERT_EQ(band.GetBeamCount(), 5);
    EXPECT_EQ(band.Beams[1].Name, "AORW");
    EXPECT_EQ(band.Beams[1].Frequency, 1539892500);
    EXPECT_EQ(band.SelectedBeam, 2);
    EXPECT_EQ(band.SubscriberId, "70412");
    EXPECT_EQ(band.AccessText2, "None");
    EXPECT_EQ(rig.driver().ConfigureLBand(), accepted);
    EXPECT_EQ(rig.timesSent("setLBandSelectMode, manual, LBAS1, User1"), 1);
}

TEST(Altus, ThePortOpenedToTheRadioStaysSoUntilItIsNeeded)
{
    ReceiverRig rig(model);
    rig.setup.Profile.CorrectionMode = LinkDirectPort;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_EQ(rig.driver().Shutdown(false), accepted);
    EXPECT_EQ(rig.receiver.commands().last(), "setDataInOut, COM3, DC2, DC1");
    EXPECT_EQ(rig.driver().CloseCorrectionLink(), accepted);
    EXPECT_TRUE(rig.measuresMark());
}
