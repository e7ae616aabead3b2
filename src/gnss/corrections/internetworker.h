#pragma once

#include "gnss/corrections/casterconnection.h"
#include "link/gpsserial.h"
#include "link/waker.h"
#include <QByteArrayList>
#include <QThread>
#include <atomic>

#include <mutex>

/// Runs one connection of G2Internet on a thread of its own. Calls `announce` on that thread whenever takeUpdate() has
/// something new for the driver.
class InternetWorker {
public:
    struct Notice {
        QString title;
        QString text;
    };
    struct Update {
        InternetState state = InternetState::Connecting;
        QString failure; // the latest one
        int activeClient = 0;
        QByteArrayList blocks;
        std::vector<Notice> notices;
    };

    InternetWorker(InternetKind kind, G2InternetSettings settings, InstrumentClock clock,
        CGPSSerial::PortNames portNames, ntrip::RoverPosition rover, std::function<void()> announce);
    ~InternetWorker(); // stops the thread and waits until it has ended

    /// Returns the current state, and all blocks and notices since the last call.
    Update takeUpdate();
    void setRover(ntrip::RoverPosition rover);
    void setHold(bool on) { m_isHeld = on; }

private:
    void WorkerThread(InternetKind kind);
    bool openPassThrough(InternetKind kind);

    void RunNtripClient();
    std::optional<CasterFailure> connectAnyClient();
    std::optional<CasterFailure> ConnectNtripClient(const G2InternetNTRIPClient &client);
    void reportFailover(int connected);
    void RunNetworkClient();
    std::optional<CasterFailure> logIn();
    void receiveStream(bool sendsGga, int silenceMs);
    bool sendGga();
    void forward(const QByteArray &block);
    void RunNtripServer();
    bool reconnectServer(int &attemptsLeft, Deadline &nextTry);

    bool isWorthRetrying(const CasterFailure &failure);
    bool pause(int milliseconds);
    void report(InternetState state);
    void reportFailure(const QString &text);
    void notify(int title, const QString &text);

    const G2InternetSettings m_settings;
    const InstrumentClock m_clock;
    const std::function<void()> m_announce;
    std::atomic<bool> m_isStopping = false;
    std::atomic<bool> m_isHeld = false;

    // Used on the worker's thread only, except for waking it
    Waker m_waker;
    CancellableWait m_wait{m_waker, [this] { return m_isStopping.load(); }};
    CasterConnection m_connection{m_wait, m_clock};
    CGPSSerial m_passThroughPort;
    std::optional<int> m_activeClient;
    InternetState m_state = InternetState::Connecting;
    bool m_hasCarriedData = false;
    bool m_isOutageReported = false;

    std::mutex m_mutex; // protects the next two members
    Update m_update;
    ntrip::RoverPosition m_rover;

    std::unique_ptr<QThread> m_thread; // a QThread, because serial ports need one
};
