#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/hemisphere/hemispherereplies.h"
#include "gnss/worldsentences.h"
#include "scriptedcaster.h"

namespace {

constexpr quint32 crescent = 0x40001, withFlash = 0x40002, withCard = 0x40004;
constexpr G2Verdict accepted = G2Verdict::Accepted;

void useSbas(ReceiverRig &rig) { rig.setup.Profile.CorrectionMode = LinkSbas; }
void namePorts(ReceiverRig &rig) { rig.setup.Model.PortNames = {"PORTA", "PORTB", "PORTC"}; }

void hear(ReceiverRig &rig, const QByteArray &line) { rig.driver().ParseMessage(line.trimmed()); }

} // namespace

INSTANTIATE_TEST_SUITE_P(Hemisphere, EveryReceiver,
    testing::Values(ReceiverRow{.name = "Crescent",
                        .model = crescent,
                        .bestSolution = SOLUTION_DGPS,
                        .isBase = false,
                        .failsEveryStep = true,
                        .prepare = useSbas},
        ReceiverRow{
            .name = "WithFlash", .model = withFlash, .format = FormatCmr, .failsEveryStep = true, .prepare = namePorts},
        ReceiverRow{.name = "WithCard", .model = withCard, .hasModem = true, .prepare = namePorts}),
    nameOfRow);

TEST(Crescent, ShowsAPositionWithoutDeviationsUntilTheyCome)
{
    ReceiverRig rig(crescent);
    ReceiverWorld world;
    for (int epoch = 0; epoch < 3; ++epoch) {
        world.utc = world.utc.addSecs(1);
        hear(rig, ggaOf(world, 2));
    }
    ASSERT_EQ(rig.positions.size(), 2u); // two for three epochs: the first one waited for its deviations
    EXPECT_EQ(rig.data.Position.SolutionType, SOLUTION_DGPS);
    EXPECT_EQ(rig.data.Position.Geodetic.SigmaHeight, 0);
    hear(rig, gstOf(world));
    world.utc = world.utc.addSecs(1);
    hear(rig, ggaOf(world, 2));
    hear(rig, gstOf(world));
    ASSERT_EQ(rig.positions.size(), 3u);
    EXPECT_EQ(rig.data.Position.Geodetic.SigmaHeight, 0.015);
}

// Its position is the only thing that it can report about an SBAS link, and each measurement asks for the link.
TEST(Crescent, KeepsSendingPositionsWhileItsLinkIsAskedFor)
{
    ReceiverRig rig(crescent);
    useSbas(rig);
    ASSERT_EQ(rig.connect(), accepted);
    const int before = rig.timesSent("$JOFF");
    EXPECT_EQ(rig.driver().QueryLinkStatus(), accepted);
    EXPECT_EQ(rig.timesSent("$JOFF"), before);
}

TEST(Hemisphere, TunesItsLBandAndTellsItsSubscription)
{
    for (const auto &[model, command] :
        {std::pair{crescent, "$JFREQ,1545485,1200"}, {withFlash, "$JFREQ,1545485.0,1200"}}) {
        ReceiverRig rig(model);
        rig.setup.Profile.CorrectionMode = LinkLBand;
        ASSERT_EQ(rig.connect(), accepted);
        G2DataRadioConfig beam;
        beam.Frequency = 1545485000;
        beam.LinkRates.Set(1200);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, beam}), accepted);
        EXPECT_EQ(rig.timesSent(command), 1);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        EXPECT_NEAR(rig.driver().State().RadioConfig.Frequency, 1545485000, 0.01);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_EQ(rig.timesSent("$JDIFF,RTK"), 0);
        ASSERT_EQ(rig.driver().QueryLBandStatus(), accepted);
        ASSERT_TRUE(rig.processUntil([&] { return !rig.data.LBand.LockText.isEmpty(); }));
        EXPECT_EQ(rig.data.LBand.LockText, "Excellent Data");
        EXPECT_EQ(rig.data.LBand.SubscriberSerial, "810133");
        EXPECT_EQ(rig.data.LBand.Subscription1End.date(), QDate(2027, 12, 31));
        EXPECT_EQ(rig.data.LBand.Subscription2Status, model == crescent ? "" : "1D 1h 1m 1s");
    }
}

TEST(Hemisphere, KeepsTwelveDifferentBeams)
{
    G2DataLBand band;
    for (int line = 0; line < 30; ++line)
        hemisphere::readBeam("$>JLBEAM,1557.855,0,0,1200,(" + QByteArray::number(-line / 2) + ')', band);
    EXPECT_EQ(band.BeamTable[0][11], 1557855000);
    EXPECT_EQ(band.BeamTable[2][11], -11);
}

TEST(Hemisphere, ReadsAndWritesItsRadioAndBroadcastsOverIt)
{
    ReceiverRig rig(withCard, InstrumentKind::GnssReference);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.Radio.RadioModel = 0x400000;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    G2DataRadioConfig radio = rig.driver().State().RadioConfig;
    EXPECT_EQ(std::tuple(radio.Band, radio.Power, radio.GetProtocolCount()), std::tuple(400, 1000, 2));
    for (const auto &[milliwatts, command] :
        {std::pair{500, "POWER,26"}, {316, "POWER,25"}, {50, "POWER,20"}, {2000, "POWER,30"}}) {
        radio.Power = milliwatts;
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
        EXPECT_EQ(rig.timesSent(command), 1);
    }
    EXPECT_EQ(rig.timesSent("FREQUENCY,464.500000.12.5"), 4);
    ASSERT_EQ(rig.driver().SetupCorrectionLink(rig.baseRequest()), accepted);
    G2DataPosGeod base;
    ASSERT_EQ(rig.driver().QueryBasePosition(base), accepted);
    EXPECT_NEAR(base.Height, rig.receiver.world().antenna().height, 0.001);
}

