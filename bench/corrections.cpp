// Measures corrections on their way from a caster to the receiver's port, which may take 20 ms, and the parsing of a
// large source table.
#include "gnss/corrections/sourcetablereader.h"
#include "gnss/drivers/g2receiver.h"
#include "gnss/drivers/nmea/g2nmea.h"
#include "scriptedcaster.h"
#include <QCoreApplication>
#include <benchmark/benchmark.h>
#include <semaphore>

namespace {

constexpr int mountpoints = 3000;

G2DataNTRIPSourcetable readTable()
{
    static const QByteArray text
        = QByteArray("STR;BASE;Canmore;RTCM 3.2;1004(1),1005(10);2;GPS+GLO;AB;CAN;51.1;-115.4;1;0;x;none;B;N;9600;\r\n")
              .repeated(mountpoints);
    SourceTableReader reader;
    reader.feed(text);
    return reader.table();
}

void sourceTable(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(readTable());
}
BENCHMARK(sourceTable)->Unit(benchmark::kMillisecond);

void stateWithSourceTable(benchmark::State &state)
{
    G2DriverState driver;
    driver.SourceTable = readTable();
    for (auto _ : state)
        benchmark::DoNotOptimize(G2DriverState(driver));
}
BENCHMARK(stateWithSourceTable)->Unit(benchmark::kMicrosecond);

/// Meanwhile, the driver is busy with a task.
void blockToPort(benchmark::State &state)
{
    int argumentCount = 0;
    const QCoreApplication application(argumentCount, nullptr);
    std::atomic<ScriptedCaster::Caller *> rover = nullptr;
    std::counting_semaphore<> arrived(0);
    const ScriptedCaster caster([&](ScriptedCaster::Caller &caller) {
        caller.readUntil();
        rover = &caller;
        caller.send("ICY 200 OK\r\n\xD3.");
        caller.waitForDisconnect();
    });
    const ScriptedCaster device([&](ScriptedCaster::Caller &caller) {
        caller.send("$GPVTG,90.0,T,,M,19.4,N,36.0,K\r\n");
        while (!caller.readUntil(".").isEmpty())
            arrived.release();
    });
    G2Setup setup;
    setup.PortNames = [&device](int) { return QString("tcp:127.0.0.1:%1").arg(device.port()); };
    setup.Profile.CorrectionMode = LinkInternet;
    setup.Profile.Ntrip.NTRIPIPAddress = "127.0.0.1";
    setup.Profile.Ntrip.NTRIPPort = caster.port();
    struct Driver : G2NMEA {
        explicit Driver(G2Setup setup) : G2NMEA(std::move(setup))
        {
            Internet.ForwardTarget = CorrectionTarget::ReceiverPort;
        }
    };
    G2Receiver receiver(std::make_unique<Driver>(setup));
    receiver.Request([](G2Base &driver) {
        driver.ConnectReceiver();
        driver.ConnectMountpoint("BASE", 0, false);
        return verdictOf(driver.Pause(600000));
    });
    arrived.acquire();
    for (auto _ : state) {
        rover.load()->send(QByteArray(500, '\xD3') + '.');
        arrived.acquire();
    }
}
BENCHMARK(blockToPort)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(500);

} // namespace
