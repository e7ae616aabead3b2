#include "gnss/drivers/common/tests/everyreceiver.h"

#include "scriptedcaster.h"
#include <QFile>

void useModem(ReceiverRig &rig)
{
    structProfileG2 &profile = rig.setup.Profile;
    profile.CorrectionMode = LinkModem;
    profile.CorrectionPort.Port = 2;
    profile.CorrectionMsg = FormatRtcm3;
    profile.Modem.MobileMode = SourceNtripClient;
    profile.Gsm.GSMPIN = "73914682";
    profile.Gsm.GSMAPN = "internet";
    profile.Gsm.GSMUsername = "mobile";
    profile.Gsm.GSMPassword = "apnpassword";
    profile.Ntrip = {"caster.example", 2101, "crew", "s3cretword", "HILL"};
    rig.receiver.with([](ReceiverWorld &world) {
        world.simPin = "73914682";
        world.signalQuality = 31; // the best that a modem reports
    });
}

namespace {

using Fault = SimulatedReceiver::Fault;
using Rig = EveryReceiverRig;
constexpr G2Verdict accepted = G2Verdict::Accepted;

const WorldPlace marks[] = {{-33.8567891234, -70.6543219876, 567.8912}, {-0.4321987654, -0.1234567891, -12.3456},
    {64.1234567891, 151.9876543219, 2301.5}};

/// Something that the surveyor does, and what must be true if it is reported as successful.
struct Job {
    const char *name;
    InstrumentKind role;
    bool connectsFirst;
    G2Verdict (*run)(Rig &);
    testing::AssertionResult (*isDone)(Rig &);
};

const Job jobs[] = {
    {"connecting", InstrumentKind::GnssRover, false, [](Rig &rig) { return rig.connect(); },
        [](Rig &rig) { return rig.measures(); }},
    {"rover", InstrumentKind::GnssRover, true,
        [](Rig &rig) { return rig.setCorrections(true), rig.driver().SetupCorrectionLink({}); },
        [](Rig &rig) { return rig.measures(rig.row.bestSolution); }},
    {"base", InstrumentKind::GnssReference, true,
        [](Rig &rig) { return rig.driver().SetupCorrectionLink(rig.baseRequest()); },
        [](Rig &rig) { return rig.broadcastsAntenna(); }},
};

/// Calls `attempt` once for each command of each job, with a rig that is ready for the job. The attempts mostly wait
/// for their receivers, so several run in parallel.
void atEveryStep(const ReceiverRow &row, const std::function<void(Rig &, const Job &, int step)> &attempt)
{
    constexpr int triesAtOnce = 6;
    for (const Job &job : jobs) {
        if (!row.failsEveryStep || (job.role == InstrumentKind::GnssReference && !row.isBase))
            continue;
        QByteArrayList commands;
        const auto tryStep = [&](int step) {
            SCOPED_TRACE(job.name + (": " + commands.value(step - 1)).toStdString());
            Rig rig(row, job.role);
            ASSERT_EQ(job.connectsFirst ? rig.connect() : accepted, accepted);
            if (step > 0)
                return attempt(rig, job, step);
            const int before = rig.receiver.commandCount();
            ASSERT_EQ(job.run(rig), accepted);
            commands = rig.receiver.commands().mid(before);
        };
        tryStep(0);
        std::atomic<int> lastStep = 0;
        std::array<std::jthread, triesAtOnce> threads;
        for (std::jthread &thread : threads)
            thread = std::jthread([&] {
                for (int step; (step = ++lastStep) <= commands.size() && !testing::Test::HasFailure();)
                    tryStep(step);
            });
    }
}

void failEveryStep(const ReceiverRow &row, Fault fault)
{
    atEveryStep(row, [fault](Rig &rig, const Job &job, int step) {
        rig.receiver.fail(step, fault);
        if (isAccepted(job.run(rig))) {
            EXPECT_TRUE(job.isDone(rig));
        }
        if (job.connectsFirst) {
            EXPECT_TRUE(rig.nextPosition()) << "the output stays off";
        }
    });
}

} // namespace

TEST_P(EveryReceiver, MeasuresTheTrueMarkInUtc)
{
    Rig rig(GetParam());
    rig.receiver.setSplitting(true);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_TRUE(rig.measures(SOLUTION_AUTONOMOUS));
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    rig.setCorrections(true);
    for (const WorldPlace &mark : marks) {
        rig.moveTo(mark);
        EXPECT_TRUE(rig.measures(GetParam().bestSolution));
        rig.receiver.setSplitting(false); // this is slow, and by now each kind of message has arrived in pieces
    }
    EXPECT_LE(rig.positions.back().Position.Time, rig.receiver.world().utc); // GPS time would be ahead of it

    rig.setPole(2.345);
    rig.driver().SetSetup(rig.setup);
    EXPECT_EQ(rig.driver().SendAntenna(), accepted);
    EXPECT_TRUE(rig.measures(GetParam().bestSolution));
    EXPECT_NEAR(rig.positions.back().Position.AntennaHeight, 2.345 + 0.1135, 1e-4);

    rig.setCorrections(false);
    EXPECT_TRUE(rig.nextPosition(SOLUTION_AUTONOMOUS));
}

