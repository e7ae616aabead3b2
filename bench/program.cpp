// Measures the whole program beside others. Each runs in a process of its own, so that its memory can be measured.
//     bench_program            import and opening of a million points, beside ogr2ogr and md5sum
//     bench_program start      time to the first window, beside LibreCAD; needs xdotool and a display, such as xvfb-run
//     bench_program stake 60   60 minutes of staking at 20 Hz
//     bench_program day 500000 everyday work in a project of 500,000 points: how long the window does not respond
//     bench_program growth     the same work in a small and a larger project: whether an action outgrows the project
#include "day.h"
#include "exchange/points/coordinateimport.h"
#include "instrument/ui/instrumenttools.h"
#include "job/points/pointstore.h"
#include "printingsurveyor.h"
#include "program/gnssrover.h"

#include <QApplication>
#include <QProcess>
#include <QSettings>
#include <QThread>
#include <QTimer>

namespace {

constexpr int million = 1'000'000;

double megabytes(const char *key)
{
    QFile file("/proc/self/status");
    const QByteArray status = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    return status.mid(status.indexOf(key)).simplified().split(' ').value(1).toDouble() / 1024;
}

double secondsOf(const std::function<void()> &work)
{
    QElapsedTimer clock;
    clock.start();
    work();
    return double(clock.nsecsElapsed()) / 1e9;
}

double threadSeconds()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void writeList(const QString &path)
{
    QByteArray lines;
    for (int i = 1; i <= million; ++i)
        lines += QByteArray::number(i) + ',' + QByteArray::number(5000 + i / 1000 * 2.113, 'f', 3) + ','
            + QByteArray::number(1000 + i % 1000 * 1.377, 'f', 3) + ','
            + QByteArray::number(100 + i % 17 * 0.25, 'f', 3) + (i % 3 ? ",KERB\n" : ",TREE:oak\n");
    QFile file(path);
    if (file.open(QIODevice::WriteOnly))
        file.write(lines);
}

int report(const char *what, double seconds, const Program &program)
{
    std::printf("%-8s %6.2f s, at most %.0f MB\n", what, seconds, megabytes("VmHWM"));
    return program.bench().points.GetCount() == million ? 0 : 1;
}

int importInto(const QString &folder)
{
    Program program(folder, Program::NotStarted);
    program.newProject("Site");
    const double seconds = secondsOf([&] {
        CoordinateImport import(program.bench().points, program.bench().job);
        CoordinateImport::Result result;
        exitOnFailure(import.open(folder + "/list.csv"));
        exitOnFailure(import.run({.layout = import.likelyLayout()}, result));
    });
    return report("import", seconds, program);
}

int openFrom(const QString &folder)
{
    Program program(folder, Program::NotStarted);
    return report("open", secondsOf([&] { program.openProject("Site"); }), program);
}

void runPeer(const QString &peer, const QStringList &arguments)
{
    QProcess process;
    const double seconds = secondsOf([&] {
        process.start(peer, arguments);
        process.waitForFinished(-1);
    });
    if (process.error() == QProcess::UnknownError && process.exitCode() == 0)
        std::printf("%-8s %6.2f s\n", qPrintable(peer), seconds);
    else
        std::printf("%s does not run here\n", qPrintable(peer));
}

int compareMillion()
{
    const QTemporaryDir folder;
    const QString self = QCoreApplication::applicationFilePath();
    writeList(folder.filePath("list.csv"));
    if (QProcess::execute(self, {"import", folder.path()}))
        return 1;
    runPeer("ogr2ogr",
        {"-oo", "HEADERS=NO", "-oo", "X_POSSIBLE_NAMES=field_3", "-oo", "Y_POSSIBLE_NAMES=field_2", "-oo",
            "Z_POSSIBLE_NAMES=field_4", folder.filePath("list.shp"), folder.filePath("list.csv")});
    if (QProcess::execute(self, {"open", folder.path()}))
        return 1;
    runPeer("md5sum", {deviceFolders({QString(), folder.path()}).projects + "/Site/Site.dbf"});
    return 0;
}

bool hasWindow(const QString &title)
{
    QProcess list;
    list.start("xdotool", {"search", "--onlyvisible", "--name", title});
    return list.waitForFinished() && list.exitCode() == 0;
}

/// Prints the best time of five starts.
void timeStart(const QString &path, const QString &title)
{
    const QTemporaryDir home;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("HOME", home.path());
    // Without settings, LibreCAD would start with a question.
    QDir().mkpath(home.filePath(".config/LibreCAD"));
    QSettings(home.filePath(".config/LibreCAD/LibreCAD.conf"), QSettings::IniFormat).setValue("Startup/FirstLoad", 0);
    environment.insert("QT_QPA_PLATFORM", "xcb");
    double best = INFINITY;
    for (int i = 0; i < 5; ++i) {
        QProcess process;
        process.setProcessEnvironment(environment);
        best = std::min(best, secondsOf([&] {
            process.start(path, {});
            while (!process.waitForFinished(5) && process.state() != QProcess::NotRunning && !hasWindow(title)) {
            }
        }));
        if (process.state() == QProcess::NotRunning)
            return void(std::printf("%s does not run here\n", qPrintable(title)));
        process.kill();
        process.waitForFinished();
        while (hasWindow(title))
            QThread::msleep(10);
    }
    std::printf("%-10s %.3f s\n", qPrintable(title), best);
}

int stakeFor(int minutes)
{
    Program program;
    const GnssRover rover(program, {.rate = 20, .track = NmeaSource::Circling});
    program.newProject("Field");
    rover.useSystem();
    rover.connectByTaps();
    if (!program.run())
        return 1;
    program.addPoint("25", program.bench().subjects.get<InstrumentTools>().instruments().current().live()->place);
    program.hand.menu("Stake out", "Points").at("Stake points").tap("Stake").at({}).tap("Zoom");
    if (!program.run())
        return 1;
    for (int minute = 1; minute <= minutes; ++minute) {
        const double before = threadSeconds();
        QEventLoop loop;
        QTimer::singleShot(60'000, Qt::PreciseTimer, &loop, &QEventLoop::quit);
        loop.exec();
        std::printf("minute %d: %.1f MB, %.1f %% of a core\n", minute, megabytes("VmRSS"),
            (threadSeconds() - before) / 60 * 100);
    }
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // As ./run starts the program. This applies to all processes that are started from here, including the other
    // programs.
    qputenv("GLIBC_TUNABLES", qEnvironmentVariable("GLIBC_TUNABLES", "glibc.malloc.hugetlb=1").toLatin1());
    const QApplication app(argc, argv);
    const QString task = app.arguments().value(1), argument = app.arguments().value(2);
    if (task == "import")
        return importInto(argument);
    if (task == "open")
        return openFrom(argument);
    if (task == "stake")
        return stakeFor(argument.toInt());
    if (task == "day")
        return measureDay(app.arguments().sliced(2));
    if (task == "growth")
        return compareDays();
    if (task == "make-site")
        return makeSite(app.arguments().sliced(2));
    if (task == "work-there")
        return workThroughDay(app.arguments().sliced(2));
    if (task != "start")
        return compareMillion();
    timeStart(PROGRAM_PATH, "Quillmark");
    timeStart("librecad", "LibreCAD - ");
    return 0;
}
