#include "gnss/corrections/internetworker.h"

#include "foundation/text.h"
#include "text_gnss_corrections.h"

namespace {

constexpr int retryPauseMs = 3000;
constexpr int longestSilenceMs = 15000;
constexpr int loginPauseMs = 1000;
constexpr int afterFirstGgaMs = 2000;
constexpr int baseQuietTimeMs = 200;
constexpr int longestBaseSilenceMs = 20000;
constexpr qsizetype maxWaitingBlocks = 1000; // if the driver is busy for longer, the oldest blocks are dropped

} // namespace

InternetWorker::InternetWorker(InternetKind kind, G2InternetSettings settings, InstrumentClock clock,
    CGPSSerial::PortNames portNames, ntrip::RoverPosition rover, std::function<void()> announce)
    : m_settings(std::move(settings)),
      m_clock(std::move(clock)),
      m_announce(std::move(announce)),
      m_rover(std::move(rover))
{
    m_passThroughPort.SetPortNames(std::move(portNames));
    m_thread.reset(QThread::create([this, kind] { WorkerThread(kind); }));
    m_thread->start();
}

InternetWorker::~InternetWorker()
{
    m_isStopping = true;
    m_waker.wake();
    m_passThroughPort.Interrupt();
    m_thread->wait();
    // ThreadSanitizer does not recognise wait() as synchronisation, but it does recognise the mutex.
    const std::lock_guard lock(m_mutex);
}

InternetWorker::Update InternetWorker::takeUpdate()
{
    const std::lock_guard lock(m_mutex);
    return {m_update.state, m_update.failure, m_update.activeClient, std::exchange(m_update.blocks, {}),
        std::exchange(m_update.notices, {})};
}

void InternetWorker::setRover(ntrip::RoverPosition rover)
{
    const std::lock_guard lock(m_mutex);
    m_rover = std::move(rover);
}

void InternetWorker::WorkerThread(InternetKind kind)
{
    if (m_settings.ForwardTarget != CorrectionTarget::PassThroughPort || openPassThrough(kind)) {
        if (kind == InternetKind::NtripClient)
            RunNtripClient();
        else if (kind == InternetKind::NetworkClient)
            RunNetworkClient();
        else
            RunNtripServer();
    }
    m_connection.CloseSocket();
    m_passThroughPort.Close();
    report(InternetState::Ended);
}

bool InternetWorker::openPassThrough(InternetKind kind)
{
    m_passThroughPort.SetInactivityReporting(false);
    m_passThroughPort.SetFramingMode(FRAMING_CHUNK, kind == InternetKind::NtripServer ? baseQuietTimeMs : 0);
    const auto failure = m_passThroughPort.OpenSerial(m_settings.PassThroughSettings);
    if (failure)
        reportFailure(CLoadStr(text::DataPortNotOpened).arg(failure->text));
    return !failure;
}

// ---- NTRIP client

void InternetWorker::RunNtripClient()
{
    while (!m_isStopping) {
        std::optional<CasterFailure> failure = connectAnyClient();
        if (!failure) {
            const G2InternetNTRIPClient &client = *m_settings.GetNtripClientAt(*m_activeClient);
            receiveStream(client.SendGga, int(client.DataInterval * 1000) + longestSilenceMs);
            if (!m_hasCarriedData)
                return reportFailure(CLoadStr(text::CasterSendsNothing));
            pause(loginPauseMs); // avoids flooding a caster that accepts each connection and closes it at once
        } else if (!isWorthRetrying(*failure)) {
            const G2InternetNTRIPClient &preferred = *m_settings.GetNtripClientAt(m_settings.PreferredClient);
            if (m_settings.QuietMode && !m_hasCarriedData)
                notify(text::CorrectionsTitle,
                    CLoadStr(text::CasterNoneReached).arg(preferred.Mountpoint, preferred.Host));
            return;
        }
    }
}

/// Tries the client in use first, then the others in turn. Returns the first failure that a retry may mend; a lasting
/// one only if all are.
std::optional<CasterFailure> InternetWorker::connectAnyClient()
{
    std::vector<int> order;
    const int preferred = m_settings.PreferredClient;
    for (auto index = m_settings.FindEnabledClient(preferred); index;
         index = m_settings.FindNextEnabledClient(preferred, *index))
        order.push_back(*index);
    if (m_activeClient)
        std::rotate(order.begin(), std::find(order.begin(), order.end(), *m_activeClient), order.end());

    std::optional<CasterFailure> mildest;
    for (const int index : order) {
        const auto failure = ConnectNtripClient(*m_settings.GetNtripClientAt(index));
        if (!failure) {
            reportFailover(index);
            return std::nullopt;
        }
        if (!mildest || mildest->kind == CasterFailure::Lasting)
            mildest = failure;
    }
    return mildest;
}

