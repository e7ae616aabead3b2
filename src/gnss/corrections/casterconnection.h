#pragma once

#include "gnss/corrections/casterreply.h"
#include "gnss/data/g2lists.h"
#include "link/bytelink.h"
#include "link/instrumentclock.h"

/// Why a connection to a caster or network server failed.
struct CasterFailure {
    enum Kind {
        Passing, // a retry may help
        Unreachable,
        Lasting, // the login was refused, or the request is invalid
    };
    QString text;
    Kind kind = Passing;
};

/// A TCP connection to an NTRIP caster or a network server. Every wait has a timeout and can be cancelled.
class CasterConnection {
public:
    CasterConnection(CancellableWait &wait, InstrumentClock clock) : m_wait(wait), m_clock(std::move(clock)) { }

    std::optional<CasterFailure> ConnectSocket(const QString &host, quint16 port);
    void CloseSocket();
    bool IsSocketOpen() const { return m_link != nullptr; }

    /// Connects and requests the client's mountpoint, with a Digest login if the caster asks for one.
    std::optional<CasterFailure> SendNtripRequest(const G2InternetNTRIPClient &client);
    /// Connects to a caster as an NTRIP server. Afterwards send() sends the corrections of the base.
    std::optional<CasterFailure> SendServerRequest(const G2InternetNTRIPServer &server);
    std::variant<G2DataNTRIPSourcetable, CasterFailure> RequestSourceTable(const QString &host, quint16 port);

    /// Returns false, and closes the socket, if the bytes could not be sent.
    bool send(QByteArrayView bytes);
    /// Returns the data that arrive within the time, possibly none. Closes the socket if the other side has closed the
    /// connection.
    QByteArray receive(int timeoutMs);

private:
    std::optional<CasterFailure> ask(const QString &host, quint16 port, const QByteArray &request, int timeoutMs);
    std::optional<CasterFailure> askForMountpoint(
        const G2InternetNTRIPClient &client, NtripAuthorisation authorisation, ntrip::DigestChallenge challenge);
    QByteArray read(int timeoutMs);

    CancellableWait &m_wait;
    InstrumentClock m_clock;
    std::unique_ptr<ByteLink> m_link;
    std::optional<CasterReply> m_reply; // nullopt for a network server, which sends no header
    QByteArray m_early; // data that arrived together with the header
};
