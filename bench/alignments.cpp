// Measures what the staking of a road computes all the time, on an alignment of 1,000 elements.
#include "datamodel/tests/randomroad.h"

#include <benchmark/benchmark.h>

namespace {

struct Places {
    explicit Places(const AlignmentGeometry &line, double spread)
    {
        std::mt19937 engine(3);
        std::normal_distribution<double> aside(0, spread);
        for (int i = 0; i < 4096; ++i) {
            const PntXYZ on = *line.PointAtDistance(line.length() * i / 4096);
            points.push_back({on.x + aside(engine), on.y + aside(engine)});
        }
        std::shuffle(points.begin(), points.end(), engine);
    }
    std::vector<PntXYZ> points;
};

/// The benchmark's argument is the distance of the points from the line, in metres.
void stationAndOffset(benchmark::State &state)
{
    const auto road = randomRoad(1000, 1);
    const AlignmentGeometry line(*road);
    const Places places(line, double(state.range(0)));
    std::size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(line.StationOffsetOfPoint(places.points[i++ & 4095]));
}
BENCHMARK(stationAndOffset)->Arg(5)->Arg(50)->Arg(2000);

void withExpectedStation(benchmark::State &state)
{
    const auto road = randomRoad(1000, 1);
    const AlignmentGeometry line(*road);
    const Places places(line, 5);
    std::size_t i = 0;
    for (auto _ : state) {
        const PntXYZ &p = places.points[i++ & 4095];
        benchmark::DoNotOptimize(line.StationOffsetOfPoint(p, false, line.length() / 2));
    }
}
BENCHMARK(withExpectedStation);

void pointAtStation(benchmark::State &state)
{
    const auto road = randomRoad(1000, 1);
    const AlignmentGeometry line(*road);
    double station = 1000;
    for (auto _ : state) {
        station = station > line.length() ? 1000 : station + 17;
        benchmark::DoNotOptimize(line.PointAtStation(station, 5));
    }
}
BENCHMARK(pointAtStation);

void takeGeometry(benchmark::State &state)
{
    const auto road = randomRoad(1000, 1);
    for (auto _ : state)
        benchmark::DoNotOptimize(AlignmentGeometry(*road));
}
BENCHMARK(takeGeometry)->Unit(benchmark::kMicrosecond);

} // namespace
