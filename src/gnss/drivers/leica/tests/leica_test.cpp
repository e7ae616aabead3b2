#include "foundation/text.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/drivers/leica/leicareplies.h"
#include "nmeasource.h"
#include "scriptedcaster.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr quint32 gps1200 = 0x100002, gs15 = 0x100040, gs14 = 0x100100;
constexpr G2Verdict accepted = G2Verdict::Accepted, refused = G2Verdict::Refused;

void useRadio(ReceiverRig &rig)
{
    rig.setup.Profile.CorrectionMode = LinkRadio;
    rig.setup.Profile.Radio.RadioModel = 4;
}

void haveTelitModem(ReceiverRig &rig) { rig.setup.Profile.Modem.MobileModelSubType = 16; }

ReceiverRow polled(const char *name, quint32 model, int format)
{
    return {.name = name,
        .model = model,
        .format = format,
        .isBase = bool(findReceiverModel(model)->Modes & 16),
        .hasModem = true,
        .failsEveryStep = model == gps1200,
        .prepare = useRadio};
}

ReceiverRow streaming(const char *name, quint32 model, int format)
{
    return {.name = name,
        .model = model,
        .format = format,
        .hasModem = true,
        .failsEveryStep = model == gs14 || model == gs15, // these two acknowledge commands differently
        .prepare = haveTelitModem};
}

void hear(ReceiverRig &rig, const QString &sentence) { rig.driver().ParseMessage(nmeaSentence(sentence).trimmed()); }

QString positionSentence(int delay, int code, int trouble)
{
    return QString::asprintf(
        "PLEIR,TPV,160000,010626,%d,0,0,%d,0,%d,0,0,-030.0,-12215.0,100,0.01,0.01,0.02,0,0,1.2,1.6,0,0,0,7", delay,
        code, trouble);
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Leica, EveryReceiver,
    testing::Values(polled("SmartRover", 0x100001, FormatRtcm3), polled("Gps1200", gps1200, FormatRtcm3),
        polled("Gps900", 0x100004, FormatCmr), polled("Sr530", 0x100008, FormatRtcm2),
        polled("Sr520", 0x100010, FormatCmrPlus), polled("Sr510", 0x100020, FormatRtcm2),
        streaming("Gs15", gs15, FormatCmr), streaming("Gs10", 0x100080, FormatRtcm2),
        streaming("Gs14", gs14, FormatRtcm3), streaming("Zenith25", 0x80010002, FormatCmrPlus)),
    nameOfRow);

TEST(Leica, WritesDegreesAndMinutes)
{
    EXPECT_EQ(leica::FormatDegreesMinutes(-122.25), "-12215.0000000000");
    EXPECT_EQ(leica::FormatDegreesMinutes(-0.1), "-006.0000000000");
    EXPECT_EQ(leica::FormatDegreesMinutes(45.99999999999999), "4600.0000000000");
}

TEST(Leica, DistrustsLateAndTroubledPositions)
{
    const struct {
        int delay, code, trouble, first, second;
    } epochs[] = {{1200, 2, 0, SOLUTION_FIXED, SOLUTION_FIXED}, {1201, 2, 0, SOLUTION_FIXED, SOLUTION_NONE},
        {0, 2, 0, SOLUTION_FIXED, SOLUTION_NONE}, {1751, 2, 0, SOLUTION_NONE, SOLUTION_NONE},
        {0, 2, 0, SOLUTION_NONE, SOLUTION_NONE}, {0, 2, 1, SOLUTION_NONE, SOLUTION_NONE},
        {0, 254, 2, SOLUTION_FIXED, SOLUTION_NONE}, {0, 252, 0, SOLUTION_NONE, SOLUTION_PRECISE3},
        {0, 4, 0, SOLUTION_NONE, SOLUTION_NONE}, {0, 1, 0, SOLUTION_DGPS, SOLUTION_DGPS}};
    ReceiverRig first(gps1200), second(gs15);
    ASSERT_EQ(second.connect(), accepted);
    for (const auto &epoch : epochs) {
        for (ReceiverRig *rig : {&first, &second})
            hear(*rig, positionSentence(epoch.delay, epoch.code, epoch.trouble));
        EXPECT_EQ(first.data.Position.SolutionType, epoch.first) << &epoch - epochs;
        EXPECT_EQ(second.data.Position.SolutionType, epoch.second) << &epoch - epochs;
    }
    EXPECT_EQ(second.data.Position.Geodetic.Latitude, -0.5);
    second.setup.Clock.skip(1751);
    hear(second, "GPZDA,160002.00,01,06,2026,00,00");
    EXPECT_EQ(second.data.Position.SolutionType, SOLUTION_NONE);
}

