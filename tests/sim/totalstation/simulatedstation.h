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

/// A simulated total station at the end of a line: a front in its world, on a thread of its own. It executes one
/// command after the other, and shows typical faults on request. All functions are thread-safe.
class SimulatedStation {
public:
    enum Line { Pty, Tcp };

    /// Opens the line. With a baud rate, a virtual serial port gets no answers if it is opened at another one.
    explicit SimulatedStation(std::unique_ptr<StationFront> front, Line line = Tcp, int baud = 0);
    ~SimulatedStation();

    /// Returns what to open: a device path, or tcp:127.0.0.1:port.
    QString name() const;

    StationWorld world() const;
    void change(const std::function<void(StationWorld &)> &change);
    /// Calls `use(Front &)` while the instrument does nothing else, and returns its result.
    template <class Front, class Use> auto withFront(Use use)
    {
        const std::lock_guard lock(m_mutex);
        return use(dynamic_cast<Front &>(*m_front));
    }

    enum Fault {
        Refuse,
        Ignore, // neither executed nor answered
        Hold, // executed, but answered only after release(), or refused after an abort, as by a busy instrument
        Split, // answers byte by byte
        Damage, // a digit of the answer becomes a letter
        Replace, // sends the given bytes instead of the answer
    };
    /// Plans one fault, for the `nth` command from now on that begins with these bytes.
    void fail(const QByteArray &beginning, Fault fault, int nth = 1, const QByteArray &replacement = {});
    /// Cancels the faults that have not happened yet, and releases a held answer.
    void forgetFaults();
    bool isHolding() const;
    void release();
    void setSilent(bool on);
    void restart();
    void pullLine();
    void plugIn(); // the line then has another name

    /// Returns the commands that arrived since the last call.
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
    mutable std::mutex m_mutex; // guards all members below
    std::unique_ptr<StationFront> m_front;
    StationWorld m_world;
    QElapsedTimer m_sinceAdvance;
    QString m_name;
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while no program uses it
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
