// Measures the time from a position to the painted screen while staking, at 20 Hz in a project of 50,000 points.
#include "instrument/ui/instrumenttools.h"
#include "mapview/ndcview.h"
#include "program/program.h"
#include "support/fakeinstrument.h"
#include "survey/stakeout/ui/stkmanager.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTest>
#include <benchmark/benchmark.h>

namespace {

void positionToScreen(benchmark::State &state)
{
    FakeInstrument rover;
    Program program;
    Workbench &bench = program.bench();
    program.newProject("Site");
    std::vector<PointToStore> points;
    for (int i = 0; i < 50000; ++i) {
        points.push_back({.record = Pnt(i % 250 * 4, i / 250 * 4, 10), .origin = PointOrigin::typed()});
        points.back().record.name = QString::number(i + 1);
    }
    if (bench.points.AddOrReplacePoints(points))
        return state.SkipWithError("The points were not stored");
    InstrumentTools &tools = bench.subjects.get<InstrumentTools>();
    tools.addKind({.type = rover.kind(), .caption = "Fake", .instrument = &rover, .readout = [] {
                       return std::vector<CObservationToolbar::Page>(1);
                   }});
    tools.setKind(rover.kind());
    bench.map.FitWorld();
    stakeoutOf(bench).stake(StakeTarget::ofPoint({500, 400, 10}));
    rover.moveTo({.place = {480, 390, 10}});
    QTest::qWait(1500);

    // A position is due every 50 ms, so anything that keeps the program busy in between counts as delay.
    QElapsedTimer clock;
    clock.start();
    double longest = 0;
    int step = 0;
    for (auto _ : state) {
        const qint64 due = 50 * ++step;
        QTest::qWait(int(std::max<qint64>(0, due - clock.elapsed())));
        rover.moveTo({.place = {480 + step * 0.07, 390, 10}});
        QCoreApplication::processEvents();
        const double delay = double(clock.nsecsElapsed()) / 1e6 - double(due);
        state.SetIterationTime(delay / 1000);
        longest = std::max(longest, delay);
    }
    state.counters["longest_ms"] = longest;
    tools.removeKind(rover.kind());
}
BENCHMARK(positionToScreen)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(100);

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