TEST(Leica, TellsOfItselfAndOfALargeSky)
{
    ReceiverRig rig(gs14);
    rig.receiver.with([](ReceiverWorld &world) {
        for (int number = 160; number < 200; ++number)
            world.sky << ReceiverWorld::Satellite{number, 30, number, true};
    });
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().RequestSatellites(), accepted);
    ASSERT_EQ(rig.data.Satellites.GetCount(), 49);
    EXPECT_EQ(rig.data.Satellites.List.back().System, SYSTEM_BDS);
    EXPECT_EQ(rig.data.Hardware.PowerTexts, (std::array<QString, 3>{"70%", "100%", ""}));
    EXPECT_EQ(rig.data.Hardware.IdentTexts[3], "4.31");
    int systems = rig.driver().State().SupportedConstellations;
    ASSERT_EQ(rig.driver().SetConstellations(std::exchange(systems, 0)), accepted);
    ASSERT_EQ(rig.driver().QueryConstellations(systems), accepted);
    EXPECT_EQ(systems, SYSTEM_GLONASS | SYSTEM_BDS);
}

TEST(Leica, TakesItsOwnAntennaAndGivesNoPositionWhileTheHeightIsInDoubt)
{
    ReceiverRig rig(gs15);
    rig.setup.Profile.Antenna.AntModel = 115;
    rig.setup.Antenna = G2AntennaList().FindCurrentAntenna(rig.setup.Profile.Antenna);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_TRUE(rig.measuresMark());
    EXPECT_NEAR(rig.data.Position.AntennaHeight, 2.1135, 1e-6);
    rig.receiver.failNext("AHT,0", SimulatedReceiver::AnswerLate);
    EXPECT_EQ(rig.driver().SetAntenna(), G2Verdict::NoAnswer);
    EXPECT_EQ(rig.nextPosition(~0).value().Position.SolutionType, SOLUTION_NONE);
}

TEST(Leica, TakesAnAcknowledgementUnlessItIsAnothers)
{
    const struct {
        const char *sentence;
        G2Verdict verdict;
    } cases[] = {{"PLEIR,ACK,,0", accepted}, {"PLEIR,ACK,XYZ,0", accepted}, {"PLEIR,ACK,XYZ,3", refused},
        {"PLEIR,ACK,ATH,3", accepted}, {"PLEIR,ACK,TPV,4", G2Verdict::NoAnswer},
        {"PLEIR,ACK,INF,0", G2Verdict::NoAnswer}};
    for (const auto &each : cases) {
        ReceiverRig rig(gs14);
        ASSERT_EQ(rig.connect(), accepted);
        rig.receiver.failNext("CUT", SimulatedReceiver::AnswerLate);
        std::optional<G2Verdict> verdict;
        rig.cancels = [&] {
            if (!verdict && rig.timesSent("CUT") == 2) {
                const Reply reply = rig.driver().ParseMessage(nmeaSentence(each.sentence).trimmed());
                verdict = reply == Reply::None ? G2Verdict::NoAnswer : verdictOf(reply == Reply::Accepted);
            }
            return verdict.has_value();
        };
        rig.driver().SetPositionMode();
        EXPECT_EQ(verdict, each.verdict) << each.sentence;
    }
}

