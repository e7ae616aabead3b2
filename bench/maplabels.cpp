// Measures a whole frame of the map with the labels that fit. 10,000 or 600 of a million points are in view.
#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "mapview/documentmap.h"
#include "mapview/ndcview.h"
#include "units/surveyutility.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

#include <random>

static void addPoints(CgPointsQM &set, int side)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> within(0, 1);
    for (int i = 0; i < side * side; ++i) {
        auto point = set.newPoint();
        point->setName(QString::number(i));
        point->setEasting(i % side + within(random));
        point->setNorthing(i / side + within(random));
        set.drawMarker(static_cast<CgPointQM &>(*set.points().append(std::move(point))));
    }
}

static void FrameWithLabels(benchmark::State &state)
{
    NDCModel model;
    LXDocQM document;
    document.setScene(&model.scene());
    document.setSegmentKey(model.ModelKey());
    CgPointsQM set(&document);
    document.cgPoints().SetActiveSet(&set);
    set.CreatePointsSegment("points");
    const int side = int(state.range(0));
    addPoints(set, side);

    DocumentMapHost host;
    host.setDocument(&document);
    MapPicks picks;
    CSurveyUtility units;
    NDCView map(model, units, host, picks);
    QImage screen(1280, 800, QImage::Format_ARGB32_Premultiplied);
    map.SetWindowSize(screen.size());
    const double width = double(state.range(1));
    scene::Camera camera
        = scene::Camera{.target = {}, .width = width, .height = width / 1.6}.moved({side / 2.0, side / 2.0, 0});
    const auto paint = [&] {
        map.SetCamera(camera);
        QPainter painter(&screen);
        map.Paint(painter);
    };
    paint();
    double angle = 0;
    for (auto _ : state) { // the map moves, so that other labels come into view
        angle += 0.02;
        camera = camera.moved({std::cos(angle), std::sin(angle), 0});
        paint();
    }
    state.counters["labels"] = double(host.DrawPointLabels(map.view(), true, scene::Labels::fontOf({}), {}).size());
    document.cgPoints().SetActiveSet(nullptr);
}
BENCHMARK(FrameWithLabels)->Args({1000, 126})->Args({1000, 31})->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
