#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/novatel/g2pentax.h"

namespace {

constexpr quint32 plainModel = 0x800001, lBandModel = 0x800008, packetModel = 0x20001, hashModel = 0x40000008;
constexpr G2Verdict accepted = G2Verdict::Accepted, refused = G2Verdict::Refused;

void useInternalRadio(ReceiverRig &rig)
{
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.CorrectionPort.Port = 2;
    rig.setup.Profile.Radio.RadioModel = 0x10000;
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Novatel, EveryReceiver,
    testing::Values(ReceiverRow{.name = "Dl4", .model = plainModel, .format = FormatRtcm2, .failsEveryStep = true},
        ReceiverRow{.name = "Oem4", .model = 0x800004, .format = FormatCmr},
        ReceiverRow{.name = "ProPakLb", .model = lBandModel, .format = FormatRtcm2},
        ReceiverRow{.name = "Gsr2600", .model = 0x1000004},
        ReceiverRow{.name = "RadianIs", .model = 0x1000010, .format = FormatCmrPlus},
        ReceiverRow{
            .name = "A20", .model = packetModel, .hasModem = true, .failsEveryStep = true, .prepare = useInternalRadio},
        ReceiverRow{.name = "S8", .model = 0x2000001, .isBase = false, .hasModem = true},
        ReceiverRow{.name = "Pentax", .model = hashModel, .hasModem = true, .prepare = useInternalRadio},
        ReceiverRow{.name = "Oem3", .model = 0x800002, .format = FormatRtcm2, .failsEveryStep = true},
        ReceiverRow{.name = "Radian", .model = 0x1000008, .format = FormatCmr}),
    nameOfRow);

TEST(OemLogs, AHeightAboveTheGeoidBecomesEllipsoidalAndAWrongDigitDropsTheLog)
{
    // The checksum was calculated with Python's zlib.crc32, without its two inversions.
    QByteArray line
        = "#BESTPOSA,COM1,0,74.0,FINESTEERING,2048,18.000,00000000,6145,3153;SOL_COMPUTED,NARROW_INT,"
          "-32.5,-85.25,199.8451,-29.2000,WGS84,0.01,0.02,0.03,\"\",0.000,0.000,12,11,0,0,0,06,00,03*223ef9d6";
    G2Data data;
    const auto position = oem::readSolution(oem::textLog(oem::withoutPrompt("[COM1]" + line + "\r\n")).value(), data);
    takePosition(position.value(), 2, data);
    EXPECT_NEAR(data.Position.Geodetic.Height, 168.6451, 1e-9);
    EXPECT_EQ(data.Position.SolutionType, SOLUTION_FIXED);
    EXPECT_EQ(data.Position.Time, QDateTime(QDate(2019, 4, 7), QTime(0, 0), Qt::UTC));
    EXPECT_EQ(data.Correction.CorrectionAge, noCorrections);
    EXPECT_FALSE(oem::textLog(line.chopped(9)));
    EXPECT_FALSE(oem::textLog(line.replace("199.8", "198.8")));
}

TEST(OemLogs, OnlyAComputedKnownTypeWithFourSatellitesIsASolution)
{
    const struct {
        quint32 status, type;
        quint8 satellites;
        int solution;
    } rows[] = {{0, 50, 4, SOLUTION_FIXED}, {13, 34, 9, SOLUTION_FLOAT}, {0, 50, 3, SOLUTION_NONE},
        {1, 50, 9, SOLUTION_NONE}, {0, 56, 9, SOLUTION_NONE}};
    for (const auto &row : rows) {
        QByteArray bytes(72, '\0');
        putAt(bytes, 0, std::array{row.status, row.type});
        putAt(bytes, 65, row.satellites);
        G2Data data;
        EXPECT_EQ(oem::readSolution(oem::BinaryLog{42, {}, bytes}, data).value().solution, row.solution);
        EXPECT_FALSE(oem::readSolution(oem::BinaryLog{42, {}, QByteArrayView(bytes).first(60)}, data));
    }
}

// The position of a base is only reported when asked for.
TEST(OemLogs, APositionFromAnotherStationEndsThePositionOfTheLastOne)
{
    constexpr quint32 single = 16, narrowInteger = 50;
    const struct {
        quint32 type;
        const char *station;
        bool keepsPosition;
    } rows[] = {{narrowInteger, "0017", true}, {narrowInteger, "", true}, {single, "133", true},
        {narrowInteger, "18", false}, {narrowInteger, "HILL", false}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.station);
        G2Data binary, text;
        binary.Correction.ReferenceId = text.Correction.ReferenceId = "17";
        binary.Correction.ReferencePosition = text.Correction.ReferencePosition = {51, -115, 1300};
        QByteArray bytes(72, '\0');
        putAt(bytes, 4, row.type);
        bytes.replace(52, qsizetype(strlen(row.station)), row.station);
        putAt(bytes, 65, quint8(9));
        EXPECT_TRUE(oem::readSolution(oem::BinaryLog{42, {}, bytes}, binary));
        const QByteArray line = QByteArray("#BESTPOSA,SOL_COMPUTED,") + (row.type == single ? "SINGLE" : "NARROW_INT")
            + ",51,-115,1300,0,WGS84,0.01,0.02,0.03,\"" + row.station + "\",1.000,0.000,12,11,0,0,0,06,00,03*0";
        EXPECT_TRUE(oem::readSolution(oem::TextLog{"BESTPOSA", 0, {}, line}, text));
        for (const G2Data &data : {binary, text}) {
            EXPECT_EQ(data.Correction.ReferencePosition != G2DataPosGeod(), row.keepsPosition);
            EXPECT_EQ(data.Correction.ReferenceId, row.keepsPosition ? "17" : row.station);
        }
    }
}