TEST_P(EveryReceiver, AsABaseBroadcastsItsTrueAntennaPosition)
{
    if (!GetParam().isBase)
        return;
    Rig rig(GetParam(), InstrumentKind::GnssReference);
    ASSERT_EQ(rig.connect(), accepted);
    for (const WorldPlace &mark : marks) {
        rig.moveTo(mark);
        ASSERT_EQ(rig.driver().SetupCorrectionLink(rig.baseRequest()), accepted);
        ASSERT_TRUE(rig.broadcastsAntenna());
        EXPECT_EQ(rig.receiver.world().broadcast->station, GetParam().namesStation ? 17 : 0);
    }
    EXPECT_TRUE(rig.measures());
    EXPECT_EQ(rig.driver().StartRover(FormatUnchanged), accepted);
    EXPECT_EQ(rig.driver().CloseCorrectionLink(), accepted);
    EXPECT_FALSE(rig.receiver.world().broadcast);
}

TEST_P(EveryReceiver, SucceedsAfterARefusalOnlyWhenAllIsWell) { failEveryStep(GetParam(), Fault::Refuse); }

TEST_P(EveryReceiver, SucceedsAfterSilenceOnlyWhenAllIsWell) { failEveryStep(GetParam(), Fault::Ignore); }

TEST_P(EveryReceiver, SendsPositionsAgainAfterEveryCancel)
{
    atEveryStep(GetParam(), [](Rig &rig, const Job &job, int step) {
        rig.cancels = [&rig, last = rig.receiver.commandCount() + step] { return rig.receiver.commandCount() >= last; };
        const G2Verdict verdict = job.run(rig);
        rig.cancels = {};
        if (isAccepted(verdict)) {
            EXPECT_TRUE(job.isDone(rig));
        }
        if (job.connectsFirst) {
            EXPECT_TRUE(rig.nextPosition());
        }
    });
}

TEST_P(EveryReceiver, NeverTakesALateAnswerForTheNext)
{
    Rig rig(GetParam());
    ASSERT_EQ(rig.connect(), accepted);
    const int before = rig.receiver.commandCount();
    ASSERT_EQ(GetParam().setting(rig.driver()), accepted);
    const auto swallow = [&](int count) {
        while (count-- > 0)
            rig.receiver.failNextSetting(Fault::Ignore);
    };
    swallow(GetParam().attempts - 1);
    if (GetParam().attempts > 1)
        rig.receiver.failNextSetting(Fault::AnswerLate);
    else
        rig.receiver.fail(rig.receiver.commandCount() - before, Fault::AnswerLate);
    EXPECT_NE(GetParam().setting(rig.driver()), accepted);
    swallow(GetParam().attempts);
    EXPECT_NE(GetParam().setting(rig.driver()), accepted);
    EXPECT_EQ(GetParam().setting(rig.driver()), accepted);
}

TEST_P(EveryReceiver, TakesNoPositionFromADamagedFrame)
{
    Rig rig(GetParam());
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_TRUE(rig.measures());
    rig.receiver.setCorruptsOutput(true);
    rig.moveTo(marks[0]);
    ASSERT_TRUE(rig.processUntil([&] { return rig.driver().State().DamagedMessages >= 10; }));
    for (const G2Data &data : rig.positions)
        ASSERT_GT(data.Position.Geodetic.Latitude, 0);
    rig.receiver.setCorruptsOutput(false);
    EXPECT_TRUE(rig.measures());
}

TEST_P(EveryReceiver, SendsPositionsAgainAfterEveryOperation)
{
    Rig rig(GetParam());
    ASSERT_EQ(rig.connect(), accepted);
    for (const auto operation : {&G2Base::QueryReceiverInfo, &G2Base::QueryLinkStatus, &G2Base::RequestSatellites,
             &G2Base::ListLoggedFiles, &G2Base::QueryLBand, &G2Base::ResetRtkEngine, &G2Base::CloseCorrectionLink}) {
        (rig.driver().*operation)();
        ASSERT_TRUE(rig.measures()) << rig.receiver.commands().last().toStdString();
    }
}

