#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class QThread;

/// The part of InstrumentThread that does not depend on the driver's type: the queue of requests, and the callbacks
/// that run on the owner's thread. The owner's thread is the one that created this object.
class WorkerThread {
public:
    // Runs on the owner's thread, in the order of the tell() calls; never after the destructor.
    using Callback = std::function<void()>;

    /// Cancels a request. If it is running, isCancelled() tells it to stop. If it is waiting, it ends at once, before
    /// those in front of it. Call it on the owner's thread.
    void cancel(int request);
    void cancelAll();
    /// Sets a function that receives the texts of progress(), with the number of their request.
    void setProgressListener(std::function<void(int request, const QString &text)> listener);

    /// Returns whether the running request was cancelled or the thread is to end. Every wait of a driver must check
    /// this.
    bool isCancelled() const;
    /// Passes a text about the running request to the progress listener. Call it on the driver's thread.
    void progress(const QString &text);
    /// Runs `callback` on the owner's thread.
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

    /// Receives the events that announce callbacks. The events are empty, because the thread sanitizer cannot follow a
    /// function through Qt's queue.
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

    mutable std::mutex m_mutex; // protects everything below
    std::deque<Request> m_waiting;
    int m_lastNumber = 0;
    int m_running = 0;
    bool m_isCancelled = false;
    bool m_isStopping = false;
    std::optional<QDeadlineTimer> m_shutdownDeadline;
    std::deque<Callback> m_callbacks;
    bool m_isAnnounced = false;
};
