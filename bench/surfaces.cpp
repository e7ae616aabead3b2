// Measures surfaces of a million points on rolling ground of 2 by 2 km, with a thousand breaklines of ten vertices.
#include "surface/surfacemodule.h"
#include "surface/tests/surfacesamples.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#ifdef WITH_CGAL
#include <CGAL/Constrained_Delaunay_triangulation_2.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#endif

namespace {

constexpr double side = 2000;

const SampleGround &ground()
{
    static const SampleGround made = [] {
        SampleGround sample{scatteredPoints(1'000'000, side)};
        std::mt19937 engine(2);
        std::uniform_real_distribution<double> start(100, side - 100), step(-10, 10);
        for (int i = 0; i < 1000; ++i) {
            std::vector<PntXYZ> line;
            for (double x = start(engine), y = start(engine); line.size() < 10; x += 8, y += step(engine))
                line.push_back({x, y, rollingGround(x, y)});
            sample.addBreakLine(onSite(line));
        }
        return sample;
    }();
    return made;
}

const Tin &tin()
{
    static const Tin made = ground().triangulated().tin;
    return made;
}

/// Runs first, so that the peak of memory is that of the triangulation and its input.
void triangulation(benchmark::State &state)
{
    const SampleGround &sample = ground();
    for (auto _ : state)
        state.counters["triangles"] = sample.triangulated().tin.triangleCount();
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peakMB"] = double(usage.ru_maxrss) / 1024;
}
BENCHMARK(triangulation)->Unit(benchmark::kMillisecond)->Iterations(3);

#ifdef WITH_CGAL
void triangulationByCgal(benchmark::State &state)
{
    using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
    const SampleGround &sample = ground();
    std::vector<Kernel::Point_2> points;
    for (const PntXYZ &point : sample.points)
        points.emplace_back(point.x, point.y);
    std::vector<std::pair<std::size_t, std::size_t>> pieces;
    for (TinIndex i = 1; i < sample.breakVertices.size(); ++i) {
        if (!std::ranges::binary_search(sample.breakLineStarts, i))
            pieces.emplace_back(sample.breakVertices[i - 1], sample.breakVertices[i]);
    }
    for (auto _ : state) {
        CGAL::Constrained_Delaunay_triangulation_2<Kernel, CGAL::Default, CGAL::Exact_predicates_tag> net;
        net.insert_constraints(points.begin(), points.end(), pieces.begin(), pieces.end());
        state.counters["triangles"] = double(net.number_of_faces());
    }
}
BENCHMARK(triangulationByCgal)->Unit(benchmark::kMillisecond)->Iterations(3);
#endif

void contoursEveryMetre(benchmark::State &state)
{
    const Tin &net = tin();
    for (auto _ : state)
        benchmark::DoNotOptimize(contoursOf(net, 1));
}
BENCHMARK(contoursEveryMetre)->Unit(benchmark::kMillisecond);

void volumeToPlane(benchmark::State &state)
{
    const Tin &net = tin();
    for (auto _ : state)
        benchmark::DoNotOptimize(volumesOf({net, nullptr, 110}));
}
BENCHMARK(volumeToPlane)->Unit(benchmark::kMillisecond);

void volumeBetweenSurfaces(benchmark::State &state)
{
    const Tin &net = tin(), design = tinOf(scatteredPoints(10'000, side, 5));
    for (auto _ : state)
        benchmark::DoNotOptimize(volumesOf({net, &design}));
}
BENCHMARK(volumeBetweenSurfaces)->Unit(benchmark::kMillisecond);

/// Asks for elevations by the name of the surface, each half a metre from the last, as in staking out.
void elevationNearTheLast(benchmark::State &state)
{
    SurfaceHost host;
    SurfaceModule module(host);
    const QString name = QStringLiteral("Points");
    module.nvAddListStart(name);
    for (const PntXYZ &point : ground().points)
        module.nvAddListPnt(point.x, point.y, point.z);
    module.nvAddListEnd();
    module.nvCallTri(name);
    double angle = 0;
    for (auto _ : state) {
        angle += 0.001;
        benchmark::DoNotOptimize(module.nvGetZ(
            name, siteEast + side / 2 + 500 * std::cos(angle), siteNorth + side / 2 + 500 * std::sin(angle)));
    }
}
BENCHMARK(elevationNearTheLast)->Iterations(1'000'000);

void regularGrid(benchmark::State &state)
{
    std::vector<PntXYZ> points;
    for (int i = 0; i < 1'000'000; ++i)
        points.push_back({siteEast + i % 1000 * 0.3, siteNorth + i / 1000 * 0.3, 0});
    for (auto _ : state)
        benchmark::DoNotOptimize(tinOf(points));
}
BENCHMARK(regularGrid)->Unit(benchmark::kMillisecond);

} // namespace
