#pragma once

#include "link/markedbytes.h"
#include <QByteArray>
#include <QByteArrayView>
#include <QElapsedTimer>
#include <QFile>
#include <functional>

/// Writes everything that passes a connection to a text file, with times, while the surveyor has switched the trace on.
class PortTrace {
public:
    enum Kind { Sent, Received, Note };

    /// Sets the file, to which the trace is appended. `isWanted` is called before each line.
    void setUp(const QString &path, std::function<bool()> isWanted);

    void connected(const QString &description); // `description` is written in the start line of the trace
    void disconnected();
    /// Writes the secrets as "***", both here and where the device echoes the message. The same digits elsewhere are
    /// not masked: in a position, the mask would reveal the PIN.
    void write(Kind kind, QByteArrayView bytes, const SecretSpans &secrets = {});

    /// Masks everything that is received while this is on, because the device was asked for stored secrets.
    void hideReceived(bool on) { m_hidesReceived = on; }

    /// Returns the bytes as they are written to the file, with unprintable ones as "[0x0D]".
    static QByteArray readable(QByteArrayView bytes);

private:
    /// A secret that was sent, with the bytes before it, by which its echo is recognised.
    struct Echo {
        QByteArray lead;
        QByteArray secret;
        bool operator==(const Echo &) const = default;
    };
    bool start();
    void expectEchoes(QByteArrayView bytes, const SecretSpans &secrets);
    SecretSpans echoesIn(QByteArrayView bytes) const;

    QFile m_file;
    std::function<bool()> m_isWanted;
    QList<Echo> m_echoes;
    QString m_description;
    QElapsedTimer m_sinceStart;
    qint64 m_lastLineMs = 0;
    bool m_hidesReceived = false;
};