std::optional<CasterFailure> InternetWorker::ConnectNtripClient(const G2InternetNTRIPClient &client)
{
    std::optional<CasterFailure> failure = CasterFailure{{}, CasterFailure::Lasting};
    for (int attempt = 1; attempt <= client.Attempts && (attempt == 1 || pause(retryPauseMs)); ++attempt) {
        failure = m_connection.SendNtripRequest(client);
        if (!failure)
            break;
        reportFailure(failure->text);
        // Until data have arrived for the first time, the surveyor is waiting, and should learn of a wrong address at
        // once.
        if (failure->kind == CasterFailure::Lasting
            || (failure->kind == CasterFailure::Unreachable && !m_hasCarriedData))
            break;
    }
    return failure;
}

void InternetWorker::reportFailover(int connected)
{
    const G2InternetNTRIPClient &now = *m_settings.GetNtripClientAt(connected);
    const G2InternetNTRIPClient &preferred = *m_settings.GetNtripClientAt(m_settings.PreferredClient);
    const std::optional<int> before = std::exchange(m_activeClient, connected);
    {
        const std::lock_guard lock(m_mutex);
        m_update.activeClient = connected;
    }
    if (connected == m_settings.PreferredClient || connected == before)
        return;
    if (before)
        notify(text::CasterChangedTitle, CLoadStr(text::CasterChanged).arg(now.Mountpoint, now.Host));
    else
        notify(text::CorrectionsTitle,
            CLoadStr(text::CasterOtherUsed).arg(preferred.Mountpoint, preferred.Host, now.Mountpoint, now.Host));
}

// ---- Network client

void InternetWorker::RunNetworkClient()
{
    while (!m_isStopping) {
        if (const auto failure = logIn()) {
            if (!isWorthRetrying(*failure))
                return;
            continue;
        }
        if (!m_hasCarriedData)
            report(InternetState::Working); // such a server sends no reply to wait for
        receiveStream(m_settings.NetworkClient.SendGga, longestSilenceMs);
        if (!m_hasCarriedData)
            return reportFailure(CLoadStr(text::CasterSendsNothing));
        pause(retryPauseMs);
    }
}

std::optional<CasterFailure> InternetWorker::logIn()
{
    const G2InternetNetworkClient &server = m_settings.NetworkClient;
    const std::optional<MarkedBytes> login = ntrip::BuildUidSentence(server.User, server.Password);
    if (!login)
        return CasterFailure{CLoadStr(text::CasterTextNotAllowed), CasterFailure::Lasting};
    if (const auto failure = m_connection.ConnectSocket(server.Host, server.Port))
        return failure;
    const bool needsLogin = !server.User.isEmpty() || !server.Password.isEmpty();
    if (needsLogin && m_connection.send(login->bytes) && pause(loginPauseMs))
        m_connection.send(login->bytes);
    if (server.SendGga && sendGga())
        pause(afterFirstGgaMs);
    if (!m_connection.IsSocketOpen())
        return CasterFailure{CLoadStr(text::CasterSilent)};
    return std::nullopt;
}

// ---- The stream of both clients

/// Forwards received data until the connection is closed or nothing has arrived for `silenceMs`.
void InternetWorker::receiveStream(bool sendsGga, int silenceMs)
{
    Deadline silence = Deadline::timeout(m_clock, silenceMs);
    Deadline nextGga = Deadline::timeout(m_clock, 0);
    do {
        if (sendsGga && nextGga.hasExpired()) {
            sendGga();
            nextGga = Deadline::timeout(m_clock, m_settings.GgaPeriod);
        }
        const int waitMs = sendsGga ? std::min(silence.nextWaitMs(), nextGga.nextWaitMs()) : silence.nextWaitMs();
        if (const QByteArray block = m_connection.receive(waitMs); !block.isEmpty()) {
            silence = Deadline::timeout(m_clock, silenceMs);
            forward(block);
        }
    } while (m_connection.IsSocketOpen() && !silence.hasExpired() && !m_isStopping);
    m_connection.CloseSocket();
    if (m_hasCarriedData)
        report(InternetState::Reconnecting);
}

/// Returns whether there was a position and it was sent.
bool InternetWorker::sendGga()
{
    std::unique_lock lock(m_mutex);
    const ntrip::RoverPosition rover = m_rover;
    lock.unlock();
    return rover.solutionType > SOLUTION_NONE
        && m_connection.send(ntrip::BuildGgaSentence(rover, QDateTime::currentDateTimeUtc().time()));
}

