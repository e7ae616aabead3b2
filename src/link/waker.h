#pragma once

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
