// Measures the reading and writing of LandXML files, beside expat alone with empty handlers. `memory` is the peak while
// reading, relative to the size of the file.
#include "document/landxml.h"
#include "datamodel/xml/fstream.h"

#include <benchmark/benchmark.h>
#include <expat.h>

#include <QFile>
#include <QTemporaryDir>

#include <malloc.h>

namespace {

constexpr int side = 708; // 501,264 points and 999,698 faces, 50 MB

QString makeFile(const QString &name, void (*content)(FStream &))
{
    static const QTemporaryDir folder;
    const QString path = folder.filePath(name);
    if (!QFile::exists(path)) {
        FStream out(path);
        out.write(
            "<?xml version=\"1.0\"?>\n<LandXML xmlns=\"http://www.landxml.org/schema/LandXML-1.2\" version=\"1.2\">\n"
            "<Units><Metric linearUnit=\"meter\" angularUnit=\"decimal degrees\" directionUnit=\"decimal "
            "degrees\"/></Units>\n");
        content(out);
        out.write("</LandXML>\n");
        if (out.commit())
            std::abort();
    }
    return path;
}

void writeText(FStream &out, const char *format, auto... values)
{
    char line[200];
    out.write(QByteArrayView(line, snprintf(line, sizeof line, format, values...)));
}

QString surfaceFile()
{
    return makeFile("surface.xml", [](FStream &out) {
        out.write("<Surfaces><Surface name=\"ground\"><Definition surfType=\"TIN\"><Pnts>\n");
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column)
                writeText(out, "<P id=\"%d\">%.3f %.3f %.3f</P>\n", row * side + column + 1, 5000000 + row * 1.001,
                    400000 + column * 0.999, 100 + (row * 7 + column * 13) % 1000 * 0.013);
        out.write("</Pnts><Faces>\n");
        for (int row = 0; row + 1 < side; ++row)
            for (int column = 0; column + 1 < side; ++column) {
                const int corner = row * side + column + 1;
                writeText(out, "<F>%d %d %d</F>\n<F>%d %d %d</F>\n", corner, corner + 1, corner + side, corner + 1,
                    corner + side + 1, corner + side);
            }
        out.write("</Faces></Definition></Surface></Surfaces>\n");
    });
}

QString pointFile()
{
    return makeFile("points.xml", [](FStream &out) {
        out.write("<CgPoints name=\"survey\">\n");
        for (int i = 1; i <= 500000; ++i)
            writeText(out, "<CgPoint name=\"%d\" code=\"%s\" role=\"measured\">%.4f %.4f %.4f</CgPoint>\n", i,
                i % 3 ? "TREE" : "EDGE", 5000000 + i * 0.0123, 400000 + i * 0.0321, 100 + i % 977 * 0.01);
        out.write("</CgPoints>\n");
    });
}

double memory(const char *what)
{
    QFile status("/proc/self/status");
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    const QByteArray text = status.readAll();
    return text.mid(text.indexOf(what) + qsizetype(strlen(what))).trimmed().split(' ').first().toDouble() * 1024;
}

/// Makes the measurement of the peak start from the memory that is in use now, and returns that in bytes.
double startOfPeak()
{
    malloc_trim(0);
    QFile reset("/proc/self/clear_refs");
    if (reset.open(QIODevice::WriteOnly))
        reset.write("5");
    return memory("VmRSS:");
}

void expatAlone(benchmark::State &state, const QString &path)
{
    for (auto _ : state) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
            std::abort();
        const XML_Parser parser = XML_ParserCreate(nullptr);
        XML_SetElementHandler(
            parser, [](void *, const char *, const char **) {}, [](void *, const char *) {});
        XML_SetCharacterDataHandler(parser, [](void *, const char *, int) {});
        QByteArray bytes(64 * 1024, Qt::Uninitialized);
        for (qint64 length = 1; length > 0;) {
            length = file.read(bytes.data(), bytes.size());
            if (XML_Parse(parser, bytes.constData(), int(length), length == 0) != XML_STATUS_OK)
                std::abort();
        }
        XML_ParserFree(parser);
    }
}

void reading(benchmark::State &state, const QString &path)
{
    double peak = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const double before = startOfPeak();
        state.ResumeTiming();
        LandXML reader;
        if (reader.ParseFile(path))
            std::abort();
        state.PauseTiming();
        peak = memory("VmHWM:") - before;
        reader.takeDocument().reset();
        state.ResumeTiming();
    }
    state.counters["memory"] = peak / double(QFile(path).size());
    state.counters["MB"] = double(QFile(path).size()) / 1e6;
}

void writing(benchmark::State &state, const QString &path)
{
    LandXML reader;
    if (reader.ParseFile(path))
        std::abort();
    const auto document = reader.takeDocument();
    for (auto _ : state)
        if (document->SaveAsLandXML(path + ".out", LXDocQM::Parts::design()))
            std::abort();
}

void SurfaceExpatAlone(benchmark::State &state) { expatAlone(state, surfaceFile()); }
void SurfaceReading(benchmark::State &state) { reading(state, surfaceFile()); }
void SurfaceWriting(benchmark::State &state) { writing(state, surfaceFile()); }
void PointsExpatAlone(benchmark::State &state) { expatAlone(state, pointFile()); }
void PointsReading(benchmark::State &state) { reading(state, pointFile()); }
void PointsWriting(benchmark::State &state) { writing(state, pointFile()); }

BENCHMARK(SurfaceExpatAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(SurfaceReading)->Unit(benchmark::kMillisecond);
BENCHMARK(SurfaceWriting)->Unit(benchmark::kMillisecond);
BENCHMARK(PointsExpatAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(PointsReading)->Unit(benchmark::kMillisecond);
BENCHMARK(PointsWriting)->Unit(benchmark::kMillisecond);

} // namespace
