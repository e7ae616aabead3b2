#include "simulatedreceiver.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

SimulatedReceiver::SimulatedReceiver(quint32 model, SimulatedLine::Kind line, int epochsPerSecond)
    : m_model(model),
      m_epochMs(1000 / epochsPerSecond),
      m_line(line),
      m_dataLine(SimulatedLine::Tcp),
      m_wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)),
      m_front(receiverFrontOf(model, m_world))
{
    m_thread = std::thread([this] { work(); });
}

SimulatedReceiver::~SimulatedReceiver()
{
    m_isStopping = true;
    eventfd_write(m_wakeUp, 1);
    m_thread.join();
    close(m_wakeUp);
}

void SimulatedReceiver::sendEpochNow()
{
    m_isEpochDue = true;
    eventfd_write(m_wakeUp, 1);
}

ReceiverWorld SimulatedReceiver::world() const
{
    const std::lock_guard lock(m_mutex);
    return m_world;
}

QByteArrayList SimulatedReceiver::commands() const
{
    const std::lock_guard lock(m_mutex);
    return m_commands;
}

void SimulatedReceiver::plan(Plan plan)
{
    with([&](auto &) { m_plans << std::move(plan); });
}

void SimulatedReceiver::fail(int nth, Fault fault)
{
    plan({[this, count = m_commandCount + nth](const QByteArray &) { return m_commandCount == count; }, fault});
}

void SimulatedReceiver::failNext(const QByteArray &text, Fault fault)
{
    plan({[text](const QByteArray &command) { return command.contains(text); }, fault});
}

void SimulatedReceiver::failNextSetting(Fault fault)
{
    plan({[this](const QByteArray &command) { return !m_front->isQuestion(command); }, fault});
}

void SimulatedReceiver::setCorruptsOutput(bool on)
{
    with([&](auto &) { m_front->isDamaging = on; });
}

void SimulatedReceiver::setSplitting(bool on)
{
    with([&](auto &) { m_isSplitting = on; });
}

void SimulatedReceiver::setBaud(int baud)
{
    with([&](auto &) { m_front->baud = baud; });
}

void SimulatedReceiver::restart()
{
    with([&](auto &) { m_front = receiverFrontOf(m_model, m_world); });
}

void SimulatedReceiver::pullCable()
{
    const std::lock_guard lock(m_mutex);
    m_line.interrupt();
}

void SimulatedReceiver::setSilenceListener(std::function<void()> listener)
{
    with([&](auto &) { m_silenceListener = std::move(listener); });
}

void SimulatedReceiver::work()
{
    QElapsedTimer sinceEpoch;
    sinceEpoch.start();
    while (!m_isStopping) {
        pollfd lines[]
            = {{m_line.descriptor(), POLLIN, 0}, {m_dataLine.descriptor(), POLLIN, 0}, {m_wakeUp, POLLIN, 0}};
        poll(lines, 3, int(std::max<qint64>(m_epochMs - sinceEpoch.elapsed(), 0)));
        if (eventfd_t count; lines[2].revents)
            eventfd_read(m_wakeUp, &count);
        const std::lock_guard lock(m_mutex);
        m_world.takeCorrections(m_dataLine.read());
        const QByteArray arrived = m_line.read();
        if (m_line.hasBaud(m_front->baud))
            m_input += arrived;
        else if (!arrived.isEmpty() && m_silenceListener)
            m_silenceListener();
        while (const std::optional<QByteArray> command = m_front->cut(m_input))
            take(*command);
        if (m_isEpochDue.exchange(false) || sinceEpoch.elapsed() >= m_epochMs) {
            sinceEpoch.start();
            sendEpoch();
        }
    }
}

void SimulatedReceiver::take(const QByteArray &command)
{
    m_commands << command;
    ++m_commandCount;
    send(std::exchange(m_lateAnswer, {}));
    std::optional<Fault> fault;
    const auto due
        = std::find_if(m_plans.begin(), m_plans.end(), [&](const Plan &plan) { return plan.applies(command); });
    if (due != m_plans.end())
        fault = m_plans.takeAt(due - m_plans.begin()).fault;

    std::optional<QByteArray> answer;
    if (fault == Refuse)
        answer = m_front->refusal(command);
    else if (fault == AnswerLate)
        m_lateAnswer = m_front->answer(command).value_or(QByteArray());
    else if (!fault)
        answer = m_front->answer(command);
    m_world.broadcast = m_front->broadcast();
    if (answer && answer->isEmpty()) // only the next output shows that the command was taken
        m_isEpochDue = true;
    else if (answer)
        send(*answer);
    else if (m_silenceListener)
        m_silenceListener();
}

void SimulatedReceiver::sendEpoch()
{
    m_world.utc = m_world.utc.addSecs(1);
    ++m_world.uptimeSeconds;
    if (!m_world.loggingFile.isEmpty())
        m_world.files[m_world.loggingFile] += 1024;
    m_world.broadcast = m_front->broadcast();
    if (m_world.broadcast && m_world.broadcast->format == WorldFormat::Rtcm3)
        m_dataLine.write(stationMessage(*m_world.broadcast));
    if (m_line.hasBaud(m_front->baud))
        send(m_front->epoch());
}

void SimulatedReceiver::send(const QByteArray &bytes)
{
    constexpr qsizetype pieces[] = {7, 1, 23, 2, 53};
    for (qsizetype at = 0, piece; at < bytes.size(); at += piece) {
        piece = m_isSplitting ? pieces[m_piecesSent++ % std::size(pieces)] : bytes.size();
        m_line.write(bytes.mid(at, piece));
        if (m_isSplitting)
            std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
}