void InternetWorker::forward(const QByteArray &block)
{
    m_hasCarriedData = true;
    m_isOutageReported = false;
    report(InternetState::Working);
    if (m_isHeld)
        return;
    if (m_settings.ForwardTarget == CorrectionTarget::PassThroughPort) {
        m_passThroughPort.Write(block);
        // Discards what the receiver sends on this port
        for (auto message = m_passThroughPort.TakeMessage(0); message && !m_isStopping;
             message = m_passThroughPort.TakeMessage(0)) {
            if (message->kind != PortMessage::Lost)
                continue;
            reportFailure(CLoadStr(text::DataPortLost));
            m_isStopping = true;
        }
        return;
    }
    {
        const std::lock_guard lock(m_mutex);
        m_update.blocks.push_back(block);
        if (m_update.blocks.size() > maxWaitingBlocks)
            m_update.blocks.pop_front();
    }
    m_announce();
}

// ---- NTRIP server

void InternetWorker::RunNtripServer()
{
    if (const auto failure = m_connection.SendServerRequest(m_settings.NtripServer))
        return reportFailure(failure->text);
    report(InternetState::Working);
    int attemptsLeft = m_settings.NtripServer.Attempts;
    Deadline nextTry = Deadline::pause(m_clock, 0);
    Deadline silence = Deadline::timeout(m_clock, longestBaseSilenceMs);
    while (!m_isStopping) {
        const std::optional<PortMessage> chunk = m_passThroughPort.TakeMessage(silence.nextWaitMs());
        if (chunk && chunk->kind == PortMessage::Lost)
            return reportFailure(CLoadStr(text::DataPortLost));
        if (!chunk && !silence.hasExpired())
            continue;
        silence = Deadline::timeout(m_clock, longestBaseSilenceMs);
        if (!chunk) {
            notify(text::BaseSilentTitle, CLoadStr(text::BaseSilent));
            continue;
        }
        m_connection.receive(0); // detects that the caster has closed the connection
        if (!m_connection.IsSocketOpen() && !reconnectServer(attemptsLeft, nextTry))
            return;
        const bool isSent = m_connection.send(chunk->bytes);
        m_hasCarriedData |= isSent;
        m_isOutageReported &= !isSent;
        report(isSent ? InternetState::Working : InternetState::Reconnecting);
    }
}

/// Reconnects to the caster if the next attempt is due. Returns false if the server must end. Corrections that arrive
/// without a connection are lost.
bool InternetWorker::reconnectServer(int &attemptsLeft, Deadline &nextTry)
{
    if (!nextTry.hasExpired())
        return true;
    report(InternetState::Reconnecting);
    const auto failure = m_connection.SendServerRequest(m_settings.NtripServer);
    if (!failure)
        return true;
    reportFailure(failure->text);
    nextTry = Deadline::pause(m_clock, retryPauseMs);
    if (failure->kind != CasterFailure::Lasting && attemptsLeft > 0) {
        --attemptsLeft;
        return true;
    }
    return isWorthRetrying(*failure);
}

// ---- Shared by all kinds of connection

/// Records the failure, and pauses if a retry makes sense: only after the connection has carried data, and not after a
/// lasting failure. Tells the surveyor once for each outage. Returns whether to retry.
bool InternetWorker::isWorthRetrying(const CasterFailure &failure)
{
    reportFailure(failure.text);
    if (!m_hasCarriedData || failure.kind == CasterFailure::Lasting || m_isStopping)
        return false;
    if (!std::exchange(m_isOutageReported, true))
        notify(text::CorrectionsTitle, CLoadStr(text::CasterLost));
    return pause(retryPauseMs);
}

bool InternetWorker::pause(int milliseconds)
{
    for (const Deadline end = Deadline::pause(m_clock, milliseconds); !end.hasExpired();) {
        if (!m_wait.pause(end.nextWaitMs()))
            return false;
    }
    return !m_isStopping;
}

void InternetWorker::report(InternetState state)
{
    if (std::exchange(m_state, state) == state)
        return;
    const std::lock_guard lock(m_mutex);
    m_update.state = state;
    m_announce();
}

void InternetWorker::reportFailure(const QString &text)
{
    const std::lock_guard lock(m_mutex);
    m_update.failure = text;
}

void InternetWorker::notify(int title, const QString &text)
{
    const std::lock_guard lock(m_mutex);
    m_update.notices.push_back({CLoadStr(title), text});
    m_announce();
}
