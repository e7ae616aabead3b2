// Measures storing a project's million points, and reading them all back as survey points.
#include "datamodel/points/pointrecords.h"
#include "datamodel/points/points.h"

#include <QDir>
#include <QFile>
#include <benchmark/benchmark.h>

namespace {

constexpr int million = 1000000;

QString path() { return QDir::tempPath() + "/quillmark-bench/points.dbf"; }

void StoreAll(benchmark::State &state)
{
    QDir().mkpath(QDir::tempPath() + "/quillmark-bench");
    for (auto _ : state) {
        QFile::remove(path());
        CCgPointDBQM table;
        CgPoint point;
        point.setCode("FENCE");
        point.setTimeStamp("2024-05-31T14:03:09");
        point.setRole(EnumSurveyRoleType::measured);
        if (table.DBCreate(path()))
            state.SkipWithError("not created");
        table.beginBatch();
        for (int i = 0; i < million; ++i) {
            point.setName(QString::number(i));
            point.setNorthing(5000000 + i * 0.001);
            point.setEasting(i * 0.01);
            point.setElevation(100);
            if (table.RecAdd(point))
                state.SkipWithError("not stored");
        }
        if (table.commitBatch())
            state.SkipWithError("not written");
    }
}
BENCHMARK(StoreAll)->Unit(benchmark::kMillisecond)->Iterations(1);

void ReadAll(benchmark::State &state)
{
    for (auto _ : state) {
        CCgPointDBQM table;
        if (table.DBOpen(path()))
            state.SkipWithError("not opened");
        for (bool isThere = table.RecFirst(); isThere; isThere = table.RecNext()) {
            CgPoint point;
            table.ReadRecord(point);
            benchmark::DoNotOptimize(point.getNorthing());
        }
    }
}
BENCHMARK(ReadAll)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
