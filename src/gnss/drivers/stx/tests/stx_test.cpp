#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/radio/radiotypes.h"
#include "gnss/drivers/stx/g2tbd900.h"
#include "gnss/stxfront.h"
#include "radios/simulatedradios.h"

namespace {

constexpr G2Verdict accepted = G2Verdict::Accepted;
constexpr quint32 r8 = 0x8000001, v30 = 0x80000001;

ReceiverRow row(const char *name, quint32 model, int format, bool failsEveryStep = false)
{
    const bool hasController = model >> 16 == 2, isNv3 = model == 0x10000001;
    const bool hasControlBoard = model == v30 || model == 0x10000002;
    decltype(ReceiverRow::internetSources) internetSources;
    if (model >> 16 != r8 >> 16 && (failsEveryStep || hasController || isNv3))
        internetSources = {{SourceNtripClient, 0}};
    if (!internetSources.empty() && !hasController)
        internetSources.insert(internetSources.end(), {{SourceNetworkClient, 0}, {SourceNetworkClient, 2}});
    return {.name = name,
        .model = model,
        .format = format,
        .isBase = !isNv3,
        .hasModem = model >> 16 != r8 >> 16 && !isNv3 && !hasControlBoard,
        .failsEveryStep = failsEveryStep,
        .setting = [](G2Base &driver) { return driver.SetAntenna(); },
        .attempts = hasController ? 1 : 3,
        .internetSources = internetSources};
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Stx, EveryReceiver,
    testing::Values(row("R8", r8, FormatCmrPlus, true), row("R7", 0x8000002, FormatRtcm2),
        row("T4700", 0x8000004, FormatCmr), row("A20", 0x20002, FormatRtcm3, true), row("A30", 0x20004, FormatCmrPlus),
        row("S82V", 0x30001, FormatRtcm3, true), row("S82T", 0x30002, FormatRtcm2), row("S86T", 0x30003, FormatCmr),
        row("Nv3", 0x10000001, FormatRtcm3), row("K9T", 0x80030001, FormatCmrPlus),
        row("R90T", 0x80040001, FormatRtcm3), row("K200", 0x80100001, FormatRtcm3), row("Rx9", 0x80110001, FormatRtcm3),
        row("Bx9", 0x80110002, FormatRtcm3), row("Tko", 0x10000002, FormatCmr), row("V30", v30, FormatRtcm3, true)),
    nameOfRow);

TEST(Stx, BuildsPackets)
{
    EXPECT_EQ(stx::BuildPacket(stx::AskPort)->toHex(), "02006f006f03");
    EXPECT_EQ(
        stx::BuildPacket(stx::Application, stx::BuildOutputRecord(stx::Report, 0, stx::OneHertz, 2, true))->toHex(),
        "020064110000000300010007080a0003000200000097"
        "03");
    EXPECT_FALSE(stx::BuildPacket(stx::Application, QByteArray(249, 0)));
    EXPECT_EQ(stx::stationRecord(45, 0, 0, 17).mid(12, 8).toHex(), "3fe921fb54442d18");
}

TEST(Stx, LostAndSwappedPagesGiveNoPosition)
{
    ReceiverWorld world;
    StxFront board(world);
    board.answer(*stx::BuildPacket(stx::Application, stx::antennaRecord() + stx::reportRecords(2, stx::OneHertz)));
    const QByteArrayList first = board.pages(), pages = first + board.pages();
    ASSERT_EQ(first.size(), 3);
    stx::ReportReader reader(stx::ReportReader::AllSystems);
    G2Data data;
    const auto read = [&](const QList<int> &order) {
        std::optional<ReportedPosition> position;
        for (const int index : order)
            if (const auto reported = reader.read(stx::readPacket(pages[index])->data, data))
                position = reported;
        return position;
    };
    for (const QList<int> &order :
        QList<QList<int>>{{1, 2}, {0, 2}, {0, 1}, {0, 2, 1}, {1, 0, 2}, {0, 1, 1, 2}, {0, 4, 5}}) {
        EXPECT_FALSE(read(order));
        const std::optional<ReportedPosition> next = read({3, 4, 5});
        ASSERT_TRUE(next);
        EXPECT_NEAR(next->geodetic.Height, world.antenna().height, 1e-9);
        EXPECT_EQ(data.Satellites.GetCount(), 9);
        EXPECT_GT(next->geodetic.SigmaLatitude, next->geodetic.SigmaLongitude);
    }
    EXPECT_EQ(data.Satellites.List[6], (G2DataSatellite{2, 150, 55, {45}, 1, SYSTEM_GLONASS}));
}

TEST(Stx, ListsAllPagesOfFilesAndNotesTheReceiversOwnName)
{
    ReceiverRig rig(r8);
    rig.receiver.with([](ReceiverWorld &world) {
        for (int i = 0; i < 8; ++i)
            world.files["1000000" + QByteArray::number(i) + ".T00"] = 2500;
        world.files["FILE0001.DAT"] = 1;
    });
    ASSERT_EQ(rig.connect(), accepted);
    G2Base &driver = rig.driver();
    ASSERT_EQ(driver.StartRawLogging("mine", 16, 0), accepted);
    EXPECT_TRUE(rig.messages.last().contains("File=34561520.T00,"));
    EXPECT_EQ(driver.State().Files.GetFileCount(), 9);
    EXPECT_EQ(driver.MarkEvent(G2Event::End, QString(70, 'p'), "pin"), accepted);
    EXPECT_EQ(rig.receiver.world().logComments.value(0).size(), 87);
    ASSERT_EQ(both(driver.QueryMemory(), driver.QueryReceiverInfo()), accepted);
    EXPECT_EQ(driver.State().Files.MemoryFree, 30000);
    EXPECT_EQ(rig.data.Hardware.IdentTexts[2] + rig.data.Hardware.PowerTexts[0], "3.2085%");
    ASSERT_EQ(driver.StopLogging(), accepted);
    EXPECT_EQ(driver.DeleteLoggedFiles("*"), accepted);
    EXPECT_EQ(rig.receiver.world().files.size(), 1);
}

TEST(Stx, TheControlBoardReachesACasterOrSaysWhyNot)
{
    ReceiverRig rig(v30);
    useModem(rig);
    rig.setup.Profile.Ntrip.NTRIPIPAddress = "192.0.2.7";
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.receiver.commands().count(QByteArray("$$VC\0\0\x15\r\n", 9)), 1);
    EXPECT_EQ(rig.data.Hardware.IdentTexts[2] + rig.data.Hardware.IdentTexts[4], "2030-12-31GM-46X (v1.3)");
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    ASSERT_EQ(rig.driver().RequestSourceTable(true), accepted);
    EXPECT_EQ(rig.driver().State().SourceTable.GetCount(), 2);
    EXPECT_NE(rig.driver().ConnectMountpoint("VALE", FormatRtcm3, true), accepted);
    ASSERT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, true), accepted);
    EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));

    rig.setup.Profile.Ntrip.NTRIPPassword = "longer than the board's field";
    rig.driver().SetSetup(rig.setup);
    EXPECT_EQ(rig.driver().SetupCorrectionLink({}), G2Verdict::Refused);
}