TEST(Hemisphere, PollsItsBaseAndTellsItsSkyAndLink)
{
    ReceiverRig rig(withFlash);
    rig.receiver.with([](ReceiverWorld &world) {
        world.onAir = WorldFormat::Cmr;
        world.receivedBasePosition = {WorldFormat::Cmr, world.mark.raised(30), 17};
    });
    ASSERT_EQ(rig.connect(), accepted);
    rig.setup.Clock.skip(5000);
    ASSERT_TRUE(rig.processUntil([&] { return rig.data.Position.Vector[2] != 0; }));
    const WorldPlace mark = rig.receiver.world().mark;
    for (size_t i = 0; i < 3; ++i) // the vector from the base
        EXPECT_NEAR(rig.data.Position.Vector[i], mark.earthCentred()[i] - mark.raised(30).earthCentred()[i], 0.001);
    EXPECT_EQ(rig.data.Correction.StatusText, "L1,G1 / 5,2");
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    EXPECT_EQ(rig.data.Satellites.GetCount(), 9);
    EXPECT_EQ(std::ranges::count(rig.data.Satellites.List, 1, &G2DataSatellite::Used), 7);
}

TEST(Hemisphere, LogsToItsCardOrItsFlash)
{
    for (const quint32 model : {withFlash, withCard}) {
        ReceiverRig rig(model);
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().StartLogging("job1", 16, 0), accepted);
        EXPECT_EQ(rig.timesSent(model == withCard ? ",1.0,PORTM" : ",1.0,PORTT"), 6);
        ASSERT_EQ(rig.driver().ListLoggedFiles(), accepted);
        EXPECT_EQ(rig.driver().State().Files.GetCurrentFileName(), "job1.bin");
        ASSERT_EQ(rig.driver().QueryMemory(), accepted);
        EXPECT_EQ(rig.driver().State().Files.MemoryFree, 4194304);
        ASSERT_EQ(rig.driver().StopLogging(), accepted);
        EXPECT_FALSE(rig.driver().IsLoggingActive());

        rig.receiver.failNext("$JBIN,76", SimulatedReceiver::Ignore);
        EXPECT_NE(rig.driver().StartLogging("job2", 16, 0), accepted);
        EXPECT_TRUE(rig.receiver.world().loggingFile.isEmpty());
    }
}

TEST(Hemisphere, IsCorrectedBySbasOrADirectConnectionOfItsModem)
{
    for (const int link : {LinkSbas, LinkModem}) {
        ReceiverRig rig(withCard);
        useModem(rig);
        rig.setup.Profile.CorrectionMode = link;
        rig.setup.Profile.Modem.MobileMode = SourceNetworkClient;
        rig.setup.Profile.Network = {"10.9.8.7", 5017, "ann", "pw"};
        rig.receiver.with(
            [&](ReceiverWorld &world) { world.onAir = link == LinkSbas ? WorldFormat::Cmr : WorldFormat::None; });
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_TRUE(rig.measuresMark(link == LinkSbas ? SOLUTION_DGPS : SOLUTION_FIXED));
        EXPECT_EQ(rig.timesSent("$GSMCFG,DIRECT,10.9.8.7,5017,ann,pw"), link == LinkModem);
    }
}

TEST(Hemisphere, TakesTheHandheldsCorrectionsAtEitherPort)
{
    const QByteArray frame = stationMessage({WorldFormat::Rtcm3, {51.1, -115.3, 1300}, 17});
    for (const auto &[model, dataPort] : {std::pair(withFlash, 2), {withFlash, 0}, {withCard, 0}}) {
        // On the command port the simulator splits what it receives into lines, and only one of the models gets the
        // line ends.
        const QByteArray corrections
            = dataPort ? frame : QByteArray(model == withCard ? "CORRECTIONS\r\n" : "CORRECTIONS");
        const ScriptedCaster server([&](ScriptedCaster::Caller &caller) {
            while (caller.send(corrections) && caller.stay(50)) {
            }
        });
        ReceiverRig rig(model);
        namePorts(rig);
        structProfileG2 &profile = rig.setup.Profile;
        profile.CorrectionMode = LinkInternet;
        profile.InternetMode = SourceNetworkClient;
        profile.InternetDataPort = dataPort;
        profile.Network = {"127.0.0.1", server.port(), {}, {}};
        ASSERT_EQ(rig.connect(), accepted);
        rig.receiver.setSilenceListener({}); // corrections are not answered
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_EQ(rig.timesSent(dataPort ? "$JDIFF,PORTB" : "$JDIFF,THIS"), 1);
        if (dataPort)
            EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));
        else
            EXPECT_TRUE(rig.processUntil([&] { return rig.timesSent("CORRECTIONS") > 0; }));
    }
}
