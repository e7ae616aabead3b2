#include "gnss/driverfactory.h"
#include "gnss/drivers/g2receiver.h"
#include "gnss/drivers/nmea/g2nmea.h"
#include "nmeasource.h"
#include "simulatedport.h"
#include "text_gnss.h"
#include <QCoreApplication>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

G2Setup setupFor(const QString &device, quint32 model = 0x400001)
{
    G2Setup setup;
    setup.Profile.GNSSMode = InstrumentKind::GnssRover;
    setup.Profile.GNSSModel = model;
    setup.Model = *findReceiverModel(0x400001);
    setup.PortNames = [device](int) { return device; };
    return setup;
}

G2Verdict connectReceiver(G2Base &driver) { return driver.ConnectReceiver(); }

/// Processes events until the condition holds; false after a timeout.
template <class Condition> bool waitFor(Condition &&condition, int milliseconds = 15000)
{
    return QTest::qWaitFor(std::forward<Condition>(condition), milliseconds);
}

struct Session {
    explicit Session(std::unique_ptr<G2Base> driver) : receiver(std::move(driver))
    {
        QObject::connect(
            &receiver, &G2Receiver::finished, [this](const G2Result &result) { results.push_back(result); });
        QObject::connect(
            &receiver, &G2Receiver::dataPublished, [this](const G2Data &data) { positions.push_back(data); });
    }
    G2Result run(G2Receiver::Operation operation)
    {
        const size_t before = results.size();
        receiver.Request(std::move(operation));
        EXPECT_TRUE(waitFor([&] { return results.size() > before; }));
        return results.back();
    }

    std::vector<G2Result> results;
    std::vector<G2Data> positions;
    G2Receiver receiver;
};

struct NmeaPort {
    explicit NmeaPort(SimulatedPort::Kind kind, int rate = 20)
        : source({.rate = rate}),
          port(
              kind, [this] { return source.next().sentences; }, rate)
    {
    }
    NmeaSource source;
    SimulatedPort port;
};

/// Uses short timeouts, so that the tests need not wait.
class HastyDriver : public G2NMEA {
public:
    explicit HastyDriver(G2Setup setup) : G2NMEA(std::move(setup)) { LongestWithoutPositionMs = 500; }
    G2Verdict Initialise() override
    {
        const G2Verdict verdict = G2NMEA::Initialise();
        Port.SetInactivityInterval(1);
        return verdict;
    }
};

/// Polls for positions, and takes a while to set up the receiver.
class PreparingDriver : public HastyDriver {
public:
    using HastyDriver::HastyDriver;
    G2Verdict Initialise() override
    {
        WorkingData.Hardware.IdentTexts[0] = "forgetful";
        const G2Verdict verdict = HastyDriver::Initialise();
        Pause(300);
        WorkingData.Hardware.IdentTexts[0] = "prepared";
        SetPollCommands({"poll\r"}, 0);
        return verdict;
    }
};

/// Logs raw data in a receiver that answers as `answer` says.
class LoggingDriver : public HastyDriver {
public:
    using HastyDriver::HastyDriver;
    G2Verdict StartLogging(const QString &name, int, int) override
    {
        log = name;
        return answer;
    }
    G2Verdict GetCurrentLogFile(QString &name) override
    {
        name = log;
        return answer;
    }
    QString log;
    G2Verdict answer = G2Verdict::Accepted;
};

/// Sets a flag when it starts to look for a receiver.
class SearchingDriver : public G2NMEA {
public:
    using G2NMEA::G2NMEA;
    G2Verdict Identify() override
    {
        isSearching = true;
        return G2NMEA::Identify();
    }
    std::atomic<bool> isSearching = false;
};

/// Treats each message as the answer to its command: "ok" accepts, all others refuse.
class AskingDriver : public G2Base {
public:
    using G2Base::G2Base;
    using G2Base::SendCommand;
    using G2Base::SetPollCommands;
    G2Verdict Identify() override { return G2Verdict::Accepted; }
    G2Verdict Initialise() override { return G2Verdict::Accepted; }
    Reply ParseMessage(const QByteArray &message) override
    {
        return LastCommand.isEmpty() ? Reply::None : replyOf(message == "ok");
    }
};

} // namespace

