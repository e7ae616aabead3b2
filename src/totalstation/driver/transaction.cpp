// One command at a time: writing its parts, waiting for their answers, and staying in step with the instrument.
#include "totalstation/driver/driver.h"

#include "foundation/text.h"
#include "link/workerthread.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/protocol.h"
#include <QDeadlineTimer>
#include <QScopedValueRollback>

namespace t2 {

namespace {

constexpr int secondMs = 1000;
constexpr int pollGraceMs = 500; // time for an unfinished poll to get its answer when a request arrives
constexpr int afterCancelMs = 1000; // time for the answers to commands that are sent after a cancel
constexpr int secondPortSliceMs = 20;
constexpr int trailingAnswerMs = 500; // a line of sixty characters at 1200 baud
constexpr int maxWaitingMessages = 100; // keeps an instrument that never stops sending from blocking a command

bool isTimeOut(const Outcome &outcome) { return outcome && outcome->status == Status::TimedOut; }

Status statusWithout(Awaited awaited)
{
    return awaited == Awaited::Angles  ? Status::NoAngles
        : awaited == Awaited::Distance ? Status::NoDistance
                                       : Status::Error;
}

} // namespace

Driver::Driver(WorkerThread &thread, DriverSetup setup, DriverListeners listeners)
    : m_thread(thread),
      m_setup(std::move(setup)),
      m_listeners(std::move(listeners)),
      m_protocol(makeProtocol(Family::None)),
      m_nextPoll(Deadline::pause(m_setup.clock, 0))
{
    for (CGPSSerial &port : m_ports) {
        port.SetCancelQuestion([this] { return isCancelled(); });
        port.SetInactivityReporting(false); // silence only counts while an answer is due
    }
    if (m_setup.isTraceWanted)
        port().Trace().setUp(m_setup.tracePath, m_setup.isTraceWanted);
}

Driver::~Driver() = default;

// ---- Reporting to the owner's thread

void Driver::progress(int text)
{
    if (text)
        progress(CLoadStr(text));
}

void Driver::progress(const QString &text)
{
    if (!m_isPolling)
        m_thread.progress(text);
}

void Driver::notify(const Notice &notice)
{
    m_thread.tell([listener = m_listeners.notice, notice] { listener(notice); });
}

void Driver::markTargetCloned()
{
    settings.target.SetLeicaStyle(true);
    m_thread.tell([listener = m_listeners.targetCloned, target = settings.target] { listener(target); });
}

void Driver::publish()
{
    if (state.lock != Lock::Locked && state.isTracking)
        state.live.reset();
    m_thread.tell([listener = m_listeners.stateChanged, now = state] { listener(now); });
    state.newSearchMode.reset();
}

// ---- Waiting

bool Driver::isCancelled() const { return !m_ignoresCancel && (m_thread.isCancelled() || (m_isPolling && m_isWanted)); }

Outcome Driver::stopReason() const
{
    if (isCancelled())
        return Error{Status::Cancelled};
    return m_ports[0].IsOpen() ? Outcome() : errorWithText(text::T2NotConnected);
}

Outcome Driver::pause(int milliseconds)
{
    const Deadline end = Deadline::pause(m_setup.clock, milliseconds);
    while (!end.hasExpired() && !stopReason())
        listen({}, end.nextWaitMs());
    return stopReason();
}

/// Waits for one message and parses it. Returns true if it completes the command part `waiting`.
bool Driver::listen(const QByteArray &waiting, int milliseconds)
{
    if (port(true).IsOpen()) {
        if (const auto message = port(true).TakeMessage(0))
            return ParseResponse(*message, waiting, true);
        milliseconds = std::min(milliseconds, secondPortSliceMs);
    }
    const auto message = port().TakeMessage(milliseconds);
    const bool completes = message && ParseResponse(*message, waiting, false);
    watch();
    return completes;
}

/// Parses the messages that arrived before a command is sent, since they cannot be its answer.
void Driver::drainMessages()
{
    port().ClearInterrupt();
    for (int count = 0; count < maxWaitingMessages; ++count) {
        const auto message = port().TakeMessage(0);
        if (!message)
            return;
        const QScopedValueRollback status(state.status);
        const QScopedValueRollback detail(state.statusDetail);
        ParseResponse(*message, {}, false);
    }
}

bool Driver::ParseResponse(const PortMessage &message, const QByteArray &waiting, bool fromSecondPort)
{
    if (message.kind == PortMessage::Lost)
        fromSecondPort ? port(true).Close() : loseConnection();
    if (message.kind != PortMessage::Data)
        return false;
    const qint64 nowMs = m_setup.clock.nowMs();
    if (!fromSecondPort) {
        m_silentSinceMs = record().status.use == Slot::Unsent ? std::optional(nowMs) : std::nullopt;
        state.isConnected = state.isOpen;
        state.isSilent = false;
    }
    const Awaited awaited = waiting.isEmpty() ? Awaited::Nothing : m_awaited;
    const Verdict verdict = protocol().ParseResponse({message.bytes, waiting, settings, nowMs, awaited}, state);
    settings.profile.Search.Mode = state.newSearchMode.value_or(settings.profile.Search.Mode);
    if (!verdict.acknowledgement.isEmpty())
        port(fromSecondPort).Write(verdict.acknowledgement);
    if (!verdict.forSecondPort.isEmpty())
        port(true).Write(verdict.forSecondPort);
    if (verdict.event == Verdict::MeasureKey)
        m_thread.tell(m_listeners.measureKeyPressed);
    else if (verdict.event != Verdict::Nothing)
        m_thread.tell(std::bind_front(m_listeners.distoRead, state.disto, verdict.event == Verdict::DistoDirection));
    return verdict.completes && !waiting.isEmpty();
}

Outcome Driver::awaitAnswer(const Command &command, const QByteArray &part, int seconds)
{
    const InstrumentClock &clock = m_setup.clock;
    const Deadline end = Deadline::timeout(clock, qint64(seconds) * secondMs);
    Deadline resend = Deadline::timeout(clock, secondMs);
    std::optional<QDeadlineTimer> grace;
    if (!m_thread.isCancelled())
        m_afterCancelDeadline.reset();
    while (!listen(part, m_afterCancelDeadline.value_or(end).nextWaitMs())) {
        if (m_ignoresCancel && !m_afterCancelDeadline && m_thread.isCancelled())
            m_afterCancelDeadline = Deadline::timeout(clock, afterCancelMs);
        // Give an interrupted poll time to finish: without its answer the next request would have to resynchronise
        // first.
        if (m_isPolling && !grace && isCancelled())
            grace.emplace(pollGraceMs);
        if (auto stop = stopReason(); stop && (!grace || grace->hasExpired()))
            return stop;
        if (end.hasExpired() || (m_afterCancelDeadline && m_afterCancelDeadline->hasExpired())) {
            state.isSilent = true;
            return Error{Status::TimedOut};
        }
        if (command.resendSeconds > 0 && command.isWritten && resend.hasExpired()) {
            port(command.toSecondPort).Write(part);
            resend = Deadline::timeout(clock, command.resendSeconds * secondMs);
            m_answerMayComeUntilMs = clock.nowMs(); // each copy of the command may be answered
        }
    }
    return {};
}

// ---- Commands

/// Sends one part of a command and waits for its answer, whose content the parser puts into the state. Fails only if no
/// answer came, not if the instrument refused.
Outcome Driver::exchangePart(const Command &command, const QByteArray &part)
{
    // An unwritten distance command waits for the result of the command before it, which may have arrived already.
    if (command.isWritten || command.awaited != Awaited::Distance)
        drainMessages();
    if (auto stop = stopReason())
        return stop;
    if (!protocol().isAnswered(part))
        return port(command.toSecondPort).Write(part) ? Outcome() : errorWithText(text::T2NotSent);
    m_awaited = command.awaited;
    const int seconds = command.timeoutSeconds > 0 ? command.timeoutSeconds : record().timeoutSeconds;
    const qint64 sentMs = m_setup.clock.nowMs();
    m_silentSinceMs = m_silentSinceMs.value_or(sentMs);
    const bool isOnItsWay = !command.isWritten || port(command.toSecondPort).Write(part);
    Outcome error = isOnItsWay ? Outcome() : errorWithText(text::T2NotSent);
    error = error || m_skipsAnswers ? error : awaitAnswer(command, part, seconds);
    if ((error || m_skipsAnswers) && command.isWritten) {
        const qint64 busyMs = qint64(std::max(seconds, protocol().maxAnswerSeconds(part))) * secondMs;
        m_answerMayComeUntilMs = std::max(m_answerMayComeUntilMs.value_or(0), sentMs + busyMs);
    }
    return error;
}

/// Waits until no answer to an earlier command is outstanding, because it could be taken for the next point's
/// measurement. Instruments answer in order, so the answer to a new, harmless request comes after all others.
Outcome Driver::resynchronise()
{
    if (!m_answerMayComeUntilMs)
        return {};
    const qint64 untilMs = *m_answerMayComeUntilMs;
    const int busySeconds = int(std::max<qint64>(0, untilMs - m_setup.clock.nowMs()) / secondMs);
    const Command request{protocol().syncRequest(record()), busySeconds + record().timeoutSeconds};
    Outcome error = request.text.isEmpty() ? Outcome() : exchangePart(request, request.text);
    error = error || protocol().answersHaveIds() ? error : pause(trailingAnswerMs);
    m_answerMayComeUntilMs = error ? std::optional(untilMs) : std::nullopt;
    return error;
}

Outcome Driver::exchangeLeniently(const Command &command, const QByteArrayList &parts)
{
    bool isAnswered = false;
    for (const QByteArray &part : parts) {
        const Outcome error = exchangePart(command, part);
        if (error && !isTimeOut(error))
            return error;
        isAnswered |= !error;
    }
    return isAnswered ? Outcome() : Error{Status::TimedOut};
}

Outcome Driver::ExchangeCommand(const Command &command)
{
    const bool needsOwnAnswer = command.manner == Command::Strict && !command.toSecondPort && !m_skipsAnswers;
    if (auto error = needsOwnAnswer ? resynchronise() : Outcome())
        return error;
    state.status = command.awaited == Awaited::Nothing ? std::optional(Status::Good) : std::nullopt;
    state.statusDetail = 0;
    const QByteArrayList parts = splitCommand(command.text, command.separator.value_or(record().separator));
    if (command.manner != Command::Strict)
        return exchangeLeniently(command, parts);
    Outcome failure;
    for (const QByteArray &part : parts) {
        const PartRole role = protocol().roleOf(part, state);
        if (failure && role != PartRole::Closing)
            continue;
        const QScopedValueRollback closing(m_ignoresCancel, m_ignoresCancel || role == PartRole::Closing);
        const std::pair before(state.status, state.statusDetail);
        Outcome error = exchangePart(command, part);
        // Some instruments report an error and then keep trying. Their error says more than the time-out.
        const bool hasNewReason = isTimeOut(error) && state.status != before.first;
        if ((!error || hasNewReason) && state.status.value_or(Status::Good) != Status::Good)
            error = Error{*state.status, state.statusDetail};
        if (role != PartRole::Counts)
            std::tie(state.status, state.statusDetail) = before;
        if (!failure && role != PartRole::Optional)
            failure = error;
    }
    return failure || state.status ? failure : Error{statusWithout(command.awaited)};
}

Outcome Driver::SendCommand(const Command &command)
{
    const QScopedValueRollback urgent(m_ignoresCancel, m_ignoresCancel || command.manner == Command::Urgent);
    if (auto stop = stopReason())
        return stop;
    progress(command.progressText);
    Outcome outcome = ExchangeCommand(command);
    // After a cancel, a command is sent only once.
    const auto isRepeated = [&] { return command.resendSeconds == 0 && isTimeOut(outcome) && !m_thread.isCancelled(); };
    for (int attempt = 2; attempt <= record().retries && isRepeated(); ++attempt)
        outcome = ExchangeCommand(command);
    return outcome;
}

Outcome Driver::send(const Slot &slot, int progressText, Command::Manner manner)
{
    return slot.isSent() ? SendCommand({slot.text, slot.timeoutSeconds, progressText, manner}) : Outcome();
}

} // namespace t2
