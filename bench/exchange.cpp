// Measures DXF files and pictures of the size that offices send, beside GDAL's tools (gdal-bin) if they are installed.
// All times are CPU times, including that of the other program.
#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/backgroundlayers.h"
#include "exchange/dxf/ndcdxf.h"
#include "exchange/shapefile/shapeexport.h"
#include "kit/scene/scenepainter.h"
#include "printingsurveyor.h"
#include "project/projectcoding.h"
#include "project/projectdesign.h"

#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <tiffio.h>

namespace {

constexpr int million = 1'000'000;

struct Site {
    Site()
    {
        project.design().setScene(&model.scene());
        project.CreateProject(folder.filePath("Site"));
    }
    QTemporaryDir folder;
    ProgramSettings settings;
    PrintingSurveyor surveyor;
    NDCModel model;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    ProjectCoding coding{project, model, surveyor};
    BackgroundLayers layers{project, coding, model, surveyor};
};

rusage usageOf(int who)
{
    rusage usage{};
    getrusage(who, &usage);
    return usage;
}

/// Returns the CPU time of a program in seconds, or 0 if it is missing or fails.
double secondsOf(const QString &program, const QStringList &arguments)
{
    const auto seconds = [] {
        const rusage usage = usageOf(RUSAGE_CHILDREN);
        return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec)
            + double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / million;
    };
    const double before = seconds();
    QProcess peer;
    peer.start(program, arguments);
    return peer.waitForFinished(-1) && peer.exitCode() == 0 ? seconds() - before : 0;
}

void require(benchmark::State &state, const ExchangeOutcome &outcome)
{
    if (!outcome.isDone())
        state.SkipWithError(qPrintable(outcome.text()));
}

void pointsToDxf(benchmark::State &state)
{
    Site site;
    int number = 0;
    std::ignore = site.project.points().StorePoints([&](RawRecords &) -> std::optional<PointToStore> {
        Pnt point(500000 + number % 1000 * 1.37, 5000000 + number / 1000 * 2.11, 100 + number % 17);
        point.name = QString::number(++number);
        point.code = number % 3 ? "KERB" : "TREE";
        if (number > million)
            return std::nullopt;
        return PointToStore{.record = point, .origin = PointOrigin::imported()};
    });
    for (auto _ : state)
        require(state, NDCDxf(site.project, site.coding).ExportDxf(site.folder.filePath("ours.dxf"), {}));
    require(state, ExportShapefiles(site.project, site.coding, site.folder.path()));
    state.counters["ogr2ogr_s"] = secondsOf("ogr2ogr",
        {"-f", "DXF", "-dim", "XYZ", "-select", "", site.folder.filePath("peer.dxf"),
            site.folder.filePath("Site.shp")});
}

void linesFromDxf(benchmark::State &state)
{
    Site site;
    QFile file(site.folder.filePath("plan.dxf"));
    file.open(QIODevice::WriteOnly);
    file.write("0\nSECTION\n2\nENTITIES\n");
    for (int i = 0; i < million; ++i) {
        const double east = 500000 + i % 1000 * 1.37, north = 5000000 + i / 1000 * 2.11;
        file.write(QString::asprintf("  0\nLINE\n  8\nL%d\n 10\n%f\n 20\n%f\n 30\n0.0\n 11\n%f\n 21\n%f\n 31\n0.0\n",
            i % 20, east, north, east + 1, north + 1)
                       .toLatin1());
    }
    file.write("0\nENDSEC\n0\nEOF\n");
    file.close();
    for (auto _ : state)
        require(state, site.layers.add(file.fileName()));
    state.counters["ogrinfo_s"] = secondsOf("ogrinfo", {"-so", "-al", file.fileName()});
}

void writeAerialPicture(const QString &path, int side)
{
    TIFF *file = TIFFOpen(qPrintable(path), "w");
    for (const auto &[tag, value] : {std::pair{TIFFTAG_IMAGEWIDTH, side}, {TIFFTAG_IMAGELENGTH, side},
             {TIFFTAG_BITSPERSAMPLE, 8}, {TIFFTAG_SAMPLESPERPIXEL, 3}, {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG},
             {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB}, {TIFFTAG_ROWSPERSTRIP, 16}})
        TIFFSetField(file, tag, value);
    std::vector<uchar> row(std::size_t(side) * 3);
    for (int y = 0; y < side; ++y) {
        for (std::size_t x = 0; x < row.size(); ++x)
            row[x] = uchar(x ^ std::size_t(y));
        TIFFWriteScanline(file, row.data(), y);
    }
    TIFFClose(file);
}

/// Moves over a rotated picture of 10,000 by 10,000 pixels of 1 m. The benchmark's argument is the width of the window
/// in metres.
void panPicture(benchmark::State &state)
{
    Site site;
    writeAerialPicture(site.folder.filePath("air.tif"), 10000);
    QFile world(site.folder.filePath("air.tfw"));
    world.open(QIODevice::WriteOnly);
    world.write("0.96 0.28 0.28 -0.96 0 0");
    world.close();
    require(state, site.layers.add(site.folder.filePath("air.tif")));
    QImage window(1280, 800, QImage::Format_RGB32);
    scene::ScenePainter map;
    const double width = double(state.range(0));
    auto camera = scene::Camera{.target = {}, .width = width, .height = width * 800 / 1280}.moved({6200, -3400, 0});
    for (auto _ : state) {
        camera = camera.moved({width / 1000, 0, 0});
        QPainter painter(&window);
        map.paint(painter, site.model.scene(), site.model.SceneKey(), scene::View(camera, window.size()), {});
    }
    state.counters["peak_MB"] = double(usageOf(RUSAGE_SELF).ru_maxrss) / 1024;
}

} // namespace

// The pictures come first, because the peak of memory is that of the whole run.
BENCHMARK(panPicture)
    ->Arg(200)
    ->Arg(2400)
    ->Arg(5000)
    ->Arg(16000)
    ->Iterations(50)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(pointsToDxf)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(linesFromDxf)->Iterations(1)->Unit(benchmark::kSecond);
