// Measures how long the map needs to follow one move of the finger, with a town of 200,000 line segments and 50,000
// points in view.
#include "mapview/mapoperators.h"
#include "mapview/ui/mapwidget.h"
#include "units/surveyutility.h"

#include <QApplication>
#include <QMouseEvent>
#include <benchmark/benchmark.h>

#include <random>

using namespace scene;

namespace {

void Follow(benchmark::State &state)
{
    struct Program : MapHost, MapPicks {
    } program;
    NDCModel model;
    CSurveyUtility units;
    NDCView view(model, units, program, program);
    std::mt19937 random(1);
    const auto unit = [&] { return double(random()) / 4294967296.0; };
    const Key lines = model.scene().segment(model.ModelKey()), points = model.scene().segment(model.ModelKey());
    for (int i = 0; i < 20000; ++i) {
        Point p{500000 + 10000 * unit(), 5538000 + 6250 * unit(), 0};
        std::vector<Point> line{p};
        for (int j = 0; j < 10; ++j)
            line.push_back(p = p + Point{20 + 10 * unit(), 20 * unit() - 10, 0});
        model.scene().insertPolyline(lines, line);
    }
    for (int i = 0; i < 50000; ++i)
        model.scene().insertMarker(points, {500000 + 10000 * unit(), 5538000 + 6250 * unit(), 0});

    MapWidget map(view);
    map.resize(1280, 800);
    view.SetWindowSize(map.size());
    view.FitWorld();
    view.SetOperator(std::make_unique<NDCOpCameraPan>(view));
    QImage screen(map.size(), QImage::Format_ARGB32_Premultiplied);
    map.render(&screen);
    const auto send = [&](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&map, &event);
    };
    send(QEvent::MouseButtonPress, {600, 400});
    double angle = 0;
    for (auto _ : state) {
        angle += 0.1;
        send(QEvent::MouseMove, {600 + 200 * std::sin(angle), 400 + 150 * std::cos(angle)});
        map.render(&screen);
    }
}

} // namespace

BENCHMARK(Follow)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
