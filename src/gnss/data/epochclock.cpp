#include "gnss/data/epochclock.h"

#include "gnss/data/g2data.h"
#include <cmath>
#include <ctime>

namespace {

constexpr double dayMs = 86'400'000;
constexpr double setBackMs = -500; // a clock that was set back; a smaller step back is a message out of order
constexpr qint64 standsStillMs = 1200; // time stamps in whole seconds repeat for up to one second
constexpr qint64 longestPaceMs = 1500; // longest interval between two positions; a longer one is a stall
constexpr double drift = 0.001; // largest relative drift between the two clocks

} // namespace

qint64 EpochClock::nowMs()
{
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return qint64(now.tv_sec) * 1000 + now.tv_nsec / 1'000'000;
}

qint64 EpochClock::measuredAtMs(const QDateTime &receiverTime, qint64 arrivedMs)
{
    if (receiverTime == gpsTimeOrigin)
        return arrivedMs;
    // The time of day is sufficient, and some receivers do not report the date.
    const qint64 ofDayMs = receiverTime.time().msecsSinceStartOfDay();
    const double wayMs = double(arrivedMs - ofDayMs);
    if (!m_last) {
        m_last = {ofDayMs, 0, 0, arrivedMs};
        m_quickestMs = wayMs;
        return arrivedMs;
    }
    const double stepMs = std::remainder(double(ofDayMs - m_last->ofDayMs), dayMs);
    const qint64 paceMs = arrivedMs - m_last->arrivedMs;
    m_last->arrivedMs = arrivedMs;
    m_quickestMs += drift * double(paceMs);
    m_last->stillMs = stepMs != 0 ? 0 : m_last->stillMs + (paceMs <= longestPaceMs ? paceMs : 0);
    if (m_last->stillMs > standsStillMs)
        return arrivedMs;
    if (stepMs < setBackMs) // after a leap second, or when a demo recording restarts
        m_quickestMs += m_last->stepMs - stepMs;
    const double lateMs = std::remainder(wayMs - m_quickestMs, dayMs);
    if (lateMs < 0)
        m_quickestMs = wayMs;
    m_last->ofDayMs = ofDayMs;
    m_last->stepMs = stepMs > 0 ? stepMs : m_last->stepMs;
    return arrivedMs - std::max<qint64>(0, std::llround(lateMs));
}
