#pragma once

#include "nmeasource.h"
#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

/// A device that others open: a virtual serial port or a TCP server. It sends what its source gives, at the source's
/// pace, and shows the faults of real ones on request.
class SimulatedPort {
public:
    enum Kind { Pty, Tcp };
    using Source = std::function<QByteArray()>; // the next epoch

    SimulatedPort(Kind kind, Source source, int epochsPerSecond, int tcpPort = 0);
    ~SimulatedPort();

    /// What to open: a device path, or tcp:127.0.0.1:port.
    QString name() const { return m_name; }

    // Faults, from now on
    void setSilent(bool on) { m_isSilent = on; }
    void setStalled(bool on) { m_isStalled = on; } // all of it comes in one go when that is over
    void setDamaged(bool on) { m_isDamaged = on; } // one digit in each sentence changes
    void setCut(bool on) { m_isCut = on; } // sentences end anywhere
    void setNoisy(bool on) { m_isNoisy = on; } // garbage instead of sentences, as fast as it goes
    void vanish(); // as when the cable is pulled
    void reconnect(); // a virtual serial port gets another name

    QByteArray received(); // what was written to the device since the last call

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
    std::mutex m_mutex; // for all below
    int m_listener = -1;
    int m_device = -1;
    int m_otherEnd = -1; // keeps a virtual port open while nobody uses it
    QByteArray m_received;
    std::thread m_thread;
};
