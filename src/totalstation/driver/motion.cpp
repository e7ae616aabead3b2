// Turning, the circle, search and lock, and the lights.
#include "totalstation/driver/driver.h"

#include "foundation/geometry/angles.h"
#include "text_totalstation.h"
#include "totalstation/protocols/protocol.h"
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int maxSpeed = 5;
constexpr int stopAttempts = 3;
constexpr int searchResendSeconds = 2;

bool isCancel(const Outcome &outcome) { return outcome && outcome->status == Status::Cancelled; }

/// Returns whether the laser pointer and the guide light share one lamp.
bool hasOneLamp(const ModelRecord &record) { return record.family == Family::Srx; }

} // namespace

// ---- Turning

Outcome Driver::TurnToAngles(double horizontal, double zenith, bool isPrecise)
{
    if (!record().IsMotorised())
        return errorWithText(text::T2NotAvailable);
    if (!isDefined(horizontal) || !isDefined(zenith))
        return errorWithText(text::T2AngleMissing);
    return during(text::T2NotTurned, protocol().turn(*this, normang(horizontal), normang(zenith), isPrecise));
}

Outcome Driver::TurnByAngles(double horizontal, double zenith, bool isPrecise)
{
    Shot now;
    if (auto error = measureRaw(MeasureKind::AnglesOnly, now))
        return during(text::T2NotTurned, error);
    return TurnToAngles(now.horizontal + horizontal, now.zenith + zenith, isPrecise);
}

Outcome Driver::sendTurn(const QByteArray &text)
{
    return SendCommand({.text = text,
        .timeoutSeconds = record().turn.timeoutSeconds,
        .progressText = text::T2Turning,
        .resendSeconds = record().turn.isResent ? searchResendSeconds : 0});
}

Outcome Driver::SetHorizontalAngle(double angle)
{
    if (!record().CanSetHorizontalAngle())
        return errorWithText(text::T2NotAvailable);
    if (!isDefined(angle))
        return errorWithText(text::T2AngleMissing);
    progress(text::T2SettingCircle);
    const Outcome error = protocol().setCircle(*this, normang(angle));
    state.live = state.displayed = std::nullopt; // measured before the circle was set
    state.tracking = {};
    return during(text::T2CircleNotSet, error);
}

Outcome Driver::readFace()
{
    Shot now;
    const Outcome error = MeasureAngles(now);
    m_isOnFaceTwo = (error ? state.tracking : now).zenith > 180;
    return stopReason();
}

Outcome Driver::Joystick(Direction direction, int speed)
{
    if (!record().HasJoystick())
        return errorWithText(text::T2NotAvailable);
    speed = direction == Direction::None ? 0 : std::clamp(speed, 0, maxSpeed);
    // Instruments count vertical movements along the circle, which runs the other way in face 2. The face is not read
    // again while the telescope moves: it may have passed the zenith and must keep its direction.
    const bool isVertical = direction == Direction::Up || direction == Direction::Down;
    if (auto error = isVertical && speed > 0 && !state.isSteered ? readFace() : Outcome())
        return during(text::T2NotTurned, error);
    if (isVertical && m_isOnFaceTwo)
        direction = direction == Direction::Up ? Direction::Down : Direction::Up;
    // While an answer is outstanding, the instrument may still react to commands. So first send the stop without
    // waiting.
    if (speed == 0 && m_answerMayComeUntilMs) {
        const QScopedValueRollback atOnce(m_skipsAnswers, true);
        std::ignore = protocol().joystick(*this, direction, speed);
    }
    Outcome error = protocol().joystick(*this, direction, speed);
    for (int attempt = 2; attempt <= stopAttempts && speed == 0 && error && !stopReason(); ++attempt)
        error = protocol().joystick(*this, direction, speed);
    state.isSteered = port().IsOpen() && (speed > 0 || (error && state.isSteered));
    return during(speed > 0 ? text::T2NotTurned : text::T2NotStopped, error);
}

// ---- Search and lock

Outcome Driver::SearchPrism(SearchKind kind)
{
    if (record().IsTapeEDMMode(settings.edmMode))
        return {};
    if (!record().CanSearch())
        return errorWithText(text::T2NotAvailable);
    Outcome error = withoutTracking([&] { return search(kind); });
    if (error)
        error->operation = Status::NotFound;
    return error;
}

