#include "link/workerthread.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThread>
#include <algorithm>

namespace {

constexpr int maxShutdownMs = 3000;

} // namespace

WorkerThread::WorkerThread() = default;

WorkerThread::~WorkerThread() = default;

void WorkerThread::start(Loop loop)
{
    m_loop = std::move(loop);
    m_thread.reset(QThread::create([this] { work(); }));
    m_thread->start();
}

void WorkerThread::join()
{
    if (!m_thread)
        return;
    {
        const std::lock_guard lock(m_mutex);
        m_isStopping = true;
        m_loop.interrupt();
    }
    m_thread->wait();
    // The thread sanitizer does not understand wait(), but it can follow the mutex.
    const std::lock_guard lock(m_mutex);
}

int WorkerThread::enqueue(Job job)
{
    const std::lock_guard lock(m_mutex);
    m_waiting.push_back({++m_lastNumber, std::move(job)});
    if (m_thread)
        m_loop.interrupt();
    return m_lastNumber;
}

void WorkerThread::cancel(int number)
{
    const std::lock_guard lock(m_mutex);
    dropWaiting([number](const Request &request) { return request.number == number; });
    if (m_running && number == m_running) {
        m_isCancelled = true;
        m_loop.interrupt();
    }
}

void WorkerThread::cancelAll()
{
    const std::lock_guard lock(m_mutex);
    dropWaiting([](const Request &) { return true; });
    if (m_running) {
        m_isCancelled = true;
        m_loop.interrupt();
    }
}

/// Ends waiting requests at once, because the running one may take until its time-out. Call it with the mutex held.
void WorkerThread::dropWaiting(const std::function<bool(const Request &)> &isDropped)
{
    std::erase_if(m_waiting, [&](const Request &request) {
        if (!isDropped(request))
            return false;
        m_callbacks.push_back(request.job(request.number, true));
        announce();
        return true;
    });
}

void WorkerThread::setProgressListener(std::function<void(int, const QString &)> listener)
{
    m_progressListener = std::move(listener);
}

// ---- The driver's thread

void WorkerThread::work()
{
    while (!isStopping()) {
        if (const std::optional<Request> request = takeRequest())
            run(*request);
        else
            m_loop.idle();
    }
    std::unique_lock lock(m_mutex);
    m_shutdownDeadline.emplace(maxShutdownMs);
    lock.unlock();
    m_loop.shutDown();
    m_loop.destroyDriver(); // the port must be closed on this thread
    lock.lock();
}

bool WorkerThread::isStopping() const
{
    const std::lock_guard lock(m_mutex);
    return m_isStopping;
}

std::optional<WorkerThread::Request> WorkerThread::takeRequest()
{
    const std::lock_guard lock(m_mutex);
    if (m_waiting.empty())
        return std::nullopt;
    Request request = std::move(m_waiting.front());
    m_waiting.pop_front();
    m_running = request.number;
    return request;
}

void WorkerThread::run(const Request &request)
{
    Callback result = request.job(request.number, false);
    const std::lock_guard lock(m_mutex);
    m_running = 0;
    m_isCancelled = false;
    m_callbacks.push_back(std::move(result));
    announce();
}

bool WorkerThread::isCancelled() const
{
    const std::lock_guard lock(m_mutex);
    return m_shutdownDeadline ? m_shutdownDeadline->hasExpired() : m_isCancelled || m_isStopping;
}

void WorkerThread::progress(const QString &text)
{
    tell([this, request = m_running, text] {
        if (const auto listener = m_progressListener)
            listener(request, text);
    });
}

void WorkerThread::tell(Callback callback)
{
    const std::lock_guard lock(m_mutex);
    m_callbacks.push_back(std::move(callback));
    announce();
}

void WorkerThread::announce() // call it with the mutex held
{
    if (!m_isStopping && !std::exchange(m_isAnnounced, true))
        QCoreApplication::postEvent(&m_mailbox, new QEvent(QEvent::User));
}

// ---- The owner's thread

void WorkerThread::deliver()
{
    std::unique_lock lock(m_mutex);
    m_isAnnounced = false;
    size_t unread = m_callbacks.size();
    lock.unlock();
    // A callback may disconnect the instrument and thereby delete this object.
    const QPointer<QObject> alive(&m_mailbox);
    for (; unread > 0 && alive; --unread)
        if (const Callback callback = takeCallback())
            callback();
}

WorkerThread::Callback WorkerThread::takeCallback()
{
    const std::lock_guard lock(m_mutex);
    if (m_callbacks.empty())
        return nullptr;
    Callback callback = std::move(m_callbacks.front());
    m_callbacks.pop_front();
    // Announces the remaining callbacks before this one runs. It may open a dialog, whose event loop must then run the
    // others in order.
    if (!m_callbacks.empty())
        announce();
    return callback;
}
