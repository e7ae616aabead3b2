#include "foundation/text.h"
#include "gnss/drivers/g2bridge.h"
#include "gnss/drivers/g2receiver.h"
#include "gnss/drivers/nmea/g2nmea.h"
#include "scriptedcaster.h"
#include "simulatedport.h"
#include "text_gnss_corrections.h"
#include <QTest>
#include <gtest/gtest.h>

namespace {

using Caller = ScriptedCaster::Caller;
const QByteArray accepted = "ICY 200 OK\r\n";

bool waitFor(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 30000); }

QByteArray block(int number)
{
    QByteArray bytes(256, 0);
    for (int i = 0; i < bytes.size(); ++i)
        bytes[i] = char(0xD3 + i * (2 * number + 1));
    return bytes;
}

void stream(Caller &caller)
{
    caller.readUntil();
    for (caller.send(accepted); caller.send(block(0)) && caller.stay(20);) {
    }
}

struct OpenDriver : G2NMEA {
    using G2NMEA::G2NMEA, G2NMEA::Internet, G2NMEA::SendCommand, G2NMEA::SendRaw, G2NMEA::WaitUntil;
};

/// Tests with a connected NMEA receiver on port 1 and a second port that repeatedly sends "base".
class Rover : public testing::Test {
protected:
    using Steps = std::function<G2Verdict(OpenDriver &)>;

    Rover()
    {
        G2Setup setup;
        setup.Model = *findReceiverModel(0x400001);
        setup.PortNames = [names = QStringList{{}, port.name(), dataPort.name()}](int n) { return names.value(n); };
        setup.Clock = clock;
        clock.speedUpPauses(100);
        receiver = std::make_unique<G2Receiver>(std::make_unique<OpenDriver>(setup));
        QObject::connect(receiver.get(), &G2Receiver::finished, [this](const G2Result &ended) { result = ended; });
        QObject::connect(receiver.get(), &G2Receiver::reported,
            [this](const G2Report &report) { notices += std::get<G2Notice>(report).text; });
        run([](OpenDriver &driver) {
            driver.Internet.ForwardTarget = CorrectionTarget::ReceiverPort;
            return driver.ConnectReceiver();
        });
        waitFor([this] { return receiver->GetDataSnapshot().Position.SolutionType == SOLUTION_FIXED; });
    }

    int start(const Steps &steps)
    {
        result.reset();
        return receiver->Request([steps](G2Base &driver) { return steps(static_cast<OpenDriver &>(driver)); });
    }
    G2Result finish()
    {
        EXPECT_TRUE(waitFor([this] { return result.has_value(); }));
        return result.value_or(G2Result());
    }
    G2Result run(const Steps &steps) { return start(steps), finish(); }

    static Steps toCasters(const std::vector<quint16> &ports)
    {
        return [ports](OpenDriver &driver) {
            driver.Internet.RemoveAllNtripClients();
            for (const quint16 number : ports)
                driver.Internet.AddNtripClient({"localhost", number, "M" + QString::number(number), "me", "sesame"});
            return driver.Internet.ConnectAndWait(InternetKind::NtripClient);
        };
    }
    bool reaches(InternetState state)
    {
        return waitFor([&] { return receiver->State().Internet == state; });
    }
    bool receives(const QByteArray &end)
    {
        return waitFor([&] { return (received += port.received()).endsWith(end); });
    }
    static quint16 deadPort() { return 1; }

    NmeaSource source{{.rate = 50}};
    SimulatedPort port{SimulatedPort::Pty, [this] { return source.next().sentences; }, 50};
    SimulatedPort dataPort{SimulatedPort::Pty, [] { return QByteArray("base"); }, 50};
    InstrumentClock clock;
    std::optional<G2Result> result;
    QStringList notices;
    QByteArray received;
    std::unique_ptr<G2Receiver> receiver;
};

} // namespace

