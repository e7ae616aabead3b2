// Measures a million of each calculation that points, maps and roads need all the time, on one core.
#include "foundation/geometry/figurearea.h"
#include "foundation/geometry/stationcalc.h"
#include "units/surveyutility.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

constexpr unsigned million = 1000000;

std::vector<PntXYZ> places(double size)
{
    std::mt19937_64 engine(7);
    std::uniform_real_distribution<double> spread(-size, size);
    std::vector<PntXYZ> result(1 << 16);
    for (PntXYZ &p : result)
        p = {500000 + spread(engine), 5800000 + spread(engine), 100};
    return result;
}

void inverses(benchmark::State &state)
{
    const auto points = places(5000);
    for (auto _ : state) {
        double sum = 0;
        for (unsigned i = 0; i < million; ++i) {
            const PntXYZ &a = points[i & 0xffff], &b = points[(i * 7 + 1) & 0xffff];
            sum += dist(a, b) + azm(a, b);
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(inverses)->Unit(benchmark::kMillisecond);

void typedDistances(benchmark::State &state)
{
    const CSurveyUtility utility;
    const QString typed[] = {"125.473", "12.5m", "5'6 1/2\"", "1024.1", "3.25ft", "10+2.5", "-0.35", "250mm"};
    for (auto _ : state) {
        double sum = 0;
        for (unsigned i = 0; i < million; ++i)
            sum += utility.RecallDistance(typed[i & 7]).value_or(0);
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(typedDistances)->Unit(benchmark::kMillisecond);

void shownDistances(benchmark::State &state)
{
    const CSurveyUtility utility;
    for (auto _ : state)
        for (unsigned i = 0; i < million; ++i)
            benchmark::DoNotOptimize(utility.FormatDistance(i * 0.0137));
}
BENCHMARK(shownDistances)->Unit(benchmark::kMillisecond);

StationCalc spiralCurveSpiral()
{
    SpiralSolution solution;
    solution.spiral_solve({500000, 5800000}, 200, 75, cogo_radToDeg(100) / 300, 120);
    const auto &points = solution.keyPoints();
    StationCalc calc;
    calc.stacalc_initWithPnts({.kind = StationSegment::SpiralCurveSpiral,
        .start = points.ts,
        .curveStart = points.sc,
        .middle = points.cc,
        .curveEnd = points.cs,
        .end = points.st});
    return calc;
}

void stationsOnSpirals(benchmark::State &state)
{
    const StationCalc calc = spiralCurveSpiral();
    std::vector<PntXYZ> points;
    for (int i = 0; i < 1 << 16; ++i)
        points.push_back(*calc.stacalc_xy(calc.stacalc_getTotallen() * i / 65536, i % 60 - 30));
    for (auto _ : state) {
        double sum = 0;
        for (unsigned i = 0; i < million; ++i)
            sum += calc.stacalc_staoff(points[(i * 7919) & 0xffff])->station;
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(stationsOnSpirals)->Unit(benchmark::kMillisecond);

void pointsOnSpirals(benchmark::State &state)
{
    const StationCalc calc = spiralCurveSpiral();
    const double total = calc.stacalc_getTotallen();
    for (auto _ : state)
        for (unsigned i = 0; i < million; ++i)
            benchmark::DoNotOptimize(calc.stacalc_xy(total * i / million, 3.5));
}
BENCHMARK(pointsOnSpirals)->Unit(benchmark::kMillisecond);

} // namespace
