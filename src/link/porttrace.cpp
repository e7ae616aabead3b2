#include "link/porttrace.h"

#include <QCoreApplication>
#include <QDateTime>
#include <algorithm>

void PortTrace::setUp(const QString &path, std::function<bool()> isWanted)
{
    m_file.close();
    m_file.setFileName(path);
    m_isWanted = std::move(isWanted);
}

void PortTrace::setSecrets(const QList<QByteArray> &secrets)
{
    m_secrets = secrets;
    m_secrets.removeAll(QByteArray());
    // The longest first, so that no part of one stays behind when another is its beginning.
    std::sort(m_secrets.begin(), m_secrets.end(), [](const auto &a, const auto &b) { return a.size() > b.size(); });
}

void PortTrace::connected(const QString &description)
{
    m_description = description;
    start();
}

void PortTrace::disconnected()
{
    m_description.clear();
    m_file.close();
}

bool PortTrace::start()
{
    if (!m_isWanted || !m_isWanted()) {
        m_file.close();
        return false;
    }
    if (m_file.isOpen())
        return true;
    if (m_file.fileName().isEmpty() || m_description.isEmpty()
        || !m_file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered))
        return false;
    m_file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    m_file.write(QStringLiteral("** TRACE STARTED %1 ** %2 ** %3 v%4 **\n")
                     .arg(QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH:mm"), m_description,
                         QCoreApplication::applicationName(), QCoreApplication::applicationVersion())
                     .toUtf8());
    m_sinceStart.start();
    m_lastLineMs = 0;
    return true;
}

void PortTrace::write(Kind kind, QByteArrayView bytes)
{
    if (!start() || bytes.isEmpty())
        return;
    QByteArray shown = bytes.toByteArray();
    for (const QByteArray &secret : m_secrets)
        shown.replace(secret, "***");
    const char *direction = kind == Sent ? "TX" : kind == Received ? "RX" : "US";
    const qint64 now = m_sinceStart.elapsed();
    const double pause = std::min((now - m_lastLineMs) * 0.001, 99.999);
    m_lastLineMs = now;
    m_file.write(QByteArray(direction) + QString::asprintf(":%08.2f:%05.2f:", now * 0.001, pause).toLatin1()
        + readable(shown) + '\n');
}

QByteArray PortTrace::readable(QByteArrayView bytes)
{
    QByteArray text;
    for (const char c : bytes) {
        if (c >= 0x20 && c <= 0x7E)
            text += c;
        else
            text += "[0x" + QByteArray::number(quint8(c), 16).rightJustified(2, '0').toUpper() + ']';
    }
    return text;
}
