#pragma once

#include "link/waker.h"
#include <functional>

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
