#pragma once

#include "receiverworld.h"

/// A GSM modem with its own TCP stack, and the caster or network server that it reaches.
class SimulatedModem {
public:
    enum Kind { E2, G24 }; // named after their commands: "at*e2..." and "at+mip..."
    SimulatedModem(ReceiverWorld &world, Kind kind) : m_world(world), m_kind(kind) { }

    /// Answers one command, one request to the server, or the escape "+++". Returns nullopt if there is no answer.
    std::optional<QByteArray> answer(const QByteArray &bytes);
    bool isStreaming() const { return m_isOnline && m_isServed; } // corrections are being received or sent
    void powerOff() { m_hasSession = m_isOnline = m_isServed = false, m_echoes = true; }

private:
    QByteArray command(const QByteArray &line);
    QByteArray e2Command(const QByteArray &line);
    QByteArray g24Command(const QByteArray &line);
    QByteArray serve(const QByteArray &request);

    ReceiverWorld &m_world;
    Kind m_kind;
    bool m_echoes = true;
    bool m_isUnlocked = false;
    bool m_hasSession = false;
    bool m_isOnline = false;
    bool m_isServed = false;
};
