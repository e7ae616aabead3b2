#include "foundation/text.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "scriptedcaster.h"
#include "text_gnss_base.h"
#include "text_gnss_keyword.h"

namespace {

constexpr quint32 s9 = 0x2000002, zenith = 0x80010001;
constexpr G2Verdict accepted = G2Verdict::Accepted;

ReceiverRow row(const char *name, quint32 model, int format)
{
    return {.name = name,
        .model = model,
        .format = format,
        .hasModem = format == FormatRtcm3,
        .knowsAntenna = model != s9,
        .failsEveryStep = format == FormatRtcm3,
        .setting = [](G2Base &driver) { return driver.SetConstellations(SYSTEM_GLONASS); }};
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Geomax, EveryReceiver,
    testing::Values(row("S9", s9, FormatRtcm3), row("Zenith", zenith, FormatRtcm3), row("G4", 0x80020001, FormatCmr)),
    nameOfRow);

TEST(Geomax, SendsItsOwnAntennaAndLeavesARoversServerAlone)
{
    ReceiverRig rig(zenith);
    rig.setup.Antenna->Id = 175;
    rig.setup.Antenna->PhaseCentreL1 = 80.4;
    rig.setup.Antenna->PhaseCentreL2 = 90.4;
    rig.setup.Profile.Ppp.PPPIPAddress = "base.example";
    ASSERT_EQ(rig.connect(), accepted);
    for (const char *command : {"SET,DEVICE.ANT_HEIGHT,2000", "SET,ANTENNA.HL2,200", "SET,ANTENNA.HL1,100"})
        EXPECT_TRUE(rig.receiver.commands().contains(command)) << command;
    EXPECT_EQ(rig.driver().Setup().Profile.Ppp.PPPIPAddress, "base.example");
    EXPECT_TRUE(rig.driver().State().HasConstellations(SYSTEM_BDS));
    ASSERT_TRUE(rig.nextPosition() && rig.nextPosition());
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    EXPECT_EQ(rig.data.Satellites.GetCount(), 9);
    EXPECT_EQ(std::ranges::count(rig.data.Satellites.List, 1, &G2DataSatellite::Used), 7);
}

TEST(Geomax, TellsOnceThatConnectingHasEndedABase)
{
    for (const quint32 model : {s9, zenith}) {
        ReceiverRig rig(model, InstrumentKind::GnssReference);
        rig.setup.Profile.CorrectionMsg = FormatRtcm3;
        const auto countNotices = [&] { return rig.messages.count(CLoadStr(text::BaseEndedByConnecting)); };
        ASSERT_EQ(rig.connect(), accepted);
        EXPECT_EQ(countNotices(), 0);
        ASSERT_EQ(rig.driver().BecomeBase(rig.baseRequest()), accepted);
        for (int connections = 0; connections < 2; ++connections) {
            rig.destroyDriver();
            ASSERT_EQ(rig.connect(), accepted);
            EXPECT_FALSE(rig.receiver.world().broadcast);
            EXPECT_EQ(countNotices(), 1);
        }
    }
}

TEST(Geomax, KeepsItsCalibrationWhileNoneIsEntered)
{
    ReceiverRig rig(zenith);
    rig.setup.Antenna = *G2AntennaList().FindById(175);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.timesSent("SET,ANTENNA.TYPE,GMXZENITH"), 1);
    EXPECT_EQ(rig.timesSent("SET,ANTENNA.HL"), 0);
}

TEST(Geomax, TakesCorrectionsAtItsDataPortWhereTheModelHasOne)
{
    const ScriptedCaster server([](ScriptedCaster::Caller &caller) {
        while (caller.send(stationMessage({WorldFormat::Rtcm3, {51.1, -115.3, 1300}, 17})) && caller.stay(20)) {
        }
    });
    for (const auto &[routes, link] : {std::pair(3, "CUR_DATALINK,EXT"), std::pair(2, "CUR_DATALINK,BLUE")}) {
        ReceiverRig rig(s9);
        structProfileG2 &profile = rig.setup.Profile;
        rig.setup.Model.InternetDataRoutes = routes;
        profile.CorrectionMode = LinkInternet;
        profile.CorrectionMsg = FormatRtcm3;
        profile.InternetMode = SourceNetworkClient;
        profile.Network.NetworkIPAddress = "127.0.0.1";
        profile.Network.NetworkPort = server.port();
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));
        EXPECT_EQ(rig.timesSent(link), 1);
    }
}

