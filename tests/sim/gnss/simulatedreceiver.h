#pragma once

#include "receiverfront.h"
#include "simulatedline.h"
#include <atomic>
#include <mutex>
#include <thread>

/// A commanded GNSS receiver on a line: the world, one front, and the faults of real ones on request.
/// Everything here may be called from any thread.
class SimulatedReceiver {
public:
    explicit SimulatedReceiver(quint32 model, SimulatedLine::Kind line = SimulatedLine::Tcp, int epochsPerSecond = 10);
    ~SimulatedReceiver();

    QString portName() const { return m_line.name(); }
    /// The receiver's correction port. A base sends RTCM 1005 there, and a rover takes RTCM 3.
    QString dataPortName() const { return m_dataLine.name(); }

    /// Reads or changes the world between two of the receiver's steps.
    template <class Action> auto with(Action action)
    {
        const std::lock_guard lock(m_mutex);
        return action(m_world);
    }
    ReceiverWorld world() const;
    QByteArrayList commands() const; // all that arrived, as the front cut them
    int commandCount() const { return m_commandCount; }

    /// The next epoch comes now, so that a test need not wait for it.
    void sendEpochNow();

    enum Fault {
        Refuse,
        Ignore, // neither done nor answered
        AnswerLate, // done, but answered only when the next command arrives
    };
    void fail(int nth, Fault fault); // 1 is the next command
    void failNext(const QByteArray &text, Fault fault); // the next command that holds the text
    void failNextSetting(Fault fault); // the next that is no question
    void setCorruptsOutput(bool on);
    void setSplitting(bool on); // everything goes out in pieces of a few bytes
    void setBaud(int baud); // on a virtual serial port it is silent at any other
    void restart(); // it forgets what it was told
    void pullCable(); // it works on, and can be connected again
    /// Called on the receiver's thread when a command gets no answer, so that a test need not wait for one.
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

    mutable std::mutex m_mutex; // for all below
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