TEST_F(Rover, GetsEveryByteDuringALongTaskAndNoneOnHold)
{
    std::atomic<int> wanted = 1, sent = 0;
    QByteArray gga;
    const ScriptedCaster caster([&](Caller &caller) {
        caller.readUntil();
        caller.sendInPieces(accepted, 3);
        gga = caller.readUntil("\r\n");
        while (caller.stay(0)) {
            if (sent < wanted && caller.send(block(sent)))
                ++sent;
        }
    });
    ASSERT_EQ(run(toCasters({caster.port()})).Verdict, G2Verdict::Accepted);
    EXPECT_TRUE(gga.contains(",5105.3") && gga.contains(",W,4,06,")) << gga.constData();

    const int task = start([](OpenDriver &driver) { return verdictOf(driver.Pause(100000000)); });
    wanted = 20;
    QByteArray all;
    for (int i = 0; i < wanted; ++i)
        all += block(i);
    EXPECT_TRUE(receives(block(19)));
    EXPECT_EQ(received, all);
    receiver->Cancel(task);
    finish();

    run([](OpenDriver &driver) { return driver.Internet.SetHold(true), G2Verdict::Accepted; });
    wanted = 25;
    ASSERT_TRUE(waitFor([&] { return sent == 25; }));
    QTest::qWait(1000);
    run([](OpenDriver &driver) { return driver.Internet.SetHold(false), G2Verdict::Accepted; });
    wanted = 26;
    EXPECT_TRUE(receives(block(25)));
    EXPECT_EQ(received, all + block(25));
}

TEST_F(Rover, IsToldWhyACasterGivesNothing)
{
    const struct {
        QByteArray answer;
        QString message;
        int attempts;
    } rows[] = {
        {"HTTP/1.0 401 Unauthorized\r\n", CLoadStr(text::CasterLoginRefused), 1},
        {"SOURCETABLE 200 OK\r\n\r\nENDSOURCETABLE\r\n", CLoadStr(text::CasterMountpointUnknown), 3},
        {"HTTP/1.0 503 Busy\r\n\r\n", CLoadStr(text::CasterUnavailable), 3},
        {"HTTP/1.0 400 What is sesame\r\n\r\n", "400 What is ***", 3},
        {QByteArray(50000, 'x'), "not an NTRIP caster", 3},
        {"", CLoadStr(text::CasterSilent), 3},
        {accepted, CLoadStr(text::CasterSendsNothing), 1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.message.toStdString());
        const ScriptedCaster caster([&](Caller &caller) { caller.readUntil(), caller.send(row.answer); });
        const G2Result ended = run(toCasters({caster.port()}));
        EXPECT_EQ(ended.Verdict, G2Verdict::Refused);
        EXPECT_TRUE(ended.Message.contains(row.message)) << ended.Message.toStdString();
        EXPECT_EQ(caster.callers(), row.attempts);
    }
    EXPECT_TRUE(run(toCasters({deadPort()})).Message.startsWith("No connection to localhost"));
    EXPECT_EQ(run(toCasters({})).Verdict, G2Verdict::Refused);

    const ScriptedCaster mute([](Caller &caller) { caller.waitForDisconnect(); });
    const int task = start(toCasters({mute.port()}));
    ASSERT_TRUE(waitFor([&] { return mute.callers() == 1; }));
    receiver->Cancel(task);
    EXPECT_EQ(finish().Verdict, G2Verdict::Cancelled);
    EXPECT_EQ(port.received(), "");
    EXPECT_TRUE(notices.isEmpty());
}

TEST_F(Rover, AnswersADigestChallenge)
{
    const ScriptedCaster caster([](Caller &caller) {
        if (caller.readUntil().contains(R"(Digest username="me", realm="r", nonce="N1")"))
            caller.send(accepted + block(0)), caller.waitForDisconnect();
        else
            caller.sendInPieces("HTTP/1.1 401 No\r\nWWW-Authenticate: Digest realm=\"r\", nonce=\"N1\"\r\n\r\n", 20);
    });
    EXPECT_EQ(run(toCasters({caster.port()})).Verdict, G2Verdict::Accepted);
    EXPECT_TRUE(receives(block(0)));
}

