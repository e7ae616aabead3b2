// Measures everyday work in projects of realistic size, on the disk that TMPDIR names.
#include "job/replay/rawreplay.h"
#include "printingsurveyor.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "usedmemory.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <cmath>

#include <malloc.h>

namespace {

PointToStore pointOf(int number)
{
    Pnt point(1000 + number % 1000 * 1.37, 5000 + number / 1000 * 2.11, 100 + number % 17);
    point.name = QString::number(number);
    point.code = number % 3 ? "KERB" : "TREE";
    return {.record = point, .origin = PointOrigin::imported(EnumSurveyRoleType::measured)};
}

/// A project with `count` points, each observed from one of its stations.
class Project {
public:
    explicit Project(int count)
    {
        session.design().setScene(&map);
        session.design().setSegmentKey(map.segment(map.root(), "project"));
        session.CreateProject(folder.filePath("Site"));
        RawRecords records = session.rawFile().records();
        records.WriteJob(true);
        records.WriteUnits(0, unit::Metre, unit::Dms, 1, false);
        std::vector<PointToStore> points;
        Pnt station;
        for (int i = 1; i <= count; ++i) {
            points.push_back(pointOf(i));
            const Pnt &point = points.back().record;
            if (i % 500 == 1) {
                station = point;
                records.WriteStorePoint(point);
                records.WriteSetup(station, std::nullopt, 0, Shot{0, 90, 10, 1.5});
            } else {
                records.WriteSideshot(station, point, shotcalc_shotToPnt(0, 0, station, 0, 1.5, point));
            }
        }
        if (const auto failure = session.points().AddOrReplacePoints(points, records))
            std::fprintf(stderr, "%s\n", qPrintable(failure->text));
    }
    QTemporaryDir folder;
    scene::Scene map;
    ProgramSettings settings;
    PrintingSurveyor surveyor;
    CQuillmarkDoc session{settings, folder.filePath("settings.ini"), surveyor};
};

double residentMegabytes()
{
    QFile file("/proc/self/statm");
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ').value(1).toDouble() * 4096 / 1e6 : 0;
}

void openProject(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        project.session.OnCloseDocument();
        state.ResumeTiming();
        project.session.OnOpenDocument(project.folder.filePath("Site"));
    }
    state.counters["MB"] = residentMegabytes();
    state.counters["points"] = project.session.points().GetCount();
}
BENCHMARK(openProject)->Arg(50000)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(2);

void restoreState(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        ReplayResult result;
        exitOnFailure(project.session.rawFile().Replay(ReplayMode::RestoreState, result));
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK(restoreState)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(3);

void recompute(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    for (auto _ : state)
        exitOnFailure(project.session.Replay(ReplayMode::RecomputeAll));
    state.counters["recomputed"] = static_cast<double>(project.session.report().recomputedPoints);
}
BENCHMARK(recompute)->Arg(100000)->Unit(benchmark::kMillisecond)->Iterations(2);

/// Changes the height of the pole in all records, and so the elevation of every point.
void correctAllHeights(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    project.session.OnCloseDocument();
    project.session.OnOpenDocument(project.folder.filePath("Site"));
    CTDSRaw &raw = project.session.rawFile();
    int tenths = 15;
    for (auto _ : state) {
        state.PauseTiming();
        {
            QStringList records;
            exitOnFailure(
                raw.readRecords([&](qint64, QByteArrayView record, bool) { records << QString::fromUtf8(record); }));
            const QString height = QStringLiteral(",HR%1.%2");
            const QString before = height.arg(tenths / 10).arg(tenths % 10);
            ++tenths;
            records.replaceInStrings(before, height.arg(tenths / 10).arg(tenths % 10));
            exitOnFailure(raw.BackupFile(records));
        }
        ::malloc_trim(0);
        peakMegabytes();
        state.counters["MB before"] = residentMegabytes();
        state.ResumeTiming();
        exitOnFailure(project.session.Replay(ReplayMode::RecomputeAll));
    }
    state.counters["MB"] = peakMegabytes();
    state.counters["elevation"] = project.session.points().pointRecord("2")->z;
}
BENCHMARK(correctAllHeights)->Arg(1000000)->Unit(benchmark::kMillisecond)->Iterations(2);

void storePoint(benchmark::State &state)
{
    Project project(static_cast<int>(state.range(0)));
    int number = 10000000;
    for (auto _ : state)
        exitOnFailure(project.session.points().AddOrReplacePoint(pointOf(++number)));
}
BENCHMARK(storePoint)->Arg(100)->Arg(1000000)->Unit(benchmark::kMicrosecond)->Iterations(200);

/// Measures the disk alone: two files that grow by a record each.
void twoFlushes(benchmark::State &state)
{
    QTemporaryDir folder;
    AppendFile first, second;
    exitOnFailure(first.open(folder.filePath("a")));
    exitOnFailure(second.open(folder.filePath("b")));
    for (auto _ : state) {
        exitOnFailure(first.append(QByteArray(80, 'x')));
        exitOnFailure(second.append(QByteArray(300, 'x')));
    }
}
BENCHMARK(twoFlushes)->Unit(benchmark::kMicrosecond)->Iterations(200);

} // namespace