TEST(Stx, TheControlBoardKeepsItsRadioSettings)
{
    ReceiverRig rig(v30);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    G2LinkRequest write{G2LinkTask::WriteRadio, rig.driver().State().RadioConfig};
    EXPECT_EQ(write.Radio->GetCurrentChannel(), 3);
    write.Radio->SelectChannel(9);
    rig.receiver.failNext("$$VC", SimulatedReceiver::Ignore);
    EXPECT_NE(rig.driver().SetupCorrectionLink(write), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink(write), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    EXPECT_EQ(rig.driver().State().RadioConfig.GetCurrentChannel(), 9);
}

TEST(Stx, SwitchesAWrongWorkModeAndReportsAgainAfterTheTerminal)
{
    ReceiverRig rig(0x30001, InstrumentKind::GnssReference);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_TRUE(rig.messages.join(' ').contains("switched the work mode to base station"));
    rig.driver().OpenTerminal();
    rig.driver().CloseTerminal();
    EXPECT_TRUE(rig.measuresMark());
}

TEST(Stx, TunesTheBuiltInRadioAndThenTakesItsCorrections)
{
    for (const auto &[model, type] : {std::pair{0x30001u, RadioEightChannels}, {0x20002, RadioPacketChannels},
             {0x20004, RadioPacketChannels}, {v30, RadioTransceiver}}) {
        SCOPED_TRACE(testing::Message() << std::hex << model);
        SimulatedRadio radio(SimulatedRadio::EightChannels);
        ReceiverRig rig(model);
        rig.setup.Profile.CorrectionMode = LinkRadio;
        rig.setup.Profile.CorrectionPort.Port = 2;
        rig.setup.Profile.Radio.RadioModel = type;
        rig.receiver.with([&](ReceiverWorld &world) {
            world.radio = std::bind_front(&SimulatedRadio::take, &radio);
            world.onAir = WorldFormat::Rtcm3;
        });
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        G2LinkRequest write{G2LinkTask::WriteRadio, rig.driver().State().RadioConfig};
        ASSERT_TRUE(write.Radio->SelectChannel(6));
        ASSERT_EQ(rig.driver().SetupCorrectionLink(write), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        EXPECT_EQ(rig.driver().State().RadioConfig.GetCurrentChannel(), 6);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_TRUE(rig.measuresMark(SOLUTION_FIXED));
    }
}

TEST(Stx, TheTrimbleRadioGetsItsChannelWhileThePortsAreJoined)
{
    ReceiverRig rig(r8);
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.CorrectionPort.Port = 3;
    rig.setup.Profile.CorrectionPort.Baud = 38400;
    rig.setup.Profile.Radio.RadioModel = RadioDigital;
    rig.setup.Profile.Radio.RadioChannel = 5;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    EXPECT_TRUE(rig.receiver.commands().join().contains(
        QByteArray::fromHex("0200640f 00000003000100 0206030500000072 f903"
                            "02008402 8483 8d03  02007702 0e05 8c03  02008402 0404 8e03")));
}

TEST(Stx, TheControlBoardsAnswersFitTheirQuestions)
{
    struct Board : G2TBD900 {
        using G2TBD900::G2TBD900, G2TBD900::LastCommand, G2TBD900::ParseBoardMessage;
    } board{G2Setup()};
    const auto packet = [](const char *name, const QByteArray &data = {}) {
        return packetWithChecksum(
            QByteArray("$$") + name + bytesOf({int(data.size()), 0}), MarkedBytes(data), 2, "\r\n")
            .bytes;
    };
    const QByteArray zero = bytesOf({0}), signal = packet("GQ", "\3");
    using enum Reply;
    const struct {
        QByteArray asked, reported;
        Reply reply;
    } rows[] = {{packet("GQ", zero), packet("GQ"), Accepted}, {signal, packet("GQ"), None},
        {signal, "+CSQ: 99,99\r\n", None}, {signal, "+CSQ: 18,0\r\n", Accepted},
        {packet("GQ", zero), "+CSQ: 18,0\r\n", None}, {packet("GK"), packet("GK", zero), Accepted},
        {packet("GK"), packet("GK", "\2"), Refused}, {packet("GT"), packet("GT", "\1"), Accepted},
        {packet("GT"), packet("GT", zero), Refused}, {packet("VC"), packet("VC", "short"), Refused},
        {packet("GS", zero), packet("GS").replace(6, 1, "?"), Refused}, {packet("VC"), "$$ in a report\n", None}};
    for (const auto &row : rows) {
        board.LastCommand = row.asked;
        EXPECT_EQ(board.ParseBoardMessage(row.reported), row.reply) << row.reported.toStdString();
    }
}
