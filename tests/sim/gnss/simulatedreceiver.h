#pragma once

#include "receiverfront.h"
#include "simulatedline.h"
#include <atomic>
#include <mutex>
#include <thread>

/// A simulated GNSS receiver that takes commands on a line: the world, one front, and typical faults on request. All
/// functions are thread-safe.
class SimulatedReceiver {
public:
    explicit SimulatedReceiver(quint32 model, SimulatedLine::Kind line = SimulatedLine::Tcp, int epochsPerSecond = 10);
    ~SimulatedReceiver();

    QString portName() const { return m_line.name(); }
    /// Returns what to open for the receiver's correction port. There, a base sends RTCM 1005, and a rover takes RTCM
    /// 3.
    QString dataPortName() const { return m_dataLine.name(); }

    /// Calls `action` with the world, which it may read or change, and returns the result. The receiver waits
    /// meanwhile.
    template <class Action> auto with(Action action)
    {
        const std::lock_guard lock(m_mutex);
        return action(m_world);
    }
    ReceiverWorld world() const;
    QByteArrayList commands() const; // all received commands, as the front has split them
    int commandCount() const { return m_commandCount; }

    /// Sends the next epoch at once, so that a test need not wait for it.
    void sendEpochNow();

    enum Fault {
        Refuse,
        Ignore, // neither executed nor answered
        AnswerLate, // executed, but answered only when the next command arrives
    };
    void fail(int nth, Fault fault); // 1 is the next command
    void failNext(const QByteArray &text, Fault fault); // the next command that contains `text`
    void failNextSetting(Fault fault); // the next command that changes a setting
    void setCorruptsOutput(bool on);
    void setSplitting(bool on); // sends everything in pieces of a few bytes
    void setBaud(int baud); // a virtual serial port then gets no answers at any other speed
    void restart(); // the receiver loses its settings
    void pullCable(); // the receiver continues to work, and can be connected again
    /// Sets the callback for a command that gets no answer, so that a test need not wait for one. It is called on the
    /// receiver's thread.
    void setSilenceListener(std::function<void()> listener);

private:
    struct Plan {
        std::function<bool(const QByteArray &)> applies;
        Fault fault;
    };
    void plan(Plan plan);
    void work();
    void take(const QByteArray &command);
    void sendEpoch();
    void send(const QByteArray &bytes);

    const quint32 m_model;
    const int m_epochMs;
    SimulatedLine m_line;
    SimulatedLine m_dataLine;
    const int m_wakeUp; // an event that ends the thread's wait
    std::atomic<bool> m_isEpochDue = false;
    std::atomic<int> m_commandCount = 0;
    std::atomic<bool> m_isStopping = false;

    mutable std::mutex m_mutex; // guards all members below
    ReceiverWorld m_world;
    std::unique_ptr<ReceiverFront> m_front;
    QByteArray m_input;
    QByteArrayList m_commands;
    QList<Plan> m_plans;
    QByteArray m_lateAnswer;
    bool m_isSplitting = false;
    size_t m_piecesSent = 0;
    std::function<void()> m_silenceListener;
    std::thread m_thread;
};
