#include "link/instrumentclock.h"
#include "link/instrumentthread.h"
#include "link/waker.h"
#include <QEventLoop>
#include <QTest>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

constexpr int hourMs = 3'600'000;
constexpr int delayMs = 20000;

struct SleepyDriver {
    WorkerThread &thread;
    Waker waker = {};

    QString waitFor(const Deadline &deadline)
    {
        thread.progress("waiting");
        while (!deadline.hasExpired() && !thread.isCancelled())
            waker.waitFor(-1, deadline.nextWaitMs());
        return thread.isCancelled() ? "cancelled" : "time is up";
    }
};

class InstrumentThreadTest : public testing::Test {
protected:
    InstrumentThreadTest()
    {
        thread->setProgressListener([this](int, const QString &text) { heard += text; });
        thread->start(std::unique_ptr<SleepyDriver>(new SleepyDriver{*thread}),
            {.idle = [](SleepyDriver &driver) { driver.waker.waitFor(-1, -1); },
                .interrupt = [](SleepyDriver &driver) { driver.waker.wake(); },
                .shutDown = [this](SleepyDriver &driver) { hasSaidFarewell = !driver.thread.isCancelled(); }});
    }

    int requestWait(const Deadline &deadline)
    {
        return thread->request([deadline](SleepyDriver &driver) { return driver.waitFor(deadline); },
            [this](int, const std::optional<QString> &result) { heard += result.value_or("never ran"); });
    }

    bool hears(int count)
    {
        return QTest::qWaitFor([&] { return heard.size() >= count; }, delayMs);
    }

    InstrumentClock clock;
    QStringList heard;
    bool hasSaidFarewell = false;
    std::unique_ptr<InstrumentThread<SleepyDriver>> thread = std::make_unique<InstrumentThread<SleepyDriver>>();
};

TEST_F(InstrumentThreadTest, ACancelEndsItsOwnRequestAndNoOther)
{
    const int running = requestWait(Deadline::timeout(clock, hourMs));
    const int waiting = requestWait(Deadline::timeout(clock, hourMs));
    requestWait(Deadline::timeout(clock, 0));
    ASSERT_TRUE(hears(1));
    thread->cancel(waiting);
    ASSERT_TRUE(hears(2)) << "it waited for the one in front";
    thread->cancel(running);
    ASSERT_TRUE(hears(5));
    EXPECT_THAT(heard, ElementsAre("waiting", "never ran", "cancelled", "waiting", "time is up"));
}

TEST_F(InstrumentThreadTest, EndingCancelsSaysFarewellAndTellsNothingMore)
{
    requestWait(Deadline::timeout(clock, hourMs));
    ASSERT_TRUE(hears(1));
    thread.reset();
    QCoreApplication::processEvents();
    EXPECT_TRUE(hasSaidFarewell);
    EXPECT_THAT(heard, ElementsAre("waiting"));
}

TEST_F(InstrumentThreadTest, AListenerMayRunAnEventLoopOrEndTheThread)
{
    thread->tell([this] { heard += hears(1) ? "outer" : "starved"; });
    thread->tell([this] {
        heard += "inner";
        thread.reset();
    });
    thread->tell([this] { heard += "too late"; });
    ASSERT_TRUE(hears(2));
    EXPECT_THAT(heard, ElementsAre("inner", "outer"));
}

TEST_F(InstrumentThreadTest, AHurriedClockEndsWaitsThatHaveBegun)
{
    clock.speedUpPauses(hourMs);
    requestWait(Deadline::pause(clock, hourMs));
    const Deadline timeout = Deadline::timeout(clock, hourMs);
    requestWait(timeout);
    requestWait(Deadline::timeout(clock, 2 * hourMs));
    ASSERT_TRUE(hears(3));
    EXPECT_FALSE(timeout.hasExpired());
    clock.skip(hourMs);
    ASSERT_TRUE(hears(5));
    clock.speedUp(hourMs);
    ASSERT_TRUE(hears(6));
    EXPECT_EQ(heard.count("time is up"), 3);
}

} // namespace
