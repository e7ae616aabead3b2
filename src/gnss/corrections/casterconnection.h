#pragma once

#include "gnss/corrections/casterreply.h"
#include "gnss/data/g2lists.h"
#include "link/bytelink.h"
#include "link/instrumentclock.h"

/// Why a caster or server gives no corrections.
struct CasterFailure {
    enum Kind {
        Passing, // trying again may help
        Unreachable,
        Lasting, // a refused login, or a request that cannot be made
    };
    QString text;
    Kind kind = Passing;
};

/// One TCP connection to a caster or a network server. Every wait has an end and can be cancelled.
class CasterConnection {
public:
    CasterConnection(CancellableWait &wait, InstrumentClock clock) : m_wait(wait), m_clock(std::move(clock)) { }

    std::optional<CasterFailure> ConnectSocket(const QString &host, quint16 port);
    void CloseSocket();
    bool IsSocketOpen() const { return m_link != nullptr; }

    /// Connects and asks for the record's mountpoint, with a Digest login where the caster asks for one.
    std::optional<CasterFailure> SendNtripRequest(const G2InternetNTRIPClient &client);
    /// Connects and offers the base's corrections to a caster.
    std::optional<CasterFailure> SendServerRequest(const G2InternetNTRIPServer &server);
    std::variant<G2DataNTRIPSourcetable, CasterFailure> RequestSourceTable(const QString &host, quint16 port);

    /// A failure closes the socket.
    bool send(QByteArrayView bytes);
    /// Returns the data that arrive within the time, possibly none. The socket closes when the other side is gone.
    QByteArray receive(int timeoutMs);

private:
    std::optional<CasterFailure> ask(const QString &host, quint16 port, const QByteArray &request, int timeoutMs);
    std::optional<CasterFailure> askForMountpoint(
        const G2InternetNTRIPClient &client, NtripAuthorisation authorisation, ntrip::DigestChallenge challenge);
    QByteArray read(int timeoutMs);

    CancellableWait &m_wait;
    InstrumentClock m_clock;
    std::unique_ptr<ByteLink> m_link;
    std::optional<CasterReply> m_reply; // a network server sends none
    QByteArray m_early; // data that came with the header
};
