#include "foundation/text.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/navcom/navcomblocks.h"
#include "gnss/drivers/navcom/starfiredatum.h"
#include "scriptedcaster.h"
#include "text_gnss_keyword.h"

namespace {

constexpr quint32 model = 0x20000001;
constexpr G2Verdict accepted = G2Verdict::Accepted;

ScriptedCaster starFireCaster(bool streams)
{
    return ScriptedCaster([streams](ScriptedCaster::Caller &caller) {
        if (caller.readUntil().startsWith("GET / "))
            caller.send(ReceiverWorld().sourceTable());
        else if (streams && caller.send("ICY 200 OK\r\n"))
            while (caller.send("STARFIRE") && caller.stay(20)) {
            }
    });
}

QString addressOf(const ScriptedCaster &caster) { return QString::asprintf("127.0.0.1:%d", caster.port()); }

G2Verdict switchServiceOn(ReceiverRig &rig, bool overIp)
{
    G2DataLBandConfig config;
    config.PppEnabled = config.PppService = 1;
    config.ServiceSource = overIp;
    rig.driver().SetLBandConfig(config);
    return rig.driver().ConfigureLBand();
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Navcom, EveryReceiver,
    testing::Values(ReceiverRow{.name = "Sf3040", .model = model, .failsEveryStep = true},
        ReceiverRow{.name = "Sf3050", .model = 0x20000002, .format = FormatCmr}),
    nameOfRow);

// The expected positions were computed with PROJ's time-dependent Helmert transformation (coordinate frame convention).
TEST(Navcom, ShiftsStarFirePositionsAsProjDoes)
{
    const G2DataPosGeod place{51.089, -115.359, 1310};
    const std::pair<int, WorldPlace> cases[]
        = {{2, {51.08902431230, -115.35898675496, 1313.39493}}, {3, {51.08899634971, -115.35897855296, 1310.39715}},
            {4, {51.08900923335, -115.35903551080, 1310.35309}}, {0, {51.089, -115.359, 1310}}};
    for (const auto &[mode, expected] : cases) {
        const structLBandG2 settings{
            false, 0, 0, 0, 0, 0, mode, 2000, 1, -2, 3, 0.01, -0.02, 0.03, 5, 1, -2, 3, 0.001, -0.002, 0.003, 0.5};
        const QDate day(2024, 7, 1);
        const G2DataPosGeod there = shiftStarFireDatum(place, settings, StarFireDatumDirection::ToProfile, day);
        const G2DataPosGeod back = shiftStarFireDatum(there, settings, StarFireDatumDirection::ToReceiver, day);
        EXPECT_LT(expected.metresTo({there.Latitude, there.Longitude, there.Height}), 1e-4) << mode;
        EXPECT_LT(WorldPlace({51.089, -115.359, 1310}).metresTo({back.Latitude, back.Longitude, back.Height}), 1e-4);
    }
}

TEST(Navcom, ADeadCasterFailsOverToTheSecond)
{
    const ScriptedCaster dead = starFireCaster(false), alive = starFireCaster(true);
    ReceiverRig rig(model);
    rig.setup.Profile.LBand.LBandDatumTransMode = 2;
    rig.setup.Profile.LBand.LBandDatumTransZ = 1.5;
    rig.setup.Profile.LBand.LBandDatumRefYear = 2016;
    rig.setup.Profile.LBand.LBandDatumTransZRate = 100; // millimetres per year
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(switchServiceOn(rig, true), G2Verdict::Refused);
    EXPECT_EQ(rig.failures, QStringList{CLoadStr(text::StarFireCastersMissing)});
    EXPECT_TRUE(rig.measuresMark(SOLUTION_AUTONOMOUS)); // autonomous positions are not shifted

    rig.setup.Services.StarFirePrimaryCaster = addressOf(dead);
    rig.setup.Services.StarFireBackupCaster = addressOf(alive);
    rig.driver().SetSetup(rig.setup);
    ASSERT_EQ(switchServiceOn(rig, true), accepted);
    ASSERT_TRUE(rig.nextPosition(SOLUTION_PRECISE1));
    const G2DataPosGeod &place = rig.data.Position.Geodetic;
    const double years = 10 + rig.receiver.world().utc.date().dayOfYear() / 365.0; // by the receiver's clock
    EXPECT_NEAR(
        rig.receiver.world().mark.metresTo({place.Latitude, place.Longitude, place.Height}), 1.5 + years / 10, 0.002);
    EXPECT_GT(dead.callers(), 1);
}

TEST(Navcom, GoesOverToTheInternetWhenTheSatelliteStaysLost)
{
    const ScriptedCaster caster = starFireCaster(true);
    ReceiverRig rig(model);
    rig.setup.Services.StarFireBackupCaster = addressOf(caster);
    rig.setup.Profile.LBand.LBandSourceAutoSwitch = true;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().QueryLBand(), accepted);
    ASSERT_EQ(switchServiceOn(rig, false), accepted);
    EXPECT_EQ(rig.timesSent("X_ON"), 1);
    ASSERT_TRUE(rig.nextPosition(SOLUTION_AUTONOMOUS));
    rig.setup.Clock.skip(300'000);
    EXPECT_TRUE(rig.nextPosition(SOLUTION_PRECISE1));
    EXPECT_TRUE(rig.messages.contains(CLoadStr(text::StarFireIpStarted)));
}

TEST(Navcom, NeverDeletesTheFileThatIsBeingLogged)
{
    ReceiverRig rig(model);
    rig.receiver.with([](ReceiverWorld &world) { world.files["log1.nav"] = 2048; });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().StartRawLogging("mine", 1, 0), accepted);
    EXPECT_EQ(rig.driver().State().CurrentLogFile, "LOG2.NAV");
    EXPECT_EQ(rig.timesSent("[OUTPUT]MEAS1B,ONTIME,0.10,FH1"), 1); // the receiver's licence allows 10 Hz
    EXPECT_EQ(rig.driver().State().Files.List.at(0).Size, 2);
    EXPECT_EQ(rig.driver().State().Files.MemoryFree, 1200000);
    EXPECT_NE(rig.driver().DeleteLoggedFiles("log2.nav"), accepted);
    rig.receiver.failNext("[FSDIR]", SimulatedReceiver::Refuse);
    EXPECT_NE(rig.driver().DeleteLoggedFiles("log2.nav"), accepted);
    EXPECT_EQ(rig.driver().DeleteLoggedFiles("*"), accepted);
    EXPECT_EQ(rig.receiver.world().files.keys(), QByteArrayList{"log2.nav"});
    ASSERT_EQ(rig.driver().StopLogging(), accepted);
    rig.receiver.failNext("[FSFORMAT]", SimulatedReceiver::Refuse);
    EXPECT_EQ(rig.driver().FormatStorage(), G2Verdict::Refused);
    EXPECT_EQ(rig.driver().FormatStorage(), accepted);
}

