#include "link/waker.h"

#include <QDeadlineTimer>
#include <cerrno>
#include <cstdint>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

Waker::Waker() : m_event(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) { }

Waker::~Waker() { close(m_event); }

void Waker::wake()
{
    const std::uint64_t one = 1;
    // Fails only if the counter is full, and then the waker is awake already.
    [[maybe_unused]] const auto written = write(m_event, &one, sizeof one);
}

void Waker::clear()
{
    std::uint64_t count;
    [[maybe_unused]] const auto got = read(m_event, &count, sizeof count);
}

Waker::Ended Waker::waitFor(int descriptor, int timeoutMs, bool toWrite)
{
    const QDeadlineTimer deadline(timeoutMs);
    pollfd ends[] = {{m_event, POLLIN, 0}, {descriptor, short(toWrite ? POLLOUT : POLLIN), 0}};
    int ready;
    do {
        ready = poll(ends, 2, int(deadline.remainingTime()));
    } while (ready < 0 && errno == EINTR);
    if (ends[0].revents) {
        clear();
        return Woken;
    }
    return ready > 0 ? Ready : TimeUp;
}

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
