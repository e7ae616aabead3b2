// Single shots, tracking and the running measurement, with the EDM mode and prism settings that they need.
#include "totalstation/driver/driver.h"

#include "link/workerthread.h"
#include "text_totalstation.h"
#include "totalstation/protocols/values.h"
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int streamedShotMs = 3000;
constexpr int streamSliceMs = 50;

int toMs(double seconds) { return qRound(seconds * 1000); }

Outcome asPrismNotFound(Outcome outcome)
{
    if (outcome)
        outcome->operation = Status::NotFound;
    return outcome;
}

} // namespace

// ---- EDM mode and prism

Outcome Driver::switchReflectorless(bool isReflectorless)
{
    if (record().HasContinuousMeasure()) {
        Outcome error = SetLockMode(false);
        error = error ? error : SetContinuousMeasure(false, false);
        if (error || (error = SetATR(false)))
            return error;
    }
    return send(isReflectorless ? record().reflectorlessEDM : record().prismEDM, text::T2SettingEDMMode);
}

Outcome Driver::SetEDMMode()
{
    if (!record().edmMode(settings.edmMode)) {
        if (!record().edmMode(0))
            return {}; // this model's EDM mode is set on its own keyboard
        if (settings.target.GetReflectorKind() != CTarget::Tape)
            return errorWithText(text::T2EDMModeMissing);
        settings.edmMode = 0; // a model without a tape mode measures a tape like a prism
    }
    const int mode = settings.edmMode;
    if (m_edmModeSet == mode)
        return {};
    const bool isReflectorless = record().IsReflectorlessEDMMode(mode);
    const bool touchesReflectorless = isReflectorless || record().IsReflectorlessEDMMode(m_edmModeSet.value_or(mode));
    Outcome error
        = touchesReflectorless ? switchReflectorless(isReflectorless) : send(record().prismEDM, text::T2SettingEDMMode);
    error = error ? error : protocol().afterEDMModeSet(*this);
    if (!error && record().IsTrackingEDMMode(mode) && settings.isOriented)
        error = SetContinuousMeasure(true, true);
    m_edmModeSet = error ? std::nullopt : std::optional(mode);
    return during(text::T2EDMModeNotSet, error);
}

Outcome Driver::SendEDMModeCommand()
{
    const EDMEntry *mode = record().edmMode(settings.edmMode);
    return during(text::T2EDMModeNotSet, mode ? send(mode->command) : Outcome());
}

/// Returns whether the instrument's own prism constant is to be set to zero. Never for GeoCOM instruments, which apply
/// the target's constant themselves.
bool Driver::zeroesConstant() const
{
    return state.record.prismConstant.isSent() && !isGeoCom(state.record.id) && settings.profile.PrismOffsetApply;
}

Outcome Driver::SendPrismConstant(bool atConnect)
{
    const Slot &slot = record().prismConstant;
    if (!zeroesConstant())
        return {};
    if (record().zeroesConstantOnlyAtConnect && !atConnect && m_isConstantZeroed)
        return {};
    const Outcome error = send(slot, text::T2ZeroingConstant);
    m_isConstantZeroed = !error;
    return error ? during(text::T2ConstantNotZeroed, error) : pause(toMs(slot.delaySeconds));
}

Outcome Driver::SendPrismDefinition()
{
    state.targetOnInstrument.reset();
    if (record().IsReflectorlessEDMMode(settings.edmMode))
        return {};
    if (auto error = protocol().definePrism(*this))
        return error;
    state.targetOnInstrument = settings.target;
    return {};
}

// ---- The steps of a single shot

Outcome Driver::MeasureAngles(Shot &shot)
{
    if (isGeoComRobot(record().id) && state.lock == Lock::None)
        if (auto error = SetLockMode(false))
            return error;
    const Slot &slot = record().angles;
    if (!slot.exists())
        return {};
    state.single.horizontal = state.single.zenith = undefined;
    if (auto error = SendCommand({.text = slot.text,
            .timeoutSeconds = slot.timeoutSeconds,
            .progressText = text::T2MeasuringAngles,
            .awaited = Awaited::Angles,
            .isWritten = slot.isSent()}))
        return error;
    shot.horizontal = state.single.horizontal;
    shot.zenith = state.single.zenith;
    return hasAngles(shot) ? Outcome() : Error{Status::NoAngles};
}

