#pragma once

#include "link/markedbytes.h"
#include <QByteArray>
#include <QByteArrayView>
#include <QElapsedTimer>
#include <QFile>
#include <functional>

/// Writes everything that passes a connection into a text file, with times, while the surveyor wants it.
class PortTrace {
public:
    enum Kind { Sent, Received, Note };

    /// The file is appended to. Whether a trace is wanted is asked at every line.
    void setUp(const QString &path, std::function<bool()> isWanted);

    void connected(const QString &description); // what the start line names
    void disconnected();
    /// The secrets are written as "***", here and where the device echoes the message. Nothing else is masked: the
    /// same digits in a position would give the PIN away.
    void write(Kind kind, QByteArrayView bytes, const SecretSpans &secrets = {});

    /// While it is on, all that is received counts as secret: a device is asked for what it has stored.
    void hideReceived(bool on) { m_hidesReceived = on; }

    /// Bytes as they stand in the file: what cannot be printed as "[0x0D]".
    static QByteArray readable(QByteArrayView bytes);

private:
    /// A secret that was sent, with the bytes that stood before it.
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
