// Measures the driver of the total station. The simulated instrument answers at once; its own time is included.
#include "support/stationrig.h"
#include <QCoreApplication>
#include <benchmark/benchmark.h>

namespace {

std::unique_ptr<StationRig> connectedRobot()
{
    static int argumentCount = 0;
    static const QCoreApplication application(argumentCount, nullptr);
    auto rig = std::make_unique<StationRig>(
        t2::model::TpsRobot, StationRig::geoCom(t2::model::TpsRobot), SimulatedStation::Pty);
    rig->sightPrism(90, 90, 100);
    if (!rig->connect().isGood())
        qFatal("No connection");
    rig->clock.speedUpPauses(1);
    return rig;
}

void shot(benchmark::State &state)
{
    const auto rig = connectedRobot();
    for (auto _ : state)
        if (!rig->measure().isGood())
            state.SkipWithError("No shot");
}
BENCHMARK(shot)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

void idleSecond(benchmark::State &state)
{
    const auto rig = connectedRobot();
    rig->station.SetTrackReading(true);
    for (auto _ : state) {
        QEventLoop loop;
        QTimer::singleShot(1000, &loop, &QEventLoop::quit);
        loop.exec();
    }
}
BENCHMARK(idleSecond)->MeasureProcessCPUTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void cancelOfASearch(benchmark::State &state)
{
    const auto rig = connectedRobot();
    for (auto _ : state) {
        state.PauseTiming();
        rig->sim.fail("%R1Q,9051", SimulatedStation::Hold);
        const auto search = rig->begin(&T2::SearchPrism, t2::SearchKind::WithoutLock);
        rig->waitUntil([&] { return rig->sim.isHolding(); });
        state.ResumeTiming();
        rig->station.Cancel(search.request);
        rig->wait(search);
    }
}
BENCHMARK(cancelOfASearch)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace
