#pragma once

#include <QByteArray>
#include <atomic>
#include <functional>
#include <thread>
#include <vector>

/// A TCP server on this machine whose behaviour a test defines: a caster, a network server, or a broken one. Each
/// client has a thread of its own, and is disconnected when the script returns.
class ScriptedCaster {
public:
    class Caller {
    public:
        Caller(int socket, int number, const std::atomic<bool> &isStopping);

        int number() const { return m_number; } // counted from 1
        /// Returns everything up to and including `end`, or what came before the client disconnected.
        QByteArray readUntil(const QByteArray &end = "\r\n\r\n");
        /// Returns false if the client has disconnected.
        bool send(const QByteArray &bytes);
        /// Sends pieces that the client is likely to read one by one.
        bool sendInPieces(const QByteArray &bytes, int pieceSize);
        /// Waits. Returns false if the client disconnects or the server stops meanwhile.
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
