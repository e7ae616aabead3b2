#include "gnss/corrections/g2internet.h"

#include "foundation/text.h"
#include "gnss/corrections/internetworker.h"
#include "gnss/drivers/g2base.h"
#include "text_gnss_corrections.h"
#include <QScopedValueRollback>
#include <limits>
#include <thread>

namespace {

constexpr int defaultWaitMs = 20000;
constexpr int quietWaitMs = 5000;

ntrip::RoverPosition roverOf(const G2Data &data)
{
    return {
        data.Position.Geodetic, data.Position.SolutionType, data.Correction.CorrectionAge, data.Correction.ReferenceId};
}

} // namespace

G2Internet::G2Internet(G2Base &owner) : m_owner(owner) { m_owner.m_internetLinks.push_back(this); }

G2Internet::~G2Internet() { std::erase(m_owner.m_internetLinks, this); }

int G2Internet::longestWaitMs(InternetKind kind) const
{
    if (QuietMode)
        return quietWaitMs;
    if (kind != InternetKind::NtripClient)
        return defaultWaitMs;
    return int(GetNtripClientAt(*FindEnabledClient(PreferredClient))->DataInterval * 1000) + defaultWaitMs;
}

G2Verdict G2Internet::ConnectAndWait(InternetKind kind)
{
    Close();
    m_isHeld = false;
    const bool hasTarget = kind == InternetKind::NtripServer ? ForwardTarget == CorrectionTarget::PassThroughPort
                                                             : ForwardTarget != CorrectionTarget::Nowhere;
    if (!hasTarget || (kind == InternetKind::NtripClient && !FindEnabledClient(PreferredClient)))
        return G2Verdict::Refused;
    const G2Setup &setup = m_owner.Setup();
    m_worker = std::make_unique<InternetWorker>(
        kind, *this, setup.Clock, setup.PortNames, roverOf(m_owner.WorkingData), [this] { m_owner.Interrupt(); });
    setState(InternetState::Connecting);

    const QScopedValueRollback awaited(m_isCallerWaiting, true);
    const bool hasAnswer
        = m_owner.WaitUntil([this] { return m_state != InternetState::Connecting; }, longestWaitMs(kind));
    if (m_owner.IsCancelled()) {
        Close();
        return G2Verdict::Cancelled;
    }
    if (hasAnswer ? m_state != InternetState::Ended : QuietMode)
        return G2Verdict::Accepted;
    if (!QuietMode)
        m_owner.ReportFailure(m_failure.isEmpty() ? CLoadStr(text::CasterSendsNothing) : m_failure);
    Close();
    return hasAnswer ? G2Verdict::Refused : G2Verdict::NoAnswer;
}

void G2Internet::Close()
{
    m_worker.reset();
    m_failure.clear();
    setState(InternetState::Idle);
}

G2Verdict G2Internet::RequestSourceTable(const QString &host, quint16 port, G2DataNTRIPSourcetable &table)
{
    table.RemoveAll();
    std::variant<G2DataNTRIPSourcetable, CasterFailure> result;
    std::atomic<bool> isDone = false;
    {
        Waker waker;
        const std::jthread download([&, clock = m_owner.Setup().Clock](const std::stop_token &stop) {
            const std::stop_callback wake(stop, [&waker] { waker.wake(); });
            CancellableWait wait(waker, [&stop] { return stop.stop_requested(); });
            result = CasterConnection(wait, clock).RequestSourceTable(host, port);
            isDone = true;
            m_owner.Interrupt();
        });
        // No timeout is needed here, because the download has its own.
        if (!m_owner.WaitUntil([&isDone] { return isDone.load(); }, std::numeric_limits<int>::max()))
            return G2Verdict::Cancelled;
    }
    if (const auto *failure = std::get_if<CasterFailure>(&result)) {
        m_owner.ReportFailure(failure->text);
        return G2Verdict::Refused;
    }
    table = std::get<G2DataNTRIPSourcetable>(std::move(result));
    return G2Verdict::Accepted;
}

void G2Internet::SetHold(bool on)
{
    attend(); // blocks received before the change are not affected by it
    m_isHeld = on;
    if (m_worker)
        m_worker->setHold(on);
}

void G2Internet::positionChanged()
{
    if (m_worker)
        m_worker->setRover(roverOf(m_owner.WorkingData));
}

void G2Internet::attend()
{
    if (!m_worker || m_isForwarding)
        return;
    const InternetWorker::Update update = m_worker->takeUpdate();
    m_failure = update.failure;
    m_activeClient = update.activeClient;
    for (const QByteArray &block : update.blocks)
        forward(block);
    for (const InternetWorker::Notice &notice : update.notices)
        m_owner.Notify(notice.title, notice.text);
    const bool hasJustEnded = update.state == InternetState::Ended && m_state != InternetState::Ended;
    if (hasJustEnded && !m_isCallerWaiting && m_state != InternetState::Connecting)
        m_owner.Notify(CLoadStr(text::CorrectionsTitle), CLoadStr(text::CorrectionsEnded).arg(m_failure));
    setState(update.state);
}

void G2Internet::forward(const QByteArray &block)
{
    if (m_isHeld || m_owner.IsBridged())
        return;
    const QScopedValueRollback forwarding(m_isForwarding, true);
    if (ForwardTarget == CorrectionTarget::ReceiverPort)
        m_owner.SendRaw(block);
    else if (ForwardTarget == CorrectionTarget::Driver)
        m_owner.ForwardCorrections(block);
    else if (ForwardTarget == CorrectionTarget::DriverService)
        m_owner.ForwardServiceCorrections(block);
}

void G2Internet::setState(InternetState state)
{
    if (std::exchange(m_state, state) == state)
        return;
    m_owner.m_state.Internet = state;
    m_owner.PublishState();
}
