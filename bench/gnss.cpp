// Measures the time from the bytes of a GNSS receiver to its state. gpsdecode needs about 25 microseconds for such an
// epoch.
#include "gnss/drivers/nmea/nmeadecoder.h"
#include "link/framing.h"
#include "nmeasource.h"
#include <benchmark/benchmark.h>

namespace {

/// Returns epochs of a receiver at 20 Hz. An hour has 72,000 of them.
std::vector<QByteArray> epochs(int count)
{
    NmeaSource source({.rate = 20, .track = NmeaSource::Walking});
    std::vector<QByteArray> epochs;
    for (int i = 0; i < count; ++i) {
        QByteArray wanted;
        for (const QByteArray &line : source.next().sentences.split('\n'))
            if (line.contains("GGA") || line.contains("GST") || line.contains("GSA,") || line.contains("GPGSV")
                || line.contains("RMC"))
                wanted += line + '\n';
        epochs.push_back(wanted);
    }
    return epochs;
}

void epochToState(benchmark::State &state)
{
    const auto sent = epochs(1000);
    Framer framer;
    NmeaDecoder decoder;
    G2Data data;
    const NmeaDecoder::PositionContext circumstances{2.0, QDate(2026, 6, 1)};
    size_t next = 0, bytes = 0;
    int positions = 0;
    for (auto _ : state) {
        const QByteArray &epoch = sent[next++ % sent.size()];
        bytes += size_t(epoch.size());
        for (const Framer::Message &message : framer.feed(epoch))
            positions += decoder.Decode(message.bytes, circumstances, data) == NmeaDecoder::NewPosition;
        benchmark::DoNotOptimize(data);
    }
    if (positions != int(state.iterations()))
        state.SkipWithError("positions were lost");
    state.SetBytesProcessed(int64_t(bytes));
}
BENCHMARK(epochToState)->Unit(benchmark::kMicrosecond);

void copyOfState(benchmark::State &state)
{
    G2Data data;
    data.Satellites.List.resize(30);
    for (auto _ : state) {
        G2Data copy = data;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(copyOfState)->Unit(benchmark::kMicrosecond);

} // namespace