TEST(Drivers, AreChosenByTheModelsCode)
{
    const struct {
        quint32 code;
        const char *driver;
    } rows[] = {
        {0x100200, "G2Icon"},
        {0x100003, ""},
        {3, ""},
        {0x800004, "G2Novatel5"},
        {0x800002, "G2Novatel3"},
        {0x1000004, "G2Novatel5"},
        {0x1000008, "G2Novatel3"},
        {0x1000010, "G2Novatel5"},
        {0x200002, "G2NMEA"},
        {0x400001, "G2NMEA"},
        {0x10002, "G2Altus"},
        {0x80010002, "G2Leica2"},
        {0x80110002, "G2TBD900"},
    };
    for (const auto &row : rows)
        EXPECT_EQ(driverClassOf(row.code), row.driver) << row.code;
    for (const ReceiverModelRecord &model : ReceiverModelTable())
        EXPECT_FALSE(driverClassOf(model.ModelCode).isEmpty()) << model.Name.toStdString();
    EXPECT_TRUE(G2DriverFactory().CreateDriver(setupFor("")));
    EXPECT_FALSE(G2DriverFactory().canMake(0x7000001));
}

TEST(Drivers, AnswerHonestlyWhatTheyCannotDo)
{
    G2Icon driver(setupFor(""));
    int systems = -1;
    EXPECT_EQ(driver.Identify(), G2Verdict::NotSupported);
    EXPECT_EQ(driver.StartBase(1, 2, 3, 4), G2Verdict::NotSupported);
    EXPECT_EQ(driver.QueryConstellations(systems), G2Verdict::Accepted);
    EXPECT_EQ(systems, 0);
    EXPECT_EQ(driver.GetLinkInfoFields(), 127);
    EXPECT_EQ(G2Base::LogRateToMilliseconds(256), 15000);
    EXPECT_EQ(G2Base::LogRateToMilliseconds(3), 0);
    G2DriverState state;
    EXPECT_TRUE(state.HasConstellations(0));
    state.SupportedConstellations = 6;
    EXPECT_TRUE(state.HasConstellations(6));
    EXPECT_FALSE(state.HasConstellations(14));
}

TEST(Receiver, SendsPositionsFromAPortASocketAndARecording)
{
    QTemporaryDir folder;
    QFile recording(folder.filePath("demo.txt"));
    ASSERT_TRUE(recording.open(QIODevice::WriteOnly));
    NmeaSource recorded({});
    for (int i = 0; i < 4; ++i)
        recording.write(recorded.next().sentences);
    recording.close();

    NmeaPort pty(SimulatedPort::Pty), tcp(SimulatedPort::Tcp);
    G2Setup demo = setupFor("");
    demo.Profile.GNSSMode = InstrumentKind::GnssDemo;
    demo.DemoFile = recording.fileName();
    const std::pair<const char *, G2Setup> rows[]
        = {{"serial port", setupFor(pty.port.name())}, {"socket", setupFor(tcp.port.name())}, {"recording", demo}};
    for (const auto &[name, setup] : rows) {
        SCOPED_TRACE(name);
        Session session(std::make_unique<G2NMEA>(setup));
        EXPECT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
        ASSERT_TRUE(waitFor([&] { return session.positions.size() >= 2; }));
        EXPECT_NEAR(session.positions[0].Position.Geodetic.Latitude, 51.0890, 1e-6);
        EXPECT_EQ(session.positions[1].Position.SolutionType, SOLUTION_FIXED);
        EXPECT_EQ(session.receiver.GetDataSnapshot().Satellites.SatellitesUsed, 21);
        EXPECT_TRUE(session.receiver.State().Responding);
    }
}

