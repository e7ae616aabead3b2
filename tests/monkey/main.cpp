#include "gnssrover.h"
#include "inspector.h"
#include "monkey.h"
#include "standardstation.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/theme/theme.h"

namespace {

constexpr int stepsOfARound = 1200;
constexpr int longestSilenceSeconds = 40;

void addSite(Program &program, const StandardStation &station)
{
    const PntXYZ marks[] = {{1000, 2000, 100}, {1035, 2035, 100.25}, {1080, 2010, 102}, {1060, 1950, 99},
        {990, 1940, undefined}, {960, 1990, 98}};
    for (int number = 0; const PntXYZ &mark : marks)
        program.addPoint(QString::number(++number), station.inProject(mark), "KERB");
    program.addFigure({{"2", Straight}, {"3", Straight}, {"4", Straight}, {"6", Straight}, {"2", Straight}});
}

void playRound(int seed, Inspector &inspector, Monkey::Memory &memory)
{
    std::fprintf(stderr, "---- seed %d\n", seed);
    Program program;
    StandardStation station(program);
    GnssRover rover(program, {.rate = 50});
    const bool usesRover = seed % 4 == 3;
    if (usesRover)
        station.origin = {614924.579, 5661002.867, 1308};
    program.newProject("Site", seed % 5 < 2 ? Trial::Awkward : Trial::Plain);
    addSite(program, station);
    if (usesRover) {
        rover.useSystem();
        rover.connectByTaps();
        if (!program.run())
            inspector.report("The rover does not connect.");
    } else {
        station.connect();
        station.setUp();
    }
    const QSize sizes[] = {{480, 800}, {800, 480}, {1280, 800}};
    program.app.frame().resize(sizes[seed % 3]);
    Theme::current().setDark(seed % 7 == 0);

    Monkey monkey(program, inspector, memory, seed);
    monkey.addEvent(
        {"the prism moves", [&] { station.sight(monkey.pick(360), 85 + monkey.pick(10), 5 + monkey.pick(100)); }});
    monkey.addEvent({"time passes", [&] { station.tools().clock().skip(3000); }, 1});
    monkey.play(stepsOfARound);
    inspector.checkPoints(program, seed);
}

void watch(const std::stop_token &stop, const Monkey::Memory &memory)
{
    for (int last = -1, silence = 0; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::seconds(1))) {
        silence = std::exchange(last, memory.heartbeat.load()) == memory.heartbeat ? silence + 1 : 0;
        if (silence > longestSilenceSeconds)
            qFatal("The program has stopped answering.");
    }
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    int seed = QApplication::arguments().value(1).toInt();
    const QDeadlineTimer end(1000 * QApplication::arguments().value(2).toLongLong());
    Inspector inspector;
    Monkey::Memory memory;
    const std::jthread watchdog(watch, std::cref(memory));
    do
        playRound(seed++, inspector, memory);
    while (!end.hasExpired());
    std::printf("%lld screens, %lld findings; the next seed is %d\n", inspector.screens(), inspector.findings(), seed);
    return inspector.findings() > 0;
}
