#include "link/bytelink.h"

#include "foundation/text.h"
#include "link/waker.h"
#include "text_link.h"
#include <QDeadlineTimer>
#include <QHostAddress>
#include <QHostInfo>
#include <cerrno>
#include <cstring>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int connectMs = 10000;
constexpr int sendMs = 10000;

class TcpLink : public ByteLink {
public:
    ~TcpLink() override
    {
        if (m_socket >= 0)
            close(m_socket);
    }

    bool connectTo(const QHostAddress &address, quint16 port, Waker &waker)
    {
        sockaddr_in target{};
        target.sin_family = AF_INET;
        target.sin_port = htons(port);
        target.sin_addr.s_addr = htonl(address.toIPv4Address());
        m_socket = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        const int at_once = 1;
        setsockopt(m_socket, IPPROTO_TCP, TCP_NODELAY, &at_once, sizeof at_once);
        if (::connect(m_socket, reinterpret_cast<sockaddr *>(&target), sizeof target) == 0)
            return true;
        if (errno != EINPROGRESS)
            return false;
        if (waker.waitFor(m_socket, connectMs, true) != Waker::Ready) {
            errno = ETIMEDOUT;
            return false;
        }
        int problem = 0;
        socklen_t size = sizeof problem;
        getsockopt(m_socket, SOL_SOCKET, SO_ERROR, &problem, &size);
        errno = problem;
        return problem == 0;
    }

    Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) override
    {
        const auto ended = waker.waitFor(m_socket, timeoutMs);
        if (ended != Waker::Ready)
            return ended == Waker::Woken ? Interrupted : Nothing;
        char block[512];
        const auto got = recv(m_socket, block, sizeof block, 0);
        if (got < 0 && (errno == EAGAIN || errno == EINTR))
            return Nothing;
        if (got <= 0)
            return Lost;
        bytes = QByteArray(block, got);
        return Bytes;
    }

    bool write(QByteArrayView bytes, Waker &) override
    {
        Waker untilSent; // a request to hurry must not cut a message in two
        const QDeadlineTimer deadline(sendMs);
        while (!bytes.isEmpty()) {
            const auto sent = send(m_socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
            if (sent > 0)
                bytes = bytes.sliced(sent);
            else if (errno != EAGAIN && errno != EINTR)
                return false;
            else if (untilSent.waitFor(m_socket, int(deadline.remainingTime()), true) != Waker::Ready)
                return false;
        }
        return true;
    }

    QString description() const override { return QStringLiteral("Bluetooth Socket"); }

private:
    int m_socket = -1;
};

} // namespace

Opened<ByteLink> openTcpLink(const QString &host, quint16 port, Waker &waker)
{
    QHostAddress address(host);
    if (address.isNull()) {
        for (const QHostAddress &found : QHostInfo::fromName(host).addresses())
            if (found.protocol() == QAbstractSocket::IPv4Protocol && address.isNull())
                address = found;
    }
    if (address.isNull())
        return Failure{CLoadStr(text::HostNotFound).arg(host)};
    auto link = std::make_unique<TcpLink>();
    if (!link->connectTo(address, port, waker))
        return Failure{
            CLoadStr(text::HostNotConnected).arg(host).arg(port).arg(QString::fromLocal8Bit(strerror(errno)))};
    return link;
}
