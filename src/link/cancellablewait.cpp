#include "link/cancellablewait.h"

#include <QDeadlineTimer>

Waker::Ended CancellableWait::waitFor(int descriptor, int timeoutMs, bool toWrite)
{
    const QDeadlineTimer deadline(timeoutMs);
    while (!isCancelled()) {
        const Waker::Ended ended = m_waker.waitFor(descriptor, int(deadline.remainingTime()), toWrite);
        if (ended != Waker::Woken)
            return ended;
        m_hasGivenUp = !m_isCancelled;
    }
    return Waker::Woken;
}