TEST(OemLogs, ADevicesAnswerIsReadOverSeveralPieces)
{
    oem::PassThroughReplies replies;
    G2DataNTRIPSourcetable table;
    const auto read = [&](const QByteArray &piece) {
        return replies.read({"PASSCOM2A", 0, {}, "#PASSCOM2A,9," + piece + "*0"}, table);
    };
    EXPECT_EQ(read("TCP Connection req"), Reply::None);
    EXPECT_EQ(read("uest succeeded!"), Reply::Accepted);
    EXPECT_EQ(read("SOURCETABLE 200 OK\\x0d\\x0aSTR;HILL;Hill;RTCM 3;1004(1),10"), Reply::None);
    EXPECT_EQ(read("05(5);2;GPS;Net;CAN;51.1;-115.3;1;0;Sim;none;B;N;2400;\\x0d\\x0aENDSOURCETABLE"), Reply::Accepted);
    ASSERT_EQ(table.GetCount(), 1);
    EXPECT_EQ(table.List[0].Longitude, -115.3);
    EXPECT_EQ(read("Error"), Reply::Refused);
}

TEST(Novatel, LogsListsAndDeletes)
{
    ReceiverRig rig(plainModel);
    rig.receiver.with([](ReceiverWorld &world) { world.files["old.gps"] = 4096; });
    ASSERT_EQ(rig.connect(), accepted);
    G2Base &driver = rig.driver();
    rig.receiver.failNext("groupuse start", SimulatedReceiver::Refuse);
    EXPECT_EQ(driver.StartRawLogging("once", 64, 0), refused);
    ASSERT_EQ(driver.StartRawLogging("send once", 64, 0), accepted);
    EXPECT_EQ(rig.timesSent("rangecmpb ontime 5.000"), 2);
    EXPECT_EQ(driver.MarkEvent(G2Event::End, "CP 7", {}), accepted);
    EXPECT_EQ(rig.receiver.world().logComments, QByteArrayList{"CP_7"});
    ASSERT_EQ(driver.QueryMemory(), accepted);
    for (int listing = 0; listing < 2; ++listing)
        ASSERT_EQ(driver.ListLoggedFiles(), accepted);
    const G2DataFileList &files = driver.State().Files;
    ASSERT_EQ(files.GetFileCount(), 2);
    EXPECT_EQ(files.List[0].Date, QDateTime(QDate(2026, 6, 1), QTime(9, 5, 7), Qt::UTC));
    EXPECT_EQ(files.GetCurrentFileName(), "send once");
    EXPECT_EQ(files.MemoryFree, 6000);
    EXPECT_EQ(driver.DeleteLoggedFiles("send once"), refused);
    EXPECT_EQ(driver.StopLogging(), accepted);
    EXPECT_EQ(driver.DeleteLoggedFiles("*"), accepted);
    EXPECT_TRUE(rig.receiver.world().files.isEmpty());
}

