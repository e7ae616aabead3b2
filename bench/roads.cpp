// Measures an edit near the start of a long road, including the update of the list and the painted drawing.
#include "document/roads/coordgeomqm.h"
#include "kit/scene/scenepainter.h"
#include "mapview/mapcamera.h"
#include "survey/roads/elementsolving.h"
#include "survey/roads/roaddraft.h"
#include "survey/roads/roadsketch.h"
#include "survey/roads/workingcopy.h"

#include <QPainter>
#include <benchmark/benchmark.h>

static void addTransition(RoadDraft &draft, int index)
{
    auto entry = draft.newSpiral(index), exit = draft.newSpiral(index);
    auto curve = draft.newCurve(index);
    const int rotation = index % 2 ? EnumClockwise::cw : EnumClockwise::ccw;
    TransitionGroup{rotation, 80, 80, 200, 100}.solve(*entry, *curve, *exit);
    RoadDraft::Elements group;
    group.push_back(std::move(entry));
    group.push_back(std::move(curve));
    group.push_back(std::move(exit));
    draft.insert(index, std::move(group), {});
}

static void editAndRedraw(benchmark::State &state)
{
    const AlignmentQM road;
    RoadDraft draft(road);
    draft.setStart({500'000, 5'400'000});
    for (int index = 0; index < state.range(0); index += 3)
        addTransition(draft, index);
    NDCModel model;
    const scene::Key segment = model.OpenSketch("road");
    QImage picture(800, 480, QImage::Format_ARGB32_Premultiplied);
    scene::ScenePainter scenePainter;
    for (auto _ : state) {
        auto curve = workingCopyOf(static_cast<Curve &>(*draft.road().ElementAt(1)), &draft.centreLine());
        curve->setLength(250 - curve->getLength());
        solveCurve(*curve);
        draft.replace(1, std::move(curve), {});
        benchmark::DoNotOptimize(describeElements(draft.road()));
        model.scene().clear(segment);
        const scene::Box box = sketchCentreLine(model, segment, draft.centreLine());
        const scene::Camera camera = boxed(box.low.x, box.high.x, box.low.y, box.high.y, 0.05, false);
        QPainter painter(&picture);
        scenePainter.paint(painter, model.scene(), segment, scene::View(camera, picture.size()), {});
    }
}
BENCHMARK(editAndRedraw)->Arg(1000)->Unit(benchmark::kMillisecond);