TEST_F(Rover, KeepsReconnectingUntilItsLoginIsRefused)
{
    enum Mood { Streams, Closes, Stalls, Refuses };
    std::atomic<Mood> mood = Streams;
    const ScriptedCaster caster([&](Caller &caller) {
        caller.readUntil();
        if (mood != Streams)
            return void(caller.send(mood == Refuses ? "HTTP/1.0 401 No\r\n\r\n" : ""));
        for (caller.send(accepted); mood == Streams && caller.send(block(0)) && caller.stay(20);) {
        }
        if (mood == Stalls)
            caller.waitForDisconnect();
    });
    ASSERT_EQ(run(toCasters({caster.port()})).Verdict, G2Verdict::Accepted);
    mood = Closes;
    EXPECT_TRUE(waitFor([&] { return caster.callers() > 10 && !notices.isEmpty(); }));
    EXPECT_TRUE(reaches(InternetState::Reconnecting));
    EXPECT_EQ(notices, QStringList{CLoadStr(text::CasterLost)});
    mood = Streams;
    EXPECT_TRUE(reaches(InternetState::Working));

    mood = Stalls;
    EXPECT_TRUE(waitFor([&] { return clock.skip(1000), receiver->State().Internet == InternetState::Reconnecting; }));
    mood = Refuses;
    EXPECT_TRUE(reaches(InternetState::Ended));
    EXPECT_TRUE(waitFor([&] { return notices.last().endsWith(CLoadStr(text::CasterLoginRefused)); }));
}

TEST_F(Rover, FailsOverAlongItsList)
{
    std::optional<ScriptedCaster> second(std::in_place, stream);
    const ScriptedCaster third(stream);
    ASSERT_EQ(run(toCasters({deadPort(), second->port(), third.port()})).Verdict, G2Verdict::Accepted);
    ASSERT_EQ(notices.size(), 1);
    EXPECT_TRUE(notices[0].contains(QString("from M%1 ").arg(second->port())));
    second.reset();
    ASSERT_TRUE(waitFor([&] { return notices.size() == 2; }));
    EXPECT_EQ(notices[1], CLoadStr(text::CasterChanged).arg("M" + QString::number(third.port()), "localhost"));
}

TEST_F(Rover, LogsInToANetworkServerAndUsesTheDataPort)
{
    QByteArrayList heard;
    const ScriptedCaster server([&](Caller &caller) {
        for (int i = 0; i < 3; ++i)
            heard += caller.readUntil("\r\n");
        caller.send(block(3)), caller.waitForDisconnect();
    });
    const G2Result ended = run([&](OpenDriver &driver) {
        G2Setup setup = driver.Setup();
        setup.Profile.CorrectionMode = LinkInternet;
        setup.Profile.InternetMode = int(InternetKind::NetworkClient);
        setup.Profile.InternetDataPort = 2;
        setup.Profile.Network = {"127.0.0.1", server.port(), "a", "b", true};
        driver.SetSetup(setup);
        return driver.SetupCorrectionLink({});
    });
    ASSERT_EQ(ended.Verdict, G2Verdict::Accepted);
    ASSERT_TRUE(waitFor([&] { return (received += dataPort.received()) == block(3); }));
    EXPECT_EQ(heard.first(2), QByteArrayList(2, "$GPUID,a,b*4C\r\n"));
    EXPECT_TRUE(heard[2].startsWith("$GPGGA"));
    EXPECT_EQ(port.received(), "");
}

TEST_F(Rover, SaysThatItsDataPortIsLost)
{
    const ScriptedCaster caster(stream);
    ASSERT_EQ(run([&](OpenDriver &driver) {
        driver.Internet.ForwardTarget = CorrectionTarget::PassThroughPort;
        driver.Internet.SetPassThroughPort(2, 38400);
        return toCasters({caster.port()})(driver);
    }).Verdict,
        G2Verdict::Accepted);
    ASSERT_TRUE(waitFor([&] { return !dataPort.received().isEmpty(); }));
    dataPort.vanish();
    EXPECT_TRUE(reaches(InternetState::Ended));
    EXPECT_EQ(notices, QStringList(CLoadStr(text::CorrectionsEnded).arg(CLoadStr(text::DataPortLost))));
}

TEST_F(Rover, ReadsASourceTableOrSaysThatItIsCut)
{
    const ScriptedCaster caster([](Caller &caller) {
        caller.readUntil();
        caller.send("SOURCETABLE 200 OK\r\n\r\n" + QByteArray("STR;A;;RTCM 3\r\n").repeated(3000));
        if (caller.number() == 1)
            caller.send("ENDSOURCETABLE\r\n"), caller.waitForDisconnect();
    });
    G2DataNTRIPSourcetable table;
    const Steps read
        = [&](OpenDriver &driver) { return driver.Internet.RequestSourceTable("127.0.0.1", caster.port(), table); };
    EXPECT_EQ(run(read).Verdict, G2Verdict::Accepted);
    EXPECT_EQ(table.GetCount(), 3000);
    EXPECT_EQ(run(read).Message, CLoadStr(text::CasterTableNotWhole));
    EXPECT_EQ(table.GetCount(), 0);
}

