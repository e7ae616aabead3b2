#include "simulatedstation.h"

#include <QMap>
#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr int tickMs = 20;

QByteArray damaged(QByteArray answer)
{
    const auto digit = std::find_if(answer.rbegin(), answer.rend(), [](char c) { return c >= '0' && c <= '9'; });
    if (digit != answer.rend())
        *digit = 'x';
    return answer;
}

} // namespace

SimulatedStation::SimulatedStation(std::unique_ptr<StationFront> front, Line line, int baud)
    : m_line(line),
      m_baud(baud),
      m_front(std::move(front))
{
    m_sinceAdvance.start();
    open();
    m_thread = std::thread([this] { work(); });
}

SimulatedStation::~SimulatedStation()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isStopping = true;
    }
    m_thread.join();
    close();
}

void SimulatedStation::open()
{
    if (m_line == Tcp) {
        sockaddr_in here{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        auto *address = reinterpret_cast<sockaddr *>(&here);
        socklen_t size = sizeof here;
        m_listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        if (bind(m_listener, address, size) || listen(m_listener, 4) || getsockname(m_listener, address, &size))
            qFatal("The simulated total station gets no socket");
        m_name = QStringLiteral("tcp:127.0.0.1:%1").arg(ntohs(here.sin_port));
        return;
    }
    char path[100];
    m_device = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (m_device < 0 || grantpt(m_device) || unlockpt(m_device) || ptsname_r(m_device, path, sizeof path))
        qFatal("The simulated total station gets no virtual serial port");
    m_name = path;
    m_otherEnd = ::open(path, O_RDWR | O_NOCTTY | O_CLOEXEC);
    termios line;
    tcgetattr(m_otherEnd, &line);
    cfmakeraw(&line);
    tcsetattr(m_otherEnd, TCSANOW, &line);
}

void SimulatedStation::close()
{
    for (int *end : {&m_device, &m_otherEnd, &m_listener})
        if (*end >= 0)
            ::close(std::exchange(*end, -1));
    m_input.clear();
    m_waiting.clear();
    m_held.reset();
}

QString SimulatedStation::name() const
{
    const std::lock_guard lock(m_mutex);
    return m_name;
}

StationWorld SimulatedStation::world() const
{
    const std::lock_guard lock(m_mutex);
    return m_world;
}

void SimulatedStation::change(const std::function<void(StationWorld &)> &change)
{
    const std::lock_guard lock(m_mutex);
    change(m_world);
    advance();
}

void SimulatedStation::fail(const QByteArray &beginning, Fault fault, int nth, const QByteArray &replacement)
{
    const std::lock_guard lock(m_mutex);
    m_plans.push_back({beginning, fault, nth, replacement});
}

void SimulatedStation::forgetFaults()
{
    {
        const std::lock_guard lock(m_mutex);
        m_plans.clear();
    }
    release();
}

bool SimulatedStation::isHolding() const
{
    const std::lock_guard lock(m_mutex);
    return m_held.has_value();
}

void SimulatedStation::release()
{
    const std::lock_guard lock(m_mutex);
    if (const auto held = std::exchange(m_held, std::nullopt))
        send(held->answer);
}

void SimulatedStation::setSilent(bool on)
{
    const std::lock_guard lock(m_mutex);
    m_isSilent = on;
}

void SimulatedStation::restart()
{
    const std::lock_guard lock(m_mutex);
    m_front->restart();
    m_world.lock = StationWorld::Lock::None;
    m_waiting.clear();
    m_held.reset();
}

void SimulatedStation::pullLine()
{
    const std::lock_guard lock(m_mutex);
    m_isPlugged = false; // the thread closes the line, on which it may be waiting
}

void SimulatedStation::plugIn()
{
    std::unique_lock lock(m_mutex);
    while (!m_isPlugged && (m_device >= 0 || m_listener >= 0)) {
        lock.unlock();
        std::this_thread::sleep_for(1ms);
        lock.lock();
    }
    if (!std::exchange(m_isPlugged, true))
        open();
}

QByteArrayList SimulatedStation::takeCommands()
{
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_commands, {});
}

