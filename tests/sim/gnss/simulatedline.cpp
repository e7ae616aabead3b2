#include "simulatedline.h"

#include <QMap>
#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <termios.h>
#include <unistd.h>

SimulatedLine::SimulatedLine(Kind kind)
{
    if (kind == Tcp) {
        sockaddr_in here{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        auto *address = reinterpret_cast<sockaddr *>(&here);
        socklen_t size = sizeof here;
        m_listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        if (bind(m_listener, address, size) || listen(m_listener, 4) || getsockname(m_listener, address, &size))
            qFatal("The simulated receiver gets no socket");
        m_name = QStringLiteral("tcp:127.0.0.1:%1").arg(ntohs(here.sin_port));
        return;
    }
    char path[100];
    m_device = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (m_device < 0 || grantpt(m_device) || unlockpt(m_device) || ptsname_r(m_device, path, sizeof path))
        qFatal("The simulated receiver gets no virtual serial port");
    m_name = path;
    m_otherEnd = open(path, O_RDWR | O_NOCTTY | O_CLOEXEC);
    termios raw;
    tcgetattr(m_otherEnd, &raw);
    cfmakeraw(&raw);
    tcsetattr(m_otherEnd, TCSANOW, &raw);
}

SimulatedLine::~SimulatedLine()
{
    for (const int end : {m_device, m_otherEnd, m_listener})
        if (end >= 0)
            close(end);
}

QByteArray SimulatedLine::read()
{
    if (m_device < 0) {
        const int atOnce = 1;
        m_device = accept4(m_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
        if (m_device < 0)
            return {};
        setsockopt(m_device, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
    }
    char bytes[4096];
    const ssize_t got = ::read(m_device, bytes, sizeof bytes);
    if (m_listener >= 0 && (got == 0 || (got < 0 && errno != EAGAIN)))
        close(std::exchange(m_device, -1));
    return QByteArray(bytes, std::max<ssize_t>(got, 0));
}

void SimulatedLine::write(const QByteArray &bytes)
{
    if (m_device < 0 || bytes.isEmpty())
        return;
    if (m_listener >= 0)
        send(m_device, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
    else if (::write(m_device, bytes.data(), size_t(bytes.size())) < 0)
        tcflush(m_otherEnd, TCIFLUSH);
}

void SimulatedLine::interrupt()
{
    if (m_listener >= 0 && m_device >= 0)
        shutdown(m_device, SHUT_RDWR);
}

bool SimulatedLine::hasBaud(int baud) const
{
    const QMap<int, speed_t> speeds{
        {4800, B4800}, {9600, B9600}, {19200, B19200}, {38400, B38400}, {57600, B57600}, {115200, B115200}};
    termios line;
    return baud == 0 || m_listener >= 0 || (tcgetattr(m_otherEnd, &line) == 0 && cfgetospeed(&line) == speeds[baud]);
}
