#pragma once

#include <QByteArray>
#include <atomic>
#include <functional>
#include <thread>
#include <vector>

/// A TCP server on this machine whose behaviour a test writes: a caster, a network server, or a broken one.
/// Each caller is served on a thread of its own, and is hung up on when the script returns.
class ScriptedCaster {
public:
    class Caller {
    public:
        Caller(int socket, int number, const std::atomic<bool> &isStopping);

        int number() const { return m_number; } // from 1
        /// Returns all up to and with the end, or what came before the caller left.
        QByteArray readUntil(const QByteArray &end = "\r\n\r\n");
        /// Returns false when the caller has left.
        bool send(const QByteArray &bytes);
        /// Sends in pieces that the caller is likely to read one by one.
        bool sendInPieces(const QByteArray &bytes, int pieceSize);
        /// Returns false when the caller has left or the server stops.
        bool stay(int milliseconds);
        void waitForDisconnect();

    private:
        int m_socket;
        int m_number;
        const std::atomic<bool> &m_isStopping;
        QByteArray m_unread;
    };

    explicit ScriptedCaster(std::function<void(Caller &)> script, quint16 port = 0);
    ~ScriptedCaster();

    quint16 port() const { return m_port; }
    int callers() const { return m_callers; }

private:
    void work();

    std::function<void(Caller &)> m_script;
    int m_listener;
    quint16 m_port;
    std::atomic<int> m_callers = 0;
    std::atomic<bool> m_isStopping = false;
    std::thread m_thread;
};
