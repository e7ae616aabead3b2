#pragma once

#include "stationfront.h"
#include <QElapsedTimer>
#include <QList>
#include <QString>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

/// A total station at the end of a line: a front in its world, on a thread of its own. It works off one command after
/// the other, and shows the faults of real ones on request. Every function may be called from any thread.
class SimulatedStation {
public:
    enum Line { Pty, Tcp };

    /// With a baud rate, a virtual serial port that is opened at another one gets no answers.
    explicit SimulatedStation(std::unique_ptr<StationFront> front, Line line = Tcp, int baud = 0);
    ~SimulatedStation();

    /// What to open: a device path, or tcp:127.0.0.1:port.
    QString name() const;

    StationWorld world() const;
    void change(const std::function<void(StationWorld &)> &change);
    /// Calls `use(Front &)` while the instrument stands still, and returns its result.
    template <class Front, class Use> auto withFront(Use use)
    {
        const std::lock_guard lock(m_mutex);
        return use(dynamic_cast<Front &>(*m_front));
    }

    enum Fault {
        Refuse,
        Ignore, // neither carried out nor answered
        Hold, // carried out, but the instrument is busy and answers only after release(), or refuses after an abort
        Split, // the answer comes byte by byte
        Damage, // a digit of the answer becomes a letter
        Replace, // the given bytes come instead of the answer
    };
    /// Once, for the n-th command from now on that begins with these bytes.
    void fail(const QByteArray &beginning, Fault fault, int nth = 1, const QByteArray &replacement = {});
    /// Those that have not happened yet; a held answer is released.
    void forgetFaults();
    bool isHolding() const;
    void release();
    void setSilent(bool on);
    void restart();
    void pullLine();
    void plugIn(); // the line gets another name

    /// The commands that arrived since the last call.
    QByteArrayList takeCommands();

private:
    struct Plan {
        QByteArray beginning;
        Fault fault;
        int nth;
        QByteArray replacement;
    };
    struct Held {
        QByteArray command;
        QByteArray answer;
    };

    void open();
    void close();
    void work();
    void waitForInput();
    void receive();
    bool isBaudRight() const;
    std::optional<Plan> takePlan(const QByteArray &command);
    void carryOut(const QByteArray &command);
    void send(const QByteArray &bytes);
    void advance();

    const Line m_line;
    const int m_baud;
    mutable std::mutex m_mutex; // for all below
    std::unique_ptr<StationFront> m_front;
    StationWorld m_world;
    QElapsedTimer m_sinceAdvance;
    QString m_name;
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while nobody uses it
    QByteArray m_input;
    std::deque<QByteArray> m_waiting;
    QByteArrayList m_commands;
    std::vector<Plan> m_plans;
    std::optional<Held> m_held;
    bool m_isSilent = false;
    bool m_isPlugged = true;
    bool m_isStopping = false;
    std::thread m_thread;
};
