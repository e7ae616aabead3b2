#pragma once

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
    /// Texts that must not appear in the file: PINs, passwords, logins.
    void setSecrets(const QList<QByteArray> &secrets);

    void connected(const QString &description); // what the start line names
    void disconnected();
    void write(Kind kind, QByteArrayView bytes);

    /// Bytes as they stand in the file: what cannot be printed as "[0x0D]".
    static QByteArray readable(QByteArrayView bytes);

private:
    bool start();

    QFile m_file;
    std::function<bool()> m_isWanted;
    QList<QByteArray> m_secrets;
    QString m_description;
    QElapsedTimer m_sinceStart;
    qint64 m_lastLineMs = 0;
};
