#include "link/bytelink.h"

#include "foundation/text.h"
#include "link/hostlookup.h"
#include "link/socketlink.h"
#include "link/waker.h"
#include "text_link.h"
#include <cerrno>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace {

constexpr int connectMs = 10000;

/// Connects the socket to an IPv4 address. Returns 0, or the error number of the system.
int connectSocket(int socket, const QString &address, quint16 port, CancellableWait &wait)
{
    quint32 number = 0;
    for (int position = 0; position < 4; ++position)
        number = number << 8 | quint32(GetIpAddressByte(address, position));
    sockaddr_in target{};
    target.sin_family = AF_INET;
    target.sin_port = htons(port);
    target.sin_addr.s_addr = htonl(number);
    const int atOnce = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
    if (::connect(socket, reinterpret_cast<sockaddr *>(&target), sizeof target) == 0)
        return 0;
    if (errno != EINPROGRESS)
        return errno;
    if (const Waker::Ended ended = wait.waitFor(socket, connectMs, true); ended != Waker::Ready)
        return ended == Waker::Woken ? ECANCELED : ETIMEDOUT;
    int problem = 0;
    socklen_t size = sizeof problem;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &problem, &size);
    return problem;
}

} // namespace

Opened<ByteLink> openTcpLink(const QString &host, quint16 port, CancellableWait &wait)
{
    const std::optional<QString> address = ResolveHost(host, wait);
    if (!address)
        return Failure{CLoadStr(text::HostNotFound).arg(host)};
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    auto link = std::make_unique<SocketLink>(socket, QStringLiteral("Bluetooth Socket"));
    if (const int problem = connectSocket(socket, *address, port, wait))
        return Failure{CLoadStr(text::HostNotConnected).arg(host, QString::number(port), qt_error_string(problem))};
    return link;
}
