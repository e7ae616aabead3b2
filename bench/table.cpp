// Measures a point table of a million records: opening it with its order by name, finding, and appending in bulk.
// Compare Open with `md5sum` of the file that it names, and AppendInBulk with WritePlainly.
#include "kit/table/table.h"

#include <QDir>
#include <QFile>
#include <benchmark/benchmark.h>

#include <fstream>
#include <random>
#include <unistd.h>

namespace {

constexpr int million = 1000000;
const std::vector<TableField> fields = {{"NAME", 'C', 32}, {"DESC", 'C', 32}, {"NORTH", 'N', 16, 6},
    {"EAST", 'N', 16, 6}, {"ELEVATION", 'N', 16, 6}, {"CODE", 'C', 32}, {"REST", 'C', 136}};
const std::vector<TableOrder> byName = {{{"NAME"}, true, {}}};

QString folder() { return QDir::tempPath() + "/quillmark-bench"; }

void remove(const QString &path) { QFile::remove(path); }

void fill(Table &table, const QString &path, bool isShuffled)
{
    remove(path);
    QDir().mkpath(folder());
    table.create(path, fields, byName);
    TableRecord record = table.newRecord();
    table.beginBatch();
    for (qint64 i = 0; i < million; ++i) {
        record.setRightText(0, "P" + QString::number(isShuffled ? i * 7919 % million : i));
        record.setNumber(2, 5000000 + i * 0.001);
        table.append(record);
    }
    if (table.commitBatch() != TableError::None)
        std::abort();
}

std::size_t residentBytes()
{
    std::ifstream status("/proc/self/statm");
    std::size_t total = 0;
    std::size_t resident = 0;
    status >> total >> resident;
    return resident * static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

void Open(benchmark::State &state)
{
    const QString path = folder() + (state.range(0) ? "/shuffled.dbf" : "/sorted.dbf");
    {
        Table table;
        fill(table, path, state.range(0));
    }
    const std::size_t before = residentBytes();
    Table table;
    for (auto _ : state)
        if (table.open(path, byName) != TableError::None)
            state.SkipWithError("not opened");
    state.counters["bytes/record"] = static_cast<double>(residentBytes() - before) / million;
    state.SetLabel(path.toStdString());
}
BENCHMARK(Open)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void Find(benchmark::State &state)
{
    Table table;
    if (table.open(folder() + "/shuffled.dbf", byName) != TableError::None)
        fill(table, folder() + "/shuffled.dbf", true);
    std::mt19937 random(1);
    std::vector<QByteArray> keys;
    TableRecord record = table.newRecord();
    for (int i = 0; i < 100000; ++i) {
        record.setRightText(0, "P" + QString::number(random() % million));
        keys.push_back(table.key(0, record));
    }
    std::size_t next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(table.find(0, keys[next++ % keys.size()]));
}
BENCHMARK(Find);

void AppendInBulk(benchmark::State &state)
{
    const QString path = folder() + "/bulk.dbf";
    for (auto _ : state) {
        state.PauseTiming();
        remove(path);
        Table table;
        table.create(path, fields, byName);
        std::vector<TableRecord> records(1000, table.newRecord());
        state.ResumeTiming();
        table.beginBatch();
        for (int i = 0; i < million; ++i) {
            TableRecord &record = records[i % records.size()];
            record.setInteger(0, i);
            table.append(record);
        }
        if (table.commitBatch() != TableError::None)
            state.SkipWithError("not written");
    }
    state.SetBytesProcessed(state.iterations() * QFile(path).size());
}
BENCHMARK(AppendInBulk)->Unit(benchmark::kMillisecond)->UseRealTime();

void WritePlainly(benchmark::State &state)
{
    const QString path = folder() + "/plain.bin";
    const QByteArray block(281 * 3731, 'x'); // 1 MiB
    for (auto _ : state) {
        remove(path);
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
            state.SkipWithError("not opened");
        for (qint64 size = 0; size < 281LL * million; size += block.size())
            file.write(block);
        fdatasync(file.handle());
    }
    state.SetBytesProcessed(state.iterations() * QFile(path).size());
}
BENCHMARK(WritePlainly)->Unit(benchmark::kMillisecond)->UseRealTime();

void AppendOne(benchmark::State &state)
{
    Table table;
    table.open(folder() + "/sorted.dbf", byName);
    TableRecord record = table.newRecord();
    int i = 0;
    for (auto _ : state) {
        record.setRightText(0, "Q" + QString::number(++i));
        table.append(record);
    }
}
BENCHMARK(AppendOne)->UseRealTime();

} // namespace
