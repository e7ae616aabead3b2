#include "gnss/drivers/chc/g2chc.h"
#include "gnss/drivers/common/tests/everyreceiver.h"

namespace {

constexpr G2Verdict accepted = G2Verdict::Accepted;
constexpr quint32 withStxBoard = 0x80080001, withOemBoard = 0x80080002;

/// The driver renews the output by its clock, which must not run too fast.
void calm(ReceiverRig &rig) { rig.setup.Clock.speedUpPauses(100); }

} // namespace

INSTANTIATE_TEST_SUITE_P(Chc, EveryReceiver,
    testing::Values(ReceiverRow{.name = "StxBoard",
                        .model = withStxBoard,
                        .failsEveryStep = true,
                        .prepare = calm,
                        .internetSources = {{SourceNtripClient, 0}}},
        ReceiverRow{.name = "OemBoard",
            .model = withOemBoard,
            .failsEveryStep = true,
            .prepare = calm,
            .internetSources = {{SourceNtripClient, 0}, {SourceNetworkClient, 0}}},
        ReceiverRow{.name = "OemBoardCmr", .model = withOemBoard, .format = FormatCmrPlus, .prepare = calm}),
    nameOfRow);

TEST(Chc, BuildsPacketsAndJoinsPieces)
{
    EXPECT_EQ(chc::controllerPacket("ST", chc::BySerialPort, chc::Controller, MarkedBytes(bytesOf({0}))).bytes.toHex(),
        "242453541801001e0d0a");
    chc::PassThrough stream;
    stream.add("A stray piece");
    EXPECT_FALSE(stream.takeFrame());
    stream.add(QByteArray::fromHex("0200400203")); // its last byte is not ETX
    EXPECT_FALSE(stream.takeFrame());
    stream.add(QByteArray::fromHex("004503"));
    EXPECT_EQ(stream.takeFrame().value_or("").size(), 8);
}

TEST(Chc, ShowsTheSkyWithoutGlonassToo)
{
    G2Data data;
    SatelliteSentences sentences;
    sentences.read(MessageFields("$GNGSA"), data.Satellites);
    const auto read = [&](const char *sentence) { return sentences.read(MessageFields(sentence), data.Satellites); };
    for (const int set : {1, 2, 3}) {
        EXPECT_EQ(read("$GPGSV,1,1,02,02,62,040,45,05,35,110,41"),
            set == 1 ? SatelliteSentences::Nothing : SatelliteSentences::ListIsComplete);
        EXPECT_EQ(data.Satellites.List.size(), set == 1 ? 0 : 2);
    }
    EXPECT_EQ(read("$GLGSV,1,1,01,66,55,150,44"), SatelliteSentences::ListIsComplete);
    EXPECT_EQ(data.Satellites.List.size(), 3);
    EXPECT_EQ(read("$GPGSV,1,1,01,02,62,040,45"), SatelliteSentences::Nothing); // the satellites of GLONASS follow
}

TEST(Chc, RenewsTheStreamBeforeItRunsOut)
{
    ReceiverRig rig(withStxBoard);
    rig.setup.Clock.speedUpPauses(0.001); // stops the clock, so that only the count of frames renews the stream
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.data.Hardware.PowerTexts[0] + rig.data.Hardware.IdentTexts[0], "50%912345");
    while (rig.positions.size() <= 80)
        ASSERT_TRUE(rig.nextPosition());
    EXPECT_FALSE(findReceiverModel(withStxBoard)->RawFormats);
}

TEST(Chc, SendsTheProfilesMountpoint)
{
    ReceiverRig rig(withStxBoard);
    calm(rig);
    useModem(rig);
    rig.setup.Profile.Ntrip.NTRIPIPAddress = "192.0.2.7";
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));
}

TEST(Chc, ReadsAndWritesBothRadios)
{
    for (const quint32 model : {withStxBoard, withOemBoard}) {
        ReceiverRig rig(model);
        calm(rig);
        rig.setup.Profile.CorrectionMode = LinkRadio;
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        G2DataRadioConfig radio = rig.driver().State().RadioConfig;
        EXPECT_EQ(radio.Frequency, 438'125'000);
        radio.Frequency = 461'025'000;
        radio.SelectChannel(7);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        radio = rig.driver().State().RadioConfig;
        if (model == withOemBoard)
            EXPECT_EQ(radio.Frequency, 461'025'000);
        else
            EXPECT_EQ(radio.Channels.GetCurrentEntry()->Text, "8 - 438.7250 MHz");
    }
}

TEST(Chc, TheSecondStreamIsCountedAndUsesUpTheRequest)
{
    ReceiverRig rig(withStxBoard);
    rig.setup.Clock.speedUpPauses(0.001);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_TRUE(rig.nextPosition());
    const int requests = rig.timesSent("$$RG");
    const QByteArray frame = QByteArray(1, 8).leftJustified(8 * 8 + 10, 'x');
    for (int count = 0; count < 100; ++count)
        for (const QByteArray &piece : {frame.left(55), frame.mid(55)})
            EXPECT_EQ(rig.driver().ParseMessage(
                          chc::controllerPacket("RH", chc::Controller, chc::BySerialPort, MarkedBytes(piece)).bytes),
                Reply::None);
    rig.driver().ProcessMessages(0);
    EXPECT_EQ(rig.timesSent("$$RG"), requests + 1);
    EXPECT_TRUE(rig.measuresMark());
}

TEST(Chc, TheOemBoardsOwnTextAnswersOnlyWhatItWasHanded)
{
    struct Driver : G2CHC {
        using G2CHC::G2CHC, G2CHC::LastCommand;
    } driver{G2Setup()};
    for (const QByteArray asked : {"$$RZ", "$$SI"}) {
        driver.LastCommand = asked;
        EXPECT_EQ(driver.ParseMessage("\r\n<OK\r\n[COM1]"), asked == "$$RZ" ? Reply::Accepted : Reply::None);
    }
}