TEST(Receiver, ExplainsWhatWentWrong)
{
    Session missing(std::make_unique<G2NMEA>(setupFor("/dev/no-such-port")));
    const G2Result result = missing.run(connectReceiver);
    EXPECT_EQ(result.Verdict, G2Verdict::Refused);
    EXPECT_TRUE(result.Message.contains("/dev/no-such-port"));

    NmeaPort silent(SimulatedPort::Pty);
    silent.port.setSilent(true);
    auto driver = std::make_unique<SearchingDriver>(setupFor(silent.port.name()));
    const std::atomic<bool> &isSearching = driver->isSearching;
    Session session(std::move(driver));
    const int request = session.receiver.Request(connectReceiver);
    ASSERT_TRUE(waitFor([&] { return isSearching.load(); }));
    session.receiver.Cancel(request);
    ASSERT_TRUE(waitFor([&] { return !session.results.empty(); }));
    EXPECT_EQ(session.results[0].Verdict, G2Verdict::Cancelled);
}

TEST(Receiver, AnOldSolutionEndsWhateverElseArrives)
{
    std::atomic<bool> hasPositions = true;
    NmeaSource source({.rate = 20});
    SimulatedPort port(
        SimulatedPort::Pty,
        [&] {
            const QByteArray epoch = source.next().sentences;
            return hasPositions ? epoch : epoch.left(epoch.indexOf("$GNGGA"));
        },
        20);
    Session session(std::make_unique<HastyDriver>(setupFor(port.name())));
    ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
    ASSERT_TRUE(waitFor([&] { return !session.positions.empty(); }));
    const auto solution = [&] { return session.positions.back().Position.SolutionType; };
    EXPECT_EQ(solution(), SOLUTION_FIXED);
    hasPositions = false;
    EXPECT_TRUE(waitFor([&] { return solution() == SOLUTION_NONE; }));
    EXPECT_TRUE(session.receiver.State().Responding); // other messages still arrive
    hasPositions = true;
    EXPECT_TRUE(waitFor([&] { return solution() == SOLUTION_FIXED; }));
}

TEST(Receiver, SilenceHealsAndAVanishedPortIsReported)
{
    NmeaPort sim(SimulatedPort::Pty);
    Session session(std::make_unique<HastyDriver>(setupFor(sim.port.name())));
    ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
    sim.port.setSilent(true);
    EXPECT_TRUE(waitFor([&] { return !session.receiver.State().Responding; }));
    EXPECT_TRUE(waitFor([&] { return session.positions.back().Position.SolutionType == SOLUTION_NONE; }));
    EXPECT_FALSE(session.receiver.State().PortLost);
    sim.port.setSilent(false);
    EXPECT_TRUE(waitFor([&] { return session.receiver.State().Responding; }));
    EXPECT_TRUE(waitFor([&] { return session.positions.back().Position.SolutionType == SOLUTION_FIXED; }));

    sim.port.setDamaged(true);
    EXPECT_TRUE(waitFor([&] { return session.positions.back().Position.SolutionType == SOLUTION_NONE; }));
    sim.port.setDamaged(false);
    sim.port.setNoisy(true);
    QTest::qWait(200);
    sim.port.setNoisy(false);
    EXPECT_TRUE(waitFor([&] { return session.positions.back().Position.SolutionType == SOLUTION_FIXED; }));

    sim.port.vanish();
    EXPECT_TRUE(waitFor([&] { return session.receiver.State().PortLost; }, 2000));
    EXPECT_EQ(session.receiver.GetDataSnapshot().Position.SolutionType, SOLUTION_NONE);
}

TEST(Receiver, PositionsWaitUntilOneThatWasSwitchedOffIsPreparedAgain)
{
    NmeaPort sim(SimulatedPort::Pty);
    Session session(std::make_unique<PreparingDriver>(setupFor(sim.port.name())));
    ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
    sim.port.setSilent(true);
    ASSERT_TRUE(waitFor([&] { return !session.receiver.State().Responding; }));
    session.positions.clear();
    sim.port.setSilent(false);
    ASSERT_TRUE(waitFor([&] { return session.positions.size() > 10; }));
    for (const G2Data &data : session.positions) {
        if (data.Position.SolutionType > SOLUTION_NONE) {
            EXPECT_EQ(data.Hardware.IdentTexts[0], "prepared");
        }
    }
}

