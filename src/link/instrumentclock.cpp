#include "link/instrumentclock.h"

#include <QElapsedTimer>
#include <algorithm>
#include <cmath>
#include <mutex>

namespace {

constexpr double longestBlockMs = 200;

} // namespace

struct InstrumentClock::State {
    double nowMs() const { return startMs + double(sinceStart.nsecsElapsed()) / 1e6 * speed; }

    std::mutex mutex;
    QElapsedTimer sinceStart; // since the current speed was set
    double startMs = 0;
    double speed = 1;
    double pauseSpeed = 1;
};

InstrumentClock::InstrumentClock() : m_state(std::make_shared<State>()) { m_state->sinceStart.start(); }

qint64 InstrumentClock::nowMs() const
{
    const std::lock_guard lock(m_state->mutex);
    return qint64(m_state->nowMs());
}

void InstrumentClock::speedUp(double factor)
{
    const std::lock_guard lock(m_state->mutex);
    m_state->startMs = m_state->nowMs();
    m_state->sinceStart.start();
    m_state->speed = factor;
}

void InstrumentClock::speedUpPauses(double factor)
{
    const std::lock_guard lock(m_state->mutex);
    m_state->pauseSpeed = factor;
}

void InstrumentClock::skip(qint64 milliseconds)
{
    const std::lock_guard lock(m_state->mutex);
    m_state->startMs += double(milliseconds);
}

Deadline::Deadline(InstrumentClock clock, qint64 milliseconds)
    : m_clock(std::move(clock)),
      m_endMs(m_clock.nowMs() + milliseconds)
{
}

Deadline Deadline::timeout(const InstrumentClock &clock, qint64 milliseconds) { return {clock, milliseconds}; }

Deadline Deadline::pause(const InstrumentClock &clock, qint64 milliseconds)
{
    std::unique_lock lock(clock.m_state->mutex);
    const double hurriedMs = std::ceil(double(milliseconds) / clock.m_state->pauseSpeed);
    lock.unlock();
    return {clock, qint64(hurriedMs)};
}

bool Deadline::hasExpired() const { return m_clock.nowMs() >= m_endMs; }

int Deadline::nextWaitMs() const
{
    InstrumentClock::State &clock = *m_clock.m_state;
    const std::lock_guard lock(clock.mutex);
    return int(std::clamp(std::ceil((double(m_endMs) - clock.nowMs()) / clock.speed), 0.0, longestBlockMs));
}
