#include "inspector.h"
#include "monkey.h"
#include "site.h"
#include "uikit/ui/theme/theme.h"

#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

namespace {

constexpr int stepsOfARound = 1200;
constexpr int maxSilenceSeconds = 40;

void playRound(int seed, Inspector &inspector, Monkey::Memory &memory)
{
    std::fprintf(stderr, "---- seed %d\n", seed);
    Program program;
    Site site(program, seed);
    if (!site.begin())
        inspector.report("The rover does not connect.");
    const QSize sizes[] = {{480, 800}, {800, 480}, {1280, 800}};
    program.app.frame().resize(sizes[seed % 3]);
    Theme::current().setDark(seed % 7 == 0);

    Monkey monkey(program, inspector, memory, seed);
    site.addEvents(monkey);
    monkey.play(stepsOfARound);
    inspector.checkPoints(program, seed);
}

/// Prints the stacks of all threads, if gdb is installed, and aborts the program in the thread of its window.
void abortWindow(pthread_t windowThread)
{
    std::fputs("The program has stopped answering.\n", stderr);
    prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY);
    const QString stacks = QStringLiteral("gdb -batch -p %1 -ex 'thread apply all backtrace' >&2").arg(getpid());
    std::ignore = std::system(qPrintable(stacks));
    pthread_kill(windowThread, SIGABRT);
}

void watch(const std::stop_token &stop, const Monkey::Memory &memory, pthread_t windowThread)
{
    for (int last = -1, silence = 0; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::seconds(1))) {
        silence = std::exchange(last, memory.heartbeat.load()) == memory.heartbeat ? silence + 1 : 0;
        if (silence > maxSilenceSeconds)
            return abortWindow(windowThread);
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
    const std::jthread watchdog(watch, std::cref(memory), pthread_self());
    do
        playRound(seed++, inspector, memory);
    while (!end.hasExpired());
    std::printf("%lld screens, %lld findings; the next seed is %d\n", inspector.screens(), inspector.findings(), seed);
    return inspector.findings() > 0;
}