TEST(Novatel, TellsOfItselfItsLinkItsSkyAndItsService)
{
    ReceiverRig rig(lBandModel);
    ASSERT_EQ(rig.connect(), accepted);
    G2Base &driver = rig.driver();
    EXPECT_EQ(rig.data.Hardware.IdentTexts[1], "3.301");
    EXPECT_EQ(rig.data.Hardware.PowerTexts[0], "11.8V");
    ASSERT_EQ(driver.SetupCorrectionLink({}), accepted);
    ASSERT_EQ(driver.QueryLinkStatus(), accepted);
    EXPECT_EQ(rig.data.Correction.ReceivedCount, 5385941);
    EXPECT_NEAR(rig.data.Correction.ReferencePosition.Longitude, -114.038, 0.001);
    ASSERT_EQ(driver.RequestSatellites(), accepted);
    EXPECT_EQ(rig.data.Satellites.GetCount(), 9);
    ASSERT_EQ(driver.QueryLBandStatus(), accepted);
    EXPECT_EQ(rig.data.LBand.LockText, "Tracking - Locked");
    EXPECT_EQ(rig.data.LBand.Subscription2Status, "Wet Error");
    EXPECT_EQ(rig.data.LBand.BeamTable[0][1], 110);
    ASSERT_EQ(driver.QueryLBand(), accepted);
    EXPECT_EQ(driver.State().LBandConfig.Beams.at(0).Description, "AMSC");
    ASSERT_EQ(driver.ConfigureLBand(), accepted);
    EXPECT_EQ(rig.timesSent("assignlband omnistar 1539952500 1200"), 1);
    ASSERT_TRUE(rig.measuresMark());
    EXPECT_NEAR(rig.data.Satellites.VDOP, 1.6, 1e-9);
}

TEST(Novatel, TheControllersRadioIsReadChangedAndReadAgain)
{
    for (const quint32 model : {packetModel, hashModel}) {
        ReceiverRig rig(model);
        useInternalRadio(rig);
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        G2DataRadioConfig radio = rig.driver().State().RadioConfig;
        EXPECT_EQ(radio.GetCurrentChannel(), 3);
        radio.SelectChannel(11);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        EXPECT_EQ(rig.driver().State().RadioConfig.GetCurrentChannel(), 11);
    }
}

TEST(Novatel, ALoginThatOverflowsItsPacketIsRefused)
{
    ReceiverRig rig(packetModel);
    useModem(rig);
    rig.setup.Profile.Ntrip.NTRIPIPAddress = QString(240, u'h');
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, false), refused);
    EXPECT_EQ(rig.timesSent("hhh"), 0);
}

TEST(Pentax, ItsPacketsAreThoseOfItsController)
{
    EXPECT_EQ(G2Pentax::packetOf(53, {})->bytes.toHex(), "2335ca000000");
    EXPECT_EQ(G2Pentax::packetOf(11, MarkedBytes("abc"))->bytes.toHex(), "230bf40361626390c3");
    ReceiverRig rig(hashModel);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().QueryReceiverInfo(), accepted);
    EXPECT_EQ(rig.data.Hardware.PowerTexts[1], "12.50 V");
    EXPECT_EQ(rig.data.Hardware.IdentTexts[3], "text 3");
}
