// Measures the bars for coordinate geometry in a project of 50,000 points: the first opening, and one key in a field.
#include "program.h"

#include "shell/ui/quillmarkview.h"
#include "survey/cogo/ui/drawtoolbar.h"
#include "survey/cogo/ui/inversetoolbar.h"
#include "survey/cogo/ui/pointtool.h"
#include "survey/cogo/ui/travintersect.h"

#include <QApplication>
#include <benchmark/benchmark.h>

namespace {

constexpr int pointCount = 50000;

template <class Bar> void measure(const std::string &name, Workbench &bench, std::function<void(Bar &)> open)
{
    benchmark::RegisterBenchmark((name + "/firstOpening").c_str(), [&bench, open](benchmark::State &state) {
        for (auto _ : state) {
            bench.frame.endTools();
            open(ToolBar::of<Bar>(bench));
        }
    })->Unit(benchmark::kMillisecond);
    benchmark::RegisterBenchmark((name + "/key").c_str(), [&bench, open](benchmark::State &state) {
        Bar &bar = ToolBar::of<Bar>(bench);
        open(bar);
        int number = 0;
        for (auto _ : state) // every other name belongs to no point
            bar.template findChild<PointField *>()->setText(++number % 2 ? "49999" : "nowhere");
    })->Unit(benchmark::kMillisecond);
}

} // namespace

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    const QApplication app(argc, argv);
    Program program;
    program.newProject("Large");
    Workbench &bench = program.bench();
    std::vector<PointToStore> points;
    for (int i = 0; i < pointCount; ++i) {
        points.push_back({.record = Pnt(500000 + i % 250, 5400000 + i / 250, 10), .origin = PointOrigin::typed()});
        points.back().record.name = QString::number(i + 1);
    }
    if (bench.points.AddOrReplacePoints(points))
        return 1;
    bench.view.ZoomExtents();
    const Pnt point = *bench.points.pointRecord("25000");
    measure<CPointTool>("point", bench, [&](CPointTool &bar) { bar.ShowPoint({.point = point}); });
    measure<CInverseToolbar>("inverse", bench, [&](CInverseToolbar &bar) { bar.Activate(point); });
    measure<CTravIntersect>("traverse", bench, [](CTravIntersect &bar) { bar.Show(); });
    measure<CDrawToolbar>("draw", bench, [&](CDrawToolbar &bar) { bar.Open(point.name); });
    benchmark::RunSpecifiedBenchmarks();
}