Outcome Driver::search(SearchKind kind)
{
    if (kind == SearchKind::LockFirst) {
        const bool wasLocked = state.lock == Lock::Locked;
        if (auto error = wasLocked ? Outcome() : protocol().tryToLock(*this); isCancel(error))
            return error;
        // A power search may also be meant to leave the prism that is locked.
        if (state.lock == Lock::Locked && !(wasLocked && IsPowerSearchMode(settings.profile.Search.Mode)))
            return {};
    }
    if (!record().SupportsSearchMode(settings.profile.Search.Mode))
        return errorWithText(text::T2SearchModeMissing, Question::ChangeSearchSettings);
    SearchPlan plan;
    Outcome error = protocol().planSearch(*this, kind, plan);
    if (!error && !plan.isLockedAlready) {
        error = runSearch(plan);
        error = error ? error : protocol().afterPrismFound(*this);
    }
    return error ? error : PollStatus();
}

Outcome Driver::runSearch(const SearchPlan &plan)
{
    state.isSearching = true;
    state.lock = Lock::None;
    publish();
    Outcome error = plan.prepare.isEmpty() ? Outcome() : SendCommand({plan.prepare, 0, text::T2PreparingSearch});
    if (!error) {
        error = SendCommand({.text = plan.search,
            .timeoutSeconds = record().search.timeoutSeconds,
            .progressText = text::T2Searching,
            .resendSeconds = record().search.isResent ? searchResendSeconds : 0});
    }
    state.isSearching = false;
    if (!error)
        return {};
    if (EndSearch() && !isCancel(error))
        std::ignore = EndSearch();
    if (!isCancel(error))
        protocol().afterSearchFailed(*this);
    return error;
}

Outcome Driver::EndSearch()
{
    const auto end = [this](const Slot &slot, bool second) {
        const Command command{.text = slot.text, .manner = Command::Urgent, .toSecondPort = second};
        return slot.isSent() && port(second).IsOpen() ? SendCommand(command) : Outcome();
    };
    std::ignore = end(record().secondPortSearchEnd, true);
    const Outcome error = end(record().searchEnd, false);
    if (!error && record().searchEnd.isSent() && m_answerMayComeUntilMs)
        m_answerMayComeUntilMs = m_setup.clock.nowMs(); // the search no longer delays answers
    return error;
}

Outcome Driver::SetLockMode(bool on)
{
    state.isLockWanted = on;
    if (on) {
        Outcome error = SetATR(false);
        if (error || (error = send(record().lockOn, text::T2Locking)))
            return during(text::T2LockFailed, error);
        return PollStatus();
    }
    const Outcome error = send(record().lockOff, text::T2Unlocking);
    if (!error && record().lockOff.isSent())
        state.lock = Lock::None;
    return error;
}

Outcome Driver::SetATR(bool on)
{
    if (on && !record().HasATR())
        return errorWithText(text::T2NotAvailable);
    Outcome error = on ? SetLockMode(false) : Outcome();
    error = error ? error : on ? send(record().atrOn, text::T2AtrOn) : send(record().atrOff, text::T2AtrOff);
    state.isAtrOn = error ? state.isAtrOn : on;
    return error;
}

Outcome Driver::FineAdjust() { return record().fineAdjust.isSent() ? protocol().fineAdjust(*this) : Outcome(); }

// ---- Lights

Outcome Driver::SetLaserPointer(bool on)
{
    if (!record().laserOn.exists() || !record().laserOff.exists())
        return errorWithText(text::T2NotAvailable);
    if (auto error = on ? send(record().laserOn, text::T2LaserOn) : send(record().laserOff, text::T2LaserOff))
        return error;
    state.isLaserOn = on;
    state.isGuideLightOn &= !hasOneLamp(record());
    return {};
}

Outcome Driver::SetGuideLight(bool on)
{
    const int texts[] = {text::T2GuideLightOff, text::T2GuideLight1, text::T2GuideLight2, text::T2GuideLight3};
    const int level = on ? std::clamp(settings.profile.EGLLevel, 1, 3) : 0;
    if (!record().guideLightOff.exists() || !record().guideLight(level).exists())
        return errorWithText(text::T2NotAvailable);
    if (auto error = send(record().guideLight(level), texts[level]))
        return error;
    state.isGuideLightOn = on;
    state.isLaserOn &= !hasOneLamp(record());
    return {};
}

} // namespace t2
