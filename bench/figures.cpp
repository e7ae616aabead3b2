// Measures a project with line work: opening it, and measuring further points in it. TMPDIR names the disk.
#include "drawing/ndcmodel.h"
#include "printingsurveyor.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

/// A project with kerbs of 50 points each, and an arc in every ten of these.
class Project {
public:
    explicit Project(int count)
    {
        session.design().setScene(&map.scene());
        session.CreateProject(folder.filePath("Site"));
        AutomapObjectQM *kerb = coding.codes().automap().AddCode("KERB");
        exitOnFailure(kerb->SetConnect(true));
        std::vector<PointToStore> points;
        for (int i = 0; i < count; ++i) {
            Pnt point(1000 + i % 50 * 2.0, 5000 + i / 50 * 3.0 + std::sin(i * 0.7), 100);
            point.name = QString::number(i + 1);
            point.code = "KERB";
            points.push_back({.record = point, .origin = PointOrigin::imported(EnumSurveyRoleType::measured)});
        }
        exitOnFailure(session.points().AddOrReplacePoints(points));
        coding.figures().SetRedraw(false);
        const figure_rec *figure = nullptr;
        for (int i = 0; i < count; ++i) {
            const Pnt point = *session.points().pointRecord(points[std::size_t(i)].record.name);
            figure = coding.figures().AddPointToFigure(
                point, isMiddle(i) ? DrawArcThrough : DrawLine, &kerb->feature(), i % 50 ? figure : nullptr);
        }
        coding.figures().SetRedraw(true);
    }
    static bool isMiddle(int i) { return i % 10 == 5; }

    QTemporaryDir folder;
    NDCModel map;
    ProgramSettings settings;
    PrintingSurveyor surveyor;
    CQuillmarkDoc session{settings, folder.filePath("settings.ini"), surveyor};
    ProjectCoding coding{session, map, surveyor};
};

void openProject(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        project.session.OnCloseDocument();
        state.ResumeTiming();
        project.session.OnOpenDocument(project.folder.filePath("Site"));
    }
    state.counters["points"] = project.session.points().GetCount();
    state.counters["figures"] = project.coding.figures().GetFigureCount();
}
BENCHMARK(openProject)->Arg(50000)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(3);

void measureALine(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    project.coding.topo().SetDescription("KERB");
    double north = 0;
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);
    for (auto _ : state)
        exitOnFailure(
            project.coding.store({.record = project.coding.topo().nextPoint({0, ++north}), .origin = measured}));
}
BENCHMARK(measureALine)->Arg(100)->Arg(50000)->Unit(benchmark::kMicrosecond)->Iterations(200);

} // namespace
