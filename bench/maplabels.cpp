// How long the texts beside points take when the project is large and the map shows a corner of it.
#include "document/lxdocqm.h"
#include "document/points/cgpointsqm.h"
#include "kit/scene/scene.h"
#include "mapview/documentmap.h"

#include <benchmark/benchmark.h>

static void LabelsOfACorner(benchmark::State &state)
{
    scene::Scene drawing;
    LXDocQM document;
    document.setScene(&drawing);
    document.setSegmentKey(drawing.segment(drawing.root()));
    CgPointsQM set(&document);
    document.cgPoints().SetActiveSet(&set);
    set.CreatePointsSegment("points");
    for (int i = 0; i < state.range(0); ++i) {
        auto point = set.newPoint();
        point->setName(QString::number(i));
        point->setEasting(i % 1000);
        point->setNorthing(i / 1000);
        CgPointQM &stored = static_cast<CgPointQM &>(*point);
        set.points().append(std::move(point));
        set.drawMarker(stored);
    }
    DocumentMapHost host;
    host.setDocument(&document);
    scene::Camera camera;
    camera.target = {500, 10, 0};
    camera.width = 30, camera.height = 20;
    std::size_t count = 0;
    for (auto _ : state)
        count = host.DrawPointLabels(scene::View(camera, {1280, 800}), true).size();
    state.counters["labels"] = double(count);
}
BENCHMARK(LabelsOfACorner)->Arg(10000)->Arg(1000000)->Unit(benchmark::kMillisecond);
