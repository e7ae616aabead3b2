#include "simulatedport.h"

#include <arpa/inet.h>
#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <termios.h>
#include <unistd.h>

using namespace std::chrono_literals;

SimulatedPort::SimulatedPort(Kind kind, Source source, int epochsPerSecond, int tcpPort)
    : m_kind(kind),
      m_source(std::move(source)),
      m_rate(epochsPerSecond),
      m_tcpPort(tcpPort)
{
    open();
    m_thread = std::thread([this] { work(); });
}

SimulatedPort::~SimulatedPort()
{
    m_isStopping = true;
    m_thread.join();
    close();
}

void SimulatedPort::open()
{
    if (m_kind == Pty) {
        m_device = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
        if (m_device < 0 || grantpt(m_device) || unlockpt(m_device))
            qFatal("No virtual serial port");
        char path[100];
        ptsname_r(m_device, path, sizeof path);
        m_name = path;
        m_otherEnd = ::open(path, O_RDWR | O_NOCTTY | O_CLOEXEC);
        termios raw;
        tcgetattr(m_otherEnd, &raw);
        cfmakeraw(&raw);
        tcsetattr(m_otherEnd, TCSANOW, &raw);
        return;
    }
    m_listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int again = 1;
    setsockopt(m_listener, SOL_SOCKET, SO_REUSEADDR, &again, sizeof again);
    sockaddr_in here{};
    here.sin_family = AF_INET;
    here.sin_port = htons(quint16(m_tcpPort));
    here.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof here;
    if (bind(m_listener, reinterpret_cast<sockaddr *>(&here), size) || listen(m_listener, 4))
        qFatal("Port %d is taken", m_tcpPort);
    getsockname(m_listener, reinterpret_cast<sockaddr *>(&here), &size);
    m_tcpPort = ntohs(here.sin_port);
    m_name = QStringLiteral("tcp:127.0.0.1:%1").arg(m_tcpPort);
}

void SimulatedPort::close()
{
    for (int *end : {&m_device, &m_otherEnd, &m_listener}) {
        if (*end >= 0)
            ::close(*end);
        *end = -1;
    }
}

void SimulatedPort::vanish()
{
    const std::lock_guard lock(m_mutex);
    close();
}

void SimulatedPort::reconnect()
{
    const std::lock_guard lock(m_mutex);
    open();
}

QByteArray SimulatedPort::received()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_received, {});
}

void SimulatedPort::work()
{
    auto next = std::chrono::steady_clock::now();
    QByteArrayList held;
    while (!m_isStopping) {
        if (m_isNoisy) {
            QByteArray garbage(1000, 0);
            for (char &byte : garbage)
                byte = char(rand());
            send(garbage);
            std::this_thread::sleep_for(1ms);
            next = std::chrono::steady_clock::now();
            continue;
        }
        held << m_source();
        while (!m_isStalled && !held.isEmpty()) {
            const QByteArray epoch = held.takeFirst();
            if (!m_isSilent)
                send(spoil(epoch));
            if (!held.isEmpty())
                std::this_thread::sleep_for(2ms); // the buffer of a line is small
        }
        next += std::chrono::microseconds(1000000 / m_rate);
        while (!m_isStopping && !m_isNoisy && std::chrono::steady_clock::now() < next)
            std::this_thread::sleep_for(
                std::min<std::chrono::nanoseconds>(next - std::chrono::steady_clock::now(), 20ms));
    }
}

QByteArray SimulatedPort::spoil(const QByteArray &epoch)
{
    QByteArray spoilt;
    for (QByteArray line : epoch.split('\n')) {
        if (line.isEmpty())
            continue;
        line += '\n';
        if (m_isDamaged)
            line[line.size() / 2] = line[line.size() / 2] == '1' ? '7' : '1';
        if (m_isCut)
            line.truncate(1 + rand() % int(line.size()));
        spoilt += line;
    }
    return spoilt;
}

void SimulatedPort::send(QByteArray bytes)
{
    const std::lock_guard lock(m_mutex);
    if (m_listener >= 0) {
        const int caller = accept4(m_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
        if (caller >= 0) {
            if (m_device >= 0)
                ::close(m_device);
            m_device = caller;
        }
    }
    if (m_device < 0)
        return;
    char answer[1000];
    for (ssize_t got; (got = read(m_device, answer, sizeof answer)) > 0;)
        m_received.append(answer, got);
    // Data that nobody reads is lost, as on a real line.
    if (m_kind == Tcp)
        ::send(m_device, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
    else if (write(m_device, bytes.data(), size_t(bytes.size())) < 0)
        tcflush(m_otherEnd, TCIFLUSH);
}
