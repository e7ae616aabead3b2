#pragma once

#include <functional>

/// Ends a wait in another thread at once. Several calls of wake() before a wait end only this one wait.
class Waker {
public:
    Waker();
    ~Waker();
    Waker(const Waker &) = delete;
    Waker &operator=(const Waker &) = delete;

    void wake();
    void clear();

    enum Ended { Ready, Woken, TimeUp };
    /// Waits until the descriptor can be read (with `toWrite`: written) or has failed, until wake() is called, or until
    /// the time is up. A `timeoutMs` of -1 sets no limit. With a descriptor of -1 there is nothing to read or write.
    Ended waitFor(int descriptor, int timeoutMs, bool toWrite = false);

private:
    int m_event;
};

/// For waits on a thread that is woken for many reasons, only one of which is that it should give up.
class CancellableWait {
public:
    using Question = std::function<bool()>;

    /// `isCancelled` is asked after each wake. Without it, every wake cancels the wait.
    explicit CancellableWait(Waker &waker, Question isCancelled = {})
        : m_waker(waker),
          m_isCancelled(std::move(isCancelled))
    {
    }

    /// Like Waker::waitFor(), but Woken means that the wait was cancelled.
    Waker::Ended waitFor(int descriptor, int timeoutMs, bool toWrite = false);
    /// Waits for a time in milliseconds. Returns false if the wait was cancelled.
    bool pause(int milliseconds) { return waitFor(-1, milliseconds) != Waker::Woken; }
    bool isCancelled() const { return m_hasGivenUp || (m_isCancelled && m_isCancelled()); }
    Waker &waker() { return m_waker; }

private:
    Waker &m_waker;
    Question m_isCancelled;
    bool m_hasGivenUp = false;
};