TEST(Navcom, TellsOfItsSkyItsCourseAndItsBase)
{
    ReceiverRig rig(model);
    rig.receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Cmr; });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_TRUE(rig.nextPosition(SOLUTION_FIXED));
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    ASSERT_EQ(rig.driver().QueryLinkStatus(), accepted);
    EXPECT_EQ(rig.data.Satellites.List,
        (std::vector<G2DataSatellite>{
            {2, 40, 62, {44, 40}, 1, SYSTEM_GPS}, {2, 150, 55, {0, 0, 0, 0, 41}, 1, SYSTEM_GLONASS}}));
    EXPECT_DOUBLE_EQ(rig.data.Satellites.PDOP, std::sqrt(5));
    EXPECT_DOUBLE_EQ(rig.data.Position.Course, 90);
    EXPECT_EQ(rig.data.Correction.ReferenceId, "2047");
    EXPECT_EQ(rig.data.Correction.ReferencePosition, (G2DataPosGeod{-33.5, -70.25, 567.8}));
}

TEST(Navcom, CutsCorrectionsIntoPackets)
{
    const QByteArray packets = navcom::correctionPackets(QByteArray(1000, 'x'), navcom::PacketContents::Cmr);
    EXPECT_EQ(packets.size(), 505 + 505 + 65);
    EXPECT_EQ(packets.right(65).left(19), "[PACKB]" + QByteArray::fromHex("3300CCFF 0000000000 04 00 2D"));
}

TEST(Navcom, TakesTheSubscriptionThatEndsLast)
{
    const QByteArray data
        = QByteArray::fromHex("03 0000000000  0100 00000000 0100 1027 0040 0000 0000"
                              "0203 00000000 0200 0000 0080 0000 1E00  0004 00000000 0100 FFFF 0040 0000 0000");
    G2DataLBand band;
    navcom::readSubscription({"SFLICENSEB", {}, 3, data}, QDate(2026, 6, 1), band);
    EXPECT_EQ(band.LicenseEnd.date(), QDate(2026, 7, 1));
    EXPECT_EQ(
        band.LicenseText + band.LicenseText2 + band.AreaText + band.NetworkText, "PreciseRun-timeGlobal LicenseNet 2");
}