TEST(Leica, MeasuresBySbasAndTellsWhereItsBaseIs)
{
    ReceiverRig rover(gs14), base(gs14, InstrumentKind::GnssReference), older(gps1200);
    rover.setup.Profile.CorrectionMode = LinkSbas;
    ASSERT_EQ(rover.connect(), accepted);
    ASSERT_EQ(rover.driver().SetupCorrectionLink({}), accepted);
    EXPECT_TRUE(rover.measuresMark(SOLUTION_DGPS));

    G2DataPosGeod place;
    base.setup.Profile.CorrectionMsg = FormatRtcm3;
    ASSERT_EQ(base.connect(), accepted);
    EXPECT_EQ(base.driver().QueryBasePosition(place), refused);
    ASSERT_EQ(base.driver().SetupCorrectionLink(base.baseRequest()), accepted);
    ASSERT_EQ(base.driver().QueryBasePosition(place), accepted);
    EXPECT_LT(base.receiver.world().mark.metresTo({place.Latitude, place.Longitude, place.Height}), 0.001);

    hear(older, "PLEIR,RTK,10,0,0,0,0,0,0,0,4530.0,-12215.0,102.5");
    ASSERT_EQ(older.driver().QueryBasePosition(place), accepted);
    EXPECT_EQ(place, (G2DataPosGeod{45.5, -122.25, 102.5}));
}

TEST(Leica, LogsListsAndDeletes)
{
    for (const quint32 model : {gps1200, gs15}) {
        ReceiverRig rig(model);
        rig.receiver.with([](ReceiverWorld &world) { world.files = {{"a", 5000}, {"b", 7000}}; });
        ASSERT_EQ(rig.connect(), accepted);
        G2Base &driver = rig.driver();
        ASSERT_EQ(driver.StartLogging("job", 16, 1), accepted);
        EXPECT_EQ(driver.GetCurrentLogFileName(), "job");
        ASSERT_EQ(driver.QueryMemory(), accepted);
        EXPECT_EQ(driver.State().Files.MemoryFree, 7000);
        rig.receiver.failNext("$PLEIS,LOG", SimulatedReceiver::Refuse);
        EXPECT_EQ(driver.StopLogging(), refused);
        ASSERT_EQ(driver.StopLogging(), accepted);
        ASSERT_EQ(driver.ListLoggedFiles(), accepted);
        ASSERT_EQ(driver.State().Files.GetFileCount(), 3);
        const G2DataFile file = driver.State().Files.List[1];
        EXPECT_EQ(std::pair(file.Size, file.Date.date()), std::pair(7, QDate(2026, 5, 31)));
        EXPECT_EQ(driver.DeleteLoggedFiles("|.m00"), refused);
        EXPECT_EQ(driver.DeleteLoggedFiles(file.Name), accepted);
        EXPECT_EQ(rig.receiver.world().files.keys(), (QByteArrayList{"a", "job"}));
        rig.receiver.failNext("DEL", SimulatedReceiver::Refuse);
        EXPECT_EQ(driver.DeleteLoggedFiles("*"), refused);
    }
}

TEST(Leica, NamesItsOccupationsInRinex)
{
    ReceiverRig rig(gs14);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().StartLogging("job", 16, 4), accepted);
    EXPECT_EQ(rig.driver().GetCurrentLogFileName(), "RINEX");
    EXPECT_EQ(rig.driver().MarkEvent(G2Event::Begin, "P,1", {}), accepted);
    EXPECT_EQ(rig.driver().MarkEvent(G2Event::End, "P,1", {}), accepted);
    for (const char *sentence : {"ROL,1,4,1,1,Observer,Agency,*", "ROL,6,P_1,2.000,0*", "POB*", "POE,P_1,2.000, 0*"})
        EXPECT_EQ(rig.timesSent(sentence), 1) << sentence;
}

TEST(Leica, ChangesItsRadioChannel)
{
    ReceiverRig rig(gs14);
    useRadio(rig);
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
    G2DataRadioConfig radio = rig.driver().State().RadioConfig;
    EXPECT_EQ(std::pair(radio.GetChannelCount(), radio.GetCurrentChannel()), std::pair(20, 7));
    radio.SelectChannel(12);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
    EXPECT_EQ(rig.timesSent("DCT,2,Satel OEM22,1,12*"), 1);
}

