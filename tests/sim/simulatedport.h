#pragma once

#include "nmeasource.h"
#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

/// A device that other programs open: a virtual serial port or a TCP server. It sends the epochs of its source at the
/// given rate, and shows typical faults on request.
class SimulatedPort {
public:
    enum Kind { Pty, Tcp };
    using Source = std::function<QByteArray()>; // returns the next epoch

    SimulatedPort(Kind kind, Source source, int epochsPerSecond, int tcpPort = 0);
    ~SimulatedPort();

    /// Returns what to open: a device path, or tcp:127.0.0.1:port.
    QString name() const { return m_name; }

    // Faults, each until it is switched off.
    void setSilent(bool on) { m_isSilent = on; }
    void setStalled(bool on) { m_isStalled = on; } // what was held back is sent at once afterwards
    void setDamaged(bool on) { m_isDamaged = on; } // changes one digit in each sentence
    void setCut(bool on) { m_isCut = on; } // cuts sentences off anywhere
    void setNoisy(bool on) { m_isNoisy = on; } // sends random bytes instead of sentences, at full speed
    void vanish(); // acts as if the cable was pulled
    void reconnect(); // a virtual serial port gets another name

    QByteArray received(); // returns what was written to the device since the last call

private:
    void open();
    void close();
    void work();
    void send(QByteArray bytes);
    QByteArray spoil(const QByteArray &epoch);

    Kind m_kind;
    Source m_source;
    int m_rate;
    int m_tcpPort;
    QString m_name;
    std::atomic<bool> m_isStopping = false, m_isSilent = false, m_isStalled = false, m_isDamaged = false,
                      m_isCut = false, m_isNoisy = false;
    std::mutex m_mutex; // guards all members below
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while no program uses it
    QByteArray m_received;
    std::thread m_thread;
};
