#include "gnss/data/epochclock.h"
#include "gnss/data/g2data.h"
#include <deque>
#include <gtest/gtest.h>
#include <random>

namespace {

const QDateTime morning(QDate(2026, 6, 30), QTime(23, 58, 30), Qt::UTC); // 90 seconds before a leap second
constexpr qint64 leapMs = 90'000;

/// A receiver that is carried from point to point and whose connection stalls now and then. Its times are simulated.
struct Rover {
    explicit Rover(int epochsPerSecond, unsigned seed) : stepMs(1000 / epochsPerSecond), random(seed) { }

    struct Epoch {
        qint64 trueMs;
        qint64 arrivedMs;
        QDateTime reported;
    };
    Epoch next()
    {
        ms += stepMs;
        // Positions measured during a stall arrive when it ends, in their order.
        const qint64 free = ms >= stallFrom && ms < stallTo ? stallTo : ms;
        lastArrival = std::max(lastArrival, free + 60 + qint64(random() % 150));
        const qint64 leap = ms >= leapMs ? 1000 : 0;
        return {ms, lastArrival, tell(morning.addMSecs(ms - leap))};
    }

    const qint64 stepMs;
    std::function<QDateTime(QDateTime)> tell = [](const QDateTime &time) { return time; };
    std::mt19937 random;
    qint64 ms = 0, lastArrival = 0, stallFrom = 0, stallTo = 0;
};

} // namespace

TEST(EpochClock, APointIsMeasuredWhereThePoleStandsHoweverTheLineStalls)
{
    constexpr int epochsNeeded = 5;
    constexpr qint64 shortestWayMs = 250; // an epoch that had nearly arrived when the button was pressed
    int points = 0;
    for (const auto &[rate, reportsWholeSeconds] :
        {std::pair{1, false}, {5, false}, {20, false}, {5, true}, {20, true}}) {
        Rover rover(rate, unsigned(rate));
        if (reportsWholeSeconds)
            rover.tell = [](const QDateTime &time) { return time.addMSecs(-time.time().msec()); };
        EpochClock clock;
        for (int i = 0; i < 10 * rate; ++i) {
            const Rover::Epoch epoch = rover.next();
            clock.measuredAtMs(epoch.reported, epoch.arrivedMs);
        }
        for (int point = 0; point < 67; ++point, ++points) {
            SCOPED_TRACE("point " + std::to_string(point) + " at " + std::to_string(rate) + " Hz");
            rover.stallFrom = rover.ms + 500;
            rover.stallTo = rover.stallFrom + 1000 + qint64(rover.random() % 11000);
            // The pole stands on the point from then on.
            const qint64 pressedMs = rover.stallFrom + qint64(rover.random() % 13000);
            int taken = 0;
            for (qint64 passed = 0; taken < epochsNeeded && passed < 60'000; passed += rover.stepMs) {
                const Rover::Epoch epoch = rover.next();
                const qint64 measuredAtMs = clock.measuredAtMs(epoch.reported, epoch.arrivedMs);
                if (epoch.arrivedMs < pressedMs)
                    continue;
                const bool isTaken = measuredAtMs >= pressedMs;
                taken += isTaken;
                EXPECT_TRUE(!isTaken || epoch.trueMs >= pressedMs - shortestWayMs) << "it lies on the point before";
                // With time stamps in whole seconds, a clock that was set back by a second looks like a delay.
                const qint64 inDoubtMs = (reportsWholeSeconds ? 1000 : 0)
                    + ((rate == 1 || reportsWholeSeconds) && epoch.trueMs >= leapMs ? 1000 : 0);
                EXPECT_TRUE(isTaken || epoch.trueMs < pressedMs + inDoubtMs) << "a good one is refused";
            }
            EXPECT_EQ(taken, epochsNeeded);
        }
    }
    EXPECT_GT(points, 300);
}

TEST(EpochClock, NoReceiversTimeStopsTheWork)
{
    const struct {
        const char *name;
        std::function<QDateTime(QDateTime)> tell;
        qint64 latestMs; // largest delay that a position may seem to have
    } rows[] = {
        {"none", [](const QDateTime &) { return gpsTimeOrigin; }, 0},
        {"whole seconds", [](const QDateTime &time) { return time.addMSecs(-time.time().msec()); }, 1000},
        {"that of the start", [](const QDateTime &) { return morning; }, 1300},
        {"the day before until it knows",
            [](const QDateTime &time) { return time.addDays(time < morning.addSecs(20) ? -1 : 0); }, 200},
        {"seven hours off, then set",
            [](const QDateTime &time) { return time.addSecs(time < morning.addSecs(20) ? 25200 : 0); }, 200},
        {"too early, then set",
            [](const QDateTime &time) { return time.addSecs(time < morning.addSecs(20) ? -25200 : 0); }, 200},
        {"told now and then", [](const QDateTime &time) { return time.addMSecs(-(morning.msecsTo(time) % 7000)); },
            1300},
        {"a clock that gains", [](const QDateTime &time) { return time.addMSecs(morning.msecsTo(time) / -2000); }, 400},
        {"a recording that begins anew",
            [](const QDateTime &time) { return morning.addMSecs(morning.msecsTo(time) % 30'000); }, 200},
    };
    for (const auto &row : rows) {
        Rover rover(5, 1);
        rover.tell = row.tell;
        EpochClock clock;
        qint64 latest = 0;
        for (int i = 0; i < 5 * 80; ++i) { // ends before the leap second
            const Rover::Epoch epoch = rover.next();
            latest = std::max(latest, epoch.arrivedMs - clock.measuredAtMs(epoch.reported, epoch.arrivedMs));
        }
        EXPECT_LE(latest, row.latestMs) << row.name;
    }
}