TEST(Leica, SpeaksToEverySourceOfItsModem)
{
    const struct {
        quint32 model;
        int source;
        bool isBase;
        const char *sentence;
    } cases[] = {{gps1200, SourceDialUp, false, "DCT,2,USER,2,555,0,0,0,0,1*"},
        {gps1200, SourceNetworkClient, false, "RTK,11,13,5,65535,,0,6,4,1,0,1,ann,pw,0*"},
        {gs14, SourceDialUp, false, "DCT,3,Telit GSM,19,555,0,0,0,0,0*"},
        {gs14, SourceDialUp, true, "DCT,3,Telit GSM,19,,0,0,0,0,0*"},
        {gs14, SourceNetworkClient, false, "RTK,1,1,100,13,65535,,0,6,4,1,1,0,1,ann,pw,0*"},
        {gs14, SourceNtripServer, true,
            "RTK,0,1,100,13,17,17,0,6,4,5105.3400000000,-11521.5400000000,1310.000,3,0,1,4,10,15,0,0*"}};
    for (const auto &each : cases) {
        ReceiverRig rig(each.model, each.isBase ? InstrumentKind::GnssReference : InstrumentKind::GnssRover);
        useModem(rig);
        structProfileG2 &profile = rig.setup.Profile;
        profile.CorrectionPort.Port = 1;
        profile.Modem.MobileMode = each.source;
        profile.Modem.MobileDialNumber = "555";
        profile.Network = {"server.example", 5000, "ann", "pw"};
        ASSERT_EQ(rig.connect(), accepted);
        EXPECT_EQ(rig.driver().SetupCorrectionLink(each.isBase ? rig.baseRequest() : G2LinkRequest()), accepted);
        EXPECT_EQ(rig.timesSent(each.sentence), 1) << each.sentence;
    }
}

TEST(Leica, WithoutAMobileNetworkThereIsNoLink)
{
    for (const quint32 model : {gps1200, gs14}) {
        ReceiverRig rig(model);
        useModem(rig);
        rig.receiver.with([](ReceiverWorld &world) { world.signalQuality = 99; });
        ASSERT_EQ(rig.connect(), accepted);
        rig.cancels = [&rig, model] {
            if (model == gs14 && rig.data.Correction.StatusText == "No network." && rig.failures.isEmpty())
                rig.setup.Clock.skip(60'000);
            return false;
        };
        EXPECT_NE(rig.driver().SetupCorrectionLink({}), accepted);
        EXPECT_TRUE(rig.failures.value(0).contains(model == gs14 ? "No network." : "wireless link"));
    }
}

TEST(Leica, CorrectionsArriveEqualOnTheDataSocket)
{
    QByteArray corrections;
    for (int i = 0; i < 5000; ++i)
        corrections += char(i * 7);
    corrections += "END";
    std::atomic<bool> hasArrived = false;
    const ScriptedCaster socket([&](ScriptedCaster::Caller &caller) {
        if (caller.readUntil("END") == corrections)
            hasArrived = true;
    });
    const ScriptedCaster caster([&](ScriptedCaster::Caller &caller) {
        if (caller.readUntil().startsWith("GET / "))
            return void(caller.send(ReceiverWorld().sourceTable()));
        caller.send("ICY 200 OK\r\n" + corrections);
        caller.waitForDisconnect();
    });
    ReceiverRig rig(gs15);
    rig.setup.Profile.CorrectionMode = LinkInternet;
    rig.setup.Profile.InternetDataPort = 0;
    rig.setup.Profile.Ntrip = {"localhost", caster.port(), "crew", "word", "HILL"};
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.driver().SetupCorrectionLink({}), refused);
    EXPECT_EQ(rig.failures.value(0), CLoadStr(text::LeicaDataSocketUnknown));

    rig.setup.Services.DataSocketAddress = "127.0.0.1:" + QString::number(socket.port());
    rig.driver().SetSetup(rig.setup);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    ASSERT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, false), accepted);
    EXPECT_TRUE(rig.processUntil([&] { return hasArrived.load(); }));
}
