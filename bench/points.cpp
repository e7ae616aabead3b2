// Measures a list of a million points: examining it, importing it into a project with its raw data file, and exporting
// it again.
#include "exchange/points/coordinateimport.h"
#include "exchange/points/exportxyz.h"
#include "job/jobstate.h"
#include "job/points/pointlistmodel.h"
#include "job/points/pointstore.h"
#include "printingsurveyor.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"

#include <QFile>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

struct Project {
    Project()
    {
        session.design().setScene(&map);
        session.design().setSegmentKey(map.segment(map.root(), "project"));
        session.CreateProject(folder.filePath("Site"));
    }
    QTemporaryDir folder;
    scene::Scene map;
    ProgramSettings settings;
    PrintingSurveyor surveyor;
    CQuillmarkDoc session{settings, folder.filePath("settings.ini"), surveyor};
};

/// Returns the path of a list of `count` points. The file is kept for further measurements.
QString listOf(int count)
{
    static QTemporaryDir folder;
    const QString path = folder.filePath(QString::number(count) + ".csv");
    QFile file(path);
    if (file.exists() || !file.open(QIODevice::WriteOnly))
        return path;
    QByteArray lines;
    for (int i = 1; i <= count; ++i)
        lines += QByteArray::number(i) + ',' + QByteArray::number(5000 + i / 1000 * 2.113, 'f', 3) + ','
            + QByteArray::number(1000 + i % 1000 * 1.377, 'f', 3) + ','
            + QByteArray::number(100 + i % 17 * 0.25, 'f', 3) + (i % 3 ? ",KERB\n" : ",TREE:oak\n");
    file.write(lines);
    return path;
}

void lookThrough(benchmark::State &state)
{
    Project project;
    CoordinateImport import(project.session.points(), project.session.job());
    exitOnFailure(import.open(listOf(int(state.range(0)))));
    for (auto _ : state)
        state.counters["points"] = double(import.plan({.layout = import.likelyLayout()}).points);
}
BENCHMARK(lookThrough)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(3);

void importPoints(benchmark::State &state)
{
    const QString path = listOf(int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        auto project = std::make_unique<Project>();
        state.ResumeTiming();
        CoordinateImport import(project->session.points(), project->session.job());
        if (const auto failure = import.open(path))
            std::fprintf(stderr, "%s\n", qPrintable(failure->text));
        CoordinateImport::Result result;
        if (const auto failure = import.run({.layout = import.likelyLayout()}, result))
            std::fprintf(stderr, "%s\n", qPrintable(failure->text));
        state.PauseTiming();
        state.counters["points"] = project->session.points().GetCount();
        project.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(importPoints)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(2);

/// Returns a project with a million points, which all benchmarks share that only read them.
Project &filledProject()
{
    static Project project;
    if (project.session.points().GetCount() == 0) {
        CoordinateImport import(project.session.points(), project.session.job());
        CoordinateImport::Result result;
        if (!import.open(listOf(1000000)))
            exitOnFailure(import.run({.layout = import.likelyLayout()}, result));
    }
    return project;
}

void sortList(benchmark::State &state)
{
    Project &project = filledProject();
    PointListModel list(project.session.points(), project.session.job());
    for (auto _ : state) {
        list.sort(int(state.range(0)), Qt::DescendingOrder);
        list.sort(int(state.range(0)), Qt::AscendingOrder);
    }
}
// Sorts by name, by northing and by code, twice each.
BENCHMARK(sortList)->Arg(0)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond)->Iterations(2);

void findInList(benchmark::State &state)
{
    Project &project = filledProject();
    PointListModel list(project.session.points(), project.session.job());
    const PointCriteria criteria[]
        = {{.code = "tree"}, {.names = "1-500000"}, {.isByDistance = true, .centre = "500", .radius = 50}};
    for (auto _ : state)
        exitOnFailure(list.find(criteria[state.range(0)]));
    state.counters["found"] = list.rowCount();
}
BENCHMARK(findInList)->Arg(0)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond)->Iterations(2);

void exportPoints(benchmark::State &state)
{
    Project &project = filledProject();
    int count = 0;
    for (auto _ : state)
        exitOnFailure(CExportXYZ(project.session.points(), project.session.job().units)
                          .Export(project.folder.filePath("out.txt"), {"All"}, count));
    state.counters["points"] = count;
}
BENCHMARK(exportPoints)->Unit(benchmark::kMillisecond)->Iterations(2);

} // namespace