TEST(Geomax, AsksForItsBaseAndTellsTheVectorFromIt)
{
    ReceiverRig rig(zenith);
    rig.setup.Profile.CorrectionMsg = FormatRtcm3;
    const WorldPlace mark = rig.receiver.world().mark, base = mark.raised(-100);
    rig.receiver.with([&](ReceiverWorld &world) {
        world.knowsAntenna = true;
        world.onAir = WorldFormat::Rtcm3;
        world.receivedBasePosition = {WorldFormat::Rtcm3, base, 17};
    });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    ASSERT_TRUE(rig.processUntil([&] { return rig.data.Correction.ReceivedCount > 4; }));
    rig.setup.Clock.skip(5000);
    ASSERT_TRUE(rig.processUntil([&] { return rig.data.Position.Vector[2] != 0; }));
    EXPECT_NEAR(rig.data.Position.Vector[2], mark.earthCentred()[2] - base.earthCentred()[2], 0.001);
    EXPECT_EQ(rig.data.Correction.StatusText, "Health: 50%");
}

TEST(Geomax, LogsOrTellsWhyNot)
{
    ReceiverRig rig(s9);
    ASSERT_EQ(rig.connect(), accepted);
    rig.receiver.failNext("STARTRECORD", SimulatedReceiver::Refuse);
    EXPECT_NE(rig.driver().StartLogging("P1", 256, 0), accepted);
    EXPECT_EQ(rig.failures, QStringList{CLoadStr(text::RecordStatus508)});
    EXPECT_EQ(rig.driver().StartLogging("P1", 4, 0), accepted);
    EXPECT_EQ(rig.receiver.world().loggingFile, "P1");
    EXPECT_EQ(rig.timesSent("INTERVAL,15S") + rig.timesSent("INTERVAL,5HZ"), 2);
    rig.receiver.failNext("FORMAT", SimulatedReceiver::Ignore);
    EXPECT_EQ(rig.driver().FormatStorage(), G2Verdict::NoAnswer);
}

TEST(Geomax, IsNotConnectedToACasterWhoseFormatItRefuses)
{
    const ScriptedCaster caster([](ScriptedCaster::Caller &caller) {
        if (caller.readUntil().startsWith("GET / "))
            return void(caller.send(ReceiverWorld().sourceTable()));
        caller.send("ICY 200 OK\r\n");
        while (caller.send("corrections") && caller.stay(20)) {
        }
    });
    ReceiverRig rig(zenith);
    rig.setup.Profile.CorrectionMode = LinkInternet;
    rig.setup.Profile.CorrectionMsg = FormatRtcm3;
    rig.setup.Profile.Ntrip = {"127.0.0.1", caster.port(), "crew", "s3cretword", "HILL"};
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, false), accepted);
    rig.receiver.failNext("DIFF_TYPE", SimulatedReceiver::Refuse);
    EXPECT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, false), G2Verdict::Refused);
}

TEST(Geomax, GivesUpOnACasterThatNeverLetsItIn)
{
    ReceiverRig rig(zenith);
    useModem(rig);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.driver().ConnectMountpoint("NOWHERE", 0, true), G2Verdict::Refused);
    EXPECT_TRUE(rig.nextPosition());
}

TEST(Geomax, ReadsItsRadioAndItsBasePosition)
{
    ReceiverRig rig(s9, InstrumentKind::GnssReference);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.Radio.RadioModel = 0x100000;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    EXPECT_DOUBLE_EQ(rig.driver().State().RadioConfig.Frequency, 440.125e6);
    ASSERT_EQ(rig.driver().SetupCorrectionLink(rig.baseRequest()), accepted);
    G2DataPosGeod reported;
    ASSERT_EQ(rig.driver().QueryBasePosition(reported), accepted);
    EXPECT_LT(rig.receiver.world().antenna().metresTo({reported.Latitude, reported.Longitude, reported.Height}), 0.001);
}