TEST(OwnPort, IsRefusedForCorrections)
{
    // These receivers name their port in prompts or answers; for the SR530, the profile names it.
    constexpr std::pair<quint32, int> models[]
        = {{0x800004, 0}, {0x800002, 0}, {0x4000001, 0}, {0x80001, 0}, {0x8000002, 2}, {0x100008, 0}};
    for (const auto &[model, port] : models) {
        ReceiverRig rig(model);
        rig.setup.Profile.CorrectionPort.Port = port;
        ASSERT_EQ(rig.connect(), accepted);
        EXPECT_EQ(rig.driver().SetupCorrectionLink({}), G2Verdict::Refused);
        EXPECT_EQ(rig.failures.size(), 1);
        rig.driver().CloseCorrectionLink(); // as after every failure
        EXPECT_EQ(rig.timesSent("accept com1") + rig.timesSent("dm,dev/ser/a"), 0);
        EXPECT_TRUE(rig.nextPosition()) << model;
    }
}

TEST_P(EveryReceiver, IsFoundAtItsOwnBaudRateOnly)
{
    if (!GetParam().failsEveryStep)
        return;
    Rig rig(GetParam(), InstrumentKind::GnssRover, SimulatedLine::Pty);
    rig.receiver.setBaud(38400);
    rig.setup.Profile.ReceiverPort.Baud = 0;
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.driver().State().FoundBaud, 38400);
    EXPECT_TRUE(rig.measures());
}

TEST_P(EveryReceiver, GetsCorrectionsByItsModemAndShowsNoSecret)
{
    if (!GetParam().hasModem)
        return;
    Rig rig(GetParam());
    useModem(rig);
    rig.setup.IsTraceWanted = [] { return true; };
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
    ASSERT_EQ(rig.driver().RequestSourceTable(true), accepted);
    EXPECT_EQ(rig.driver().State().SourceTable.GetCount(), 2);
    ASSERT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, true), accepted);
    EXPECT_TRUE(rig.measures(GetParam().bestSolution));
    EXPECT_EQ(rig.driver().CloseCorrectionLink(), accepted);
    EXPECT_TRUE(rig.nextPosition(SOLUTION_AUTONOMOUS));

    rig.setup.IsTraceWanted = {};
    rig.driver().SetSetup(rig.setup); // so that the trace is closed
    QFile trace(rig.setup.TraceFile);
    ASSERT_TRUE(trace.open(QIODevice::ReadOnly));
    const QByteArray shown = trace.readAll() + rig.messages.join(' ').toUtf8();
    EXPECT_TRUE(shown.contains("HILL"));
    for (const QByteArray &secret : {QByteArray("73914682"), QByteArray("apnpassword"), QByteArray("s3cretword"),
             QByteArray("crew:s3cretword").toBase64()})
        EXPECT_FALSE(shown.contains(secret)) << secret.toStdString();
}

TEST_P(EveryReceiver, GetsCorrectionsByTheHandheldsInternet)
{
    for (const auto &[source, dataPort] : GetParam().internetSources) {
        SCOPED_TRACE(testing::Message() << "source " << source << ", data port " << dataPort);
        const ScriptedCaster caster([isNtrip = source == SourceNtripClient](ScriptedCaster::Caller &caller) {
            if (isNtrip && caller.readUntil().startsWith("GET / "))
                return void(caller.send(ReceiverWorld().sourceTable()));
            if (isNtrip)
                caller.send("ICY 200 OK\r\n");
            while (caller.send(stationMessage({WorldFormat::Rtcm3, marks[0], 17}).repeated(3)) && caller.stay(20)) {
            }
        });
        Rig rig(GetParam());
        structProfileG2 &profile = rig.setup.Profile;
        profile.CorrectionMode = LinkInternet;
        profile.CorrectionMsg = FormatRtcm3;
        profile.InternetMode = source;
        profile.InternetDataPort = dataPort;
        profile.Ntrip = {"127.0.0.1", caster.port(), "crew", "s3cretword", "HILL"};
        profile.Network = {"127.0.0.1", caster.port(), {}, {}};
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({}), accepted);
        if (source == SourceNtripClient) {
            EXPECT_EQ(rig.driver().State().SourceTable.GetCount(), 2);
            ASSERT_EQ(rig.driver().ConnectMountpoint("HILL", FormatRtcm3, false), accepted);
        }
        ASSERT_TRUE(rig.measures(SOLUTION_FIXED));

        // Commands are sent between corrections, which must continue afterwards.
        EXPECT_EQ(both(rig.driver().QueryReceiverInfo(), rig.driver().SendAntenna()), accepted);
        rig.receiver.with([](ReceiverWorld &world) { world.receivedBasePosition.reset(); });
        EXPECT_TRUE(rig.processUntil([&] { return rig.receiver.world().receivedBasePosition.has_value(); }));
        EXPECT_TRUE(rig.measures(SOLUTION_FIXED));
        EXPECT_EQ(rig.driver().CloseCorrectionLink(), accepted);
        EXPECT_EQ(rig.driver().State().Internet, InternetState::Idle);
    }
}
