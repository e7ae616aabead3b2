// Measures how long the map needs to draw, to grow and to find what was tapped, in a window of 1280x800.
#include "kit/scene/picking.h"
#include "kit/scene/scenepainter.h"

#include <QGuiApplication>
#include <QPainter>
#include <benchmark/benchmark.h>

#include <random>

using namespace scene;

namespace {

constexpr QSize window(1280, 800);

double unit(std::mt19937 &random) { return double(random()) / 4294967296.0; }

/// Adds the points and lines of a town of 10 km, with coordinates as they are in the field.
void fillTown(Scene &scene, int points, int labels, int pieces)
{
    std::mt19937 random(1);
    const Key dots = scene.segment(scene.root(), "points"), lines = scene.segment(scene.root(), "lines");
    const auto place = [&] {
        return Point{500000 + 10000 * unit(random), 5538000 + 6250 * unit(random), 100 * unit(random)};
    };
    for (int i = 0; i < points; ++i)
        scene.insertMarker(dots, place());
    for (int i = 0; i < labels; ++i)
        scene.insertText(dots, place(), QString::number(1000 + i));
    for (int i = 0; i < pieces / 10; ++i) { // ten segments each, 10 to 30 m long
        Point p = place();
        std::vector<Point> line{p};
        for (int j = 0; j < 10; ++j) {
            p = p + Point{20 + 10 * unit(random), 20 * unit(random) - 10, 0};
            line.push_back(p);
        }
        scene.insertPolyline(lines, line);
    }
}

Camera above(double share)
{
    Camera camera;
    camera.target = {505000, 5541125, 0};
    camera.position = {505000, 5541125, 1000};
    camera.width = 10000 * share;
    camera.height = 6250 * share;
    return camera;
}

void draw(benchmark::State &state, const Scene &scene, const Camera &camera, bool turns = false)
{
    ScenePainter scenePainter;
    QImage image(window, QImage::Format_ARGB32_Premultiplied);
    double angle = 0;
    for (auto _ : state) {
        image.fill(Qt::white);
        QPainter painter(&image);
        scenePainter.paint(
            painter, scene, scene.root(), View(turns ? camera.orbited(angle += 2, 40) : camera, window), {});
    }
    state.counters["pieces"] = double(scenePainter.pieces());
    state.counters["markers"] = double(scenePainter.markers());
}

void TownInView(benchmark::State &state)
{
    Scene scene;
    fillTown(scene, 50000, 1000, 200000);
    draw(state, scene, above(1));
}

void TownAtOnePercent(benchmark::State &state)
{
    Scene scene;
    fillTown(scene, 50000, 1000, 200000);
    draw(state, scene, above(0.1));
}

void SurfaceTurns(benchmark::State &state)
{
    const int side = int(std::sqrt(double(state.range(0)) / 2));
    Net net;
    for (int y = 0; y <= side; ++y)
        for (int x = 0; x <= side; ++x)
            net.points.push_back({500000 + x * 5.0, 5538000 + y * 5.0, 60 * std::sin(x * 0.02) * std::cos(y * 0.03)});
    for (std::uint32_t y = 0; y < std::uint32_t(side); ++y)
        for (std::uint32_t x = 0; x < std::uint32_t(side); ++x) {
            const std::uint32_t a = y * (side + 1) + x, b = a + side + 1;
            net.triangles.push_back({a, a + 1, b});
            net.triangles.push_back({a + 1, b + 1, b});
        }
    Scene scene;
    scene.insertSurface(scene.root(), std::move(net));
    const Box box = scene.extents(scene.root());
    Camera camera;
    camera.target = box.middle();
    camera.position = camera.target + Point{0, 0, 5000};
    camera.width = box.size().x * 1.2;
    camera.height = box.size().y * 1.2;
    draw(state, scene, camera, true);
}

void PickOnASurface(benchmark::State &state)
{
    Net net;
    for (int i = 0; i < 1002001; ++i)
        net.points.push_back({500000.0 + i % 1001, 5538000.0 + i / 1001, 0});
    for (std::uint32_t i = 0; i < 1000000; ++i) {
        const std::uint32_t a = i / 1000 * 1001 + i % 1000;
        net.triangles.push_back({a, a + 1, a + 1001});
    }
    Scene scene;
    scene.insertSurface(scene.root(), std::move(net));
    Camera camera;
    camera.target = {500500, 5538500, 0};
    camera.position = {500500, 5538500, 1000};
    camera.width = camera.height = 1000;
    std::size_t hits = 0;
    for (auto _ : state)
        hits = pick(scene, scene.root(), View(camera, window), {700, 400}, 15).size();
    state.counters["hits"] = double(hits);
}

void AddOnePoint(benchmark::State &state)
{
    Scene scene;
    fillTown(scene, int(state.range(0)), 0, 0);
    const Key dots = scene.find(scene.root(), "points");
    for (auto _ : state)
        scene.remove(scene.insertMarker(dots, {505000, 5541000, 1}));
}

void Pick(benchmark::State &state)
{
    Scene scene;
    fillTown(scene, 500000, 0, 5000000); // a million items
    std::size_t hits = 0;
    for (auto _ : state)
        hits = pick(scene, scene.root(), View(above(1), window), {600, 400}, 15).size();
    state.counters["hits"] = double(hits);
}

} // namespace

BENCHMARK(TownInView)->Unit(benchmark::kMillisecond);
BENCHMARK(TownAtOnePercent)->Unit(benchmark::kMillisecond);
BENCHMARK(SurfaceTurns)->Arg(1000000)->Unit(benchmark::kMillisecond);
BENCHMARK(AddOnePoint)->Arg(1000)->Arg(1000000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Pick)->Unit(benchmark::kMillisecond);
BENCHMARK(PickOnASurface)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
