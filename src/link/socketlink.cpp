#include "link/socketlink.h"

#include "link/waker.h"
#include <QDeadlineTimer>
#include <cerrno>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int sendMs = 10000;
constexpr size_t blockBytes = 1000;

} // namespace

SocketLink::SocketLink(int socket, QString description) : m_socket(socket), m_description(std::move(description)) { }

SocketLink::~SocketLink() { close(m_socket); }

ByteLink::Arrival SocketLink::read(QByteArray &bytes, int timeoutMs, Waker &waker)
{
    const auto ended = waker.waitFor(m_socket, timeoutMs);
    if (ended != Waker::Ready)
        return ended == Waker::Woken ? Interrupted : Nothing;
    char block[blockBytes];
    const auto got = recv(m_socket, block, sizeof block, MSG_DONTWAIT);
    if (got < 0 && (errno == EAGAIN || errno == EINTR))
        return Nothing;
    if (got <= 0)
        return Lost;
    bytes = QByteArray(block, got);
    return Bytes;
}

bool SocketLink::write(QByteArrayView bytes, Waker &)
{
    const QDeadlineTimer deadline(sendMs);
    while (!bytes.isEmpty()) {
        const auto sent = send(m_socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent > 0) {
            bytes = bytes.sliced(sent);
            continue;
        }
        if (errno != EAGAIN && errno != EINTR)
            return false;
        Waker untilSent; // nobody wakes this one: an interruption must not cut a message in two
        if (untilSent.waitFor(m_socket, int(deadline.remainingTime()), true) != Waker::Ready)
            return false;
    }
    return true;
}
