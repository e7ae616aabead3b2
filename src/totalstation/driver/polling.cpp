// What the driver does between requests: it reads messages, and polls lock, level or measurements twice a second.
#include "totalstation/driver/driver.h"

#include "text_totalstation.h"
#include "totalstation/protocols/protocol.h"
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int pollPeriodMs = 500;
constexpr int maxLiveAgeMs = 2000;
constexpr int silenceBeyondTimeOutMs = 2000;
constexpr int levelSettleMs = 100;

/// Returns whether the telescope has turned. The last digits also change on an instrument at rest.
bool hasTurned(const Shot &from, const Shot &now)
{
    constexpr double restNoiseDegrees = 0.003; // degrees
    return std::abs(difazm(from.horizontal, now.horizontal)) > restNoiseDegrees
        || std::abs(now.zenith - from.zenith) > restNoiseDegrees;
}

} // namespace

void Driver::interrupt()
{
    // Set the flag before waking the driver, which checks it, and again afterwards, because idle() may have cleared it
    // meanwhile.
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

/// Polls the instrument once. Errors are ignored, because the next poll tries again.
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

/// Marks an instrument that no longer answers polls as disconnected, and drops an outdated live reading. Also called
/// while a command waits for its answer.
void Driver::watch()
{
    const qint64 maxSilenceMs = record().timeoutSeconds * 1000 + silenceBeyondTimeOutMs;
    const bool isWatched = m_isPolling && record().status.exists() && !state.isPollingPaused;
    if (isWatched && state.isConnected && m_silentSinceMs && m_setup.clock.nowMs() - *m_silentSinceMs > maxSilenceMs) {
        state.isConnected = false; // until its next message arrives
        state.lock = Lock::None;
        state.level = {};
        state.targetOnInstrument.reset(); // the instrument may have been switched off and lost the target
        state.live.reset();
        publish();
    } else if (state.live && !isTrackingFresh()) {
        state.live.reset();
        publish();
    }
}

bool Driver::isTrackingFresh() const { return m_setup.clock.nowMs() - state.trackingMs <= maxLiveAgeMs; }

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

/// Updates the live reading. Returns false if the read-out needs a poll of its own.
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

/// Updates the read-out. It keeps the last shot only until the telescope turns, because its angles could otherwise be
/// used to set out a direction.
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
        state.level = {}; // old tilts must not be taken for current ones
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
