// Measures conversions beside PROJ's own time for the same work, opening a coordinate system, and loading the table of
// systems.
#include "kit/geodesy/dictionary.h"

#include <QFile>
#include <benchmark/benchmark.h>

#include <proj.h>

using namespace geodesy;

namespace {

struct Case {
    const char *key;
    const char *epsg;
    const char *geographic;
    LatLon position;
};
constexpr Case cases[] = {{"UTM83-11", "EPSG:26911", "EPSG:4269", {49.25, -116.5}},
    {"RGF93.LAMBERT-93", "EPSG:2154", "EPSG:4171", {46, 2}}, {"AMERSFOORT.RD-NEW", "EPSG:28992", "EPSG:4289", {52, 5}}};

/// Returns the next of many positions in an area of a few kilometres, so that no result can be reused.
LatLon next(LatLon position, int step)
{
    return {position.latitude + 1e-5 * (step % 1000), position.longitude + 1e-5 * (step % 997)};
}

void forward(benchmark::State &state)
{
    const Case &example = cases[state.range(0)];
    Dictionary dictionary;
    const auto system = dictionary.open(example.key);
    int step = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(system->project(next(example.position, ++step)));
    state.SetLabel(example.key);
}

void backward(benchmark::State &state)
{
    const Case &example = cases[state.range(0)];
    Dictionary dictionary;
    const auto system = dictionary.open(example.key);
    const GridPoint start = *system->project(example.position);
    int step = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(system->unproject({start.x + ++step % 1000, start.y + step % 997}));
    state.SetLabel(example.key);
}

void proj(benchmark::State &state, PJ_DIRECTION direction)
{
    const Case &example = cases[state.range(0)];
    PJ_CONTEXT *context = proj_context_create();
    PJ *raw = proj_create_crs_to_crs(context, example.geographic, example.epsg, nullptr);
    PJ *operation = proj_normalize_for_visualization(context, raw);
    const LatLon position = example.position;
    const PJ_COORD start
        = proj_trans(operation, PJ_FWD, proj_coord(position.longitude, position.latitude, 0, HUGE_VAL));
    int step = 0;
    for (auto _ : state) {
        ++step;
        const LatLon there = next(position, step);
        benchmark::DoNotOptimize(proj_trans(operation, direction,
            direction == PJ_FWD ? proj_coord(there.longitude, there.latitude, 0, HUGE_VAL)
                                : proj_coord(start.xy.x + step % 1000, start.xy.y + step % 997, 0, HUGE_VAL)));
    }
    state.SetLabel(example.key);
    proj_destroy(operation);
    proj_destroy(raw);
    proj_context_destroy(context);
}

void projForward(benchmark::State &state) { proj(state, PJ_FWD); }
void projBackward(benchmark::State &state) { proj(state, PJ_INV); }

void openAgain(benchmark::State &state)
{
    Dictionary dictionary;
    const QString key = QStringLiteral("UTM83-11");
    dictionary.open(key);
    for (auto _ : state)
        benchmark::DoNotOptimize(dictionary.open(key));
}

void openFirst(benchmark::State &state)
{
    for (auto _ : state) {
        Dictionary dictionary;
        benchmark::DoNotOptimize(dictionary.open(QStringLiteral("UTM83-11")));
    }
}

void loadTable(benchmark::State &state)
{
    for (auto _ : state) {
        QFile file(QStringLiteral(":/geodesy/systems.tsv"));
        if (!file.open(QIODevice::ReadOnly))
            state.SkipWithError("no table");
        benchmark::DoNotOptimize(SystemTable(file.readAll()));
    }
}

} // namespace

BENCHMARK(forward)->DenseRange(0, 2);
BENCHMARK(projForward)->DenseRange(0, 2);
BENCHMARK(backward)->DenseRange(0, 2);
BENCHMARK(projBackward)->DenseRange(0, 2);
BENCHMARK(openAgain);
BENCHMARK(openFirst);
BENCHMARK(loadTable);
