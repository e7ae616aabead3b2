#include "gnss/drivers/common/tests/everyreceiver.h"

namespace {

constexpr quint32 model = 0x200001;
constexpr G2Verdict accepted = G2Verdict::Accepted;

/// The receiver sends no date, so the simulated time must be today.
void prepare(ReceiverRig &rig)
{
    rig.setup.Profile.CorrectionPort.Port = 0;
    rig.receiver.with([](ReceiverWorld &world) { world.utc = QDateTime::currentDateTimeUtc(); });
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Thales, EveryReceiver,
    testing::Values(
        ReceiverRow{.name = "ProMark", .model = model, .hasModem = true, .failsEveryStep = true, .prepare = prepare},
        ReceiverRow{.name = "ProMarkRtcm2", .model = model, .format = FormatRtcm2, .prepare = prepare},
        ReceiverRow{.name = "ProMarkCmr", .model = model, .format = FormatCmr, .prepare = prepare}),
    nameOfRow);

TEST(Thales, LogsListsAndDeletesByName)
{
    ReceiverRig rig(model);
    rig.receiver.with([](ReceiverWorld &world) { world.files = {{"GA.150", 1}, {"GB.151", 1}}; });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().StartLogging("X1", 16, 0), accepted);
    QString running;
    ASSERT_EQ(rig.driver().GetCurrentLogFile(running), accepted);
    EXPECT_EQ(running, "GX1.152");
    EXPECT_EQ(rig.driver().State().Files.List.at(0).Date.toString("yyyy-MM-dd hh:mm"), "2013-07-23 10:30");
    EXPECT_EQ(rig.driver().DeleteLoggedFiles("GA.150"), accepted);
    EXPECT_EQ(rig.driver().DeleteLoggedFiles("GB.151"), accepted);
    EXPECT_NE(rig.driver().DeleteLoggedFiles("GB.151"), accepted);
    EXPECT_EQ(rig.receiver.world().files.keys(), QByteArrayList{"GX1.152"});
}

TEST(Thales, ChangesTheChannelOfItsRadio)
{
    ReceiverRig rig(model);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.CorrectionPort.Port = 3;
    rig.setup.Profile.Radio.RadioModel = 0x200000;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    G2DataRadioConfig radio = rig.driver().State().RadioConfig;
    EXPECT_EQ(radio.GetCurrentChannel(), 3);
    ASSERT_TRUE(radio.SelectChannel(32));
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
    EXPECT_EQ(rig.timesSent("$PASHS,RDP,PAR,D,ADL,32"), 1);
}

TEST(Thales, AnAcknowledgedMountpointIsNotYetConnected)
{
    ReceiverRig rig(model);
    useModem(rig);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_EQ(rig.driver().ConnectMountpoint("NOWHERE", 0, true), G2Verdict::Refused);
}
