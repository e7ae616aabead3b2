#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class QThread;

/// The part of InstrumentThread that does not depend on the driver's type: the queue of requests, and the mailbox
/// that carries news back to the thread that made this object, here called the owner's.
class WorkerThread {
public:
    using Callback = std::function<void()>; // runs on the owner's thread, in the order told; never after the destructor

    // On the owner's thread
    /// A running request sees isCancelled(); one that waits ends at once, before those in front of it.
    void cancel(int request);
    void cancelAll();
    /// Hears the texts of progress(), with the number of their request.
    void setProgressListener(std::function<void(int request, const QString &text)> listener);

    // On the driver's thread
    /// The running request was cancelled, or the thread is to end. Every wait of a driver asks this.
    bool isCancelled() const;
    void progress(const QString &text);
    void tell(Callback callback);

protected:
    struct Loop {
        std::function<void()> idle;
        std::function<void()> interrupt;
        std::function<void()> shutDown;
        std::function<void()> destroyDriver;
    };
    using Job = std::function<Callback(int request, bool isCancelled)>;

    WorkerThread();
    ~WorkerThread();
    void start(Loop loop);
    void join();
    int enqueue(Job job);

private:
    struct Request {
        int number = 0;
        Job job;
    };

    /// Gets an empty event, since the thread sanitizer cannot follow a function through Qt's queue.
    struct Mailbox : QObject {
        explicit Mailbox(WorkerThread &thread) : owner(thread) { }
        void customEvent(QEvent *) override { owner.deliver(); }
        WorkerThread &owner;
    };

    void work();
    bool isStopping() const;
    std::optional<Request> takeRequest();
    void run(const Request &request);
    void dropWaiting(const std::function<bool(const Request &)> &isDropped);
    void announce();
    void deliver();
    Callback takeCallback();

    Loop m_loop;
    std::unique_ptr<QThread> m_thread;
    std::function<void(int, const QString &)> m_progressListener;
    Mailbox m_mailbox{*this};

    mutable std::mutex m_mutex; // for all below
    std::deque<Request> m_waiting;
    int m_lastNumber = 0;
    int m_running = 0;
    bool m_isCancelled = false;
    bool m_isStopping = false;
    std::optional<QDeadlineTimer> m_shutdownDeadline;
    std::deque<Callback> m_callbacks;
    bool m_isAnnounced = false;
};