Outcome Driver::PrepareDistance()
{
    if (record().sendsEDMModeEveryTime || m_edmModeSent != settings.edmMode) {
        m_edmModeSent.reset();
        if (Outcome error = SendPrismConstant(false); error || (error = SendEDMModeCommand()))
            return error;
        m_edmModeSent = settings.edmMode;
    }
    return send(record().beforeDistance);
}

Outcome Driver::sendDistanceCommand(Command command, double delaySeconds, bool isFinished)
{
    const int chosenSeconds = settings.profile.EDMTimeOut;
    command.timeoutSeconds = chosenSeconds >= 1 ? chosenSeconds : record().GetMeasureTimeOut();
    if (auto error = PrepareDistance())
        return error;
    Outcome error = pause(toMs(delaySeconds));
    state.single.slope = undefined;
    error = error ? error : SendCommand(command);
    if (isFinished) {
        const QScopedValueRollback measured(state.single);
        std::ignore = send(record().afterDistance, 0, Command::Urgent); // errors are ignored, as the shot is complete
    }
    return error || isDefined(state.single.slope) ? error : Error{Status::NoDistance};
}

Outcome Driver::MeasureDistance(Shot &shot)
{
    const Slot &slot = record().distance;
    const Command command{.text = slot.text.isEmpty() ? QByteArray("DISTANCE") : slot.text,
        .progressText = text::T2MeasuringDistance,
        .awaited = Awaited::Distance,
        .isWritten = slot.isSent(),
        .resendSeconds = slot.isResent ? 1 : 0};
    const Outcome error = sendDistanceCommand(command, slot.delaySeconds, true);
    shot.slope = state.single.slope;
    return error;
}

Outcome Driver::MeasureAll(Shot &shot)
{
    const auto [text, isFinished] = protocol().completeObservation(*this);
    state.single = {};
    const Command command{.text = text, .progressText = text::T2Measuring, .awaited = Awaited::Observation};
    if (auto error = sendDistanceCommand(command, 0, isFinished))
        return error;
    shot = state.single;
    return hasAngles(shot) ? Outcome() : Error{Status::NoAngles};
}

Outcome Driver::measureSteps(MeasureKind kind, Shot &shot)
{
    const bool hasComplete = record().completeObservation.exists();
    if (kind == MeasureKind::AnglesOnly)
        return MeasureAngles(shot);
    if (auto error = state.isAtrOn ? asPrismNotFound(FineAdjust()) : Outcome())
        return error;
    if (!record().distance.exists())
        return hasComplete ? MeasureAll(shot) : errorWithText(text::T2MeasureOnInstrument);
    // Automatic target recognition corrects the angles during the distance measurement, so read them afterwards.
    const bool readsAnglesLast = state.isAtrOn;
    Outcome error = readsAnglesLast ? Outcome() : MeasureAngles(shot);
    error = error ? error : MeasureDistance(shot);
    error = error || !hasComplete ? error : MeasureAll(shot);
    return error || !readsAnglesLast ? error : MeasureAngles(shot);
}

Outcome Driver::measureOnce(MeasureKind kind, Shot &shot)
{
    const bool needsPrism
        = kind == MeasureKind::AnglesAndDistance && !record().IsReflectorlessEDMMode(settings.edmMode);
    if (needsPrism && settings.profile.Search.Auto && state.lock != Lock::Locked && !state.isAtrOn
        && record().CanSearch()) {
        progress(text::T2SearchingFirst);
        if (auto error = SearchPrism(SearchKind::Search))
            return error;
    }
    return withoutTracking([&] { return measureSteps(kind, shot); });
}

Outcome Driver::takeTracked(Shot &shot)
{
    if (!state.isTracking) {
        return state.lock == Lock::Locked ? errorWithText(text::T2StartTracking, Question::StartTracking)
                                          : errorWithText(text::T2NotLocked);
    }
    if (state.lock != Lock::Locked) {
        progress(text::T2SearchingFirst);
        if (auto error = SearchPrism(SearchKind::Search))
            return error;
    }
    if (zeroesConstant() && !m_isConstantZeroed)
        if (auto error = withoutTracking([this] { return SendPrismConstant(false); }))
            return error;
    if (auto error = record().continuousRead.isSent() ? readTracked() : awaitTracked())
        return error;
    shot = *state.live;
    return {};
}

