#include "gnss/data/epochclock.h"

#include "gnss/data/g2data.h"
#include <cmath>
#include <ctime>

namespace {

constexpr double dayMs = 86'400'000;
constexpr double setBackMs = -500; // less is a message out of turn
constexpr qint64 standsStillMs = 1200; // whole seconds do so for one
constexpr qint64 longestPaceMs = 1500; // between two positions; more is a stall
constexpr double drift = 0.001; // between the two clocks, at most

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
    // The time of day is enough, and some receivers do not know the day.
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
    if (stepMs < setBackMs) // by a leap second, or because a recording begins anew
        m_quickestMs += m_last->stepMs - stepMs;
    const double lateMs = std::remainder(wayMs - m_quickestMs, dayMs);
    if (lateMs < 0)
        m_quickestMs = wayMs;
    m_last->ofDayMs = ofDayMs;
    m_last->stepMs = stepMs > 0 ? stepMs : m_last->stepMs;
    return arrivedMs - std::max<qint64>(0, std::llround(lateMs));
}