TEST_F(Rover, AsABaseServesACaster)
{
    std::atomic<int> fed = 0;
    const ScriptedCaster caster([&](Caller &caller) {
        if (!caller.readUntil().startsWith("SOURCE right /BASE\r\n"))
            return void(caller.send("ERROR - Bad Password\r\n"));
        caller.send(accepted);
        fed += caller.readUntil("base\nbase").endsWith("base\nbase");
        if (fed > 1)
            caller.waitForDisconnect();
    });
    const auto serve = [&](const char *password) {
        return run([&](OpenDriver &driver) {
            driver.Internet.ForwardTarget = CorrectionTarget::PassThroughPort;
            driver.Internet.SetPassThroughPort(2, 38400);
            driver.Internet.SetNtripServer({"127.0.0.1", caster.port(), "BASE", password});
            return driver.Internet.ConnectAndWait(InternetKind::NtripServer);
        });
    };
    EXPECT_EQ(serve("wrong").Message, CLoadStr(text::CasterRefused).arg("Bad Password"));
    EXPECT_EQ(serve("right").Verdict, G2Verdict::Accepted);
    EXPECT_TRUE(waitFor([&] { return fed == 2; })); // it has reconnected
    dataPort.setSilent(true);
    EXPECT_TRUE(waitFor([&] { return clock.skip(1000), notices.contains(CLoadStr(text::BaseSilent)); }));
    EXPECT_EQ(receiver->State().Internet, InternetState::Working);
}

TEST_F(Rover, ABridgedDeviceGetsNoCorrectionsAndIsLeftAfterACancel)
{
    const ScriptedCaster caster(stream);
    ASSERT_EQ(run(toCasters({caster.port()})).Verdict, G2Verdict::Accepted);
    std::atomic<int> heard = 0;
    bool hasWaitedToLeave = false;
    const int task = start([&](OpenDriver &driver) {
        const G2Bridge modem(driver,
            {.enter = [&] { return driver.SendRaw("<in"); },
                .leave = [&] { hasWaitedToLeave = driver.Pause(10) && isAccepted(driver.SendRaw("out>")); },
                .parse = [&](const QByteArray &bytes) { return heard += bytes.size() == 1, Reply::None; },
                .framing = FRAMING_BYTE});
        return driver.SendCommand(QByteArrayView(" at "), 1000);
    });
    ASSERT_TRUE(waitFor([&] { return heard > 10000; }));
    receiver->Cancel(task);
    EXPECT_EQ(finish().Verdict, G2Verdict::Cancelled);
    EXPECT_TRUE(hasWaitedToLeave);
    EXPECT_TRUE(waitFor([&] { return (received += port.received()).contains("<in at out>" + block(0)); }));
    const QDateTime before = receiver->GetDataSnapshot().Position.Time;
    EXPECT_TRUE(waitFor([&] { return receiver->GetDataSnapshot().Position.Time > before; }));
}

TEST(NmeaReceiver, ReadsBareLineFeedsAndTellsOnceOfAMissingSeparation)
{
    int second = 0;
    SimulatedPort port(
        SimulatedPort::Pty,
        [&second] {
            return nmeaSentence(
                QString::asprintf("GPGGA,1200%02d,4807.038,N,01131.000,E,4,08,0.9,545.4,M,,M,,", second++ % 60))
                .replace("\r", "");
        },
        50);
    G2Setup setup;
    setup.PortNames = [&port](int) { return port.name(); };
    G2Receiver receiver(std::make_unique<G2NMEA>(setup));
    int positions = 0, notices = 0, notes = 0;
    QObject::connect(&receiver, &G2Receiver::dataPublished, [&] { ++positions; });
    QObject::connect(&receiver, &G2Receiver::reported, [&] { ++notices; });
    QObject::connect(&receiver, &G2Receiver::noted, [&] { ++notes; });
    receiver.Request(&G2Base::ConnectReceiver);
    ASSERT_TRUE(waitFor([&] { return positions > 5; }));
    EXPECT_EQ(notices, 1);
    EXPECT_EQ(notes, 1);
}
