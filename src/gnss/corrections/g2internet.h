#pragma once

#include "gnss/corrections/internetrecords.h"
#include "gnss/drivers/g2verdict.h"
#include <memory>

class G2Base;
class InternetWorker;
struct G2DataNTRIPSourcetable;

/// The handheld's internet connection for corrections: as NTRIP client, NTRIP server or network client, one at a time.
/// Belongs to a driver and is used on its thread: fill in the settings, then call ConnectAndWait(). A worker thread
/// reads from the network. The driver forwards received blocks during all its waits, so that no task delays
/// corrections.
class G2Internet : public G2InternetSettings {
public:
    explicit G2Internet(G2Base &owner);
    ~G2Internet();
    G2Internet(const G2Internet &) = delete;
    G2Internet &operator=(const G2Internet &) = delete;

    /// Closes the current connection and opens a new one. Returns Accepted when the connection works; in QuietMode also
    /// while it is still being tried. Unless in QuietMode, a failure is reported to the surveyor.
    G2Verdict ConnectAndWait(InternetKind kind);
    void Close();
    /// Downloads a caster's source table; `table` is empty after a failure. A current connection is not interrupted.
    G2Verdict RequestSourceTable(const QString &host, quint16 port, G2DataNTRIPSourcetable &table);

    /// While on, received corrections are dropped, but the connection stays open.
    void SetHold(bool on);
    bool IsHeld() const { return m_isHeld; }
    InternetState State() const { return m_state; }
    int ActiveClient() const { return m_activeClient; } // index of the connected client in NtripClients

    // For G2Base
    void attend();
    void positionChanged();

private:
    int longestWaitMs(InternetKind kind) const;
    void forward(const QByteArray &block);
    void setState(InternetState state);

    G2Base &m_owner;
    std::unique_ptr<InternetWorker> m_worker;
    InternetState m_state = InternetState::Idle;
    QString m_failure;
    int m_activeClient = 0;
    bool m_isHeld = false;
    bool m_isCallerWaiting = false; // ConnectAndWait() is waiting and reports a failure itself
    bool m_isForwarding = false;
};
