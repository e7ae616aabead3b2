#include "scriptedcaster.h"

#include <QDeadlineTimer>
#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int stepMs = 2;

bool isReadable(int socket)
{
    pollfd end{socket, POLLIN, 0};
    return poll(&end, 1, stepMs) > 0;
}

} // namespace

ScriptedCaster::Caller::Caller(int socket, int number, const std::atomic<bool> &isStopping)
    : m_socket(socket),
      m_number(number),
      m_isStopping(isStopping)
{
    const int atOnce = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
}

bool ScriptedCaster::Caller::stay(int milliseconds)
{
    const QDeadlineTimer deadline(milliseconds);
    do {
        if (!isReadable(m_socket))
            continue;
        char block[4096];
        const auto got = recv(m_socket, block, sizeof block, 0);
        if (got <= 0)
            return false;
        m_unread.append(block, got);
    } while (!deadline.hasExpired() && !m_isStopping);
    return !m_isStopping;
}

void ScriptedCaster::Caller::waitForDisconnect() { stay(-1); }

QByteArray ScriptedCaster::Caller::readUntil(const QByteArray &end)
{
    while (!m_unread.contains(end) && stay(0)) {
    }
    const qsizetype size = m_unread.contains(end) ? m_unread.indexOf(end) + end.size() : m_unread.size();
    const QByteArray read = m_unread.left(size);
    m_unread.remove(0, size);
    return read;
}

bool ScriptedCaster::Caller::send(const QByteArray &bytes)
{
    return ::send(m_socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL) == bytes.size() && !m_isStopping;
}

bool ScriptedCaster::Caller::sendInPieces(const QByteArray &bytes, int pieceSize)
{
    for (qsizetype at = 0; at < bytes.size(); at += pieceSize) {
        if (!send(bytes.mid(at, pieceSize)) || !stay(0))
            return false;
    }
    return true;
}

ScriptedCaster::ScriptedCaster(std::function<void(Caller &)> script, quint16 port)
    : m_script(std::move(script)),
      m_listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    const int again = 1;
    setsockopt(m_listener, SOL_SOCKET, SO_REUSEADDR, &again, sizeof again);
    sockaddr_in here{};
    here.sin_family = AF_INET;
    here.sin_port = htons(port);
    here.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof here;
    if (bind(m_listener, reinterpret_cast<sockaddr *>(&here), size) || listen(m_listener, 4))
        qFatal("Port %d is taken", port);
    getsockname(m_listener, reinterpret_cast<sockaddr *>(&here), &size);
    m_port = ntohs(here.sin_port);
    m_thread = std::thread([this] { work(); });
}

ScriptedCaster::~ScriptedCaster()
{
    m_isStopping = true;
    m_thread.join();
    close(m_listener);
}

void ScriptedCaster::work()
{
    std::vector<std::jthread> serving;
    while (!m_isStopping) {
        if (!isReadable(m_listener))
            continue;
        serving.emplace_back(
            [this, socket = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC), number = ++m_callers] {
                Caller caller(socket, number, m_isStopping);
                m_script(caller);
                close(socket);
            });
    }
}
