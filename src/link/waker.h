#pragma once

#include <functional>

/// Ends a wait in another thread at once. Several wake calls before one wait count as one.
class Waker {
public:
    Waker();
    ~Waker();
    Waker(const Waker &) = delete;
    Waker &operator=(const Waker &) = delete;

    void wake();
    void clear();

    enum Ended { Ready, Woken, TimeUp };
    /// Waits until the descriptor can be read (or, when asked, written), has failed, or the wait is ended otherwise.
    /// A descriptor of -1 only waits. The time is in milliseconds, -1 has no end.
    Ended waitFor(int descriptor, int timeoutMs, bool toWrite = false);

private:
    int m_event;
};

/// Waits of a thread that is woken for many reasons, of which only one is that it should give up.
class CancellableWait {
public:
    using Question = std::function<bool()>;

    /// Without a question, every wake gives up.
    explicit CancellableWait(Waker &waker, Question isCancelled = {})
        : m_waker(waker),
          m_isCancelled(std::move(isCancelled))
    {
    }

    /// As Waker::waitFor, but Woken means cancelled.
    Waker::Ended waitFor(int descriptor, int timeoutMs, bool toWrite = false);
    /// Returns false when cancelled.
    bool pause(int milliseconds) { return waitFor(-1, milliseconds) != Waker::Woken; }
    bool isCancelled() const { return m_hasGivenUp || (m_isCancelled && m_isCancelled()); }
    Waker &waker() { return m_waker; }

private:
    Waker &m_waker;
    Question m_isCancelled;
    bool m_hasGivenUp = false;
};