/// Waits for a new reading of an instrument that sends them by itself or with its status. The last one may date from
/// before the pole stood still.
Outcome Driver::awaitTracked()
{
    drainMessages();
    state.tracking = {};
    const Deadline end = Deadline::timeout(m_setup.clock, streamedShotMs);
    while (!end.hasExpired()) {
        if (Outcome error = PollStatus(); error || (error = pause(streamSliceMs)))
            return error;
        if (state.lock == Lock::Locked && !readTracked())
            return {};
    }
    return state.lock == Lock::Locked ? Error{Status::NoDistance} : errorWithText(text::T2NotLocked);
}

Outcome Driver::measureRaw(MeasureKind kind, Shot &shot)
{
    shot = {};
    if (kind == MeasureKind::AnglesOnly)
        return measureOnce(kind, shot);
    if (Outcome error = SetEDMMode(); error || (error = SendPrismDefinition()))
        return error;
    return record().IsTrackingEDMMode(settings.edmMode) ? takeTracked(shot) : measureOnce(kind, shot);
}

Outcome Driver::Measure(MeasureKind kind, Shot &shot)
{
    if (Outcome error = stopReason(); error || (error = SetMeasureRunning(false)) || (error = measureRaw(kind, shot)))
        return error;
    if (!record().IsRangefinder() && !hasAngles(shot))
        return Error{Status::NoAngles};
    state.displayed = shot;
    state.isTrackingNew = false;
    shot = settings.completed(shot, record());
    const bool isWithinLimits = shot.slope >= settings.profile.EDMDistMin && shot.slope <= settings.profile.EDMDistMax;
    return kind == MeasureKind::AnglesOnly || isWithinLimits ? Outcome() : Error{Status::OutsideLimits};
}

// ---- Tracking

Outcome Driver::SetContinuousMeasure(bool on, bool force)
{
    if (!force && record().id == model::Robot5600)
        return {};
    if (on && !record().HasContinuousMeasure() && !record().IsTrackingEDMMode(settings.edmMode))
        return errorWithText(text::T2NotAvailable);
    const Outcome error = on ? send(record().continuousStart, text::T2StartingTracking)
                             : send(record().continuousStop, text::T2StoppingTracking);
    // After a cancel the driver hardly waits for the answer, so a time-out does not mean a refusal. Polling shows
    // whether the instrument tracks.
    const bool isGivenUp = error && error->status == Status::TimedOut && m_thread.isCancelled();
    state.isTracking = on && (!error || isGivenUp) && port().IsOpen();
    state.live.reset();
    state.tracking = {};
    protocol().afterTrackingSwitched(state);
    return error;
}

Outcome Driver::withoutTracking(const std::function<Outcome()> &operation)
{
    if (!state.isTracking)
        return operation();
    Outcome error = SetContinuousMeasure(false, false);
    error = error ? error : operation();
    const QScopedValueRollback mustRestart(m_ignoresCancel, true);
    std::ignore = SetContinuousMeasure(true, true); // if this fails, state.isTracking stays false
    return error;
}

// ---- The running measurement

Outcome Driver::SetMeasureRunning(bool on)
{
    if (on == state.isMeasureRunning)
        return {};
    if (auto error
        = on && !record().HasRunningMeasurement() ? errorWithText(text::T2NoRunningMeasurement) : stopReason())
        return error;
    state.isMeasureRunning = on;
    state.running = {};
    m_restartsRunning = true;
    return on || record().id == model::Disto3D ? Outcome() : send(record().continuousStop);
}

Outcome Driver::ReadRunningMeasurement(bool isTaken)
{
    if (!record().HasRunningMeasurement())
        return errorWithText(text::T2NoRunningMeasurement);
    m_edmModeSent.reset(); // the running measurement may have changed the instrument's EDM mode
    Shot shot;
    Outcome error = protocol().runningStep(*this, m_restartsRunning, shot);
    if (!error && !isDefined(shot.slope))
        error = Error{Status::NoDistance};
    state.running = error ? Shot() : shot;
    m_restartsRunning = isTaken || error;
    return error;
}

} // namespace t2
