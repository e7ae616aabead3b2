// What the driver does between requests: it listens, and twice a second asks for lock, level or the next reading.
#include "totalstation/driver/driver.h"

#include "text_totalstation.h"
#include "totalstation/protocols/protocol.h"
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int pollPeriodMs = 500;
constexpr int oldestLiveMs = 2000;
constexpr int silenceBeyondTimeOutMs = 2000;
constexpr int levelSettleMs = 100;

/// More than the last digits of an instrument at rest.
bool hasTurned(const Shot &from, const Shot &now)
{
    constexpr double tremble = 0.003; // degrees
    return std::abs(difazm(from.horizontal, now.horizontal)) > tremble || std::abs(now.zenith - from.zenith) > tremble;
}

} // namespace

void Driver::interrupt()
{
    // The flag stands on both sides of the wake-up, so that it is seen however the driver's thread falls between.
    m_isWanted = true;
    for (CGPSSerial &port : m_ports)
        port.Interrupt();
    m_isWanted = true;
}

void Driver::idle()
{
    const QScopedValueRollback polling(m_isPolling, true);
    if (!state.isOpen) {
        port().TakeMessage(-1);
    } else if (!m_nextPoll.hasExpired()) {
        listen({}, m_nextPoll.nextWaitMs());
    } else if (!m_isWanted) {
        m_nextPoll = Deadline::pause(m_setup.clock, pollPeriodMs);
        poll();
        publish();
    }
    m_isWanted = false;
}

/// A poll that fails is simply tried again.
void Driver::poll()
{
    if (rotator.IsActive())
        rotator.Step(*this);
    if (state.isPollingPaused)
        return;
    if (state.isLevelPolled) {
        std::ignore = PollLevel();
    } else if (state.isMeasureRunning) {
        std::ignore = ReadRunningMeasurement(false);
    } else if (!PollStatus()) {
        if (!PollTracking())
            PollEDMReading();
        if (m_turnRates != std::pair(0.0, 0.0))
            std::ignore = TurnByAngles(m_turnRates.first, m_turnRates.second, false);
    }
}

/// Ends what has grown old, also while a command waits.
void Driver::watch()
{
    const qint64 longestSilenceMs = record().timeoutSeconds * 1000 + silenceBeyondTimeOutMs;
    const bool isWatched = m_isPolling && record().status.exists() && !state.isPollingPaused;
    if (isWatched && state.isConnected && m_silentSinceMs
        && m_setup.clock.nowMs() - *m_silentSinceMs > longestSilenceMs) {
        state.isConnected = false; // until its next message
        state.lock = Lock::None;
        state.level = {};
        state.targetOnInstrument.reset(); // it may have been switched off
        state.live.reset();
        publish();
    } else if (state.live && !isTrackingFresh()) {
        state.live.reset();
        publish();
    }
}

bool Driver::isTrackingFresh() const { return m_setup.clock.nowMs() - state.trackingMs <= oldestLiveMs; }

Outcome Driver::PollStatus() { return send(record().status); }

Outcome Driver::readTracked()
{
    const bool isPolled = state.isTracking && record().continuousRead.isSent();
    if (isPolled)
        state.tracking = {};
    Outcome error = isPolled ? send(record().continuousRead) : Outcome();
    const Shot &shot = state.tracking;
    if (!error && !(isDefined(shot.horizontal) && isDefined(shot.zenith) && isDefined(shot.slope) && isTrackingFresh()))
        error = Error{Status::NoDistance};
    if (!error || error->status != Status::Cancelled)
        state.live = error ? std::nullopt : std::optional(shot);
    return error;
}

/// True when there is a live reading.
bool Driver::PollTracking()
{
    if (!state.isTracking)
        return record().IsPolledEDMMode(settings.edmMode) && !readTracked() && !settings.readsForDisplay;
    if (state.lock != Lock::Locked) {
        state.live.reset();
        state.tracking = {};
        return false;
    }
    if (!state.appliesConstantOf(settings.target)) {
        state.live.reset();
        if (SendPrismDefinition())
            return false;
    }
    return !readTracked();
}

/// The read-out keeps the last shot only while the telescope stays on it: a direction might be set out by its angles.
void Driver::PollEDMReading()
{
    if (!settings.readsForDisplay || !record().edmRead.exists())
        return;
    const Outcome error = send(record().edmRead);
    if (record().id == model::Rts350 && !isTrackingFresh())
        state.displayed = Shot();
    else if (!error
        && (std::exchange(state.isTrackingNew, false) || !state.displayed || !isDefined(state.displayed->slope)
            || hasTurned(*state.displayed, state.tracking)))
        state.displayed = state.tracking;
    if (record().edmRead.isSent() && (!error || error->status == Status::NotLevel))
        state.level.status = error ? Status::NotLevel : Status::Good;
}

// ---- The electronic level

Outcome Driver::PollLevel()
{
    const Outcome error = send(record().levelRead);
    if (error && error->status == Status::Cancelled)
        return error;
    const bool isAnswered = !error || error->status == Status::NotLevel || error->status == Status::NoAngles;
    if (!isAnswered)
        state.level = {}; // old tilts must not pass for new ones
    state.level.status = error ? error->status : state.status.value_or(Status::Good);
    return isAnswered ? Outcome() : error;
}

Outcome Driver::LevelMode(LevelKind kind)
{
    if (kind == LevelKind::StartPolling) {
        if (auto error = record().HasLevel() ? stopReason() : errorWithText(text::T2NotAvailable))
            return error;
        state.level = {};
        state.isLevelPolled = true;
        return send(record().levelStart, 0, Command::Lenient);
    }
    state.isLevelPolled = false;
    if (kind == LevelKind::StopPolling) {
        protocol().afterLevelStopped(state);
        return send(record().levelStop, 0, Command::Urgent);
    }
    if (auto error = send(record().levelCheck))
        return error;
    return state.isLevelled ? Outcome() : errorWithText(text::T2NotLevel);
}

Outcome Driver::ReadLevelOnce()
{
    if (state.isLevelPolled || !record().HasLevel())
        return {};
    progress(text::T2ReadingLevel);
    return withoutTracking([this] {
        Outcome error = LevelMode(LevelKind::StartPolling);
        error = error ? error : pause(levelSettleMs);
        error = error ? error : PollLevel();
        std::ignore = LevelMode(LevelKind::StopPolling);
        return error ? error : pause(levelSettleMs);
    });
}

} // namespace t2