void SimulatedStation::work()
{
    for (;; waitForInput()) {
        const std::lock_guard lock(m_mutex);
        if (m_isStopping)
            return;
        if (!m_isPlugged)
            close();
        advance();
        receive();
        for (; !m_held && !m_waiting.empty(); m_waiting.pop_front())
            carryOut(m_waiting.front());
        send(m_front->spontaneousOutput(m_world));
    }
}

void SimulatedStation::waitForInput()
{
    std::unique_lock lock(m_mutex);
    pollfd ends[] = {{m_device, POLLIN, 0}, {m_listener, POLLIN, 0}};
    lock.unlock();
    poll(ends, std::size(ends), tickMs);
}

void SimulatedStation::advance()
{
    m_world.advance(double(m_sinceAdvance.nsecsElapsed()) / 1e9);
    m_sinceAdvance.start();
}

bool SimulatedStation::isBaudRight() const
{
    termios line;
    if (m_baud == 0 || m_otherEnd < 0 || tcgetattr(m_otherEnd, &line))
        return true;
    const QMap<speed_t, int> rates{{B1200, 1200}, {B2400, 2400}, {B4800, 4800}, {B9600, 9600}, {B19200, 19200},
        {B38400, 38400}, {B57600, 57600}, {B115200, 115200}};
    return rates.value(cfgetospeed(&line)) == m_baud;
}

void SimulatedStation::receive()
{
    if (const int caller = m_listener < 0 ? -1 : accept4(m_listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
        caller >= 0) {
        const int on = 1;
        setsockopt(caller, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        if (const int previous = std::exchange(m_device, caller); previous >= 0)
            ::close(previous);
    }
    char bytes[1000];
    const ssize_t got = m_device < 0 ? -1 : read(m_device, bytes, sizeof bytes);
    if (m_line == Tcp && m_device >= 0 && (got == 0 || (got < 0 && errno != EAGAIN)))
        ::close(std::exchange(m_device, -1));
    if (got > 0 && !m_isSilent && isBaudRight())
        m_input.append(bytes, got);
    while (const qsizetype length = m_front->commandLength(m_input)) {
        const QByteArray command = m_input.first(length);
        m_input.remove(0, length);
        m_commands += command;
        if (m_held && m_front->isAbort(command))
            send(m_front->refusal(std::exchange(m_held, std::nullopt)->command));
        m_waiting.push_back(command);
    }
}

std::optional<SimulatedStation::Plan> SimulatedStation::takePlan(const QByteArray &command)
{
    std::optional<Plan> due;
    for (Plan &plan : m_plans)
        if (command.startsWith(plan.beginning) && --plan.nth == 0)
            due = plan;
    std::erase_if(m_plans, [](const Plan &plan) { return plan.nth <= 0; });
    return due;
}

void SimulatedStation::carryOut(const QByteArray &command)
{
    const auto plan = takePlan(command);
    if (!plan)
        return send(m_front->answer(command, m_world));
    switch (plan->fault) {
    case Refuse:
        return send(m_front->refusal(command));
    case Ignore:
        return;
    case Hold:
        m_held = Held{command, m_front->answer(command, m_world)};
        return;
    case Split:
        for (const char byte : m_front->answer(command, m_world)) {
            send(QByteArray(1, byte));
            std::this_thread::sleep_for(200us);
        }
        return;
    case Damage:
        return send(damaged(m_front->answer(command, m_world)));
    case Replace:
        return send(plan->replacement);
    }
}

void SimulatedStation::send(const QByteArray &bytes)
{
    if (bytes.isEmpty() || m_device < 0 || m_isSilent)
        return;
    if (m_line == Tcp)
        ::send(m_device, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
    else if (write(m_device, bytes.data(), size_t(bytes.size())) < 0)
        tcflush(m_otherEnd, TCIFLUSH); // data that nobody reads is lost, as on a real line
}