TEST(Receiver, IsAskedAgainForALogThatMayHaveStartedOrEnded)
{
    NmeaPort sim(SimulatedPort::Pty);
    G2Setup setup = setupFor(sim.port.name());
    setup.Model.LogCurrentFile = 1;
    Session session(std::make_unique<LoggingDriver>(setup));
    ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
    const auto with = [&](const std::function<void(LoggingDriver &)> &action) {
        session.run([action](G2Base &driver) {
            action(static_cast<LoggingDriver &>(driver));
            return G2Verdict::Accepted;
        });
    };
    const auto isLogging = [&] {
        with([](LoggingDriver &driver) { driver.IsLoggingActive(); });
        return session.receiver.State().LoggingState == LoggingOn;
    };
    with([](LoggingDriver &driver) {
        driver.answer = G2Verdict::NoAnswer; // the receiver has started the log all the same
        driver.StartRawLogging("day1", 16, 1);
    });
    EXPECT_FALSE(isLogging());
    with([](LoggingDriver &driver) { driver.answer = G2Verdict::Accepted; });
    EXPECT_TRUE(isLogging());
    EXPECT_EQ(session.receiver.State().CurrentLogFile, "day1");

    with([](LoggingDriver &driver) { driver.log.clear(); });
    sim.port.setSilent(true); // its battery is changed
    ASSERT_TRUE(waitFor([&] { return !session.receiver.State().Responding; }));
    sim.port.setSilent(false);
    EXPECT_TRUE(waitFor([&] { return session.receiver.State().LoggingState == LoggingOff; }));
}

TEST(Receiver, CommandsAreRepeatedUntilTheyAreAccepted)
{
    std::atomic<int> asked = 0, polled = 0;
    std::atomic<SimulatedPort *> ready = nullptr;
    SimulatedPort port(
        SimulatedPort::Pty,
        [&] {
            QByteArray answers;
            if (SimulatedPort *self = ready) {
                for (const QByteArray &command : self->received().split('\r')) {
                    if (command == "ask")
                        answers += ++asked == 2 ? "ok\r" : "no\r";
                    polled += command == "poll";
                }
            }
            return answers;
        },
        100);
    ready = &port;
    Session session(std::make_unique<AskingDriver>(setupFor(port.name())));
    ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted);
    const auto ask = [&](const char *command, int seconds, int attempts) {
        return session
            .run([=](G2Base &driver) {
                return static_cast<AskingDriver &>(driver).SendCommand(command, seconds, attempts, 10);
            })
            .Verdict;
    };
    EXPECT_EQ(ask("ask\r", 5, 3), G2Verdict::Accepted);
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(ask("ask\r", 5, 1), G2Verdict::Refused);
    EXPECT_EQ(ask("silence\r", 1, 1), G2Verdict::NoAnswer);
    EXPECT_EQ(ask("ask\r", 5, 0), G2Verdict::NoAnswer);
    EXPECT_EQ(asked, 3);

    session.run([](G2Base &driver) {
        static_cast<AskingDriver &>(driver).SetPollCommands({"poll\r"}, 0);
        return G2Verdict::Accepted;
    });
    EXPECT_TRUE(waitFor([&] { return polled >= 2; }));
    ready = nullptr;
}

/// With CONNECTS=500 in the environment, this is the endurance test for the sanitizers.
TEST(Receiver, ConnectsAndDisconnectsAgainAndAgain)
{
    const int times = std::max(10, qEnvironmentVariableIntValue("CONNECTS"));
    NmeaPort pty(SimulatedPort::Pty, 100), tcp(SimulatedPort::Tcp, 100);
    for (int i = 0; i < times; ++i) {
        Session session(std::make_unique<G2NMEA>(setupFor(i % 2 ? pty.port.name() : tcp.port.name())));
        if (i % 5 == 4) { // destroyed while it is still connecting
            session.receiver.Request(connectReceiver);
            continue;
        }
        ASSERT_EQ(session.run(connectReceiver).Verdict, G2Verdict::Accepted) << i;
        EXPECT_TRUE(i % 3 || waitFor([&] { return !session.positions.empty(); }));
    }
}
