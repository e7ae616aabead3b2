#pragma once

#include "gnss/corrections/internetrecords.h"
#include "gnss/drivers/g2verdict.h"
#include <memory>

class G2Base;
class InternetWorker;
struct G2DataNTRIPSourcetable;

/// The handheld's own internet link for corrections: NTRIP client, NTRIP server or network client, one at a time.
/// It belongs to a driver and is used on that driver's thread: set the settings, then ConnectAndWait. A worker thread
/// reads the network; the driver forwards each block in whatever wait it is, so that no task holds corrections up.
class G2Internet : public G2InternetSettings {
public:
    explicit G2Internet(G2Base &owner);
    ~G2Internet();
    G2Internet(const G2Internet &) = delete;
    G2Internet &operator=(const G2Internet &) = delete;

    /// Accepted when the connection works, or in QuietMode is still being tried. A failure is explained to the
    /// surveyor.
    G2Verdict ConnectAndWait(InternetKind kind);
    void Close();
    /// The table is empty after a failure. A running connection goes on meanwhile.
    G2Verdict RequestSourceTable(const QString &host, quint16 port, G2DataNTRIPSourcetable &table);

    /// While it is on, corrections are dropped and the connection stays up.
    void SetHold(bool on);
    bool IsHeld() const { return m_isHeld; }
    InternetState State() const { return m_state; }
    int ActiveClient() const { return m_activeClient; } // the index of the record that is connected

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
    bool m_isAwaited = false; // its failure is then that of the running task
    bool m_isForwarding = false;
};
